#pragma once

#include "platform/system/KIVSequence.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVError)
KIV_DECLARE(KIVICkeSignature)
KIV_DECLARE(KIVIConnection)
KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttribute)
KIV_DECLARE(KIVISpecObject)

/// Services that the module's own commands share. Each heading names the source file, which also
/// holds the free functions of its theme.
class KIVPrdPrivateServices {
 public:
  // PrdErrors.cpp

  /// Reports the error to the user through the session's reporter (KIVIReporter), unless the
  /// reporter has the same message already. `object` gives the name that is shown, and may be null.
  /// The caller still releases both arguments.
  static HRESULT ReportError(KIVBaseUnknown* object, KIVError* error);

  /// Removes the pending error with this code, if there is one. A success has none.
  static void ReleaseError(HRESULT code);

  // PrdAvailability.cpp. Whether the safe-save rules of data management let a command run: S_OK
  // yes, S_FALSE no, with the rule in `diagnostic`. A failure is no answer and does not block the
  // command.

  static HRESULT IsCopyAvailable(KIVListValKIVBaseUnknown_var* objects,
                                 KIVPrdSafeSaveDiagnostic& diagnostic);
  static HRESULT IsCutAvailable(KIVListValKIVBaseUnknown_var* objects,
                                KIVPrdSafeSaveDiagnostic& diagnostic);
  static HRESULT IsPasteAvailable(KIVListValKIVBaseUnknown_var* objects,
                                  KIVPrdSafeSaveDiagnostic& diagnostic);
  static HRESULT IsInsertAvailable(KIVIProduct* father, KIVPrdSafeSaveDiagnostic& diagnostic);
  static HRESULT IsInsertPossible(KIVIProduct* father, KIVIProduct* product,
                                  KIVPrdSafeSaveDiagnostic& diagnostic, unsigned char option);
  static HRESULT IsReplaceAvailable(KIVIProduct* instance, KIVPrdSafeSaveDiagnostic& diagnostic);
  static HRESULT IsReplacePossible(KIVIProduct* instance, KIVIProduct* newProduct,
                                   KIVPrdSafeSaveDiagnostic& diagnostic);

  // PrdKnowledgeEvents.cpp

  /// The signature of a knowledge event such as "Insert"; the caller releases it. E_FAIL when the
  /// event is unknown.
  static HRESULT GetKnowledgeEvent(const KIVUnicodeString& name, KIVICkeSignature*& signature);

  /// Raises the event of this signature on the father's reference, with the component as its
  /// argument.
  static void SendKnowledgeEvent(const KIVIProduct_var& father, const KIVIProduct_var& component,
                                 const KIVICkeSignature_var& signature);

  // PrdModificationLog.cpp

  /// Moves a component to another rank among the components of its father; 1 is the first.
  static HRESULT ChangePosition(const KIVIProduct_var& product, int position);

  // PrdSoftAssemblies.cpp

  /// Makes a structure flexible at every level, and registers its connections and publications with
  /// their targets. With the visualization cache on, then changes the structure to "VisuMode".
  static void MakeSoftAssemblyForProcess(const KIVIProduct_var& root);

  /// Does the same as MakeSoftAssemblyForProcess, but registers nothing.
  static void MakeSoftAssemblyWithSmartSynchroForProcess(const KIVIProduct_var& root);

  // PrdNameConflicts.cpp

  /// A component is being removed. Frees the part numbers that it has brought into its father's
  /// document.
  static void RemoveObjectInNameServer(const KIVIProduct_var& father,
                                       const KIVIProduct_var& component, unsigned char recursive);

  /// Whether taken part numbers are accepted now: the switch of KIVPrdConflictNameCheckServerice.
  static unsigned char IsConflictPartNumberCheckActivated();

  /// Calls AddComponent while taken part numbers are accepted, and ends that afterwards.
  static HRESULT AddComponentWithConflictPartNumberCheck(KIVIAProducts* products,
                                                         KIVIAProduct* product,
                                                         KIVIAProduct*& component);

  // PrdConnectorWatch.cpp

  /// The geometry of these products has changed. Tells the users of their connectors.
  static void OnGeometryChanged(KIVListValKIVBaseUnknown_var& products);

  // PrdConnectorEdits.cpp

  /// Adds a publication to the connectors that the connection holds under the name `path` (a
  /// family), which is made when missing.
  static void AddPathToConnection(const KIVIConnection_var& connection,
                                  const KIVUnicodeString& path,
                                  const KIVIPrdObjectPublisher_var& publisher,
                                  const KIVUnicodeString& publicName);

  /// Removes the connector from its product, and from every connection that uses it.
  static void DeleteConnector(const KIVIConnector_var& connector);

  // PrdConnectorOwners.cpp

  /// The stored link to the target of the connector.
  static HRESULT GiveReferenceObjectName(const KIVIConnector_var& connector, _SEQUENCE_octet& name);

  // PrdSynchronizationServices.cpp

  /// Synchronizes all instances of the feature with it, for the attributes with these keys
  /// (KIVSpecSynchronization.h).
  static void KIVPrdSynchroAllInstances(KIVISpecAttrAccess* feature,
                                        KIVListValKIVBaseUnknown_var* keys, int flag);

  /// Does the same as KIVPrdSynchroAllInstances, but only for the instances in the feature's own
  /// container.
  static void SynchronizeAllInstancesInContainer(const KIVISpecObject_var& feature,
                                                 KIVListValKIVISpecAttribute_var* attributes);

  /// Call it for a container that was opened while synchronization was off (SetSynchro).
  /// Synchronizes the products in it with their references, and registers the providers for the
  /// tree with its document.
  static void Compute(const KIVIContainer_var& container);

  // PrdWalks.cpp

  /// The component of the father's reference that the product stands for; empty without a father.
  static KIVIProduct_var PrdGiveFirstInstance(const KIVIProduct_var& product);

  /// Appends the topmost components whose reference is the root of a document.
  static HRESULT GetFrontierProducts(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& products);

  static HRESULT ProductIsInAScene(const KIVIProduct_var& product, unsigned char& inScene);

  /// Appends all documents that point at this one, directly or through others, each once.
  static void GetAllPointingDocsList(KIVListPtrKIVDocument& documents, KIVDocument* document);

  // PrdSwitches.cpp

  /// 1 while an undo or redo sends a notification about a product again, or shows a change in the
  /// views in another way.
  static unsigned char AreWeInUndoRedoContext();

  /// Whether instances are synchronized with their references. While this is off, a change reaches
  /// only the instances in the container of the changed feature, and an open synchronizes nothing.
  /// Starts on.
  static unsigned char IsSynchroOn();
  static void SetSynchro(unsigned char on);

 private:
  // PrdNameConflicts.cpp

  static HRESULT SetConflictPartNumberCheckActivation(unsigned char on);
};
