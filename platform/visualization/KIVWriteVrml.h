#pragma once

#include "platform/system/KIVUnicodeString.h"

class KIV3DViewer;
class KIVRep;

/// Writes what a representation shows into a file of VRML 2.0: nested transforms, named after the
/// objects that they draw. Hidden objects are left out, and a representation that several bags
/// share is written once. Returns 0 when the file is written; otherwise what was at `path` is
/// unchanged. `viewer` may be null; neither it nor `option` has an effect.
int KIVWriteVrml(KIVRep* rep, KIV3DViewer* viewer, const KIVUnicodeString& path, int option);
