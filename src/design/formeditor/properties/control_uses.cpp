/*
 * Turns a form object into a set of bits that say what users do with it, and tells from such bits
 * whether a property means something there. UseOfControl picks the bits from the object's display
 * type, or from the type of its data where the object is no variable. HasMeaning looks the
 * property up in kLimited and asks that no bit falls outside the row's mask. Bits of several
 * controls may be joined with | before that call; a property then has to suit each of them.
 */
#include "design/formeditor/properties/control_uses.h"

#include <algorithm>
#include <iterator>

#include "design/formeditor/properties/control_properties.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/model/layout/property_members.h"

namespace zv {
namespace {

// One bit for each use, so that sets of them can be joined and masked. The sixteen bits fill
// ControlUses completely: a further use needs a wider type and a wider kAll.
enum Use : ControlUses {
  kTypesText = 0x01,
  kTypesValue = 0x02,  // a number, date or time
  kShowsPicture = 0x04,
  kAnswers = 0x08,  // a field that is true or false
  kScrollsList = 0x10,
  kOpensList = 0x20,
  kPressesTitle = 0x40,
  kPressesPicture = 0x80,
  kMovesScale = 0x100,
  kWorksInArea = 0x200,
  kTypesLine = 0x400,  // of text, which never has more
  kOpensMenuAlone = 0x800,
  kScrollsBranches = 0x1000,
  kTurnsPages = 0x2000,
  kHoldsVariable = 0x4000,  // and no field, beside what it does
  kSwitches = 0x8000,       // check boxes and radio buttons

  kTypes = kTypesText | kTypesLine | kTypesValue | kHoldsVariable,
  kLists = kScrollsList | kScrollsBranches | kOpensList | kOpensMenuAlone | kTurnsPages,
  kWithoutText = kShowsPicture | kPressesPicture | kOpensMenuAlone,
};
constexpr ControlUses kAll = 0xFFFF;

Use UseOfData(int type) {
  switch (type) {
    case kPictureField: return kShowsPicture;
    case kBooleanField: return kAnswers;
    case kRealField:
    case kIntegerField:
    case kLongintField:
    case kDateField:
    case kTimeField: return kTypesValue;
    default: return kTypesText;
  }
}

// Data counts only where the control shows it as such, in entry and text displays and in combo
// boxes. For the rest the display alone decides, and a display type without a case here is taken
// for a button with a title.
Use UseOfDisplay(DisplayType type, int data) {
  switch (type) {
    case kEntryDisplay:
    case kShownTextDisplay: return UseOfData(data);
    // A combo box over text becomes kTypesLine, which is missing from the rows for scroll bars, so
    // these mean nothing there. Over a date it stays kTypesValue.
    case kComboBoxDisplay: return UseOfData(data) == kTypesText ? kTypesLine : UseOfData(data);
    case kArrayDisplay: return kScrollsList;
    case kHierarchicalListDisplay: return kScrollsBranches;
    case kPopupDisplay5:
    case kPopupListDisplay:
    case kDropDownListDisplay:
    case kHierarchicalPopupDisplay: return kOpensList;
    case kTabControlDisplay: return kTurnsPages;
    case kThermometerDisplay:
    case kRulerDisplay:
    case kDialDisplay: return kMovesScale;
    case kPluginAreaDisplay:
    case kAreaDisplay: return kWorksInArea;
    case kInvisibleButtonDisplay:
    case kHighlightButtonDisplay:
    case kRadioPictureDisplay:
    case kPictureButtonDisplay:
    case kPictureMenuDisplay:
    case kButtonGridDisplay:
    case kSplitterDisplay: return kPressesPicture;
    case kCheckBoxDisplay:
    case kRadioButtonDisplay:
    case kBevelCheckBoxDisplay:
    case kBevelRadioButtonDisplay: return kSwitches;
    default: return kPressesTitle;
  }
}

// All others mean something for each control that has them.
constexpr struct {
  int16_t property;
  // The uses that the property may meet. Variables carry kHoldsVariable beside their own bit, so a
  // row without it, such as that of kMandatoryProperty, turns down variables of whatever display
  // and leaves the property to fields.
  ControlUses uses;
} kLimited[] = {
    {kFormatProperty, kAll & ~kPressesPicture & ~kOpensMenuAlone},
    {kStyleSheetProperty, kAll & ~kWithoutText},
    {kFontProperty, kAll & ~kWithoutText},
    {kFontSizeProperty, kAll & ~kWithoutText},
    {kBoldProperty, kAll & ~kWithoutText & ~kScrollsBranches},
    {kItalicProperty, kAll & ~kWithoutText & ~kScrollsBranches},
    {kUnderlineProperty, kAll & ~kWithoutText & ~kScrollsBranches},
    {kOutlineProperty, kAll & ~kWithoutText & ~kScrollsBranches},
    {kShadowProperty, kAll & ~kWithoutText & ~kScrollsBranches},
    {kAlignmentProperty, kTypes | kScrollsList | kOpensList},
    {kBackColourProperty, kAll & ~kPressesTitle & ~kSwitches & ~kOpensList & ~kTurnsPages},
    {kTabSideProperty, kTurnsPages | kHoldsVariable},
    {kActionProperty, kPressesTitle | kPressesPicture | kScrollsList | kOpensList | kTurnsPages |
                          kTypesLine | kHoldsVariable},
    {kTransparentProperty, kTypes | kAnswers | kShowsPicture | kScrollsList | kPressesPicture},
    {kVerticalBarProperty, kTypesText | kHoldsVariable},
    {kHorizontalBarProperty, kTypesText | kHoldsVariable},
    {kGrowsOnPaperProperty, kTypesText | kShowsPicture | kHoldsVariable},
    {kEnterableProperty,
     kTypes | kAnswers | kShowsPicture | kMovesScale | kScrollsBranches | kWorksInArea},
    {kFocusProperty, kPressesTitle | kSwitches | kPressesPicture | kOpensList | kOpensMenuAlone |
                         kWorksInArea | kHoldsVariable},
    {kTabStopProperty, kAll & ~kScrollsList & ~kMovesScale & ~kTurnsPages},
    {kMandatoryProperty, kTypesText | kTypesLine | kTypesValue},
    {kSpellingProperty, kTypesText | kTypesLine | kHoldsVariable},
    {kFilterProperty, kTypes | kScrollsList},
    {kMinimumProperty, kTypes},
    {kMaximumProperty, kTypes},
    {kChoiceListProperty, kTypes | kLists},
    {kRequiredListProperty, kTypes},
    {kExcludedListProperty, kTypes},
    {kLanguageProperty, kTypesText | kTypesLine | kScrollsList | kHoldsVariable},
};

}  // namespace

// The menu test comes before the display type, so that such a menu isn't taken for an ordinary
// button. Objects that are not editable give 0, which limits nothing in HasMeaning.
ControlUses UseOfControl(const LayoutObject& object, TableDefinition formTable) {
  if (!As<EditableObject>(object)) return 0;
  if (IsMenuAlone(object)) return kOpensMenuAlone | kHoldsVariable;
  const int data = TypeOfData(object, formTable);
  const auto* variable = As<VarObject>(object);
  if (!variable) return UseOfData(data);
  return UseOfDisplay(variable->displayType, data) | kHoldsVariable;
}

bool HasMeaning(int16_t property, ControlUses uses) {
  const auto* limited =
      std::ranges::find(kLimited, property, [](const auto& row) { return row.property; });
  // One bit outside the row's mask is enough for a no. A text variable is 0x4001 and passes the
  // row 0x4001 of the vertical bar; an array is 0x4010, leaves 0x10 and fails. Properties without
  // a row pass, and so does a set of 0.
  return limited == std::end(kLimited) || (uses & ~limited->uses) == 0;
}

}  // namespace zv
