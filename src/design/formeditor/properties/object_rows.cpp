/*
 * Builds the rows of the property list for what is selected in the layout editor, each with a
 * name, a text, its choices and a function that takes a new text. A fixed table of themes gives
 * the order; each of its entries is filtered by who edits and by what the selected objects are,
 * then read from the objects through an ObjectProperty. Values that differ among the objects show
 * as kDifferentValues. A typed text goes back through the row's setter, which parses it and
 * changes the picked objects within one FormEdit. Setters keep a reference to the editor, so rows
 * must not outlive it.
 */
#include <algorithm>
#include <optional>
#include <span>
#include <utility>

#include "data/assets/picture_library.h"
#include "design/formeditor/edit/natural_size.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/listbox/list_box_rows.h"
#include "design/formeditor/properties/chosen_values.h"
#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/control_uses.h"
#include "design/formeditor/properties/more_properties.h"
#include "design/formeditor/properties/property_rows.h"
#include "design/formeditor/properties/property_texts.h"
#include "design/formeditor/shortcut_dialog.h"
#include "forms/model/layout/layout_areas.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/records/area_settings.h"
#include "forms/model/runtime/form_events.h"
#include "platform/base/text_memory.h"

namespace zv {
namespace {

// Two properties may share one name number: kPictureProperty and kCellPictureProperty both use 91.
// Without choices of its own here, a row gets them from SettingRow, which asks ChoicesOfChosen or
// OfferedValues.
struct Row {
  int16_t property;
  int16_t name;
  PropertyChoices choices = kNoChoices;
};
// The name serves twice: NameOfTheme turns it into the heading, and the code compares it to tell
// the themes apart.
struct Theme {
  int16_t name;
  std::vector<Row> rows;
};

// These must agree with the numbers in Themes(). Theme 5 has no entry there, because EventRows
// makes its rows from the events themselves.
constexpr int16_t kObjectTheme = 1, kLookTheme = 3, kEntryTheme = 4, kEventTheme = 5;

// The order here is the order on screen. Apart from kKindProperty, which KindRow handles, each
// property listed must be known to FindObjectProperty, whose result is dereferenced without a
// test.
const std::vector<Theme>& Themes() {
  static const std::vector<Theme> themes = {
      {1,
       {{kNameProperty, 1},
        {kKindProperty, 40},
        {kTextProperty, 2},
        {kTitleProperty, 3},
        {kVariableProperty, 4},
        {kFieldProperty, 5},
        {kValueTypeProperty, 120, kDataChoices},
        {kFormatProperty, 6},
        {kBooleanDisplayProperty, 84, kBooleanFieldChoices},
        {kTrueTextProperty, 85},
        {kFalseTextProperty, 86},
        {kActionProperty, 90, kActionChoices},
        {kPictureProperty, 91},
        {kPicturePlaceProperty, 92, kPicturePlaceChoices},
        {kCellPictureProperty, 91},
        {kPictureColumnsProperty, 150},
        {kPictureRowsProperty, 151},
        {kMenuColumnsProperty, 150},
        {kMenuRowsProperty, 151},
        {kGridColumnsProperty, 9},
        {kGridRowsProperty, 10},
        {kButtonPictureProperty, 188},
        {kBackgroundPictureProperty, 160},
        {kLeastValueProperty, 140},
        {kGreatestValueProperty, 141},
        {kSubformTableProperty, 93},
        {kHelpTipProperty, 54},
        {kListFormProperty, 7},
        {kDetailFormProperty, 8},
        {kColumnsProperty, 9},
        {kRowsProperty, 10},
        {kDefaultButtonProperty, 11, kSwitchChoices},
        {kThreeStatesProperty, 128, kSwitchChoices},
        {kMenuAloneProperty, 185, kSwitchChoices},
        {kPushesProperty, 129, kSwitchChoices},
        {kHiddenProperty, 12, kSwitchChoices},
        {kUserEditableProperty, 105, kSwitchChoices},
        {kTextsForUsersProperty, 176, kSwitchChoices},
        {kPlaceForUsersProperty, 177, kSwitchChoices},
        {kLookForUsersProperty, 178, kSwitchChoices}}},
      {2,
       {{kLeftProperty, 13},
        {kTopProperty, 14},
        {kRightProperty, 56},
        {kBottomProperty, 57},
        {kWidthProperty, 15},
        {kHeightProperty, 16},
        {kAutoSizeProperty, 122, kSwitchChoices},
        {kHorizontalResizingProperty, 17, kResizingChoices},
        {kVerticalResizingProperty, 18, kResizingChoices}}},
      {3,
       {{kStyleSheetProperty, 55},
        {kFontProperty, 19},
        {kFontSizeProperty, 20},
        {kBoldProperty, 21, kSwitchChoices},
        {kItalicProperty, 22, kSwitchChoices},
        {kUnderlineProperty, 23, kSwitchChoices},
        {kOutlineProperty, 182, kSwitchChoices},
        {kShadowProperty, 183, kSwitchChoices},
        {kAlignmentProperty, 24, kAlignmentChoices},
        {kTabSideProperty, 187, kTabSideChoices},
        {kForeColourProperty, 25},
        {kBackColourProperty, 26},
        {kFillProperty, 94},
        {kFrameProperty, 95},
        {kLineWidthProperty, 27},
        {kTransparentProperty, 121, kSwitchChoices},
        {kBorderProperty, 28, kBorderChoices},
        {kLookProperty, 29, kLookChoices},
        {kScaleStepProperty, 142},
        {kScaleTicksProperty, 146, kSwitchChoices},
        {kScaleLabelsProperty, 145, kSwitchChoices},
        {kScaleFormatProperty, 148},
        {kScaleBeforeProperty, 144, kSwitchChoices},
        {kBevelKindProperty, 162, kBevelChoices},
        {kTitlePlaceProperty, 161, kTitlePlaceChoices},
        {kShowsTitleProperty, 163, kSwitchChoices},
        {kShowsPictureProperty, 164, kSwitchChoices},
        {kBevelMarginHProperty, 158},
        {kBevelMarginVProperty, 159},
        {kMenuMarginHProperty, 158},
        {kMenuMarginVProperty, 159},
        {kPressOffsetProperty, 165},
        {kDisabledCellProperty, 156, kSwitchChoices}}},
      {4,
       {{kEnterableProperty, 30, kSwitchChoices},
        {kMandatoryProperty, 31, kSwitchChoices},
        {kFilterProperty, 32},
        {kDefaultValueProperty, 33},
        {kChoiceListProperty, 96},
        {kRequiredListProperty, 97},
        {kExcludedListProperty, 98},
        {kMinimumProperty, 99},
        {kMaximumProperty, 100},
        {kGrowsOnPaperProperty, 101, kSwitchChoices},
        {kSeveralRowsProperty, 63, kSwitchChoices},
        {kRowsEnterableProperty, 102, kSwitchChoices},
        {kRowsDeletableProperty, 103, kSwitchChoices},
        {kRowSelectionProperty, 104, kSelectionChoices},
        {kRowActionProperty, 130, kRowClickChoices},
        {kEmptyAreaActionProperty, 131, kBelowClickChoices},
        {kSubformFocusProperty, 34, kSwitchChoices},
        {kSubformBarProperty, 37, kSwitchChoices},
        {kSubformPrintingProperty, 184, kPrintingChoices},
        {kSpellingProperty, 123, kSwitchChoices},
        {kLanguageProperty, 179},
        {kMouseStepProperty, 143},
        {kFollowsMouseProperty, 147, kSwitchChoices},
        {kBevelMenuProperty, 166, kBevelMenuChoices},
        {kStepsWhileHeldProperty, 152, kSwitchChoices},
        {kWrapsProperty, 153, kSwitchChoices},
        {kRollsOverProperty, 154, kSwitchChoices},
        {kSwitchesBackProperty, 155, kSwitchChoices},
        {kPictureDelayProperty, 157},
        {kFocusProperty, 34, kSwitchChoices},
        {kTabStopProperty, 35, kSwitchChoices},
        {kVerticalBarProperty, 36, kSwitchChoices},
        {kHorizontalBarProperty, 37, kSwitchChoices},
        {kDraggableProperty, 124, kSwitchChoices},
        {kDroppableProperty, 125, kSwitchChoices},
        {kAutoDragProperty, 126, kSwitchChoices},
        {kAutoDropProperty, 127, kSwitchChoices},
        {kRowConditionProperty, 38, kRowChoices}}},
  };
  return themes;
}

// Of a form that users may change the designer says what they may change there. They themselves see
// where things stand and how they look.
bool IsOffered(const LayoutEditor& editor, const Theme& theme, int16_t property) {
  constexpr int16_t kTextsForUsers[] = {kTextProperty, kTitleProperty, kFormatProperty};
  constexpr int16_t kPlaceTheme = 2;
  constexpr int16_t kOneRecord = 1, kOneRecordOnPaper = 3;
  const int16_t usage = editor.GetEntry().usage;
  // The condition for rows is left out where the entry's usage is 1 or 3, the forms that show one
  // record.
  if (property == kRowConditionProperty && (usage == kOneRecord || usage == kOneRecordOnPaper))
    return false;
  // Works by number, 470 to 473, so these four must stay together. They appear to the designer
  // alone, and only when the form has a user stamp.
  if (property >= kUserEditableProperty && property <= kLookForUsersProperty)
    return !editor.IsForUsers() && editor.GetForm().properties.userStamp != 0;
  // From here on a user is editing, and the permissions stored in the objects decide.
  if (!editor.IsForUsers()) return true;
  const auto mayChange = [&](int16_t part) {
    // One selected object that forbids the change withdraws the row for the whole selection.
    return std::ranges::all_of(editor.GetSelectedObjects(), [&](const ObjectRef& object) {
      return MayUsersChange(*object, part);
    });
  };
  if (theme.name == kPlaceTheme) return mayChange(kPlaceForUsersProperty);
  if (theme.name == kLookTheme) return mayChange(kLookForUsersProperty);
  // In the remaining themes users get these three texts and nothing else, so the entry theme,
  // which has none of them, comes out empty and loses its heading.
  return std::ranges::find(kTextsForUsers, property) != std::end(kTextsForUsers) &&
         mayChange(kTextsForUsersProperty);
}

// --- Kinds, which aren't settings of an object, but other objects ---

bool HasTypedValues(const ObjectRef& object) {
  // The list of choices may be absent or present but empty; both count as having no typed values.
  const auto* variable = dynamic_cast<const VarObject*>(object.get());
  return variable && variable->choices && !variable->choices->empty();
}

// Those that all selected objects can become. A list box has no place for typed values.
std::vector<int16_t> CommonFamily(const LayoutEditor& editor) {
  constexpr int16_t kListBox = 37;
  std::span<const int16_t> family;
  for (const ObjectRef& object : editor.GetSelectedObjects()) {
    const auto own = FamilyOfKind(KindOfObject(*object));
    // Families are compared by the address of their first element, not by content, so FamilyOfKind
    // has to return the same array for all kinds of one family. An object without a family, or one
    // of another family, leaves nothing in common.
    if (own.empty() || (!family.empty() && own.data() != family.data())) return {};
    family = own;
  }
  // A copy, so that the list box can be struck out for this selection without touching the family
  // itself.
  std::vector<int16_t> kinds(family.begin(), family.end());
  if (std::ranges::any_of(editor.GetSelectedObjects(), HasTypedValues)) std::erase(kinds, kListBox);
  return kinds;
}

// A picture of the library becomes the form's own, or the other way round. False: the library
// didn't take it.
bool KeepPicture(const LayoutObject& before, LayoutObject& object) {
  const auto* shown = dynamic_cast<const ImageObject*>(&before);
  auto* image = dynamic_cast<ImageObject*>(&object);
  // Nothing to carry over unless both the old and the new object are images; that is no failure.
  if (!shown || !image) return true;
  if (object.GetRecordKind() == kPictureObject) {
    // If the library has no such picture, the conversion still goes ahead and the new object's
    // picture stays as ConvertObject left it.
    if (const Handle stored = GetLibraryPicture(shown->libraryId))
      image->picture = std::make_shared<const std::string>(BytesOfHandle(stored));
    return true;
  }
  if (!shown->picture) return true;
  // The object's own name becomes the name of the picture in the library.
  image->libraryName = before.name;
  image->libraryId = AddLibraryPicture(before.name.View(), *shown->picture);
  // An id of 0 means that the picture wasn't added. SetKind then drops the converted object and
  // keeps the old one, so the picture isn't lost.
  return image->libraryId != 0;
}

// Converts each object on its own: one that can't be converted stays as it is while the others
// change. Data and array are carried over before Replace, which takes ownership of the new object
// and puts it under the old key.
void SetKind(LayoutEditor& editor, int16_t wanted) {
  FormEdit edit(editor, UndoKind::kKind);
  for (const ObjectRef& object : editor.GetSelectedObjects()) {
    if (KindOfObject(*object) == wanted) continue;
    std::unique_ptr<LayoutObject> converted = ConvertObject(*object, wanted, editor.GetTable());
    if (!converted || !KeepPicture(*object, *converted)) continue;
    KeepData(*object, *converted, editor.GetTable());
    KeepArray(*object, *converted, editor.GetForm());
    edit.Replace(object->key, std::move(converted));
  }
}

// The kind has no ObjectProperty, so this row is built by hand and its setter replaces objects
// instead of changing them.
std::vector<PropertyRow> KindRow(LayoutEditor& editor, const Row& row) {
  const std::vector<int16_t> family = CommonFamily(editor);
  if (family.empty()) return {};
  PropertyRow shown{NameOfProperty(row.name)};
  for (const int16_t kind : family) shown.choices.emplace_back(NameOfKind(kind).View());
  for (const ObjectRef& object : editor.GetSelectedObjects()) {
    const std::string kind(NameOfKind(KindOfObject(*object)).View());
    // Once the kinds differ, the text stays kDifferentValues, since no later kind equals it. For
    // kinds A, B, A it goes from A to different and remains there.
    shown.text = shown.text.empty() || shown.text == kind ? kind : kDifferentValues;
  }
  // Family and names are copied into the setter in the same order, so that a position in one is
  // valid in the other.
  shown.set = [&editor, family, names = shown.choices](std::string_view typed) {
    const auto position = ValueOfText(PropertyForm::kChoice, typed, names);
    if (!position) return TextOfFault(PropertyFault::kNotANumber);
    // Positions count from 1: the second name gives 2 and so family[1].
    SetKind(editor, family[static_cast<size_t>(std::get<int32_t>(*position) - 1)]);
    return std::string();
  };
  return {std::move(shown)};
}

// --- Settings ---

// Of which of the selected objects.
using PickObjects = std::vector<ObjectRef> (*)(const LayoutEditor& editor,
                                               const ObjectProperty& property);

// What a group has for itself. All else its members have: a running form knows no groups.
bool IsOfGroups(int16_t property) {
  // The places and sizes are taken as a range of numbers, so whatever lies between kLeftProperty
  // and kHeightProperty counts as the group's own.
  return property == kNameProperty || property == kBorderProperty || property == kLookProperty ||
         (property >= kLeftProperty && property <= kHeightProperty) ||
         property == kUserEditableProperty;
}

// The object itself, or the members of a group that have the property.
std::vector<ObjectRef> WhoHas(const ObjectRef& object, const ObjectProperty& property,
                              TableDefinition table) {
  // Members are gathered only for a group and only for a property that isn't its own. Groups
  // within the group are passed over, but not what has the property.
  std::vector<ObjectRef> members;
  if (object->GetRecordKind() == kGroupObject && !IsOfGroups(property.number))
    ForEachObject({object}, [&](const ObjectRef& member) {
      if (member->GetRecordKind() != kGroupObject && property.get(*member, table))
        members.push_back(member);
      return false;
    });
  // Never empty: without such members the object stands for itself. Callers that read the value
  // must therefore have made sure that the object has the property, as SettingRow does.
  return members.empty() ? std::vector<ObjectRef>{object} : members;
}

// Gives the objects that a setter changes: each selected one, followed by those members that have
// the property. A group is thus changed along with its members.
std::vector<ObjectRef> PickSelected(const LayoutEditor& editor, const ObjectProperty& property) {
  std::vector<ObjectRef> picked;
  for (const ObjectRef& object : editor.GetSelectedObjects()) {
    picked.push_back(object);
    // WhoHas may return the object itself, which is already in the list.
    for (const ObjectRef& member : WhoHas(object, property, editor.GetTable()))
      if (member != object) picked.push_back(member);
  }
  return picked;
}

// Members of groups, too. A picture button keeps a font that nobody sees.
std::vector<ObjectRef> PickThoseWithIt(const LayoutEditor& editor, const ObjectProperty& property) {
  // Each object is judged by its own use, where ListObjectProperties joins the uses of the whole
  // selection. That is how an object is left out although it stores the property.
  std::vector<ObjectRef> picked;
  ForEachObject(editor.GetSelectedObjects(), [&](const ObjectRef& object) {
    if (property.get(*object, editor.GetTable()) &&
        HasMeaning(property.number, UseOfControl(*object, editor.GetTable())))
      picked.push_back(object);
    return false;
  });
  return picked;
}

// Return presses one: among those of the page and behind it. What is behind is on all pages.
void MakeSoleDefaultButton(LayoutEditor& editor, ObjectKey key, FormEdit& edit) {
  // The keys are collected first and the buttons changed afterwards, so that no object changes
  // during the walk over the pages.
  std::vector<ObjectKey> others;
  const auto find = [&](const ObjectRef& object) {
    const auto* variable = dynamic_cast<const VarObject*>(object.get());
    if (variable && variable->displayType == kDefaultButtonDisplay && variable->key != key)
      others.push_back(variable->key);
    return false;
  };
  const PageTable& pages = editor.GetForm().pages;
  // A button on page 0 is present on all pages, so the whole form is searched. For one on page 2
  // only pages 0 and 2 are searched, and a default button on page 3 keeps its role.
  if (editor.GetPageNumber() == 0) {
    ForEachObject(pages, find);
  } else {
    ForEachObject(pages[0], find);
    ForEachObject(editor.GetPageObjects(), find);
  }
  for (const ObjectKey other : others)
    edit.Change(other, [](LayoutObject& object) {
      // The cast holds because only keys of VarObjects were collected.
      static_cast<VarObject&>(object).displayType = kButtonDisplay;
    });
}

// After one of these changes the height of a line may be another, so SetProperty measures it
// beforehand for KeepLines.
bool ChangesFont(int16_t property) {
  return property == kFontProperty || property == kFontSizeProperty ||
         property == kStyleSheetProperty;
}
// A range of numbers beginning at 340. A new property numbered within it would make SetProperty
// call FitToForm, too.
bool ChangesSubform(int16_t property) {
  return property >= kSubformTableProperty && property <= kAutoSizeProperty;
}

// Each object has a name, by which methods and the size of the form know it.
void RenameObject(FormEdit& edit, LayoutObject& object, ObjectNames& names,
                  std::string_view wanted) {
  // Entering the name that the object already has changes nothing and doesn't reach the search for
  // a unique name.
  if (object.name.View() == wanted) return;
  const PStr<31> before = object.name;
  object.name = wanted;
  // An emptied name is replaced by the default for the kind, which then has to be unique like a
  // typed one.
  if (wanted.empty()) AssignKindDefaultName(object, edit.Counters());
  object.name = names.MakeUniqueObjectName(object.name);
  PStr<31>& ofSize = edit.Properties().sizeObject;
  // The form may take its size from an object it knows by name, so that name follows the change.
  // Without the test for an empty name, a form that names no object would match a nameless one and
  // begin to depend on it.
  if (!before.IsEmpty() && ofSize == before) ofSize = object.name;
}

// Applies one value to all picked objects and returns the text of the fault. The first fault makes
// the remaining objects be skipped, and Cancel drops the edit as a whole, so the value isn't left
// on just some of them.
std::string SetProperty(LayoutEditor& editor, const ObjectProperty& property,
                        const std::string& name, PickObjects pick, const PropertyValue& value) {
  PropertyFault fault = PropertyFault::kNone;
  FormEdit edit(editor, name);
  // Shared by the whole loop, so that several objects given one name are checked against the same
  // set of names.
  ObjectNames names(editor.GetForm());
  for (const ObjectRef& picked : pick(editor, property)) {
    edit.Change(picked->key, [&](LayoutObject& object) {
      if (fault != PropertyFault::kNone) return;
      // Must be read before the change, because afterwards the old font is gone.
      const int lineHeight = ChangesFont(property.number) ? HeightOfLines(object) : 0;
      // The list shows a format in another form than the object stores. It is translated for each
      // object, as the stored form depends on the object and its data.
      if (property.number == kFormatProperty) {
        const std::string& shown = std::get<std::string>(value);
        fault =
            property.set(object, StoredFormat(object, shown, editor.GetTable()), editor.GetTable());
      } else if (property.number == kNameProperty) {
        RenameObject(edit, object, names, std::get<std::string>(value));
      } else {
        // The type before the change: setting the field or the value type may alter it, and
        // ForgetFormatOf needs the old one.
        const int data = TypeOfData(object, editor.GetTable());
        fault = property.set(object, value, editor.GetTable());
        if (property.number == kFieldProperty || property.number == kValueTypeProperty)
          ForgetFormatOf(data, static_cast<EditableObject&>(object), editor.GetTable());
      }
      KeepLines(object, lineHeight);
      // Comes after the setting, so that the fit is worked out from the new values.
      if (ChangesSubform(property.number)) FitToForm(object, editor.GetTable());
    });
  }
  if (fault != PropertyFault::kNone) edit.Cancel();
  // Only switching on needs this; the other buttons lose the role within the same edit.
  if (property.number == kDefaultButtonProperty && value == PropertyValue(1))
    MakeSoleDefaultButton(editor, editor.GetSelection().front(), edit);
  return TextOfFault(fault);
}

// Makes the function behind a row. It returns an empty text when all went well or nothing was
// chosen, and otherwise the text of the fault. The property is held by reference, so it has to
// outlive the row; the texts are copied.
std::function<std::string(std::string_view typed)> SetterOf(LayoutEditor& editor,
                                                            const ObjectProperty& property,
                                                            const std::string& name,
                                                            const std::vector<std::string>& texts,
                                                            PickObjects pick) {
  return [&editor, &property, name, pick, texts](std::string_view typed) {
    // Declared out here because typed, which only refers to text, may point into it until
    // ValueOfText has read it.
    std::string chosen;
    if (IsChosen(property) && AsksToChoose(typed)) {
      const std::vector<ObjectRef> picked = pick(editor, property);
      if (picked.empty()) return chosen;
      // The dialog starts from the value of the first picked object. An empty answer leaves
      // everything unchanged.
      chosen = AskValue(property, *property.get(*picked.front(), editor.GetTable()), typed);
      if (chosen.empty()) return chosen;
      typed = chosen;
    }
    const auto value = ValueOfText(property.form, typed, texts);
    return value ? SetProperty(editor, property, name, pick, *value)
                 : TextOfFault(PropertyFault::kNotANumber);
  };
}

// The list has one line for each value: ends of lines show as a sign of their own there. A text
// that has the sign itself is left alone.
void ShowInOneLine(PropertyRow& row) {
  static constexpr char kEndOfLine = '\xA6';  // a pilcrow
  // If the text already had the sign, the way back would turn it into an end of line as well, so
  // such a text keeps its own ends of lines.
  if (row.text.find('\r') == row.text.npos || row.text.find(kEndOfLine) != row.text.npos) return;
  std::ranges::replace(row.text, '\r', kEndOfLine);
  // Wraps the setter already in the row, so SettingRow has to fill in the setter before it calls
  // this. A text shown as two parts with the sign between them comes back with \r in that place.
  row.set = [set = std::move(row.set)](std::string_view typed) {
    std::string text(typed);
    std::ranges::replace(text, kEndOfLine, '\r');
    return set(text);
  };
}

// None: not all of them have it.
std::vector<PropertyRow> SettingRow(LayoutEditor& editor, const std::vector<ObjectRef>& selected,
                                    const ObjectProperty& property, std::string name,
                                    PropertyChoices choices, PickObjects pick = PickSelected) {
  // From here on name is moved from, which is why the setter below takes shown.name.
  PropertyRow shown{std::move(name)};
  const std::vector<std::string> texts = TextsOfChoices(choices);
  // Fixed choices of the table come first, then those of a property chosen in a dialog, and last
  // what the database offers.
  shown.choices = choices              ? texts
                  : IsChosen(property) ? ChoicesOfChosen(property)
                                       : OfferedValues(editor, property.number);
  const bool isFormat = property.number == kFormatProperty;
  std::optional<PropertyValue> common;
  bool isSame = true;
  for (const ObjectRef& object : selected) {
    // One object without the property removes the row, even if all the others have it.
    if (!property.get(*object, editor.GetTable())) return {};
    // For a group the values of its members are compared: two members with different fonts make
    // the group show kDifferentValues.
    for (const ObjectRef& owner : WhoHas(object, property, editor.GetTable())) {
      auto value = property.get(*owner, editor.GetTable());
      if (isFormat && HasFormatParts(*owner)) return {};
      // Formats are compared as they are shown, not as they are stored.
      if (isFormat) value = ShownFormat(*owner, std::get<std::string>(*value), editor.GetTable());
      // Each value is compared with the first, before the next line may move it away. Values 12,
      // 12 and 14 give true, true and false, and the row shows kDifferentValues.
      isSame &= !common || *common == *value;
      if (!common) common = std::move(value);
    }
  }
  if (common) shown.text = isSame ? TextOfValue(property.form, *common, texts) : kDifferentValues;
  shown.set = SetterOf(editor, property, shown.name, texts, pick);
  if (property.number == kTextProperty) ShowInOneLine(shown);
  return {std::move(shown)};
}

// The others go to the form alone, or to list boxes. Plug-ins may ask for any with their areas.
bool SendsEvent(const std::vector<ObjectRef>& objects, int32_t event) {
  constexpr int32_t kOfOthers[] = {
      kEventAlways,        kEventAlways2,  kEventActivate,    kEventDeactivate,
      kEventMenu,          kEventCloseBox, kEventRecordOpens, kEventRecordClosed,
      kEventTimer,         kEventResize,   kEventSorted,      kEventColumnMoved,
      kEventColumnResized, kEventRowMoved, kEventCellOpens,   kEventHeaderClick};
  // An event that isn't in the list can come from any object.
  if (std::ranges::find(kOfOthers, event) == std::end(kOfOthers)) return true;
  // The two events named first are refused even for plug-in areas. For the others one such area
  // among the objects is enough.
  return event != kEventAlways && event != kEventAlways2 &&
         std::ranges::any_of(objects, [](const ObjectRef& object) {
           const auto* variable = dynamic_cast<const VarObject*>(object.get());
           return variable && variable->displayType == kPluginAreaDisplay;
         });
}

// One look at each object tells all events.
std::vector<PropertyRow> EventRows(LayoutEditor& editor, const std::vector<ObjectRef>& selected) {
  // One mask starts with all bits set and is narrowed, the other starts empty and is filled. Masks
  // 0110 and 0010 give 0010 for all and 0110 for any: the second bit from the right is on
  // everywhere, the third differs, the first is off everywhere.
  uint64_t ofAll = ~uint64_t{0}, ofAny = 0;
  for (const ObjectRef& object : selected) {
    const auto* control = dynamic_cast<const EditableObject*>(object.get());
    // An object that has no event mask takes the events away from the whole selection.
    if (!control) return {};
    ofAll &= control->eventMask;
    ofAny |= control->eventMask;
  }
  const std::vector<std::string> texts = TextsOfChoices(kSwitchChoices);
  std::vector<PropertyRow> rows;
  for (int16_t number = kFirstEventProperty; number <= kLastEventProperty; ++number) {
    // The distance from the first event property is both the number of the event and its bit in
    // the mask, so the range may cover at most 64 properties.
    const int32_t event = number - kFirstEventProperty;
    const std::string name = NameOfFormEvent(event);
    if (name.empty() || !SendsEvent(selected, event)) continue;
    const uint64_t bit = uint64_t{1} << event;
    // The objects agree if the bit is set in all of them or in none.
    const bool isOn = (ofAll & bit) != 0, isSame = isOn || (ofAny & bit) == 0;
    rows.push_back(
        {.name = name,
         .text = isSame ? TextOfValue(PropertyForm::kSwitch, isOn, texts) : kDifferentValues,
         .choices = texts,
         .set = SetterOf(editor, *FindObjectProperty(number), name, texts, PickSelected)});
  }
  return rows;
}

// Its key is pressed, not typed.
std::vector<PropertyRow> ShortcutRow(LayoutEditor& editor) {
  constexpr int16_t kName = 132;
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  // The casts to VarObject below, and the use of the first selected object, rest on this test.
  if (!HasShortcut(editor)) return {};
  PropertyRow row{NameOfProperty(kName)};
  row.text = NameOfShortcut(static_cast<const VarObject&>(*selected.front()).shortcut);
  row.choices = {ColourChoices().back()};
  row.set = [&editor](std::string_view typed) {
    // Three cases: a request to choose opens the dialog, any other text is refused, and an empty
    // text removes the shortcut.
    if (AsksToChoose(typed)) return AskShortcut(editor), std::string();
    if (!typed.empty()) return TextOfFault(PropertyFault::kNoSuchName);
    FormEdit edit(editor, UndoKind::kProperty);
    // Loops over a copy of the keys, so that it doesn't depend on the editor's own list while
    // objects are changed.
    for (const ObjectKey key : std::vector<ObjectKey>(editor.GetSelection()))
      edit.Change(key, [](LayoutObject& object) { static_cast<VarObject&>(object).shortcut = {}; });
    return std::string();
  };
  return {std::move(row)};
}

// What its plug-in keeps with an area.
std::vector<PropertyRow> AreaSettingsRow(LayoutEditor& editor,
                                         const std::vector<ObjectRef>& selected) {
  constexpr int16_t kName = 174, kSet = 175;
  // Offered for a single area only, as the settings of several can't be shown or edited together.
  const VarObject* area = selected.size() == 1 ? AsDesignedArea(*selected.front()) : nullptr;
  if (!area || !HasAreaSettings(DescribeArea(*area, editor.GetTable()))) return {};
  PropertyRow row{NameOfProperty(kName)};
  // The row tells only whether there are settings, not what they contain.
  row.text = GetAreaSettings(*area).empty() ? std::string() : NameOfProperty(kSet);
  row.choices = {ColourChoices().back()};
  // Keeps the key and not the object, which may have been replaced or removed by the time the row
  // is used. The setter looks it up again and does nothing if it is no longer an area.
  row.set = [&editor, key = area->key](std::string_view typed) {
    const ObjectRef object = editor.FindObject(key);
    const VarObject* now = object ? AsDesignedArea(*object) : nullptr;
    if (!now) return std::string();
    // The dialog works on this description. The form is edited only after the new settings are
    // settled, so a dialog that is given up leaves no edit behind.
    DesignedArea designed = DescribeArea(*now, editor.GetTable());
    if (AsksToChoose(typed)) {
      if (!AskAreaSettings(designed)) return std::string();
    } else if (typed.empty()) {
      designed.settings.clear();
    } else {
      return TextOfFault(PropertyFault::kNoSuchName);
    }
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Change(key, [&](LayoutObject& changed) {
      SetAreaSettings(static_cast<VarObject&>(changed), designed.settings);
    });
    return std::string();
  };
  return {std::move(row)};
}

}  // namespace

std::vector<PropertyRow> ListObjectProperties(LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  // The uses of all selected objects are joined, so a property with meaning for just one of them
  // passes HasMeaning. SettingRow then drops it unless every object has it.
  ControlUses uses = 0;
  for (const ObjectRef& object : selected) uses |= UseOfControl(*object, editor.GetTable());
  std::vector<PropertyRow> all;
  // Collects a theme's rows before adding its heading, so that a theme without rows shows no
  // heading.
  const auto addTheme = [&](int16_t name, const auto& addRows) {
    std::vector<PropertyRow> rows;
    addRows(
        [&](std::vector<PropertyRow> row) { std::ranges::move(row, std::back_inserter(rows)); });
    if (rows.empty()) return;
    // A heading has a name and no setter. ListProperties recognises headings by that.
    all.push_back({NameOfTheme(name)});
    std::ranges::move(rows, std::back_inserter(all));
  };
  for (const Theme& theme : Themes()) {
    addTheme(theme.name, [&](const auto& add) {
      for (const Row& row : theme.rows) {
        if (!IsOffered(editor, theme, row.property) || !HasMeaning(row.property, uses)) continue;
        add(row.property == kKindProperty
                ? KindRow(editor, row)
                : SettingRow(editor, selected, *FindObjectProperty(row.property),
                             NameOfProperty(row.name), row.choices));
      }
      // These rows come from no ObjectProperty, so they are added by hand at the end of their
      // themes, and for the designer only.
      if (theme.name == kObjectTheme && !editor.IsForUsers())
        add(AreaSettingsRow(editor, selected));
      if (theme.name == kEntryTheme && !editor.IsForUsers()) add(ShortcutRow(editor));
    });
  }
  if (editor.IsForUsers()) return all;
  addTheme(kEventTheme, [&](const auto& add) { add(EventRows(editor, selected)); });
  return all;
}

// Lists the look alone, without headings. Unlike in ListObjectProperties, an object that lacks a
// property doesn't suppress its row: each row covers those selected objects and members that have
// it, and PickThoseWithIt is also handed to the setter so that it changes the same kind of set it
// showed.
std::vector<PropertyRow> ListLooks(LayoutEditor& editor) {
  std::vector<PropertyRow> rows;
  for (const Theme& theme : Themes()) {
    if (theme.name != kLookTheme) continue;
    for (const Row& row : theme.rows) {
      const ObjectProperty& property = *FindObjectProperty(row.property);
      const std::vector<ObjectRef> picked = PickThoseWithIt(editor, property);
      if (picked.empty()) continue;
      std::ranges::move(SettingRow(editor, picked, property, NameOfProperty(row.name), row.choices,
                                   PickThoseWithIt),
                        std::back_inserter(rows));
    }
  }
  return rows;
}

// Chooses the list by what is selected: the form if nothing is, a column if one is selected,
// otherwise the objects with the additions for list boxes. Users are dealt with first and get
// neither form nor column properties.
std::vector<PropertyRow> ListProperties(LayoutEditor& editor) {
  if (editor.IsForUsers())
    return editor.GetSelection().empty() ? std::vector<PropertyRow>()
                                         : ListObjectProperties(editor);
  if (editor.GetSelection().empty()) return ListFormProperties(editor);
  if (SelectedColumn(editor) != 0) return ListColumnProperties(editor);
  std::vector<PropertyRow> rows = ListObjectProperties(editor);
  std::vector<PropertyRow> ofBox = ListBoxProperties(editor);
  // Behind what the object is, in front of the next theme.
  const auto next = std::find_if(rows.begin() + 1, rows.end(),
                                 [](const PropertyRow& row) { return row.set == nullptr; });
  // The search begins behind the first heading and stops at the second, or at the end if there is
  // none. With headings at 0 and 9 the rows of the box begin at 9, and the second heading moves
  // behind them.
  rows.insert(next, std::make_move_iterator(ofBox.begin()), std::make_move_iterator(ofBox.end()));
  // The event theme is the last one, so events of list boxes can simply go to the end.
  std::ranges::move(ListBoxEvents(editor), std::back_inserter(rows));
  return rows;
}

}  // namespace zv
