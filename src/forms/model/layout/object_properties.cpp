/*
 * Holds the table of properties that can be read and set on a layout object, each a row of a
 * number, a form, a getter and a setter. A caller finds a row by its number, asks the getter, and
 * passes a number or text to the setter, which stores it or returns a fault. An empty value from
 * the getter means that the object has no such property; the setters rely on that having been
 * checked and go straight to the member. The rows sit in one shared vector, built at first use and
 * kept sorted by number, which registration can extend.
 */
#include "forms/model/layout/object_properties.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "data/structure/tables.h"
#include "forms/look/format_parts.h"
#include "forms/model/layout/asset_properties.h"
#include "forms/model/layout/layout_drawing.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/property_members.h"
#include "forms/model/layout/text_styles.h"
#include "platform/draw/fonts.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

using Value = std::optional<PropertyValue>;

// --- Members of one or more kinds ---

// The member, of the first of these kinds that the object is.
template <auto member>
struct MemberOf;
// Takes the class out of a pointer to member, so a row names only the member. For an inherited
// member this is the class that declares it, whichever derived class it was named through.
template <class Owner, class Type, Type Owner::*member>
struct MemberOf<member> {
  using Class = Owner;
};

// An object of another kind gives an empty value, which callers read as "no such property". The
// table definition is unused here; it is there to fit the signature of the getters.
template <auto member>
Value GetMember(const LayoutObject& object, TableDefinition) {
  const auto* owner = As<typename MemberOf<member>::Class>(object);
  return owner ? Value(ReadMember(owner->*member)) : Value();
}

// Doesn't test the kind itself: call it just for objects for which GetMember gives a value.
// WriteMember judges the value, and its fault is passed on.
template <auto member>
PropertyFault SetMember(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  return WriteMember(To<typename MemberOf<member>::Class>(object).*member, value);
}

// Each member gets its own instance of the two functions, so plain function pointers are enough
// for the row.
template <auto member>
constexpr ObjectProperty Member(int16_t number, PropertyForm form) {
  return {number, form, GetMember<member>, SetMember<member>};
}

// --- Place and size ---

// Widths and heights are those of the ordered corners, also of lines that run to the left or up.
Value GetEdge(const LayoutObject& object, int16_t property) {
  const Rect bounds = NormalisedBounds(object);
  switch (property) {
    case kLeftProperty: return bounds.left;
    case kTopProperty: return bounds.top;
    case kRightProperty: return bounds.right;
    case kBottomProperty: return bounds.bottom;
    case kWidthProperty: return bounds.right - bounds.left;
    default: return bounds.bottom - bounds.top;
  }
}

// Left and top move the object and keep its size; right, bottom, width and height resize it. From
// left 10 and right 50, setting left to 30 gives 30 to 70, while setting right to 30 gives 10 to
// 30.
PropertyFault SetEdge(LayoutObject& object, int32_t value, int16_t property) {
  // Once the value fits 16 bits, the sums below can't overflow an int, so the range of the far
  // edge can be tested after adding.
  if (value > INT16_MAX) return PropertyFault::kTooLarge;
  if (value < INT16_MIN) return PropertyFault::kTooSmall;
  const Rect old = NormalisedBounds(object);
  const int width = old.right - old.left, height = old.bottom - old.top;
  int left = old.left, top = old.top, right = old.right, bottom = old.bottom;
  switch (property) {
    case kLeftProperty: left = value, right = value + width; break;
    case kTopProperty: top = value, bottom = value + height; break;
    case kRightProperty: right = value; break;
    case kBottomProperty: bottom = value; break;
    case kWidthProperty: right = left + value; break;
    default: bottom = top + value; break;
  }
  // A line may be flat in one or both directions, while other objects need at least one unit of
  // width and height. Corners in the wrong order are refused for both.
  const bool isLine = object.GetRecordKind() == kLineObject;
  if (right < left || bottom < top || (!isLine && (right == left || bottom == top)))
    return PropertyFault::kTooSmall;
  // Moving can push the far edge out of range: left 32760 with a width of 40 would give 32800. The
  // low end needs no test, as right and bottom are by now no less than left and top.
  if (right > INT16_MAX || bottom > INT16_MAX) return PropertyFault::kTooLarge;
  const auto word = [](int number) { return static_cast<int16_t>(number); };
  Rect bounds{word(top), word(left), word(bottom), word(right)};
  // The sums used ordered corners, so the direction of a line is put back here. A line stored from
  // 50 to 10 whose left becomes 20 is stored from 60 to 20. Without the swaps, a change of place
  // would mirror a slanted line.
  if (object.bounds.right < object.bounds.left) std::swap(bounds.left, bounds.right);
  if (object.bounds.bottom < object.bounds.top) std::swap(bounds.top, bounds.bottom);
  // The object changes only here, after all the tests, so a refused value leaves it alone.
  PlaceObject(object, bounds);
  return PropertyFault::kNone;
}

// The property is a template argument because the lambdas must become plain function pointers,
// which can't capture anything.
template <int16_t property>
constexpr ObjectProperty Edge() {
  return {property, PropertyForm::kNumber,
          [](const LayoutObject& object, TableDefinition) { return GetEdge(object, property); },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            return SetEdge(object, NumberOf(value), property);
          }};
}

// --- Following the window: 1 stays, 2 grows, 3 moves ---

template <uint8_t moves, uint8_t grows>
Value GetResizing(const LayoutObject& object, TableDefinition) {
  // Growing is looked at first, so an object with both bits set reads as 2.
  return object.resizeFlags & grows ? 2 : object.resizeFlags & moves ? 3 : 1;
}

// Clears both bits of this direction before setting one, so that they exclude each other, and
// leaves the bits of the other direction. Numbers other than 2 and 3 count as 1 and set neither.
template <uint8_t moves, uint8_t grows>
PropertyFault SetResizing(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const int32_t choice = NumberOf(value);
  const int flags = choice == 2 ? grows : choice == 3 ? moves : 0;
  object.resizeFlags = static_cast<uint8_t>((object.resizeFlags & ~(moves | grows)) | flags);
  return PropertyFault::kNone;
}

// --- Texts ---

const TextLook* LookOfText(const LayoutObject& object) {
  // Static texts and editable objects keep their look in different members; objects of other kinds
  // have none and give null.
  if (const auto* text = As<StaticTextObject>(object)) return &text->textLook;
  const auto* control = As<EditableObject>(object);
  return control ? &control->text : nullptr;
}
// Needs an object for which the lookup above isn't null, since the result is dereferenced
// untested. Casting const away is sound because the object came in as non-const.
TextLook& LookOfText(LayoutObject& object) {
  return const_cast<TextLook&>(*LookOfText(std::as_const(object)));
}

// Reads the object's own look and not the shown one, unlike font and size: SetFace doesn't leave
// the style sheet either.
template <uint8_t face>
Value GetFace(const LayoutObject& object, TableDefinition) {
  const TextLook* look = LookOfText(object);
  return look ? Value((look->face & face) != 0) : Value();
}

template <uint8_t face>
PropertyFault SetFace(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  uint8_t& own = LookOfText(object).face;
  // Changes the one bit only, so bold, italic and underline can be set independently.
  own = static_cast<uint8_t>(NumberOf(value) ? own | face : own & ~face);
  return PropertyFault::kNone;
}

template <uint8_t face>
constexpr ObjectProperty Face(int16_t number) {
  return {number, PropertyForm::kSwitch, GetFace<face>, SetFace<face>};
}

// The view points into the local buffer, so the name has to be copied into a string before
// returning.
std::string NameOfFont(int16_t font) {
  Str255 name;
  GetFontName(font, name);
  return std::string(PView(name));
}

// Gives the font that is shown, which may differ from the one stored in the object itself.
Value GetFont(const LayoutObject& object, TableDefinition) {
  const std::optional<TextLook> look = ShownTextLook(object);
  return look ? Value(NameOfFont(look->font)) : Value();
}

PropertyFault SetFont(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const FMFontFamily font = FMGetFontFamilyFromName(PStr<255>(TextOf(value)));
  // The name is resolved before anything changes, so an unknown font neither detaches the object
  // from its style nor alters its look.
  if (font == kInvalidFontFamily) return PropertyFault::kNoSuchName;
  // Comes before the assignment, so the chosen font is what stands in the end, whatever leaving
  // the style does to the look.
  LeaveStyle(object);
  LookOfText(object).font = font;
  return PropertyFault::kNone;
}

Value GetFontSize(const LayoutObject& object, TableDefinition) {
  const std::optional<TextLook> look = ShownTextLook(object);
  return look ? Value(look->size) : Value();
}

// Takes 0 to 500, both included. As with the font, a refused size leaves the style in place.
PropertyFault SetFontSize(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  constexpr int32_t kUsualSize = 0, kLargest = 500;
  const int32_t size = NumberOf(value);
  if (size < kUsualSize) return PropertyFault::kTooSmall;
  if (size > kLargest) return PropertyFault::kTooLarge;
  LeaveStyle(object);
  LookOfText(object).size = static_cast<int16_t>(size);
  return PropertyFault::kNone;
}

// The order is that of the choices: choice 3 is index 2, kJustCentre. Getter and setter both work
// by position, so reordering changes the meaning of the numbers.
constexpr int16_t kAlignments[] = {kJustOfSystem, kJustLeft, kJustCentre, kJustRight};

Value GetAlignment(const LayoutObject& object, TableDefinition) {
  const TextLook* look = LookOfText(object);
  if (!look) return {};
  const auto found = std::ranges::find(kAlignments, look->justification);
  // A stored justification that isn't in the table reads as the first choice.
  return found == std::end(kAlignments) ? 1 : static_cast<int32_t>(found - kAlignments) + 1;
}

PropertyFault SetAlignment(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  // Clamping keeps the index inside the table: 0 picks the first alignment and 9 the last.
  const int32_t choice = std::clamp<int32_t>(NumberOf(value), 1, std::size(kAlignments));
  LookOfText(object).justification = kAlignments[choice - 1];
  return PropertyFault::kNone;
}

// --- Colours ---

struct Colours {
  const int32_t *fore = nullptr, *back = nullptr;
};
Colours ColoursOf(const LayoutObject& object) {
  if (const auto* shape = As<DrawingObject>(object))
    return {&shape->drawing.foreColour, &shape->drawing.backColour};
  const TextLook* text = LookOfText(object);
  return text ? Colours{&text->foreColour, &text->backColour} : Colours();
}

// The member pointer selects fore or back, so both colours share one getter and one setter.
template <const int32_t* Colours::*which>
Value GetColour(const LayoutObject& object, TableDefinition) {
  const int32_t* colour = ColoursOf(object).*which;
  return colour ? Value(*colour) : Value();
}

// Any negative number asks for the automatic colour, stored as the constant given in the row.
// Others must be at most 0xFFFFFF and are stored unchanged. The pointer isn't tested, so the
// object must have colours.
template <const int32_t* Colours::*which, int32_t automatic>
PropertyFault SetColour(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  constexpr int32_t kWhite = 0xFFFFFF;
  const int32_t colour = NumberOf(value);
  if (colour > kWhite) return PropertyFault::kTooLarge;
  *const_cast<int32_t*>(ColoursOf(object).*which) = colour < 0 ? automatic : colour;
  return PropertyFault::kNone;
}

// --- Lines ---

Value GetLineWidth(const LayoutObject& object, TableDefinition) {
  const auto* shape = As<DrawingObject>(object);
  if (!shape) return {};
  // A hairline reads as 0, although its stored pen width is 1.
  return shape->drawing.isHairline ? 0 : int32_t{shape->drawing.penWidth};
}

PropertyFault SetLineWidth(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  constexpr int32_t kWidest = 100;
  const int32_t width = NumberOf(value);
  if (width > kWidest) return PropertyFault::kTooLarge;
  StoredDrawing& drawing = To<DrawingObject>(object).drawing;
  drawing.isHairline = width == 0;
  // The pen stays square: 3 stores 3 by 3. For a hairline it is 1 by 1, and the flag alone tells
  // it from a true width of 1.
  drawing.penWidth = drawing.penHeight = static_cast<int16_t>(width == 0 ? 1 : width);
  return PropertyFault::kNone;
}

// Serves columns and rows alike, from 1 to 1000. The limits are tested before the cast, so the
// number always fits 16 bits.
template <int16_t MatrixObject::*cells>
PropertyFault SetCells(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  constexpr int32_t kMost = 1000;
  if (NumberOf(value) < 1) return PropertyFault::kTooSmall;
  if (NumberOf(value) > kMost) return PropertyFault::kTooLarge;
  To<MatrixObject>(object).*cells = static_cast<int16_t>(NumberOf(value));
  return PropertyFault::kNone;
}

// --- What controls show ---

bool IsBevel(DisplayType type) {
  return type >= kBevelButtonDisplay && type <= kBevelRadioButtonDisplay;
}

bool HasTitle(DisplayType type) {
  constexpr DisplayType kTypes[] = {kButtonDisplay, kRadioButtonDisplay, kCheckBoxDisplay,
                                    kDefaultButtonDisplay};
  return IsBevel(type) || std::ranges::find(kTypes, type) != std::end(kTypes);
}

// Titles have no member of their own but live in the format. This and GetFormat share it out by
// HasTitle, so an object shows it as a title or as a format, not as both.
Value GetTitle(const LayoutObject& object, TableDefinition) {
  const auto* variable = As<VarObject>(object);
  if (!variable || !HasTitle(variable->displayType)) return {};
  // The format of a bevel button has several parts, of which the first is the title.
  if (IsBevel(variable->displayType)) return std::string(GetFormatPart(variable->format, 1).View());
  return std::string(variable->format.View());
}

PropertyFault SetTitle(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  constexpr int32_t kParts = 12;
  auto& variable = To<VarObject>(object);
  const std::string text = TextOf(value);
  if (IsBevel(variable.displayType)) {
    // Replaces part 1 alone. Assigning the text, as for the other buttons, would throw away the
    // remaining parts of the format.
    variable.format = SetFormatPart(variable.format, text, 1, kParts, "");
  } else {
    variable.format = text;
  }
  return PropertyFault::kNone;
}

// Objects that aren't variables, such as fields, pass the second test, as only a variable can have
// its format taken for a title.
Value GetFormat(const LayoutObject& object, TableDefinition) {
  const auto* control = As<EditableObject>(object);
  const auto* variable = As<VarObject>(object);
  if (!control || (variable && HasTitle(variable->displayType))) return {};
  return std::string(control->format.View());
}

PropertyFault SetFormat(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  To<EditableObject>(object).format = TextOf(value);
  return PropertyFault::kNone;
}

Value GetText(const LayoutObject& object, TableDefinition) {
  const auto* text = As<StaticTextObject>(object);
  return text ? Value(text->text) : Value();
}

PropertyFault SetText(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  To<StaticTextObject>(object).text = TextOf(value);
  return PropertyFault::kNone;
}

// --- Data ---

constexpr char kAllProcessesMark[] = "<>";

Value GetVariable(const LayoutObject& object, TableDefinition) {
  const auto* variable = As<VarObject>(object);
  if (!variable) return {};
  return (variable->isInterprocess ? kAllProcessesMark : "") +
         std::string(variable->variable.View());
}

// The reverse of GetVariable: "<>Total" sets the flag and stores "Total", and a name without the
// mark clears the flag. SafeVariableName has the last word on the stored name.
PropertyFault SetVariable(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  auto& variable = To<VarObject>(object);
  std::string name = TextOf(value);
  variable.isInterprocess = name.starts_with(kAllProcessesMark);
  // The array size counts the closing zero, hence the minus one: two characters go.
  if (variable.isInterprocess) name.erase(0, std::size(kAllProcessesMark) - 1);
  variable.variable = SafeVariableName(name);
  return PropertyFault::kNone;
}

Value GetField(const LayoutObject& object, TableDefinition formTable) {
  const auto* field = As<FieldObject>(object);
  return field ? Value(NameOfLayoutField(*field, formTable)) : Value();
}

// "[Table]Field", or a field of the form's own table by its name alone.
PropertyFault SetField(LayoutObject& object, const PropertyValue& value,
                       TableDefinition formTable) {
  const std::string text = TextOf(value);
  // For "[Invoices]Total" this is 9, so the table name is the 8 characters from 1 and the field
  // name starts at 10. Without a closing bracket the whole text is taken as a field name.
  const size_t end = text.starts_with('[') ? text.find(']') : std::string::npos;
  TableDefinition table = formTable;
  if (end != std::string::npos) {
    // Emptied first, so a table name that isn't found doesn't fall back to the form's own table.
    table = {};
    for (int16_t n = 1; n <= CountTables() && !table; ++n)
      if (AreTextsEqual(GetTableName(n).View(), text.substr(1, end - 1))) table = GetTable(n);
  }
  const std::string name = end == std::string::npos ? text : text.substr(end + 1);
  // Fields count from 1, and the first with a matching name wins. The object is touched only on a
  // match.
  for (int16_t n = 1; n <= table.FieldCount(); ++n) {
    if (!AreTextsEqual(PView(table.Field(n).name), name)) continue;
    auto& field = To<FieldObject>(object);
    // The table's number is stored even when the text named just a field, so the object doesn't
    // depend on how it was typed.
    field.tableNumber = table->number;
    field.fieldNumber = n;
    return PropertyFault::kNone;
  }
  return PropertyFault::kNoSuchName;
}

// --- Entry ---

const DisplayAttributes kUsualEntry;

const DisplayAttributes* EntryOf(const LayoutObject& object) {
  const auto* control = As<EditableObject>(object);
  if (!control) return nullptr;
  return control->entry ? &*control->entry : &kUsualEntry;
}

template <auto member>
Value GetEntry(const LayoutObject& object, TableDefinition) {
  const DisplayAttributes* entry = EntryOf(object);
  return entry ? Value(ReadMember(entry->*member)) : Value();
}

// Reading leaves an object without entry rules as it is; only setting calls MakeEntry.
template <auto member>
PropertyFault SetEntry(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  return WriteMember(MakeEntry(object).*member, value);
}

template <auto member>
constexpr ObjectProperty Entry(int16_t number, PropertyForm form) {
  return {number, form, GetEntry<member>, SetEntry<member>};
}

// A shown text is an entry that isn't enterable.
Value GetEnterable(const LayoutObject& object, TableDefinition) {
  const DisplayAttributes* entry = EntryOf(object);
  const auto* variable = As<VarObject>(object);
  if (!entry) return {};
  // Until the form says something, the list itself decides.
  const bool isUnsaid =
      variable && variable->displayType == kHierarchicalListDisplay && !variable->entry;
  return !isUnsaid && entry->isEnterable &&
         (!variable || variable->displayType != kShownTextDisplay);
}

// Text variables tell enterable from shown by their display type, and other objects by their entry
// rules.
PropertyFault SetEnterable(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const bool isEnterable = NumberOf(value) != 0;
  auto* variable = dynamic_cast<VarObject*>(&object);
  const bool isText = variable && (variable->displayType == kEntryDisplay ||
                                   variable->displayType == kShownTextDisplay);
  if (isText) variable->displayType = isEnterable ? kEntryDisplay : kShownTextDisplay;
  // A text variable with entry rules needs both changed: GetEnterable asks for both, so a shown
  // text turned into an entry would still read as not enterable. Without rules, its type says
  // enough and none are made.
  if (!isText || variable->entry) MakeEntry(object).isEnterable = isEnterable;
  return PropertyFault::kNone;
}

// Only plain and default buttons have this switch. The setter doesn't look at the type and would
// turn any variable into a button.
Value GetDefaultButton(const LayoutObject& object, TableDefinition) {
  const auto* variable = As<VarObject>(object);
  const bool isButton = variable && (variable->displayType == kButtonDisplay ||
                                     variable->displayType == kDefaultButtonDisplay);
  return isButton ? Value(variable->displayType == kDefaultButtonDisplay) : Value();
}

PropertyFault SetDefaultButton(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  To<VarObject>(object).displayType = NumberOf(value) ? kDefaultButtonDisplay : kButtonDisplay;
  return PropertyFault::kNone;
}

// The first choice is none.
Value GetAction(const LayoutObject& object, TableDefinition) {
  const auto* variable = As<VarObject>(object);
  return variable ? Value(variable->standardAction + 1) : Value();
}

// Choice 4 stores action 3. Numbers below 1 count as 1 and store 0, so the subtraction can't go
// below zero.
PropertyFault SetAction(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  To<VarObject>(object).standardAction = static_cast<uint8_t>(std::max(NumberOf(value), 1) - 1);
  return PropertyFault::kNone;
}

template <bool EditableObject::*bar>
PropertyFault SetBar(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  auto& control = To<EditableObject>(object);
  control.*bar = NumberOf(value) != 0;
  // A control with a scroll bar can't be transparent. Switching the bar off again doesn't bring
  // the transparency back.
  if (control.*bar) control.isTransparent = false;
  return PropertyFault::kNone;
}

// --- Events, a bit for each ---

template <int16_t number>
Value GetEvent(const LayoutObject& object, TableDefinition) {
  const auto* control = As<EditableObject>(object);
  return control
             ? Value(static_cast<int32_t>(control->eventMask >> (number - kFirstEventProperty) & 1))
             : Value();
}

template <int16_t number>
PropertyFault SetEvent(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  // The shift must be done in 64 bits, since the last event, 415, is bit 45. The mask has room for
  // numbers up to 433.
  constexpr uint64_t kBit = uint64_t{1} << (number - kFirstEventProperty);
  uint64_t& mask = To<EditableObject>(object).eventMask;
  mask = NumberOf(value) ? mask | kBit : mask & ~kBit;
  return PropertyFault::kNone;
}

// The numbers come as a template pack because every event needs its own pair of functions; a loop
// could not supply them as template arguments.
template <int... event>
void AddEvents(std::vector<ObjectProperty>& all, std::integer_sequence<int, event...>) {
  (all.push_back({kFirstEventProperty + event, PropertyForm::kSwitch,
                  GetEvent<kFirstEventProperty + event>, SetEvent<kFirstEventProperty + event>}),
   ...);
}

// --- Looks ---

template <int16_t LayoutObject::*member, int32_t first>
constexpr ObjectProperty Choice(int16_t number) {
  return {number, PropertyForm::kChoice,
          [](const LayoutObject& object, TableDefinition) -> Value {
            return object.*member - first + 1;
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            object.*member = static_cast<int16_t>(NumberOf(value) + first - 1);
            return PropertyFault::kNone;
          }};
}

// 1 is the look of the form, 2 that of the database.
Value GetLook(const LayoutObject& object, TableDefinition) {
  return object.look == 0 ? 1 : object.look < 0 ? 2 : object.look + 2;
}
PropertyFault SetLook(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const int32_t choice = NumberOf(value);
  object.look = static_cast<int16_t>(choice == 1 ? 0 : choice == 2 ? -1 : choice - 2);
  return PropertyFault::kNone;
}

Value GetRowCondition(const LayoutObject& object, TableDefinition) {
  return static_cast<int32_t>(object.rowCondition) + 1;
}
PropertyFault SetRowCondition(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  // Clamped to 1 to 3, so only the values 0 to 2 can reach the enumeration.
  object.rowCondition = static_cast<RowCondition>(std::clamp(NumberOf(value), 1, 3) - 1);
  return PropertyFault::kNone;
}

// The order of the rows here doesn't matter, as AllProperties sorts them. Each number should occur
// once, because a search returns a single row.
std::vector<ObjectProperty> OwnProperties() {
  using enum PropertyForm;
  std::vector<ObjectProperty> all = {
      {kFormatProperty, kText, GetFormat, SetFormat},
      Member<&FormObjectHead::isHidden>(kHiddenProperty, kSwitch),
      Member<&FormObjectHead::name>(kNameProperty, kText),
      {kDefaultButtonProperty, kSwitch, GetDefaultButton, SetDefaultButton},
      Edge<kLeftProperty>(),
      Edge<kTopProperty>(),
      Edge<kRightProperty>(),
      Edge<kBottomProperty>(),
      Edge<kWidthProperty>(),
      Edge<kHeightProperty>(),
      {kHorizontalResizingProperty, kChoice, GetResizing<kMovesHorizontally, kGrowsHorizontally>,
       SetResizing<kMovesHorizontally, kGrowsHorizontally>},
      {kVerticalResizingProperty, kChoice, GetResizing<kMovesVertically, kGrowsVertically>,
       SetResizing<kMovesVertically, kGrowsVertically>},
      {kLookProperty, kChoice, GetLook, SetLook},
      Choice<&LayoutObject::lookVariant, 0>(kBorderProperty),
      {kBackColourProperty, kColour, GetColour<&Colours::back>,
       SetColour<&Colours::back, kLookBackColour>},
      {kForeColourProperty, kColour, GetColour<&Colours::fore>,
       SetColour<&Colours::fore, kLookForeColour>},
      {kLineWidthProperty, kNumber, GetLineWidth, SetLineWidth},
      {kFontProperty, kText, GetFont, SetFont},
      {kFontSizeProperty, kNumber, GetFontSize, SetFontSize},
      Face<kFaceBold>(kBoldProperty),
      Face<kFaceItalic>(kItalicProperty),
      Face<kFaceUnderline>(kUnderlineProperty),
      {kAlignmentProperty, kChoice, GetAlignment, SetAlignment},
      {kVerticalBarProperty, kSwitch, GetMember<&EditableObject::verticalScrollBar>,
       SetBar<&EditableObject::verticalScrollBar>},
      {kVariableProperty, kText, GetVariable, SetVariable},
      {kTitleProperty, kText, GetTitle, SetTitle},
      {kActionProperty, kChoice, GetAction, SetAction},
      Member<&ControlSettings::takesFocus>(kFocusProperty, kSwitch),
      Member<&ControlSettings::isTabStop>(kTabStopProperty, kSwitch),
      {kFieldProperty, kText, GetField, SetField},
      {kEnterableProperty, kSwitch, GetEnterable, SetEnterable},
      Entry<&DisplayAttributes::isMandatory>(kMandatoryProperty, kSwitch),
      Entry<&DisplayAttributes::filter>(kFilterProperty, kText),
      Member<&SubformSettings::listForm>(kListFormProperty, kText),
      Member<&SubformSettings::detailForm>(kDetailFormProperty, kText),
      {kColumnsProperty, kNumber, GetMember<&MatrixObject::columns>,
       SetCells<&MatrixObject::columns>},
      {kRowsProperty, kNumber, GetMember<&MatrixObject::rows>, SetCells<&MatrixObject::rows>},
      {kHorizontalBarProperty, kSwitch, GetMember<&EditableObject::horizontalScrollBar>,
       SetBar<&EditableObject::horizontalScrollBar>},
      {kRowConditionProperty, kChoice, GetRowCondition, SetRowCondition},
      {kTextProperty, kText, GetText, SetText},
  };
  std::ranges::copy(AssetProperties(), std::back_inserter(all));
  AddEvents(all, std::make_integer_sequence<int, kLastEventProperty - kFirstEventProperty + 1>());
  return all;
}

// Built at the first call, so registration works however early it comes. FindObjectProperty
// searches by halves, so whoever adds rows must leave them sorted by number.
std::vector<ObjectProperty>& AllProperties() {
  static std::vector<ObjectProperty> all = [] {
    std::vector<ObjectProperty> own = OwnProperties();
    std::ranges::sort(own, {}, &ObjectProperty::number);
    return own;
  }();
  return all;
}

}  // namespace

std::span<const ObjectProperty> ObjectProperties() { return AllProperties(); }

// The search stops at the first row whose number isn't smaller, which may be a different property,
// hence the second test. The pointer leads into the shared vector and holds only until more
// properties are registered.
const ObjectProperty* FindObjectProperty(int16_t number) {
  const auto& all = AllProperties();
  const auto found = std::ranges::lower_bound(all, number, {}, &ObjectProperty::number);
  return found == all.end() || found->number != number ? nullptr : &*found;
}

// Growing and sorting move the rows, so spans and pointers handed out earlier must not be used
// afterwards. The sort isn't stable: with a number entered twice, either row may be found.
void RegisterObjectProperties(std::span<const ObjectProperty> properties) {
  auto& all = AllProperties();
  all.insert(all.end(), properties.begin(), properties.end());
  std::ranges::sort(all, {}, &ObjectProperty::number);
}

}  // namespace zv
