#include "xml/sax/xslt.h"

#include <gtest/gtest.h>

#include <fstream>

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
  EXPECT_EQ(Transform("<!DOCTYPE a [<!ENTITY e '&lt;x'>]><a><p>&e;</p></a>", list), "<x,");
  EXPECT_FALSE(Problem().isSet);

  const std::string shows =
      "<xsl:param name='n'>none</xsl:param><xsl:template match='/'>"
      "<xsl:value-of select='$n'/></xsl:template>";
  EXPECT_EQ(Transform("<a/>", shows), "none");
  fXslt.SetParameter("n", "'first'");
  fXslt.SetParameter("n", "1 + 2");
  EXPECT_EQ(Transform("<a/>", shows), "3");
}

TEST_F(XsltTest, KeepsTheFirstProblem) {
  EXPECT_EQ(Transform("<a>", ""), "");
  EXPECT_TRUE(Problem().isSet);
  EXPECT_NE(Problem().text, "");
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
  const auto fromFile = [&](const std::string& text) {
    fXslt.ResetError();
    return fXslt.Transform({"<a/>"}, {text, folder + "/sheet.xsl", folder});
  };
  EXPECT_EQ(fromFile(Sheet(reads + "other.xml" + ends)), "other");
  std::string imports = Sheet("");
  imports.insert(imports.find("<xsl:output"), "<xsl:import href='more.xsl'/>");
  EXPECT_EQ(fromFile(imports), "imported");

  EXPECT_EQ(Transform("<a/>", reads + "file://" + TestHomeFolder() + "/a%20b/other.xml" + ends),
            "");
  EXPECT_EQ(Transform("<a/>", reads + folder + "/other.xml" + ends), "");
}

}  // namespace
}  // namespace zv
