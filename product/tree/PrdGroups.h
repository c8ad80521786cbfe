#pragma once

// The objects behind the tree nodes "Products" and "Publications". They belong to no document. A
// provider makes a new one each time it is called.

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/tree/KIVINavigateObject.h"
#include "platform/tree/KIVINavigateObjectModify.h"

/// Lists all components of a product in their stored order, also inactive ones and those that the
/// tree filter hides.
class PrdProductsContainer final : public KIVINavigateObject, public KIVINavigateObjectModify {
  KIV_CLASS(PrdProductsContainer)

 public:
  explicit PrdProductsContainer(const KIVISpecAttrAccess_var& product) : m_product(product) {}

  KIVListValKIVUnicodeString* GetIdentificators() override;
  KIVListValKIVBaseUnknown_var* GetChildren() override;
  KIVPathElement* GetPath(int&) override { return nullptr; }

 private:
  const KIVISpecAttrAccess_var m_product;
};

/// The publications of a product that have a name.
class PrdPublicContainer final : public KIVINavigateObject, public KIVINavigateObjectModify {
  KIV_CLASS(PrdPublicContainer)

 public:
  explicit PrdPublicContainer(const KIVISpecAttrAccess_var& product) : m_product(product) {}

  KIVListValKIVUnicodeString* GetIdentificators() override;
  KIVListValKIVBaseUnknown_var* GetChildren() override;
  KIVPathElement* GetPath(int& done) override;

 private:
  const KIVISpecAttrAccess_var m_product;
};
