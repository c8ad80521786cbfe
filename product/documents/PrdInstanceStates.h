#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/system/KIVUnicodeString.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// What components have of their own, and a replace drops, since another reference could not be
/// expected to fit it: whether they are inactive or left out of bills, how they look, the same and
/// the positions of what lies below them, that products were designed there, and which connections
/// and inputs from elsewhere point there. For an exchange that leaves the structure as it is, names
/// included.
class PrdInstanceStates {
 public:
  /// Make it before the exchange, from the components as their fathers' references hold them.
  explicit PrdInstanceStates(const std::vector<KIVIProduct_var>& components);

  /// Gives everything to the successors.
  void Restore();

 private:
  using Path = std::vector<KIVUnicodeString>;

  struct State {
    KIVIProduct_var top;  ///< Outlasts the exchange; the path leads down from it.
    Path path;
    std::function<void(const KIVIProduct_var&)> giveTo;
  };

  void NoteValuesOf(const KIVISpecObject_var& product, const KIVIProduct_var& top, Path path);
  KIVIProduct_var ComponentNamed(const KIVIProduct_var& father, const KIVUnicodeString& name);

  std::vector<State> m_states;
  std::unordered_map<KIVIProduct_var, std::unordered_map<KIVUnicodeString, KIVIProduct_var>>
      m_components;
};
