#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

/// A stored link to the object, and what it finds in session.
_SEQUENCE_octet PrdLinkTo(const KIVBaseUnknown_var& object);
KIVBaseUnknown_var PrdFindByLink(const _SEQUENCE_octet& link);

/// Somebody remembers an object for longer than its document may stay open.
template <class Interface>
class PrdLasting {
 public:
  PrdLasting() = default;
  explicit PrdLasting(const KIV_var<Interface>& object)
      : m_former(object), m_link(PrdLinkTo(object)) {}

  /// As it was found at first. It may have gone by now.
  const KIV_var<Interface>& Former() const { return m_former; }
  /// That, or what has its identity since: itself after its document was opened again, or what came
  /// back in its place. Empty when there is none. Loads nothing.
  KIV_var<Interface> Present() const {
    if (!m_former || !m_former->IsNull()) return m_former;
    return PrdFindByLink(m_link);
  }
  const _SEQUENCE_octet& Link() const { return m_link; }

 private:
  KIV_var<Interface> m_former;
  _SEQUENCE_octet m_link;
};
