#pragma once

#include <memory>

#include "platform/document/KIVIAlias.h"
#include "platform/system/KIVPin.h"
#include "product/interfaces/KIVEPrdBasePropertiesCalls.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/naming/KIVBasicNameServer.h"

/// The properties of a product, and the names of its components. The values lie in attributes and
/// are written through their parameters, so that the knowledge engine sees each change. For this
/// folder alone.
class KIVEPrdBaseProperties final : public KIVIPrdProperties,
                                    public KIVIAlias,
                                    public KIVICollectionAlias,
                                    public KIVEPrdBasePropertiesCalls {
  KIV_CLASS(KIVEPrdBaseProperties)

 public:
  // KIVEPrdBaseProperties.cpp

  HRESULT GetPartNumber(KIVUnicodeString& text) override;
  HRESULT SetPartNumber(const KIVUnicodeString& text) override;
  HRESULT CheckPartNumber(const KIVUnicodeString& text) override;
  HRESULT GetRevision(KIVUnicodeString& text) override;
  HRESULT SetRevision(const KIVUnicodeString& text) override;
  HRESULT GetSource(KivProductSource& source) override;
  HRESULT SetSource(KivProductSource source) override;
  HRESULT GetDefinition(KIVUnicodeString& text) override;
  HRESULT SetDefinition(const KIVUnicodeString& text) override;
  HRESULT GetNomenclature(KIVUnicodeString& text) override;
  HRESULT SetNomenclature(const KIVUnicodeString& text) override;
  HRESULT GetDescriptionRef(KIVUnicodeString& text) override;
  HRESULT SetDescriptionRef(const KIVUnicodeString& text) override;
  HRESULT GetInstanceName(KIVUnicodeString& text) override;
  HRESULT SetInstanceName(const KIVUnicodeString& text) override;
  HRESULT CheckInstanceName(const KIVUnicodeString& text) override;
  HRESULT GetDescriptionInst(KIVUnicodeString& text) override;
  HRESULT SetDescriptionInst(const KIVUnicodeString& text) override;
  HRESULT GetActivateBOM(unsigned char& flag) override;
  HRESULT SetActivateBOM(unsigned char flag) override;

  void SetAlias(const KIVUnicodeString& alias) override;
  KIVUnicodeString GetAlias() override;

  // KIVEPrdBasePropertiesUser.cpp

  HRESULT GetUserProperties(KIVIParmPublisher*& publisher, unsigned char create) override;
  HRESULT FilterPropertiesByName(const KIVListValKIVUnicodeString& names,
                                 KIVListValKIVBaseUnknown_var& properties,
                                 unsigned char userOnly) override;

  // KIVEPrdBasePropertiesNames.cpp

  HRESULT GetNameServer(KIVINameServer*& server, unsigned char& built) override;
  HRESULT GetNameServer(KIVINameServer*& server) override;
  HRESULT ModifyAlias(KIVIAlias* alias, const KIVUnicodeString& oldName,
                      const KIVUnicodeString& newName, unsigned char undoable) override;
  HRESULT AddObject(KIVIAlias* alias) override;
  HRESULT RemoveObject(KIVIAlias* alias) override;
  HRESULT AddSubset(KIVICollectionAlias*) override { return E_FAIL; }
  HRESULT RemoveNameServer() override;

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  /// Data that only fathers and removed products need.
  struct Rare : KIVSlabAllocated {
    KIVPin<KIVBasicNameServer> server;
    bool isServerFilled = false;
    /// The name that the product gave up when it was removed. An undo gives it back.
    KIVUnicodeString nameGivenUp;
  };

  Rare& MakeRare();
  bool IsServerFilled() const { return m_rare && m_rare->isServerFilled; }
  /// The name server of the product's components; it may be empty or out of date. The object is
  /// never exchanged, since undo records keep it.
  KIVBasicNameServer* Server();
  /// The name server of the components. When it is not filled yet, enters their names first.
  KIVBasicNameServer* BuildNameServer();
  void NoteComponent(KIVIAlias* component);
  void GiveUpName();
  void TakeNameBack();

  /// The name server of the father that has the name of this product.
  KIVPin<KIVBasicNameServer> m_listedIn;
  std::unique_ptr<Rare> m_rare;
};
