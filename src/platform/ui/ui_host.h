// The screen, the input and the waiting of the program: the bridge between the platform layer and
// the host's window system, or a headless screen played by a script.
//
// Above the platform only HostStart, HostSetTitle, HostRelax, HostWatchSocket and
// HostSocketReady are used.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

typedef struct _cairo_surface cairo_surface_t;

namespace zv {

struct HostConfig {
  int16_t width = 1280, height = 800;  // points, one port pixel each
  double scale = 1;                    // screen pixels for one point
  bool fixedSize = false;              // the host window may scale the screen but not resize it
  bool headless = false;
  bool swapCommandAndControl = false;  // the host's Control key is Command unless set
  std::string script;                  // path of a script that plays the user (ui_test.h)
};

// The configuration that ZV_SCREEN ("1280x800@2,fixed,headless") and ZV_UISCRIPT describe.
HostConfig HostConfigFromEnvironment();

// First call of `main` and of every test that shows something: opens the application's resource
// file and the screen. False when there is no display; the reason is on stderr. Called again, it
// only sets the screen up anew.
bool HostStart(const HostConfig& config = HostConfigFromEnvironment());
const HostConfig& HostCurrentConfig();

// Of the host's window.
void HostSetTitle(const std::string& utf8);

// To be called where a loop passes without an event wait: gives the processor up to a millisecond
// of rest when the caller did nearly nothing since its last call.
void HostRelax();

// A watched socket that has what its user waits for ends the waits of who serves sockets
// (socket_waits.h). HostSocketReady tells without waiting whether one has it.
enum class SocketWatch : uint8_t {
  kNothing = 0,
  kBytes = 1,
  kRoom = 2,  // for more to be sent; a socket that connects has it in the end
  kBoth = 3,
};
void HostWatchSocket(int fd, SocketWatch watch);
bool HostSocketReady();

// Everything below is for the platform's own files.

enum class HostInputKind : uint8_t {
  kNothing,
  kMouseMoved,
  kButtonDown,
  kButtonUp,
  kWheel,
  kKeyDown,
  kKeyRepeat,
  kKeyUp,
  kModifiers,
  kText,       // committed text that no key carries
  kComposing,  // text under composition
  kComposed,   // the composition is over; its text follows as kText
  kFocusGained,
  kFocusLost,
  kQuit,
  kDroppedFiles,
  kDroppedText,
  kScripted,  // a script answered what the waiting loop asks for
};

struct HostInput {
  HostInputKind kind = HostInputKind::kNothing;
  uint32_t when = 0;  // ticks
  Point where{};      // global
  uint16_t modifiers = 0;
  uint8_t buttons = 0;  // that are down after it
  uint8_t button = 0;   // 1 left, 2 right, 3 middle
  uint8_t clickCount = 0;
  uint8_t keyCode = 0;
  bool horizontal = false;  // wheel axis
  int32_t delta = 0;        // wheel, lines; positive is up or left
  std::u16string text;
  std::vector<std::string> files;
};

// Waits until there is input, a watched socket is ready for who serves it, a timer ran or the time
// is over; shows what was drawn first. True when there is input to take.
bool HostWait(int64_t microseconds);
// The same for callers that can't use what is queued: only something new ends the wait.
void HostWaitForChange(int64_t microseconds);

// Input in the order in which the user made it. Moves are joined to the newest.
const HostInput* HostPeekInput(size_t index = 0);
HostInput HostTakeInput(size_t index = 0);
// Time, modifiers, buttons and click count are filled in; so is the place of what has none.
void HostPostInput(HostInput input);

// For whoever finds that the display is gone. Nothing is shown from then on.
void HostLeaveDisplay();

// Somebody wants the program to end, which can't happen before the present loop has ended.
bool HostMustEnd();

// For nested loops: waits for the next change of mouse, modifiers, buttons or keys and answers it;
// kNothing when the time is over. Unless `consume`, a press or release is told but stays in the
// queue, and keys are left to it untold. When the program has to end, Escape is pressed and the
// button let go.
HostInput HostTrackStep(int32_t milliseconds, bool consume = true);

// How things stand now, whatever is still queued.
struct HostState {
  Point mouse{};
  uint8_t buttons = 0;  // 1 left, 2 right, 4 middle
  uint16_t modifiers = 0;
  uint8_t keys[16]{};    // key k is bit k mod 8 of byte k / 8
  uint32_t presses = 0;  // of buttons and keys, ever; the quickest too
};
const HostState& HostNow();
const HostState& HostQueryState();  // pumps; rests for a moment when asked again and again

// Runs `run` from a later wait; it answers the ticks until its next turn, 0 when it is done.
using HostTimerFunction = std::function<int32_t()>;
int32_t HostStartTimer(int32_t ticks, HostTimerFunction run);
void HostStopTimer(int32_t timer);

// Bands of the screen, back to front. Windows order themselves inside theirs.
enum HostBand : int32_t {
  kWindowBand = 0,
  kMenuBarBand = 1000000,
  kTagBand = 1100000,
  kDragBand = 1200000,
  kMenuBand = 1300000,
};

// Something that lies on the screen: a window, a menu, a tag, a drag image. Its pieces are drawn
// one over the other at their global places.
class HostLayer {
 public:
  struct Piece {
    CGrafPtr port = nullptr;  // not owned
    Point at{};               // global place of the port's top left
  };

  explicit HostLayer(int32_t order, double alpha = 1);
  ~HostLayer();
  HostLayer(const HostLayer&) = delete;
  HostLayer& operator=(const HostLayer&) = delete;

  void SetPieces(std::vector<Piece> pieces);        // also after a port moved or changed its size
  void SetImage(cairo_surface_t* image, Point at);  // over the ports; null: none
  void SetOrder(int32_t order);
  void SetAlpha(double alpha);
  void SetShadow(bool shadow);
  void Show(bool shown);
  bool IsShown() const { return fShown; }
  int32_t Order() const { return fOrder; }
  Rect Bounds() const;  // global

 private:
  friend struct HostCompositor;
  void Damage() const;
  Rect WithShadow() const;
  Rect ImageBounds() const;

  std::vector<Piece> fPieces;
  cairo_surface_t* fImage = nullptr;  // a reference of ours
  Point fImageAt{};
  int32_t fOrder;
  double fAlpha;
  bool fShadow = false;
  bool fShown = false;
};

// Composes what was drawn since the last time and shows it; unless forced, at most every 8 ms.
void HostPresent(bool force = false);
int64_t HostMicrosecondsToPresent();  // until what was held back may be shown
// While a window is drawn, so that nobody sees it half done. After 50 ms it shows nevertheless.
void HostHoldFrames(bool hold);
uint32_t HostLastDrawing();              // ticks
bool HostPointsAtOwnLayer(Point mouse);  // a menu, a tag or a notice, where the cursor is ours
Rect HostScreenBounds();
// The pixels of the screen, or of a part of it, as they are now; valid until the next wait.
PixMap HostScreenPixels(const Rect* part = nullptr);

// Text in the host's clipboard. The change count grows whenever another program put something.
void HostSetClipboardText(std::u16string_view text);
std::u16string HostClipboardText();
// A picture in the place of a text, as PNG; empty: none.
void HostSetClipboardImage(const std::string& png);
std::string HostClipboardImage();
uint32_t HostClipboardChanges();

// Plays the user: called by waits when all input is taken and the screen is at rest. True when it
// posted input or answered a loop.
using HostFeeder = bool (*)();
void HostSetFeeder(HostFeeder feeder);

}  // namespace zv
