#pragma once

// How applications take part in the tree and in edits. A provider is registered in a document's
// KIVIProviders; the last two interfaces are answered by other objects, which their comments name.

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;
class KIVFrmEditor;
class KIVIDocId;
KIV_DECLARE(KIVIType)

/// Supplies the icon of a node in the tree, and the masks that are drawn over it.
KIV_INTERFACE(KIVIIconProvider, "{3602847B-6DDF-11D4-904C-000629EE4844}")
class KIVIIconProvider : public virtual KIVBaseUnknown {
 public:
  /// `names` lists the masks. For each, `records` has the three ints for KIVGraphNode::AddMask, or
  /// null. The caller frees the arrays and `records`.
  virtual HRESULT GetMasks(KIVBaseUnknown* object, KIVListValKIVUnicodeString& names,
                           int**& records) = 0;

  /// An empty name keeps the standard icon.
  virtual HRESULT GetIcon(KIVBaseUnknown* object, KIVUnicodeString& icon) = 0;
};

/// Can forbid that the user cuts or deletes an object through the clipboard (KIVSpecClipboard). It
/// is not asked when a program calls KIVIAProducts::Remove. To refuse every removal, subscribe to
/// KIVTransactionEnd and throw: this takes the command back.
KIV_INTERFACE(KIVIPrdDeleteProvider, "{91BE5E5C-0CBE-4BDB-A125-B8CFEC1CD0A3}")
class KIVIPrdDeleteProvider : public virtual KIVBaseUnknown {
 public:
  /// Set `may` to 0 to forbid the removal; it is 1 before the call. A failure alone forbids
  /// nothing.
  virtual HRESULT MayRemove(KIVBaseUnknown* object, unsigned char& may) = 0;
};

/// Supplies the short help of a node.
KIV_INTERFACE(KIVIPrdNodeShortHelpProvider, "{B94D99DC-A95C-45FE-B582-0046F84CAE1F}")
class KIVIPrdNodeShortHelpProvider : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetShortHelp(KIVBaseUnknown* object, KIVUnicodeString& text) = 0;
};

/// Can forbid the change of a part number.
KIV_INTERFACE(KIVIPrdPartNumberProvider, "{6B8336A7-999B-4737-9A5A-CBFDD24EC4EF}")
class KIVIPrdPartNumberProvider : public virtual KIVBaseUnknown {
 public:
  /// Set `allowed` to 0 to forbid the change; it is 1 before the call. The user reads the last
  /// error (KIVError::KIVSetLastError) as the reason, if one is left.
  virtual void CanChangePartNumber(KIVBaseUnknown* product, unsigned char& allowed) = 0;
};

/// Gives a product further knowledge types.
KIV_INTERFACE(KIVIPrdTypeProvider, "{227E9AE8-12E1-11D5-9F1D-00D0B7512351}")
class KIVIPrdTypeProvider : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ListTypes(KIVBaseUnknown* product, KIVListValKIVIType_var& types) = 0;
};

/// Identifies providers of context menus; the module calls nothing on them.
KIV_INTERFACE(KIVICtxMenuProvider, "{D1B1D2BE-6F5A-11D4-904C-000629EE4844}")
class KIVICtxMenuProvider : public virtual KIVBaseUnknown {};

/// Identifies providers that want to know which objects are active; the module calls nothing on
/// them.
KIV_INTERFACE(KIVIPrdUIActivateProvider, "{00C7AB87-4FFA-4B94-B886-BE99E5A1E4C0}")
class KIVIPrdUIActivateProvider : public virtual KIVBaseUnknown {};

/// Identifies providers of technological objects; the module calls nothing on them.
KIV_INTERFACE(KIVITechnoObjProvider, "{9563D278-C22E-0000-0280-030E2D000000}")
class KIVITechnoObjProvider : public virtual KIVBaseUnknown {};

/// Gives a document another editor than the standard one. Answered by the root product of the
/// document.
KIV_INTERFACE(KIVIPrdSchematicInit, "{ED8D652E-8994-11D4-8C01-006094EB54DF}")
class KIVIPrdSchematicInit : public virtual KIVBaseUnknown {
 public:
  virtual KIVFrmEditor* MakeEditor(KIVDocument* document) = 0;
};

/// Gives the name under which a document is shown. Answered by the document's environment
/// (KIVIDocEnvironment).
KIV_INTERFACE(KIVIPrdServicesNameDisplay, "{643EBB72-0476-4B4A-B661-9B8CB92D46A7}")
class KIVIPrdServicesNameDisplay : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetDisplayName(KIVIDocId* id, KIVUnicodeString& name) = 0;
};
