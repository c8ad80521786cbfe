/*
 * Links input errors into a chain through m_previous. SetPreviousError and Append build the chain,
 * and GetPreviousError follows it one link at a time. Copies share the links, so an error appended
 * behind a shared multi-error shows up in both chains.
 */
#include "product/events/KIVPrdMultiError.h"

KIV_DEFINE_CLASS(KIVPrdMultiError, KIVInputError, KIVImplementation)

KIVPrdMultiError::KIVPrdMultiError(unsigned int number) : KIVInputError(number) {}

KIVPrdMultiError::KIVPrdMultiError(unsigned int number, const char* key, const char* catalog)
    : KIVInputError(number, key, catalog) {}

KIVPrdMultiError::KIVPrdMultiError(const char* key, const char* catalog)
    : KIVInputError(key, catalog) {}

KIVPrdMultiError::KIVPrdMultiError(const char* key, const char* catalog, KIVError* previous)
    : KIVInputError(key, catalog), m_previous(previous) {}

// The cast selects the KIVInputError overload; without it the constructor would delegate to
// itself.
KIVPrdMultiError::KIVPrdMultiError(KIVPrdMultiError* other)
    : KIVPrdMultiError(static_cast<KIVInputError*>(other)) {
  if (other) m_previous = other->m_previous;
}

KIVPrdMultiError::KIVPrdMultiError(KIVInputError* other)
    : KIVInputError(other ? other->GetMsgId().c_str() : nullptr,
                    other ? other->GetMsgCatalog().c_str() : nullptr) {}

// The temporary takes a reference of its own and Detach hands that to the caller, so m_previous
// keeps its own.
KIVError* KIVPrdMultiError::GetPreviousError() { return KIVError_var(m_previous).Detach(); }

void KIVPrdMultiError::SetPreviousError(KIVError* error) { m_previous = error; }

// The error must not lead back into this chain, or the next Append would loop forever.
void KIVPrdMultiError::Append(KIVError* error) {
  KIVPrdMultiError* last = this;
  while (auto* const previous = dynamic_cast<KIVPrdMultiError*>(last->m_previous.Get())) {
    last = previous;
  }
  last->m_previous = error;
}

KIVError* KIVPrdMultiError::CloneSelf() const { return new KIVPrdMultiError(*this); }

KIVPrdMultiError& KIVPrdMultiError::Setup(const char* key, int number) {
  KIVInputError::Setup(key, number);
  return *this;
}
