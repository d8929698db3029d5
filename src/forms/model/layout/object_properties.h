// What designers set of an object: one row for each property, known by its number. Property lists,
// menus and scripts of the form editor all go through these.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <variant>

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

// A number (also 0 and 1 of a switch, and the position of a choice, from 1), or a text.
using PropertyValue = std::variant<int32_t, std::string>;

enum class PropertyForm : uint8_t { kNumber, kSwitch, kChoice, kText, kColour };

// Why a value can't be taken; the object is as it was then.
enum class PropertyFault : uint8_t {
  kNone,
  kNotANumber,
  kTooSmall,
  kTooLarge,
  kNoSuchName,  // field, font or picture
};

struct ObjectProperty {
  int16_t number;
  PropertyForm form;
  // Nothing: this object has no such property.
  std::optional<PropertyValue> (*get)(const LayoutObject& object, TableDefinition formTable);
  PropertyFault (*set)(LayoutObject& object, const PropertyValue& value, TableDefinition formTable);
};

// Those of all kinds, by their numbers. Rooms enter more.
std::span<const ObjectProperty> ObjectProperties();
const ObjectProperty* FindObjectProperty(int16_t number);  // null: there is none
void RegisterObjectProperties(std::span<const ObjectProperty> properties);

enum PropertyNumber : int16_t {
  kFormatProperty = 170,
  kHiddenProperty = 180,
  kKindProperty = 200,  // the position of its kind among those it can become
  kNameProperty = 201,
  kValueTypeProperty = 204,
  kDefaultButtonProperty = 205,
  kLeftProperty = 210,
  kTopProperty = 211,
  kRightProperty = 212,
  kBottomProperty = 213,
  kWidthProperty = 214,
  kHeightProperty = 215,
  kHorizontalResizingProperty = 216,
  kVerticalResizingProperty = 217,
  kLookProperty = 220,
  kBorderProperty = 221,
  kBackColourProperty = 222,
  kForeColourProperty = 224,
  kLineWidthProperty = 226,
  kStyleSheetProperty = 230,
  kFontProperty = 231,
  kFontSizeProperty = 232,
  kBoldProperty = 233,
  kItalicProperty = 234,
  kUnderlineProperty = 235,
  kAlignmentProperty = 237,
  kVerticalBarProperty = 238,
  kFieldProperty = 251,
  kVariableProperty = 241,
  kTitleProperty = 242,
  kActionProperty = 243,
  kHelpTipProperty = 246,
  kFocusProperty = 247,
  kTabStopProperty = 248,
  kDraggableProperty = 249,
  kDroppableProperty = 250,
  kEnterableProperty = 270,
  kMandatoryProperty = 271,
  kFilterProperty = 273,
  kDefaultValueProperty = 274,
  kListFormProperty = 341,
  kDetailFormProperty = 342,
  kColumnsProperty = 360,
  kRowsProperty = 361,
  kFirstEventProperty = 370,  // and those behind it
  kLastEventProperty = 415,
  kHorizontalBarProperty = 436,
  kRowConditionProperty = 466,
  kTextProperty = 600,  // of static texts, which lists of properties show, too
};

}  // namespace zv
