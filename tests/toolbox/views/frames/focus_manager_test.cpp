/*
 * Checks how the keyboard focus moves between frames under one view, who is told of it and where
 * keys go. Three probe frames, marked 1 to 3, log what reaches them, and a listener records each
 * change as a pair of old and new frame. The view at the top passes messages on to its focus
 * manager, which is how a request from a frame gets there.
 */
#include "toolbox/views/frames/focus_manager.h"

#include <gtest/gtest.h>

#include "tests/toolbox/views/frames/probe_frame.h"

namespace zv {
namespace {

// The top of a tree, as windows are.
class FocusArea final : public VView {
 public:
  explicit FocusArea(const VRect& bounds) : VView(nullptr, &bounds) {}
  VFocusMgr manager{nullptr};
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    return manager.HandleMessage(sender, message, parameter);
  }
};

struct Listener final : VFrame {
  using VFrame::VFrame;
  std::vector<std::pair<VFrame*, VFrame*>> changes;
  bool leaves = false;
  // Can leave the list of listeners while the manager is telling them, which the manager has to
  // survive.
  void FocusChanged(VFrame* old, VFrame* now) override {
    changes.emplace_back(old, now);
    if (leaves) SetFocusListener(false);
  }
};

class FocusManagerTest : public testing::Test {
 protected:
  FocusManagerTest() {
    int place = 0;
    for (ProbeFrame** frame : {&first, &second, &third}) {
      *frame = new ProbeFrame(&area, static_cast<char>('1' + place++), log);
      (*frame)->SetActive(true);
    }
    listener = new Listener(&area);
    listener->SetFocusListener(true);
  }
  // Sends one Tab, checks the result and returns the frame that has the focus afterwards, or null.
  VFrame* Tab(bool cycles = true, KeyResult expected = kKeyUsed) {
    VKeySwitch tab(0, kTabKey, false, false, false);
    EXPECT_EQ(area.manager.HandleKey(tab, cycles), expected);
    return area.manager.GetFocus();
  }

  // Stands before the area so that it is destroyed after the frames that write to it.
  std::string log;
  FocusArea area{VRect(0, 0, 10, 10)};
  ProbeFrame *first, *second, *third;
  Listener* listener;
};

TEST_F(FocusManagerTest, TabGoesRoundTheActiveFrames) {
  area.manager.EnsureFocus();
  EXPECT_TRUE(first->HasFocus());
  second->SetActive(false);
  EXPECT_EQ(Tab(), third);
  EXPECT_EQ(Tab(), first);
  // A frame that will not resign blocks both the Tab key and requests from other frames.
  first->resigns = false;
  EXPECT_EQ(Tab(true, kKeyNotUsed), first);
  EXPECT_FALSE(third->RequestFocus());
  first->resigns = true;
  // The second is inactive and the third hidden, so Tab finds nowhere to go and is not used.
  third->SetVisible(false);
  EXPECT_EQ(Tab(true, kKeyNotUsed), first);
}

TEST_F(FocusManagerTest, TabLeavesAnAreaThatDoesNotCycle) {
  first->RequestFocus();
  EXPECT_EQ(VFocusMgr::GetActive(), &area.manager);
  // Two active frames follow the first, yet without cycling the key leaves the area at once and no
  // manager is active any more.
  EXPECT_EQ(Tab(false, kKeyLeavesForward), nullptr);
  EXPECT_FALSE(first->HasFocus());
  EXPECT_EQ(VFocusMgr::GetActive(), nullptr);
}

TEST_F(FocusManagerTest, TellsListenersOncePerChange) {
  first->RequestFocus();
  EXPECT_EQ(area.manager.HandleMessage(first, kRequestFocus, 0), 0);  // has it already
  second->TakeFocus();
  EXPECT_FALSE(first->HasFocus());
  using Changes = std::vector<std::pair<VFrame*, VFrame*>>;
  EXPECT_EQ(listener->changes, (Changes{{nullptr, first}, {first, second}}));

  listener->leaves = true;
  // Destroying the focused frame is a change as well. The listener hears of it, leaves during that
  // call and so misses the request of the third.
  DestroyFrame(second);
  EXPECT_EQ(listener->changes.size(), 3u);
  EXPECT_EQ(area.manager.GetFocus(), nullptr);
  third->RequestFocus();
  EXPECT_EQ(listener->changes.size(), 3u);
}

TEST_F(FocusManagerTest, KeysGoAlongTheChainOfHandlers) {
  first->RequestFocus();
  // The chain follows the handlers that were set, not the Tab order, and so passes the second by.
  first->SetNextKeyHandler(third);
  log.clear();
  VKeySwitch key(u'x', 'X', false, false, false);
  EXPECT_EQ(area.manager.HandleKey(key, true), kKeyNotUsed);
  EXPECT_EQ(Take(log), "1:key 3:key ");
  // A key that is used goes no further, so the third does not see it.
  first->keyResult = kKeyUsed;
  EXPECT_EQ(area.manager.HandleKey(key, true), kKeyUsed);
  EXPECT_EQ(log, "1:key ");
}

}  // namespace
}  // namespace zv
