// Databases that are written as text.

#include <filesystem>
#include <fstream>

#include "platform/files/res_file.h"
#include "server/building.h"
#include "server/database_text.h"
#include "server/resources.h"
#include "tests/server/test_server.h"
#include "tests/support/test_places.h"

namespace zv::server {
namespace {

std::string Write(const std::string& name, std::string_view text) {
  const std::string path = TestHomeFolder() + "/" + name;
  std::ofstream(path, std::ios::binary) << text;
  return path;
}

TEST(Building, MakesTheStoredDefinitions) {
  const std::string path = MakeTestDatabase();
  Store store(path, Store::kOpen);
  DatabaseResources resources(store);
  const auto get = [&](ResType type, int16_t id) {
    const auto resource = resources.Get(kStructureFile, type, id);
    return resource ? Hex(resource->data) : "missing";
  };
  EXPECT_EQ(Hex(Bytes("p32'Firms' p32'People'")), get("WNZv"_4, 0));
  const std::string people = get("FIZv"_4, 2);
  EXPECT_EQ("00040000000200020001000000000014", people.substr(0, 32));
  // The second field points to the firms' first one and has the fourth index.
  EXPECT_EQ(Hex(Bytes("04'Firm' z27 09 00 0000 0004 0000 0001 0001 0004 FFFF 8C 62 z10 4000 z4")),
            people.substr(2 * (30 + 66), 2 * 66));
  EXPECT_EQ("2711", people.substr(2 * (30 + 3 * 66 + 48), 4));
  EXPECT_EQ(Hex(Bytes("0002 59 0E 0F0F 0000 0000 115C")), get("PRZv"_4, 0).substr(0, 24));
}

TEST(Building, IsRepeatable) {
  MakeTestDatabase();
  const std::string folder = TestHomeFolder() + "/";
  const std::string first = ReadWholeFile(folder + "test.zvdb");
  BuildDatabase(folder + "test.zvt", {}, folder + "test.zvdb");
  EXPECT_TRUE(first == ReadWholeFile(folder + "test.zvdb"));
  EXPECT_NE(std::string::npos,
            DumpDatabase(folder + "test.zvdb").find("1 (2, \"Ávila\", 1999-12-31, 20, \"\")\n"));
}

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

TEST(Building, NamesThePlaceOfAFaultAndKeepsTheOldDatabase) {
  const std::string path = MakeTestDatabase();
  const std::string before = ReadWholeFile(path);
  const std::string table = "database \"T\"\ntable 1 \"T\"\nfield 1 \"ID\" longint unique\n";
  Write("twice.csv", "ID\n1\n1\n");
  Write("unknown.csv", "Number\n1\n");
  const struct {
    std::string text;
    const char* fault;
  } cases[] = {
      {"table 1 \"T\"", "no name"},
      {"database \"a/b\"", "no colon, slash"},
      {"database \"T\"\ntable 2 \"T\"", ":2: a number from 1 to 1"},
      {table + "field 2 \"X\" alpha", "a number expected"},
      {table + "field 2 \"X\" number", "\"number\" is no type"},
      {table + "field 2 \"X\" longint -> 3.1", "points to a field that isn't there"},
      {table + "field 2 \"X\" subtable { field 1 \"Y\" date", "expected"},
      {table + "field 2 \"X", "quote isn't closed"},
      {table + "colour 1", "begins no statement"},
      {table + "data 1 from twice.csv", "twice.csv:3: another record"},
      {table + "data 1 from unknown.csv", "no field \"Number\""},
      {table + "data 1 from missing.csv", "can't be read"},
  };
  for (const auto& [text, fault] : cases) {
    try {
      BuildDatabase(Write("fault.zvt", text), {}, path);
      ADD_FAILURE() << text;
    } catch (const std::exception& error) {
      EXPECT_NE(std::string::npos, std::string(error.what()).find(fault)) << error.what();
    }
  }
  EXPECT_TRUE(before == ReadWholeFile(path));
  EXPECT_THROW(DumpDatabase(Write("t.zvt", table)), StorageError);
  // Nobody replaces a database that is being served.
  const TestServer server(path);
  EXPECT_THROW(BuildDatabase(Write("t.zvt", table), {}, path), StorageError);
  EXPECT_THROW(DumpDatabase(path), StorageError);
}

}  // namespace
}  // namespace zv::server
