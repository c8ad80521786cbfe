#pragma once

#include "platform/system/KIVUnicodeString.h"

class KIV3DViewer;
class KIVRep;

/// Writes what a representation shows as VRML 2.0: nested transforms named after their objects,
/// without what is hidden, a shared representation once. `viewer` may be null; neither it nor
/// `option` changes the file. Answers 0 when the file is written; otherwise the path is left as it
/// was.
int KIVWriteVrml(KIVRep* rep, KIV3DViewer* viewer, const KIVUnicodeString& path, int option);
