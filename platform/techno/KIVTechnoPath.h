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
  /// Does what Walk does, except for a text that starts with "TimeStamp" (`kTakesText`): the step
  /// of that name at `origin` gets the whole text, and finds the object itself.
  static HRESULT Resolve(const KIVBaseUnknown* origin, const KIVWChar* text, const GUID& iid,
                         KIVListPtrKIVITechnoLinkable* steps, IUnknown** object);

  /// Called in the `GetNamedObject` of a step, while a path is resolved: whether the step before it
  /// in the path was of the interface `stepInterface`.
  static bool ComesFrom(const IID& stepInterface);
};
