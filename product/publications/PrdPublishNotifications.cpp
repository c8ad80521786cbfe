/*
 * Defines the class data of both publication notifications, with KIVNotification as base.
 */
#include "product/publications/PrdPublishNotifications.h"

KIV_DEFINE_CLASS(KIVPrdNewPubNotification, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdRenamePubNotification, KIVNotification, KIVImplementation)
