#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVIPrdRepresentation)

/// What the module's own subsystems ask of the document listener, the tree and the viewers.
class KIVPrdPrivateServicesUI {
 public:
  /// These three calls are no longer needed: PrdArrivals listens to every open, and connects the
  /// products that wait for a document.
  static HRESULT ActivateCBOnEndOpen();
  static HRESULT DesactivateCBOnEndOpen();
  static HRESULT SetListProductWithRefKO(KIVListValKIVBaseUnknown_var products);

  /// Makes all opens from the next one on share one end (`add` 1), or ends that (`add` 0). Calls
  /// are counted.
  static HRESULT ManageNotLoadedProductCallback(int add);

  /// The first calls PrdArrivals::NoteWelcomed, the second PrdArrivals::Welcome.
  static HRESULT KIVPrdConnectListRef(KIVSysSimpleHashTable* references);
  static HRESULT KIVPrdConnectProduct();

  /// No longer needed either: always E_FAIL.
  static HRESULT GiveListProductWithRefKO(KIVListValKIVBaseUnknown_var& products);

  static HRESULT AppendNotFoundDocToSessionList(KIVDocument* document,
                                                const KIVIProduct_var& product);

  /// Redraw tree nodes: the shape node of a product, the node of a representation, and the nodes of
  /// all instances of a product. E_FAIL for null.
  static HRESULT RedrawPartNodesOfTree(KIVIProduct* product);
  static HRESULT RedrawRepNodesOfTree(KIVIPrdRepresentation_var representation);
  static HRESULT RedrawVisualizeInstancesNodesOfTree(KIVIProduct* product);

  // KIVPrdPrivateServicesUIVisualize.cpp

  /// Removes the product's shape that lies in the given document.
  static HRESULT RemovePRDRepShape(KIVIDocId_var docId, KIVIProduct_var product);

  /// Shows components that were just added.
  static HRESULT VisualizeAfterAdd(KIVListValKIVBaseUnknown_var& products);
  static HRESULT VisualizeAfterAdd(KIVIProduct* product);
};
