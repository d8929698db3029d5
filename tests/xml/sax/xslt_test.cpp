/*
 * Runs XSLTCommands on sources and style sheets held in strings and compares the results with
 * expected texts, or with what xsltproc makes of the same input. The fixture's Transform clears
 * the last problem, completes the sheet and runs it; Problem() then tells how that run went.
 * Sheets that need their own output settings or a place on disk go straight to fXslt.Transform,
 * after a ResetError of their own.
 */
#include "xml/sax/xslt.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

std::string Sheet(const std::string& templates) {
  return "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
         "<xsl:output method='text'/>" +
         templates + "</xsl:stylesheet>";
}

class XsltTest : public testing::Test {
 protected:
  XsltTest() { OpenTestResources(); }

  std::string Transform(const std::string& source, const std::string& templates) {
    // Else the problem of an earlier run would still be set. Parameters outlive this: n is set
    // before Transform and still counts.
    fXslt.ResetError();
    return fXslt.Transform({source}, {Sheet(templates)});
  }
  const XSLTCommands::Problem& Problem() const { return fXslt.GetProblem(); }

  XSLTCommands fXslt;
};

TEST_F(XsltTest, TurnsDocumentsIntoOthers) {
  const std::string list =
      "<xsl:template match='/'><xsl:for-each select='//p'><xsl:value-of select='.'/>"
      ",</xsl:for-each></xsl:template>";
  EXPECT_EQ(Transform("<a><p>1</p><p>Zo\u00EB</p></a>", list), "1,Zo\u00EB,");
  // The entity's text is parsed where it is used, so &lt; becomes a character instead of opening a
  // tag, and text output leaves it unescaped.
  EXPECT_EQ(Transform("<!DOCTYPE a [<!ENTITY e '&lt;x'>]><a><p>&e;</p></a>", list), "<x,");
  EXPECT_FALSE(Problem().isSet);

  const std::string shows =
      "<xsl:param name='n'>none</xsl:param><xsl:template match='/'>"
      "<xsl:value-of select='$n'/></xsl:template>";
  EXPECT_EQ(Transform("<a/>", shows), "none");
  // Values are XPath expressions: the inner quotes make a string, while 1 + 2 is computed. The
  // second call replaces the first, hence 3.
  fXslt.SetParameter("n", "'first'");
  fXslt.SetParameter("n", "1 + 2");
  EXPECT_EQ(Transform("<a/>", shows), "3");
}

// Ten style sheets, each of which needs something else of the language.
TEST_F(XsltTest, MakesWhatAnotherProcessorMakes) {
  const std::string source = TestHomeFolder() + "/source.xml", sheet = TestHomeFolder() + "/a.xsl",
                    result = TestHomeFolder() + "/result";
  // Sorted downwards, the ids give 10, 2, 1 as numbers but 2, 10, 1 as texts. The byte EB is a
  // letter only if the declared encoding is obeyed.
  std::ofstream(source)
      << "<?xml version='1.0' encoding='ISO-8859-1'?><firms>"
         "<firm id='2' kind='a'><name>Zo\xEB &amp; Co</name><sum>1234.5</sum></firm>"
         "<firm id='10' kind='b'><name>Bell</name><sum>-7</sum></firm>"
         "<!--c--><?p i?><firm id='1' kind='a'><name>abel</name><sum>0</sum></firm>"
         "</firms>";
  // Stops inside the tag of xsl:output, so that each sheet below adds its own attributes and
  // closes it.
  const std::string begins =
      "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/"
      "Transform'><xsl:output omit-xml-declaration='yes' ";
  // The template t calls itself with n from 4 down to 0, where its test fails and ends it. The
  // last sheet gives "x y", then 234, as 1.5 and 2.6 round to 2 and 3, then yes, as 1234.5 - 7 + 0
  // is 1227.5, then Infinity and -2.
  for (const char* rest :
       {"/><xsl:template match='@*|node()'><xsl:copy><xsl:apply-templates select='@*|node()'/>"
        "</xsl:copy></xsl:template>",
        "method='text'/><xsl:template match='/'><xsl:for-each select='//firm'>"
        "<xsl:sort select='@id' data-type='number' order='descending'/><xsl:number/>:"
        "<xsl:value-of select='concat(@id,name)'/>;</xsl:for-each></xsl:template>",
        "/><xsl:key name='k' match='firm' use='@kind'/><xsl:template match='/'><r><xsl:for-each "
        "select=\"//firm[generate-id()=generate-id(key('k',@kind)[1])]\"><k n='{@kind}' "
        "c=\"{count(key('k',@kind))}\"/></xsl:for-each></r></xsl:template>",
        "method='text'/><xsl:decimal-format decimal-separator=',' grouping-separator='.'/>"
        "<xsl:template match='firm'><xsl:value-of select=\"format-number(sum,'#.##0,00')\"/> "
        "</xsl:template>",
        "/><xsl:template match='/'><r><xsl:apply-templates mode='m' select='//firm'/></r>"
        "</xsl:template><xsl:template match='*' mode='m' priority='-1'><o/></xsl:template>"
        "<xsl:template match='firm[sum &gt; 0]' mode='m'><p><xsl:value-of select='position()'/></p>"
        "</xsl:template>",
        "cdata-section-elements='name'/><xsl:template match='/'><r><xsl:copy-of "
        "select='//name'/></r></xsl:template>",
        "/><xsl:template match='/'><xsl:variable name='v'><a>1</a><a>2</a></xsl:variable>"
        "<r s='{string($v)}'><xsl:call-template name='t'><xsl:with-param name='n' select='4'/>"
        "</xsl:call-template></r></xsl:template><xsl:template name='t'><xsl:param "
        "name='n'/><xsl:if "
        "test='$n'><i n='{$n}'/><xsl:call-template name='t'><xsl:with-param name='n' select='$n - "
        "1'/></xsl:call-template></xsl:if></xsl:template>",
        "encoding='ISO-8859-1'/><xsl:attribute-set name='s'><xsl:attribute name='x'>&lt;\"&#10;"
        "</xsl:attribute></xsl:attribute-set><xsl:template match='/'><xsl:element name='n:e' "
        "namespace='urn:n' use-attribute-sets='s'><xsl:value-of select='//name'/>&#x20AC;"
        "</xsl:element></xsl:template>",
        "/><xsl:template match='/'><r><xsl:comment>a-b</xsl:comment><xsl:processing-instruction "
        "name='q'>x</xsl:processing-instruction><xsl:value-of disable-output-escaping='yes' "
        "select=\"'&lt;br/>'\"/></r></xsl:template>",
        "method='text'/><xsl:template match='/'><xsl:value-of select=\"translate(normalize-space("
        "' a  b '),'ab','xy')\"/><xsl:value-of select=\"substring('12345',1.5,2.6)\"/><xsl:choose>"
        "<xsl:when test='sum(//sum)=1227.5'>yes</xsl:when><xsl:otherwise>no</xsl:otherwise>"
        "</xsl:choose><xsl:value-of select='1 div 0'/><xsl:value-of select='round(-2.5)'/>"
        "</xsl:template>"}) {
    const std::string text = begins + rest + "</xsl:stylesheet>";
    // This stream is a temporary that closes with the statement, so the sheet is written out
    // before xsltproc opens it.
    std::ofstream(sheet) << text;
    EXPECT_EQ(std::system(("xsltproc -o " + result + " " + sheet + " " + source).c_str()), 0);
    std::string expected = ReadTestFile(result);
    // xsltproc may end XML with a line feed that Transform does not write. Text results must match
    // to the last byte.
    if (text.find("method='text'") == text.npos && expected.ends_with('\n')) expected.pop_back();
    fXslt.ResetError();
    EXPECT_EQ(fXslt.Transform({ReadTestFile(source)}, {text}), expected) << rest;
  }
}

TEST_F(XsltTest, KeepsTheFirstProblem) {
  EXPECT_EQ(Transform("<a>", ""), "");
  EXPECT_TRUE(Problem().isSet);
  EXPECT_NE(Problem().text, "");
  // Here the source is well-formed and the sheet is wrong, as a lone parenthesis is no XPath
  // expression. Both failures must look alike to the caller.
  EXPECT_EQ(Transform("<a/>", "<xsl:template match='/'><xsl:value-of select='('/></xsl:template>"),
            "");
  EXPECT_TRUE(Problem().isSet);
  EXPECT_EQ(Transform("<a/>", "<xsl:template match='/'>x</xsl:template>"), "x");
  EXPECT_FALSE(Problem().isSet);
}

TEST_F(XsltTest, EndsWhatWouldNeverEnd) {
  EXPECT_EQ(
      Transform("<a/>",
                "<xsl:template match='/' name='t'><xsl:call-template name='t'/></xsl:template>"),
      "");
  EXPECT_TRUE(Problem().isSet);
  // Ten references to the entity before in each one make e6 a million times "ha", 2000000
  // characters out of a few hundred.
  std::string laughs = "<!DOCTYPE a [<!ENTITY e0 'ha'>", deep;
  for (int i = 1; i <= 6; ++i) {
    laughs += "<!ENTITY e" + std::to_string(i) + " '";
    for (int j = 0; j < 10; ++j) laughs += "&e" + std::to_string(i - 1) + ";";
    laughs += "'>";
  }
  EXPECT_EQ(Transform(laughs + "]><a>&e6;</a>", ""), "");
  EXPECT_TRUE(Problem().isSet);
  for (int i = 0; i < 5000; ++i) deep += "<a>";
  for (int i = 0; i < 5000; ++i) deep += "</a>";
  EXPECT_EQ(Transform(deep, ""), "");
  EXPECT_TRUE(Problem().isSet);
  EXPECT_EQ(Transform("<a/>", "<xsl:template match='/'>still works</xsl:template>"), "still works");
}

TEST_F(XsltTest, OnlyStyleSheetsInFilesReadFiles) {
  const std::string folder = TestHomeFolder() + "/a b";
  mkdir(folder.c_str(), 0700);
  std::ofstream(folder + "/other.xml") << "<o>other</o>";
  std::ofstream(folder + "/more.xsl") << Sheet("<xsl:template match='a'>imported</xsl:template>");
  const std::string reads = "<xsl:template match='/'><xsl:value-of select=\"document('";
  const std::string ends = "')\"/></xsl:template>";
  // No sheet.xsl is written: the text comes from the string, and path and folder tell where
  // relative names start.
  const auto fromFile = [&](const std::string& text) {
    fXslt.ResetError();
    return fXslt.Transform({"<a/>"}, {text, folder + "/sheet.xsl", folder});
  };
  EXPECT_EQ(fromFile(Sheet(reads + "other.xml" + ends)), "other");
  std::string imports = Sheet("");
  // XSLT wants imports before the other children of a sheet. This sheet has no templates, so the
  // built-in rules lead from the root to a, which the imported template matches.
  imports.insert(imports.find("<xsl:output"), "<xsl:import href='more.xsl'/>");
  EXPECT_EQ(fromFile(imports), "imported");

  // Without a path the sheet gets neither a file address nor a plain path. The file exists and was
  // read above, so the empty result means a refusal.
  EXPECT_EQ(Transform("<a/>", reads + "file://" + TestHomeFolder() + "/a%20b/other.xml" + ends),
            "");
  EXPECT_EQ(Transform("<a/>", reads + folder + "/other.xml" + ends), "");
}

}  // namespace
}  // namespace zv
