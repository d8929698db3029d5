/*
 * Builds the list of properties for the form itself, in groups under titles. Plain properties are
 * constant Settings, each with a getter and a setter, and RowOf makes a row of one: the getter's
 * value becomes text, and typed text is parsed, then handed to the setter inside a FormEdit. The
 * name, the markers and the events have row functions of their own, because they need a check or
 * data that a Setting can't hold. ListFormProperties puts all this in order, and some rows depend
 * on the state of the form, so the list has to be built again after a change.
 */
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "data/structure/help_topic.h"
#include "data/structure/label_width.h"
#include "design/common/stored_forms.h"
#include "design/formeditor/edit/marker_lines.h"
#include "design/formeditor/properties/form_references.h"
#include "design/formeditor/properties/property_rows.h"
#include "design/formeditor/properties/property_texts.h"
#include "forms/model/runtime/form_events.h"

namespace zv {
namespace {

constexpr int16_t kFormTheme = 6, kWindowTheme = 7, kBandTheme = 8, kEventTheme = 5;

// Getter and setter are plain function pointers, so that Settings can be constants. The lambdas
// behind them capture nothing; which member they use comes in as a template argument.
struct Setting {
  int16_t name;
  PropertyForm form;
  PropertyChoices choices;
  PropertyValue (*get)(const LayoutEditor& editor);
  void (*set)(FormEdit& edit, const PropertyValue& value);
};

// Only for settings whose form yields a number: std::get throws if the value holds text.
int32_t NumberOf(const PropertyValue& value) { return std::get<int32_t>(value); }

int16_t LengthOf(const PropertyValue& value) {
  // Taken as 64 bits, since the lowest 32-bit number has no positive counterpart in 32. The sign
  // is dropped and the rest cut to what the field holds: -40 gives 40, and 100000 gives 32767.
  const int64_t length = std::abs(int64_t{NumberOf(value)});
  return static_cast<int16_t>(std::min<int64_t>(length, INT16_MAX));
}

template <int16_t FormPropertiesBlock::*member>
constexpr Setting Length(int16_t name) {
  return {name, PropertyForm::kNumber, kNoChoices,
          [](const LayoutEditor& editor) -> PropertyValue {
            // Shows the length without its sign, which for width and height tells a fixed size
            // from free space. FixedSize and FreeSpace keep this getter and replace the setter
            // alone.
            return std::abs(int32_t{editor.GetForm().properties.*member});
          },
          [](FormEdit& edit, const PropertyValue& value) {
            edit.Properties().*member = LengthOf(value);
          }};
}

// A fixed size would be none at 0; what is free beside the last objects is kept below 0.
template <int16_t FormPropertiesBlock::*member>
constexpr Setting FixedSize(int16_t name) {
  Setting setting = Length<member>(name);
  setting.set = [](FormEdit& edit, const PropertyValue& value) {
    // Typing 0 stores 1. HasFixedSize asks for a width above 0, so a 0 would silently turn the
    // form to another size rule.
    edit.Properties().*member = std::max(LengthOf(value), int16_t{1});
  };
  return setting;
}
template <int16_t FormPropertiesBlock::*member>
constexpr Setting FreeSpace(int16_t name) {
  Setting setting = Length<member>(name);
  setting.set = [](FormEdit& edit, const PropertyValue& value) {
    // 12 is stored as -12 and shown as 12 again. 0 stays 0, which still counts as free space and
    // not as a fixed size.
    edit.Properties().*member = static_cast<int16_t>(-LengthOf(value));
  };
  return setting;
}

template <bool FormPropertiesBlock::*member>
constexpr Setting Switch(int16_t name) {
  return {name, PropertyForm::kSwitch, kSwitchChoices,
          [](const LayoutEditor& editor) -> PropertyValue {
            return editor.GetForm().properties.*member;
          },
          [](FormEdit& edit, const PropertyValue& value) {
            edit.Properties().*member = NumberOf(value) != 0;
          }};
}

// A window that may be sized in one direction may be sized at all.
template <bool FormPropertiesBlock::*fixed>
constexpr Setting FixedLength(int16_t name) {
  Setting setting = Switch<fixed>(name);
  setting.set = [](FormEdit& edit, const PropertyValue& value) {
    edit.Properties().*fixed = NumberOf(value) != 0;
    // Goes one way only: freeing a direction makes the window resizable, but fixing one leaves
    // isResizable as it is.
    if (NumberOf(value) == 0) edit.Properties().isResizable = true;
  };
  return setting;
}

constexpr Setting kUsage = {42, PropertyForm::kChoice, kUsageChoices,
                            [](const LayoutEditor& editor) -> PropertyValue {
                              // Stored from 0 but chosen from 1, so a usage of 0 is the first
                              // choice; the setter takes the 1 off again.
                              return int16_t{editor.GetEntry().usage} + 1;
                            },
                            [](FormEdit& edit, const PropertyValue& value) {
                              SetUsage(edit.Entry(), static_cast<int16_t>(NumberOf(value) - 1));
                            }};
constexpr Setting kHelpTopic = {
    180, PropertyForm::kNumber, kNoChoices,
    [](const LayoutEditor& editor) -> PropertyValue { return GetHelpTopic(editor.GetEntry()); },
    [](FormEdit& edit, const PropertyValue& value) {
      SetHelpTopic(edit.Entry(), NumberOf(value));
    }};
constexpr Setting kWindowTitle = {
    43, PropertyForm::kText, kNoChoices,
    [](const LayoutEditor& editor) -> PropertyValue {
      return std::string(editor.GetForm().properties.windowTitle.View());
    },
    [](FormEdit& edit, const PropertyValue& value) {
      edit.Properties().windowTitle = std::get<std::string>(value);
    }};

using enum PropertyForm;
constexpr Setting kBreaks = {
    52, kNumber, kNoChoices,
    [](const LayoutEditor& editor) -> PropertyValue {
      return int16_t{editor.GetEntry().breakCount};
    },
    [](FormEdit& edit, const PropertyValue& value) { SetBreaks(edit.Entry(), NumberOf(value)); }};
constexpr Setting kLabelWidth = {
    181, kNumber, kNoChoices,
    [](const LayoutEditor& editor) -> PropertyValue { return GetLabelWidth(editor.GetEntry()); },
    [](FormEdit& edit, const PropertyValue& value) {
      SetLabelWidth(edit.Entry(), LengthOf(value));
    }};
constexpr Setting kRedrawsHighlight = {119, kSwitch, kSwitchChoices,
                                       [](const LayoutEditor& editor) -> PropertyValue {
                                         return int32_t{editor.GetEntry().redrawsHighlight != 0};
                                       },
                                       [](FormEdit& edit, const PropertyValue& value) {
                                         edit.Entry().redrawsHighlight = NumberOf(value) != 0;
                                       }};
constexpr Setting kHeadLevels = {53, kNumber, kNoChoices,
                                 [](const LayoutEditor& editor) -> PropertyValue {
                                   return int16_t{editor.GetEntry().headerLevels};
                                 },
                                 [](FormEdit& edit, const PropertyValue& value) {
                                   SetHeadLevels(edit.Entry(), NumberOf(value));
                                 }};

// 1 is the usual look, 2 that of the database.
constexpr Setting kLook = {29, kChoice, kFormLookChoices,
                           [](const LayoutEditor& editor) -> PropertyValue {
                             const int32_t look = editor.GetForm().properties.look;
                             // Stored looks from 1 on follow the two special choices: 0 is shown
                             // as choice 1, anything below 0 as 2, and look 3 as 5.
                             return look == 0 ? 1 : look < 0 ? 2 : look + 2;
                           },
                           [](FormEdit& edit, const PropertyValue& value) {
                             const int32_t choice = NumberOf(value);
                             // The reverse of the getter: choice 1 stores 0, choice 2 stores -1,
                             // and choice 5 stores 3. Both have to change together.
                             edit.Properties().look =
                                 static_cast<int16_t>(choice == 1   ? 0
                                                      : choice == 2 ? -1
                                                                    : choice - 2);
                           }};

// Rows appear in the order of these arrays. RowOf keeps the address of each Setting, so they have
// to stay at namespace scope.
constexpr Setting kFormSettings[] = {kUsage, kLook,
                                     Switch<&FormPropertiesBlock::keepsEntryOrder>(44), kHelpTopic};
// This pair and the next one write the same two fields, width and height, with opposite signs.
// ListFormProperties shows just the pair that fits the present rule, otherwise editing a length
// would change the rule as well.
constexpr Setting kFixedSizeSettings[] = {FixedSize<&FormPropertiesBlock::width>(15),
                                          FixedSize<&FormPropertiesBlock::height>(16)};
constexpr Setting kFreeSpaceSettings[] = {FreeSpace<&FormPropertiesBlock::width>(115),
                                          FreeSpace<&FormPropertiesBlock::height>(116)};
constexpr Setting kWindowSettings[] = {FixedLength<&FormPropertiesBlock::hasFixedWidth>(46),
                                       FixedLength<&FormPropertiesBlock::hasFixedHeight>(47),
                                       Length<&FormPropertiesBlock::minimumWidth>(48),
                                       Length<&FormPropertiesBlock::maximumWidth>(49),
                                       Length<&FormPropertiesBlock::minimumHeight>(50),
                                       Length<&FormPropertiesBlock::maximumHeight>(51)};
constexpr Setting kBandSettings[] = {kBreaks, kHeadLevels, kLabelWidth, kRedrawsHighlight};

PropertyRow RowOf(LayoutEditor& editor, const Setting& setting) {
  PropertyRow row{NameOfProperty(setting.name)};
  row.choices = TextsOfChoices(setting.choices);
  row.text = TextOfValue(setting.form, setting.get(editor), row.choices);
  // Holds the Setting by reference, so it must live as long as the row; a temporary one would
  // leave the function with a dangling reference. The choices are copied, because the row may be
  // moved.
  row.set = [&editor, &setting, choices = row.choices](std::string_view typed) {
    const auto value = ValueOfText(setting.form, typed, choices);
    // Text that can't be parsed returns before the FormEdit is made, so the setter gets nothing
    // but a value of the setting's form.
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    FormEdit edit(editor, NameOfProperty(setting.name));
    setting.set(edit, *value);
    return std::string();
  };
  return row;
}

PropertyRow NameRow(LayoutEditor& editor) {
  constexpr int16_t kName = 1;
  const auto set = [&editor](std::string_view typed) {
    // The form's own id goes along with the name to the check, and its text is the result in
    // either case: empty means that the name was taken.
    const PStr<255> fault = FaultOfFormName(editor.GetTable(), typed, editor.GetId());
    // The temporary FormEdit lives until the end of this statement, so the edit spans exactly the
    // one assignment.
    if (fault.IsEmpty()) FormEdit(editor, NameOfProperty(kName)).Entry().name = typed;
    return std::string(fault.View());
  };
  return {.name = NameOfProperty(kName),
          .text = std::string(editor.GetEntry().name.View()),
          .set = set};
}

PropertyRow MarkerRow(LayoutEditor& editor, const MarkerLine& line) {
  // Keeps the marker's number, not the MarkerLine: the lines come from a temporary list that is
  // gone when the user types.
  const auto set = [&editor, number = line.number](std::string_view typed) {
    const auto value = ValueOfText(kNumber, typed, {});
    FormEdit edit(editor, UndoKind::kMoveMarker);
    // Empty text asks to remove the marker. Where RemoveMarker declines, the empty text goes on to
    // the check for a number.
    if (typed.empty() && RemoveMarker(edit.Entry(), number)) return std::string();
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    MoveMarker(edit.Entry(), number, NumberOf(*value));
    // MoveMarker may put the marker elsewhere than asked, so its place is read back from the
    // entry. The search counts on the marker still being listed after the move.
    const std::vector<MarkerLine> lines = ListMarkerLines(edit.Entry());
    const int32_t place = std::ranges::find(lines, number, &MarkerLine::number)->place;
    if (place == NumberOf(*value)) return std::string();
    // A marker that ended elsewhere is put back, and the side on which it stopped tells the fault.
    // If 300 was typed and the marker stopped at 250, then 300 was too large; if it stopped at
    // 320, too small.
    edit.Cancel();
    return TextOfFault(place < NumberOf(*value) ? PropertyFault::kTooLarge
                                                : PropertyFault::kTooSmall);
  };
  return {.name = line.name, .text = std::to_string(line.place), .set = set};
}

PropertyRow EventRow(LayoutEditor& editor, std::string name, int32_t event) {
  // Widened before the shift, as events above 31 would not fit into an int. The event has to lie
  // between 0 and 63.
  const uint64_t bit = uint64_t{1} << event;
  PropertyRow row{std::move(name)};
  row.choices = TextsOfChoices(kSwitchChoices);
  const bool isOn = (editor.GetForm().properties.events & bit) != 0;
  row.text = TextOfValue(kSwitch, isOn, row.choices);
  row.set = [&editor, bit, name = row.name, choices = row.choices](std::string_view typed) {
    const auto value = ValueOfText(kSwitch, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    FormEdit edit(editor, name);
    uint64_t& events = edit.Properties().events;
    // Touches the one bit and reads the others from the edit, so changes made to other events
    // since the row was built are kept. With events 3, switching event 3 on adds 8 and gives 11.
    events = NumberOf(*value) ? events | bit : events & ~bit;
    return std::string();
  };
  return row;
}

}  // namespace

std::vector<PropertyRow> ListFormProperties(LayoutEditor& editor) {
  std::vector<PropertyRow> rows;
  // A title is a row with a name alone, without choices, text or a setter.
  const auto addTitle = [&](int16_t name) { rows.push_back({NameOfTheme(name)}); };
  const auto addAll = [&](const auto& settings) {
    for (const Setting& setting : settings) rows.push_back(RowOf(editor, setting));
  };
  addTitle(kFormTheme);
  rows.push_back(NameRow(editor));
  addAll(kFormSettings);
  std::ranges::move(ListFormReferences(editor), std::back_inserter(rows));
  addTitle(kWindowTheme);
  rows.push_back(RowOf(editor, kWindowTitle));
  rows.push_back(SizeRuleRow(editor));
  // Decided when the list is built: after a change through SizeRuleRow the other pair of rows is
  // due.
  if (HasFixedSize(editor.GetForm().properties))
    addAll(kFixedSizeSettings);
  else
    addAll(kFreeSpaceSettings);
  addAll(kWindowSettings);
  // Forms without markers get neither the title nor the settings of this group.
  if (HasMarkers(editor.GetEntry())) {
    addTitle(kBandTheme);
    addAll(kBandSettings);
    for (const MarkerLine& line : ListMarkerLines(editor.GetEntry()))
      rows.push_back(MarkerRow(editor, line));
  }
  addTitle(kEventTheme);
  for (int32_t event = 0; event <= kLastEventProperty - kFirstEventProperty; ++event) {
    std::string name = NameOfFormEvent(event);
    // Numbers in the range that have no name are skipped, and so are two events for which no
    // switch is shown. The bit still follows the event's number, not its place in the list.
    if (name.empty() || event == kEventAlways || event == kEventAlways2) continue;
    rows.push_back(EventRow(editor, std::move(name), event));
  }
  return rows;
}

}  // namespace zv
