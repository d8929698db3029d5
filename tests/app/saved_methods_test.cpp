/*
 * Saves method code through a running server and loads it back by its id, comparing the tokens of
 * each line and the right edge of the editor window. The same object is saved twice, so a new
 * method and a changed one pass through the same comparison.
 */
#include "lang/interp/run/method_code.h"
#include "lang/tokens/line_tokenizer.h"
#include "tests/app/program_fixture.h"

namespace zv {
namespace {

constexpr char kDatabase[] =
    "database \"Methods\"\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"ID\" longint unique\n";

void AddLine(MethodCode& code, std::string_view text) {
  code.lines.push_back(NewTokenStream());
  TokenizeLine({}, code.lines.back().get(), text);
}

void ExpectStored(const MethodCode& code) {
  const LoadedMethod loaded = LoadMethodCode(code.id);
  ASSERT_TRUE(loaded.code) << loaded.error;
  // This has to end the function on a mismatch, since the loop below uses one index for both
  // lists.
  ASSERT_EQ(loaded.code->lines.size(), code.lines.size());
  for (size_t i = 0; i < code.lines.size(); ++i) {
    EXPECT_TRUE(
        std::ranges::equal(TokensOf(loaded.code->lines[i].get()), TokensOf(code.lines[i].get())));
  }
  EXPECT_EQ(loaded.code->editorWindow.right, code.editorWindow.right);
}

using SavedMethodsTest = ProgramTest;

TEST_F(SavedMethodsTest, ComeBackAsTheyWere) {
  const ServerProcess server(kDatabase);
  RunApplication(server, [] {
    const auto code = MakeCounted<MethodCode>();
    AddLine(*code, "a:=\"text\"");
    ASSERT_EQ(SaveMethodCode(*code), 0);
    const int16_t id = code->id;
    ExpectStored(*code);

    AddLine(*code, "b:=Length(a)+1");
    code->editorWindow.right = 400;
    ASSERT_EQ(SaveMethodCode(*code), 0);
    // The second save must replace the stored method under the id it already has.
    EXPECT_EQ(code->id, id);
    ExpectStored(*code);
  });
  EXPECT_TRUE(gOpened);
}

}  // namespace
}  // namespace zv
