// The interfaces that "PRDREP" features and virtual representations answer. Their 3D view is in
// KIVRepresentationView.cpp.

#include <memory>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecNotification.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVRepresentationView.h"
#include "platform/representation/KIVShapeFollower.h"
#include "platform/representation/KIVShapeLinks.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/system/KIVDownCast.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"

/// The model events of a representation. Counts how often the representation is shown. While it is
/// shown, listeners of the representation also hear of changes to its shapes.
class KIVERepresentationEvents final : public KIVExtIModelEvents {
  KIV_CLASS(KIVERepresentationEvents)

 public:
  static KIVERepresentationEvents& Of(const KIVBaseUnknown* representation) {
    return KIVDownCast<KIVERepresentationEvents>(*KIVIModelEvents_var(representation));
  }

  void AddShowing() { ++m_showings; }

  // The check keeps an extra call from taking the count below 0. After two showings, the first
  // call leaves 1 and the shapes stay connected; the second reaches 0 and lets them go.
  void RemoveShowing() {
    if (m_showings > 0 && --m_showings == 0) DeconnectChildren();
  }

  // Builds the connections anew, so it can be called after a change of shapes without connecting
  // one twice. While the representation is not shown, the number of shapes is taken as 0 and the
  // call only disconnects.
  void ConnectShapes() {
    DeconnectChildren();
    const KIVShapeLinks links(this);
    for (int i = 1, count = m_showings > 0 ? links.GetCount() : 0; i <= count; ++i) {
      for (const auto& shape : KIVShapeServices::ListShapes(links.GetShape(i))) ConnectTo(shape);
    }
  }

 private:
  int m_showings = 0;
};

KIV_DEFINE_CLASS(KIVERepresentationEvents, KIVExtIModelEvents, KIVDataExtension, "PRDREP",
                 "KIVVirtualRep")
KIV_TIE(KIVIModelEvents, KIVERepresentationEvents)
KIV_TIE(KIVIModelFather, KIVERepresentationEvents)

namespace {

// Draws an object again; does nothing when it is not shown.
void DrawAgain(const KIVBaseUnknown* object) {
  const auto view = KIVI3DGeoVisu_var::Existing(object);
  if (view) view->ModifyRep(KIVModify(view, IID_KIVBaseUnknown));
}

// Connects before it draws, so that listeners already hear of the shapes when the drawing starts.
// Without an events object no showing has been counted, and there is nothing to connect.
void ShowPresentShapes(const KIVBaseUnknown* representation) {
  if (KIVIModelEvents_var::Existing(representation)) {
    KIVERepresentationEvents::Of(representation).ConnectShapes();
  }
  DrawAgain(representation);
}

// Does what ShowPresentShapes does, for a stored representation and the copies that instances have
// of it.
void ShowEverywhere(const KIVISpecObject_var& stored) {
  ShowPresentShapes(stored);
  const std::unique_ptr<KIVSpecIterator> copies(KIVSpecListAllInstances(stored));
  for (KIVBaseUnknown_var copy; SUCCEEDED(copies->Next(copy));) ShowPresentShapes(copy);
}

// Runs `write` on the attributes that store the links, and on success draws the representation and
// its copies again. AddLink, AddShape and RemoveShape change the shapes through it, so that undo
// and display keep up with them.
template <class Write>
HRESULT ChangeShapes(const KIVShapeLinks& links, const Write& write) {
  const KIVISpecAttrAccess_var attributes = links.Attributes();
  const KIVISpecObject_var representation(attributes);
  if (!representation) return E_FAIL;
  // Comes before the write, so that the document's undo callbacks are in place when the change is
  // made.
  KIVShapeFollower_var(KIVFeatureStore::DocumentOf(representation))->FollowUndo();
  const HRESULT result = write(*attributes);
  if (SUCCEEDED(result)) ShowEverywhere(representation);
  return result;
}

}  // namespace

class KIVEShapeFollower final : public KIVShapeFollower {
  KIV_CLASS(KIVEShapeFollower)

 public:
  void FollowUndo() override {
    // Each change of shapes asks for this; a second registration would do the drawing twice after
    // an undo.
    if (std::exchange(m_isFollowing, true)) return;
    AddCallback(this, GetImpl(), KIVDocument::BEFORE_UNDO_REDO, &KIVEShapeFollower::BeforeUndo);
    AddCallback(this, GetImpl(), KIVDocument::UNDO_REDO, &KIVEShapeFollower::AfterUndo);
  }

 private:
  // Notes the shapes that are gone before the step and may return with it. AfterUndo could not
  // tell them from other shapes, since by then they are no longer null.
  void BeforeUndo(const char*, void*, KIVNotification* notification, void*, int) {
    m_removed.RemoveAll();
    for (const auto& feature : *KIVSpecNotification_var(notification)->GivePath()) {
      if (feature->IsNull() && feature->IsAKindOf("SHAPE")) m_removed.Append(feature);
    }
  }

  // Draws again only what the undone step has changed: a shape may have any number of triangles.
  void AfterUndo(const char*, void*, KIVNotification* notification, void*, int) {
    const KIVListValKIVBaseUnknown_var& touched =
        *KIVSpecNotification_var(notification)->GivePath();
    KIVListValKIVBaseUnknown_var representations;
    // In the list, elements come after their shape. So the list is read backwards: the elements are
    // drawn first, and the drawing of the shape then contains the new ones.
    for (int i = touched.Size(); i >= 1; --i) {
      // Null here means that the feature does not exist after the step, so there is nothing to
      // draw.
      if (touched[i]->IsNull()) continue;
      if (touched[i]->IsAKindOf("PRDREP")) representations.Append(touched[i]);
      if (touched[i]->IsAKindOf("SHAPEELEMENT") || touched[i]->IsAKindOf("SHAPE")) {
        DrawAgain(touched[i]);
      }
    }
    // The undo may have brought removed shapes back. A view that was drawn meanwhile lacks them.
    const auto whole = KIVI3DGeoVisu_var::Existing(GetImpl());
    for (const KIVISpecAttrAccess_var shape : std::exchange(m_removed, {})) {
      if (shape->IsNull()) continue;
      // The document's view is told of a creation, since it may have no drawing of the shape that
      // could be modified.
      if (whole) whole->ModifyRep(KIVCreate(shape, GetImpl()));
      const std::unique_ptr<KIVListValKIVBaseUnknown_var> users(
          shape->ListPointingObjects("KIVIPrsRep"));
      // The representations that use a returned shape need not be among the touched features
      // themselves, but must connect to it and be drawn again.
      if (users) representations.Append(*users);
    }
    // A representation can come in by its own change and by several of its shapes; without this it
    // would be drawn once for each.
    representations.RemoveDuplicates();
    for (const KIVISpecObject_var representation : representations) ShowEverywhere(representation);
  }

  bool m_isFollowing = false;
  KIVListValKIVBaseUnknown_var m_removed;  ///< Shapes that this undo may bring back.
};

KIV_DEFINE_CLASS(KIVEShapeFollower, KIVBaseUnknown, KIVDataExtension, "KIVDocument")
KIV_TIE(KIVShapeFollower, KIVEShapeFollower)

class KIVERepresentation final : public KIVIPrdRepresentation, public KIVIPrsRep {
  KIV_CLASS(KIVERepresentation)

 public:
  HRESULT SwapShape(repMode mode, KIVListValKIVBaseUnknown_var*&, KIVListValKIVBaseUnknown_var*&,
                    unsigned char) override {
    return SwapShape(mode);
  }

  HRESULT SwapShape(repMode mode) override {
    // The cast to a reference throws std::bad_cast when the view is not a KIVRepresentationView,
    // so this relies on representations having that view.
    dynamic_cast<KIVRepresentationView&>(*KIVExtIVisu::Of(this)).SetMode(mode);
    return S_OK;
  }

  KIVUnicodeString GetName() override {
    const KIVISpecAttrAccess_var attributes(this);
    // A virtual representation has no attributes; its name comes from KIVVirtualRep.
    return attributes ? attributes->GetString(attributes->GetAttrKey("_Name"))
                      : KIVVirtualRep_var(this)->GetName();
  }

  HRESULT ListShapes(KIVListValKIVBaseUnknown_var*& list, const IID& answered) override {
    return List(list, answered, true);
  }

  HRESULT Disconnect() override {
    KIVERepresentationEvents::Of(this).RemoveShowing();
    return S_OK;
  }

  HRESULT GetDocId(int shape, KIVIDocId_var& id) override {
    id = KIVShapeLinks(this).GetDocId(shape);
    return id ? S_OK : E_FAIL;
  }

  HRESULT GetLoadState(int shape) override {
    return KIVShapeLinks::FindDocument(this, shape) ? S_OK : E_FAIL;
  }

  HRESULT ListObjects(KIVListValKIVBaseUnknown_var*& list, const IID& answered) override {
    return List(list, answered, false);
  }

  HRESULT Connect(unsigned char redraw) override {
    KIVERepresentationEvents& events = KIVERepresentationEvents::Of(this);
    // Counts first: ConnectShapes connects nothing while the count is 0, as it is before the first
    // showing.
    events.AddShowing();
    events.ConnectShapes();
    if (redraw) DrawAgain(this);
    return S_OK;
  }

  HRESULT Visualize() override {
    // Also connects anew, since shapes loaded after Connect may have no connection yet.
    ShowPresentShapes(this);
    return S_OK;
  }

  int GetCount() override { return KIVShapeLinks(this).GetCount(); }

  // Entry n belongs to shape n, with a null handle where no object is found, unlike the filtered
  // lists that List makes.
  KIVListValKIVBaseUnknown_var* ListShapes() override {
    return OneForEachShape(&KIVShapeLinks::GetShape);
  }

  KIVListValKIVBaseUnknown_var* ListDocIds() override {
    return OneForEachShape(&KIVShapeLinks::GetDocId);
  }

  HRESULT ListPaths(KIVListValKIVUnicodeString*& paths,
                    KIVListValKIVUnicodeString*& types) override {
    paths = new KIVListValKIVUnicodeString;
    types = new KIVListValKIVUnicodeString;
    const KIVShapeLinks links(this);
    for (int shape = 1; shape <= links.GetCount(); ++shape) {
      const KIVIDocId_var id = links.GetDocId(shape);
      // Empty strings stand for a shape without a document id, so that both lists keep one entry
      // for each shape.
      paths->Append(id ? id->GetIdentifier() : "");
      types->Append(id ? id->GetType() : "");
    }
    return S_OK;
  }

  _SEQUENCE_octet GetLink(int shape) override { return KIVShapeLinks(this).GetLink(shape); }

  HRESULT AddLink(const _SEQUENCE_octet& link) override {
    const KIVShapeLinks links(this);
    return ChangeShapes(links, [&](auto& stored) { return stored.SetLink(links.Key(), link); });
  }

  HRESULT AddShape(const KIVILinkableObject_var& shape, const KIVUnicodeString& type,
                   const KIVUnicodeString& path) override {
    // An object wins over a path: `type` and `path` are then not looked at.
    if (const KIVShapeLinks links(this); shape) {
      return ChangeShapes(
          links, [&](auto& stored) { return stored.AppendSpecObject(links.Key(), shape); });
    }
    if (path.IsEmpty()) return E_INVALIDARG;
    KIVIDocId_var id;
    const HRESULT result =
        KIVDocEnvManager::GetEnvironment("File")->GetDocId(path, type.ConvertToChar(), id);
    // A path that yields no document id fails before anything is stored.
    return FAILED(result) ? result : AddLink(KIVCreateLink(id));
  }

  HRESULT RemoveShape(int shape) override {
    const KIVShapeLinks links(this);
    // Checked first, so that a wrong number does not reach the stored list.
    if (!links.Has(shape)) return E_FAIL;
    return ChangeShapes(links,
                        [&](auto& stored) { return stored.RemoveElement(links.Key(), shape); });
  }

  void SetName(const KIVUnicodeString& name) override {
    // Null for a virtual representation, whose name then stays as it is.
    if (const KIVISpecAttrAccess_var attributes = this) {
      // Refused only by a feature that is gone.
      (void)attributes->SetString(attributes->GetAttrKey("_Name"), name);
    }
  }

  // Only counts. The shapes are connected by the next ConnectShapes, for example through Visualize
  // or a change of shapes.
  void ConnectShared() override { KIVERepresentationEvents::Of(this).AddShowing(); }

 private:
  // Leaves out shapes that are not found, so positions in the list are not shape numbers. Suppose
  // shape 1 is loaded, shape 2 has only its visualization file open and shape 3 has neither: for
  // IID_KIVBaseUnknown, ListShapes gives two entries and ListObjects one.
  HRESULT List(KIVListValKIVBaseUnknown_var*& list, const IID& answered, bool withFiles) {
    // Each object answers these two, so the query can be left out.
    const bool any = answered == IID_KIVBaseUnknown || answered == IID_IUnknown;
    const KIVShapeLinks links(this);
    KIVListValKIVBaseUnknown_var found;
    for (int i = 1; links.Key() && i <= links.GetCount(); ++i) {
      KIVBaseUnknown_var shape = links.GetShape(i);
      if (!shape && withFiles) shape = KIVVisualizationFile::GetInSession(links.GetDocId(i));
      if (shape && (any || shape->Answers(answered))) found.Append(std::move(shape));
    }
    list = found.IsEmpty() ? nullptr : new KIVListValKIVBaseUnknown_var(std::move(found));
    return list ? S_OK : E_FAIL;
  }

  // `get` picks what is asked for each shape, so that ListShapes and ListDocIds share the loop and
  // its rule of one entry for each shape.
  template <class Handle>
  KIVListValKIVBaseUnknown_var* OneForEachShape(Handle (KIVShapeLinks::*get)(int) const) {
    const KIVShapeLinks links(this);
    KIVListValKIVBaseUnknown_var entries(links.GetCount());
    for (int shape = 1; shape <= links.GetCount(); ++shape) entries.Append((links.*get)(shape));
    return new KIVListValKIVBaseUnknown_var(std::move(entries));
  }
};

KIV_DEFINE_CLASS(KIVERepresentation, KIVBaseUnknown, KIVCodeExtension, "PRDREP", "KIVVirtualRep")
KIV_TIE(KIVIPrdRepresentation, KIVERepresentation)
KIV_TIE(KIVIPrsRep, KIVERepresentation)

/// A scene may go on showing the picture of a part that was loaded. The name is that of the
/// representation for which it stands, as if the part itself were drawn.
class KIVEVirtualRepAlias final : public KIVIAlias {
  KIV_CLASS(KIVEVirtualRepAlias)

 public:
  void SetAlias(const KIVUnicodeString&) override {}

  /// Empty while the part is not loaded.
  KIVUnicodeString GetAlias() override {
    const KIVIDocRoots_var part(KIVShapeLinks::FindDocument(this, 1));
    const KIVIProductRep_var bag = part ? part->GiveFirstDocRoot() : nullptr;
    KIVIPrdRepresentation_var loaded;
    // No fallback: another representation that stands in would give the scene a wrong name. A
    // failed look-up leaves `loaded` null and the alias empty.
    if (bag) (void)bag->GetRep(KIVVirtualRep_var(this)->GetName(), loaded, /*fallback=*/0);
    return loaded ? KIVIAlias_var(loaded)->GetAlias() : "";
  }
};

KIV_DEFINE_CLASS(KIVEVirtualRepAlias, KIVBaseUnknown, KIVCodeExtension, "KIVVirtualRep")
KIV_TIE(KIVIAlias, KIVEVirtualRepAlias)

KIVDocument* KIVPrdRepServices::GetDocumentInSession(const KIVIPrdRepresentation* representation,
                                                     int shape) {
  return representation ? KIVShapeLinks::FindDocument(representation, shape) : nullptr;
}

// Adds to `list` without emptying it. A shape that is a whole document gives its first root,
// another shape gives itself; shapes that are not found, and documents without roots, add nothing.
// So three shapes may yield two entries, and S_OK comes back even if none was added.
HRESULT KIVPrdRepServices::ListShapeAndRoots(KIVIPrdRepresentation* representation,
                                             KIVListValKIVBaseUnknown_var& list) {
  if (!representation) return E_INVALIDARG;
  const KIVShapeLinks links(representation);
  for (int i = 1; i <= links.GetCount(); ++i) {
    const KIVBaseUnknown_var shape = links.GetShape(i);
    if (const KIVIDocRoots_var document = shape) {
      const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(document->GiveDocRoots());
      if (roots && !roots->IsEmpty()) list.Append((*roots)[1]);
    } else if (shape) {
      list.Append(shape);
    }
  }
  return S_OK;
}
