/*
 * Builds, opens, saves and alters small documents for tests, and turns the results of the document
 * services into exceptions or error keys. NewDocument starts a document, NewThing fills it with
 * features from the catalog kThings, and FillWithEverything combines both into one document that
 * links into a second. Must throws on a failed HRESULT, whereas the setters of Feature record a
 * test failure and carry on. The documents belong to a session that all helpers share, which is
 * why Repeat resets it after each round.
 */
#include "platform/document/file/tests/FileTestModel.h"

#include <unistd.h>

#include <chrono>
#include <limits>

#include "platform/document/file/KIVSqlite.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVSessionState.h"

namespace file_test {
namespace {

constexpr const char* kThings = R"(
startup FILETHING
  Real      double
  Flag      boolean
  Text      text
  Count     integer default=7
  Pointer   pointing
  Link      external
  Part      owned
  Path      techno
  Reals     list double
  Texts     list text
  Counts    list integer
  Pointers  list pointing
  Parts     list owned
startup FILENOTE
  Note      text
)";

// Looks up the last error by its result, so call it directly after the failing call. A failure
// without an error object still yields a text, which lets callers take an empty string as success.
std::string KeyOfError(HRESULT result) {
  if (SUCCEEDED(result)) return "";
  const KIVError_var error = KIVError::KIVGetLastError(result);
  return error ? error->GetMsgId() : "a failure without an error";
}

void Must(HRESULT result) {
  if (FAILED(result)) throw std::runtime_error(KeyOfError(result));
}

Feature NewFeature(KIVDocument* document, const char* type, const KIVUnicodeString& name) {
  return KIVOsmSUHandler(type, "", "ProductModel.feat").Instanciate(name, RootOf(document));
}

}  // namespace

Feature Feature::At(const char* name, int position) const {
  return Values()->GetSpecObject(Key(name), position);
}

KIVUnicodeString Feature::Text(const char* name, int position) const {
  return Values()->GetString(Key(name), position);
}

int Feature::Integer(const char* name, int position) const {
  return Values()->GetInteger(Key(name), position);
}

std::vector<double> Feature::Reals(const char* name) const {
  std::vector<double> values(Values()->GetListSize(Key(name)));
  // Writes into storage that the vector already has, so the vector must be created with the size
  // of the list first.
  Values()->GetDoubles(Key(name), values.data(), values.size());
  return values;
}

// Compares with S_OK, so another success code fails the test too. The test goes on after a refused
// write, and the attribute name shows which one it was.
void Feature::Set(const char* name, const KIVISpecObject_var& feature) const {
  EXPECT_EQ(Values()->SetSpecObject(Key(name), feature), S_OK) << name;
}

void Feature::SetText(const char* name, const KIVUnicodeString& text) const {
  EXPECT_EQ(Values()->SetString(Key(name), text), S_OK) << name;
}

void Feature::SetInteger(const char* name, int value) const {
  EXPECT_EQ(Values()->SetInteger(Key(name), value), S_OK) << name;
}

// Passes the whole vector in one call, where the other setters pass a single value.
void Feature::SetReals(const char* name, const std::vector<double>& values) const {
  EXPECT_EQ(Values()->SetDoubleList(Key(name), values.data(), values.size()), S_OK) << name;
}

KIVDocument* NewDocument(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProcess", document, path));
  return document;
}

KIVIContainer_var RootOf(KIVDocument* document) {
  return document->GetRootContainer("KIVIContainer");
}

// Gives an empty Feature when no name matches, so check the result unless the name is known to
// exist.
Feature Member(KIVDocument* document, const char* name) {
  for (const KIVISpecObject_var member : RootOf(document)->ListMembersHere("KIVISpecObject")) {
    if (member->GetName() == name) return member;
  }
  return {};
}

Feature NewThing(KIVDocument* document, const KIVUnicodeString& name) {
  // Runs again for each thing, so defining the same catalog repeatedly has to succeed; otherwise
  // the second thing would throw.
  Must(KIVDefineCatalog("FileThings.feat", kThings));
  return KIVOsmSUHandler("FILETHING", "", "FileThings.feat").Instanciate(name, RootOf(document));
}

Feature NewProduct(KIVDocument* document, const char* name) {
  const Feature product = NewFeature(document, "ASMPRODUCT", name);
  // The product is its own reference, which Place relies on neither setting nor checking.
  product.Set("_RefProduct", product);
  product.SetText("_PartNumber", name);
  product.Set("_BagRepsList", NewFeature(document, "PRDBAGREP", "8QWZ"));
  return product;
}

Feature Place(const Feature& father, const Feature& reference, const char* name) {
  // The instance goes into the container of the father, so the reference may lie in another
  // document.
  const Feature instance = reference->Instanciate(name, father->GetFeatContainer());
  father.Set("_Component", instance);
  instance.SetText("_InstanceName", name);
  return instance;
}

void FillWithEverything(KIVDocument* document, KIVDocument* other) {
  const Feature far = NewThing(other, "far");
  far.Set("Parts", NewThing(other, "far part"));
  const Feature thing = NewThing(document, "thing");
  const Feature part = NewThing(document, "part");

  Must(thing.Values()->SetDouble(thing.Key("Real"), 0.1));
  Must(thing.Values()->SetBoolean(thing.Key("Flag"), 1));
  thing.SetText("Text", "Größe \"€\"\n");
  // The lowest int, whose negation does not fit into an int.
  thing.SetInteger("Count", std::numeric_limits<int>::min());
  thing.Set("Pointer", part);
  thing.Set("Link", far);
  thing.Set("Part", NewThing(document, ""));
  // Minus zero compares equal to 0.0, 5e-324 is the smallest positive double, and infinity is not
  // a finite number, so comparing, rounding or printing on the way to the file could lose one of
  // them.
  thing.SetReals("Reals", {-0.0, 5e-324, std::numeric_limits<double>::infinity()});
  thing.SetText("Texts", "");
  // The first half of a surrogate pair without the second has no valid UTF-8 form, so a plain
  // conversion would not bring it back.
  thing.SetText("Texts", u"half a pair: \xD83D");
  thing.SetInteger("Counts", -1);
  // The list gets a target in the other document, a null and the thing itself, which makes a
  // cycle.
  thing.Set("Pointers", far);
  thing.Set("Pointers", nullptr);
  thing.Set("Pointers", thing);
  thing.Set("Parts", part);
  thing->SetDisplayName("shown");
  thing->AddAttribute("Added", tk_string, KIVAttrOut);
  thing.SetText("Added", "later");
  KIVIProperty_var(thing)->define_property("Number", 3);
  KIVIProperty_var(thing)->define_property("Nothing", CORBAAny());
  Must(KIVIExtendable_var(thing)->ActivateExtension("FILENOTE@FileThings.feat", "Notes", 1));

  // Made once thing has its values and its part, because the lines below change what the instance
  // has at Parts 1.
  const Feature instance = thing->Instanciate("instance", nullptr);
  Must(instance.Values()->Unset(thing.Key("Text")));
  instance.At("Parts", 1).SetInteger("Count", 2);
  instance->SetUpToDate(0);

  // The instance lies in this document while its reference lies in the other, and part then points
  // to something below that instance.
  const Feature farInstance = far->Instanciate("far instance", RootOf(document));
  part.Set("Pointer", farInstance.At("Parts", 1));
}

KIVDocument* Open(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(path, document));
  return document;
}

void Save(KIVDocument* document) { Must(KIVDocumentServices::Save(document)); }

void Close(KIVDocument* document) { Must(KIVDocumentServices::Remove(document, 1)); }

// Checks two more things on the way: a document comes back exactly when there is no error, and
// afterwards the session no longer knows the path. The path must therefore not be open before the
// call, and a later Open starts afresh.
std::string OpenError(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  const std::string error = KeyOfError(KIVDocumentServices::Open(path, document));
  EXPECT_EQ(document != nullptr, error.empty());
  if (document) Close(document);
  EXPECT_EQ(KIVDocumentServices::GetDocumentInSession(path), nullptr);
  return error;
}

std::string SaveError(KIVDocument* document) {
  return KeyOfError(KIVDocumentServices::Save(document));
}

void RunSql(const KIVUnicodeString& path, const std::string& sql) {
  // The connection is a temporary that closes at the end of this statement, so its locks are gone
  // before the caller opens the document.
  KIVSqliteDatabase(path.ConvertToChar()).Execute(sql);
}

void GiveUpPrivileges() {
  constexpr uid_t kNobody = 65534;
  if (geteuid() == 0) {
    // For the superuser setuid replaces the saved user ID as well, so the process cannot get its
    // rights back. A failed assertion leaves only this function, not the test that called it.
    ASSERT_EQ(setuid(kNobody), 0);
  }
}

void Repeat(int rounds, const std::function<void(std::mt19937&)>& round) {
  using Clock = std::chrono::steady_clock;
  const char* const seconds = std::getenv("KIV_SOAK_SECONDS");
  // Without the variable the end is already reached, so 300 rounds use the seeds 0 to 299. With
  // the variable at 60, rounds go on until both 300 are done and 60 seconds have passed.
  const auto end = Clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
  int seed = 0;
  // HasFailure also sees failures from before the loop, in which case no round runs. Within the
  // loop it stops after the failing round, whose seed is the last one used.
  for (; (seed < rounds || Clock::now() < end) && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE("seed " + std::to_string(seed));
    std::mt19937 random(seed);
    round(random);
    KIVResetSession();
  }
  if (seconds) std::printf("%d rounds\n", seed);
}

}  // namespace file_test
