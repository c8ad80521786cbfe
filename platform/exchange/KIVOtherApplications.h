#pragma once

// Interfaces that only the objects of other applications answer.

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// Lists the attributes that a data-management system keeps for a document.
KIV_INTERFACE(KIVIOmbPLMDocumentProperties, "")
class KIVIOmbPLMDocumentProperties : public virtual KIVBaseUnknown {
 public:
  /// Gives a new list of objects that answer `KIVIOmbDocumentReadAttribute`.
  virtual HRESULT ListAttributes(KIVListValKIVBaseUnknown_var*& attributes) = 0;
};

KIV_INTERFACE(KIVIOmbDocumentReadAttribute, "")
class KIVIOmbDocumentReadAttribute : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetName(KIVUnicodeString& name) = 0;
  /// Gives the type of the value: `tk_double`, `tk_boolean`, `tk_string` or `tk_integer`; 0 when
  /// there is no value.
  virtual HRESULT GetType(int& type) = 0;
  virtual HRESULT GetValue(double& value) = 0;
  virtual HRESULT GetValue(int& value) = 0;
  virtual HRESULT GetValue(KIVUnicodeString& value) = 0;
};

/// Redraws the tree of a part as a whole. Asked of a part; when it doesn't answer, the nodes are
/// redrawn one by one.
KIV_INTERFACE(KIVIPartGraph, "")
class KIVIPartGraph : public virtual KIVBaseUnknown {
 public:
  virtual void Refresh() = 0;
};

/// Argument of KIVIProduct::SetScanId and GetScanId.
enum FilterMode { FILTER_NONE = 0 };
