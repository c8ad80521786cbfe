#include <string_view>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/system/KIVEnvironment.h"
#include "product/interfaces/KIVIPrdPLMPersistency.h"

class KIVEPrdPLMPersitency final : public KIVIPrdPLMPersistency {
  KIV_CLASS(KIVEPrdPLMPersitency)

 public:
  HRESULT get_PersistencyMode(int& mode) override {
    mode = 0;
    const KIVIPDMPersistency_var managed(this);
    int stored = 0;
    if (managed && FAILED(managed->GetPersistencyMode(stored))) return E_FAIL;
    mode = stored == 2 || stored == 4;
    return S_OK;
  }

  HRESULT get_PersistencyHost(int& host) override {
    const KIVBaseUnknown_var environment = KIVDocument_var(this)->GetDocEnvironment();
    const std::string_view kind = environment ? environment->IsA() : "";
    if (kind == "LOQ1" || kind == "TORVEL5") {
      host = kind == "LOQ1" ? 0 : 1;
      return S_OK;
    }
    const char* const variable = KIVGetEnv("SafeSaveDocEnv");
    const std::string_view assumed = variable ? variable : "";
    host = assumed == "LOQ4" ? 0 : assumed == "LOQ5" ? 1 : 2;
    return environment ? S_FALSE : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEPrdPLMPersitency, KIVBaseUnknown, KIVCodeExtension, "KIVProduct")
KIV_TIE(KIVIPrdPLMPersistency, KIVEPrdPLMPersitency)
