#pragma once

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/testing/SourceDir.h"
#include "platform/testing/TemporaryFolder.h"

/// The cells as an independent reader (Debian's python3-openpyxl) sees them, one a line with its
/// place and kind: "A1 s Bill", "B3 n 12". How it is printed and the widths that columns were given
/// come first: "landscape 1 x 0 pages", "each page repeats 4:4", "B holds 12".
inline std::string ReadWorkbook(const KIVUnicodeString& path) {
  const TemporaryFolder scratch;
  const std::string command = std::string("/usr/bin/python3 '") + KIV_SOURCE_DIR +
                              "/platform/testing/read_workbook.py' '" + path.ConvertToChar() +
                              "' > '" + scratch.File("cells.txt").ConvertToChar() + "'";
  EXPECT_EQ(std::system(command.c_str()), 0) << command;
  return scratch.Read("cells.txt");
}
