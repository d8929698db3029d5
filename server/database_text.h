#pragma once

// The text that a database is authored in. One statement on a line; "#" begins a comment:
//
//   database "Contacts"
//   start user                        what opens first: design, user or menus
//   table 1 "Companies"
//     field 1 "ID" longint unique
//     field 2 "Name" alpha 40 indexed mandatory
//     field 3 "Parent" longint -> 1.1 auto-one auto-many copy
//     field 4 "Phones" subtable { field 1 "Kind" alpha 10; field 2 "Number" alpha 20 }
//     field 5 "Kind" alpha 20 choices "Kinds"
//   choices "Kinds" "customer" "supplier"
//   user 1 "Designer" password "secret" window 20 70 720 480     his main window: x, y, width,
//   height resource 'schd' 3 hex 0000000100000002 zero 18 data 1 from data/companies.csv file 3
//   "Charts" 'BNDL' 'ZvCh' from plugins/charts     what clients keep copies of, by its kind
//
// Statements that begin with "form" or "method" belong to the compiler of forms. A file of data
// names the fields in its first line; its values are separated by commas.

#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "server/schema.h"

namespace zv::server {

struct TextFault : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct DatabaseText {
  enum Start : uint8_t { kDesign, kUserEnvironment, kMenus };

  struct Table {
    std::string name;
    TableDefinition definition;
  };
  struct Subtable {
    int16_t id;
    TableDefinition definition;
  };
  struct ChoiceList {
    std::string name;
    std::vector<std::string> items;
  };
  struct User {
    std::string name, password;
    std::optional<Rect> window;
  };
  struct PlainResource {
    ResType type;
    int16_t id;
    std::string data;
  };
  struct Data {
    int table;
    std::string path;
  };

  struct File {
    int kind;
    std::string name;
    OSType type, creator;
    std::string path;
  };

  std::string name;
  Start start = kUserEnvironment;
  std::vector<Table> tables;
  std::vector<Subtable> subtables;
  std::vector<ChoiceList> choices;  // fields name them by their place, from 1
  std::vector<User> users;
  std::vector<PlainResource> resources;
  std::vector<Data> data;
  std::vector<File> files;
};

// All texts come out in the encoding of the database.
DatabaseText ReadDatabaseText(const std::string& path);

// The fields' names are in the first row.
std::vector<std::vector<std::string>> ReadDataFile(const std::string& path);

// "longint"; the types of fields as the text calls them.
const char* NameOfType(FieldType type);

// Whole files; throws TextFault.
std::string ReadWholeFile(const std::string& path);

std::string ToDatabaseText(std::string_view utf8);
std::string FromDatabaseText(std::string_view text);

}  // namespace zv::server
