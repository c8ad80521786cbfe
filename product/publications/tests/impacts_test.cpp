#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVDialogScript.h"
#include "platform/frame/KIVFrmDialog.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualProduct.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/publications/PrdPublicationImpacts.h"
#include "product/publications/tests/PublishedLine.h"
#include "product/services/PrdLists.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

/// Three objects point at the pump's "Seat": a link and a connection of the line, and an input of a
/// guard that was designed beside the pump.
struct Impacts : PublishedLine {
  Impacts() {
    KIVUnicodeString name = "Seat";
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
    Must(link->SetValue(Publisher(ShownPump()), name));

    line.Root()
        ->GetDiscipline("ASMGEOMETRY", 1)
        ->CreateConnection("Contact", nullptr, nullptr)
        ->AddConnector(Published(ShownPump(), "Seat"), "Ends");

    const KIVIContextualProduct_var designed = unit.Add(unit.Root(), guard);
    int context = 0;
    KIVISpecObject_var input;
    Must(designed->AddContext(KIVIProduct_var(designed), context));
    Must(KIVIAsmPiecesFactory_var(guard.Container())->CreateCtxInput(input.Out()));
    Must(designed->AddObjectToContext(context, input));
    Must(KIVIPrdContextInput_var(input)->SetObject(Publisher(unit.Find("Pump.1")), name));
    EXPECT_EQ(Found(), "Face.3 of Bolt.1");
  }

  static KIVBaseUnknown_var Member(const TestDocument& document, const char* type) {
    for (const auto& member : document.Container()->ListMembersHere("KIVISpecObject")) {
      if (member->IsAKindOf(type)) return member;
    }
    return nullptr;
  }

  KIVIPrdLink_var Link() const { return Member(line, "PRDLINK"); }

  std::string FoundByLink() const {
    KIVILinkableObject_var object;
    KIVIProduct_var product;
    if (FAILED(Link()->GetPointedObject(object.Out(), product.Out()))) return "nothing";
    return Describe(object) + " of " + NameOf(product);
  }

  std::string FoundByConnection() const {
    const KIVIConnection_var connection = Member(line, "CONNECTION");
    const auto connectors = TakeList(connection ? connection->ListConnectors(nullptr) : nullptr);
    return Describe(connectors.IsEmpty() ? nullptr : connectors[1]);
  }

  std::string FoundByInput() const {
    const KIVIPrdContextInput_var input = Member(guard, "PRDCTXINPUT");
    KIVBaseUnknown_var object;
    return input && SUCCEEDED(input->GetObject(object.Out())) ? Describe(object) : "nothing";
  }

  /// What all three find.
  std::string Found() const {
    const std::string link = FoundByLink(), connection = FoundByConnection(),
                      input = FoundByInput();
    if (link == connection && link == input) return link;
    return "link: " + link + ", connection: " + connection + ", input: " + input;
  }

  /// Every stored path on the way.
  std::string Stored() const {
    std::string text = TextOf(Member(guard, "PRDCTXINPUT"), "_CntrName") + " ";
    if (const KIVISpecAttrAccess_var family = Member(line, "CONNECTORSFAMILY")) {
      text += family->GetString(family->GetAttrKey("_ToPublicNames"), 1).ConvertToChar();
    }
    text += " " + TextOf(Link(), "_TechnoPath");
    for (const KIVBaseUnknown_var& each : PrdListPublications(pump.Root())) {
      text += " " + TextOf(each, "_PubName") + "=" + TextOf(each, "_Etiquette");
    }
    return text;
  }

  /// A change made in that document is found, undone exactly, done again, and kept by the files.
  void Check(const std::function<void()>& change, const TestDocument& document,
             const std::string& expected) {
    const std::string before = Stored(), foundBefore = Found();
    application.Do(change);
    const std::string after = Stored();
    EXPECT_EQ(Found(), expected);
    document.Undo();
    EXPECT_EQ(Stored(), before);
    EXPECT_EQ(Found(), foundBefore);
    document.Redo();
    EXPECT_EQ(Found(), expected);
    line.Reopen(folder);
    EXPECT_EQ(Found(), expected);
    EXPECT_EQ(Stored(), after);
  }

  static std::function<void()> RenameInstance(const KIVIProduct_var& instance, const char* name) {
    return [=] { Must(KIVIPrdHandleImpactsOnInstance_var(instance)->RenameInstance(name)); };
  }

  static std::function<void()> Rename(const KIVIProduct_var& product, const char* from,
                                      const char* to) {
    return [=] { EXPECT_EQ(Publisher(product)->RenamePublication(from, to), 1); };
  }

  const TestAssembly guard{"Guard"};
};

TEST_F(Impacts, PathsFollowARenamedPublication) {
  Check(Rename(bolt.Root(), "Head", "Cap"), bolt, "Face.3 of Bolt.1");
  EXPECT_EQ(SeatPath(), "Bolt.1!Cap");
  const KIVISpecObject_var copy = PrdFindPublication(ShownPump(), "Seat");
  EXPECT_EQ(KIVSpecIsLocalValue(copy, PrdKeys().PUBLISHING_Etiquette), S_FALSE);

  // Asked through an instance that the link does not pass.
  const KIVIProduct_var other = unit.Add(unit.Root(), pump);
  Check(Rename(other, "Seat", "Base"), pump, "Face.3 of Bolt.1");
  EXPECT_THAT(Stored(), HasSubstr("Publication:Base!"));
}

TEST_F(Impacts, PathsFollowARenamedInstance) {
  Check(RenameInstance(pump.Find("Bolt.1"), "Screw"), pump, "Face.3 of Screw");
  Check(RenameInstance(unit.Find("Pump.1"), "Main"), unit, "Face.3 of Screw");
  EXPECT_THAT(Stored(), HasSubstr("Unit.1!Components:Main!Publication:Seat! Seat=Screw!Head"));
}

TEST_F(Impacts, ALevelBeyondThePathOrNoProductLeavesThePath) {
  const KIVIPublicationImpacts_var seat(Seat());
  for (const int level : {-1, 0, 2, 9}) seat->ChangePath(ShownPump(), level);
  seat->ChangePath(nullptr, 1);
  seat->ChangePubName("a:b", pump.Find("Bolt.1"), "Head");
  EXPECT_EQ(SeatPath(), "Bolt.1!Head");
}

TEST_F(Impacts, TheNameLeadsToWhatItPublishesNow) {
  Check([&] { Publisher(bolt.Root())->SetPublishedObject("Head", bolt.Connector("Face.5")); }, bolt,
        "Face.5 of Bolt.1");
  Check(
      [&] {
        Publisher(pump.Root())
            ->PublishLowerPublication("Seat", Publisher(pump.Find("Bolt.1")), "Tip");
      },
      pump, "Face.4 of Bolt.1");
}

TEST_F(Impacts, OnlyThePresentTargetDragsAPublicationAlong) {
  application.Do([&] { Must(KIVIPrdPublication_var(Seat())->SetPath("Bolt.1!Tip")); });
  Rename(bolt.Root(), "Head", "Cap")();
  Rename(bolt.Root(), "Cap", "Head")();
  EXPECT_EQ(SeatPath(), "Bolt.1!Tip");
  pump.Undo();
  Rename(bolt.Root(), "Tip", "End")();
  EXPECT_EQ(SeatPath(), "Bolt.1!Head");
  Rename(bolt.Root(), "Head", "Cap")();
  EXPECT_EQ(SeatPath(), "Bolt.1!Cap");
}

TEST_F(Impacts, AReplacementThatPublishesTheSameNameTakesOver) {
  const PublishingPart screw("Screw", "Face.6");
  Check(
      [&] {
        KIVIAProduct_var component;
        Must(KIVIAProducts_var(pump.Root())
                 ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")),
                                  KIVIAProduct_var(screw.Root()), 0, component.Out()));
      },
      pump, "Face.6 of Bolt.1");
}

TEST_F(Impacts, ThoseWhosePathsCrossAProductAreListed) {
  const auto impactsOf = [](KIVIProduct_var product) {
    KIVListValKIVBaseUnknown_var* objects = nullptr;
    KIVRawCollint* deltas = nullptr;
    CheckImpactsForPublication(product, 0, objects, deltas);
    const KIVRawCollint levels = TakeList(deltas);
    std::vector<std::string> impacts;
    for (const KIVBaseUnknown_var& object : TakeList(objects)) {
      impacts.push_back(Describe(object) + " " + std::to_string(levels[impacts.size() + 1]));
    }
    return impacts;
  };
  EXPECT_THAT(impactsOf(line.Root()), IsEmpty());
  EXPECT_THAT(impactsOf(line.Find("Unit.1")), Contains("Link 1"));
  EXPECT_THAT(impactsOf(ShownPump()), Contains("Link 2"));
  EXPECT_THAT(impactsOf(ShownPump()), Not(Contains("Seat 1")));
  EXPECT_THAT(impactsOf(pump.Find("Bolt.1")), ElementsAre("Seat 1", "Size 1"));
}

TEST_F(Impacts, UnpublishingReachesAllAndUndoBringsTheTargetBack) {
  Check([&] { Publisher(bolt.Root())->Unpublish("Head"); }, bolt, "nothing");
}

TEST_F(Impacts, TheDialogDecidesWhoFollowsARename) {
  Publisher(pump.Root())->Publish("Rim", PrdFindPublication(pump.Find("Bolt.1"), "Tip"));
  Publisher(pump.Root())->Publish("Toe", PrdFindPublication(pump.Find("Bolt.1"), "Tip"));
  const KIVApplicationFrame frame;
  KIVDialogScript::Answer("Warning", [](KIVDialog& dialog) {
    dynamic_cast<KIVFrmDialog&>(dialog).FindList("MultiList")->SetSelection({1});
    dialog.Press(dialog.GetOkNotification());
  });
  application.Do(Rename(bolt.Root(), "Tip", "End"));
  EXPECT_THAT(Stored(), HasSubstr("Rim=Bolt.1!Tip Toe=Bolt.1!End"));
  EXPECT_EQ(UsersOf(pump.Find("Bolt.1"), "End").Size(), 1);
  EXPECT_THAT(
      KIVDialogScript::GetShown()[1].ConvertToChar(),
      HasSubstr("[Type | Name | Source; Publication | Rim | Pump; Publication | Toe | Pump]"));
  bolt.Undo();
  EXPECT_EQ(UsersOf(pump.Find("Bolt.1"), "Tip").Size(), 2);

  KIVDialogScript::Answer("Warning",
                          [](KIVDialog& dialog) { dialog.Press(dialog.GetCancelNotification()); });
  application.Do(Rename(pump.Root(), "Seat", "Base"));
  EXPECT_EQ(Found(), "nothing");
  EXPECT_THAT(UsersOf(ShownPump(), "Base"), IsEmpty());
}

}  // namespace
