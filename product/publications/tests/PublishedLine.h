/*
 * Builds the nested assembly on which the publication tests run, and turns what they find into
 * short texts to compare. PublishingPart makes the innermost part with its three publications;
 * PublishedLine puts it into a pump, that into a unit and that into a line, and publishes two of
 * the names again one level up. The helpers look products and publications up by name when called,
 * so a test can use them again after an undo or a reopening.
 */
#pragma once

#include <gmock/gmock.h>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/testing/TestAssembly.h"

inline KIVIPrdObjectPublisher_var Publisher(const KIVIProduct_var& product) { return product; }

inline KIVBaseUnknown_var Published(const KIVIProduct_var& product, const char* name) {
  return KIVBaseUnknown_var::Adopt(Publisher(product)->GetPublishedObject(name));
}

/// "Face.3 of Bolt.1" for a connector, the name of any other feature, or "nothing".
inline std::string Describe(const KIVBaseUnknown_var& object) {
  if (const KIVIConnector_var connector = object) {
    // Calls itself for the element behind the connector, so "Face.3" comes from the last line of
    // this function and "Bolt.1" from the connectable.
    return Describe(connector->GiveReferenceObject()) + " of " +
           NameOf(connector->GiveAssociatedConnectable());
  }
  return object ? KIVISpecObject_var(object)->GetName().ConvertToChar() : "nothing";
}

inline std::string TextOf(const KIVISpecAttrAccess_var& feature, const char* attribute) {
  return feature->GetString(feature->GetAttrKey(attribute)).ConvertToChar();
}

// The result code is dropped: a failed search shows as an empty list.
inline KIVListValKIVBaseUnknown_var UsersOf(const KIVIProduct_var& product, const char* name) {
  KIVListValKIVBaseUnknown_var users;
  (void)PrdGetInverseLinks(PrdFindPublication(product, name), &users);
  return users;
}

/// A part that publishes a face as "Head", another as "Tip" and a parameter as "Length".
struct PublishingPart : TestPart {
  // The face for "Head" can be chosen, so that a test can tell a replacement from the bolt by the
  // face it finds.
  explicit PublishingPart(const char* partNumber, const char* head = "Face.3")
      : TestPart(partNumber), box(AddBox(1, 1, 1)) {
    const KIVIParmPublisher_var shape(box);
    length = KIVICkeParmFactory_var(shape->GetContainer())->CreateInteger("L", 40);
    shape->Append(length);
    EXPECT_EQ(Publisher(Root())->Publish("Head", Connector(head)), 1);
    EXPECT_EQ(Publisher(Root())->Publish("Tip", Connector("Face.4")), 1);
    EXPECT_EQ(Publisher(Root())->Publish("Length", length), 1);
  }

  KIVIConnector_var Connector(const char* face) const {
    return Root()->AddConnector(KIVShapeServices::FindElement(box, face), nullptr);
  }

  KIVISpecObject_var box;
  KIVICkeParm_var length;
};

/// Line > Unit.1 > Pump.1 > Bolt.1, each with a document. The pump publishes the bolt's "Head" as
/// "Seat" and its "Length" as "Size".
struct PublishedLine : testing::Test {
  PublishedLine() {
    const KIVIProduct_var inner = pump.Add(pump.Root(), bolt);
    unit.Add(unit.Root(), pump);
    line.Add(line.Root(), unit);
    // Publishes the publication found through the instance, not the face itself, so "Seat" stores
    // the path "Bolt.1!Head".
    EXPECT_EQ(Publisher(pump.Root())->Publish("Seat", PrdFindPublication(inner, "Head")), 1);
    EXPECT_EQ(Publisher(pump.Root())->Publish("Size", PrdFindPublication(inner, "Length")), 1);
  }

  KIVIProduct_var ShownPump() const { return line.Find("Unit.1/Pump.1"); }
  KIVISpecObject_var Seat() const { return PrdFindPublication(pump.Root(), "Seat"); }
  std::string SeatPath() const { return TextOf(Seat(), "_Etiquette"); }

  // Declared first, so the application exists before the documents below and is destroyed after
  // them.
  TestApplication application;
  const TemporaryFolder folder;
  const PublishingPart bolt{"Bolt"};
  const TestAssembly pump{"Pump"}, unit{"Unit"}, line{"Line"};
};
