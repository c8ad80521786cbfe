#pragma once

#include <gmock/gmock.h>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/testing/TestAssembly.h"

/// A line of two pumps with a bolt each, and a link whose paths start at the line.
struct PathFixture : testing::Test {
  PathFixture() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
    link = NewLink();
  }

  KIVISpecObject_var NewLink() const {
    return KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
  }

  KIVILinkableObject_var Face(const char* name) const {
    return KIVShapeServices::FindElement(box, name);
  }

  void Reopen() {
    line.Reopen(folder);
    link = line.Container()->ListMembersHere("KIVIPrdLink")[1];
  }

  /// The steps from the bolt to one of its faces, without the closing mark.
  std::string StepsTo(const char* face) const {
    KIVUnicodeString name;
    Must(bolt.Root()->GetDefaultRepName(name));
    return std::string("ProdToRep:") + name.ConvertToChar() + "!RepToShape:Shape!Geometry:" + face;
  }

  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
  KIVISpecObject_var link;
};
