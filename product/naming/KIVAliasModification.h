#pragma once

#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVPin.h"
#include "product/naming/KIVBasicNameServer.h"

/// Undo record: an object has another name in a name server. An empty old name stands for an object
/// that was added, an empty new one for an object that was removed.
class KIVAliasModification : public KIVSpecModification {
  KIV_CLASS(KIVAliasModification)

 public:
  KIVAliasModification(KIVBasicNameServer* server, const KIVUnicodeString& oldName,
                       const KIVUnicodeString& newName, KIVIAlias* object);
  HRESULT GetModifiedObject(KIVIAlias*& object);

  void Redo() override { Move(m_oldName, m_newName); }
  void Refuse() override { Move(m_newName, m_oldName); }

  /// mRedo and mRefuse (the undo) also redraw the tree nodes of the object. When a document that
  /// was opened meanwhile has brought an object with the same name, both have it afterwards.
  void mRedo(int, KIVSetSpec&) override;
  void mRefuse(KIVSetSpec&) override;

 private:
  void Move(const KIVUnicodeString& from, const KIVUnicodeString& to);
  void RedrawObject() const;

  const KIVPin<KIVIAlias> m_object;
  const KIVPin<KIVBasicNameServer> m_server;
  const KIVUnicodeString m_oldName;
  const KIVUnicodeString m_newName;
};
