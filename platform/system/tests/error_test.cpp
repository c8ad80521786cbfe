/*
 * Checks how an error builds its message, what survives when it is raised, and how the last error
 * is kept for a return code. Caught runs a piece of work and hands back the error it threw, so the
 * tests can inspect kind, content and reference count after the throw is over.
 */
#include <gmock/gmock.h>

#include "platform/system/KIVError.h"

namespace {

/// An error that does not override CloneSelf.
class TestRefusal final : public KIVInputError {
  KIV_CLASS(TestRefusal)

 public:
  using KIVInputError::KIVInputError;
};
KIV_DEFINE_CLASS(TestRefusal, KIVInputError, KIVImplementation)

template <class Work>
KIVError_var Caught(const Work& work) {
  // The result is empty if nothing was thrown, so callers that dereference it rely on the work
  // raising.
  try {
    work();
  } catch (const KIVThrownError& thrown) {
    EXPECT_EQ(thrown.Error()->GetNLSMessage(), thrown.what());
    return thrown.Error();
  }
  return {};
}

TEST(Error, ReadsAsItsCatalogSaysOrElseNamesAllItKnows) {
  KIVInputError known("ProductERR_888", "KIVProductErrorCatalog");
  known.SetNLSDiagnosticParams({"Pump"});
  EXPECT_THAT(known.GetNLSMessage().ConvertToChar(),
              testing::StartsWith("The component was not replaced.\nPump "));

  KIVError unknown("Key", "Nowhere");
  const KIVUnicodeString texts[] = {"a", "b"};
  unknown.SetNLSRequestParams(2, texts);
  unknown.SetNLSDiagnosticParams(1, texts);
  // Without a catalog the message lists catalog, key, request parameters and then diagnostic ones;
  // the final "a" is the single diagnostic.
  EXPECT_EQ(unknown.GetNLSMessage(), "Nowhere: Key, a, b, a");
  EXPECT_NE(KIVError(1).GetNLSMessage(), KIVError(2).GetNLSMessage());
}

TEST(Error, KeepsKindAndContentWhenRaised) {
  // The raised object is a temporary that dies during unwinding, so what is caught must outlive it
  // and keep its class.
  const KIVError_var ofLocal =
      Caught([] { KIVSaveLoadError(KIVErrorTypeWarning, "K", "C").raise(); });
  EXPECT_STREQ(ofLocal->IsA(), "KIVSaveLoadError");
  EXPECT_EQ(ofLocal->GetMsgId(), "K");
  EXPECT_EQ(ofLocal->GetInformationOnErrorType(), KIVErrorTypeWarning);

  // This class has no CloneSelf of its own, yet must not come back as its base class. A count of 1
  // shows that raising leaves no stray reference.
  const KIVError_var shared = Caught([] { KIVNew<TestRefusal>("K", "C")->raise(); });
  EXPECT_STREQ(shared->IsA(), "TestRefusal");
  EXPECT_TRUE(shared->IsAKindOf("KIVInputError"));
  EXPECT_EQ(shared->GetReferenceCount(), 1u);
}

TEST(Error, TheLastOneIsGivenOnceAndOnlyForItsCode) {
  const auto error = KIVNew<KIVInputError>("K", "C");
  EXPECT_EQ(KIVError::KIVSetLastError(error, nullptr, E_OUTOFMEMORY), E_OUTOFMEMORY);
  // Asking with another code gives nothing and leaves the error in place for the next line.
  EXPECT_FALSE(KIVError::KIVGetLastError(E_FAIL));
  EXPECT_EQ(KIVError::KIVGetLastError(E_OUTOFMEMORY), error);
  EXPECT_FALSE(KIVError::KIVGetLastError(E_OUTOFMEMORY));

  EXPECT_EQ(KIVError::GetReturn(KIVReturnError, error), E_FAIL);
  EXPECT_EQ(KIVError::GetReturn(KIVReturnSuccess), S_OK);
  // One reference is the local variable, the other the stored last error. A failure without an
  // error then clears the stored one.
  EXPECT_EQ(error->GetReferenceCount(), 2u);
  EXPECT_EQ(KIVError::GetReturn(KIVReturnFailure), E_FAIL);
  EXPECT_FALSE(KIVError::KIVGetLastError(E_FAIL));
  EXPECT_EQ(error->GetReferenceCount(), 1u);
}

}  // namespace
