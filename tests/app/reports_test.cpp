// The user makes reports of the sample's firms, and the documents are read back.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

std::string OutputOf(const std::string& command) {
  std::string output;
  FILE* const pipe = popen(command.c_str(), "r");
  char bytes[4096];
  while (const size_t count = fread(bytes, 1, sizeof bytes, pipe)) output.append(bytes, count);
  EXPECT_EQ(pclose(pipe), 0) << command;
  return output;
}

int Count(std::string_view text, std::string_view part) {
  int count = 0;
  for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
  return count;
}

class ProgramReports : public testing::Test {
 protected:
  ProgramReports() {
    const char* shots = getenv("ZV_SHOTS");
    fFolder = std::string(shots ? shots : TestHomeFolder()) + "/printed";
    std::filesystem::remove_all(fFolder);
    std::filesystem::create_directories(fFolder);
    setenv("ZV_PRINT_DIR", fFolder.c_str(), true);
  }

  std::string fFolder;
};

TEST_F(ProgramReports, TheListWithGroupsInTwoClicks) {
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
png begun.png
click obj "hl_Fields" "Kind"
click obj "b_Group"
png designer.png
click obj "b_Run"
idle 35
click obj "b_Done"
wait "Companies"
png list.png
key cmd+q
)");
  const std::string text = OutputOf("pdftotext -layout " + fFolder + "/job-001.pdf -");
  for (const char* sum : {"257,900.00", "238,000.00", "230,100.00", "726,000.00"})
    EXPECT_EQ(Count(text, sum), 1) << sum;
  EXPECT_EQ(Count(text, "Firm "), 120);
  EXPECT_EQ(Count(text, "Turnover"), Count(text, "\f")) << "headings on each page";
}

}  // namespace
}  // namespace zv
