// A document file, or the journal beside it, byte for byte: header, pages, schema and sum.

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/document/file/KIVSqlite.h"

namespace {

const std::string kFiles[] = {"Bolt.KIVPart", "Bolt.KIVPart-journal"};

std::vector<std::string> Seeds() {
  const std::string file = BytesOf(kFiles[0]);
  KIVSqliteDatabase database(kFiles[0]);
  database.Execute("PRAGMA synchronous = OFF; BEGIN; DELETE FROM block");
  return {WithChoice(0, file), WithChoice(1, BytesOf(kFiles[1]))};
}

bool Read(std::string_view bytes) {
  const std::string& file = kFiles[TakeChoice(bytes, std::size(kFiles))];
  PutFile(file, bytes);
  KIVApplication application("fuzz");
  const KIVIPrdProperties_var bolt = OpenSample(kFiles[0].c_str());
  if (!bolt) return false;
  RunCommand([&] { (void)bolt->SetRevision("C"); });
  SaveAndReopen();
  return true;
}

const FuzzEntry entry("database", {Seeds, Read});

}  // namespace
