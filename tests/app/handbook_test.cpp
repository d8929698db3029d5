// The examples of the handbook do what it says.

#include <fstream>
#include <string_view>

#include "gtest/gtest.h"
#include "tests/support/server_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Each begins with its kind and the file that it stands in: "```zvt firm.zvt".
void WriteExamples(const std::string& page) {
  constexpr std::string_view kFence = "\n```";
  const std::string text = ReadTestFile(TestSourceFolder() + "/docs/" + page);
  for (size_t at = text.find(kFence); at != text.npos; at = text.find(kFence, at + 1)) {
    const size_t name = text.find(' ', at) + 1, start = text.find('\n', name) + 1;
    at = text.find(kFence, start);
    std::ofstream(TestHomeFolder() + "/" + text.substr(name, start - 1 - name))
        << text.substr(start, at + 1 - start);
  }
}

TEST(Handbook, ItsDatabaseCanBeBuiltAndServed) {
  WriteExamples("databases.md");
  ServerProcess server(ReadTestFile(TestHomeFolder() + "/firm.zvt"));
  server.Stop();
  EXPECT_NE(server.Dump().find("(1, \"Miller, Ann\", \"private\""), std::string::npos);

  // A form that the text doesn't name stays where it is, and so does what was entered.
  const std::string text = ReadTestFile(TestHomeFolder() + "/firm.zvt");
  std::ofstream(TestHomeFolder() + "/entry2.form")
      << "form \"Entry\"\nfield Amount at 1,1 60x20\nmethod <<\nRaise\n>>\n";
  server.Update(text + "form 2 \"Entry\" input from entry2.form\n");
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("form 2 \"Entry\" input"), dump.npos) << dump;
  server.Update(text);
  EXPECT_EQ(server.Dump(), dump);
  EXPECT_NE(server.DumpForm("Entry").find("\nRaise\n"), std::string::npos);
}

}  // namespace
}  // namespace zv
