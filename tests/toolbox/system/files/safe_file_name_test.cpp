/*
 * Checks that SafeFileName replaces separators and control characters, adds to ".." and never
 * returns an empty name.
 */
#include "toolbox/system/files/safe_file_name.h"

#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

TEST(SafeFileName, IsOnePlainComponent) {
  const struct {
    const char *name, *safe;
  } cases[] = {{"Sales 2004", "Sales 2004"}, {"a:b/../c\n", "a_b_.._c_"}, {"..", ".._"}, {"", "_"}};
  for (const auto& c : cases) EXPECT_EQ(Utf8(SafeFileName(Text(c.name))), c.safe);

  const std::string longName(300, 'x');
  // The names differ only in character 301, past the limit of 255, so plain cutting would make
  // them equal.
  const std::string a = Utf8(SafeFileName(Text((longName + "a").c_str()))),
                    b = Utf8(SafeFileName(Text((longName + "b").c_str())));
  EXPECT_EQ(a.size(), 255u);
  EXPECT_NE(a, b);
}

}  // namespace
}  // namespace zv
