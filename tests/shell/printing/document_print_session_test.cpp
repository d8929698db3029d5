/*
 * Checks that a print session respects the margins of the printer and that its settings survive
 * being stored as bytes and read back. Store saves a session into a handle and copies the bytes
 * out; Load gives bytes to another session, and the two are then compared by their page setup.
 */
#include "shell/printing/document_print_session.h"

#include <gtest/gtest.h>

#include "tests/support/damage.h"
#include "tests/support/test_places.h"
#include "toolbox/core/stream.h"

namespace zv {
namespace {

class DocumentPrintSessionTest : public testing::Test {
 protected:
  DocumentPrintSessionTest() { PMTestSink(TestHomeFolder()); }  // A4, whatever the country

  static std::string Store(const VPrintSession& session) {
    OwnedHandle stored;
    EXPECT_EQ(session.SaveToHandle(stored), 0);
    return {*stored, static_cast<size_t>(GetHandleSize(stored.get()))};
  }
  static int32_t Load(VPrintSession& session, std::string_view bytes) {
    return session.LoadFromPtr(bytes.data(), static_cast<int32_t>(bytes.size()));
  }
};

TEST_F(DocumentPrintSessionTest, KeepsMarginsThatThePrinterNeeds) {
  VPrintSession session;
  const PageSetupRecord usual = session.GetPageSetup();
  EXPECT_EQ(usual.paperKind, 9);
  EXPECT_EQ(usual.margins.left % 500, 0);
  EXPECT_GT(usual.margins.left, usual.printerMargins.left);
  session.SetMargins({});
  EXPECT_EQ(session.GetPageSetup().margins, usual.printerMargins);
  session.SetMargins({2000, 2000, 2000, 2000});
  session.SetScale(50);  // twice as much fits
  EXPECT_NEAR(session.GetPageSetup().paperWidth, 2 * usual.paperWidth, 40);
  // A margin of 2000 at scale 50 reads as 2000 * 100 / 50 = 4000.
  EXPECT_EQ(session.GetPageSetup().margins.top, 4000);
  // A scale of 0 is refused, and the 50 set before stays.
  session.SetScale(0);
  EXPECT_EQ(session.GetPageSetup().scale, 50);
}

TEST_F(DocumentPrintSessionTest, TravelsWithItsDocument) {
  VPrintSession session;
  session.SetLandscape(true);
  session.SetMargins({3000, 2500, 2000, 4000});
  const std::string stored = Store(session);
  VPrintSession read;
  EXPECT_EQ(Load(read, stored), 0);
  EXPECT_EQ(read.GetPageSetup(), session.GetPageSetup());

  // What another system has stored beside it goes back there.
  std::string foreign = stored;
  // The length of 11 is given because the string would otherwise end at the first zero byte.
  foreign += std::string("WPRI\0\0\0\3abc", 11);
  EXPECT_EQ(Load(read, foreign), 0);
  EXPECT_NE(Store(read).find("abc"), std::string::npos);
  read.SetLandscape(false);
  EXPECT_EQ(Store(read).find("abc"), std::string::npos);

  EXPECT_EQ(Load(read, "no settings at all"), kNoPrintSettings);
  // The fixed seed repeats the same damage on each run. Whether a load succeeds doesn't matter,
  // but the session, used again each time, must keep a positive scale.
  std::mt19937 random(7);
  for (int i = 0; i < 500; ++i) {
    Load(read, Damaged(stored, random));
    ASSERT_GT(read.GetPageSetup().scale, 0);
  }
}

}  // namespace
}  // namespace zv
