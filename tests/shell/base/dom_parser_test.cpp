/*
 * Feeds the parser small documents and looks at the text and the problem that come out. One part
 * checks that entities, defaults and nesting can't blow a document up beyond the limits. The other
 * checks which external parts are read: those in the folders named in the settings, judged by
 * where a file really lies. Both go through one helper, which turns a parse into a plain outcome.
 */
#include "shell/base/dom_parser.h"

#include <gtest/gtest.h>

#include <fstream>
#include <xercesc/dom/DOM.hpp>

#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

struct Outcome {
  std::string text;  // of the document element; "none": there is none
  std::string problem;
  bool isBeyondLimits = false;
};

Outcome Read(const XmlInput& input, DomParser::Settings settings = {}) {
  Outcome outcome{"none"};
  DomParser parser(std::move(settings), [&](const XmlProblem& problem) {
    // Warnings leave no trace in the outcome, so an empty problem means that there was no error.
    if (problem.severity == XmlProblem::kWarning) return true;
    outcome.problem = Utf8(problem.message) + "@" + std::to_string(problem.line);
    outcome.isBeyondLimits = problem.isBeyondLimits;
    return false;
  });
  xercesc::DOMDocument* document = parser.Parse(input);
  if (document && document->getDocumentElement())
    outcome.text = Utf8(VText(document->getDocumentElement()->getTextContent()));
  return outcome;
}

std::string Repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

// Entities of ten others each, ten to the power of `depth` in all.
std::string Nested(const std::string& kind, const std::string& reference, int depth) {
  // Parameter entities need their percent sign written as a character reference within a value,
  // because the internal subset allows no such reference inside a declaration. It becomes a real
  // one when the entity is expanded.
  std::string text = "<!ENTITY " + kind + "e0 'ha'>";
  for (int i = 1; i <= depth; ++i)
    text += "<!ENTITY " + kind + "e" + std::to_string(i) + " '" +
            Repeated(reference + "e" + std::to_string(i - 1) + ";", 10) + "'>";
  return text;
}

TEST(DomParserTest, SmallDocumentsDontGrowWithoutBounds) {
  const std::string big = std::string(1 << 20, 'x');
  const std::string bigEntity = "<!DOCTYPE a [<!ENTITY b '" + big + "'>]><a";
  // At depth 6, a few hundred characters stand for a million times "ha".
  const std::string document = "<!DOCTYPE a [" + Nested("", "&", 6) + "]><a";
  for (const auto& [name, text] : std::initializer_list<std::pair<const char*, std::string>>{
           {"nested entities", document + ">&e6;</a>"},
           {"in an attribute", document + " x='&e6;'/>"},
           {"a big entity", bigEntity + ">" + Repeated("&b;", 2000) + "</a>"},
           {"in an attribute", bigEntity + " x='" + Repeated("&b;", 2000) + "'/>"},
           {"defaults", "<!DOCTYPE a [<!ATTLIST b x CDATA '" + big + "'>]><a>" +
                            Repeated("<b/>", 2000) + "</a>"},
           {"in the document type", "<!DOCTYPE a [" + Nested("% ", "&#37;", 9) + "%e9;]><a/>"},
           {"levels", Repeated("<a>", 5000) + Repeated("</a>", 5000)},
       }) {
    // The added text may reach 8 MB. The big entity alone has 1 MB and is used 2000 times, which
    // would make about 2 GB.
    EXPECT_NE(Read({text}, {.limits = {.addedText = 8 << 20}}).problem, "") << name;
  }
  // 1000 levels are the most that pass by default. Elements side by side don't count as levels, so
  // 100000 of them are fine.
  EXPECT_TRUE(Read({Repeated("<a>\n", 1001) + Repeated("</a>", 1001)}).isBeyondLimits);
  EXPECT_EQ(Read({Repeated("<a>", 1000) + Repeated("</a>", 1000)}).problem, "");
  EXPECT_EQ(Read({"<a>" + Repeated("<b/>x", 100000) + "</a>"}).text.size(), 100000u);
}

class ExternalPartsTest : public testing::Test {
 protected:
  static std::string Write(const std::string& name, const std::string& text) {
    const std::string path = TestHomeFolder() + "/" + name;
    // Fails without harm when the folder is there already. The first file written makes it, before
    // the part that lies in it is written.
    mkdir((TestHomeFolder() + "/docs").c_str(), 0700);
    std::ofstream(path) << text;
    return path;
  }
  const std::string fSecret = Write("secret", "hidden");
  const std::string fPart = Write("docs/part 1", "part");
  const std::string fPath = TestHomeFolder() + "/docs/a.xml";
  const DomParser::Settings fNear{.folders = {TestHomeFolder() + "/docs"}};

  // The brackets tell an entity that was left out, "[]", from a document that wasn't read at all,
  // "none".
  static std::string Using(const std::string& id) {
    return "<!DOCTYPE a [<!ENTITY e SYSTEM '" + id + "'>]><a>[&e;]</a>";
  }
};

TEST_F(ExternalPartsTest, ComeFromTheFolderOfTheDocumentOnly) {
  for (const std::string& id :
       {std::string("part 1"), fPart, "file://" + TestHomeFolder() + "/docs/part%201",
        std::string("../docs/part 1")}) {
    // The same file by relative path, full path, URL with an escaped space, and by way of the
    // parent folder.
    EXPECT_EQ(Read({Using(id), fPath}, fNear).text, "[part]") << id;
    // Without folders in the settings no part is read, not even one beside the document.
    EXPECT_EQ(Read({Using(id), fPath}).text, "[]") << id;
  }
  for (const std::string& id :
       {fSecret, "file://" + fSecret, std::string("../secret"), std::string("/etc/passwd"),
        std::string("http://localhost:1/x"), std::string("none"), std::string("")})
    EXPECT_EQ(Read({Using(id), fPath}, fNear).text, "[]") << id;
  // The link lies in the permitted folder but leads out of it; what counts is where it leads.
  ASSERT_EQ(symlink(fSecret.c_str(), (TestHomeFolder() + "/docs/link").c_str()), 0);
  EXPECT_EQ(Read({Using("link"), fPath}, fNear).text, "[]");
}

TEST_F(ExternalPartsTest, AnotherDocumentTypeCanStandForTheOwn) {
  Write("docs/b.mod", "<!ELEMENT b EMPTY>");
  DomParser::Settings settings = fNear;
  settings.validates = true;
  // The module is found from the path given with the type, not through none.dtd, which doesn't
  // exist and isn't needed.
  settings.documentType = {"<!ELEMENT a (b)><!ENTITY % m SYSTEM 'b.mod'>%m;",
                           TestHomeFolder() + "/docs/a.dtd"};
  EXPECT_EQ(Read({"<!DOCTYPE a SYSTEM 'none.dtd'><a><b/></a>", fPath}, settings).problem, "");
  EXPECT_NE(Read({"<!DOCTYPE a SYSTEM 'none.dtd'><a><c/></a>", fPath}, settings).problem, "");
  // Only for the type: other parts stay what they are.
  EXPECT_EQ(Read({"<!DOCTYPE a SYSTEM 'x.dtd' [<!ENTITY e SYSTEM 'part 1'><!ELEMENT a (#PCDATA)>]>"
                  "<a>&e;</a>",
                  fPath},
                 fNear)
                .text,
            "part");

  // The declaration names another encoding than the text has. If it were followed, the two bytes
  // of the letter would become two characters and the element would not match its declaration.
  const std::string text = "<?xml version='1.0' encoding='ISO-8859-1'?><!ELEMENT \u00E9 EMPTY>";
  settings.documentType = {text, "", true};
  EXPECT_EQ(Read({"<!DOCTYPE \u00E9 SYSTEM 'x'><\u00E9/>"}, settings).problem, "");
}

}  // namespace
}  // namespace zv
