#pragma once

// Describe the state of an assembly as text, for debugging. Lines are appended; `depth` is their
// indentation.

#include <cstdio>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// One provider registered in a document.
struct ProviderInfo {
  KIVUnicodeString interfaceName;
  KIVUnicodeString providerClass;
};

class KIVPrdDebugServices {
 public:
  static HRESULT ListAllInstances(const KIVIProduct_var& product,
                                  KIVListValKIVBaseUnknown_var*& instances);
  static int SpecTag(const KIVISpecObject_var& feature);
};

class KIVPrdUpdateDebugUtilities {
 public:
  /// Writes whether the product and its children are up to date, and on what they depend.
  static void DumpPrdStructUpdateStatus(const KIVIProduct_var& product, FILE* file, bool recursive);

  /// Writes the objects that an update of the product would update, in this order.
  static void DumpPrdUpdatePrecedenceGraph(const KIVIProduct_var& product, FILE* file);
};

/// Lists the events that the object publishes, each with its subscribers.
int PrdDebugShowCallbacks(KIVBaseUnknown*, KIVListValKIVUnicodeString& lines);

int PrdDebugShowConnectors(KIVBaseUnknown*, KIVListValKIVUnicodeString& lines);

int PrdDebugShowVirtualConnectors(KIVBaseUnknown*, KIVListValKIVUnicodeString& lines);

/// The contexts of a product, each with its inputs.
int PrdDebugShowContextuality(KIVBaseUnknown*, KIVListValKIVUnicodeString& lines);

/// The providers of the object's document. The caller frees the array with `delete[]`.
HRESULT PrdDebugShowProviders(KIVBaseUnknown*, int* count, ProviderInfo** providers);

/// Everything that points at the object.
int PrdDumpInverseLinks(const KIVBaseUnknown_var&, KIVListValKIVUnicodeString& lines, int depth);

/// The elements of a list, which may be null, under the heading `kind`.
int PrdDumpLinks(KIVListValKIVBaseUnknown_var* links, const char* kind,
                 KIVListValKIVUnicodeString& lines, int depth);

int PrdDumpPosition(KIVBaseUnknown*, KIVListValKIVUnicodeString& lines, int depth);

int PrdDumpPublication(const KIVIPrdPublication_var&, KIVListValKIVUnicodeString& lines, int depth);

int PrdDumpPublications(const KIVIPrdObjectPublisher_var&, KIVListValKIVUnicodeString& lines,
                        int depth);

/// PrdDumpIsUptoDate and PrdDumpUpdateStamp replace `text`.
int PrdDumpIsUptoDate(KIVBaseUnknown*, KIVUnicodeString& text);
int PrdDumpUpdateStamp(KIVBaseUnknown*, KIVUnicodeString& text);
