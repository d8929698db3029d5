// What a database is made of, as lists name it, drags carry it and editors are asked for it.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum class DesignKind : uint8_t {
  kNone,  // a heading
  kTable,
  kField,
  kForm,
  kMethod,          // of the project
  kDatabaseMethod,  // runs by itself, as "On Startup" does
  kChoiceList,
  kMenuBar,
  kPicture,  // of the library
  kCommand,
  kConstant,
  kPluginCommand,
  kMacro,  // of the method editor; the id is its place among them, from 1
};

struct DesignItem {
  DesignKind kind = DesignKind::kNone;
  TableDefinition table;  // of tables, fields and forms; a subtable has one, too
  int16_t field = 0;      // its place in the table, or the database method's number; from 1
  int16_t id = 0;         // of its resource, of a menu bar or of a command
  PStr<63> name;          // without its table

  explicit operator bool() const { return kind != DesignKind::kNone; }
  bool operator==(const DesignItem& other) const {
    return kind == other.kind && table == other.table && field == other.field && id == other.id &&
           name.View() == other.name.View();
  }
};

}  // namespace zv
