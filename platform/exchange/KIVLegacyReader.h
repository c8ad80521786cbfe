#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// Reads the elements of a legacy session or model file. None comes with the platform.
KIV_INTERFACE(KIVLegacyReader, "")
class KIVLegacyReader : public virtual KIVBaseUnknown {
 public:
  /// The one that a program has set, borrowed; null by default.
  static KIVLegacyReader* GetReader();
  /// The session holds a reference on it; null takes it away.
  static void SetReader(KIVLegacyReader* reader);

  virtual HRESULT Open(const KIVUnicodeString& path) = 0;
  /// The element after that one: give 0 for the first; 0 after the last.
  virtual int GetNextElement(int element) = 0;
  /// The same among the elements that are related to `element`.
  virtual int GetNextRelated(int element, int related) = 0;
  virtual HRESULT GetType(int element, int& type, int& subtype) = 0;
  /// The bytes that an application keeps on the element under a key; valid until `Close`. They come
  /// from the file: check every offset inside against the length.
  virtual HRESULT GetData(int element, int key, const unsigned char*& bytes, int& length) = 0;
  /// The placement of the element.
  virtual HRESULT GetDefinition(int element, double values[12], int& flag) = 0;
  virtual void Close() = 0;
};

/// Asked of the root of a legacy model document.
KIV_INTERFACE(KIVIUnitInfo, "")
class KIVIUnitInfo : public virtual KIVBaseUnknown {
 public:
  /// Millimetres for one unit of the model.
  virtual double GetUnitFactor() = 0;
};

/// The spellings under which the file of a model title is looked for: the title alone.
KIVListValKIVUnicodeString KIVQ8NamingFilter(const KIVUnicodeString& title);

/// 1 and its path when the file exists in the directory; else 0 and `path` unchanged.
int FindDocumentPath(const KIVUnicodeString& directory, const KIVUnicodeString& file,
                     KIVUnicodeString& path);
