#pragma once

#include <string_view>

#include "platform/system/KIVBaseUnknown.h"

// Interfaces without operations: they tell what kind of knowledge object something is.

/// The parameters that belong to one feature, such as user properties.
KIV_INTERFACE(KIVICkeLocalSet, "")
class KIVICkeLocalSet : public virtual KIVBaseUnknown {};

/// The end of the name of a product's set of user properties. The name begins with a part number of
/// the product.
inline constexpr std::u16string_view KIVPropertySetEnding = u"-BOM-Properties";

/// A set of parameters, shown in the tree.
KIV_INTERFACE(KIVICkeParameterSet, "")
class KIVICkeParameterSet : public virtual KIVBaseUnknown {};

/// A set of relations, shown in the tree.
KIV_INTERFACE(KIVICkeRelationSet, "")
class KIVICkeRelationSet : public virtual KIVBaseUnknown {};

/// A set of user features; other applications bring them.
KIV_INTERFACE(KIVIUdfFeatureSet, "")
class KIVIUdfFeatureSet : public virtual KIVBaseUnknown {};

/// A base of rules inside a relation set; other applications bring them.
KIV_INTERFACE(KIVIRuleBase, "")
class KIVIRuleBase : public virtual KIVBaseUnknown {};

/// A relation between parameters.
KIV_INTERFACE(KIVICkeRelation, "")
class KIVICkeRelation : public virtual KIVBaseUnknown {};

/// A relation given by an expression, such as a formula.
KIV_INTERFACE(KIVICkeRelationExp, "")
class KIVICkeRelationExp : public virtual KIVBaseUnknown {};
