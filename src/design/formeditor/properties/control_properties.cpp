/*
 * Builds the list of properties that controls have beyond the common ones and registers it in one
 * call. Many of them are numbered parts of a control's format text: rows of kParts describe these,
 * and GetPart and SetPart are instantiated once for each row. The rest are members reached through
 * Switch and its relatives, or have getters and setters of their own. An empty value from a getter
 * means that the object lacks the property, and setters mostly count on that having been checked.
 * The functions at the end translate named formats and carry type and format over when a field
 * becomes a variable or the reverse.
 */
#include "design/formeditor/properties/control_properties.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <utility>

#include "data/assets/picture_library.h"
#include "data/structure/tables.h"
#include "design/formeditor/properties/property_texts.h"
#include "forms/look/format_parts.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/layout/property_members.h"
#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/picture_grid.h"
#include "resources/app/startup.h"
#include "resources/report/reports.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

using Value = std::optional<PropertyValue>;
using enum PropertyForm;

// --- Parts of formats ---

enum Controls : uint8_t { kScales, kPictureButtons, kButtonGrids, kPictureMenus, kBevels };

// Bevel buttons leave the switch and are tested as a range, so the display types from
// kBevelButtonDisplay to kBevelRadioButtonDisplay must stay next to each other, with no other kind
// between them.
bool IsOneOf(Controls controls, DisplayType type) {
  switch (controls) {
    case kScales:
      return type == kThermometerDisplay || type == kRulerDisplay || type == kDialDisplay;
    case kPictureButtons: return type == kPictureButtonDisplay;
    case kButtonGrids: return type == kButtonGridDisplay;
    case kPictureMenus: return type == kPictureMenuDisplay;
    case kBevels: break;
  }
  return type >= kBevelButtonDisplay && type <= kBevelRadioButtonDisplay;
}

// How many parts a format has, indexed by Controls: 6 for scales, 5 for picture buttons, 2 for
// button grids and so on. The order must follow the enum.
constexpr int32_t kPartsOf[] = {6, 5, 2, 6, 12};
// Of parts that nobody has set. Bevel buttons would take "0" for the name of a picture.
constexpr const char* FillerOf(Controls controls) { return controls == kBevels ? "" : "0"; }

// One property that lies in a part of a format. Parts count from 1. The members with defaults
// matter for switches and choices, so rows for numbers and texts end after the part.
struct FormatPart {
  int16_t property;
  PropertyForm form;
  Controls controls;
  int32_t part;
  int32_t bit = 0;    // of a switch that shares the part with others
  int32_t first = 0;  // of a choice: the number of its first one
  int32_t count = 0;  // of its choices
  int32_t usual = 0;  // the choice that other numbers mean
};
// The position of a row becomes a template argument, so rows can be moved freely as long as their
// members stay in order. The title place reads as part 4, no bit, first number 1, five choices,
// and choice 4 for other numbers.
constexpr FormatPart kParts[] = {
    {kLeastValueProperty, kNumber, kScales, 1},
    {kGreatestValueProperty, kNumber, kScales, 2},
    {kScaleStepProperty, kNumber, kScales, 3},
    {kMouseStepProperty, kNumber, kScales, 4},
    {kScaleBeforeProperty, kSwitch, kScales, 5, 0x01},
    {kScaleLabelsProperty, kSwitch, kScales, 5, 0x02},
    {kScaleTicksProperty, kSwitch, kScales, 5, 0x10},
    {kFollowsMouseProperty, kSwitch, kScales, 5, 0x20},
    {kScaleFormatProperty, kText, kScales, 6},
    {kPictureColumnsProperty, kNumber, kPictureButtons, 1},
    {kPictureRowsProperty, kNumber, kPictureButtons, 2},
    {kStepsWhileHeldProperty, kSwitch, kPictureButtons, 4, 0x01},
    {kWrapsProperty, kSwitch, kPictureButtons, 4, 0x02},
    {kRollsOverProperty, kSwitch, kPictureButtons, 4, 0x10},
    {kSwitchesBackProperty, kSwitch, kPictureButtons, 4, 0x20},
    {kDisabledCellProperty, kSwitch, kPictureButtons, 4, 0x80},
    {kPictureDelayProperty, kNumber, kPictureButtons, 5},
    {kGridColumnsProperty, kNumber, kButtonGrids, 1},
    {kGridRowsProperty, kNumber, kButtonGrids, 2},
    {kMenuColumnsProperty, kNumber, kPictureMenus, 1},
    {kMenuRowsProperty, kNumber, kPictureMenus, 2},
    {kMenuMarginHProperty, kNumber, kPictureMenus, 4},
    {kMenuMarginVProperty, kNumber, kPictureMenus, 5},
    {kTitlePlaceProperty, kChoice, kBevels, 4, 0, 1, 5, 4},
    {kShowsTitleProperty, kSwitch, kBevels, 5, 0x01},
    {kShowsPictureProperty, kSwitch, kBevels, 6, 0x01},
    {kBevelKindProperty, kChoice, kBevels, 7, 0, 0, 10, 2},
    {kBevelMarginHProperty, kNumber, kBevels, 8},
    {kBevelMarginVProperty, kNumber, kBevels, 9},
    {kPressOffsetProperty, kNumber, kBevels, 10},
    {kBevelMenuProperty, kChoice, kBevels, 11, 0, 0, 3, 1},
};

// Null both for objects that are no variables and for variables of another kind, so callers need
// one test.
const VarObject* ControlOf(const LayoutObject& object, Controls controls) {
  const auto* variable = As<VarObject>(object);
  return variable && IsOneOf(controls, variable->displayType) ? variable : nullptr;
}

// Looks take a bevel button for a plain one until its format is whole: so one part brings all.
PStr<255> WholeFormat(const VarObject& control) {
  constexpr int32_t kPartsOfWhole = 11;
  // Eleven parts already count as whole, although twelve are written below. Formats of other kinds
  // are returned as they are, however short.
  if (!IsOneOf(kBevels, control.displayType) || CountFormatParts(control.format) >= kPartsOfWhole)
    return control.format;
  // Part 1 is carried over from the old format; the other parts come from the usual format of this
  // kind of button.
  return SetFormatPart(UsualFormatOf(control.displayType), GetFormatPart(control.format, 1), 1,
                       kPartsOf[kBevels], FillerOf(kBevels));
}

// The row is known at compile time, so one function without captures serves each property. Reading
// goes through WholeFormat, which makes a short bevel format show the usual values without storing
// them in the object.
template <size_t row>
Value GetPart(const LayoutObject& object, TableDefinition) {
  constexpr FormatPart kPart = kParts[row];
  const VarObject* control = ControlOf(object, kPart.controls);
  if (!control) return {};
  const PStr<255> format = WholeFormat(*control);
  if constexpr (kPart.form == kText) return std::string(GetFormatPart(format, kPart.part).View());
  const int32_t number = GetFormatPartNumber(format, kPart.part);
  // Several switches share one number. A part 5 of "19" in a scale is 0x13: the bits 0x01, 0x02
  // and 0x10 are on, and 0x20 is off.
  if (kPart.bit) return (number & kPart.bit) != 0;
  if (kPart.form != kChoice) return number;
  // Turns the stored number into a choice counted from 1. For the bevel kind, which starts at 0
  // and has ten choices, 0 becomes 1 and 9 becomes 10, while 12 would be 13 and so gives the usual
  // choice 2.
  const int32_t choice = number - kPart.first + 1;
  return choice >= 1 && choice <= kPart.count ? choice : kPart.usual;
}

// Doesn't check the kind of control, so it must be called for objects for which GetPart of the
// same row has a value.
template <size_t row>
PropertyFault SetPart(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  constexpr FormatPart kPart = kParts[row];
  auto& control = To<VarObject>(object);
  // The whole format is stored before the part changes. A short bevel format would otherwise still
  // be taken for that of a plain button.
  PStr<255>& format = control.format = WholeFormat(control);
  const int32_t count = kPartsOf[kPart.controls];
  const char* const filler = FillerOf(kPart.controls);
  if constexpr (kPart.form == kText) {
    format = SetFormatPart(format, std::get<std::string>(value), kPart.part, count, filler);
  } else {
    int32_t number = NumberOf(value);
    const int32_t now = GetFormatPartNumber(format, kPart.part);
    // The other switches in the part must survive, so one bit is changed in the number that is
    // there: from 19, switching 0x02 off gives 17 and switching 0x20 on gives 51.
    if (kPart.bit) number = number ? now | kPart.bit : now & ~kPart.bit;
    // Undoes the shift in GetPart: choice 1 of the bevel kind is stored as 0, choice 3 of the
    // title place as 3.
    if (kPart.form == kChoice) number += kPart.first - 1;
    format = SetFormatPart(format, std::to_string(number), kPart.part, count, filler);
  }
  return PropertyFault::kNone;
}

// The index sequence is expanded into one push_back for each row, because the row has to be a
// constant to pick its GetPart and SetPart.
template <size_t... row>
void AddParts(std::vector<ObjectProperty>& all, std::index_sequence<row...>) {
  (all.push_back({kParts[row].property, kParts[row].form, GetPart<row>, SetPart<row>}), ...);
}

// --- Pictures that formats name: "?12" of the library, else ":12" or a variable ---

std::string ShownPicture(PView stored) {
  // With "?12" the id is 12 and the name of that picture is shown. An id that the library doesn't
  // have leaves the stored text visible, so that nothing is lost when it is set again.
  int32_t id = 0;
  if (!stored.starts_with('?')) return std::string(stored);
  std::from_chars(stored.data() + 1, stored.data() + stored.size(), id);
  for (const LibraryPicture& picture : ListLibraryPictures())
    if (picture.id == id) return std::string(picture.name.View());
  return std::string(stored);
}

// The first picture with an equal name wins. Text that names no picture is stored as typed, which
// lets ":12", a variable or an unresolved "?12" pass through.
std::string StoredPicture(const std::string& shown) {
  for (const LibraryPicture& picture : ListLibraryPictures())
    if (AreTextsEqual(picture.name.View(), shown)) return "?" + std::to_string(picture.id);
  return shown;
}

// Two kinds of control may keep the picture in the same part; a property of a single kind names
// that kind twice.
template <int32_t part, Controls first, Controls second>
constexpr ObjectProperty Picture(int16_t number) {
  return {number, kText,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const VarObject* control = ControlOf(object, first);
            if (!control) control = ControlOf(object, second);
            return control ? Value(ShownPicture(GetFormatPart(control->format, part))) : Value();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            auto& control = To<VarObject>(object);
            // The kind decides how many parts are written and what fills the unset ones, so it has
            // to be found again before the format is built.
            const Controls own = ControlOf(object, first) ? first : second;
            control.format =
                SetFormatPart(WholeFormat(control), StoredPicture(std::get<std::string>(value)),
                              part, kPartsOf[own], FillerOf(own));
            return PropertyFault::kNone;
          }};
}

// --- Switches of their own ---

template <auto... path, class Object>
auto& Follow(Object& object) {
  // Applies the member pointers from left to right: with kDrag and &DragOptions::draggable this is
  // object.drag.draggable. The result is a reference, so the setter can assign to it.
  return (object.*....*path);
}

// A switch kept in a member of Kind, however deep the path to it. Objects of other kinds have no
// value.
template <class Kind, auto... path>
constexpr ObjectProperty Switch(int16_t number) {
  return {number, kSwitch,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const Kind* own = As<Kind>(object);
            return own ? Value(Follow<path...>(*own) != 0) : Value();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            Follow<path...>(To<Kind>(object)) = NumberOf(value) != 0;
            return PropertyFault::kNone;
          }};
}

// Of variables of one kind alone.
template <DisplayType type, auto... path>
constexpr ObjectProperty SwitchOf(int16_t number) {
  // Replaces the getter alone. The setter from Switch doesn't look at the display type and relies
  // on the getter having offered the property.
  ObjectProperty property = Switch<VarObject, path...>(number);
  property.get = [](const LayoutObject& object, TableDefinition) -> Value {
    const auto* own = As<VarObject>(object);
    return own && own->displayType == type ? Value(Follow<path...>(*own) != 0) : Value();
  };
  return property;
}

// Invisible buttons can be splitters, too.
ObjectProperty Pushes() {
  // As in SwitchOf, the getter alone is narrowed. It accepts a button either for its display type
  // or for its standard action.
  ObjectProperty property = Switch<VarObject, &ActiveObjectBody::splitterOption>(kPushesProperty);
  property.get = [](const LayoutObject& object, TableDefinition) -> Value {
    const auto* own = As<VarObject>(object);
    const bool isSplitter =
        own && (own->displayType == kSplitterDisplay || own->standardAction == kSplitterAction);
    return isSplitter ? Value(own->splitterOption != 0) : Value();
  };
  return property;
}

// Standard actions of clicks, in the order of the choices.
template <uint8_t SubformSettings::*action, uint8_t... number>
constexpr ObjectProperty ClickAction(int16_t property) {
  // The template numbers are the stored actions, and their positions are the choices. With 0, 12,
  // 30 a stored 12 is choice 2, and an action that isn't listed shows as choice 1.
  return {property, kChoice,
          [](const LayoutObject& object, TableDefinition) -> Value {
            constexpr uint8_t kActions[] = {number...};
            const auto* subform = As<SubFormObject>(object);
            if (!subform) return {};
            const auto found = std::ranges::find(kActions, subform->*action);
            return found == std::end(kActions) ? 1 : static_cast<int32_t>(found - kActions) + 1;
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            constexpr uint8_t kActions[] = {number...};
            // Clamping keeps the index inside the array: a choice of 5 among three is stored as
            // the third action.
            const int32_t choice = std::clamp<int32_t>(NumberOf(value), 1, std::size(kActions));
            To<SubFormObject>(object).*action = kActions[choice - 1];
            return PropertyFault::kNone;
          }};
}

// --- What fields and variables hold ---

// A field with two answers shows as a check box with a title, or as a button for each of them.
enum BooleanDisplay : int32_t { kAsCheckBox = 1, kAsTwoButtons = 2 };

// The semicolon alone decides, which is why titles of check boxes must not contain one.
bool IsTwoButtons(const FieldObject& field) {
  return field.format.View().find(';') != std::string_view::npos;
}

// The type is looked up in the field's table, so a field of another type, or one that its table
// lacks, has no value here.
Value GetBooleanDisplay(const LayoutObject& object, TableDefinition formTable) {
  if (!As<FieldObject>(object) || TypeOfData(object, formTable) != kBooleanField) return {};
  return IsTwoButtons(static_cast<const FieldObject&>(object)) ? kAsTwoButtons : kAsCheckBox;
}

PropertyFault SetBooleanDisplay(LayoutObject& object, const PropertyValue& value,
                                TableDefinition formTable) {
  auto& field = To<FieldObject>(object);
  // Setting the display that is already there must leave the format alone, or answers and titles
  // that somebody typed would be replaced by the standard ones below.
  if (GetBooleanDisplay(object, formTable) == value) return PropertyFault::kNone;
  const std::vector<std::string> answers = TextsOfChoices(kSwitchChoices);
  // Table number 0 means the table of the form.
  const TableDefinition table = field.tableNumber ? GetTable(field.tableNumber) : formTable;
  if (NumberOf(value) == kAsCheckBox)
    field.format = TitleOfBox(PView(table.Field(field.fieldNumber).name));
  else
    field.format = answers.at(0) + ";" + answers.at(1);
  return PropertyFault::kNone;
}

// The answers are the two parts of the format. They have a value just while the field shows as two
// buttons, so a check box title is never offered as an answer.
template <int32_t part>
constexpr ObjectProperty AnswerOfButton(int16_t number) {
  return {number, kText,
          [](const LayoutObject& object, TableDefinition formTable) -> Value {
            if (GetBooleanDisplay(object, formTable) != Value(kAsTwoButtons)) return {};
            const PStr<255>& format = static_cast<const FieldObject&>(object).format;
            return std::string(GetFormatPart(format, part).View());
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            PStr<255>& format = To<FieldObject>(object).format;
            format = SetFormatPart(format, std::get<std::string>(value), part, 2, "");
            return PropertyFault::kNone;
          }};
}

// The stored type is found by position, so choice 3 stores 1. KeepData also uses this as the list
// of types that a variable may take over from a field.
constexpr uint8_t kDataTypes[] = {0, 2, 1, 4, 11, 3};  // in the order of the choices

// What buttons, scales and pictures hold is up to their kind.
bool HasDataType(DisplayType type) {
  constexpr DisplayType kThese[] = {
      kEntryDisplay,  kShownTextDisplay, kArrayDisplay,        kComboBoxDisplay,
      kPopupDisplay5, kPopupListDisplay, kDropDownListDisplay, kHierarchicalPopupDisplay};
  return std::ranges::find(kThese, type) != std::end(kThese);
}

ObjectProperty DataType() {
  return {kValueTypeProperty, kChoice,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const auto* variable = As<VarObject>(object);
            if (!variable || !HasDataType(variable->displayType)) return {};
            const bool isWhole =
                variable->valueType == kIntegerField || variable->valueType == kLongintField;
            // Integers and long integers share the choice of real numbers. They stay stored as
            // they are until somebody sets the property.
            const int type = isWhole ? int{kRealField} : int{variable->valueType};
            const auto found = std::ranges::find(kDataTypes, type);
            return found == std::end(kDataTypes) ? 1 : static_cast<int32_t>(found - kDataTypes) + 1;
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition formTable) {
            const int32_t choice = std::clamp<int32_t>(NumberOf(value), 1, std::size(kDataTypes));
            const ObjectProperty& defaultValue = *FindObjectProperty(kDefaultValueProperty);
            // The default has to be read while the old type still holds. It is set again after the
            // change, so that the same text is interpreted under the new type.
            const Value typed = defaultValue.get(object, formTable);
            auto& variable = To<VarObject>(object);
            variable.valueType = kDataTypes[choice - 1];
            // Now it is known what the text means. One that means nothing stays.
            if (variable.entry) defaultValue.set(object, *typed, formTable);
            return PropertyFault::kNone;
          }};
}

// --- Pop-up menus ---

constexpr char kMenuAlone[] = "!";

Value GetMenuAlone(const LayoutObject& object, TableDefinition) {
  constexpr DisplayType kThese[] = {kPopupDisplay5, kPopupListDisplay, kDropDownListDisplay};
  const auto* variable = As<VarObject>(object);
  if (!variable || std::ranges::find(kThese, variable->displayType) == std::end(kThese)) return {};
  return variable->format.View() == kMenuAlone;
}

PropertyFault SetMenuAlone(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  // Switching off clears the format, whatever it held before.
  To<VarObject>(object).format = NumberOf(value) ? kMenuAlone : "";
  return PropertyFault::kNone;
}

// Picture buttons and menus keep it in a part of their formats. 0: it isn't one of them.
int32_t PartOfTransparency(const LayoutObject& object) {
  // For picture buttons this is the same part 4 that holds the switches for holding, wrapping and
  // rolling over, so writers must keep the other bits.
  constexpr int32_t kOfButtons = 4, kOfMenus = 6;
  return ControlOf(object, kPictureButtons) ? kOfButtons
         : ControlOf(object, kPictureMenus) ? kOfMenus
                                            : 0;
}

// Transparency lies in one of three places: a member of images, a bit in the formats of picture
// buttons and picture menus, or a member of other editable objects. The format is tested before
// the member, as these controls are variables too.
Value GetTransparent(const LayoutObject& object, TableDefinition) {
  if (const auto* image = As<ImageObject>(object)) return image->isTransparent;
  const auto* control = As<EditableObject>(object);
  const int32_t part = PartOfTransparency(object);
  if (part == 0) return control ? Value(control->isTransparent) : Value();
  return (GetFormatPartNumber(control->format, part) & VPictureButtonInfoBlock::kTransparent) != 0;
}

PropertyFault SetTransparent(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const bool isOn = NumberOf(value) != 0;
  if (auto* image = dynamic_cast<ImageObject*>(&object)) {
    image->isTransparent = isOn;
  } else if (const int32_t part = PartOfTransparency(object)) {
    PStr<255>& format = To<VarObject>(object).format;
    // Clears the bit first and keeps the rest of the part, so that the next line can add it or
    // leave it out.
    const int32_t others =
        GetFormatPartNumber(format, part) & ~VPictureButtonInfoBlock::kTransparent;
    const int32_t options = isOn ? others | VPictureButtonInfoBlock::kTransparent : others;
    // A part was found, so what isn't a picture button must be a picture menu here.
    const Controls controls = ControlOf(object, kPictureButtons) ? kPictureButtons : kPictureMenus;
    format = SetFormatPart(format, std::to_string(options), part, kPartsOf[controls],
                           FillerOf(controls));
  } else {
    To<EditableObject>(object).isTransparent = isOn;
  }
  return PropertyFault::kNone;
}

// In the order of the alignments that stand for them.
ObjectProperty TabSide() {
  // The alignment property is looked up while the list is being built, so it must be registered
  // before RegisterControlProperties runs. The getter has no captures and looks it up again.
  const ObjectProperty& alignment = *FindObjectProperty(kAlignmentProperty);
  return {kTabSideProperty, kChoice,
          [](const LayoutObject& object, TableDefinition formTable) -> Value {
            const auto* tabs = As<VarObject>(object);
            if (!tabs || tabs->displayType != kTabControlDisplay) return {};
            return FindObjectProperty(kAlignmentProperty)->get(object, formTable);
          },
          alignment.set};
}

// Parts that hold pictures are listed by hand, because their texts need translating: part 3 of
// picture buttons and menus, parts 2 and 3 of bevel buttons. The rows of kParts follow at the end.
std::vector<ObjectProperty> OwnProperties() {
  constexpr auto kDrag = &ControlSettings::drag;
  std::vector<ObjectProperty> all = {
      DataType(),
      {kBooleanDisplayProperty, kChoice, GetBooleanDisplay, SetBooleanDisplay},
      AnswerOfButton<1>(kTrueTextProperty),
      AnswerOfButton<2>(kFalseTextProperty),
      Picture<3, kPictureButtons, kPictureMenus>(kCellPictureProperty),
      Picture<2, kBevels, kBevels>(kButtonPictureProperty),
      Picture<3, kBevels, kBevels>(kBackgroundPictureProperty),
      Switch<EditableObject, kDrag, &DragOptions::draggable>(kDraggableProperty),
      Switch<EditableObject, kDrag, &DragOptions::droppable>(kDroppableProperty),
      Switch<EditableObject, kDrag, &DragOptions::autoDrag>(kAutoDragProperty),
      Switch<EditableObject, kDrag, &DragOptions::autoDrop>(kAutoDropProperty),
      Switch<EditableObject, &ControlSettings::checksSpelling>(kSpellingProperty),
      {kTransparentProperty, kSwitch, GetTransparent, SetTransparent},
      {kMenuAloneProperty, kSwitch, GetMenuAlone, SetMenuAlone},
      TabSide(),
      Switch<SubFormObject, &SubFormObject::hasAutoSize>(kAutoSizeProperty),
      SwitchOf<kCheckBoxDisplay, &ActiveObjectBody::hasThreeStates>(kThreeStatesProperty),
      Pushes(),
      ClickAction<&SubformSettings::rowAction, 0, 12, 30>(kRowActionProperty),
      ClickAction<&SubformSettings::emptyAreaAction, 0, 14>(kEmptyAreaActionProperty),
  };
  AddParts(all, std::make_index_sequence<std::size(kParts)>());
  return all;
}

// --- Formats with names ---

struct NamedFormats {
  TextList names = {};
  int first = 0;        // what is stored for the one before the first
  bool isText = false;  // their names are the formats
};

// Variables keep the names of each type in a range of their own: dates are stored from 1, times
// from 9 and pictures from 17. Types without a list give an empty one.
NamedFormats FormatsOf(int type) {
  switch (type) {
    case kDateField: return {kDateFormatTexts, 0, false};
    case kTimeField: return {kTimeFormatTexts, 8, false};
    case kPictureField: return {kPictureFormatTexts, 16, false};
    case kAlphaField: return {kTextFormatTexts, 0, true};
    case kRealField:
    case kIntegerField:
    case kLongintField: return {kNumberFormatTexts, 0, true};
    default: return {};
  }
}

NamedFormats FormatsOf(const LayoutObject& object, TableDefinition formTable) {
  NamedFormats formats = FormatsOf(TypeOfData(object, formTable));
  // Fields count from 1 for each type, because their type is known from the table.
  if (!As<VarObject>(object)) formats.first = 0;
  return formats;
}

// Indexed strings count from 1, and the first empty one ends the list. An empty string in the
// middle would hide the names behind it.
std::vector<std::string> NamesIn(TextList list) {
  std::vector<std::string> names;
  for (int item = 1; list; ++item) {
    const PStr<255> name = GetIndexedString(list[item]);
    if (name.IsEmpty()) break;
    names.emplace_back(name.View());
  }
  return names;
}

}  // namespace

// Variables know their own type, while that of a field is looked up in its table, or in the table
// of the form if the table number is 0.
int TypeOfData(const LayoutObject& object, TableDefinition formTable) {
  if (const auto* variable = As<VarObject>(object)) return variable->valueType;
  const auto* field = As<FieldObject>(object);
  if (!field) return -1;
  const TableDefinition table = field->tableNumber ? GetTable(field->tableNumber) : formTable;
  return table.HasField(field->fieldNumber) ? int{table.Field(field->fieldNumber).type} : -1;
}

bool IsMenuAlone(const LayoutObject& object) {
  // An object that is no such menu gives an empty value, which doesn't equal 1, so the answer is
  // false.
  return GetMenuAlone(object, {}) == PropertyValue(1);
}

void RegisterControlProperties() { RegisterObjectProperties(OwnProperties()); }

// A field named "Paid;due" gets the title "Paid,due" and stays a single check box.
PStr<255> TitleOfBox(PView field) {
  std::string title(field);
  std::ranges::replace(title, ';', ',');
  return title;
}

// The caller must find dataBefore before it changes the object. The format is kept if the type is
// the same or if neither type has formats of its own, so going from text to numbers loses nothing.
// A field that becomes true or false gets its name as a title, and so shows as a check box.
void ForgetFormatOf(int dataBefore, EditableObject& object, TableDefinition formTable) {
  const auto hasOwnFormats = [](int type) {
    constexpr int kThese[] = {kPictureField, kDateField, kTimeField, kBooleanField};
    return std::ranges::find(kThese, type) != std::end(kThese);
  };
  const int data = TypeOfData(object, formTable);
  if (data == dataBefore || (!hasOwnFormats(data) && !hasOwnFormats(dataBefore))) return;
  object.format = {};
  const auto* field = As<FieldObject>(object);
  if (!field || data != kBooleanField) return;
  const TableDefinition table = field->tableNumber ? GetTable(field->tableNumber) : formTable;
  object.format = TitleOfBox(PView(table.Field(field->fieldNumber).name));
}

// The object must still carry the format that it had as the earlier kind, because this is read
// with the numbering of that kind. Nothing happens if neither object is a field or the new one
// isn't editable.
void KeepData(const LayoutObject& before, LayoutObject& object, TableDefinition formTable) {
  if ((!As<FieldObject>(before) && !As<FieldObject>(object)) || !As<EditableObject>(object)) return;
  auto& control = To<EditableObject>(object);
  const int data = TypeOfData(before, formTable);
  const bool canHold = std::ranges::find(kDataTypes, data) != std::end(kDataTypes) ||
                       data == kIntegerField || data == kLongintField;
  // The type is copied first, as the comparison and the format numbers below depend on it. An
  // unknown type of -1 is in neither test and is not stored.
  if (As<VarObject>(object) && canHold)
    To<VarObject>(object).valueType = static_cast<uint8_t>(data);
  if (TypeOfData(object, formTable) != data) return ForgetFormatOf(data, control, formTable);
  // Goes through the name, since fields and variables number the same format differently: format 3
  // of a time field becomes 11 in a variable.
  const std::string shown = ShownFormat(before, control.format.View(), formTable);
  control.format = StoredFormat(object, shown, formTable);
}

std::string ShownFormat(const LayoutObject& object, std::string_view stored,
                        TableDefinition formTable) {
  const NamedFormats formats = FormatsOf(object, formTable);
  // A single character below the space is a stored number. Longer texts, printable characters and
  // types whose names are the formats themselves are returned unchanged.
  if (!formats.names || formats.isText || stored.size() != 1 ||
      static_cast<uint8_t>(stored[0]) >= ' ')
    return std::string(stored);
  const int code = static_cast<uint8_t>(stored[0]) - formats.first;
  return TextOf(formats.names[code]);
}

std::string StoredFormat(const LayoutObject& object, std::string_view shown,
                         TableDefinition formTable) {
  const NamedFormats formats = FormatsOf(object, formTable);
  // For types whose names are the formats the list is left empty, so the text is stored as it is.
  const std::vector<std::string> names = NamesIn(formats.isText ? TextList() : formats.names);
  for (size_t n = 0; n < names.size(); ++n)
    if (AreTextsEqual(names[n], shown))
      return std::string(1, static_cast<char>(formats.first + static_cast<int>(n) + 1));
  return std::string(shown);
}

std::vector<std::string> NamesOfFormats(int16_t fieldType) {
  // Asks by type alone. The names are the same for fields and variables; just their stored numbers
  // differ.
  return NamesIn(FormatsOf(fieldType).names);
}

std::vector<std::string> OfferedFormats(const LayoutObject& object, TableDefinition formTable) {
  return NamesIn(FormatsOf(object, formTable).names);
}

}  // namespace zv
