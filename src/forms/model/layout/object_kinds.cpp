/*
 * Gives objects the kind numbers that designers see, and turns an object of one kind into another.
 * One table serves both directions: KindOfObject looks for the row that fits an object, and
 * ConvertObject looks for the row with a number and builds a new object from its chunk tag and
 * display type. Conversion then carries settings over in layers: the common head, a few fields by
 * hand, and the list of object properties for whatever both objects have. The families say which
 * kinds may be offered in exchange for each other; ConvertObject itself doesn't check them.
 */
#include "forms/model/layout/object_kinds.h"

#include <algorithm>

#include "forms/model/layout/object_properties.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// The two display types count just for rows whose record is kActiveObject; the other rows leave
// them at their defaults and are told apart by the record alone.
struct Kind {
  int16_t number;
  int32_t chunk;
  FormObjectKind record;
  // Those that show a variable; the first one is that of new objects.
  DisplayType type = kEntryDisplay, otherType = kEntryDisplay;
};
constexpr int32_t kVariable = "VAR "_4;
// Searches take the first match, so the order matters where a number repeats. Kind 28 has two
// rows: converting to 28 gives kDropDownListDisplay from the first, while an object with
// kPopupDisplay5 is still recognised as 28 by the second.
constexpr Kind kKinds[] = {
    {1, "RECT"_4, kRectangleObject},
    {2, "RRCT"_4, kRoundRectObject},
    {3, "OVAL"_4, kOvalObject},
    {4, "LINE"_4, kLineObject},
    {5, "PICT"_4, kPictureObject},
    {6, "SPIC"_4, kLibraryPictureObject},
    {7, "TEXT"_4, kTextObject},
    {8, "GRPB"_4, kGroupBoxObject},
    {9, "GRID"_4, kMatrixObject},
    {10, "GRUP"_4, kGroupObject},
    {11, "MULT"_4, kSubformObject},
    {12, "FILD"_4, kFieldObject},
    {13, kVariable, kActiveObject, kEntryDisplay, kShownTextDisplay},
    {14, kVariable, kActiveObject, kButtonDisplay, kDefaultButtonDisplay},
    {15, kVariable, kActiveObject, kBevelButtonDisplay, kBevelButtonDisplay},
    {16, kVariable, kActiveObject, kInvisibleButtonDisplay, kInvisibleButtonDisplay},
    {17, kVariable, kActiveObject, kHighlightButtonDisplay, kHighlightButtonDisplay},
    {18, kVariable, kActiveObject, kPictureButtonDisplay, kPictureButtonDisplay},
    {19, kVariable, kActiveObject, kButtonGridDisplay, kButtonGridDisplay},
    {20, kVariable, kActiveObject, kCheckBoxDisplay, kCheckBoxDisplay},
    {21, kVariable, kActiveObject, kBevelCheckBoxDisplay, kBevelCheckBoxDisplay},
    {22, kVariable, kActiveObject, kRadioButtonDisplay, kRadioButtonDisplay},
    {23, kVariable, kActiveObject, kBevelRadioButtonDisplay, kBevelRadioButtonDisplay},
    {24, kVariable, kActiveObject, kRadioPictureDisplay, kRadioPictureDisplay},
    {25, kVariable, kActiveObject, kArrayDisplay, kArrayDisplay},
    {26, kVariable, kActiveObject, kHierarchicalListDisplay, kHierarchicalListDisplay},
    {27, kVariable, kActiveObject, kComboBoxDisplay, kComboBoxDisplay},
    {28, kVariable, kActiveObject, kDropDownListDisplay, kPopupListDisplay},
    {28, kVariable, kActiveObject, kPopupDisplay5, kPopupDisplay5},
    {29, kVariable, kActiveObject, kPictureMenuDisplay, kPictureMenuDisplay},
    {30, kVariable, kActiveObject, kHierarchicalPopupDisplay, kHierarchicalPopupDisplay},
    {31, kVariable, kActiveObject, kTabControlDisplay, kTabControlDisplay},
    {32, kVariable, kActiveObject, kDialDisplay, kDialDisplay},
    {33, kVariable, kActiveObject, kThermometerDisplay, kThermometerDisplay},
    {34, kVariable, kActiveObject, kRulerDisplay, kRulerDisplay},
    {36, kVariable, kActiveObject, kSplitterDisplay, kSplitterDisplay},
    {37, "GDTL"_4, kListBoxObject},
    {100, kVariable, kActiveObject, kAreaDisplay, kPluginAreaDisplay},
};

// A kind should stand in one list at most, since FamilyOfKind returns the first that has it. Kinds
// 4, 10, 11, 31, 36 and 100 are in none and can't be exchanged.
constexpr int16_t kShapes[] = {1, 2, 3, 9}, kPictures[] = {5, 6}, kTexts[] = {7, 8},
                  kEntries[] = {12, 13}, kButtons[] = {14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24},
                  kLists[] = {25, 26, 37}, kMenus[] = {27, 28, 29, 30},
                  kIndicators[] = {32, 33, 34};
constexpr std::span<const int16_t> kFamilies[] = {kShapes,  kPictures, kTexts, kEntries,
                                                  kButtons, kLists,    kMenus, kIndicators};

bool IsOfKind(const LayoutObject& object, const Kind& kind) {
  if (object.GetRecordKind() != kind.record) return false;
  if (kind.record != kActiveObject) return true;
  // The cast depends on kActiveObject being the record kind of VarObject and its subclasses alone.
  const DisplayType type = static_cast<const VarObject&>(object).displayType;
  return type == kind.type || type == kind.otherType;
}

}  // namespace

int16_t KindOfObject(const LayoutObject& object) {
  const auto found =
      std::ranges::find_if(kKinds, [&](const Kind& kind) { return IsOfKind(object, kind); });
  return found == std::end(kKinds) ? int16_t{0} : found->number;
}

PStr<255> NameOfKind(int16_t kind) {
  constexpr int16_t kLastName = 38;
  // Numbers above 38 share the last name, so kind 100 gets text 38. There is no lower limit: the
  // kind must not be negative.
  return GetIndexedString(kObjectKindTexts[std::min(kind, kLastName)]);
}

// An empty result also serves as the answer that a type has no parts; HasFormatParts relies on it,
// so a type added here is treated as having them at once.
PView UsualFormatOf(DisplayType type) {
  switch (type) {
    case kBevelButtonDisplay:
    case kBevelCheckBoxDisplay:
    case kBevelRadioButtonDisplay: return ";;;;1;1;8;;;;";
    case kPictureButtonDisplay: return "2;1;:806;66";
    case kPictureMenuDisplay: return "1;4;:899;4;4;64";
    case kButtonGridDisplay: return "4;2";
    case kThermometerDisplay:
    case kRulerDisplay:
    case kDialDisplay: return "0;100;10;10;18;### ##0";
    default: return "";
  }
}

bool HasFormatParts(const LayoutObject& object) {
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  return variable && !UsualFormatOf(variable->displayType).empty();
}

std::span<const int16_t> FamilyOfKind(int16_t kind) {
  // The returned span points into the constant arrays above and stays valid for the whole run.
  for (const std::span<const int16_t> family : kFamilies)
    if (std::ranges::find(family, kind) != family.end()) return family;
  return {};
}

std::unique_ptr<LayoutObject> ConvertObject(const LayoutObject& object, int16_t kind,
                                            TableDefinition formTable) {
  const auto known = std::ranges::find(kKinds, kind, &Kind::number);
  // The result is null for an unknown number as well as for a chunk from which no object can be
  // made.
  auto converted = known == std::end(kKinds) ? nullptr : NewObjectForChunk(known->chunk);
  if (!converted) return nullptr;
  if (auto* variable = dynamic_cast<VarObject*>(converted.get())) {
    variable->displayType = known->type;
    // The usual format is set before the properties are copied. It survives if either object has
    // format parts, because the format is then skipped below.
    variable->format = UsualFormatOf(known->type);
    variable->variable = object.name;  // that of a field, which has none
  }
  // This replaces the whole head of the new object. Key, layer, themes and the editable flag are
  // not part of it and follow one by one.
  static_cast<FormObjectHead&>(*converted) = object;
  converted->key = object.key;
  converted->layer = object.layer;
  converted->isUserEditable = object.isUserEditable;
  converted->themes = object.themes;
  // Methods are carried over only if both objects have the same number of them; otherwise the new
  // object keeps its own.
  if (const auto methods = object.GetMethods(); methods.size() == converted->GetMethods().size())
    converted->SetMethods(methods);
  auto* control = dynamic_cast<VarObject*>(converted.get());
  // Both must be variables for this: a field turned into a variable has no such settings to give.
  if (const auto* own = dynamic_cast<const VarObject*>(&object); own && control) {
    control->shortcut = own->shortcut;
    control->choices = own->choices;
    control->isInterprocess = own->isInterprocess;
  }
  // The parts of one kind mean nothing to another. A button (14) turned into a picture button (18)
  // therefore keeps "2;1;:806;66" instead of taking the old format, and on the way back the format
  // stays empty.
  const bool hasParts = HasFormatParts(object) || HasFormatParts(*converted);
  for (const ObjectProperty& property : ObjectProperties()) {
    if (hasParts && property.number == kFormatProperty) continue;
    const auto value = property.get(object, formTable);
    // Asking the new object first shows whether it has the property at all; one that either side
    // lacks is passed over.
    if (value && property.get(*converted, formTable)) property.set(*converted, *value, formTable);
  }
  // As it is stored, which says the same whatever the new object holds.
  const auto* before = dynamic_cast<const EditableObject*>(&object);
  auto* after = dynamic_cast<EditableObject*>(converted.get());
  // The entry settings are optional on both sides, and nothing is created for an object without
  // them. This comes after the loop so that the stored value has the last word.
  if (before && before->entry && after && after->entry)
    after->entry->defaultValue = before->entry->defaultValue;
  return converted;
}

}  // namespace zv
