#pragma once

// Turns the lists and walks that interfaces hand out with `new` into plain values, and back.

#include <memory>

#include "platform/feature/KIVSpecIterator.h"

/// Takes over a new list. A null pointer becomes an empty list, so that callers can always walk the
/// result.
template <class List>
List TakeList(List* list) {
  const std::unique_ptr<List> owner(list);
  return owner ? std::move(*owner) : List();
}

/// The first element; empty for an empty list.
inline KIVBaseUnknown_var PrdFirstOf(const KIVListValKIVBaseUnknown_var& list) {
  return list.IsEmpty() ? nullptr : list[1];
}

/// Lists all that the iterator gives, and deletes the iterator, which may be null.
inline KIVListValKIVBaseUnknown_var TakeAll(KIVSpecIterator* walk) {
  const std::unique_ptr<KIVSpecIterator> owner(walk);
  KIVListValKIVBaseUnknown_var objects;
  for (KIVBaseUnknown_var next; walk && walk->Next(next) == S_OK;) objects.Append(next);
  return objects;
}

/// The list in the form in which interfaces return it: new, or null when it is empty.
template <class List>
List* NewListOrNull(List list) {
  return list.IsEmpty() ? nullptr : new List(std::move(list));
}

/// The list behind an out argument, made when it is null.
template <class List>
List& PrdListAt(List*& list) {
  if (!list) list = new List;
  return *list;
}
