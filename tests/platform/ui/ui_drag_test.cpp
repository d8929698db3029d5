/*
 * Checks how a drag is reported to windows and what the one it is dropped on receives. The fixture
 * lines up four windows and gives three of them handlers, each with a pointer to its own letter.
 * Tracking handlers write a compact log and the receiver notes its letter and the text, so a whole
 * drag can be compared as one string. Input is queued first; then TrackDrag plays it out, or the
 * event loop does for drops from other programs.
 */
#include "platform/ui/ui_drag.h"

#include "platform/draw/draw_core.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_host.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/support/test_places.h"

#include <fstream>

namespace zv {
namespace {

// The messages in order, with the windows' letters; "@" stands for the drop point, "x" for nowhere.
std::string gTold;
std::string gReceived;

// Writes the message as a digit, followed by the window's letter when a window is entered or left.
// The value -32000 for the mouse means that the drag has no place any more.
OSErr Track(int16_t message, WindowRef window, void* letter, DragRef drag) {
  Point mouse;
  GetDragMouse(drag, &mouse, nullptr);
  gTold += static_cast<char>('0' + message);
  if (message == kDragEnterWindow || message == kDragLeaveWindow)
    gTold += *static_cast<char*>(letter);
  if (message == kDragLeaveHandler) gTold += mouse.h == -32000 ? 'x' : '@';
  EXPECT_NE(window, nullptr);
  return 0;
}

// Does nothing, but as a second function it makes window c belong to another handler than a and b.
OSErr TrackOtherwise(int16_t, WindowRef, void*, DragRef) { return 0; }

OSErr Receive(WindowRef, void* letter, DragRef drag) {
  char text[20];
  int32_t size = sizeof text;
  // A drag without text fails here, and the refusal becomes the result of the drag.
  if (GetFlavorData(drag, 1, "TEXT"_4, text, &size, 0)) return kDragNotAcceptedErr;
  gReceived = *static_cast<char*>(letter) + std::string(text, static_cast<size_t>(size));
  return 0;
}

class DragTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    gTold = gReceived = "";
    for (char& letter : fLetters) {
      // The place of the letter in the array gives the window's left edge: a at 0, b at 100, c at
      // 200 and the dash at 300.
      const auto left = static_cast<int16_t>((&letter - fLetters) * 100);
      const WindowRef window = ShowNew({100, left, 200, static_cast<int16_t>(left + 100)});
      // The last window is shown but gets no handlers, so there is a window that cannot take a
      // drop.
      if (letter == '-') continue;
      InstallTrackingHandler(letter == 'c' ? TrackOtherwise : Track, window, &letter);
      InstallReceiveHandler(Receive, window, &letter);
    }
    TakeAll();
    NewDrag(&fDrag);
    AddDragItemFlavor(fDrag, 1, "TEXT"_4, "abc", 3, 0);
  }
  void TearDown() override {
    DisposeDrag(fDrag);
    UiTest::TearDown();
  }

  OSStatus DragTo(Point to, int steps = 1) {
    // The drag starts at 150 down and 50 across, in window a. Its press is taken from the queue
    // first, since TrackDrag wants it as an argument.
    UiDrag({150, 50}, to, 0, steps);
    const EventRecord press = Next(EventMaskOf(kMouseDown));
    return TrackDrag(fDrag, &press, MakeRegion({140, 40, 160, 60}).get());
  }

  char fLetters[4] = {'a', 'b', 'c', '-'};
  DragRef fDrag = nullptr;
};

// Drops the digit of mere moves, so that the comparison does not depend on how many were reported.
std::string WithoutMoves(std::string told) {
  std::erase(told, '3');
  return told;
}

TEST_F(DragTest, HandlersFollowTheDragFromWindowToWindow) {
  EXPECT_EQ(DragTo({150, 150}), 0);
  // Windows a and b share one handler, so it is entered and left once while the windows change in
  // between.
  EXPECT_EQ(WithoutMoves(gTold), "12a4a2b4b5@");
  EXPECT_EQ(gReceived, "babc");
}

TEST_F(DragTest, HandlerSeesNoPlaceWhenTheDragLeavesIt) {
  EXPECT_EQ(DragTo({150, 250}), 0) << "the other window took it";
  EXPECT_EQ(WithoutMoves(gTold), "12a4a5x");
  EXPECT_EQ(gReceived, "cabc");
}

TEST_F(DragTest, DropBesideAllWindowsCountsAsCancelled) {
  EXPECT_EQ(DragTo({400, 400}), kUserCanceledErr);
  // This place is over the window without handlers, and it counts like the bare desktop.
  EXPECT_EQ(DragTo({150, 350}), kUserCanceledErr);
  EXPECT_EQ(gReceived, "");
}

TEST_F(DragTest, EscapeEndsTheDrag) {
  UiRun("press @ 50 150\nmove @ 60 150\nkey escape\nrelease");
  const EventRecord press = Next(EventMaskOf(kMouseDown));
  EXPECT_EQ(TrackDrag(fDrag, &press, nullptr), kUserCanceledErr);
  EXPECT_EQ(WithoutMoves(gTold), "12a4a5x");
  EXPECT_EQ(gReceived, "");
}

TEST_F(DragTest, ReceiversRefusalIsTheResult) {
  DragRef empty;
  NewDrag(&empty);
  // Lets DragTo use the drag without data. The second swap puts the fixture's drag back for
  // TearDown to dispose of.
  std::swap(empty, fDrag);
  EXPECT_EQ(DragTo({150, 150}), kDragNotAcceptedErr);
  std::swap(empty, fDrag);
  DisposeDrag(empty);
}

TEST_F(DragTest, TextFromOtherProgramsArrivesAsADrag) {
  HostPostInput({.kind = HostInputKind::kMouseMoved, .where = {150, 50}});
  HostPostInput({.kind = HostInputKind::kDroppedText, .where = {150, 50}, .text = u"x\ny"});
  TakeAll();
  // The line feed has become a carriage return, the line end of classic text.
  EXPECT_EQ(gReceived, "ax\ry");
  EXPECT_EQ(WithoutMoves(gTold), "12a4a5@");
}

TEST_F(DragTest, WindowsBehindAQuestionTakeNothing) {
  UiRun(R"(drop "text" @ 50 150
           key return)");
  int16_t button;
  EXPECT_EQ(StandardAlert(kNoteAlert, "Delete this?"_p, nullptr, nullptr, &button), 0);
  // The drop came while the alert was open and is lost, not kept for later; the same drop
  // afterwards arrives.
  EXPECT_EQ(gReceived, "");
  HostPostInput({.kind = HostInputKind::kDroppedText, .where = {150, 50}, .text = u"text"});
  TakeAll();
  EXPECT_EQ(gReceived, "atext");
}

std::string gOpened;
OSErr NoteOpened(const AEDesc& event, AEDesc*, intptr_t) {
  AEDesc list;
  FSSpec file;
  if (AEGetParamDesc(event, kAEDirectObject, "list"_4, &list) == 0 &&
      AEGetNthPtr(list, 1, "fss "_4, &file, sizeof file) == 0)
    gOpened.assign(reinterpret_cast<const char*>(file.name + 1), file.name[0]);
  return 0;
}

TEST_F(DragTest, FileDroppedOnTheDesktopIsOpened) {
  const std::string path = TestHomeFolder() + "/Some.zvd";
  std::ofstream(path) << "x";
  // No window lies at {400, 400}, so the file goes to the program as an open-documents event,
  // which the handler receives once the event is processed.
  HostPostInput({.kind = HostInputKind::kDroppedFiles, .where = {400, 400}, .files = {path}});
  AEInstallEventHandler(kAECoreClass, kAEOpenDocuments, NoteOpened, 0);
  const EventRecord event = Next(kHighLevelEventMask);
  EXPECT_EQ(AEProcessAppleEvent(&event), 0);
  EXPECT_EQ(gOpened, "Some.zvd");
}

}  // namespace
}  // namespace zv
