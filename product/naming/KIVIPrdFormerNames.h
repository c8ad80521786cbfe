#pragma once

#include <unordered_set>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// The references in which something got a name since they were saved.
struct PrdNamesToStore {
  std::unordered_set<KIVBaseUnknown_var> references;
};

/// An object that has, or had, a name.
struct PrdNameHolder {
  KIVBaseUnknown_var object;  ///< Empty when only the stored names tell who it was, if anybody.
  std::uint64_t step = 0;     ///< The step that gave it the name; 0: an earlier one.
  bool isSaved = false;       ///< Whether closed documents may know it by this name.
  bool isPresent = false;     ///< Whether it has the name today, or had it when removed.
};

/// Who has had which name in a reference, or below a component that has replaced another.
KIV_INTERFACE(KIVIPrdFormerNames, "")
class KIVIPrdFormerNames : public virtual KIVBaseUnknown {
 public:
  /// How paths write an object that has this name today. Names are written as PrdKeyOfName makes
  /// them, here and below. For an object that gets the name now, `former` tells how they wrote it
  /// until now, and `isNew` whether it is made in the present step.
  virtual KIVUnicodeString Spell(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                                 const KIVUnicodeString& former = "", bool isNew = false) = 0;
  /// From this step on, paths write the object `now`, and no longer `before`. Answers what was
  /// noted of another one that was written `now`. After an undo, a redo passes it to TakeAgain.
  virtual PrdNameHolder Note(const KIVBaseUnknown_var& object, const KIVUnicodeString& before,
                             const KIVUnicodeString& now, std::uint64_t step) = 0;
  /// An undo brings back a removed object, which paths wrote so. Another one can have had the name
  /// meanwhile. Answers what was noted of that one, which a redo passes to TakeAgain.
  virtual PrdNameHolder GiveBack(const KIVBaseUnknown_var& object,
                                 const KIVUnicodeString& spelled) = 0;
  virtual void TakeAgain(const PrdNameHolder& other, const KIVUnicodeString& spelled) = 0;
  /// A path uses `spelled` for an object. Answers how paths write the same object today.
  virtual KIVUnicodeString Follow(const KIVUnicodeString& spelled) = 0;
  /// All names that paths can have for objects that are called otherwise today. The caller puts
  /// them into a file: that of this reference, of a copy, or of a component that takes another's
  /// place. So from now on, closed documents may know them.
  virtual std::vector<KIVUnicodeString> ListFormer() = 0;
  /// The attribute "_Renames" as it has to be today.
  virtual KIVUnicodeString Describe() = 0;
  /// Writes the attribute "_Renames" when the document is saved.
  virtual void Store() = 0;
  /// From now on, closed documents may know the names, though this document may have no file yet.
  virtual void SetKnown() = 0;
  /// How often closed documents may have got to know the names. A save that fails counts, too.
  virtual std::size_t CountKnown() = 0;
};
