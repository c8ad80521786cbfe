/*
 * Drops the resolved publications of the connection that the record holds; an object without
 * KIVIPrsConnectionAdv is left as it is.
 */
#include "product/connectors/KIVPrdCxModification.h"

#include "product/interfaces/KIVIPrsConnectionAdv.h"

KIV_DEFINE_CLASS(KIVPrdCxModification, KIVSpecModification, KIVImplementation)

KIVPrdCxModification::KIVPrdCxModification(KIVBaseUnknown* connection, int)
    : m_connection(connection) {}

void KIVPrdCxModification::ForgetPublishers() {
  if (const KIVIPrsConnectionAdv_var connection = m_connection) connection->RemoveAllPublishers();
}
