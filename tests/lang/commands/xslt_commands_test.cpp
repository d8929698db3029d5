/*
 * Transforms XML with a style sheet, once between files and once between BLOBs, and checks the
 * messages after failures. The constructor writes the document, the sheet and an old result into
 * the home folder and leaves their paths in source, sheet and result. Each test therefore begins
 * with the same files.
 */
#include <fstream>

#include "lang/commands/argument_text.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class XsltCommandsTest : public CommandsFixture {
 protected:
  XsltCommandsTest() {
    std::ofstream(fFolder + "/a.xml") << "<a>text</a>";
    std::ofstream(fFolder + "/a.xsl")
        << "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
           "<xsl:output method='text'/></xsl:stylesheet>";
    std::ofstream(fFolder + "/old.txt") << "old";
    Run("source:=\"" + fFolder + "/a.xml\"\nsheet:=\"" + fFolder + "/a.xsl\"\nresult:=\"" +
        fFolder + "/old.txt\"");
  }
  // Initialized before the constructor's body runs, which already builds paths from it.
  const std::string fFolder = TestHomeFolder();
};

TEST_F(XsltCommandsTest, TransformFilesAndBlobs) {
  EXPECT_EQ(ErrorOf("Transform XSLT(source;sheet;result)\nGet XSLT error(t;l;c)"), 0);
  EXPECT_EQ(ReadTestFile(fFolder + "/old.txt"), "text");
  EXPECT_EQ(Text("t"), "");

  Set("a", TextValue("<a>blob</a>"));
  Set("b", TextValue(ReadTestFile(fFolder + "/a.xsl")));
  // Encoding and decoding again turns the texts into BLOBs with the same bytes, as the command
  // won't mix kinds.
  Run("Encode Base64(a)\nDecode Base64(a)\nEncode Base64(b)\nDecode Base64(b)\nDeclare BLOB(c)\n"
      "Transform XSLT(a;b;c)");
  EXPECT_EQ(ValueToText(Variable("c")), "blob");
}

TEST_F(XsltCommandsTest, SayWhatIsWrongAndKeepTheOldFile) {
  // The element is never closed, so parsing fails before there is a result.
  std::ofstream(fFolder + "/a.xml") << "<a>";
  EXPECT_EQ(ErrorOf("Transform XSLT(source;sheet;result)"), 9980);
  Run("Get XSLT error(t;l;c)");
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_NE(Text("t"), "");
  // A failed transformation must not empty or replace the earlier result.
  EXPECT_EQ(ReadTestFile(fFolder + "/old.txt"), "old");
  for (const auto& [line, text] : std::initializer_list<std::pair<const char*, const char*>>{
           {"Transform XSLT(\"/none\";sheet;result)", "Could not find input file"},
           {"Declare BLOB(blob)\nTransform XSLT(source;blob;result)",
            "Cannot mix files and blobs in this command"},
           {"n:=1\nTransform XSLT(n;n;n)", "The command was expecting blob or str variables"}}) {
    EXPECT_EQ(ErrorOf(line), 9980);
    Run("Get XSLT error(t)");
    EXPECT_EQ(Text("t"), text);
  }
}

}  // namespace
}  // namespace zv
