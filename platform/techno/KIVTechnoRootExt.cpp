/*
 * Gives step classes the shared work of writing and resolving paths, plus helpers that cut and
 * copy path texts. Writing asks each step for its protocol and its name for the next object, and
 * joins them as "protocol:name!". Resolving is left to `KIVTechnoPath::Walk`, which comes back
 * through `GetStep` and the `GetNamedObject` of each step. Texts made here belong to the caller.
 */
#include "platform/techno/KIVTechnoRootExt.h"

#include <algorithm>
#include <string>
#include <typeinfo>

#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/techno/KIVTechnoPath.h"

namespace {

/// The part of `text` before `separator` as a new text; `rest` points behind the separator.
KIVWChar* CutAt(std::u16string_view text, std::size_t separator, const KIVWChar** rest) {
  // The limit matters when there is no separator: for "Face.3" it is 6, the size, and `rest` must
  // stop at the terminating zero instead of going to 7.
  if (rest) *rest = text.data() + std::min(separator + 1, text.size());
  return KIVNewWideText(text.substr(0, separator));
}

/// Appends "protocol:name!" to `path`, where `name` is what the step calls the object `next`.
HRESULT WriteStep(KIVITechnoLinkable& step, const IUnknown* next, bool isLast,
                  std::u16string& path) {
  KIVWChar* handedOut = nullptr;
  HRESULT result = step.GetProtocol(&handedOut);
  // The owner is made before the result is checked, so a text handed out along with a failure is
  // freed too. Clearing `handedOut` keeps `name` from owning the same text again when `GetName`
  // writes nothing.
  const KIVWideText protocol(std::exchange(handedOut, nullptr));
  if (FAILED(result)) return result;

  result = step.GetName(next ? next->GetImpl() : nullptr, &handedOut);
  const KIVWideText name(handedOut);
  if (FAILED(result)) return result;
  if (!protocol || !name) return E_FAIL;

  // Reading cuts a name at "!", so "a!b" would come back as the name "a" and a further step "b". A
  // ":" in a name does no harm, because the first ":" is the one written after the protocol. A
  // step that owns the rest of the text can only be the last.
  const bool isReadable = protocol.get() == KIVTechnoPath::kOwnsRest
                              ? isLast
                              : std::u16string_view(name.get()).find(u'!') == path.npos;
  if (!isReadable) return E_FAIL;
  path.append(protocol.get()).append(1, u':').append(name.get()).append(1, u'!');
  return S_OK;
}

}  // namespace

KIV_DEFINE_CLASS(KIVTechnoRootExt, KIVBaseUnknown, KIVCodeExtension)

HRESULT KIVTechnoRootExt::GetProtocol(KIVWChar** protocol) {
  if (!protocol) return E_POINTER;
  *protocol = KIVNewWideText(Protocol());
  return S_OK;
}

HRESULT KIVTechnoRootExt::GetPathName(KIVListPtrKIVITechnoLinkable steps, const IUnknown* pointed,
                                      KIVWChar** text) {
  if (!text) return E_POINTER;
  // The loop below dereferences every entry.
  if (steps.Locate(nullptr)) return E_INVALIDARG;
  KIVITechnoLinkable* const first = steps.IsEmpty() ? nullptr : steps[1];
  // One object can be several steps, so being the same object is not enough: the class must match
  // too, or this step would be missing from the path.
  const bool startsWithThis = first && IsEqual(first) && typeid(*first) == typeid(*this);
  if (!startsWithThis) steps.Insert(1, this);

  std::u16string path;
  for (int i = 1; i <= steps.Size(); ++i) {
    const bool isLast = i == steps.Size();
    // The next entry is only read when there is one, since a position past the end throws. With
    // this step, a step A and the target X, the text is this step's name for A, then A's name for
    // X.
    const HRESULT result = WriteStep(*steps[i], isLast ? pointed : steps[i + 1], isLast, path);
    if (FAILED(result)) return result;
  }
  *text = KIVNewWideText(path);
  return S_OK;
}

HRESULT KIVTechnoRootExt::GetObject(const KIVWChar* text, GUID iid, IUnknown** object) {
  // This must be `Walk`: `KIVTechnoPath::Resolve` calls GetObject for a text that starts with
  // "TimeStamp", so calling it from here could go round without end.
  return KIVTechnoPath::Walk(this, text, iid, nullptr, object);
}

HRESULT KIVTechnoRootExt::GetPathObject(const KIVWChar* text, GUID iid,
                                        KIVListPtrKIVITechnoLinkable& steps, IUnknown** object) {
  return KIVTechnoPath::Walk(this, text, iid, &steps, object);
}

HRESULT KIVTechnoRootExt::ListenPathObject(const KIVWChar*, GUID, KIVITechnoLinkListener*,
                                           KIVListPtrKIVITechnoLinkable&, IUnknown** object) {
  if (object) *object = nullptr;
  return E_NOTIMPL;
}

HRESULT KIVTechnoRootExt::ListenNamedObject(const KIVWChar*, GUID, KIVITechnoLinkListener*,
                                            IUnknown** object) {
  if (object) *object = nullptr;
  return E_NOTIMPL;
}

HRESULT KIVTechnoRootExt::HandOut(const KIVBaseUnknown* found, const GUID& iid, IUnknown** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  if (!found) return E_FAIL;
  // Whatever derives from `KIVBaseUnknown` is both of the first two, so only other interfaces are
  // asked for. The test decides the code; the pointer handed out is `found` itself.
  if (iid != IID_IUnknown && iid != IID_KIVBaseUnknown && !found->Answers(iid)) {
    return E_NOINTERFACE;
  }
  *object = KIVBaseUnknown_var(found).Detach();
  return S_OK;
}

KIVITechnoLinkable_var KIVTechnoRootExt::GetStep(const KIVBaseUnknown* object,
                                                 const GUID& stepInterface) {
  // `Adopt` takes over the reference that the query gives. It keeps the answerer alive until the
  // returned pointer holds its own.
  const auto answerer = KIVBaseUnknown_var::Adopt(KIVQueryAnswerer(object, stepInterface));
  return KIVDownCast<KIVITechnoLinkable>(answerer.Get());
}

bool KIVTechnoRootExt::ComesFrom(const IID& stepInterface) {
  return KIVTechnoPath::ComesFrom(stepInterface);
}

KIVWChar* KIVNewWideText(std::u16string_view text) {
  KIVWChar* const copy = new KIVWChar[text.size() + 1];
  // `copy` returns the number of units copied, which is the index of the terminating zero. An
  // empty text gives an array with just that zero, not null.
  copy[text.copy(copy, text.size())] = 0;
  return copy;
}

KIVWChar* SplitProt(const KIVWChar* text, const KIVWChar** rest) {
  // Set first, for the case without ":". Otherwise `CutAt` moves it: "Geometry:Face.3!" gives
  // "Geometry" and leaves "Face.3!".
  if (rest) *rest = text;
  const std::u16string_view all = text ? text : u"";
  const std::size_t colon = all.find(u':');
  return colon == all.npos ? nullptr : CutAt(all, colon, rest);
}

KIVWChar* SplitName(const KIVWChar* text, const KIVWChar** rest) {
  const std::u16string_view all = text ? text : u"";
  // Without "!", `find` gives `npos`, and adding 1 to that in `CutAt` would wrap to 0 and put
  // `rest` back at the start. A null text gives an empty copy, and `rest` then points to an empty
  // literal.
  return CutAt(all, std::min(all.find(u'!'), all.size()), rest);
}
