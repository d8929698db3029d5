// Documents that the real program prints: its dialogs accept by themselves, and all go into a
// folder of the case's own, as others print meanwhile.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "tests/support/command_output.h"
#include "tests/support/test_places.h"

namespace zv {

class PrintedDocuments : public testing::Test {
 protected:
  PrintedDocuments() {
    const char* shots = getenv("ZV_SHOTS");
    fFolder = std::string(shots ? shots : TestHomeFolder()) + "/printed/" +
              testing::UnitTest::GetInstance()->current_test_info()->name();
    std::filesystem::remove_all(fFolder);
    std::filesystem::create_directories(fFolder);
    setenv("ZV_PRINT_DIR", fFolder.c_str(), true);
  }

  // "job-001" is the first one.
  std::string Text(const std::string& job) const {
    return OutputOf("pdftotext -layout " + fFolder + "/" + job + ".pdf -");
  }

  std::string fFolder;
};

}  // namespace zv
