/*
 * Packs the code of a small method and checks that its text can be read back, then feeds the
 * reader every shortened and many altered forms of the bytes.
 */
#include "design/methodeditor/method_files.h"

#include <gtest/gtest.h>

#include "design/methodeditor/edit_commands.h"
#include "lang/tokens/vocabulary.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

TEST(MethodFilesTest, ReadStoredMethodsAndRefuseDamagedOnes) {
  OpenTestResources();
  BuildCommandLists();
  AddTestTable();
  ME_Document document;
  PasteText(document, "If (a>1)\rAlert(\"Grüße\")\rEnd if");
  std::optional<std::vector<OwnedHandle>> lines = document.GetCode();
  ASSERT_TRUE(lines);
  std::string bytes;
  ASSERT_TRUE(PackMethodCode({.lines = std::move(*lines)}, bytes));
  // The stored form ends its last line too, so its text has one more \r.
  const std::string text = document.GetText(document.All()) + '\r';
  EXPECT_EQ(TextOfStoredMethod(bytes, {}), text);
  EXPECT_EQ(TextOfMethodFile(bytes), "");
  for (size_t at = 0; at < bytes.size(); ++at) {
    // A cut anywhere must give no text, not the lines before it.
    EXPECT_EQ(TextOfStoredMethod(std::string_view(bytes).substr(0, at), {}), "") << at;
    for (const char other : {'\0', '\x7F', '\xFF'}) {
      std::string altered = bytes;
      altered[at] = other;
      TextOfStoredMethod(altered, {});  // whatever it reads, the sanitizers are content
    }
  }
}

}  // namespace
}  // namespace zv
