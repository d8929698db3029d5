/*
 * Runs the page where display formats are made, renamed, deleted and tried out. The formats are
 * entries of kFormatTable, found by name. The base class drives the list and calls the overrides
 * here, which read the table again each time and write inside a DesignChange. A ready-made format
 * or a typed pattern reaches the table through TakeDetail. Try then shows sample text under
 * whatever pattern the dialog holds, stored or not.
 */
#include <string>

#include "design/common/format_uses.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_changes.h"
#include "design/toolkit/toolkit_pages.h"
#include "forms/model/runtime/form_events.h"
#include "lang/values/array_value.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kPattern[] = "bat_filters_contents", kTheme[] = "_bat_fsf_theme",
               kReady[] = "_bat_fsf_theme_display", kUse[] = "_bat_fsf_var_type",
               kTyped[] = "bat_filters_test_3_edit", kShown[] = "bat_filters_test";
// Typed patterns pass through a PStr of this capacity before they are compared and stored.
constexpr size_t kLongestPattern = 80;

// As the texts stand: a theme, its formats, an empty text; and so on.
struct Theme {
  std::string name;
  std::vector<std::string> formats;
};
// Two loops share `item`: the inner one stops at the empty text that closes a theme, and the outer
// step moves past it. With the texts "A", "x", "y", "", "" the inner loop stops at 4, the outer
// one goes to 5, finds no name there and returns one theme with two formats.
std::vector<Theme> ReadyFormats() {
  std::vector<Theme> themes;
  for (int16_t item = 1;; ++item) {
    const std::string name = TextOf(kReadyFormatTexts[item]);
    if (name.empty()) return themes;
    themes.push_back({name, {}});
    while (!GetIndexedString(kReadyFormatTexts[++item]).IsEmpty())
      themes.back().formats.emplace_back(GetIndexedString(kReadyFormatTexts[item]).View());
  }
}

class FormatsPage final : public NamedObjectsPage {
 public:
  FormatsPage()
      : NamedObjectsPage({.page = kFormatsPage,
                          .form = "BAT_Dialog_8",
                          .list = "bat_lh_filters",
                          .name = "bat_filters_name",
                          .longestName = 31,
                          .nameOfNew = kNewFormatNameText}) {}

 private:
  // The values are also rows of the kUse list and places in kFormatUseTexts, so the loop in
  // InitObjects must add them in this order, starting from 1.
  enum Use : int32_t { kNumber = 1, kText = 2, kEntry = 3 };

  void InitObjects() override {
    ShowChoices(kTheme, [&](TypedValue& names) {
      for (const Theme& theme : fThemes) AppendTextArrayElement(names, theme.name);
    });
    ShowChoices(kUse, [&](TypedValue& names) {
      for (const int16_t use : {kNumber, kText, kEntry})
        AppendTextArrayElement(names, GetIndexedString(kFormatUseTexts[use]));
    });
    // Reads the chosen row of kTheme, so that variable has to be defined before.
    ShowReady();
    NamedObjectsPage::InitObjects();
  }

  template <class Fill>
  void ShowChoices(PView variable, const Fill& fill) {
    OwnedValue names;
    InitTextArrayValue(names);
    fill(names);
    // Each refill goes back to the first row, whatever was chosen before.
    names.array.current = 1;
    DefineDialogVariable(Context(), variable, std::move(names), true);
  }
  void ShowReady() {
    // Rows count from 1. Row 0 wraps around to the largest size_t, which the range test below
    // catches, so only the empty row is listed.
    const auto theme = static_cast<size_t>(GetDialogNumVariable(Context(), kTheme)) - 1;
    ShowChoices(kReady, [&](TypedValue& names) {
      // The first row stays empty because ShowChoices selects it: no format counts as chosen until
      // the user picks one, and TakeDetail ignores the empty text.
      AppendTextArrayElement(names, {});
      if (theme >= fThemes.size()) return;
      for (const std::string& format : fThemes[theme].formats)
        AppendTextArrayElement(names, format);
    });
  }

  std::vector<PageObject> ListObjects() override { return ListTableObjects(kFormatTable); }

  // Reads the table anew at each call, so the answer is what is stored now; empty if no entry has
  // the name.
  static std::string PatternOf(const PageObject& object) {
    for (const NamedEntry& entry : ListNamedEntries(kFormatTable))
      if (entry.name.View() == object.name.View()) return PatternOfFormat(entry);
    return {};
  }

  bool MakeObject(PView name, const PageObject* like, int32_t& id) override {
    std::string entry = NewNamedEntry(kFormatTable, name);
    // A copy takes over the pattern of the object it is made from.
    SetPatternOfFormat(entry, like ? PatternOf(*like) : "###,##0");
    DesignChange change(kNewFormatStepText);
    // The number is derived from the name, so RenameObject has to hand back a new one too.
    id = NumberOfName(name);
    return change.Finish(AddNamedEntry(change, kFormatTable, entry));
  }

  // Forms know it by its name.
  bool RenameObject(const PageObject& object, PView name, int32_t& id) override {
    const bool isSame = AreTextsEqual(object.name.View(), name);
    // A name that compares equal needs no work in the forms, so they are neither counted nor asked
    // about.
    const int32_t forms = isSame ? 0 : CountFormsWithFormat(object.name);
    if (forms > 0 && !AlertFormat(GetWindow(), kAskRenameInFormsText, {forms})) return false;
    DesignChange change(kRenameFormatStepText);
    // The entry and the forms are renamed in one change. An error in the first step skips the
    // second, and Finish gets the error of whichever failed.
    OSErr error = ChangeNamedEntry(change, kFormatTable, EntryOf(object), [&](std::string& entry) {
      SetNameOfEntry(kFormatTable, entry, name);
    });
    if (error == 0 && forms > 0) error = RenameFormatInForms(change, object.name, name);
    if (!change.Finish(error)) return false;
    id = NumberOfName(name);
    return true;
  }
  bool DeleteObject(const PageObject& object) override {
    // The forms are only counted for MayDelete here; deletion does not touch them.
    if (!MayDelete(object, CountFormsWithFormat(object.name))) return false;
    DesignChange change(kDeleteFormatStepText);
    return change.Finish(RemoveNamedEntry(change, kFormatTable, EntryOf(object)));
  }

  void ShowDetails(const PageObject* object) override {
    ShowText(kPattern, object ? PatternOf(*object) : std::string());
    for (const char* variable : {kPattern, kReady}) EnableObject(variable, object != nullptr);
    Try();
  }

  // A ready format is first put into the pattern field, so from there on it is compared and stored
  // just like a typed one. Choosing a theme only refills the ready list.
  bool TakeDetail(const PageObject& object, PView variable) override {
    if (DialogNameEquals(variable, kTheme)) ShowReady();
    if (DialogNameEquals(variable, kReady)) {
      const PStr<255> chosen = GetDialogTextVariable(Context(), kReady);
      if (!chosen.IsEmpty()) SetDialogTextVariable(Context(), kPattern, chosen);
    }
    const PStr<255> typed = GetDialogTextVariable(Context(), kPattern);
    const PStr<kLongestPattern> pattern(typed.View());
    bool isStored = true;
    // Nothing is written if the pattern equals the stored one or MayReplace declines; both count
    // as success.
    if (pattern.View() != PatternOf(object) &&
        MayReplace(kPattern, [&] { return PatternOf(object); })) {
      DesignChange change(kChangeFormatStepText);
      isStored = change.Finish(
          ChangeNamedEntry(change, kFormatTable, EntryOf(object),
                           [&](std::string& entry) { SetPatternOfFormat(entry, pattern.View()); }));
    }
    Try();
    return isStored || Refuse(kPattern, {});
  }

  // Shows what has been typed as the format makes it.
  void Try() {
    const PStr<255> pattern = GetDialogTextVariable(Context(), kPattern);
    const int32_t use = GetDialogNumVariable(Context(), kUse);
    PStr<255> text;
    GetEditedText(kTyped, text);
    // Any other use sets an empty filter, so that the one from an earlier kEntry does not stay on
    // the field.
    Context().form->SetEntryFilter(kTyped, use == kEntry ? PView(pattern) : PView());
    // An empty field stays empty instead of being formatted as a number. For kEntry the text is
    // shown as typed, since there the pattern works as the filter.
    if (use == kNumber && !text.IsEmpty()) {
      const double value = ParseReal(text);
      FormatReal(value, text);
      FormatWithPattern(text, pattern, value);
    } else if (use == kText) {
      ApplyTextFormat(text, pattern);
    }
    SetDialogTextVariable(Context(), kShown, text);
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    // Tries the pattern again after each key in the sample field, without waiting for the field to
    // be left.
    if (event == kEventAfterKey && DialogNameEquals(object, kTyped)) Try();
    NamedObjectsPage::HandleDialogEvent(object, event);
  }

  // Read once for each page; ShowReady indexes it by the row of kTheme, so its order must match
  // that list.
  const std::vector<Theme> fThemes = ReadyFormats();
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeFormatsPage() { return std::make_unique<FormatsPage>(); }

}  // namespace zv
