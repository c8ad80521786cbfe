/*
 * Manages the connections that a discipline of a product owns: makes them through the container's
 * factory or from a model, lists them and removes them. The shared state is the feature's list of
 * connections. Additions go through Keep and removals through TakeOut, and both then synchronize
 * the instances of the discipline so that their lists follow. Removing a copy is passed on to the
 * discipline that holds the original. Visitors are shown the shape features of the connections,
 * not the connections themselves.
 */
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/knowledge/KIVCkeInstanceAdapter.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVLog.h"
#include "platform/system/LifeCycleObject.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdConnectionRelay.h"

namespace {

// Session state, so that the message is looked up when the state is made and not at each GetAlias.
struct DisciplineAlias {
  const KIVUnicodeString text = PrdGetSearchMsg("CONSTRAINTS_ALIAS");
};

}  // namespace

/// Owns connections of a product, and publishes their shape features with their parameters.
class KIVPrdDisciplineExt final : public KIVCkeInstanceAdapter,
                                  public KIVIPrdDiscipline,
                                  public KIVIAlias {
  KIV_CLASS(KIVPrdDisciplineExt)

 public:
  KIVIConnection_var CreateConnection(const KIVUnicodeString& name, const KIVISpecObject_var& shape,
                                      const KIVISpecObject_var& model) override {
    const KIVISpecObject_var connection =
        model ? MakeFrom(model, "CONNECTION", name) : MakeNew(name, false);
    // The shape must be set before Keep, which synchronizes the instances: they then take over a
    // connection that already has it.
    if (connection && shape) {
      (void)KIVISpecAttrAccess_var(connection)
          ->SetSpecObject(kPrdKeys.CONNECTION_ShapeConnector, shape);
    }
    return Keep(connection);
  }

  KIVIPrdConnection_var CreatePrdConnection(const KIVUnicodeString& name,
                                            const KIVISpecObject_var& model,
                                            unsigned char productConnection) override {
    // The productConnection flag counts only without a model. A model decides the type itself, and
    // must be a subtype of PRDCONNECTION.
    return Keep(model ? MakeFrom(model, "PRDCONNECTION", name) : MakeNew(name, productConnection));
  }

  void RemoveConnection(const KIVBaseUnknown_var& connection) override { TakeOut(connection); }

  int RemovePrdConnection(const KIVIPrdConnection_var& connection) override {
    return TakeOut(connection);
  }

  void Reserved() override {}

  void ForEachInstance(const KIVBaseUnknown_var& object,
                       void (*function)(KIVISpecObject_var&)) override {
    const KIVISpecObject_var feature(object);
    if (!feature || !function) return;
    // The lambda takes the instance by value because the function wants a reference that it may
    // change.
    PrdForEachInstance(feature, [&](KIVISpecObject_var instance) { function(instance); });
  }

  HRESULT ListConnections(KIVListValKIVBaseUnknown_var*& connections,
                          const char* interfaceName) override {
    const KIVISpecAttrAccess_var attributes(this);
    connections = nullptr;
    // Without connections the caller gets E_FAIL and a null list, not an empty one.
    if (!attributes || !attributes->HasValue(kPrdKeys.ASMDISCIPLINE_hasConnections)) return E_FAIL;
    // The list is allocated for the caller, who has to delete it. A null interface name asks for
    // KIVIPrdConnection.
    connections = new KIVListValKIVBaseUnknown_var(
        TakeList(attributes->ListValues(kPrdKeys.ASMDISCIPLINE_hasConnections,
                                        interfaceName ? interfaceName : "KIVIPrdConnection")));
    return S_OK;
  }

  unsigned char AllowUserAppend() const override { return false; }

  void VisitChildren(KIVIVisitor* visitor, int recursive) override {
    if (!visitor) {
      return KIVSysLogAbend("KIVPrdDisciplineExt::VisitChildren called with a NULL argument");
    }
    const KIVISpecAttrAccess_var geomAcc(this);
    KIV_ASSERT(NULL_var != geomAcc);
    for (const KIVISpecAttrAccess_var connection :
         TakeList(geomAcc->ListValues(kPrdKeys.ASMDISCIPLINE_hasConnections))) {
      const KIVISpecObject_var shape =
          connection->GetSpecObject(kPrdKeys.CONNECTION_ShapeConnector);
      // A connection that serves no shape feature has nothing to show, and the walk goes on with
      // the next one.
      if (!shape) continue;
      // A failure from the visitor ends the whole walk, not just this connection.
      if (FAILED(visitor->Visit(shape))) return;
      // Parameters below the shape are visited only when the walk is recursive and the shape
      // publishes some.
      if (const KIVIParmPublisher_var publisher{shape}; publisher && recursive) {
        publisher->VisitChildren(visitor, recursive);
      }
    }
  }

  // The alias is fixed for all disciplines, so a new one is ignored.
  void SetAlias(const KIVUnicodeString&) override {}
  KIVUnicodeString GetAlias() override { return KIVSessionState<DisciplineAlias>().text; }

 private:
  KIVISpecObject_var MakeNew(const KIVUnicodeString& name, bool isProductConnection) {
    const KIVIAsmPiecesFactory_var factory(GetContainer());
    // A container without the factory gives an empty connection, which Keep passes on as empty.
    if (!factory) return nullptr;
    return isProductConnection ? factory->CreatePrdConnection(name)
                               : factory->CreateConnection(name);
  }

  KIVISpecObject_var MakeFrom(KIVISpecObject* model, const char* type,
                              const KIVUnicodeString& name) {
    const KIVIContainer_var container = GetContainer();
    // The container must offer the pieces factory here too, although the model makes the new
    // feature itself.
    if (!KIVIAsmPiecesFactory_var(container) || !model->IsSubTypeOf(type)) return nullptr;
    return model->Instanciate(name, container);
  }

  /// Adds the connection to the discipline's list and answers it. Empty when the connection is
  /// empty or cannot be listed.
  KIVISpecObject_var Keep(const KIVISpecObject_var& connection) {
    if (!connection) return nullptr;
    if (FAILED(KIVISpecAttrAccess_var(this)->AppendSpecObject(kPrdKeys.ASMDISCIPLINE_hasConnections,
                                                              connection))) {
      // A connection outside the list would belong to no discipline, so it is deleted again.
      connection->remove(0);
      return nullptr;
    }
    SynchronizeInstances();
    return connection;
  }

  /// Deletes the connection. False when it does not belong to this discipline.
  bool TakeOut(const KIVBaseUnknown_var& connection) {
    // The father of the discipline is the product in whose name the removal is announced; without
    // it nothing is deleted.
    const KIVISpecObject_var self(this);
    const KIVIProductInSession_var product(self ? self->GetFather() : nullptr);
    if (!connection || connection->IsNull() || !product) return false;
    const KIVISpecAttrAccess_var attributes(this);
    // Count and membership are read before the deletion, which changes the list. The notification
    // therefore carries the count that still includes this connection.
    const int count = attributes->GetListSize(kPrdKeys.ASMDISCIPLINE_hasConnections);
    const bool isHeld =
        attributes->GetPosition(kPrdKeys.ASMDISCIPLINE_hasConnections, connection) != 0;
    // Handled before anything is announced or logged here: the owner of the original does both in
    // its own TakeOut.
    if (KIVSpecCopies::IsCopy(KIVISpecObject_var(connection))) {
      RemoveOriginal(connection);
      return isHeld;
    }
    // Fetched while the connection still exists, because its document is found through it.
    const KIVIPDMLog_var log(PrdDocumentOf(connection));

    // Sent before the deletion, so that receivers can still read the connection.
    PrdAnnounce(product, KIVNew<KIVPrdConnectionRemovedNotification>(
                             product, KIVIPrdConnection_var(connection), count, false));

    // The extensions are removed first and the connection last, because they live on it and could
    // not be reached afterwards.
    KIVListValKIVBaseUnknown_var doomed = PrdListExtensions(connection, IID_LifeCycleObject);
    doomed.Append(connection);
    for (const LifeCycleObject_var each : doomed) {
      if (each) each->remove(0);
    }
    if (log) (void)log->LogRemoval(connection);
    SynchronizeInstances();
    return isHeld;
  }

  /// Deletes the connection in the reference of which this instance shows a copy. If only the copy
  /// were deleted, the next open would make it again.
  static void RemoveOriginal(const KIVISpecObject_var& copy) {
    const KIVISpecObject_var original = copy->GetReference();
    const KIVIPrdDiscipline_var owner(original ? original->GetFather() : nullptr);
    // The owner runs TakeOut for the original. If that is a copy as well, the removal moves on to
    // its reference in turn, until it reaches a connection that is no copy.
    if (owner) owner->RemoveConnection(original);
  }

  // Limited to the list of connections; no other attribute is named for the instances to take
  // over.
  void SynchronizeInstances() {
    (void)KIVSpecSynchronizeAllInstances(KIVISpecObject_var(this),
                                         {kPrdKeys.ASMDISCIPLINE_hasConnections});
  }
};

KIV_DEFINE_CLASS(KIVPrdDisciplineExt, KIVCkeInstanceAdapter, KIVDataExtension, "ASMDISCIPLINE")
KIV_TIE(KIVIPrdDiscipline, KIVPrdDisciplineExt)
KIV_TIE(KIVIParmPublisher, KIVPrdDisciplineExt)
KIV_TIE(KIVIAlias, KIVPrdDisciplineExt)
