#include "forms/model/layout/user_forms.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

std::string TextOf(const UserFormDirectory& directory) {
  std::string text;
  for (const UserFormEntry& entry : directory)
    text += std::to_string(entry.id) + " " + std::string(entry.name.View()) + ";";
  return text;
}

TEST(UserForms, DirectoriesAreReadInBothOrdersOfBytes) {
  using namespace std::string_literals;
  const std::string big = "\0\0\0\1\0\0\0\2\1\2\0\5\4Mine\0\7\0\1\0"s,
                    little = "\1\0\0\0\1\0\0\0\2\1\5\0\4Mine"s;
  const UserFormDirectory directory = ReadUserFormDirectory(big);
  EXPECT_EQ(TextOf(directory), "258 Mine;7 ;");
  EXPECT_EQ(WriteUserFormDirectory(directory), big);
  EXPECT_EQ(TextOf(ReadUserFormDirectory(little)), "258 Mine;");
}

TEST(UserForms, DamagedDirectoriesNameNothingThatIsNotThere) {
  using namespace std::string_literals;
  EXPECT_EQ(TextOf(ReadUserFormDirectory("\0\0\0\1\x7F\xFF\xFF\xFF\0\1\0\5\4Mine\0\2\0\5\4Mi"s)),
            "1 Mine;");
  EXPECT_EQ(TextOf(ReadUserFormDirectory("\0\0\0\2\0\0\0\1\0\1\0\5\4Mine"s)), "");
  EXPECT_EQ(TextOf(ReadUserFormDirectory("")), "");
}

}  // namespace
}  // namespace zv
