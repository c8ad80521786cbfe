#pragma once

#include "product/interfaces/KIVPrdForward.h"

inline constexpr char kPrdVisuMode[] = "VisuMode";
inline constexpr char kPrdProdMode[] = "ProdMode";
inline constexpr char kPrdBRepMode[] = "BRepMode";
inline constexpr char kPrdEditMode[] = "EditMode";
/// Means that no change of mode is under way. No product has this mode.
inline constexpr char kPrdNoMode[] = "NoMode";

/// Reads and changes how much of a product structure is loaded. The modes, in rising order:
/// "VisuMode", "ProdMode", "BRepMode", "EditMode".
class KIVPrdWorkModeServices {
 public:
  /// Switches every reference of the structure: "VisuMode" closes the design documents, the other
  /// modes load them. Not undoable. A document that cannot be read is skipped. A document that is
  /// locked or has unsaved changes stays loaded, and is reported. A reference is never lowered to
  /// another mode than "VisuMode". E_INVALIDARG for a text that is no mode; E_OUTOFMEMORY only
  /// under KIVPrdNewWorkModeServices. (KIVPrdWorkModeChange.cpp)
  static HRESULT ChangeWorkMode(KIVUnicodeString mode, const KIVIProduct_var& product);

  /// The mode of the product's reference; E_FAIL, and `mode` untouched, when it has none.
  static HRESULT CurrentWorkMode(KIVUnicodeString& mode, KIVIProduct_var& product);

  /// Lowers `mode` to the lowest mode in the structure. With an empty text, `mode` receives that
  /// mode.
  static HRESULT MinimalWorkMode(KIVUnicodeString& mode, const KIVIProduct_var& product);

  /// The lower of two modes. A text that is no mode counts as "EditMode"; of two such, the second.
  static KIVUnicodeString MinimumWorkMode(KIVUnicodeString first, KIVUnicodeString second);

  /// Whether every product whose mode is known is above `mode`.
  static HRESULT IsMinimalWorkModeStrictlyGreaterThan(const KIVIProduct_var& product,
                                                      const KIVUnicodeString& mode,
                                                      unsigned char& flag);

  /// True while a work mode is being changed; the second form also gives the new mode.
  static unsigned char AreWeChangingMode();
  static unsigned char AreWeChangingMode(KIVUnicodeString* mode);

  /// Notes that a change to `mode` is under way; "NoMode" notes its end.
  static void ChangingMode(const KIVUnicodeString& mode);
};
