/*
 * Checks how typed parameters accept, convert and refuse values, which types have units, and how
 * delayed messages are handed over. Make creates a parameter by the name of its type, Valuate sets
 * it, and the tests read it back as text, real number, integer or object. A refused value leaves a
 * fresh parameter unset: Value gives null, the text is empty and the numbers are 0.
 */
#include <gmock/gmock.h>

#include <numbers>
#include <variant>

#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/knowledge/KIVICkeUnit.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "platform/knowledge/KIVParmDictionary.h"

namespace {

KIVICkeParm_var Make(const char* type) {
  return KIVParmDictionary::GetVolatileFactory()->Create(KIVParmDictionary::GetType(type), "p");
}

TEST(KIVICkeParm, TakesWhatItsTypeCanHold) {
  // Has to come before the loop, where Make looks this type up by its name.
  const KIVIEnumereType_var source = KIVGlobalFunctions::GetTypeDictionary()->CreateType(
      "Source", "Source", KIVParmDictionary::GetType("Enumere"), nullptr);
  source->SetValues({"Made", "Bought"});

  // The type of the literal matters: 7 is passed as an int and 7.0 as a double, so different
  // overloads of Valuate are reached. An Integer takes 7.0 but neither 7.5 nor 3e9, which is above
  // 2147483647. Plain numbers count as millimetres for a Length and as radians for an Angle, so pi
  // / 2 is shown as 90deg.
  const struct {
    const char* type;
    std::variant<const char*, int, double> given;
    const char* shown;  // null: refused
    // Stays 0 for refused values and also for texts: a String with 007 reads as 0, not as 7.
    double real = 0;
  } cases[] = {
      {"String", "007", "007"},
      {"String", "", ""},
      {"String", 7, nullptr},
      {"Integer", -7, "-7", -7},
      {"Integer", 7.0, "7", 7},
      {"Integer", "12", "12", 12},
      {"Integer", 7.5, nullptr},
      {"Integer", 3e9, nullptr},
      {"Integer", "12 apples", nullptr},
      {"Boolean", 1, "true", 1},
      {"Boolean", "false", "false"},
      {"Boolean", 2, nullptr},
      {"Real", 0.1 + 0.2, "0.3", 0.1 + 0.2},
      {"Real", "nan", nullptr},
      {"Real", "", nullptr},
      {"Real", "2mm", nullptr},
      {"Length", 25, "25mm", 25},
      {"Length", "2.5mm", "2.5mm", 2.5},
      {"Length", "2.5kg", nullptr},
      {"Angle", std::numbers::pi / 2, "90deg", std::numbers::pi / 2},
      {"Angle", "180deg", "180deg", std::numbers::pi},
      {"Source", "Bought", "Bought"},
      {"Source", "Stolen", nullptr},
      {"Object", 1, nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.type << ' ' << testing::PrintToString(c.given));
    const KIVICkeParm_var parameter = Make(c.type);
    EXPECT_EQ(std::visit([&](auto value) { return parameter->Valuate(value); }, c.given),
              c.shown ? S_OK : E_FAIL);
    EXPECT_EQ(parameter->Value(), c.shown ? parameter : nullptr);
    EXPECT_EQ(parameter->AsString(), c.shown ? c.shown : "");
    EXPECT_DOUBLE_EQ(parameter->AsReal(), c.real);
    // The integer is the real number cut off towards zero, so 2.5mm gives 2.
    EXPECT_EQ(parameter->AsInteger(), static_cast<int>(c.real));
  }
}

TEST(KIVICkeParm, TakesTheValueOfAnotherOneOfTheSameDimension) {
  const KIVICkeParm_var length = Make("Length"), real = Make("Real"), mass = Make("Mass");
  EXPECT_EQ(real->Valuate(length), E_FAIL) << "unset";
  ASSERT_EQ(length->Valuate(1.0 / 3), S_OK);
  EXPECT_EQ(real->Valuate(length), S_OK);
  // Compares exactly: a value that went through a rounded text would differ from 1.0 / 3.
  EXPECT_EQ(real->AsReal(), 1.0 / 3);
  EXPECT_EQ(mass->Valuate(length), E_FAIL);
  // The same number was refused when it came from a length. A Real has no dimension, so a mass
  // accepts it.
  EXPECT_EQ(mass->Valuate(real), S_OK);

  const KIVICkeParm_var object = Make("Object");
  EXPECT_EQ(object->Valuate(KIVParmDictionary::GetVolatileFactory()->CreateObject("", mass)), S_OK);
  EXPECT_EQ(object->AsObject(), mass);
}

TEST(KIVICkeMagnitude, IsAnsweredByDimensionsOnly) {
  const KIVICkeType_var angle = KIVParmDictionary::GetType("Angle");
  const KIVICkeType_var real = KIVParmDictionary::GetType(KIVParmDictionary::RealType);
  EXPECT_TRUE(angle->IsKindOf(KIVCkeContext::DimensionType));
  EXPECT_FALSE(real->IsKindOf(KIVCkeContext::DimensionType));
  EXPECT_EQ(KIVICkeMagnitude_var(real), nullptr);

  const KIVICkeUnit_var unit = KIVICkeMagnitude_var(angle)->CurrentUnit();
  EXPECT_EQ(unit->Symbol(), "deg");
  // An eighth of pi in radians is 180 / 8 = 22.5 degrees. The text has neither a trailing zero nor
  // the unit's symbol.
  EXPECT_EQ(KIVCkeNumbersDisplay::DoubleToString(unit->Convert(std::numbers::pi / 8), unit, 2),
            "22.5");
}

TEST(KIVCkeValueServices, DelayedMessagesWaitUntilTheyAreTaken) {
  KIVCkeValueServices::AddDelayedMessage(nullptr, "Pump", "Taken", "Part number", "E");
  const std::vector<KIVCkeDelayedMessage> messages = KIVCkeValueServices::TakeDelayedMessages();
  // Holds only if no earlier code in this process has left a message waiting. It must be an
  // ASSERT, as the next lines read the first element.
  ASSERT_EQ(messages.size(), 1u);
  EXPECT_EQ(messages[0].text, "Taken");
  EXPECT_EQ(messages[0].title, "Part number");
  // Taking the messages also empties the store, so a second call finds none.
  EXPECT_TRUE(KIVCkeValueServices::TakeDelayedMessages().empty());
}

}  // namespace
