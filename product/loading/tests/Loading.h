/*
 * Builds a small assembly on disk for the load tests and turns what a view draws into a text that
 * a test can compare. The fixture saves its files and closes all documents before the test body
 * runs, so the body decides whether to open them with the cache or without. From there a test
 * changes modes with Switch and reads the outcome from Shown, LoadedParts or KeysIn.
 */
#pragma once

// A saved machine whose parts come and go, and what a view shows of it.

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVSession.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVError.h"
#include "platform/testing/TemporaryFolder.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVRep.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVIPrdWorkMode.h"
#include "product/interfaces/KIVIProdWorkMode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

using Texts = std::vector<std::string>;

class Shown : public ShownRoot {
 public:
  using ShownRoot::ShownRoot;

  /// How many shapes are drawn from which kind of document: "2 design, 1 cache".
  std::string Shapes() const {
    int design = 0, cache = 0;
    Count(*KIVI3DGeoVisu_var(m_root)->GiveRep(), design, cache);
    return std::to_string(design) + " design, " + std::to_string(cache) + " cache";
  }

 private:
  // A rep is counted by its model object, and its children are then left out, so a shape made of
  // several reps is still one. Other bags are only passed through. With two pumps of three parts
  // and one motor, a full view has 2 * 3 + 1 = 7 shapes.
  static void Count(const KIVRep& rep, int& design, int& cache) {
    const KIVBaseUnknown* const model = rep.GetModelObject();
    if (model && model->IsAKindOf("SHAPE")) {
      ++design;
    } else if (model && (model->IsAKindOf("cgr") || model->IsAKindOf("cgrRoot"))) {
      ++cache;
    } else if (const auto* const bag = dynamic_cast<const KIV3DBagRep*>(&rep)) {
      bag->ForEachChild([&](const KIVRep& child) { Count(child, design, cache); });
    }
  }
};

template <class Errors>
Texts KeysIn() {
  const KIV_var<Errors> errors(KIVSession::GetPtrSession());
  Texts keys;
  // The errors are numbered from 1. Repeated keys stay in the result, so a test can also see that
  // something was reported once only.
  for (int i = 1; i <= errors->GetCount(); ++i) {
    keys.push_back(errors->GetError(i)->GetMsgId());
  }
  return keys;
}

inline HRESULT Switch(const KIVIProduct_var& product, const char* mode) {
  return KIVIPrdWorkMode_var(product)->ChangeWorkMode(mode);
}

inline std::string ModeOf(const KIVIProduct_var& product) {
  KIVUnicodeString mode;
  Must(KIVIProdWorkMode_var(product)->CurrentWorkMode(mode));
  return mode.ConvertToChar();
}

/// A line of two pumps and a motor; a pump has two bolts and a seal. All is saved and closed.
class Loading : public testing::Test {
 protected:
  Loading() {
    for (const TestPart* part : {&bolt, &seal, &motor}) part->AddBox(1, 2, 3);
    pump.Add(pump.Root(), bolt);
    Place(pump.Add(pump.Root(), bolt), 0, 5, 0);
    pump.Add(pump.Root(), seal);
    line.Add(line.Root(), pump);
    Place(line.Add(line.Root(), pump), 10, 0, 0);
    line.Add(line.Root(), motor);
    // Taken while the documents are open, as the text to compare a later state with.
    whole = line.Dump();
    line.Save(folder);
    CloseAllDocuments();
  }

  void Open() { TestAssembly::Open(line.Path()); }

  void OpenWithCache() {
    // The cache is on and the mode has been given the three parts before the line is opened, since
    // it is the opening that these settings are for.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
    KIVListValKIVBaseUnknown_var ids;
    for (const TestPart* part : {&bolt, &seal, &motor}) ids.Append(IdOf(part->Path()));
    Must(KIVPrdSettings::GetVisualizationMode()->Activate(ids));
    Open();
  }

  // Works from the path alone, so the document need not be open.
  static KIVIDocId_var IdOf(const KIVUnicodeString& path) {
    KIVIDocId_var id;
    Must(KIVDocEnvManager::GetEnvironment("File")->GetDocId(path, "", id));
    return id;
  }

  Texts LoadedParts() const {
    Texts names;
    // The order is fixed, so a test may compare the names in sequence.
    for (const TestPart* part : {&bolt, &seal, &motor}) {
      if (part->Document()) names.push_back(NameOf(part->Root()));
    }
    return names;
  }

  // Declared first and therefore destroyed last, after the parts and assemblies.
  TemporaryFolder folder;
  TestPart bolt{"Bolt"}, seal{"Seal"}, motor{"Motor"};
  TestAssembly pump{"Pump"}, line{"Line"};
  std::string whole;
};
