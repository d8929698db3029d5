// Databases that are written as text.

#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <sstream>

#include "net/protocol/definition_numbers.h"
#include "platform/base/bytes.h"
#include "platform/files/res_file.h"
#include "server/building.h"
#include "server/database_text.h"
#include "server/named_lists.h"
#include "server/options.h"
#include "server/record_stream.h"
#include "server/resources.h"
#include "server/schema.h"
#include "server/users.h"
#include "tests/server/test_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv::server {
namespace {

// Puts a text into the test's home folder and returns its full path, so that the call can stand
// directly among the arguments of BuildDatabase or UpdateDatabase. A file of the same name is
// replaced, which lets one test use "new.zvt" for one update after another.
std::string Write(const std::string& name, std::string_view text) {
  const std::string path = TestHomeFolder() + "/" + name;
  // Binary mode keeps the bytes as they are given, which the tests with "\r\n" and with resource
  // files need. The stream is a temporary, so it is closed, and the text written out, before the
  // path is returned.
  std::ofstream(path, std::ios::binary) << text;
  return path;
}

// Compares the stored structure byte by byte with the layout that clients read, so a change of
// sizes or order in a table's definition shows up here.
TEST(Building, MakesTheStoredDefinitions) {
  const std::string path = MakeTestDatabase();
  Store store(path, Store::kOpen);
  DatabaseResources resources(store);
  // Gives a resource in hexadecimal, two characters for a byte. Offsets in bytes must therefore be
  // doubled in the calls of substr below. A resource that isn't there becomes "missing", which
  // equals none of the expected strings.
  const auto get = [&](ResType type, int16_t id) {
    const auto resource = resources.Get(kStructureFile, type, id);
    return resource ? Hex(resource->data) : "missing";
  };
  EXPECT_EQ(Hex(Bytes("p32'Firms' p32'People'")), get("WNZv"_4, 0));
  // A definition has 30 bytes in front and then 66 for each field. The second field thus begins at
  // byte 30 + 66 = 96, or at character 192 of the hexadecimal text.
  const std::string people = get("FIZv"_4, 2);
  EXPECT_EQ("00040000000200020001000000000014", people.substr(0, 32));
  // The second field points to the firms' first one and has the fourth index.
  EXPECT_EQ(Hex(Bytes("04'Firm' z27 09 00 0000 0004 0000 0001 0001 0004 FFFF 8C 62 z10 4000 z4")),
            people.substr(2 * (30 + 66), 2 * 66));
  // The fourth field begins at byte 30 + 3 * 66 = 228, and the number of its subtable lies 48
  // bytes further on. 0x2711 is 10001, the number under which a later test changes the definition
  // of the phones.
  EXPECT_EQ("2711", people.substr(2 * (30 + 3 * 66 + 48), 4));
  EXPECT_EQ(Hex(Bytes("0002 59 0E 0F0F 0000 0000 115C")), get("PRZv"_4, 0).substr(0, 24));
}

// The same text must give the same bytes, so nothing that differs from run to run may get into the
// file.
TEST(Building, IsRepeatable) {
  MakeTestDatabase();
  const std::string folder = TestHomeFolder() + "/";
  const std::string first = ReadWholeFile(folder + "test.zvdb");
  // A database that exists already isn't built over, since its records would be lost. It has to be
  // removed first, as is done below before the second build.
  EXPECT_THROW(BuildDatabase(folder + "test.zvt", {}, folder + "test.zvdb"), std::runtime_error);
  EXPECT_TRUE(first == ReadWholeFile(folder + "test.zvdb")) << "what was entered there is gone";
  std::filesystem::remove(folder + "test.zvdb");
  BuildDatabase(folder + "test.zvt", {}, folder + "test.zvdb");
  EXPECT_TRUE(first == ReadWholeFile(folder + "test.zvdb"));
  // Records are counted from 0 in a dump, so the line that begins with 1 is the second firm. Its
  // "Á" must come out of the database's own encoding as UTF-8.
  EXPECT_NE(std::string::npos,
            DumpDatabase(folder + "test.zvdb").find("1 (2, \"Ávila\", 1999-12-31, 20, \"\")\n"));
}

// Goes through a whole change of structure: a record is entered by the server, the text and a
// resource file are changed, and a second server must find the old record, the new table and the
// new index.
TEST(Updating, KeepsRecordsAndTakesTheNewStructure) {
  const std::string path = MakeTestDatabase(), source = TestHomeFolder() + "/test.zvt";
  {
    // The inner block ends the server before UpdateDatabase opens the file, because a database
    // that is being served can't be changed from outside.
    const TestServer server(path);
    TestClient client(server);
    EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Rom", "kept")).status);
  }
  std::string text = ReadWholeFile(source);
  // Replaces the first place where the words stand. The ASSERT leaves the lambda alone, not the
  // test, but it keeps replace from being called with npos, which would throw.
  const auto change = [&](std::string_view from, std::string_view to) {
    const size_t place = text.find(from);
    ASSERT_NE(place, text.npos) << from;
    text.replace(place, from.size(), to);
  };
  change("alpha 20 indexed", "alpha 60 indexed");
  // The field keeps its place and its type, so its values can stay under the new name. Its new
  // index has to be filled from the records that are already there.
  change("\"Turnover\" real", "\"Income\" real indexed");
  // What is inserted just before "table 2" belongs to table 1 and becomes its last field. In the
  // same way the new table below goes in front of the users.
  change("table 2", "  field 6 \"Until\" date\ntable 2");
  change("user 1", "table 3 \"Projects\"\n  field 1 \"ID\" longint unique\nuser 1");
  std::string resources;
  WriteResFile(
      {0, {{"TPZv"_4, 0, 0, "", Bytes("p32'Count' 0001 z10")}, {"CCZv"_4, 1, 0, "", "code"}}},
      resources);
  UpdateDatabase(Write("new.zvt", text), {Write("new.rsrc", resources)}, path);

  const TestServer server(path);
  TestClient client(server);
  EXPECT_EQ("code", client.Ask(24, Bytes("00000001 'CCZv' 0001 0000")).body.substr(0, 4));
  // Names of tables take 32 bytes each, so the third one lies at 2 * 32 = 64.
  EXPECT_EQ(Hex(Bytes("p32'Projects'")),
            Hex(client.Ask(24, Bytes("00000001 'WNZv' 0000 0000")).body.substr(64, 32)));
  // Fifty characters would not fit into the former 20, so the record can be stored only with the
  // new length of 60.
  EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(10, std::string(50, 'x'))).status);
  // Table 1 has five records now: the three of the test database, "Rom" from before the update,
  // and the one with fifty letters. The new table 3 is empty.
  Play(client,
       {{18, "0001", "00000005"},
        {79, "01 00 4005 C900 0000 0000 0000 z74 0005 FFFF", "00000000"},  // by the new index
        {18, "0003", "00000000"}});
}

// Styles, formats and tips that have left the text stay in the database, because forms may still
// use them. The second text leaves out "Heading", "Phone" and "Until", and they must be in the
// dump beside the new ones.
TEST(Updating, TakesWhatFormsShareAndNewUsers) {
  const std::string path = MakeTestDatabase(), source = TestHomeFolder() + "/test.zvt";
  const std::string text = ReadWholeFile(source);
  // The additions go behind the first text and not behind those of the last call, so whatever a
  // call doesn't repeat is gone from the text.
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
    return DumpDatabase(path);
  };
  update(
      "style \"Heading\" font \"Arial\" size 14\nformat \"Phone\" \"###\"\n"
      "tip \"Since\" \"First\"\ntip \"Until\" \"Last\"\n");
  // "Since" has a new wording here and must replace the old one under the same name, not stand
  // beside it. The new user, the group and the rights come in the same update.
  const std::string dump = update(
      "style \"Title\" font \"Arial\" size 20 bold\nformat \"Zip\" \"#####\"\n"
      "tip \"Since\" \"The first day\"\nuser 3 \"Zoe\"\ngroup \"Office\" \"Zoe\"\n"
      "access read 1 delete 1\n");
  for (const char* line :
       {"style \"Heading\" font \"Arial\" size 14\n",
        "style \"Title\" font \"Arial\" size 20 bold\n", "format \"Phone\" \"###\"\n",
        "format \"Zip\" \"#####\"\n", "tip \"Since\" \"The first day\"\n",
        "tip \"Until\" \"Last\"\n", "group \"Office\" \"Zoe\"\n", "  access read 1 delete 1\n"})
    EXPECT_NE(dump.find(line), dump.npos) << line << dump;
  // A text without all these additions takes nothing away: the dump stays equal to the last
  // character.
  EXPECT_EQ(update(""), dump);
}

// Rights in a text count the groups of that text, while the database counts its own. The update
// must translate one number into the other.
TEST(Updating, GivesRightsToTheGroupsOfTheText) {
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // Returns the first line of rights without its line end, or an empty string when no table has
  // rights.
  const auto accessAfter = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
    const std::string dump = DumpDatabase(path);
    const size_t place = dump.find("  access");
    return place == dump.npos ? "" : dump.substr(place, dump.find('\n', place) - place);
  };
  EXPECT_EQ(accessAfter("user 3 \"Zoe\"\ngroup \"Sales\" \"Zoe\"\naccess read 1 delete 1\n"),
            "  access read 1 delete 1");
  // "Office" is group 1 of this text, but "Sales" from the text before still stands first in the
  // database. "Office" becomes group 2 there, and "read 1" must be stored as "read 2".
  EXPECT_EQ(accessAfter("user 3 \"Zoe\"\ngroup \"Office\" \"Zoe\"\naccess read 1\n"),
            "  access read 2")
      << "\"Sales\" is the first group of the database";
  // A text that says nothing about access leaves the rights alone. To take them away, it must have
  // the word "access" with nothing behind it, as in the next line.
  EXPECT_EQ(accessAfter(""), "  access read 2");
  EXPECT_EQ(accessAfter("access\n"), "");
}

// Follows users and groups through changes made in the program: one is renamed, one deleted, one
// made, and the group has a new name. Later updates must know them by what they were in the text
// and neither bring them back nor make them twice.
TEST(Updating, LeavesUsersAndGroupsThatWereRenamedOrDeleted) {
  const std::string path = MakeTestDatabase();
  const std::string text = ReadWholeFile(TestHomeFolder() + "/test.zvt") +
                           "user 3 \"Zoe\"\ngroup \"Office\" \"Zoe\"\naccess read 1\n";
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
  };
  update("");
  {
    Store store(path, Store::kOpen);
    Users users(store, Options().scramblingKey);
    // Max begins as a copy of Zoe, and the copy is taken before Zoe is marked as deleted. In the
    // other order he would be deleted, too.
    UserRecord designer = *users.User(kDesignerUser), zoe = *users.User(3), made = zoe;
    designer.name = "Anna";
    designer.password = users.Scramble("secret");
    zoe.state = UserRecord::kDeleted;
    made.name = "Max";
    ByteWriter groups;
    // The list of groups begins with the number of groups in 16 bits. One group follows, "Staff",
    // whose only member is user 4, the number that Max will get.
    groups.U16(1);
    WriteGroup(groups, {"Staff", kDesignerUser, {4}});
    ByteReader reader(groups.View());
    // The calls run from left to right and stop at the first failure. With -1 a new user is made,
    // and he gets number 4 because the deleted Zoe still holds 3.
    EXPECT_TRUE(users.SetUser(kDesignerUser, designer) && users.SetUser(3, zoe) &&
                users.SetUser(-1, made) && users.SetGroups(Users::kDesigners, reader));
  }
  // Collects the lines about users, groups and rights in the order of the dump and compares them
  // as a whole, so that one line too many is noticed as well as a missing one.
  const auto expectUsers = [&](const std::string& expected) {
    const std::string dump = DumpDatabase(path);
    std::string found;
    std::istringstream lines(dump);
    for (std::string line; std::getline(lines, line);)
      if (line.starts_with("user") || line.starts_with("group") || line.starts_with("  access"))
        found += line + "\n";
    EXPECT_EQ(found, expected);
  };
  // Number 3 is missing because Zoe is deleted. The text's "Office" appears under its new name
  // "Staff", and its rights have stayed with it.
  const std::string after = "group \"Staff\" \"Max\"\n  access read 1\n",
                    before = "user 1 \"Anna\" password\nuser 2 \"Administrator\"\nuser 4 \"Max\"\n";
  update("");
  expectUsers(before + after);
  // Number 4 belongs to Max, so Bert gets the next free one, 5. The number in the text must not
  // turn Max into Bert.
  update("user 4 \"Bert\"\n");  // has the number of one who was made in the program
  expectUsers(before + "user 5 \"Bert\"\n" + after);
  // Somebody else in the place of one who has left the text is new.
  std::string later = text;
  // The loop ends because "Otto" doesn't contain "Zoe". The name changes in the user's line and in
  // the group's, so the text now has Otto as user 3.
  for (size_t zoe; (zoe = later.find("Zoe")) != later.npos;) later.replace(zoe, 3, "Otto");
  UpdateDatabase(Write("new.zvt", later), {}, path);
  // Otto doesn't inherit the number of the deleted Zoe but gets 6. As somebody new in the text's
  // group, he is also put into "Staff". Bert stays, although this text doesn't name him.
  const std::string all = before + "user 5 \"Bert\"\nuser 6 \"Otto\"\n" +
                          "group \"Staff\" \"Max\" \"Otto\"\n  access read 1\n";
  expectUsers(all);
  // Older databases don't tell which users their text had.
  Store(path, Store::kOpen).SetMeta("users of text", "");
  // The text names Zoe as user 3 again. Even with that entry emptied, she must not come back, and
  // the others must keep their numbers.
  update("");
  expectUsers(all);
}

// The text had no users when the database was built, and three were made in the program meanwhile.
// "Designer" and "Administrator" are recognized by number and name, while "Bert" meets Max at
// number 3 and has to move on to 4.
TEST(Updating, TakesTheFirstUsersOfATextBesideThoseOfTheProgram) {
  const std::string path = TestHomeFolder() + "/users.zvdb",
                    text = "database \"Users\"\ntable 1 \"Firms\"\n  field 1 \"ID\" longint\n";
  BuildDatabase(Write("new.zvt", text), {}, path);
  {
    Store store(path, Store::kOpen);
    Users users(store, Options().scramblingKey);
    for (const char* name : {"Designer", "Administrator", "Max"}) {
      UserRecord made{};
      made.name = name;
      EXPECT_TRUE(users.SetUser(-1, made));
    }
  }
  UpdateDatabase(Write("new.zvt", text + "user 1 \"Designer\"\nuser 2 \"Administrator\"\n" +
                                      "user 3 \"Bert\"\n"),
                 {}, path);
  const std::string dump = DumpDatabase(path);
  for (const char* user : {"user 3 \"Max\"\n", "user 4 \"Bert\"\n"})
    EXPECT_NE(dump.find(user), dump.npos) << dump;
}

// Fields, a table and relations are added without the text knowing of them. An update must keep
// them, refuse a text that would collide with them, and delete a table only after the text has
// described it completely.
TEST(Updating, KeepsTablesFieldsAndRelationsThatWereMadeInTheProgram) {
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // One number serves as the related table and the related field: 1 makes a relation to 1.1, and 0
  // leaves the field without one. A length is set for alpha fields alone.
  const auto field = [](const char* name, FieldType type, int16_t toTable = 0) {
    FieldDefinition made;
    made.name = name;
    made.type = type;
    made.relatedTable = made.relatedField = toTable;
    if (type == kAlphaField) made.alphaLength = 10;
    return made;
  };
  {
    const TestServer server(path);
    TestClient client(server);
    TableDefinition projects;
    projects.fields = {field("ID", kLongintField), field("Firm", kLongintField, 1)};
    // Request 67 makes a table from its definition, followed by the name in 32 bytes. Beside the
    // two of the text it becomes table 3.
    ASSERT_EQ(0, client.Ask(67, WriteTable(projects) + Bytes("p32'Projects'")).status);
  }
  // Changes a stored definition directly and not through a server. It takes the numbers of
  // subtables as well, since their definitions are stored in the same way. Nothing may serve the
  // database meanwhile.
  const auto changeTable = [&](int16_t id, const std::function<void(TableDefinition&)>& change) {
    Store store(path, Store::kOpen);
    DatabaseResources resources(store);
    Change whole(store);
    TableDefinition table = ReadTable(resources.Get(kStructureFile, kTableType, id)->data).value();
    change(table);
    resources.Put(kStructureFile, kTableType, id, WriteTable(table), 1);
    whole.Commit();
  };
  changeTable(1, [&](TableDefinition& firms) { firms.fields.push_back(field("Fax", kTextField)); });
  // Table 10001 is the first subtable, the phones of the second table's fourth field.
  changeTable(10001, [&](auto& phones) { phones.fields.push_back(field("Note", kAlphaField)); });
  changeTable(2, [&](TableDefinition& people) {  // a relation between fields of the text
    people.fields[0].relatedTable = people.fields[0].relatedField = 1;
  });
  // Works on a copy, so that each case below starts from the same unchanged text.
  const auto replaced = [&](const std::string& from, const std::string& to) {
    std::string changed = text;
    return changed.replace(changed.find(from), from.size(), to);
  };
  const auto update = [&](const std::string& changed) {
    UpdateDatabase(Write("new.zvt", changed), {}, path);
    return DumpDatabase(path);
  };
  const std::string made = DumpDatabase(path);
  for (const char* line :
       {"\"Fax\" text", "table 3 \"Projects\"", "field 2 \"Firm\" longint -> 1.1",
        "field 1 \"ID\" longint unique -> 1.1"})
    EXPECT_NE(made.find(line), made.npos) << line << made;
  // The old text knows nothing of the additions and changes nothing. Even the relation that was
  // given to a field of the text stays.
  EXPECT_EQ(update(text), made);
  // Two fields come from the text, and "Note" makes three. The definition is written back as it
  // was read.
  changeTable(10001, [](const TableDefinition& phones) {
    EXPECT_EQ(phones.fields.size(), 3u) << "those of subtables stay, too";
  });

  // "Fax" is the sixth field of the firms. The first text puts "Until" in its place, the second
  // uses its name for the field "Turnover", and the third wants number 3 for another table. Each
  // must be refused with the name of what is in the way.
  for (const auto& [from, to, problem] :
       {std::tuple{"table 2", "  field 6 \"Until\" date\ntable 2", "Firms.Fax was made"},
        {"\"Turnover\" real", "\"Fax\" real", "Firms.Fax stands elsewhere"},
        {"user 1", "table 3 \"Offers\"\n  field 1 \"ID\" longint\nuser 1", "Projects was made"}}) {
    // Stays empty when the update throws nothing, and then the search for the problem fails. The
    // dump afterwards shows that a refused update has left nothing half done.
    std::string told;
    try {
      update(replaced(from, to));
    } catch (const std::runtime_error& error) {
      told = error.what();
    }
    EXPECT_NE(told.find(problem), told.npos) << problem << ": " << told;
    EXPECT_EQ(DumpDatabase(path), made);
  }
  // What its author has written into the text goes with it, unless it holds something else.
  const std::string projects = "table 3 \"Projects\"\n  field 1 \"ID\" longint\n";
  // The text describes the table with "ID" alone. "Firm" is still the program's, so the table
  // stays when the text loses it again in the next line.
  EXPECT_EQ(update(replaced("user 1", projects + "user 1")), made);
  EXPECT_EQ(update(text), made);
  // Now both fields stand in the text, so the table holds nothing that is unknown to its author.
  // Taking it out of the text then deletes it.
  update(replaced("user 1", projects + "  field 2 \"Firm\" longint -> 1.1\nuser 1"));
  EXPECT_EQ(update(text).find("Projects"), std::string::npos);
}

// As the program does it.
void AddProjects(const std::string& path) {
  // The server lives as long as this function, so the callers can open the database again as soon
  // as it returns.
  const TestServer server(path);
  TestClient client(server);
  TableDefinition table;
  table.fields.resize(1);
  table.fields[0].name = "Name";
  table.fields[0].type = kTextField;
  // The new table gets the next number: 3 beside the test's own text, and 1 in a database whose
  // text has no tables.
  ASSERT_EQ(0, client.Ask(67, WriteTable(table) + Bytes("p32'Projects'")).status);
}

// The program makes them when somebody opens the table.
TEST(Updating, KeepsTheFormsOfTablesThatWereMadeInTheProgram) {
  // Table 3 gets a form in the program, while the text has a form for table 1. An update must
  // write the text's forms without dropping or renumbering the other.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt"),
                    form = "form 1 \"List\" output from list.form\n";
  // The text names the form's file without a folder, so the file has to lie beside the text, and
  // it must be there before the first update.
  Write("list.form", "form \"List\"\nfield Name at 1,1 90x16\n");
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
    return DumpDatabase(path);
  };
  update(form);
  AddProjects(path);
  {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources resources(store);
    FormRecord own{};
    own.name = "Own";
    // The record's number leads to the form's data, which are stored as number 2 below. They are
    // copied from form 1, so that there is a complete form behind the record.
    own.id = int16_t{2};
    resources.Put(
        kStructureFile, kTableFormsType, 3,
        Bytes("0001 0001 0000") + std::string(reinterpret_cast<const char*>(&own), sizeof own), 1);
    resources.Put(kStructureFile, kFormType, 2, resources.Get(kStructureFile, kFormType, 1)->data,
                  1);
    change.Commit();
  }
  const std::string made = DumpDatabase(path);
  EXPECT_NE(made.find("form 3 \"Own\" output"), made.npos) << made;
  EXPECT_EQ(update(form), made);
}

// With no table at all in the text, table 1 is the program's. It must not be taken for one that
// the text has lost.
TEST(Updating, KeepsTheTablesMadeBesideATextWithoutAny) {
  const std::string path = TestHomeFolder() + "/bare.zvdb",
                    text = Write("bare.zvt", "database \"Bare\"\nuser 1 \"Designer\"\n");
  BuildDatabase(text, {}, path);
  AddProjects(path);
  const std::string made = DumpDatabase(path);
  EXPECT_NE(made.find("table 1 \"Projects\"\n  field 1 \"Name\" text"), made.npos) << made;
  UpdateDatabase(text, {}, path);
  EXPECT_EQ(DumpDatabase(path), made);
}

// Membership can be changed in the text and in the program. An update adds the people who are new
// in a group of the text, but not those who were taken out of it since.
TEST(Updating, PutsNewUsersOfTheTextIntoItsGroups) {
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // Cuts out the part from the first group to the end of the last one's line, without the final
  // line end.
  const auto groupsAfter = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
    const std::string dump = DumpDatabase(path);
    const size_t place = dump.find("group");
    return dump.substr(place, dump.find("\n", dump.rfind("group")) - place);
  };
  const std::string users = "user 3 \"Zoe\"\nuser 4 \"Max\"\n";
  EXPECT_EQ(groupsAfter(users + "group \"Office\" \"Zoe\" \"Max\"\n"),
            "group \"Office\" \"Zoe\" \"Max\"");
  {
    // Zoe gets another name, Max is deleted, and the group loses its members. All three changes
    // are unknown to the text, which goes on calling them Zoe and Max.
    Store store(path, Store::kOpen);
    Users program(store, Options().scramblingKey);
    UserRecord zoe = *program.User(3), max = *program.User(4);
    zoe.name = "Zora";
    max.state = UserRecord::kDeleted;
    ByteWriter groups;
    groups.U16(1);
    WriteGroup(groups, {"Office", kDesignerUser, {}});
    ByteReader reader(groups.View());
    EXPECT_TRUE(program.SetUser(3, zoe) && program.SetUser(4, max) &&
                program.SetGroups(Users::kDesigners, reader));
  }
  // The name differs from the stored "Office" in capitals alone and must find the same group. Zoe
  // and Max were in it before and stay outside, while Bert and the Designer are new to it and get
  // in.
  const std::string office = "group \"OFFICE\" \"Zoe\" \"Max\" \"Bert\" \"Designer\"\n";
  EXPECT_EQ(groupsAfter(users + "user 5 \"Bert\"\n" + office),
            "group \"Office\" \"Bert\" \"Designer\"")
      << "who has left it stays outside, and it is still one group";
  // In a group that is new, Zoe counts as a new member and appears under her present name "Zora".
  // Max, who is deleted, is left out.
  EXPECT_EQ(groupsAfter(users + "user 5 \"Bert\"\n" + office + "group \"Sales\" \"Zoe\" \"Max\"\n"),
            "group \"Office\" \"Bert\" \"Designer\"\ngroup \"Sales\" \"Zora\"");
  // A member who is no user of the text or the database is a fault and isn't skipped silently.
  EXPECT_THROW(groupsAfter("group \"Store\" \"Nobody\"\n"), std::runtime_error);
}

// The designer's menu bar, menu, tip and list of menu bars must outlive an update that changes the
// text's menus and another one that leaves them out.
TEST(Updating, KeepsWhatDesignersHaveMade) {
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  const std::string bar = "menubar 1\n  menu \"Firms\"\n    item \"Tables\" action 25\n";
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
  };
  update(bar + "choices \"Kinds\" \"a\"\n");
  {
    Store store(path, Store::kOpen);
    DatabaseResources resources(store);
    Change change(store);
    const auto put = [&](ResType type, int16_t id, const char* data) {
      resources.Put(kStructureFile, type, id, Bytes(data), 1);
    };
    put("LIBA"_4, 0, "0002 0001 0002");
    // The bar has two menus: 1, which comes from the text, and 7, which is the designer's. Because
    // menu 1 belongs to both bars, an update may not simply replace or delete it.
    put("BAZv"_4, 2, "0002 z10 0001 z4 0007 z4");  // shares the text's menu
    put("MENZ"_4, 7, "0000 p16'Lager' z6");
    // A tip takes two places: its name with its number in one list, and its words under that
    // number. Here "Hausregel" has number 1, so the text's "Since" has to get 2.
    put("LiHe"_4, 0, "p16'Hausregel' 0001");
    put("HEZv"_4, 1, "'Nicht rennen'");
    change.Commit();
  }
  const std::string menu = bar.substr(bar.find("  menu"));
  // The text's bar now has three menus with the title "Firms", and a title alone no longer says
  // which stored menu is meant.
  update("menubar 1\n  menu \"Firms\"\n    item \"Lists\" action 25\n" + menu + menu);
  update("tip \"Since\" \"First\"\n");
  Store store(path, Store::kRead);
  DatabaseResources resources(store);
  EXPECT_EQ(resources.Get(kStructureFile, "LiHe"_4, 0)->data,
            Bytes("p16'Hausregel' 0001 p16'Since' 0002"));
  EXPECT_EQ(resources.Get(kStructureFile, "LIBA"_4, 0)->data, Bytes("0002 0001 0002"));
  EXPECT_EQ(resources.Get(kStructureFile, "MENZ"_4, 7)->data, Bytes("0000 p16'Lager' z6"));
  // Menu 1 still has the item "Tables", although the text's first menu was given "Lists" instead.
  EXPECT_NE(resources.Get(kStructureFile, "MENZ"_4, 1)->data.find("Tables"), std::string::npos);
  EXPECT_EQ(resources.GetFirst(kStructureFile, "MENZ"_4, 9).size(), 5u);
}

// What its author hasn't changed in the text since the last time.
TEST(Updating, LeavesToDesignersWhatTheTextSaysAsBefore) {
  // An update compares the text with what it said the last time. Where the text is unchanged, the
  // designer's version stays, and where it has changed, the text wins.
  const std::string path = MakeTestDatabase();
  std::string text = ReadWholeFile(TestHomeFolder() + "/test.zvt") +
                     "menubar 1\n  menu \"Firms\"\n    item \"Tables\" action 25\n" +
                     "format \"Zip\" \"####\"\ntip \"Since\" \"First\"\ntip \"Until\" \"Last\"\n";
  const auto change = [&](std::string_view from, std::string_view to) {
    text.replace(text.find(from), from.size(), to);
  };
  change("table 1", "choices \"Kinds\" \"a\"\ntable 1");
  change("\"Name\" alpha 20", "\"Name\" alpha 20 choices \"Kinds\"");
  change("  field 1", "  comment \"Of shops\"\n  field 1");
  // Takes the text as it is at the moment of the call, because the lambda holds it by reference.
  // The changes made between the calls are all there is to see for the update.
  const auto update = [&] {
    UpdateDatabase(Write("new.zvt", text), {}, path);
    return DumpDatabase(path);
  };
  update();
  {
    Store store(path, Store::kOpen);
    DatabaseResources resources(store);
    Change whole(store);
    // Replaces words in the stored bytes. The old and the new names are equally long, "Kinds" and
    // "Types" for example, so lengths and offsets within the resource stay right.
    const auto put = [&](ResType type, int16_t id, std::string_view from, std::string_view to) {
      std::string data = resources.Get(kStructureFile, type, id)->data;
      ASSERT_NE(data.find(from), data.npos);
      resources.Put(kStructureFile, type, id, data.replace(data.find(from), from.size(), to), 1);
    };
    put("LEZv"_4, 0, "Kinds", "Types");
    put("LiHe"_4, 0, "Since", "Begin");
    put("FIHE"_4, 1, "shops", "firms");
    put("STZv"_4, 0, "####", "##-#");
    // The number of menus must be raised first. Until then the bar begins with "0001" and zeros,
    // and the next line would find these bytes at the start and not at the entry of menu 1.
    put("BAZv"_4, 1, Bytes("0001"), Bytes("0002"));
    // Adds menu 7 behind menu 1. An entry has six bytes, the menu's number and four zeros.
    put("BAZv"_4, 1, Bytes("0001 z4"), Bytes("0001 z4 0007 z4"));
    resources.Put(kStructureFile, "MENZ"_4, 7, Bytes("0000 p16'Office' z6"), 1);
    whole.Commit();
  }
  const std::string made = DumpDatabase(path);
  for (const char* line : {"choices \"Types\"", "tip \"Begin\"", "\"##-#\"", "menu \"Office\"",
                           "comment \"Of firms\""})
    EXPECT_NE(made.find(line), made.npos) << line << made;
  // The text is the same as at the last update, so the designer's five changes remain as they are.
  EXPECT_EQ(update(), made);
  // Of the things changed in the text, the format and the comment were changed by the designer as
  // well, and there the text wins. The tip "Begin", the menu "Office" and the choices "Types" are
  // not touched by the author and stay.
  change("\"Tables\"", "\"Lists\"");
  change("\"####\"", "\"#####\"");
  change("\"Last\"", "\"The last day\"");
  change("Of shops", "Of partners");
  const std::string after = update();
  for (const char* line :
       {"  menu \"Firms\"\n    item \"Lists\"", "  menu \"Office\"", "\"#####\"",
        "tip \"Begin\" \"First\"", "tip \"Until\" \"The last day\"", "comment \"Of partners\""})
    EXPECT_NE(after.find(line), after.npos) << line << after;
}

// A style or tip that was renamed in the program is still known as the text's own. When its entry
// in the text changes, it takes the text's name back and isn't added a second time.
TEST(Updating, TakesChangedStylesAndTipsThatDesignersHaveRenamed) {
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
    return DumpDatabase(path);
  };
  // Replaces a name inside the stored list with another of the same length, so that the entries
  // behind it don't move.
  const auto rename = [&](ResType type, int16_t id, std::string_view from, std::string_view to) {
    Store store(path, Store::kOpen);
    Change whole(store);
    DatabaseResources resources(store);
    std::string list = resources.DataOf(type, id);
    ASSERT_NE(list.find(from), list.npos);
    resources.Put(kStructureFile, type, id, list.replace(list.find(from), from.size(), to), 1);
    whole.Commit();
  };
  update(
      "style \"Title\" font \"Arial\" size 14\ntip \"Since\" \"First\"\ntip \"Until\" \"Last\"\n");
  rename("Stlx"_4, 128, "Title", "Large");
  rename("LiHe"_4, 0, "Since", "Begin");
  const std::string changed =
      "style \"Title\" font \"Arial\" size 16\ntip \"Since\" \"The first day\"\n"
      "tip \"Until\" \"Last\"\n";
  // Both changed entries must have their old names again. "Large" and "Begin" may not be left over
  // as second copies.
  const std::string after = update(changed);
  for (const char* line : {"style \"Title\" font \"Arial\" size 16",
                           "tip \"Since\" \"The first day\"\ntip \"Until\" \"Last\""})
    EXPECT_NE(after.find(line), after.npos) << line << after;
  for (const char* name : {"\"Large\"", "\"Begin\""})
    EXPECT_EQ(after.find(name), after.npos) << name << after;

  // No two have one name.
  rename("LiHe"_4, 0, "Since", "Begin");
  // The text's "Since" is called "Begin" now, and "Until" has taken the name "Since". Giving the
  // first one its name back would make two of the same name, so the update is refused.
  rename("LiHe"_4, 0, "Until", "Since");
  const std::string again = "tip \"Since\" \"Day one\"\n";
  EXPECT_THROW(update(again), TextFault);
  // With "Until" under its own name again, the name "Since" is free, and the same text goes
  // through.
  rename("LiHe"_4, 0, "Since", "Until");
  EXPECT_NE(update(again).find("tip \"Since\" \"Day one\"\ntip \"Until\""), std::string::npos);
}

// A designer has deleted them, and forms still name their numbers.
TEST(Updating, GivesNewStylesAndTipsNumbersThatNoneHasHad) {
  // A number that was given once isn't given again, since a form with the old number would
  // suddenly show another style or tip.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
  };
  update("style \"Title\" font \"Arial\" size 14\ntip \"Since\" \"First\"\n");
  constexpr int16_t kDeleted = 90;
  {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources resources(store);
    std::string styles = resources.DataOf("Stlx"_4, 128);
    // New styles are numbered on from the value in this byte, not from the last style in the list.
    // With 90 here, the next one gets 91, although "Title" is the only one there.
    styles[3] = kDeleted;
    resources.Put(kStructureFile, "Stlx"_4, 128, styles, 1);
    // The tip is stored and removed at once. That leaves no tip 90 but must still count as a
    // number that was used, so that "Until" gets 91.
    resources.Put(kStructureFile, kTipType, kDeleted, "", 1);
    resources.Remove(kStructureFile, kTipType, kDeleted);
    change.Commit();
  }
  update(
      "style \"Title\" font \"Arial\" size 14\nstyle \"Red\" font \"Arial\" size 9\n"
      "tip \"Since\" \"First\"\ntip \"Until\" \"Last\"\n");
  Store store(path, Store::kRead);
  DatabaseResources resources(store);
  EXPECT_EQ(ReadEntries(resources, kStyleList).back().id, kDeleted + 1);
  EXPECT_EQ(ReadEntries(resources, kTipList).back().id, kDeleted + 1);
}

// First both bars are renamed to the same name, and the update must still find each of them. Then
// a bar of the designer stands where the text's first one was, and the update must not write over
// it.
TEST(Updating, KnowsItsMenuBarsByAnyNameButNotThoseInTheirPlace) {
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  const auto update = [&](const std::string& item) {
    const std::string menu = "  menu \"Firms\"\n    item \"" + item + "\" action 25\n";
    UpdateDatabase(Write("new.zvt", text + "menubar 1\n" + menu + "menubar 2\n" + menu), {}, path);
    return DumpDatabase(path);
  };
  const auto change = [&](const std::function<void(DatabaseResources&)>& edit) {
    Store store(path, Store::kOpen);
    DatabaseResources resources(store);
    Change whole(store);
    edit(resources);
    whole.Commit();
  };
  update("Tables");
  change([](DatabaseResources& resources) {
    // Both get one name on purpose, so that a search by name would be ambiguous.
    for (const int16_t bar : {1, 2}) resources.SetName("BAZv"_4, bar, "Office");
  });
  const std::string dump = update("Lists");
  EXPECT_NE(dump.find("menubar 1 \"Office\"\n  menu \"Firms\"\n    item \"Lists\""), dump.npos)
      << dump;
  EXPECT_EQ(dump.find("\"Tables\""), dump.npos) << dump;

  change([](DatabaseResources& resources) {
    resources.Remove(kStructureFile, "BAZv"_4, 1);
    resources.Put(kStructureFile, "BAZv"_4, 3, Bytes("0000 z10"), 1);
    resources.SetName("BAZv"_4, 3, "Mine");
    // The list gives the first place to bar 3, which the designer made, and the second to the
    // text's bar 2. The text's "menubar 1" would now meet "Mine", so a changed text is refused.
    resources.Put(kStructureFile, "LIBA"_4, 0, Bytes("0002 0003 0002"), 1);
  });
  EXPECT_THROW(update("Firms"), std::runtime_error);
}

// Designers have deleted them, and their text says something new.
TEST(Updating, BringsMenusBackWhole) {
  // Bars and menus deleted by designers stay away while the text is unchanged. As soon as the text
  // changes them, they return complete, with the parts that the text didn't change.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  const auto menu = [](const std::string& title, const std::string& item) {
    return "  menu \"" + title + "\"\n    item \"" + item + "\" action 25\n";
  };
  // Returns the menu bars as the dump writes them, up to the first user. The tests can thus
  // compare them directly with the statements they were made from.
  const auto update = [&](const std::string& bars) {
    UpdateDatabase(Write("new.zvt", text + bars), {}, path);
    std::string dump = DumpDatabase(path);
    dump.erase(0, dump.find("menubar"));
    return dump.substr(0, dump.find("user 1"));
  };
  const auto store = [&](ResType type, int16_t id, std::string_view bytes) {
    Store database(path, Store::kOpen);
    Change change(database);
    DatabaseResources resources(database);
    resources.Put(kStructureFile, type, id, Bytes(bytes), 1);
    if (type == kMenuBarType) resources.SetName(type, id, "Mine");
    change.Commit();
  };
  const std::string first = "menubar 1\n" + menu("Firms", "Tables"),
                    second = "menubar 2\n" + menu("Firms", "Tables"), more = menu("More", "Lists");
  EXPECT_EQ(update(first + second + more), first + second + more);
  // The second place in the list has no bar any more. The same text leaves it so, and the dump
  // shows the first bar alone.
  store(kMenuBarsType, 0, "0002 0001 FFFF");
  EXPECT_EQ(update(first + second + more), first);
  // One item of the second menu has changed, and still the whole second bar comes back, with its
  // unchanged menu "Firms".
  EXPECT_EQ(update(first + second + menu("More", "Charts")),
            first + second + menu("More", "Charts"));
  store(kMenuBarType, 1, "0000 00000001 z6");  // without the program's menu "Edit"
  // The text still says the same about the first bar, so it stays empty and keeps the name "Mine".
  EXPECT_EQ(update(first + second), "menubar 1 \"Mine\"\n" + second);
  const std::string changed = menu("Firms", "Lists");
  EXPECT_EQ(update("menubar 1\n" + changed + second), "menubar 1 \"Mine\"\n" + changed + second);
  {
    Store database(path, Store::kRead);
    // The bar got its menu back from the text, but the four bytes behind the number of menus are
    // the designer's setting and must be as they were stored.
    const auto bar = DatabaseResources(database).Get(kStructureFile, kMenuBarType, 1);
    EXPECT_EQ(bar->data.substr(2, 4), Bytes("00000001"));
  }

  // One that was made in the program keeps its number when the text has got it, too.
  store(kMenuBarType, 7, "0001 z10 0009 z4");
  store(kMenuType, 9, "0000 p16'Stock' z6");
  store(kMenuBarsType, 0, "0003 0001 0003 0007");
  const std::string third = "menubar 3 \"Mine\"\n  menu \"Stock\"\n",
                    fourth = "menubar 4 \"New\"\n" + more;
  // The third place belongs to the program's bar. A "menubar 3" with another menu and without its
  // name is refused, while the text below describes the same bar and is taken.
  EXPECT_THROW(update(first + second + "menubar 3\n" + more), std::runtime_error);
  // First the text takes the bar over as it is, then it adds an item. The fourth bar comes new in
  // the first round and must be unchanged in the second.
  for (const char* item : {"", "    item \"Tables\" action 25\n"})
    EXPECT_EQ(update("menubar 1\n" + changed + second + third + item + fourth),
              "menubar 1 \"Mine\"\n" + changed + second + third + item + fourth);
}

// The text has another menu then, and says of no item who may choose it.
TEST(Updating, LeavesItemsOfMenusToTheirGroups) {
  // Groups for items are set in the program. When the text changes a menu, an item must be
  // recognized, by its name or by what it does, so that it keeps its group.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // Returns the items without the last one. Each text ends with "Quit", whose line marks the end
  // of the part that is compared.
  const auto update = [&](const std::string& items) {
    UpdateDatabase(Write("new.zvt", text + "menubar 1\n  menu \"Firms\"\n" + items), {}, path);
    const std::string dump = DumpDatabase(path);
    const size_t start = dump.find("    item");
    return dump.substr(start, dump.rfind("    item") - start);
  };
  const std::string last = "    item \"Quit\" action 27\n";
  update("    item \"Clear\" action 25\n    item \"Add\" method \"New\"\n" + last);
  {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources resources(store);
    std::string menu = resources.DataOf(kMenuType, 1);
    // A menu has 24 bytes in front and 86 for each item, and the item's group lies in bytes 72 and
    // 73. For the second item the lower byte is 24 + 86 + 73 = 183.
    for (const size_t item : {0, 1}) menu[24 + 86 * item + 73] = 2;
    resources.Put(kStructureFile, kMenuType, 1, menu, 1);
    change.Commit();
  }
  // "Clear" is found by its name, although it has moved and has a new key. "Add" is now called
  // "More" and is found by its method "New". "Tables" has the action of neither and gets no group.
  EXPECT_EQ(update("    item \"Tables\" action 26\n    item \"Clear\" key K action 25\n"
                   "    item \"More\" method \"New\"\n" +
                   last),
            "    item \"Tables\" action 26\n    item \"Clear\" key K group 2 action 25\n"
            "    item \"More\" method \"New\" group 2\n");

  // Then it gets the name of another one, and moves with its menu.
  const std::string firms = "    item \"New\" method \"Other\"\n", people = "  menu \"People\"\n",
                    made = " method \"New\"";
  // The name "New" now belongs to an item with another method, which must not inherit the group.
  // It goes with the method "New", also into another menu and into another bar.
  for (const std::string& more : {people + "    item \"Old\"", people + "    item \"New\"",
                                  "menubar 2\n" + people + "    item \"New\""})
    EXPECT_EQ(update(firms + more + made + "\n" + last), firms + more + made + " group 2\n");
}

// Nobody knows any more who could choose them.
TEST(Updating, BringsDeletedItemsOfMenusBackForTheDesignerAndTheAdministrator) {
  // An item that was deleted in the program comes back when the text changes its menu. Since its
  // former group isn't known, it gets group 15000 and isn't open to everybody.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  const auto update = [&](const std::string& items) {
    UpdateDatabase(Write("new.zvt", text + "menubar 1\n  menu \"Firms\"\n" + items), {}, path);
    const std::string dump = DumpDatabase(path);
    return dump.substr(dump.find("    item"), dump.find("user 1") - dump.find("    item"));
  };
  // The line of "Add" has no line end, so that the group can be put behind it in the expected
  // text.
  const std::string add = "    item \"Add\" method \"New\"",
                    quit = "    item \"Add Here\" method \"New\"\n    item \"Quit\" action 27\n",
                    count = "    item \"Count\" method \"Count\"\n", closed = " group 15000\n";
  const auto deleteFirst = [&](int16_t id) {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources resources(store);
    std::string menu = resources.DataOf(kMenuType, id);
    // The first two bytes count the items, and the lower one is reduced here. After the 24 bytes
    // in front, the 86 of the first item are cut out, so that number and contents agree.
    --menu[1];
    resources.Put(kStructureFile, kMenuType, id, menu.erase(24, 86), 1);
    change.Commit();
  };
  update(add + "\n" + quit);
  deleteFirst(1);
  // "Count" is new and makes the update write the menu again. "Add" returns with it, but closed,
  // while the items that were never deleted have no group.
  EXPECT_EQ(update(count + add + "\n" + quit), count + add + closed + quit);
  // Those that leave the text come back as they were.
  EXPECT_EQ(update(quit), quit);
  // "Add" is absent from two texts in a row. When it comes back afterwards, it must still be
  // closed and not be treated as an item that nobody has seen.
  update(quit + quit);
  EXPECT_EQ(update(count + add + "\n" + quit), count + add + closed + quit);

  // Also when it was deleted from another menu, into which the text had moved it for a while.
  update("  menu \"More\"\n" + count);
  deleteFirst(2);
  EXPECT_EQ(update(count), count.substr(0, count.size() - 1) + closed);
}

// Nobody could change them otherwise.
TEST(Updating, TakesNewFilesAndPluginsForClients) {
  // Files and plug-ins are taken from the text at an update, too. Clients must be able to see from
  // the date that one has changed, and the switches must agree with the plug-ins.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // Returns the date and the contents of each stored file under its name. The switches of the
  // plug-ins come from another place and are added under a name of their own, with the date 0, so
  // that one comparison covers both.
  const auto update = [&](const std::string& more) {
    UpdateDatabase(Write("new.zvt", text + more), {}, path);
    Store store(path, Store::kRead);
    std::map<std::string, std::pair<int64_t, std::string>> files;  // dates and contents
    Rows rows = store.Query("SELECT name, date, data FROM file");
    while (rows.Next())
      files[std::string(rows.Bytes(0))] = {rows.Int(1), std::string(rows.Bytes(2))};
    files["switches"].second = store.Meta("plugins");
    return files;
  };
  const std::string one = "plugin \"One.bundle\" from one.pack";
  Write("one.pack", "old");
  auto before = update(one + "\nfile 3 \"List\" 'TEXT' 'ZvCh' from one.pack\n");
  // The file "List" has left the text and stays, and the unchanged plug-in keeps its date.
  // Otherwise clients would fetch it again for nothing.
  EXPECT_EQ(update(one + "\n"), before);

  Write("one.pack", "new");
  Write("two.pack", "2");
  auto after = update("plugin \"Two.bundle\" from two.pack\n" + one + " off\n");
  EXPECT_EQ(after["One.bundle.pack"].second, "new");
  // The new date must be at least 10 greater than the old one, even though both updates run almost
  // at the same time.
  EXPECT_GE(after["One.bundle.pack"].first, before["One.bundle.pack"].first + 10);
  EXPECT_EQ(after["List"], before["List"]);
  EXPECT_EQ(after["Two.bundle.pack"].second, "2");
  const std::string index = after["Cache.xml"].second, switches = after["switches"].second;
  for (const char* name : {"<Name>One.bundle</Name>", "<Name>Two.bundle</Name>"})
    EXPECT_NE(index.find(name), index.npos) << index;
  // Each plug-in has a record of 158 bytes, with its switch in byte 49. The first is "One.bundle",
  // which was turned off, although the text names "Two.bundle" before it.
  ASSERT_EQ(switches.size(), 2u * 158);
  EXPECT_EQ(switches[49], 0);
  EXPECT_EQ(switches[158 + 49], 1);
}

// Pictures are stored even when no form names them, both at the first building and when an update
// brings another one from the same file.
TEST(Building, TakesPicturesWithoutForms) {
  MakeTestDatabase();
  const std::string folder = TestHomeFolder(), path = folder + "/pictures.zvdb",
                    text = ReadWholeFile(folder + "/test.zvt");
  std::filesystem::copy_file(TestSourceFolder() + "/sample/pictures/anna.png",
                             folder + "/anna.png");
  BuildDatabase(Write("new.zvt", text + "picture 1 \"Anna\" from anna.png\n"), {}, path);
  UpdateDatabase(Write("new.zvt", text + "picture 1 \"Anna\" from anna.png\n" +
                                      "picture 2 \"Bert\" from anna.png\n"),
                 {}, path);
  Store store(path, Store::kRead);
  DatabaseResources resources(store);
  for (const int16_t picture : {1, 2})
    EXPECT_TRUE(resources.Has(kStructureFile, "PICT"_4, picture)) << picture;
}

// Its author changes the tables in the text, and all else in the program.
TEST(Updating, LeavesFormsAndMethodsThatTheTextNeverHad) {
  // The form and the method come from a resource file at one update, and the next one has neither
  // that file nor a word about them. They must not be taken for things that the author has
  // deleted.
  const std::string path = MakeTestDatabase();
  const std::string text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // A list of forms has six bytes in front, then one record for each form, which begins with the
  // name in 32 bytes. Zeros fill the rest of the record.
  const std::string forms =
      Bytes("0000 0000 0000 p32'List'") + std::string(sizeof(FormRecord) - 32, '\0');
  std::string resources;
  WriteResFile({0,
                {{"TPZv"_4, 0, 0, "", Bytes("p32'Lend' 0001 z10")},
                 {"CCZv"_4, 1, 0, "", "code"},
                 {"TFZv"_4, 1, 0, "", forms},
                 {"FOZv"_4, 1, 0, "", "form"}}},
               resources);
  UpdateDatabase(Write("new.zvt", text), {Write("new.rsrc", resources)}, path);

  const std::string more = "table 3 \"Projects\"\n  field 1 \"ID\" longint unique\nuser 1";
  std::string changed = text;
  // The six characters of "user 1" are replaced by a text that ends with them, which puts the new
  // table in front of the first user.
  changed.replace(changed.find("user 1"), 6, more);
  UpdateDatabase(Write("new.zvt", changed), {}, path);
  const std::string dump = DumpDatabase(path);
  for (const char* line : {"table 3 \"Projects\"\n", "form 1 \"List\""})
    EXPECT_NE(dump.find(line), dump.npos) << line << dump;
  const TestServer server(path);
  TestClient client(server);
  for (const auto& [resource, body] : {std::pair{"'CCZv' 0001", "code"}, {"'FOZv' 0001", "form"}})
    EXPECT_EQ(
        client.Ask(24, Bytes(std::string("00000001 ") + resource + " 0000")).body.substr(0, 4),
        body);
}

// Their numbers change with each subtable that comes before theirs.
TEST(Updating, LeavesFormsOfSubtablesAsDesignersHaveChangedThem) {
  // "2.4" means the fourth field of table 2, a subtable. Its definition and forms are stored under
  // a number that counts the subtables of all tables in order.
  const std::string path = MakeTestDatabase(),
                    text = ReadWholeFile(TestHomeFolder() + "/test.zvt") +
                           "form 2.4 \"Row\" output from row.form\n"
                           "form 2.4 \"Wide\" output from wide.form\n";
  Write("row.form", "form \"Row\"\nmethod <<\n$a:=1\n>>\n");
  Write("wide.form", "form \"Wide\"\n");
  UpdateDatabase(Write("new.zvt", text), {}, path);
  {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources resources(store);
    std::string list = resources.DataOf(kTableFormsType, kFirstSubtable);
    // Bytes 2 and 3 of the list say which form is shown. Together with the changed method below,
    // this is the designer's work that the update must carry along.
    list[3] = 2;  // the second one is shown
    resources.Put(kStructureFile, kTableFormsType, kFirstSubtable, list, 1);
    resources.Put(kStructureFile, kCodeType, 1, "typed", 1);
    change.Commit();
  }
  std::string more = text;
  // The new subtable belongs to table 1 and comes before the phones, whose number grows from 10001
  // to 10002.
  more.insert(more.find("table 2"), "  field 6 \"Days\" subtable { field 1 \"Day\" date }\n");
  UpdateDatabase(Write("new.zvt", more), {}, path);
  Store store(path, Store::kRead);
  DatabaseResources resources(store);
  // Under the new number the list still has two forms, and the second is still the one that is
  // shown.
  EXPECT_EQ(resources.DataOf(kTableFormsType, kFirstSubtable + 1).substr(0, 4), Bytes("0002 0002"));
  EXPECT_EQ(resources.DataOf(kCodeType, 1), "typed");
}

// Forms know tips and styles by numbers, and the text may have new ones before them.
TEST(Updating, LeavesFormsAsDesignersHaveChangedThemWhenOthersGetTipsAndStyles) {
  // Stored forms contain numbers of tips and styles, and these differ from the order in the text.
  // The update must tell a change of such numbers from a real change of the form.
  const std::string path = MakeTestDatabase();
  std::string text =
      ReadWholeFile(TestHomeFolder() + "/test.zvt") +
      "style \"Small\" font \"Arial\" size 9\nstyle \"Large\" font \"Arial\" size 30\n"
      "tip \"Since\" \"First\"\ntip \"Until\" \"Last\"\n"
      "form 1 \"Entry\" input from entry.form\n";
  const auto change = [&](std::string_view from, std::string_view to) {
    text.replace(text.find(from), from.size(), to);
  };
  const auto update = [&] {
    UpdateDatabase(Write("new.zvt", text), {}, path);
    Store store(path, Store::kRead);
    DatabaseResources resources(store);
    return resources.DataOf(kFormType, 1);
  };
  Write("entry.form",
        "form \"Entry\"\ntitle \"Firm\"\nfield Name at 1,1 60x20 tip=\"Until\" sheet=\"Large\"\n");
  std::string form = update();
  // The new title is as long as the old one, so the form's data keep their structure. The text
  // still says "Firm".
  form.replace(form.find("Firm"), 4, "Shop");
  {
    Store store(path, Store::kOpen);
    Change whole(store);
    DatabaseResources(store).Put(kStructureFile, kFormType, 1, form, 1);
    whole.Commit();
  }
  // A style is added before the others, one tip gives way to another, and a field gets a new type.
  // The lines of the form itself are unchanged, so the designer's "Shop" must stay to the last
  // byte.
  change("style \"Small\"", "style \"Bold\" font \"Arial\" bold\nstyle \"Small\"");
  change("tip \"Since\" \"First\"", "tip \"Kind\" \"Of firms\"");
  change("\"Name\" alpha 20 indexed", "\"Name\" text");
  EXPECT_EQ(Hex(update()), Hex(form));
  const std::string dump = DumpDatabase(path);
  // "Since" has left the text but keeps its number 1, and "Until" keeps 2. The new "Kind" goes
  // behind them, whatever its place in the text.
  EXPECT_NE(dump.find("tip \"Since\" \"First\"\ntip \"Until\" \"Last\"\ntip \"Kind\""), dump.npos)
      << dump;
  change("tip \"Until\"", "tip \"Sum\" \"Of all\"\ntip \"Until\"");
  // With "h=grow" the author has really changed the form, so it is now written anew from the text.
  Write("entry.form",
        "form \"Entry\"\ntitle \"Shop\"\nfield Name at 1,1 60x20 tip=\"Until\" "
        "sheet=\"Large\" h=grow\n");
  const std::string next = update();
  EXPECT_NE(next, form);
  EXPECT_NE(next.find("FILD"), next.npos);
  constexpr size_t kTip = 20;  // behind the chunk's name: size, frame, spelling, lines, 0
  // "Until" is the third tip of the text, after "Kind" and "Sum", but it is number 2 in the
  // database. The form must have the database's number, or it would show the words of another tip.
  EXPECT_EQ(Hex(next.substr(next.find("FILD") + kTip, 2)), "0002");
}

// It would run in the place of what the methods say now.
TEST(Updating, KeepsNoMachineCodeOfOtherMethods) {
  // Machine code is stored by the number of its method. It may be taken over only if that number
  // means the same method in the text and in the database.
  const std::string path = MakeTestDatabase(), text = ReadWholeFile(TestHomeFolder() + "/test.zvt");
  // Writes the method's source, updates the database and returns the machine code that is stored
  // under number 1, or nothing when there is none.
  const auto codeAfter = [&](const std::string& go, const std::string& more) {
    Write("go.txt", go);
    UpdateDatabase(Write("new.zvt", text + more + "method \"Go\" from go.txt\n"), {}, path);
    Store store(path, Store::kRead);
    return DatabaseResources(store).DataOf("MPPC"_4, 1);
  };
  const std::string code = "resource 'MPPC' 0 hex 00\nresource 'MPPC' 1 hex ";
  EXPECT_EQ(codeAfter("$a:=1\n", code + "01\n"), "\1");
  EXPECT_EQ(codeAfter("$a:=2\n", code + "02\n"), "\2");
  Write("add.txt", "$a:=0\n");
  // "Add" stands before "Go" in the text, so the text's code 1 is that of "Add" and its code 2
  // that of "Go". In the database "Go" has kept number 1. Code 03 would run there in the place of
  // "Go", so it must not be stored.
  EXPECT_EQ(
      codeAfter("$a:=2\n", code + "03\nresource 'MPPC' 2 hex 02\nmethod \"Add\" from add.txt\n"),
      "")
      << "this is the number of \"Go\" in the database";
}

// They are as large as the form was.
TEST(Updating, ForgetsWhereUsersHadTheWindowOfAChangedForm) {
  // A remembered window is kept as long as the form stays the same, and is forgotten when the
  // form's data change.
  const std::string path = MakeTestDatabase(), source = TestHomeFolder() + "/test.zvt";
  const auto keepsPlace = [&](const std::string& form) {
    std::string resources;
    WriteResFile({0, {{"FOZv"_4, 1, 0, "", form}}}, resources);
    UpdateDatabase(source, {Write("new.rsrc", resources)}, path);
    Store store(path, Store::kOpen);
    return DatabaseResources(store).Has(kStructureFile, "POSW"_4, 1);
  };
  keepsPlace("small");
  {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources(store).Put(kStructureFile, "POSW"_4, 1, "place", 1);
    change.Commit();
  }
  // The same data are given again, so the update must compare contents. That a form was in the
  // resource file isn't reason enough to drop the place.
  EXPECT_TRUE(keepsPlace("small"));
  EXPECT_FALSE(keepsPlace("large"));
}

// They are copies of it, and users could reach them no more.
TEST(Updating, RefusesAnotherFormWhereUsersHaveMadeTheirOwn) {
  // Users' own forms are bound to the structure's form by a stamp. An update may not replace a
  // form while there are copies with its present stamp.
  const std::string path = MakeTestDatabase(), source = TestHomeFolder() + "/test.zvt";
  const auto form = [](int stamp) {
    // The size 0x12 is 18: four bytes each for "LAYO", "Vers" and the inner size, and six of
    // contents. The stamp is the last digit of a number with eight, so it must be from 0 to 9.
    return Bytes("'FORM' 00000012 'LAYOVers' 00000006 0003 0000000" + std::to_string(stamp));
  };
  // Returns the message of a refused update, or an empty string when it went through.
  const auto update = [&](const std::string& data) {
    const std::string list =
        Bytes("0001 0000 0000 p32'Entry' 0001") + std::string(sizeof(FormRecord) - 34, '\0');
    std::string resources;
    WriteResFile({0, {{"TFZv"_4, 1, 0, "", list}, {"FOZv"_4, 1, 0, "", data}}}, resources);
    try {
      UpdateDatabase(source, {Write("new.rsrc", resources)}, path);
      return std::string();
    } catch (const std::runtime_error& error) {
      return std::string(error.what());
    }
  };
  const auto put = [&](int32_t file, ResType type, int16_t id, const std::string& data) {
    Store store(path, Store::kOpen);
    Change change(store);
    DatabaseResources(store).Put(file, type, id, data, 1);
    change.Commit();
  };
  EXPECT_EQ(update(form(2)), "");
  // Lists two forms of users by number, length of the name and name: 7 is "Mine" and 8 is "Old".
  // Their data follow in the next two lines.
  put(kCustomFile, "FOZU"_4, 1, Bytes("00000001 00000002 0007 0005 p5'Mine' 0008 0004 p4'Old'"));
  put(kCustomFile, "FOZv"_4, 7, form(2) + "wide");
  // Its stamp is 1, while the structure's form has 2. It belongs to an earlier state of the form
  // and is no obstacle any more, so the message below must not name it.
  put(kCustomFile, "FOZv"_4, 8, form(1));
  // The form is the same as before, so no copy would be cut off, and the update is allowed.
  EXPECT_EQ(update(form(2)), "");
  const std::string error = update(form(2) + "new");
  EXPECT_NE(error.find("form \"Entry\""), error.npos) << error;
  EXPECT_NE(error.find(": \"Mine\""), error.npos) << error;
  EXPECT_EQ(error.find("Old"), error.npos) << error;
  // A form with stamp 0 has no copies that could be reached, so "Mine" no longer prevents the
  // change.
  put(kStructureFile, "FOZv"_4, 1, form(0));  // users may change it no more
  EXPECT_EQ(update(form(2) + "new"), "");
}

// The server reads full stops, and clients what their desktops write: neither may have to read it.
TEST(Updating, StoresTheValuesOfFieldsThatGetAnotherType) {
  // Changes the types of all fields and changes them back. Values must be converted in the records
  // themselves, because otherwise each reader would have to interpret them in its own way.
  const std::string path = TestHomeFolder() + "/t.zvdb", head = "database \"T\"\ntable 1 \"T\"\n";
  Write("t.csv",
        "ID,Price,Day,At,Paid,Sum,Left\n1,12.25,2004-03-05,13:05:00,yes,1234.5,-3661\n"
        "2,,,00:00:09,no,0,5\n");
  BuildDatabase(Write("t.zvt", head + "field 1 \"ID\" longint unique\nfield 2 \"Price\" alpha 20 "
                                      "indexed\nfield 3 \"Day\" text\nfield 4 \"At\" time\n"
                                      "field 5 \"Paid\" boolean\nfield 6 \"Sum\" real\n"
                                      "field 7 \"Left\" longint\n"
                                      "data 1 from t.csv\nuser 1 \"Designer\"\n"),
                {}, path);
  // Returns the rows of the dump from record 0 on. They begin behind the line end in front of "0
  // (".
  const auto update = [&](const std::string& fields) {
    UpdateDatabase(Write("t.zvt", head + fields + "user 1 \"Designer\"\n"), {}, path);
    const std::string dump = DumpDatabase(path);
    return dump.substr(dump.find("\n0 (") + 1);
  };
  {  // as older programs did it, which left the values as they were
    Store store(path, Store::kOpen);
    DatabaseResources resources(store);
    auto table = ReadTable(resources.DataOf(kTableType, 1));
    // The definition says real now, while the records still have "12.25" as text. The next update
    // sees the same type in the text and in the definition and must convert the values
    // nevertheless. Index 1 is the second field, "Price".
    table->fields[1].type = kRealField;
    Change change(store);
    resources.Put(kStructureFile, kTableType, 1, WriteTable(*table), 1);
    change.Commit();
  }
  // The longint -3661 becomes a time in seconds: 3600 + 60 + 1, so -01:01:01. An empty price
  // becomes 0 and an empty day the empty date.
  EXPECT_EQ(update("field 1 \"ID\" alpha 10 unique\nfield 2 \"Price\" real indexed\n"
                   "field 3 \"Day\" date\nfield 4 \"At\" alpha 8\nfield 5 \"Paid\" alpha 3\n"
                   "field 6 \"Sum\" text\nfield 7 \"Left\" time\n"),
            "0 (\"1\", 12.25, 2004-03-05, \"13:05:00\", \"yes\", \"1234.5\", -01:01:01)\n"
            "1 (\"2\", 0, 00-00-00, \"00:00:09\", \"no\", \"0\", 00:00:05)\n");
  {
    const TestServer server(path);
    TestClient client(server);
    // Looks for the price by its index, as a real of ten bytes. The exponent 0x4002 is 3 above
    // 0x3FFF, and 0xC4 / 0x80 is 1.53125, which times 8 gives the 12.25 of the first record. It is
    // found only if the index was made from converted values.
    Play(client, {{79, "01 00 4002 C400 0000 0000 0000 z74 0002 FFFF", "00000000"}});
  }
  // On the way back the empty price remains "0", because the number no longer tells that nothing
  // was there. An empty date does become an empty text again.
  EXPECT_EQ(update("field 1 \"ID\" longint unique\nfield 2 \"Price\" alpha 5\n"
                   "field 3 \"Day\" text\nfield 4 \"At\" time\nfield 5 \"Paid\" boolean\n"
                   "field 6 \"Sum\" real\nfield 7 \"Left\" alpha 9\n"),
            "0 (1, \"12.25\", \"2004-03-05\", 13:05:00, yes, 1234.5, \"-01:01:01\")\n"
            "1 (2, \"0\", \"\", 00:00:09, no, 0, \"00:00:05\")\n");
}

// The values to be converted lie inside a subtable and in a subtable within it. The text and the
// photo beside them must come through unchanged.
TEST(Updating, StoresTheValuesOfSubrecordsAnewBesideLongOnes) {
  const std::string path = TestHomeFolder() + "/t.zvdb";
  // Builds the text with one type for both fields "Price", at either depth, and another for the
  // last field, so that the two versions differ in nothing else.
  const auto text = [](const std::string& type, const std::string& last) {
    return "database \"T\"\ntable 1 \"T\"\nfield 1 \"Notes\" text\nfield 2 \"Rows\" subtable { "
           "field 1 "
           "\"Notes\" text; field 2 \"Price\" " +
           type + "; field 3 \"Inner\" subtable { field 1 \"Price\" " + type +
           " } }\nfield 3 \"Photo\" blob\nfield 4 \"Phones\" " + last + "\nuser 1 \"Designer\"\n";
  };
  BuildDatabase(Write("t.zvt", text("alpha 10", "text")), {}, path);
  {
    // Makes one row of the outer subtable. Values are added in the order of the fields, and the
    // rows of the inner subtable go in as finished bytes.
    const auto row = [](const std::string& notes, const std::string& price,
                        const std::string& rows) {
      RecordWriter record;
      record.Add(kTextField, notes);
      record.Add(kAlphaField, price);
      record.AddSubtable(rows);
      return record.Finish();
    };
    RecordWriter inner, record;
    inner.Add(kAlphaField, "0.5");
    record.Add(kTextField, "long");
    // The first row has two inner rows and the second none, so the conversion also meets an empty
    // price and an empty inner subtable.
    record.AddSubtable(row("first", "1.5", inner.Finish() + inner.Finish()) + row("", "", ""));
    record.Add(kBlobField, "photo");
    record.Add(kTextField, "");
    const TestServer server(path);
    TestClient client(server);
    EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + record.Finish()).status);
  }
  // Both prices become real, and the last field, a text without contents, becomes a subtable
  // without rows.
  UpdateDatabase(Write("t.zvt", text("real", "subtable { field 1 \"Phone\" text }")), {}, path);
  const std::string dump = DumpDatabase(path);
  EXPECT_TRUE(dump.ends_with(
      "0 (\"long\", { (\"first\", 1.5, { (0.5) (0.5) }) (\"\", 0, { }) }, 5 bytes, { })\n"))
      << dump;
}

// Data from a file go into a table when it is new. In one that exists already, they would come in
// a second time at each update.
TEST(Updating, FillsNewTablesAlone) {
  const std::string path = TestHomeFolder() + "/t.zvdb",
                    text =
                        "database \"T\"\ntable 1 \"T\"\nfield 1 \"ID\" longint unique\n"
                        "data 1 from t.csv\nuser 1 \"Designer\"\n",
                    more = text +
                           "table 2 \"Countries\"\nfield 1 \"Code\" alpha 2 unique\n"
                           "field 2 \"Name\" alpha 20 indexed\ndata 2 from countries.csv\n";
  Write("t.csv", "ID\n7\n");
  BuildDatabase(Write("t.zvt", text), {}, path);
  Write("countries.csv", "Code,Name\nDE,Germany\nde,Denmark\n");
  // "DE" and "de" count as equal in a unique field, so the file is faulty. The table must not be
  // left behind empty or half filled.
  EXPECT_THROW(UpdateDatabase(Write("t.zvt", more), {}, path), TextFault);
  EXPECT_EQ(DumpDatabase(path).find("Countries"), std::string::npos);
  Write("countries.csv", "Code,Name\nDE,Germany\nDK,Denmark\n");
  // The second round finds both tables there and must not read their files again: 7 and the two
  // countries still stand there once.
  for (int times = 0; times < 2; ++times) {
    UpdateDatabase(Write("t.zvt", more), {}, path);
    const std::string dump = DumpDatabase(path);
    EXPECT_NE(dump.find("longint unique\n0 (7)\ntable 2"), dump.npos) << dump;
    EXPECT_TRUE(dump.ends_with("indexed\n0 (\"DE\", \"Germany\")\n1 (\"DK\", \"Denmark\")\n"))
        << dump;
    const TestServer server(path);
    TestClient client(server);
    // Another "DK" must be refused, which shows that the unique index knows the records that were
    // read from the file.
    EXPECT_NE(0, client
                     .Ask(
                         4, Bytes("FFFFFFFD 0002") +
                                [] {
                                  RecordWriter again;
                                  again.Add(kAlphaField, "DK");
                                  again.Add(kAlphaField, "Danmark");
                                  return again.Finish();
                                }())
                     .status);
  }
}

// An update that would lose or damage values is refused with the name of the table and the field,
// and the stored rows stay as they were.
TEST(Updating, RefusesByNameWhatWouldBeLost) {
  const std::string path = MakeTestDatabase(), source = TestHomeFolder() + "/test.zvt";
  std::string text = ReadWholeFile(source);
  text.insert(text.find("table 2"), "  field 6 \"Fax\" text\n  field 7 \"Logo\" blob\n");
  UpdateDatabase(Write("new.zvt", text), {}, path);
  {
    const TestServer server(path);
    TestClient client(server);
    RecordWriter firm;
    // The greatest 16-bit integer is 32767, so 70000 can't be kept when "ID" becomes an integer.
    // The other cases need a value in their field in the same way, such as the "logo" below.
    firm.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(70000)));
    firm.Add(kAlphaField, "Rom");
    firm.Add(kDateField, std::string(6, '\0'));
    firm.Add(kRealField, std::string(10, '\0'));
    firm.Add(kTextField, "");
    firm.Add(kTextField, "");
    firm.Add(kBlobField, "logo");
    EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + firm.Finish()).status);
  }
  const std::string before = DumpStoredRows(path);
  // Each case replaces one part of the text. They cover fields that are taken out, moved, renamed,
  // shortened, given another type or made unique.
  const struct {
    std::string from, to, problem;
  } cases[] = {
      {"  field 7 \"Logo\" blob\n", "", "Firms.Logo"},
      {"field 7 \"Logo\"", "field 7 \"Mark\" blob\n  field 8 \"Logo\"",
       "Firms.Logo has 1 values, and stands elsewhere"},
      {"\"Logo\" blob", "\"Logo\" text", "Firms.Logo has 1 values"},
      {"\"ID\" longint", "\"ID\" integer", "Firms.ID has 1 values"},
      {"field 3 \"Since\" date", "field 3 \"Sales\" real", "Firms.Since"},
      {"\"Name\" alpha 20 indexed", "\"Name\" alpha 4 indexed", "Firms.Name has 1 values"},
      {"\"Turnover\" real", "\"Turnover\" integer", "Firms.Turnover has 1 values"},
      {"\"Since\" date", "\"Since\" date unique", "Firms.Since can't be unique"},
  };
  // Requires both the message and the unchanged rows. If nothing is thrown, the text stays empty
  // and the first check fails.
  const auto expectRefusal = [&](const std::string& changed, const std::string& problem) {
    std::string told;
    try {
      UpdateDatabase(Write("new.zvt", changed), {}, path);
    } catch (const std::runtime_error& error) {
      told = error.what();
    }
    EXPECT_NE(told.find(problem), told.npos) << problem << ": " << told;
    EXPECT_EQ(before, DumpStoredRows(path)) << problem;
  };
  const auto with = [](std::string changed, const std::string& from, const std::string& to) {
    return changed.replace(changed.find(from), from.size(), to);
  };
  for (const auto& [from, to, problem] : cases) expectRefusal(with(text, from, to), problem);
  // The second table takes the first one's name in small letters. Names are compared without
  // regard to capitals, so it is recognized as a table in the wrong place.
  expectRefusal(with(with(text, "\"Firms\"", "\"Old\""), "\"People\"", "\"firms\""),
                "firms stands in the place of People");
  expectRefusal(with(text, "table 2", "table 2 \"Projects\"\n  field 1 \"ID\" longint\ntable 3"),
                "Projects stands in the place of People");
  // Empty texts are no values that a number would lose.
  UpdateDatabase(Write("new.zvt", with(text, "\"Fax\" text", "\"Fax\" longint")), {}, path);
  EXPECT_NE(DumpDatabase(path).find("\"Fax\" longint"), std::string::npos);
}

// Whether two names are equal depends on the language settings stored in the database. An update
// that makes a field unique must compare as the server will do later.
TEST(Updating, ComparesRecordsAsTheDatabaseDoes) {
  const auto text = [](const std::string& more) {
    return "database \"Firms\"\ntable 1 \"Firms\"\n  field 1 \"Name\" alpha 20" + more;
  };
  const std::string unique = " unique\ntable 2 \"Towns\"\n  field 1 \"Name\" alpha 20 unique\n",
                    swedish = "\nresource 'TRI2' -3 hex 5356\n",
                    german = "\nresource 'DICS' -1 hex 0082\n";
  const auto update = [&](const std::string& settings, const std::string& names) {
    const std::string path = TestHomeFolder() + "/firms.zvdb";
    // BuildDatabase refuses a file that exists, and both calls use the same path.
    std::filesystem::remove(path);
    Write("names.csv", "Name\n" + names);
    BuildDatabase(Write("firms.zvt", text(settings + "data 1 from names.csv\n")), {}, path);
    try {
      // The new text doesn't repeat the settings, so they have to come from the database. The old
      // field becomes unique, and a new table with a unique field is filled with the same names.
      UpdateDatabase(Write("new.zvt", text(unique + "data 2 from names.csv\n")), {}, path);
      return std::string("done");
    } catch (const std::runtime_error& error) {
      return std::string(error.what());
    }
  };
  // With the first settings, "a" and "ä" are different letters and both names may stand in a
  // unique field. With the second, "ss" and "ß" are equal, and the update is refused.
  EXPECT_EQ(update(swedish, "Hallen\nHällen\n"), "done");
  EXPECT_NE(update(german, "Strasse\nStraße\n").find("can't be unique"), std::string::npos);
}

TEST(Building, ReadsRowsOfValuesOrNamesTheirLine) {
  // Puts each value between angle brackets, so that spaces and empty values can be seen. A fault
  // is added behind the rows read before it, without the folder, so that the expected text doesn't
  // depend on where the test runs.
  const auto read = [](std::string_view text) {
    std::string rows;
    try {
      DataFile file(Write("data.csv", text));
      // An empty row means the end of the file. A line with an empty value still gives a row with
      // one value in it.
      for (auto row = file.Next(); !row.empty(); row = file.Next()) {
        for (const std::string& value : row) rows += "<" + value + ">";
        rows += "\n";
      }
    } catch (const TextFault& fault) {
      return rows + std::string(fault.what()).substr(TestHomeFolder().size() + 1);
    }
    return rows;
  };
  const std::pair<const char*, const char*> cases[] = {
      {"ID,Name\r\n7,\"Rio\r\nSul\"\r\n3,Oslo", "<7><Rio\rSul>\n<3><Oslo>\n"},
      {"ID,Name\n1,6\" pipe\n2,8\" pipe\n", "<1><6\" pipe>\n<2><8\" pipe>\n"},
      {"ID,Name\n1,\"6\"\" pipe, long\"\n,\"\"", "<1><6\" pipe, long>\n<><>\n"},
      {"Name\n=LINK(\"x\")\n \"a, b\" \n", "<=LINK(\"x\")>\n< a, b >\n"},
      {"Name\n\"6\" pipe\"\n", "data.csv:2: a quote within quotation marks must stand there twice"},
      {"Name\n\"a\nb\"\nDvo\xC5\x99\xC3\xA1k\n",
       "<a\rb>\ndata.csv:4: \"Dvo\xC5\x99\xC3\xA1k\" has characters that databases don't know"},
      {"ID,Name\n1\n", "data.csv:2: there are 1 values instead of 2"},
      {"Name\n\"open\n", "data.csv:2: a quote isn't closed"},
      {"", "data.csv: the names of the fields are missing"}};
  for (const auto& [text, rows] : cases) EXPECT_EQ(read(text), rows) << text;
}

// Line ends of "\r\n" must leave no "\r" in names or values, neither in the text nor in the data.
TEST(Building, ReadsLinesOfOtherSystemsAndCountsOn) {
  Write("data.csv", "ID,Name\r\n7,Rio\r\n3,Oslo\r\n");
  const std::string path = TestHomeFolder() + "/t.zvdb";
  BuildDatabase(
      Write("t.zvt",
            "database \"T\"\r\ntable 1 \"T\"\r\nfield 1 \"ID\" longint unique\r\n"
            "field 2 \"Name\" alpha 10\r\ndata 1 from data.csv\r\nuser 1 \"Designer\"\r\n"),
      {}, path);
  const TestServer server(path);
  TestClient client(server);
  // The counter takes the greatest number, 7, and not that of the last record, 3. Otherwise a
  // later record would get a number that is taken.
  Play(client, {{88, "0001", "00000007"}});  // the next one is 8
}

// Builds from a text, a resource file and a classic one together, and reads the results the way
// clients do.
TEST(Building, MakesMenusAndTakesPicturesOfTheLibrary) {
  std::string file;
  // The library's list says that "Logo" is picture 5, and "PICT" 5 has its data. The field in the
  // data file names the picture, so the build has to go through this list.
  WriteResFile(
      {0, {{"PIC#"_4, 128, 0, "", Bytes("0001 p32'Logo' 0005")}, {"PICT"_4, 5, 0, "", "pixels"}}},
      file);
  Write("data.csv", "Photo\nLogo\n\"\"\n");
  std::string classic;
  WriteResFile({0, {{"PICT"_4, 9, 0, "", "old"}}}, classic);
  Write("classic.rsrc", classic);
  const std::string path = TestHomeFolder() + "/t.zvdb";
  BuildDatabase(Write("t.zvt", R"(database "T"
table 1 "T"
  field 1 "Photo" picture
menubar 1
  menu "Firms"
    item "Count" method "Count" process key K picture 7
    item -
    item "Quit" action 27
user 1 "Designer"
classic resources from classic.rsrc
data 1 from data.csv
)"),
                {Write("library.rsrc", file)}, path);
  const TestServer server(path);
  TestClient client(server);
  EXPECT_EQ(Hex(Bytes("0001 0001")),
            Hex(client.Ask(24, Bytes("00000001 'LIBA' 0000")).body.substr(0, 4)));
  // The bar has 12 bytes in front, beginning with the number of its menus, and one entry of six
  // with menu 1, which makes 18.
  EXPECT_EQ(Hex(Bytes("0001 0000 0000 z6 0001 z4")),
            Hex(client.Ask(24, Bytes("00000001 'BAZv' 0001")).body.substr(0, 18)));
  // The menu has 24 bytes in front and three items of 86. Picture 7 is stored as 00020007, and the
  // action 27 of "Quit" as 0x001B.
  EXPECT_EQ(
      Hex(Bytes("0003 p16'Firms' z6 p32'Count' p32'Count' 05 01 0000 'K' 00 0000 0000 0000 0000 z4 "
                "00020007 p32'-' z32 02 00 z20 p32'Quit' z32 01 00 0000 00 00 0000 0000 001B z10")),
      Hex(client.Ask(24, Bytes("00000001 'MENZ' 0001")).body.substr(0, 24 + 3 * 86)));
  // The last 12 bytes of the record are the six of "pixels" and six more that belong to the
  // picture.
  const std::string record = client.Ask(2, Bytes("00000000 FFFF")).body;
  EXPECT_EQ("pixels" + Bytes("z6"), record.substr(record.size() - 12)) << "with its three numbers";
  EXPECT_EQ(classic.size(), ByteReader(client.Ask(121, Bytes("0001")).body).U32());
}

// A dump with stored rows must be a full copy: a database built from it gives the same dump again
// and goes on with the same counters.
TEST(Building, MakesTheSameDatabaseOfItsDump) {
  const std::string path = MakeTestDatabase(), copy = TestHomeFolder() + "/copy.zvdb";
  const std::string text = DumpStoredRows(path);
  BuildDatabase(Write("dump.zvt", text), {}, copy);
  EXPECT_TRUE(text == DumpStoredRows(copy));
  EXPECT_EQ(DumpDatabase(path), DumpDatabase(copy));
  EXPECT_NE(std::string::npos,
            DumpDatabase(path).find("  field 2 \"Firm\" longint -> 1.1 auto-one auto-many\n"));
  const TestServer server(copy);
  TestClient client(server);
  Play(client, {{17, "0001", "00000003"}, {88, "0001", "00000003"}});
}

// As a full disk leaves it. What is missing may be the users.
TEST(Building, RefusesADumpThatIsCutOff) {
  // Tries the dump cut off after each of its lines. None of these parts may pass for a whole
  // database, and none may leave a file behind.
  const std::string text = DumpStoredRows(MakeTestDatabase()),
                    copy = TestHomeFolder() + "/copy.zvdb";
  // The first round takes an empty text, and each further one a line more. The loop ends because
  // the dump closes with a line end, which sets the end to the size of the text.
  for (size_t end = 0; end < text.size(); end = text.find('\n', end) + 1) {
    EXPECT_THROW(BuildDatabase(Write("cut.zvt", text.substr(0, end)), {}, copy), TextFault) << end;
    EXPECT_FALSE(std::filesystem::exists(copy));
  }
  // The first line is needed, too: without it, the rest is refused even though its end is there.
  const size_t line = text.find('\n') + 1;
  EXPECT_THROW(BuildDatabase(Write("cut.zvt", text.substr(line)), {}, copy), TextFault);
  // A text that begins with a statement "database" of its own is taken without the closing line
  // that starts with "rows", and gives the same stored rows.
  const std::string older = "database \"Old\"\n" + text.substr(0, text.rfind("rows "));
  BuildDatabase(Write("older.zvt", older), {}, copy);
  EXPECT_TRUE(text == DumpStoredRows(copy));
}

// Quotes and backslashes must be written with a backslash before them, so that the statement in
// the dump is the same as the one that was read.
TEST(Dumping, WritesTextsAsTheyAreRead) {
  const std::string path = TestHomeFolder() + "/t.zvdb",
                    choices = R"(choices "Pipes" "3\" pipe" "a\\b" "plain")";
  BuildDatabase(Write("t.zvt", "database \"T\"\ntable 1 \"T\"\n" + choices + "\nuser 1 \"Me\"\n"),
                {}, path);
  const std::string dump = DumpDatabase(path);
  EXPECT_NE(dump.find(choices + "\n"), dump.npos) << dump;
}

// The field refers to its choices by name in the text, and the dump must find that name again and
// write the statement as it was.
TEST(Dumping, NamesTheChoicesOfFields) {
  const std::string path = TestHomeFolder() + "/choices.zvdb",
                    field = "\"Kind\" alpha 9 choices \"Kinds\"";
  BuildDatabase(
      Write("choices.zvt",
            "database \"C\"\nchoices \"Kinds\" \"a\"\ntable 1 \"T\"\nfield 1 " + field + "\n"),
      {}, path);
  EXPECT_NE(DumpDatabase(path).find(field), std::string::npos) << DumpDatabase(path);
}

// Also while the last changes still lie beside the file.
TEST(Dumping, ChangesNothingOnTheDisk) {
  const std::string path = MakeTestDatabase();
  // Reads the database and the files beside it that begin with its name. The map thus also shows
  // when a dump makes, changes or removes one of them.
  const auto files = [&] {
    std::map<std::string, std::string> contents;
    for (const auto& file :
         std::filesystem::directory_iterator(std::filesystem::path(path).parent_path()))
      if (file.path().filename().string().starts_with("test.zvdb"))
        contents[file.path()] = ReadTestFile(file.path());
    return contents;
  };
  // The file of the lock is taken away first, because otherwise one left behind by the dump could
  // not be noticed.
  std::filesystem::remove(path + ".lock");
  const auto untouched = files();
  DumpDatabase(path);
  EXPECT_TRUE(untouched == files());
  {
    TestServer server(path);
    TestClient client(server);
    EXPECT_EQ(client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(100, "Later")).status, 0);
    EXPECT_THROW(DumpDatabase(path), StorageError) << "a server works on it";
    // Ends the server without letting it finish properly, so that the last changes are still in
    // the files beside the database.
    server.Kill();
  }
  const auto cutOff = files();
  // The dump must show the record from those files, and still may not merge them into the
  // database, as the comparison after it proves.
  EXPECT_NE(DumpDatabase(path).find("Later"), std::string::npos);
  EXPECT_TRUE(cutOff == files());
}

// The text names "list.form", which isn't written here. The forms in the resource file take its
// place, so the build goes through and stores their bytes and names as they are.
TEST(Building, TakesOverFormsAndMethods) {
  const std::string source = Write("forms.zvt",
                                   "database \"F\"\ntable 1 \"T\"\nfield 1 \"ID\" longint\n"
                                   "form 1 \"List\" output from list.form\n");
  std::string file;
  WriteResFile({0, {{"FOZv"_4, 7, 0, "List", "form"}, {"TFZv"_4, 1, 0, "", "forms"}}}, file);
  const std::string path = TestHomeFolder() + "/forms.zvdb";
  BuildDatabase(source, {Write("forms.rsrc", file)}, path);
  Store store(path, Store::kOpen);
  DatabaseResources resources(store);
  EXPECT_EQ("List", resources.Get(kStructureFile, "FOZv"_4, 7)->name);
  EXPECT_EQ("forms", resources.Get(kStructureFile, "TFZv"_4, 1)->data);
}

// Goes through faults in the text and in its data files. Each must be told with its cause, often
// with file and line, and may not touch the database that stands at the path.
TEST(Building, NamesThePlaceOfAFaultAndKeepsTheOldDatabase) {
  const std::string path = MakeTestDatabase();
  const std::string before = ReadWholeFile(path);
  const std::string table = "database \"T\"\ntable 1 \"T\"\nfield 1 \"ID\" longint unique\n";
  Write("twice.csv", "ID\n1\n1\n");
  Write("unknown.csv", "Number\n1\n");
  Write("word.csv", "ID\nabc\n");
  Write("phones.csv", "ID,X,X\n1,Home,Office\n");
  // The greatest longint is 2147483647, so 3000000000 is a number but none for this field. In the
  // same way, the text below has 32001 characters, one more than the limit.
  Write("large.csv", "ID\n3000000000\n");
  Write("long.csv", "ID,X\n1,abcd\n");
  Write("longest.csv", "ID,X\n1," + std::string(32001, 'x') + "\n");
  Write("month.csv", "ID,X\n1,2024-12-01\n2,2024-13-01\n");
  Write("year.csv", "ID,X\n1,24-02-03\n");
  Write("picture.csv", "ID,X\n1,Logo\n");
  const struct {
    std::string text;
    const char* fault;
  } cases[] = {
      {"\xEF\xBB\xBFtable 1 \"T\"", "no name"},
      {"database \"a/b\"", "no colon, slash"},
      {"database \"T\"\ntable 2 \"T\"", ":2: a number from 1 to 1"},
      {table + "field 2 \"X\" alpha", "a number expected"},
      {table + "field 2 \"X\" number", "\"number\" is no type"},
      {table + "field 2 \"id\" date", ":4: \"ID\" has this name already"},
      {table + "table 2 \"t\"", ":4: \"T\" has this name already"},
      {table + "field 2 \"E-mail\" alpha 20", "methods can't read the name \"E-mail\""},
      {table + "field 2 \"a]b\" date", "methods can't read"},
      {table + "field 2 \"" + std::string(32, 'x') + "\" date", "more than 31 characters"},
      {table + "field 2 \"X\" longint -> 3.1", "points to a field that isn't there"},
      {table + "choices \"Kinds\" \"shop\" \"school\"\nfield 2 \"X\" alpha 5 choices \"Kinds\"",
       "no room for the choice \"school\""},
      {table + "field 2 \"X\" alpha 20\ntable 2 \"U\"\nfield 1 \"X\" alpha 10 -> 1.2",
       "shorter than the field"},
      {table + "field 2 \"X\" subtable { field 1 \"Y\" date", "expected"},
      {table + "field 2 \"X", "quote isn't closed"},
      {table + "colour 1", "begins no statement"},
      {table + "data 1 from twice.csv", "twice.csv:3: another record"},
      {table + "data 1 from unknown.csv", "no field \"Number\""},
      {table + "data 1 from missing.csv", "can't be read"},
      {table + "field 2 \"X\" text\ndata 1 from phones.csv",
       "phones.csv: \"X\" stands there twice"},
      {table + "data 1 from word.csv", "word.csv:2: \"abc\" is no longint"},
      {table + "data 1 from large.csv", "is no longint for \"ID\""},
      {table + "field 2 \"X\" alpha 3\ndata 1 from long.csv", "room for 3 characters"},
      {table + "field 2 \"X\" text\ndata 1 from longest.csv", "room for 32000 characters"},
      {table + "field 2 \"X\" date\ndata 1 from month.csv",
       "month.csv:3: \"2024-13-01\" is no date"},
      {table + "field 2 \"X\" date\ndata 1 from year.csv", "\"24-02-03\" is no date"},
      {table + "field 2 \"X\" picture\ndata 1 from picture.csv", "no picture \"Logo\""},
      {table + "menu \"File\"", "needs a menu bar"},
  };
  // The path is occupied, and yet each message is about the text. The text and its data are
  // therefore examined before the existing file can be the reason for a refusal.
  for (const auto& [text, fault] : cases) {
    try {
      BuildDatabase(Write("fault.zvt", text), {}, path);
      ADD_FAILURE() << text;
    } catch (const std::exception& error) {
      EXPECT_NE(std::string::npos, std::string(error.what()).find(fault)) << error.what();
    }
  }
  EXPECT_TRUE(before == ReadWholeFile(path));
  // The new database is made under this name beside the old one, and a failed build must not leave
  // it there.
  EXPECT_FALSE(std::filesystem::exists(path + ".new"));
  EXPECT_THROW(DumpDatabase(Write("t.zvt", table)), StorageError);
  // Nobody replaces a database that is being served.
  const TestServer server(path);
  // A served database can be neither built anew nor dumped. Both must fail with an error about the
  // storage and not wait for the server.
  EXPECT_THROW(BuildDatabase(Write("t.zvt", table), {}, path), StorageError);
  EXPECT_THROW(DumpDatabase(path), StorageError);
}

}  // namespace
}  // namespace zv::server
