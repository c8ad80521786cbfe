#pragma once

#include <cstddef>

#include "product/interfaces/KIVPrdTypes.h"

/// The value for one "%%" in the message of an assembly error.
class KIVAsmErrorParam {
 public:
  KIVAsmErrorParam(int);
  KIVAsmErrorParam(char);

  /// The text is not copied: it must outlive the parameter.
  KIVAsmErrorParam(const char*);
  KIVAsmErrorParam(const KIVUnicodeString&);
};

/// A numbered error with a short and a long message from the catalog "PRDCmdWorkshop", and the
/// session's list of those raised.
class KIVAsmError {
 public:
  KIVAsmError(const KIVAsmError&);
  KIVAsmError& operator=(const KIVAsmError&);
  ~KIVAsmError();

  /// Appends error `id`, its placeholders filled, to the list, which owns the result. Null for a
  /// number that the catalog lacks.
  static KIVAsmError* Raise(KIVAsmErrorId id, size_t count, KIVAsmErrorParam* params);

  /// Raises the error and queries it at once. An unknown number gives the built-in error and leaves
  /// the list alone.
  static KIVAsmError RaiseAndQuery(KIVAsmErrorId id, KIVAsmErrorMode mode);

  /// A copy of the raised error at `index`: 1 is the oldest, 0 the newest. The built-in error (41)
  /// when there is none.
  static KIVAsmError GetError(KIVAsmErrorMode mode, size_t index);

  /// The number of what GetError answers.
  static KIVAsmErrorId Query(KIVAsmErrorMode mode, size_t index);

  static size_t Count();

  /// Forgets all raised errors.
  static void Empty();

  /// The next search loads the catalog again.
  static void EmptyCatalog();

  /// The handler sees an error that is queried as fatal.
  static void SetHandler(KIVAsmErrorHandler handler);
  static KIVAsmErrorHandler GetHandler();

  /// The catalog's own entry, or null.
  static KIVAsmError* SearchIntoCatalog(KIVAsmErrorId id);

  /// Finds the placeholders of both messages and answers their number.
  int Set();

  /// Fills them in order, the short message first. Those left over stay "%%".
  void SetParam(size_t count, KIVAsmErrorParam* params);

  KIVAsmErrorId GetErrorId();
  KIVAsmErrorSeverity GetSeverity();
  KIVUnicodeString GetShortMessage();
  KIVUnicodeString GetLongMessage();

 private:
  KIVAsmError();
};

/// Does nothing.
void KIVAsmErrorDefaultHandler(KIVAsmError*);
