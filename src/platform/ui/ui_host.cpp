/*
 * Gathers input, timers, watched sockets and deferred work into one place where the program waits,
 * with or without a display. HostPostInput brings the state up to date at once and then queues the
 * input, so HostNow may be ahead of what the program has taken. The longer waits go through
 * WaitForArrival, which shows what was drawn, pumps the display and the timers, looks at the
 * sockets, lets a script go on and only then sleeps. It notices news by the arrivals counter, so
 * whatever should end a wait has to raise that. All of this lives in gHost, which HostStart sets
 * up and may set up again.
 */
#include "platform/ui/ui_host.h"

#include <poll.h>
#include <signal.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <map>
#include <memory>
#include <utility>

#include "platform/base/clock.h"
#include "platform/base/fiber.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_cursor_images.h"
#include "platform/files/process.h"
#include "platform/files/resources.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/socket_waits.h"
#include "platform/ui/ui_caret.h"
#include "platform/ui/ui_display.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"

namespace zv {
namespace {

constexpr int64_t kTickMicroseconds = 1000000 / kTicksPerSecond;
constexpr int64_t kPollMicroseconds = 1000;  // a wait without patience, by a test's clock
constexpr int kSocketPollMilliseconds = 4;
// Also the longest time for which one rest keeps the waiting loop from pumping again.
constexpr int kLongestRestMilliseconds = 100;
constexpr int kDoubleClickDistance = 4;

struct Timer {
  uint32_t due;  // ticks
  HostTimerFunction run;
};

struct Host {
  HostConfig config;
  std::unique_ptr<HostDisplay> display;  // null: headless
  std::deque<HostInput> queue;
  HostState state;
  uint64_t arrivals = 0;  // counts posted input and timers that ran
  std::vector<pollfd> sockets;
  std::map<int32_t, Timer> timers;
  int32_t lastTimer = 0;
  HostFeeder feeder = nullptr;
  HostInput lastPress;
  std::string clipboard;  // headless
  uint32_t clipboardChanges = 1;
  int64_t virtualRest = 0;  // microseconds waited that make no whole tick of a test's clock yet
  uint64_t lastQuery = 0, lastRelax = 0;
  uint64_t queryArrivals = 0;
  int queriesInARow = 0;
  // What the last HostTrackStep found; it lets a nested loop be ended in two steps.
  bool endsLoops = false;
  // Kept until the next HostStart, since the signal itself may no longer be waiting once deferred
  // work has run.
  bool isToldToEnd = false;  // by a signal
};
// Never destroyed: an exit in the middle must not close the display, which may be what has failed.
Host& gHost = *new Host;

uint64_t Now() {
  uint64_t now;
  Microseconds(&now);
  return now;
}

// The signed difference stays right when the tick count wraps: at tick 0xFFFFFFFE a timer due at 5
// gives -7 and is not due yet.
bool IsDue(const Timer& timer) { return static_cast<int32_t>(TickCount() - timer.due) >= 0; }

// The due timers are listed first and looked up again one by one, because each may start or stop
// others. One that is started meanwhile waits for the next pump.
void RunDueTimers() {
  std::vector<int32_t> due;
  for (auto& [id, timer] : gHost.timers)
    if (IsDue(timer)) due.push_back(id);
  for (int32_t id : due) {
    auto found = gHost.timers.find(id);
    if (found == gHost.timers.end()) continue;  // stopped by another one
    // A copy, since a timer that stops itself would otherwise destroy the function that is
    // running.
    HostTimerFunction run = found->second.run;
    const int32_t next = run();
    ++gHost.arrivals;
    found = gHost.timers.find(id);
    if (found == gHost.timers.end()) continue;
    // The next turn counts from the end of this one, so a timer that ran late doesn't make up for
    // missed turns.
    if (next > 0)
      found->second.due = TickCount() + static_cast<uint32_t>(next);
    else
      gHost.timers.erase(found);
  }
}

// An overdue timer gives 0, so the caller doesn't sleep at all; without timers the answer is
// `most`.
int64_t MicrosecondsToNextTimer(int64_t most) {
  for (auto& [id, timer] : gHost.timers) {
    const int32_t ticks = static_cast<int32_t>(timer.due - TickCount());
    most = std::min(most, std::max<int64_t>(ticks, 0) * kTickMicroseconds);
  }
  return most;
}

bool IsEndWaiting() { return IsSignalWaiting(SIGTERM) || IsSignalWaiting(SIGINT); }

// Deferred work is for the main fiber: other ones leave it alone. `input` only ends the wait.
bool PollSockets(int milliseconds, int input = -1, bool servesSockets = gServesSockets) {
  // The input descriptor is always first and the deferred work, if served, last; the code below
  // relies on these places. poll passes over a descriptor of -1.
  std::vector<pollfd> polls{{input, POLLIN, 0}};
  if (servesSockets) polls.insert(polls.end(), gHost.sockets.begin(), gHost.sockets.end());
  const bool servesWork = FiberCurrent() == FiberMain();
  if (servesWork) polls.push_back({DeferredWorkDescriptor(), POLLIN, 0});
  int ready = poll(polls.data(), polls.size(), milliseconds);
  // Input alone doesn't make a socket ready. If input, one socket and deferred work all report, 3
  // becomes 2 here, and the last line answers true because one is left besides the deferred work.
  if (polls.front().revents) --ready;
  if (ready <= 0) return false;
  if (!servesWork || !polls.back().revents) return true;
  // Has to come before RunDeferredWork, after which the signal may not be waiting any more.
  gHost.isToldToEnd |= IsEndWaiting();  // loops that follow the mouse still have to hear of it
  RunDeferredWork();
  ++gHost.arrivals;
  return ready > 1;
}

void Pump() {
  if (gHost.display) {
    gHost.display->Pump();
    const bool overMenu = HostPointsAtOwnLayer(gHost.state.mouse);
    if (gHost.display)  // it may have gone
      gHost.display->ShowCursor(overMenu ? BuiltInCursor(CursorImage::arrow) : DrawCurrentCursor());
  }
  RunDueTimers();
}

// Tests' clocks stand still but for waiting.
void RestVirtually(int64_t microseconds) {
  // At least 1 microsecond each time, so that even a loop of empty waits moves the clock in the
  // end. At 60 ticks a second, a tick is 16666 microseconds and comes after 17 waits of 1000.
  gHost.virtualRest += std::max<int64_t>(microseconds, 1);
  if (gHost.virtualRest >= kTickMicroseconds) {
    gHost.virtualRest = 0;
    TestAdvance(1);
  }
}

// True: a socket is ready.
bool Rest(int64_t microseconds) {
  // Rounded up, so that a rest of 1 microsecond becomes 1 millisecond instead of a poll that
  // returns at once and spins.
  const int milliseconds = static_cast<int>(
      std::clamp<int64_t>((microseconds + 999) / 1000, 0, kLongestRestMilliseconds));
  if (TestClockIsOn()) {
    RestVirtually(std::min(microseconds, kTickMicroseconds));
    return false;
  }
  if (!gHost.display) return PollSockets(milliseconds);
  // A single poll sleeps for the display and the sockets together. Input from the display ends it
  // with false, and the waiting loop then pumps.
  if (const int input = gHost.display->InputDescriptor(); input >= 0)
    return PollSockets(milliseconds, input);
  // Without a descriptor the display and the sockets can't be waited for together, so the sleep is
  // cut into short pieces with a pump between them.
  if (!gHost.sockets.empty()) return PollSockets(std::min(milliseconds, kSocketPollMilliseconds));
  gHost.display->WaitForInput(milliseconds);
  return false;
}

// True for an empty queue as well.
bool HoldsOnlyMoves(const std::deque<HostInput>& queue) {
  return std::all_of(queue.begin(), queue.end(), [](const HostInput& input) {
    return input.kind == HostInputKind::kMouseMoved;
  });
}

// Until something arrives, a socket is ready or the time is over. `starved`: nothing that is queued
// serves the caller, so the script may go on.
void WaitForArrival(int64_t microseconds, bool starved) {
  // Anything posted, any timer that ran and any deferred work from here on changes the counter and
  // ends the wait.
  const uint64_t arrivals = gHost.arrivals;
  const uint64_t deadline = Now() + static_cast<uint64_t>(std::max<int64_t>(microseconds, 0));
  for (;;) {
    HostPresent();
    Pump();
    // The poll stands first because it may run deferred work, which raises the counter compared
    // after it. Even a wait of 0 gets this far, so it still pumps once.
    if (PollSockets(0) || gHost.arrivals != arrivals) return;
    if (gHost.feeder && (starved || HoldsOnlyMoves(gHost.queue)) && gHost.feeder()) return;
    int64_t left = static_cast<int64_t>(deadline - Now());
    if (gHost.feeder) left = std::min(left, kTickMicroseconds);  // its steps have their times
    if (left <= 0) {
      // A caller that polls with no patience would otherwise never see a test's clock move.
      if (TestClockIsOn() && microseconds <= 0) RestVirtually(kPollMicroseconds);
      return;
    }
    // Sleeps until the earliest of the deadline, the next timer and a frame that was held back,
    // then goes round again.
    if (Rest(MicrosecondsToNextTimer(std::min(left, HostMicrosecondsToPresent())))) return;
  }
}

// What is refused here, such as text or kQuit, stays in the queue for the event loop.
bool IsTracked(const HostInput& input, bool consume) {
  switch (input.kind) {
    case HostInputKind::kMouseMoved:
    case HostInputKind::kModifiers:
    case HostInputKind::kButtonDown:
    case HostInputKind::kButtonUp:
    case HostInputKind::kScripted: return true;
    case HostInputKind::kWheel:
    case HostInputKind::kKeyDown:
    case HostInputKind::kKeyRepeat:
    case HostInputKind::kKeyUp: return consume;
    default: return false;
  }
}

uint16_t ModifierOfKey(uint8_t keyCode) {
  switch (keyCode) {
    case kKeyCommand: return kCommandModifier;
    case kKeyShift:
    case kKeyRightShift: return kShiftModifier;
    case kKeyCapsLock: return kCapsLockModifier;
    case kKeyOption:
    case kKeyRightOption: return kOptionModifier;
    case kKeyControl:
    case kKeyRightControl: return kControlModifier;
    default: return 0;
  }
}

// Key 55 is bit 7 of byte 6. The mask keeps codes from 128 on inside the 16 bytes.
void SetKey(uint8_t keyCode, bool down) {
  uint8_t& byte = gHost.state.keys[keyCode / 8 & 15];
  const auto bit = static_cast<uint8_t>(1u << keyCode % 8);
  byte = static_cast<uint8_t>(down ? byte | bit : byte & ~bit);
}

// Only the flags are known here, so the left key stands for both sides in the key map.
void SetModifiers(uint16_t modifiers) {
  gHost.state.modifiers = modifiers;
  for (uint8_t key : {kKeyCommand, kKeyShift, kKeyCapsLock, kKeyOption, kKeyControl})
    SetKey(key, modifiers & ModifierOfKey(key));
}

// Must run before lastPress is replaced. A press 3 points away in either direction still counts as
// a repeat, one 4 points away doesn't; before any press lastPress has another kind, which gives 1.
uint8_t CountClicks(const HostInput& press) {
  const HostInput& last = gHost.lastPress;
  const bool again = last.kind == HostInputKind::kButtonDown && last.button == press.button &&
                     press.when - last.when <= GetDblTime() &&
                     std::abs(press.where.h - last.where.h) < kDoubleClickDistance &&
                     std::abs(press.where.v - last.where.v) < kDoubleClickDistance;
  return static_cast<uint8_t>(again ? std::min(last.clickCount + 1, 255) : 1);
}

// Runs when input is posted, not when it is taken. It also writes the click count into the input
// itself.
void FollowState(HostInput& input) {
  HostState& state = gHost.state;
  switch (input.kind) {
    case HostInputKind::kMouseMoved:
    case HostInputKind::kDroppedFiles:
    case HostInputKind::kDroppedText: state.mouse = input.where; break;
    case HostInputKind::kButtonDown:
      UiHideRemark();
      state.mouse = input.where;
      // Button 1 is bit 1, button 2 bit 2 and button 3 bit 4.
      state.buttons |= static_cast<uint8_t>(1u << (input.button - 1));
      input.clickCount = CountClicks(input);
      gHost.lastPress = input;
      ++state.presses;
      break;
    case HostInputKind::kButtonUp:
      state.mouse = input.where;
      state.buttons &= static_cast<uint8_t>(~(1u << (input.button - 1)));
      // A release carries the count of its press, so both halves of a double click say 2.
      input.clickCount = gHost.lastPress.clickCount;
      break;
    case HostInputKind::kText: UiHideRemark(); break;
    case HostInputKind::kKeyDown:
      UiHideRemark();
      SetKey(input.keyCode, true);
      // Never lowered by a release, so a press too quick to be seen in `buttons` or `keys` still
      // shows.
      ++state.presses;
      if (!CharacterOfKey(input.keyCode) &&
          !(state.modifiers & (kCommandModifier | kControlModifier)))
        NoteTypedText(input.keyCode, state.modifiers, input.text);
      break;
    case HostInputKind::kKeyUp: SetKey(input.keyCode, false); break;
    case HostInputKind::kModifiers: SetModifiers(input.modifiers); break;
    case HostInputKind::kComposing: UiShowComposition(input.text); break;
    case HostInputKind::kComposed: UiShowComposition({}); break;
    default: break;
  }
}

}  // namespace

HostConfig HostConfigFromEnvironment() {
  HostConfig config;
  if (const char* screen = getenv("ZV_SCREEN")) {
    const std::string_view words = screen;
    int width = 0, height = 0;
    double scale = 1;
    // Two numbers are enough; without "@" the scale stays 1. If the text doesn't begin with a
    // size, the defaults stay and the words below are still looked for.
    if (sscanf(screen, "%dx%d@%lf", &width, &height, &scale) >= 2) {
      config.width = static_cast<int16_t>(std::clamp(width, 320, 4095));
      config.height = static_cast<int16_t>(std::clamp(height, 200, 4095));
      config.scale = std::clamp(scale, 0.5, 4.0);
    }
    config.fixedSize = words.find("fixed") != words.npos;
    config.headless = words.find("headless") != words.npos;
  }
  if (const char* script = getenv("ZV_UISCRIPT")) config.script = script;
  return config;
}

bool HostStart(const HostConfig& config) {
  // A static, so the file is opened by the first call alone, however often the screen is set up
  // anew.
  [[maybe_unused]] static const int16_t ownFile = OpenProgramResources();
  gHost.config = config;
  gHost.queue.clear();
  gHost.state = HostState{};
  gHost.lastPress = HostInput{};
  gHost.isToldToEnd = false;
  // Timers outlive a new start. Their old due times could lie far ahead of the new clock, so all
  // come due now.
  for (auto& [id, timer] : gHost.timers) timer.due = TickCount();  // a test's clock began anew
  // The old display is closed before another one is opened.
  gHost.display.reset();
  if (!config.headless) {
    gHost.display = OpenHostDisplay(config);
    if (!gHost.display) return false;
  }
  HostScreenResized(config.width, config.height);
  if (gHost.display) gHost.display->FitScreen();
  if (!TestClockIsOn())
    OnSignal(SIGTERM, [](int) { HostPostInput({.kind = HostInputKind::kQuit}); });
  if (!config.script.empty()) UiStartScript(config.script);
  return true;
}

// It may be at work just now, so it stays in memory.
void HostLeaveDisplay() {
  // Released without being destroyed. From here on the display is null, and the functions that
  // test for it act as if headless.
  [[maybe_unused]] static HostDisplay* const gone = gHost.display.release();
}

const HostConfig& HostCurrentConfig() { return gHost.config; }

double HostPixelsOfPoint() {
  return gHost.display ? gHost.display->PixelsOfPoint() : gHost.config.scale;
}

void HostSetTitle(const std::string& utf8) {
  if (gHost.display) gHost.display->SetTitle(utf8);
}

void HostRelax() {
  constexpr uint64_t kBusyMicroseconds = 200;
  // Measured from the end of the last call, so the rest itself doesn't count as work. A caller
  // back after 50 microseconds rests; one back after 3000 goes on at once.
  const bool idle = Now() - gHost.lastRelax < kBusyMicroseconds;
  // PollSockets reads this flag as its default argument at each call, so the wait below ends for
  // watched sockets too.
  const bool servedBefore = std::exchange(gServesSockets, true);
  if (idle) WaitForArrival(1000, gHost.queue.empty());
  gServesSockets = servedBefore;
  gHost.lastRelax = Now();
}

// There is one entry for each descriptor: a new call replaces the old one, and kNothing only
// removes it. Remove a socket before closing it, or poll reports the bad descriptor as ready and
// ends waits at once.
void HostWatchSocket(int fd, SocketWatch watch) {
  std::erase_if(gHost.sockets, [fd](const pollfd& socket) { return socket.fd == fd; });
  const auto waitsFor = [watch](SocketWatch part) {
    return (static_cast<int>(watch) & static_cast<int>(part)) != 0;
  };
  const int events =
      (waitsFor(SocketWatch::kBytes) ? POLLIN : 0) | (waitsFor(SocketWatch::kRoom) ? POLLOUT : 0);
  if (events) gHost.sockets.push_back({fd, static_cast<int16_t>(events), 0});
}

// Serves the sockets whatever gServesSockets says. On the main fiber this may run deferred work as
// well.
bool HostSocketReady() { return !gHost.sockets.empty() && PollSockets(0, -1, true); }

// With input queued it doesn't wait but still pumps, so timers and drawing go on while a program
// works through its queue. The answer depends on the queue alone: a timer or a socket can end the
// wait with false.
bool HostWait(int64_t microseconds) {
  if (gHost.queue.empty()) {
    WaitForArrival(microseconds, true);
  } else {
    HostPresent();
    Pump();
  }
  return !gHost.queue.empty();
}

void HostWaitForChange(int64_t microseconds) { WaitForArrival(microseconds, true); }

// The pointer leads into the queue; don't keep it past HostTakeInput, which moves entries.
const HostInput* HostPeekInput(size_t index) {
  return index < gHost.queue.size() ? &gHost.queue[index] : nullptr;
}

// The index must be one for which HostPeekInput gives an entry; it isn't checked here.
HostInput HostTakeInput(size_t index) {
  HostInput input = std::move(gHost.queue[index]);
  gHost.queue.erase(gHost.queue.begin() + static_cast<std::ptrdiff_t>(index));
  return input;
}

void HostPostInput(HostInput input) {
  if (!input.when) input.when = TickCount();
  // Needs the time from above for the click count, and has to come before the copies below so that
  // they include this input: with the left button down, a right press carries buttons 3.
  FollowState(input);
  input.modifiers = gHost.state.modifiers;
  input.buttons = gHost.state.buttons;
  input.where = gHost.state.mouse;
  ++gHost.arrivals;
  // Only the newest entry is replaced, so a move never passes a press: move, move, press, move
  // becomes move, press, move.
  const bool joins = input.kind == HostInputKind::kMouseMoved && !gHost.queue.empty() &&
                     gHost.queue.back().kind == HostInputKind::kMouseMoved;
  if (joins)
    gHost.queue.back() = std::move(input);
  else
    gHost.queue.push_back(std::move(input));
}

bool HostMustEnd() {
  return gHost.isToldToEnd || IsEndWaiting() ||
         std::ranges::find(gHost.queue, HostInputKind::kQuit, &HostInput::kind) !=
             gHost.queue.end();
}

HostInput HostTrackStep(int32_t milliseconds, bool consume) {
  const uint64_t deadline = Now() + static_cast<uint64_t>(std::max(milliseconds, 0)) * 1000;
  HostPresent();
  Pump();
  // The answer is remembered so that the next step can tell the first notice of the end from later
  // ones.
  const bool endedBefore = std::exchange(gHost.endsLoops, HostMustEnd());
  if (gHost.endsLoops) {
    // Nobody has released it, least of all on a button: the mouse leaves before.
    if (gHost.state.buttons && !consume) {
      gHost.state.mouse = {-1, -1};
      if (!endedBefore) return {.kind = HostInputKind::kMouseMoved, .where = gHost.state.mouse};
    }
    // Without `consume`, a held button takes two steps: first the move to (-1, -1) with the button
    // still down, then kNothing with it up. With `consume`, the first step lets go and answers
    // Escape, and later ones answer kNothing.
    gHost.state.buttons = 0;
    if (endedBefore || !consume) return {};
    return {.kind = HostInputKind::kKeyDown, .where = gHost.state.mouse, .keyCode = kKeyEscape};
  }
  for (;;) {
    // Takes the first entry that serves the caller and leaves those before it in place. The queue
    // is looked at before the time, so a step of 0 milliseconds still finds what is there.
    for (size_t i = 0; i < gHost.queue.size(); ++i) {
      if (!IsTracked(gHost.queue[i], consume)) continue;
      const HostInputKind kind = gHost.queue[i].kind;
      // Such a press is answered again by the next step unless the caller takes it from the queue.
      const bool stays =
          !consume && (kind == HostInputKind::kButtonDown || kind == HostInputKind::kButtonUp);
      return stays ? gHost.queue[i] : HostTakeInput(i);
    }
    const int64_t left = static_cast<int64_t>(deadline - Now());
    if (left <= 0) return {};
    WaitForArrival(left, true);
  }
}

const HostState& HostNow() { return gHost.state; }

const HostState& HostQueryState() {
  constexpr uint64_t kPollingMicroseconds = 1000;
  constexpr int kMostInOneHandler = 20;  // more come from a loop that follows the mouse
  HostPresent();
  Pump();
  // Only quick calls with no news between them count as a row. The first gives 0, so the 22nd is
  // the first to rest, for 2 milliseconds at most, and the following ones rest too while the row
  // lasts.
  const bool asksAgain =
      gHost.arrivals == gHost.queryArrivals && Now() - gHost.lastQuery < kPollingMicroseconds;
  gHost.queriesInARow = asksAgain ? gHost.queriesInARow + 1 : 0;
  if (gHost.queriesInARow > kMostInOneHandler) WaitForArrival(2 * kPollingMicroseconds, false);
  gHost.queryArrivals = gHost.arrivals;
  gHost.lastQuery = Now();
  return gHost.state;
}

// Numbers begin at 1, so callers can use 0 for no timer. It first runs in a pump after `ticks`
// have passed, never from here.
int32_t HostStartTimer(int32_t ticks, HostTimerFunction run) {
  gHost.timers[++gHost.lastTimer] = {TickCount() + static_cast<uint32_t>(ticks), std::move(run)};
  return gHost.lastTimer;
}

// A number that is already gone does nothing, and a timer may stop itself while it runs.
void HostStopTimer(int32_t timer) { gHost.timers.erase(timer); }

void HostSetClipboardText(std::u16string_view text) {
  std::string utf8;
  TextFromUnicode(text, kTextEncodingUTF8, utf8);
  if (gHost.display)
    gHost.display->SetClipboard(utf8);
  else
    gHost.clipboard = utf8;
}

std::u16string HostClipboardText() {
  std::u16string text;
  TextToUnicode(gHost.display ? gHost.display->Clipboard() : gHost.clipboard, kTextEncodingUTF8,
                text);
  return text;
}

// Without a display the picture is dropped, and HostClipboardImage answers an empty string.
void HostSetClipboardImage(const std::string& png) {
  if (gHost.display) gHost.display->SetClipboardImage(png);
}

std::string HostClipboardImage() {
  return gHost.display ? gHost.display->ClipboardImage() : std::string();
}

// Lets the display look first, which HostKnownClipboardChanges doesn't do.
uint32_t HostClipboardChanges() {
  if (gHost.display) gHost.display->FollowClipboard();
  return gHost.clipboardChanges;
}
uint32_t HostKnownClipboardChanges() { return gHost.clipboardChanges; }
void HostClipboardChanged() { ++gHost.clipboardChanges; }

void HostShow(const uint32_t* pixels, int width, int height, const std::vector<Rect>& changed) {
  if (gHost.display) gHost.display->Show(pixels, width, height, changed);
}

void HostPlaceInput(const Rect& caret) {
  if (gHost.display) gHost.display->PlaceInput(caret);
}

void HostSetFeeder(HostFeeder feeder) { gHost.feeder = feeder; }

}  // namespace zv
