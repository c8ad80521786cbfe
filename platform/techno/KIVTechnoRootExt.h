#pragma once

#include <memory>
#include <string_view>

#include "platform/system/KIVUnicodeString.h"
#include "platform/techno/KIVITechnoLinkable.h"

/// Base of step classes: writes and resolves paths. A step class also derives from the interface
/// of its protocol and supplies `Protocol`, `GetName` and `GetNamedObject`. A class at whose steps
/// paths start supplies `ListRootObjects`, too.
class KIVTechnoRootExt : public virtual KIVITechnoLinkable {
  KIV_CLASS(KIVTechnoRootExt)

 public:
  HRESULT GetProtocol(KIVWChar** protocol) override;
  HRESULT ListRootObjects(KIVListPtrIUnknown&) override { return S_OK; }
  HRESULT GetPathName(KIVListPtrKIVITechnoLinkable steps, const IUnknown* pointed,
                      KIVWChar** text) override;
  HRESULT GetObject(const KIVWChar* text, GUID iid, IUnknown** object) override;
  HRESULT GetPathObject(const KIVWChar* text, GUID iid, KIVListPtrKIVITechnoLinkable& steps,
                        IUnknown** object) override;
  HRESULT ListenPathObject(const KIVWChar* text, GUID iid, KIVITechnoLinkListener* listener,
                           KIVListPtrKIVITechnoLinkable& steps, IUnknown** object) override;
  HRESULT ListenNamedObject(const KIVWChar* name, GUID iid, KIVITechnoLinkListener* listener,
                            IUnknown** object) override;

  /// The last line of a `GetNamedObject`: hands out `found` with a reference when it answers the
  /// interface `iid`. Otherwise `object` is null, and the code E_FAIL when `found` is null, else
  /// E_NOINTERFACE. Use it rather than `QueryInterface`, whose `void*` is no `IUnknown*`.
  static HRESULT HandOut(const KIVBaseUnknown* found, const GUID& iid, IUnknown** object);
  /// The object as a step of one protocol, given by its interface; empty when it is no such step.
  /// (Converting the object to `KIVITechnoLinkable_var` would give any of its steps.)
  static KIVITechnoLinkable_var GetStep(const KIVBaseUnknown* object, const GUID& stepInterface);

 protected:
  /// The name of the protocol, which `GetProtocol` hands out.
  virtual std::u16string_view Protocol() const { return {}; }
  /// For use in `GetNamedObject`, while a path is resolved: whether the step before this one in the
  /// path was of the interface `stepInterface`.
  static bool ComesFrom(const IID& stepInterface);
};

/// Owner of a text that a step handed out.
using KIVWideText = std::unique_ptr<KIVWChar[]>;

/// A zero-terminated `new[]` copy, for handing out.
KIVWChar* KIVNewWideText(std::u16string_view text);

/// Copies the text before the first ":" into a new text; `rest` points behind the ":", into `text`.
/// When there is no ":", returns null, and `rest` is `text`.
KIVWChar* SplitProt(const KIVWChar* text, const KIVWChar** rest);
/// Copies the text before the first "!" into a new text; `rest` points behind the "!", into `text`.
/// When there is no "!", copies all of the text, and `rest` is empty.
KIVWChar* SplitName(const KIVWChar* text, const KIVWChar** rest);

/// A list of steps that releases its entries at the end of its scope.
class KIVTechnoSteps : public KIVListPtrKIVITechnoLinkable {
 public:
  KIVTechnoSteps() = default;
  KIVTechnoSteps(const KIVTechnoSteps&) = delete;
  KIVTechnoSteps& operator=(const KIVTechnoSteps&) = delete;
  ~KIVTechnoSteps() {
    for (const KIVITechnoLinkable* step : *this) {
      if (step) step->Release();
    }
  }
};
