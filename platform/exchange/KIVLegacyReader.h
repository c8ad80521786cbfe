#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// Reads the elements of a legacy session or model file. None comes with the platform.
KIV_INTERFACE(KIVLegacyReader, "")
class KIVLegacyReader : public virtual KIVBaseUnknown {
 public:
  /// The reader that a program has set, borrowed; null when there is none.
  static KIVLegacyReader* GetReader();
  /// Sets the session's reader, which holds a reference on it; null removes it.
  static void SetReader(KIVLegacyReader* reader);

  virtual HRESULT Open(const KIVUnicodeString& path) = 0;
  /// The number of the element after `element`. Give 0 to get the first; the result is 0 after the
  /// last.
  virtual int GetNextElement(int element) = 0;
  /// The number of the element after `related`, among those that are related to `element`. Give 0
  /// to get the first; the result is 0 after the last.
  virtual int GetNextRelated(int element, int related) = 0;
  virtual HRESULT GetType(int element, int& type, int& subtype) = 0;
  /// Gives the bytes that an application has stored with the element under a key; valid until
  /// `Close`. They come from the file: check every offset in them against the length.
  virtual HRESULT GetData(int element, int key, const unsigned char*& bytes, int& length) = 0;
  /// Gives the position of the element.
  virtual HRESULT GetDefinition(int element, double values[12], int& flag) = 0;
  virtual void Close() = 0;
};

/// Tells the unit of a legacy model. Asked of the root of its document.
KIV_INTERFACE(KIVIUnitInfo, "")
class KIVIUnitInfo : public virtual KIVBaseUnknown {
 public:
  /// How many millimetres one unit of the model has.
  virtual double GetUnitFactor() = 0;
};

/// The file names under which the model with this title is looked for. That is the title alone.
KIVListValKIVUnicodeString KIVQ8NamingFilter(const KIVUnicodeString& title);

/// Looks for a file in a directory: returns 1 and its path when it exists, else 0 and leaves `path`
/// unchanged.
int FindDocumentPath(const KIVUnicodeString& directory, const KIVUnicodeString& file,
                     KIVUnicodeString& path);
