// A key is a value: mail addresses, names that look like patterns, and long texts that begin alike
// mean themselves, whichever way methods take to records.
#include <fstream>

#include "data/records/field_index.h"
#include "data/records/relations.h"
#include "tests/lang/commands/record_commands_fixture.h"

namespace zv {
namespace {

constexpr char kKeysDatabase[] = R"(
database "Keys"
table 1 "Firms"
  field 1 "Key" alpha 40 unique indexed
  field 2 "Note" text
  field 3 "Town" alpha 20
table 2 "Orders"
  field 1 "Firm" alpha 40 indexed -> 1.1
  field 2 "Amount" longint
user 1 "Designer"
user 2 "Administrator"
data 1 from keys.csv
data 2 from orders.csv
)";

constexpr std::string_view kKeys[] = {"Alpha",       "A@",          "ann@mail.web.de", "ann@web.de",
                                      "anna@web.de", "john@web.de", "john@web.de.com"};

// All notes begin with the same 80 characters.
std::string NoteOf(size_t i) { return std::string(80, 'x') + std::to_string(i); }

class KeysDatabase : public RecordsTest {
 protected:
  KeysDatabase() : RecordsTest(WithData()) {}

 private:
  static std::string_view WithData() {
    std::ofstream firms(TestHomeFolder() + "/keys.csv"), orders(TestHomeFolder() + "/orders.csv");
    firms << "Key,Note,Town\n";
    orders << "Firm,Amount\n";
    for (size_t i = 0; i < std::size(kKeys); ++i) {
      firms << kKeys[i] << ',' << NoteOf(i) << (i % 2 == 0 ? ",Muller\n" : ",Müller\n");
      orders << kKeys[i] << ',' << (1 << i) << '\n';
    }
    return kKeysDatabase;
  }
};

class KeysTest : public WithRecordMethods<KeysDatabase> {
 protected:
  void SetUp() override {
    KeysDatabase::SetUp();
    StartLanguage();
    InstallCommands();
  }

  // How many records a line selects, and the key of the first one.
  static std::string Select(const std::string& line) {
    EXPECT_EQ(ErrorOf(line + "\nkey:=[Firms]Key\ncount:=Records in selection([Firms])"), 0) << line;
    return Text("key") + " " + std::to_string(ValueToLongint(Variable("count")));
  }
};

TEST_F(KeysTest, FindTheirOwnRecordsOnEachWay) {
  for (size_t i = 0; i < std::size(kKeys); ++i) {
    const std::string key(kKeys[i]), one = key + " 1";
    SCOPED_TRACE(key);
    Run("text:=\"" + key + "\"\nnote:=\"" + NoteOf(i) + "\"");
    EXPECT_EQ(Select("Go to record([Firms];Find key([Firms]Key;text))"), one);
    Run("Relate many([Firms]Key)\ntotal:=Sum([Orders]Amount)");
    EXPECT_EQ(ValueToReal(Variable("total")), 1 << i);
    Run("Unload record([Firms])\nRelate one([Orders]Firm)\nkey:=[Firms]Key");
    EXPECT_EQ(Text("key"), key);
    EXPECT_EQ(Select("Query([Firms];[Firms]Note;=;note)"), one);
    EXPECT_EQ(
        Select("Query([Firms];[Firms]Town;=;\"Muller\";*)\nQuery([Firms];[Firms]Note;=;note)"),
        one);
    EXPECT_EQ(Select("Query([Firms];[Firms]Note;=;note+\"@\")"), one);
  }
  Run("Query([Firms];[Firms]Note;#;note)\ncount:=Records in selection([Firms])");
  EXPECT_EQ(ValueToLongint(Variable("count")), std::ssize(kKeys) - 1);
}

TEST_F(KeysTest, OfNobodyFindNobody) {
  for (const std::string key : {"jo@web.de", "@web", "al@ha", "a@web.de"}) {
    SCOPED_TRACE(key);
    TypedValue value = Alpha(key);
    EXPECT_EQ(FindRecordByKey(value, GetFieldIndexRef(GetTable(1), 1), 1), kNoRecord);
    Run("Create record([Orders])\n[Orders]Firm:=\"" + key + "\"\nRelate one([Orders]Firm)");
    EXPECT_FALSE(State(1).isLoaded);
    Run("Create record([Firms])\n[Firms]Key:=\"" + key +
        "\"\nRelate many([Firms]Key)\ncount:=Records in selection([Orders])");
    EXPECT_EQ(ValueToLongint(Variable("count")), 0);
  }
}

// Who asks for the next page behind the last address that he has shown loses nobody.
TEST_F(KeysTest, StandInTheirOrder) {
  EXPECT_EQ(Select("Query([Firms];[Firms]Key;>;\"ann@mail.web.de\")\nOrder by([Firms]Key)"),
            "ann@web.de 4");
  EXPECT_EQ(Select("Query([Firms];[Firms]Key;<;\"ann@web.de\")\nOrder by([Firms]Key;<)"),
            "ann@mail.web.de 3");
  EXPECT_EQ(Select("Query by formula([Firms];[Firms]Key>\"ann@mail.web.de\")\n"
                   "Order by formula([Firms];[Firms]Note)"),
            "ann@web.de 4");
}

// Reports make groups of them.
TEST_F(KeysTest, WithOtherAccentsStandApart) {
  Run("Select all records([Firms])\nOrder by([Firms]Town;>;[Firms]Key;>)\ntowns:=\"\"\n"
      "While (Not(End of selection([Firms])))\ntowns:=towns+[Firms]Town+\" \"\n"
      "Next record([Firms])\nEnd while");
  EXPECT_EQ(Text("towns"), "Muller Muller Muller Muller M\x9Fller M\x9Fller M\x9Fller ");
}

}  // namespace
}  // namespace zv
