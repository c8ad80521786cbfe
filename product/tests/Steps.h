#pragma once

// What the random user can do.

#include <span>

#include "product/tests/Workshop.h"

struct Step {
  enum Kind {
    kEdit,         ///< Runs as one command; whatever points at something goes on pointing at it.
    kRetargeting,  ///< The same, but it may take targets away or give new ones.
    kSession,      ///< Changes no document, or brings back a version that was.
  };

  const char* name;
  unsigned weight;
  Kind kind;
  /// False when it found nothing to work on, or was refused.
  bool (*run)(Workshop&);
};

/// Edits.cpp
std::span<const Step> Edits();
/// SessionSteps.cpp
std::span<const Step> SessionSteps();

/// A random one, those with more `weight` more often. Its name goes into the story of the workshop.
inline const Step& AnyOf(std::span<const Step> steps, Workshop& shop) {
  unsigned total = 0;
  for (const Step& step : steps) total += step.weight;
  const Step* step = steps.data();
  for (unsigned lot = shop.Below(total); lot >= step->weight; ++step) lot -= step->weight;
  shop.Note(step->name);
  return *step;
}

/// KIV_STEPS="3 17 18" leaves out all others.
inline bool IsWanted(int step) {
  const char* const wanted = std::getenv("KIV_STEPS");
  return !wanted || (" " + std::string(wanted) + " ").find(" " + std::to_string(step) + " ") !=
                        std::string::npos;
}
