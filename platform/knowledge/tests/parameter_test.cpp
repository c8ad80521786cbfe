/*
 * Checks parameters in a scratch document: those bound to attributes of a valve, stored ones,
 * their sets, proxies and relations. The fixture defines the feature type "Valve" and makes one;
 * tests change it directly or inside `Command`, whose work is then undone as one step. `Watcher`
 * turns the events it hears into texts, which `Take` hands over and clears, so that each check
 * sees the news since the last one.
 */
#include <gmock/gmock.h>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/testing/ScratchDocument.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Notes the events of parameters.
struct Watcher final : KIVEventSubscriber {
  void Watch(const KIVIParmEvents_var& events) {
    const std::pair<const char*, const char*> all[] = {{events->GetValueChangedEvent(), "value "},
                                                       {events->GetRenameEvent(), "rename "},
                                                       {events->GetRemoveEvent(), "remove "}};
    for (const auto& [event, word] : all) {
      // The word travels as the callback's user data and comes back in `On`. It is a string
      // literal, so it outlives each subscription; `On` does not write to it.
      AddCallback(this, events->GetPublisher(), event, &Watcher::On, const_cast<char*>(word));
    }
  }

  void On(const char*, void*, KIVNotification* notification, void* word, int) {
    // The cast to a reference throws for another kind of notification, so a wrong one cannot pass
    // unnoticed.
    const auto& news = dynamic_cast<KIVParmNotification&>(*notification);
    const KIVICkeParm_var parameter = news.GetInterfaceObject();
    // Name and value are read during the event. For a removal this works because the event comes
    // before the deletion.
    heard.Append(static_cast<const char*>(word) + parameter->Name() + "=" + parameter->AsString() +
                 (news.EffectiveChange() ? "" : " again"));
  }

  KIVListValKIVUnicodeString Take() { return std::exchange(heard, {}); }

  KIVListValKIVUnicodeString heard;
};

struct Parameters : testing::Test {
  Parameters() {
    EXPECT_TRUE(SUCCEEDED(KIVDefineCatalog("Valves.feat",
                                           "startup Valve\n"
                                           "  Maker text\n"
                                           "  Open boolean\n"
                                           "  Ports list integer\n")));
    valve = document.Make("Valve", "Valves.feat", "Valve");
  }

  // The document's container is itself the factory of stored parameters; the volatile factory
  // makes those that belong to no document.
  KIVICkeParmFactory_var Factory() const { return document.Container(); }
  static KIVICkeParm_var Bound(const KIVISpecAttrAccess_var& feature, const char* attribute) {
    return KIVCke::GetParm(feature, feature->GetAttrKey(attribute));
  }
  void Command(const std::function<void()>& work) {
    // A failed ASSERT leaves this helper, not the test that called it, so the test runs on.
    ASSERT_EQ(application.Transaction(work), S_OK);
  }

  static KIVListValKIVUnicodeString Names(const KIVListValKIVISpecObject_var& features) {
    KIVListValKIVUnicodeString names;
    for (const KIVISpecObject_var& feature : features) names.Append(feature->GetName());
    return names;
  }

  // Members are destroyed in reverse order: the watcher first, then the valve handle, the
  // document, and the application last.
  KIVApplication application{"test"};
  ScratchDocument document;
  KIVISpecAttrAccess_var valve;
  Watcher watcher;
};

TEST_F(Parameters, ABoundOneIsAViewOfItsAttribute) {
  // Starts from a freshly loaded document, so that the check of the dirty flag below shows that
  // asking for a parameter changes nothing. The valve must be found again, as the old handle
  // belongs to the closed document.
  document.Reopen();
  valve = document.Find("Valve");
  const KIVICkeParm_var maker = Bound(valve, "Maker");
  EXPECT_EQ(Bound(valve, "Maker"), maker);
  // An attribute that holds a list has no parameter, and neither has one that does not exist.
  EXPECT_EQ(Bound(valve, "Ports"), nullptr);
  EXPECT_EQ(Bound(valve, "Colour"), nullptr);
  EXPECT_EQ(maker->Value(), nullptr);
  EXPECT_EQ(KIVCke::GetFather(maker), valve);
  EXPECT_EQ(KIVISpecObject_var(maker)->GetFeatContainer(), document.Container());
  EXPECT_EQ(KIVILinkableObject_var(maker)->GetDocument(), document.Get());
  EXPECT_FALSE(document->GetDirty());

  const int stamp = KIVISpecObject_var(maker)->GetUpdateStamp();
  Command([&] { EXPECT_EQ(maker->Valuate("Acme"), S_OK); });
  EXPECT_EQ(valve->GetString(valve->GetAttrKey("Maker")), "Acme");
  EXPECT_GT(KIVISpecObject_var(maker)->GetUpdateStamp(), stamp);
  // The new instance has no maker of its own and shows that of the valve it was made from.
  EXPECT_EQ(Bound(KIVISpecObject_var(valve)->Instanciate("Valve.1", {}), "Maker")->AsString(),
            "Acme");
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_EQ(maker->Value(), nullptr);

  KIVISpecObject_var(valve)->remove(0);
  // The parameter goes with its feature. A handle kept beyond that is null, and writing through it
  // fails without harm to the caller.
  EXPECT_TRUE(maker->IsNull());
  EXPECT_EQ(maker->Valuate("Late"), E_FAIL);
}

TEST_F(Parameters, ASubscriptionToABoundOneOutlivesItAndHearsValuateAlone) {
  watcher.Watch(Bound(valve, "Open"));
  // With 0 as last argument, nothing is found once the temporary parameter of the line above is
  // gone. The subscription therefore rests on the valve alone.
  EXPECT_EQ(KIVCke::GetParm(valve, valve->GetAttrKey("Open"), 0), nullptr);

  Command([&] {
    EXPECT_EQ(Bound(valve, "Open")->Valuate(KIVCke::True), S_OK);
    // The text "true" is read as the value already there. The event is still sent, but without an
    // effective change, hence "again".
    EXPECT_EQ(Bound(valve, "Open")->Valuate("true"), S_OK);
  });
  EXPECT_THAT(watcher.Take(), ElementsAre("value Open=true", "value Open=true again"));

  const KIVICkeParm_var open = Bound(valve, "Open");
  ASSERT_EQ(document->Undo(), S_OK);
  // From here to the empty check, each step must stay silent: the undo above, a refused value,
  // another attribute, a direct write, and a `Valuate` with the events off.
  EXPECT_EQ(open->Valuate("ajar"), E_FAIL);
  EXPECT_EQ(Bound(valve, "Maker")->Valuate("Acme"), S_OK);
  EXPECT_EQ(valve->SetBoolean(valve->GetAttrKey("Open"), 1), S_OK);
  // Switched off through one handle, and obeyed when the value is set through another. `open`
  // keeps the parameter alive in between.
  KIVIParmEvents_var(open)->SwitchEvents(0);
  // Sets the value to false unheard, so that the later `Valuate(1)` is a real change and is noted
  // without "again".
  EXPECT_EQ(Bound(valve, "Open")->Valuate(0), S_OK);
  KIVIParmEvents_var(open)->SwitchEvents(1);
  EXPECT_THAT(watcher.Take(), IsEmpty());
  EXPECT_EQ(open->Valuate(1), S_OK);
  EXPECT_THAT(watcher.Take(), ElementsAre("value Open=true"));
}

TEST_F(Parameters, StoredOnesAreUndoneAndSavedWithTypeValueAndDriver) {
  KIVICkeParm_var angle;
  Command([&] {
    angle = Factory()->Create(KIVParmDictionary::GetType("Angle"), "Tilt");
    EXPECT_EQ(angle->Valuate("30deg"), S_OK);
    EXPECT_EQ(angle->SetDriver(Factory()->CreateRelation("Formula", {})), S_OK);
    // A text that looks like a number must come back with its zeros.
    Factory()->CreateString("Code", "007");
    Factory()->CreateObject("Target", valve);
    EXPECT_EQ(Factory()->Create(KIVParmDictionary::GetType("Boolean"), "Safe")->Valuate(1), S_OK);
  });
  EXPECT_TRUE(angle->GetImpl()->IsAKindOf("KIVCkeParmFeatureLiteral"));
  Command([&] {
    EXPECT_EQ(angle->Valuate("45deg"), S_OK);
    EXPECT_EQ(angle->SetDriver(nullptr), S_OK);
  });
  EXPECT_EQ(angle->Driver(), nullptr);
  // The first undo brings back 30deg and the driver, the second takes away all that the first
  // command made. The redo then repeats that first command alone, so 30deg is what gets saved.
  ASSERT_EQ(document->Undo(), S_OK);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_TRUE(angle->IsNull());
  ASSERT_EQ(document->Redo(), S_OK);

  document.Reopen();
  // A handle from before the reopening still answers, but with an empty text.
  EXPECT_EQ(angle->AsString(), "");
  angle = document.Find("Tilt");
  EXPECT_EQ(angle->Type()->Name(), "Angle");
  EXPECT_EQ(angle->AsString(), "30deg");
  EXPECT_EQ(angle->Driver(), document.Find("Formula"));
  EXPECT_EQ(KIVICkeParm_var(document.Find("Code"))->AsString(), "007");
  EXPECT_EQ(KIVICkeParm_var(document.Find("Safe"))->AsString(), "true");
  // Compared with the valve found in the reopened document, since `valve` still refers to the
  // closed one.
  EXPECT_EQ(KIVICkeParm_var(document.Find("Target"))->AsObject(), document.Find("Valve"));
}

TEST_F(Parameters, AStoredOneTellsOfValueNameAndRemoval) {
  const KIVIParmPublisher_var set = Factory()->CreateParameterSet("Set");
  // Four ways to delete the parameter, each of which must send the remove event once. The last one
  // deletes the set that contains it, so it has to stay last: the other passes need the set.
  const std::function<void(const KIVISpecObject_var&)> removals[] = {
      [](const KIVISpecObject_var& feature) { feature->remove(0); },
      [](const LifeCycleObject_var& feature) { feature->remove(0); },
      [&](const KIVISpecObject_var& feature) { set->RemoveChild(feature); },
      [&](const KIVISpecObject_var&) { LifeCycleObject_var(set)->remove(0); },
  };
  for (const auto& remove : removals) {
    const KIVISpecObject_var count = Factory()->CreateInteger("Count", 1);
    set->Append(count);
    watcher.Watch(count);
    const int stamp = count->GetUpdateStamp();
    EXPECT_EQ(KIVICkeParm_var(count)->Valuate(2), S_OK);
    EXPECT_GT(count->GetUpdateStamp(), stamp);
    // Setting the same name sends no event; only the change to "Total" appears below.
    EXPECT_EQ(count->SetName("Count"), S_OK);
    EXPECT_EQ(count->SetName("Total"), S_OK);
    remove(count);
    EXPECT_TRUE(count->IsNull());
    // Removing it a second time does nothing, so no second remove event is heard.
    count->remove(0);
    EXPECT_THAT(watcher.Take(), ElementsAre("value Count=2", "rename Total=2", "remove Total=2"));
  }
}

TEST_F(Parameters, AProxyOfAStoredOneFallsOutOfStepWithItsValue) {
  const KIVICkeParm_var count = Factory()->CreateInteger("Count", 1);
  KIVIProxyObject_var proxy, again;
  ASSERT_EQ(KIVIProxyFactory_var(count)->CreateProxy(document.Container(), proxy.Out()), S_OK);
  // S_FALSE means that the proxy was there already and is handed out again. `SUCCEEDED` accepts it
  // too, so the test compares the exact code.
  EXPECT_EQ(KIVIProxyFactory_var(count)->CreateProxy(document.Container(), again.Out()), S_FALSE);
  EXPECT_EQ(again, proxy);
  EXPECT_EQ(proxy->IsSynchronized(), S_OK);
  EXPECT_EQ(count->Valuate(2), S_OK);
  // The proxy was made when the value was 1. Here too S_FALSE is an answer, not a failure.
  EXPECT_EQ(proxy->IsSynchronized(), S_FALSE);
}

TEST_F(Parameters, SetsPublishThemAtEveryLevel) {
  const KIVIParmPublisher_var outer = Factory()->CreateParameterSet("Outer");
  const KIVIParmPublisher_var inner = Factory()->CreateParameterSet("Inner");
  const KIVICkeParm_var cost = Factory()->CreateInteger("Unit cost", 3);
  inner->Append(cost);
  outer->Append(inner);
  outer->Append(Factory()->CreateInteger("Count", 1));
  // The cost already has "Inner" as father, so it does not move. The volatile parameter on the
  // next line is not added either.
  outer->Append(cost);
  outer->Append(KIVParmDictionary::GetVolatileFactory()->CreateInteger("Volatile", 1));
  EXPECT_EQ(cost->RelativeName(inner), "`Unit cost`");
  // Relative to a set further out, the path names the sets in between. A name with a blank stands
  // in backquotes.
  EXPECT_EQ(cost->RelativeName(outer), "Inner\\`Unit cost`");

  KIVListValKIVISpecObject_var children;
  outer->GetDirectChildren("NoSuchInterface", children);
  // Both calls append to one list. The first gives "Inner" and "Count", as an unknown interface
  // means all features; the second gives the parameters at all levels, "Unit cost" and "Count".
  outer->GetAllChildren("KIVICkeParm", children);
  EXPECT_THAT(Names(children), ElementsAre("Inner", "Count", "Unit cost", "Count"));
  EXPECT_EQ(KIVKweServices::ListContextualParameters(outer), nullptr);

  struct Visitor final : KIVVisitorAdapter {
    HRESULT Visit(const KIVBaseUnknown_var& child) override {
      visited.Append(child);
      return child->Answers<KIVICkeParm>() ? atParameter : S_OK;
    }
    HRESULT VisitPublisherForRecursion(const KIVIParmPublisher_var&) override { return atSet; }
    HRESULT atParameter = S_OK, atSet = S_OK;
    KIVListValKIVISpecObject_var visited;
  } stopping, shallow;
  // One visitor fails at the first parameter, the other when a set is about to be entered.
  stopping.atParameter = shallow.atSet = E_FAIL;
  outer->VisitChildren(&stopping, 1);
  outer->VisitChildren(&shallow, 1);
  // The failure at "Unit cost" inside "Inner" ends the whole walk, so "Count" is not reached.
  EXPECT_THAT(Names(stopping.visited), ElementsAre("Inner", "Unit cost"));
  // Refusing to enter "Inner" leaves out its children, but the walk goes on to "Count".
  EXPECT_THAT(Names(shallow.visited), ElementsAre("Inner", "Count"));
}

TEST_F(Parameters, ARelationIsFoundFromItsOperandsAlsoAfterALoad) {
  const KIVICkeParm_var loose = KIVParmDictionary::GetVolatileFactory()->CreateInteger("", 1);
  // A volatile operand cannot be stored with the relation. The refusal must also leave no
  // half-made feature in the document.
  EXPECT_EQ(Factory()->CreateRelation("Refused", {loose}), nullptr);
  EXPECT_EQ(document.Find("Refused"), nullptr);
  ASSERT_NE(Factory()->CreateRelation("Rule", {Bound(valve, "Open")}), nullptr);

  document.Reopen();
  const KIVListValKIVBaseUnknown_var members =
      document.Container()->ListMembersHere("KIVIParmRestore");
  KIVListPtrKIVBaseUnknown restorable;
  // This list holds bare pointers; `members` holds the references and must live until the
  // restoring is done.
  for (const KIVBaseUnknown_var& member : members) restorable.Append(member);
  // The root container restores its features after a load as well, so this repeats it. The
  // relation must still be listed once among the users of "Open".
  ASSERT_EQ(KIVKweServices::RestoreLiteralForInit(&restorable), S_OK);

  valve = document.Find("Valve");
  const KIVISpecObject_var rule = document.Find("Rule");
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> users(
      valve->ListPointingObjects("KIVICkeRelationExp", valve->GetAttrKey("Open")));
  ASSERT_NE(users, nullptr);
  EXPECT_THAT(*users, ElementsAre(rule));
  EXPECT_TRUE(rule->IsUpToDate());
  // Setting an operand makes the rule out of date, which shows that the link was rebuilt after the
  // load.
  EXPECT_EQ(Bound(valve, "Open")->Valuate(1), S_OK);
  EXPECT_FALSE(rule->IsUpToDate());
}

}  // namespace
