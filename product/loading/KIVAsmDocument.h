#pragma once

#include <unordered_map>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDataObject.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVInit.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/LifeCycleObject.h"
#include "product/interfaces/KIVAsmDocumentCalls.h"
#include "product/interfaces/KIVIPrdDocRoot.h"

/// Makes a document of the type "KIVProduct" an assembly. For this folder alone.
class KIVAsmDocument final : public KIVInit,
                             public KIVIDocRoots,
                             public KIVIPrdDocRoot,
                             public KIVIDataObject,
                             public KIVIEditor,
                             public KIVIDocOwnExits,
                             public LifeCycleObject,
                             public KIVAsmDocumentCalls {
  KIV_CLASS(KIVAsmDocument)

 public:
  // KIVAsmDocumentStartUp.cpp

  void Init(unsigned char creation) override;

  // KIVAsmDocument.cpp

  KIVBaseUnknown_var GetRootContainer(const char* interfaceName) override;
  KIVListValKIVBaseUnknown_var* GiveDocRoots() override;
  void FeedDocRoots(KIVBaseUnknown*) override {}
  void SetRootProduct(const KIVIProduct_var& root) override { m_root = root; }
  unsigned char GetStatus() override { return m_isSynchronized; }
  void SetStatus(unsigned char synchronised) override { m_isSynchronized = synchronised; }

  void ExportData(const KIVUnicodeString& format, void* stream) override;
  KIVListValKIVUnicodeString ListFormats() override;
  unsigned char QueryGetData(const KIVUnicodeString& format) override;
  KIVFrmEditor* GetEditor() override;

  HRESULT ExecuteBeforeLoad(KIVDocument*) override;
  HRESULT ExecuteAfterLoad(KIVDocument*) override { return E_FAIL; }
  HRESULT ExecuteBeforeSave(KIVDocument* document) override;
  HRESULT ExecuteAfterSave(KIVDocument* document) override;

  void remove(int force) override;
  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  KIVDocument* Document() const { return dynamic_cast<KIVDocument*>(GetImpl()); }
  /// The root product. Searched in the root container when it is not known yet; empty when there is
  /// none.
  KIVIProduct_var Root();

  // KIVAsmDocumentStartUp.cpp

  void StartUp(unsigned char creation);
  void CreateRoot(const KIVIContainer_var& container);
  /// Synchronizes the products of the document with their references. False after an error, which
  /// has been reported.
  bool Synchronize(unsigned char creation);
  void EndStartUp();

  // KIVAsmDocumentUndo.cpp

  void WatchUndoRedo();
  void NoteBags(KIVNotification* step);
  void _OnBeforeUndoRedo(const char*, void*, KIVNotification* step, void*, int);
  void _OnUndoRedo(const char*, void*, KIVNotification* step, void*, int);

  KIVIProduct_var m_root;
  unsigned char m_isSynchronized = 0;
  /// The components that the current undo or redo changes, and whether each was hidden before it.
  std::unordered_map<KIVBaseUnknown_var, bool> m_wasHidden;
  /// The components whose own bag the current undo or redo changes. The bag stores their position.
  KIVListValKIVBaseUnknown_var m_withBags;
};
