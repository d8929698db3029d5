// Names of what belongs to the database, for the pop-up menus of dialogs.
#pragma once

#include <cstdint>
#include <vector>

#include "data/structure/table_definition.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/pstring.h"

namespace zv {

// As the names of tables are shown among those of fields.
PStr<80> InTableMarks(PView name);
PStr<80> MenuBarName(int16_t bar, int16_t id);  // "Menu Bar 2" unless it has one; id: of its 'BAZv'

// The names as an array of the language, whose selected element is the one asked for, and what they
// stand for.
struct NameChoice {
  NameChoice();

  OwnedValue names;
  std::vector<int16_t> numbers;

  void Add(PView name, int16_t number);
  void Select(int32_t element) { names.array.current = static_cast<int16_t>(element); }
  void SelectNumber(int16_t number);  // the first element when it isn't there
};

// Each adds to a choice that is still empty.

// Those of a table that lists show; the number is the form's position. `selected`: an element.
void FillFormNameArray(NameChoice& forms, TableDefinition definition, int16_t selected);
// True when the table has a form of that name already, which the user is told.
bool FormNameExists(TableDefinition definition, PView name);
// Subtables of the table under their fields' numbers, then the tables with fields that relate to
// it, under their negated numbers.
void FillRelatedTablesArray(NameChoice& tables, TableDefinition definition);
void FillMenuBarNameArray(NameChoice& bars, int16_t selected);

// Of the program's own pictures and of a choice of three, for dialogs that offer them.
void FillPictureNameArray(NameChoice& pictures, int16_t selected);
void FillThreeChoiceArray(NameChoice& choices, int16_t selected);

}  // namespace zv
