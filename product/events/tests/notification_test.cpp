/*
 * Checks how news of product changes travels: the notifications themselves, the root dispatcher
 * that queues them until a transaction ends, the undo records that replay them, and the model
 * events that bring them to views. A last test covers chained errors. A Listener subscribes to the
 * root dispatcher or to one product and writes down short names, and taking them empties its list,
 * so each check sees what came since the one before. Most tests build on Line, whose application
 * marks the transactions that trigger delivery.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/feature/KIVIConnection.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVError.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVRep.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/events/KIVPrdMultiError.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdTransactionalEventMgt.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// "KIVPrdMovedNotification" is "Moved"; null is "".
std::string ShortName(const KIVNotification* notification) {
  // Six characters are skipped, so a class name must have at least that many.
  // "KIVPrdMultiImportNotif" gives "MultiImport"; a name without "Notif" keeps its whole rest,
  // because substr then runs to the end.
  std::string name = notification ? notification->IsA() + 6 : "";
  return name.substr(0, name.find("Notif"));
}

/// Writes down what a publisher sends.
class Listener : public KIVEventSubscriber {
 public:
  /// Listens to the root dispatcher.
  Listener() {
    // Dispatcher events outside this list go unheard, so a test that expects another one must add
    // its short name here.
    for (const char* name : {"ProductAdded", "ProductRemoved", "Moved", "Update", "BeginDrag",
                             "EndDrag", "EndDispatch", "Global"}) {
      Listen(KIVPrdGetRootEventDispatcher(), "KIVPrd" + std::string(name) + "Notification");
    }
  }

  /// Listens to the model events of a product.
  explicit Listener(const KIVIModelEvents_var& product) {
    // The dispatcher's own connexion name serves as the event name, and through it different kinds
    // arrive, such as "Update" and "Moved".
    Listen(product->GetDispatcher(), product->GetDispatcher()->GetConnexion());
  }

  // Leaves an empty list behind, so the names taken by two calls do not overlap.
  std::vector<std::string> Take() { return std::exchange(m_heard, {}); }

  // Runs after the name was written down, so a notification whose reaction throws is still in the
  // list.
  std::function<void(KIVNotification*)> reaction;

 private:
  void Listen(KIVBaseUnknown* publisher, const std::string& event) {
    // The callback holds `this`, so a Listener has to stay at its address while it is subscribed.
    AddCallback(this, publisher, event.c_str(),
                [this](const char*, void*, KIVNotification* notification, void*, int) {
                  m_heard.push_back(ShortName(notification));
                  if (reaction) reaction(notification);
                });
  }

  std::vector<std::string> m_heard;
};

/// A line with two pumps of one bolt each, and a motor.
struct Line {
  Line() {
    TestAssembly::Add(pump.Root(), "Bolt");
    TestAssembly::Add(line.Root(), pump);
    TestAssembly::Add(line.Root(), pump);
    TestAssembly::Add(line.Root(), "Motor");
    // Delivers what the building above has queued, so that a test starts without leftovers.
    KIVPrdDispatchCurrentEvent(nullptr, 0, nullptr);
  }

  // Declared before the assemblies, so it exists while they are built and is destroyed after them.
  TestApplication application;
  const TestAssembly line{"Line"}, pump{"Pump"};
};

template <class Notification>
KIV_var<Notification> Retargeted(KIVNotification* source, const KIVIProduct_var& target) {
  // Adopt takes over the reference that the call returns. An empty result means that the news does
  // not concern `target`.
  return KIVNotification_var::Adopt(PrdUpdateNotification(target, source));
}

// Notifications

TEST(ProductNotification, KnowsItsCloneItsOppositeAndWhenToReplay) {
  const Line f;
  const KIVIProduct_var pump = f.pump.Root(), bolt = f.pump.Find("Bolt.1");
  const KIVListValKIVBaseUnknown_var bolts{bolt};
  // An empty `opposite` means that there is no undo notification. An added component is undone at
  // once, while it is still there, and redone deferred, when it is back; a removal mirrors this.
  // Of the two MultiDelete rows, only the one with a list of children has an opposite.
  const struct {
    KIV_var<KIVModelNotification> notification;
    const char* opposite;
    PrdDispatchMode undo, redo;
  } cases[] = {
      {KIVNew<KIVPrdProductAddedNotification>(pump, bolt), "ProductRemoved", PrdAtOnce,
       PrdDeferredOnce},
      {KIVNew<KIVPrdProductRemovedNotification>(pump, bolt), "ProductAdded", PrdDeferredOnce,
       PrdAtOnce},
      {KIVNew<KIVPrdMultiImportNotif>(pump, 0), "MultiDelete", PrdAtOnce, PrdAtOnce},
      {KIVNew<KIVPrdMultiDeleteNotif>(pump, &bolts), "MultiImport", PrdDeferredOnce, PrdAtOnce},
      {KIVNew<KIVPrdMultiDeleteNotif>(pump, 0), "", PrdDeferredOnce, PrdAtOnce},
      {KIVNew<KIVPrdMovedNotification>(pump), "Moved", PrdDeferred, PrdDeferred},
      {KIVNew<KIVPrdReorderNotification>(pump, &bolts, nullptr), "Reorder", PrdDeferred,
       PrdDeferred},
      {KIVNew<KIVPrdSetWorkModeNotification>(pump), "SetWorkMode", PrdDeferred, PrdDeferred},
      {KIVNew<KIVPrsVisuNotification>(pump, nullptr), "UnVisu", PrdAtOnce, PrdDeferredOnce},
      {KIVNew<KIVPrsUnVisuNotification>(pump, nullptr), "Visu", PrdDeferred, PrdAtOnce},
      {KIVNew<KIVPrdRepAddedNotification>(pump, nullptr), "RepRemoved", PrdAtOnce, PrdDeferredOnce},
      {KIVNew<KIVPrdRepRemovedNotification>(pump, nullptr), "RepAdded", PrdDeferred, PrdAtOnce},
      {KIVNew<KIVPrdTotalNotification>(pump), "", PrdAtOnce, PrdDeferredOnce},
      {KIVNew<KIVPrdBeginDragNotification>(pump), "BeginDrag", PrdDeferred, PrdDeferred},
      {KIVNew<KIVPrdEndDragNotification>(pump), "", PrdDeferred, PrdDeferred},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.notification->IsA());
    // The checks below use the clone, so a field that Clone leaves out shows up as a wrong
    // product, opposite or mode.
    const auto clone = KIVNotification_var::Adopt(c.notification->Clone());
    EXPECT_STREQ(clone->IsA(), c.notification->IsA());
    EXPECT_EQ(KIVIProduct_var::Adopt(GetModifiedProduct(clone)), pump);
    EXPECT_EQ(ShortName(KIVNotification_var::Adopt(PrdGetUndoNotification(clone))), c.opposite);
    EXPECT_EQ(PrdGetMode(clone, PrdUndo), c.undo);
    EXPECT_EQ(PrdGetMode(clone, PrdRedo), c.redo);
  }
}

TEST(ProductNotification, TellsAnotherInstanceOfItsOwnComponents) {
  const Line f;
  const KIVIProduct_var second = f.line.Find("Pump.2"), motor = f.line.Find("Motor.1");
  const auto added = KIVNew<KIVPrdProductAddedNotification>(f.pump.Root(), f.pump.Find("Bolt.1"));
  // Set so that the check below can tell whether the flag survives the change of target.
  added->UseNotifForReplace();

  const auto seen = Retargeted<KIVPrdProductAddedNotification>(added, second);
  EXPECT_EQ(second, seen->GetFather());
  // The created object is translated along with the father: Bolt.1 of the pump becomes Bolt.1
  // below Pump.2.
  EXPECT_EQ(f.line.Find("Pump.2/Bolt.1"), seen->GetCreatedObject());
  EXPECT_TRUE(seen->IsItAReplaceNotif());
  EXPECT_FALSE(seen->IsReinitVisuNotif());
  // Motor.1 has no counterpart of the bolt, and a null target has no components, so both get
  // nothing.
  EXPECT_FALSE(Retargeted<KIVNotification>(added, motor));
  EXPECT_FALSE(Retargeted<KIVNotification>(added, nullptr));

  // The motor is no child of the pump, so of these two entries only the bolt has a counterpart in
  // Pump.2.
  const KIVListValKIVBaseUnknown_var both{f.pump.Find("Bolt.1"), motor};
  const auto many = KIVNew<KIVPrdMultiImportNotif>(f.pump.Root(), &both);
  EXPECT_THAT(*Retargeted<KIVPrdMultiImportNotif>(many, second)->GetNewChildren(),
              ElementsAre(f.line.Find("Pump.2/Bolt.1")));
}

TEST(ProductNotification, TellsAnotherInstanceOfItsOwnRepresentationAndConnection) {
  const Line f;
  const KIVIProduct_var second = f.line.Find("Pump.2"), motor = f.line.Find("Motor.1");
  f.pump.Root()->AddShapeRepresentation("model", "Cover.model", "Cover");
  KIVIPrdRepresentation_var cover, ofSecond;
  KIVIProductRep_var(f.pump.Root())->GetRep("Cover", cover, 0);
  KIVIProductRep_var(second)->GetRep("Cover", ofSecond, 0);
  // The two handles must differ, or the comparison below would also pass if the representation
  // were handed on untranslated.
  ASSERT_TRUE(cover && ofSecond && cover != ofSecond);
  const auto hidden = KIVNew<KIVPrdRepRemovedNotification>(f.pump.Root(), cover);
  const auto seen = Retargeted<KIVPrdRepRemovedNotification>(hidden, second);
  EXPECT_EQ(KIVIPrdRepresentation_var::Adopt(seen->GetRep()), ofSecond);
  EXPECT_FALSE(Retargeted<KIVNotification>(hidden, motor));

  const KIVIPrdDiscipline_var geometry = f.pump.Root()->GetDiscipline("ASMGEOMETRY", 1);
  const KIVIPrdConnection_var joint = geometry->CreateConnection("Joint", nullptr, nullptr);
  const auto added = KIVNew<KIVPrdConnectionAddedNotification>(f.pump.Root(), joint, 0, 0);
  const auto own = Retargeted<KIVPrdConnectionAddedNotification>(added, second);
  // The connection lies two levels below its product, so its grandfather tells which instance it
  // belongs to.
  EXPECT_EQ(KIVISpecObject_var(own->GetCreatedObject())->GetFather()->GetFather(), second);
  EXPECT_EQ(own->GetConnectionsCount(), 1);
  EXPECT_FALSE(own->ContainerOnly());
  EXPECT_FALSE(Retargeted<KIVNotification>(added, motor));
}

TEST(ProductNotification, OppositeForgetsThePositionAndSwapsTheOrders) {
  const Line f;
  const auto moved = KIVNew<KIVPrdMovedNotification>(f.line.Root(), KIVMathTransformation());
  EXPECT_TRUE(moved->IsSet());
  // The same object is returned, not a new one, and loses its position in the call; that is why
  // IsSet is checked before and after.
  EXPECT_EQ(KIVNotification_var::Adopt(moved->GetUndoNotification()), moved);
  EXPECT_FALSE(moved->IsSet());

  // The new order holds Pump.2 and the old one Pump.1; in the opposite, Pump.1 is the new order
  // and Pump.2 the old.
  const KIVListValKIVBaseUnknown_var now{f.line.Find("Pump.2")}, before{f.line.Find("Pump.1")};
  const auto reordered = KIVNew<KIVPrdReorderNotification>(f.line.Root(), &now, &before);
  const KIV_var<KIVPrdReorderNotification> back =
      KIVNotification_var::Adopt(reordered->GetUndoNotification());
  EXPECT_EQ(*back->GetNewList(), before);
  EXPECT_EQ(*back->GetOldList(), now);
}

// The dispatcher

TEST(RootEventDispatcher, DeliversOnceAtTheEndOfTheTransaction) {
  Line f;
  Listener listener;
  listener.reaction = [](KIVNotification* notification) {
    if (auto* const all = dynamic_cast<KIVPrdGlobalNotification*>(notification)) {
      // Counts the two queued notifications, ProductAdded and Moved; the closing EndDispatch and
      // Global are not among them.
      EXPECT_EQ(all->GetListOfNotification()->Size(), 2);
    }
    PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr);  // is never delivered
  };
  f.application.Do([&] {
    TestAssembly::Add(f.pump.Root(), "Seal");
    PrdRaise<KIVPrdMovedNotification>(PrdForThisProduct, f.line.Find("Pump.1"));
    // Still inside the transaction, so both notifications are waiting and nothing has been heard.
    EXPECT_THAT(listener.Take(), IsEmpty());
    __InteractiveMode = 0;
  });
  EXPECT_THAT(listener.Take(), ElementsAre("ProductAdded", "Moved", "EndDispatch", "Global"));
  // The command left the mode at 0, and by the end of the delivery it is 1 again.
  EXPECT_EQ(__InteractiveMode, 1);

  // The queue was emptied by the delivery, so ending once more announces nothing, not even
  // EndDispatch.
  f.application.EndTransaction();
  EXPECT_THAT(listener.Take(), IsEmpty());
}

TEST(RootEventDispatcher, AnnouncesNothingThatWasTakenBackOrRaisedWhileOff) {
  Line f;
  Listener listener;
  EXPECT_EQ(f.application.Transaction([&] {
    TestAssembly::Add(f.pump.Root(), "Seal");
    // The error makes Transaction answer E_FAIL and takes the Seal back, and its ProductAdded goes
    // with it.
    KIVInputError("refused", "test").raise();
  }),
            E_FAIL);
  f.application.Do([] {
    // Works for its own scope: what is raised meanwhile is not made up for when the transaction
    // ends after it.
    const KIVPrdDispatchOff off;
    PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr);
  });
  EXPECT_THAT(listener.Take(), IsEmpty());
}

TEST(RootEventDispatcher, AFailedCommandTakesBackOnlyItsOwnNotifications) {
  Line f;
  Listener listener;
  PrdRaise<KIVPrdMovedNotification>(PrdForThisProduct, f.line.Find("Pump.1"));
  PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr);
  (void)f.application.Transaction([&] {
    // Flushes from within the failing command a move that was raised before it. "Moved" must then
    // appear exactly once, neither lost with the command nor repeated after it, while the
    // ProductAdded of the Seal is gone.
    KIVPrdGetRootEventDispatcher()->FlushPrdMovedNotif();
    TestAssembly::Add(f.pump.Root(), "Seal");
    KIVInputError("refused", "test").raise();
  });
  EXPECT_THAT(listener.Take(), ElementsAre("Moved", "Update", "EndDispatch", "Global"));
}

TEST(RootEventDispatcher, KeepsNewsFromOutsideATransactionOnlyForThoseWhoListen) {
  // Empties the queue, raises one notification outside a transaction and counts what stays; having
  // no queue counts as 0.
  const auto kept = [] {
    KIVPrdDispatchCurrentEvent(nullptr, 0, nullptr);
    PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr);
    const auto* const queue = KIVPrdGetRootEventDispatcher()->GetListOfNotification();
    return queue ? queue->Size() : 0;
  };
  const Line f;
  EXPECT_EQ(kept(), 0);
  __InteractiveMode = 0;  // as a program does that adds many components
  PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr);
  EXPECT_EQ(kept(), 0);
  EXPECT_EQ(__InteractiveMode, 1);
  // From here on somebody listens, so the same steps that kept nothing before now keep one
  // notification.
  const Listener listener;
  EXPECT_EQ(kept(), 1);
}

TEST(RootEventDispatcher, GoesOnAfterASubscriberThrewAndUnderAnotherApplication) {
  Listener listener;
  const auto raise = [] { PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr); };
  {
    TestApplication first;
    // The throw ends the delivery after "Update", so EndDispatch and Global are missing and the
    // transaction reports E_FAIL.
    listener.reaction = [](KIVNotification*) { KIVInputError("refused", "test").raise(); };
    EXPECT_EQ(first.Transaction(raise), E_FAIL);
    EXPECT_THAT(listener.Take(), ElementsAre("Update"));
    listener.reaction = nullptr;
    // Raised outside a transaction, so it is still waiting when `first` is destroyed. The next
    // application delivers it along with its own, which makes two updates.
    raise();
  }
  TestApplication().Do(raise);
  EXPECT_THAT(listener.Take(), ElementsAre("Update", "Update", "EndDispatch", "Global"));

  TestApplication outer;
  {
    const TestApplication inner;  // the main one, so the queue waits for its next transaction
    outer.Do(raise);
  }
  // With `inner` gone, `outer` delivers again: the update that waited from its previous command,
  // then this one.
  outer.Do(raise);
  EXPECT_THAT(listener.Take(), ElementsAre("Update", "Update", "EndDispatch", "Global"));
}

TEST(RootEventDispatcher, LetsDragsAndFlushedMovesPassTheQueue) {
  Line f;
  Listener listener;
  const KIVIPrdTransactionalEventMgt_var dragged(f.line.Find("Pump.1"));
  f.application.Do([&] {
    Must(dragged->BeginDrag());
    PrdRaise<KIVPrdMovedNotification>(PrdForThisProduct, f.line.Find("Pump.1"));
    PrdRaise<KIVPrdUpdateNotification>(PrdForAllInstances, nullptr);
    PrdRaise<KIVPrdMovedNotification>(PrdForThisProduct, f.line.Find("Pump.2"));
    // Both moves come out ahead of the update that was raised between them; the update stays
    // queued until the transaction ends.
    KIVPrdGetRootEventDispatcher()->FlushPrdMovedNotif();
    Must(dragged->EndDrag());
    EXPECT_THAT(listener.Take(), ElementsAre("BeginDrag", "Moved", "Moved", "EndDrag"));
  });
  EXPECT_THAT(listener.Take(), ElementsAre("Update", "EndDispatch", "Global"));
}

// Undo records

/// Notes how many components its product has at each undo that replays it.
class Probe : public KIVPrdModify {
 public:
  // The mode given here holds for undo and redo alike, since GetMode ignores its argument.
  Probe(KIVIProduct* product, PrdDispatchMode mode) : KIVPrdModify(product), m_mode(mode) {}

  PrdDispatchMode GetMode(PrdEditionType) override { return m_mode; }
  // The undo asks for the opposite at the moment of replay, so the component count taken here
  // shows how far the data was back. Null means that nothing is sent on.
  KIVNotification* GetUndoNotification() override {
    EXPECT_TRUE(KIVPrdPrivateServices::AreWeInUndoRedoContext());
    counts.push_back(KIVIProduct_var(GetObject())->GetChildrenCount());
    return nullptr;
  }

  std::vector<int> counts;

 private:
  const PrdDispatchMode m_mode;
};

TEST(ProductModification, ReplaysOnceForAllDocumentsInItsTurnOrWhenAllDataIsBack) {
  Line f;
  KIV_var<Probe> atOnce, deferred, deferredOnce, unlogged;
  f.application.Do([&] {
    TestAssembly::Add(f.pump.Root(), "Seal");
    atOnce = PrdRaise<Probe>(PrdForAllInstances, f.pump.Root(), PrdAtOnce);
    deferred = PrdRaise<Probe>(PrdForAllInstances, f.pump.Root(), PrdDeferred);
    deferredOnce = PrdRaise<Probe>(PrdForAllInstances, f.line.Find("Pump.2"), PrdDeferredOnce);
    // Keeps the record raised under it out of the undo log, so its `counts` stays empty.
    const KIVPrdLogLock lock;
    unlogged = PrdRaise<Probe>(PrdForAllInstances, f.pump.Root(), PrdAtOnce);
  });
  f.line.Undo();
  f.line.Redo();
  f.pump.Undo();

  // The pump has two components with the Seal and one without. The record replayed at once still
  // sees 2, the deferred ones see 1 after the Seal is gone. Two undos, one from each document,
  // give two entries, though the pump has two instances in the line.
  EXPECT_THAT(atOnce->counts, ElementsAre(2, 2));
  EXPECT_THAT(deferred->counts, ElementsAre(1, 1));
  EXPECT_THAT(deferredOnce->counts, ElementsAre(1, 1));
  EXPECT_THAT(unlogged->counts, IsEmpty());
  EXPECT_FALSE(KIVPrdPrivateServices::AreWeInUndoRedoContext());
}

TEST(ProductModification, ShowsTheViewsAComponentThatAnswers) {
  Line f;
  f.application.Do([&] {
    const KIVIProduct_var pump = f.pump.Root();
    PrdRaise<KIVPrdProductAddedNotification>(PrdForThisProduct, pump,
                                             pump->AddProduct("Seal", f.pump.Container()));
  });
  Listener view(f.pump.Root());
  view.reaction = [](KIVNotification* notification) {
    // The component must still answer when the view hears of it. So its removal is told before the
    // undo takes it away, and its return after the redo has brought it back.
    EXPECT_FALSE(dynamic_cast<KIVModelEntityNotification&>(*notification).GetObject()->IsNull());
  };
  f.pump.Undo();
  EXPECT_THAT(view.Take(), ElementsAre("ProductRemoved"));
  f.pump.Redo();
  EXPECT_THAT(view.Take(), ElementsAre("ProductAdded"));
}

TEST(ProductModification, ReachesTheViewsOfEveryDocumentOnceWhicheverIsEdited) {
  // No product is called "none", so in that round no editor is activated.
  for (const char* edited : {"none", "Line", "Pump"}) {
    SCOPED_TRACE(edited);
    KIVResetSession();
    const KIVApplicationFrame frame;
    Line f;  // whose documents have never been saved
    for (const TestAssembly* each : {&f.line, &f.pump}) {
      Must(KIVPrdServicesUI::AddRootVisualizedProduct(each->Root()));
      if (NameOf(each->Root()) != edited) continue;
      KIVIEditor_var(each->Document())->GetEditor()->Activate();
      ASSERT_TRUE(KIVFrmEditor::GetCurrentEditor());
    }
    // Taken out through Pump.1, the bolt is missing in the shared pump, so views of Pump.2 and of
    // the pump itself must hear of it too.
    f.application.Do([&] { TestAssembly::Remove(f.line.Find("Pump.1/Bolt.1")); });
    Listener inLine(f.line.Find("Pump.2")), inPump(f.pump.Root());

    f.line.Undo();
    f.line.Redo();
    f.pump.Undo();
    for (Listener* view : {&inLine, &inPump}) {
      std::vector<std::string> heard = view->Take();
      // Other model events may arrive as well; only the added and removed components are compared,
      // one for each of undo, redo and undo.
      std::erase_if(heard, [](const std::string& name) { return !name.starts_with("Product"); });
      EXPECT_THAT(heard, ElementsAre("ProductAdded", "ProductRemoved", "ProductAdded"));
    }
  }
}

TEST(ProductModification, ReachesTheViewsWhenItsStepAlsoTakesTheEditedInstanceAway) {
  const KIVApplicationFrame frame;
  Line f;
  const TestAssembly plant("Plant");
  KIVIEditor_var(plant.Document())->GetEditor()->Activate();
  Must(KIVPrdServicesUI::AddRootVisualizedProduct(f.pump.Root()));
  // One step puts the pump into the plant and takes its bolt. Undoing it removes the edited
  // document's instance of the pump, yet the pump's own view must hear that the bolt is back.
  f.application.Do([&] {
    TestAssembly::Add(plant.Root(), f.pump);
    TestAssembly::Remove(f.pump.Find("Bolt.1"));
  });
  Listener view(f.pump.Root());
  plant.Undo();
  EXPECT_THAT(view.Take(), testing::Contains("ProductAdded"));
}

TEST(ProductModification, PutsTheViewsRightAtOnceWhenACommandFails) {
  Line f;
  Must(KIVPrdServicesUI::AddRootVisualizedProduct(f.line.Root()));
  // Gives the later undo a successful step of its own to take back.
  f.application.Do([&] { Place(f.line.Find("Motor.1"), 1, 0, 0); });
  Listener view(f.line.Find("Pump.2"));
  EXPECT_EQ(f.application.Transaction([&] {
    TestAssembly::Remove(f.pump.Find("Bolt.1"));
    // Drops the news of the removal, so the list checked afterwards holds only what the failure
    // brought.
    view.Take();
    KIVInputError("failed", "test").raise();
  }),
            E_FAIL);
  EXPECT_THAT(view.Take(), testing::Contains("ProductAdded"));

  f.line.Undo();  // finds nothing of the failed command waiting
  EXPECT_THAT(view.Take(), IsEmpty());
}

TEST(SmallRecords, ASaveShapeLinkComesAndGoesWithItsStep) {
  Line f;
  const TestPart shape("Shape");
  KIVDocument* const line = f.line.Document();
  f.application.Do([&] { Must(KIVPrdDocServices::AddSaveShapeLink(line, shape.Document(), 1)); });
  f.application.Do(
      [&] { Must(KIVPrdDocServices::RemoveSaveShapeLink(line, shape.Document(), 1)); });

  std::vector<bool> linked;
  // Both steps are done at the start, so there is no link. The first undo brings it back, the
  // second takes away its adding; the redos add and remove it again.
  for (const bool isUndo : {true, true, false, false}) {
    isUndo ? f.line.Undo() : f.line.Redo();
    linked.push_back(line->IsDocForUndo(shape.Document()));
  }
  EXPECT_THAT(linked, ElementsAre(true, false, true, false));
}

TEST(RootEventDispatcher, WhatASubscriberChangesLeavesTheViewsWithItsStep) {
  Line f;
  const TestAssembly plant("Plant");
  Listener automation;
  // The Seal's arrival makes this subscriber change a second document during the delivery, after
  // the command itself has run.
  automation.reaction = [&](KIVNotification* notification) {
    if (ShortName(notification) == "ProductAdded") TestAssembly::Add(plant.Root(), "Frame");
  };
  f.application.Do([&] { TestAssembly::Add(f.line.Root(), "Seal"); });
  const ShownRoot window(plant.Root());
  const auto countDrawn = [&] {
    return dynamic_cast<KIV3DBagRep&>(*KIVI3DGeoVisu_var(plant.Root())->GiveRep()).GetNbChildren();
  };
  // One Frame is drawn, so the reaction ran once and was not set off again by the component it
  // added.
  EXPECT_EQ(countDrawn(), 1);
  // Undone through the line, not the plant: the Frame belongs to the same step as the Seal and has
  // to leave the picture and the data with it.
  f.line.Undo();
  EXPECT_EQ(countDrawn(), 0);
  EXPECT_EQ(plant.Dump(), "Plant\n");
}

// Model events

TEST(ProductModelEvents, ReachTheFatherOnceAlsoAfterItHasDisconnected) {
  // The cast gives both entries the type const char*; a bare nullptr beside a string literal would
  // leave the list without a common type.
  for (const char* forwarding : {static_cast<const char*>(nullptr), "1"}) {
    SCOPED_TRACE(forwarding ? "forwarded" : "connected");
    KIVResetSession();
    // Set before the line is built, so it is in force when the products are made.
    const ScopedEnv setting("PRD_PERFOS_6", forwarding);
    const Line f;
    const KIVIModelEvents_var father(f.line.Root()), motor(f.line.Find("Motor.1"));
    Listener view(father);

    father->ConnectTo(motor);
    motor->Dispatch(KIVPrdUpdateNotification(nullptr));
    // After this the motor is no longer connected, and still its next event must reach the father,
    // and only once.
    father->DeconnectFrom(motor);
    motor->Dispatch(KIVPrdMovedNotification(nullptr));
    EXPECT_THAT(view.Take(), ElementsAre("Update", "Moved"));
  }
}

TEST(ProductModelEvents, TellThoseAboveAndChangeNoPictureButTheirOwn) {
  for (const char* forwarding : {static_cast<const char*>(nullptr), "1"}) {
    SCOPED_TRACE(forwarding ? "forwarded" : "connected");
    KIVResetSession();
    const ScopedEnv setting("PRD_PERFOS_6", forwarding);
    const Line f;
    const ShownRoot window(f.line.Root());
    Listener view{KIVIModelEvents_var(f.line.Root())};
    const KIVIModelEvents_var bolt(f.line.Find("Pump.1/Bolt.1"));
    KIVVisPropertiesValues values;
    values.SetValue(KIVVisColor, 0xff0000);
    bolt->Dispatch(KIVPrdMovedNotification(nullptr));
    bolt->Dispatch(
        KIVModifyVisProperties(bolt, KIVPathElement(bolt), KIVVisLook, KIVVisColor, values));
    // The bolt lies two levels below the line, and each of its two events must arrive there
    // exactly once.
    EXPECT_EQ(view.Take().size(), 2u);
    const std::string picture(KIVI3DGeoVisu_var(f.line.Root())->GiveRep()->Print().ToUtf8());
    // "Bolt.1 " has seven characters, so the first colour in the printed picture must be the one
    // of Bolt.1, not of a product printed before it. With no colour at all the sum wraps around to
    // 6 and the check fails.
    EXPECT_EQ(picture.find("color"), picture.find("Bolt.1 color") + 7) << picture;
  }
}

// Errors

TEST(MultiError, GrowsBehindMultiErrorsOnlyAndIsThrownWithItsChain) {
  KIVPrdMultiError first("first", "test");
  // A plain error cannot carry others behind it, so the next Append takes its place. "second" is a
  // multi error, so "third" goes behind it instead.
  first.Append(KIVNew<KIVInputError>("replaced", "test"));
  first.Append(KIVNew<KIVPrdMultiError>("second", "test"));
  first.Append(KIVNew<KIVInputError>("third", "test"));

  std::vector<std::string> keys;
  try {
    first.raise();
  } catch (const KIVThrownError& thrown) {
    for (KIVError_var error = thrown.Error(); error;) {
      keys.push_back(error->GetMsgId());
      // The conversion is empty for a plain error such as "third", and this ends the walk.
      const KIVPrdMultiError_var multi(error);
      error = KIVError_var::Adopt(multi ? multi->GetPreviousError() : nullptr);
    }
  }
  EXPECT_THAT(keys, ElementsAre("first", "second", "third"));
}

}  // namespace
