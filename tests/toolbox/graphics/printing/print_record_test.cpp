/*
 * Takes print records through resetting, storing, byte swapping, damage and printing. Sample
 * differs from a new record in page, copies and range, and Describe puts these into one line, so a
 * lost setting shows at once. Printing needs a StPrintSession that is held throughout, and then
 * the calls in order: begin the document, begin a page, end both.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/draw/draw_port.h"
#include "tests/support/damage.h"
#include "tests/support/test_places.h"
#include "toolbox/graphics/printing/print_session.h"
#include "toolbox/graphics/printing/stored_print_record.h"

namespace zv {
namespace {

std::string TextOf(const OwnedHandle& handle) {
  return {*handle.get(), static_cast<size_t>(GetHandleSize(handle.get()))};
}

// Landscape, half its size, three copies of pages 2 to 5.
PrintRecord Sample() {
  PrintRecord record;
  PMSetOrientation(record.Format(), kPMLandscape);
  PMSetScale(record.Format(), 50);
  PMSetCopies(record.Settings(), 3);
  PMSetFirstPage(record.Settings(), 2);
  PMSetLastPage(record.Settings(), 5);
  return record;
}

std::string Describe(const PrintRecord& record) {
  Rect page;
  GetPageRect(record, page);
  uint32_t copies = 0, first = 0, last = 0;
  PMGetCopies(record.Settings(), &copies);
  PMGetFirstPage(record.Settings(), &first);
  PMGetLastPage(record.Settings(), &last);
  // A range without an end has nothing after its dash, as in "1 of 1-".
  return std::to_string(page.right) + "x" + std::to_string(page.bottom) + ", " +
         std::to_string(copies) + " of " + std::to_string(first) + "-" +
         (last == kPMAllPages ? "" : std::to_string(last));
}

class PrintRecordTest : public testing::Test {
 protected:
  PrintRecordTest() { PMTestSink(TestHomeFolder()); }  // A4, whatever the machine's country
};

TEST_F(PrintRecordTest, CopiesAndResetsItsRange) {
  PrintRecord copy = Sample();
  // The plain page is 559 by 806. Landscape turns it, and at half the size twice as much fits on
  // it: 1612 by 1118.
  EXPECT_EQ(Describe(copy), "1612x1118, 3 of 2-5");
  ResetPrintRange(copy);
  EXPECT_EQ(Describe(copy), "1612x1118, 1 of 1-");
  EXPECT_EQ(Describe(Sample()), "1612x1118, 3 of 2-5");
}

TEST_F(PrintRecordTest, KeepsThePageButNotTheDocumentThatWasPrinted) {
  PrintRecord record = Sample();
  record.destination = kPrintToPdfFile;
  record.destinationPath = u"/customers.pdf";
  // Copies, range, destination and path go back to their defaults; orientation and scale stay.
  ForgetLastDocument(record);
  EXPECT_EQ(Describe(record), "1612x1118, 1 of 1-");
  EXPECT_TRUE(record.destinationPath.empty());
  EXPECT_EQ(record.destination, kNoPrintDestination);
}

TEST_F(PrintRecordTest, ComesBackFromItsStoredForm) {
  const std::string stored = TextOf(PrintRecordBuildStored(Sample()));
  PrintRecord read;
  EXPECT_TRUE(PrintRecordApplyStored(read, stored));
  EXPECT_EQ(Describe(read), "1612x1118, 3 of 2-5");

  // Who knows only the classic record has changed that: four copies, upright paper.
  const std::string upright = TextOf(GetOldPrintRecord(PrintRecord()));
  std::string changed = stored;
  // The classic record takes up the 120 bytes from 66 on. Once it differs from the newer data
  // stored beside it, it wins, and page and range come from it.
  changed.replace(66, 120, upright);
  EXPECT_TRUE(PrintRecordApplyStored(read, changed));
  EXPECT_EQ(Describe(read), "559x806, 1 of 1-");

  // The case without sizes ends at 14 + 172 = 186, just like the classic record alone. It differs
  // in the eight zero bytes from 6 on, and these make it acceptable. A refused record keeps its
  // defaults.
  struct {
    const char* what;
    std::string bytes;
    bool isTaken;
  } const cases[] = {
      {"the classic record alone", stored.substr(0, 66 + 120), false},
      {"a byte more", stored + "x", false},
      {"a byte less", stored.substr(0, stored.size() - 1), false},
      {"an image outside", std::string("\x7F\0\0\0", 4) + stored.substr(4), false},
      {"without sizes", stored.substr(0, 6) + std::string(8, '\0') + stored.substr(14, 172), true},
      {"nothing", "", false},
  };
  for (const auto& one : cases) {
    PrintRecord record;
    EXPECT_EQ(PrintRecordApplyStored(record, one.bytes), one.isTaken) << one.what;
    EXPECT_EQ(Describe(record), one.isTaken ? "1612x1118, 3 of 2-5" : "559x806, 1 of 1-")
        << one.what;
  }
  // Nothing is expected of the cut forms but that reading them ends well.
  for (size_t size = 0; size < stored.size(); ++size)
    PrintRecordApplyStored(read, stored.substr(0, size));
}

// Whatever they say, there are pages to print on and an end to them.
TEST_F(PrintRecordTest, DamagedOnesHaveUsablePages) {
  const std::string stored = TextOf(PrintRecordBuildStored(Sample()));
  // The fixed seed gives the same damage in each run, so a failing round can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    const std::string damaged = Damaged(stored, random);
    PrintRecord record;
    // The result doesn't matter: refused or taken, the record must have a page that isn't empty.
    PrintRecordApplyStored(record, damaged);
    Rect page;
    GetPageRect(record, page);
    ASSERT_FALSE(EmptyRect(&page)) << round << ": " << Describe(record);
    const OwnedHandle turned(NewHandleOf(damaged.data(), damaged.size()));
    SwapPrintRecordBytes(turned.get());
  }
}

TEST_F(PrintRecordTest, TurnsTheBytesOfAnotherMachine) {
  const OwnedHandle stored = PrintRecordBuildStored(Sample());
  const std::string before = TextOf(stored);
  SwapPrintRecordBytes(stored.get());
  // The number 66 of four bytes and the 1 of two bytes are turned separately, so 0x42 comes first
  // and then 1 in the fifth byte.
  EXPECT_EQ(TextOf(stored).substr(0, 6), std::string("\x42\0\0\0\1\0", 6));
  // Ten bytes end long before the classic record at 66.
  OwnedHandle cut(NewHandleOf(before.data(), 10));
  SwapPrintRecordBytes(cut.get());
}

TEST_F(PrintRecordTest, PrintsWithItsPrinterAndDestination) {
  PrintRecord record;
  EXPECT_FALSE(SetPrintRecordPrinter(record, u"No such printer"));
  EXPECT_TRUE(SetPrintRecordPrinter(record, u"ZvPDF"));
  // Printers are chosen by their identifier, and the name to show is another one.
  EXPECT_EQ(GetPrintRecordPrinterName(record), u"PDF file in Documents");
  ASSERT_FALSE(ListPrinters().empty());
  record.destination = kPrintToFax;

  const StPrintSession session;
  EXPECT_EQ(PrintSessionBeginDocument(record), kPMPrintFailedErr);
  // A document that failed to begin is ended all the same, and that reports an error too.
  EXPECT_NE(PrintSessionEndDocument(), 0);
  record.destination = kPrintToPrinter;
  EXPECT_EQ(PrintSessionBeginDocument(record), 0);
  // There is a context only between the beginning and the end of a page.
  EXPECT_FALSE(PrintSessionGetGraphicsContext());
  EXPECT_EQ(PrintSessionBeginPage(), 0);
  EXPECT_TRUE(PrintSessionGetGraphicsContext());
  EXPECT_EQ(PrintSessionEndPage(), 0);
  EXPECT_EQ(PrintSessionEndDocument(), 0);
}

TEST_F(PrintRecordTest, PrintsOnNoOtherPrinterThanItsOwn) {
  PrintRecord record;
  record.printer = u"Office";  // which is switched off
  const StPrintSession session;
  EXPECT_EQ(PrintSessionBeginDocument(record), kPMPrintFailedErr);
  EXPECT_NE(PrintSessionEndDocument(), 0);
  // Writing to a file doesn't need the record's printer, so the same record now works.
  record.destination = kPrintToPdfFile;
  EXPECT_EQ(PrintSessionBeginDocument(record), 0);
  EXPECT_EQ(PrintSessionBeginPage(), 0);
  // The page is still open here; ending the document copes with that.
  EXPECT_EQ(PrintSessionEndDocument(), 0);
}

TEST(PrintersTest, OneDocumentDoesNotGoToThePrinterOfAnother) {
  const std::string folder = TestHomeFolder(), program = folder + "/lpstat";
  // Answers for the system's lpstat with two printers, Office and Lab, when asked with -e.
  std::ofstream(program) << "#!/bin/sh\n[ $1 = -e ] && printf 'Office\\nLab\\n'\n";
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  // The folder goes in front of the path, so that this lpstat is found before a real one.
  setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
  PrintRecord own, usual;
  const StPrintSession held;  // by a job
  ASSERT_TRUE(SetPrintRecordPrinter(own, u"Office"));
  // Choosing Office for one record must not change the other, even while a session is held.
  EXPECT_EQ(GetPrintRecordPrinterID(usual), u"ZvPDF");
  EXPECT_EQ(GetPrintRecordPrinterID(own), u"Office");
}

}  // namespace
}  // namespace zv
