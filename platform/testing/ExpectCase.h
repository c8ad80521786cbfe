#pragma once

#include <gtest/gtest.h>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVFiles.h"
#include "platform/testing/SourceDir.h"

/// Compares the text with a file of the checkout ("product/bom/tests/cases/bill.txt"). With
/// KIV_RENEW=1 it is written there first.
inline void ExpectCase(const std::string& text, const std::string& file) {
  const std::string path = std::string(KIV_SOURCE_DIR) + "/" + file;
  if (KIVGetEnv("KIV_RENEW")) (void)KIVWriteFile(path, text);
  EXPECT_EQ(text, KIVReadFile(path)) << file;
}
