/*
 * Checks preferences kept as an XML document whose values are reached by paths. Values, lists and
 * records are set and read back, often through the written text and a second object, so that the
 * document itself is tested and not just what is in memory. Further tests parse damaged or
 * oversized documents. The last ones work on a file, which is loaded before it is changed and
 * saved.
 */
#include "shell/base/xml_prefs.h"

#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

std::string Written(VXmlPrefs& prefs) {
  // The bytes are those of the last serializing, so this has to come first.
  prefs.Serialize(false);
  return std::string(prefs.GetBytes());
}
std::string TextAt(const VXmlPrefs& prefs, const char* path) {
  VText text;
  // Keeps an element that is missing, "none", apart from one that is empty.
  return prefs.GetString(path, text) ? Utf8(text) : "none";
}

TEST(XmlPrefsTest, FindsValuesByPath) {
  VXmlPrefs prefs("/reserved/prefs");
  EXPECT_EQ(TextAt(prefs, "/Root/A"), "none");
  EXPECT_TRUE(prefs.SetString("/Root/A/B", Text("caf\u00E9")));
  // Setting the third item makes the two before it as well, so the first one reads as empty and
  // not as missing.
  EXPECT_TRUE(prefs.SetString("/Root/Item[3]", Text("third")));
  // The first value has fixed the root, and a document can have only one. The next path fails
  // because an XML name can't begin with a digit.
  EXPECT_FALSE(prefs.SetString("/Other/A", Text("x")));
  EXPECT_FALSE(prefs.SetString("/Root/1bad", Text("x")));
  EXPECT_FALSE(prefs.SetString("", Text("x")));

  VXmlPrefs read;
  ASSERT_TRUE(read.Parse(Written(prefs)));
  for (const char* path : {"/Root/A/B", "Root/A/B", "/Root/A/B/"})
    EXPECT_EQ(TextAt(read, path), "caf\u00E9") << path;
  // The element has only a child, and the child's text is not taken for its own.
  EXPECT_EQ(TextAt(read, "/Root/A"), "");
  EXPECT_EQ(TextAt(read, "/Root/Item"), "");
  EXPECT_EQ(TextAt(read, "/Root/Item[3]"), "third");
  for (const char* path : {"/Root/Item[4]", "/root/A", "/Root/B", ""})
    EXPECT_EQ(TextAt(read, path), "none") << path;
}

TEST(XmlPrefsTest, ReadsNumbersAndSwitches) {
  OpenTestResources();  // how times are written
  VXmlPrefs prefs;
  ASSERT_TRUE(prefs.Parse("<R><T>tRUE</T><F>False</F><X>yes</X><N>-12</N><E/></R>"));
  bool on = false;
  EXPECT_TRUE(prefs.GetBoolean("/R/T", on) && on);
  EXPECT_TRUE(prefs.GetBoolean("/R/F", on) && !on);
  // A word that is neither true nor false is refused and leaves the variable as it was.
  EXPECT_FALSE(prefs.GetBoolean("/R/X", on) || on);
  int32_t number = 5;
  EXPECT_TRUE(prefs.GetLong("/R/N", number));
  EXPECT_EQ(number, -12);
  // An empty element counts as 0, while a missing one is a failure.
  EXPECT_TRUE(prefs.GetLong("/R/E", number));
  EXPECT_EQ(number, 0);
  EXPECT_FALSE(prefs.GetLong("/R/None", number));

  EXPECT_TRUE(prefs.SetBoolean("/R/T", true));
  EXPECT_EQ(TextAt(prefs, "/R/T"), "True");
  EXPECT_TRUE(prefs.SetTimeValue("/R/Time", VHour(3723)));
  // 3723 seconds are 1 hour, 2 minutes and 3 seconds; the date part stays zero.
  EXPECT_EQ(TextAt(prefs, "/R/Time"), "0000-00-00T01:02:03");
}

TEST(XmlPrefsTest, ListsHaveACountAndItems) {
  OpenTestResources();
  VXmlPrefs prefs;
  VArrayDate dates;
  dates.AppendDate({5, 7, 2004});
  // An empty date still takes a place in the list, so two come back.
  dates.AppendDate({});
  VArrayHour times;
  times.AppendTime(3723);
  VArrayLong numbers;
  EXPECT_TRUE(prefs.SetDate("/R/Dates", dates) && prefs.SetTime("/R/Times", times) &&
              prefs.SetLongList("/R/None", numbers));
  EXPECT_EQ(TextAt(prefs, "/R/Dates/Item1"), "2004-07-05T00:00:00");

  VArrayDate readDates;
  VArrayHour readTimes;
  EXPECT_TRUE(prefs.GetDate("/R/Dates", readDates) && prefs.GetTime("/R/Times", readTimes));
  ASSERT_EQ(readDates.GetCount(), 2);
  EXPECT_EQ(readDates.GetDate(1), (DateRecord{5, 7, 2004}));
  EXPECT_EQ(readTimes.GetTime(1), 3723);
  // The list is filled first to show that reading an empty one clears it.
  numbers.AppendLong(1);
  EXPECT_TRUE(prefs.GetLongList("/R/None", numbers));
  EXPECT_EQ(numbers.GetCount(), 0);

  // The count promises three items but there is one. Reading fails, yet keeps the item it found.
  ASSERT_TRUE(prefs.Parse("<R><L><ItemsCount>3</ItemsCount><Item1>a</Item1></L></R>"));
  VArrayString texts;
  EXPECT_FALSE(prefs.GetStringList("/R/L", texts));
  EXPECT_EQ(texts.GetCount(), 1);
}

class Pair final : public VXmlComplexNode {
 public:
  Pair(const char* first = "", const char* second = "")
      : VXmlComplexNode("Pair", 2), fFields{VText(first), VText(second)} {}
  // Reading starts from a sample record and asks it for a new one for each element found.
  std::unique_ptr<VXmlComplexNode> NewNode() const override { return std::make_unique<Pair>(); }
  bool GetFieldName(int32_t field, VString& name) const override {
    name.FromCString(field == 1 ? "First" : "Second");
    return true;
  }
  bool GetFieldValue(int32_t field, VString& value) const override {
    // Fields count from 1, the array from 0.
    value = fFields[field - 1];
    return true;
  }
  bool SetFieldValue(int32_t field, const VString& value) override {
    fFields[field - 1] = value;
    return true;
  }

 private:
  VText fFields[2];
};

TEST(XmlPrefsTest, RecordsTakeOneElementEach) {
  VXmlPrefs prefs;
  XmlRecords records;
  records.push_back(std::make_unique<Pair>("a", "b"));
  records.push_back(std::make_unique<Pair>("c", ""));
  prefs.WriteComplexNodes("/R/Pairs", records);
  EXPECT_EQ(TextAt(prefs, "/R/Pairs/Pair[2]/First"), "c");

  XmlRecords read;
  EXPECT_TRUE(prefs.ReadComplexNodes("/R/Pairs", Pair(), read));
  ASSERT_EQ(read.size(), 2u);
  VText value;
  read[0]->GetFieldValue(2, value);
  EXPECT_TRUE(value.EqualsCString("b"));
  EXPECT_FALSE(prefs.ReadComplexNodes("/R/None", Pair(), read));
}

TEST(XmlPrefsTest, ACommentHidesNoValue) {
  VXmlPrefs prefs;
  ASSERT_TRUE(prefs.Parse("<R><A>old<!--x-->er</A></R>"));
  EXPECT_TRUE(prefs.SetComment("/R/A", Text("note")));
  // The comment splits the text in two, and the value is the part before it. Setting a value
  // replaces both parts, so "er" doesn't stay behind.
  EXPECT_EQ(TextAt(prefs, "/R/A"), "old");
  EXPECT_TRUE(prefs.SetString("/R/A", Text("new")));
  EXPECT_NE(Written(prefs).find("<A><!--note-->new</A>"), std::string::npos);
  EXPECT_TRUE(prefs.SetString("/R/A", Text("bell\a")));  // XML has no place for it
  VXmlPrefs read;
  EXPECT_TRUE(read.Parse(Written(prefs)));
  EXPECT_EQ(TextAt(read, "/R/A"), "bell");
}

TEST(XmlPrefsTest, SelectsAndAppendsNodes) {
  VXmlPrefs prefs;
  ASSERT_TRUE(prefs.Parse("<!--first--><R><A/></R>"));
  xercesc::DOMNode* a = prefs.SelectNodes(nullptr, "/R/A", false, false);
  ASSERT_TRUE(a);
  // A path may begin with the name of the node it starts from; that path and the empty one both
  // give the node itself.
  EXPECT_EQ(prefs.SelectNodes(a, "A", false, false), a);
  EXPECT_EQ(prefs.SelectNodes(a, "", false, false), a);
  // The first switch alone creates nothing. With both on, a new node is added even where one of
  // that name exists, so a second A follows the first.
  EXPECT_EQ(prefs.SelectNodes(a, "B", true, false), nullptr);
  EXPECT_NE(prefs.SelectNodes(nullptr, "/R/A", true, true), a);
  EXPECT_TRUE(prefs.SelectNodes(a, "B", true, true));
  EXPECT_NE(Written(prefs).find("<R><A><B/></A><A/></R>"), std::string::npos);
}

TEST(XmlPrefsTest, SaysWhatIsWrongWithADocument) {
  VXmlPrefs prefs;
  EXPECT_FALSE(prefs.Parse("<R>\n<A></R>"));
  EXPECT_TRUE(Utf8(prefs.GetErrorText()).ends_with("[line: 2, column: 6]"))
      << Utf8(prefs.GetErrorText());
  // A failed parse leaves no part of the document behind.
  EXPECT_EQ(TextAt(prefs, "/R"), "none");
  EXPECT_TRUE(prefs.Parse(""));
}

TEST(XmlPrefsTest, DocumentsReachNothingOutsideAndStayInBounds) {
  VXmlPrefs prefs;
  const std::string secret = TestHomeFolder() + "/secret";
  std::ofstream(secret) << "hidden";
  prefs.Parse("<!DOCTYPE R [<!ENTITY e SYSTEM \"file://" + secret + "\">]><R><A>x&e;</A></R>");
  EXPECT_EQ(TextAt(prefs, "/R/A").find("hidden"), std::string::npos);
  // A document type that can't be found is no error; the document is read without it.
  EXPECT_TRUE(prefs.Parse("<!DOCTYPE R SYSTEM \"file:///no/such.dtd\"><R><A>x</A></R>"));

  std::string laughs = "<!DOCTYPE R [<!ENTITY a0 \"ha\">";
  // Each entity holds ten of the one before, so a9 would stand for a billion times "ha".
  for (int i = 1; i < 10; ++i) {
    laughs += "<!ENTITY a" + std::to_string(i) + " \"";
    for (int j = 0; j < 10; ++j) laughs += "&a" + std::to_string(i - 1) + ";";
    laughs += "\">";
  }
  EXPECT_FALSE(prefs.Parse(laughs + "]><R>&a9;</R>"));

  const auto nested = [](int levels) {
    std::string text;
    for (int i = 0; i < levels; ++i) text += "<R>";
    for (int i = 0; i < levels; ++i) text += "</R>";
    return text;
  };
  EXPECT_TRUE(prefs.Parse(nested(900)));
  EXPECT_FALSE(prefs.Parse(nested(100000)));
}

using XmlPrefsFileTest = FilesTest;

TEST_F(XmlPrefsFileTest, KeepsItsLayout) {
  VFile file(Path("prefs.xml"), "ZXML"_4);
  size_t size = 0;
  // A new object reads the file in each round, so line breaks or spaces added on each saving would
  // add up. The numbers run from 10 to 19 and keep two digits, so the size must not change after
  // the first round.
  for (int round = 0; round < 10; ++round) {
    VXmlPrefsFile prefs(file, "/reserved/prefs");
    ASSERT_TRUE(prefs.Load());
    ASSERT_TRUE(prefs.SetComment("/R", Text("one\r\ntwo")));
    ASSERT_TRUE(prefs.SetLong("/R/A/B", 10 + round));
    ASSERT_TRUE(prefs.Save());
    if (round > 0) {
      EXPECT_EQ(Read("prefs.xml").size(), size);
    }
    size = Read("prefs.xml").size();
  }
  EXPECT_NE(Read("prefs.xml").find("<B>19</B>\r\n"), std::string::npos) << Read("prefs.xml");

  FSRef ref;
  FSCatalogInfo info;
  ASSERT_TRUE(file.GetFSRef(ref));
  FSGetCatalogInfo(ref, kCatFinderInfo, &info);
  // The type given with the file object has to reach the file that was saved.
  EXPECT_EQ(info.finderInfo.fdType, "ZXML"_4);
}

TEST_F(XmlPrefsFileTest, ADamagedFileStaysAsItIs) {
  Write("prefs.xml", "<R>");
  VFile file(Path("prefs.xml"));
  VXmlPrefsFile prefs(file);
  EXPECT_FALSE(prefs.Load());
  prefs.SetLong("/R/A", 1);
  // Saving is refused after a failed load, even with a value set since; otherwise the new document
  // would replace what is left of the old one.
  EXPECT_FALSE(prefs.Save());
  EXPECT_EQ(Read("prefs.xml"), "<R>");
}

}  // namespace
}  // namespace zv
