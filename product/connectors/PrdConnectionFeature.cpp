// The small extensions of a connection feature: its creation and update, its removal, its name and
// its selection.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/visualization/KIVISelectShow.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/connectors/KIVConnectionExt.h"
#include "product/connectors/KIVPrdCxModification.h"
#include "product/connectors/PrdConnectors.h"
#include "product/connectors/PrdLoggedFeature.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"

/// A connection is out of date when a face or an end has changed since its last update, and while
/// one of its ends leads nowhere. Updating it also updates its ends.
class KIVEBuildUptConnection final : public PrdLoggedFeature {
  KIV_CLASS(KIVEBuildUptConnection)

 public:
  int Update(const KIVBaseUnknown_var& domain) override {
    // A connection that leads nowhere also answers 0, without being updated. IsUpToDate goes on
    // answering false for it, so it stays out of date until its ends are found.
    if (IsUpToDate(domain) || Connection()->LeadsNowhere()) return 0;
    const PrdPathWalk walk(this);
    // The order goes from the outside in: the connectors and publications of a family, then the
    // family, and the connection itself after all of them, since each depends on those before it.
    for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
      for (int i = 1; i <= family.ConnectorCount(); ++i) {
        // Positions count from 1, and one without a connector is skipped.
        if (const KIVISpecObject_var end = family.ConnectorAt(i)) end->Update(domain);
      }
      for (int i = 1; i <= family.PathCount(); ++i) {
        // Paths are resolved from the product of the connection. An end that is not reached
        // through a publication has nothing to update here.
        const auto end = PrdPublicPath::Resolve(PrdGetProductOfConnection(this), family.PathAt(i));
        if (const KIVISpecObject_var publication = end.GetPublication()) {
          KIVPrdRelayUserUpdate::UpdateFromElementOn(publication, domain);
        }
      }
      family.Feature()->Update(domain);
    }
    const int result = KIVSpecObjectExt::Update(domain);
    // The faces are noted only after a successful update. After a failure HasSeenItsFaces keeps
    // its earlier answer, so a changed face still counts as unseen.
    if (result == 0) Connection()->NoteFaces();
    return result;
  }

  // The state of the feature alone is not enough: a changed face or a lost end must also make the
  // connection out of date.
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override {
    const KIVConnectionExt_var connection = Connection();
    return KIVSpecObjectExt::IsUpToDate(domain) && !connection->LeadsNowhere() &&
           connection->HasSeenItsFaces();
  }

 private:
  KIVConnectionExt_var Connection() const { return KIVIConnection_var(this); }
};

KIV_DEFINE_CLASS(KIVEBuildUptConnection, KIVSpecObjectExt, KIVCodeExtension, "CONNECTION")
KIV_TIE(KIVISpecObject, KIVEBuildUptConnection)

/// Removes a connection. An ordinary removal keeps the shape feature that the connection serves;
/// any other mode is passed on to that feature.
class KIVPrdConnectionLifeCycle final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVPrdConnectionLifeCycle)

 public:
  void remove(int mode) override {
    // The copies must be made before the removal, because the families that instances have from
    // this connection go away with it.
    const Families kept = mode == 0 ? CloneFamiliesOfInstances() : Families();
    // Mode 0 cuts the link to the shape so that the shape stays. In any other mode the shape is
    // removed first, while the connection still leads to it.
    if (mode == 0) {
      Detach();
    } else if (KIVISpecObject_var shape;
               SUCCEEDED(FromConnectionToShape(KIVIConnection_var(this), shape))) {
      if (const LifeCycleObject_var life{shape}) life->remove(mode);
    }
    KIVSpecLifeCycleObjectExt::remove(mode);
    // The clones are attached only now, when the families that they replace are gone. For other
    // modes the list is empty.
    for (const auto& [connection, family] : kept) {
      (void)KIVISpecAttrAccess_var(connection)
          ->AppendSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, family);
      PrdFollowPath(connection);
    }
  }

 private:
  using Families = std::vector<std::pair<KIVISpecObject_var, KIVISpecObject_var>>;

  /// Gives copies of this connection's families to all connections that were made from it.
  Families CloneFamiliesOfInstances() {
    Families clones;
    const KIVISpecObject_var model(this);
    PrdForEachInstance(model, [&](const KIVISpecObject_var& instance) {
      // The connection itself is left out, and so are instances that are mere copies of it.
      if (instance == model || KIVSpecCopies::IsCopy(instance)) return;
      for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(instance)) {
        // A family that is the instance's own survives the removal. Of three families with two
        // copies among them, two are cloned.
        if (!KIVSpecCopies::IsCopy(family.Feature())) continue;
        clones.emplace_back(
            instance, KIVSpecClone(family.Feature(), family.Feature()->GetStartUp(), nullptr));
      }
    });
    return clones;
  }

  // Prepares an ordinary removal: leaves the targets, then drops the shape, and records the change
  // for undo.
  void Detach() {
    const KIVISpecObject_var feature(this);
    if (!feature || feature->IsNull()) return;
    if (const KIVConnectionExt_var connection{KIVIConnection_var::Existing(feature)}) {
      connection->LeaveTargets();
    }
    KIVISpecAttrKey* const key = kPrdKeys.CONNECTION_ShapeConnector;
    // Only a value set on this connection is unset; one that comes from its reference is not
    // touched.
    if (KIVSpecIsLocalValue(feature, key) == S_OK) (void)KIVISpecAttrAccess_var(this)->Unset(key);
    // An undo of the removal also makes the connection forget its resolved publications, so that
    // it does not go on with old ones.
    PrdRecordForUndo<KIVPrdCxModification>(feature, GetImpl());
  }
};

KIV_DEFINE_CLASS(KIVPrdConnectionLifeCycle, KIVSpecLifeCycleObjectExt, KIVCodeExtension,
                 "CONNECTION")
KIV_TIE(LifeCycleObject, KIVPrdConnectionLifeCycle)

/// The name of a connection: the one that the user gave, otherwise that of the constraint that it
/// serves, otherwise its display name.
class KIVEPrdConnectionAlias final : public KIVIAlias {
  KIV_CLASS(KIVEPrdConnectionAlias)

 public:
  // Writes the name twice: as the attribute that GetAlias reads first, and as the display name.
  // Nothing changes if the attribute cannot be added.
  void SetAlias(const KIVUnicodeString& alias) override {
    const KIVISpecObject_var feature(this);
    const KIVISpecAttribute_var attribute =
        feature ? feature->AddAttribute(kUserAlias, tk_string, 0) : nullptr;
    if (!attribute) return;
    (void)KIVISpecAttrAccess_var(this)->SetString(attribute->GetKey(), alias);
    // The change is logged only if the document of the connection keeps such a log.
    if (const KIVIPDMLog_var log{PrdDocumentOf(feature)}) {
      (void)log->LogModification(GetImpl(), PdmName, "");
    }
    feature->SetDisplayName(alias);
  }

  KIVUnicodeString GetAlias() override {
    const KIVISpecAttrAccess_var attributes(this);
    if (!attributes) return {};
    if (KIVISpecAttrKey* const key = attributes->GetAttrKey(kUserAlias);
        attributes->HasValue(key)) {
      return attributes->GetString(key);
    }
    const KIVISpecObject_var shape = attributes->GetSpecObject(kPrdKeys.CONNECTION_ShapeConnector);
    // The alias of any other kind of shape is ignored, and the display name is used.
    if (const KIVIAlias_var constraint{shape}; constraint && shape->GetType() == "ConstraintASM") {
      return constraint->GetAlias();
    }
    return KIVISpecObject_var(this)->GetDisplayName();
  }

 private:
  // Added by SetAlias on demand, so a connection that was never given a name need not have it.
  static constexpr const char* kUserAlias = "_UserAlias";
};

KIV_DEFINE_CLASS(KIVEPrdConnectionAlias, KIVBaseUnknown, KIVCodeExtension, "PRDCONNECTION",
                 "CONNECTION")
KIV_TIE(KIVIAlias, KIVEPrdConnectionAlias)

/// Selecting a connection in the tree selects the last object of the path to it.
class KIVConnectionSelectShow final : public KIVISelectShow {
  KIV_CLASS(KIVConnectionSelectShow)

 public:
  KIVBaseUnknown* GetObject(const KIVPathElement* path) override {
    // A null or empty path has no last object and gives null, which GetObjectToShow turns into
    // E_FAIL.
    return path && path->GetSize() > 0 ? path->GetLeafElement() : nullptr;
  }

  HRESULT GetObjectToShow(const KIVPathElement* path, KIVBaseUnknown*& object, int&) override {
    object = GetObject(path);
    return object ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVConnectionSelectShow, KIVBaseUnknown, KIVCodeExtension, "CONNECTION")
KIV_TIE(KIVISelectShow, KIVConnectionSelectShow)
