#pragma once

#include <cstddef>

#include "product/interfaces/KIVPrdTypes.h"

/// The value for one "%%" in the message of an assembly error.
class KIVAsmErrorParam {
 public:
  /// A number above 10^9 or of more than ten characters is shown as nine asterisks.
  KIVAsmErrorParam(int number);
  KIVAsmErrorParam(char character) : m_text(std::string_view(&character, 1)) {}
  KIVAsmErrorParam(const char* text) : m_text(text) {}
  KIVAsmErrorParam(const KIVUnicodeString& text) : m_text(text) {}

  const KIVUnicodeString& GetText() const { return m_text; }

 private:
  KIVUnicodeString m_text;
};

/// A numbered error with a short and a long message from the catalog "PRDCmdWorkshop", and the
/// session's list of raised errors.
class KIVAsmError {
 public:
  /// Makes error `id`, fills its placeholders with `params` and appends it to the session's list,
  /// which owns it. Null for a number that the catalog lacks.
  static KIVAsmError* Raise(KIVAsmErrorId id, size_t count, const KIVAsmErrorParam* params);

  /// Raises error `id` and answers it as GetError does in this `mode`. For a number that the
  /// catalog lacks, raises nothing and answers the built-in error (41).
  static KIVAsmError RaiseAndQuery(KIVAsmErrorId id, KIVAsmErrorMode mode);

  /// A copy of the raised error at `index`: 1 is the oldest, 0 the newest. The built-in error (41)
  /// when there is none. A mode outside the enumeration calls the handler, then removes the error.
  static KIVAsmError GetError(KIVAsmErrorMode mode, size_t index);

  /// The number of the error that GetError answers.
  static KIVAsmErrorId Query(KIVAsmErrorMode mode, size_t index);

  static size_t Count();

  /// Forgets all raised errors.
  static void Empty();

  /// Forgets the loaded catalog, so that the next search loads it again.
  static void EmptyCatalog();

  /// Sets the function that is called with an error; null for none. KIVAsmErrorMode and GetError
  /// tell when it is called.
  static void SetHandler(KIVAsmErrorHandler handler);
  static KIVAsmErrorHandler GetHandler();

  /// The catalog's own entry for this number, or null.
  static KIVAsmError* SearchIntoCatalog(KIVAsmErrorId id);

  /// Finds the placeholders of both messages and answers their number.
  int Set();

  /// Fills the placeholders with the parameters, first in the short message. Placeholders without a
  /// parameter stay "%%".
  void SetParam(size_t count, const KIVAsmErrorParam* params);

  KIVAsmErrorId GetErrorId() const { return m_id; }
  KIVAsmErrorSeverity GetSeverity() const { return m_severity; }
  KIVUnicodeString GetShortMessage() const { return m_short.text; }
  KIVUnicodeString GetLongMessage() const { return m_long.text; }

 private:
  struct Message {
    KIVUnicodeString text;
    KIVRawCollint placeholders;  // Their positions in the text, ascending.

    void FindPlaceholders();
    /// Puts the parameters in place of the placeholders, and answers how many parameters it took.
    size_t Fill(size_t count, const KIVAsmErrorParam* params);
  };

  KIVAsmError(KIVAsmErrorId id, KIVAsmErrorSeverity severity, const KIVUnicodeString& shortMessage,
              const KIVUnicodeString& longMessage);
  static KIVAsmError BuiltIn();
  static void LoadCatalog();

  KIVAsmErrorId m_id;
  KIVAsmErrorSeverity m_severity;
  Message m_short;
  Message m_long;
};

/// A handler that does nothing.
void KIVAsmErrorDefaultHandler(KIVAsmError*);
