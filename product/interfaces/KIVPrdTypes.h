#pragma once

// Enumerations and function types that the module's interfaces and services pass around. The
// numbers are fixed: some are stored in documents, others reach outside programs.

#include "product/interfaces/KIVPrdForward.h"

// Products

/// How much of a structure is loaded: tessellated shapes only, or the designs themselves.
enum workMode { WM_DEFAULT = 0, WM_VISUALIZATION = 1, WM_DESIGN = 2 };

/// The mode for calls that do not give one: visualization while the shape cache is on, otherwise
/// design.
workMode KIVIProductContext_defaultWorkMode();

enum PrdShapeStatus { PrdShapeUnset = 0, PrdShapeInactive = 1, PrdShapeActive = 2 };

/// Version of a product's stored data; 3 is the one written.
enum KIVPrdVersionInfo {
  KIVPrdVersionUnknown = 0,
  KIVPrdVersion1 = 1,
  KIVPrdVersion2 = 2,
  KIVPrdVersion3 = 3
};

/// Whether a product is a reference or an instance, as far as this is known.
enum KIVPrdReferenceFlag {
  PrdFlagInstanceWithoutReference = 0,
  PrdFlagNotComputed = 1,
  PrdFlagInstance = 2,
  PrdFlagReference = 3,
  PrdFlagCatalogReference = 4
};

/// Stored as "Unknown", "made" and "bought".
enum KivProductSource {
  KivProductSourceUnknown = 0,
  KivProductSourceMade = 1,
  KivProductSourceBought = 2
};

/// Chooses the default name of a new product.
enum KIVAsmPieceType { KIVAsmProductPiece = 0, KIVAsmPartPiece = 1 };

/// Which changes put a drawing of a product out of date: those of its components, or those of the
/// representations that are shown.
enum PrdDrawingUpdateStamp_Mode { PrdStampStructure = 0, PrdStampRepresentations = 1 };

// Assembly errors

class KIVAsmError;

/// What happens to an error after it was read.
enum KIVAsmErrorMode {
  KIVAsmErrorModeKeep = 0,
  KIVAsmErrorModeRemove = 1,
  KIVAsmErrorModeFatal = 2  ///< Calls the handler, then ends the process.
};

enum KIVAsmErrorSeverity {
  KIVAsmErrorInformation = 0,
  KIVAsmErrorWarning = 1,
  KIVAsmErrorError = 2,
  KIVAsmErrorSevere = 3
};

/// The number of an error: 0 to 40 are in the message catalog; 41 is the built-in error "no such
/// error".
using KIVAsmErrorId = int;
using KIVAsmErrorHandler = void (*)(KIVAsmError*);

// Events and update

enum PrdEditionType { PrdUndo = 0, PrdRedo = 1 };

/// When an undo or redo sends a recorded notification again.
enum PrdDispatchMode {
  PrdAtOnce = 0,       ///< In its turn, among the changes of the data.
  PrdDeferred = 1,     ///< After all data is back.
  PrdDeferredOnce = 2  ///< After all data is back, once for all instances that recorded it.
};

enum KIVPrsLateDependenciesStatus {
  PrsDepNotInitialised = 1,
  PrsDepSynchronised = 2,
  PrsDepNotSynchronised = 3
};

// Documents and data management

/// The safe-save rule that refused a command. The letters name the tests of the data-management
/// system's checker.
enum KIVPrdSafeSaveDiagnostic {
  PrdSafeSaveOk = 0,
  PrdSafeSaveInsertRefused = 2,
  PrdSafeSaveReplaceOfReference = 3,
  PrdSafeSaveReplaceTestE = 4,
  PrdSafeSaveReplaceTestC = 5,
  PrdSafeSaveFatherTestE = 6,
  PrdSafeSaveFatherTestC = 7,
  PrdSafeSaveProductTestE = 8,
  PrdSafeSaveProductTestB = 9,
  PrdSafeSaveCopy = 10,
  PrdSafeSavePaste = 11,
  PrdSafeSaveCut = 12
};

/// Kind of a change in a document's data-management log. Some numbers serve two kinds of change.
enum KIVPDMModType {
  PdmName = 0,
  PdmNomenclature = 1,
  PdmDescription = 2,
  PdmSource = 3,
  PdmDefinition = 4,
  PdmRevision = 6,
  PdmPosition = 7,
  PdmUpdate = 8,
  PdmInput = 9,
  PdmPath = 10,
  PdmProperty = 12,
  PdmGraphic = 13,
  PdmOrder = 14
};

enum KIVPrdComponentAdditionResult { PrdAllAdded = 0, PrdSomeAdded = 1, PrdNoneAdded = 2 };

/// The state of an object in the data-management system LOQ, 0 to 11.
using KIVPSLoqStatus = int;
/// The system that issued an identifier: 1 LOQ, 2 Q9.
using KIVUUIdKind = int;

// Loading

/// Chooses among products: non-zero for those to keep.
using KIVPrdProductFilter = unsigned char (*)(const KIVIProduct_var&);

/// Which components the tree shows, by the state of their reference.
enum PrdTreeFilter {
  PrdTreeShowAll = 0,
  PrdTreeResolvedAndNonOpened = 1,
  PrdTreeResolvedAndBroken = 2,
  PrdTreeResolved = 3
};

// Connectors, links and paths

/// The three queues of KIVConnectorEventDispatcher. The objects in the first are told that geometry
/// has changed, those in the second look for their targets again, and those in the third are told
/// that they are no longer frozen.
enum DispatchType { PrdGeometryChanged = 0, PrdReconnectOrGo = 1, PrdUnfreeze = 2 };

/// The events that a connector reports to its users, each through the operation of KIVICstChanged
/// with that name.
enum PrdConnectorWarning {
  PrdWarnGeometryChanged = 1,
  PrdWarnConnectorRemoved = 2,
  PrdWarnSoft = 3,
  PrdWarnRigid = 4,
  PrdWarnInit = 5
};

/// What the path of a link ends at.
enum PRDLinkType {
  PRDLinkGeometry = 0,
  PRDLinkProduct = 1,
  PRDLinkPublication = 2,
  PRDLinkNone = 3,
  PRDLinkVirtualConnector = 4
};

enum KIVPrsVirtualLinkState {
  KIVVirtualLinkNoPath = 0,
  KIVVirtualLinkUnresolved = 1,
  KIVVirtualLinkResolved = 2
};

/// Whether the geometry has changed since a link or connector stored its time stamp.
enum KIVPrsGeoSynchroState { PrsGeoNotComputed = 0, PrsGeoNotInStep = 1, PrsGeoInStep = 2 };

/// The last result of KIVGeoSynchronizeAdapter. Callers get a KIVPrsGeoSynchroState instead.
enum KIVPrsGeoInternalState {
  PrsGeoNotChecked = 0,
  PrsGeoSame = 1,
  PrsGeoDiffers = 2,
  PrsGeoBroken = 3
};

enum KIVPrsSynchroOperation {
  PrsSynchroRead = 0,
  PrsSynchroDo = 1,
  PrsSynchroCheck = 2,
  PrsSynchroInvalidate = 3
};

/// Kind of a design context, stored in "_LinkType". A *reference context* is a reference product,
/// an *ordinary* one is an instance.
enum KIVPrdLinkType { KIVPrdOrdinaryContext = 0, KIVPrdReferenceContext = 1 };

// Bill of materials

enum KIVBomError {
  BomOk = 0,
  BomNoPath = 1,
  BomNoLines = 2,
  BomNotWritten = 3,  ///< The file could not be opened or written.
  BomNoFeature = 7,
  BomNoSheet = 8,
  BomReportNoPath = 9,
  BomReportNoLines = 10,
  BomSheetRefused = 11
};

/// Results of KIVIAsmBom.
enum KIVAsmBomStatus {
  BomComputed = 0,
  BomConverted = 1,
  BomNotAProduct = 2,
  BomNotComputed = 3,
  BomNoGenerator = 4,
  BomUnknownKind = 6
};
