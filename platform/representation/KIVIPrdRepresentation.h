#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIDocId)

/// What the shapes of a representation are drawn from.
enum repMode : int {
  RM_DEFAULT = 0,        ///< what the work mode of their documents says
  RM_VISUALIZATION = 1,  ///< their visualization files, where there are any
  RM_DESIGN = 2          ///< their geometry, where it is loaded
};

/// A named set of shapes that a product can show; answered by "PRDREP" features and KIVVirtualRep.
///
/// The load rule: asking for a shape loads its document only while the visualization cache is off
/// and no KIVNoLoadScope lives. Shapes and their documents count from 1.
KIV_INTERFACE(KIVIPrdRepresentation, "{EF8D8047-1FDF-11D3-9447-0008C7194B40}")
class KIVIPrdRepresentation : public virtual KIVBaseUnknown {
 public:
  /// Does what `SwapShape(mode)` does. The lists and the flag are neither read nor changed.
  virtual HRESULT SwapShape(repMode mode, KIVListValKIVBaseUnknown_var*& in,
                            KIVListValKIVBaseUnknown_var*& out, unsigned char flag) = 0;
  /// Draws the shapes in the given mode from now on, for this session.
  virtual HRESULT SwapShape(repMode mode) = 0;
  /// The name of the representation; may be empty.
  virtual KIVUnicodeString GetName() = 0;
  /// Makes a list of the shapes that answer the interface `answered`, loaded by the load rule. For
  /// a shape that is not loaded, while its visualization file is open, the list has the document of
  /// that file. E_FAIL and null when the list would be empty.
  virtual HRESULT ListShapes(KIVListValKIVBaseUnknown_var*& list, const IID& answered) = 0;
  /// Call this when the representation is no longer shown in a place for which Connect or
  /// KIVIPrsRep::ConnectShared was called. After the last such place, listeners of the
  /// representation no longer hear of changes to its shapes.
  virtual HRESULT Disconnect() = 0;
  /// The document of a shape; loads nothing.
  virtual HRESULT GetDocId(int shape, KIVIDocId_var& id) = 0;
  /// S_OK when the shape's document itself is in session, and not only its visualization file. Else
  /// E_FAIL.
  virtual HRESULT GetLoadState(int shape) = 0;
  /// Does what ListShapes does, but leaves visualization files out.
  virtual HRESULT ListObjects(KIVListValKIVBaseUnknown_var*& list, const IID& answered) = 0;
  /// Call this for each place where the representation is shown. From then on, listeners of the
  /// representation also hear of changes to its shapes. With `redraw` it is drawn again.
  virtual HRESULT Connect(unsigned char redraw) = 0;
  /// Draws the representation again where it is shown, with the shapes that are loaded by now.
  virtual HRESULT Visualize() = 0;
};
