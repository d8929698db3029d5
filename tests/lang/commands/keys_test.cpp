// A key is a value: mail addresses, names that look like patterns, and long texts that begin alike
// mean themselves, whichever way methods take to records.
#include <fstream>

#include "data/records/field_conversion.h"
#include "data/records/field_index.h"
#include "data/records/related_records.h"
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
  // Runs as the argument of the base constructor, so the CSV files are there before RecordsTest
  // gets the description that names them. Both streams are locals, and their destructors write out
  // and close the files on return.
  static std::string_view WithData() {
    std::ofstream firms(TestHomeFolder() + "/keys.csv"), orders(TestHomeFolder() + "/orders.csv");
    firms << "Key,Note,Town\n";
    orders << "Firm,Amount\n";
    for (size_t i = 0; i < std::size(kKeys); ++i) {
      firms << kKeys[i] << ',' << NoteOf(i) << (i % 2 == 0 ? ",Muller\n" : ",Müller\n");
      // Each firm has one order whose amount is a power of two, so a sum tells whose orders went
      // into it: 5 would be those of firms 0 and 2.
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
    // A search that took "A@" for a pattern could end at Alpha here, and the key would show it.
    EXPECT_EQ(Select("Go to record([Firms];Find key([Firms]Key;text))"), one);
    Run("Relate many([Firms]Key)\ntotal:=Sum([Orders]Amount)");
    EXPECT_EQ(ValueToReal(Variable("total")), 1 << i);
    // The firm is unloaded first, because otherwise its key could still be read if Relate one did
    // nothing.
    Run("Unload record([Firms])\nRelate one([Orders]Firm)\nkey:=[Firms]Key");
    EXPECT_EQ(Text("key"), key);
    EXPECT_EQ(Select("Query([Firms];[Firms]Note;=;note)"), one);
    // The star joins both lines into one query. Firms with an odd i have the town Müller and are
    // found all the same, so = takes no notice of the accent.
    EXPECT_EQ(
        Select("Query([Firms];[Firms]Town;=;\"Muller\";*)\nQuery([Firms];[Firms]Note;=;note)"),
        one);
    // Here the @ at the end is meant as a pattern. Still one record fits, as the notes differ in
    // their last digit.
    EXPECT_EQ(Select("Query([Firms];[Firms]Note;=;note+\"@\")"), one);
  }
  // The variable note still holds the text of the last pass, so all but one of the seven firms
  // remain.
  Run("Query([Firms];[Firms]Note;#;note)\ncount:=Records in selection([Firms])");
  EXPECT_EQ(ValueToLongint(Variable("count")), std::ssize(kKeys) - 1);
}

TEST_F(KeysTest, FindTheirOwnRecordsWithoutAnIndex) {
  // Both ends of the relation lose their index, so each direction has to find its records another
  // way.
  Run("Set index([Firms]Key;False)\nSet index([Orders]Firm;False)");
  for (size_t i = 0; i < std::size(kKeys); ++i) {
    // The firm is looked up by its note, so that the key is used by nothing but the two relations.
    Run("Query([Firms];[Firms]Note;=;\"" + NoteOf(i) +
        "\")\nRelate many([Firms]Key)\ntotal:=Sum([Orders]Amount)\n"
        "Unload record([Firms])\nRelate one([Orders]Firm)\nkey:=[Firms]Key");
    EXPECT_EQ(ValueToReal(Variable("total")), 1 << i);
    EXPECT_EQ(Text("key"), kKeys[i]);
  }
}

TEST_F(KeysTest, OfNobodyFindNobody) {
  for (const std::string key : {"jo@web.de", "@web", "al@ha", "a@web.de"}) {
    SCOPED_TRACE(key);
    TypedValue value = Alpha(key);
    EXPECT_EQ(FindRecordByKey(value, GetFieldIndexRef(GetTable(1), 1), 1), kNoRecord);
    // The order is never saved. Its field alone is enough for Relate one, which must leave no firm
    // loaded.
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
  // In falling order the nearest smaller key comes first. Alpha and A@ are the other two of the 3.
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
  // Four rows with an even number come first, then three with ü, which is 9F in Mac Roman. If the
  // sort took both spellings for equal, as the query does, the keys would mix them.
  EXPECT_EQ(Text("towns"), "Muller Muller Muller Muller M\x9Fller M\x9Fller M\x9Fller ");
}

// Tables whose fields have other types than the one to which they relate.
constexpr char kMixedDatabase[] = R"(
database "Mixed"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
table 2 "Short"
  field 1 "Firm" integer -> 1.1 auto-one auto-many copy
table 3 "Broken"
  field 1 "Firm" real -> 1.1 auto-one auto-many copy
table 4 "Written"
  field 1 "Firm" alpha 10 -> 1.1 auto-one auto-many copy
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from others.csv
data 3 from others.csv
data 4 from others.csv
)";

class MixedDatabase : public RecordsTest {
 protected:
  MixedDatabase() : RecordsTest(WithData()) {}

 private:
  // Tables 2 to 4 read the same rows, so that they differ in nothing but the type of their field.
  static std::string_view WithData() {
    std::ofstream(TestHomeFolder() + "/firms.csv")
        << "ID,Name\n1,Rio\n2,Avila\n3,Oslo\n70000,Lima\n";
    // Those of 70000 in 16 bits, and of what has no room there, are no firm's.
    std::ofstream(TestHomeFolder() + "/others.csv") << "Firm\n1\n3\n1\n4464\n0\n";
    return kMixedDatabase;
  }
};

// True: without the indexes, as while records are imported.
class MixedKeysTest : public WithRecordMethods<MixedDatabase>,
                      public testing::WithParamInterface<bool> {
 protected:
  // The indexes can be switched off only once the database is open and the commands are installed,
  // so this comes last.
  void SetUp() override {
    MixedDatabase::SetUp();
    StartLanguage();
    InstallCommands();
    if (GetParam())
      Run("Set index([Firms]ID;False)\nSet index([Short]Firm;False)\n"
          "Set index([Broken]Firm;False)\nSet index([Written]Firm;False)");
  }

  static int32_t Count(const std::string& expression) {
    Run("count:=" + expression);
    return ValueToLongint(Variable("count"));
  }
};
// Bool() gives false and true, so each test runs with the indexes and without them.
INSTANTIATE_TEST_SUITE_P(, MixedKeysTest, testing::Bool());

TEST_P(MixedKeysTest, FindTheRecordsOfTheOther) {
  for (const std::string table : {"Short", "Broken", "Written"}) {
    SCOPED_TRACE(table);
    const std::string selected = "Records in selection([" + table + "])";
    for (const std::string relate : {"Relate many([Firms]ID)", "Relate many([Firms])"}) {
      // The five rows are 1, 3, 1, 4464 and 0. Firm 70000 would get one of them if its ID were cut
      // to 16 bits, as 70000 - 65536 = 4464.
      for (const auto& [firm, count] : {std::pair(1, 2), {2, 0}, {3, 1}, {70000, 0}}) {
        // All five rows are selected first, so a relation that does nothing leaves 5, which is
        // none of the expected counts.
        Run("Select all records([" + table + "])\nQuery([Firms];[Firms]ID;=;" +
            std::to_string(firm) + ")\n" + relate);
        EXPECT_EQ(Count(selected), count) << relate << " of " << firm;
      }
    }
    Run("Query([Firms];[Firms]ID;=;3)\nRelate many([Firms]ID)\nUnload record([Firms])\n"
        "Relate one([" +
        table + "]Firm)\nname:=[Firms]Name");
    EXPECT_EQ(Text("name"), "Oslo");
  }
}

TEST_P(MixedKeysTest, MakeOneRecordForOneKey) {
  int32_t firm = 10;
  for (const std::string table : {"Short", "Broken", "Written"}) {
    SCOPED_TRACE(table);
    // Only one branch is evaluated, so firm goes up once for each table: 11, 12, and 13 as a text.
    const std::string key =
        table == "Written" ? "\"" + std::to_string(++firm) + "\"" : std::to_string(++firm);
    const int32_t before = Count("Records in table([Firms])");
    // The first pass makes the firm and the second must find it, although the key is of another
    // type than the ID.
    for (int i = 0; i < 2; ++i) {
      Run("Create record([" + table + "])\n[" + table + "]Firm:=" + key +
          "\nRelate one or create([" + table + "]Firm)");
      EXPECT_EQ(Count("[Firms]ID"), firm);
      Run("Unload record([Firms])");
    }
    EXPECT_EQ(Count("Records in table([Firms])"), before + 1);
  }
}

TEST_P(MixedKeysTest, ComeWithNewRows) {
  // Loads firm 3, from which the new rows below take their key.
  Run("Query([Firms];[Firms]ID;=;3)");
  for (const int16_t table : {2, 3, 4}) {
    LoadRecord(kNewRecord, table);
    CopyRelatedFieldValues(table);
    TypedValue value;
    GetRecordFieldValue(GetTable(table), State(table).buffer.get(), 1, value);
    // The value comes back in the type of each table's own field, so it is compared by what it
    // means and not by its type.
    EXPECT_TRUE(HaveSameValue(value, Longint(3))) << table;
  }
}

// Who can't look doesn't know that there is none.
TEST_P(MixedKeysTest, AreNoNewOnesWhileNobodyCanLook) {
  constexpr const char* kSearches[] = {"79 -10605", "35 -10605"};  // with an index, and without
  Run("Select all records([Firms])\nSelect all records([Short])");
  // Record numbers begin at 0, so ID 3 in the third row is record 2. The search leaves the
  // selection of 4 as it was.
  EXPECT_EQ(FindRecordByValue(1, 1, Longint(3)), 2);
  EXPECT_EQ(State(1).selectionCount, 4);
  fServer.Refuse(kSearches[GetParam()]);
  // The loaded row belongs to firm 1, which exists. If the refused search counted as nothing
  // found, a second firm 1 would be made and the table would hold 5.
  Run("Relate one or create([Short]Firm)");
  fServer.Refuse("");
  EXPECT_EQ(Count("Records in table([Firms])"), 4);
}

}  // namespace
}  // namespace zv
