#pragma once

#include <string_view>

#include "platform/techno/KIVITechnoLinkable.h"

/// Reads and resolves the text of a path; for the sources of this library.
struct KIVTechnoPath {
  /// In a step of this protocol, the name is all the rest of the text, ":" and "!" included.
  static constexpr std::u16string_view kOwnsRest = u"VirtualCtor";
  /// When a text starts with a step of this protocol, that step resolves the whole text itself.
  static constexpr std::u16string_view kTakesText = u"TimeStamp";

  /// Goes from the object of `origin` through each step of the text, name by name. `steps` may be
  /// null. E_INVALIDARG for a text that is no path.
  static HRESULT Walk(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                      KIVListPtrKIVITechnoLinkable* steps, IUnknown** object);
  /// Does what Walk does, but leaves a text that starts with `kTakesText` to the step of that
  /// protocol.
  static HRESULT Resolve(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                         KIVListPtrKIVITechnoLinkable* steps, IUnknown** object);

  /// For a step that is asked for a name while a path is resolved: whether the step before it in
  /// the path was of that interface.
  static bool ComesFrom(const IID& stepInterface);
};
