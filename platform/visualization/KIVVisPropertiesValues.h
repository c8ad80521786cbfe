#pragma once

#include <array>
#include <span>

#include "platform/system/KIVBaseUnknown.h"

/// Whether an object is shown. Every odd value counts as hidden.
enum KIVShowAttribut : unsigned { KIVShown = 0, KIVHidden = 1 };

/// The graphic properties. The numbers between the named ones may be used, too.
enum KIVVisPropertyType : int {
  KIVVisColor = 0,    ///< 0xRRGGBB
  KIVVisOpacity = 1,  ///< 0 clear to 255 opaque
  KIVVisLineType = 3,
  KIVVisThickness = 4,
  KIVVisInheritance = 5,  ///< which types a father imposes on what it shows
  KIVVisShow = 7,
  KIVVisPick = 8,
  KIVVisAll = 11  ///< all types of one geometry type
};

/// The geometry types: groups of property types.
enum KIVVisGeometryType : int {
  KIVVisGlobal = 0,  ///< show and pick
  KIVVisLook = 5     ///< colour, opacity, inheritance, thickness and line type
};

/// The property types that belong to a KIVVisGeometryType, in the order in which its comment lists
/// them; none for any other number.
std::span<const KIVVisPropertyType> KIVVisTypesOf(int geometryType);

/// What a read returns when the object does not set the property. SUCCEEDED() is true for it.
inline constexpr HRESULT KIVVisNotSet = static_cast<HRESULT>(0x00040203);

/// Graphic properties as a plain value: at most one entry for each type, none at first.
class KIVVisPropertiesValues {
 public:
  void SetValue(KIVVisPropertyType type, unsigned value);
  /// Reads an entry. E_FAIL, and `value` unchanged, when there is none.
  HRESULT GetValue(KIVVisPropertyType type, unsigned& value) const;
  bool Has(KIVVisPropertyType type) const;
  bool IsEmpty() const { return m_present == 0; }

  void SetShowAttr(KIVShowAttribut show) { SetValue(KIVVisShow, show); }
  /// The entry KIVVisShow; KIVShown when there is none.
  KIVShowAttribut GetShowAttr() const { return KIVShowAttribut{m_values[KIVVisShow]}; }
  bool IsHidden() const { return (GetShowAttr() & KIVHidden) != 0; }

  /// Sets whether an object imposes its value of `type` on what is shown below it. This is kept for
  /// all types together in the one entry KIVVisInheritance.
  void SetInheritance(KIVVisPropertyType type, int imposed);
  /// Reads what SetInheritance has set; E_FAIL when it was never called for that type.
  HRESULT GetInheritance(KIVVisPropertyType type, int& imposed) const;

  /// Copies the entry of `type`, or for KIVVisAll the entries of the geometry type. False when
  /// `source` has none of them.
  bool Take(const KIVVisPropertiesValues& source, KIVVisPropertyType type, int geometryType);

  bool operator==(const KIVVisPropertiesValues&) const = default;

 private:
  std::array<unsigned, KIVVisAll> m_values{};
  unsigned m_present = 0;  // one bit a type
};
