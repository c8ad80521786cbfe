#pragma once

// All that a program needs to make, open, edit, list and save assemblies.
//
// Start with a KIVApplication and a document from KIVDocumentServices. PrdGiveDocRootProduct gives
// the document's root product; everything else is an interface that a product answers:
//
//   KIVIProduct             reference, father, children
//   KIVIAProducts           add, replace and remove components
//   KIVIAProduct            rename a component; paths that lead through it get the new name
//   KIVIPrdProperties       names and properties, the user's own too (GetUserProperties)
//   KIVIMovable             position
//   KIVIPrdGhost            activation
//   KIVIPrdWorkMode         how much is loaded
//   KIVIPrdObjectPublisher  publications
//   KIVIAsmBom              bill of materials
//   KIVIAsmListingReport    every component with its properties
//
// Beside them:
//
//   KIVSpecClipboard        copy, cut, paste and delete
//   KIVIPrdAppFactory       links into a structure, and the objects that point at another one
//   KIVDocument             the documents that it uses (IsPointingAt), undo and redo
//   KIVISaveLoadError and   two lists of the session. After an open they tell the user what was not
//   KIVIReporter            found, not drawn or not unique, in which file, why, and what helps. The
//                           assembly opens all the same, and keeps its link to a missing file
//   KIVCacheSetting         open an assembly without its parts, which are drawn from the cache
//   KIVNavigBox             the specification tree of a product
//   CreateLWX               of PrdViews.h: a window with the tree and the 3D view, which show each
//                           change of the product
//
// A command of the user is a KIVApplication::Transaction, which is one step of undo. A failure code
// does not end it: what was changed before stays, unless you throw. What is changed outside one
// cannot be undone, and an undo then takes back the step before it.
//
// Who owns what:
//
// - A handle (KIVIProduct_var) holds a reference and gives it back. Documents are borrowed from the
//   session, as is whatever a header calls borrowed.
// - An out argument `KIVIProduct*&` brings a reference: pass `handle.Out()`. That empties the
//   handle before the call, so no other argument, nor the object that is called, may be read from
//   it.
// - A list that comes as a pointer is new and yours, and null when it is empty: `TakeList(...)`
//   makes a plain list of it, which can always be walked.

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVVariant.h"
#include "platform/tree/KIVICafTreeSettingAtt.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/bom/KIVAsmBom.h"
#include "product/documents/KIVPrdCompoAdditionError.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVPrdCopyServices.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdInterfaces.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/update/KIVPrdUpdateServices.h"
