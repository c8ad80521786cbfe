// Prints what a document holds, so that version control can compare two versions of it.

#include <platform/document/file/KIVDocumentDump.h>
#include <product/KIVProductStructure.h>

#include <cstdio>

int main(int count, char** arguments) {
  KIVDocument* document = nullptr;
  if (count != 2 || FAILED(KIVDocumentServices::Open(arguments[1], document))) return 1;
  std::fputs(KIVDumpDocument(document).c_str(), stdout);
}
