/*
 * Parses the three customized node texts into two parallel lists, the items and their kinds, and
 * keeps each result for the session. A request goes to the CachedFormat of its text, which on
 * first use reads the setting and hands it to GetListsDisplayFormat. That function cuts the text
 * at each "#" and lets TakeUserProperty or TakeCode consume what follows from the same shrinking
 * view. Later requests get the stored lists until the matching Initialize operation drops them.
 */
#include "product/settings/KIVPrdSettingsServices.h"

#include <optional>
#include <string_view>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

using Text = std::u16string_view;

// The comparison with these codes is exact, including case. A new code must have two or three
// characters, since TakeCode looks up no other length.
constexpr struct {
  Text code;
  const char* property;
} kCodes[] = {
    {u"DF", "Definition"},
    {u"DI", "DescriptionInst"},
    {u"DR", "DescriptionRef"},
    {u"EN", "ShapeEnvironment"},
    {u"IN", "Name"},
    {u"NO", "Nomenclature"},
    {u"PN", "PartNumber"},
    {u"RE", "Revision"},
    {u"SC", "ShapeSource"},
    {u"SD", "ShortDescription"},
    {u"SN", "ShapeName"},
    {u"SO", "Source"},
    {u"SRP", "ShortReferencePath"},
};

// The two lists run in parallel: the kind at a position belongs to the item at the same position,
// so entries go in through Add.
struct Format {
  void Add(const KIVUnicodeString& item, PrdFormatItemKind kind) {
    items.Append(item);
    kinds.Append(kind);
  }

  KIVListValKIVUnicodeString items;
  KIVRawCollint kinds;
};

/// Reads a name in `rest` that stands between "#@" and "@#" or "@/", and removes it from `rest`.
void TakeUserProperty(Text& rest, Format& format) {
  const std::size_t length = rest.find(u'@');
  const auto isClosedBy = [&](char16_t sign) {
    // The first `sign` must directly follow the first "@". In "Mass@#" the "@" is at 4 and the "#"
    // at 5, which fits; "A#B@#" does not. The test for npos is needed because npos + 1 wraps to 0
    // and would match a leading sign.
    return length != Text::npos && length > 0 && rest.find(sign) == length + 1;
  };
  PrdFormatItemKind kind = PrdFormatProperty;
  if (!isClosedBy(u'#')) {
    kind = PrdFormatAlternative;
    if (!isClosedBy(u'/') || !KIVIsEnvSetOnce("PS_Node_Customization") ||
        format.kinds.Locate(PrdFormatAlternative)) {
      // Only the opening signs become text; the rest stays for the caller's loop. So "#@Mass#PN#"
      // gives "#@", "Mass" and then the property PartNumber.
      return format.Add("#@", PrdFormatText);
    }
  }
  format.Add(KIVUnicodeString(rest.substr(0, length)), kind);
  rest.remove_prefix(length + 2);
}

/// Reads a code of two or three characters in `rest` that stands between "#" signs, and removes it
/// from `rest`.
void TakeCode(Text& rest, Format& format) {
  const std::size_t length = rest.find(u'#');
  // This also covers a missing closing sign, as npos is neither 2 nor 3. Nothing is consumed, so
  // the next "#" can still open a code: "#A#PN#" gives "#", "A" and PartNumber.
  if (length != 2 && length != 3) return format.Add("#", PrdFormatText);
  const Text code = rest.substr(0, length);
  rest.remove_prefix(length + 1);
  for (const auto& known : kCodes) {
    if (known.code == code) return format.Add(known.property, PrdFormatProperty);
  }
  format.Add("#" + KIVUnicodeString(code), PrdFormatText);
}

// For "#PN# (#IN#)" the items are PartNumber, " (", Name and ")", with the kinds 1, 0, 1, 0.
Format GetListsDisplayFormat(Text rest) {
  Format format;
  for (std::size_t sign; (sign = rest.find(u'#')) != Text::npos;) {
    if (sign > 0) format.Add(KIVUnicodeString(rest.substr(0, sign)), PrdFormatText);
    rest.remove_prefix(sign + 1);
    if (rest.starts_with(u'@')) {
      rest.remove_prefix(1);
      TakeUserProperty(rest, format);
    } else {
      TakeCode(rest, format);
    }
  }
  // Added even when empty, so the lists have at least one entry and end with text: "#PN#" gives
  // PartNumber and "".
  format.Add(KIVUnicodeString(rest), PrdFormatText);
  return format;
}

class CachedFormat {
 public:
  // `standard` is only a view, so its characters must outlive this object, as string literals do.
  CachedFormat(void (*read)(KIVUnicodeString&), Text standard)
      : m_read(read), m_standard(standard) {}

  HRESULT Get(KIVListValKIVUnicodeString& items, KIVRawCollint& kinds) {
    if (!m_parsed) {
      KIVUnicodeString text;
      m_read(text);
      // The parser works on a view of the local `text`, so it has to finish before `text` goes out
      // of scope.
      m_parsed = GetListsDisplayFormat(text.IsEmpty() ? m_standard : text.View());
    }
    items = m_parsed->items;
    kinds = m_parsed->kinds;
    return S_OK;
  }

  HRESULT Forget() {
    // Only drops the result; the setting is read again at the next Get.
    m_parsed.reset();
    return S_OK;
  }

 private:
  void (*const m_read)(KIVUnicodeString&);
  const Text m_standard;
  std::optional<Format> m_parsed;
};

struct DisplayFormats {
  CachedFormat reference{KIVPrdSettings::Get_PrdRefFormat, u"#PN#"};
  CachedFormat loaded{KIVPrdSettings::Get_InstRefLoadFormat, u"#PN# (#IN#)"};
  CachedFormat unloaded{KIVPrdSettings::Get_InstRefUnloadFormat, u"#IN# [#SRP#]"};
};

DisplayFormats& Formats() { return KIVSessionState<DisplayFormats>(); }

}  // namespace

HRESULT KIVPrdSettingsServices::GetListsDisplayFormatForPrdRef(KIVListValKIVUnicodeString& items,
                                                               KIVRawCollint& kinds) {
  return Formats().reference.Get(items, kinds);
}

HRESULT KIVPrdSettingsServices::InitializeListsDisplayFormatForPrdRef() {
  return Formats().reference.Forget();
}

HRESULT KIVPrdSettingsServices::GetListsDisplayFormatForInstRefLoad(
    KIVListValKIVUnicodeString& items, KIVRawCollint& kinds) {
  return Formats().loaded.Get(items, kinds);
}

HRESULT KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefLoad() {
  return Formats().loaded.Forget();
}

HRESULT KIVPrdSettingsServices::GetListsDisplayFormatForInstRefUnload(
    KIVListValKIVUnicodeString& items, KIVRawCollint& kinds) {
  return Formats().unloaded.Get(items, kinds);
}

HRESULT KIVPrdSettingsServices::InitializeListsDisplayFormatForInstRefUnload() {
  return Formats().unloaded.Forget();
}
