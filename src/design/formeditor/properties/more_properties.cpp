/*
 * Describes further properties of form objects and lists the values offered for them. A property
 * is a pair of functions: the getter gives no value where the object is of a kind that lacks the
 * property, and the setter stores a value or returns a fault. Setters convert the object without
 * asking for its kind, so they may be called just for objects whose getter gave a value.
 * RegisterMoreProperties makes the table known together with those of its neighbours and has to
 * run before the properties are looked up. OfferedValues is separate from this: it names what
 * users can pick for a property, partly depending on the selected objects.
 */
#include "design/formeditor/properties/more_properties.h"

#include <algorithm>
#include <type_traits>
#include <utility>

#include "data/assets/picture_library.h"
#include "data/lists/choice_lists.h"
#include "data/structure/tables.h"
#include "design/common/named_tables.h"
#include "design/formeditor/properties/chosen_values.h"
#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/property_texts.h"
#include "design/formeditor/properties/typed_properties.h"
#include "forms/model/layout/asset_properties.h"
#include "forms/model/layout/layout_areas.h"
#include "forms/model/layout/property_members.h"
#include "forms/model/records/form_lookup.h"
#include "lang/interp/process/method_lookup.h"
#include "platform/draw/fonts.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/system/host/fonts.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

using Value = std::optional<PropertyValue>;

// --- Choice lists, by their names ---

template <int16_t DisplayAttributes::*list>
constexpr ObjectProperty ListOfChoices(int16_t number) {
  return {
      number, PropertyForm::kText,
      [](const LayoutObject& object, TableDefinition) -> Value {
        const auto* control = As<EditableObject>(object);
        if (!control) return {};
        // An object without an entry record has no list; reading must not create the record, so
        // the getter stands in with kNoList.
        const int16_t id = control->entry ? (*control->entry).*list : DisplayAttributes::kNoList;
        const int16_t position = id > 0 ? FindChoiceListById(id) : int16_t{0};
        // No list and an id that is no longer found both show empty text. That differs from no
        // value at all, which means that the object can't have a list.
        return std::string(position ? GetChoiceListName(position).View() : PView());
      },
      [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
        const std::string& name = TextOf(value);
        const int16_t id = name.empty() ? DisplayAttributes::kNoList : FindChoiceListByName(name);
        // Checked before MakeEntry, so a wrong name leaves the object as it was. Empty text is no
        // fault but takes the list away.
        if (!name.empty() && id < 1) return PropertyFault::kNoSuchName;
        MakeEntry(object).*list = id;
        return PropertyFault::kNone;
      }};
}

// --- Subforms ---

Value GetSubformSource(const LayoutObject& object, TableDefinition formTable) {
  const auto* subform = As<SubFormObject>(object);
  if (!subform) return {};
  const TableDefinition table = GetSubformTable(*subform, formTable);
  if (subform->source > 0 && formTable.HasField(subform->source))
    return std::string(formTable.Field(subform->source).name.View());
  return table ? std::string(GetTableName(table->number).View()) : std::string();
}

// A table, or a subtable of the form's own. Forms of the former one mean nothing then.
PropertyFault SetSubformSource(LayoutObject& object, const PropertyValue& value,
                               TableDefinition formTable) {
  const std::string& name = TextOf(value);
  int16_t source = 0;
  // Table 5 is stored as -5. The fields come second and overwrite the result, so where a table and
  // a subtable have the same name, the subtable is taken.
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (AreTextsEqual(GetTableName(table).View(), name)) source = static_cast<int16_t>(-table);
  for (int16_t field = 1; field <= formTable.FieldCount(); ++field)
    if (formTable.Field(field).type == kSubtableField &&
        AreTextsEqual(PView(formTable.Field(field).name), name))
      source = field;
  if (source == 0) return PropertyFault::kNoSuchName;
  auto& subform = To<SubFormObject>(object);
  // Stores the new source and compares the former one in a single step. Typing the same name again
  // must keep the chosen forms, so they are cleared only after a real change.
  if (std::exchange(subform.source, source) == source) return PropertyFault::kNone;
  subform.listForm = subform.detailForm = PStr<31>();
  return PropertyFault::kNone;
}

template <uint8_t option>
constexpr ObjectProperty SubformOption(int16_t number) {
  return {number, PropertyForm::kSwitch,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const auto* subform = As<SubFormObject>(object);
            return subform ? Value((subform->options & option) != 0) : Value();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            uint8_t& options = To<SubFormObject>(object).options;
            // Several switches share this byte with the bits for printing, so just the one bit is
            // changed.
            options = static_cast<uint8_t>(NumberOf(value) ? options | option : options & ~option);
            return PropertyFault::kNone;
          }};
}

// How many of its rows a page has: all, those that fit into its frame, or the next ones on each.
constexpr uint8_t kPrintings[] = {kPrintedInFull, 0x80, 0x20};

Value GetPrinting(const LayoutObject& object, TableDefinition) {
  const auto* subform = As<SubFormObject>(object);
  if (!subform) return {};
  // The search stops before the last option, and reaching it is the answer for it: an object with
  // neither of the first two bits counts as the third. Options 0x80 give 2, while 0 gives 3
  // although its bit is not set.
  const auto* last = std::end(kPrintings) - 1;
  const auto* found =
      std::find_if(kPrintings, last, [=](uint8_t option) { return subform->options & option; });
  return static_cast<int32_t>(found - kPrintings) + 1;
}

PropertyFault SetPrinting(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  uint8_t& options = To<SubFormObject>(object).options;
  // The three bits exclude each other, so all are cleared before one is set; otherwise an earlier
  // one could win in GetPrinting.
  for (const uint8_t option : kPrintings) options = static_cast<uint8_t>(options & ~option);
  // A number outside the choices is moved to the nearest one: 0 sets the first option and 9 the
  // third.
  options |= kPrintings[std::clamp<int32_t>(NumberOf(value), 1, std::size(kPrintings)) - 1];
  return PropertyFault::kNone;
}

// The position of an enum's value, from 1.
template <auto member, class Owner>
constexpr ObjectProperty Position(int16_t number) {
  return {number, PropertyForm::kChoice,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const auto* owner = As<Owner>(object);
            return owner ? Value(static_cast<int32_t>(owner->*member) + 1) : Value();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            auto& field = To<Owner>(object).*member;
            // `field` is a reference, and static_cast needs the enum type itself, hence
            // remove_reference_t.
            field = static_cast<std::remove_reference_t<decltype(field)>>(NumberOf(value) - 1);
            return PropertyFault::kNone;
          }};
}

// --- Pictures ---

Value GetPicture(const LayoutObject& object, TableDefinition) {
  const auto* image = As<LibraryImageObject>(object);
  return image ? Value(std::string(image->libraryName.View())) : Value();
}

// By its name, its number, or as "Logo/128" where several have the name.
PropertyFault SetPicture(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const auto pictures = ListLibraryPictures();
  const auto isNamed = [&](const LibraryPicture& picture) {
    return AreTextsEqual(picture.name.View(), TextOf(value));
  };
  const auto hasNumber = [&](const LibraryPicture& picture) {
    const std::string number = std::to_string(picture.id);
    return TextOf(value) == number ||
           AreTextsEqual(std::string(picture.name.View()) + "/" + number, TextOf(value));
  };
  // Names go first: a picture called "128" is found before the one with the number 128. Among
  // several of the same name the first is taken, and the form with the slash reaches the others.
  auto found = std::ranges::find_if(pictures, isNamed);
  if (found == pictures.end()) found = std::ranges::find_if(pictures, hasNumber);
  if (found == pictures.end()) return PropertyFault::kNoSuchName;
  auto& image = To<LibraryImageObject>(object);
  // Number and name are stored side by side, and GetPicture shows the stored name without a
  // lookup, so they must be set together.
  image.libraryId = found->id;
  image.libraryName = found->name;
  return PropertyFault::kNone;
}

// --- What users may change: numbers of properties, of which some stand for nothing yet ---

constexpr int32_t kFirstForUsers = 470, kLastForUsers = 482;

bool IsForUsers(int32_t theme) { return theme >= kFirstForUsers && theme <= kLastForUsers; }

// Writes out in full what an empty list stands for. Numbers already there are not added twice, and
// themes outside the range are left alone.
void OfferAllToUsers(LayoutObject& object) {
  for (int32_t theme = kFirstForUsers; theme <= kLastForUsers; ++theme)
    if (std::ranges::find(object.themes, theme) == object.themes.end())
      object.themes.push_back(theme);
}

template <int16_t property>
constexpr ObjectProperty PartForUsers() {
  return {property, PropertyForm::kSwitch,
          [](const LayoutObject& object, TableDefinition) -> Value {
            return object.isUserEditable ? Value(MayUsersChange(object, property)) : Value();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            // No number from the range means that users may change everything, so the full list is
            // written before one is taken out. For a property in the range, 13 numbers become 12;
            // without this step nothing would be listed and the part would stay allowed.
            if (std::ranges::none_of(object.themes, IsForUsers)) OfferAllToUsers(object);
            // Erased in both cases, so that switching on what is on already leaves a single entry.
            std::erase(object.themes, property);
            if (NumberOf(value) != 0) object.themes.push_back(property);
            return PropertyFault::kNone;
          }};
}

// --- The language that users write there; its keyboard is chosen for them ---

struct Language {
  int32_t dialect;
  std::string name;
};

// Read from the system once, at the first call, and kept until the program ends. Iterators into it
// and references to it therefore stay valid between calls, which GetLanguage and SetLanguage use.
const std::vector<Language>& Languages() {
  static const std::vector<Language> languages = [] {
    VArrayLong dialects;
    VArrayString names;
    GetDialectNames(&dialects, &names);
    std::vector<Language> all;
    // The two arrays run in parallel and count from 1: name n belongs to dialect n.
    for (int32_t n = 1; n <= names.GetCount(); ++n) {
      PStr<255> name;
      names.GetAt(n)->ToPString(name);
      all.push_back({dialects.GetLong(n), std::string(name.View())});
    }
    return all;
  }();
  return languages;
}

Value GetLanguage(const LayoutObject& object, TableDefinition) {
  const auto* control = As<EditableObject>(object);
  if (!control) return {};
  const auto found = std::ranges::find(Languages(), control->script, &Language::dialect);
  // A code that isn't in the list gives empty text, not a missing value: the control still has the
  // property and can be given a language.
  return found == Languages().end() ? std::string() : found->name;
}

PropertyFault SetLanguage(LayoutObject& object, const PropertyValue& value, TableDefinition) {
  const std::string& name = std::get<std::string>(value);
  const auto found = std::ranges::find_if(
      Languages(), [&](const Language& language) { return AreTextsEqual(language.name, name); });
  if (!name.empty() && found == Languages().end()) return PropertyFault::kNoSuchName;
  // Empty text stores 0. It has to be tested before `found` is used, which may be the end of the
  // list then.
  To<EditableObject>(object).script = name.empty() ? 0 : found->dialect;
  return PropertyFault::kNone;
}

// Static text and editable objects keep their look in different members; this hides the difference
// from RareFace. Null stands for objects without a look.
const TextLook* LookOf(const LayoutObject& object) {
  if (const auto* text = As<StaticTextObject>(object)) return &text->textLook;
  const auto* control = As<EditableObject>(object);
  return control ? &control->text : nullptr;
}

template <uint8_t face>
constexpr ObjectProperty RareFace(int16_t number) {
  return {number, PropertyForm::kSwitch,
          [](const LayoutObject& object, TableDefinition) -> Value {
            const TextLook* look = LookOf(object);
            return look ? Value((look->face & face) != 0) : Value();
          },
          [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
            // LookOf serves the getter too and therefore returns const. The object passed in here
            // is not const, so writing through the cast is defined. The result isn't tested, so
            // the object must have a look.
            uint8_t& own = const_cast<TextLook*>(LookOf(object))->face;
            own = static_cast<uint8_t>(NumberOf(value) ? own | face : own & ~face);
            return PropertyFault::kNone;
          }};
}

// Of a hierarchical list.
const VarObject* AsList(const LayoutObject& object) {
  const auto* control = As<VarObject>(object);
  return control && control->displayType == kHierarchicalListDisplay ? control : nullptr;
}

constexpr ObjectProperty kProperties[] = {
    RareFace<kFaceOutline>(kOutlineProperty),
    RareFace<kFaceShadow>(kShadowProperty),
    ListOfChoices<&DisplayAttributes::choiceList>(kChoiceListProperty),
    ListOfChoices<&DisplayAttributes::requiredList>(kRequiredListProperty),
    ListOfChoices<&DisplayAttributes::excludedList>(kExcludedListProperty),
    {kSubformPrintingProperty, PropertyForm::kChoice, GetPrinting, SetPrinting},
    {kSubformTableProperty, PropertyForm::kText, GetSubformSource, SetSubformSource},
    Position<&SubformSettings::selection, SubFormObject>(kRowSelectionProperty),
    SubformOption<SubformSettings::kEnterable>(kRowsEnterableProperty),
    SubformOption<SubformSettings::kMayDelete>(kRowsDeletableProperty),
    SubformOption<SubformSettings::kTakesFocus>(kSubformFocusProperty),
    SubformOption<SubformSettings::kHorizontalScrollBar>(kSubformBarProperty),
    {kPictureProperty, PropertyForm::kText, GetPicture, SetPicture},
    Position<&PictureSettings::placement, ImageObject>(kPicturePlaceProperty),
    {kUserEditableProperty, PropertyForm::kSwitch,
     [](const LayoutObject& object, TableDefinition) {
       // List boxes give no value, so the property doesn't exist for them.
       const bool isStored = object.GetRecordKind() != kListBoxObject;
       return isStored ? Value(object.isUserEditable) : Value();
     },
     [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
       object.isUserEditable = NumberOf(value) != 0;
       // Old numbers go in both cases. Switching off leaves none behind, and switching on starts
       // again with the full range, whatever parts had been excluded before.
       std::erase_if(object.themes, IsForUsers);
       if (object.isUserEditable) OfferAllToUsers(object);
       return PropertyFault::kNone;
     }},
    PartForUsers<kTextsForUsersProperty>(),
    PartForUsers<kPlaceForUsersProperty>(),
    PartForUsers<kLookForUsersProperty>(),
    {kSeveralRowsProperty, PropertyForm::kSwitch,
     [](const LayoutObject& object, TableDefinition) -> Value {
       const VarObject* list = AsList(object);
       // Without an entry record the answer is no; the setter creates the record when it is
       // needed.
       return list ? Value(list->entry && list->entry->selectsSeveralRows) : Value();
     },
     [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
       MakeEntry(object).selectsSeveralRows = NumberOf(value) != 0;
       return PropertyFault::kNone;
     }},
    {kLanguageProperty, PropertyForm::kText, GetLanguage, SetLanguage},
    {kGrowsOnPaperProperty, PropertyForm::kSwitch,
     [](const LayoutObject& object, TableDefinition) -> Value {
       const auto* control = As<EditableObject>(object);
       // Stored the other way round: multiLine is true where the control does not grow. The setter
       // turns the value again.
       return control ? Value(!control->multiLine) : Value();
     },
     [](LayoutObject& object, const PropertyValue& value, TableDefinition) {
       To<EditableObject>(object).multiLine = NumberOf(value) == 0;
       return PropertyFault::kNone;
     }},
};

// --- What can be chosen ---

std::vector<std::string> FieldNames(TableDefinition table) {
  std::vector<std::string> names;
  for (int16_t field = 1; field <= table.FieldCount(); ++field)
    if (table.Field(field).type != kSubtableField)
      names.emplace_back(PView(table.Field(field).name));
  return names;
}

// Offers what SetSubformSource accepts: tables and the subtables of the form's own table. Tables
// without a name are left out.
std::vector<std::string> TableNames(TableDefinition formTable) {
  std::vector<std::string> names;
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (const PStr<31> name = GetTableName(table); !name.IsEmpty()) names.emplace_back(name.View());
  for (int16_t field = 1; field <= formTable.FieldCount(); ++field)
    if (formTable.Field(field).type == kSubtableField)
      names.emplace_back(PView(formTable.Field(field).name));
  return names;
}

std::vector<std::string> FormNames(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const auto* subform = selected.empty() ? nullptr : As<SubFormObject>(*selected.front());
  // The first selected object decides. If it is no subform, the empty TableDefinition ends the
  // loop below at once and nothing is offered.
  const TableDefinition table =
      subform ? GetSubformTable(*subform, editor.GetTable()) : TableDefinition();
  std::vector<std::string> names;
  for (int16_t form = 1; table && form <= table.FormCount(); ++form)
    names.emplace_back(PView(table.Form(form).name));
  return names;
}

// What plug-ins have for areas.
std::vector<std::string> AreaCommands() {
  std::vector<std::string> names;
  for (const PluginNames::Command& command : gPluginNames.commands)
    if (command.servesAreas) names.emplace_back(command.name.View());
  return names;
}

// Those of the database begin with a bar.
std::vector<std::string> FormatNames(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  std::vector<std::string> names;
  if (selected.empty()) return names;
  // An area takes a plug-in's command in place of a format, so formats are not offered for it.
  if (AsDesignedArea(*selected.front())) return AreaCommands();
  names = OfferedFormats(*selected.front(), editor.GetTable());
  for (const NamedEntry& format : ListNamedEntries(kFormatTable))
    names.push_back("|" + std::string(format.name.View()));
  return names;
}

// A field that is true or false begins with one of both.
std::vector<std::string> DefaultValues(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  const bool areAnswers =
      !selected.empty() && std::ranges::all_of(selected, [&](const auto& object) {
        return TypeOfData(*object, editor.GetTable()) == kBooleanField;
      });
  return areAnswers ? TextsOfChoices(kSwitchChoices) : std::vector<std::string>();
}

}  // namespace

// A list without numbers from the range allows everything, which is why PartForUsers fills it
// before taking one out. This doesn't ask whether the object is editable by users at all; its
// callers have to.
bool MayUsersChange(const LayoutObject& object, int16_t property) {
  return std::ranges::none_of(object.themes, IsForUsers) ||
         std::ranges::find(object.themes, property) != object.themes.end();
}

std::vector<std::string> FontNames() {
  const VArrayString& names = VSystem::GetFontNames();
  std::vector<std::string> fonts;
  for (int32_t n = 1; n <= names.GetCount(); ++n)
    if (const VString* name = names.GetAt(n)) fonts.emplace_back(ByteView(*name));
  return fonts;
}

std::vector<std::string> ChoiceListNames() {
  std::vector<std::string> names;
  for (int16_t list = 1; list <= CountChoiceLists(); ++list)
    names.emplace_back(GetChoiceListName(list).View());
  return names;
}

std::vector<std::string> PictureNames() {
  std::vector<std::string> names;
  for (const LibraryPicture& picture : ListLibraryPictures())
    names.emplace_back(picture.name.View());
  return names;
}

void RegisterMoreProperties() {
  // The picture property stands for the whole table: once it is found, everything has been
  // registered and a further call does nothing. It has to stay in kProperties for that.
  if (FindObjectProperty(kPictureProperty)) return;
  RegisterObjectProperties(kProperties);
  RegisterControlProperties();
  RegisterPatternProperties();
  RegisterTypedProperties();
}

// An empty list means that there is nothing to offer, not a fault. Offers are suggestions for
// typing; whether a text is accepted is up to the property's setter.
std::vector<std::string> OfferedValues(const LayoutEditor& editor, int16_t property) {
  std::vector<std::string> names;
  switch (property) {
    case kFontProperty: return FontNames();
    case kFieldProperty: return FieldNames(editor.GetTable());
    case kSubformTableProperty: return TableNames(editor.GetTable());
    case kListFormProperty:
    case kDetailFormProperty: return FormNames(editor);
    case kFormatProperty: return FormatNames(editor);
    case kPictureProperty:
    case kCellPictureProperty:
    case kButtonPictureProperty:
    case kBackgroundPictureProperty: return PictureNames();
    case kChoiceListProperty:
    case kRequiredListProperty:
    case kExcludedListProperty: return ChoiceListNames();
    case kDefaultValueProperty: return DefaultValues(editor);
    case kLanguageProperty:
      for (const Language& language : Languages()) names.push_back(language.name);
      return names;
    // Properties without a case are left to ListAssetNames, so a new one with values of its own
    // needs a case above.
    default: return ListAssetNames(property);
  }
}

}  // namespace zv
