#pragma once

#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVStoredLinks.h"

/// Remembers an object for longer than its document may stay open.
template <class Interface>
class PrdLasting {
 public:
  PrdLasting() = default;
  explicit PrdLasting(const KIV_var<Interface>& object) : m_former(object) {
    if (const KIVILinkableObject_var linkable = object) {
      m_link = KIVLastingLink(linkable->GetName_B(0));
    }
  }

  /// The object as it was found first. It may be deleted by now.
  const KIV_var<Interface>& Former() const { return m_former; }
  /// The object as it is now: also after its document was closed and opened again, or the object
  /// that took over its identity. Empty when there is none. Loads nothing.
  KIV_var<Interface> Present() const {
    if (!m_former || !m_former->IsNull()) return m_former;
    return m_link.Find();
  }
  const KIVLastingLink& Link() const { return m_link; }

 private:
  KIV_var<Interface> m_former;
  KIVLastingLink m_link;
};
