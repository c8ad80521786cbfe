/*
 * Refuses one command on products while a ForbiddenCommand lives. The constructor puts the name
 * into a file-wide pointer and the destructor clears it; the availability extension is tied on the
 * condition that this pointer is set.
 */
#include "product/testing/ForbiddenCommand.h"

#include <string_view>

#include "platform/system/KIVError.h"
#include "product/interfaces/KIVIPrdCmdsManageAvailability.h"

namespace {

// Holds the caller's pointer, not a copy, so the text must outlive the ForbiddenCommand.
const char* s_forbidden = nullptr;

int IsOneForbidden(KIVBaseUnknown*) { return s_forbidden != nullptr; }

}  // namespace

class TestAvailability final : public KIVIPrdCmdsManageAvailability {
  KIV_CLASS(TestAvailability)

 public:
  HRESULT IsCommandAvailable(const KIVUnicodeString&) override { return S_OK; }
  HRESULT MustRaiseError(const KIVUnicodeString& command) override {
    if (command != s_forbidden) return S_OK;
    return KIVError::GetReturn(KIVReturnError, KIVNew<KIVInputError>("forbidden", "test"));
  }
  HRESULT IsDocumentInsertPossible(KIVDocument*, KIVDocument*) override {
    // The view compares characters, not addresses. It needs a non-null s_forbidden, which the tie
    // condition asks for.
    return std::string_view(s_forbidden) == "Insert" ? E_FAIL : S_OK;
  }
  HRESULT Reserved1() override { return E_FAIL; }
  HRESULT Reserved3() override { return E_FAIL; }
  HRESULT Reserved4() override { return E_FAIL; }
};

KIV_DEFINE_CLASS(TestAvailability, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE_IF(KIVIPrdCmdsManageAvailability, TestAvailability, IsOneForbidden)

ForbiddenCommand::ForbiddenCommand(const char* command) { s_forbidden = command; }
ForbiddenCommand::~ForbiddenCommand() { s_forbidden = nullptr; }
