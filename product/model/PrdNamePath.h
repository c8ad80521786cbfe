#pragma once

#include "platform/feature/KIVISpecObject.h"

/// The names of a feature and its fathers in one text, from the root down. For an empty handle, the
/// text that `nameOf` answers for that.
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
