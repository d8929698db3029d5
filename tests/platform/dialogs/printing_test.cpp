/*
 * Prints through the session calls and checks page geometry, saved forms of the settings, and
 * where finished documents end up: a test folder, a file, a printer's queue or a preview. A
 * document runs from PMSessionBeginDocument through BeginPage and drawing into the page's port to
 * PMSessionEndDocument, which delivers it and returns the error of the whole job. The fixture's
 * session, settings and format are shared by these steps. For queues the tests put shell scripts
 * named lpstat and lp in front on PATH.
 */
#include "platform/dialogs/printing.h"

#include <cairo.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Gives an empty string for a file that doesn't exist as well as for an empty one, so comparing
// with "" also tests that a file is there.
std::string ReadFile(const std::string& path) {
  std::ostringstream text;
  text << std::ifstream(path, std::ios::binary).rdbuf();
  return text.str();
}

CFOwned<CFURL> Place(const std::string& path) {
  CFOwned<CFURL> url(new CFURL);
  url->path = path;
  return url;
}

class Printing : public ::testing::Test {
 protected:
  Printing() {
    PMCreateSession(&fSession);
    PMCreatePrintSettings(&fSettings);
    PMCreatePageFormat(&fFormat);
    PMSetJobName(fSettings, "Invoices"_p);
  }
  // The sink belongs to no session and would outlast the test, so it is reset here even for tests
  // that never set one.
  ~Printing() override {
    PMRelease(fSettings);
    PMRelease(fFormat);
    PMRelease(fSession);
    PMTestSink("");
  }

  // Opens a page and makes its port the current one, so that plain drawing calls land on it. The
  // page is left open; PMSessionEndDocument also accepts a document whose last page wasn't ended.
  CGrafPtr BeginPage() {
    PMSessionBeginPage(fSession, nullptr, nullptr);
    CGrafPtr port = nullptr;
    PMSessionGetGraphicsContext(fSession, nullptr, &port);
    SetPort(port);
    return port;
  }

  std::string ClassicRecord() {
    Handle record = nullptr;
    EXPECT_EQ(PMSessionMakeOldPrintRecord(fSession, fSettings, fFormat, &record), 0);
    // The bytes are copied before the handle goes, so callers own nothing but the string.
    std::string bytes(*record, static_cast<size_t>(GetHandleSize(record)));
    DisposeHandle(record);
    return bytes;
  }

  PMPrintSession fSession = nullptr;
  PMPrintSettings fSettings = nullptr;
  PMPageFormat fFormat = nullptr;
};

TEST_F(Printing, RectanglesAreTurnedAndScaled) {
  const PMRect letter{0, 0, 792, 612};
  PMRect page, paper;
  ASSERT_EQ(PMSetUnadjustedPaperRect(fFormat, &letter), 0);
  PMGetAdjustedPageRect(fFormat, &page);
  // A margin of 18 points is taken off on each side: 612 - 36 is 576 and 792 - 36 is 756. The
  // page's own corner is the origin.
  EXPECT_EQ(page.right, 576);
  EXPECT_EQ(page.bottom, 756);

  PMSetOrientation(fFormat, kPMLandscape);
  PMSetScale(fFormat, 50);
  PMGetAdjustedPageRect(fFormat, &page);
  PMGetAdjustedPaperRect(fFormat, &paper);
  // Landscape swaps the sides, and at 50 percent twice as many units fit on the paper. The margin
  // grows likewise from 18 to 36 units, which puts the paper's left edge at -36.
  EXPECT_EQ(page.right, 2 * 756);
  EXPECT_EQ(page.bottom, 2 * 576);
  EXPECT_EQ(paper.left, -36);
  EXPECT_EQ(paper.right - paper.left, 2 * 792);
  PMGetUnadjustedPaperRect(fFormat, &paper);
  EXPECT_EQ(paper.right, 612);

  // A height of 30 is less than the two margins of 18 together, so no page would be left.
  const PMRect tiny{0, 0, 30, 612};
  EXPECT_EQ(PMSetUnadjustedPaperRect(fFormat, &tiny), kPMParamErr);
  EXPECT_EQ(PMSetOrientation(fFormat, 5), kPMParamErr);
  EXPECT_EQ(PMSetScale(fFormat, 0), kPMParamErr);
}

TEST_F(Printing, ClassicRecordKeepsLayoutAndRange) {
  const PMRect paper{0, 0, 900, 500};
  PMSetUnadjustedPaperRect(fFormat, &paper);
  PMSetOrientation(fFormat, kPMLandscape);
  PMSetScale(fFormat, 80);
  PMSetCopies(fSettings, 3);
  PMSetFirstPage(fSettings, 2);
  const std::string bytes = ClassicRecord();
  ASSERT_EQ(bytes.size(), 120u);
  // The record's numbers are big-endian and 16 bits wide, so an index here is the byte offset
  // halved.
  const auto* words = reinterpret_cast<const be16*>(bytes.data());
  EXPECT_EQ(words[0], 1);
  EXPECT_EQ(words[62 / 2], 2);
  // No last page was set. The record writes 32767 for that, and converting it back has to give
  // kPMAllPages again.
  EXPECT_EQ(words[64 / 2], 32767);
  EXPECT_EQ(words[66 / 2], 3);
  // The resolution and page rectangle at offset 2 are repeated at offset 32.
  EXPECT_EQ(bytes.substr(2, 14), bytes.substr(32, 14));

  Handle record = NewHandle(120);
  std::memcpy(*record, bytes.data(), bytes.size());
  PMPrintSettings settings;
  PMPageFormat format;
  ASSERT_EQ(PMSessionConvertOldPrintRecord(fSession, record, &settings, &format), 0);
  // Conversion makes new objects. They are copied into the fixture's own because ClassicRecord
  // writes from those, and a second record equal to the first shows that nothing was lost.
  PMCopyPageFormat(format, fFormat);
  PMCopyPrintSettings(settings, fSettings);
  PMRelease(format);
  PMRelease(settings);
  EXPECT_EQ(ClassicRecord(), bytes);
  uint32_t last;
  PMGetLastPage(fSettings, &last);
  EXPECT_EQ(last, kPMAllPages);

  // Without our mark the paper's rectangle counts, at the record's resolution.
  std::memset(*record + 82, 0, 38);
  HPtr<be16>(record)[2] = HPtr<be16>(record)[3] = 144;
  *reinterpret_cast<beRect*>(*record + 16) = Rect{-10, -10, 990, 1430};
  ASSERT_EQ(PMSessionConvertOldPrintRecord(fSession, record, &settings, &format), 0);
  PMRect sheet;
  uint16_t orientation;
  PMGetUnadjustedPaperRect(format, &sheet);
  PMGetOrientation(format, &orientation);
  // The rectangle is 1000 high and 1440 wide at 144 to the inch, so 500 by 720 points. Being wider
  // than high it means landscape, while the unadjusted sheet is given upright.
  EXPECT_EQ(sheet.right, 500);
  EXPECT_EQ(sheet.bottom, 720);
  EXPECT_EQ(orientation, kPMLandscape);
  PMRelease(format);
  PMRelease(settings);
  DisposeHandle(record);
}

TEST_F(Printing, FlattenedFormsComeBackAndOthersAreRefused) {
  // Letters beyond ASCII and the characters & < > would break a flat form that is marked-up text,
  // unless they are escaped on the way out and restored on the way in.
  const auto name = CFStringCreateWithCString("M\xC3\xBCller & <S\xC3\xB6hne>", kTextEncodingUTF8);
  PMSetJobNameCFString(fSettings, name.get());
  PMSetLastPage(fSettings, 7);
  PMSetScale(fFormat, 33.3);
  Handle flatSettings, flatFormat;
  ASSERT_EQ(PMFlattenPrintSettings(fSettings, &flatSettings), 0);
  ASSERT_EQ(PMFlattenPageFormat(fFormat, &flatFormat), 0);
  const Size size = GetHandleSize(flatSettings);
  EXPECT_EQ(std::string(*flatSettings + size - 2, 2), ">\n");

  PMPrintSettings settings;
  PMPageFormat format;
  // The flat form of a page format must not pass for print settings.
  EXPECT_EQ(PMUnflattenPrintSettings(flatFormat, &settings), kPMParamErr);
  ASSERT_EQ(PMUnflattenPrintSettings(flatSettings, &settings), 0);
  ASSERT_EQ(PMUnflattenPageFormat(flatFormat, &format), 0);
  uint32_t last;
  double scale;
  PMGetLastPage(settings, &last);
  PMGetScale(format, &scale);
  EXPECT_EQ(last, 7u);
  // Compared exactly, though 33.3 has no exact binary form: the flat form has to carry enough
  // digits to give the same double.
  EXPECT_EQ(scale, 33.3);
  Handle again;
  PMFlattenPrintSettings(settings, &again);
  // Equal bytes after a second flattening also cover what isn't read singly here, such as the job
  // name.
  EXPECT_EQ(std::string(*again, GetHandleSize(again)), std::string(*flatSettings, size));
  for (Handle h : {flatSettings, flatFormat, again}) DisposeHandle(h);
  PMRelease(settings);
  PMRelease(format);
}

int idleCalls = 0;

TEST_F(Printing, DocumentsOfTestsGoToTheSink) {
  const std::string folder = TestHomeFolder() + "/printed";
  PMTestSink(folder);
  PMSetColorMode(fSettings, kPMGray);
  PMSetFirstPage(fSettings, 2);
  // Page 1 comes before the first page wanted and is dropped. It still gets a valid port, so the
  // drawing loop needs no special case, but only page 2 is counted and becomes p1.png.
  PMSessionDropEarlyPages(fSession, true);
  PMSessionSetIdleProc(fSession, [] { ++idleCalls; });
  ASSERT_EQ(PMSessionBeginDocument(fSession, fSettings, fFormat), 0);
  const RGBColor red{0xFFFF, 0, 0};
  Rect bounds;
  for (int page = 1; page <= 2; ++page) {
    const CGrafPtr port = BeginPage();
    ASSERT_TRUE(IsValidPort(port));
    GetPortBounds(port, &bounds);
    RGBForeColor(&red);
    PaintRect(&bounds);
    PMSessionEndPage(fSession);
    // The port ends with its page, so a pointer kept from an earlier page can't be drawn into.
    EXPECT_FALSE(IsValidPort(port));
  }
  // An A4 sheet of 595 by 842 points, moved by the margin: 842 - 18 is 824 and 595 - 18 is 577.
  EXPECT_EQ(bounds, (Rect{-18, -18, 824, 577})) << "the sheet around the page";
  ASSERT_EQ(PMSessionEndDocument(fSession), 0);
  EXPECT_GE(idleCalls, 5);

  EXPECT_TRUE(ReadFile(folder + "/job-001.pdf").starts_with("%PDF"));
  EXPECT_NE(ReadFile(folder + "/job-001-p1.png"), "");
  EXPECT_FALSE(std::filesystem::exists(folder + "/job-001-p2.png"));
  EXPECT_EQ(ReadFile(folder + "/job-001.txt"),
            "title: Invoices\ndestination: printer ZvPDF\ncopies: 1\nrange: 2 to all\n"
            "colour mode: 2\npages: 1\n");
}

TEST_F(Printing, CancelledDocumentsLeaveNothing) {
  const std::string folder = TestHomeFolder() + "/cancelled";
  PMTestSink(folder);
  PMSessionBeginDocument(fSession, fSettings, fFormat);
  BeginPage();
  PMSessionEndPage(fSession);
  PMSessionSetError(fSession, kPMCancel);
  // After an error pages can still be begun and drawn on; the error shows when the page and the
  // document end.
  EXPECT_TRUE(IsValidPort(BeginPage()));
  EXPECT_EQ(PMSessionEndPage(fSession), kPMCancel);
  EXPECT_EQ(PMSessionEndDocument(fSession), kPMCancel);
  // Throws if the folder itself doesn't exist, so this asks for a folder that was made and is
  // empty.
  EXPECT_TRUE(std::filesystem::is_empty(folder));
  // A new document starts without the old one's error.
  EXPECT_EQ(PMSessionBeginDocument(fSession, fSettings, fFormat), 0);
}

TEST_F(Printing, PicturesBecomeAFileForEachPage) {
  const std::string path = TestHomeFolder() + "/page.pict";
  const auto format =
      CFStringCreateWithCString("application/vnd.apple.printing-pict", kTextEncodingASCII);
  PMSessionSetDestination(fSession, fSettings, kPMDestinationFile, format.get(), Place(path).get());
  PMSessionBeginDocument(fSession, fSettings, fFormat);
  for (int page = 1; page <= 2; ++page) {
    BeginPage();
    // The dot is as many pixels wide as the page's number, which tells the two files apart.
    const Rect dot{0, 0, 1, static_cast<int16_t>(page)};
    PaintRect(&dot);
    PMSessionEndPage(fSession);
  }
  ASSERT_EQ(PMSessionEndDocument(fSession), 0);

  // A picture file begins with 512 bytes that aren't part of the picture; they are skipped below
  // before the rest goes into a handle.
  EXPECT_EQ(ReadFile(path).substr(0, 512), std::string(512, '\0'));
  const std::string second = ReadFile(TestHomeFolder() + "/page-2.pict").substr(512);
  const auto picture = reinterpret_cast<PicHandle>(NewHandle(static_cast<Size>(second.size())));
  std::memcpy(*picture, second.data(), second.size());
  const DrawTestPage shown({0, 0, 2, 4});
  SetPort(shown.Port());
  Rect frame;
  DrawPicture(picture, QDGetPictureBounds(picture, &frame));
  EXPECT_EQ(DrawTestText(shown.Port()), "##..\n....\n");
  KillPicture(picture);
}

// Most of a document's fonts and lists are written when it ends.
TEST_F(Printing, NoDocumentThatLostItsEndOnAFullDisk) {
  const std::string path = TestHomeFolder() + "/page.pdf";
  const auto format = CFStringCreateWithCString("application/pdf", kTextEncodingASCII);
  const auto print = [&] {
    PMSessionSetDestination(fSession, fSettings, kPMDestinationFile, format.get(),
                            Place(path).get());
    PMSessionBeginDocument(fSession, fSettings, fFormat);
    BeginPage();
    MoveTo(20, 20);
    DrawString("Invoice"_p);
    return PMSessionEndDocument(fSession);
  };
  ASSERT_EQ(print(), 0);
  const std::string whole = ReadFile(path);
  // Writing past the limit raises SIGXFSZ, which would end the process. Ignored, it lets the write
  // fail with an error, as on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  // One byte less than the whole document needs. Only the soft limit is lowered, since a process
  // without privileges couldn't raise the hard one again.
  const rlimit full{whole.size() - 1, RLIM_INFINITY}, none{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &full);
  const OSStatus result = print();
  setrlimit(RLIMIT_FSIZE, &none);
  EXPECT_NE(result, 0);
  // The failed job must leave the earlier document at the same path as it was.
  EXPECT_EQ(ReadFile(path), whole);
}

TEST_F(Printing, NoDocumentWhosePageLacksItsEnd) {
  const std::string folder = TestHomeFolder() + "/faults";
  PMTestSink(folder);
  for (const double scale : {1, 0}) {  // what cairo can't do ends all drawing on the page
    PMSessionBeginDocument(fSession, fSettings, fFormat);
    const CGrafPtr port = BeginPage();
    // A scale of 0 puts the cairo context into an error state in which the text below isn't drawn.
    // The job then has to fail; the scale of 1 shows that the same steps succeed otherwise.
    DrawWithCairo(port, {0, 0, 9, 9}, [scale](cairo_t* page) { cairo_scale(page, scale, scale); });
    MoveTo(20, 20);
    DrawString("Invoice"_p);
    EXPECT_EQ(PMSessionEndDocument(fSession) == 0, scale == 1);
  }
}

TEST_F(Printing, DocumentsOfTheFilePrinterAreNamedAfterTheirJob) {
  PMSetJobName(fSettings, "In/out: 1"_p);
  for (int job = 1; job <= 2; ++job) {
    PMSessionBeginDocument(fSession, fSettings, fFormat);
    BeginPage();
    ASSERT_EQ(PMSessionEndDocument(fSession), 0);
  }
  std::vector<std::string> names;
  // Searches the whole home folder, so the test doesn't depend on which folder in it the file
  // printer uses.
  for (const auto& item : std::filesystem::recursive_directory_iterator(TestHomeFolder()))
    if (item.path().filename().string().starts_with("In")) names.push_back(item.path().filename());
  std::ranges::sort(names);
  // Slash and colon become hyphens, and the second job gets a number instead of replacing the
  // first. It sorts first because a space comes before a full stop.
  EXPECT_EQ(names, (std::vector<std::string>{"In-out- 1 2.pdf", "In-out- 1.pdf"}));
}

// Stands for a program of the printing system.
void MakeProgram(const std::string& path, const std::string& script) {
  // The unnamed stream is closed at the end of this statement. A script still open for writing
  // might not be complete or might refuse to run.
  std::ofstream(path) << "#!/bin/sh\n" << script << '\n';
  std::filesystem::permissions(path, std::filesystem::perms::owner_all);
}

TEST_F(Printing, PrintersGetTheDocumentFromTheirQueue) {
  const std::string folder = TestHomeFolder(), seen = folder + "/seen";
  MakeProgram(folder + "/lpstat", "[ $1 = -e ] && printf 'Office\\nLab\\n'");
  // Notes its arguments one to a line. Eleven of them, from -d to --, come before the document's
  // path, so after the shift $1 is that path and its first four bytes are added.
  MakeProgram(folder + "/lp",
              "printf '%s\\n' \"$@\" >" + seen + "; shift 11; head -c 4 \"$1\" >>" + seen);
  // The folder stands first so that its scripts win, and the old PATH follows because the scripts
  // need tools such as head.
  setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);

  CFOwned<CFArray> printers;
  PMServerCreatePrinterList(nullptr, &printers);
  // The two queues and the printer that writes files.
  EXPECT_EQ(printers->values.size(), 3u);
  ASSERT_EQ(PMSessionSetCurrentPrinter(fSession, CFSTR("Lab")), 0);
  PMSetCopies(fSettings, 2);
  // Looks like an option and holds shell characters. It has to arrive as one unchanged argument,
  // which it wouldn't if the command went through a shell.
  PMSetJobName(fSettings, "-x; $(list)"_p);
  const auto print = [&] {
    PMSessionBeginDocument(fSession, fSettings, fFormat);
    BeginPage();
    return PMSessionEndDocument(fSession);
  };
  EXPECT_EQ(print(), 0);
  const std::string text = ReadFile(seen);
  EXPECT_TRUE(
      text.starts_with("-d\nLab\n-n\n2\n-t\n-x; $(list)\n-o\nmedia=A4\n"
                       "-o\ncollate=true\n--\n/"))
      << text;
  EXPECT_TRUE(text.ends_with("\n%PDF")) << text;

  MakeProgram(folder + "/lp", "exit 1");
  EXPECT_EQ(print(), kPMPrintFailedErr);
  EXPECT_EQ(PMSessionError(fSession), kPMPrintFailedErr);
}

TEST_F(Printing, TheOnlyPrinterIsTheUsualOne) {
  const std::string folder = TestHomeFolder();
  // Names one queue for -e and no default for other questions, so the session has to choose that
  // queue by itself.
  MakeProgram(folder + "/lpstat",
              "[ $1 = -e ] && echo Office || echo no system default destination");
  setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
  PMPrinter printer = nullptr;
  ASSERT_EQ(PMSessionGetCurrentPrinter(fSession, &printer), 0);
  EXPECT_EQ(PMPrinterGetID(printer)->text, u"Office");
}

TEST_F(Printing, ASlowPrintingSystemHoldsNobodyUp) {
  const std::string folder = TestHomeFolder();
  // Notes that it was asked and then hangs until the file "ready" exists.
  MakeProgram(folder + "/lpstat", "echo $1 >>" + folder + "/asked\nwhile [ ! -e " + folder +
                                      "/ready ]; do sleep 0.02; done\necho Office");
  setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
  CFOwned<CFArray> printers;
  PMServerCreatePrinterList(nullptr, &printers);
  EXPECT_EQ(printers->values.size(), 1u) << "documents can still be written";
  // Lets the script answer. The loop below keeps asking for the list, and each of those calls has
  // to use the question already under way.
  std::ofstream(folder + "/ready") << "now";
  while (printers->values.size() < 2) PMServerCreatePrinterList(nullptr, &printers);
  EXPECT_EQ(ReadFile(folder + "/asked"), "-e\n") << "the question was only put once";
}

TEST_F(Printing, AJobThatThePrintingSystemDoesntTakeCanBeStopped) {
  const std::string folder = TestHomeFolder();
  MakeProgram(folder + "/lpstat", "echo Office");
  // With exec the sleep takes the shell's place, so stopping the process that was started stops
  // the sleep too.
  MakeProgram(folder + "/lp", "exec sleep 600");
  setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
  ASSERT_EQ(PMSessionSetCurrentPrinter(fSession, CFSTR("Office")), 0);
  PMSessionBeginDocument(fSession, fSettings, fFormat);
  BeginPage();
  PMSessionEndPage(fSession);
  static PMPrintSession stopped;
  stopped = fSession;
  // Set only after the page has ended, so that the cancel falls into PMSessionEndDocument, which
  // must return long before the 600 seconds are over.
  PMSessionSetIdleProc(fSession, [] { PMSessionSetError(stopped, kPMCancel); });
  EXPECT_EQ(PMSessionEndDocument(fSession), kPMCancel);
}

TEST_F(Printing, PreviewsAreOpenedOutside) {
  const std::string log = TestHomeFolder() + "/opened";
  setenv("ZV_OPEN_LOG", log.c_str(), 1);
  PMSessionSetDestination(fSession, fSettings, kPMDestinationPreview, nullptr, nullptr);
  PMSessionBeginDocument(fSession, fSettings, fFormat);
  BeginPage();
  EXPECT_EQ(PMSessionEndDocument(fSession), 0);
  std::string opened = ReadFile(log);
  // Has to stop the test when empty, as pop_back, which takes off the line's end, isn't allowed on
  // an empty string.
  ASSERT_NE(opened, "");
  opened.pop_back();
  EXPECT_TRUE(ReadFile(opened).starts_with("%PDF")) << opened;
  std::filesystem::remove(opened);
}

TEST_F(Printing, UnknownPrintersAreRefused) {
  PMTestSink(TestHomeFolder());
  // A refused name leaves the session on its former printer, here the one that writes files.
  EXPECT_EQ(PMSessionSetCurrentPrinter(fSession, CFSTR("Nowhere")), kPMParamErr);
  PMPrinter printer;
  PMSessionGetCurrentPrinter(fSession, &printer);
  EXPECT_EQ(PMPrinterGetID(printer)->text, CFSTR(kPMFilePrinter)->text);
  EXPECT_EQ(PMSessionSetCurrentPrinter(fSession, PMPrinterGetID(printer)), 0);
}

}  // namespace
}  // namespace zv
