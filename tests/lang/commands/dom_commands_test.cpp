/*
 * Runs the XML commands on small documents and looks at the variables, references and errors they
 * leave. An error method takes the errors, so a failing command doesn't stop the test, and both
 * ERROR and OK can be read afterwards. Most tests parse a text into `root`, move on from there by
 * references kept in variables, and compare texts or the exported XML. Others write files and read
 * them back, or compare them with what a separate tool makes of them. The references live in the
 * methods' variables, so later runs in a test rely on earlier ones.
 */
#include <sys/resource.h>

#include <csignal>
#include <cstdlib>
#include <fstream>

#include "platform/ui/ui_test.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class DomCommandsTest : public CommandsFixture {
 protected:
  // The method gets the errors that the commands report, and "ok" tells of the last one.
  DomCommandsTest() {
    // The method is empty: that it is set is enough for errors to arrive in ERROR.
    AddMethod("Take it", "");
    Run("Set error method(\"Take it\")");
  }

  static int RunAndTakeError(const std::string& source) {
    // ERROR keeps its value until the next error, so it is cleared before each run.
    Run("ERROR:=0");
    Run(source);
    // An error still pending would mean that the error method wasn't used.
    EXPECT_EQ(PendingRuntimeError(), 0) << source;
    return static_cast<int>(Number("ERROR"));
  }
  static bool Ok() { return Number("OK") == 1; }

  // Leaves the reference of the root element in `root`, where the tests go on.
  static void Parse(const std::string& xml) {
    Set("source", TextValue(xml));
    EXPECT_EQ(RunAndTakeError("root:=Parse XML BLOB(source)"), 0);
    EXPECT_TRUE(Ok());
  }
  static std::string Exported(const char* element = "root") {
    // Clearing `out` frees it from the type and the text of an earlier export.
    Run(std::string("Clear variable(out)\nout:=\"\"\nExport XML to variable(") + element + ";out)");
    std::string text = Text("out");
    // Only line ends are dropped. The blanks of the indentation stay and can be compared.
    std::erase_if(text, [](char c) { return c == '\r' || c == '\n'; });
    return text;
  }

  // Text on both sides of the children, a comment between them and a CDATA section within a text:
  // things that moving and reading must step over or keep apart.
  static constexpr const char* kFirm =
      "<Firm city='Bonn'>x<Person id='1'>Anna</Person><!--c--><Person id='2'>Bert<![CDATA[<&>]]>"
      "!</Person><Other/>y</Firm>";
};

TEST_F(DomCommandsTest, LeadFromElementToElement) {
  Parse(kFirm);
  Run("e:=First child element(root;n;t)");
  EXPECT_EQ(Text("n") + Text("t"), "PersonAnna");
  // The comment between the two people is no element and is passed over. The text around the CDATA
  // section comes back joined as \"Bert!\", and the section on its own.
  Run("e:=Next sibling element(e;n;t)\nGet element value(e;t;c)");
  EXPECT_EQ(Text("t") + Text("c"), "Bert!<&>");
  // The arrays get the attributes of the element found, here only its id.
  Run("same:=Child element by name(root;\"Person\";2;t;names;texts)\nn:=Array size(names)");
  EXPECT_EQ(Text("same"), Text("e"));
  EXPECT_EQ(Number("n"), 1);
  // The last child is Other, so the one before it is the second Person again.
  Run("e:=Last child element(root;n)\ne:=Previous sibling element(e;n;t)");
  EXPECT_EQ(Text("same"), Text("e"));
  Run("e:=Parent element(e;m)\nGet element value(e;t)");
  EXPECT_EQ(Text("m") + Text("t"), "Firmxy");
  // Names are found whatever their case.
  ExpectNumbers({{"Count child elements(root;\"Person\")", 2},
                 {"Count child elements(root;\"person\")", 2},
                 {"Count element attributes(root)", 1},
                 {"Count child elements(root;\"none\")", 0}});
  // Running out of siblings is no error, but OK is 0 and the name is emptied.
  EXPECT_EQ(RunAndTakeError("e:=Last child element(root)\ne:=Next sibling element(e;n)"), 0);
  EXPECT_FALSE(Ok());
  EXPECT_EQ(Text("n"), "");
  // The first half of a reference is the document, the second the element. With the second half at
  // zero, no element is meant.
  EXPECT_EQ(Text("e"), Text("root").substr(0, 8) + "00000000");
  for (const char* line : {"Set element value(up;\"x\")", "e:=Create element by path(up;\"x\")"}) {
    Run("up:=Parent element(root)\n" + std::string(line));
    EXPECT_FALSE(Ok()) << line << ": above the root there is only the document";
  }
  Parse("<a>one\ntwo<![CDATA[\n]]></a>");
  Run("Get element value(root;t;c)");
  EXPECT_EQ(Text("t") + Text("c"), "one\rtwo\r") << "as lines of fields end";
  Parse("<a>&lt;!--ZvVAR v--><![CDATA[<!--ZvELSE-->]]></a>");
  Run("Get element value(root;t;c)");
  EXPECT_EQ(Text("t") + Text("c"), "<!--ZvVAR v--><!--ZvELSE-->") << "as no visitor has sent it";
}

// Without a number, a step means the first element of that name, and counting starts at 1. A path
// that leads nowhere only sets OK to 0, while one that isn't well formed is an error. \"/Person\"
// finds nothing because a path begins with the root itself.
TEST_F(DomCommandsTest, FollowPaths) {
  Parse(kFirm);
  for (const auto& [path, text, error] :
       std::initializer_list<std::tuple<const char*, const char*, int>>{
           {"/Firm/Person", "Anna", 0},
           {"Firm/Person[2]", "Bert!", 0},
           {"/Firm", "xy", 0},
           {"/Firm/Person[3]", "", 0},
           {"/Person", "", 0},
           {"/Firm/Person[0]", "", 9918},
           {"/Firm//Person", "", 9918},
           {"/Firm/1", "", 9918}}) {
    EXPECT_EQ(RunAndTakeError(std::string("t:=\"old\"\ne:=Find element by path(root;\"") + path +
                              "\";t)"),
              error)
        << path;
    EXPECT_EQ(Text("t"), text) << path;
    // The text was \"old\" before, so an empty one shows that the command has cleared it.
    EXPECT_EQ(Ok(), Text("t") != "") << path;
  }
}

TEST_F(DomCommandsTest, LeaveNothingOfTheElementBefore) {
  Parse("<r a='1'><b/></r>");
  for (const std::string line :
       {"e:=Find element by path(root;\"r/x\";t;names;texts)",
        "e:=Find element by path(\"\";\"r\";t;names;texts)",
        "e:=Child element by name(root;\"x\";1;t;names;texts)",
        "Get attribute by name(root;\"x\";t)", "Get attribute by name(\"\";\"a\";t)",
        "Get attribute by index(root;2;t;n)", "Get attribute by index(\"\";1;t;n)",
        "Get element value(\"\";t;n)", "Get element name(\"\";t)",
        "Export XML to variable(\"\";t)"}) {
    SCOPED_TRACE(line);
    // Every variable gets a value first, so one that a failing command forgets is noticed.
    Run("t:=\"old\"\nn:=5\nDeclare text array(names;1)\nDeclare text array(texts;1)\n" + line);
    EXPECT_FALSE(Ok());
    EXPECT_EQ(Text("t"), "");
    // Only lines that pass n as their last argument may change it. The others must leave the 5.
    EXPECT_EQ(Number("n"), line.ends_with(";n)") ? 0 : 5);
    // The same goes for the arrays: emptied where they are passed, untouched elsewhere.
    const int32_t count = line.ends_with(";names;texts)") ? 0 : 1;
    EXPECT_EQ(Variable("names").array.count, count);
    EXPECT_EQ(Variable("texts").array.count, count);
  }
}

TEST_F(DomCommandsTest, ConvertWhatTheyHandOut) {
  Parse("<r n='12' d='2004-03-15'>2.5</r>");
  // The variables have types already, and attribute and element texts are converted to them. The
  // date is read as year, month and day.
  Run("n:=0\nd:=!01/02/2003!\nDeclare real(v)\nGet attribute by name(root;\"n\";n)\n"
      "Get attribute by index(root;1;name;d)\nGet element value(root;v)");
  EXPECT_EQ(Number("n"), 12);
  // The index doesn't follow the source: d is written after n, but is number 1.
  EXPECT_EQ(Text("name"), "d");
  EXPECT_EQ(Variable("d").date, (DateRecord{15, 3, 2004}));
  EXPECT_EQ(Number("v"), 2.5);
}

TEST_F(DomCommandsTest, SayWhatIsWrong) {
  Parse("<r a='1'><b/></r>");
  // An element of zero gives 9925 even if the document is unknown, too. With any other element,
  // the unknown document gives 9926. An unknown name and a number beyond the matches have
  // different errors, 9928 and 9929.
  for (const auto& [line, error] : std::initializer_list<std::pair<const char*, int>>{
           {"e:=First child element(\"\")", 9925},
           {"e:=First child element(\"0000FFFF00000001\")", 9926},
           {"e:=First child element(\"0000FFFF00000000\")", 9925},
           {"e:=Child element by name(root;\"x\";1)", 9928},
           {"e:=Child element by name(root;\"b\";2)", 9929},
           {"e:=Child element by name(root;\"b\";0)", 9929},
           {"e:=Child element by name(root;\"b\";1;t;names)", 9922},
           {"Get attribute by name(root;\"x\";t)", 9930},
           {"Get attribute by index(root;0;t;t)", 9931},
           {"Get attribute by index(root;2;t;t)", 9931},
           {"e:=Create XML document(\"1a\")", 9918},
           {"e:=Create XML document(\"a\";\"\";\"x\")", 9922},
           {"e:=Create element by path(root;\"b[\")", 9918},
           {"Set element attributes(root;\"\";1)", 9923},
           {"Set document declaration(root;\"none\")", 9919},
           {"Set element value(root;\"x/y\";1)", 9925},
           {"Export XML to file(\"\";\"x\")", 9927},
           {"Export XML to file(root;\"/none/x.xml\")", 45},
           {"Close XML document(\"\")", 9926}}) {
    EXPECT_EQ(RunAndTakeError(line), error) << line;
    EXPECT_FALSE(Ok()) << line;
  }
  // The name is longer than common file systems take.
  EXPECT_EQ(RunAndTakeError("Export XML to file(root;\"" + std::string(300, 'x') + "\")"), 45);
  EXPECT_FALSE(Ok());
  Run("Close XML document(root)");
  EXPECT_TRUE(Ok());
  // Closing the document ends the references into it.
  EXPECT_EQ(RunAndTakeError("e:=First child element(root)"), 9926);
}

// The path with Person[3] also creates the second Person, as `a` is the first. The star asks for a
// CDATA section, and since \"]]>\" would end it early, the text is split over two sections.
// Setting `b` to \"x\" and then to nothing leaves it as an empty element.
TEST_F(DomCommandsTest, BuildDocuments) {
  EXPECT_EQ(
      RunAndTakeError("root:=Create XML document(\"Firm\";\"\";\"city\";\"K\x9Aln\";\"n\";2)\n"
                      "a:=Create element by path(root;\"Person\";\"id\";1)\n"
                      "b:=Create element by path(root;\"/Firm/Person[3]/Name\")\n"
                      "Set element value(a;\"A & B\")\n"
                      "Set element value(root;\"Firm/Person[2]\";\"<b> ]]> c\";*)\n"
                      "Set element value(b;\"x\")\nSet element value(b;\"\")\n"
                      "Rename element(b;\"Nick\")"),
      0);
  EXPECT_TRUE(Ok());
  EXPECT_EQ(Exported(),
            "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\" ?>"
            "<Firm city=\"K\x9Aln\" n=\"2\">  <Person id=\"1\">A &amp; B</Person>"
            "  <Person><![CDATA[<b> ]]]]><![CDATA[> c]]></Person>  <Person>    <Nick/>  "
            "</Person></Firm>");
  // One element alone, and what is gone.
  Run("Remove element(a)\nn:=Count child elements(root;\"Person\")");
  EXPECT_EQ(Number("n"), 2);
  // The reference to a removed element is refused, while `b` still works.
  EXPECT_EQ(RunAndTakeError("Set element value(a;\"x\")"), 9925);
  Run("Set element value(b;\"x\")");
  // A single element is exported without the XML declaration.
  EXPECT_EQ(Exported("b"), "<Nick>x</Nick>");
  Run("Rename element(b;\"a name\")");
  // A name with a blank isn't one in XML, and the old name stays.
  EXPECT_FALSE(Ok());
  EXPECT_EQ(Exported("b"), "<Nick>x</Nick>");
  // A text beside elements gets no blanks.
  Run("e:=Create element by path(b;\"I\")\nSet element value(e;\" \")");
  EXPECT_EQ(Exported("b"), "<Nick>x<I> </I></Nick>");
}

TEST_F(DomCommandsTest, WhatTheyWriteTheyRead) {
  const std::string path = TestHomeFolder() + "/out.xml";
  // The text contains \"UTF-16\" itself, which must not be taken for the encoding when it is read.
  for (const char* encoding : {"UTF-8", "ISO-8859-1", "UTF-16"}) {
    // 1=2 is a way to write False.
    Run("root:=Create XML document(\"a\")\nSet element value(root;\"Zo\x91 UTF-16\")\n"
        "Set document declaration(root;\"" +
        std::string(encoding) + "\";1=2;1=2)");
    // As a text, a BLOB and a file.
    Run("Clear variable(t)\nt:=\"\"\nClear variable(b)\nDeclare BLOB(b)\nExport XML to "
        "variable(root;t)\n"
        "Export XML to variable(root;b)\nExport XML to file(root;\"" +
        path +
        "\")\nx:=Parse XML BLOB(t)\nGet element value(x;x)\ny:=Parse XML BLOB(b)\n"
        "Get element value(y;y)\nz:=Parse XML document(\"" +
        path + "\")\nGet element value(z;z)");
    // Even the text in a variable names the encoding in its declaration, and must be readable all
    // the same.
    EXPECT_NE(Text("t").find(encoding), std::string::npos);
    for (const char* read : {"x", "y", "z"}) EXPECT_EQ(Text(read), "Zo\x91 UTF-16") << encoding;
  }
}

TEST_F(DomCommandsTest, LoseNothingOfADocument) {
  const std::string path = TestHomeFolder() + "/in.xml", copy = TestHomeFolder() + "/out.xml";
  // Things that are easily lost: a processing instruction, a comment, namespaces declared and
  // taken back, line ends written as character references, CDATA, and blanks beside elements. The
  // stream is a temporary, so the file is complete once the statement ends.
  std::ofstream(path)
      << "<?xml version='1.0' encoding='ISO-8859-1'?><?p  i j?><!-- \xEB -->\n"
         "<n:a xmlns:n='urn:n' xmlns='urn:m' n:b='1&#10;&lt;\"' b='\xEB'>\n  <c>  x "
         "&amp; <![CDATA[<y>]]>&#13;</c>\t<d xmlns=''/><n:e>&#x20AC;</n:e>\n"
         "<p>Un<b>glaub</b>lich</p></n:a>\n";
  EXPECT_EQ(RunAndTakeError("e:=Parse XML document(\"" + path +
                            "\")\nSet document declaration(e;\"UTF-8\")\nExport XML to file(e;\"" +
                            copy + "\")"),
            0);
  // The canonical form evens out what may differ, such as the encoding or the way CDATA is
  // written, so equal files mean equal documents. This needs xmllint on the machine.
  const std::string canonical = "xmllint --c14n " + TestHomeFolder();
  EXPECT_EQ(std::system((canonical + "/in.xml >" + path + ".c14n; " + canonical + "/out.xml >" +
                         copy + ".c14n")
                            .c_str()),
            0);
  // Two empty results would be equal as well.
  EXPECT_NE(ReadTestFile(path + ".c14n"), "");
  EXPECT_EQ(ReadTestFile(copy + ".c14n"), ReadTestFile(path + ".c14n"));
}

// A method may delete afterwards what it takes for exported.
TEST_F(DomCommandsTest, TellThatTheUserWantsNoFile) {
  Run("e:=Create XML document(\"a\")");
  UiAnswer("file", "");
  // It isn't an error, so OK alone tells the method that there is no file.
  EXPECT_EQ(RunAndTakeError("Export XML to file(e;\"\")"), 0);
  EXPECT_FALSE(Ok());
}

TEST_F(DomCommandsTest, KeepTheOldFileWhenTheDiskIsFull) {
  // The file must exist before the export, as the test is about what becomes of it.
  const std::string path = TestHomeFolder() + "/old.xml";
  std::ofstream(path) << "old";
  Set("long", TextValue(std::string(30000, 'x')));
  Run("e:=Create XML document(\"a\")\nSet element value(e;long)");
  // Going beyond the limit would end the process with this signal. Ignored, it lets the write fail
  // like one on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  // 5000 bytes are far too few for the 30000 characters. Only the soft limit is lowered, so the
  // process may raise it again.
  const rlimit full{5000, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &full);
  const int error = RunAndTakeError("Export XML to file(e;\"" + path + "\")");
  const rlimit none{RLIM_INFINITY, RLIM_INFINITY};
  // The limit goes back before anything is checked, because it holds for all files that the
  // process writes.
  setrlimit(RLIMIT_FSIZE, &none);
  EXPECT_EQ(error, 45);
  EXPECT_FALSE(Ok());
  EXPECT_EQ(ReadTestFile(path), "old");
}

TEST_F(DomCommandsTest, TellWhatParsersSay) {
  Set("source", TextValue("<a>\n<b></a>"));
  EXPECT_EQ(RunAndTakeError("e:=Parse XML BLOB(source)"), 9935);
  EXPECT_FALSE(Ok());
  Run("Get last parse error(e;m;l;c)");
  // The missing end tag of b is noticed in the second line.
  EXPECT_EQ(Number("l"), 2);
  EXPECT_NE(Text("m"), "");
  // A file that isn't there is reported like one that can't be parsed, and the reference is all
  // zeros.
  EXPECT_EQ(RunAndTakeError("e:=Parse XML document(\"/none.xml\")"), 9935);
  EXPECT_EQ(Text("e"), "0000000000000000");
  // A variable without a value is no parse error, but OK is 0.
  EXPECT_EQ(RunAndTakeError("Clear variable(e)\ne:=Parse XML BLOB(nothing)"), 0);
  EXPECT_FALSE(Ok());
}

TEST_F(DomCommandsTest, ValidateAgainstAnotherType) {
  // The element's name is é in Mac Roman, so the type and the document must be converted alike for
  // the names to match.
  Set("type", TextValue("<?xml version=\"1.0\"?><!ELEMENT \x8E (b)><!ELEMENT b EMPTY>"));
  // There is no none.dtd: validation can succeed only with the type that is passed along.
  Set("good", TextValue("<!DOCTYPE \x8E SYSTEM \"none.dtd\"><\x8E><b/></\x8E>"));
  Set("bad", TextValue("<!DOCTYPE \x8E SYSTEM \"none.dtd\"><\x8E><c/></\x8E>"));
  EXPECT_EQ(RunAndTakeError("e:=Parse XML BLOB(good;1=1;type)\nGet last parse error(e;m)"), 0)
      << Text("m");
  EXPECT_EQ(RunAndTakeError("e:=Parse XML BLOB(bad;1=1;type)"), 9935);
  // Without validation, the wrong child doesn't matter.
  EXPECT_EQ(RunAndTakeError("e:=Parse XML BLOB(bad;1=2;type)"), 0);
}

}  // namespace
}  // namespace zv
