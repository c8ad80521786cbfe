#pragma once

// Windows on a product, and what its 3D view is made of.

#include "product/interfaces/KIVPrdForward.h"

class KIVAsmGraphAnd3DWindow;
class KIVDocument;
class KIVFrmEditor;
class KIVNavigBox;
class KIVSpecIterator;
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVIModelEvents)
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)

/// A new window whose graph has every active product of the structure as a root.
KIVAsmGraphAnd3DWindow* CreateWJM(KIVFrmEditor* editor, KIVUnicodeString name,
                                  KIVBaseUnknown_var model, KIVISpecObject_var object);

/// A new window with the product's tree and 3D view.
KIVAsmGraphAnd3DWindow* CreateLWX(KIVFrmEditor* editor, KIVUnicodeString name,
                                  KIVBaseUnknown_var model, KIVISpecObject_var object);

/// A new window on the work breakdown structure; null when the model cannot be navigated.
KIVAsmGraphAnd3DWindow* CreateWBS(KIVFrmEditor* editor, KIVUnicodeString name,
                                  KIVBaseUnknown_var model, KIVISpecObject_var object);

/// Adds the active products below `product` to the box as roots, depth first.
void FeedWJM(KIVIProduct_var product, KIVNavigBox* box);

/// A new iterator over those of `instances` whose root is shown in a view. It deletes `instances`.
void KIVProdListAllVisualizableInstances(const KIVSpecIterator* instances,
                                         KIVSpecIterator*& visualizable);

/// The children of the product in a 3D view, as a new list; null when there are none.
KIVListValKIVBaseUnknown_var* PrdGiveVisualChildren(KIVIProduct_var& product);

/// Sets KIVProductExtCalls::ForceCompoundVisualization of the document's root product. If the root
/// is shown, also adds the first application container that has a 3D view to its view or, with
/// `force` 0, removes it from there.
void PrdForceCompoundVisualization(KIVDocument* document, unsigned char force);

/// Connects the view of a shape to the model events of its product, or disconnects it.
void i_ConnectActiveShape(KIVILinkableObject_var& shape, KIVIModelEvents_var& productEvents,
                          unsigned char connect);

/// Connects a representation to the model events of its product, or disconnects it. With
/// `activate`, also activates or deactivates it.
void i_ConnectRep(const KIVIPrdRepresentation_var& representation,
                  const KIVIModelEvents_var& productEvents, unsigned char connect,
                  unsigned char activate, unsigned char flag);
