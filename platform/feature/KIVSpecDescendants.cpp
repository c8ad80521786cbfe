/*
 * Presents what a feature owns as a numbered list of children that can be read, searched and
 * changed. The list is not kept: each call builds it anew from the elements shown, so positions
 * hold only until the next change. Positions start at 1 and run through the attributes one after
 * another.
 */
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Life.h"

using namespace kiv_feature;

/// The children of a feature are what it owns, in the order of its attributes.
class KIVSpecDescendants final : public KIVIDescendants {
  KIV_CLASS(KIVSpecDescendants)

 public:
  void Reserved0() override {}
  void Reserved1() override {}
  void Reserved2() override {}

  void RemoveChild(const KIVISpecObject_var& child) override {
    if (Feature* const element = Owned(child)) Remove(*element);
  }

  // Answers 0 for what is not among the children, and for a null object, whose list is empty.
  int GetChildPosition(const KIVISpecObject_var& child) override {
    const FeatureList children = Children();
    const auto found = std::find(children.begin(), children.end(), AsFeature(child));
    return found == children.end() ? 0 : int(found - children.begin()) + 1;
  }

  /// Puts the child into the attribute in which the child at that position stands now or, beyond
  /// the end, the last child.
  void InsertChild(const KIVISpecObject_var& child, int position) override {
    const FeatureList children = Children();
    Feature* const element = AsLiveFeature(child);
    // Without children there is no neighbour to name an attribute, so a first child cannot be put
    // in this way.
    if (!element || children.empty() || position < 1) return;
    const bool isBeyond = position > int(children.size());
    // The neighbour turns a position among all children into an attribute and a place within it.
    // With a and b in one attribute and c and d in the next, position 4 picks d, whose place is
    // then counted among c and d alone; position 5 appends after d.
    const Feature& neighbour = isBeyond ? *children.back() : *children[position - 1];
    const Key& role = *neighbour.role;
    Feature& father = FeatureOf(this);
    if (!role.isList) return;
    (void)(isBeyond ? SetElement(father, role, element, 0)
                    : InsertElement(father, role, *element,
                                    IndexAmongShown(father, role, neighbour) + 1));
  }

  KIVISpecObject_var GetChildAtPosition(int position) override {
    // Builds the whole list for one child, so a loop over the positions costs by the square of
    // their number; GetDirectChildren builds it once.
    const FeatureList children = Children();
    return position >= 1 && position <= int(children.size()) ? children[position - 1] : nullptr;
  }

  int GetChildrenCount() override { return int(Children().size()); }

  void GetDirectChildren(const char* interfaceName,
                         KIVListValKIVISpecObject_var& children) override {
    Append(Children(), interfaceName, children);
  }

  void GetAllChildren(const char* interfaceName, KIVListValKIVISpecObject_var& children) override {
    if (!IsNull()) Append(ShownTree(FeatureOf(this)), interfaceName, children);
  }

 private:
  FeatureList Children() const { return IsNull() ? FeatureList() : ShownElements(FeatureOf(this)); }

  Feature* Owned(const KIVISpecObject_var& child) const {
    Feature* const element = AsLiveFeature(child);
    return element && element->father == &FeatureOf(this) ? element : nullptr;
  }

  static void Append(const FeatureList& features, const char* interfaceName,
                     KIVListValKIVISpecObject_var& list) {
    const InterfaceFilter filter(interfaceName);
    for (Feature* feature : features) {
      if (filter.Accepts(*feature)) list.Append(feature);
    }
  }
};

KIV_DEFINE_CLASS(KIVSpecDescendants, KIVBaseUnknown, KIVCodeExtension, kSoundFeature)
KIV_TIE(KIVIDescendants, KIVSpecDescendants)
