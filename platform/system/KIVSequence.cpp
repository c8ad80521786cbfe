/*
 * Builds Unicode text from a byte sequence viewed as characters.
 */
#include "platform/system/KIVSequence.h"

KIVUnicodeString SequenceToUnicode(const _SEQUENCE_octet& bytes) {
  return KIVUnicodeString(KIVViewOf(bytes));
}
