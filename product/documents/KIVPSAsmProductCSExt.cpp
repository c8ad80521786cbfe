/*
 * Lets a product act as a coordinate system, recognised by the tag at the start of its instance
 * name, and hold a constraint status. One class serves references and instances: the name is held
 * by the reference, to which instances pass name calls on, while status and slave flag belong to
 * the instance. DeriveName relies on GetKind, cuts the name out of the instance name and stores it
 * on the reference.
 */
#include <optional>

#include "product/interfaces/KIVICSConstraintStatus.h"
#include "product/interfaces/KIVIPSCoordinateSystem.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdPresence.h"

/// A product as a coordinate system. Nothing of it is stored: a new session reads kind and name
/// from the instance names again.
class KIVPSAsmProductCSExt final : public KIVIPSCoordinateSystem, public KIVICSConstraintStatus {
  KIV_CLASS(KIVPSAsmProductCSExt)

 public:
  HRESULT GetKind(int& kind) override {
    kind = m_kind.value_or(PrdCSNeither);
    // A reference without a set kind answers PrdCSNeither, and nothing is kept for it.
    if (m_kind || IsReference()) return S_OK;

    KIVUnicodeString name;
    if (const HRESULT result = Product()->GetPrdInstanceName(name); FAILED(result)) return result;
    if (name.ToUtf8().starts_with(kPrdMasterTag)) kind = PrdCSMaster;
    if (name.ToUtf8().starts_with(kPrdSlaveTag)) kind = PrdCSSlave;
    // The result is kept, PrdCSNeither included, so a later rename of the instance does not change
    // the kind. Only SetKind does.
    m_kind = kind;
    return S_OK;
  }

  HRESULT IsNameSet(unsigned char& set) override {
    set = m_name.has_value();
    // While the reference is not loaded, an instance answers from its own m_name, which stays
    // empty, and still returns S_OK.
    const KIVIPSCoordinateSystem_var reference = ReferenceOfInstance();
    return reference ? reference->IsNameSet(set) : S_OK;
  }

  HRESULT GetName(KIVUnicodeString& name) override {
    name = m_name.value_or("");
    const KIVIPSCoordinateSystem_var reference = ReferenceOfInstance();
    return reference ? reference->GetName(name) : S_OK;
  }

  HRESULT DeriveName(KIVUnicodeString& name) override {
    name = "";
    int kind = PrdCSNeither;
    HRESULT result = GetKind(kind);
    if (FAILED(result) || (kind != PrdCSMaster && kind != PrdCSSlave)) return result;

    KIVUnicodeString instanceName;
    if (result = Product()->GetPrdInstanceName(instanceName); FAILED(result)) return result;
    const KIVUnicodeString tag = kind == PrdCSMaster ? kPrdMasterTag : kPrdSlaveTag;
    // With a tag of 4 characters and an instance name of 10, the name is the 6 characters from
    // offset 4.
    const int length = instanceName.GetLengthInChar() - tag.GetLengthInChar();
    // An instance name that is just the tag gives S_OK and an empty name, so callers must test the
    // name too.
    if (length <= 0) return S_OK;
    name = instanceName.SubString(tag.GetLengthInChar(), length);
    return SetName(name);
  }

  HRESULT SetName(const KIVUnicodeString& name) override {
    if (IsReference()) {
      m_name = name;
      return S_OK;
    }
    const KIVIPSCoordinateSystem_var reference = PrdLoadedReferenceOf(Product());
    return reference ? reference->SetName(name) : E_FAIL;
  }

  HRESULT GetSlaveFlag(unsigned char& flag) override {
    const bool isSlave = IsSlaveInstance();
    flag = isSlave ? m_slaveFlag : 0;
    // S_FALSE passes a SUCCEEDED test; only S_OK says that the flag belongs to a slave.
    return isSlave ? S_OK : S_FALSE;
  }

  HRESULT SetSlaveFlag(unsigned char flag) override {
    if (!IsSlaveInstance()) return S_FALSE;
    m_slaveFlag = flag;
    return S_OK;
  }

  HRESULT SetKind(int kind) override {
    if (!PrdLoadedReferenceOf(Product())) return E_FAIL;
    // The instance name is not changed; the value set here takes precedence over its tag.
    m_kind = kind;
    return S_OK;
  }

  HRESULT GetStatus(int& status) override {
    if (IsReference()) return E_FAIL;
    status = m_status;
    return S_OK;
  }

  HRESULT SetStatus(int status) override {
    if (IsReference()) return E_FAIL;
    m_status = status;
    return S_OK;
  }

 private:
  KIVIProduct_var Product() { return GetImpl(); }
  bool IsReference() { return Product()->IsReference() == S_OK; }

  /// The coordinate system of an instance's reference. Empty for a reference, and while the
  /// reference is not loaded.
  KIVIPSCoordinateSystem_var ReferenceOfInstance() {
    return IsReference() ? nullptr : Product()->GetReferenceProduct();
  }

  bool IsSlaveInstance() {
    int kind = PrdCSNeither;
    return !IsReference() && SUCCEEDED(GetKind(kind)) && kind == PrdCSSlave;
  }

  // Empty until the kind is known, which is different from a known PrdCSNeither.
  std::optional<int> m_kind;
  std::optional<KIVUnicodeString> m_name;  ///< Only a reference has one.
  int m_status = PrdCSToConstrain;
  unsigned char m_slaveFlag = 0;
};

KIV_DEFINE_CLASS(KIVPSAsmProductCSExt, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPSCoordinateSystem, KIVPSAsmProductCSExt)
KIV_TIE(KIVICSConstraintStatus, KIVPSAsmProductCSExt)
