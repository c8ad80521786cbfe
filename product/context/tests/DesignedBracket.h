/*
 * Builds the small assembly that the context tests work on, and turns products and inputs into
 * short strings, so that a test can compare whole states as text. SetUp publishes two faces of the
 * pump and puts the parts into the line. After that, Design makes an input between a component and
 * its neighbour, and Aim gives the same input another target in a chosen form. PathOf, TargetOf
 * and ContextOf read the result back.
 */
#pragma once

#include <gmock/gmock.h>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/testing/ScopedEnv.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/testing/TestAssembly.h"

using Input = KIVIPrdContextInput_var;

/// How an input stores its target.
enum class Form { Published, Virtual, Direct };

// Climbs from father to father until a product has none. Bracket.1 in Line.1 of a plant gives
// "Plant/Line.1/Bracket.1", and a root gives its name alone.
inline std::string PathOf(const KIVIProduct_var& product) {
  const KIVIProduct_var father = product->GetFatherProduct();
  return (father ? PathOf(father) + "/" : "") + NameOf(product);
}

/// "Face.2 of Line/Pump.1", or "nothing".
inline std::string TargetOf(const Input& input) {
  KIVBaseUnknown_var object;
  if (FAILED(input->GetObject(object.Out()))) return "nothing";
  const KIVIConnector_var connector(object);
  // The connector may refer to no face; then "?" stands for the name, and the product is still
  // printed.
  const KIVISpecObject_var face(connector->GiveReferenceObject());
  return std::string(face ? face->GetName().ConvertToChar() : "?") + " of " +
         PathOf(connector->GiveAssociatedConnectable());
}

/// "Line/Bracket.1", or "none".
inline std::string ContextOf(const Input& input) {
  KIVIProduct_var context;
  return SUCCEEDED(input->GetContext(context.Out())) ? PathOf(context) : "none";
}

inline std::vector<Input> InputsOf(const KIVIProduct_var& product, int index) {
  // The result of the call is ignored, so a failure that adds nothing to the list shows as an
  // empty vector.
  KIVListValKIVBaseUnknown_var inputs, *list = &inputs;
  (void)product->GetObjectsFromContext(index, list);
  return std::vector<Input>(inputs.begin(), inputs.end());
}

/// A line with Bracket.1, Pump.1 and Pump.2. The pump, a box, publishes Face.2 as "Flange" and
/// Face.4 as "Foot".
struct DesignedBracket : testing::Test {
  void SetUp() override {
    // Face searches the box, so the box has to exist before the faces are published.
    box = pump.AddBox(1, 1, 1);
    for (const auto& [name, face] : {std::pair("Flange", "Face.2"), {"Foot", "Face.4"}}) {
      ASSERT_EQ(Pump()->Publish(name, pump.Root()->AddConnector(Face(face), nullptr)), 1);
    }
    line.Add(line.Root(), bracket);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
  }

  KIVIPrdObjectPublisher_var Pump() const { return pump.Root(); }
  KIVILinkableObject_var Face(const char* name) const {
    return KIVShapeServices::FindElement(box, name);
  }

  /// An input of the context's reference on the neighbour's "Flange".
  Input Design(const KIVIProduct_var& context, const KIVIProduct_var& neighbour) const {
    const auto flange = KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject("Flange"));
    // The path names the designed component first, and its neighbour second.
    KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(context->GetReferenceProduct())
             ->CreateInput(&path, flange, input.Out()));
    return input;
  }

  /// An input of Bracket.1 on Pump.1: on Face.2 when it is published, else on Face.1.
  Input Design(Form form) const {
    const Input input = Design(line.Find("Bracket.1"), line.Find("Pump.1"));
    // The input is made on "Flange" in any case; for the other two forms the same input is then
    // moved to Face.1.
    if (form != Form::Published) Aim(input, form, "Pump.1", "Face.1");
    return input;
  }

  // A virtual input is given the face and the product separately. A direct one gets a connector
  // that is first made on the product.
  void Aim(const Input& input, Form form, const char* neighbour, const char* face) const {
    const KIVIProduct_var product = line.Find(neighbour);
    Must(form == Form::Virtual ? KIVPrdInputAdapter_var(input)->SetObject(
                                     Face(face).Get(), KIVIConnectable_var(product).Get())
                               : input->SetObject(product->AddConnector(Face(face), nullptr)));
  }

  // Members are destroyed in reverse order, so the line and the parts go before the folder and the
  // application.
  TestApplication application;
  const TemporaryFolder folder;
  const TestPart bracket{"Bracket"}, pump{"Pump"};
  const TestAssembly line{"Line"};
  KIVISpecObject_var box;
};
