/*
 * Tests shapes through what others see of them: the view, listeners, proxies, update stamps,
 * published parameters and paths. The tests start from the crate of WithCrate, whose faces are
 * Face.1 to Face.6 and whose volume is 6. Resizing it to 1 x 2 x 5 is the usual change: it alters
 * Face.6 but leaves Face.5 as it was, so a test can tell a change that reaches too little from one
 * that reaches too much.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIUnload.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/representation/tests/Shapes.h"
#include "platform/system/KIVError.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "platform/visualization/KIVIBuildPath.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVPathElement.h"

namespace {

class Shape : public WithCrate {
 protected:
  KIVISpecObject_var Face(const char* name) { return KIVShapeServices::FindElement(crate, name); }

  // The name is copied when listening starts, so a later renaming does not show in `heard`.
  // Entries are that name and the class of the notification, in the order of arrival.
  void Listen(const KIVISpecObject_var& feature) {
    KIVNotificationDispatcher* const dispatcher = KIVIModelEvents_var(feature)->GetDispatcher();
    AddCallback(
        &subscriber, dispatcher, dispatcher->GetConnexion(),
        [this, name = feature->GetName()](auto, auto, KIVNotification* notification, auto...) {
          heard.push_back(name + " " + notification->IsA());
        });
  }

  KIVEventSubscriber subscriber;
  std::vector<KIVUnicodeString> heard;
};

TEST_F(Shape, IsSavedAndDrawnWithItsDocument) {
  SaveAndClose();
  Reopen();
  const KIVRep* const whole = Draw(document);
  EXPECT_DOUBLE_EQ(Volume(*whole), 6);
  EXPECT_TRUE(Face("Face.6")->IsAKindOf("KIVGeometry"));
  EXPECT_TRUE(Face("Face.6")->Answers("KIVGeometry"));

  const double size[] = {1, 1, 1};
  KIVISpecObject_var cube;
  ASSERT_EQ(KIVShapeServices::MakeBox(ContainerOf(document), "Cube", size, cube), S_OK);
  // The drawing taken earlier is measured again without a new Draw, so the document's drawing must
  // have grown in place: 6 + 1 = 7.
  EXPECT_DOUBLE_EQ(Volume(*whole), 7);
}

TEST_F(Shape, AChangeReachesStampsListenersAndViewAndIsUndone) {
  const KIVISpecUpdate_var bottom = Face("Face.5"), top = Face("Face.6");
  // Read before the change. Afterwards only a greater value is expected, not a certain one.
  const int stamps[] = {bottom->GetUpdateStamp(), top->GetUpdateStamp(), crate->GetUpdateStamp()};
  Listen(bottom);
  Listen(top);
  Draw(crate);
  Resize(1, 2, 5);
  // Only the top has entries, though both faces are listened to, and the modification comes before
  // the completed result.
  EXPECT_THAT(heard,
              testing::ElementsAre("Face.6 KIVModify", "Face.6 KIVResultCompletedNotification"));
  EXPECT_EQ(bottom->GetUpdateStamp(), stamps[0]);
  EXPECT_GT(top->GetUpdateStamp(), stamps[1]);
  EXPECT_GT(crate->GetUpdateStamp(), stamps[2]);
  EXPECT_TRUE(top->IsUpToDate(nullptr));
  EXPECT_DOUBLE_EQ(Volume(*Draw(crate)), 10);

  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(crate)), 6);
}

TEST_F(Shape, TellsOfItsRemovalButNotOfAnUnload) {
  Listen(Face("Face.1"));
  const KIVRep* const whole = Draw(document);
  ASSERT_EQ(application.Transaction([&] { crate->remove(0); }), S_OK);
  // Removing the crate also tells the listeners of a face below it.
  EXPECT_THAT(heard, testing::ElementsAre("Face.1 KIVDeleteNotification"));
  EXPECT_DOUBLE_EQ(Volume(*whole), 0);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*whole), 6);

  heard.clear();
  Listen(Face("Face.2"));
  Face("Face.2")->remove(0);
  // The unload adds no entry; the one expected below comes from the removal before it.
  ASSERT_EQ(KIVIUnload_var(document)->Unload(), S_OK);
  EXPECT_THAT(heard, testing::ElementsAre("Face.2 KIVDeleteNotification"));
}

TEST_F(Shape, RefusesWhatNoPathCouldNameOrNoViewDraw) {
  const std::vector<double> triangle{0, 0, 0, 1, 0, 0, 0, 1, 0};
  const auto reasonOf = [](HRESULT result) {
    const KIVError_var reason = KIVError::KIVGetLastError(result);
    return reason ? reason->GetMsgId() : "none";
  };
  // Names are refused when they are empty, already taken or contain "!", which ends a name in a
  // path. Corners are refused when 3 numbers give one point instead of a triangle, and when they
  // are NaN.
  const struct {
    const char* name;
    std::vector<double> corners;
    const char* reason;
  } cases[] = {{"", triangle, "ShapeERR_1"},
               {"Face.1", triangle, "ShapeERR_1"},
               {"Lid!", triangle, "ShapeERR_1"},
               {"Lid", {0, 0, 0}, "ShapeERR_2"},
               {"Lid", std::vector<double>(9, NAN), "ShapeERR_2"}};
  KIVISpecObject_var made;
  for (const auto& c : cases) {
    EXPECT_EQ(reasonOf(KIVShapeServices::AddElement(crate, c.name, c.corners, made)), c.reason);
  }
  const double flat[] = {1, 0, 1};
  EXPECT_EQ(reasonOf(KIVShapeServices::ResizeBox(crate, flat)), "ShapeERR_3");
  // The size is checked before the container: the same null container gives ShapeERR_3 with a flat
  // size and ShapeERR_4 with a good one.
  EXPECT_EQ(reasonOf(KIVShapeServices::MakeBox(nullptr, "Box", flat, made)), "ShapeERR_3");
  const double cube[] = {1, 1, 1};
  EXPECT_EQ(reasonOf(KIVShapeServices::MakeBox(nullptr, "Box", cube, made)), "ShapeERR_4");
  // Succeeds only because the refused attempts above left no "Lid" behind.
  ASSERT_EQ(KIVShapeServices::AddElement(crate, "Lid", triangle, made), S_OK);
  EXPECT_EQ(KIVGeometry_var(made)->GetTriangles(), triangle);
}

TEST_F(Shape, FindsTheElementsOfALongListByTheirPresentNames) {
  const double triangle[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
  KIVISpecObject_var made;
  const auto add = [&](const char* name) {
    return KIVShapeServices::AddElement(crate, name, triangle, made);
  };
  for (int i = 7; i <= 60; ++i) {
    ASSERT_EQ(add(("Face." + std::to_string(i)).c_str()), S_OK);
  }
  const KIVISpecObject_var lid = Face("Face.50");
  // The look-up must follow the renaming, the removal and both undos. These run backwards: the
  // first brings back "Lid", the second gives it its old name.
  ASSERT_EQ(application.Transaction([&] { (void)lid->SetName("Lid"); }), S_OK);
  EXPECT_EQ(add("Lid"), E_INVALIDARG);
  EXPECT_EQ(Face("Face.50"), nullptr);
  ASSERT_EQ(application.Transaction([&] { lid->remove(0); }), S_OK);
  EXPECT_EQ(Face("Lid"), nullptr);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_EQ(Face("Lid"), lid);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_EQ(Face("Face.50"), lid);
}

TEST_F(Shape, ProxiesNoticeAChangeOfWhatTheyHold) {
  KIVDocument* other = nullptr;
  ASSERT_EQ(KIVDocumentServices::New("KIVShape", other), S_OK);
  const auto proxyOf = [&](const KIVILinkableObject_var& target) {
    KIVIProxyObject_var proxy;
    EXPECT_EQ(KIVSpecProxyManager::CreateProxyAndRegister(ContainerOf(other), target, proxy.Out()),
              S_OK);
    return proxy;
  };
  const KIVIProxyObject_var bottom = proxyOf(Face("Face.5")), top = proxyOf(Face("Face.6")),
                            whole = proxyOf(crate);
  Resize(1, 2, 5);
  EXPECT_EQ(bottom->IsSynchronized(), S_OK);
  // S_FALSE is a success code, so the results are compared exactly; SUCCEEDED would not tell the
  // two apart.
  EXPECT_EQ(top->IsSynchronized(), S_FALSE);
  EXPECT_EQ(whole->IsSynchronized(), S_FALSE);
}

TEST_F(Shape, PublishesParametersThatPathsFindAfterALoad) {
  KIVIParmPublisher_var(crate)->Append(
      KIVICkeParmFactory_var(ContainerOf(document))->CreateInteger("Slats", 7));
  SaveAndClose();
  Reopen();
  KIVBaseUnknown_var found;
  // Asked of the reopened crate, so the parameter must have been stored with it.
  ASSERT_EQ(KIVITechnoLinkableParameters_var(crate)->GetObject(u"Parameters:Slats!",
                                                               IID_KIVICkeParm, &found.Out()),
            S_OK);
  EXPECT_EQ(KIVISpecObject_var(found)->GetFather(), crate);
}

TEST_F(Shape, ElementsAreNamedInPaths) {
  // The crate and the document write the same path, and both can follow it. Face.7 lies past the
  // six faces and is not found.
  for (const KIVITechnoLinkableGeometry_var step : {crate.GetComponent(), document->GetImpl()}) {
    KIVWChar* written = nullptr;
    ASSERT_EQ(step->GetPathName({}, Face("Face.3"), &written), S_OK);
    const KIVWideText text(written);
    EXPECT_EQ(KIVUnicodeString(written), "Geometry:Face.3!");
    KIVBaseUnknown_var found;
    EXPECT_EQ(step->GetObject(written, IID_KIVISpecObject, &found.Out()), S_OK);
    EXPECT_EQ(found, Face("Face.3"));
    EXPECT_TRUE(FAILED(step->GetObject(u"Geometry:Face.7!", IID_KIVISpecObject, &found.Out())));
  }

  const KIVPathElement context(document);
  KIVPathElement_var below;
  ASSERT_EQ(KIVIBuildPath_var(Face("Face.3"))->ExtractPathElement(&context, &below.Out()), S_OK);
  EXPECT_THAT(std::vector(below->begin(), below->end()),
              testing::ElementsAre(document, crate, Face("Face.3")));
}

}  // namespace
