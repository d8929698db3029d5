/*
 * Shows the page setup and print forms and turns their fields back into layouts and choices. The
 * form edits local variables through pointers, and a function called while it runs keeps fields
 * that depend on each other in step. When a button is pressed, the fields go into a copy that Mend
 * checks; a copy that needs mending is explained to the user and the form runs again. The caller's
 * layout or choices and printer change together, just before true is returned. A prepared answer
 * skips the form and changes nothing.
 */
#include "platform/dialogs/print_dialogs.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "platform/dialogs/print_output.h"
#include "platform/dialogs/print_printers.h"
#include "platform/dialogs/save_place.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_form.h"
#include "platform/ui/ui_test.h"

namespace zv {
namespace {

constexpr double kPointsInMillimetre = 72 / 25.4;
// kCancel must stay 0, as the loop in AskForPrintChoices ends on it.
enum Answer { kCancel, kAccept, kPreview, kSaveFile };

// What tests say in place of the user.
std::optional<bool> PreparedAnswer(std::string_view kind) {
  if (std::string text; UiTakeAnswer(kind, text)) return text != "cancel";
  // With a sink folder set, the dialog counts as accepted even if no answer was prepared.
  if (!PrintSinkFolder().empty()) return true;
  return std::nullopt;
}

// Whole numbers alone are shown, so a value read back from its text may differ a little. The
// callers read a text back into a size or scale when it has changed.
std::u16string TextOf(double number) { return FromUTF8(std::to_string(std::lround(number))); }

// 0 when the text is no number.
double NumberIn(std::u16string_view text) {
  std::string digits = ToUTF8(text);
  std::ranges::replace(digits, ',', '.');  // both are decimal points somewhere
  double number = 0;
  // On failure number keeps its 0. Text behind a number is ignored: "210,5 mm" gives 210.5.
  std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // Negative numbers become 0, and large ones stop at 1,000,000, which fits into the uint32_t of
  // copies and pages.
  return std::clamp(number, 0.0, 1e6);
}

// A choice among the printers there are. The usual one takes the place of one that is gone.
class PrinterChoice {
 public:
  explicit PrinterChoice(const PMPrinterObject& current) : fPrinters(AllPrinters()) {
    // The names are in the order of the printers, so that fIndex, which the popup sets, serves for
    // both.
    for (const auto& printer : fPrinters) fNames.push_back(printer->name->text);
    if (!Choose(current)) Choose(*DefaultPrinter());
  }
  void AddTo(UiForm& form) { form.AddPopup(u"Printer:", fNames, &fIndex); }
  // Moves the printer out of the list, so it is called once, when the form is done with.
  CFOwned<PMPrinterObject> Take() { return std::move(fPrinters[fIndex]); }

 private:
  bool Choose(const PMPrinterObject& wanted) {
    const auto found = std::ranges::find_if(
        fPrinters, [&](const auto& printer) { return printer->id->text == wanted.id->text; });
    if (found == fPrinters.end()) return false;
    fIndex = static_cast<int>(found - fPrinters.begin());
    return true;
  }

  std::vector<CFOwned<PMPrinterObject>> fPrinters;
  std::vector<std::u16string> fNames;
  int fIndex = 0;
};

// The paper as a name and as two numbers, of which the user can change either.
class PaperChoice {
 public:
  explicit PaperChoice(const PageLayout& layout) : fWidth(layout.width), fHeight(layout.height) {
    for (const PaperSize& paper : PaperSizes()) fNames.push_back(FromUTF8(paper.name));
    // "Other" has the index PaperSizes().size(), which is also what FindName arrives at when no
    // paper matches.
    fNames.push_back(u"Other");
    ShowSize();
    FindName();
  }
  void AddTo(UiForm& form) {
    form.AddPopup(u"Paper:", fNames, &fIndex);
    form.AddText(u"Width (mm):", &fWidthText);
    form.AddText(u"Height (mm):", &fHeightText);
  }

  // Finds out what the user changed by comparing the fields with what was shown last. A newly
  // picked paper sets the numbers, and changed numbers pick the name. "Other" leaves the size as
  // it is. Unchanged texts aren't read back: 612 points show as 216 mm, which would come back as
  // 612.3.
  void Follow() {
    if (fIndex != fShownIndex && fIndex < static_cast<int>(PaperSizes().size())) {
      fWidth = PaperSizes()[fIndex].width;
      fHeight = PaperSizes()[fIndex].height;
      ShowSize();
    } else if (fWidthText != fShownWidth || fHeightText != fShownHeight) {
      fWidth = NumberIn(fWidthText) * kPointsInMillimetre;
      fHeight = NumberIn(fHeightText) * kPointsInMillimetre;
      fShownWidth = fWidthText;
      fShownHeight = fHeightText;
      FindName();
    }
    fShownIndex = fIndex;
  }

  void PutInto(PageLayout& layout) const {
    layout.width = fWidth;
    layout.height = fHeight;
  }

 private:
  // Sets the shown texts along with the fields, or the next Follow would take them for the user's
  // typing.
  void ShowSize() {
    fWidthText = fShownWidth = TextOf(fWidth / kPointsInMillimetre);
    fHeightText = fShownHeight = TextOf(fHeight / kPointsInMillimetre);
  }
  void FindName() {
    const auto isSame = [this](const PaperSize& paper) {
      // Less than 2 points apart, about 0.7 mm, counts as the same. Typing 210 by 297 mm gives
      // 595.3 by 841.9 points, which matches a paper of 595 by 842.
      return std::fabs(paper.width - fWidth) < 2 && std::fabs(paper.height - fHeight) < 2;
    };
    fShownIndex = fIndex =
        static_cast<int>(std::ranges::find_if(PaperSizes(), isSame) - PaperSizes().begin());
  }

  double fWidth, fHeight;
  std::vector<std::u16string> fNames;
  int fIndex = 0, fShownIndex = 0;
  std::u16string fWidthText, fHeightText, fShownWidth, fShownHeight;
};

void Explain(ConstStr255Param text) {
  int16_t button;
  StandardAlert(kStopAlert, text, nullptr, nullptr, &button);
}

// False: cancelled.
bool SaveAsPDF(PrintChoices& choices) {
  // The job's name can be long and contain colons, so it is cut and cleaned before it is proposed
  // as a file name.
  std::u16string name = choices.jobName.substr(0, 60);
  std::ranges::replace(name, u':', u'-');
  const auto place = AskForSavePlace((name.empty() ? u"Document" : name) + u".pdf");
  // Nothing has been written to the choices yet, so the caller can go on with its form.
  if (!place || place->Path().empty()) return false;
  choices.destination = {kPMDestinationFile, "application/pdf", place->Path()};
  return true;
}

}  // namespace

bool AskForPageLayout(PageLayout& layout, CFOwned<PMPrinterObject>& printer) {
  if (const auto prepared = PreparedAnswer("page")) return *prepared;
  PrinterChoice printers(*printer);
  PaperChoice paper(layout);
  // The popup counts from 0, the layout from 1.
  int orientation = layout.orientation - 1;
  std::u16string scale = TextOf(layout.scale);

  UiForm form("Page Setup"_p);
  printers.AddTo(form);
  paper.AddTo(form);
  form.AddPopup(u"Orientation:",
                {u"Portrait", u"Landscape", u"Portrait, turned over", u"Landscape, turned over"},
                &orientation);
  form.AddText(u"Scale (%):", &scale);
  form.AddButton("OK"_p, kAccept);
  form.AddButton("Cancel"_p, kCancel);
  while (form.Run([&] { paper.Follow(); }) == kAccept) {
    PageLayout chosen = layout;
    paper.PutInto(chosen);
    chosen.orientation = static_cast<uint16_t>(orientation + 1);
    // A scale of 66.7 shows as "67" and stays 66.7 unless the user types something else.
    if (scale != TextOf(layout.scale)) chosen.scale = NumberIn(scale);
    // Mend alters its argument, so the layout as asked for is copied first, and that copy is what
    // the caller gets.
    if (const PageLayout asked = chosen; !Mend(chosen)) {
      layout = asked;
      printer = printers.Take();
      return true;
    }
    Explain("Paper is 13 to 5,080 mm wide and high, its scale 1 to 10,000 %."_p);
  }
  return false;
}

bool AskForPrintChoices(PrintChoices& choices, CFOwned<PMPrinterObject>& printer) {
  if (const auto prepared = PreparedAnswer("print")) return *prepared;
  PrinterChoice printers(*printer);
  const bool isOpen = choices.lastPage == kPMAllPages;
  // "All" is preset just for a range from 1 to the end. In the colour popup 0 is colour and 1 is
  // grey, which also stands for black and white.
  int range = isOpen && choices.firstPage == 1 ? 0 : 1, color = choices.colorMode < kPMColor;
  std::u16string copies = TextOf(choices.copies), first = TextOf(choices.firstPage);
  std::u16string last = isOpen ? std::u16string() : TextOf(choices.lastPage);

  UiForm form("Print"_p);
  printers.AddTo(form);
  form.AddText(u"Copies:", &copies);
  form.AddPopup(u"Pages:", {u"All", u"From – to"}, &range);
  form.AddText(u"From:", &first);
  form.AddText(u"To:", &last);
  form.AddPopup(u"Colours:", {u"Colour", u"Grey"}, &color);
  form.AddButton("Print"_p, kAccept);
  form.AddButton("Cancel"_p, kCancel);
  form.AddButton("Preview"_p, kPreview);
  form.AddButton("Save as PDF\xC9"_p, kSaveFile);
  // Typing a page number switches the popup to "From – to". Since the texts are compared with
  // those seen last, the user can still go back to "All" afterwards.
  const auto follow = [&, shownFirst = first, shownLast = last]() mutable {
    if (first != shownFirst || last != shownLast) range = 1;
    shownFirst = first;
    shownLast = last;
  };
  while (const int answer = form.Run(follow)) {
    PrintChoices chosen = choices;
    chosen.copies = static_cast<uint32_t>(NumberIn(copies));
    chosen.firstPage = range ? static_cast<uint32_t>(NumberIn(first)) : 1;
    // An empty "To" means up to the last page.
    chosen.lastPage = range && !last.empty() ? static_cast<uint32_t>(NumberIn(last)) : kPMAllPages;
    // Written when the popup was changed, so that black and white isn't turned into grey by merely
    // accepting the form.
    if (color != (choices.colorMode < kPMColor)) chosen.colorMode = color ? kPMGray : kPMColor;
    chosen.destination = {};
    if (answer == kPreview) chosen.destination.type = kPMDestinationPreview;
    // Pages 8 to 3 are taken as 3 to 8.
    if (chosen.firstPage > chosen.lastPage) std::swap(chosen.firstPage, chosen.lastPage);
    if (Mend(chosen)) {
      Explain("Copies and pages are counted from 1."_p);
    } else if (answer != kSaveFile || SaveAsPDF(chosen)) {
      // Cancelling the question for a place skips this, and the print form comes up again.
      choices = chosen;
      printer = printers.Take();
      return true;
    }
  }
  return false;
}

}  // namespace zv
