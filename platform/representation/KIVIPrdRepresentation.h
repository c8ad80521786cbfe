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
  /// As the next one; the lists and the flag are left alone.
  virtual HRESULT SwapShape(repMode mode, KIVListValKIVBaseUnknown_var*& in,
                            KIVListValKIVBaseUnknown_var*& out, unsigned char flag) = 0;
  /// Draws the shapes in that mode from now on, for this session.
  virtual HRESULT SwapShape(repMode mode) = 0;
  /// May be empty.
  virtual KIVUnicodeString GetName() = 0;
  /// A new list of the shapes that answer the interface, by the load rule. A shape that is not
  /// loaded while its visualization file is open gives that file's document. E_FAIL and null when
  /// there is none.
  virtual HRESULT ListShapes(KIVListValKIVBaseUnknown_var*& list, const IID& answered) = 0;
  /// Ends one showing of the representation (see Connect). With the last one, the shapes' model
  /// events are disconnected.
  virtual HRESULT Disconnect() = 0;
  /// The document of a shape; loads nothing.
  virtual HRESULT GetDocId(int shape, KIVIDocId_var& id) = 0;
  /// S_OK: the shape's document is in session, and not only its visualization file. Else E_FAIL.
  virtual HRESULT GetLoadState(int shape) = 0;
  /// As ListShapes, without visualization files.
  virtual HRESULT ListObjects(KIVListValKIVBaseUnknown_var*& list, const IID& answered) = 0;
  /// Begins one more showing of the representation, below whose model events those of the shapes
  /// are then connected. With `redraw`, Visualize follows.
  virtual HRESULT Connect(unsigned char redraw) = 0;
  /// Where the representation is shown, draws it again with what is loaded by now.
  virtual HRESULT Visualize() = 0;
};
