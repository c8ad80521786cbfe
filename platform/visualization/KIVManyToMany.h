#pragma once

#include "platform/system/KIVSlabs.h"

/// Edges between upper and lower objects of a graph without ownership. Each object embeds one
/// KIVEdges for the edges below it and one for those above; an edge lies in two of these lists, in
/// the order in which the edges were made.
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

    Edge* First() const { return first_; }
    static Edge* Next(const Edge* edge) { return edge->next[side]; }
    int Size() const { return size_; }

    void Append(Edge* edge) {
      edge->next[side] = nullptr;
      if (first_) {
        edge->previous[side] = first_->previous[side];
        edge->previous[side]->next[side] = edge;
      } else {
        first_ = edge;
      }
      first_->previous[side] = edge;
      ++size_;
    }

    void Remove(Edge* edge) {
      Edge* const after = edge->next[side];
      (after ? after : first_)->previous[side] = edge->previous[side];
      (edge == first_ ? first_ : edge->previous[side]->next[side]) = after;
      --size_;
    }

   private:
    Edge* first_ = nullptr;
    int size_ = 0;
  };
  using Below = Edges<Down>;
  using Above = Edges<Up>;

  /// Searches the shorter list: a father with many children has children with few fathers, and a
  /// shape with many fathers has fathers with few children.
  static Edge* Find(const Upper* upper, const Below& below, const Lower* lower,
                    const Above& above) {
    if (below.Size() < above.Size()) {
      for (Edge* edge = below.First(); edge; edge = Below::Next(edge))
        if (edge->lower == lower) return edge;
    } else {
      for (Edge* edge = above.First(); edge; edge = Above::Next(edge))
        if (edge->upper == upper) return edge;
    }
    return nullptr;
  }
};
