#pragma once

#include "platform/feature/KIVISpecObject.h"

/// The names of a feature's fathers and its own, root first. An empty handle gives what `nameOf`
/// says of one.
template <class NameOf>
KIVUnicodeString PrdNamePath(const KIVISpecObject_var& feature, const char* separator,
                             NameOf nameOf) {
  KIVListValKIVISpecObject_var upwards{feature};
  for (auto father = feature ? feature->GetFather() : nullptr; father;
       father = father->GetFather()) {
    upwards.Append(father);
  }
  KIVUnicodeString path;
  for (int i = upwards.Size(); i >= 1; --i) path += nameOf(upwards[i]) + (i > 1 ? separator : "");
  return path;
}
