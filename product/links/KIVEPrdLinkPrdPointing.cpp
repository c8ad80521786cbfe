/*
 * Points a link at a product, a publication or a connector, and reads that target back as one
 * untyped object. Both directions get the link from Link(), which requires it to be a virtual link
 * as well, since connectors go through that interface. A write notes whether the father holds the
 * link, stores the target by its kind, and then updates the link here when no father holds it. A
 * read tries the connector first and then goes by the link type.
 */
#include "platform/feature/KIVIConnector.h"
#include "platform/system/KIVLog.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPointing.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/links/KIVEPLMPrdLink.h"
#include "product/model/PrdQueries.h"

/// Sets and reads the target of a KIVEPLMPrdLink, of any kind.
class KIVEPrdLinkPrdPointing final : public KIVIPrdPointing {
  KIV_CLASS(KIVEPrdLinkPrdPointing)

 public:
  HRESULT SetPointed(KIVBaseUnknown* target) override {
    if (!target) {
      KIVSysLogAbend(
          "KIVEPrdLinkPrdPointing::SetPointed called with a NULL argument - Not yet implemented");
      return E_FAIL;
    }
    const KIVEPLMPrdLink_var link = Link();
    if (!link) return E_FAIL;

    // Read once, because it decides two things: the property written before the target is stored,
    // and whether the link is updated on its own afterwards.
    const bool isHeld = link->IsHeldByFather();
    (void)link->SetPointingProperties(PrdPointingHolderMask, isHeld ? +PrdPointingHeldByFather : 0);
    const HRESULT result = PointAt(link, target);
    // The kind of failure is not passed on: a target of an unsupported kind, E_FAIL in PointAt,
    // also reaches the caller as E_INVALIDARG.
    if (FAILED(result)) return E_INVALIDARG;
    return isHeld ? result : UpdateAlone(link);
  }

  HRESULT GetPointed(KIVBaseUnknown_var& target) override {
    const KIVEPLMPrdLink_var link = Link();
    target = link ? TargetOf(link) : nullptr;
    return target ? S_OK : S_FALSE;
  }

 private:
  KIVEPLMPrdLink_var Link() {
    const KIVEPLMPrdLink_var link{KIVIPrdLink_var(this)};
    // Without the virtual link interface the link counts as absent, so SetPointed fails and
    // GetPointed answers S_FALSE with a null target.
    if (link && Answers<KIVIVirtualLink>()) return link;
    KIVSysLogAbend("impossible case");
    return nullptr;
  }

  static HRESULT PointAt(KIVEPLMPrdLink* link, KIVBaseUnknown* target) {
    // The order of the tests decides for an object that answers several of these interfaces:
    // product before publication, publication before connector.
    if (const KIVIProduct_var product{target}) return link->SetProductValue(product);
    if (const KIVIPrdPublication_var publication{target}) {
      KIVUnicodeString name = publication->GetName();
      return link->SetValue(PrdPublisherOf(publication), name);
    }
    const KIVIConnector_var connector(target);
    if (!connector) return E_FAIL;
    return KIVIVirtualLink_var(link)->SetVirtualConnector(connector, 0, nullptr, nullptr, nullptr);
  }

  /// Updates the link, so that it stores the present stamps. Leaves the target as it is.
  static HRESULT UpdateAlone(KIVEPLMPrdLink* link) {
    (void)link->SetPointingProperties(PrdPointingLeaveTarget, PrdPointingLeaveTarget);
    // The property must last for this one update. It is cleared on the exception path too, before
    // the exception goes on to the caller.
    try {
      link->Update();
    } catch (...) {
      (void)link->SetPointingProperties(PrdPointingLeaveTarget, 0);
      throw;
    }
    HRESULT result = link->SetPointingProperties(PrdPointingLeaveTarget, 0);
    if (FAILED(result)) return result;

    KIVPrsLateDependenciesStatus status = PrsDepNotInitialised;
    result = link->GetDependenciesStatus(status);
    // An update that ran but left the dependencies uninitialised counts as a failure, although the
    // target is already stored by then.
    return SUCCEEDED(result) && status == PrsDepNotInitialised ? E_FAIL : result;
  }

  static KIVBaseUnknown_var TargetOf(KIVEPLMPrdLink* link) {
    KIVIConnector_var connector;
    const HRESULT result = KIVIVirtualLink_var(link)->GetVirtualConnector(connector.Out(), 0);
    // A success with a null connector is not an answer yet; the link type then decides between
    // product and publication.
    if (SUCCEEDED(result) && connector) return connector;

    KIVIProduct_var product;
    KIVIPrdObjectPublisher_var publisher;
    KIVUnicodeString name;
    const PRDLinkType type = link->GetLinkType();
    if (type == PRDLinkProduct && SUCCEEDED(link->ResolveProduct(product.Out()))) return product;
    if (type == PRDLinkPublication && SUCCEEDED(link->GetPublisher(publisher.Out(), name))) {
      return PrdFindPublication(publisher, name);
    }
    return nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEPrdLinkPrdPointing, KIVBaseUnknown, KIVCodeExtension, "PLMPRDLINK")
KIV_TIE(KIVIPrdPointing, KIVEPrdLinkPrdPointing)
