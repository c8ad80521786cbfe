#pragma once

// How contexts are stored; for the sources of this folder.

#include <vector>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVPrdInputAdapter)

/// The context that an attribute of `feature` names: a component that shows the design, or an
/// assembly around such a component. Empty while it is not loaded, and while another product has
/// taken its place and identity.
KIVIProduct_var PrdStoredContext(const KIVBaseUnknown* feature, KIVISpecAttrKey* key);
/// Whether the context that the attribute names lies in a document that is closed.
bool PrdIsContextClosed(const KIVISpecAttrAccess_var& feature, KIVISpecAttrKey* key);

/// One context: a "PRDCTXREPO" feature. It points at its contextual inputs and owns its plain ones.
/// The operations need a feature; none of them loads a document.
class PrdContextRepository {
 public:
  explicit PrdContextRepository(KIVISpecAttrAccess_var feature) : m_feature(std::move(feature)) {}

  explicit operator bool() const { return m_feature != nullptr; }
  bool operator==(const PrdContextRepository&) const = default;
  const KIVISpecAttrAccess_var& Feature() const { return m_feature; }

  /// The context; empty when the repository has none, or when the context is not loaded.
  KIVIProduct_var Context() const;
  /// Sets the context, or removes it when `context` is null. The inputs are not told.
  HRESULT SetContext(KIVIProduct* context) const;
  /// The identity of the context's document, which may be closed.
  KIVIDocId_var ContextDocument() const;
  bool IsContextClosed() const;
  KIVPrdLinkType LinkType() const;
  bool IsOrdinary() const { return LinkType() == KIVPrdOrdinaryContext; }

  /// The plain inputs, then the contextual ones.
  std::vector<KIVPrdInputAdapter_var> Inputs() const;
  std::vector<KIVPrdInputAdapter_var> PlainInputs() const;
  std::vector<KIVPrdInputAdapter_var> ContextualInputs() const;
  bool HasInputs() const;

  /// Add and Remove take the same time for any number of inputs. Adding a plain input takes it out
  /// of its former repository; removing one deletes it. E_FAIL when the input is not in this
  /// repository.
  HRESULT Add(KIVBaseUnknown* input) const;
  HRESULT Remove(KIVBaseUnknown* input) const;

  /// Asks each input whether it can change to another context. Answers the first refusal, or S_OK.
  HRESULT CanSwap(KIVIProduct* context) const;
  /// Sets the context, and calls SwapContext for each input. An input that fails keeps its target.
  HRESULT Swap(KIVIProduct* context) const;

 private:
  KIVISpecAttrAccess_var m_feature;
};

/// The contexts of a product ("_CtxRepos"), counted from 1. An instance shows those of its
/// reference.
class PrdContextList {
 public:
  static constexpr int kAnyLinkType = -1;

  explicit PrdContextList(KIVBaseUnknown* product) : m_product(product) {}

  int Size() const;
  /// The context at this index; empty outside the list.
  PrdContextRepository operator[](int index) const;
  /// All contexts that exist, in order. The answer stays valid while the list changes.
  std::vector<PrdContextRepository> All() const;
  /// The position of the last context in the list that is this product and has this link type; 0
  /// when there is none.
  int Find(KIVIProduct* context, int linkType = kAnyLinkType) const;
  /// Removes the context from the list of the reference, and deletes it with the inputs that
  /// it owns.
  HRESULT Delete(const PrdContextRepository& repository) const;

 private:
  KIVBaseUnknown_var m_product;
};
