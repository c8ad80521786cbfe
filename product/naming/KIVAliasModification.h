#pragma once

#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVPin.h"
#include "product/naming/KIVBasicNameServer.h"

/// Undo record of an object's move from one name to another in a name server. An empty old name
/// stands for an addition, an empty new one for a removal.
class KIVAliasModification : public KIVSpecModification {
  KIV_CLASS(KIVAliasModification)

 public:
  KIVAliasModification(KIVBasicNameServer* server, const KIVUnicodeString& oldName,
                       const KIVUnicodeString& newName, KIVIAlias* object);
  HRESULT GetModifiedObject(KIVIAlias*& object);

  void Redo() override { Move(m_oldName, m_newName); }
  void Refuse() override { Move(m_newName, m_oldName); }

  /// These two also redraw the object's tree nodes. It may have to share the name that it gets: a
  /// document that was opened since can have brought another holder.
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
