/*
 * Shows the program's screen in an SDL window and turns SDL's events into HostInput records. Show
 * keeps the pixels in a texture and draws it whole or box by box; Place tells where it lies in the
 * window, and PointAt goes the other way for the mouse. Pump drains SDL's queue through Handle; a
 * pressed key may wait in fPendingKey for the text event after it. FollowClipboard compares the
 * clipboard with the copies kept here and reports changes. A caller may use the rest only after
 * Open has returned true.
 */
#include "platform/ui/ui_display.h"

#include <SDL.h>

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <optional>
#include <utility>

#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/fine_pixels.h"
#include "platform/draw/image_codecs.h"
#include "platform/files/resources.h"
#include "platform/ui/dropped_text.h"
#include "platform/ui/image_clipboard.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/keyboard_layouts.h"
#include "platform/ui/ui_display_x11.h"
#include "platform/ui/ui_window_memory.h"

namespace zv {
namespace {

// Resize clamps to these before it narrows to int16_t. The least sizes also bound the scale in
// FitIntoDesktop and the window's minimum size.
constexpr int kLeastWidth = 800, kLeastHeight = 600, kGreatestSize = 4095;  // points

// From the host's key positions (USB numbers) to key codes. The last eight are the modifier keys.
constexpr int kFirstModifierPosition = 224;
// Ten positions to a row, so position 4 is a and position 20 is q. The entry for a is 0: a key
// code of zero is a real key, and only kNoKey means none.
constexpr uint8_t kKeyOfPosition[] = {
    kNoKey, kNoKey, kNoKey, kNoKey, 0,   11,  8,   2,   14,  3,    // a
    5,      4,      34,     38,     40,  37,  46,  45,  31,  35,   // g
    12,     15,     1,      17,     32,  9,   13,  7,   16,  6,    // q
    18,     19,     20,     21,     23,  22,  26,  28,  25,  29,   // 1
    36,     53,     51,     48,     49,  27,  24,  33,  30,  42,   // Return
    42,     41,     39,     50,     43,  47,  44,  57,  122, 120,  // non-US #
    99,     118,    96,     97,     98,  100, 101, 109, 103, 111,  // F3
    kNoKey, kNoKey, kNoKey, 114,    115, 116, 117, 119, 121, 124,  // Print
    123,    125,    126,    kNoKey, 75,  67,  78,  69,  76,  83,   // left, Num Lock
    84,     85,     86,     87,     88,  89,  91,  92,  82,  65,   // keypad 2
    10,     kNoKey, kNoKey, 81,     105, 107, 113,                 // ISO key
};

// Gives kNoKey for whatever has no entry: positions 107 to 223, which lie past the table, and
// those above 231, such as SDL's media keys.
uint8_t KeyOfPosition(int position, bool swapped) {
  if (position >= kFirstModifierPosition) {
    constexpr KeyCode kModifiers[2][8] = {
        {kKeyCommand, kKeyShift, kKeyOption, kKeyControl, kKeyCommand, kKeyRightShift,
         kKeyRightOption, kKeyRightControl},
        {kKeyControl, kKeyShift, kKeyOption, kKeyCommand, kKeyRightControl, kKeyRightShift,
         kKeyRightOption, kKeyCommand}};
    // Position 224, the left Control key, has index 0: it is Command, or Control when swapped.
    // Position 227 has index 3 and is the other way round.
    const int index = position - kFirstModifierPosition;
    return index < 8 ? kModifiers[swapped][index] : KeyCode{kNoKey};
  }
  if (position >= static_cast<int>(std::size(kKeyOfPosition))) return kNoKey;
  return kKeyOfPosition[position];
}

std::u16string FromUtf8(const char* text) {
  std::u16string result;
  TextToUnicode(text, kTextEncodingUTF8, result);
  return result;
}

// Those beyond the first 65,536 have two units.
std::vector<std::u16string> CharactersOf(std::u16string_view text) {
  constexpr int kFirstHalves = 0xD800, kFirstOfHalves = 0xFC00;
  std::vector<std::u16string> characters;
  // The step is the size of the character just added, so a pair is passed as one: 0xD83D & 0xFC00
  // is 0xD800 and takes two units. A first half at the very end gets one unit, since substr stops
  // at the end, and the loop still ends.
  for (size_t i = 0; i < text.size(); i += characters.back().size())
    characters.emplace_back(text.substr(i, (text[i] & kFirstOfHalves) == kFirstHalves ? 2 : 1));
  return characters;
}

// Nobody has asked for a size of his own.
bool IsUsual(const HostConfig& config) {
  const HostConfig usual;
  return config.width == usual.width && config.height == usual.height &&
         config.scale == usual.scale && !config.fixedSize;
}

// Where it finds no display the library draws for nobody, unless somebody asks for just that.
bool IsUnwantedOffscreen() {
  // The name is null until SDL's video has started, so this may be asked only after
  // SDL_InitSubSystem has succeeded.
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  if (getenv("SDL_VIDEODRIVER") || (driver != "offscreen" && driver != "dummy")) return false;
  // OpenHostDisplay prints SDL's last error as the reason; nothing has failed in SDL itself here,
  // so the reason is set by hand.
  SDL_SetError("no display is available");
  return true;
}

class SdlDisplay : public HostDisplay {
 public:
  explicit SdlDisplay(const HostConfig& config) : fConfig(config) {}
  ~SdlDisplay() override;
  bool Open();

  void FitScreen() override;
  void Pump() override;
  // Without a place to put the event SDL leaves it in the queue, where the next Pump finds it.
  void WaitForInput(int milliseconds) override { SDL_WaitEventTimeout(nullptr, milliseconds); }
  int InputDescriptor() const override { return fInputDescriptor; }
  double PixelsOfPoint() const override { return Scale(); }
  void Show(const uint32_t* pixels, int width, int height,
            const std::vector<Rect>& changed) override;
  void SetTitle(const std::string& utf8) override { SDL_SetWindowTitle(fWindow, utf8.c_str()); }
  void ShowCursor(const Cursor& cursor) override;
  void PlaceInput(const Rect& caret) override;
  void SetClipboard(const std::string& utf8) override;
  std::string Clipboard() override;
  void SetClipboardImage(const std::string& png) override;
  // The picture as FollowClipboard or SetClipboardImage left it; the system isn't asked again.
  std::string ClipboardImage() override { return fKnownImage; }
  void FollowClipboard() override;

 private:
  void Handle(const SDL_Event& event);
  void HandleWindow(const SDL_WindowEvent& event);
  void HandleKey(const SDL_KeyboardEvent& event);
  std::u16string SymbolOf(const SDL_Keysym& key, uint8_t keyCode) const;
  void HandleText(std::u16string text);
  void HandleComposition(std::u16string text);
  Point PointAt(int x, int y) const;  // of a place in the window
  void PostMouse(HostInputKind kind, int x, int y, int button = 0);
  void PostWheel(int32_t delta, bool horizontal);
  void PostPendingKey();
  void FollowModifiers(int keys);
  // From points to window units: 800 points at a scale of 1.25 are 1000 units. FitIntoDesktop may
  // change the scale, so results from before it don't hold after it.
  int ToUnits(int points) const { return static_cast<int>(std::lround(points * fConfig.scale)); }
  double Scale() const;  // output pixels for one point
  SDL_Rect Place() const;
  void Resize();
  void FitIntoDesktop();
  void ShowIcon();
  void CopyToWindow(const std::vector<SDL_Rect>& boxes);
  std::string AskForText();

  HostConfig fConfig;
  SDL_Window* fWindow = nullptr;
  SDL_Renderer* fRenderer = nullptr;
  SDL_Texture* fTexture = nullptr;
  bool fCopiesBoxes = false;  // the window keeps its pixels, and gets only those that changed
  int fInputDescriptor = -1;
  int fWidth = 0, fHeight = 0;  // of the texture, points
  int fFineness = 1;            // its pixels for a point
  SDL_Cursor* fCursor = nullptr;
  // Tells something only while fCursor is set.
  Cursor fCursorImage{};
  std::optional<HostInput> fPendingKey;  // its text may follow
  // Gathered from SDL_DROPBEGIN on, and posted as one record at SDL_DROPCOMPLETE.
  HostInput fDrop;
  // As last posted; FollowModifiers compares with it.
  uint16_t fModifiers = 0;
  bool fComposing = false;
  // What FollowClipboard compares the text with. Empty while there is a picture.
  std::string fKnownClipboard;
  std::string fKnownImage;  // PNG; empty: none, or there is text
  std::string fLongText;    // of another program; empty: SDL may be asked for it
  uint64_t fClipboardOwner = 0;
  // Set at the start, so the first look at another program's clipboard includes pictures.
  bool fMayHaveNewImage = true;
  uint32_t fLookedAt = 0;  // for one; milliseconds
};

// In the reverse order of their making: the texture belongs to the renderer, and the renderer to
// the window.
SdlDisplay::~SdlDisplay() {
  if (fCursor) SDL_FreeCursor(fCursor);
  if (fTexture) SDL_DestroyTexture(fTexture);
  if (fRenderer) SDL_DestroyRenderer(fRenderer);
  if (fWindow) SDL_DestroyWindow(fWindow);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

bool SdlDisplay::Open() {
  // SDL reads this when it starts, so it must be set before. SIGINT and SIGTERM then stay with the
  // program instead of becoming SDL_QUIT events.
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  // The click that brings the window to the front also counts as a click in it.
  SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
  SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
  SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0 || IsUnwantedOffscreen()) return false;
  // The window shows when it has its size: desktops maximise one that is as large as they are.
  const uint32_t flags = SDL_WINDOW_HIDDEN | SDL_WINDOW_ALLOW_HIGHDPI |
                         (fConfig.fixedSize ? 0u : uint32_t{SDL_WINDOW_RESIZABLE});
  fWindow = SDL_CreateWindow("ZvClient", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                             ToUnits(fConfig.width), ToUnits(fConfig.height), flags);
  if (!fWindow) return false;
  // Asked before FitIntoDesktop, which changes fConfig.scale, one of the values compared. The
  // answer is needed again below to centre the window.
  const bool isUsual = IsUsual(fConfig);
  if (isUsual) FitIntoDesktop();
  // After FitIntoDesktop, so that ToUnits uses the final scale. A smaller configured size lowers
  // the minimum: with a width of 640 points it is 640 and not 800.
  SDL_SetWindowMinimumSize(fWindow, ToUnits(std::min<int>(fConfig.width, kLeastWidth)),
                           ToUnits(std::min<int>(fConfig.height, kLeastHeight)));
  fInputDescriptor = ConnectionOfXWindow(fWindow);
  // Needs a window already made by SDL: the functions of X are looked up in the library that SDL
  // has loaded.
  HandleXErrors(fWindow);
  // Without a graphics card, a whole frame for each blink of the caret would keep a processor busy.
  const bool showsPixelsAsTheyAre = FinenessFor(fConfig.scale) == fConfig.scale;
  // A box of the texture has the same place in the window only if pixels aren't scaled and the
  // screen isn't centred. The descriptor serves as the test for X.
  fCopiesBoxes = fInputDescriptor >= 0 && showsPixelsAsTheyAre && !fConfig.fixedSize;
  // Set before the software renderer takes the window's surface, so that the surface is plain
  // memory and isn't shown through a graphics card.
  if (fCopiesBoxes) SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
  // CopyToWindow needs the software renderer, which draws into the window's surface, so no other
  // is tried then. Elsewhere the software one is the last resort.
  fRenderer = fCopiesBoxes ? nullptr : SDL_CreateRenderer(fWindow, -1, 0);
  if (!fRenderer) fRenderer = SDL_CreateRenderer(fWindow, -1, SDL_RENDERER_SOFTWARE);
  // Only now: a renderer may make the window anew, where it was at first.
  if (isUsual) SDL_SetWindowPosition(fWindow, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
  ShowIcon();
  SDL_ShowWindow(fWindow);
  // HandleKey leaves most letters without a text and counts on SDL_TEXTINPUT to bring it, which
  // SDL sends only while text input is on.
  SDL_StartTextInput();
  return fRenderer;
}

// An icon that is missing or can't be read leaves the window with the desktop's own; Open goes on.
void SdlDisplay::ShowIcon() {
  constexpr int16_t kIcon = 128;
  const auto png = GetResource("PNGf"_4, kIcon);
  PixelImage icon;
  if (!png || ReadImage({*png, static_cast<size_t>(GetHandleSize(png))}, icon) != 0) return;
  // The surface only borrows the pixels of `icon`. SDL_SetWindowIcon makes its own copy, so both
  // may go at the end of the method.
  SDL_Surface* image = SDL_CreateRGBSurfaceWithFormatFrom(
      icon.pixels.data(), icon.width, icon.height, 32, icon.width * 4, SDL_PIXELFORMAT_ARGB8888);
  SDL_SetWindowIcon(fWindow, image);
  SDL_FreeSurface(image);
}

// Where the host's pixels are finer than its window units, ours grow with the units.
double SdlDisplay::Scale() const {
  int width, height, unitWidth;
  SDL_GetRendererOutputSize(fRenderer, &width, &height);
  SDL_GetWindowSize(fWindow, &unitWidth, nullptr);
  // At a scale of 1.25, a window of 1000 units with 2000 output pixels gives 2.5 pixels for a
  // point. The lower bound of 1 avoids a division by zero.
  if (!fConfig.fixedSize) return fConfig.scale * width / std::max(unitWidth, 1);
  // The smaller ratio, so that the whole screen fits: 800 by 600 points on an output of 1600 by
  // 900 pixels give 1.5 and not 2.
  return std::min(static_cast<double>(width) / fConfig.width,
                  static_cast<double>(height) / fConfig.height);
}

// The part of the output that the texture covers, in output pixels. Show draws there and PointAt
// subtracts its corner, so the mouse meets what is seen.
SDL_Rect SdlDisplay::Place() const {
  const double scale = Scale();
  int width, height;
  SDL_GetRendererOutputSize(fRenderer, &width, &height);
  SDL_Rect place{0, 0, static_cast<int>(std::lround(fWidth * scale)),
                 static_cast<int>(std::lround(fHeight * scale))};
  // Only a screen of fixed size is centred. One of 1200 by 900 pixels on an output of 1600 by 900
  // starts at x = 200, with a black bar on each side.
  if (fConfig.fixedSize) {
    place.x = (width - place.w) / 2;
    place.y = (height - place.h) / 2;
  }
  return place;
}

void SdlDisplay::Show(const uint32_t* pixels, int width, int height,
                      const std::vector<Rect>& changed) {
  const int fineness = DrawFineness(), rowPixels = width * fineness;
  // A texture can't change its size, so a new size or fineness needs a new one, which then takes
  // all pixels and not just the changed boxes.
  const bool fresh = !fTexture || width != fWidth || height != fHeight || fineness != fFineness;
  if (fresh) {
    if (fTexture) SDL_DestroyTexture(fTexture);
    const double enlarged = fConfig.scale / fineness;
    // SDL reads the hint when a texture is made, so it comes first. Whole enlargements such as 2 /
    // 1 repeat pixels and stay sharp; 1.25 / 1 would make them uneven, so there they are blended.
    SDL_SetHint(SDL_HINT_RENDER_SCALE_QUALITY, enlarged == std::floor(enlarged) ? "0" : "1");
    fTexture = SDL_CreateTexture(fRenderer, SDL_PIXELFORMAT_RGB888, SDL_TEXTUREACCESS_STREAMING,
                                 rowPixels, height * fineness);
    fWidth = width;
    fHeight = height;
    fFineness = fineness;
    SDL_UpdateTexture(fTexture, nullptr, pixels, rowPixels * 4);
  } else {
    std::vector<SDL_Rect> boxes;
    for (const Rect& r : changed) {
      // Boxes come in points and the texture counts pixels: with a fineness of 2, a box from 10 to
      // 30 starts at 20 and is 40 wide.
      const SDL_Rect box{r.left * fineness, r.top * fineness, (r.right - r.left) * fineness,
                         (r.bottom - r.top) * fineness};
      boxes.push_back(box);
      // `pixels` holds the whole screen, so the source starts at the box's first pixel and steps
      // by full rows. The last argument counts bytes, four for a pixel.
      SDL_UpdateTexture(fTexture, &box, pixels + static_cast<ptrdiff_t>(box.y) * rowPixels + box.x,
                        rowPixels * 4);
    }
    // Not for a fresh texture: the window has nothing of it yet and must be drawn whole below.
    if (fCopiesBoxes) return CopyToWindow(boxes);
  }
  const SDL_Rect place = Place();
  // Clears to black whatever Place leaves free around or beside the screen.
  SDL_SetRenderDrawColor(fRenderer, 0, 0, 0, 255);
  SDL_RenderClear(fRenderer);
  SDL_RenderCopy(fRenderer, fTexture, nullptr, &place);
  SDL_RenderPresent(fRenderer);
}

// Source and destination are the same box, which is right only under the conditions that set
// fCopiesBoxes in Open.
void SdlDisplay::CopyToWindow(const std::vector<SDL_Rect>& boxes) {
  for (const SDL_Rect& box : boxes) SDL_RenderCopy(fRenderer, fTexture, &box, &box);
  // SDL gathers drawing commands. Without the flush the surface could still lack these copies when
  // its boxes go to the window.
  SDL_RenderFlush(fRenderer);
  SDL_UpdateWindowSurfaceRects(fWindow, boxes.data(), static_cast<int>(boxes.size()));
}

void SdlDisplay::ShowCursor(const Cursor& cursor) {
  // Without a cursor the image says nothing, so one that couldn't be made is tried again at the
  // next call.
  if (fCursor && std::memcmp(&cursor, &fCursorImage, sizeof cursor) == 0) return;
  fCursorImage = cursor;
  // Cursors grow by whole steps: 1.25 gives 1, 1.5 gives 2, and anything less than a half still
  // gives 1.
  const int scale = std::max(1, static_cast<int>(std::lround(fConfig.scale)));
  SDL_Surface* image =
      SDL_CreateRGBSurfaceWithFormat(0, 16 * scale, 16 * scale, 32, SDL_PIXELFORMAT_ARGB8888);
  for (int v = 0; v < 16 * scale; ++v) {
    // By the pitch and not the width, since SDL may pad the rows of a surface.
    auto* row = reinterpret_cast<uint32_t*>(static_cast<char*>(image->pixels) + v * image->pitch);
    for (int h = 0; h < 16 * scale; ++h) {
      // The leftmost pixel is the highest bit. At a scale of 2, h = 5 belongs to column 2, whose
      // bit is 0x2000.
      const int bit = 0x8000 >> (h / scale);
      const bool black = cursor.data[v / scale] & bit, solid = cursor.mask[v / scale] & bit;
      // A data bit is black even outside the mask, a mask bit alone is white, and neither leaves
      // the pixel clear.
      row[h] = black ? 0xFF000000 : solid ? 0xFFFFFFFF : 0;
    }
  }
  SDL_Cursor* made = SDL_CreateColorCursor(image, cursor.hotH * scale, cursor.hotV * scale);
  SDL_FreeSurface(image);
  // The new cursor is set before the old one is freed, so the one in use is never taken away in
  // between.
  if (made) SDL_SetCursor(made);
  if (fCursor) SDL_FreeCursor(fCursor);
  fCursor = made;
}

void SdlDisplay::PlaceInput(const Rect& caret) {
  const SDL_Rect place{ToUnits(caret.left), ToUnits(caret.top), ToUnits(caret.right - caret.left),
                       ToUnits(caret.bottom - caret.top)};
  SDL_SetTextInputRect(&place);
}

void SdlDisplay::SetClipboard(const std::string& utf8) {
  // Kept cut at the zero because SDL gives back just that much; the full text would look like a
  // change to FollowClipboard.
  fKnownClipboard = utf8.c_str();  // the host's texts end at a zero
  fKnownImage.clear();
  fLongText.clear();
  SDL_SetClipboardText(utf8.c_str());
}

std::string SdlDisplay::Clipboard() { return fKnownImage.empty() ? AskForText() : std::string(); }

// Not whoever has a picture: the tool that holds a large one for all programs would be stuck then.
std::string SdlDisplay::AskForText() {
  // A long text that FollowClipboard has read directly from X comes first, because SDL can't read
  // it.
  if (!fLongText.empty()) return fLongText;
  char* text = SDL_GetClipboardText();
  std::string result = text ? text : "";
  SDL_free(text);
  return result;
}

void SdlDisplay::SetClipboardImage(const std::string& png) {
  fKnownClipboard.clear();
  fLongText.clear();
  // Only a picture that was really put there is remembered. After a failure both the text and the
  // picture are empty.
  if (PutImageIntoClipboard(png))
    fKnownImage = png;
  else
    SetClipboard("");  // a text that stayed there would replace the picture
}

void SdlDisplay::Pump() {
  SDL_Event event;
  while (SDL_PollEvent(&event)) Handle(event);
  // The queue is empty, so a text for the last key can't come in this round. It is posted with the
  // symbol it has, or dropped without one.
  PostPendingKey();
  // Each key event has brought the modifiers of its own moment; this brings them up to now.
  FollowModifiers(SDL_GetModState());
}

void SdlDisplay::Handle(const SDL_Event& event) {
  // Only a text event can complete the waiting key. Before anything else the key is settled, so
  // records keep the order of the user's actions.
  if (event.type != SDL_TEXTINPUT) PostPendingKey();
  switch (event.type) {
    case SDL_QUIT: HostPostInput({.kind = HostInputKind::kQuit}); break;
    case SDL_WINDOWEVENT: HandleWindow(event.window); break;
    case SDL_MOUSEMOTION:
      PostMouse(HostInputKind::kMouseMoved, event.motion.x, event.motion.y);
      break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      constexpr int kButtons[] = {0, 1, 3, 2};  // the host counts the middle one second
      // Further buttons have no number here, and would reach past the end of the table.
      if (event.button.button > 3) break;
      const bool down = event.type == SDL_MOUSEBUTTONDOWN;
      // While a button is down, moves and the release outside the window still arrive, so a drag
      // can't get stuck there.
      SDL_CaptureMouse(down ? SDL_TRUE : SDL_FALSE);
      PostMouse(down ? HostInputKind::kButtonDown : HostInputKind::kButtonUp, event.button.x,
                event.button.y, kButtons[event.button.button]);
      break;
    }
    case SDL_MOUSEWHEEL:
      PostWheel(event.wheel.y, false);
      // SDL counts to the right as positive; the host gets the opposite sign. PostWheel drops the
      // direction that didn't move.
      PostWheel(-event.wheel.x, true);
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP: HandleKey(event.key); break;
    case SDL_TEXTINPUT: HandleText(FromUtf8(event.text.text)); break;
    case SDL_TEXTEDITING: HandleComposition(FromUtf8(event.edit.text)); break;
    case SDL_CLIPBOARDUPDATE:
      // The same owner may have put another picture there, which the owner's window number alone
      // wouldn't show.
      fMayHaveNewImage = true;
      FollowClipboard();
      break;
    case SDL_DROPBEGIN: fDrop = {.kind = HostInputKind::kDroppedFiles}; break;
    case SDL_DROPFILE:
      fDrop.files.emplace_back(event.drop.file);
      SDL_free(event.drop.file);
      break;
    case SDL_DROPTEXT:  // for each line
      // The exchange gives the former kind: for the first line it is still kDroppedFiles, so no
      // line end is added. Lines a and b become a, a line end, b.
      if (std::exchange(fDrop.kind, HostInputKind::kDroppedText) == HostInputKind::kDroppedText)
        fDrop.text += u'\n';
      fDrop.text += ReadDroppedText(event.drop.file);
      SDL_free(event.drop.file);
      break;
    case SDL_DROPCOMPLETE: {
      // The place in the window stands still while another program drags.
      int x, y, left, top;
      SDL_GetGlobalMouseState(&x, &y);
      SDL_GetWindowPosition(fWindow, &left, &top);
      // The mouse is known in desktop places, so the window's corner is subtracted first.
      fDrop.where = PointAt(x - left, y - top);
      HostPostInput(std::move(fDrop));
      break;
    }
    default: break;
  }
}

void SdlDisplay::HandleWindow(const SDL_WindowEvent& event) {
  // Wayland's tool takes the keys away to look at the clipboard, and gives them back.
  constexpr uint32_t kLookReturns = 1000;  // milliseconds
  switch (event.event) {
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      Resize();
      // In window units, as FitIntoDesktop reads it back. A size asked for in the configuration
      // isn't remembered as the user's choice.
      if (IsUsual(HostCurrentConfig())) RememberWindowSize({event.data1, event.data2});
      break;
    case SDL_WINDOWEVENT_EXPOSED: HostNeedsRedraw(); break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      // Looking for a picture may itself take the focus and return it. Without this pause each
      // return would start another look, without end. The unsigned difference stays right when the
      // counter wraps.
      fMayHaveNewImage |= SDL_GetTicks() - fLookedAt > kLookReturns;
      FollowClipboard();
      HostPostInput({.kind = HostInputKind::kFocusGained});
      break;
    case SDL_WINDOWEVENT_FOCUS_LOST: HostPostInput({.kind = HostInputKind::kFocusLost}); break;
    default: break;
  }
}

// As the user has left it, as far as there is room. On small screens points are smaller than the
// desktop wants them.
void SdlDisplay::FitIntoDesktop() {
  // Window units held back from the height, since SDL_SetWindowSize counts the inside without the
  // frame.
  constexpr int kFrame = 40;
  SDL_Rect free;
  if (SDL_GetDisplayUsableBounds(std::max(SDL_GetWindowDisplayIndex(fWindow), 0), &free) != 0)
    free = {0, 0, INT_MAX, INT_MAX};
  const int height = free.h - kFrame;
  // On a desktop that wants 1.5, with room for 1024 by 700 units, the width allows 1.28 and the
  // height 660 / 600 = 1.1. The least, 1.1, still shows 800 by 600 points. Later calls of ToUnits
  // use it.
  fConfig.scale = std::min({ScaleOfXDesktop(fWindow), static_cast<double>(free.w) / kLeastWidth,
                            static_cast<double>(height) / kLeastHeight});
  const HostWindowSize size = RememberedWindowSize().value_or(
      HostWindowSize{ToUnits(fConfig.width), ToUnits(fConfig.height)});
  SDL_SetWindowSize(fWindow, std::min(size.width, free.w), std::min(size.height, height));
}

void SdlDisplay::FitScreen() {
  if (IsUsual(HostCurrentConfig())) Resize();
}

void SdlDisplay::Resize() {
  // A fixed screen keeps its points; only its place and enlargement change, so drawing it again is
  // enough.
  if (fConfig.fixedSize) return HostNeedsRedraw();
  int width, height;
  SDL_GetWindowSize(fWindow, &width, &height);
  // At a scale of 1.25, 1000 units are 800 points; 900 units would be 720, which is raised to 800
  // for the width.
  const auto points = [this](int units, int least) {
    return static_cast<int16_t>(
        std::clamp(static_cast<int>(std::lround(units / fConfig.scale)), least, kGreatestSize));
  };
  HostScreenResized(points(width, kLeastWidth), points(height, kLeastHeight));
}

// From window units to output pixels, then off the corner of the screen, then to points. With 200
// pixels of bar and a scale of 1.5, pixel 800 is point 400. Places outside go to the nearest edge,
// so the result is always a point of the screen.
Point SdlDisplay::PointAt(int x, int y) const {
  int width, height, outputWidth, outputHeight;
  SDL_GetWindowSize(fWindow, &width, &height);
  SDL_GetRendererOutputSize(fRenderer, &outputWidth, &outputHeight);
  const SDL_Rect place = Place();
  const auto toPoints = [this](double pixels, int size) {
    return static_cast<int16_t>(std::clamp(pixels / Scale(), 0.0, size - 1.0));
  };
  return {toPoints(static_cast<double>(y) * outputHeight / std::max(height, 1) - place.y,
                   std::max(fHeight, 1)),
          toPoints(static_cast<double>(x) * outputWidth / std::max(width, 1) - place.x,
                   std::max(fWidth, 1))};
}

void SdlDisplay::PostMouse(HostInputKind kind, int x, int y, int button) {
  HostInput input{.kind = kind, .button = static_cast<uint8_t>(button)};
  input.where = PointAt(x, y);
  HostPostInput(std::move(input));
}

void SdlDisplay::PostWheel(int32_t delta, bool horizontal) {
  if (delta)
    HostPostInput({.kind = HostInputKind::kWheel, .horizontal = horizontal, .delta = delta});
}

void SdlDisplay::HandleKey(const SDL_KeyboardEvent& event) {
  // The key for menus does what Shift+F10 does.
  const bool isMenuKey = event.keysym.scancode == SDL_SCANCODE_APPLICATION;
  // As they were then: more may have been pressed since.
  FollowModifiers(event.keysym.mod | (isMenuKey ? KMOD_LSHIFT : 0));
  const uint8_t keyCode = isMenuKey
                              ? uint8_t{kKeyF10}
                              : KeyOfPosition(event.keysym.scancode, fConfig.swapCommandAndControl);
  // FollowModifiers has already told of the modifier keys.
  if (keyCode == kNoKey || event.keysym.scancode >= kFirstModifierPosition) return;
  HostInput input{.kind = event.type == SDL_KEYUP ? HostInputKind::kKeyUp
                          : event.repeat          ? HostInputKind::kKeyRepeat
                                                  : HostInputKind::kKeyDown,
                  .keyCode = keyCode};
  const bool typesText = !(fModifiers & (kCommandModifier | kControlModifier));
  // SDL_TEXTINPUT is expected only for a press without Command, Control or Option. Otherwise the
  // symbol is worked out here.
  const bool textFollows =
      typesText && !(fModifiers & kOptionModifier) && event.type == SDL_KEYDOWN;
  if (!CharacterOfKey(keyCode) && !textFollows) input.text = SymbolOf(event.keysym, keyCode);
  if (fModifiers & kOptionModifier)  // what it types alone tells whether it types anything now
    NoteTypedText(keyCode, fModifiers & ~kOptionModifier, input.text);
  // Releases, shortcuts and keys with a fixed character go at once. A press that may type waits: a
  // plain letter has no text yet and is dropped if none comes, while one with Option carries its
  // symbol in case none comes.
  if (event.type == SDL_KEYUP || !typesText || CharacterOfKey(keyCode))
    HostPostInput(std::move(input));
  else
    fPendingKey = std::move(input);
}

// What the key would type alone. Shortcuts are Latin letters: on keyboards of other scripts the key
// that stands in the letter's place gives them.
std::u16string SdlDisplay::SymbolOf(const SDL_Keysym& key, uint8_t keyCode) const {
  constexpr int kFirstOfOtherScripts = 0x370;
  const auto* place = std::ranges::find(kTypingKeys, keyCode, &TypingKey::code);
  const bool isShortcut = fModifiers & (kCommandModifier | kControlModifier);
  // On a Cyrillic keyboard the key in the place of c gives 0x441; with Command held, the table's
  // Latin letter is taken instead.
  if (isShortcut && key.sym >= kFirstOfOtherScripts && place != std::end(kTypingKeys))
    return {static_cast<char16_t>(fModifiers & kShiftModifier ? place->shifted : place->plain)};
  // Keys that stand for no character, such as arrows, have far larger numbers in SDL, and one unit
  // couldn't hold them.
  if (key.sym <= 0 || key.sym >= 0x10000) return {};
  // Only ASCII letters change: Shift makes A of a, but leaves 1 as it is.
  const bool capital = fModifiers & kShiftModifier && key.sym < 0x80;
  return {static_cast<char16_t>(capital ? std::toupper(key.sym) : key.sym)};
}

// A key that brings no text begins an accent: the text comes later without a key.
void SdlDisplay::PostPendingKey() {
  if (fPendingKey && !fPendingKey->text.empty()) HostPostInput(std::move(*fPendingKey));
  // Moving out of the optional leaves it set, so it is emptied here, as it is when the key had no
  // text.
  fPendingKey.reset();
}

// Input methods hand over whole words. Fields, and their methods, take one character after another.
void SdlDisplay::HandleText(std::u16string text) {
  const std::vector<std::u16string> characters = CharactersOf(text);
  auto next = characters.begin();
  // The waiting key takes the first character and the others go as kText: for "ab" the key brings
  // a, and b follows alone. During a composition the key belongs to the input method and is
  // dropped below.
  if (fPendingKey && !fComposing && next != characters.end()) {
    fPendingKey->text = *next++;
    PostPendingKey();
  }
  fPendingKey.reset();
  // The end of the composition is told with the whole text before its characters follow.
  if (std::exchange(fComposing, false))
    HostPostInput({.kind = HostInputKind::kComposed, .text = text});
  for (; next != characters.end(); ++next)
    HostPostInput({.kind = HostInputKind::kText, .text = *next});
}

// An empty text ends the composition.
void SdlDisplay::HandleComposition(std::u16string text) {
  const bool composed = fComposing;
  fComposing = !text.empty();
  // Input methods may send an empty text with no composition under way; nothing has ended then.
  if (!fComposing && !composed) return;
  HostPostInput({.kind = fComposing ? HostInputKind::kComposing : HostInputKind::kComposed,
                 .text = std::move(text)});
}

// Who has a picture isn't asked for a text: SDL empties the clipboard when the answer takes long.
// And we can't answer the tool that looks for pictures.
void SdlDisplay::FollowClipboard() {
  const XClipboardOwner owner = OwnerOfXClipboard(fWindow);
  // The exchange runs at each call, so a new owner is noticed once and remembered.
  fMayHaveNewImage |= std::exchange(fClipboardOwner, owner.window) != owner.window;
  // Whoever takes the clipboard just now would be asked by SDL, which can't read long texts.
  if (owner.isThisProgram) return;
  bool isNew = false;
  if (std::exchange(fMayHaveNewImage, false)) {
    std::string image = TakeImageFromClipboard();
    // Taken after the look, which may last a while, so that the pause in HandleWindow counts from
    // its end.
    fLookedAt = SDL_GetTicks();
    isNew = image != fKnownImage;
    fKnownImage = std::move(image);
    fLongText = owner.window != 0 && fKnownImage.empty() ? TakeLongTextFromX() : std::string();
  }
  std::string text = fKnownImage.empty() ? AskForText() : std::string();
  isNew |= text != fKnownClipboard;
  fKnownClipboard = std::move(text);
  // Told last, when ClipboardImage already gives the new picture.
  if (isNew) HostClipboardChanged();
}

void SdlDisplay::FollowModifiers(int keys) {
  int modifiers = 0;
  const auto add = [&](int wanted, int bit) { modifiers |= keys & wanted ? bit : 0; };
  add(fConfig.swapCommandAndControl ? KMOD_GUI : KMOD_CTRL, kCommandModifier);
  add(fConfig.swapCommandAndControl ? KMOD_CTRL : KMOD_GUI, kControlModifier);
  add(KMOD_SHIFT, kShiftModifier);
  add(KMOD_CAPS, kCapsLockModifier);
  // Only the left Alt key. The right one, which picks characters on many layouts, leaves the text
  // to SDL.
  add(KMOD_LALT, kOptionModifier);
  if (modifiers == fModifiers) return;
  fModifiers = static_cast<uint16_t>(modifiers);
  HostPostInput({.kind = HostInputKind::kModifiers, .modifiers = fModifiers});
}

}  // namespace

std::unique_ptr<HostDisplay> OpenHostDisplay(const HostConfig& config) {
  auto display = std::make_unique<SdlDisplay>(config);
  // After a failure the half-opened display lives until the return, so its destructor runs only
  // after SDL's error has been printed.
  if (display->Open()) return display;
  fprintf(stderr,
          "No display: %s.\nRun the program in a desktop session, or set ZV_SCREEN to "
          "\"1280x800,headless\".\n",
          SDL_GetError());
  return nullptr;
}

}  // namespace zv
