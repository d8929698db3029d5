/*
 * Checks how arguments become paths, ids and answers. Parse puts a program name in front, as main
 * would get it, so the tests list only what follows.
 */
#include "app/command_line.h"

#include <grp.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <vector>

namespace zv {
namespace {

CommandLineArgs Parse(std::vector<const char*> arguments) {
  arguments.insert(arguments.begin(), "/opt/ZvClient");
  return LookUpUserAndGroup(arguments);
}

TEST(CommandLine, TakesTheFirstOfEachOption) {
  const CommandLineArgs arguments =
      Parse({"-d", "data", "-psn_0_1", "-u", "root", "-u", "base", "x"});
  // The second -u takes no value, which leaves "base" as the first free argument; "x" is ignored.
  EXPECT_EQ(arguments.dataPath, "data");
  EXPECT_EQ(arguments.userId, 0);
  EXPECT_EQ(arguments.structurePath, "base");  // the second -u counts alone

  // Only a file URL is decoded, %C3%AB to ë and %20 to a space. A plain path keeps its percent
  // signs.
  EXPECT_EQ(Parse({"file:///home/Zo%C3%AB/a%20b.zvlink"}).structurePath, "/home/Zoë/a b.zvlink");
  EXPECT_EQ(Parse({"100%25.zvlink"}).structurePath, "100%25.zvlink");
  EXPECT_EQ(Parse({"base", "-d"}).dataPath, "");
  EXPECT_EQ(Parse({"-g", "root"}).groupId, -1);
  EXPECT_EQ(Parse({"-u", "nobody here"}).unknownName, "nobody here");
}

TEST(CommandLine, AnswersQuestionsAboutItself) {
  // It starts at 1, so the first 0 must come from the call.
  int status = 1;
  const std::pair<const char*, const char*> questions[] = {{"-h", "usage: ZvClient [-h]"},
                                                           {"--help", "usage: ZvClient [-h]"},
                                                           {"--version", "ZvClient 7.0\n"}};
  for (const auto& [question, answer] : questions) {
    testing::internal::CaptureStdout();
    EXPECT_TRUE(ParseCommandLine(Parse({"base", question}), status));
    EXPECT_NE(testing::internal::GetCapturedStdout().find(answer), std::string::npos) << question;
    EXPECT_EQ(status, 0);
  }
  EXPECT_FALSE(ParseCommandLine(Parse({"base"}), status));
}

}  // namespace
}  // namespace zv
