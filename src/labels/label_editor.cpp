/*
 * Runs the dialog in which a user designs the labels of one table, and returns whether to print
 * them. RunLabelEditor moves the label into a LabelEditor, whose fDesign is shared with the
 * canvas, the page preview and the tool bar. Hits and dialog events read the controls into the
 * label through TakeControls; Show writes the label back to the controls. StWork counts nested
 * work, so that showing waits for the outermost one. At the end gLabels gets the label with a
 * state telling whether it changed.
 */
#include "labels/label_editor.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/structure/chooser_lists.h"
#include "data/structure/chooser_names.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/form_events.h"
#include "forms/runtime/userenv/table_designs.h"
#include "labels/document_methods.h"
#include "labels/label_canvas.h"
#include "labels/label_document.h"
#include "labels/label_drawing.h"
#include "labels/label_form.h"
#include "labels/label_tools.h"
#include "labels/label_values.h"
#include "labels/page_preview.h"
#include "lang/values/array_value.h"
#include "net/link/unsaved_work.h"
#include "platform/base/bytes.h"
#include "platform/draw/font_families.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/labels/labels.h"
#include "shell/dialog_class.h"
#include "shell/dialog_rows.h"
#include "shell/printing/print_job.h"
#include "shell/save_question.h"
#include "shell/user_documents.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/name_list.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/views/lists/list_view.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr char kFields[] = "hl_FilesFields", kCanvas[] = "ext_EtikArea",
               kSheet[] = "ext_LabelArea1", kTools[] = "bg_Tool", kText[] = "v_Static_Text",
               kFont[] = "dd_FontName", kSize[] = "dd_FontSize", kFormat[] = "dd_FormatStr",
               kAlignment[] = "dd_FontJust", kForms[] = "dd_LayoutLab", kMethods[] = "dd_Proc2Run",
               kUnits[] = "dd_Unit_Grid", kSheets[] = "dd_StandardCode", kCopies[] = "dd_Lab_Recs",
               kFits[] = "b_AutoResize", kPlain[] = "chk_Plain", kPages[] = "tab_Label_Pages",
               kOpens[] = "b_LabelsLoad";

const DialogRow<LabelLook> kStyles[] = {BitRow("chk_Bold", &LabelLook::textStyle, 1),
                                        BitRow("chk_Italic", &LabelLook::textStyle, 2),
                                        BitRow("chk_Underline", &LabelLook::textStyle, 4),
                                        BitRow("chk_Outline", &LabelLook::textStyle, 8),
                                        BitRow("chk_Shadow", &LabelLook::textStyle, 16)};

// In the order of the menu.
constexpr int16_t kAlignments[] = {2, 0, 1, -1};

// Without a path the user chooses it.
UserDocument DocumentOf(LabelDesign& design, PView path = {}) {
  // The version is a pointer into the design, so the design has to outlive the returned value.
  return {.type = kLabelDocumentType,
          .readError = 71,
          .writeError = 72,
          .path = path,
          .version = &design.documentVersion};
}

// A length in the unit that the user has chosen.
template <class Member>
DialogRow<Label> LengthRow(const char* variable, Member member) {
  // The label holds whole points whatever the unit. The unit is looked up at each call, so after a
  // change of unit the same length shows as another number: 72 points are 25.4 in millimetres and
  // 1 in inches.
  return {.variable = variable,
          .get = [=](Label& label) { return PointsToLabelUnit(member(label), label.unit); },
          .set = [=](Label& label,
                     double length) { member(label) = LabelUnitToPoints(length, label.unit); },
          .isReal = true,
          .range = {0, kAnyNumber.most}};
}
// TakeSheet reads these before kChoices, because both the unit and the meaning of two entries
// depend on values that kChoices changes.
const DialogRow<Label> kEntries[] = {
    LengthRow(
        "v_Margin_Top", [](Label& label) -> auto& { return label.margins.top; }),
    LengthRow(
        "v_Margin_Left", [](Label& label) -> auto& { return label.margins.left; }),
    LengthRow(
        "v_Margin_Right", [](Label& label) -> auto& {
          // One entry serves two members: the right margin when sizes follow from the margins,
          // otherwise the width of a label. ShowSheet changes the caption to match.
          return label.sizesByMargins ? label.margins.right : label.width;
        }),
    LengthRow(
        "v_Margin_Bottom", [](Label& label) -> auto& {
          return label.sizesByMargins ? label.margins.bottom : label.height;
        }),
    LengthRow(
        "v_Gap_H", [](Label& label) -> auto& { return label.horizontalGap; }),
    LengthRow(
        "v_Gap_V", [](Label& label) -> auto& { return label.verticalGap; }),
    NumberRow("v_Lab_Accross", &Label::across, {1, Label::kMostInRow}),
    NumberRow("v_Lab_Down", &Label::down, {1, Label::kMostInRow}),
    NumberRow(kCopies, &Label::labelsPerRecord, {1, INT16_MAX})};
// Two rows on the same member form a pair of radio buttons, one for false and one for true.
const DialogRow<Label> kChoices[] = {RadioRow("jrb_LabSize", &Label::sizesByMargins, false),
                                     RadioRow("jrb_PageSize", &Label::sizesByMargins, true),
                                     RadioRow("frb_FillH", &Label::fillsDown, false),
                                     RadioRow("frb_FillV", &Label::fillsDown, true),
                                     RadioRow("crb_RunRecord", &Label::runsPerLabel, false),
                                     RadioRow("crb_RunLab", &Label::runsPerLabel, true),
                                     NumberRow(kUnits, &Label::unit, {1, 4})};

// 'EtiZ': a sheet that can be bought.
struct StandardSheet {
  // Lengths are in points, as in Label, since UseStandardSheet copies them without converting.
  int16_t id = 0, down = 0, across = 0, width = 0, height = 0, left = 0, top = 0, horizontalGap = 0,
          verticalGap = 0;
  PStr<63> name;
};

// Resources are counted from 1. One that can't be loaded or is too short is left out, so a
// position in the result says nothing about the resource's index.
std::vector<StandardSheet> LoadStandardSheets() {
  constexpr ResType kType = "EtiZ"_4;
  std::vector<StandardSheet> sheets;
  for (int16_t i = 1; i <= CountResources(kType); ++i) {
    const Handle stored = GetIndResource(kType, i);
    if (!stored) continue;
    ByteReader bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
    StandardSheet sheet;
    Str255 name;
    ResType type;
    GetResInfo(stored, &sheet.id, &type, name);
    // The order of this list is the stored layout: eight 16-bit numbers, followed by the name as a
    // Pascal string. The number of the sheet isn't in the data but comes from the resource itself.
    for (int16_t* number : {&sheet.down, &sheet.across, &sheet.width, &sheet.height, &sheet.left,
                            &sheet.top, &sheet.horizontalGap, &sheet.verticalGap})
      *number = bytes.S16();
    sheet.name = bytes.PString();
    // Checked once after all reads, which is enough because a half-filled sheet is simply dropped.
    if (bytes.Ok()) sheets.push_back(sheet);
  }
  // The menu follows this order, and choices are turned into positions in this vector, so it must
  // not change once the menu is made.
  std::ranges::sort(sheets, {}, &StandardSheet::id);
  return sheets;
}

class LabelEditor final : public ADialZv {
 public:
  // The label is moved out of the caller's variable, which has no usable content until TakeLabel
  // gives it back. The callback shows a change at once if no work is going on; otherwise it leaves
  // a mark for the end of that work.
  LabelEditor(int16_t table, Label& label)
      : ADialZv("Labels_Editor"), fTable(table), fDesign(table, std::move(label)) {
    constexpr int16_t kResizableDialog = 5;
    SetWindowType(kResizableDialog);
    fSaved = WriteLabelDocument(fDesign.label);
    fDesign.changed = [this] {
      fIsStale = true;
      if (fDepth == 0) const StWork work(*this);
    };
  }

  // Leaves the design without its label, so GetChanged and GetState have to be called before this.
  Label TakeLabel() { return std::move(fDesign.label); }
  // Compares the written forms, so a change that was undone counts as none. Empty means unchanged;
  // otherwise the result is the whole label, not the difference.
  std::string GetChanged() const {
    std::string now = WriteLabelDocument(fDesign.label);
    return now == fSaved ? std::string() : now;
  }
  // A label with a document counts as stored there even if it differs, because MayLeaveDocument
  // has asked about the difference before the dialog could end.
  DesignState GetState() const {
    // Or he didn't want it there.
    if (!fDesign.documentPath.IsEmpty()) return DesignState::kInDocument;
    return GetChanged().empty() ? DesignState::kAsBefore : DesignState::kChanged;
  }

 private:
  void BeforeOpen() override;
  void InitObjects() override;
  VPlugIn* NewAreaObject(const VString& area, const AreaPlace& place) override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

  // While it lives the label may change several times; all of it shows at the end.
  class StWork {
   public:
    explicit StWork(LabelEditor& editor) : fEditor(editor) { ++fEditor.fDepth; }
    ~StWork() {
      // Shows while the depth is still 1. Events that setting the objects causes then meet a depth
      // above 0, and HandleDialogEvent ignores them instead of taking half-shown controls as the
      // user's input.
      if (fEditor.fDepth == 1 && fEditor.fIsStale) fEditor.Show();
      --fEditor.fDepth;
    }
    StWork(const StWork&) = delete;
    StWork& operator=(const StWork&) = delete;

   private:
    LabelEditor& fEditor;
  };

  // What objects show of the label, and what the user has changed there.
  void Show();
  void ShowLook();
  void ShowSheet();
  void TakeControls(PView chosen = {});
  bool TakeLook(PView chosen);
  bool TakeSheet();
  void FitIfWanted();

  // Either elements or a form will do; without both there is nothing to print.
  bool HasContent() const {
    return !fDesign.label.elements.empty() || fDesign.label.layoutForm != Label::kNoForm;
  }

  void FillChoices();
  void DefineChoice(const char* name, const std::vector<std::string>& texts, PView entered = {});
  // A menu whose choice 1 means none, so names[0] is choice 2. ShowName and ChosenName both rely
  // on this shift.
  struct NameChoice {
    const char* object;
    TextId none;  // the first choice
    std::vector<std::string> names = {};
  };
  void DefineNames(const NameChoice& choice);
  void ShowName(NameChoice& choice, PView name);
  std::string_view ChosenName(const NameChoice& choice);
  void UseStandardSheet(int32_t choice);
  void ChangeCount(int16_t& count, int step);
  void SetUpPage(bool turns, bool isLandscape);
  void Open();
  void TellUnrelatedFields() const;
  bool Save(bool asksForPlace);
  bool MayLeaveDocument();
  void FocusArea();
  bool MayEnd(bool prints);
  void UseDefaultLook();
  void AddSelectedField();
  std::optional<LabelFieldRef> SelectedField();
  // The cast relies on NewAreaObject making a LabelCanvas under this name. Callers test for null
  // before they use it.
  LabelCanvas* Canvas() { return static_cast<LabelCanvas*>(GetArea(kCanvas)); }

  const int16_t fTable;
  LabelDesign fDesign;
  std::string fSaved;         // as it is in its document, or as it began
  // Set by HandleDialogEvent when Return changed an entry, and cleared by the next HandleHit,
  // which then keeps the dialog open.
  bool fReturnTakes = false;  // what was typed, and doesn't print yet
  // The dialog variable refers to this list by address, so the list has to stay where it is while
  // the dialog lives.
  const std::unique_ptr<HList> fFieldList = std::make_unique<HList>();
  const std::vector<StandardSheet> fStandardSheets = LoadStandardSheets();
  std::vector<std::string> fFonts;
  NameChoice fForms{kForms, kNoFormCaptionText}, fMethods{kMethods, kNoMethodCaptionText};
  // True from the start, so that the first work to end shows the whole label.
  bool fIsStale = true;  // the objects show what was before
  // How many StWork objects live now.
  int fDepth = 0;
};

// --- Choices ---

void LabelEditor::BeforeOpen() {
  BuildTableFieldList(GetTable(fTable), FieldListKind::kRelatedFields,
                      kWithoutSubtables | kWithoutBlobs | kByTitles, *fFieldList);
  // Hands over a reference; the editor remains the owner of the list.
  SetDialogNumVariable(Context(), kFields, AddrToRef(fFieldList.get()));
  FillChoices();
}

// Element 0 holds the text that is entered, and the choices follow from 1. That way a combo box
// can show a value that isn't among its choices.
void LabelEditor::DefineChoice(const char* name, const std::vector<std::string>& texts,
                               PView entered) {
  OwnedValue value;
  InitTextArrayValue(value);
  for (const std::string& text : texts) AppendTextArrayElement(value, text);
  SetTextArrayElement(value, 0, entered);
  DefineDialogVariable(Context(), name, std::move(value), true);
}

void LabelEditor::DefineNames(const NameChoice& choice) {
  std::vector<std::string> texts{TextOf(choice.none)};
  texts.insert(texts.end(), choice.names.begin(), choice.names.end());
  DefineChoice(choice.object, texts);
}

// What the label names is among them, also when this user couldn't choose it.
void LabelEditor::ShowName(NameChoice& choice, PView name) {
  // An empty name is choice 1 and needs no entry. With the names A and B, B is at position 1 and
  // becomes choice 3; an unknown C is appended first, the menu is made again, and C becomes choice
  // 4.
  const bool isKnown = name.empty() || std::ranges::count(choice.names, name) > 0;
  if (!isKnown) {
    choice.names.emplace_back(name);
    DefineNames(choice);
  }
  const auto found = std::ranges::find(choice.names, name);
  SetDialogNumVariable(Context(), choice.object,
                       name.empty() ? 1 : static_cast<int32_t>(found - choice.names.begin()) + 2);
}

// Empty for choice 1 and for numbers outside the menu. The view points into choice.names, so it
// must be used before ShowName appends a name there.
std::string_view LabelEditor::ChosenName(const NameChoice& choice) {
  const int32_t number = GetDialogNumVariable(Context(), choice.object);
  const bool isNamed = number >= 2 && number - 2 < std::ssize(choice.names);
  return isNamed ? std::string_view(choice.names[size_t(number - 2)]) : std::string_view();
}

void LabelEditor::FillChoices() {
  for (const FontFamily& family : FontFamilies())
    if (!family.name.starts_with('%') && !family.name.starts_with('.'))
      fFonts.push_back(family.name);
  DefineChoice(kFont, fFonts);

  const TableDefinition table = GetTable(fTable);
  for (int16_t i = 1; i <= table.FormCount(); ++i) {
    const FormRecord& form = table.Form(i);
    // Leaves out what this user may not choose. A label that already names such a form still gets
    // it into the menu through ShowName.
    if (form.IsHidden() || !UserBelongsToGroup(form.accessGroup)) continue;
    fForms.names.emplace_back(form.name.View());
  }
  DefineNames(fForms);

  const std::span<const MethodRecord> methods = ProjectMethods();
  // Asking for groups may yield.
  for (const MethodRecord& method : std::vector(methods.begin(), methods.end()))
    if (!method.IsHidden() && UserBelongsToGroup(method.ownerGroup))
      fMethods.names.emplace_back(method.name.View());
  // Methods are sorted by name, while the forms stay in the order of the table.
  std::ranges::sort(fMethods.names);
  DefineNames(fMethods);

  // The caption for no sheet takes choice 1, so fStandardSheets[0] is choice 2, as
  // UseStandardSheet and ShowSheet expect.
  std::vector<std::string> sheets{TextOf(kNoSheetCaptionText)};
  for (const StandardSheet& sheet : fStandardSheets) sheets.emplace_back(sheet.name.View());
  DefineChoice(kSheets, sheets);
}

void LabelEditor::InitObjects() {
  const PStr<31> name = GetTableDisplayName(GetTable(fTable));
  SetWTitle(Context().form->GetWindow(),
            PStr<255>(TextOf(kLabelsForText) + std::string(name.View())));
  // Does nothing itself: its end calls Show for the first time, because fIsStale starts out true.
  const StWork work(*this);
}

// The areas get a reference to the same fDesign, so they work on the label itself and not on
// copies. The canvas also gets a function that turns an object into a field; for objects other
// than the field list it yields none. Names not handled here go to NewLookChooser.
VPlugIn* LabelEditor::NewAreaObject(const VString& area, const AreaPlace& place) {
  const std::string name{std::string_view(ByteView(area))};
  if (DialogNameEquals(name, kCanvas))
    return new LabelCanvas(place, fDesign, [this](PView object) {
      return DialogNameEquals(object, kFields) ? SelectedField() : std::nullopt;
    });
  if (DialogNameEquals(name, kSheet)) return new PagePreview(place, fDesign);
  if (DialogNameEquals(name, kTools)) return new LabelToolBar(place, fDesign, this);
  return NewLookChooser(name, place, fDesign, this);
}

// --- Showing ---

void LabelEditor::Show() {
  // Cleared before the work, not after, so that a change reported while showing leaves its mark
  // for the next time.
  fIsStale = false;
  // Work can end before the form is there or after it has ended, and then there are no objects to
  // show anything in.
  if (!Context().form || Context().form->HasEnded()) return;
  BeginDialogUpdate(Context());
  ShowLook();
  ShowSheet();
  if (LabelCanvas* canvas = Canvas()) canvas->LabelChanged();
  if (VPlugIn* sheet = GetArea(kSheet)) static_cast<PagePreview*>(sheet)->LabelChanged();
  if (VPlugIn* tools = GetArea(kTools)) static_cast<LabelToolBar*>(tools)->ShowTool();
  EndDialogUpdate(Context());
}

// Of the element that is selected, if it is the only one; new ones get it, too.
void LabelEditor::ShowLook() {
  // Starts with what the dialog shows now, which remains if no single element is selected or if it
  // is a shape.
  PStr<41> format = GetDialogTextVariable(Context(), kFormat).View();
  if (const LabelElement* element = GetSelectedElement(fDesign.label)) {
    LabelLook& look = fDesign.look;
    const LabelLook before = look;
    // Takes over the look of the element, including its text properties. For a shape these are put
    // back below, so that selecting a line between two texts doesn't lose the font for the next
    // text.
    look = *element;
    if (element->HasText()) {
      format = element->format;
    } else {  // shapes have no text
      look.fontName = before.fontName;
      look.fontSize = before.fontSize;
      look.textStyle = before.textStyle;
      look.justification = before.justification;
    }
    // Changes the look for new elements, not the field itself: a field without a line would
    // otherwise make the next element start with thickness 0.
    if (element->kind == LabelKind::kFields && look.lineThickness == 0) look.lineThickness = 1;
  }
  const LabelLook& look = fDesign.look;
  const auto font = std::ranges::find(fFonts, look.fontName.View());
  // A font that isn't installed gives 0, which TakeLook doesn't count as a choice, so the label
  // keeps the name of its font.
  SetDialogNumVariable(Context(), kFont,
                       font == fFonts.end() ? 0 : static_cast<int32_t>(font - fFonts.begin()) + 1);
  std::vector<std::string> sizes;
  const std::string points = TextOf(kPointsText);
  const auto sizeText = [&](int size) { return std::to_string(size) + " " + points; };
  for (const int size : {8, 9, 10, 11, 12, 14, 16, 18, 24, 30, 36, 48, 72})
    sizes.push_back(sizeText(size));
  // The present size goes in as entered text, so 13 is shown although the list goes from 12 to 14.
  DefineChoice(kSize, sizes, sizeText(look.fontSize));
  ShowRows(Context(), kStyles, fDesign.look);
  SetDialogNumVariable(Context(), kPlain, look.textStyle == 0);
  const auto alignment = std::ranges::find(kAlignments, look.justification);
  // An alignment that isn't in the table shows as choice 1. TakeLook allows for this, so merely
  // showing it doesn't change the label.
  SetDialogNumVariable(Context(), kAlignment,
                       alignment == std::end(kAlignments)
                           ? 1
                           : static_cast<int32_t>(alignment - std::begin(kAlignments)) + 1);
  std::vector<std::string> formats;
  // The list of formats ends at the first empty string.
  for (int16_t i = 1; !GetIndexedString(kLabelFormatTexts[i]).IsEmpty(); ++i)
    formats.emplace_back(GetIndexedString(kLabelFormatTexts[i]).View());
  DefineChoice(kFormat, formats, format);
  ShowLookChoosers(*this, fDesign.look);
}

void LabelEditor::ShowSheet() {
  Label& label = fDesign.label;
  ShowRows(Context(), kEntries, label);
  ShowRows(Context(), kChoices, label);
  SetDialogNumVariable(Context(), "drb_Vertical", !label.IsLandscape());
  SetDialogNumVariable(Context(), "drb_Horizontal", label.IsLandscape());
  SetDialogTextVariable(
      Context(), "txt_Margin_Right",
      GetIndexedString(label.sizesByMargins ? kRightCaptionText : kWidthCaptionText));
  SetDialogTextVariable(
      Context(), "txt_Margin_Bottom",
      GetIndexedString(label.sizesByMargins ? kBottomCaptionText : kHeightCaptionText));
  // Tried on a copy: if fitting would alter the width or the height, the label doesn't fill its
  // paper, and the check box mustn't claim that it does.
  Label fitted = label;
  FitLabelToPaper(fitted);
  const bool fillsPaper = fitted.width == label.width && fitted.height == label.height;
  if (!fillsPaper) SetDialogNumVariable(Context(), kFits, 0);  // as after Undo
  EnableObject(kFits, !label.sizesByMargins);
  EnableObject("b_LabelsPrint", HasContent());
  ShowName(fForms, label.PrintsForm() ? PView(label.layoutFormName) : PView());
  ShowName(fMethods, label.methodName);
  // The label doesn't record which sheet was chosen; it is recognised by its eight numbers.
  // Changing one of them by a single point makes the menu show no sheet. If two sheets are alike,
  // the one with the lower id is shown.
  const auto isThis = [&](const StandardSheet& sheet) {
    return sheet.down == label.down && sheet.across == label.across && sheet.width == label.width &&
           sheet.height == label.height && sheet.left == label.margins.left &&
           sheet.top == label.margins.top && sheet.horizontalGap == label.horizontalGap &&
           sheet.verticalGap == label.verticalGap;
  };
  const auto sheet = std::ranges::find_if(fStandardSheets, isThis);
  SetDialogNumVariable(Context(), kSheets,
                       sheet == fStandardSheets.end()
                           ? 1
                           : static_cast<int32_t>(sheet - fStandardSheets.begin()) + 2);
}

// --- What the user changes ---

// What the user has just chosen counts for all that is selected, also when the dialog showed it
// already.
void LabelEditor::TakeControls(PView chosen) {
  // Look and sheet are reported separately, each only if it has changed. Without an argument no
  // object counts as just chosen, and only differences are taken.
  if (TakeLook(chosen)) fDesign.Changed(LabelChange::kLook);
  if (TakeSheet()) fDesign.Changed(LabelChange::kSheet);
}

// Compares each control with fDesign.look, the look shown last, and applies the properties that
// differ. The object in chosen is applied even if it is equal, which matters when several elements
// with different looks are selected.
bool LabelEditor::TakeLook(PView chosen) {
  LabelLook& look = fDesign.look;
  Label& label = fDesign.label;
  bool hasChanged = false;
  const auto isChosen = [&](const char* object) { return DialogNameEquals(chosen, object); };
  // Marks the dialog as stale even if no element changed, because the look itself may have, or the
  // entry may need its proper text again.
  const auto apply = [&](LabelProperty property) {
    hasChanged |= ApplyLabelLook(label, look, property);
    fIsStale = true;
  };
  const int32_t font = GetDialogNumVariable(Context(), kFont);
  const bool isFont = font >= 1 && font <= std::ssize(fFonts);
  if (isFont && (fFonts[size_t(font - 1)] != look.fontName.View() || isChosen(kFont))) {
    look.fontName = fFonts[size_t(font - 1)];
    apply(LabelProperty::kFontName);
  }
  constexpr int32_t kLargest = 500;
  // Reads the number from a text such as the size followed by the word for points. Values below 1
  // are ignored, and 900 becomes 500, which also keeps the cast to 16 bits in range.
  const int32_t size = PStringToLong(GetDialogTextVariable(Context(), kSize));
  if ((size != look.fontSize || isChosen(kSize)) && size >= 1) {
    look.fontSize = static_cast<int16_t>(std::min(size, kLargest));
    apply(LabelProperty::kFontSize);
  }
  // The style boxes are read into a copy, so that they can be compared with the look as it was.
  LabelLook chosenLook = look;
  TakeRows(Context(), kStyles, chosenLook);
  uint8_t face = chosenLook.textStyle;
  const bool wantsPlain = GetDialogNumVariable(Context(), kPlain) != 0;
  // Plain counts only if the style boxes are as before. Bold text has style 1: checking Plain
  // leaves face at 1, so it becomes 0. Checking Italic on plain text gives face 2 while Plain is
  // still on, and Italic wins.
  if (wantsPlain && look.textStyle != 0 && face == look.textStyle) face = 0;
  // Plain has to be on exactly when no style is. If the two disagree, as after switching Plain off
  // without choosing a style, Show sets the box right.
  if (wantsPlain != (face == 0)) fIsStale = true;
  if (face != look.textStyle) {
    look.textStyle = face;
    apply(LabelProperty::kStyle);
  }
  const int32_t choice = GetDialogNumVariable(Context(), kAlignment);
  // A menu without a choice gives 0, which the clamp turns into the first alignment, so the index
  // stays within the table.
  const int16_t alignment = kAlignments[std::clamp(choice, 1, int32_t{std::size(kAlignments)}) - 1];
  const bool isKnown = std::ranges::find(kAlignments, look.justification) != std::end(kAlignments);
  // An unknown alignment is shown as choice 1, so a 1 there isn't proof that the user chose it. It
  // is replaced only by a choice above 1 or if the menu was just used.
  const bool isOther = alignment != look.justification && (isKnown || choice > 1);
  if (isOther || isChosen(kAlignment)) {
    look.justification = alignment;
    apply(LabelProperty::kJustification);
  }
  const PStr<41> format = GetDialogTextVariable(Context(), kFormat).View();
  // Without a single selected element the format on show belongs to nothing, so it is applied only
  // if it was just chosen.
  if (GetSelectedElement(label) || isChosen(kFormat)) hasChanged |= ApplyLabelFormat(label, format);
  return hasChanged;
}

bool LabelEditor::TakeSheet() {
  Label& label = fDesign.label;
  // Entries come first, while the label still has the unit they were typed in. If 25.4 is shown in
  // millimetres and the user changes to inches, taking the unit first would read it as 25.4
  // inches, 1829 points instead of 72.
  const bool isEntered = TakeRows(Context(), kEntries, label);
  // The call stands before the || so that the choices are taken even when an entry has changed
  // already.
  bool hasChanged = TakeRows(Context(), kChoices, label) || isEntered;
  const std::string_view form = ChosenName(fForms), method = ChosenName(fMethods);
  // Compared with what ShowSheet put there: a label that doesn't print a form counts as having an
  // empty name.
  if (form != (label.PrintsForm() ? label.layoutFormName.View() : std::string_view())) {
    label.layoutFormName = form;
    // One that is gone has no number any more, but the label still names it.
    label.layoutForm = form.empty()
                           ? Label::kNoForm
                           : std::max(FindTableFormByName(GetTable(fTable), form), int16_t{1});
    hasChanged = true;
  }
  if (method != label.methodName.View()) {
    label.methodName = method;
    hasChanged = true;
  }
  if (hasChanged) FitIfWanted();
  // Runs even without a change, so that whatever the rows took is put right before it is used.
  label.Mend();
  return hasChanged;
}

void LabelEditor::FitIfWanted() {
  Label& label = fDesign.label;
  // When sizes follow from the margins, they must be worked out anew after each change. Otherwise
  // the user's sizes stay unless the check box asks for fitting.
  if (label.sizesByMargins || GetDialogNumVariable(Context(), kFits)) FitLabelToPaper(label);
  label.Mend();
}

void LabelEditor::UseStandardSheet(int32_t choice) {
  // Choice 1 is the caption for no sheet and leaves the label as it is.
  if (choice < 2 || choice - 2 >= std::ssize(fStandardSheets)) return;
  const StandardSheet& sheet = fStandardSheets[size_t(choice - 2)];
  Label& label = fDesign.label;
  // The sheet gives the size of its labels, so the size mustn't follow from the margins.
  label.sizesByMargins = false;
  label.down = sheet.down;
  label.across = sheet.across;
  label.width = sheet.width;
  label.height = sheet.height;
  label.margins.left = sheet.left;
  label.margins.top = sheet.top;
  label.horizontalGap = sheet.horizontalGap;
  label.verticalGap = sheet.verticalGap;
  label.firstLabel = 1;
  label.Mend();
  // With the box still on, the next FitIfWanted would overwrite the sheet's width and height.
  SetDialogNumVariable(Context(), kFits, 0);
  fDesign.Changed(LabelChange::kSheet);
}

// The count is a reference into the label. A step out of the range from 1 to kMostInRow beeps and
// changes nothing.
void LabelEditor::ChangeCount(int16_t& count, int step) {
  if (count + step < 1 || count + step > Label::kMostInRow) return VSystem::Beep();
  count = static_cast<int16_t>(count + step);
  FitIfWanted();
  fDesign.Changed(LabelChange::kSheet);
}

// The paper lies as the user says, or as he chooses in the dialog of the printing system.
void LabelEditor::SetUpPage(bool turns, bool isLandscape) {
  Label& label = fDesign.label;
  // Works on a copy, so that cancelling the dialog or a failure to begin leaves the label's own
  // record alone.
  PrintRecord record = *label.printRecord;
  if (turns) {
    PMSetOrientation(record.Format(), isLandscape ? kPMLandscape : kPMPortrait);
  } else {
    // With the Option key the dialog starts from a fresh record instead of the label's settings.
    if (IsOptionKeyDown()) record = PrintRecord();
    if (BeginPrintJob() != 0) return;
    const bool isAccepted = PageSetupDialog(record);
    EndPrintJob();
    if (!isAccepted) return;
  }
  label.SetPrintRecord(record);
  // Another paper or direction changes the room there is, so fitted labels need their size again.
  FitIfWanted();
  fDesign.Changed(LabelChange::kSheet);
}

// --- Documents ---

void LabelEditor::Open() {
  // Asks about the present document first, since reading replaces the label.
  if (!MayLeaveDocument()) return;
  const auto take = [this](std::string_view bytes) {
    return ReadLabelDocument(bytes, fDesign.label) == 0;
  };
  if (!ReadUserDocument(DocumentOf(fDesign), take, &fDesign.documentPath)) return;
  const int16_t form = FindFormOfLabel(fDesign.label, fTable);
  if (form != 0) fDesign.label.layoutFormName = PView(GetTable(fTable).Form(form).name);
  NoteMethodOfDocument(fDesign.label);
  // Taken after the form's name and the method have been dealt with, so that these adjustments
  // don't count as changes by the user.
  fSaved = WriteLabelDocument(fDesign.label);
  fDesign.Changed(LabelChange::kOpen);
  if (form == 0 && fDesign.label.PrintsForm()) TellMissingForm(fDesign.label);
  TellUnrelatedFields();
}

// The label may have been made for another table. A method can load what it needs.
void LabelEditor::TellUnrelatedFields() const {
  // With a method the fields may be filled after all, so no warning is given.
  if (!fDesign.label.methodName.IsEmpty()) return;
  std::string names;
  for (const LabelElement& element : fDesign.label.elements) {
    for (const LabelFieldRef& field : element.fields) {
      if (!IsLabelField(field) || IsRelatedLabelField(field, fTable)) continue;
      const std::string name = NameLabelFields({{field.table, field.field}});
      if (names.find(name) == names.npos) AddName(names, name);
    }
  }
  if (names.empty()) return;
  Alert(FormatIndexedString(kLabelFieldsStayEmptyText,
                            {PView(GetTableDisplayName(GetTable(fTable))), PView(names)}));
}

bool LabelEditor::Save(bool asksForPlace) {
  // An empty path makes the user choose the place; this also happens if the label has no document
  // yet.
  const PStr<255> path = asksForPlace ? PStr<255>() : fDesign.documentPath;
  PStr<63> name = fDesign.label.documentName.View();
  const std::string bytes = WriteLabelDocument(fDesign.label);
  if (bytes.empty()) return VSystem::Beep(), false;
  if (!WriteUserDocument(DocumentOf(fDesign, path), name, bytes, &fDesign.documentPath))
    return false;
  // The name is worked on as a copy and reaches the label only once writing has succeeded.
  fDesign.label.documentName = name.View();
  // Written again because the name of the document has just been set in the label; GetChanged
  // compares with this text.
  fSaved = WriteLabelDocument(fDesign.label);
  return true;
}

// Labels of a document are stored there, if the user wants that, however he leaves.
bool LabelEditor::MayLeaveDocument() {
  // Without a document there is no question here; RunLabelEditor gives such a label to gLabels.
  // With one, leaving is refused if the user gives neither answer or if saving fails.
  if (fDesign.documentPath.IsEmpty() || GetChanged().empty()) return true;
  const SaveAnswer answer = AskSaveRecord(Context().form->GetWindow(), "Labels_Save");
  return answer == SaveAnswer::kDontSave || (answer == SaveAnswer::kSave && Save(false));
}

// --- Fields ---

std::optional<LabelFieldRef> LabelEditor::SelectedField() {
  const HListItem* item = HListGetSelectedItem(*fFieldList);
  // Nothing selected, or an item that doesn't stand for a field, both give an empty place and so
  // no field.
  const FieldPlace place = item ? PlaceOfItem(*item) : FieldPlace();
  if (!place) return std::nullopt;
  return LabelFieldRef{place.definition->number, place.field};
}

void LabelEditor::AddSelectedField() {
  const auto field = SelectedField();
  if (!field || !Canvas()) return;
  Canvas()->AddField(*field);
  GotoDialogObject(Context(), kCanvas);
}

// --- Events ---

// Undo takes back there what was done. Who types goes on to the next entry.
void LabelEditor::FocusArea() {
  constexpr int16_t kLabelPage = 1;
  const auto isHit = [this](const char* name) { return IsHitObject(name); };
  // Any entry of the sheet counts as typing, and the focus is then left alone unless the page was
  // changed or a document opened.
  const bool isTyped = std::ranges::any_of(kEntries, isHit, &DialogRow<Label>::variable);
  const bool isOnLabel = Context().form->GetPage() == kLabelPage;
  if (isHit(kPages) || isHit(kOpens) || (!isOnLabel && !isTyped))
    GotoDialogObject(Context(), isOnLabel ? kCanvas : kSheet);
}

// The cheap test comes first, then the question about the document, and the method is asked about
// only when printing. Cancelling needs just the document question.
bool LabelEditor::MayEnd(bool prints) {
  if (prints && !HasContent()) return VSystem::Beep(), false;
  return MayLeaveDocument() &&
         (!prints || MayRunMethodOf(fDesign.label, Context().form->GetWindow()));
}

// All but how texts look.
void LabelEditor::UseDefaultLook() {
  // Starts from the defaults and carries the four text properties over. The loop then applies just
  // the other five, so the selected elements keep their fonts too.
  LabelLook usual;
  usual.fontName = fDesign.look.fontName;
  usual.fontSize = fDesign.look.fontSize;
  usual.textStyle = fDesign.look.textStyle;
  usual.justification = fDesign.look.justification;
  fDesign.look = usual;
  for (const LabelProperty property :
       {LabelProperty::kForeColour, LabelProperty::kBackColour, LabelProperty::kThickness,
        LabelProperty::kFramePattern, LabelProperty::kFillPattern})
    ApplyLabelLook(fDesign.label, usual, property);
  fDesign.Changed(LabelChange::kLook);
}

int32_t LabelEditor::HandleHit(DialogHit& hit) {
  const StWork work(*this);
  Label& label = fDesign.label;
  // Comes before the buttons are handled, so that a width just typed is already in the label when
  // it is saved or printed.
  TakeControls(hit.object);
  // The Return that finishes an entry may also hit the default button. It then only takes the
  // entry, and the next Return prints. The flag is cleared whatever was hit.
  if (std::exchange(fReturnTakes, false) && hit.ended && !hit.cancelled) hit.ended = false;
  // Ending without cancelling means printing. If that is refused, the dialog stays open and no
  // button is handled.
  if (hit.ended && !MayEnd(!hit.cancelled)) {
    hit.ended = false;
    return 0;
  }
  const auto isHit = [this](const char* name) { return IsHitObject(name); };
  const bool isLook = std::ranges::any_of(kStyles, isHit, &DialogRow<LabelLook>::variable);
  if (isLook || isHit(kPlain) || isHit(kFont) || isHit(kSize) || isHit(kAlignment) ||
      isHit("b_DefaultLook"))
    GotoDialogObject(Context(), kCanvas);  // where Undo takes it back
  if (IsHitObject(kOpens)) Open();
  if (IsHitObject("b_LabelsSave")) Save(true);
  if (IsHitObject("b_CopyText")) {
    const PStr<255> text = GetDialogTextVariable(Context(), kText);
    if (!text.IsEmpty() && AddTextElement(label, fDesign.look, text.View())) {
      fDesign.Changed(LabelChange::kAdd);
      GotoDialogObject(Context(), kCanvas);
    }
  }
  if (IsHitObject("b_DefaultLook")) UseDefaultLook();
  if (IsHitObject(kSheets)) UseStandardSheet(GetDialogNumVariable(Context(), kSheets));
  // The box is read by FitIfWanted: switching it on fits the labels, switching it off leaves their
  // size.
  if (IsHitObject(kFits)) {
    FitIfWanted();
    fDesign.Changed(LabelChange::kSheet);
  }
  if (IsHitObject("b_Accross_Up")) ChangeCount(label.across, 1);
  if (IsHitObject("b_Accross_Down")) ChangeCount(label.across, -1);
  if (IsHitObject("b_Down_Up")) ChangeCount(label.down, 1);
  if (IsHitObject("b_Down_Down")) ChangeCount(label.down, -1);
  // Choosing the direction that the paper has already does nothing.
  if (IsHitObject("drb_Vertical") && label.IsLandscape()) SetUpPage(true, false);
  if (IsHitObject("drb_Horizontal") && !label.IsLandscape()) SetUpPage(true, true);
  if (IsHitObject("b_PageSetup")) SetUpPage(false, false);
  if (!hit.ended) FocusArea();
  return 1;
}

void LabelEditor::HandleDialogEvent(PView object, int32_t event) {
  // The editor's own work sets objects and so may cause events; these don't come from the user.
  if (fDepth > 0) return;
  const StWork work(*this);
  if (event == kEventDoubleClick && DialogNameEquals(object, kFields)) AddSelectedField();
  // Remembers whether the latest change came with Return, for HandleHit. A change through another
  // key or the mouse clears it.
  if (const EventRecord* key = Context().event; event == kEventDataChange && key)
    fReturnTakes = key->what == kKeyDown && static_cast<uint8_t>(key->message) == kReturnCharacter;
  // A data change names its object, so that counts as chosen even if equal; losing the focus
  // merely picks up differences.
  if (event == kEventDataChange) TakeControls(object);
  if (event == kEventLoseFocus) TakeControls();
}

// The tools and the choosers of the look.
intptr_t LabelEditor::HandleMessage(VObject*, int32_t message, intptr_t parameter) {
  const StWork work(*this);
  // Set even if nothing changes, so that a refused tool or choice is replaced by what really
  // holds.
  fIsStale = true;
  // A command can come as the parameter of a general message or as the message itself. Taking off
  // the base leaves the number of the tool.
  const int32_t command = message == kLabelToolCommands ? static_cast<int32_t>(parameter) : message;
  const int32_t tool = command - kLabelToolCommands;
  if (tool >= kLabelArrow && tool <= kLabelTools) {
    if (!fDesign.UseTool(static_cast<int16_t>(tool))) VSystem::Beep();
  } else if (const auto property = TakeLookChoice(*this, message, fDesign.look)) {
    if (ApplyLabelLook(fDesign.label, fDesign.look, *property, IsShiftKeyDown()))
      fDesign.Changed(LabelChange::kLook);
  }
  return 1;
}

}  // namespace

// Cuts rather than rounds, to one decimal in millimetres and two in centimetres and inches: 100
// points show as 35.2, 3.52 and 1.38.
double PointsToLabelUnit(double points, LabelUnit unit) {
  constexpr double kPointsInInch = 72, kMillimetres = 25.4;
  const auto cut = [](double length, double steps) { return std::trunc(length * steps) / steps; };
  switch (unit) {
    case LabelUnit::kPoints: return points;
    case LabelUnit::kMillimetres: return cut(kMillimetres * points / kPointsInInch, 10);
    case LabelUnit::kCentimetres: return cut(kMillimetres / 10 * points / kPointsInInch, 100);
    case LabelUnit::kInches: return cut(points / kPointsInInch, 100);
  }
  return 0;
}

int16_t LabelUnitToPoints(double length, LabelUnit unit) {
  // Indexed by the unit less 1, so the unit must be from 1 to 4, the range that its row in
  // kChoices allows.
  constexpr double kPointsIn[] = {1, 72 / 25.4, 72 / 2.54, 72};
  const double points = length * kPointsIn[static_cast<int32_t>(unit) - 1];
  // Rounding makes up for the cut in PointsToLabelUnit: 35.2 mm are 99.78 points, which gives 100
  // again. The clamp keeps the result within 16 bits.
  return static_cast<int16_t>(std::lround(std::clamp(points, -32000.0, 32000.0)));
}

namespace {

TableDesigns gLabels(kAskLeaveLabelsText);

}  // namespace

bool RunLabelEditor(int16_t table, Label& label) {
  // The kept label is used only if the caller's has neither elements nor a form, so it doesn't
  // replace one that was passed in with content.
  const std::string kept = gLabels.Find(table);  // by a process that has ended
  if (label.elements.empty() && !label.PrintsForm() && !kept.empty())
    ReadLabelDocument(kept, label);
  LabelEditor editor(table, label);
  // Its function refers to the editor, so it is declared after the editor and goes before it.
  const TableDesigns::Open open(gLabels, table, [&] { return editor.GetChanged(); });
  const bool isPrinted = editor.DoModal() != 0;
  // Has to come before TakeLabel, which empties the design that the state is worked out from.
  const DesignState state = editor.GetState();
  label = editor.TakeLabel();
  gLabels.Keep(table, WriteLabelDocument(label), state);
  return isPrinted;
}

// Connects gLabels with leaving the program and with the end of a process, so labels that aren't
// stored in a document are considered there.
void InstallLabelEditor() {
  RegisterUnsavedWork({.isThere = [] { return gLabels.IsThere(); },
                       .mayLeave = [] { return gLabels.MayLeave(); },
                       .keep = [](ProcessNumber process) { gLabels.KeepOf(process); }});
  AtProcessEnd(kCloseDocumentsStep, [](ProcessNumber process) { gLabels.AtEndOf(process); });
}

}  // namespace zv
