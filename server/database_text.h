#pragma once

// The text that a database is authored in. One statement on a line; "#" begins a comment:
//
//   database "Contacts"
//   start user                        what opens first: design, user or menus
//   design 1                          the group that may; without: Designer and Administrator
//   table 1 "Companies"
//     field 1 "ID" longint unique
//     field 2 "Name" alpha 40 indexed mandatory
//     field 3 "Parent" longint -> 1.1 auto-one auto-many copy
//     field 4 "Phones" subtable { field 1 "Kind" alpha 10; field 2 "Number" alpha 20 }
//     field 5 "Kind" alpha 20 choices "Kinds"
//     access read 1 change 1 add 1 delete 2       groups that may; without: everybody
//   choices "Kinds" "customer" "supplier"
//   menubar 1 "Office"                  the name is for designers, and may be missing
//     menu "Firms"
//       item "Count" method "Count" process key K picture 1 group 2
//       item -
//       item "Tables" action 25
//   style "Heading" font "Helvetica" size 14 bold        how texts of forms look
//   format "Phone" "(###) ###-####"                      forms name it "|Phone"
//   tip "Since" "The day of the first invoice"           a help tip
//   group "Office" "Anna" "Bert"                         belongs to the first user
//   user 1 "Designer" password "secret" window 20 70 720 480   x, y, width and height
//   resource 'schd' 3 hex 0000000100000002 zero 18 text "with its length byte"
//   classic resources from pictures.rsrc           the structure's resource file, for all clients
//   data 1 from data/companies.csv
//   file 3 "Charts" 'BNDL' 'ZvCh' from plugins/charts          another file for them, by its kind
//   plugin "SamplePlug.bundle" from samples.pack off           as zvpack packs it; off: unused
//
// "stored" begins a row of the database file, as `--dump DATABASE --stored` writes them; such a
// text has nothing else but "rows" at its end, with their number. Without that it was cut off.
//
// Statements that begin with "form", "method", "picture" or "comment" belong to the compiler of
// forms. A file of data names the fields in its first line; its values are separated by commas.
// That of a picture is its name in the library.

#include <array>
#include <fstream>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "server/schema.h"
#include "server/store.h"

namespace zv::server {

struct TextFault : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct DatabaseText {
  enum Start : uint8_t { kDesign, kUserEnvironment, kMenus };

  struct Table {
    std::string name;
    TableDefinition definition;
    // By RecordAccess; 0: everybody. None: the text doesn't say.
    std::optional<std::array<int16_t, 4>> accessGroups;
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

  struct MenuItem {
    std::string text, method;  // without a text: a line
    bool isInProcess = false;
    char key = 0;
    int16_t group = 0, action = 0;
    int32_t picture = 0;  // of its button in the tool bar
  };
  struct Menu {
    std::string title;
    std::vector<MenuItem> items;
  };

  struct MenuBar {
    std::string name;  // as designers see it; empty: its number stands for it
    std::vector<Menu> menus;
  };

  struct Style {
    std::string name, font;
    uint8_t size = 12, face = 0;
    int16_t number = 0;  // by which forms know it; its place, from 1, unless a database has others
  };
  struct NamedText {  // a format or a tip
    std::string name, text;
    int16_t number = 0;  // likewise
  };
  struct Group {
    std::string name;
    std::vector<std::string> members;
  };

  struct File {
    int kind;
    std::string name;
    OSType type, creator;
    std::string path;
  };

  struct Plugin {
    std::string name;  // of its folder
    std::string path;  // of the archive
    bool isOff = false;
  };

  std::string name;
  std::vector<StoredRow> stored;  // all that there is, if there are any
  Start start = kUserEnvironment;
  std::optional<int16_t> designGroup;  // 0: everybody. None: the text doesn't say
  bool hasFormsOrMethods = false, hasPicturesOrComments = false;  // for the compiler of forms
  std::vector<Table> tables;
  std::vector<Subtable> subtables;
  std::vector<ChoiceList> choices;  // fields name them by their place, from 1
  std::vector<MenuBar> menuBars;
  std::vector<Style> styles;
  std::vector<NamedText> formats, tips;
  std::vector<User> users;
  std::vector<Group> groups;
  std::vector<PlainResource> resources;
  std::string classicResources;  // the path of their file; empty: none
  std::vector<Data> data;
  std::vector<File> files;
  std::vector<Plugin> plugins;
};

constexpr std::string_view kAccessWords[] = {"read", "change", "add", "delete"};  // by RecordAccess

// All texts come out in the encoding of the database.
DatabaseText ReadDatabaseText(const std::string& path);

// A file of records. Quotation marks stand around a value, or within one that begins otherwise.
class DataFile {
 public:
  explicit DataFile(const std::string& path);

  // Of the fields, in the first row.
  const std::vector<std::string>& Names() const { return fNames; }
  // The values of the next record; empty: there are no more.
  std::vector<std::string> Next();
  std::string Place() const;  // where the last one stands: "firms.csv:12"

 private:
  [[noreturn]] void Fail(const std::string& problem) const;
  std::vector<std::string> ReadRow();

  const std::string fPath;
  std::ifstream fFile;
  int fLine = 1, fRowLine = 1;
  std::vector<std::string> fNames;
};

// "longint"; the types of fields as the text calls them.
const char* NameOfType(FieldType type);

// Whole files; throws TextFault.
std::string ReadWholeFile(const std::string& path);

std::string FromDatabaseText(std::string_view text);

}  // namespace zv::server
