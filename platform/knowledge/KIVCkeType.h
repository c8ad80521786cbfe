#pragma once

#include "platform/knowledge/KIVIAttributesDescription.h"
#include "platform/knowledge/KIVICkeUnit.h"
#include "platform/knowledge/KIVInstanceListeners.h"

KIV_DECLARE(KIVCkeType)
KIV_DECLARE(KIVCkeUnit)

class KIVCkeUnit final : public KIVICkeUnit {
  KIV_CLASS(KIVCkeUnit)

 public:
  KIVCkeUnit(const char* unitSymbol, double unitSize) : symbol(unitSymbol), size(unitSize) {}

  KIVUnicodeString Symbol() override { return symbol; }
  double Convert(double internal) override { return internal / size; }

  const KIVString symbol;
  const double size;  ///< In internal units.
};

/// Implements every type of the type dictionary.
class KIVCkeType final : public KIVICkeType,
                         public KIVIAttributesDescription,
                         public KIVIListenedType,
                         public KIVIEnumereType,
                         public KIVICkeMagnitude {
  KIV_CLASS(KIVCkeType)

 public:
  /// What the parameters of a type hold.
  enum Content { Text, Boolean, Integer, Real, Object };

  /// What a type is made from. It takes over content, unit and the mark "enumeration" from its
  /// super type.
  struct Definition {
    KIVUnicodeString name, nlsName;
    KIVCkeType_var superType;
    KIVListValKIVAttributeInfos attributes;
    Content content = Object;
    KIVCkeUnit_var unit;
    bool isEnumeration = false;
  };

  explicit KIVCkeType(Definition definition) : m_definition(std::move(definition)) {}

  /// The session's type "String", "Boolean", "Integer", "Real" or "Object"; borrowed.
  static KIVCkeType& Basic(Content content);
  /// The type of that name, borrowed; null for an unknown name.
  static KIVCkeType* Find(const KIVUnicodeString& name);

  KIVUnicodeString Name() override { return m_definition.name; }
  KIVUnicodeString NLSName() override { return m_definition.nlsName; }
  KIVCkeType* SuperType() override { return m_definition.superType; }
  int IsKindOf(KIVCkeContext::Kind) override { return Unit() != nullptr; }

  HRESULT List(KIVListValKIVAttributeInfos* attributes, unsigned char inherited) const override;

  HRESULT AddInstanceListener(KIVIInstanceListener* listener) override;

  void SetValues(const KIVListValKIVUnicodeString& values) override { m_values = values; }
  KIVListValKIVUnicodeString GetValues() override { return m_values; }
  void SetCatalogName(const KIVUnicodeString& catalog) override { m_catalog = catalog; }
  KIVUnicodeString GetCatalogName() override { return m_catalog; }

  KIVICkeUnit_var CurrentUnit() override { return m_definition.unit; }

  Content Holds() const { return m_definition.content; }
  const KIVCkeUnit* Unit() const { return m_definition.unit; }
  bool IsEnumeration() const { return m_definition.isEnumeration; }
  /// Whether a parameter of this type may hold the text. An enumeration allows only its values, as
  /// soon as it has some.
  bool Allows(const KIVUnicodeString& text) const {
    return m_values.IsEmpty() || m_values.Locate(text) != 0;
  }
  /// The listeners of this type, without those of its super types.
  const KIVListValKIVIInstanceListener_var& Listeners() const { return m_listeners.List(); }
  /// Makes a type below this one.
  KIVCkeType_var Derive(Definition definition);

 private:
  const Definition m_definition;
  KIVListValKIVUnicodeString m_values;
  KIVUnicodeString m_catalog;
  KIVInstanceListeners m_listeners;
};
