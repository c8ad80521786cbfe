/*
 * Puts an update stamp in front of the path of a link and takes it off again when the path is
 * resolved. Writing asks the CtorToProd interface of the same feature for the rest of the path and
 * prefixes the stamp of the pointed object. Both ways of reading meet in Resolve, which cuts off
 * the stamp, lets the same interface find the object, and then registers the link at the connector
 * found. The stamp thus travels from the target through the text to the inverse link.
 */
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/paths/KIVPrdStep.h"

/// The step "TimeStamp", which stands first in the path of a virtual link. It leads to no object:
/// its name is the update stamp that the target had. All other questions go to the feature's
/// "CtorToProd" step.
class KIVEPrdTechLinkTimeStamp final : public KIVPrdStep, public KIVITechnoLinkableTimeStamp {
  KIV_CLASS(KIVEPrdTechLinkTimeStamp)

 public:
  HRESULT GetName(IUnknown*, KIVWChar**) override { return E_NOTIMPL; }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    const KIVITechnoLinkableCtorToProd_var source(this);
    return source ? source->GetNamedObject(name, iid, object) : E_NOINTERFACE;
  }

  // For a stamp of 12 and a rest "X" the text becomes "TimeStamp:12!X". A target that does not
  // offer KIVISpecUpdate gets the stamp -1.
  HRESULT GetPathName(KIVListPtrKIVITechnoLinkable steps, const IUnknown* pointed,
                      KIVWChar** text) override {
    if (!text) return E_POINTER;
    const KIVITechnoLinkableCtorToProd_var source(this);
    if (!source) return E_NOINTERFACE;
    KIVWChar* written = nullptr;
    const HRESULT result = source->GetPathName(std::move(steps), pointed, &written);
    const KIVWideText rest(written);
    // Without a rest or a pointed object there is nothing to stamp: the result of the inner step
    // is passed on and text is not written.
    if (FAILED(result) || !rest || !pointed) return result;

    const KIVISpecUpdate_var update(pointed);
    KIVUnicodeString stamp;
    stamp.BuildFromNum(update ? update->GetUpdateStamp() : -1, "%d");
    return HandOutName(("TimeStamp:" + stamp + "!" + rest.get()).View(), text);
  }

  HRESULT GetObject(const KIVWChar* text, GUID iid, IUnknown** object) override {
    return Resolve(text, iid, nullptr, object);
  }

  HRESULT GetPathObject(const KIVWChar* text, GUID iid, KIVListPtrKIVITechnoLinkable& steps,
                        IUnknown** object) override {
    return Resolve(text, iid, &steps, object);
  }

 private:
  // Has to stay the same word that GetPathName writes before the colon.
  std::u16string_view Protocol() const override { return u"TimeStamp"; }

  /// The connector at the end of the path is told which link points at it, and with which stamp.
  HRESULT Resolve(const KIVWChar* text, const GUID& iid, KIVListPtrKIVITechnoLinkable* steps,
                  IUnknown** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    const KIVITechnoLinkableCtorToProd_var source(this);
    if (!source) return E_NOINTERFACE;

    const KIVWChar* rest = nullptr;
    const KIVWideText protocol(SplitProt(text, &rest));
    // With "TimeStamp:12!X" the first split leaves "12!X" in rest, and this one takes "12" and
    // leaves "X" for the next step.
    const KIVWideText stampText(SplitName(rest, &rest));
    KIVBaseUnknown_var found;
    HRESULT result = steps ? source->GetPathObject(rest, iid, *steps, &found.Out())
                           : source->GetObject(rest, iid, &found.Out());
    if (FAILED(result)) return result;

    const KIVIVirtualLink_var link(this);
    const KIVIConnector_var connector(found);
    if (!link || !connector) return E_NOINTERFACE;
    // Starts at 0, so the link gets a defined stamp even if the conversion stores nothing.
    int stamp = 0;
    KIVUnicodeString(stampText.get()).ConvertToNum(&stamp, "%d");
    result = link->ManagePointedInverseLink(connector, stamp, /*add=*/1);
    // The object is handed out, with its reference, once the link is registered. On an earlier
    // return it stays null and found releases what it holds.
    if (SUCCEEDED(result)) *object = found.Detach();
    return result;
  }
};

KIV_DEFINE_CLASS(KIVEPrdTechLinkTimeStamp, KIVPrdStep, KIVCodeExtension, "CONNECTORSFAMILY",
                 "PRDLINK", "PRDCTXINPUT")
KIV_TIE(KIVITechnoLinkableTimeStamp, KIVEPrdTechLinkTimeStamp)
