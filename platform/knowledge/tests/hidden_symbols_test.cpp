// A program that is built with hidden symbols has copies of its own of the static variables in
// headers. Here one interface is hidden, as -fvisibility=hidden hides all.

class [[gnu::visibility("hidden")]] KIVIParmPublisher;

#include <gtest/gtest.h>

#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/testing/ScratchDocument.h"

TEST(HandleOfAHiddenInterface, IsUnderstoodByTheLibraryAlsoWhenAnOutArgumentHasFilledIt) {
  const ScratchDocument document;
  const KIVICkeParmFactory_var factory(document.Container());
  KIVIParmPublisher_var set = factory->CreateParameterSet("Set"), filled;
  const KIVICkeParm_var grade = factory->CreateString("Grade", "A");
  set->Append(KIVISpecObject_var(grade));
  filled.Out() = set.Detach();
  EXPECT_EQ(grade->RelativeName(filled), "Grade");
}
