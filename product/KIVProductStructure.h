#pragma once

// All that a program needs to make, open, edit, list and save assemblies.
//
// Start with a KIVApplication and a document from KIVDocumentServices. PrdGiveDocRootProduct gives
// the document's root product; everything else is an interface that a product answers:
//
//   KIVIProduct             reference, father, children
//   KIVIAProducts           add, replace and remove components
//   KIVIPrdProperties       names and properties
//   KIVIMovable             position
//   KIVIPrdGhost            activation
//   KIVIPrdWorkMode         how much is loaded
//   KIVIPrdObjectPublisher  publications
//   KIVIAsmBom              bill of materials
//
// A KIVNavigBox shows the specification tree of a product.

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVVariant.h"
#include "platform/tree/KIVICafTreeSettingAtt.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/bom/KIVAsmBom.h"
#include "product/clipboard/KIVPrdCopyServices.h"
#include "product/documents/KIVPrdCompoAdditionError.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdInterfaces.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdRoots.h"
#include "product/update/KIVPrdUpdateServices.h"
