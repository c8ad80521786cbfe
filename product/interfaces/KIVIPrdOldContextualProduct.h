#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// The contexts in which a product was designed, each with the inputs taken from it. Contexts count
/// from 1.
KIV_INTERFACE(KIVIPrdOldContextualProduct, "")
class KIVIPrdOldContextualProduct : public virtual KIVBaseUnknown {
 public:
  virtual int GetContextCount() = 0;
  virtual HRESULT GetContext(int index, KIVIProduct*& context) = 0;

  /// Makes the product a context, and answers its index. E_FAIL, also with the index, when the
  /// product is a context already.
  virtual HRESULT AddContext(KIVIProduct* context, int& index) = 0;
  virtual HRESULT RemoveContext(int index) = 0;

  virtual HRESULT AddObjectToContext(int index, KIVBaseUnknown* input) = 0;

  /// Deletes the input. When it was the last one of its context, the context is deleted too.
  virtual HRESULT RemoveObjectFromContext(int index, KIVBaseUnknown* input) = 0;

  /// Appends the inputs to the list, which is made when null.
  virtual HRESULT GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& list) = 0;

  /// Whether another product can take the place of the context at `index`: each input of that
  /// context must find its target from there.
  virtual unsigned char IsSwapPossible(int index, KIVIProduct* newContext) = 0;

  virtual HRESULT SwapContext(int index, KIVIProduct* newContext) = 0;

  /// The index of this context; 0 when the product is no context.
  virtual int FindContext(KIVIProduct* context) = 0;
};
