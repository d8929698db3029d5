/*
 * Each question is a short-lived modal object: it fills its dialog variables in BeforeOpen, reads
 * them back in HandleHit once the dialog ends without a cancel, and keeps the answer in its
 * members. The functions at the end run one and use its answer only if DoModal succeeds, so a
 * cancel changes nothing in the form. The grid of copies is the exception to these short lives: it
 * stays in gLastGrid, and the next opening begins with the last accepted numbers.
 */
#include "design/formeditor/form_dialogs.h"

#include <algorithm>
#include <string>
#include <utility>

#include "design/formeditor/edit/copies.h"
#include "forms/model/runtime/form_events.h"
#include "shell/dialog_class.h"

namespace zv {
namespace {

// --- Another size ---

class ScaleDialog final : public ADialZv {
 public:
  ScaleDialog() : ADialZv("Scale") {}

  int32_t percent = 0;
  bool scalesPictures = false;

 private:
  void BeforeOpen() override {
    SetDialogNumVariable(Context(), "r1", 1);
    SetDialogNumVariable(Context(), "vRatio", 100);
  }
  // Whoever types a number means it.
  void HandleDialogEvent(PView object, int32_t event) override {
    if (event != kEventTextChange || !DialogNameEquals(object, "vRatio")) return;
    // Typing in vRatio turns r3 on and the other two off; HandleHit would otherwise still see r1
    // or r2 and ignore the number. The string_view makes this a comparison of characters, where
    // two plain pointers would compare addresses.
    for (const char* name : {"r1", "r2", "r3"})
      SetDialogNumVariable(Context(), name, name == std::string_view("r3"));
  }

  int32_t HandleHit(DialogHit& hit) override {
    const auto isOn = [this](const char* name) {
      return GetDialogNumVariable(Context(), name) != 0;
    };
    if (!hit.ended && IsHitObject("r3")) GotoDialogObject(Context(), "vRatio");
    if (!hit.ended) return 0;
    if (hit.cancelled) return 0;
    // The two nearly undo each other: 200 enlarged by 134 percent is 268, and 75 percent of that
    // is 201.
    constexpr int32_t kLarger = 134, kSmaller = 75;
    percent = isOn("r1")   ? kLarger
              : isOn("r2") ? kSmaller
                           : GetDialogNumVariable(Context(), "vRatio");
    scalesPictures = isOn("cb4");
    return 1;
  }
};

// --- Many copies ---

CopyGrid gLastGrid;

class DuplicateManyDialog final : public ADialZv {
 public:
  explicit DuplicateManyDialog(bool hasNumbers)
      : ADialZv("DuplicateMany"), fHasNumbers(hasNumbers) {}

 private:
  using Field = std::pair<const char*, int16_t CopyGrid::*>;
  // BeforeOpen and HandleHit both walk this table, so a further number of the grid needs a line
  // here and nothing in either of them.
  static constexpr Field kFields[] = {{"HCopies", &CopyGrid::columns},
                                      {"VCopies", &CopyGrid::rows},
                                      {"HOffset", &CopyGrid::across},
                                      {"VOffset", &CopyGrid::down}};

  void BeforeOpen() override {
    for (const auto& [name, member] : kFields)
      SetDialogNumVariable(Context(), name, gLastGrid.*member);
    // Without variables to number the box opens unticked, even if the remembered grid has a
    // numbering.
    const bool isNumbered = fHasNumbers && gLastGrid.numbering != CopyGrid::kNone;
    SetDialogNumVariable(Context(), "chkNum", isNumbered);
    // N1 is on for kNone too, so that one of the two is already chosen when the user ticks chkNum.
    SetDialogNumVariable(Context(), "N1", gLastGrid.numbering != CopyGrid::kByColumns);
    SetDialogNumVariable(Context(), "N2", gLastGrid.numbering == CopyGrid::kByColumns);
  }
  void InitObjects() override {
    EnableObject("chkNum", fHasNumbers);
    Update();
    GotoDialogObject(Context(), "HCopies");
  }
  void Update() {
    const bool isNumbered = fHasNumbers && GetDialogNumVariable(Context(), "chkNum") != 0;
    EnableObject("N1", isNumbered);
    EnableObject("N2", isNumbered);
  }

  int32_t HandleHit(DialogHit& hit) override {
    // A hit that leaves the dialog open may have been on chkNum, so N1 and N2 are enabled or
    // disabled anew.
    if (!hit.ended) Update();
    if (!hit.ended || hit.cancelled) return 0;
    // The limits come before the cast: 40000 becomes 32767, where the cast alone would make it
    // -25536.
    for (const auto& [name, member] : kFields)
      gLastGrid.*member = static_cast<int16_t>(
          std::clamp<int32_t>(GetDialogNumVariable(Context(), name), INT16_MIN, INT16_MAX));
    // With no variables chkNum was forced off, and reading it would replace the remembered
    // numbering with kNone. Skipping it keeps the choice for the next form that has variables.
    if (fHasNumbers) {
      gLastGrid.numbering = GetDialogNumVariable(Context(), "chkNum") == 0 ? CopyGrid::kNone
                            : GetDialogNumVariable(Context(), "N2") != 0   ? CopyGrid::kByColumns
                                                                           : CopyGrid::kByRows;
    }
    return 1;
  }

  const bool fHasNumbers;
};

// --- Numbers behind names ---

class NumberDialog final : public ADialZv {
 public:
  NumberDialog() : ADialZv("Increm_Var") {}

  int16_t first = 1, step = 1;

 private:
  void BeforeOpen() override {
    SetDialogNumVariable(Context(), "vFirst", first);
    SetDialogNumVariable(Context(), "vInc", step);
  }
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended || hit.cancelled) return 0;
    first = static_cast<int16_t>(GetDialogNumVariable(Context(), "vFirst"));
    step = static_cast<int16_t>(GetDialogNumVariable(Context(), "vInc"));
    return 1;
  }
};

// --- Units ---

class UnitDialog final : public ADialZv {
 public:
  explicit UnitDialog(CanvasUnit unit) : ADialZv("defechelle"), fUnit(unit) {}

  CanvasUnit Unit() const { return fUnit; }

 private:
  // In the order of CanvasUnit: the index is compared with the unit when the dialog opens and cast
  // back to it on a hit.
  static constexpr const char* kUnits[] = {"rpoints", "rcentimeters", "rinches"};

  void BeforeOpen() override {
    for (size_t unit = 0; unit < std::size(kUnits); ++unit)
      SetDialogNumVariable(Context(), kUnits[unit], static_cast<size_t>(fUnit) == unit);
  }
  int32_t HandleHit(DialogHit& hit) override {
    // The unit follows each hit, even if the dialog is cancelled later. AskUnit therefore reads it
    // only after DoModal succeeds.
    for (size_t unit = 0; unit < std::size(kUnits); ++unit)
      if (IsHitObject(kUnits[unit])) fUnit = static_cast<CanvasUnit>(unit);
    return hit.ended && !hit.cancelled;
  }

  CanvasUnit fUnit;
};

// --- Default values ---

class ValuesDialog final : public ADialZv {
 public:
  explicit ValuesDialog(std::string text) : ADialZv("Dflt Strings"), fText(std::move(text)) {}

  const std::string& Text() const { return fText; }

 private:
  void BeforeOpen() override {
    // A handle carries the whole text, which can be longer than a PStr<255> as soon as there are
    // several lines.
    SetDialogTextHandle(Context(), "vTexte", OwnedHandle(NewHandleOf(fText.data(), fText.size())));
  }
  void InitObjects() override { GotoDialogObject(Context(), "vTexte"); }
  int32_t HandleHit(DialogHit& hit) override {
    if (!hit.ended || hit.cancelled) return 0;
    const OwnedHandle text = GetDialogTextHandle(Context(), "vTexte");
    // The length is the size of the handle, and no handle at all counts as empty text.
    fText = text ? std::string(*text, static_cast<size_t>(GetHandleSize(text.get()))) : "";
    return 1;
  }

  std::string fText;
};

// Null unless exactly one object is selected and it is a variable; callers need no other test of
// the selection.
std::shared_ptr<const VarObject> SelectedVariable(const LayoutEditor& editor) {
  const std::vector<ObjectRef> selected = editor.GetSelectedObjects();
  return selected.size() == 1 ? std::dynamic_pointer_cast<const VarObject>(selected[0]) : nullptr;
}

// Empty lines at the end are none of them.
std::vector<PStr<255>> LinesOf(std::string_view text) {
  constexpr size_t kLongest = 255;
  std::vector<PStr<255>> lines;
  while (!text.empty() && text.back() == '\r') text.remove_suffix(1);
  // Empty lines between others are kept: "a\r\rb\r" has lost its last return by now and gives "a",
  // "" and "b". For the last line find returns npos, which min turns into the rest of the text.
  while (!text.empty()) {
    const size_t end = std::min(text.find('\r'), text.size());
    // The line is cut to 255 characters, but all of it is removed below, so what was cut doesn't
    // turn up as a line of its own.
    lines.emplace_back(text.substr(0, std::min(end, kLongest)));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

}  // namespace

void AskAndScaleForm(LayoutEditor& editor) {
  ScaleDialog dialog;
  if (dialog.DoModal()) ScaleForm(editor, dialog.percent, dialog.scalesPictures);
}

void AskAndDuplicateMany(LayoutEditor& editor) {
  DuplicateManyDialog dialog(HasVariables(editor));
  if (dialog.DoModal()) DuplicateMany(editor, gLastGrid);
}

void AskAndNumberVariables(LayoutEditor& editor) {
  NumberDialog dialog;
  if (dialog.DoModal()) NumberVariables(editor, dialog.first, dialog.step);
}

// The caller's unit is written only on acceptance and keeps its value after a cancel.
bool AskUnit(CanvasUnit& unit) {
  UnitDialog dialog(unit);
  if (!dialog.DoModal()) return false;
  unit = dialog.Unit();
  return true;
}

bool HasDefaultValues(const LayoutEditor& editor) {
  constexpr DisplayType kTypes[] = {kArrayDisplay,    kPopupDisplay5,       kPopupListDisplay,
                                    kComboBoxDisplay, kDropDownListDisplay, kTabControlDisplay};
  const auto variable = SelectedVariable(editor);
  return variable && std::ranges::find(kTypes, variable->displayType) != std::end(kTypes);
}

// Takes a single selected variable of whatever display type; HasDefaultValues is the narrower
// test, for the types it lists.
void AskDefaultValues(LayoutEditor& editor) {
  const auto variable = SelectedVariable(editor);
  if (!variable) return;
  std::string text;
  for (const PStr<255>& line : variable->choices.value_or(std::vector<PStr<255>>()))
    text += (text.empty() ? "" : "\r") + std::string(line.View());
  ValuesDialog dialog(std::move(text));
  if (!dialog.DoModal()) return;
  // Begun only after the dialog was accepted, so that a cancel leaves no step to undo. The object
  // is changed by its key, since the variable found above is const.
  FormEdit edit(editor, UndoKind::kProperty);
  edit.Change(variable->key, [&](LayoutObject& object) {
    auto& choices = static_cast<VarObject&>(object).choices;
    choices = LinesOf(dialog.Text());
    // No lines are stored as no value, not as an empty list; the reading above treats both alike.
    if (choices->empty()) choices.reset();
  });
}

}  // namespace zv
