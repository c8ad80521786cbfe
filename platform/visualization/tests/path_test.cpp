/*
 * Tests KIVPathElement as an ordered list of objects: growing, reversing, walking, removing and
 * searching. Things with names of one letter let a whole path be compared as a short string.
 */
#include <gtest/gtest.h>

#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/tests/Thing.h"

namespace {

std::string Names(const KIVPathElement& path) {
  std::string names;
  for (const KIVIAlias_var element : path) names += element->GetAlias().ToUtf8();
  return names;
}

TEST(KIVPathElement, GrowsAtBothEndsAndInside) {
  Thing a("a"), b("b"), c("c"), x("x"), y("y");
  KIVPathElement path(&b);
  path.AddFatherElement(&a);
  // Added through another interface, yet the leaf below is compared with the implementation: the
  // path identifies objects, not interface pointers.
  path.AddChildElement(c.Events());
  // Null adds nothing.
  path.AddChildElement(nullptr);
  // x lands just below b, which gives "abxc". y names no neighbour and lands just below the top.
  path.AddBrotherElement(&x, &b);
  path.AddBrotherElement(&y);
  EXPECT_EQ(Names(path), "aybxc");
  EXPECT_EQ(path.GetLeafElement(), c.GetImpl());

  // The copy has its own order, so reversing the path leaves it alone.
  const auto copy = KIVPathElement_var::Adopt(path.Clone());
  path.Reverse();
  EXPECT_EQ(Names(path), "cxbya");
  EXPECT_EQ(Names(*copy), "aybxc");
}

TEST(KIVPathElement, IsWalkedBothWaysAlsoWhileElementsAreRemoved) {
  Thing a("a"), b("b"), c("c");
  KIVPathElement path;
  EXPECT_EQ(path.NextChildElement(), nullptr);
  for (Thing* thing : {&a, &b, &c}) path.AddChildElement(thing);

  path.InitToLeafElement();
  for (Thing* thing : {&c, &b, &a}) EXPECT_EQ(path.NextFatherElement(), thing->GetImpl());
  EXPECT_EQ(path.NextFatherElement(), nullptr);

  path.InitToTopElement();
  // Removing the element just returned must not make the walk skip one: after a and b are gone, c
  // is next.
  path.RemoveElement(path.NextChildElement());
  path.RemoveElement(path.NextChildElement());
  EXPECT_EQ(path.NextChildElement(), c.GetImpl());
  EXPECT_EQ(Names(path), "c");
}

TEST(KIVPathElement, IsSearchedFromTheLeafUp) {
  Thing a("a"), b("b"), outside("outside");
  KIVPathElement plain, path(&a);
  path.AddChildElement(&b);
  // The leaf is a path, which has no KIVIAlias, so the search moves up and stops at b before it
  // reaches a.
  path.AddChildElement(&plain);
  EXPECT_EQ(path.FindElement(IID_KIVIAlias), b.GetImpl());
  EXPECT_EQ(path.FindElement("KIVIAlias"), b.GetImpl());
  EXPECT_EQ(path.FindElement("KIVICamera"), nullptr);
  // An object is found by identity, whichever of its interfaces is given.
  EXPECT_EQ(path.FindElement(a.Events().Get()), a.GetImpl());
  EXPECT_EQ(path.FindElement(&outside), nullptr);
}

}  // namespace
