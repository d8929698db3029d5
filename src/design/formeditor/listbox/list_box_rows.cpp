#include "design/formeditor/listbox/list_box_rows.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/chosen_values.h"
#include "design/formeditor/properties/property_texts.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/runtime/form_events.h"
#include "platform/draw/fonts.h"

namespace zv {
namespace {

using enum PropertyForm;

int32_t NumberOf(const PropertyValue& value) { return std::get<int32_t>(value); }
const std::string& TextOf(const PropertyValue& value) { return std::get<std::string>(value); }

// Of a list box or a column. `set` answers what is wrong.
template <class Part>
struct Setting {
  int16_t name;
  PropertyForm form;
  PropertyChoices choices;
  PropertyValue (*get)(const Part& part);
  PropertyFault (*set)(Part& part, const PropertyValue& value);
};

// --- Values of members ---

template <class Field>
PropertyValue Get(const Field& field) {
  if constexpr (requires { field.View(); })
    return std::string(field.View());
  else
    return static_cast<int32_t>(field);
}

template <class Field>
PropertyFault Set(Field& field, const PropertyValue& value) {
  if constexpr (requires { field.View(); })
    field = TextOf(value);
  else if constexpr (std::is_same_v<Field, bool>)
    field = NumberOf(value) != 0;
  else
    field = static_cast<Field>(NumberOf(value));
  return PropertyFault::kNone;
}

constexpr char kAllProcessesMark[] = "<>";

PropertyValue GetVariable(const VariableRef& variable) {
  const bool isMarked = variable.scope == kInterprocessScope && !variable.name.IsEmpty();
  return (isMarked ? kAllProcessesMark : "") + std::string(variable.name.View());
}

PropertyFault SetVariable(VariableRef& variable, const PropertyValue& value) {
  std::string name = TextOf(value);
  const bool isMarked = name.starts_with(kAllProcessesMark);
  if (isMarked) name.erase(0, std::size(kAllProcessesMark) - 1);
  variable = {.name = SafeVariableName(name),
              .scope = isMarked ? uint8_t{kInterprocessScope} : uint8_t{kProcessScope}};
  return PropertyFault::kNone;
}

PropertyFault SetWithin(int16_t& field, const PropertyValue& value, int32_t least, int32_t most) {
  if (NumberOf(value) < least) return PropertyFault::kTooSmall;
  if (NumberOf(value) > most) return PropertyFault::kTooLarge;
  field = static_cast<int16_t>(NumberOf(value));
  return PropertyFault::kNone;
}

// Red lies in their low byte.
int32_t Turned(int32_t colour) {
  return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}
PropertyValue GetColour(int32_t colour) { return colour < 0 ? -1 : Turned(colour); }
PropertyFault SetColour(int32_t& colour, const PropertyValue& value) {
  colour = NumberOf(value) < 0 ? kUsualGridColour : Turned(NumberOf(value));
  return PropertyFault::kNone;
}

// --- Settings ---

// Member of a member, and so on.
template <auto... path, class Part>
auto& Follow(Part& part) {
  return (part.*....*path);
}

template <class Part, auto... path>
constexpr Setting<Part> Member(int16_t name, PropertyForm form,
                               PropertyChoices choices = kNoChoices) {
  return {name, form, choices, [](const Part& part) { return Get(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) { return Set(Follow<path...>(part), value); }};
}
template <class Part, auto... path>
constexpr Setting<Part> Switch(int16_t name) {
  return Member<Part, path...>(name, kSwitch, kSwitchChoices);
}
template <class Part, auto... path>
constexpr Setting<Part> Text(int16_t name) {
  return Member<Part, path...>(name, kText);
}
template <class Part, auto... path>
constexpr Setting<Part> Variable(int16_t name) {
  return {name, kText, kNoChoices,
          [](const Part& part) { return GetVariable(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return SetVariable(Follow<path...>(part), value);
          }};
}
template <class Part, auto... path>
constexpr Setting<Part> Colour(int16_t name) {
  return {name, kColour, kNoChoices,
          [](const Part& part) { return GetColour(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return SetColour(Follow<path...>(part), value);
          }};
}
template <class Part, int32_t least, int32_t most, auto... path>
constexpr Setting<Part> Length(int16_t name) {
  return {name, kNumber, kNoChoices, [](const Part& part) { return Get(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return SetWithin(Follow<path...>(part), value, least, most);
          }};
}

// --- Fonts ---

template <class Part, auto... font>
std::vector<Setting<Part>> FontSettings() {
  constexpr int32_t kSmallest = 1, kLargest = 500;
  const Setting<Part> name{19, kText, kNoChoices,
                           [](const Part& part) -> PropertyValue {
                             Str255 text;
                             GetFontName(Follow<font...>(part).font, text);
                             return std::string(PView(text));
                           },
                           [](Part& part, const PropertyValue& value) {
                             const FMFontFamily family =
                                 FMGetFontFamilyFromName(PStr<255>(TextOf(value)));
                             if (family == kInvalidFontFamily) return PropertyFault::kNoSuchName;
                             Follow<font...>(part).font = family;
                             Follow<font...>(part).styleSheet = -1;
                             return PropertyFault::kNone;
                           }};
  const Setting<Part> alignment{
      24, kChoice, kAlignmentChoices,
      [](const Part& part) -> PropertyValue {
        constexpr int32_t kPositions[] = {1, 2, 4, 3};
        return kPositions[static_cast<size_t>(Follow<font...>(part).justification)];
      },
      [](Part& part, const PropertyValue& value) {
        using enum GridJustification;
        constexpr GridJustification kChosen[] = {kAutomatic, kLeft, kCentre, kRight};
        Follow<font...>(part).justification = kChosen[std::clamp(NumberOf(value), 1, 4) - 1];
        return PropertyFault::kNone;
      }};
  return {name, Length<Part, kSmallest, kLargest, font..., &GridFont::size>(20), alignment,
          Colour<Part, font..., &GridFont::colour>(25)};
}

// --- The list box ---

using Box = VLayoutGrid;
constexpr auto kBox = &VLayoutGrid::settings;
using BoxSettings = ListBoxSettings;

const std::vector<Setting<Box>>& BoxRows() {
  static const std::vector<Setting<Box>> rows = {
      Variable<Box, &VLayoutGrid::variable>(4),
      Length<Box, 1, kHighestGridRow, kBox, &BoxSettings::rowHeight>(60),
      Switch<Box, kBox, &BoxSettings::showsHeaders>(61),
      Switch<Box, kBox, &BoxSettings::verticalScrollBar>(36),
      Switch<Box, kBox, &BoxSettings::horizontalScrollBar>(37),
      Switch<Box, kBox, &BoxSettings::isSortable>(62),
      Switch<Box, kBox, &BoxSettings::selectsSeveralRows>(63),
      Switch<Box, kBox, &BoxSettings::hasMovableRows>(64),
      Member<Box, kBox, &BoxSettings::lockedColumns>(65, kNumber),
      Switch<Box, kBox, &BoxSettings::horizontalLines>(66),
      Switch<Box, kBox, &BoxSettings::verticalLines>(67),
  };
  return rows;
}

// --- Columns ---

using Column = GridColumn;

// Which of the formats counts is up to the array.
PropertyValue GetFormat(const Column& column) {
  switch (column.kind) {
    case GridArrayKind::kReal: return Get(column.format.number);
    case GridArrayKind::kDate: return int32_t{column.format.date};
    case GridArrayKind::kTime: return int32_t{column.format.time};
    case GridArrayKind::kPicture: return int32_t{column.format.picture};
    case GridArrayKind::kBoolean: return Get(column.format.checkBoxTitle);
    default: return Get(column.format.text);
  }
}

PropertyFault SetFormat(Column& column, const PropertyValue& value) {
  GridFormat& format = column.format;
  switch (column.kind) {
    case GridArrayKind::kReal: return Set(format.number, value);
    case GridArrayKind::kDate: return Set(format.date, value);
    case GridArrayKind::kTime: return Set(format.time, value);
    case GridArrayKind::kPicture: return Set(format.picture, value);
    case GridArrayKind::kBoolean: return Set(format.checkBoxTitle, value);
    default: return Set(format.text, value);
  }
}

constexpr Setting<Column> kFormat{6, kText, kNoChoices, GetFormat, SetFormat},
    kNumberedFormat{6, kNumber, kNoChoices, GetFormat, SetFormat};

const Setting<Column>& FormatOf(const Column& column) {
  return std::holds_alternative<std::string>(GetFormat(column)) ? kFormat : kNumberedFormat;
}

constexpr Setting<Column> kArrayKind{81, kChoice, kArrayChoices,
                                     [](const Column& column) -> PropertyValue {
                                       return std::max(static_cast<int32_t>(column.kind), 1);
                                     },
                                     [](Column& column, const PropertyValue& value) {
                                       column.kind = static_cast<GridArrayKind>(NumberOf(value));
                                       return PropertyFault::kNone;
                                     }};

constexpr int16_t kAnyWidth = -1;

const std::vector<Setting<Column>>& DataRows() {
  constexpr auto kHeaderPart = &Column::header;
  static const std::vector<Setting<Column>> rows = {
      Text<Column, kHeaderPart, &GridHeader::title>(3),
      Variable<Column, &Column::variable>(4),
      kArrayKind,
      Variable<Column, kHeaderPart, &GridHeader::variable>(82),
      Switch<Column, &Column::isVisible>(80),
  };
  return rows;
}

const std::vector<Setting<Column>>& WidthRows() {
  static const std::vector<Setting<Column>> rows = {
      Length<Column, 1, kWidestGridColumn, &Column::width>(15),
      Length<Column, kAnyWidth, kWidestGridColumn, &Column::minimumWidth>(48),
      Length<Column, kAnyWidth, kWidestGridColumn, &Column::maximumWidth>(49),
      Switch<Column, &Column::isResizable>(83),
  };
  return rows;
}

const std::vector<Setting<Column>>& EntryRows() {
  static const std::vector<Setting<Column>> rows = {
      Switch<Column, &Column::isEnterable>(30),
      Text<Column, &Column::filter>(32),
  };
  return rows;
}

// --- Rows ---

// What all of them have; a dash where they differ.
template <class Part, class Get>
std::string CommonText(const std::vector<const Part*>& parts, const Get& textOf) {
  std::string common = textOf(*parts.front());
  for (const Part* part : parts)
    if (textOf(*part) != common) return kDifferentValues;
  return common;
}

// `find` answers the parts in the next version of the list box.
template <class Part>
using FindParts = std::function<std::vector<Part*>(VLayoutGrid& box)>;

// As one step; `set` answers what is wrong.
template <class Part, class Set>
std::string ChangeParts(LayoutEditor& editor, const FindParts<Part>& find, const Set& set) {
  const auto box = SelectedListBox(editor);
  if (!box) return {};
  PropertyFault fault = PropertyFault::kNone;
  FormEdit edit(editor, UndoKind::kProperty);
  edit.Change(box->key, [&](LayoutObject& object) {
    for (Part* part : find(static_cast<VLayoutGrid&>(object)))
      if (fault == PropertyFault::kNone) fault = set(*part);
  });
  if (fault != PropertyFault::kNone) edit.Cancel();
  return TextOfFault(fault);
}

template <class Part>
PropertyRow RowOf(LayoutEditor& editor, const Setting<Part>& setting,
                  const std::vector<const Part*>& parts, const FindParts<Part>& find) {
  PropertyRow row{NameOfProperty(setting.name)};
  row.choices = setting.form == kColour ? ColourChoices() : TextsOfChoices(setting.choices);
  row.text = CommonText(parts, [&](const Part& part) {
    return TextOfValue(setting.form, setting.get(part), row.choices);
  });
  row.set = [&editor, setting, find, choices = row.choices](std::string_view typed) {
    std::string chosen;
    if (setting.form == kColour && AsksToChoose(typed)) {
      chosen = AskColour(-1);
      if (chosen.empty()) return chosen;
      typed = chosen;
    }
    const auto value = ValueOfText(setting.form, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    return ChangeParts<Part>(editor, find, [&](Part& part) { return setting.set(part, *value); });
  };
  return row;
}

PropertyRow ColumnCountRow(LayoutEditor& editor, const VLayoutGrid& box) {
  const auto set = [&editor](std::string_view typed) {
    const auto value = ValueOfText(kNumber, typed, {});
    const auto changed = SelectedListBox(editor);
    if (!value || !changed) return TextOfFault(PropertyFault::kNotANumber);
    if (NumberOf(*value) < 0) return TextOfFault(PropertyFault::kTooSmall);
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Change(changed->key, [&](LayoutObject& object) {
      SetColumnCount(static_cast<VLayoutGrid&>(object), NumberOf(*value), editor.GetForm());
    });
    return std::string();
  };
  return {
      .name = NameOfProperty(9), .text = std::to_string(box.settings.columns.size()), .set = set};
}

// Those that columns send.
constexpr int32_t kColumnEvents[] = {1,  3,  4,  13, 14, 15, 16, 17, 20, 21,
                                     24, 28, 30, 31, 32, 33, 34, 41, 42, 45};

PropertyRow EventRow(LayoutEditor& editor, const std::vector<const Column*>& columns,
                     const FindParts<Column>& find, std::string name, int32_t event) {
  const uint64_t bit = uint64_t{1} << event;
  PropertyRow row{std::move(name)};
  row.choices = TextsOfChoices(kSwitchChoices);
  row.text = CommonText(columns, [&](const Column& column) {
    return TextOfValue(kSwitch, int32_t{(column.eventMask & bit) != 0}, row.choices);
  });
  row.set = [&editor, find, bit, choices = row.choices](std::string_view typed) {
    const auto value = ValueOfText(kSwitch, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    return ChangeParts<Column>(editor, find, [&](Column& column) {
      uint64_t& events = column.eventMask;
      events = NumberOf(*value) ? events | bit : events & ~bit;
      return PropertyFault::kNone;
    });
  };
  return row;
}

// Each has one of its own.
PropertyRow NameRow(LayoutEditor& editor, const std::vector<const Column*>& columns,
                    const FindParts<Column>& find) {
  const auto set = [&editor, find](std::string_view typed) {
    ObjectNames names(editor.GetForm());
    return ChangeParts<Column>(editor, find, [&](Column& column) {
      if (column.name.View() != typed) column.name = names.MakeUniqueObjectName(typed).View();
      return PropertyFault::kNone;
    });
  };
  return {.name = NameOfProperty(1),
          .text = CommonText(columns,
                             [](const Column& column) { return std::string(column.name.View()); }),
          .set = set};
}

}  // namespace

std::vector<PropertyRow> ListBoxProperties(LayoutEditor& editor) {
  constexpr int16_t kTheme = 9;
  const auto box = SelectedListBox(editor);
  if (!box) return {};
  std::vector<PropertyRow> rows{{NameOfTheme(kTheme)}, ColumnCountRow(editor, *box)};
  const FindParts<Box> find = [](VLayoutGrid& changed) { return std::vector{&changed}; };
  for (const Setting<Box>& setting : BoxRows())
    rows.push_back(RowOf<Box>(editor, setting, {box.get()}, find));
  return rows;
}

std::vector<PropertyRow> ListColumnProperties(LayoutEditor& editor) {
  const auto box = SelectedListBox(editor);
  const std::vector<int32_t> numbers = SelectedColumns(editor);
  if (numbers.empty()) return {};
  std::vector<const Column*> columns;
  for (const int32_t number : numbers) columns.push_back(FindColumn(*box, number));
  const FindParts<Column> find = [numbers](VLayoutGrid& changed) {
    std::vector<Column*> parts;
    for (const int32_t number : numbers)
      if (const GridColumn* column = FindColumn(changed, number))
        parts.push_back(const_cast<GridColumn*>(column));
    return parts;
  };
  std::vector<PropertyRow> rows;
  const auto addTitle = [&](int16_t theme) { rows.push_back({NameOfTheme(theme)}); };
  const auto add = [&](const Setting<Column>& setting) {
    rows.push_back(RowOf<Column>(editor, setting, columns, find));
  };
  const auto addAll = [&](const std::vector<Setting<Column>>& settings) {
    for (const Setting<Column>& setting : settings) add(setting);
  };
  enum : int16_t { kSizeTheme = 2, kLookTheme, kEntryTheme, kEventTheme, kColumnTheme = 10 };
  addTitle(kColumnTheme);
  rows.push_back(NameRow(editor, columns, find));
  addAll(DataRows());
  const auto hasSameKind = [&](const Column* column) { return column->kind == columns[0]->kind; };
  if (std::ranges::all_of(columns, hasSameKind)) add(FormatOf(*columns.front()));
  addTitle(kSizeTheme);
  addAll(WidthRows());
  addTitle(kLookTheme);
  static const auto kFonts = FontSettings<Column, &Column::font>();
  addAll(kFonts);
  addTitle(kEntryTheme);
  addAll(EntryRows());
  addTitle(kEventTheme);
  for (const int32_t event : kColumnEvents) {
    if (std::string name = NameOfFormEvent(event); !name.empty())
      rows.push_back(EventRow(editor, columns, find, std::move(name), event));
  }
  return rows;
}

}  // namespace zv
