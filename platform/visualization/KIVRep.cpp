/*
 * Builds and edits the scene graph, and prints it as text. An edge between a bag and a child lies
 * in two lists, the m_children of the bag and the m_parents of the child, and stands for one
 * reference on the child. AddChild, Cut and ReplaceEverywhere keep the lists, the two counters and
 * the reference in step. Links upward hold no reference. Print goes down recursively, so a shared
 * representation appears once under each bag that holds it.
 */
#include "platform/visualization/KIVRep.h"

#include <algorithm>
#include <string>

#include "platform/document/KIVIAlias.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/visualization/KIVExtIVisu.h"

KIV_DEFINE_CLASS(KIVRep, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIV3DBagRep, KIVRep, KIVImplementation)
KIV_DEFINE_CLASS(KIV3DMeshRep, KIVRep, KIVImplementation)

namespace {

void PrintPlace(const KIV4x4Matrix& matrix, std::string& out) {
  const auto& at = matrix.GetCoefficients();
  if (at[9] != 0 || at[10] != 0 || at[11] != 0) {
    // Adding 0.0 turns a negative zero into a plain one, which %g would otherwise print as -0.
    out += KIVFormatted(" at(%g,%g,%g)", at[9] + 0.0, at[10] + 0.0, at[11] + 0.0);
  }
  // A default matrix is the identity, so a bag that is only moved prints no axes. The temporary
  // lives until the end of the condition, which keeps its iterator valid.
  if (!std::equal(at.begin(), at.begin() + 9, KIV4x4Matrix().GetCoefficients().begin())) {
    for (int i = 0; i < 9; ++i) out += KIVFormatted(i ? ",%.3g" : " axes(%.3g", at[i] + 0.0);
    out += ')';
  }
}

void PrintLook(const KIVRep& rep, std::string& out) {
  static constexpr std::pair<KIVVisPropertyType, const char*> formats[] = {
      {KIVVisColor, " color(%06X)"},
      {KIVVisOpacity, " opacity(%u)"},
      {KIVVisLineType, " line(%u)"},
      {KIVVisThickness, " thickness(%u)"},
      {KIVVisPick, " pick(%u)"}};
  for (const auto& [type, format] : formats) {
    // A property for which GetValue fails is left out of the line.
    if (unsigned value = 0; SUCCEEDED(rep.GetValues().GetValue(type, value))) {
      out += KIVFormatted(format, value);
    }
  }
  if (rep.GetInheritanceMode() & KIVRep::ImposesColor) out += " imposed";
  if (rep.GetValues().IsHidden()) out += " hidden";
}

void PrintRep(const KIVRep& rep, int depth, std::string& out) {
  out.append(2 * depth, ' ').append(rep.GetModelName().ToUtf8());
  const auto* const bag = dynamic_cast<const KIV3DBagRep*>(&rep);
  if (bag) PrintPlace(bag->GetMatrix(), out);
  if (const auto* const mesh = dynamic_cast<const KIV3DMeshRep*>(&rep)) {
    out += KIVFormatted(" triangles(%d)", mesh->GetNbTriangles());
  }
  PrintLook(rep, out);
  out += '\n';
  if (bag) bag->ForEachChild([&](const KIVRep& child) { PrintRep(child, depth + 1, out); });
}

}  // namespace

KIV4x4Matrix::KIV4x4Matrix(const KIVMathTransformation& position) {
  double exact[12];
  position.GetCoef(exact);
  std::copy(exact, exact + 12, m_coefficients.begin());
}

KIVBaseUnknown* KIVRep::GetModelObject() const { return m_view ? m_view->GetImpl() : nullptr; }

KIVUnicodeString KIVRep::GetModelName() const {
  const KIVBaseUnknown* const object = GetModelObject();
  const KIVIAlias_var named(object);
  const KIVUnicodeString alias = named ? named->GetAlias() : "";
  return alias.IsEmpty() ? (object ? object : this)->IsA() : alias;
}

// Without a look, empty values allocate nothing. Once there is one, they overwrite it, which is
// how a look is cleared.
void KIVRep::SetValues(const KIVVisPropertiesValues& values) {
  if (m_values) {
    *m_values = values;
  } else if (!values.IsEmpty()) {
    m_values = std::make_unique<KIVVisPropertiesValues>(values);
  }
}

const KIVVisPropertiesValues& KIVRep::GetValues() const {
  // Static, because the method returns a reference that must outlive the call.
  static constexpr KIVVisPropertiesValues kNone;
  return m_values ? *m_values : kNone;
}

KIVUnicodeString KIVRep::Print() const {
  std::string text;
  PrintRep(*this, 0, text);
  return text;
}

KIV3DBagRep::~KIV3DBagRep() {
  while (m_children.First()) Cut(m_children.First());
}

void KIV3DBagRep::AddChild(KIVRep* child) {
  if (!child || child == this || FindEdge(*child)) return;
  auto* const edge = new Nesting::Edge{this, child};
  m_children.Append(edge);
  child->m_parents.Append(edge);
  ++m_nbChildren;
  ++child->m_nbParents;
  child->AddRef();
}

void KIV3DBagRep::RemoveChild(KIVRep* child) {
  if (auto* const edge = child ? FindEdge(*child) : nullptr) Cut(edge);
}

// Looks exactly two levels down; when several child bags hold it, the first in order is returned.
const KIVRep* KIV3DBagRep::FindChildHolding(const KIVRep& grandchild) const {
  for (auto* edge = m_children.First(); edge; edge = m_children.Next(edge)) {
    const auto* const child = dynamic_cast<const KIV3DBagRep*>(edge->lower);
    if (child && child->HasChild(grandchild)) return child;
  }
  return nullptr;
}

KIVRep* KIV3DBagRep::GetChild(int position) const {
  if (position < 1 || position > GetNbChildren()) return nullptr;
  // Position 3 takes two steps from the first edge.
  auto* edge = m_children.First();
  while (--position) edge = m_children.Next(edge);
  return edge->lower;
}

void KIV3DBagRep::ReplaceEverywhere(KIVRep& old, KIVRep* fresh) {
  if (fresh == &old) return;
  // Each bag gives up its reference below. Without this one, `old` could be destroyed while the
  // loop still reads its m_parents.
  const KIVRep_var keptAlive(&old);
  while (auto* const edge = old.m_parents.First()) {
    // This bag holds `fresh` already. Moving the edge would list it twice, so the edge of `old` is
    // cut instead.
    if (!fresh || edge->upper->FindEdge(*fresh)) {
      edge->upper->Cut(edge);
      continue;
    }
    // Only the lower end of the edge moves. It stays in the m_children of the bag, so A, old, C
    // becomes A, fresh, C and the number of children holds. The edge must leave this list before
    // it joins the other, since both use the same pair of links.
    old.m_parents.Remove(edge);
    --old.m_nbParents;
    old.Release();
    edge->lower = fresh;
    fresh->m_parents.Append(edge);
    ++fresh->m_nbParents;
    fresh->AddRef();
  }
}

KIV3DBagRep::Nesting::Edge* KIV3DBagRep::FindEdge(const KIVRep& child) const {
  return Nesting::Find(this, m_children, &child, child.m_parents);
}

void KIV3DBagRep::Cut(Nesting::Edge* edge) {
  KIVRep* const child = edge->lower;
  m_children.Remove(edge);
  child->m_parents.Remove(edge);
  --m_nbChildren;
  --child->m_nbParents;
  delete edge;
  // Comes last, because it may destroy the child, whose list and counter are changed above.
  child->Release();
}

KIV3DMeshRep::KIV3DMeshRep(std::vector<float> corners) : m_corners(std::move(corners)) {
  // Of 20 numbers, 20 % 9 = 2 are dropped and 18 stay, which makes two triangles.
  m_corners.resize(m_corners.size() - m_corners.size() % NumbersPerTriangle);
}

void KIVRepPath::AddRep(KIVRep* rep) {
  if (rep) m_reps.emplace_back(rep);
}

KIVRep* KIVRepPath::GetRep(int position) const {
  return position >= 1 && position <= GetSize() ? m_reps[position - 1].Get() : nullptr;
}
