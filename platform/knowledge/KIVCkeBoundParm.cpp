/*
 * Gives single-valued attributes of features as parameters, with one shared object for each
 * feature and attribute. GetParm looks in a session table, and makes and enters a KIVCkeBoundParm
 * if none is there; the destructor takes the entry out. The attribute key determines the value
 * type and the event names.
 */
#include "platform/knowledge/KIVCke.h"

#include <optional>
#include <unordered_map>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeParm.h"
#include "platform/system/KIVSessionState.h"

namespace {

/// The bound parameters that somebody holds, by feature and attribute.
struct BoundParms {
  using Address = std::pair<const KIVBaseUnknown*, const KIVISpecAttrKey*>;
  struct Hash {
    // The factor makes the order of the pair count: hashes 2 and 3 give 65, but 3 and 2 give 95,
    // where a plain sum gives 5 for both.
    std::size_t operator()(const Address& address) const noexcept {
      const std::hash<const void*> hash;
      return hash(address.first) * 31 + hash(address.second);
    }
  };

  // The pointers are not counted. A counted reference here would keep each parameter alive, and
  // the destructor that removes its entry would not run.
  std::unordered_map<Address, KIVICkeParm*, Hash> alive;
};

// Empty for every other type. GetParm turns those away before it makes a parameter, which is why
// GetType can use the result unchecked.
std::optional<KIVCkeType::Content> ContentOf(KIVISpecAttrKey* key) {
  switch (key->GetType()) {
    case tk_string:
      return KIVCkeType::Text;
    case tk_boolean:
      return KIVCkeType::Boolean;
    case tk_integer:
      return KIVCkeType::Integer;
    case tk_double:
      return KIVCkeType::Real;
    default:
      return {};
  }
}

}  // namespace

/// A parameter whose value is an attribute of a feature. Subscriptions are made on the feature, so
/// that those to a million products keep no parameter in memory.
class KIVCkeBoundParm final : public KIVCkeParm {
  KIV_CLASS(KIVCkeBoundParm)

 public:
  KIVCkeBoundParm(const KIVISpecAttrAccess_var& feature, KIVISpecAttrKey* key)
      : m_place{feature, key} {}

  ~KIVCkeBoundParm() override {
    // Without a table there is no entry to remove, and none is made just for that.
    BoundParms* const table = KIVExistingSessionState<BoundParms>();
    if (!table) return;
    const auto entry = table->alive.find({m_place.feature.GetComponent(), m_place.key});
    // The comparison keeps a parameter from erasing an entry that belongs to another object.
    if (entry != table->alive.end() && entry->second == this) table->alive.erase(entry);
  }

  int IsNull() const override { return m_place.feature->IsNull(); }
  KIVUnicodeString Name() override { return m_place.key->GetName(); }
  KIVBaseUnknown* GetPublisher() override { return m_place.feature.GetComponent(); }
  Place GetPlace() override { return m_place; }
  KIVISpecObject_var GetFather() override { return m_place.feature; }

 private:
  KIVCkeType& GetType() override { return KIVCkeType::Basic(*ContentOf(m_place.key)); }

  const EventNames& Events() override {
    // The names last as long as the process, as the attribute keys do.
    static auto& byKey = *new std::unordered_map<const KIVISpecAttrKey*, EventNames>;
    // The suffix may be added only when the key is new. For an attribute "Length" each name gets
    // ":Length" once, which tells its events from those of other attributes on the same feature.
    // References to map elements stay valid when the map grows, so the result can be returned by
    // reference.
    const auto [entry, isNew] = byKey.try_emplace(m_place.key);
    EventNames& names = entry->second;
    if (isNew) {
      for (KIVString* name : {&names.value, &names.rename, &names.remove}) {
        name->append(":").append(m_place.key->GetName());
      }
    }
    return names;
  }

  const Place m_place;
};

KIV_DEFINE_CLASS(KIVCkeBoundParm, KIVCkeParm, KIVImplementation)
KIV_TIE(KIVICkeParm, KIVCkeBoundParm)
KIV_TIE(KIVIParmEvents, KIVCkeBoundParm)

KIVICkeParm_var KIVCke::GetParm(const KIVISpecAttrAccess_var& feature,
                                const KIVISpecAttrKey_var& key, int create) {
  if (!feature || !key || !ContentOf(key) || !feature->HasAttribute(key)) return {};
  auto& alive = KIVSessionState<BoundParms>().alive;
  const BoundParms::Address address(feature.GetComponent(), key);
  if (const auto found = alive.find(address); found != alive.end()) return found->second;
  if (!create) return {};

  auto parameter = KIVICkeParm_var::Adopt(new KIVCkeBoundParm(feature, key));
  alive.emplace(address, parameter);
  return parameter;
}

KIVBaseUnknown_var KIVCke::GetFather(const KIVICkeParm_var& parameter) {
  // The parameter is itself asked as a feature. A bound one answers GetFather with the feature
  // that holds its attribute, and an empty one gives null.
  const KIVISpecObject_var feature(parameter);
  return feature ? feature->GetFather() : nullptr;
}

KIVICkeParm_var KIVCke_GetParm(const KIVISpecAttrAccess_var& feature,
                               const KIVISpecAttrKey_var& key, int create) {
  return KIVCke::GetParm(feature, key, create);
}
