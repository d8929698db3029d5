// The page "Layout": another one for each kind of form, all with the same names for the same
// things.
#include <algorithm>
#include <cstring>
#include <optional>
#include <string>

#include "design/wizard/dialogs/wizard_page.h"
#include "design/wizard/page_builder.h"
#include "resources/forms/wizard/dialogs.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {
namespace {

constexpr char kStyle[] = "tDecorators", kScreen[] = "tScreenSize", kWidth[] = "vWidth",
               kHeight[] = "vHeight", kPicture[] = "tImage", kWithPictureBox[] = "bWithPict",
               kMenuBar[] = "vMenuPopup", kPaper[] = "vPrintOptio", kAdjusts[] = "bAdjustSize",
               kLimits[] = "bMaxWidth", kIsStrict[] = "bStrictWidth", kNoLabels[] = "dNoLabel";

// Which kinds of forms have it on their page.
enum Kinds : uint8_t { kEntries = 1, kLists = 2, kPages = 4, kPaperLists = 8 };
// With the bits above kAll is 1 + 2 + 4 + 8 = 15, and kAll ^ kPaperLists, as one box has it, is 7.
constexpr uint8_t kAll = 15, kRecords = kEntries | kPages, kPapers = kPages | kPaperLists;

// A check box and the option behind it. Fill shows and TakeHit reads only boxes whose kinds
// contain fKind, so this table leaves options without a box on the page as they are.
struct OptionBox {
  const char* variable;
  LayoutOption option;
  uint8_t kinds;
};
constexpr OptionBox kBoxes[] = {
    {"dLabelFront", kLabelsLeft, kRecords},
    {"dLabelTop", kLabelsAbove, kAll},
    {"b1FieldPerL", kOneFieldPerRow, kRecords},
    {"bUseDynaNames", kDynamicNames, kAll},
    {"bWithTitle", kWithTitle, kAll},
    {"bWithRecNum", kShowsRecordNumber, kRecords},
    {"bUseMultiPa", kSeveralPages, kEntries},
    {"bWithPageNo", kShowsPageNumber, kPapers},
    {"bWithDate", kShowsDate, kPapers},
    {"bWithTime", kShowsTime, kPapers},
    {kWithPictureBox, kWithPicture, kAll ^ kPaperLists},
    {kLimits, kLimitsWidth, kLists},
};

// Windows that fill such screens, beside menus and tool bar. Before them the menu has the usual
// one.
constexpr FormSize kScreens[] = {{800, 600}, {1024, 768}, {1280, 800}, {1440, 900}, {1920, 1080}};
// A screen of 800 x 600 gives a window of 780 x 490.
constexpr FormSize WindowOn(const FormSize& screen) {
  constexpr int16_t kBeside = 20, kAbove = 110;
  return {static_cast<int16_t>(screen.width - kBeside),
          static_cast<int16_t>(screen.height - kAbove)};
}

// Fill shows the recipe, TakeHit writes the page back into it, and Update enables controls by what
// it then says. The choices live in the recipe; the page itself keeps just its kind and the
// numbers behind two lists.
class OptionsPage final : public WizardPage {
 public:
  // Turns the kind, which counts from 1, into its bit: 3 gives 1 << 2 = 4, which is kPages.
  OptionsPage(ADialFormWizard& wizard, int16_t page)
      : WizardPage(wizard, page),
        fKind(static_cast<uint8_t>(1 << (static_cast<int>(wizard.Recipe().kind) - 1))) {}

  void Fill() override {
    ShowStyles();
    ShowPictures();
    ShowScreens();
    ShowMenuBars();
    for (const OptionBox& box : kBoxes)
      if (box.kinds & fKind) fWizard.Set(box.variable, Recipe().Has(box.option));
    // Shown but not read back in TakeHit: the boxes for the labels already tell whether there are
    // some.
    fWizard.Set(kNoLabels, !Recipe().HasLabels());
    fWizard.Set(kAdjusts, !Recipe().Has(FixedSize()));
    fWizard.Set(kIsStrict, Recipe().Has(kStrictWidth));
    ShowSize();
    ShowPaper();
  }

  void Update() override {
    const AFormSample& recipe = Recipe();
    if (fKind == kLists) {
      fWizard.Enable(kIsStrict, recipe.Has(kLimitsWidth));
      fWizard.Enable(kWidth, recipe.Has(kLimitsWidth));
      fWizard.Enable(kScreen, recipe.Has(kLimitsWidth));
    }
    if (fPictures.empty()) {
      fWizard.Enable(kWithPictureBox, false);
      fWizard.Enable(kPicture, false);
    }
    fWizard.Enable("bUseDynaNames", recipe.HasLabels() || recipe.Has(kWithTitle));
  }

  void TakeHit() override {
    AFormSample& recipe = Recipe();
    recipe.decorator = static_cast<int16_t>(GetDialogNumVariable(fWizard.Dialog(), kStyle));
    // Has to come before the boxes are read: whoever chooses a picture wants it on the form, and
    // the loop then finds the box on.
    if (fWizard.IsHit(kPicture)) fWizard.Set(kWithPictureBox, 1);
    for (const OptionBox& box : kBoxes)
      if (box.kinds & fKind) recipe.Set(box.option, fWizard.IsOn(box.variable));
    if (fKind & kLists) {
      // A strict width needs a limit, so it goes off together with the limit, and the box is set
      // to match.
      recipe.Set(kStrictWidth, recipe.Has(kLimitsWidth) && fWizard.IsOn(kIsStrict));
      fWizard.Set(kIsStrict, recipe.Has(kStrictWidth));
    } else if (fKind != kPages) {  // which are as large as the paper
      recipe.Set(FixedSize(), !fWizard.IsOn(kAdjusts));
    }
    if (recipe.Has(kWithPicture))
      recipe.picture = ChosenNumber(fWizard.Dialog(), kPicture, fPictures);
    if (!recipe.IsOnPaper()) TakeSize();
    // Read only on a hit. The number in the recipe may be negative, while ShowMenuBars looks for
    // its absolute value, so reading it back at other times could lose the sign.
    if (fWizard.IsHit(kMenuBar))
      recipe.menuBar = ChosenNumber(fWizard.Dialog(), kMenuBar, fMenuBars);
    if (fWizard.IsHit("bSetPrinting")) SetUpPage();
  }

 private:
  // The same bit means something else for each kind.
  LayoutOption FixedSize() const { return fKind == kPaperLists ? kStrictWidth : kKeepsSize; }

  // Item and style number are the same, from 1 on, which is why TakeHit can take the item as it
  // is.
  void ShowStyles() {
    NameChoice styles;
    for (int16_t i = 1; i <= kLastStyle; ++i) styles.Add(GetIndexedString(kFormStyleTexts[i]), i);
    styles.Select(Recipe().decorator);
    ShowChoice(fWizard.Dialog(), kStyle, std::move(styles));
  }

  void ShowPictures() {
    NameChoice pictures;
    FillPictureNameArray(pictures, Recipe().picture);
    fPictures = pictures.numbers;
    ShowChoice(fWizard.Dialog(), kPicture, std::move(pictures));
  }

  // --- The window ---

  void ShowScreens() {
    // Item 1 is the main window, items 2 to 6 are those of kScreens. Their numbers stay 0, because
    // only the position is used.
    NameChoice screens;
    screens.Add(GetIndexedString(kMainWindowText), 0);
    for (const FormSize& screen : kScreens)
      screens.Add(std::to_string(screen.width) + " x " + std::to_string(screen.height), 0);
    ShowChoice(fWizard.Dialog(), kScreen, std::move(screens));
  }
  // Item 2 gives kScreens[0], so 780 x 490. Items below 2 give an empty size, which stands for the
  // usual window. The caller has to keep the item within the list.
  static FormSize SizeOfItem(int32_t item) {
    constexpr int32_t kFirstScreen = 2;
    return item < kFirstScreen ? FormSize() : WindowOn(kScreens[item - kFirstScreen]);
  }
  // The one that this window fills; 0: none.
  int32_t ItemOfSize(const FormSize& size) const {
    if (size.width <= 0) return 1;
    for (int32_t item = 2; item <= std::ssize(kScreens) + 1; ++item) {
      const FormSize window = SizeOfItem(item);
      if (window.width == size.width && (fKind == kLists || window.height == size.height))
        return item;
    }
    return 0;
  }
  void ShowSize() {
    const FormSize& size = Recipe().window;
    const PageArea usual = GetUsualWindow();
    fWizard.Set(kWidth, size.width > 0 ? size.width : usual.width);
    fWizard.Set(kHeight, size.height > 0 ? size.height : usual.height);
    fWizard.Set(kScreen, ItemOfSize(size));
  }
  void TakeSize() {
    FormSize& size = Recipe().window;
    const auto typed = [&](const char* variable) {
      constexpr int32_t kLargest = 10000;
      // Clamped before the cast, so that 70000 becomes 10000 and doesn't wrap around in 16 bits.
      return static_cast<int16_t>(
          std::clamp(GetDialogNumVariable(fWizard.Dialog(), variable), int32_t{0}, kLargest));
    };
    FormSize wanted{typed(kWidth), typed(kHeight)};
    const PageArea usual = GetUsualWindow();
    // The usual size goes back to an empty one, so that the recipe keeps following the usual
    // window and not its present numbers.
    if (wanted.width == usual.width && (fKind == kLists || wanted.height == usual.height))
      wanted = {};
    const int32_t item = GetDialogNumVariable(fWizard.Dialog(), kScreen);
    // A screen just chosen wins over the numbers. At other times the item is ignored, as it may
    // still stand for the size before the typing.
    if (fWizard.IsHit(kScreen) && item >= 1 && item <= std::ssize(kScreens) + 1)
      wanted = SizeOfItem(item);
    size.width = wanted.width;
    // Lists leave the height in the recipe alone. Showing the size again corrects clamped numbers
    // and selects the screen that fits them.
    if (fKind == kEntries) size.height = wanted.height;
    ShowSize();
  }

  void ShowMenuBars() {
    if (fKind != kEntries) return;
    NameChoice bars;
    bars.Add(GetIndexedString(kNoMenuBarText), 0);
    bars.Add("-", 0);
    FillMenuBarNameArray(bars, static_cast<int16_t>(std::abs(Recipe().menuBar)));
    // Both items above have number 0, so the line counts as no menu bar too; the first of them is
    // the one to select.
    if (Recipe().menuBar == 0) bars.Select(1);
    fMenuBars = bars.numbers;
    ShowChoice(fWizard.Dialog(), kMenuBar, std::move(bars));
  }

  // --- Paper ---

  void ShowPaper() {
    if (!Recipe().IsOnPaper()) return;
    SetDialogTextVariable(fWizard.Dialog(), kPaper, DescribePaper(ReadPaper()));
  }
  std::unique_ptr<PrintRecord> ReadPaper() {
    auto record = std::make_unique<PrintRecord>();
    if (!Recipe().paper.empty()) UseOldPrintRecord(*record, Recipe().paper);
    return record;
  }
  // Finds the format within 3 points a side, whichever way the paper lies: 842 x 595 is compared
  // as 595 x 842 and gives A4, landscape. Other sizes show their numbers, and a square counts as
  // upright.
  static std::string DescribePaper(const std::unique_ptr<PrintRecord>& record) {
    Rect paper{};
    GetPaperRect(*record, paper);
    const int width = paper.right - paper.left, height = paper.bottom - paper.top;
    constexpr struct {
      const char* name;
      int width, height;
    } kKnown[] = {{"A3", 842, 1191}, {"A4", 595, 842},     {"A5", 420, 595},
                  {"A6", 298, 420},  {"Letter", 612, 792}, {"Legal", 612, 1008}};
    constexpr int kTolerance = 3;
    std::string name = std::to_string(width) + " x " + std::to_string(height);
    for (const auto& known : kKnown)
      if (std::abs(std::min(width, height) - known.width) <= kTolerance &&
          std::abs(std::max(width, height) - known.height) <= kTolerance)
        name = known.name;
    return name + ", " + TextOf(width <= height ? kUprightText : kLandscapeText);
  }
  void SetUpPage() {
    const auto record = ReadPaper();
    if (!PageSetupDialog(*record)) return;
    // Stored in the format that ReadPaper hands to UseOldPrintRecord, so the two have to change
    // together.
    if (const OwnedHandle stored = GetOldPrintRecord(*record))
      Recipe().paper.assign(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
    Recipe().Set(kUsualPaper, false);
    ShowPaper();
  }

  const uint8_t fKind;
  std::vector<int16_t> fPictures, fMenuBars;
};

}  // namespace

std::unique_ptr<WizardPage> NewOptionsPage(ADialFormWizard& wizard) {
  // In the order of the kinds, which count from 1: kind 2 takes kListLayoutPage.
  constexpr int16_t kPageNumbers[] = {kEntryLayoutPage, kListLayoutPage, kPaperPageLayoutPage,
                                      kPaperListLayoutPage};
  return std::make_unique<OptionsPage>(wizard,
                                       kPageNumbers[static_cast<size_t>(wizard.Recipe().kind) - 1]);
}

}  // namespace zv
