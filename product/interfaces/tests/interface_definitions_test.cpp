/*
 * Checks that each listed interface can be looked up at run time by its name as text and has the
 * expected identifier, and that a plain KIVPrdQOZFNXUserExit answers neither KIVICustomName nor
 * KIVIPrdLink.
 */
#include <gtest/gtest.h>

#include "platform/system/KIVError.h"
#include "platform/system/KIVMetaClass.h"
#include "product/interfaces/KIVICustomName.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/naming/KIVPrdQOZFNXUserExit.h"

namespace {

// Most headers of these interfaces are not included here: loading the library must be enough.
TEST(InterfaceDefinitions, AreKnownByNameWithTheirFixedIdentifiers) {
  // The identifiers are spelled out here and not taken from the headers, so a change on one side
  // alone makes the test fail.
  const struct {
    const char *name, *identifier;
  } cases[] = {
      {"KIVIDatedInverseLinks", "{44C483AA-45E8-4925-B690-9C5FDD3F8C48}"},
      {"KIVILinksFactory", "{5666281A-EAC5-11D4-9F03-00508B675461}"},
      {"KIVIPrdConnection", "{C6C3E557-E151-11D4-9F02-00508B675461}"},
      {"KIVIPrdConnections", "{C6C3E558-E151-11D4-9F02-00508B675461}"},
      {"KIVIPrdGeoSynchronize", "{A61887E1-9D65-439E-B885-8E2DF5DD9B45}"},
      {"KIVIPrdLink", "{C6C3E55A-E151-11D4-9F02-00508B675461}"},
      {"KIVIPrdLinks", "{C6C3E559-E151-11D4-9F02-00508B675461}"},
      {"KIVIPrdProxified", "{217B6EE1-455A-4165-B86F-D719218CCE63}"},
      {"KIVIPrdTempoInverseLink", "{02EC7F33-3F71-467D-A9CA-C22F9FF71B01}"},
      {"KIVIPrdVCtorsMngr", "{12EF7A46-A20F-476E-90A8-983EDFCF257F}"},
      {"KIVIPrsConnectionAdv", "{D36AD0B1-EFC4-4DBD-8A5E-BCDE7AC78B85}"},
      {"KIVIPrsConnectorAdv", "{3174FB45-6DD5-40C5-8B83-80059BAFE76F}"},
      {"KIVIPrsLateDependencies", "{0E0F48B2-D307-4FA2-87D9-9828F89B66CA}"},
      {"KIVIVirtualConnector", "{60C36090-D86D-45AC-9059-8936BFABCA14}"},
      {"KIVIVirtualLinkUpdateStamps", "{6228AB18-F70B-47F6-821F-1678C873FD8C}"},
      {"KIVIPDMLog", "{5CD86A66-8596-11D4-9061-0004AC96DDDE}"},
  };
  for (const auto& c : cases) {
    // The checks below do not stop the loop, so a failure needs the name to show which row it
    // belongs to.
    SCOPED_TRACE(c.name);
    // Starts zeroed, so that the comparison below reads a defined value even if the lookup fails
    // and writes nothing.
    IID found{};
    EXPECT_EQ(KIVMetaClass::GetInterfaceId(c.name, found), S_OK);
    EXPECT_EQ(found, kiv_detail::MakeIID(c.name, c.identifier));
  }
}

TEST(InterfaceDefinitions, UserExitAnswersNothingUntilASiteExtendsIt) {
  const auto exit = KIVNew<KIVPrdQOZFNXUserExit>();
  // Shows that the object exists, so the empty handles below mean an unanswered interface and not
  // a failed creation.
  EXPECT_STREQ(exit->IsA(), "KIVPrdQOZFNXUserExit");
  EXPECT_FALSE(KIVICustomName_var(exit));

  const KIVIPrdLink_var link(exit);
  EXPECT_FALSE(link);
  // A call through an empty handle is expected to throw KIVThrownError, so a caller that has not
  // tested the handle must be ready for that.
  EXPECT_THROW(link->UnsetValue(), KIVThrownError);
}

}  // namespace
