/*
 * Gives a node its class and its look, and reads from objects what their nodes show. The
 * constructor sets a late type, by which the node class becomes an extension of the node. DrawLook
 * calls that class, which answers through the setters of KIVIGraphNode, and Describe prints the
 * result. The functions for text and children let exceptions pass, so a caller that must go on
 * wraps them in KIVAskForNode.
 */
#include "platform/tree/KIVNavigNode.h"

#include <string_view>
#include <unordered_map>

#include "platform/document/KIVILinkableObject.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTextWidth.h"
#include "platform/tree/KIVINavigModify.h"
#include "platform/tree/KIVINavigateObject.h"

KIV_DEFINE_CLASS(KIVNavigNode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIGraphNode, KIVNavigNode)

namespace {

// The late type of an object's node: "T_node", where T is the most derived type of the object that
// has a node class. Null when none has.
const KIVMetaClass* FindNodeType(const KIVBaseUnknown& object) {
  constexpr std::string_view suffix = "_node";
  const KIVMetaClass *nodeType = nullptr, *nearest = nullptr;
  // A node class may implement only one of the three interfaces, so the classes of all three are
  // gone through.
  for (const char* interface : {"KIVINavigModify", "KIVINavigElement", "KIVINavigNodeCtrl"}) {
    for (const KIVString& name : KIVMetaClass::ListOfSupportedClass(interface)) {
      if (!name.ends_with(suffix)) continue;
      const KIVMetaClass* const type =
          KIVMetaClass::Find(name.substr(0, name.size() - suffix.size()).c_str());
      // Keeps the most derived type in whatever order the names come. For an object of type B,
      // derived from A, with "A_node" and "B_node": after A, B is accepted as a kind of A; after
      // B, A is passed over.
      if (!type || !object.IsAKindOf(type) || (nearest && !type->IsAKindOf(nearest))) continue;
      nearest = type;
      nodeType = KIVMetaClass::Find(name.c_str());
    }
  }
  return nodeType;
}

// Remembers the result for each type of object, also when it is null, so that the search through
// all node classes runs once for a type and not for each node.
struct NodeTypes {
  std::unordered_map<const KIVMetaClass*, const KIVMetaClass*> ofObjectType;
};

const KIVMetaClass* NodeTypeOf(const KIVBaseUnknown& object) {
  const auto [entry, isNew] =
      KIVSessionState<NodeTypes>().ofObjectType.try_emplace(object.GetMetaObject());
  if (isNew) entry->second = FindNodeType(object);
  return entry->second;
}

}  // namespace

KIVNavigNode::KIVNavigNode(KIVNavigTree& tree, KIVNavigNode* father, KIVBaseUnknown* object)
    : tree(&tree), father(father), instance(object) {
  SetLateType(NodeTypeOf(*GetObject()));
}

void KIVNavigNode::Reset() {
  m_look.icon = KIVUnicodeString();
  m_look.masks.clear();
}

void KIVNavigNode::AddMask(const KIVUnicodeString& name, int place1, int place2, int value) {
  if (value) m_look.masks.push_back({name, place1, place2});
}

// UpdateElem writes straight into m_look. If it throws after Reset and before its last AddMask,
// the copy brings back the former icon and masks together.
void KIVNavigNode::DrawLook() {
  Look before = m_look;
  if (!KIVAskForNode([&] { KIVINavigModify_var(this)->UpdateElem(&instance); })) {
    m_look = std::move(before);
  }
}

// The text "Pump" with icon I_A, mask I_B at 1 and 2, an active mark with code 3 and a selection
// gives "Pump [I_A I_B(1,2)] active(3) selected".
void KIVNavigNode::Describe(std::string& line) const {
  line += KIVOnOneLine(text).ToUtf8();
  if (!m_look.icon.IsEmpty() || !m_look.masks.empty()) {
    line.append(" [").append(m_look.icon.ToUtf8());
    for (const Mask& mask : m_look.masks) {
      line.append(" ").append(mask.name.ToUtf8());
      line += '(' + std::to_string(mask.place1) + ',' + std::to_string(mask.place2) + ')';
    }
    line += ']';
  }
  if (m_look.uiActive) line += " active(" + std::to_string(m_look.displayCode) + ')';
  if (selected) line += " selected";
}

bool KIVAskForNode(const std::function<void()>& ask) {
  return KIVAttempt("A node of the tree", ask);
}

KIVUnicodeString KIVNodeTextOf(KIVBaseUnknown* object) {
  const KIVINavigateObject_var shown(object);
  const std::unique_ptr<KIVListValKIVUnicodeString> texts(shown ? shown->GetIdentificators()
                                                                : nullptr);
  // The index of these lists starts at 1.
  return texts && !texts->IsEmpty() ? (*texts)[1] : KIVUnicodeString();
}

std::unique_ptr<KIVListValKIVBaseUnknown_var> KIVNodeChildrenOf(KIVBaseUnknown* object) {
  const KIVINavigateObject_var shown(object);
  std::unique_ptr<KIVListValKIVBaseUnknown_var> children(shown ? shown->GetChildren() : nullptr);
  // A result that is not null thus has at least one child, which CanExpand relies on.
  if (children && children->IsEmpty()) children.reset();
  return children;
}

bool KIVIsGroupingObject(const KIVBaseUnknown* object) {
  return !object->Answers<KIVILinkableObject>();
}

// Tabs and line ends are refused like blanks. `nameToUse` is left unchanged when the result is 0.
int KIVGraphNode::isPixmapNameValid(const KIVUnicodeString& name, KIVUnicodeString& nameToUse) {
  if (name.IsEmpty() || name.View().find_first_of(u" \t\r\n/\\:") != name.View().npos) return 0;
  nameToUse = name;
  return 1;
}
