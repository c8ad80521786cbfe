#pragma once

#include <utility>

/// Owns a reference on an object, as a handle does, in half the memory: for members of objects of
/// which there are millions. It makes no query, T must be complete, and `->` does not test for
/// null.
template <class T>
class KIVPin {
 public:
  KIVPin() = default;
  explicit KIVPin(T* object) : m_object(object) {
    if (m_object) m_object->AddRef();
  }
  KIVPin(const KIVPin& other) : KIVPin(other.m_object) {}
  KIVPin(KIVPin&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
  KIVPin& operator=(KIVPin other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }
  KIVPin& operator=(T* object) { return *this = KIVPin(object); }
  ~KIVPin() {
    if (m_object) m_object->Release();
  }

  T* Get() const { return m_object; }
  T* operator->() const { return m_object; }
  operator T*() const { return m_object; }

 private:
  T* m_object = nullptr;
};
