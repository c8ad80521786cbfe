/*
 * Writes a connector as a short byte sequence made of its component's identifier and the name of
 * its geometry. Stream looks up the identifier through IdentifierOf, which climbs from the
 * component along its references, and fails when there is none that fits.
 */
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecServices.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/interfaces/KIVIPDMStream.h"
#include "product/interfaces/KIVIPDMUnstream.h"
#include "product/interfaces/KIVIProduct.h"

namespace {

/// The data-management identifier of the component or of its nearest reference that has one.
_SEQUENCE_octet IdentifierOf(KIVISpecObject_var feature) {
  // The climb ends at a start-up, which is not asked for an identifier itself. A feature with no
  // identifier, or an empty one, passes the search on to its reference.
  for (; feature && FAILED(KIVSpecIsAStartUp(feature)); feature = feature->GetReference()) {
    const KIVIPDMObject_var managed(feature);
    KIVIPDMId_var identifier;
    if (!managed || FAILED(managed->GetIdentifier(identifier.Out())) || !identifier) continue;
    _SEQUENCE_octet bytes;
    if (SUCCEEDED(identifier->GetBytes(bytes)) && !bytes.empty()) return bytes;
  }
  // An empty sequence tells Stream that nothing was found.
  return {};
}

}  // namespace

/// A connector as bytes: first one byte with the length of its component's identifier, then the
/// identifier, then the name of the geometry when there is one.
class KIVEStreamConnector final : public KIVIPDMStream, public KIVIPDMUnstream {
  KIV_CLASS(KIVEStreamConnector)

 public:
  HRESULT GetStreamType(KIVUnicodeString& type) override {
    type = "CONNECTORV1";
    return S_OK;
  }

  HRESULT Stream(_SEQUENCE_octet& bytes) override {
    const KIVIConnector_var connector(this);
    const _SEQUENCE_octet identifier = IdentifierOf(connector->GiveAssociatedConnectable());
    // The length has to fit in one byte, so 255 bytes pass and 256 fail. The check comes before
    // the output is touched.
    if (identifier.empty() || identifier.length() > kLongestIdentifier) return E_FAIL;

    bytes = {static_cast<unsigned char>(identifier.length())};
    bytes.Append(identifier.data(), identifier.length());
    const KIVILinkableObject_var target = connector->GiveReferenceObject();
    // With a product as target, or no target, the stream ends after the identifier. Otherwise the
    // name fills the rest without a length of its own: an identifier of 16 bytes and a name of 5
    // give 1 + 16 + 5 = 22 bytes.
    if (target && !target->Answers<KIVIProduct>()) {
      const _SEQUENCE_octet name = target->GetSymbolicLink();
      bytes.Append(name.data(), name.length());
    }
    return S_OK;
  }

  HRESULT Reserved0() override { return E_NOTIMPL; }
  HRESULT Reserved1() override { return E_NOTIMPL; }
  HRESULT Reserved2() override { return E_NOTIMPL; }

 private:
  static constexpr int kLongestIdentifier = 255;
};

KIV_DEFINE_CLASS(KIVEStreamConnector, KIVBaseUnknown, KIVCodeExtension, "CONNECTOR")
KIV_TIE(KIVIPDMStream, KIVEStreamConnector)
KIV_TIE(KIVIPDMUnstream, KIVEStreamConnector)
