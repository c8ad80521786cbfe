// What a node shows: its text, icon, masks and short help.

#include "platform/document/KIVNoLoadScope.h"
#include "platform/exchange/KIVOtherApplications.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIOsmExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/settings/KIVPrdSettingsServices.h"
#include "product/tree/KIVCustoIconProductAdapter.h"
#include "product/tree/tests/ShownTree.h"
#include "product/view/KIVPrdTreeVisuModesServices.h"

/// Lets a test give a product the icon extensions and the central mask of another application.
class TestDecorations final : public KIVIOsmExtendable, public KIVICustoIconProductCentralMask {
  KIV_CLASS(TestDecorations)

 public:
  // The cast goes from the interface to the class behind it, so a test can reach the public
  // fields. On a reference, dynamic_cast throws std::bad_cast when the object is of another class
  // instead of giving null.
  static TestDecorations& Of(const KIVIOsmExtendable_var& product) {
    return dynamic_cast<TestDecorations&>(*product);
  }

  HRESULT GetExtension(const char*, const IID&, void**) override { return E_FAIL; }
  // The interface id is ignored: whatever the test put into extensions is handed over in a list
  // made for this call, so a later change of the field shows at the next query.
  HRESULT ListExtensions(const IID&, KIVListValKIVBaseUnknown_var*& list) override {
    list = NewListOrNull(extensions);
    return S_OK;
  }
  HRESULT GetMask(KIVUnicodeString& name) override {
    name = centralMask;
    return S_OK;
  }

  // Kept per product, since this is a data extension. The icon test fills this field on the bolt's
  // reference and centralMask on its instance, and the node of the instance shows both.
  KIVListValKIVBaseUnknown_var extensions;
  KIVUnicodeString centralMask;
};

// Bound to the type ASMPRODUCT, so tests need no registration call before they use Of().
KIV_DEFINE_CLASS(TestDecorations, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIOsmExtendable, TestDecorations)
KIV_TIE(KIVICustoIconProductCentralMask, TestDecorations)

class TestIcon final : public KIVCustoIconProductAdapter {
  KIV_CLASS(TestIcon)

 public:
  // The pointer is stored and the characters are not copied, so the text must outlive the icon.
  // The tests pass string literals.
  TestIcon(const char* icon, int hidesGears) : m_icon(icon), m_hidesGears(hidesGears) {}

  HRESULT GetIconForProduct(KIVUnicodeString& icon) override {
    icon = m_icon;
    return S_OK;
  }
  // Non-zero goes with a node without the gears mask, provided that this icon has a name. The
  // expectations with "I_Second" and with the empty name show both sides.
  int IsPossibleToAddGearsMask() override { return m_hidesGears; }

 private:
  const char* const m_icon;
  const int m_hidesGears;
};

KIV_DEFINE_CLASS(TestIcon, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICustoIconProduct, TestIcon)

/// An extension feature of another application, which gives its product the icon "I_Stamped".
class TestStamp final : public KIVCustoIconProductAdapter {
  KIV_CLASS(TestStamp)

 public:
  HRESULT GetIconForProduct(KIVUnicodeString& icon) override {
    icon = "I_Stamped";
    return S_OK;
  }
};

// STAMP is the startup that the icon test declares in Stamps.feat. A product gets this icon once
// an extension of that type has been activated on it.
KIV_DEFINE_CLASS(TestStamp, KIVCustoIconProductAdapter, KIVDataExtension, "STAMP")
KIV_TIE(KIVICustoIconProduct, TestStamp)

class TestVault final : public KIVIIconProvider, public KIVIPrdNodeShortHelpProvider {
  KIV_CLASS(TestVault)

 public:
  // Names and records run in parallel, and of the three pairs one can be shown: "I_Locked" with
  // {5, 6, 1} becomes I_Locked(5,6). The second has no usable name and the third has a null
  // record. The arrays come from new[] and are not kept here.
  HRESULT GetMasks(KIVBaseUnknown*, KIVListValKIVUnicodeString& names, int**& records) override {
    names = {"I_Locked", "not a name", "I_Unplaced"};
    // Raised after the names are filled in but before the records are allocated. The caller is
    // thus left with names that have no records, and nothing allocated here is lost.
    if (raises) KIVInputError("broken", "test").raise();
    records = new int* [3] { new int[3]{5, 6, 1}, new int[3]{0, 0, 1}, nullptr };
    return S_OK;
  }
  HRESULT GetIcon(KIVBaseUnknown*, KIVUnicodeString& icon) override {
    icon = "I_Vault";
    return S_OK;
  }
  HRESULT GetShortHelp(KIVBaseUnknown*, KIVUnicodeString& text) override {
    // Appends instead of assigning, which lets the test see that the standard text is already in
    // place when a provider is asked: "Bolt (Bolt.1)" becomes "Bolt (Bolt.1) is locked".
    text += " is locked";
    return S_OK;
  }

  // Public so that a test can switch it on after the object has been registered.
  bool raises = false;
};

KIV_DEFINE_CLASS(TestVault, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIIconProvider, TestVault)
KIV_TIE(KIVIPrdNodeShortHelpProvider, TestVault)

/// A document attribute of any type, whose value is 2.
class TestAttribute final : public KIVIOmbDocumentReadAttribute {
  KIV_CLASS(TestAttribute)

 public:
  // The name is kept as a pointer, so it has to outlive the attribute. The type may be a number
  // that is none of the tk_ constants used below, as "Massless" with 0 shows.
  TestAttribute(const char* name, int type) : m_name(name), m_type(type) {}

  HRESULT GetName(KIVUnicodeString& name) override { return name = m_name, S_OK; }
  HRESULT GetType(int& type) override { return type = m_type, S_OK; }
  // There is no overload for booleans, so the value of a tk_boolean attribute has to come through
  // one of these three. The short help test expects TRUE for it.
  HRESULT GetValue(double& value) override { return value = 2, S_OK; }
  HRESULT GetValue(int& value) override { return value = 2, S_OK; }
  HRESULT GetValue(KIVUnicodeString& value) override { return value = "two", S_OK; }

 private:
  const char* const m_name;
  const int m_type;
};

KIV_DEFINE_CLASS(TestAttribute, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIOmbDocumentReadAttribute, TestAttribute)

class TestPartAttributes final : public KIVIOmbPLMDocumentProperties {
  KIV_CLASS(TestPartAttributes)

 public:
  HRESULT ListAttributes(KIVListValKIVBaseUnknown_var*& list) override {
    // The names are chosen for the filter of the short help test. "Mass" is part of both NetMass
    // and Massless, but the latter has type 0 and must stay out; "Owner" is also part of HasOwner.
    // The order here is the order of the lines in the help text.
    list = new KIVListValKIVBaseUnknown_var{
        KIVNew<TestAttribute>("NetMass", tk_double), KIVNew<TestAttribute>("Owner", tk_string),
        KIVNew<TestAttribute>("Count", tk_integer), KIVNew<TestAttribute>("Massless", 0),
        KIVNew<TestAttribute>("HasOwner", tk_boolean)};
    return S_OK;
  }
};

// Bound to KIVPart, so the bolt has these attributes while the line, which is a KIVProduct
// document, has none.
KIV_DEFINE_CLASS(TestPartAttributes, KIVBaseUnknown, KIVCodeExtension, "KIVPart")
KIV_TIE(KIVIOmbPLMDocumentProperties, TestPartAttributes)

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Googletest builds a new fixture for each TEST_F, so each of those tests starts with its own
// line, pump and bolt, and may damage them freely.
struct Nodes : testing::Test, PumpLine {};

// Takes the product through the interface that can deactivate it and returns the same object as a
// product, so that a table row can do it all in one expression.
KIVIProduct_var Deactivated(const KIVIPrdGhost_var& product) {
  Must(product->Deactivate());
  return product;
}

KIVIProduct_var Flexible(const KIVIBlockMovable_var& product) {
  product->MakeSoftAssembly(nullptr);
  return product;
}

// Records the given instance as a context of the bolt's reference. What a node shows then depends
// on which instance of the bolt is looked at: the context itself, the same bolt seen through the
// line, or an unrelated instance. The index that comes back is not needed.
void DesignBoltIn(const PumpLine& m, const KIVIProduct_var& context) {
  int index = 0;
  Must(m.bolt.Root()->AddContext(context, index));
}

// A plain TEST, because each row builds a PumpLine of its own inside the loop instead of sharing
// one from a fixture.
TEST(ProductNode, TellsTheStateOfItsProduct) {
  using Product = KIVIProduct_var;
  const std::string product = "I_PRDProduct I_PRDGearsMask(0,0)";
  // An internal component has its gears mask at (2,2), where a product with its own document has
  // it at (0,0).
  const std::string component = "I_PRDComponent I_PRDGearsMask(2,2)";
  const std::string part = product + " I_HasRepresentations(12,0)";
  const struct {
    const char* what;
    // A plain function pointer, so the lambdas in the table cannot capture anything and must
    // return exactly Product. Whatever they need comes from the PumpLine passed in.
    Product (*make)(PumpLine&);
    std::string text, look;
  } cases[] = {
      {"a reference", [](PumpLine& m) { return m.line.Root(); }, "Line", product},
      {"an instance", [](PumpLine& m) { return m.line.Find("Pump.1"); }, "Pump (Pump.1)", product},
      {"with a shape", [](PumpLine& m) { return m.line.Find("Pump.1/Bolt.1"); }, "Bolt (Bolt.1)",
       part},
      {"with a hidden shape",
       [](PumpLine& m) {
         const Product bolt = m.line.Find("Pump.1/Bolt.1");
         // Hiding the shape swaps the mask at (12,0): I_InactiveRep takes the place of
         // I_HasRepresentations and is not added to it.
         Must(KIVIAProduct_var(bolt)->DeactivateDefaultShape());
         return bolt;
       },
       "Bolt (Bolt.1)", product + " I_InactiveRep(12,0)"},
      {"internal", [](PumpLine& m) { return m.line.Add(m.line.Root(), "Kit"); }, "Kit (Kit.1)",
       component},
      {"deactivated", [](PumpLine& m) { return Deactivated(m.pump.Find("Bolt.1")); },
       "Bolt (Bolt.1)", product + " I_MaskInactive(0,0)"},
      {"internal and deactivated",
       [](PumpLine& m) { return Deactivated(m.line.Add(m.line.Root(), "Kit")); }, "Kit (Kit.1)",
       component + " I_MaskInactive(0,0)"},
      {"flexible", [](PumpLine& m) { return Flexible(m.line.Find("Pump.1")); }, "Pump (Pump.1)",
       product + " I_IsSoft(0,0)"},
      {"internal and flexible",
       [](PumpLine& m) {
         const Product kit = m.line.Add(m.line.Root(), "Kit");
         m.line.Add(kit, m.bolt);
         return Flexible(kit);
       },
       "Kit (Kit.1)", component + " I_IsSoft2(0,0)"},
      {"designed here",
       [](PumpLine& m) { return DesignBoltIn(m, m.pump.Find("Bolt.1")), m.pump.Find("Bolt.1"); },
       "Bolt (Bolt.1)", part + " I_IsContextual(0,0)"},
      {"designed in its original",
       [](PumpLine& m) {
         // The context is the bolt as the pump holds it, but the node shown is that bolt reached
         // through the line, hence another mask than in the row above.
         DesignBoltIn(m, m.pump.Find("Bolt.1"));
         return m.line.Find("Pump.1/Bolt.1");
       },
       "Bolt (Bolt.1)", part + " I_MaskInstanceContext(0,0)"},
      {"designed elsewhere",
       [](PumpLine& m) {
         // Here the shown bolt is a second instance, placed directly under the line, which has no
         // part in the context.
         DesignBoltIn(m, m.pump.Find("Bolt.1"));
         return m.line.Add(m.line.Root(), m.bolt);
       },
       "Bolt (Bolt.1)", part + " I_IsContextual2(0,0)"},
      {"lost", [](PumpLine& m) { return m.Lose(m.bolt), m.line.Find("Pump.1/Bolt.1"); },
       "Bolt.1 [Bolt.KIVPart]", "I_PRDProduct I_PRDBrokenMask(12,12) I_PRDBrokenGearsMask(0,0)"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    {
      // The inner block destroys shown and then machine before the session is reset below, so
      // neither outlives the session that it was made in.
      PumpLine machine;
      const Product shown = c.make(machine);
      EXPECT_EQ(TextOf(shown), c.text);
      EXPECT_EQ(LookOf(shown), c.look);
    }
    KIVResetSession();
  }
}

TEST_F(Nodes, OfAComponentThatIsNotLoadedNameItsFileOrThePartNumberThatItRemembers) {
  line.Save(folder);
  CloseAllDocuments();
  // Must exist before the line is opened again, because it is the opening that has to leave the
  // pump unloaded. It lasts until the end of the test.
  const KIVNoLoadScope noLoad;
  TestAssembly::Open(line.Path());
  const KIVIProduct_var unloaded = line.Find("Pump.1");
  // With no reference to ask for a part number, the brackets hold the file name.
  EXPECT_EQ(TreeOf(unloaded, 1),
            ". Pump.1 [Pump.KIVProduct] "
            "[I_PRDProduct I_PRDGearsMask(0,0) I_MaskLinkNotLoaded(12,12)]\n");

  const KIVIValue_var number = KIVICkeParmFactory_var(line.Container())->CreateString("", "P-7");
  // Stores "P-7" on the instance as the part number it remembers. From then on this stands in the
  // brackets instead of Pump.KIVProduct, although the pump is still not loaded.
  Must(KIVIPrdCachedValues_var(unloaded)->Add("PartNumber", number, 1));
  EXPECT_EQ(TextOf(unloaded), "Pump.1 [P-7]");
}

TEST_F(Nodes, TakeIconsAndMasksFromApplications) {
  const KIVIProduct_var shown = pump.Find("Bolt.1");
  DesignBoltIn(*this, shown);
  // The mask is set on the instance, while the list of extensions below belongs to the reference.
  TestDecorations::Of(shown).centralMask = "I_Centre";
  auto& extensions = TestDecorations::Of(bolt.Root()).extensions;

  extensions = {KIVNew<TestIcon>("", 1)};  // without an icon, it forbids no mask
  EXPECT_EQ(LookOf(shown),
            "I_PRDProduct I_PRDGearsMask(0,0) I_HasRepresentations(12,0) I_IsContextual(0,0) "
            "I_Centre(3,3)");
  // The first icon gives the name, yet the second one's non-zero answer still removes the gears
  // mask. The contextual mask changes to its NoGears form as well.
  extensions = {KIVNew<TestIcon>("I_First", 0), KIVNew<TestIcon>("I_Second", 1)};
  EXPECT_EQ(LookOf(shown),
            "I_First I_HasRepresentations(12,0) I_IsContextualNoGears(0,0) I_Centre(3,3)");

  // Emptied so that the stamp is the sole source of the icon in the next step.
  extensions = {};
  Must(KIVDefineCatalog("Stamps.feat", "startup STAMP"));
  Must(KIVIExtendable_var(bolt.Root())->ActivateExtension("STAMP@Stamps.feat", "Stamps", 1));
  // TestStamp does not override IsPossibleToAddGearsMask, so the adapter's own answer applies and
  // the gears mask is back. The later masks are left unchecked.
  EXPECT_THAT(LookOf(shown), testing::StartsWith("I_Stamped I_PRDGearsMask(0,0) "));

  // The handle is kept because the same object is made to raise further down, after its
  // registration.
  const auto vault = KIVNew<TestVault>();
  Register(pump, IID_KIVIIconProvider, vault);
  EXPECT_EQ(LookOf(line.Root()), "I_Vault I_PRDGearsMask(0,0) I_Locked(5,6)");
  vault->raises = true;
  // An error in GetMasks costs the node the masks of this provider but not the icon, which comes
  // from a separate call.
  EXPECT_EQ(LookOf(line.Root()), "I_Vault I_PRDGearsMask(0,0)");
}

TEST_F(Nodes, HaveTheShortHelpOfAProviderOrOfTheChosenAttributes) {
  const auto help = [&](const KIVIProduct_var& product, const char* words) {
    // The variable is set for one call of the lambda and a new tree is built under it, so the
    // choices do not affect each other.
    const ScopedEnv chosen("ENABLE_ATTRIBUTE_SHOW", words);
    KIVNavigBox tree;
    tree.AddRoot(product);
    KIVUnicodeString text;
    Must(tree.GetShortHelp(KIVPathElement(product), text));
    return text;
  };
  const KIVIProduct_var shown = pump.Find("Bolt.1");
  EXPECT_EQ(help(shown, nullptr), "Bolt (Bolt.1)");
  // The words are matched as parts of names and the empty one between the semicolons matches
  // nothing, or Count would appear too. The lines follow the order of the attributes, not that of
  // the words: Mass finds NetMass, Owner finds Owner and HasOwner.
  EXPECT_EQ(help(shown, "Owner;;Mass"), "NetMass = 2.000000000\nOwner = two\nHasOwner = TRUE\n");
  EXPECT_EQ(help(shown, "Count"), "Count = 2\n");
  // A choice that matches nothing gives an empty help, not the standard text. The standard text
  // returns in the next check, where the product has no attributes at all.
  EXPECT_EQ(help(shown, "Colour"), "");
  EXPECT_EQ(help(line.Root(), "Count"), "Line");

  Register(pump, IID_KIVIPrdNodeShortHelpProvider, KIVNew<TestVault>());
  // With a provider registered, the attribute choice has no effect, even though "Count" would
  // match.
  EXPECT_EQ(help(shown, "Count"), "Bolt (Bolt.1) is locked");
}

TEST_F(Nodes, MarkTheProductThatIsBeingEdited) {
  // Not mentioned again, but it has to live as long as the editors are used below.
  KIVApplicationFrame frame;
  KIVFrmEditor* const editor = KIVIEditor_var(line.Document())->GetEditor();
  editor->Activate();
  KIVNavigBox tree;
  tree.AddRoot(line.Root());
  editor->SetUIActiveObject(tree.FindNode({"Line"}));
  EXPECT_EQ(tree.Print(),
            "- Line [I_PRDProduct I_PRDGearsMask(0,0)] active(245)\n"
            "  + Pump (Pump.1) [I_PRDProduct I_PRDGearsMask(0,0)]\n");
  editor->SetUIActiveObject(tree.FindNode({"Line", "Pump (Pump.1)"}));
  // Activating the pump's own editor moves the activity away from the line's editor, and the tree
  // is updated in that state.
  KIVIEditor_var(pump.Document())->GetEditor()->Activate();
  tree.Update();
  editor->Activate();
  // No Update follows the second activation, so the mark on the pump has to be right from the
  // activation alone.
  EXPECT_EQ(tree.Print(),
            "- Line [I_PRDProduct I_PRDGearsMask(0,0)]\n"
            "  + Pump (Pump.1) [I_PRDProduct I_PRDGearsMask(0,0)] active(245)\n");
}

// Formats

void SetFormat(const std::string& kind, const KIVUnicodeString& format) {
  Store("NodeCustomize", (kind + "Display").c_str(), 0);
  Store("NodeCustomize", (kind + "Format").c_str(), format);
  Must(KIVPrdSettingsServices::InitializeListsDisplayFormatForPrdRef());
  Must(KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefLoad());
  Must(KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefUnload());
}

TEST_F(Nodes, FollowTheUsersFormatAndShowWhatIsMalformedAsText) {
  const KIVIPrdProperties_var properties(bolt.Root());
  Must(properties->SetRevision("B"));
  KIVIParmPublisher_var own;
  Must(properties->GetUserProperties(own.Out(), 1));
  own->Append(KIVICkeParmFactory_var(bolt.Container())->CreateString("Finish", "zinc"));
  line.Save(folder);

  // Known codes between two # signs are replaced, and a property without a value gives nothing, so
  // "<#NO##@Unknown@#>" leaves "<>". Codes are case-sensitive, and an unknown one stays as text
  // but loses its closing sign: "#XY#" becomes "#XY". An unclosed or empty @ name stays as it is,
  // and so does the "@/" form, which needs the switches of the next test.
  const std::pair<const char*, const char*> cases[] = {
      {"", "Bolt (Bolt.1)"},
      {"plain", "plain"},
      {"#IN#: #PN#/#RE#", "Bolt.1: Bolt/B"},
      {"from #SRP#", "from Bolt.KIVPart"},
      {"<#NO##@Unknown@#>", "<>"},
      {"#@Finish@# #PN#", "zinc Bolt"},
      {"#XY# #pn# #ABC#", "#XY #pn #ABC"},
      {"no. #1 of #PN##", "no. #1 of Bolt#"},
      {"#@@# #@Finish", "#@@# #@Finish"},
      {"#@Finish@/#PN#", "#@Finish@/Bolt"},
  };
  for (const auto& [format, text] : cases) {
    SetFormat("InstRefLoad", format);
    EXPECT_EQ(TextOf(pump.Find("Bolt.1")), text) << format;
  }
  // The format set in the loop is for loaded instances and leaves the text of a reference alone.
  EXPECT_EQ(TextOf(bolt.Root()), "Bolt");
  SetFormat("PrdRef", "#PN# #RE#");
  EXPECT_EQ(TextOf(bolt.Root()), "Bolt B");
  // Switches back to the standard text without parsing again: the stored format remains but is no
  // longer used.
  Store("NodeCustomize", "PrdRefDisplay", 1);
  EXPECT_EQ(TextOf(bolt.Root()), "Bolt");

  Lose(bolt);
  SetFormat("InstRefUnload", "#IN# #PN# #RE#");
  // Without its reference the bolt falls back on the file name for #PN# and on "[?]" for #RE#.
  EXPECT_EQ(TextOf(pump.Find("Bolt.1")), "Bolt.1 Bolt.KIVPart [?]");
}

TEST_F(Nodes, ShowOneOfTwoAlternativeProperties) {
  // Both switches are in place before SetFormat parses the format, and they last until the end of
  // the test.
  const ScopedEnv alternatives("PS_Node_Customization", "1");
  const ScopedEnv local("PS_Node_Customization_Local", "1");
  SetFormat("PrdRef", "#@Nomenclature@/-#PN# #@Revision@/");
  // "#@Nomenclature@/" and "#PN#" form a pair of which one is shown. The nomenclature is still
  // empty, so the part number appears, and the "-" between them stays in both cases.
  // "#@Revision@/" has no second half and is kept as text.
  EXPECT_EQ(TextOf(bolt.Root()), "-Bolt #@Revision@/");
  Must(KIVIPrdProperties_var(bolt.Root())->SetNomenclature("Hex bolt"));
  EXPECT_EQ(TextOf(bolt.Root()), "Hex bolt- #@Revision@/");
}

TEST_F(Nodes, FollowThePropertiesInTheirTextsThroughUndoAndRedo) {
  SetFormat("InstRefLoad", "#PN#,#RE#,#NO#,#DF#,#DR#,#DI#,#SO#,#SN#,#@Finish@#");
  const KIVIPrdProperties_var reference(bolt.Root()), instance(pump.Find("Bolt.1"));
  KIVIParmPublisher_var own;
  Must(reference->GetUserProperties(own.Out(), 1));
  // Created but not yet given to the bolt's own properties. The table below appends it first, then
  // changes its value and name, and removes it at last.
  const KIVICkeParm_var finish =
      KIVICkeParmFactory_var(bolt.Container())->CreateString("Finish", "none");
  KIVNavigBox tree;  // without a window
  // Set before the root is added, so that the bolt's node, one level below the pump, is in the
  // tree from the start.
  tree.GetController()->SetDepth(1);
  tree.AddRoot(pump.Root());

  const KIVIValue_var zinc = KIVParmDictionary::GetVolatileFactory()->CreateString("", "zinc");
  // Each change is paired with the document whose undo takes it back: the instance's description
  // belongs to the pump, the rest to the bolt, even the Finish value that is set through the
  // instance. The order matters, as each change starts from the result of those before it.
  const std::pair<const TestDocument&, std::function<HRESULT()>> changes[] = {
      {bolt, [&] { return reference->SetRevision("B"); }},
      {bolt, [&] { return reference->SetNomenclature("Hex"); }},
      {bolt, [&] { return reference->SetDefinition("M8"); }},
      {bolt, [&] { return reference->SetDescriptionRef("steel"); }},
      {pump, [&] { return instance->SetDescriptionInst("left"); }},
      {bolt, [&] { return reference->SetSource(KivProductSourceMade); }},
      {bolt, [&] { return own->Append(finish), S_OK; }},
      {bolt, [&] { return KIVIInstance_var(instance)->SetValue("Finish", zinc); }},
      {bolt, [&] { return finish->Valuate("paint"); }},
      {bolt,
       [&] {
         return KIVCke::GetParm(reference, kPrdKeys.ASMPRODUCT_PartNumber)->Valuate("Screw");
       }},
      {bolt,
       [&] { return KIVCke::GetParm(reference, kPrdKeys.ASMPRODUCT_Revision)->Valuate("C"); }},
      {pump,
       [&] {
         // The same description as set by "left" above, now changed through its parameter, to show
         // that the tree notices both ways.
         return KIVCke::GetParm(instance, kPrdKeys.ASMPRODUCT_DescriptionInst)->Valuate("right");
       }},
      {bolt, [&] { return KIVISpecObject_var(finish)->SetName("Coating"); }},
      {bolt, [&] { return KIVISpecObject_var(finish)->SetName("Finish"); }},
      {bolt, [&] { return own->RemoveChild(finish), S_OK; }},
      {bolt, [&] { return KIVIProductRep_var(reference)->Rename("Shape 1", "Hull"); }},
  };
  for (const auto& [document, change] : changes) {
    const KIVUnicodeString before = tree.Print();
    // The copy is needed because C++17 does not let a lambda capture a structured binding.
    application.Do([&, change = change] { Must(change()); });
    const KIVUnicodeString after = tree.Print();
    // Without this check, a change that the format does not show would pass all the comparisons
    // that follow.
    EXPECT_NE(after, before);
    document.Undo();
    EXPECT_EQ(tree.Print(), before);
    // Redo leaves the change in place for the next row, which is why the text at the end holds the
    // sum of them all.
    document.Redo();
    EXPECT_EQ(tree.Print(), after);
  }
  // Revision went from B to C and the instance's description from left to right. Nothing follows
  // the last comma, because Finish was removed again.
  EXPECT_EQ(TextOf(pump.Find("Bolt.1")), "Screw,C,Hex,M8,steel,right,Made,Hull,");
}

TEST(DisplayFormat, IsTheStandardOneWhenEmptyAndIsParsedOnce) {
  KIVListValKIVUnicodeString items;
  KIVRawCollint kinds;
  // The first round reads the standard format and then stores another one. The second round must
  // still get the standard one, which proves that the stored text is not read again on each call.
  for (int round = 0; round < 2; ++round) {
    Must(KIVPrdSettingsServices::GetListsDisplayFormatForInstRefUnload(items, kinds));
    EXPECT_THAT(items, ElementsAre("Name", " [", "ShortReferencePath", "]"));
    // Runs parallel to items: 1 marks the name of a property, 0 a piece of plain text.
    EXPECT_THAT(kinds, ElementsAre(1, 0, 1, 0));
    Store("NodeCustomize", "InstRefUnloadFormat", KIVUnicodeString("#PN#"));
  }
  Must(KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefUnload());
  Must(KIVPrdSettingsServices::GetListsDisplayFormatForInstRefUnload(items, kinds));
  // Plain text closes the list even when the format ends with a property, here as an empty item.
  EXPECT_THAT(items, ElementsAre("PartNumber", ""));
}

// Other objects

TEST_F(Nodes, OfPublicationsTellWhenTheyLeadNowhere) {
  Publish("Head", "Face.1");
  Publish("Tip", "Face.2");
  const KIVIPrdObjectPublisher_var upper(pump.Root());
  // A chain of two: the pump's "Seat" leads to the bolt's "Head", which leads to a face. Breaking
  // the lower link must show on the upper publication.
  ASSERT_EQ(upper->Publish("Seat", PublicationOf(pump.Find("Bolt.1"), "Head")), 1);
  // The alias must not reach the tree, which goes on showing the published name.
  KIVIAlias_var(PublicationOf(upper, "Seat"))->SetAlias("Ignored");
  EXPECT_THAT(TreeOf(line.Find("Pump.1"), 2),
              HasSubstr("\n  - Publications\n    . Seat [I_Publication]\n"));

  ASSERT_EQ(KIVIPrdObjectPublisher_var(bolt.Root())->UnsetPublication("Head"), 1);
  const char* const unresolved = "I_Publication I_MaskUnresolved(0,0)";
  EXPECT_EQ(LookOf(PublicationOf(upper, "Seat")), unresolved);
  EXPECT_EQ(LookOf(PublicationOf(bolt.Root(), "Tip")), "I_Publication");
  // The other way to lead nowhere: "Tip" is still published, but the face behind it is gone.
  KIVShapeServices::FindElement(box, "Face.2")->remove(0);
  EXPECT_EQ(LookOf(PublicationOf(bolt.Root(), "Tip")), unresolved);

  const KIVISpecAttrAccess_var ring = PublicationOf(upper, "Seat");  // made to lead to itself
  Must(ring->SetSpecObject(ring->GetAttrKey("_Pointage"), pump.Root()));
  // Object and label together now name the pump's own "Seat". Following it would never end, so the
  // circle has to be noticed and shown as unresolved.
  Must(ring->SetString(ring->GetAttrKey("_Etiquette"), "Seat"));
  EXPECT_EQ(LookOf(ring), unresolved);
}

TEST_F(Nodes, OfAPublicationTellInAnOpenTreeThatItsParameterIsGoneOrBack) {
  const KIVICkeParm_var length =
      KIVICkeParmFactory_var(bolt.Container())->CreateInteger("Length", 20);
  const KIVIParmPublisher_var owner(bolt.Root());
  owner->Append(length);
  ASSERT_EQ(KIVIPrdObjectPublisher_var(pump.Root())->Publish("Length", length), 1);
  constexpr int kDepth = 3;
  KIVNavigBox tree;
  tree.GetController()->SetDepth(kDepth);
  tree.AddRoot(line.Root());
  const KIVUnicodeString before = tree.Print();
  application.Do([&] { owner->RemoveChild(length); });
  // A tree built afresh serves as the expected value: the one already open must reach the same
  // state without a call to Update.
  const KIVUnicodeString after = TreeOf(line.Root(), kDepth).c_str();
  EXPECT_NE(after, before);
  EXPECT_EQ(tree.Print(), after);
  // The parameter belongs to the bolt, so the undo is the bolt's, although the publication that
  // changes its look is in the pump.
  bolt.Undo();
  EXPECT_EQ(tree.Print(), before);
  bolt.Redo();
  EXPECT_EQ(tree.Print(), after);
}

TEST_F(Nodes, OfPublicationsSelectWhatTheyPublishInItsPlace) {
  Publish("Head", "Face.1");
  const KIVIParmPublisher_var shape(box);
  const KIVICkeParm_var length = KIVICkeParmFactory_var(bolt.Container())->CreateInteger("L", 4);
  // Appended to the shape and not to the bolt itself, so the path to the parameter can have more
  // between publication and parameter than the path to a face.
  shape->Append(length);
  ASSERT_EQ(KIVIPrdObjectPublisher_var(bolt.Root())->Publish("Length", length), 1);

  KIVNavigBox tree;
  // The publications lie four levels below the line: pump, bolt, the "Publications" group, and the
  // name.
  tree.GetController()->SetDepth(4);
  tree.AddRoot(line.Root());
  const auto select = [&](const char* name) {
    // Adopt takes over the path that GetSelectionPath returns. Its elements are copied into the
    // vector before that path is released.
    const auto path = KIVPathElement_var::Adopt(tree.GetSelectionPath(
        tree.FindNode({"Line", "Pump (Pump.1)", "Bolt (Bolt.1)", "Publications", name})));
    return std::vector<KIVBaseUnknown_var>(path->begin(), path->end());
  };
  const KIVIProduct_var owner = line.Find("Pump.1/Bolt.1");
  // The "Publications" group is a node of the tree but has no element in the selection.
  EXPECT_THAT(select("Head"),
              ElementsAre(line.Root(), line.Find("Pump.1"), owner, PublicationOf(owner, "Head"),
                          KIVShapeServices::FindElement(box, "Face.1")));
  auto toLength = select("Length");
  EXPECT_EQ(toLength.back(), length);
  // Checks the last element and the first four; what lies between them is left open.
  toLength.resize(4);
  EXPECT_THAT(toLength,
              ElementsAre(line.Root(), line.Find("Pump.1"), owner, PublicationOf(owner, "Length")));
}

TEST_F(Nodes, OfConnectionsAndDisciplinesHaveTheirTexts) {
  EXPECT_THAT(TreeOf(line.Root()->GetDiscipline("ASMGEOMETRY", 1), 1),
              testing::StartsWith(". CONNECTIONS"));

  const KIVISpecObject_var connection =
      KIVOsmSUHandler("PRDCONNECTION", "", "ProductModel.feat").Instanciate("C", line.Container());
  KIVNavigBox tree;
  tree.AddRoot(connection);
  tree.Update();
  // The tree was updated before the alias is set, so "Weld" can appear in it only through the
  // redraw event sent next.
  KIVIAlias_var(connection)->SetAlias("Weld");
  KIVIRedrawEvent_var(connection)->Redraw();
  EXPECT_THAT(tree.Print().ConvertToChar(), testing::StartsWith(". Weld "));
}

TEST(BrokenFeature, IsShownAndCollectedWithTheInstancesThatLackAReference) {
  const TemporaryFolder folder;
  // The GADGET type is defined in the other process alone. When this process opens the saved line,
  // it meets a feature whose type it does not know.
  ASSERT_TRUE(InNewProcess([&] {
    Must(KIVDefineCatalog("Lost.feat", "startup GADGET\n  Size integer"));
    const TestAssembly line("Line"), pump("Pump"), motor("Motor");
    pump.Add(pump.Root(), motor);
    line.Add(line.Root(), pump);
    // The pump is placed twice, so that the collection below has a chance to visit its reference
    // twice.
    line.Add(line.Root(), pump);
    const KIVISpecAttrAccess_var root(line.Root());
    Must(root->AppendSpecObject(
        root->GetAttrKey("_Component"),
        KIVOsmSUHandler("GADGET", "", "Lost.feat").Instanciate("Gadget", line.Container())));
    line.Save(folder);
    // Deleted after the save, so that the pump's file still refers to a motor that can no longer
    // be found.
    std::remove(motor.Path().ConvertToChar());
  }));
  const TestAssembly line = TestAssembly::Open(folder.File("Line.KIVProduct"));
  EXPECT_THAT(TextsBelow(line.Root()),
              ElementsAre("Pump (Pump.1)", "Pump (Pump.2)", testing::StartsWith("Gadget [")));

  KIVListValKIVBaseUnknown_var broken, withoutReference, met;
  PrdCollectBrokenChildren(line.Find("Pump.1"), broken, withoutReference, met);
  // Starting from an instance enters nothing in met. The lists are not cleared before the next
  // call, so its results add to what is already there.
  EXPECT_TRUE(met.IsEmpty());
  PrdCollectBrokenChildren(line.Root(), broken, withoutReference, met);
  const KIVIProduct_var pump = line.Find("Pump.1")->GetReferenceProduct();
  EXPECT_EQ(broken.Size(), 1);
  // Motor.1 is listed once although two instances lead to the pump; met likewise holds the line
  // and the pump's reference once each.
  EXPECT_THAT(withoutReference, ElementsAre(FindBelow(pump, "Motor.1")));
  EXPECT_THAT(met, ElementsAre(line.Root(), pump));
}

}  // namespace
