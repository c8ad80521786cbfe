#pragma once

#include <cstdint>
#include <string>

/// Outcome of an operation. Negative codes are failures; dropping one is a compiler warning.
enum [[nodiscard]] HRESULT : std::int32_t{
    S_OK = 0,
    S_FALSE = 1,  ///< No failure, but nothing was done, or nothing is there.
    E_NOTIMPL = int(0x80004001),
    E_NOINTERFACE = int(0x80004002),
    E_POINTER = int(0x80004003),
    E_FAIL = int(0x80004005),
    E_PENDING = int(0x8000000A),
    E_UNEXPECTED = int(0x8000FFFF),
    E_OUTOFMEMORY = int(0x8007000E),
    E_INVALIDARG = int(0x80070057)};

constexpr bool SUCCEEDED(HRESULT code) { return code >= 0; }
constexpr bool FAILED(HRESULT code) { return code < 0; }

/// Identifier of an interface. All zero matches nothing.
struct IID {
  unsigned char bytes[16];

  constexpr bool operator==(const IID&) const = default;
};
using GUID = IID;

/// One UTF-16 unit.
using KIVWChar = char16_t;

/// Narrow text in UTF-8: names of classes, catalogs, editors. Never make one from a null pointer.
using KIVString = std::string;
