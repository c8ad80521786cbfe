#pragma once

// The kinds of step in a path into an assembly. A step is written "Protocol:name!"; the classes
// that answer them derive from KIVTechnoRootExt.

#include "platform/techno/KIVITechnoLinkable.h"

/// The step "Components" of a path: from a product to a component, by instance name.
KIV_INTERFACE(KIVITechnoLinkableComponents, "{A0A5E53E-EDEA-11D4-9F04-00508B675461}",
              KIVITechnoLinkable)
class KIVITechnoLinkableComponents : public virtual KIVITechnoLinkable {};

/// The step "CtorToProd" of a path: from a pointing feature to the product at which its path
/// starts.
KIV_INTERFACE(KIVITechnoLinkableCtorToProd, "{8FA1A0F2-57CF-11D4-9EEB-00508B675461}",
              KIVITechnoLinkable)
class KIVITechnoLinkableCtorToProd : public virtual KIVITechnoLinkable {};

/// The step "ProdToRep" of a path: from a product to one of its representations.
KIV_INTERFACE(KIVITechnoLinkableProdToRep, "{8FA1A0F3-57CF-11D4-9EEB-00508B675461}",
              KIVITechnoLinkable)
class KIVITechnoLinkableProdToRep : public virtual KIVITechnoLinkable {};

/// The step "Publication" of a path: from a product or a part document to one of its publications.
KIV_INTERFACE(KIVITechnoLinkablePublication, "{AFA2872A-08BE-11D5-9F06-00508B675461}",
              KIVITechnoLinkable)
class KIVITechnoLinkablePublication : public virtual KIVITechnoLinkable {};

/// The step "RepToShape" of a path: from a representation to its shape.
KIV_INTERFACE(KIVITechnoLinkableRepToShape, "{CEC98EBF-5CAA-11D4-9EEB-00508B675461}",
              KIVITechnoLinkable)
class KIVITechnoLinkableRepToShape : public virtual KIVITechnoLinkable {};

/// The step "TimeStamp" of a path: holds the time stamp of the target, and leads to no other
/// object.
KIV_INTERFACE(KIVITechnoLinkableTimeStamp, "{78535C7A-AD24-4132-8423-2FD0E829D0C5}",
              KIVITechnoLinkable)
class KIVITechnoLinkableTimeStamp : public virtual KIVITechnoLinkable {};

/// The step "VirtualCtor" of a path: from a product to one of its virtual connectors.
KIV_INTERFACE(KIVITechnoLinkableVirtualCtor, "{FA89BD31-2340-4316-B579-83F48DFD8867}",
              KIVITechnoLinkable)
class KIVITechnoLinkableVirtualCtor : public virtual KIVITechnoLinkable {};
