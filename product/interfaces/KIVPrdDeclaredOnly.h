/*
 * Pairs an identifier with an empty class for each interface, so that code can name the type and
 * hold a pointer to it, while such a pointer offers only the methods of KIVBaseUnknown.
 */
#pragma once

// Interfaces whose names and identifiers other modules use. This module neither answers nor calls
// them.

#include "platform/system/KIVBaseUnknown.h"

// Virtual inheritance, here and below, gives an object that implements several of these interfaces
// one shared KIVBaseUnknown part.
KIV_INTERFACE(KIVI3DReferenceToSpecs, "")
class KIVI3DReferenceToSpecs : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIAsmBomServices, "")
class KIVIAsmBomServices : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIAsmProperties, "")
class KIVIAsmProperties : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIMultiCADSettings, "")
class KIVIMultiCADSettings : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIPDMAccess, "")
class KIVIPDMAccess : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIPDMEnv, "")
class KIVIPDMEnv : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIPrdSelectMovable, "")
class KIVIPrdSelectMovable : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIShapeConnectionCCP, "")
class KIVIShapeConnectionCCP : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIUIComponent, "")
class KIVIUIComponent : public virtual KIVBaseUnknown {};
