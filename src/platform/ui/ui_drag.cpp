/*
 * Runs drags that start in the program, through TrackDrag, and takes drops from the host's
 * desktop, through UiReceiveHostDrop. Both work on a DragObject, whose items hold the same data in
 * one or more flavors. A DragRoute tells the tracking handlers which window the drag is over, and
 * Drop then hands it to the receive handler of the window under the mouse. The handlers stand in
 * two shared lists until UiForgetDragHandlers removes those of a window. A drag lasts from NewDrag
 * to DisposeDrag.
 */
#include "platform/ui/ui_drag.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/memory.h"
#include "platform/draw/cg_image.h"
#include "platform/files/catalog.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_outline.h"
#include "platform/ui/ui_window_list.h"

namespace zv {

class DragFeedback;

struct DragObject {
  // Both are defined further down, after DragFeedback: the unique_ptr below can delete only a
  // complete type.
  DragObject();
  ~DragObject();

  struct Flavor {
    uint32_t type, flags;
    std::string data;
  };
  struct Item {
    DragItemRef reference;
    std::vector<Flavor> flavors;
  };

  std::vector<Item> items;
  uint32_t actions = kDragCopy | kDragGeneric;
  Point mouse{};
  CGImageRef image = nullptr;
  Point imageOffset{};
  std::unique_ptr<DragFeedback> feedback;  // while it is tracked

  // Null when there is no such item. The pointer holds only until `items` grows.
  Item* Find(DragItemRef reference) {
    const auto at = std::find_if(items.begin(), items.end(),
                                 [reference](const Item& i) { return i.reference == reference; });
    return at == items.end() ? nullptr : &*at;
  }
  Flavor* Find(DragItemRef reference, uint32_t type) {
    Item* item = Find(reference);
    if (!item) return nullptr;
    const auto at = std::find_if(item->flavors.begin(), item->flavors.end(),
                                 [type](const Flavor& flavor) { return flavor.type == type; });
    return at == item->flavors.end() ? nullptr : &*at;
  }
};

namespace {

// A place that handlers can read from the drag when it is given up, far from any screen.
constexpr Point kNowhere{-32000, -32000};
constexpr double kImageAlpha = 0.6;

template <class Function>
struct Installed {
  Function function;
  WindowRef window;  // null: all
  void* data;
};
// In the order of installation, on which HandlerOf relies.
std::vector<Installed<DragTrackingHandlerUPP>> gTracking;
std::vector<Installed<DragReceiveHandlerUPP>> gReceiving;

// The latest one installed for the window, else for all windows; else one without a function.
template <class Function>
Installed<Function> HandlerOf(const std::vector<Installed<Function>>& handlers, WindowRef window) {
  Installed<Function> found{};
  if (!window) return found;
  // With handlers for all, for this window and for all again, the second wins: once one for the
  // window is found, general ones no longer replace it. Without it the last general one wins.
  for (const Installed<Function>& handler : handlers)
    if (handler.window == window || (!handler.window && !found.window)) found = handler;
  return found;
}

WindowRef WindowAt(Point mouse) {
  WindowRef window;
  FindWindow(mouse, &window);
  return window;
}

// Tells the tracking handlers where the drag is.
class DragRoute {
 public:
  explicit DragRoute(DragRef drag) : fDrag(drag) {}

  void MoveTo(Point mouse) {
    fDrag->mouse = mouse;
    const WindowRef window = WindowAt(mouse);
    if (window != fWindow || !UiIsWindow(fWindow)) Enter(window);
    if (fFunction) Tell(kDragInWindow);
  }

  // `abandoned`: the handlers see no place to drop.
  void End(bool abandoned) {
    // Without a handler there is nobody to tell. As fFunction is cleared below, a second End does
    // nothing.
    if (!fFunction) return;
    Tell(kDragLeaveWindow);
    // Set between the two messages: the window is left with the real place, the handler with none.
    if (abandoned) fDrag->mouse = kNowhere;
    Tell(kDragLeaveHandler);
    fFunction = nullptr;
  }

 private:
  void Enter(WindowRef window) {
    const auto next = HandlerOf(gTracking, window);
    // One function may serve several windows. Between them it is told only of leaving one window
    // and entering the next, and keeps what it set up at kDragEnterHandler.
    const bool sameHandler = next.function && next.function == fFunction;
    if (sameHandler)
      Tell(kDragLeaveWindow);
    else
      End(true);
    // Changed only now, because the messages above must still name the window that is left.
    fWindow = window;
    fFunction = next.function;
    fData = next.data;
    if (!fFunction) return;
    if (!sameHandler) Tell(kDragEnterHandler);
    Tell(kDragEnterWindow);
  }

  void Tell(DragTrackingMessage message) {
    // A handler may close its window during the drag, so a window that is gone is passed as null.
    if (fFunction) fFunction(message, UiIsWindow(fWindow) ? fWindow : nullptr, fData, fDrag);
  }

  DragRef fDrag;
  WindowRef fWindow = nullptr;
  DragTrackingHandlerUPP fFunction = nullptr;
  void* fData = nullptr;
};

// While a dialog of the platform asks something, who drops a thing on a window behind it may not
// change what the question is about.
bool IsBehindDialog(Point mouse) {
  const WindowRef pressed = WindowAt(mouse);
  const auto& windows = UiWindows();
  const auto asks = std::ranges::find_if(windows, [](const WindowObject* window) {
    return window->visible && (window->runsModal || window->owner);
  });
  return asks != windows.end() && *asks != pressed;
}

OSStatus Drop(DragRef drag, DragRoute& route) {
  // Window, receiver and place are taken before End runs handlers, which may close the window or
  // change the drag. The window is tested again afterwards and the place put back.
  const WindowRef window = WindowAt(drag->mouse);
  const auto receiver = HandlerOf(gReceiving, window);
  const Point place = drag->mouse;
  route.End(false);
  if (!receiver.function || !UiIsWindow(window)) return kUserCanceledErr;
  drag->mouse = place;
  return receiver.function(window, receiver.data, drag);
}

}  // namespace

// What follows the mouse: the image, else the outline.
class DragFeedback {
 public:
  DragFeedback(DragRef drag, RgnHandle outline, Point start) : fDrag(drag), fLast(start) {
    if (drag->image) {
      fLayer = std::make_unique<HostLayer>(kDragBand, kImageAlpha);
      fLayer->Show(true);
    } else if (outline) {
      // A copy, because MoveTo shifts it and the caller's region must stay where it is.
      CopyRgn(outline, fRegion.get());
    }
    MoveTo(start);
  }

  void MoveTo(Point mouse) {
    const Point& offset = fDrag->imageOffset;
    if (fLayer)
      fLayer->SetImage(DrawSurfaceOf(fDrag->image), {static_cast<int16_t>(mouse.v + offset.v),
                                                     static_cast<int16_t>(mouse.h + offset.h)});
    // The region is moved by the way since the last call: from h = 100 to 130 it goes 30 to the
    // right. With an image the region is empty and no outline shows.
    OffsetRgn(fRegion.get(), mouse.h - fLast.h, mouse.v - fLast.v);
    if (!EmptyRgn(fRegion.get())) fOutline.Show(fRegion.get());
    fLast = mouse;
  }

 private:
  DragRef fDrag;
  std::unique_ptr<HostLayer> fLayer;
  OwnedRegion fRegion = MakeRegion();
  Outline fOutline;
  Point fLast;
};

// DragFeedback is complete from here on, so its deletion can be compiled.
DragObject::DragObject() = default;
DragObject::~DragObject() = default;

namespace {

void AddFile(DragRef drag, DragItemRef item, const std::string& path) {
  FSRef ref;
  DroppedFile flavor{};
  // A path that can't be found adds nothing, and its item never comes into being.
  if (FSPathMakeRef(path, &ref) || FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &flavor.file))
    return;
  FInfo info;
  // Without this information the type, creator and flags stay zero, and the file is still added.
  if (FSpGetFInfo(flavor.file, &info) == 0) {
    flavor.type = info.fdType;
    flavor.creator = info.fdCreator;
    flavor.finderFlags = info.fdFlags;
  }
  AddDragItemFlavor(drag, item, "hfs "_4, &flavor, sizeof flavor, 0);
}

bool IsLink(std::u16string_view text) {
  const size_t scheme = text.find(u"://");
  return scheme != 0 && scheme < text.size() && text.find_first_of(u" \r\n\t") == text.npos;
}

void AddText(DragRef drag, std::u16string text) {
  // Done first, so that both flavors get the same line ends.
  std::replace(text.begin(), text.end(), u'\n', u'\r');
  const std::string bytes = BytesOf(text);
  // The size is in bytes: two characters of one unit each make 4.
  AddDragItemFlavor(drag, 1, "utxt"_4, text.data(), static_cast<int32_t>(text.size() * 2), 0);
  AddDragItemFlavor(drag, 1, "TEXT"_4, bytes.data(), static_cast<int32_t>(bytes.size()), 0);
}

}  // namespace

void UiReceiveHostDrop(const HostInput& drop) {
  DragRef drag;
  if (NewDrag(&drag)) return;
  DragItemRef item = 0;
  for (const std::string& path : drop.files) AddFile(drag, ++item, path);
  if (!drop.text.empty()) AddText(drag, drop.text);
  bool isTaken = false;
  // Behind a dialog no window hears of the drop, and it counts as not taken.
  if (!IsBehindDialog(drop.where)) {
    DragRoute route(drag);
    route.MoveTo(drop.where);
    // The receiver's answer decides: with anything but 0 the drop goes on to the program below.
    isTaken = Drop(drag, route) == 0;
  }
  DisposeDrag(drag);
  if (isTaken) return;
  // What no window wants is for the program.
  if (!drop.files.empty())
    PostOpenDocuments(drop.files);
  else if (IsLink(drop.text))
    PostOpenAddress(drop.text);
}

OSStatus NewDrag(DragRef* out) {
  *out = LowMake<DragObject>();
  return *out ? 0 : int32_t{kMemoryFull};
}

OSStatus DisposeDrag(DragRef drag) {
  if (!LowIsLive(drag)) return kUiParamErr;
  CGImageRelease(drag->image);
  LowDelete(drag);
  return 0;
}

OSStatus AddDragItemFlavor(DragRef drag, DragItemRef item, uint32_t type, const void* data,
                           int32_t size, uint32_t flags) {
  if (!LowIsLive(drag) || size < 0) return kUiParamErr;
  DragObject::Item* found = drag->Find(item);
  // The reference stays good to the end of the function, as nothing below adds another item.
  if (!found) found = &drag->items.emplace_back(DragObject::Item{item, {}});
  std::string bytes;
  if (data) bytes.assign(static_cast<const char*>(data), static_cast<size_t>(size));
  // An item has each type at most once; adding it again replaces the data and flags.
  if (DragObject::Flavor* flavor = drag->Find(item, type))
    *flavor = {type, flags, std::move(bytes)};
  else
    found->flavors.push_back({type, flags, std::move(bytes)});
  return 0;
}

OSStatus GetFlavorDataSize(DragRef drag, DragItemRef item, uint32_t type, int32_t* size) {
  const DragObject::Flavor* flavor = drag->Find(item, type);
  *size = flavor ? static_cast<int32_t>(flavor->data.size()) : 0;
  return flavor ? 0 : int32_t{kNoScrapFlavorErr};
}

OSStatus GetFlavorData(DragRef drag, DragItemRef item, uint32_t type, void* data, int32_t* size,
                       uint32_t offset) {
  const DragObject::Flavor* flavor = drag->Find(item, type);
  if (!flavor) return kNoScrapFlavorErr;
  // An offset past the end becomes the end, so nothing is copied and the size is 0.
  const size_t start = std::min<size_t>(offset, flavor->data.size());
  // On entry *size is the room at `data`, on return the number of bytes copied. With 10 bytes, an
  // offset of 8 and room for 5, it is 2.
  const size_t count =
      std::min<size_t>(flavor->data.size() - start, static_cast<size_t>(std::max(*size, 0)));
  std::memcpy(data, flavor->data.data() + start, count);
  *size = static_cast<int32_t>(count);
  return 0;
}

OSStatus GetDragMouse(DragRef drag, Point* mouse, Point* pinned) {
  if (mouse) *mouse = drag->mouse;
  if (pinned) *pinned = drag->mouse;
  return 0;
}

OSStatus SetDragImageWithCGImage(DragRef drag, CGImage* image, Point offset, uint32_t) {
  // Retained before the old one is released: if both are the same image, it mustn't go in between.
  CGImageRetain(image);
  CGImageRelease(drag->image);
  drag->image = image;
  drag->imageOffset = offset;
  return 0;
}

OSStatus InstallTrackingHandler(DragTrackingHandlerUPP function, WindowRef window, void* data) {
  gTracking.push_back({function, window, data});
  return 0;
}

OSStatus InstallReceiveHandler(DragReceiveHandlerUPP function, WindowRef window, void* data) {
  gReceiving.push_back({function, window, data});
  return 0;
}

void UiForgetDragHandlers(WindowRef window) {
  // Compares the window alone, so null removes the handlers that serve all windows.
  std::erase_if(gTracking, [window](const auto& handler) { return handler.window == window; });
  std::erase_if(gReceiving, [window](const auto& handler) { return handler.window == window; });
}

// Returns what the receiver answers, or kUserCanceledErr when Escape is pressed, `step` returns
// false or nobody takes the drop. `step` may be null.
OSStatus TrackDrag(DragRef drag, const EventRecord* event, RgnHandle outline, bool (*step)()) {
  if (!LowIsLive(drag)) return kUiParamErr;
  constexpr int32_t kStep = 30;  // milliseconds
  drag->feedback = std::make_unique<DragFeedback>(drag, outline, event->where);
  DragRoute route(drag);
  route.MoveTo(event->where);
  const auto moveTo = [&](Point mouse) {
    drag->feedback->MoveTo(mouse);
    route.MoveTo(mouse);
  };
  for (;;) {
    const HostInput input = HostTrackStep(kStep, true);
    if (input.kind != HostInputKind::kNothing)
      moveTo(input.where);
    else
      route.MoveTo(drag->mouse);  // near an edge, what is under it scrolls on
    const bool isGivenUp =
        input.kind == HostInputKind::kKeyDown && CharacterOfKey(input.keyCode) == kEscapeCharacter;
    if (isGivenUp || (step && !step())) {
      // The handlers are told before the picture goes, and no receiver is called.
      route.End(true);
      drag->feedback.reset();
      return kUserCanceledErr;
    }
    if (input.kind == HostInputKind::kButtonUp) break;
    // Without a release the drag goes on only while a button is really down.
    if (HostNow().buttons) continue;
    moveTo(HostNow().mouse);  // somebody else has taken the release
    break;
  }
  // What follows the mouse is taken away before the receiver runs, so it doesn't stay on the
  // screen during its work.
  drag->feedback.reset();
  return Drop(drag, route);
}

}  // namespace zv
