/*
 * Builds the rows that the list of properties shows for a selected list box or for its selected
 * columns. Each setting becomes a row with a text, its choices and a `set` function that is called
 * later, when a value is typed. An edit works on a new version of the list box, so `set` holds no
 * pointers to parts but a FindParts function, which ChangeParts runs on that version. A fault in
 * one part gives up the step for all of them, and its text is the answer; an empty answer means
 * that nothing is wrong.
 */
#include "design/formeditor/listbox/list_box_rows.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <type_traits>
#include <utility>

#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/listbox/part_settings.h"
#include "design/formeditor/properties/chosen_values.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/runtime/form_events.h"

namespace zv {
namespace {

using enum PropertyForm;
using Rows = std::vector<PropertyRow>;

// The same in each version of the list box.
template <class Part>
using FindParts = std::function<std::vector<const Part*>(const VLayoutGrid& box)>;

// What all of them have; a dash where they differ.
template <class Part, class Get>
std::string CommonText(const std::vector<const Part*>& parts, const Get& textOf) {
  // Needs at least one part. The callers see to it: they pass the box itself or columns that were
  // found in it.
  std::string common = textOf(*parts.front());
  for (const Part* part : parts)
    if (textOf(*part) != common) return kDifferentValues;
  return common;
}

// As one step; `set` answers what is wrong.
template <class Part, class Set>
std::string ChangeParts(LayoutEditor& editor, const std::string& name, const FindParts<Part>& find,
                        const Set& set) {
  // Asked for again, since the row may be used long after it was built and the selection may have
  // changed by then.
  const auto box = SelectedListBox(editor);
  if (!box) return {};
  PropertyFault fault = PropertyFault::kNone;
  FormEdit edit(editor, name);
  edit.Change(box->key, [&](LayoutObject& object) {
    // The finders take a const box so that they serve both for reading and for writing. The object
    // itself isn't const here, which is what allows the cast. After the first fault the remaining
    // parts are not touched.
    for (const Part* part : find(static_cast<VLayoutGrid&>(object)))  // a new version
      if (fault == PropertyFault::kNone) fault = set(const_cast<Part&>(*part));
  });
  // Parts ahead of the faulty one have been written by then, so the step must not stand.
  if (fault != PropertyFault::kNone) edit.Cancel();
  return TextOfFault(fault);
}

template <class Part>
std::vector<std::string> ChoicesOf(const PartSetting<Part>& setting) {
  // Colours have a list of their own. Otherwise names that are looked up come before fixed
  // choices, and they are fetched anew whenever the rows are built.
  if (setting.form == kColour) return ColourChoices();
  return setting.offered ? setting.offered() : TextsOfChoices(setting.choices);
}

template <class Part>
std::function<std::string(std::string_view)> Setter(LayoutEditor& editor,
                                                    const PartSetting<Part>& setting,
                                                    const FindParts<Part>& find,
                                                    const std::vector<std::string>& choices) {
  // The setting, the finder and the choices are copied because the row outlives this call. The
  // editor is only referred to, so it must outlive the row.
  return [&editor, setting, find, choices](std::string_view typed) {
    // Declared out here because `typed` may come to view it, and it has to live until the value is
    // read.
    std::string chosen;
    if (setting.form == kColour && AsksToChoose(typed)) {
      chosen = AskColour(-1);
      // No colour was chosen: the empty text counts as no fault, and nothing is changed.
      if (chosen.empty()) return chosen;
      typed = chosen;
    }
    const auto value = ValueOfText(setting.form, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    return ChangeParts<Part>(editor, NameOfProperty(setting.name), find,
                             [&](Part& part) { return setting.set(part, *value); });
  };
}

// `shown`: of the parts; the others only follow.
template <class Part>
void AddRows(LayoutEditor& editor, const PartSettings<Part>& settings, const FindParts<Part>& find,
             const std::vector<const Part*>& shown, Rows& rows, const std::string& prefix = {}) {
  for (const PartSetting<Part>& setting : settings) {
    PropertyRow row{prefix + NameOfProperty(setting.name)};
    // Filled first, since both the text and the setter below are made from these choices.
    row.choices = ChoicesOf(setting);
    row.text = CommonText(shown, [&](const Part& part) {
      return TextOfValue(setting.form, setting.get(part), row.choices);
    });
    row.set = Setter(editor, setting, find, row.choices);
    rows.push_back(std::move(row));
  }
}

// --- The whole ---

PropertyRow ColumnCountRow(LayoutEditor& editor, const VLayoutGrid& box) {
  // This row has a setter of its own because the count is no member to write: changing it adds or
  // removes whole columns.
  constexpr int16_t kColumnCount = 9;
  const auto set = [&editor](std::string_view typed) {
    const auto value = ValueOfText(kNumber, typed, {});
    const auto changed = SelectedListBox(editor);
    if (!value || !changed) return TextOfFault(PropertyFault::kNotANumber);
    // Only negative counts are refused. One that is too large is cut down by SetColumnCount, so
    // 5000 gives 1000 columns.
    if (std::get<int32_t>(*value) < 0) return TextOfFault(PropertyFault::kTooSmall);
    FormEdit edit(editor, NameOfProperty(kColumnCount));
    edit.Change(changed->key, [&](LayoutObject& object) {
      SetColumnCount(static_cast<VLayoutGrid&>(object), std::get<int32_t>(*value),
                     editor.GetForm());
    });
    return std::string();
  };
  return {.name = NameOfProperty(kColumnCount),
          .text = std::to_string(box.settings.columns.size()),
          .set = set};
}

// Its own is that of columns to come.
std::vector<const GridFont*> FontsIn(const VLayoutGrid& box) {
  // The row shows the first font only, but a change is written to all of them: with two columns
  // that makes five, the box's own and two for each column.
  std::vector<const GridFont*> fonts = {&box.settings.font};
  for (const GridColumn& column : box.settings.columns) {
    fonts.push_back(&column.font);
    fonts.push_back(&column.header.font);
  }
  return fonts;
}
// Headers have no colours here, so two columns make three entries.
std::vector<const GridColours*> ColoursIn(const VLayoutGrid& box) {
  std::vector<const GridColours*> colours = {&box.settings.colours};
  for (const GridColumn& column : box.settings.columns) colours.push_back(&column.colours);
  return colours;
}

// --- Events and names ---

template <class Part>
PropertyRow EventRow(LayoutEditor& editor, const std::vector<const Part*>& parts,
                     const FindParts<Part>& find, std::string name, int32_t event) {
  // The 1 has 64 bits because event numbers go past 31, as 42 does; shifting a plain int that far
  // is undefined.
  const uint64_t bit = uint64_t{1} << event;
  PropertyRow row{std::move(name)};
  row.choices = TextsOfChoices(kSwitchChoices);
  row.text = CommonText(parts, [&](const Part& part) {
    return TextOfValue(kSwitch, int32_t{(part.eventMask & bit) != 0}, row.choices);
  });
  row.set = [&editor, find, bit, name = row.name, choices = row.choices](std::string_view typed) {
    const auto value = ValueOfText(kSwitch, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    return ChangeParts<Part>(editor, name, find, [&](Part& part) {
      uint64_t& events = part.eventMask;
      // Touches this one bit: with bit 0010, a mask of 1000 becomes 1010 when switched on and 1000
      // again when switched off.
      events = std::get<int32_t>(*value) ? events | bit : events & ~bit;
      return PropertyFault::kNone;
    });
  };
  return row;
}

// Each has one of its own.
template <class Part>
PropertyRow NameRow(LayoutEditor& editor, const std::vector<const Part*>& parts,
                    const FindParts<Part>& find, const std::string& prefix = {}) {
  constexpr int16_t kName = 1;
  const auto set = [&editor, find](std::string_view typed) {
    // Made at the time of the change, so that it starts from the names the form has then.
    ObjectNames names(editor.GetForm());
    return ChangeParts<Part>(editor, NameOfProperty(kName), find, [&](Part& part) {
      // A part that already has this name is skipped, as a search for a free name would run into
      // its own.
      if (part.name.View() != typed) part.name = names.MakeUniqueObjectName(typed).View();
      return PropertyFault::kNone;
    });
  };
  const auto nameOf = [](const Part& part) { return std::string(part.name.View()); };
  return {.name = prefix + NameOfProperty(kName), .text = CommonText(parts, nameOf), .set = set};
}

// Columns send fewer than the list box.
template <class Part>
bool SendsEvent(int32_t event) {
  // Event numbers that columns offer. One that is missing here gets no row for columns, even if it
  // has a name.
  constexpr int32_t kOfColumns[] = {1,  3,  4,  13, 14, 15, 16, 17, 20, 21,
                                    24, 28, 30, 31, 32, 33, 34, 41, 42, 45};
  if (std::is_same_v<Part, GridColumn>)
    return std::ranges::find(kOfColumns, event) != std::end(kOfColumns);
  return event != kEventAlways && event != kEventAlways2;
}

template <class Part>
void AddEvents(LayoutEditor& editor, const std::vector<const Part*>& parts,
               const FindParts<Part>& find, Rows& rows) {
  constexpr int16_t kTheme = 5;
  rows.push_back({NameOfTheme(kTheme)});
  for (int32_t event = kEventAlways; event <= kEventTextChange; ++event) {
    // An empty name stands for both cases, an event that the part doesn't send and one without a
    // name, and neither gets a row.
    std::string name = SendsEvent<Part>(event) ? NameOfFormEvent(event) : std::string();
    if (!name.empty()) rows.push_back(EventRow(editor, parts, find, std::move(name), event));
  }
}

// --- Columns ---

// Of the columns with these numbers.
template <auto... path>
auto PartsOf(const std::vector<int32_t>& numbers) {
  // The numbers are copied, so the finder can be kept in a row. Numbers without a column in the
  // given version are passed over, so the result may be shorter than the list.
  return [numbers](const VLayoutGrid& box) {
    // The path is followed from the column: header and then font gives pointers to
    // `column.header.font`, and an empty path gives the columns themselves.
    std::vector<decltype(&(std::declval<const GridColumn&>().*....*path))> parts;
    for (const int32_t number : numbers)
      if (const GridColumn* column = FindColumn(box, number))
        parts.push_back(&(*column.*....*path));
    return parts;
  };
}

// Lets the list box pass as its own only part, so that the same templates serve it.
std::vector<const VLayoutGrid*> Whole(const VLayoutGrid& box) { return {&box}; }

}  // namespace

Rows ListBoxProperties(LayoutEditor& editor) {
  constexpr int16_t kTheme = 9;
  const auto box = SelectedListBox(editor);
  if (!box) return {};
  Rows rows{{NameOfTheme(kTheme)}, ColumnCountRow(editor, *box)};
  AddRows<VLayoutGrid>(editor, SettingsOfListBox(), Whole, {box.get()}, rows);
  // Shows the box's own colours, while the finder makes a change reach the columns as well.
  AddRows<GridColours>(editor, SettingsOfColours(), ColoursIn, {&box->settings.colours}, rows);
  AddRows<GridFont>(editor, SettingsOfFont(), FontsIn, {&box->settings.font}, rows);
  return rows;
}

Rows ListBoxEvents(LayoutEditor& editor) {
  const auto box = SelectedListBox(editor);
  Rows rows;
  if (box) AddEvents<VLayoutGrid>(editor, {box.get()}, Whole, rows);
  return rows;
}

Rows ListColumnProperties(LayoutEditor& editor) {
  // The second and third count on from the first, so they are 3 and 4; a new entry between them
  // would shift them.
  enum : int16_t { kSizeTheme = 2, kLookTheme, kEntryTheme, kColumnTheme = 10, kHeaderTheme = 18 };
  const auto box = SelectedListBox(editor);
  const std::vector<int32_t> numbers = SelectedColumns(editor);
  // Past this line `box` isn't null either, since SelectedColumns finds columns only in a selected
  // list box.
  if (numbers.empty()) return {};
  Rows rows;
  const auto addTheme = [&](int16_t theme) { rows.push_back({NameOfTheme(theme)}); };
  const auto add = [&]<class Part>(const PartSettings<Part>& settings, const FindParts<Part>& find,
                                   const std::string& prefix = {}) {
    // The parts found here serve only to make the texts now; the rows keep the finder.
    AddRows(editor, settings, find, find(*box), rows, prefix);
  };
  const FindParts<GridColumn> find = PartsOf<>(numbers);
  const std::vector<const GridColumn*> columns = find(*box);
  addTheme(kColumnTheme);
  rows.push_back(NameRow(editor, columns, find));
  add(SettingsOfColumn(), find);
  const auto hasSameKind = [&](const GridColumn* column) {
    return column->kind == columns[0]->kind;
  };
  // Each kind has its own table of formats, so a date column selected together with a number
  // column gets no format rows.
  if (std::ranges::all_of(columns, hasSameKind)) add(SettingsOfFormat(columns[0]->kind), find);
  addTheme(kSizeTheme);
  add(SettingsOfWidth(), find);
  addTheme(kLookTheme);
  add(SettingsOfFont(), FindParts<GridFont>(PartsOf<&GridColumn::font>(numbers)));
  add(SettingsOfColours(), FindParts<GridColours>(PartsOf<&GridColumn::colours>(numbers)));
  addTheme(kHeaderTheme);
  // Name, variable and font settings occur for the column and for its header in the same list; the
  // prefix tells them apart.
  const std::string prefix = NameOfTheme(kHeaderTheme) + " ";
  const FindParts<GridHeader> findHeaders = PartsOf<&GridColumn::header>(numbers);
  rows.push_back(NameRow(editor, findHeaders(*box), findHeaders, prefix));
  add(SettingsOfHeader(), findHeaders, prefix);
  add(SettingsOfFont(),
      FindParts<GridFont>(PartsOf<&GridColumn::header, &GridHeader::font>(numbers)), prefix);
  addTheme(kEntryTheme);
  add(SettingsOfEntry(), find);
  AddEvents(editor, columns, find, rows);
  return rows;
}

}  // namespace zv
