// The host's window that shows the screen and brings the input. Only the host bridge uses it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/ui/ui_host.h"

namespace zv {

class HostDisplay {
 public:
  virtual ~HostDisplay() = default;

  virtual void FitScreen() = 0;                     // to the window, once it is open
  virtual void Pump() = 0;                          // posts what the user did
  virtual void WaitForInput(int milliseconds) = 0;  // may end early
  // Readable when input has come since the last Pump. -1: the host has no such thing.
  virtual int InputDescriptor() const = 0;
  virtual double PixelsOfPoint() const = 0;  // along each side, as it shows them
  // 32-bit pixels 0x00RRGGBB of the whole screen, in each point as many as DrawFineness tells; what
  // changed lies in the boxes. All sizes are points.
  virtual void Show(const uint32_t* pixels, int width, int height,
                    const std::vector<Rect>& changed) = 0;
  virtual void SetTitle(const std::string& utf8) = 0;
  virtual void ShowCursor(const Cursor& cursor) = 0;
  virtual void PlaceInput(const Rect& caret) = 0;  // so that input methods show beside it
  virtual void SetClipboard(const std::string& utf8) = 0;
  virtual std::string Clipboard() = 0;
  virtual void SetClipboardImage(const std::string& png) = 0;
  virtual std::string ClipboardImage() = 0;
  // Tells of what other programs have put there. The host says so itself only now and then.
  virtual void FollowClipboard() = 0;
};

// Null, with the reason on stderr, when there is no display.
std::unique_ptr<HostDisplay> OpenHostDisplay(const HostConfig& config);

// Called by the display.
void HostScreenResized(int16_t width, int16_t height);
void HostClipboardChanged();
void HostNeedsRedraw();

double HostPixelsOfPoint();  // of the display, or of the screen that a script plays on

uint32_t HostKnownClipboardChanges();  // as HostClipboardChanges, without asking the display

void HostPlaceInput(const Rect& caret);  // global

// Gives the composed screen to the display, if there is one.
void HostShow(const uint32_t* pixels, int width, int height, const std::vector<Rect>& changed);

}  // namespace zv
