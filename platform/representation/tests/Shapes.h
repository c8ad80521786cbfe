/*
 * Gives a test a new shape document in a temporary folder, with one box in it, and the steps to
 * resize, save, close, reopen and draw it. `document` and `crate` are shared by these steps: SetUp
 * and Reopen fill them, and after SaveAndClose neither may be used until Reopen has run. The drawn
 * volume, 6 at first, tells a test which state of the box it sees.
 */
#pragma once

#include <gtest/gtest.h>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/testing/TemporaryFolder.h"
#include "platform/visualization/KIVRep.h"
#include "platform/visualization/KIVVisManager.h"

/// The document "Crate.KIVShape" with a box of 1 x 2 x 3, not saved yet.
class WithCrate : public testing::Test {
 protected:
  void SetUp() override {
    const double size[] = {1, 2, 3};
    ASSERT_EQ(KIVDocumentServices::New("KIVShape", document, path), S_OK);
    ASSERT_EQ(KIVShapeServices::MakeBox(ContainerOf(document), "Crate", size, crate), S_OK);
  }

  static KIVIContainer_var ContainerOf(KIVDocument* document) {
    return document->GetRootContainer("KIVIContainer");
  }

  static KIVRep* Draw(KIVBaseUnknown* object) {
    return KIVVisManager::GetVisManager()->BuildRep(KIVModelIdentificator(object));
  }

  /// The volume that the drawn triangles enclose; negative when they face inward.
  static double Volume(const KIVRep& rep) {
    double volume = 0;
    if (const auto* bag = dynamic_cast<const KIV3DBagRep*>(&rep)) {
      bag->ForEachChild([&](const KIVRep& child) { volume += Volume(child); });
      return volume;
    }
    const std::vector<float>& c = dynamic_cast<const KIV3DMeshRep&>(rep).GetCorners();
    const auto corner = [&](std::size_t i) { return KIVMathVector(c[i], c[i + 1], c[i + 2]); };
    // Nine numbers make a triangle, which spans a tetrahedron with the origin; a sixth of the
    // triple product is its signed volume. In a closed mesh the parts outside cancel. Corners
    // (1,0,0), (0,1,0), (0,0,1) add 1/6.
    for (std::size_t i = 0; i < c.size(); i += 9) {
      volume += corner(i) * (corner(i + 3) ^ corner(i + 6)) / 6;
    }
    return volume;
  }

  void Resize(double x, double y, double z) {
    const double size[] = {x, y, z};
    ASSERT_EQ(
        application.Transaction([&] { EXPECT_EQ(KIVShapeServices::ResizeBox(crate, size), S_OK); }),
        S_OK);
  }

  void SaveAndClose() {
    ASSERT_EQ(KIVDocumentServices::Save(document), S_OK);
    ASSERT_EQ(KIVDocumentServices::Remove(document, 1), S_OK);
  }

  void Reopen() {
    ASSERT_TRUE(SUCCEEDED(KIVDocumentServices::Open(path, document)));
    // The former handle belonged to the closed document, so the box is looked up again; the list
    // counts from 1.
    crate = KIVShapeServices::ListShapes(document)[1];
  }

  KIVApplication application{"test"};
  const TemporaryFolder folder;
  const KIVUnicodeString path = folder.File("Crate.KIVShape");
  KIVDocument* document = nullptr;
  KIVISpecObject_var crate;
};
