/*
 * Tests the event queue, its iterator and the events themselves. LetterEvent carries a letter in
 * its message, so the order of events can be compared as a string, and it counts living objects,
 * so the tests see when the last reference goes. Popping and removing hand that reference to the
 * caller.
 */
#include "toolbox/system/host/event_queue.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

class LetterEvent final : public VZvEvent {
 public:
  LetterEvent(char letter, uint16_t what, int* alive)
      : VZvEvent(EventRecord{.what = what, .message = letter}), fAlive(alive) {
    ++*alive;
  }
  ~LetterEvent() override { --*fAlive; }

 private:
  // Accepts one process only, so the tests get both outcomes by choosing the number.
  bool Handle(ProcessNumber process) override { return process == 7; }
  int* fAlive;
};

class EventQueueTest : public testing::Test {
 protected:
  void Add(char letter, uint16_t what) {
    queue.Append(Counted<VZvEvent>(new LetterEvent(letter, what, &alive)));
  }
  static char LetterOf(const VZvEvent* event) {
    return event ? static_cast<char>(event->GetRecord().message) : '-';
  }
  std::string Walk(uint16_t mask) {
    std::string letters;
    for (VZvEventIterator i(queue, mask); i.Current(); i.Next()) letters += LetterOf(i.Current());
    return letters;
  }

  // Declared before the queue and so destroyed after it: events still queued at the end count
  // themselves down here when they die.
  int alive = 0;
  VZvEventQueue queue;
};

TEST_F(EventQueueTest, HandsEventsOverInOrder) {
  for (const char letter : {'a', 'b', 'c'}) Add(letter, kKeyDown);
  {
    const Counted<VZvEvent> first = queue.PopHead();
    EXPECT_EQ(LetterOf(first.get()), 'a');
    EXPECT_EQ(queue.Count(), 2);
    // The popped event still lives, because first holds it.
    EXPECT_EQ(alive, 3);
    EXPECT_FALSE(first->WasHandled());
    EXPECT_TRUE(first->HandleAndMark(7));
    EXPECT_FALSE(first->HandleAndMark(1));
    // Once set the mark stays, although the second process refused the event.
    EXPECT_TRUE(first->WasHandled());
    // The returned event is held by nobody and dies with this statement; first dies with the
    // block, which leaves one.
    EXPECT_EQ(queue.PopHead()->GetSerial(), first->GetSerial() + 1);
  }
  EXPECT_EQ(alive, 1);
  queue.PopHead();
  EXPECT_FALSE(queue.PopHead());
  queue.Append({});
  EXPECT_EQ(queue.Count(), 0);
  EXPECT_EQ(alive, 0);
}

TEST_F(EventQueueTest, WalksWhatTheMaskNames) {
  Add('k', kKeyDown);
  Add('m', kMouseDown);
  Add('h', kHighLevelEvent);
  Add('o', 38);  // a kind of the program's own, which only "every event" names
  Add('K', kKeyDown);
  EXPECT_EQ(Walk(kEveryEvent), "kmhoK");
  EXPECT_EQ(Walk(EventMaskOf(kKeyDown)), "kK");
  EXPECT_EQ(Walk(kHighLevelEventMask), "h");
  // Without its lowest bit the mask no longer means every event. Kind 38 has no bit in a 16-bit
  // mask, so "o" drops out.
  EXPECT_EQ(Walk(kEveryEvent - 1), "kmhK");
  EXPECT_EQ(Walk(0), "");
}

TEST_F(EventQueueTest, TakesEventsOutWhileWalking) {
  Add('m', kMouseDown);
  for (const char letter : {'a', 'b', 'c'}) Add(letter, kKeyDown);
  VZvEventIterator i(queue, EventMaskOf(kKeyDown));
  i.Next();
  // After a removal the iterator steps back to the event before, whatever the mask says: from b to
  // a, then to m, a mouse event.
  EXPECT_EQ(LetterOf(i.RemoveCurrent().get()), 'b');
  EXPECT_EQ(LetterOf(i.Current()), 'a');
  EXPECT_EQ(LetterOf(i.RemoveCurrent().get()), 'a');
  EXPECT_EQ(LetterOf(i.RemoveCurrent().get()), 'm');
  EXPECT_EQ(i.Current(), nullptr);
  EXPECT_FALSE(i.RemoveCurrent());
  // m was the head, so the iterator now stands before the start and moves on to c.
  i.Next();
  EXPECT_EQ(LetterOf(i.Current()), 'c');
  i.Next();
  // Past the end it stays there and doesn't begin again at the head.
  i.Next();
  EXPECT_EQ(i.Current(), nullptr);
  EXPECT_EQ(queue.Count(), 1);
  EXPECT_EQ(alive, 1);
}

TEST(EventTest, KeepsThePlatformsEvent) {
  EventRef pressed;
  ASSERT_EQ(CreateEvent(kMouseEvents, kMouseEventDown, &pressed), 0);
  const EventRecord other{.what = kKeyUp};
  {
    const auto converted = MakeCounted<VZvEvent>(pressed);
    const auto given = MakeCounted<VZvEvent>(pressed, &other);
    // One reference from CreateEvent and one for each of the two objects; all but the first are
    // gone after the block.
    EXPECT_EQ(GetEventRetainCount(pressed), 3);
    EXPECT_EQ(converted->GetRecord().what, kMouseDown);
    EXPECT_EQ(given->GetRecord().what, kKeyUp);
    EXPECT_EQ(given->GetEventRef(), pressed);
  }
  EXPECT_EQ(GetEventRetainCount(pressed), 1);
  ReleaseEvent(pressed);
}

}  // namespace
}  // namespace zv
