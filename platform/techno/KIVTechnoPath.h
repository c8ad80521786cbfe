#pragma once

#include <string_view>

#include "platform/techno/KIVITechnoLinkable.h"

/// Reads and resolves the text of a path; for the sources of this library.
struct KIVTechnoPath {
  /// The protocol whose name is all the rest of the text, ":" and "!" included.
  static constexpr std::u16string_view kOwnsRest = u"VirtualCtor";
  /// The protocol whose step, when it stands first, resolves the whole text itself.
  static constexpr std::u16string_view kTakesText = u"TimeStamp";

  /// Goes from the object of `origin` through each step of the text, name by name. `steps` may be
  /// null. E_INVALIDARG for a text that is no path.
  static HRESULT Walk(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                      KIVListPtrKIVITechnoLinkable* steps, IUnknown** object);
  /// The same, but hands a text that starts with `kTakesText` to that step.
  static HRESULT Resolve(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                         KIVListPtrKIVITechnoLinkable* steps, IUnknown** object);

  /// For a step that a path asks: whether the one before it had that interface.
  static bool ComesFrom(const IID& stepInterface);
};
