#pragma once

#include <vector>

#include "platform/document/KIVIAlias.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/visualization/KIVIModelEvents.h"

KIV_DECLARE(Thing)

/// A model without documents: one with children is drawn as a bag, one without as a triangle.
class Thing final : public KIVIAlias {
  KIV_CLASS(Thing)

 public:
  explicit Thing(const char* name, std::vector<Thing*> children = {})
      : name(name), children(std::move(children)) {}

  void SetAlias(const KIVUnicodeString& alias) override { name = alias; }
  KIVUnicodeString GetAlias() override { return name; }
  KIVIModelEvents_var Events() { return this; }

  KIVUnicodeString name;
  std::vector<Thing*> children;
  KIVMathTransformation position;
  int builds = 0;
};
