#pragma once

#include "platform/system/KIVSlabs.h"

/// A graph of upper and lower objects, which it doesn't own. Each object has a Below, the list of
/// its edges down, and an Above, the list of its edges up. An edge lies in the Below of its upper
/// object and in the Above of its lower one, both in the order in which the edges were made.
template <class Upper, class Lower>
class KIVManyToMany {
  enum Side { Down, Up };

 public:
  struct Edge : KIVSlabAllocated {
    Edge(Upper* from, Lower* to) : upper(from), lower(to) {}

    Upper* upper;
    Lower* lower;
    Edge* previous[2] = {};  // rings: the first edge's previous is the last
    Edge* next[2] = {};      // null after the last
  };

  template <Side side>
  class Edges {
   public:
    Edges() = default;
    Edges(const Edges&) = delete;
    Edges& operator=(const Edges&) = delete;

    Edge* First() const { return m_first; }
    static Edge* Next(const Edge* edge) { return edge->next[side]; }

    void Append(Edge* edge) {
      edge->next[side] = nullptr;
      if (m_first) {
        edge->previous[side] = m_first->previous[side];
        edge->previous[side]->next[side] = edge;
      } else {
        m_first = edge;
      }
      m_first->previous[side] = edge;
    }

    void Remove(Edge* edge) {
      Edge* const after = edge->next[side];
      (after ? after : m_first)->previous[side] = edge->previous[side];
      (edge == m_first ? m_first : edge->previous[side]->next[side]) = after;
    }

   private:
    Edge* m_first = nullptr;
  };
  using Below = Edges<Down>;
  using Above = Edges<Up>;

  /// Finds the edge between two objects. It searches both lists at once, so the shorter one sets
  /// the cost: a father with many children has children with few fathers, and a shape with many
  /// fathers has fathers with few children.
  static Edge* Find(const Upper* upper, const Below& below, const Lower* lower,
                    const Above& above) {
    for (Edge *down = below.First(), *up = above.First(); down && up;
         down = Below::Next(down), up = Above::Next(up)) {
      if (down->lower == lower) return down;
      if (up->upper == upper) return up;
    }
    return nullptr;
  }
};
