/*
 * Runs the trace conversions and the dump functions on a small assembly: the part "Bolt" inside
 * "Pump", and "Pump" inside "Line". The fixture builds that assembly for each test, and All()
 * sends one object through the dumps and joins their output into one text. The tests then look for
 * fragments of that text, for a sound component, the root, a null pointer, a product whose
 * document was closed and one whose file is gone.
 */
#include <gmock/gmock.h>

#include <cstdio>
#include <memory>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/testing/TestAssembly.h"
#include "product/traces/KIVPrdTraceServices.h"
#include "product/traces/PrdDebug.h"

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::StartsWith;
using Trace = KIVPrdTraceServices;
using Texts = KIVListValKIVUnicodeString;

const KIVUnicodeString kError = "!!! INTERNAL ERROR !!!", kNull = "##_NULL_POINTER_##";

std::string Joined(const Texts& lines) {
  std::string text;
  for (const KIVUnicodeString& line : lines) text.append(line.ToUtf8()).append("\n");
  return text;
}

TEST(Traces, NameValuesAndSayWhenTheyCannot) {
  EXPECT_EQ(Trace::StrConvertion(DONT_SOLVE), "DONT_SOLVE");
  // A value without a name must give the error text instead of a neighbouring name.
  EXPECT_EQ(Trace::StrConvertion(static_cast<workMode>(3)), kError);
  EXPECT_EQ(Trace::StrConvertionAsRefFlag(-1), kError);
  EXPECT_EQ(Trace::StrConvertionAsHRESULT(E_FAIL), "E_FAIL");
  // An HRESULT without a name here is followed by its number as a signed decimal: 0x8007000E is
  // -2147024882.
  EXPECT_EQ(Trace::StrConvertionAsHRESULT(E_OUTOFMEMORY), kError + " (-2147024882)");
  EXPECT_THAT(Trace::StrConvertion(KIVTime(0)).ConvertToChar(),
              HasSubstr("(invalid KIVTime object)"));
  // Numbering starts at 1, not 0.
  EXPECT_EQ(Trace::Prefix({"a", "b"}, "P", true), (Texts{"P[1]=a", "P[2]=b"}));
  EXPECT_EQ(Trace::PathAsSpecNameWithPrdContext(nullptr), kNull);
  EXPECT_EQ(Trace::AllInstancesAsInstanceName(nullptr), Texts{kNull});
}

// Members are initialized before the constructor body runs, so `box` already exists when Face() is
// called there. The connector published as "Head" lies on the bolt's own root.
struct Dumps : testing::Test {
  Dumps() {
    line.Add(line.Root(), pump);
    pump.Add(pump.Root(), bolt);
    Place(pump.Find("Bolt.1"), 1, 2, 3);
    KIVIPrdObjectPublisher_var(bolt.Root())
        ->Publish("Head", bolt.Root()->AddConnector(Face("Face.1"), nullptr));
  }

  KIVILinkableObject_var Face(const char* name) const {
    return KIVShapeServices::FindElement(box, name);
  }

  /// The output of all dump functions for one object.
  static std::string All(const KIVBaseUnknown_var& object) {
    Texts lines;
    for (const auto show : {PrdDebugShowCallbacks, PrdDebugShowConnectors,
                            PrdDebugShowVirtualConnectors, PrdDebugShowContextuality}) {
      show(object, lines);
    }
    PrdDumpInverseLinks(object, lines, 0);
    PrdDumpPosition(object, lines, 1);
    PrdDumpPublications(object, lines, 0);
    // PrdDumpUpdateStamp replaces the text, so each result has to be appended before the next
    // call.
    KIVUnicodeString text;
    Trace().DumpSpecConnectors(object, text);
    lines.Append(text);
    PrdDumpUpdateStamp(object, text);
    lines.Append(text);
    lines.Append(Trace::SpecAsDocDisplayName(object));

    char* buffer = nullptr;
    std::size_t size = 0;
    FILE* const file = open_memstream(&buffer, &size);
    KIVPrdUpdateDebugUtilities::DumpPrdStructUpdateStatus(object, file, true);
    KIVPrdUpdateDebugUtilities::DumpPrdUpdatePrecedenceGraph(object, file);
    // A memory stream sets `buffer` reliably only after a flush or close, so it has to be closed
    // before the buffer is read. The buffer then belongs to the caller, who releases it with
    // free().
    std::fclose(file);
    lines.Append(buffer);
    std::free(buffer);
    return Joined(lines);
  }

  // Declared first, so the folder is destroyed after the assemblies and the part.
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
};

TEST_F(Dumps, DescribeAComponentAndChangeNoDocument) {
  const KIVIProduct_var component = line.Find("Pump.1/Bolt.1");
  KIVIConnector_var connector;
  // Gives the component the one virtual connector that the dump has to count.
  Must(KIVIPrdVConnectors_var(component)->RetrieveConnector(connector.Out(), Face("Face.2"), 4));
  // Saving comes after the last change and before the dumps. A document that is dirty at the end
  // was therefore changed by a dump.
  line.Save(folder);

  const std::string text = All(component);
  for (const char* expected :
       {"<Connectors, count = 1 >\n\t<Connector ( 0x", "< VirtualConnectors, count = 1 >", "Face.2",
        "\t<Position  1.0000, 0.0000, 0.0000  0.0000, 1.0000, 0.0000  0.0000, 0.0000, 1.0000  "
        "1.0000, 2.0000, 3.0000  />",
        "<Publications count = 1>", "name = Head, IsUpToDate = ", "\\Pump.1\\Bolt.1 \n",
        "Connector number 1 \n", " Instance: IsFollowingItsRef="}) {
    EXPECT_THAT(text, HasSubstr(expected));
  }
  // An object comes after those it depends on: Bolt, then Pump, then Line.
  EXPECT_THAT(All(line.Root()),
              ContainsRegex(
                  "NbOfObservedReps=1 - Rep1=.*1 -  Bolt .*2 -  Pump .*3 -  Line  ---> 1 update"));
  EXPECT_FALSE(line.Document()->GetDirty() || pump.Document()->GetDirty() ||
               bolt.Document()->GetDirty());
}

TEST_F(Dumps, TakeNullLostClosedAndVeryLongThings) {
  EXPECT_THAT(All(nullptr), StartsWith(kNull.ConvertToChar()));

  // A name of 5000 characters has to come out whole, up to the text that follows it.
  const std::string name(5000, 'x');
  Must(KIVISpecObject_var(line.Root())->SetName(name.c_str()));
  EXPECT_THAT(All(line.Root()), HasSubstr("name = " + name + " {Contexte=["));

  const KIVIProduct_var closed = line.Find("Pump.1");
  line.Save(folder);
  // Read the path while the document is still open; it is needed to open the assembly again.
  const KIVUnicodeString path = line.Path();
  CloseAllDocuments();
  EXPECT_THAT(All(closed), HasSubstr(kError.ConvertToChar()));

  // Only Pump's file is removed. Line still opens and knows the instance name "Pump.1", but the
  // instances below it cannot be listed.
  std::filesystem::remove(folder.Path() / "Pump.KIVProduct");
  const KIVIProduct_var lost = TestAssembly::Open(path).Find("Pump.1");
  EXPECT_THAT(All(lost), HasSubstr("Pump.1"));
  EXPECT_EQ(Trace::AllInstancesAsInstanceName(lost), Texts{kError});
}

TEST_F(Dumps, ListSubscribersAndProviders) {
  const auto publisher = KIVNew<KIVEventSubscriber>();
  AddCallback(line.Root().GetComponent(), publisher, "Moved", [](auto...) {});
  Texts lines;
  PrdDebugShowCallbacks(publisher, lines);
  EXPECT_THAT(Joined(lines), StartsWith("Callback Event: name = Moved \n\t<Subscriber 1 : ( 0x"));

  int count = 0;
  ProviderInfo* providers = nullptr;
  EXPECT_EQ(PrdDebugShowProviders(line.Root(), nullptr, &providers), E_INVALIDARG);
  Must(PrdDebugShowProviders(line.Root(), &count, &providers));
  // Takes over the array, which has to be freed with `delete[]`.
  const std::unique_ptr<ProviderInfo[]> owner(providers);
  // An assertion that ends the test, because `count - 1` is used as an index below.
  ASSERT_GT(count, 0);
  EXPECT_EQ(providers[count - 1].interfaceName, "KIVIUpdateProvider");
}

}  // namespace
