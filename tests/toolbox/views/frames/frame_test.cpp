/*
 * Checks the tree of frames and views: positions, clicks, scrolling by wheel, visibility, cloning
 * and destruction. Probe frames log the events they get with the position inside themselves, so
 * one string shows both the route and the change of coordinates. Views own the frames inside them,
 * so the tests create children with new and leave them to the parent. Several tests destroy frames
 * in the middle of a call and use references that turn false to see what is gone.
 */
#include "toolbox/views/frames/frame.h"

#include <gtest/gtest.h>

#include "tests/toolbox/views/frames/probe_frame.h"

namespace zv {
namespace {

VPoint OriginOf(const VFrame& frame) {
  VPoint origin;
  frame.SetPointToOrigin(origin);
  return origin;
}

// Builds a click without an event of the system, so that button and state can be chosen freely.
VClic ClickAt(int32_t h, int32_t v, bool released = false, bool secondary = false) {
  VClic click;
  click.Set(h, v);
  click.SetReleased(released);
  click.SetSecondary(secondary);
  return click;
}

class ScrolledView final : public VView {
 public:
  using VView::VView;
  bool HasScrollOffset() const override { return true; }
  void GetScrollOffset(int32_t& h, int32_t& v) const override { h = 0, v = 40; }
};

TEST(FrameTest, KeepsItsOriginInTheWindow) {
  const VRect bounds(0, 0, 300, 200), inner(10, 50, 20, 20);
  VView top(nullptr, &bounds);
  auto* plain = new VView(&top);
  EXPECT_EQ(plain->GetWidth(), 300);
  EXPECT_EQ(plain->GetHeight(), 200);

  auto* scrolled = new ScrolledView(plain);
  auto* child = new VFrame(scrolled, &inner);
  plain->SetPosition(5, 7, Redraw::kLater);
  // Across it is 5 + 10. Down it is 7 + 50 less the scroll offset of 40, which makes 17.
  EXPECT_EQ(OriginOf(*child), VPoint(15, 17));
  // Under the plain view the offset no longer applies, so the origin goes down to 57.
  child->SetParent(plain);
  EXPECT_EQ(OriginOf(*child), VPoint(15, 57));
}

TEST(FrameTest, GivesClicksToTheFrontMostThatTakesThem) {
  std::string log;
  ProbeFrame top(nullptr, 't', log, VRect(0, 0, 100, 100));
  auto* back = new ProbeFrame(&top, 'a', log, VRect(0, 0, 50, 50));
  auto* front = new ProbeFrame(&top, 'b', log, VRect(20, 20, 50, 50));

  // The point lies in both frames. The one added last is in front and sees it as 10/10, since it
  // starts at 20/20.
  VClic click = ClickAt(30, 30);
  EXPECT_TRUE(top.DispatchClick(click));
  EXPECT_EQ(Take(log), "b:click(10,10) ");
  // A click that is refused goes on to the frame behind and at last to the view around them.
  front->takesClicks = back->takesClicks = false;
  click = ClickAt(30, 30);
  EXPECT_TRUE(top.DispatchClick(click));
  EXPECT_EQ(Take(log), "b:click(10,10) a:click(30,30) t:click(30,30) ");

  // A frame that is not focusable and one that is hidden are both passed over, so only the top
  // gets these clicks.
  front->SetFocusable(false);
  back->SetVisible(false);
  for (const auto& [released, secondary, expected] :
       {std::tuple{false, true, "t:context(30,30) "}, std::tuple{true, false, "t:up(30,30) "},
        std::tuple{true, true, "t:contextup(30,30) "}}) {
    click = ClickAt(30, 30, released, secondary);
    top.DispatchClick(click);
    EXPECT_EQ(Take(log), expected);
  }
}

TEST(FrameTest, SurvivesReceiversThatDeleteFrames) {
  std::string log;
  const VRect bounds(0, 0, 100, 100);
  auto* top = new ProbeFrame(nullptr, 't', log, &bounds);
  auto* view = new ProbeFrame(top, 'v', log);
  auto* child = new ProbeFrame(view, 'c', log);
  const FrameRef childRef(child), topRef(top);
  child->takesClicks = false;
  // Ends the whole tree, including the frame whose handler is running. As that frame does not take
  // the click, it would go on to the views above, which no longer exist; dispatching has to notice
  // and stop.
  child->onClick = [&] { DestroyFrame(top); };
  VClic click = ClickAt(1, 1);
  EXPECT_TRUE(top->DispatchClick(click));
  EXPECT_EQ(log, "c:click(1,1) ");
  EXPECT_FALSE(childRef || topRef);
}

TEST(FrameTest, StaysHiddenInAHiddenView) {
  const VRect bounds(0, 0, 10, 10);
  VView top(nullptr, &bounds);
  auto* outer = new VView(&top);
  auto* inner = new VView(outer);
  auto* leaf = new VFrame(inner);
  inner->SetVisible(false);
  outer->SetVisible(false);
  auto* late = new VFrame(outer);
  // A frame made in a hidden view is not visible, although nobody hid it; it appears with its
  // view.
  EXPECT_FALSE(late->IsVisible());
  outer->SetVisible(true);
  EXPECT_TRUE(late->IsVisible());
  // It was hidden by itself and not only through its parent, so it stays hidden, and the leaf with
  // it.
  EXPECT_FALSE(inner->IsVisible());
  EXPECT_FALSE(leaf->IsVisible());
  inner->SetVisible(true);
  EXPECT_TRUE(leaf->IsVisible());
}

TEST(FrameTest, AsksTheViewsAboveToScroll) {
  class Scroller final : public VView {
   public:
    using VView::VView;
    std::string log;
    intptr_t HandleMessage(VObject*, int32_t message, intptr_t parameter) override {
      // Leaves messages below -989 out of the log, so only those about scrolling are compared.
      if (message >= -989) log += std::to_string(message) + "(" + std::to_string(parameter) + ") ";
      return 1;
    }
  };
  const VRect bounds(0, 0, 100, 100), low(0, 0, 10, 5), high(0, 50, 10, 6);
  Scroller scroller(nullptr, &bounds);
  new VFrame(&scroller, &low);
  new VFrame(&scroller, &high);
  EventRecord wheel{kWheelEvent, -3, 0, {52, 2}, kShiftModifier};
  VClic turn(wheel);
  // With Shift the wheel scrolls sideways by -989. Three notches back make 3 * 48 = 144, between a
  // message before and one after.
  scroller.DispatchWheel(turn);
  EXPECT_EQ(Take(scroller.log), "-972(0) -989(144) -971(0) ");
  wheel = {kWheelEvent, 2, 0, {52, 2}, 0};
  turn = VClic(wheel);
  // Without Shift it is -988, and two notches the other way make -96.
  scroller.DispatchWheel(turn);
  EXPECT_EQ(Take(scroller.log), "-972(0) -988(-96) -971(0) ");
  // Now over the frame of height 5, where the turn sends nothing; the other one has 6.
  turn.Set(2, 2);
  scroller.DispatchWheel(turn);
  EXPECT_EQ(scroller.log, "");
}

TEST(FrameTest, ClonesWithAllInside) {
  const VRect bounds(0, 0, 100, 100), place(3, 4, 50, 60), inner(1, 2, 10, 10);
  VView top(nullptr, &bounds);
  auto* view = new VView(&top, &place);
  auto* first = new VFrame(view, &inner);
  first->SetID(7);
  first->SetNameFromCString("first");
  new VFrame(view);
  VFrame* copy = view->Clone(&top, nullptr);
  ASSERT_TRUE(copy->IsView());
  const auto& children = static_cast<VView*>(copy)->GetChildren();
  ASSERT_EQ(children.size(), 2u);
  EXPECT_EQ(children[0]->GetID(), 7);
  EXPECT_TRUE(children[0]->GetName()->EqualsCString("first"));
  // The copy keeps its place in the parent, so the inner frame is at 3 + 1 and 4 + 2.
  EXPECT_EQ(OriginOf(*children[0]), VPoint(4, 6));
  EXPECT_EQ(top.GetChildren().size(), 2u);
}

TEST(FrameTest, KnowsWhatOthersLeaveOfIt) {
  const VRect bounds(0, 0, 100, 100), place(10, 10, 20, 20), cover(20, 10, 50, 50);
  VView top(nullptr, &bounds);
  auto* frame = new VFrame(&top, &place);
  new VFrame(&top, &cover);
  VRegion visible;
  frame->GetVisibleRegion(visible);
  // The frame covers 10 to 30 across and the one in front starts at 20, so a strip 10 wide and 20
  // high is left.
  EXPECT_EQ(VRect(visible), VRect(10, 10, 10, 20));
}

TEST(FrameTest, MayTakeItsViewAlongWhenItEnds) {
  struct LastPane final : VFrame {
    using VFrame::VFrame;
    // Runs before the destructor of VFrame, so the parent can still be asked for. The view then
    // destroys its other children but must not delete this one a second time.
    ~LastPane() override { DestroyFrame(GetParent()); }
  };
  VView top(nullptr);
  auto* view = new VView(&top);
  const FrameRef other(new VFrame(view));
  DestroyFrame(new LastPane(view));
  EXPECT_FALSE(other);
  EXPECT_TRUE(top.GetChildren().empty());
}

}  // namespace
}  // namespace zv
