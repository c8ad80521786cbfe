/*
 * Reads, stores and resolves the path texts held by the attributes of a feature. The text lives in
 * the attribute and is reached through `KIVISpecAttrAccess` of the same object, so no state is
 * kept here. Reading and writing first check the kind of the attribute; resolving reads the text
 * and hands it to `KIVTechnoPath`.
 */
#include "platform/techno/KIVISpecAttrTechno.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/techno/KIVTechnoPath.h"

class KIVESpecAttrTechno final : public KIVISpecAttrTechno {
  KIV_CLASS(KIVESpecAttrTechno)

 public:
  unsigned char HasPath(KIVISpecAttrKey* key) override { return !ReadPath(key, 0).IsEmpty(); }

  HRESULT GetPath(KIVISpecAttrKey* key, KIVUnicodeString& text, int position) override {
    // Read into a local first, so that `text` is untouched when there is no path.
    const KIVUnicodeString path = ReadPath(key, position);
    if (path.IsEmpty()) return E_FAIL;
    text = path;
    return S_OK;
  }

  HRESULT SetPath(KIVISpecAttrKey* key, const KIVUnicodeString& text, int position) override {
    if (!HoldsPaths(key)) return E_FAIL;
    return KIVISpecAttrAccess_var(this)->SetString(key, text, position);
  }

  HRESULT Resolve(KIVISpecAttrKey* key, IUnknown** object, KIVITechnoLinkable* origin,
                  int position) override {
    return ResolveFrom(origin, ReadPath(key, position), nullptr, object);
  }

  HRESULT Resolve(KIVISpecAttrKey* key, IUnknown** object, KIVListPtrKIVITechnoLinkable& steps,
                  KIVITechnoLinkable* origin, int position) override {
    return ResolveFrom(origin, ReadPath(key, position), &steps, object);
  }

 private:
  static bool HoldsPaths(KIVISpecAttrKey* key) {
    // Accepts a single path as well as a list whose entries are paths. A null key is refused here,
    // for all callers.
    return key && (key->GetType() == tk_techno || key->GetListType() == tk_techno);
  }

  KIVUnicodeString ReadPath(KIVISpecAttrKey* key, int position) {
    // Another kind of attribute looks like an empty path, which the callers turn into false or
    // E_FAIL.
    if (!HoldsPaths(key)) return {};
    return KIVISpecAttrAccess_var(this)->GetString(key, position);
  }

  HRESULT ResolveFrom(const KIVBaseUnknown* origin, const KIVUnicodeString& path,
                      KIVListPtrKIVITechnoLinkable* steps, IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    // Without this check an empty text would come back from the path reader as E_INVALIDARG, not
    // as E_FAIL.
    if (path.IsEmpty()) return E_FAIL;
    return KIVTechnoPath::Resolve(origin ? origin : this, path.ConvertToWChar(), IID_IUnknown,
                                  steps, object);
  }
};

KIV_DEFINE_CLASS(KIVESpecAttrTechno, KIVBaseUnknown, KIVCodeExtension, "KIVSpecObject")
KIV_TIE(KIVISpecAttrTechno, KIVESpecAttrTechno)
