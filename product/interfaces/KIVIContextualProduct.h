#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// The contexts in which a product was designed, each with the inputs taken from it. Contexts count
/// from 1.
KIV_INTERFACE(KIVIContextualProduct, "{476B5FA7-A818-4917-99F0-AE0BF22EDE00}")
class KIVIContextualProduct : public virtual KIVBaseUnknown {
 public:
  virtual int GetContextCount() = 0;
  virtual HRESULT GetContext(int index, KIVIProduct*& context) = 0;
  virtual HRESULT RemoveContext(int index) = 0;

  /// Makes `context` a context of this product, and answers its index. E_FAIL, also with the index,
  /// when it is one already.
  virtual HRESULT AddContext(KIVIProduct* context, int& index) = 0;

  virtual HRESULT AddObjectToContext(int index, KIVBaseUnknown* object) = 0;
  virtual HRESULT RemoveObjectFromContext(int index, KIVBaseUnknown* object) = 0;

  /// Appends the inputs to the list, which is made when null.
  virtual HRESULT GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& objects) = 0;

  /// Succeeds when `context` can take the place of all contexts of the type KIVPrdOrdinaryContext:
  /// each of their inputs must find its target from there.
  virtual HRESULT CanSwapAllContexts(KIVIProduct* context) = 0;

  /// Moves all inputs to this context. S_FALSE when it was a context already, and the others were
  /// merged into it.
  virtual HRESULT SwapAllContexts(KIVIProduct* context) = 0;

  /// The index of this context; 0 when the product is none. `linkType` is a KIVPrdLinkType, or -1
  /// for any.
  virtual int FindContextOfLinkType(KIVIProduct* context, int linkType) = 0;
};
