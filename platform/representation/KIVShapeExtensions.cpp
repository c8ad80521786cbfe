// The interfaces that shapes and their elements answer as features. Their 3D views are in
// KIVShapeViews.cpp.

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/feature/KIVSpecProxyFactory.h"
#include "platform/knowledge/KIVCkeBasicAdapter.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"

class KIVEShapeElement final : public KIVGeometry {
  KIV_CLASS(KIVEShapeElement)

 public:
  std::vector<double> GetTriangles() override {
    const KIVISpecAttrAccess_var attributes(this);
    KIVISpecAttrKey* const key = attributes->GetAttrKey("Triangles");
    // The vector gets its full size first, since GetDoubles writes into the memory it is given. An
    // empty attribute gives an empty vector.
    std::vector<double> corners(attributes->GetListSize(key));
    attributes->GetDoubles(key, corners.data(), static_cast<int>(corners.size()));
    return corners;
  }
};

KIV_DEFINE_CLASS(KIVEShapeElement, KIVBaseUnknown, KIVCodeExtension, "SHAPEELEMENT")
KIV_TIE(KIVGeometry, KIVEShapeElement)

class KIVEShapeUpdate final : public KIVISpecUpdate {
  KIV_CLASS(KIVEShapeUpdate)

 public:
  int Update(const KIVBaseUnknown_var& domain) override { return Feature()->Update(domain); }

  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override {
    return Feature()->IsUpToDate(domain);
  }

  void SetUpToDate(unsigned char upToDate) override {
    // Must be read before the state changes. Only the step from up to date to out of date is told,
    // so a second SetUpToDate(0) in a row sends nothing, nor does SetUpToDate(1).
    const bool goesOutOfDate = !upToDate && IsUpToDate(nullptr);
    Feature()->SetUpToDate(upToDate);
    // Sent after the change, so that a listener who asks IsUpToDate gets the new state.
    if (goesOutOfDate) KIVIModelEvents_var(this)->Dispatch(KIVResultInvalidatedNotification(this));
  }

  int GetUpdateStamp() override { return Feature()->GetUpdateStamp(); }
  int IsInactive() override { return !Feature()->IsActiveUpdate(); }

 private:
  KIVISpecObject_var Feature() const { return this; }
};

KIV_DEFINE_CLASS(KIVEShapeUpdate, KIVBaseUnknown, KIVCodeExtension, "SHAPE", "SHAPEELEMENT")
KIV_TIE(KIVISpecUpdate, KIVEShapeUpdate)

class KIVEShapeEvents final : public KIVExtIModelEvents {
  KIV_CLASS(KIVEShapeEvents)

 public:
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    // A deletion is told when the component leaves the live state, and not again when it passes
    // from one other state to the next. Listeners hear of it before the base class handles the
    // change.
    if (from == KIVComponentLive && to != KIVComponentLive && !isBeingUnloaded) {
      Dispatch(KIVDeleteNotification(this));
    }
    return KIVExtIModelEvents::ChangeComponentState(from, to, context);
  }

  // Set by KIVEShapeLifeCycle::remove. It has to last from there until ChangeComponentState is
  // called, so this class is a data extension.
  bool isBeingUnloaded = false;
};

KIV_DEFINE_CLASS(KIVEShapeEvents, KIVExtIModelEvents, KIVDataExtension, "SHAPE", "SHAPEELEMENT")
KIV_TIE(KIVIModelEvents, KIVEShapeEvents)
KIV_TIE(KIVIModelFather, KIVEShapeEvents)

/// Tells KIVEShapeEvents when a shape is only unloaded, so that listeners don't take it for
/// removed.
class KIVEShapeLifeCycle final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVEShapeLifeCycle)

 public:
  void remove(int mode) override {
    // The flag must be set before the base class removes the shape, or the change of state would
    // be taken for a deletion. Mode 0 clears it, and the deletion is told; any other mode counts
    // as unloading.
    if (const auto events = KIV_var<KIVEShapeEvents>(this)) events->isBeingUnloaded = mode != 0;
    KIVSpecLifeCycleObjectExt::remove(mode);
  }
};

KIV_DEFINE_CLASS(KIVEShapeLifeCycle, KIVSpecLifeCycleObjectExt, KIVCodeExtension, "SHAPE",
                 "SHAPEELEMENT")
KIV_TIE(LifeCycleObject, KIVEShapeLifeCycle)

class KIVEShapeProxyFactory final : public KIVSpecProxyFactory {
  KIV_CLASS(KIVEShapeProxyFactory)
};

KIV_DEFINE_CLASS(KIVEShapeProxyFactory, KIVBaseUnknown, KIVCodeExtension, "SHAPE", "SHAPEELEMENT")
KIV_TIE(KIVIProxyFactory, KIVEShapeProxyFactory)

class KIVEShapeParameters final : public KIVCkeBasicAdapter {
  KIV_CLASS(KIVEShapeParameters)

 public:
  KIVISpecAttrKey_var CompAttrKey() override {
    return KIVISpecAttrAccess_var(this)->GetAttrKey("Parameters");
  }
};

// Bound to shapes alone, unlike the extensions above, so elements publish no parameters through
// it.
KIV_DEFINE_CLASS(KIVEShapeParameters, KIVCkeBasicAdapter, KIVCodeExtension, "SHAPE")
KIV_TIE(KIVIParmPublisher, KIVEShapeParameters)

/// The step of a path from a shape, or from a document of shapes, to one of its elements. In a
/// document where several shapes have an element of that name, the first shape counts.
class KIVEGeometryStep final : public KIVTechnoRootExt, public KIVITechnoLinkableGeometry {
  KIV_CLASS(KIVEGeometryStep)

 public:
  /// Gives the name of an element. Fails when the path would lead to another element of that name.
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (!name) return E_POINTER;
    const KIVISpecObject_var element(object);
    // If the shapes S1 and S2 of a document both have an element "Face.1", Find gives the one in
    // S1. The one in S2 then gets E_FAIL, and `*name` stays untouched.
    if (!element || Find(element->GetName()) != element) return E_FAIL;
    *name = KIVNewWideText(element->GetName().View());
    return S_OK;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    // Searches with the same Find as GetName, so a name given there leads back to the same element
    // while the shapes and their names stay as they are.
    return HandOut(Find(name), iid, object);
  }

 private:
  std::u16string_view Protocol() const override { return u"Geometry"; }

  // The search starts from the extended object, so a single shape and a whole document take the
  // same way. The order of ListShapes decides between equal names, and the result is empty when no
  // shape has the element.
  KIVISpecObject_var Find(const KIVUnicodeString& name) {
    for (const KIVISpecObject_var shape : KIVShapeServices::ListShapes(GetImpl())) {
      if (KIVISpecObject_var element = KIVShapeServices::FindElement(shape, name)) return element;
    }
    return nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEGeometryStep, KIVTechnoRootExt, KIVCodeExtension, "SHAPE", "KIVShape")
KIV_TIE(KIVITechnoLinkableGeometry, KIVEGeometryStep)
