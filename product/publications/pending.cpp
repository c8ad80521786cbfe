// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/publications/PrdPublicationImpacts.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/publications/PrdPublishNotifications.h"
#include "product/publications/PrdPublisher.h"
#include "product/publications/PrdUpperPublications.h"

// The constructor leaves its name parameter unnamed and stores nothing, so GetPublicName answers a
// default-constructed string whatever name was passed in.
KIV_DEFINE_CLASS(KIVPrdNewPubNotification, KIVNotification, KIVImplementation)

KIVPrdNewPubNotification::KIVPrdNewPubNotification(const KIVUnicodeString&) {}

KIVUnicodeString KIVPrdNewPubNotification::GetPublicName() { return {}; }

KIV_DEFINE_CLASS(KIVPrdRenamePubNotification, KIVNotification, KIVImplementation)

KIVPrdRenamePubNotification::KIVPrdRenamePubNotification(const KIVUnicodeString&) {}

KIVUnicodeString KIVPrdRenamePubNotification::GetPublicName() { return {}; }

// Answers null for any arguments, so a caller has to test the pointer before it uses or releases
// the result.
KIVISpecObject* CreatePublication(KIVIPrdObjectPublisher*, const KIVUnicodeString&) {
  return nullptr;
}

// Answers 0 and writes none of its three reference arguments. A caller that reads the object, the
// name or the proxy afterwards sees what it put there itself, so the pointers should be null
// before the call.
int ResolvePublication(KIVIPrdObjectPublisher*, const KIVUnicodeString&, KIVBaseUnknown*&,
                       KIVUnicodeString&, int, int, KIVIProxyObject*&) {
  return 0;
}

// E_NOTIMPL is a negative HRESULT, which FAILED catches. The plain 0 of ResolvePublication would
// read as S_OK if it were taken for an HRESULT, so the answers of the two need different tests.
HRESULT ResolvePublicationWithProxy(KIVIPrdObjectPublisher*, const KIVUnicodeString&,
                                    KIVBaseUnknown*&, KIVIProxyObject*&) {
  return E_NOTIMPL;
}

// Answers 1 where the other int functions here answer 0, and leaves the proxy pointer alone. A
// nonzero answer therefore does not tell that a proxy was stored.
int GetPublicationProxy(KIVISpecObject*, KIVIProxyObject*&) { return 1; }

HRESULT BuildLowerPublicationPath(KIVIPrdObjectPublisher*, const KIVUnicodeString&,
                                  KIVIPrdObjectPublisher*, const KIVUnicodeString&,
                                  KIVUnicodeString&, int&) {
  return E_NOTIMPL;
}

int WarnTemporaryPointingObjects(KIVListValKIVBaseUnknown_var&) { return 0; }

// This overload has four parameters, the last a list of names; the one further down has three and
// takes a KIVISpecObject. They are separate functions to the linker, so a definition of one
// elsewhere replaces that body and leaves the other needed.
HRESULT FromConnectorToUpperPublications(KIVIConnector*, KIVIPrdObjectPublisher*,
                                         KIVListValKIVBaseUnknown_var*&,
                                         KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

void ActivatePubPCS(unsigned char) {}

// The second and fourth parameters tell this overload from the next: a connector with an int
// pointer here, a publisher with a string reference there.
HRESULT FromElementsToPath(KIVIProduct*, KIVIConnector*, KIVListValKIVBaseUnknown_var*&, int*) {
  return E_NOTIMPL;
}

HRESULT FromElementsToPath(KIVIProduct*, KIVIPrdObjectPublisher*, KIVListValKIVBaseUnknown_var*&,
                           KIVUnicodeString&) {
  return E_NOTIMPL;
}

int FromNameToPath(KIVIProduct_var&, KIVUnicodeString&, KIVListValKIVBaseUnknown_var*&,
                   KIVUnicodeString&, int&) {
  return 0;
}

HRESULT FromStringPathToPublicName(KIVIProduct_var&, KIVUnicodeString&, KIVUnicodeString&,
                                   KIVListValKIVBaseUnknown_var*&, int&) {
  return E_NOTIMPL;
}

HRESULT FromStringPathToStrings(KIVUnicodeString&, KIVUnicodeString&,
                                KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

int FromPathToName(KIVListValKIVBaseUnknown_var*, KIVUnicodeString&) { return 0; }

int PrdMakePathFromRootToProduct(KIVIProduct_var&, KIVUnicodeString&) { return 0; }

// The strings come by non-const reference and there is no result, so a caller can learn of a
// change only by comparing them. With this body they come back as they were.
void ChangePubNameInOldPath(KIVUnicodeString&, KIVUnicodeString&, KIVUnicodeString&, int) {}

void FromOldPathToNewPath(KIVUnicodeString&, KIVUnicodeString&, KIVUnicodeString&, int, int) {}

void FromOldPathToNewPathProduct(KIVUnicodeString&, KIVUnicodeString&, KIVUnicodeString&, int) {}

int FromPathToDepth(KIVUnicodeString&) { return 0; }

// Does not write the link type, so a caller that declares one without a value must not read it
// after the call.
void IdentifyTechnoPath(KIVUnicodeString&, PRDLinkType&) {}

// Answers 0 for every pair, a connector compared with itself included.
int AreSameObject(KIVIConnector*, KIVIConnector*) { return 0; }

// The 0 is the documented answer for a publication without a name, and the string keeps its
// earlier content.
int FromPubToName(KIVISpecAttrAccess_var&, KIVUnicodeString&) { return 0; }

// The list is passed as a reference to a pointer so that it can be made when null. With this
// failure the pointer stays as it came, null included, so test the result before going through the
// list.
HRESULT FromConnectorToPublications(KIVIConnector*, KIVISpecObject*,
                                    KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT FromConnectorToAllPublications(KIVIConnector*, KIVISpecObject*,
                                       KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT FromPublicationToPublications(KIVISpecObject*, KIVISpecObject*,
                                      KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT FromPublicationToAllPublications(KIVISpecObject*, KIVISpecObject*,
                                         KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT FindUpperPublications(KIVListValKIVBaseUnknown_var*, KIVISpecObject*,
                              KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

// Leaves the pointer unwritten on failure. Release it only after success, or set it to null first.
HRESULT ExtractUpperPublication(KIVListValKIVBaseUnknown_var*, KIVISpecObject*, KIVISpecObject*&) {
  return E_NOTIMPL;
}

// The two overloads differ only in the pointer type of the first argument, so a literal nullptr
// there is ambiguous and does not compile without a cast.
HRESULT FindUpperPublication(KIVIConnector*, KIVISpecObject*, KIVISpecObject*&) {
  return E_NOTIMPL;
}

HRESULT FindUpperPublication(KIVISpecObject*, KIVISpecObject*, KIVISpecObject*&) {
  return E_NOTIMPL;
}

HRESULT FromConnectorToUpperPublications(KIVIConnector*, KIVISpecObject*,
                                         KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

// Differs from the next overload only by the additional list at the end. Neither writes its
// pointers here, so a caller that starts with null still has null.
int CheckImpactsForPublication(KIVIProduct_var&, unsigned char, KIVListValKIVBaseUnknown_var*&,
                               KIVRawCollint*&, KIVListValKIVBaseUnknown_var*&) {
  return 0;
}

int CheckImpactsForPublication(KIVIProduct_var&, unsigned char, KIVListValKIVBaseUnknown_var*&,
                               KIVRawCollint*&) {
  return 0;
}

int CheckImpactsOnReplace(KIVIProduct_var&, KIVListValKIVBaseUnknown_var*&) { return 0; }

void PrdAnalyseInstancePubImpacts(KIVIProduct_var&, unsigned char, int,
                                  KIVListValKIVBaseUnknown_var*&, KIVRawCollint*&,
                                  KIVListValKIVBaseUnknown_var*&, unsigned char) {}

void PrdAnalysePubImpacts(KIVIProduct_var&, int, KIVListValKIVBaseUnknown_var*&, KIVRawCollint*&,
                          KIVListValKIVBaseUnknown_var*&, unsigned char) {}

void PubCheckImpactsRecursif(KIVIProduct_var&, unsigned char, int, KIVListValKIVBaseUnknown_var*&,
                             KIVRawCollint*&, KIVListValKIVBaseUnknown_var*&, unsigned char) {}

int GetImpactsForConnector(KIVISpecObject*, int, KIVListValKIVBaseUnknown_var*&) { return 0; }

void ReconnectElementsAfterImpacts(KIVIProduct_var&, KIVListValKIVBaseUnknown_var*, KIVRawCollint*,
                                   KIVListValKIVBaseUnknown_var*) {}

void ReconnectElementsAfterNameChange(KIVIProduct_var&, KIVListValKIVBaseUnknown_var*,
                                      const KIVUnicodeString&, const KIVUnicodeString&,
                                      KIVListValKIVBaseUnknown_var*) {}

// Answers 0, which the tests also expect for a new name that is already in use, and adds nothing
// to the two lists.
int RenamePubObject(const KIVIProduct_var&, const KIVUnicodeString&, const KIVUnicodeString&,
                    KIVListValKIVBaseUnknown_var*, KIVListValKIVBaseUnknown_var*) {
  return 0;
}

void PrdInitPublicationLinks(const KIVIProduct_var&, KIVListValKIVBaseUnknown_var&, int) {}

void PrdInitPublicationLinks(const KIVIProduct_var&, int) {}

void PrdInitPublicationLinksLM(KIVIContainer_var&) {}

void PrdInitPrdLinksLM(KIVIContainer_var&) {}

void PrdGetAllPublicationsPointed(const KIVIProduct_var&, KIVListValKIVUnicodeString&,
                                  KIVListValKIVBaseUnknown_var&) {}

int PrdGetNumberOfPublications(const KIVIProduct_var&) { return 0; }

KIVBaseUnknown* PrdGetPublication(const KIVBaseUnknown_var&) { return nullptr; }

void PrdGetInformation(const KIVBaseUnknown_var&, KIVUnicodeString&, KIVUnicodeString&,
                       KIVUnicodeString&) {}

void PrdGetObjectInformations(KIVListValKIVBaseUnknown_var*, KIVListValKIVUnicodeString*&,
                              KIVListValKIVUnicodeString*&, KIVListValKIVUnicodeString*&) {}

// Takes a plain pointer to the list, not a reference to one: the caller owns the list, and it can
// be a local variable, as in UsersOf of the tests.
HRESULT PrdGetInverseLinks(KIVBaseUnknown*, KIVListValKIVBaseUnknown_var*) { return E_NOTIMPL; }

void PrdGetRecursivePubInverseLinkObjects(KIVIPrdInverseLink_var&, const char*,
                                          KIVListValKIVBaseUnknown_var*) {}

// Answers null and not an empty list, so test it before going through it.
KIVListValKIVBaseUnknown_var* PrdGiveInverseLinkObjects(KIVIConnector*, const char*) {
  return nullptr;
}

void PrdGiveCtxInputPath(KIVIPrdContextInput_var&, KIVUnicodeString&) {}

void PrdGiveCtxPublication(KIVIPrdContextInput_var&, KIVUnicodeString&) {}

void PrdRedrawExternalReferences(KIVIPrdInput_var&) {}

void PrdRedrawExternalReferences(KIVIPrdContextInput_var&) {}

// Both results go through references and are not written here, so give them values before the
// call.
void GetSynchroStatus(const KIVIConnector_var&, int&, unsigned char&) {}
