#pragma once

#include <cstdint>

#include "platform/document/file/KIVFeatureBlock.h"

/// Lets tests write and read the feature records of a file without a document: takes the place of
/// its tables of containers and of documents pointed at. A row's address is its number.
struct PlainNumbering final : KIVBlockEncoder::Rows, KIVBlockDecoder::Rows {
  std::uint32_t NumberOf(KIVIContainer* row) override { return std::uintptr_t(row); }
  std::uint32_t NumberOf(KIVPointedDocument* row) override { return std::uintptr_t(row); }
  KIVIContainer* ContainerAt(std::uint32_t number) override {
    return reinterpret_cast<KIVIContainer*>(std::uintptr_t{number});
  }
  KIVPointedDocument* PointedAt(std::uint32_t number) override {
    return reinterpret_cast<KIVPointedDocument*>(std::uintptr_t{number});
  }
};
