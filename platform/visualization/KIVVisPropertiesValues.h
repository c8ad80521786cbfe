#pragma once

#include <array>
#include <span>

#include "platform/system/KIVBaseUnknown.h"

/// Every odd value counts as hidden.
enum KIVShowAttribut : unsigned { KIVShown = 0, KIVHidden = 1 };

/// The numbers between the named ones are legal too.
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

/// The groups of property types.
enum KIVVisGeometryType : int {
  KIVVisGlobal = 0,  ///< show and pick
  KIVVisLook = 5     ///< colour, opacity, inheritance, thickness and line type
};

/// The types of a group, in the order given above; none for any other number.
std::span<const KIVVisPropertyType> KIVVisTypesOf(int geometryType);

/// A success code of property reads: the object does not set the property.
inline constexpr HRESULT KIVVisNotSet = static_cast<HRESULT>(0x00040203);

/// Graphic properties as a plain value: at most one entry for each type, none at first.
class KIVVisPropertiesValues {
 public:
  void SetValue(KIVVisPropertyType type, unsigned value);
  /// E_FAIL and `value` unchanged when there is no entry.
  HRESULT GetValue(KIVVisPropertyType type, unsigned& value) const;
  bool Has(KIVVisPropertyType type) const;
  bool IsEmpty() const { return present_ == 0; }

  void SetShowAttr(KIVShowAttribut show) { SetValue(KIVVisShow, show); }
  /// KIVShown when there is no entry.
  KIVShowAttribut GetShowAttr() const { return KIVShowAttribut{values_[KIVVisShow]}; }
  bool IsHidden() const { return (GetShowAttr() & KIVHidden) != 0; }

  /// Whether the value of `type` is imposed on what is shown below. All answers share the one
  /// entry KIVVisInheritance.
  void SetInheritance(KIVVisPropertyType type, int imposed);
  /// E_FAIL when it was never set for that type.
  HRESULT GetInheritance(KIVVisPropertyType type, int& imposed) const;

  /// Copies the entry of `type`, or for KIVVisAll the entries of the geometry type. False when
  /// `source` has none of them.
  bool Take(const KIVVisPropertiesValues& source, KIVVisPropertyType type, int geometryType);

  bool operator==(const KIVVisPropertiesValues&) const = default;

 private:
  std::array<unsigned, KIVVisAll> values_{};
  unsigned present_ = 0;  // one bit a type
};
