// The page "Text": each kind of text that the form has, with a sample of it.
#include <algorithm>
#include <charconv>
#include <string>

#include "data/assets/style_sheets.h"
#include "design/common/font_names.h"
#include "design/formeditor/properties/property_texts.h"
#include "design/wizard/dialogs/wizard_page.h"
#include "platform/draw/fonts.h"
#include "resources/forms/wizard/dialogs.h"
#include "toolbox/controls/basic/choosers.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {
namespace {

constexpr char kKinds[] = "tStyleType", kFont[] = "arFont402", kSize[] = "arSize403",
               kSheet[] = "arStyles401", kAlignment[] = "tAlignment", kSample[] = "vStylePrevi",
               kTextColour[] = "vFgCol202", kGroundColour[] = "vBkCol201", kIsClear[] = "bBackNone",
               kPlainFace[] = "cbFace404";

// Each box stands for one bit of the face, and several can be on. kPlainFace is kept apart, since
// it speaks of the face as a whole.
constexpr struct {
  const char* variable;
  uint8_t face;
} kFaces[] = {{"cbFace405", kFaceBold},
              {"cbFace406", kFaceItalic},
              {"cbFace407", kFaceUnderline},
              {"cbFace408", kFaceOutline},
              {"cbFace409", kFaceShadow}};
// Chosen as in the property list of the form editor.
constexpr struct {
  const char* variable;
  PropertyNumber property;
  PropertyChoices texts;
} kObjectChoices[] = {{"tObjApp307", kBorderProperty, kBorderChoices},
                      {"tObjPI306", kLookProperty, kLookChoices}};
// In the order of the texts from kFirstAlignmentText on: item n of the menu is kAlignments[n - 1].
constexpr int16_t kAlignments[] = {kJustOfSystem, kJustLeft, kJustCentre, kJustRight};

// A colour of the menu, which begins with the automatic one.
enum ColourCommand : int32_t { kTextCommand = 1200, kGroundCommand = 1201 };

// Negative colours are automatic ones, which the menu knows as its named colour 1; the others go
// over as RGB.
int32_t MenuColourOf(int32_t colour) {
  return colour < 0 ? static_cast<int32_t>(VColorMenu::kNamedColour | 1)
                    : LongFromRGB(LongToRGB(colour));
}
// The way back. The menu can't tell which automatic colour is meant, so the caller has to give it.
int32_t ColourOfMenu(int32_t value, int32_t automatic) {
  const bool isNamed = static_cast<uint32_t>(value) & VColorMenu::kNamedColour;
  return isNamed ? automatic : RGBToLong(RGBFromLong(value));
}

// A colour menu that fills its area in the dialog and works through a single command. The value of
// that command is the colour, which the page reads in TakeCommand and sets in ShowColour.
class ColourArea final : public VPlugIn {
 public:
  ColourArea(const AreaPlace& place, int32_t command, int32_t colour, MessageTarget* dialog)
      : VPlugIn(place, dialog) {
    CreateCommand(command, VStr<1>());
    auto choices = std::make_shared<VArrayString>();
    // The only named choice, and so the one that MenuColourOf means by number 1.
    choices->AppendString(VText(PView(GetIndexedString(kAutomaticColourText))));
    GetCommand(command)->SetChoices(choices);
    const VRect whole(0, 0, place.rect.right - place.rect.left, place.rect.bottom - place.rect.top);
    new VColorChooser(this, command, &whole);
    SetCommandLong(command, MenuColourOf(colour));
    SetActive(true);
  }
};

// Edits one style element at a time, the one chosen in kKinds. Fill makes the lists, ShowElement
// puts the element into the controls, and Read takes their values back. The two colours go their
// own way, through TakeCommand.
class StylePage final : public WizardPage {
 public:
  explicit StylePage(ADialFormWizard& wizard) : WizardPage(wizard, kTextsPage) {}

  void Fill() override {
    NameChoice kinds;
    for (const StyleElementName& element : ListStyleElements(static_cast<int16_t>(Recipe().kind)))
      kinds.Add(element.name, element.element);
    fElements = kinds.numbers;
    kinds.Select(fElements.empty() ? 0 : 1);
    ShowChoice(fWizard.Dialog(), kKinds, std::move(kinds));

    NameChoice sheets, alignments;
    sheets.Add(GetIndexedString(kNoTextStyleText), 0);
    for (const StyleSheetName& sheet : ListStyleSheets()) sheets.Add(sheet.name, sheet.id);
    fSheets = sheets.numbers;
    ShowChoice(fWizard.Dialog(), kSheet, std::move(sheets));
    for (int16_t i = 0; i < std::ssize(kAlignments); ++i)
      alignments.Add(GetIndexedString(kFirstAlignmentText + i), i);
    ShowChoice(fWizard.Dialog(), kAlignment, std::move(alignments));
    for (const auto& one : kObjectChoices) {
      NameChoice choice;
      // The numbers aren't needed, as the item itself is the value of the property.
      for (const std::string& text : TextsOfChoices(one.texts)) choice.Add(text, 0);
      ShowChoice(fWizard.Dialog(), one.variable, std::move(choice));
    }
    // Comes last, because it selects items in the lists made above.
    ShowElement();
  }

  void Update() override {
    const bool hasElement = !fElements.empty();
    for (const char* variable : {kFont, kSize, kSheet, kAlignment, kIsClear, kPlainFace})
      fWizard.Enable(variable, hasElement);
    for (const auto& face : kFaces) fWizard.Enable(face.variable, hasElement);
    for (const auto& choice : kObjectChoices) fWizard.Enable(choice.variable, hasElement);
    ShowInProportion(fWizard.Dialog(), kSample);
    ShowSample();
  }

  void TakeHit() override {
    // The other controls still hold the values of the element shown before. Reading them now would
    // write those into the one just chosen.
    if (fWizard.IsHit(kKinds)) {
      ShowElement();
      return ShowSample();
    }
    const int16_t number = Element();
    const StyleElement* shown = Recipe().styles.Find(number);
    if (!shown) return;
    StyleElement changed = *shown;
    Read(changed);
    changed.number = number;
    // If Find gave an element with another number, this one has none of its own yet. It gets one
    // only when its look differs, so that a mere hit doesn't cut it off from the other.
    const bool isOwn = shown->number == number;
    if (fWizard.IsHit(kPlainFace)) ShowFaces(shown->face);  // a click may have switched it off
    if (isOwn ? changed == *shown : IsSameLook(changed, *shown)) return;
    if (StyleElement* element = Recipe().styles.Edit(number)) *element = changed;
    // All is shown again, since the change may have taken the element off its style sheet.
    ShowElement();
  }

  VPlugIn* NewArea(PView area, const AreaPlace& place) override {
    const StyleElement* element = Recipe().styles.Find(Element());
    // Without an element the menu begins with the colours of a default one.
    const StyleElement shown = element ? *element : StyleElement();
    if (DialogNameEquals(area, kTextColour))
      return new ColourArea(place, kTextCommand, shown.foreColour, &fWizard);
    if (DialogNameEquals(area, kGroundColour))
      return new ColourArea(place, kGroundCommand, shown.backColour, &fWizard);
    return nullptr;
  }

  void TakeCommand(int32_t command) override {
    VPlugIn* view = fWizard.GetArea(command == kTextCommand ? kTextColour : kGroundColour);
    StyleElement* element = view ? Recipe().styles.Edit(Element()) : nullptr;
    if (!element) return;
    const int32_t value = view->GetCommandLong(command);
    if (command == kTextCommand) {
      element->foreColour = ColourOfMenu(value, kLookForeColour);
    } else {
      element->backColour = ColourOfMenu(value, kLookBackColour);
      // A ground colour shows only behind text that isn't transparent, so choosing one switches
      // that off.
      element->isTransparent = false;
      fWizard.Set(kIsClear, 0);
    }
  }

 private:
  int16_t Element() const { return ChosenNumber(fWizard.Dialog(), kKinds, fElements); }

  static bool IsSameLook(StyleElement a, const StyleElement& b) {
    // The first element is a copy, so its number can be levelled out to compare the rest.
    a.number = b.number;
    return a == b;
  }

  void ShowElement() {
    const StyleElement* element = Recipe().styles.Find(Element());
    if (!element) return;
    int16_t font = element->font, size = element->size;
    uint8_t face = element->face;
    // With a style sheet, its font, size and face count and not those in the element.
    if (element->styleSheet != 0) {
      const SheetFont sheet = GetStyleSheet(element->styleSheet);
      font = sheet.font, size = sheet.size, face = sheet.face;
    }
    Str255 name;
    GetFontName(font, name);
    ShowCombo(fWizard.Dialog(), kFont, PView(name), InstalledFontNames());
    ShowCombo(fWizard.Dialog(), kSize, std::to_string(size), FontSizeNames());
    ShowFaces(face);
    // Items count from 1. A sheet that isn't in the list shows as item 1, which is no style.
    const auto sheet = std::ranges::find(fSheets, element->styleSheet);
    fWizard.Set(kSheet, sheet == fSheets.end() ? 1 : int32_t(sheet - fSheets.begin()) + 1);
    const auto* alignment = std::ranges::find(kAlignments, element->alignment);
    fWizard.Set(kAlignment,
                alignment == std::end(kAlignments) ? 1 : int32_t(alignment - kAlignments) + 1);
    fWizard.Set(kIsClear, element->isTransparent);
    // The properties work on objects, so a passing text object has to carry the look of the
    // element.
    const StaticTextObject object = ObjectLike(*element);
    for (const auto& one : kObjectChoices)
      if (const auto value = FindObjectProperty(one.property)->get(object, {}))
        fWizard.Set(one.variable, std::get<int32_t>(*value));
    ShowColour(kTextColour, kTextCommand, element->foreColour);
    ShowColour(kGroundColour, kGroundCommand, element->backColour);
  }

  static StaticTextObject ObjectLike(const StyleElement& element) {
    StaticTextObject object;
    ApplyStyleElement(object, &element);
    return object;
  }

  void ShowFaces(uint8_t face) {
    fWizard.Set(kPlainFace, face == kFacePlain);
    for (const auto& one : kFaces) fWizard.Set(one.variable, (face & one.face) != 0);
  }

  void ShowColour(const char* area, int32_t command, int32_t colour) {
    // While there is no area there is nothing to set; NewArea gives it the colour of the element
    // when it is made.
    if (VPlugIn* view = fWizard.GetArea(area)) view->SetCommandLong(command, MenuColourOf(colour));
  }

  void ShowSample() {
    SetDialogPictureVariable(fWizard.Dialog(), kSample,
                             DrawStylePreview(Recipe().styles, Element(), fWizard.FormTable()));
  }

  // A style of the database gives way to a font, size or face of its own.
  void Read(StyleElement& element) {
    const int32_t alignment = GetDialogNumVariable(fWizard.Dialog(), kAlignment);
    if (alignment >= 1 && alignment <= std::ssize(kAlignments))
      element.alignment = kAlignments[alignment - 1];
    element.isTransparent = fWizard.IsOn(kIsClear);
    // The choices are set on an object that begins with the element's look, and the result is
    // taken from it. Item 0, where nothing is chosen, leaves the property as it was.
    StaticTextObject object = ObjectLike(element);
    for (const auto& one : kObjectChoices)
      if (const int32_t choice = GetDialogNumVariable(fWizard.Dialog(), one.variable); choice > 0)
        FindObjectProperty(one.property)->set(object, choice, {});
    element.look = object.look;
    element.border = object.lookVariant;
    // The font controls still show the former style. Going on would take them for a change and
    // drop the sheet just chosen.
    if (fWizard.IsHit(kSheet)) {
      element.styleSheet = ChosenNumber(fWizard.Dialog(), kSheet, fSheets);
      return;
    }
    // The comparison needs the font as it was shown, which is that of the sheet if there is one.
    SheetFont before{element.font, element.size, element.face};
    if (element.styleSheet != 0) before = GetStyleSheet(element.styleSheet);
    SheetFont now = before;
    // An unknown font name leaves the font as it was.
    if (int16_t font = 0; FindFont(TextOfCombo(fWizard.Dialog(), kFont), font)) now.font = font;
    now.size = SizeIn(TextOfCombo(fWizard.Dialog(), kSize), before.size);
    for (const auto& one : kFaces)
      now.face = static_cast<uint8_t>((now.face & ~one.face) |
                                      (fWizard.IsOn(one.variable) ? one.face : 0));
    if (fWizard.IsHit(kPlainFace)) now.face = kFacePlain;
    if (now.font == before.font && now.size == before.size && now.face == before.face) return;
    // All three are written, not just the one that changed. If only bold is ticked on a sheet with
    // 12 points, the element keeps the sheet's font and its 12 points as its own.
    element.styleSheet = 0;
    element.font = now.font, element.size = now.size, element.face = now.face;
  }

  static bool FindFont(const std::string& name, int16_t& font) {
    constexpr int16_t kUnknown = -1;
    font = FMGetFontFamilyFromName(PStr<255>(name));
    return font != kUnknown;
  }
  // Takes the digits at the beginning, so "12 pt" gives 12. Text that begins otherwise, or a size
  // outside 6 to 127 such as 200, gives the former size.
  static int16_t SizeIn(const std::string& text, int16_t otherwise) {
    constexpr int kSmallest = 6, kLargest = 127;
    int size = 0;
    std::from_chars(text.data(), text.data() + text.size(), size);
    return size >= kSmallest && size <= kLargest ? static_cast<int16_t>(size) : otherwise;
  }

  std::vector<int16_t> fElements, fSheets;
};

}  // namespace

std::unique_ptr<WizardPage> NewStylePage(ADialFormWizard& wizard) {
  return std::make_unique<StylePage>(wizard);
}

}  // namespace zv
