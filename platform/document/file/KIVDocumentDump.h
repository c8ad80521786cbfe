#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)

/// How much a dump tells.
enum class KIVDumpDetail {
  /// A text that is the same from run to run, in any folder, and after an undo as before the step.
  /// It leaves out stamps, random identifiers and empty containers. A stamp that an application
  /// keeps as a value does show; KIVSetClock makes it repeatable.
  Content,
  /// With stamps, identifiers and empty containers: equal only for the very same document, such as
  /// before a save and after the open.
  Everything
};

/// What a save of the document would store, as text: for tests and bug reports. Loads nothing,
/// makes no copy and changes nothing. Empty for null.
///
///     document KIVProduct
///     container "KIVProdCont" KIVProdCont : KIVFeatCont
///       #1 ASMPRODUCT "Line"
///         _Component = [#2]
///       #2 ASMPRODUCT "Pump.1" from Pump.KIVProduct#1 in #1
KIVString KIVDumpDocument(KIVDocument* document, KIVDumpDetail detail = KIVDumpDetail::Content);
