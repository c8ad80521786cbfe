#pragma once

#include <functional>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)

/// Holds features of one document. A container also answers KIVILinkableObject, KIVIUuid,
/// KIVIUserId, KIVIStoredProjectFlag and what is registered for its late type and super type.
KIV_INTERFACE(KIVIContainer, "")
class KIVIContainer : public virtual KIVBaseUnknown {
 public:
  /// The stored features of every level that answer the interface, in order of creation, also after
  /// a reload. A copy made on demand counts once it is stored. "KIVIContainer" asked of a root
  /// container lists the applicative containers. Decided from the late type: no extension is made
  /// to find out.
  virtual KIVListValKIVBaseUnknown_var ListMembersHere(const char* interfaceName) const {
    KIVListValKIVBaseUnknown_var members;
    VisitMembers(interfaceName, [&](KIVBaseUnknown* member) {
      members.Append(member);
      return true;
    });
    return members;
  }
  /// Calls `visit` for the features that ListMembersHere would give, until it answers false.
  virtual void VisitMembers(const char* interfaceName,
                            const std::function<bool(KIVBaseUnknown*)>& visit) const = 0;
};

/// Makes the root container of a new document, runs its KIVInit and gives it when it answers the
/// interface. Empty for a document that has one already.
KIVBaseUnknown_var KIVIACreateRootContainer(KIVDocument* document, const char* lateType,
                                            const char* interfaceName, const char* superType);

/// The container with this identifier; that of the root container is its late type. Empty when
/// there is none, which is usual and cheap.
KIVIContainer_var KIVGetApplicativeContainer(KIVDocument* document,
                                             const KIVUnicodeString& identifier);

/// A new container without members, saved with the document; the caller runs its KIVInit. Empty
/// when the identifier is taken, or a type is that of something else. Undo empties a container but
/// does not take it away.
KIVIContainer_var KIVCreateApplicativeContainer(KIVDocument* document, const char* lateType,
                                                const char* superType,
                                                const KIVUnicodeString& identifier);
