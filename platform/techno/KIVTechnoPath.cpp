#include "platform/techno/KIVTechnoPath.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <string>

#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVSessionState.h"
#include "platform/techno/KIVTechnoRootExt.h"

namespace {

/// How deep the resolving of paths is nested: a step may resolve another path. Texts come from
/// files, so a path that leads back to itself, or nests without end, must fail before the stack
/// overflows.
struct Nesting {
  static constexpr int kLimit = 200;
  int depth = 0;
  IID stepBefore{};  ///< The interface of the last step, in the innermost path.
};

struct Step {
  std::u16string_view protocol, name;
  IID interface {};
};

/// The step interface of a protocol; none when no protocol has that name.
std::optional<IID> InterfaceOf(std::u16string_view protocol) {
  constexpr std::string_view kPrefix = "KIVITechnoLinkable";
  char name[96];
  if (protocol.empty() || kPrefix.size() + protocol.size() >= sizeof name) return {};

  char* end = std::copy(kPrefix.begin(), kPrefix.end(), name);
  for (const KIVWChar letter : protocol) {
    if (letter > 127) return {};
    *end++ = static_cast<char>(letter);
  }
  *end = 0;
  IID iid;
  if (FAILED(KIVMetaClass::GetInterfaceId(name, iid))) return {};
  return iid;
}

/// Cuts the first step off `rest`. A step without ":" has the protocol of the step `before`.
std::optional<Step> ReadStep(std::u16string_view& rest, const Step& before) {
  std::size_t end = std::min(rest.find(u'!'), rest.size());
  if (end == 0) return {};

  Step step = before;
  std::size_t nameStart = 0;
  if (const std::size_t colon = rest.substr(0, end).find(u':'); colon != rest.npos) {
    step.protocol = rest.substr(0, colon);
    nameStart = colon + 1;
  }
  if (step.protocol.empty()) return {};
  if (step.protocol != before.protocol) {
    const std::optional<IID> interface = InterfaceOf(step.protocol);
    if (!interface) return {};
    step.interface = *interface;
  }
  if (step.protocol == KIVTechnoPath::kOwnsRest) end = rest.size();
  step.name = rest.substr(nameStart, end - nameStart);
  rest.remove_prefix(std::min(end + 1, rest.size()));
  return step;
}

}  // namespace

HRESULT KIVTechnoPath::Walk(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                            KIVListPtrKIVITechnoLinkable* steps, IUnknown** object) {
  if (!object) return E_POINTER;
  *object = nullptr;
  auto& [depth, stepBefore] = KIVSessionState<Nesting>();
  if (depth >= Nesting::kLimit) return E_FAIL;
  const KIVScopedValue nested(depth, depth + 1);
  const KIVScopedValue outer(stepBefore, IID{});

  std::u16string_view rest = text ? text : u"";
  std::optional<Step> step = ReadStep(rest, {});
  if (!step) return E_INVALIDARG;

  KIVBaseUnknown_var reached(origin);
  std::u16string name;
  for (bool isOrigin = true; step; isOrigin = false) {
    const KIVITechnoLinkable_var asked = KIVTechnoRootExt::GetStep(reached, step->interface);
    if (!asked) return E_NOINTERFACE;
    if (steps && !isOrigin) steps->Append(KIVITechnoLinkable_var(asked).Detach());

    std::optional<Step> next;
    if (!rest.empty() && !(next = ReadStep(rest, *step))) return E_INVALIDARG;

    name = step->name;
    const HRESULT result =
        asked->GetNamedObject(name.c_str(), next ? next->interface : iid, &reached.Out());
    if (FAILED(result)) return result;
    if (!reached) return E_FAIL;
    stepBefore = step->interface;
    step = next;
  }
  *object = reached.Detach();
  return S_OK;
}

HRESULT KIVTechnoPath::Resolve(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                               KIVListPtrKIVITechnoLinkable* steps, IUnknown** object) {
  std::u16string_view rest = text ? text : u"";
  const std::optional<Step> first = ReadStep(rest, {});
  if (!object || !first || first->protocol != kTakesText) {
    return Walk(origin, text, iid, steps, object);
  }
  *object = nullptr;
  const KIVITechnoLinkable_var step = KIVTechnoRootExt::GetStep(origin, first->interface);
  if (!step) return E_NOINTERFACE;
  return steps ? step->GetPathObject(text, iid, *steps, object)
               : step->GetObject(text, iid, object);
}

bool KIVTechnoPath::ComesFrom(const IID& stepInterface) {
  // Each step of a path may call this function, and memcmp is much faster than comparing member by
  // member.
  return std::memcmp(&KIVSessionState<Nesting>().stepBefore, &stepInterface, sizeof(IID)) == 0;
}
