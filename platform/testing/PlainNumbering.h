#pragma once

#include <cstdint>

#include "platform/document/file/KIVFeatureBlock.h"

/// Lets records pass through the decoder and the encoder without a session.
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
