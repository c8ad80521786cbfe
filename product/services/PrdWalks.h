#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Splits at the last "."; without one, both outputs are empty.
void ExploseFileNameToNameAndType(const KIVUnicodeString& fileName, KIVUnicodeString& name,
                                  KIVUnicodeString& type);

/// An identifier text: `a` and `b` in hexadecimal, 8 characters of `c`, 18 of `d`, then `e`.
KIVUnicodeString BuildWUMBuuid(const unsigned char a[8], const unsigned char b[8], const char* c,
                               const char* d, const char* e);

/// Releases the product, which may be null, and answers 0.
int ApplyReleaseOnKIVIProduct(KIVIProduct* product);
