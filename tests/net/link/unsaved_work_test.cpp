/*
 * Tests the list of unsaved work that is asked before a user leaves, and the store that keeps work
 * under the current server's name until that database is open again.
 */
#include "net/link/unsaved_work.h"

#include <gtest/gtest.h>

#include "net/link/kept_work.h"
#include "net/link/server_session.h"

namespace zv {
namespace {

std::string gLog;

TEST(UnsavedWorkTest, TheLatestKindsAreAskedFirstAndMayStopTheUser) {
  RegisterUnsavedWork({.mayLeave = [] { return gLog += "window ", true; }});
  // "page record " has 12 characters, so the first round stops here and the window isn't asked. In
  // the second the log reaches 24, more than 20, and the round goes on.
  RegisterUnsavedWork({.mayLeave = [] { return gLog += "record ", gLog.size() > 20; }});
  RegisterUnsavedWork(
      {.whose = WorkOf::kDesigner, .mayLeave = [] { return gLog += "form ", true; }});
  RegisterUnsavedWork({.mayLeave = [] { return gLog += "page ", true; }});
  EXPECT_FALSE(LeaveUnsavedWork(WorkOf::kUser));
  EXPECT_EQ(gLog, "page record ");
  EXPECT_TRUE(LeaveUnsavedWork(WorkOf::kUser));
  EXPECT_EQ(gLog, "page record page record window ");
}

// Two databases may be worked with in turn.
TEST(KeptWorkTest, WaitsForItsOwnDatabase) {
  const auto texts = [](const std::vector<std::string>& kept) {
    std::string all;
    for (const std::string& text : kept) all += text;
    return all;
  };
  KeptWork<std::string> kept;
  gCurrentServer.name = "One";
  kept.Keep("a", false);
  kept.Keep("b", false);
  // Kept as known already, it is left out of the takes until OfferAgain. BringToOpenDatabase then
  // hands it to Two, though it was kept under One.
  kept.Keep("known", true);
  gCurrentServer.name = "Two";
  EXPECT_FALSE(kept.TakeLatestOfOpenDatabase());
  kept.Keep("c", false);
  EXPECT_EQ(texts(kept.TakeThoseOfOpenDatabase()), "c");
  gCurrentServer.name = "One";
  EXPECT_EQ(kept.TakeLatestOfOpenDatabase(), "b");
  EXPECT_EQ(texts(kept.TakeThoseOfOpenDatabase()), "a");
  kept.OfferAgain();
  gCurrentServer.name = "Two";
  kept.BringToOpenDatabase();
  EXPECT_EQ(texts(kept.TakeThoseOfOpenDatabase()), "known");
  EXPECT_TRUE(kept.IsEmpty());
}

}  // namespace
}  // namespace zv
