/*
 * Runs short programs of SAX commands on a real file, then compares the bytes they wrote or the
 * events they read. Opening puts the given text in the file and hands the number of its open fork
 * to the programs as the variable `doc`; closing gives back what the file holds by then. Errors go
 * to an installed error method, so tests read them from the variable `ERROR` instead of finding
 * them pending.
 */
#include <fstream>

#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class SaxCommandsTest : public CommandsFixture {
 protected:
  SaxCommandsTest() {
    AddMethod("Take it", "");
    // With this method in place a failing command leaves its number in `ERROR` and nothing
    // pending, which `RunAndTakeError` relies on and checks.
    Run("Set error method(\"Take it\")");
  }

  // Methods know it as "doc".
  void Open(const std::string& text = {}) {
    // The temporary stream truncates the file and closes at the end of this statement, so the text
    // is on disk before the fork is opened, and a second `Open` in a test starts afresh.
    std::ofstream(fPath) << text;
    FSRef item;
    HFSUniStr255 fork;
    ASSERT_EQ(FSPathMakeRef(fPath, &item), 0);
    ASSERT_EQ(FSGetDataForkName(&fork), 0);
    ASSERT_EQ(FSOpenFork(item, fork, 0, &fDocument), 0);
    Run("doc:=" + std::to_string(fDocument));
  }
  std::string Close() {
    // Closing comes before reading because it also writes the end tags of elements that are still
    // open.
    EXPECT_EQ(ErrorOf("Close document(doc)"), 0);
    return ReadTestFile(fPath);
  }
  static int RunAndTakeError(const std::string& source) {
    Run("ERROR:=0");
    Run(source);
    EXPECT_EQ(PendingRuntimeError(), 0) << source;
    return static_cast<int>(Number("ERROR"));
  }
  // What the document brings, a letter or two for each event.
  static std::string Events() {
    std::string events;
    // The limit ends the test if a reader never reports 9, the end of the document.
    while (events.size() < 200) {
      Run("e:=SAX next event(doc)");
      events += std::to_string(int(Number("e")));
      if (events.back() == '9') break;
    }
    return events;
  }

  const std::string fPath = TestHomeFolder() + "/a.xml";
  int16_t fDocument = 0;
};

TEST_F(SaxCommandsTest, WriteADocumentPieceByPiece) {
  Open();
  // `root` and `open` are left for `Close` to end. The text is given with `&amp;` already in it,
  // which must not be escaped again, and its Mac Roman 0x91 becomes a UTF-8 letter.
  EXPECT_EQ(
      RunAndTakeError("SAX open element(doc;\"root\")\nSAX open element(doc;\"child\";\"a\";1.5)\n"
                      "SAX add element value(doc;\"Zo\x91 &amp; co\")\nSAX close element(doc)\n"
                      "SAX open element(doc;\"empty\")\nSAX close element(doc)\n"
                      "SAX add comment(doc;\"c\")\nSAX open element(doc;\"open\")\n"
                      "SAX add CDATA(doc;\"<x>\")"),
      0);
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Close(),
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<root>\r\n"
            "   <child a=\"1.5\">Zo\u00EB &amp; co</child>\r\n   <empty/>\r\n<!-- c-->\r\n"
            "   <open><![CDATA[<x>]]></open>\r\n</root>\r\n");
  // Blanks beside a text would belong to it.
  Open();
  Run("SAX open element(doc;\"p\")\nSAX add element value(doc;\"Un\")\n"
      "SAX open element(doc;\"b\")\nSAX add element value(doc;\"glaub\")\n"
      "SAX close element(doc)\nSAX add element value(doc;\"lich\")");
  EXPECT_NE(Close().find("\r\n<p>Un<b>glaub</b>lich</p>\r\n"), std::string::npos);
}

TEST_F(SaxCommandsTest, WriteInTheEncodingThatTheyDeclare) {
  Open();
  // The two conditions stand for standalone, here true, and for line breaks with indents, here
  // false. Mac Roman 0x8E has a place in ISO-8859-1 and becomes 0xE9; 0xAA, the trademark sign,
  // has none and becomes a character reference.
  Run("SAX set declaration(doc;\"ISO-8859-1\";1=1;1=2)\nSAX open element(doc;\"a\")\n"
      "SAX add element value(doc;\"\x8E\xAA\")");
  EXPECT_EQ(
      Close(),
      "<?xml version=\"1.0\" encoding=\"ISO-8859-1\" standalone=\"yes\"?><a>\xE9&#x2122;</a>");
  Open();
  Run("SAX set declaration(doc;\"UTF-16\")\nSAX open element(doc;\"a\")");
  const std::string wide = Close();
  // The length is given because the text contains zero bytes. It begins with the big-endian byte
  // order mark.
  EXPECT_EQ(wide.substr(0, 6), std::string("\xFE\xFF\0<\0?", 6));
  Open(wide);
  EXPECT_EQ(Events(), "1459");
  Close();
}

TEST_F(SaxCommandsTest, AttributesComeInPairsOrArrays) {
  Open();
  Run("Append to array(n;\"a\")\nAppend to array(n;\"b\")\nAppend to array(t;\"1\")\n"
      "Append to array(t;\"2\")\nSAX open element with arrays(doc;\"x\";n;t;\"c\";3)");
  // A names array needs an array of values too. The element is opened all the same, without
  // attributes, so `w` lands inside `y`.
  EXPECT_EQ(RunAndTakeError("SAX open element with arrays(doc;\"y\";n;\"t\")"), 9917);
  Run("Declare longint array(ids;2)\nids{1}:=77\nSAX open element with arrays(doc;\"w\";n;ids)\n"
      "SAX close element(doc)");
  // The empty second name stops the list: `a` was already written and stays, while `c` is dropped.
  EXPECT_EQ(RunAndTakeError("SAX open element(doc;\"z\";\"a\";1;\"\";2;\"c\";3)"), 9923);
  EXPECT_EQ(Number("OK"), 0);
  const std::string text = Close();
  EXPECT_NE(text.find("<x a=\"1\" b=\"2\" c=\"3\">\r\n   <y>\r\n      <w a=\"77\" b=\"0\"/>"),
            text.npos)
      << text;
  EXPECT_NE(text.find("<z a=\"1\"/>"), text.npos);
}

TEST_F(SaxCommandsTest, SayWhatCantBeWritten) {
  Open();
  EXPECT_EQ(RunAndTakeError("SAX close element(doc)"), 9916);
  EXPECT_EQ(RunAndTakeError("SAX open element(doc;\"1\")"), 9918);
  // A document that has already been used refuses the declaration with 9921; the freshly opened
  // one below gets as far as the unknown encoding and answers 9919.
  EXPECT_EQ(RunAndTakeError("SAX set declaration(doc;\"UTF-8\")"), 9921);
  Close();
  Open();
  EXPECT_EQ(RunAndTakeError("SAX set declaration(doc;\"none\")"), 9919);
  EXPECT_EQ(Close(), "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n");
  // `doc` still holds the number of the closed document, so writing and reading both fail.
  EXPECT_EQ(RunAndTakeError("SAX open element(doc;\"a\")"), 9915);
  EXPECT_EQ(RunAndTakeError("e:=SAX next event(doc)"), 9915);
}

TEST_F(SaxCommandsTest, ReadADocumentEventByEvent) {
  Open(
      "<?xml version='1.0' encoding='UTF-8' standalone='yes'?><?p q?><!--c-->"
      "<x:a b='1' c='&lt;'>Zo\u00EB &amp; <![CDATA[<]]>t<e/></x:a>");
  // Each event is appended as a digit: declaration 1, instruction 3, comment 2, start tag 4, text
  // 6 and CDATA 7 make 132467. Every getter has to follow its own event directly, before the next
  // one replaces it.
  Run("a:=SAX next event(doc)\nSAX get declaration(doc;encoding;version;alone)\n"
      "a:=a*10+SAX next event(doc)\nSAX get processing instruction(doc;target;data)\n"
      "a:=a*10+SAX next event(doc)\nSAX get comment(doc;comment)\n"
      "a:=a*10+SAX next event(doc)\nSAX get element(doc;name;prefix;names;texts)\n"
      "a:=a*10+SAX next event(doc)\nSAX get element value(doc;t)\n"
      "a:=a*10+SAX next event(doc)\nSAX get CDATA(doc;cdata)\nSecond:=texts{2}");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("a"), 132467);
  EXPECT_EQ(Text("encoding") + Text("version") + Text("target") + Text("data") + Text("comment"),
            "UTF-81.0pqc");
  EXPECT_EQ(Variable("alone").type, kZvBoolean);
  EXPECT_TRUE(Variable("alone").boolean);
  EXPECT_EQ(Text("prefix") + ":" + Text("name") + Text("Second"), "x:a<");
  EXPECT_EQ(Text("t"), "Zo\x91 & ");
  EXPECT_EQ(Text("cdata"), "<");
  EXPECT_EQ(Events(), "64559");
  EXPECT_EQ(Events(), "9");
  Close();
}

TEST_F(SaxCommandsTest, TakeOnlyTheEventThatIsThere) {
  Open("<a>t</a>");
  Run("e:=SAX next event(doc)");
  // The current event is the start tag. Asking for a text fails without moving the reader, so the
  // text, 6, still comes next.
  EXPECT_EQ(RunAndTakeError("SAX get element value(doc;t)"), 9920);
  EXPECT_EQ(Events(), "659");
  Close();
}

TEST_F(SaxCommandsTest, DamagedDocumentsEnd) {
  Open("<a><b></a>");
  // The two start tags are read well; the third call meets the wrong end tag. After that the
  // document counts as ended.
  EXPECT_EQ(
      RunAndTakeError("a:=SAX next event(doc)\nb:=SAX next event(doc)\nc:=SAX next event(doc)"),
      9934);
  EXPECT_EQ(Events(), "9");
  Close();

  std::string deep;
  for (int i = 0; i < 5000; ++i) deep += "<a>";
  Open(deep);
  Run("ERROR:=0");
  // The loop can stop because the failing call itself answers 9. It counts 1000 start tags and
  // that call, so elements nest at most 1000 deep.
  Run("n:=0\nRepeat\ne:=SAX next event(doc)\nn:=n+1\nUntil (e=9)");
  EXPECT_EQ(Number("ERROR"), 9934);
  EXPECT_EQ(Number("n"), 1001);
  Close();
}

}  // namespace
}  // namespace zv
