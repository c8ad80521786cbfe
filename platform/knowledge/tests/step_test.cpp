/*
 * Checks the texts by which an object names a parameter below it, such as Parameters:Pump\Size!
 * for a parameter of a component. The fixture makes products in a scratch document, and the tests
 * append parameters and sets to them or to a shape. PathTo then asks the starting object's step
 * for the path and resolves that path again, so each name is tested in both directions. The
 * publisher defined here lets a product reach the parameters of its components.
 */
#include <gmock/gmock.h>

#include "platform/knowledge/KIVCkeBasicAdapter.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "platform/testing/ScratchDocument.h"

/// Publishes the components of a product: without the library above this one, products publish
/// nothing.
class TestProductPublisher final : public KIVCkeBasicAdapter {
  KIV_CLASS(TestProductPublisher)

 public:
  KIVISpecAttrKey_var CompAttrKey() override {
    return KIVISpecAttrAccess_var(this)->GetAttrKey("_Component");
  }
};

KIV_DEFINE_CLASS(TestProductPublisher, KIVCkeBasicAdapter, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIParmPublisher, TestProductPublisher)

namespace {

struct ParameterStep : testing::Test {
  KIVISpecObject_var Product(const char* name) const {
    const KIVISpecAttrAccess_var product = document.Make("ASMPRODUCT", "ProductModel.feat", name);
    EXPECT_EQ(product->SetSpecObject(product->GetAttrKey("_RefProduct"), product), S_OK);
    return product;
  }

  // Returns the child, so that calls can be nested: a set is added to a product, and a parameter
  // to that set.
  static KIVISpecObject_var Add(const KIVIParmPublisher_var& publisher,
                                const KIVISpecObject_var& child) {
    publisher->Append(child);
    return child;
  }

  /// The path from an object to a parameter, after checking that it leads back to the parameter;
  /// empty when there is none.
  static KIVUnicodeString PathTo(const KIVBaseUnknown* parameter, const KIVBaseUnknown* from,
                                 const IID& protocol = IID_KIVITechnoLinkableParameters) {
    const KIVITechnoLinkable_var step = KIVTechnoRootExt::GetStep(from, protocol);
    KIVWChar* written = nullptr;
    // A refusal is a valid answer here and becomes the empty text that some tests expect.
    if (FAILED(step->GetPathName({}, parameter, &written))) return {};
    const KIVWideText text(written);
    KIVBaseUnknown_var found;
    // EXPECT is used because the ASSERT macros only compile in functions that return void.
    EXPECT_EQ(step->GetObject(text.get(), IID_KIVICkeParm, &found.Out()), S_OK);
    EXPECT_EQ(found, parameter);
    return text.get();
  }

  // Must stay the first member, since the factory and the product below are made from it.
  ScratchDocument document;
  const KIVICkeParmFactory_var factory = document.Container();
  const KIVISpecObject_var line = Product("Line");
};

TEST_F(ParameterStep, TellsParametersOfTheSameNameApart) {
  const KIVISpecObject_var pump = Product("Pump");
  const auto own = Add(line, factory->CreateInteger("Size", 1));
  const auto inSet =
      Add(Add(line, factory->CreateParameterSet("Set")), factory->CreateInteger("Size", 2));
  const auto ofPump = Add(pump, factory->CreateInteger("Size", 3));
  // The instance is called Pump.1, yet the path expected below contains Pump, the name of the
  // product it was made from.
  Add(line, pump->Instanciate("Pump.1", {}));

  EXPECT_EQ(PathTo(own, line), "Parameters:Size!");
  EXPECT_EQ(PathTo(inSet, line), "Parameters:Set\\Size!");
  EXPECT_EQ(PathTo(ofPump, line), "Parameters:Pump\\Size!");
  // Seen from the pump itself, the path needs no component name. The other protocol changes only
  // the word before the colon.
  EXPECT_EQ(PathTo(ofPump, pump, IID_KIVITechnoLinkableKWSets), "KWSets:Size!");
}

TEST_F(ParameterStep, AShapeDocumentNamesTheParametersOfItsShapes) {
  const KIVIContainer_var root = document->GetRootContainer("KIVIContainer");
  KIVISpecObject_var shape;
  ASSERT_EQ(KIVShapeServices::MakeShape(root, "Body", shape), S_OK);
  const auto size = Add(shape, KIVICkeParmFactory_var(root)->CreateInteger("Size", 1));
  EXPECT_EQ(PathTo(size, shape), "Parameters:Size!");
  // The document stands one level above the shape, so the shape's name comes first.
  EXPECT_EQ(PathTo(size, document.Get()), "Parameters:Body\\Size!");
}

// Four parameters or sets get no path: a second Size beside the first, a name containing the
// exclamation mark that ends a path, a parameter that was never appended, and a set instead of a
// parameter.
TEST_F(ParameterStep, NamesNothingThatItWouldNotFindAgain) {
  Add(line, factory->CreateInteger("Size", 1));
  EXPECT_EQ(PathTo(Add(line, factory->CreateInteger("Size", 2)), line), "");
  EXPECT_EQ(PathTo(Add(line, factory->CreateInteger("Stop!", 2)), line), "");
  EXPECT_EQ(PathTo(factory->CreateInteger("Unpublished", 2), line), "");
  EXPECT_EQ(PathTo(Add(line, factory->CreateParameterSet("Set")), line), "");
}

}  // namespace
