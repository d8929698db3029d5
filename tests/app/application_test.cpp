/*
 * Runs the client once against a plain server, has it write its tree to a file and quit by key,
 * then checks for a clean end and for the titles of the menus in that file.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

TEST(Application, OpensADatabaseAndQuits) {
  ServerProcess server;
  const std::string tree = TestHomeFolder() + "/tree.txt";
  const ClientRun run = RunClient(server,
                                  "wait \"ZvClient\"\n"
                                  "tree " +
                                      tree +
                                      "\n"
                                      "key cmd+q\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");
  std::ifstream file(tree);
  // If the file is missing the text is empty, and each menu is reported.
  const std::string shown{std::istreambuf_iterator<char>(file), {}};
  for (const char* menu : {"File", "Edit", "Mode", "Records", "Tools", "Window"})
    EXPECT_NE(shown.find(menu), std::string::npos) << menu << " is missing in\n" << shown;
}

}  // namespace
}  // namespace zv
