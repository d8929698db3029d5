/*
 * Drives the platform's modal dialogs with scripted clicks and keys and checks what each call
 * hands back. A script goes to UiRun, or a ready answer to UiAnswer, before the call that opens
 * the dialog, because that call returns only once the dialog has closed. The print dialogs leave
 * their choices in the fixture's session, settings and page format, from which the tests read them
 * with the PMGet and PMSessionCopy calls.
 */
#include <filesystem>

#include "platform/dialogs/printing.h"
#include "platform/dialogs/still_image.h"
#include "platform/draw/draw_screen.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class PlatformDialogs : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    PMCreateSession(&fSession);
    PMCreatePrintSettings(&fSettings);
    PMCreatePageFormat(&fFormat);
  }
  void TearDown() override {
    PMRelease(fSettings);
    PMRelease(fFormat);
    PMRelease(fSession);
    UiTest::TearDown();
  }

  PMPrintSession fSession = nullptr;
  PMPrintSettings fSettings = nullptr;
  PMPageFormat fFormat = nullptr;
};

TEST_F(PlatformDialogs, PageSetupTakesNamedAndOtherPapers) {
  Boolean accepted;
  PMRect paper;
  uint16_t orientation;
  double scale;
  UiRun(
      "click \"Page Setup\" 275 63\npopup \"Letter\"\n"
      "click \"Page Setup\" 275 159\npopup \"Landscape\"\n"
      "key tab\nkey tab\nkey tab\ntype \"50\"\nkey return");
  ASSERT_EQ(PMSessionPageSetupDialog(fSession, fFormat, &accepted), 0);
  ASSERT_TRUE(accepted);
  PMGetUnadjustedPaperRect(fFormat, &paper);
  PMGetOrientation(fFormat, &orientation);
  PMGetScale(fFormat, &scale);
  // Letter is 8.5 by 11 inches, 612 by 792 at 72 points to the inch. The unadjusted rectangle
  // stays upright and unscaled although landscape and 50 percent were chosen.
  EXPECT_EQ(paper.right, 612);
  EXPECT_EQ(paper.bottom, 792);
  EXPECT_EQ(orientation, kPMLandscape);
  EXPECT_EQ(scale, 50);

  // A width of 0 doesn't close the dialog, so one more return is needed before 100 can be typed.
  // Widths are in millimetres: 100 * 72 / 25.4 is about 283.5 points.
  UiRun("type \"0\"\nkey return\nkey return\ntype \"100\"\nkey return");  // no paper at first
  PMSessionPageSetupDialog(fSession, fFormat, &accepted);
  PMGetUnadjustedPaperRect(fFormat, &paper);
  EXPECT_NEAR(paper.right, 283.5, 0.1);

  // Cmd+a selects the 1, so that 200 replaces it and gives 567 points instead of being added to it
  // as 1200.
  UiRun("type \"1\"\nkey cmd+a\ntype \"200\"\nkey return");
  PMSessionPageSetupDialog(fSession, fFormat, &accepted);
  PMGetUnadjustedPaperRect(fFormat, &paper);
  EXPECT_NEAR(paper.right, 567, 0.1);

  // Escape has to drop the 100 that was already typed, so the format keeps its 567 points.
  UiRun("type \"100\"\nkey escape");
  PMSessionPageSetupDialog(fSession, fFormat, &accepted);
  EXPECT_FALSE(accepted);
  PMGetUnadjustedPaperRect(fFormat, &paper);
  EXPECT_NEAR(paper.right, 567, 0.1);
}

TEST_F(PlatformDialogs, WhoQuitsCancelsThemFirst) {
  // Starts as true, so that the false below can only come from the dialog.
  Boolean accepted = true;
  UiRun("click \"Print\" 80 232\nidle 9\nquit");  // a dialog that another one has opened
  ASSERT_EQ(PMSessionPrintDialog(fSession, fSettings, fFormat, &accepted), 0);
  EXPECT_FALSE(accepted);
  EventRecord event;
  // The quit that closed the dialogs must still reach the program, here as a high level event.
  ASSERT_TRUE(WaitNextEvent(EventMaskOf(kHighLevelEvent), &event, 10, nullptr));
  EXPECT_EQ(event.message, "aevt"_4);
}

// The window behind them hears of its activation only while they are open.
TEST_F(PlatformDialogs, KeepTheKeysThatOtherWindowsAskFor) {
  // Takes the keyboard focus for its window on activation. Were that to work while the dialog is
  // open, the scripted return would miss the dialog.
  const auto askForKeys = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
    WindowRef window;
    GetEventValue(event, kParamDirect, "wind"_4, window);
    return SetUserFocusWindow(window);
  };
  const WindowRef window = MakeWindow({50, 50, 200, 200});
  constexpr EventTypeSpec kActivation[] = {{kWindowEvents, kWindowActivated}};
  InstallEventHandler(GetWindowEventTarget(window), askForKeys, kActivation, nullptr);
  ShowWindow(window);
  Boolean accepted;
  UiRun("wait \"Page Setup\"\nkey return");
  ASSERT_EQ(PMSessionPageSetupDialog(fSession, fFormat, &accepted), 0);
  EXPECT_TRUE(accepted);
  DisposeWindow(window);
}

TEST_F(PlatformDialogs, PrintSavesAsPDF) {
  // The path is compared as text further down, so links in it are resolved first.
  const std::string path = std::filesystem::canonical(TestHomeFolder()).string() + "/list.pdf";
  Boolean accepted;
  uint32_t number;
  uint16_t type;
  const WindowRef window = ShowNew({50, 50, 200, 200});
  UiAnswer("file", path);
  // Three copies, then two tabs to the first page. The last page stays empty, which reads back as
  // kPMAllPages.
  UiRun("type \"3\"\nkey tab\nkey tab\ntype \"2\"\nclick \"Print\" 80 232");
  ASSERT_EQ(PMSessionPrintDialog(fSession, fSettings, fFormat, &accepted), 0);
  EXPECT_TRUE(accepted);
  PMGetCopies(fSettings, &number);
  EXPECT_EQ(number, 3u);
  PMGetFirstPage(fSettings, &number);
  EXPECT_EQ(number, 2u);
  PMGetLastPage(fSettings, &number);
  EXPECT_EQ(number, kPMAllPages);
  PMSessionGetDestinationType(fSession, fSettings, &type);
  EXPECT_EQ(type, kPMDestinationFile);
  CFOwned<CFURL> place;
  PMSessionCopyDestinationLocation(fSession, fSettings, &place);
  EXPECT_EQ(place->path, path);
  DisposeWindow(window);
}

TEST_F(PlatformDialogs, PrintTakesPagesInEitherOrder) {
  Boolean accepted;
  uint32_t first, last;
  // From 5 to 2 is typed; the dialog swaps them, so the settings hold 2 to 5.
  UiRun("key tab\nkey tab\ntype \"5\"\nkey tab\ntype \"2\"\nkey return");
  ASSERT_EQ(PMSessionPrintDialog(fSession, fSettings, fFormat, &accepted), 0);
  PMGetFirstPage(fSettings, &first);
  PMGetLastPage(fSettings, &last);
  EXPECT_EQ(first, 2u);
  EXPECT_EQ(last, 5u);
  UiRun("type \"0\"\nkey return\nkey return\ntype \"1\"\nkey return");  // no copy at first
  ASSERT_EQ(PMSessionPrintDialog(fSession, fSettings, fFormat, &accepted), 0);
  EXPECT_TRUE(accepted);
}

TEST_F(PlatformDialogs, DocumentsStayPDFsUnderAnotherName) {
  Boolean accepted;
  // The typed name replaces the proposed one together with its ending, and the dialog has to put
  // .pdf back.
  UiRun("click \"Print\" 80 232\nwait \"Save\"\ntype \"Prices\"\nkey return");
  ASSERT_EQ(PMSessionPrintDialog(fSession, fSettings, fFormat, &accepted), 0);
  EXPECT_TRUE(accepted);
  CFOwned<CFURL> place;
  PMSessionCopyDestinationLocation(fSession, fSettings, &place);
  EXPECT_TRUE(place->path.ends_with("/Prices.pdf")) << place->path;
}

TEST_F(PlatformDialogs, ColorsFollowTheSliders) {
  const RGBColor start{0x1234, 0x8000, 0x4000};
  RGBColor chosen;
  // An untouched colour must come back with all 16 bits: 0x1234 would turn into 0x1212 if it went
  // through eight.
  UiRun("key return");
  EXPECT_TRUE(GetColor({0, 0}, "Color"_p, &start, &chosen));
  EXPECT_EQ(chosen, start);
  // Red is dragged to its end and green clicked down to 0. Blue isn't touched, yet its eight bits
  // 0x40 are now doubled to 0x4040.
  UiRun("drag \"Color\" 200 89 405 89\nclick \"Color\" 145 121\nkey return");
  EXPECT_TRUE(GetColor({0, 0}, "Color"_p, &start, &chosen));
  EXPECT_EQ(chosen, (RGBColor{0xFFFF, 0, 0x4040}));
  UiAnswer("color", "cancel");
  EXPECT_FALSE(GetColor({0, 0}, "Color"_p, &start, &chosen));
}

TEST_F(PlatformDialogs, CompressionGivesFormatAndQuality) {
  const ComponentInstance dialog = OpenDefaultComponent(kCompressionSettings, "imag"_4);
  SpatialSettings settings;
  UiRun("click \"Compression\" 405 63\nkey return");
  EXPECT_EQ(SCRequestImageSettings(dialog), 0);
  SCGetInfo(dialog, kSpatialSettings, &settings);
  EXPECT_EQ(settings.codecType, "jpeg"_4);
  EXPECT_EQ(settings.quality, kBestCompressionQuality);
  UiRun("key escape");
  EXPECT_EQ(SCRequestImageSettings(dialog), kErrCancelled);
  CloseComponent(dialog);
}

}  // namespace
}  // namespace zv
