/*
 * Gives FILETHING features a proxy factory, adds a proxy class with a stamp of its own, and tests
 * proxies that stand in one document for a feature of another. The fixture builds a user document
 * and a far document. The tests then follow a proxy from creation through named holds and undo to
 * a new process, where its target can be reached once the far document is open. There, the two
 * kinds of proxy differ in what counts as a change.
 */
#include "platform/command/KIVApplication.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/file/tests/FileTestModel.h"
#include "platform/feature/KIVSpecProxy.h"
#include "platform/feature/KIVSpecProxyFactory.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/system/KIVObject.h"

class FileThingProxyFactory final : public KIVSpecProxyFactory {
  KIV_CLASS(FileThingProxyFactory)
};
KIV_DEFINE_CLASS(FileThingProxyFactory, KIVBaseUnknown, KIVCodeExtension, "FILETHING")
KIV_TIE(KIVIProxyFactory, FileThingProxyFactory)

/// A proxy whose stamp depends only on the name of its target.
class NameProxy final : public KIVSpecProxy {
  KIV_CLASS(NameProxy)

 public:
  using KIVSpecProxy::KIVSpecProxy;
  // The UTF-8 bytes of the name are the whole stamp, so a new Count leaves the proxy in step,
  // while a rename puts it out of step until Synchronize.
  _SEQUENCE_octet ComputeTimeStampOnLinkable(const KIVILinkableObject_var& target) override {
    return KIVBytesOf(KIVISpecObject_var(target)->GetName().ToUtf8());
  }
};
KIV_DEFINE_CLASS(NameProxy, KIVSpecProxy, KIVImplementation)

class NameProxyMaker final : public KIVICreateInstance {
  KIV_CLASS(NameProxyMaker)

 public:
  // A void pointer carries no type, so the object is cast to KIVBaseUnknown first; whoever
  // receives it has to read it back as that same base.
  HRESULT CreateInstance(void** out) override {
    *out = static_cast<KIVBaseUnknown*>(new NameProxy);
    return S_OK;
  }
};
KIV_DEFINE_CLASS(NameProxyMaker, KIVBaseUnknown, KIVCodeExtension, "NameProxy")
KIV_TIE(KIVICreateInstance, NameProxyMaker)

namespace file_test {
namespace {

class Proxy : public testing::Test {
 protected:
  // S_OK stands for a proxy made by this call and S_FALSE for one that was already registered. A
  // refused call hands back a null proxy.
  KIVIProxyObject_var Create(const KIVBaseUnknown_var& target, HRESULT expected = S_OK) {
    KIVIProxyObject_var proxy;
    EXPECT_EQ(KIVSpecProxyManager::CreateProxyAndRegister(RootOf(m_user), target, proxy.Out()),
              expected);
    return proxy;
  }

  // Members are initialised in the order of declaration: the folder before the paths, the paths
  // before the documents, and m_far before the target made in it.
  const TemporaryFolder m_folder;
  const KIVUnicodeString m_userPath = m_folder.File("User.KIVProcess");
  const KIVUnicodeString m_farPath = m_folder.File("Far.KIVProcess");
  KIVDocument* const m_user = NewDocument(m_userPath);
  KIVDocument* const m_far = NewDocument(m_farPath);
  const Feature m_target = NewThing(m_far, "target");
};

TEST_F(Proxy, IsOneForEachContainerAndTargetUntilDeactivated) {
  const Feature instance = m_target->Instanciate("instance", nullptr);
  const KIVIProxyObject_var proxy = Create(m_target), ofInstance = Create(instance);
  EXPECT_NE(ofInstance, proxy);
  EXPECT_EQ(Create(m_target, S_FALSE), proxy);
  EXPECT_FALSE(Create(RootOf(m_far), E_FAIL)) << "a container has no factory";
  // Proxies are looked up by container: the target has one in m_user, but none in the container of
  // m_far.
  KIVIProxyObject_var elsewhere;
  EXPECT_EQ(IsProxyAlreadyThere(RootOf(m_far), m_target, elsewhere.Out()), E_FAIL);

  EXPECT_EQ(IsPointingAt(ofInstance, KIVILinkableObject_var(m_target)->GetName_B(0)), S_OK);
  EXPECT_EQ(IsPointingAt(proxy, KIVILinkableObject_var(instance)->GetName_B(0)), E_FAIL);

  proxy->Deactivate();
  EXPECT_EQ(proxy->IsSynchronized(), E_FAIL);
  EXPECT_EQ(proxy->Synchronize(), E_FAIL);
  // S_OK rather than S_FALSE: the deactivated proxy no longer stands for the target, so another
  // one is made.
  EXPECT_NE(Create(m_target), proxy);
}

TEST_F(Proxy, GoesWithItsLastHoldAndComesBackWithUndo) {
  KIVApplication application("test");
  const KIVIProxyObject_var proxy = Create(m_target);
  // The result is the total over all holders, so a, b and a again give 3, although each name can
  // give back just its own holds.
  EXPECT_EQ(proxy->AddRefProxy("a"), 1);
  EXPECT_EQ(proxy->AddRefProxy("b"), 2);
  EXPECT_EQ(proxy->AddRefProxy("a"), 3);
  EXPECT_EQ(proxy->ReleaseProxy("b"), 2);
  EXPECT_EQ(proxy->ReleaseProxy("b"), 2) << "nobody gives back the hold of another";
  ASSERT_EQ(application.Transaction([&] {
    EXPECT_EQ(proxy->ReleaseProxy("a"), 1);
    // The last release answers -1 instead of 0, and the proxy goes with it.
    EXPECT_EQ(proxy->ReleaseProxy("a"), -1);
  }),
            S_OK);
  EXPECT_TRUE(proxy->IsNull());

  ASSERT_EQ(m_user->Undo(), S_OK);
  EXPECT_EQ(Create(m_target, S_FALSE), proxy);
  // Undo brings back both holds of "a" that the transaction released, so one release leads from 2
  // to 1.
  EXPECT_EQ(proxy->ReleaseProxy("a"), 1);
}

TEST_F(Proxy, FollowsItsTargetByTheStampOfItsClassInAnySession) {
  Create(m_target);
  KIVIProxyObject_var made;
  // Made directly and not through the manager, so that the proxy is of class NameProxy.
  ASSERT_EQ(KIVNew<NameProxy>(m_target, RootOf(m_user), "by name")->CreateFeature(made.Out()),
            S_OK);
  Save(m_user);
  const _SEQUENCE_octet link = KIVILinkableObject_var(m_target)->GetName_B(0);

  EXPECT_TRUE(InNewProcess([&] {
    KIVDocument* const user = Open(m_userPath);
    const KIVIProxyObject_var plain(Member(user, "Proxy")), byName(Member(user, "by name"));
    // With the far document closed, the proxy still knows its link and the path, but can't judge
    // its stamp. None of these questions may load the document, as the check for nullptr shows.
    EXPECT_EQ(plain->IsTargetLoaded(), E_FAIL);
    EXPECT_EQ(plain->IsSynchronized(), E_FAIL);
    EXPECT_EQ(IsPointingAt(plain, link), S_OK);
    EXPECT_EQ(GetPointedDocId(plain)->GetIdentifier(), m_farPath);
    ASSERT_EQ(KIVDocumentServices::GetDocumentInSession(m_farPath), nullptr);

    const Feature target = Member(Open(m_farPath), "target");
    KIVISpecObject_var found;
    EXPECT_EQ(plain->GetTarget(IID_KIVISpecObject, found.OutVoid()), S_OK);
    EXPECT_EQ(found, target);
    EXPECT_EQ(plain->IsSynchronized(), S_OK);

    target.SetInteger("Count", 1);
    EXPECT_EQ(plain->IsSynchronized(), S_FALSE);
    EXPECT_EQ(byName->IsSynchronized(), S_OK);
    ASSERT_EQ(target->SetName("renamed"), S_OK);
    EXPECT_EQ(byName->IsSynchronized(), S_FALSE);
    EXPECT_EQ(byName->Synchronize(), S_OK);
    EXPECT_EQ(byName->IsSynchronized(), S_OK);
  }));
}

}  // namespace
}  // namespace file_test
