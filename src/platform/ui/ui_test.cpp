// The script: one step a line, words in quotes keep their blanks, "#" begins a comment. The
// beginning of a window's title is enough.
//
//   patience 120           seconds for each step, else the script fails; without this 30, or what
//                          ZV_PATIENCE says
//   wait "Title"           until the window is shown
//   gone "Title"           until it is closed
//   wait obj "tNames" "Ann", gone obj ...       the same for an object or its row, also when they
//                          come and go because of somebody else
//   idle 30                ticks
//   click "Title" 40 60 [cmd shift opt ctrl right x2]      in the content; "@" for the screen
//   click obj "bOK"        an object that the program's resolver finds
//   click obj "tNames" "Ann" or 3       a row of it, by its text or number
//   press "Title" 40 60, move ..., release                 single events
//   wheel -3               lines; positive is up
//   drag "Title" 20 20 200 80 [steps 8] [opt]              with the button down
//   key cmd+c [30], type "text"         the key is held, and comes so many times more
//   menu "File" "Open", menu 1400 3                        the next MenuSelect answers it
//   popup "Item", popup 3                                  answers the menu that is open
//   alert 1, file "/path", color, image, page, print cancel  answers the next platform dialog
//   clip "text"            another program fills the clipboard
//   png out.png ["Title"]  writes the screen or a window
//   same ref.png [8]       compares the screen, with a tolerance
//   tree out.txt           windows, menus and controls as text
//   handles out.txt        how many are left beside resources, when the program has ended
//   clock virtual          time passes only while the program waits
//   restless               from here on steps don't wait until the program has done its work
//   quit [700]             as if the user closed the program's window; after so many ticks, also
//                          while the program waits for somebody else
#include "platform/ui/ui_test.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <sstream>
#include <utility>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/memory_test.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_display.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menu_list.h"
#include "platform/ui/ui_window_list.h"

namespace zv {
namespace {

// kSettleTicks is how long the screen must go undrawn before the program counts as at rest.
// kHeldTicks is the extra time after which a held button no longer has to wait for that quiet.
constexpr uint32_t kSettleTicks = 3, kClickTicks = 2, kHeldTicks = 12;
constexpr int kDragSteps = 4;

struct Step {
  std::string name;            // for reports, with the line that it comes from
  std::function<bool()> play;  // false: not yet
  uint32_t delay = 0;          // ticks after the step before
  bool waitsForRest = true;
};

// Steps are appended at the back by the Add functions and played from the front by Feed, which
// UiTestStart and UiStartScript install as the host's feeder. Playing a step posts input or leaves
// a menu answer here, and the program fetches that answer through UiTakeMenuAnswer when it tracks
// a menu. Answers for dialogs skip the queue and are stored as soon as they are given.
struct Script {
  struct Press {
    Point where{};
    uint32_t when = 0;
  };

  std::deque<Step> steps;
  Press lastPress;        // of a click
  // Set when a step has played. Delays, patience and the limit in EndForgottenWait are all
  // measured from it.
  uint32_t lastStep = 0;  // ticks
  uint32_t patience = 30 * kTicksPerSecond;
  // Empty as long as nothing has failed. Feed relies on this to tell "not yet" from a step that
  // has failed.
  std::string failure;
  bool isRestless = false;
  bool endsProgram = false;  // the script of a whole run: its failure is the program's
  // One queue for each kind of dialog, first in, first out, so two "file" answers serve two file
  // dialogs in the order given.
  std::map<std::string, std::deque<std::string>, std::less<>> answers;
  UiResolver resolver = nullptr;
  UiObjectNames objectNames = nullptr;
  UiBusyProbe busy = nullptr;
  std::string line;                 // that is read
  std::string menuTitle, menuItem;  // for the next MenuSelect
  std::string popupItem;            // for the menu that is open
  // Raised by the step that chooses and lowered by UiTakeMenuAnswer, so one choice answers one
  // menu.
  bool menuWaits = false, popupWaits = false;
};
Script gScript;

// The queue is cleared before the reason is printed, so the reason must not be a reference into a
// queued step. A test that drives the program from code gets the failure back from UiFinish or
// UiFailure, while the script of a whole run ends the process here.
void Fail(const std::string& reason) {
  gScript.failure = reason;
  gScript.steps.clear();
  const std::string names = gScript.objectNames ? gScript.objectNames() : std::string();
  fprintf(stderr, "script: %s\n%s", reason.c_str(), UiTree().c_str());
  if (!names.empty()) fprintf(stderr, "objects:%s\n", names.c_str());
  if (!gScript.endsProgram) return;
  UiShot("failed.png");
  // _exit writes out no buffered streams and runs no atexit handlers, so output is flushed by
  // hand.
  fflush(nullptr);
  _exit(1);
}

// The restless setting is read when the step is added, not when it plays, so it touches just the
// steps added later. Those are spaced at least 6 ticks apart, since they no longer wait for the
// program to rest. While a script is being read, its line replaces the given name.
void Add(std::string name, std::function<bool()> play, uint32_t delay = 0) {
  constexpr uint32_t kBetweenSteps = 6;
  if (gScript.isRestless) delay = std::max(delay, kBetweenSteps);
  if (!gScript.line.empty()) name = gScript.line;
  gScript.steps.push_back({std::move(name), std::move(play), delay, !gScript.isRestless});
}

// Played at once, so it always is.
void AddAction(std::string name, std::function<void()> act, uint32_t delay = 0) {
  Add(
      std::move(name), [act = std::move(act)] { return act(), true; }, delay);
}

// A test whose script is over while some loop still waits for the user would never end.
void EndForgottenWait() {
  constexpr uint32_t kHour = 3600 * kTicksPerSecond;
  // Does nothing on the real clock. On the test clock it takes an hour without a step, counted
  // from the last one played.
  if (!TestClockIsOn() || TickCount() - gScript.lastStep < kHour) return;
  fprintf(stderr, "script: something still waits for the user after the last step\n%s",
          UiTree().c_str());
  abort();
}

// Plays at most one step per call and returns true only when that step is done. A step that
// answers false goes back to the front and is tried again on a later call, until patience runs
// out. The differences of ticks are unsigned, so they stay right when the counter wraps.
bool Feed() {
  if (gScript.steps.empty()) {
    EndForgottenWait();
    return false;
  }
  const uint32_t now = TickCount();
  const Step& next = gScript.steps.front();
  if (now - gScript.lastStep < next.delay) return false;
  // A held button may keep the program drawing: arrows of scroll bars repeat.
  const bool isHeld = HostNow().buttons && now - gScript.lastStep >= next.delay + kHeldTicks;
  const bool atRest =
      (isHeld || now - HostLastDrawing() >= kSettleTicks) && !(gScript.busy && gScript.busy());
  // Checked before the wait for rest below, otherwise a program that keeps drawing would hold up
  // the script without end. The step's own delay counts towards the patience.
  if (now - gScript.lastStep > gScript.patience) {
    Fail(next.name + (atRest ? ": there is nothing to act on" : ": the program finds no rest"));
    return false;
  }
  if (!atRest && next.waitsForRest) return false;
  // Taken out of the queue before it plays, because the step may call Fail, which clears the queue
  // and would destroy the function while it runs. The reference "next" is invalid from here on.
  const Step step = std::move(gScript.steps.front());
  gScript.steps.pop_front();
  if (!step.play()) {
    // After a failure the step is not put back, or the cleared queue would fill again.
    if (gScript.failure.empty()) gScript.steps.push_front(step);
    return false;
  }
  gScript.lastStep = TickCount();
  return true;
}

std::u16string FromUtf8(std::string_view text) {
  std::u16string result;
  TextToUnicode(text, kTextEncodingUTF8, result);
  return result;
}

std::string ToUtf8(std::u16string_view text) {
  std::string result;
  TextFromUnicode(text, kTextEncodingUTF8, result);
  return result;
}

// The front-most one whose title begins so.
WindowRef FindByTitle(const std::string& title) {
  for (WindowObject* window : UiWindows())
    if (window->visible && ToUtf8(window->title).starts_with(title)) return window;
  return nullptr;
}

using Place = std::function<bool(Point*)>;

// A Place is asked for its point when the step plays, not when it is queued. False means that the
// target isn't there yet, which makes mouse steps wait.
Place OnScreen(Point at) {
  return [at](Point* out) { return *out = at, true; };
}

Place InWindow(WindowRef window, Point local) {
  return [window, local](Point* out) {
    // The window may have been disposed of since the step was queued, so the pointer is checked
    // before it is used. The point is worked out from the content's present position: with its top
    // at 50 and left at 100, local h 40, v 60 becomes h 140, v 110.
    if (!UiIsWindow(window)) return false;
    *out = {static_cast<int16_t>(window->content.top + local.v),
            static_cast<int16_t>(window->content.left + local.h)};
    return true;
  };
}

// The title is looked up again at every try, so a step may name a window that an earlier step is
// about to open.
Place InTitled(const std::string& title, Point local) {
  return [title, local](Point* out) {
    const WindowRef window = FindByTitle(title);
    return window && InWindow(window, local)(out);
  };
}

// Gives the middle of the box that the resolver reports: top 10 and bottom 30 give v 20. An empty
// row means the object itself. Without a resolver no object is found.
Place OnObject(const std::string& name, const std::string& row) {
  return [name, row](Point* out) {
    Rect box;
    if (!gScript.resolver || !gScript.resolver(name, row, &box)) return false;
    *out = {static_cast<int16_t>((box.top + box.bottom) / 2),
            static_cast<int16_t>((box.left + box.right) / 2)};
    return true;
  };
}

void AddModifiers(uint16_t modifiers) {
  // With steps still queued, the modifiers of now say nothing about those at the time of playing.
  // So the step is left out only when the queue is empty, and otherwise compares again when it
  // plays.
  if (HostNow().modifiers == modifiers && gScript.steps.empty()) return;
  AddAction("modifiers", [modifiers] {
    if (HostNow().modifiers != modifiers)
      HostPostInput({.kind = HostInputKind::kModifiers, .modifiers = modifiers});
  });
}

void AddMouse(HostInputKind kind, Place place, int button = 0, uint32_t delay = 0) {
  Add(
      "mouse",
      [=] {
        Point at;
        if (!place(&at)) return false;
        HostPostInput({.kind = kind, .where = at, .button = static_cast<uint8_t>(button)});
        return true;
      },
      delay);
}

// Less than 4 apart in both directions: 3 is near, 4 is not.
bool IsNear(Point a, Point b) {
  constexpr int kNear = 4;
  return std::abs(a.h - b.h) < kNear && std::abs(a.v - b.v) < kNear;
}

// However busy the machine is: presses of one click follow each other at once, and those of two
// clicks are never taken for a double click.
void AddPress(const Place& place, int button, bool isFirst) {
  Add("mouse", [=] {
    Point at;
    if (!place(&at)) return false;
    Script::Press& last = gScript.lastPress;
    const uint32_t now = TickCount();
    // A new click near the last one waits here until the double-click time has passed. Feed tries
    // it again, so nothing blocks.
    if (isFirst && IsNear(at, last.where) && now - last.when <= GetDblTime()) return false;
    // Later presses of the same click are stamped at most 4 ticks after the one before, whatever
    // the real time. If the first came at tick 1000 and the second plays at 1040, it is stamped
    // 1004; if it plays at 1003, it keeps 1003.
    last = {at, isFirst ? now : std::min(now, last.when + 2 * kClickTicks)};
    HostPostInput({.kind = HostInputKind::kButtonDown,
                   .when = last.when,
                   .where = at,
                   .button = static_cast<uint8_t>(button)});
    return true;
  });
}

// Released wherever the mouse is at that moment, so it needs no place and can't be held up by a
// window that the press has closed.
void AddRelease(int button, uint32_t delay) {
  AddAction(
      "release",
      [button] {
        HostPostInput({.kind = HostInputKind::kButtonUp,
                       .where = HostNow().mouse,
                       .button = static_cast<uint8_t>(button)});
      },
      delay);
}

// A double click becomes move, press, release, press, release, with the modifiers set before and
// cleared after. The place is asked again for each press, so the target must still be there for
// the second.
void AddClick(const Place& place, uint16_t modifiers, int clicks, int button) {
  AddModifiers(modifiers);
  AddMouse(HostInputKind::kMouseMoved, place);
  for (int i = 0; i < clicks; ++i) {
    AddPress(place, button, i == 0);
    AddRelease(button, kClickTicks);
  }
  if (modifiers) AddModifiers(0);
}

void AddDrag(const Place& from, const Place& to, uint16_t modifiers, int steps) {
  struct Way {
    Point from{}, to{};
  };
  const auto way = std::make_shared<Way>();  // settled at the press: the window may move with it
  AddModifiers(modifiers);
  AddMouse(HostInputKind::kMouseMoved, from);
  // Both ends must be found before the button goes down, so a drag doesn't start that can't be
  // finished. The moves below read the points stored here and therefore have to be queued after
  // this step.
  AddMouse(
      HostInputKind::kButtonDown,
      [=](Point* out) { return from(&way->from) && to(&way->to) && (*out = way->from, true); }, 1);
  // Each point is computed from the start, multiplying before dividing, so rounding doesn't add up
  // and the last move lands exactly on the end. From h 20 to 200 in 4 steps gives 65, 110, 155,
  // 200.
  for (int i = 1; i <= steps; ++i)
    AddMouse(
        HostInputKind::kMouseMoved,
        [=](Point* out) {
          *out = {static_cast<int16_t>(way->from.v + (way->to.v - way->from.v) * i / steps),
                  static_cast<int16_t>(way->from.h + (way->to.h - way->from.h) * i / steps)};
          return true;
        },
        0, 1);
  AddRelease(1, kClickTicks);
  if (modifiers) AddModifiers(0);
}

void PostKey(uint8_t keyCode, std::u16string text) {
  HostPostInput({.kind = HostInputKind::kKeyDown, .keyCode = keyCode, .text = std::move(text)});
}

// The repeats come on top of the first press: 30 repeats make one key down, 30 held and one key
// up. Each is a step of its own, so outside restless mode the program can settle in between.
void AddKey(uint8_t keyCode, std::u16string text, uint16_t modifiers, int repeats) {
  AddModifiers(modifiers);
  AddAction("key", [=] { PostKey(keyCode, text); });
  for (int i = 0; i < repeats; ++i)
    AddAction("key held", [=] {
      HostPostInput({.kind = HostInputKind::kKeyRepeat, .keyCode = keyCode, .text = text});
    });
  AddAction("key up", [=] {
    HostPostInput({.kind = HostInputKind::kKeyUp, .keyCode = keyCode, .text = text});
  });
  if (modifiers) AddModifiers(0);
}

// 0 stands for a word that is no modifier. Words::IsManner depends on that, and callers can OR the
// result in without a check.
uint16_t ModifierNamed(std::string_view word) {
  if (word == "cmd") return kCommandModifier;
  if (word == "shift") return kShiftModifier;
  if (word == "opt") return kOptionModifier;
  if (word == "ctrl") return kControlModifier;
  return 0;
}

// Names are tried before single characters. On false the outputs are untouched, and any name of
// more than one byte that isn't in the table ends that way. The modifiers go in as well as out,
// because they take part in choosing the character.
bool FindKey(std::string_view name, uint8_t& keyCode, char16_t& character, uint16_t& modifiers) {
  if (name == "space") name = " ";
  if (name == "del") name = "backspace";
  for (const NamedKey& key : kNamedKeys)
    if (name == key.name) {
      keyCode = key.code;
      character = key.character;
      return true;
    }

  if (name.size() != 1) return false;
  for (const TypingKey& key : kTypingKeys) {
    if (name[0] != key.plain && name[0] != key.shifted) continue;
    keyCode = key.code;
    // A shifted character brings its Shift along, and a Shift given by the caller turns a plain
    // one into its shifted form. So "A" and "shift+a" both give the character "A" with Shift held.
    if (name[0] != key.plain) modifiers |= kShiftModifier;
    character = static_cast<unsigned char>(modifiers & kShiftModifier ? key.shifted : key.plain);
    return true;
  }
  return false;
}

// An item's number, or its text.
int FindItem(MenuObject& menu, const std::string& wanted) {
  // Text comes first, so an item whose text is "3" wins over the third item. Numbers start at 1,
  // and 0 means not found.
  for (size_t i = 0; i < menu.items.size(); ++i)
    if (ToUtf8(menu.items[i].text) == wanted) return static_cast<int>(i + 1);
  const int number = atoi(wanted.c_str());
  // For a menu with its own definition any positive number is accepted, as its items needn't be in
  // the list.
  return number > 0 && (menu.definition || menu.Item(number)) ? number : 0;
}

// A shown menu's title wins, otherwise the word is read as a menu ID. That way a script can name a
// menu that isn't shown, such as 1400.
MenuObject* FindMenu(const std::string& wanted) {
  for (MenuObject* menu : UiShownMenus())
    if (ToUtf8(menu->title) == wanted) return menu;
  return GetMenuHandle(static_cast<int16_t>(atoi(wanted.c_str())));
}

// Looks through submenus, too.
MenuObject* FindItemBelow(MenuObject* menu, const std::string& wanted, int* item, int depth = 0) {
  *item = FindItem(*menu, wanted);
  // An item at this level is preferred to one of the same text in a submenu. The limit on depth
  // ends the search even if submenus lead back to each other. When nothing is found, *item is left
  // at 0.
  if (*item) return menu;
  for (const MenuItem& candidate : menu->items)
    if (MenuObject* submenu = depth < 5 ? UiSubmenuOf(candidate) : nullptr)
      if (MenuObject* found = FindItemBelow(submenu, wanted, item, depth + 1)) return found;
  return nullptr;
}

void AddMenuChoice(std::string title, std::string item) {
  AddAction("menu \"" + title + "\" \"" + item + "\"", [=] {
    MenuObject* menu = FindMenu(title);
    // Fails at once instead of waiting: a menu that should appear later needs a wait for something
    // else before this step.
    if (!menu) return Fail("there is no menu \"" + title + "\"");
    const Rect box = UiTitleOfMenu(menu);
    const Point at{static_cast<int16_t>((box.top + box.bottom) / 2),
                   static_cast<int16_t>((box.left + box.right) / 2)};
    gScript.menuTitle = title;
    gScript.menuItem = item;
    // The choice is stored before the button goes down, since that press is what leads the program
    // to MenuSelect, which then asks for the answer.
    gScript.menuWaits = true;
    HostPostInput({.kind = HostInputKind::kMouseMoved, .where = at});
    HostPostInput({.kind = HostInputKind::kButtonDown, .where = at, .button = 1});
  });
  AddRelease(1, kClickTicks);
}

void AddPopupChoice(std::string item) {
  AddAction("popup \"" + item + "\"", [=] {
    gScript.popupItem = item;
    gScript.popupWaits = true;
    // This input carries nothing but its kind. The choice itself stays in popupItem until
    // UiTakeMenuAnswer fetches it.
    HostPostInput({.kind = HostInputKind::kScripted});
  });
}

// Returns true even when the choice is impossible. The failure is recorded and the item set to 0,
// so that the program's menu call ends with nothing chosen instead of waiting on.
bool Answer(const std::string& titleOfMenu, MenuObject* menu, const std::string& wanted,
            MenuObject** outMenu, int* outItem) {
  *outMenu = menu ? FindItemBelow(menu, wanted, outItem) : nullptr;
  const MenuItem* item = *outMenu ? (*outMenu)->Item(*outItem) : nullptr;
  // A menu with its own definition is trusted with the number; otherwise the item must exist and
  // be one the user could choose, so a disabled item fails the script.
  if (*outMenu && ((*outMenu)->definition || (item && UiCanChoose(**outMenu, *item)))) return true;
  Fail("the menu " + titleOfMenu + " has no item \"" + wanted + "\" to choose");
  *outItem = 0;
  return true;
}

// "#" starts a comment only where a word would begin, so a#b stays one word. Quotes, too, count
// only at the start of a word, and "" gives an empty word.
std::vector<std::string> WordsOf(const std::string& line) {
  std::vector<std::string> words;
  for (size_t i = 0; i < line.size();) {
    if (isspace(static_cast<unsigned char>(line[i]))) {
      ++i;
    } else if (line[i] == '#') {
      break;
    } else if (line[i] == '"') {
      // A missing closing quote makes the word run to the end of the line. The end is then the
      // line's size, and stepping past it stops the loop.
      const size_t end = std::min(line.find('"', i + 1), line.size());
      words.push_back(line.substr(i + 1, end - i - 1));
      i = end + 1;
    } else {
      const size_t end = std::min(line.find_first_of(" \t", i), line.size());
      words.push_back(line.substr(i, end - i));
      i = end;
    }
  }
  return words;
}

// The words of one line, taken from the left.
class Words {
 public:
  explicit Words(std::vector<std::string> words) : fWords(std::move(words)) {}
  bool More() const { return fNext < fWords.size(); }
  // Past the end it gives an empty word, which Number turns into 0. Commands use this for optional
  // words such as a repeat count or a window title.
  std::string Next() { return More() ? fWords[fNext++] : std::string(); }
  int16_t Number() { return static_cast<int16_t>(atoi(Next().c_str())); }
  Point ReadPoint() {
    // Scripts write h before v, while Point takes v first, so h must be read in a statement of its
    // own.
    const int16_t h = Number();
    return {Number(), h};
  }
  Place ReadPlace() {
    const std::string where = Next();
    if (where == "obj") {
      const std::string name = Next();
      // The next word is a row unless it says how to click: in click obj "bOK" cmd the object has
      // no row and Command is held.
      return OnObject(name, More() && !IsManner(fWords[fNext]) ? Next() : std::string());
    }
    const Point at = ReadPoint();
    return where == "@" ? OnScreen(at) : InTitled(where, at);
  }
  // What follows a place.
  struct Manner {
    uint16_t modifiers = 0;
    int clicks = 1, button = 1, steps = kDragSteps;
  };
  // Uses up the rest of the line. Words it doesn't know are passed over.
  Manner ReadManner() {
    Manner manner;
    while (More()) {
      const std::string word = Next();
      manner.modifiers |= ModifierNamed(word);
      if (word == "right") manner.button = 2;
      if (word == "x2") manner.clicks = 2;
      if (word == "x3") manner.clicks = 3;
      // At least one move, so that the drag gets to its end point even with "steps 0" or no
      // number.
      if (word == "steps") manner.steps = std::max<int>(Number(), 1);
    }
    return manner;
  }

 private:
  static bool IsManner(std::string_view word) {
    // Has to list the words that ReadManner understands beside the modifiers. A word missing here
    // would be taken for a row after "obj".
    constexpr std::string_view kWords[] = {"right", "x2", "x3", "steps"};
    return ModifierNamed(std::string(word)) || std::ranges::find(kWords, word) != std::end(kWords);
  }

  std::vector<std::string> fWords;
  size_t fNext = 0;
};

// Until a window, an object or a row of it is there, or no longer.
void AddWait(Words& words, bool isWanted) {
  const std::string wait = isWanted ? "wait " : "gone ", what = words.Next();
  if (what != "obj")
    return Add(wait + what, [=] { return (FindByTitle(what) != nullptr) == isWanted; });
  const std::string name = words.Next(), row = words.Next();
  Add(wait + "obj " + name + " " + row,
      [=, object = OnObject(name, {}), part = OnObject(name, row)] {
        Point at;
        // For a row the object itself must be there in both cases. Otherwise "gone" would be
        // satisfied by an object that can't be found at all, not by a row that has left it.
        return part(&at) == isWanted && (row.empty() || object(&at));
      });
}

void AddShot(const std::string& path, const std::string& title) {
  AddAction("png " + path, [=] {
    const WindowRef window = title.empty() ? nullptr : FindByTitle(title);
    // A named window has to be there already, as this step doesn't wait for it. Without a title
    // the whole screen is written.
    if (!title.empty() && !window) return Fail("there is no window \"" + title + "\"");
    if (!UiShot(path, window)) Fail("can't write " + path);
  });
}

void CountHandlesAtExit(const std::string& path) {
  // Static, so the handler can use it without a capture, which atexit doesn't allow. It is also
  // constructed before the handler is registered and hence destroyed after it has run. A second
  // call would keep the first path.
  static std::ofstream file(path);
  std::atexit([] { file << TestLiveHandlesButResources() << std::endl; });
}

using Command = void (*)(Words& words);
// Most entries queue steps, but patience, handles, clock and restless take effect while the line
// is read. Feed looks up the patience as it plays, so the last value read holds for the whole
// queue, including steps from earlier lines.
const std::map<std::string, Command, std::less<>>& Commands() {
  static const std::map<std::string, Command, std::less<>> commands{
      {"patience",
       [](Words& w) { gScript.patience = static_cast<uint32_t>(w.Number()) * kTicksPerSecond; }},
      {"wait", [](Words& w) { AddWait(w, true); }},
      {"gone", [](Words& w) { AddWait(w, false); }},
      {"idle", [](Words& w) { UiIdle(w.Number()); }},
      {"click",
       [](Words& w) {
         const Place place = w.ReadPlace();
         const Words::Manner manner = w.ReadManner();
         AddClick(place, manner.modifiers, manner.clicks, manner.button);
       }},
      {"press", [](Words& w) { AddMouse(HostInputKind::kButtonDown, w.ReadPlace(), 1); }},
      {"move", [](Words& w) { AddMouse(HostInputKind::kMouseMoved, w.ReadPlace()); }},
      {"release", [](Words&) { AddRelease(1, 0); }},
      {"wheel", [](Words& w) { UiWheel(w.Number()); }},
      {"drag",
       [](Words& w) {
         const std::string where = w.Next();
         const Point from = w.ReadPoint(), to = w.ReadPoint();
         const Words::Manner manner = w.ReadManner();
         // The reference to "where" is good only during this call; InTitled keeps its own copy of
         // the title. Both points are taken in the same window, or both on the screen.
         const auto place = [&where](Point at) {
           return where == "@" ? OnScreen(at) : InTitled(where, at);
         };
         AddDrag(place(from), place(to), manner.modifiers, manner.steps);
       }},
      {"drop",  // out of another program: a file, or a text that is no path
       [](Words& w) {
         const std::string what = w.Next();
         const Place place = w.ReadPlace();
         AddAction("drop " + what, [what, place] {
           HostInput drop{.kind = HostInputKind::kDroppedText};
           // The place is asked once, so a missing window fails the script here instead of being
           // waited for.
           if (!place(&drop.where)) return Fail("there is no place for " + what);
           if (what.starts_with('/'))
             drop = {.kind = HostInputKind::kDroppedFiles, .where = drop.where, .files = {what}};
           else
             drop.text = FromUtf8(what);
           HostPostInput(std::move(drop));
         });
       }},
      {"key",
       [](Words& w) {
         // Read on its own line because C++ leaves the order of evaluating arguments open: two
         // reads in one call might swap the key and the count. The other commands with two words
         // do the same.
         const std::string key = w.Next();
         UiKey(key, w.Number());
       }},
      {"type", [](Words& w) { UiType(w.Next()); }},
      {"menu",
       [](Words& w) {
         const std::string title = w.Next();
         AddMenuChoice(title, w.Next());
       }},
      {"popup", [](Words& w) { AddPopupChoice(w.Next()); }},
      {"clip",
       [](Words& w) {
         // The word is read now and the clipboard filled when the step plays. The text is set
         // before the change is announced, so a program that looks at once finds the new one.
         AddAction("clip", [text = w.Next()] {
           HostSetClipboardText(FromUtf8(text));
           HostClipboardChanged();
         });
       }},
      {"png",
       [](Words& w) {
         const std::string path = w.Next();
         AddShot(path, w.Next());
       }},
      {"same",
       [](Words& w) {
         const std::string path = w.Next();
         AddAction("same " + path, [path, tolerance = w.Number()] {
           if (!DrawTestSame(HostScreenPixels(), path, tolerance)) Fail("the screen isn't " + path);
         });
       }},
      {"tree",
       [](Words& w) { AddAction("tree", [path = w.Next()] { std::ofstream(path) << UiTree(); }); }},
      {"handles", [](Words& w) { CountHandlesAtExit(w.Next()); }},
      {"clock", [](Words&) { TestClock(); }},
      {"restless", [](Words&) { gScript.isRestless = true; }},
      {"quit",
       [](Words& w) {
         const uint32_t delay = w.More() ? static_cast<uint32_t>(w.Number()) : 0;
         AddAction(
             "quit", [] { HostPostInput({.kind = HostInputKind::kQuit}); }, delay);
         // Changes the step just added, so nothing may be queued in between. With a delay, the
         // quit comes even while the program is busy or drawing.
         if (delay != 0) gScript.steps.back().waitsForRest = false;
       }},
  };
  return commands;
}

// False means an unknown command. Blank lines and comments are fine.
bool ReadLine(const std::string& line) {
  Words words(WordsOf(line));
  if (!words.More()) return true;
  const std::string name = words.Next();
  for (const char* kind : {"alert", "file", "color", "image", "page", "print"})
    if (name == kind) {
      // Stored while reading, so the answer is ready before any later step opens the dialog, and
      // its place among the steps doesn't matter. Only the order within one kind counts.
      UiAnswer(name, words.Next());
      return true;
    }
  const auto found = Commands().find(name);
  if (found == Commands().end()) return false;
  found->second(words);
  return true;
}

std::string Describe(const Rect& r) {
  std::ostringstream out;
  out << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom;
  return out.str();
}

// The numbers are those that "menu" and "popup" accept, so a script can be written from this
// output.
void DescribeMenu(std::ostream& out, MenuObject& menu, const std::string& indent) {
  for (size_t i = 0; i < menu.items.size(); ++i) {
    const MenuItem& item = menu.items[i];
    out << indent << i + 1 << ' ' << (item.IsSeparator() ? "---" : ToUtf8(item.text));
    if (!item.IsSeparator() && !UiCanChoose(menu, item)) out << " (disabled)";
    // For an item with a submenu the mark field holds the submenu's ID, as usual in the Menu
    // Manager, and isn't a check mark.
    if (item.mark && item.key != kSubmenuKey) out << " (marked)";
    out << '\n';
  }
}

}  // namespace

// The test clock goes on first, so that lastStep is taken from it. Everything from an earlier test
// is dropped, including the resolver, the object names and the busy probe, which therefore have to
// be set after this call.
void UiTestStart(int16_t width, int16_t height) {
  TestClock();
  // Goes through a copy, because disposing of a window changes the list.
  for (WindowObject* window : std::vector(UiWindows())) DisposeWindow(window);
  ClearMenuBar();
  gScript = Script{};
  gScript.lastStep = TickCount();
  HostStart({.width = width, .height = height, .headless = true});
  HostSetFeeder(Feed);
  FlushEvents(kEveryEvent, 0);
}

void UiStartScript(const std::string& path) {
  std::ifstream file(path);
  std::ostringstream text;
  text << file.rdbuf();
  // Set before anything can fail, so that a file that can't be read also ends the program. Unlike
  // UiTestStart this keeps the rest of gScript, so a resolver set earlier stays in force.
  gScript.endsProgram = true;
  // Applied before the script is read, so a "patience" line in it wins.
  if (const char* seconds = std::getenv("ZV_PATIENCE"))
    gScript.patience = static_cast<uint32_t>(atoi(seconds)) * kTicksPerSecond;
  gScript.lastStep = TickCount();
  HostSetFeeder(Feed);
  if (!file || !UiRun(text.str())) Fail("can't follow " + path);
}

// Like the other calls that drive the program, this just queues steps and returns. The input
// arrives once the host calls Feed.
void UiClick(Point at, uint16_t modifiers, int clicks, int button) {
  AddClick(OnScreen(at), modifiers, clicks, button);
}

void UiClick(WindowRef window, Point local, uint16_t modifiers, int clicks, int button) {
  AddClick(InWindow(window, local), modifiers, clicks, button);
}

void UiMove(Point to) { AddMouse(HostInputKind::kMouseMoved, OnScreen(to)); }

void UiDrag(Point from, Point to, uint16_t modifiers, int steps) {
  AddDrag(OnScreen(from), OnScreen(to), modifiers, steps);
}

void UiWheel(int lines, bool horizontal) {
  AddAction("wheel", [=] {
    HostPostInput({.kind = HostInputKind::kWheel, .horizontal = horizontal, .delta = lines});
  });
}

void UiKey(std::string_view key, int repeats) {
  uint16_t modifiers = 0;
  // Stops when nothing would follow the plus, so the plus key itself can be named: "cmd++" leaves
  // "+" with Command held.
  for (size_t plus; (plus = key.find('+')) != key.npos && plus + 1 < key.size();) {
    modifiers |= ModifierNamed(key.substr(0, plus));
    key.remove_prefix(plus + 1);
  }
  uint8_t keyCode;
  char16_t character;
  // An unknown key fails right here, while steps are being queued, and not when its turn comes.
  if (!FindKey(key, keyCode, character, modifiers))
    return Fail("there is no key \"" + std::string(key) + "\"");
  AddKey(keyCode, {character}, modifiers, repeats);
}

void UiType(std::string_view text) {
  for (const char16_t character : FromUtf8(text)) {
    uint16_t modifiers = 0;
    uint8_t keyCode;
    char16_t typed;
    const char byte = static_cast<char>(character);
    // Characters found in the key tables become real key strokes, each with its own Shift; the
    // rest arrive as plain text without a key. "Ab" thus presses Shift, types A, lets go of Shift
    // and types b.
    if (character < 0x80 && FindKey({&byte, 1}, keyCode, typed, modifiers))
      AddKey(keyCode, {typed}, modifiers, 0);
    else
      AddAction("type", [character] {
        HostPostInput({.kind = HostInputKind::kText, .text = {character}});
      });
  }
}

void UiMenu(std::string_view title, std::string_view item) {
  AddMenuChoice(std::string(title), std::string(item));
}

void UiPopup(std::string_view item) { AddPopupChoice(std::string(item)); }

void UiIdle(int ticks) {
  // This first step has no delay of its own and waits for the program to rest. The ticks of the
  // second are counted from that moment, so time spent working isn't part of the idling.
  AddAction("idle", [] {});
  AddAction(
      "idle", [] {}, static_cast<uint32_t>(ticks));
}

bool UiRun(std::string_view script) {
  std::istringstream lines{std::string(script)};
  int number = 0;
  bool makesSense = true;
  for (std::string line; makesSense && std::getline(lines, line);) {
    // Names the steps of this line for reports. It has to be cleared after the loop, or steps
    // queued later from code would carry the script's last line.
    gScript.line = "line " + std::to_string(++number) + ", " + line;
    makesSense = ReadLine(line);
  }
  if (!makesSense) fprintf(stderr, "script: what is %s?\n", gScript.line.c_str());
  gScript.line.clear();
  return makesSense;
}

// Serves tests that run no event loop of their own: inputs are taken and dropped, not passed on to
// any window. It comes to an end because each step either plays or runs out of patience, which
// empties the queue.
std::string UiFinish() {
  while (!gScript.steps.empty()) {
    HostWaitForChange(1000000);
    while (HostPeekInput()) HostTakeInput();
  }
  return gScript.failure;
}

std::string UiFailure() { return gScript.failure; }

void UiAnswer(std::string_view kind, std::string_view text) {
  gScript.answers[std::string(kind)].emplace_back(text);
}

// False means that no answer was prepared; the text is then left as it was.
bool UiTakeAnswer(std::string_view kind, std::string& text) {
  const auto found = gScript.answers.find(kind);
  if (found == gScript.answers.end() || found->second.empty()) return false;
  text = found->second.front();
  found->second.pop_front();
  return true;
}

// Without a popup the question is about the menu bar. Lowering the flag as it is read makes a
// second question return false until another step chooses.
bool UiTakeMenuAnswer(MenuObject* popup, MenuObject** menu, int* item) {
  if (popup) {
    if (!std::exchange(gScript.popupWaits, false)) return false;
    *item = 0;
    // An empty item closes the popup without a choice. *menu isn't set in this case, so the caller
    // must look at the item first.
    if (gScript.popupItem.empty()) return true;
    return Answer("that is open", popup, gScript.popupItem, menu, item);
  }
  if (!std::exchange(gScript.menuWaits, false)) return false;
  return Answer("\"" + gScript.menuTitle + "\"", FindMenu(gScript.menuTitle), gScript.menuItem,
                menu, item);
}

bool UiShot(const std::string& path, WindowRef window) {
  // A window is shown with its frame, not just its content.
  const Rect part = window ? UiStructureOf(*window) : HostScreenBounds();
  return DrawTestPNG(HostScreenPixels(&part), path);
}

// Lists visible windows only. Fail prints this as well, so it has to work in whatever state the
// program is in.
std::string UiTree() {
  std::ostringstream out;
  for (WindowObject* window : UiWindows()) {
    if (!window->visible) continue;
    out << "window " << window->windowClass << " \"" << ToUtf8(window->title) << "\" "
        << Describe(window->content) << (IsWindowActive(window) ? " active" : "") << '\n';
    // The hook is null in a program that has no controls linked in or set up.
    if (gWindowControls) out << gWindowControls->describe(window);
  }
  for (MenuObject* menu : UiShownMenus()) {
    out << "menu " << menu->id << " \"" << ToUtf8(menu->title) << '"'
        << (menu->enabled ? "" : " (disabled)") << '\n';
    DescribeMenu(out, *menu, "  ");
  }
  out << "cursor " << DrawTestCursor() << '\n';
  return out.str();
}

void UiSetResolver(UiResolver resolver) { gScript.resolver = resolver; }
void UiSetObjectNames(UiObjectNames names) { gScript.objectNames = names; }
void UiSetBusyProbe(UiBusyProbe probe) { gScript.busy = probe; }

}  // namespace zv
