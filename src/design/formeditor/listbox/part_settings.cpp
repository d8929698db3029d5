/*
 * Holds the tables of settings that a list box, its columns, headers, fonts and colours offer in
 * the list of properties. An entry joins the number of its name, the form of its value, a getter
 * and a setter that answers with a fault, and some add a function that offers names. Templates
 * build the plain entries from member pointers; those that look names up, or change more than one
 * member, are written out. The `SettingsOf` functions return tables that are built at the first
 * call and then shared. The rows follow the order of the entries.
 */
#include "design/formeditor/listbox/part_settings.h"

#include <algorithm>
#include <utility>

#include "data/assets/help_tips.h"
#include "data/assets/picture_library.h"
#include "data/assets/style_sheets.h"
#include "data/lists/choice_lists.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/grid/cell_kind.h"
#include "forms/model/layout/asset_properties.h"
#include "forms/model/layout/property_members.h"
#include "platform/draw/fonts.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

using enum PropertyForm;

// --- Values of members ---

constexpr char kAllProcessesMark[] = "<>";

// An interprocess variable `total` is shown as `<>total`. The mark is left out when there is no
// name, so an empty variable shows as empty text.
PropertyValue GetVariable(const VariableRef& variable) {
  const bool isMarked = variable.scope == kInterprocessScope && !variable.name.IsEmpty();
  return (isMarked ? kAllProcessesMark : "") + std::string(variable.name.View());
}

// Reads what GetVariable shows. The scope is set each time, so typing a name without the mark
// makes an interprocess variable a process one.
PropertyFault SetVariable(VariableRef& variable, const PropertyValue& value) {
  std::string name = TextOf(value);
  const bool isMarked = name.starts_with(kAllProcessesMark);
  // The size of the array counts its closing zero, hence the 1 less: two characters are cut off.
  if (isMarked) name.erase(0, std::size(kAllProcessesMark) - 1);
  variable = {.name = SafeVariableName(name),
              .scope = isMarked ? uint8_t{kInterprocessScope} : uint8_t{kProcessScope}};
  return PropertyFault::kNone;
}

// Both bounds are allowed. The comparison is made before the cast to the narrower field, and a
// refused value leaves the field as it was.
template <class Field>
PropertyFault SetWithin(Field& field, const PropertyValue& value, int32_t least, int32_t most) {
  if (NumberOf(value) < least) return PropertyFault::kTooSmall;
  if (NumberOf(value) > most) return PropertyFault::kTooLarge;
  field = static_cast<Field>(NumberOf(value));
  return PropertyFault::kNone;
}

// Red lies in their low byte.
int32_t Turned(int32_t colour) {
  // Swaps the outer bytes and keeps the middle one: 0x112233 becomes 0x332211. Doing it twice
  // gives the first value again, so one function serves both directions.
  return (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}
// Negative values are no mix of red, green and blue, so they are not turned: they read as -1, and
// SetColour makes any negative value the usual colour.
PropertyValue GetColour(int32_t colour) { return colour < 0 ? -1 : Turned(colour); }
PropertyFault SetColour(int32_t& colour, const PropertyValue& value) {
  colour = NumberOf(value) < 0 ? kUsualGridColour : Turned(NumberOf(value));
  return PropertyFault::kNone;
}

// --- Settings of members ---

// Member of a member, and so on.
template <auto... path, class Part>
auto& Follow(Part& part) {
  // Unfolds to a chain of members: `header` and `title` give `part.header.title`. For a const part
  // the result is const as well, so getters and setters can share it.
  return (part.*....*path);
}

// The path is a template argument, so the lambdas capture nothing and the entry can be a constant.
template <class Part, auto... path>
constexpr PartSetting<Part> Member(int16_t name, PropertyForm form,
                                   PropertyChoices choices = kNoChoices) {
  return {name, form, choices, [](const Part& part) { return ReadMember(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return WriteMember(Follow<path...>(part), value);
          }};
}
template <class Part, auto... path>
constexpr PartSetting<Part> Switch(int16_t name) {
  return Member<Part, path...>(name, kSwitch, kSwitchChoices);
}
template <class Part, auto... path>
constexpr PartSetting<Part> Text(int16_t name) {
  return Member<Part, path...>(name, kText);
}
// Text too, but read and written by GetVariable and SetVariable, since the mark in front of the
// name stands for the scope.
template <class Part, auto... path>
constexpr PartSetting<Part> Variable(int16_t name) {
  return {name, kText, kNoChoices,
          [](const Part& part) { return GetVariable(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return SetVariable(Follow<path...>(part), value);
          }};
}
template <class Part, auto... path>
constexpr PartSetting<Part> Colour(int16_t name) {
  return {name, kColour, kNoChoices,
          [](const Part& part) { return GetColour(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return SetColour(Follow<path...>(part), value);
          }};
}
// The bounds are template arguments for the same reason as the path: the setter can use them
// without a capture.
template <class Part, int32_t least, int32_t most, auto... path>
constexpr PartSetting<Part> Length(int16_t name) {
  return {name, kNumber, kNoChoices,
          [](const Part& part) { return ReadMember(Follow<path...>(part)); },
          [](Part& part, const PropertyValue& value) {
            return SetWithin(Follow<path...>(part), value, least, most);
          }};
}

// --- Names of what the database has ---

template <int16_t GridColumn::*list>
constexpr PartSetting<GridColumn> ListOfChoices(int16_t name) {
  return {name,
          kText,
          kNoChoices,
          [](const GridColumn& column) -> PropertyValue {
            // The column stores the id of a list, while the row shows its name. Without an id
            // above 0, or if no list has that id, position 0 leads to empty text.
            const int16_t position =
                column.*list > 0 ? FindChoiceListById(column.*list) : int16_t{0};
            return std::string(position ? GetChoiceListName(position).View() : PView());
          },
          [](GridColumn& column, const PropertyValue& value) {
            // Empty text takes the list away and is stored as -1, which the getter shows as empty
            // again.
            const int16_t id =
                TextOf(value).empty() ? int16_t{-1} : FindChoiceListByName(TextOf(value));
            // An id below 1 is a fault only if something was typed; otherwise it is the -1 from
            // above.
            if (id < 1 && !TextOf(value).empty()) return PropertyFault::kNoSuchName;
            column.*list = id;
            return PropertyFault::kNone;
          },
          ChoiceListNames};
}

// --- Fonts ---

template <uint8_t face>
constexpr PartSetting<GridFont> Face(int16_t name) {
  return {name, kSwitch, kSwitchChoices,
          [](const GridFont& font) -> PropertyValue { return (font.face & face) != 0; },
          [](GridFont& font, const PropertyValue& value) {
            // Only the bits of this face change, so bold can be switched on an italic font without
            // losing the italic. The style sheet stays, as kStyle takes only font and size from
            // it.
            font.face =
                static_cast<uint8_t>(NumberOf(value) ? font.face | face : font.face & ~face);
            return PropertyFault::kNone;
          }};
}

std::vector<std::string> StyleNames() { return ListAssetNames(kStyleSheetProperty); }

// The columns keep its font and size, too.
constexpr PartSetting<GridFont> kStyle{
    55,
    kText,
    kNoChoices,
    [](const GridFont& font) -> PropertyValue {
      const std::vector<StyleSheetName> styles = ListStyleSheets();
      // A font whose style sheet is no longer in the list shows empty text.
      const auto found = std::ranges::find(styles, font.styleSheet, &StyleSheetName::id);
      return std::string(found == styles.end() ? PView() : found->name.View());
    },
    [](GridFont& font, const PropertyValue& value) {
      const std::vector<StyleSheetName> styles = ListStyleSheets();
      const auto found = std::ranges::find_if(styles, [&](const StyleSheetName& style) {
        return AreTextsEqual(style.name.View(), TextOf(value));
      });
      // Checked before anything is written, so an unknown name leaves the font as it was.
      if (found == styles.end() && !TextOf(value).empty()) return PropertyFault::kNoSuchName;
      font.styleSheet = found == styles.end() ? kNoStyleSheet : found->id;
      // Taking the style sheet away leaves the font and size that it gave.
      if (font.styleSheet == kNoStyleSheet) return PropertyFault::kNone;
      const SheetFont style = GetStyleSheet(font.styleSheet);
      font.font = style.font;
      font.size = style.size;
      return PropertyFault::kNone;
    },
    StyleNames};

constexpr PartSetting<GridFont> kFontName{19,
                                          kText,
                                          kNoChoices,
                                          [](const GridFont& font) -> PropertyValue {
                                            // The Font Manager fills in a Pascal string, with its
                                            // length in the first byte, which PView turns into
                                            // text.
                                            Str255 text;
                                            GetFontName(font.font, text);
                                            return std::string(PView(text));
                                          },
                                          [](GridFont& font, const PropertyValue& value) {
                                            const FMFontFamily family =
                                                FMGetFontFamilyFromName(PStr<255>(TextOf(value)));
                                            if (family == kInvalidFontFamily)
                                              return PropertyFault::kNoSuchName;
                                            font.font = family;
                                            // A font chosen by hand need not be that of the style
                                            // sheet, so the tie to the sheet is cut.
                                            font.styleSheet = kNoStyleSheet;
                                            return PropertyFault::kNone;
                                          },
                                          FontNames};

constexpr PartSetting<GridFont> kSize{
    20, kNumber, kNoChoices, [](const GridFont& font) -> PropertyValue { return font.size; },
    [](GridFont& font, const PropertyValue& value) {
      constexpr int32_t kSmallest = 1, kLargest = 500;
      const PropertyFault fault = SetWithin(font.size, value, kSmallest, kLargest);
      // Only an accepted size cuts the tie to the style sheet: 501 is refused and changes nothing
      // at all.
      if (fault == PropertyFault::kNone) font.styleSheet = kNoStyleSheet;
      return fault;
    }};

constexpr PartSetting<GridFont> kAlignment{
    24, kChoice, kAlignmentChoices,
    [](const GridFont& font) -> PropertyValue {
      // Indexed by the stored justification, and the reverse of `kChosen` below. The two must be
      // changed together: the value 2 shows as choice 4, and choice 4 stores kRight.
      constexpr int32_t kPositions[] = {1, 2, 4, 3};
      return kPositions[static_cast<size_t>(font.justification)];
    },
    [](GridFont& font, const PropertyValue& value) {
      using enum GridJustification;
      // In the order of the choices, which count from 1. The clamp keeps the index inside the
      // table: 0 gives kAutomatic and 9 gives kRight.
      constexpr GridJustification kChosen[] = {kAutomatic, kLeft, kCentre, kRight};
      font.justification = kChosen[std::clamp(NumberOf(value), 1, 4) - 1];
      return PropertyFault::kNone;
    }};

// --- Formats: which of them counts is up to the array ---

std::vector<std::string> DateFormats() { return NamesOfFormats(kDateField); }
std::vector<std::string> TimeFormats() { return NamesOfFormats(kTimeField); }
std::vector<std::string> PictureFormats() { return NamesOfFormats(kPictureField); }
std::vector<std::string> NumberFormats() { return NamesOfFormats(kRealField); }
std::vector<std::string> TextFormats() { return NamesOfFormats(kAlphaField); }

// The code itself is the value of the choice. Taking the member as a template argument gives a
// plain function for each format, which the entries below can name.
template <uint8_t GridFormat::*format>
PropertyValue GetCode(const GridColumn& column) {
  return int32_t{column.format.*format};
}
// The code is kept in one byte, so the choices must have values from 0 to 255.
template <uint8_t GridFormat::*format>
PropertyFault SetCode(GridColumn& column, const PropertyValue& value) {
  column.format.*format = static_cast<uint8_t>(NumberOf(value));
  return PropertyFault::kNone;
}
template <PStr<255> GridFormat::*format>
constexpr PartSetting<GridColumn> FormatText(int16_t name,
                                             std::vector<std::string> (*offered)() = nullptr) {
  // The form stays text: the names are offered, but the setter writes whatever text it is given.
  // Without a function the row offers none.
  PartSetting<GridColumn> setting = Text<GridColumn, &GridColumn::format, format>(name);
  setting.offered = offered;
  return setting;
}

// Shared by the formats of the various kinds. SettingsOfFormat hands out the table of one kind, so
// the name stands there once.
constexpr int16_t kFormatName = 6;
constexpr PartSetting<GridColumn> kDateFormat{
    kFormatName, kChoice, kNoChoices, GetCode<&GridFormat::date>, SetCode<&GridFormat::date>,
    DateFormats};
constexpr PartSetting<GridColumn> kTimeFormat{
    kFormatName, kChoice, kNoChoices, GetCode<&GridFormat::time>, SetCode<&GridFormat::time>,
    TimeFormats};
constexpr PartSetting<GridColumn> kPictureFormat{
    kFormatName,
    kChoice,
    kNoChoices,
    [](const GridColumn& column) -> PropertyValue {
      // The code in the column isn't the one that the choices use, so it is converted here and
      // converted back in the setter.
      return int32_t{LanguagePictureFormat(column.format.picture)};
    },
    [](GridColumn& column, const PropertyValue& value) {
      column.format.picture = StoredPictureFormat(static_cast<uint8_t>(NumberOf(value)));
      return PropertyFault::kNone;
    },
    PictureFormats};
constexpr PartSetting<GridColumn> kBooleans{84, kChoice, kBooleanChoices,
                                            [](const GridColumn& column) -> PropertyValue {
                                              return static_cast<int32_t>(column.format.booleans);
                                            },
                                            [](GridColumn& column, const PropertyValue& value) {
                                              // The choices must have the same values as the enum,
                                              // since a plain cast joins them.
                                              column.format.booleans =
                                                  static_cast<GridBooleans>(NumberOf(value));
                                              return PropertyFault::kNone;
                                            }};

constexpr PartSetting<GridColumn> kArrayKind{
    81, kChoice, kArrayChoices,
    [](const GridColumn& column) -> PropertyValue {
      // A kind of 0 is shown as choice 1. The column itself keeps its 0 until a kind is set.
      return std::max(static_cast<int32_t>(column.kind), 1);
    },
    [](GridColumn& column, const PropertyValue& value) {
      // Only the kind changes. The formats of the former kind stay in their members and show again
      // if it is chosen once more.
      column.kind = static_cast<GridArrayKind>(NumberOf(value));
      return PropertyFault::kNone;
    }};

// --- Headers ---

// A picture of the library, or else a variable.
constexpr PartSetting<GridHeader> kHeaderPicture{
    91,
    kText,
    kNoChoices,
    [](const GridHeader& header) -> PropertyValue {
      if (header.pictureSource == GridHeader::kVariable) return GetVariable(header.pictureVariable);
      // For a picture of the library the name holds its id as digits, so the name to show has to
      // be looked up.
      const int32_t id = PStringToLong(header.pictureName.View());
      for (const LibraryPicture& picture : ListLibraryPictures())
        if (picture.id == id) return std::string(picture.name.View());
      // The library has no picture with this id, so the stored text is shown as it is.
      return std::string(header.pictureName.View());
    },
    [](GridHeader& header, const PropertyValue& value) {
      const std::string& name = TextOf(value);
      const int16_t id = name.empty() ? kNoLibraryPicture : FindPictureListEntry(name);
      // A known name or a number other than 0 means the library; other text, also empty text,
      // means a variable. If `Logo` has the id 128, typing it stores "128", while an unknown 300
      // is kept as "300".
      const bool isStored = id != kNoLibraryPicture || PStringToLong(name) != 0;
      header.pictureSource = isStored ? GridHeader::kLibrary : GridHeader::kVariable;
      // Both are emptied first, so that nothing of the former source is left beside the new one.
      header.pictureVariable = {};
      header.pictureName = {};
      if (!isStored) {
        // Goes through SetVariable so that the mark for interprocess variables works here, too.
        const PropertyFault fault = SetVariable(header.pictureVariable, value);
        header.pictureName = header.pictureVariable.name;  // by which it is stored
        return fault;
      }
      header.pictureName = id != kNoLibraryPicture ? std::to_string(id) : name;
      return PropertyFault::kNone;
    },
    PictureNames};

std::vector<std::string> TipNames() { return ListAssetNames(kHelpTipProperty); }

constexpr PartSetting<GridHeader> kHeaderTip{
    54,
    kText,
    kNoChoices,
    [](const GridHeader& header) -> PropertyValue {
      const std::vector<HelpTip> tips = ListHelpTips();
      // A tip that is no longer in the list shows as empty text.
      const auto found = std::ranges::find(tips, header.helpTip.tip, &HelpTip::id);
      return std::string(found == tips.end() ? PView() : found->name.View());
    },
    [](GridHeader& header, const PropertyValue& value) {
      const int16_t tip = TextOf(value).empty() ? int16_t{0} : FindHelpTip(TextOf(value));
      // 0 means no tip. That is right for empty text, but for a typed name it means that none was
      // found.
      if (tip == 0 && !TextOf(value).empty()) return PropertyFault::kNoSuchName;
      const TextId text = GetHelpTipStringRef(tip);
      // The header keeps the id together with the place of its text, list and item, so the three
      // are written at once.
      header.helpTip = {tip, text.list, text.item};
      return PropertyFault::kNone;
    },
    TipNames};

// The list box has an array of variables for its rows, and `array` picks one of them. It is a
// template argument, so again nothing is captured.
template <GridRowArray array>
constexpr PartSetting<VLayoutGrid> RowArray(int16_t name) {
  return {name, kText, kNoChoices,
          [](const VLayoutGrid& box) { return GetVariable(box.settings.rowArrays[array]); },
          [](VLayoutGrid& box, const PropertyValue& value) {
            return SetVariable(box.settings.rowArrays[array], value);
          }};
}

}  // namespace

const PartSettings<VLayoutGrid>& SettingsOfListBox() {
  using Box = VLayoutGrid;
  using Settings = ListBoxSettings;
  // The first step of the paths below: most of these members lie in the settings, while the
  // variable and the drag options belong to the box itself.
  constexpr auto kBox = &VLayoutGrid::settings;
  // The numbers in brackets name the settings and don't order them: 68 stands before 67, so that
  // each colour follows the switch for its lines. The row height starts at 1, but the locked
  // columns may be 0.
  static const PartSettings<Box> settings = {
      Variable<Box, &Box::variable>(4),
      Length<Box, 1, kHighestGridRow, kBox, &Settings::rowHeight>(60),
      Switch<Box, kBox, &Settings::showsHeaders>(61),
      Switch<Box, kBox, &Settings::verticalScrollBar>(36),
      Switch<Box, kBox, &Settings::horizontalScrollBar>(37),
      Switch<Box, kBox, &Settings::isSortable>(62),
      Switch<Box, kBox, &Settings::selectsSeveralRows>(63),
      Switch<Box, kBox, &Settings::hasMovableRows>(64),
      Length<Box, 0, kMostColumns, kBox, &Settings::lockedColumns>(65),
      Switch<Box, kBox, &Settings::horizontalLines>(66),
      Colour<Box, kBox, &Settings::horizontalLineColour>(68),
      Switch<Box, kBox, &Settings::verticalLines>(67),
      Colour<Box, kBox, &Settings::verticalLineColour>(69),
      RowArray<kRowStyles>(72),
      RowArray<kRowTextColours>(73),
      RowArray<kRowBackColours>(74),
      Switch<Box, &Box::drag, &DragOptions::draggable>(124),
      Switch<Box, &Box::drag, &DragOptions::droppable>(125),
  };
  return settings;
}

const PartSettings<GridFont>& SettingsOfFont() {
  // Works on a GridFont alone, so the same table serves the box, its columns and their headers;
  // which fonts are written is up to the finder given with it.
  static const PartSettings<GridFont> settings = {kStyle,
                                                  kFontName,
                                                  kSize,
                                                  Face<kFaceBold>(21),
                                                  Face<kFaceItalic>(22),
                                                  Face<kFaceUnderline>(23),
                                                  kAlignment,
                                                  Colour<GridFont, &GridFont::colour>(25)};
  return settings;
}

const PartSettings<GridColours>& SettingsOfColours() {
  static const PartSettings<GridColours> settings = {Colour<GridColours, &GridColours::odd>(70),
                                                     Colour<GridColours, &GridColours::even>(71)};
  return settings;
}

const PartSettings<GridColumn>& SettingsOfColumn() {
  // The title lies in the header but is listed with the column, through a path of two members.
  static const PartSettings<GridColumn> settings = {
      Text<GridColumn, &GridColumn::header, &GridHeader::title>(3),
      Variable<GridColumn, &GridColumn::variable>(4), kArrayKind,
      Switch<GridColumn, &GridColumn::isVisible>(80)};
  return settings;
}

const PartSettings<GridColumn>& SettingsOfFormat(GridArrayKind kind) {
  // The six tables are built together at the first call, whichever kind is asked for. Numbers and
  // booleans share the title of the check box, so it stays when a column changes between the two.
  static const PartSettings<GridColumn>
      texts = {FormatText<&GridFormat::text>(kFormatName, TextFormats)},
      numbers = {FormatText<&GridFormat::number>(kFormatName, NumberFormats),
                 Switch<GridColumn, &GridColumn::showsNumbersAsCheckBoxes>(88),
                 FormatText<&GridFormat::checkBoxTitle>(87)},
      dates = {kDateFormat}, times = {kTimeFormat}, pictures = {kPictureFormat},
      booleans = {kBooleans, FormatText<&GridFormat::checkBoxTitle>(87),
                  FormatText<&GridFormat::trueText>(85), FormatText<&GridFormat::falseText>(86)};
  switch (kind) {
    case GridArrayKind::kReal: return numbers;
    case GridArrayKind::kDate: return dates;
    case GridArrayKind::kTime: return times;
    case GridArrayKind::kPicture: return pictures;
    case GridArrayKind::kBoolean: return booleans;
    // Text columns, and also a kind of 0, which stands for no array kind yet named in the cases
    // above.
    default: return texts;
  }
}

const PartSettings<GridColumn>& SettingsOfWidth() {
  // The least value for minimum and maximum, one that no real width can have; the width itself
  // starts at 1.
  constexpr int16_t kAnyWidth = -1;
  static const PartSettings<GridColumn> settings = {
      Length<GridColumn, 1, kWidestGridColumn, &GridColumn::width>(15),
      Length<GridColumn, kAnyWidth, kWidestGridColumn, &GridColumn::minimumWidth>(48),
      Length<GridColumn, kAnyWidth, kWidestGridColumn, &GridColumn::maximumWidth>(49),
      Switch<GridColumn, &GridColumn::isResizable>(83),
  };
  return settings;
}

const PartSettings<GridColumn>& SettingsOfEntry() {
  // The three lists of choices are stored as ids and typed as names, and empty text takes one
  // away.
  static const PartSettings<GridColumn> settings = {
      Switch<GridColumn, &GridColumn::isEnterable>(30),
      Text<GridColumn, &GridColumn::filter>(32),
      ListOfChoices<&GridColumn::choiceList>(96),
      ListOfChoices<&GridColumn::requiredList>(97),
      ListOfChoices<&GridColumn::excludedList>(98),
  };
  return settings;
}

const PartSettings<GridHeader>& SettingsOfHeader() {
  // The name, font and title of a header are not here: NameRow, SettingsOfFont and
  // SettingsOfColumn provide them.
  static const PartSettings<GridHeader> settings = {
      Variable<GridHeader, &GridHeader::variable>(4), kHeaderPicture,
      Switch<GridHeader, &GridHeader::isPictureAtRight>(89), kHeaderTip};
  return settings;
}

}  // namespace zv
