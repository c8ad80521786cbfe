// Connectors and the contextual inputs that point at them.

#include "product/connectors/PrdConnectors.h"
#include "product/context/tests/DesignedBracket.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIObjectCacheAccess.h"
#include "product/interfaces/KIVIPrdCtxShape.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"

/// A shape that stores no data for its contexts.
class IsolatedShape final : public KIVIPrdCtxShape {
  KIV_CLASS(IsolatedShape)

 public:
  // Answers S_OK for any context number and touches nothing, so an isolation can go through on a
  // bracket that has a shape.
  HRESULT CleanContext(int) override { return S_OK; }
};
KIV_DEFINE_CLASS(IsolatedShape, KIVBaseUnknown, KIVCodeExtension, "SHAPE")
KIV_TIE(KIVIPrdCtxShape, IsolatedShape)

namespace {

using ConnectorOfAnInput = DesignedBracket;

TEST_F(ConnectorOfAnInput, TakesTheProxyWithItAndLeavesAWarning) {
  const Input input = Design(Form::Direct);
  // Reads S_OK while the input holds a cached proxy and S_FALSE once it is gone. The proxy handle
  // is local to each call, so no reference outlives the question.
  const auto proxyState = [&] {
    KIVBaseUnknown_var proxy;
    return KIVIObjectCacheAccess_var(input)->GetCachedObject(proxy, 0, 0);
  };
  ASSERT_EQ(proxyState(), S_OK);
  const KIVIConnector_var connector = line.Find("Pump.1")->GetConnector(Face("Face.1"));
  // The exception comes after the deletion, so the whole transaction fails and is rolled back. The
  // warning count must stay 0, and the same connector can be deleted for real below.
  EXPECT_TRUE(FAILED(application.Transaction([&] {
    KIVPrdPrivateServices::DeleteConnector(connector);
    throw std::runtime_error("refused");
  })));
  EXPECT_EQ(KIVGetConnectorEventDispatcher()->GetWarningMessageNumber(), 0);

  application.Do([&] { KIVPrdPrivateServices::DeleteConnector(connector); });
  EXPECT_EQ(TargetOf(input), "nothing");
  EXPECT_EQ(proxyState(), S_FALSE);
  EXPECT_EQ(KIVGetConnectorEventDispatcher()->GetWarningMessageNumber(), 1);

  // Undo has to bring back both the link and the proxy, not just the connector.
  line.Undo();
  EXPECT_EQ(TargetOf(input), "Face.1 of Line/Pump.1");
  EXPECT_EQ(proxyState(), S_OK);
}

TEST_F(ConnectorOfAnInput, IsFoundAgainInEachInstanceOfTheContext) {
  const Input input = Design(Form::Direct);
  const TestAssembly plant("Plant");
  // The input was designed inside Line itself. Asked from the instance Line.1 of the plant, the
  // answer must be the pump below that instance, Line.1/Pump.1, and not the one in the line's own
  // document.
  const KIVIProduct_var context = plant.Add(plant.Root(), line);
  const KIVIProduct_var neighbour = plant.Find("Line.1/Pump.1");

  KIVBaseUnknown_var found;
  Must(KIVPrdRealPrivateServices::FindRightConnectorForContext(input, context, found.Out()));
  EXPECT_EQ(found, neighbour->GetConnector(Face("Face.1")));
  KIVIConnectable_var product;
  KIVILinkableObject_var target;
  Must(KIVPrdRealPrivateServices::FindRightVirtualConnectorForContext(input, context, product.Out(),
                                                                      target.Out()));
  EXPECT_EQ(product, neighbour);
  EXPECT_EQ(target, Face("Face.1"));
}

TEST_F(ConnectorOfAnInput, LeadsToTheContextsThatDependOnItsProduct) {
  Design(Form::Direct);
  Design(Form::Virtual);
  KIVListValKIVBaseUnknown_var contexts;
  PrdGetAllCxtProdFromBaseProduct(line.Find("Pump.2"), contexts);
  EXPECT_THAT(contexts, testing::IsEmpty());
  PrdGetAllCxtProdFromBaseProduct(line.Find("Pump.1"), contexts);
  // The list has one entry per input and is not reduced to distinct products: two inputs of
  // Bracket.1 point at Pump.1, so Bracket.1 comes twice.
  EXPECT_THAT(contexts, testing::ElementsAre(line.Find("Bracket.1"), line.Find("Bracket.1")));

  // Contexts are numbered from 1, and a number past the last one gives an empty name.
  EXPECT_FALSE(PrdGetExternalContextName(bracket.Root(), 1).empty());
  EXPECT_TRUE(PrdGetExternalContextName(bracket.Root(), 2).empty());
  EXPECT_EQ(PrdCleanCtxData(bracket.Root(), 0), E_FAIL);  // It has no shape that could be isolated.
  EXPECT_EQ(bracket.Root()->GetContextCount(), 1);
}

TEST_F(ConnectorOfAnInput, IsLetGoByAnIsolationAndTakenAgainByItsUndo) {
  // The box and the active shape are needed here, because a bracket without a shape refuses the
  // isolation with E_FAIL.
  bracket.AddBox(1, 1, 1);
  Must(KIVIAProduct_var(bracket.Root())->ActivateDefaultShape());
  const Input input = Design(Form::Published);
  application.Do([&] { Must(PrdCleanCtxData(bracket.Root(), 0)); });
  EXPECT_EQ(bracket.Root()->GetContextCount(), 0);
  EXPECT_EQ(TargetOf(input), "nothing");

  bracket.Undo();
  // Renaming the pump after the undo shows that the input is linked again: its target follows to
  // Line/Main, which a remembered text would not.
  application.Do([&] { Must(KIVIAProduct_var(line.Find("Pump.1"))->SetName("Main")); });
  EXPECT_EQ(TargetOf(input), "Face.2 of Line/Main");
}

}  // namespace
