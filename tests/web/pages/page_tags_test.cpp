/*
 * Expands tags in pages and compares the text that comes out. Expand passes a page without a path,
 * which is how text that may come from a visitor is treated; tests that need a page file give a
 * path to ExpandPageTags themselves. Values are escaped by ZvVAR and put in raw by ZvHTMLVAR, and
 * what is put in raw is searched for tags again. Variables and methods are set up through the
 * language first, while the web settings and the web process are shared globals.
 */
#include "web/pages/page_tags.h"

#include "lang/interp/run/dispatcher.h"
#include "lang/values/array_value.h"
#include "net/protocol/result_codes.h"
#include "resources/lang/child_commands.h"
#include "tests/lang/interp/run/test_methods.h"
#include "web/pages/tag_values.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

class PageTagsTest : public MethodsTest {
 protected:
  // The globals outlive a test, so each one starts from fresh settings and with fragments allowed,
  // whatever the test before has changed.
  PageTagsTest() {
    InstallPageTags();
    gWebSettings = {};
    gWebProcess->makesFragments = true;
  }
  static void SetTexts(PView name, std::initializer_list<PView> texts) {
    OwnedValue array;
    InitTextArrayValue(array);
    for (const PView text : texts) AppendTextArrayElement(array, text);
    Set(name, std::move(array));
  }
  static std::string Expand(std::string_view page) {
    std::string text(page);
    EXPECT_TRUE(ExpandPageTags(text, {}));
    return text;
  }
};

TEST_F(PageTagsTest, LeaveAllElseAsItIs) {
  // Left alone are a tag name without a space after it, ZvACTION without its slash, and closing
  // tags that have nothing open.
  for (const std::string page :
       {"", "plain <b>text</b>", "<!-- a comment --> <!--ZvVARv--> <!--ZvACTION x-->",
        "<!--ZvELSE--> <!--ZvENDIF--> <!--ZvENDLOOP-->", "[v]"})
    EXPECT_EQ(Expand(page), page);
}

TEST_F(PageTagsTest, ShowValues) {
  // The byte 1 at the front of f marks it as a fragment, which ZvVAR shows unescaped and without
  // the mark. The value of code lies beyond 2^53, and a detour through a floating-point number
  // would change its last digits.
  Run("v:=\"<a> & [b]\"\nf:=\"\x01<i>\"\nn:=1234.4\n"
      "Declare long integer(code)\ncode:=123456789012345678");
  SetTexts("a", {"x", "y", "z"});
  // Assigning a number to an array sets its current element, and that is what the tag for the bare
  // name shows.
  Run("a:=2");
  const struct {
    std::string_view page, expanded;
  } cases[] = {
      {"1<!--ZvVAR v-->2", "1&#60;a&#62; &#38; [b]2"},
      {"<!--#zvvar v-->", "&#60;a&#62; &#38; [b]"},
      {"<!--ZvHTMLVAR v-->", "<a> & [b]"},
      {"<!--ZvVAR f-->", "<i>"},
      {"<!--ZvVAR 3+4-->", "7"},
      {"<!--ZvVAR (n);# ##0-->", "1 234"},
      {"<!--ZvVAR a-->", "2"},
      {"<!--ZvVAR code-->", "123456789012345678"},
      {"<!--ZvVAR (code);### ###############-->", "123 456789012345678"},
      {"<!--ZvVAR nothing-->", ""},
  };
  for (const auto& test : cases) EXPECT_EQ(Expand(test.page), test.expanded) << test.page;
}

TEST_F(PageTagsTest, ShowFragmentsAsTextThatNoMethodHasMade) {
  gWebProcess->makesFragments = false;
  AddMethod("Note", "$0:=f");
  Run("n:=0\nf:=\"\x01<!--ZvVAR Note-->\"");
  // With fragments switched off the mark counts as plain text. It stays in front, the brackets are
  // escaped, and so the tag inside is not run, whether the text comes from a variable or a method.
  for (const std::string_view page : {"<!--ZvVAR f-->", "<!--ZvSCRIPT/Note-->"})
    EXPECT_EQ(Expand(page), "\x01&#60;!--ZvVAR Note--&#62;") << page;
}

TEST_F(PageTagsTest, ExpandWhatTagsHaveMade) {
  Run("v:=\"<!--ZvVAR w-->\"\nw:=\"x\"\nendless:=\"<!--ZvHTMLVAR endless-->\"");
  EXPECT_EQ(Expand("<!--ZvHTMLVAR v-->"), "x");
  EXPECT_EQ(Expand("<!--ZvVAR v-->"), "&#60;!--ZvVAR w--&#62;")
      << "what visitors send runs nothing";
  // A tag that yields itself would go on for ever, so expansion gives up and leaves the tag
  // standing.
  EXPECT_EQ(Expand("<!--ZvHTMLVAR endless-->"), "<!--ZvHTMLVAR endless-->");
}

// Methods put records and what visitors have typed into their texts.
TEST_F(PageTagsTest, ActInFilesAlone) {
  // It is static so that the handler can count in it without capturing anything.
  static int runs = 0;
  RegisterCommand(kRunProgramCommand, [](CommandParams&) { ++runs; });
  AddMethod("Twice", "$0:=$1+$1");
  const std::string acts = "<!--ZvVAR Run program(p)-->";
  Run("p:=\"x\"\nv:=\"" + acts + "\"");
  for (const std::string& page : {acts, std::string("<!--ZvIF Run program(p)=1-->1<!--ZvENDIF-->"),
                                  std::string("<!--ZvVAR Twice(Run program(p))-->")})
    EXPECT_TRUE(Expand(page).starts_with("&lt;!--Zv")) << page;
  // The path belongs to a file, but the command comes out of the variable v and not out of the
  // file's own text, so it must not run.
  std::string file = "<!--ZvHTMLVAR v-->";
  EXPECT_TRUE(ExpandPageTags(file, {.path = "/page.shtml"}));
  EXPECT_EQ(runs, 0);
  // Without a path a method may still be called, as long as no such command is in the expression.
  EXPECT_EQ(Expand("<!--ZvVAR Twice(\"a\")-->"), "aa");
  // Now the same tag stands in the file itself and runs once.
  EXPECT_TRUE(ExpandPageTags(file = acts, {.path = "/page.shtml"}));
  EXPECT_EQ(runs, 1);
}

TEST_F(PageTagsTest, ChooseAndRepeat) {
  Run("b:=(1=1)");
  SetTexts("a", {"x", "y", "z"});
  SetTexts("none", {});
  // In the nested case the inner ZvELSE belongs to the inner ZvIF: 1, then 3 because b#b is false,
  // then 4. A loop sets the array's current element in each round, so a{a} gives x, y and z.
  const struct {
    std::string_view page, expanded;
  } cases[] = {
      {"<!--ZvIF b-->1<!--ZvELSE-->2<!--ZvENDIF-->3", "13"},
      {"<!--ZvIF b#b-->1<!--ZvELSE -->2<!--ZvENDIF -->3", "23"},
      {"<!--ZvIF b#b-->1<!--ZvENDIF-->", ""},
      {"<!--ZvIF b-->1<!--ZvIF b#b-->2<!--ZvELSE-->3<!--ZvENDIF-->4<!--ZvENDIF-->", "134"},
      {"<!--ZvLOOP a-->(<!--ZvVAR a{a}-->)<!--ZvENDLOOP-->!", "(x)(y)(z)!"},
      {"<!--ZvLOOP none-->x<!--ZvENDLOOP-->", ""},
      {"<!--ZvLOOP a--><!--ZvIF a=2-->two<!--ZvENDIF--><!--ZvENDLOOP-->", "two"},
  };
  for (const auto& test : cases) EXPECT_EQ(Expand(test.page), test.expanded) << test.page;
}

TEST_F(PageTagsTest, SayWhatIsWrong) {
  Run("n:=1");
  // The number n is neither a condition nor an array. The others lack an ending, mix types or name
  // a file that isn't there. The text before the tag stays and the tag is shown as text.
  for (const std::string_view page :
       {"<!--ZvIF n-->x<!--ZvENDIF-->", "<!--ZvLOOP n-->x<!--ZvENDLOOP-->", "<!--ZvIF n-->x",
        "<!--ZvLOOP n-->x", "<!--ZvVAR 1+\"a\"-->", "<!--ZvVAR n", "<!--ZvINCLUDE none.htm-->"}) {
    const std::string text = Expand("<p>" + std::string(page));
    EXPECT_TRUE(text.starts_with("<p>&lt;!--Zv")) << text;
  }
  PendingRuntimeError() = ServerResult::kNotAllowed;
  EXPECT_EQ(TakeLanguageError(), "The user may not do this.");
}

TEST_F(PageTagsTest, CallMethods) {
  AddMethod("Twice", "n:=n+1\n$0:=$1+\"<\"+$1");
  Run("n:=0");
  // The method gets the rest of the address with its slash, so $1 is "/a".
  EXPECT_EQ(Expand("<!--ZvSCRIPT/Twice/a-->"), "/a&#60;/a");
  AddMethod("Fails", "n:=n+1\n$0:=1+\"a\"");
  EXPECT_TRUE(Expand("<!--ZvSCRIPT/Fails-->").starts_with("&#60;!--ZvSCRIPT/Fails--&#62; : "));
  EXPECT_TRUE(Expand("<!--ZvACTION/Nobody-->").starts_with("&#60;!--ZvACTION/Nobody--&#62; : "));
  // Fails adds to n before its error, so a second attempt would show as 3.
  EXPECT_EQ(Number("n"), 2) << "each runs once";
}

TEST_F(PageTagsTest, StandInBracketsWhenAsked) {
  gWebSettings.tagsAreComments = 0;
  Run("v:=\"[w]\"\nw:=\"x\"");
  // Brackets are tags now and comments are not. The brackets within v's value are escaped, which
  // keeps [w] from being expanded in turn.
  EXPECT_EQ(Expand("[w] [v] <!--ZvVAR w-->"), "x &#91;w&#93; <!--ZvVAR w-->");
  EXPECT_EQ(Expand("<script>a[0]</script>[w]"), "<script>a[0]</script>x");
  std::string text = "[w+w]";
  EXPECT_EQ(Expand(text), text) << "a visitor may have sent it";
  EXPECT_TRUE(ExpandPageTags(text, {.path = "/page.shtml"}));
  EXPECT_EQ(text, "xx");
}

TEST_F(PageTagsTest, NamesThatVisitorsSendRunNothing) {
  AddMethod("Bad", "ran:=1");
  const struct {
    std::string_view text;
    WebExpressionKind kind;
  } cases[] = {
      {"v", WebExpressionKind::kVariable},       {"v{2}", WebExpressionKind::kVariable},
      {"v{2}{3}", WebExpressionKind::kVariable}, {"v{w}", WebExpressionKind::kOther},
      {"v{Bad}", WebExpressionKind::kOther},     {"Bad", WebExpressionKind::kOther},
      {"v:=1", WebExpressionKind::kOther},       {"v+1", WebExpressionKind::kOther},
      {"(v)", WebExpressionKind::kOther},        {"v->", WebExpressionKind::kOther},
      {"$v", WebExpressionKind::kOther},
  };
  for (const auto& test : cases)
    EXPECT_EQ(ReadWebExpression(test.text).kind, test.kind) << test.text;
  EXPECT_EQ(ReadWebExpression("<>v").variable.scope, kInterprocessScope);
  EXPECT_EQ(Number("ran"), 0);
}

}  // namespace
}  // namespace zv
