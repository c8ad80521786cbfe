#pragma once

// What the random user looks at between two steps. A check that fails throws.

#include <span>

#include "product/tests/Workshop.h"

/// A publication, link, connection or input, and what it leads to at present.
struct Pointer {
  KIVBaseUnknown_var feature;
  std::string name;
  /// Each a product and, where there is one, the face seen through it.
  std::vector<std::pair<KIVIProduct_var, KIVISpecObject_var>> targets;
};

std::vector<Pointer> ListPointers(const std::vector<TestDocument>& documents,
                                  const Products& products);
inline std::vector<Pointer> ListPointers(const Workshop& shop) {
  return ListPointers(shop.OpenDocuments(), shop.AllProducts());
}

/// All that the user can see in these documents and products, as text.
std::string Describe(const std::vector<TestDocument>& documents, const Products& products);
/// The same for all that are open, and which documents are undone together.
std::string Describe(const Workshop& shop);

struct Invariant {
  const char* name;
  void (*check)(Workshop&);
};

std::span<const Invariant> Invariants();

// Two of them: each window looks as one that is opened now.

void RequireFreshTrees(Workshop& shop);
/// New windows take the place of those that are compared. So that errors can also add up, half of
/// the seeds compare only now and then.
void RequireFreshScenes(Workshop& shop);

void Require(bool holds, const std::string& what);
/// Tells the lines that differ.
void RequireEqual(const std::string& expected, const std::string& actual, const std::string& what);
