// Dragging data between windows, and from other programs into ours. Drags never leave our screen.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/files/file_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct CGImage;

OSStatus NewDrag(DragRef* out);
OSStatus DisposeDrag(DragRef drag);

enum DragFlavorFlag : uint32_t { kFlavorSenderOnly = 1, kFlavorNotSaved = 4 };
using DragItemRef = uint32_t;
OSStatus AddDragItemFlavor(DragRef drag, DragItemRef item, uint32_t type, const void* data,
                           int32_t size, uint32_t flags);
OSStatus GetFlavorDataSize(DragRef drag, DragItemRef item, uint32_t type, int32_t* size);
// `size` is the room at `data` on entry, the bytes copied on return.
OSStatus GetFlavorData(DragRef drag, DragItemRef item, uint32_t type, void* data, int32_t* size,
                       uint32_t offset);

struct DroppedFile {  // the flavor 'hfs '
  OSType type, creator;
  uint16_t finderFlags;
  FSSpec file;
};

enum DragAction : uint32_t { kDragCopy = 1, kDragGeneric = 4, kDragMove = 16 };
OSStatus GetDragMouse(DragRef drag, Point* mouse, Point* pinned);  // global
// A translucent image that follows the mouse, its top left moved by `offset`. The drag retains it.
OSStatus SetDragImageWithCGImage(DragRef drag, CGImage* image, Point offset, uint32_t flags);

enum DragTrackingMessage : int16_t {
  kDragEnterHandler = 1,  // once, at the first window with this function
  kDragEnterWindow = 2,
  kDragInWindow = 3,  // each change of mouse or modifiers
  kDragLeaveWindow = 4,
  kDragLeaveHandler = 5,  // also right before the drop is received
};
using DragTrackingHandlerUPP = OSErr (*)(int16_t message, WindowRef window, void* data,
                                         DragRef drag);
using DragReceiveHandlerUPP = OSErr (*)(WindowRef window, void* data, DragRef drag);
// `window` null: all windows.
OSStatus InstallTrackingHandler(DragTrackingHandlerUPP function, WindowRef window, void* data);
OSStatus InstallReceiveHandler(DragReceiveHandlerUPP function, WindowRef window, void* data);

// Runs until the release. 0, kUserCanceledErr, or what the receive handler answered. `outline`
// (global) follows the mouse when the drag has no image. `step` is called all the time; when it
// answers false, the drag is given up. Disposing the drag takes away what follows the mouse.
OSStatus TrackDrag(DragRef drag, const EventRecord* event, RgnHandle outline,
                   bool (*step)() = nullptr);

}  // namespace zv
