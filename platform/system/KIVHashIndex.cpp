#include "platform/system/KIVHashIndex.h"

#include <algorithm>

void KIVHashIndex::Append(std::size_t hash) {
  if (m_links.size() == m_buckets.size()) {
    m_buckets.assign(std::max<std::size_t>(8, 2 * m_buckets.size()), kNone);
    for (int position = 0; position < Size(); ++position) Chain(position);
  }
  m_links.push_back({Mix(hash), kNone});
  Chain(Size() - 1);
}

void KIVHashIndex::Remove(int position) {
  LinkTo(position) = m_links[position].next;
  if (const int last = Size() - 1; position != last) {
    LinkTo(last) = position;
    m_links[position] = m_links[last];
  }
  m_links.pop_back();
}

void KIVHashIndex::Clear() {
  m_buckets.clear();
  m_links.clear();
}

int& KIVHashIndex::LinkTo(int position) {
  int* link = &m_buckets[BucketOf(m_links[position].hash)];
  while (*link != position) link = &m_links[*link].next;
  return *link;
}

void KIVHashIndex::Chain(int position) {
  int& first = m_buckets[BucketOf(m_links[position].hash)];
  m_links[position].next = first;
  first = position;
}
