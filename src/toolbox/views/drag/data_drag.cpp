/*
 * Carries a drag from its start to the drop target under the mouse. Run makes the system's drag
 * and stays in TrackDrag until it is over; meanwhile Track keeps gTarget in step with the mouse,
 * and Receive hands over the drop. With a drag from another program gRunning is null, so Track
 * does nothing and Receive builds a passing FileDrag or DataDrag from the contents.
 */
#include "toolbox/views/drag/data_drag.h"

#include <string>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_drag.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/processes.h"
#include "toolbox/views/drag/file_drag.h"
#include "toolbox/views/frames/window.h"

namespace zv {
namespace {

// There is one mouse, so there is one drag, and one target under it.
DataDrag* gRunning = nullptr;
DropTarget* gTarget = nullptr;

void SetTarget(DropTarget* target) {
  if (target == gTarget) return;
  if (gTarget) gTarget->DragLeft();
  gTarget = target;
}

// What a process drags. When the process ends, the drag does too.
struct OwnDrag {
  DragRef reference = nullptr;
  // Called by Run, by the destructor of the carried object and at the end of the process, in
  // whatever order: the first call empties the reference, and later ones return at once.
  void End() {
    if (!reference) return;
    SetTarget(nullptr);
    gRunning = nullptr;
    DisposeDrag(std::exchange(reference, nullptr));
  }
  ~OwnDrag() { End(); }
};
PerProcess<OwnDrag> gOwnDrag;

DropTarget* FindTarget(const DataDrag& drag, WindowRef window, Point mouse) {
  VWindow* shown = VWindow::GetOwnerWindow(window);
  if (!shown) return nullptr;
  // GlobalToLocal works in the current port, so the window's must be set first. The mouse is a
  // copy: the callers' point stays global for DragOver and Drop.
  const StPort port(GetWindowPort(window));
  GlobalToLocal(&mouse);
  return shown->FindDropTarget(drag, mouse);
}

OSErr Track(int16_t message, WindowRef window, void*, DragRef reference) {
  if (!gRunning) return 0;
  Point mouse;
  GetDragMouse(reference, &mouse, nullptr);
  const bool isInside = message == kDragEnterWindow || message == kDragInWindow;
  SetTarget(isInside ? FindTarget(*gRunning, window, mouse) : nullptr);
  if (gTarget) gTarget->DragOver(*gRunning, mouse);
  return 0;
}

// Of another program; an odd byte at the end is no character.
bool ReadText(DragRef reference, VString& text) {
  constexpr uint32_t kUnicodeText = "utxt"_4;
  int32_t size = 0;
  if (GetFlavorDataSize(reference, 1, kUnicodeText, &size) != 0) return false;
  std::u16string characters(static_cast<size_t>(size / 2), u'\0');
  // The size goes in as the room there is: 7 bytes offered make 3 characters and a limit of 6
  // bytes.
  size = static_cast<int32_t>(characters.size() * 2);
  if (GetFlavorData(reference, 1, kUnicodeText, characters.data(), &size, 0) != 0) return false;
  text.SetUniChars(characters);
  return true;
}

std::optional<FileDrag> ReadFile(DragRef reference) {
  DroppedFile dropped;
  int32_t size = sizeof dropped;
  if (GetFlavorData(reference, 1, "hfs "_4, &dropped, &size, 0) != 0 || size != sizeof dropped)
    return std::nullopt;
  return std::optional<FileDrag>(std::in_place, dropped.file);
}

OSErr Receive(WindowRef window, void*, DragRef reference) {
  Point mouse;
  GetDragMouse(reference, &mouse, nullptr);
  const auto drop = [&](DataDrag& drag) -> OSErr {
    DropTarget* target = FindTarget(drag, window, mouse);
    if (!target) return kUserCanceledErr;
    target->Drop(drag, mouse);
    return 0;
  };
  if (gRunning) return drop(*gRunning);
  // A drag that offers both a file and a text counts as a file. Either object is gone when this
  // returns, so a target must copy what it keeps.
  if (std::optional<FileDrag> file = ReadFile(reference)) return drop(*file);
  VText text;
  if (!ReadText(reference, text)) return kUserCanceledErr;
  DataDrag foreign(text);
  return drop(foreign);
}

}  // namespace

DropTarget::~DropTarget() {
  // Without DragLeft, since the derived part is destroyed already.
  if (gTarget == this) gTarget = nullptr;
}

DataDrag::~DataDrag() {
  if (gRunning == this) gOwnDrag->End();
}

DataDrag* DataDrag::Running() { return gRunning; }

bool DataDrag::Run(const VClic& click, CGImage* image, Point imageCorner, const Rect& outline) {
  if (gRunning || NewDrag(&gOwnDrag->reference) != 0) return false;
  const DragRef reference = gOwnDrag->reference;
  gRunning = this;
  EventRecord press{kMouseDown};
  click.GetEventRecord(press);
  // With the corner at h 100 and the press at h 120 the image starts 20 to the left of the mouse.
  const Point fromMouse{static_cast<int16_t>(imageCorner.v - press.where.v),
                        static_cast<int16_t>(imageCorner.h - press.where.h)};
  if (image) SetDragImageWithCGImage(reference, image, fromMouse, 0);
  const OSStatus result = TrackDrag(reference, &press, MakeRegion(outline).get(), [] {
    gProcesses.YieldIfSliceElapsed();
    return !gProcesses.MustStop();
  });
  // The object may have been destroyed while other processes ran, so nothing after TrackDrag
  // touches a member.
  gOwnDrag->End();
  return result == 0;
}

void InstallDataDrags() {
  InstallTrackingHandler(Track, nullptr, nullptr);
  InstallReceiveHandler(Receive, nullptr, nullptr);
}

}  // namespace zv
