/*
 * Makes features of type "CONNECTION" answer KIVILinkableObject, with the behaviour inherited from
 * the adapter.
 */
#include "platform/document/KIVLinkablePDMAdapter.h"

/// Lets links designate a connection.
class KIVLinkablePDMImpl final : public KIVLinkablePDMAdapter {
  KIV_CLASS(KIVLinkablePDMImpl)
};

KIV_DEFINE_CLASS(KIVLinkablePDMImpl, KIVLinkablePDMAdapter, KIVCodeExtension, "CONNECTION")
KIV_TIE(KIVILinkableObject, KIVLinkablePDMImpl)
