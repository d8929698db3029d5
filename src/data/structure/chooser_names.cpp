/*
 * Fills NameChoice objects for dialogs: a text array with the names, and beside it the number that
 * each name stands for. The Fill functions walk their source, call Add for what may be shown and
 * select an element at the end, so selection sees the complete list. What the number means depends
 * on the function: a position, a resource id, or a table under a minus sign.
 */
#include "data/structure/chooser_names.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "lang/values/array_value.h"
#include "net/link/menu_bar_load.h"
#include "net/protocol/resource_types.h"
#include "platform/files/resources.h"
#include "resources/data/records.h"
#include "resources/forms/records/queries.h"
#include "resources/lang/errors.h"
#include "resources/lang/vocabulary.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int16_t kFirstPicture = 652, kLastPicture = 676;

// Descends into subtables first, so a relation from a field at any depth counts for the outer
// table. Handle fields are passed over even if they have a relation.
bool RelatesTo(TableDefinition definition, int16_t table) {
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& field = definition.Field(i);
    const TableDefinition subtable = definition.Subtable(i);
    if (subtable && RelatesTo(subtable, table)) return true;
    if (field.HasRelation() && !IsHandleField(field.type) && field.related.table == table) {
      return true;
    }
  }
  return false;
}

}  // namespace

PStr<80> MenuBarName(int16_t bar, int16_t id) {
  const PStr<31> name = GetPseudoResourceName(kMenuBarType, id);
  if (!name.IsEmpty()) return PStr<80>(name);
  PStr<80> text, number;
  NumToPString(bar, number);
  ConcatPascalStrings(text, {GetIndexedString(kNewMenuBarText), number});
  return text;
}

PStr<80> InTableMarks(PView name) {
  PStr<80> text;
  ConcatPascalStrings(
      text, {GetIndexedString(kBeforeTableText), name, GetIndexedString(kBehindTableText)});
  return text;
}

NameChoice::NameChoice() { InitTextArrayValue(names); }

// The number is added only if the name was, which keeps the two lists in step: element n of the
// names belongs to numbers[n - 1].
void NameChoice::Add(PView name, int16_t number) {
  if (AppendTextArrayElement(names, name)) numbers.push_back(number);
}

void NameChoice::SelectNumber(int16_t number) {
  const auto found = std::find(numbers.begin(), numbers.end(), number);
  // With numbers 1, 3, 4, asking for 3 finds index 1 and selects element 2. If nothing is found,
  // the comparison yields 1, the first element, or 0 when the list is empty.
  Select(found == numbers.end() ? !numbers.empty() : found - numbers.begin() + 1);
}

void FillFormNameArray(NameChoice& forms, TableDefinition definition, int16_t selected) {
  for (int16_t i = 1; i <= definition.FormCount(); ++i) {
    const FormRecord& form = definition.Form(i);
    if (!form.IsHidden() && IsModuleObjectVisible(kFormType, form.id)) forms.Add(form.name, i);
  }
  // Here selected counts the listed forms, not the form's position: past the end it becomes 0, and
  // 0 or less becomes 1.
  forms.Select(selected > std::ssize(forms.numbers) ? 0 : std::max<int16_t>(selected, 1));
}

// Compares hidden forms too, so a name that FillFormNameArray leaves out still counts as taken.
bool FormNameExists(TableDefinition definition, PView name) {
  for (int16_t i = 1; i <= definition.FormCount(); ++i) {
    if (!AreTextsEqual(PView(definition.Form(i).name), name)) continue;
    Alert(kFormNameTakenText);
    return true;
  }
  return false;
}

void FillRelatedTablesArray(NameChoice& tables, TableDefinition definition) {
  for (int16_t field = definition.FieldCount(); field > 0; --field) {
    if (definition.Subtable(field)) tables.Add(definition.Field(field).name, field);
  }
  for (int16_t table = CountTables(); table > 0; --table) {
    // Table 7 is entered as -7, so the sign tells it from subtable field 7. Both loops run
    // downwards, which puts the highest numbers first.
    if (RelatesTo(GetTable(table), definition->number)) {
      tables.Add(InTableMarks(GetTableName(table)), static_cast<int16_t>(-table));
    }
  }
  tables.Select(1);
}

void FillMenuBarNameArray(NameChoice& bars, int16_t selected) {
  for (int16_t bar = 1; bar <= std::ssize(gMenuBars); ++bar) {
    const int16_t id = gMenuBars[bar - 1];
    // Deleted bars are skipped but keep their place in gMenuBars, so the numbers may have gaps.
    // That is why the selection below goes by number.
    if (id != kDeletedMenuBar && IsModuleObjectVisible(kMenuBarType, id))
      bars.Add(MenuBarName(bar, id), bar);
  }
  bars.SelectNumber(selected);
}

void FillPictureNameArray(NameChoice& pictures, int16_t selected) {
  for (int16_t id = kFirstPicture; id <= kLastPicture; ++id) {
    const Handle picture = GetResource("PICT"_4, id);
    if (!picture) continue;
    Str255 name;
    ResType type;
    GetResInfo(picture, &id, &type, name);
    pictures.Add(PView(name), id);
  }
  pictures.SelectNumber(selected);
}

void FillThreeChoiceArray(NameChoice& choices, int16_t selected) {
  for (int16_t item = 1; item <= 3; ++item)
    choices.Add(GetIndexedString(kFieldScopeTexts[item]), item);
  choices.SelectNumber(selected);
}

}  // namespace zv
