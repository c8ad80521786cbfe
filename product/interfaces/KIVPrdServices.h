#pragma once

#include "platform/system/KIVSequence.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVILinkToVisu)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecObject)
class KIVSpecIterator;

/// General services on product structures. Each heading names the source file, which also holds the
/// free functions of its theme.
class KIVPrdServices {
 public:
  // PrdIterators.cpp

  /// Lists the feature itself, then its instances, each followed by its own instances. The caller
  /// deletes the iterator. E_INVALIDARG for null.
  static HRESULT GetAllInstances(KIVISpecObject* feature, KIVSpecIterator*& instances);

  /// Does the same as GetAllInstances, but lists only what is stored, and so leaves out the copies
  /// that appear below other instances.
  static HRESULT GetAllConcreteInstances(KIVISpecObject* feature, KIVSpecIterator*& instances);

  // PrdRoots.cpp

  static KIVDocument* GetDocumentFromContainer(KIVIContainer* container);

  /// Whether the product's reference is not loaded or cannot be found.
  static unsigned char KIVPrdIsItAProxyProduct(const KIVIProduct_var& product);

  /// The short form of a document's path that is shown to the user.
  static void CheckForSplitPath(const KIVUnicodeString& path, KIVUnicodeString& result,
                                KIVIDocId* id);

  // PrdWalks.cpp

  /// Appends all products of the structure that may be shown: components before their father, last
  /// to first, the product itself at the end.
  static void GetAllChildrenFromPrd(const KIVIProduct_var& product,
                                    KIVListValKIVBaseUnknown_var& children);

  /// Appends the identifiers of the documents that hold the default shapes of the products which
  /// GetAllChildrenFromPrd lists. A representation that several products share counts once.
  static void ExpandPrdToListOfDocId(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& docIds);

  // Variables

  /// 1 while a KIVPrdGraph exists.
  static unsigned char LockForPrdGraph;

  /// Switches on a warning for data management ("ProductERR_1002"), about components that a
  /// flexible assembly has displaced. Only other modules set it.
  static unsigned char UseFlexible;

  // PrdComponentsFromDocuments.cpp

  /// Makes a new reference in the father's document that stands for the document `id`, without
  /// loading that.
  static HRESULT CreateLocalRefLinkedToDocId(KIVIDocId* id, KIVIProduct* father,
                                             KIVIProduct*& reference);

  /// Calls CreateLocalRefLinkedToDocId, and adds `count` instances of the new reference to the
  /// father. Answers the instances that the father's reference stores. Call ProcessVisuAfterAdd to
  /// show them.
  static HRESULT AddComponentFromDocId(KIVIDocId* id, KIVIProduct* father, int count,
                                       KIVListValKIVBaseUnknown_var*& components);

  /// Makes an instance of the part that a stored link names, without loading the part.
  static HRESULT CreatePartInstanceByLink(const KIVIProduct_var& father,
                                          const _SEQUENCE_octet& link,
                                          const KIVUnicodeString& instanceName,
                                          KIVIProduct_var& instance);

  // PrdComponents.cpp

  /// Announces and shows components that were added together.
  static HRESULT ProcessVisuAfterAdd(const KIVIProduct_var& father,
                                     KIVListValKIVBaseUnknown_var& added);

  /// Shows the product's active representation.
  static HRESULT ProcessVisuAfterActivation(const KIVIProduct_var& product, unsigned char first,
                                            unsigned char second);

  // PrdConnectorOwners.cpp

  /// Makes a connector of the product. `link` is the stored link to its target.
  static HRESULT CreateConnectorByLink(const KIVIProduct_var& product, const _SEQUENCE_octet& link,
                                       KIVIConnector_var& connector);

  // PrdConnectorEdits.cpp

  /// Makes a connector from a path that contains the present names of components and publications.
  static HRESULT CreateConnectorByLink(const KIVIProduct_var& product,
                                       const KIVUnicodeString& technoPath,
                                       KIVIConnector_var& connector);

  // PrdConnectors.cpp

  /// Whether both connectors have the same target, shown by the same product. Two nulls are the
  /// same.
  static unsigned char AreSameConnectors(KIVIConnector* first, KIVIConnector* second);

  /// The target of the connector, even if that is geometry outside the connector's own product.
  /// E_FAIL when it is not loaded.
  static HRESULT GiveReferenceObject(const KIVIConnector_var& connector,
                                     KIVILinkableObject_var& object);

  /// Registers each object of the product's document that stores a path (connection, publication,
  /// input or link) with the target of that path.
  static void InitInverseLinksOnDesignMode(const KIVIProduct_var& product);

  /// Registers the product's publications with the publications at which they point. Unless `mode`
  /// is 0, also registers its connections with their targets.
  static void InitPrdInverseLinks(const KIVIProduct_var& product, int mode);

  // PrdVolatileData.cpp

  /// `target` was made by copying the feature of `source`. Gives it the session data that such a
  /// copy lacks: activation, the active representation and, when asked, graphic properties.
  static HRESULT PrdCopyVolatileData(KIVIProduct* source, KIVIProduct* target, int graphicOption,
                                     int withGraphics);

  // KIVPrdGhostCBManager.cpp

  /// Makes each component of the container react to changes of its stored activation state.
  static void DeclareComponentActivationCBs(const KIVIContainer_var& container);

  // PrdVisuLinks.cpp

  static HRESULT CreateLinkToVisuMode(const char* documentName, KIVILinkToVisu_var& link);

  // KIVPrdSelectionPaths.cpp

  /// The selected objects that answer the interface, in a new list; may be null.
  static KIVListValKIVBaseUnknown_var* GetCSOList(const char* interfaceName);

  /// The part numbers of all products in the selection, in one text.
  static KIVUnicodeString GetCSOListNames(KIVListValKIVBaseUnknown_var* selection);

  // PrdHash.cpp

  /// Replaces the table by a larger one with the same content.
  static HRESULT ResizeDico(KIVHashDicKIVIProduct*& table);

  // PrdPartNumbers.cpp

  /// Whether a component or a reference may have this name. E_FAIL for a name with "!" or ":",
  /// which separate the steps of a path, and for "..", which leads up in a path.
  static HRESULT CheckForbiddenSymbols(const KIVUnicodeString& name);

  /// Does the same as CheckForbiddenSymbols. Also tells whether the name begins with a blank.
  static HRESULT CheckForbiddenSymbolsAndInitialSpaces(const KIVUnicodeString& name,
                                                       unsigned char& initialSpace);

  /// The father's component with this instance name, and the document's product with this part
  /// number. The caller releases it; null when there is none.
  static KIVIProduct* PrdGetProductByName(KIVIProduct* father,
                                          const KIVUnicodeString& instanceName);
  static KIVIProduct* PrdGetProductByName(KIVDocument* document,
                                          const KIVUnicodeString& partNumber);

  /// Renames a pasted reference whose part number is taken to "Copy (n) of …".
  static HRESULT ComputePartNumberForCCP(const KIVIProduct_var& product);

  /// Names a document that was never saved after the part number of its root product. Fails when
  /// somebody has chosen its name, as with KIVDocumentServices::New.
  static HRESULT PutStorageNameFromPartNumber(const KIVIProduct_var& product,
                                              const KIVUnicodeString& partNumber);

  // PrdTimeStamps.cpp

  /// The time of the last change of the instance or its position; 0 for null.
  static KIVTime GetPartInstanceTS(KIVIProduct* instance);

  // KIVPrdUpdateListener.cpp

  static void SetPartInstanceTS(KIVIProduct* instance, const KIVTime& stamp);
};
