// Areas: rectangles of forms and whole windows that a command of a plug-in draws and serves.
#pragma once

#include <vector>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_types.h"
#include "plugins/notifiers.h"
#include "toolbox/core/object.h"
#include "toolbox/core/typed_value.h"
#include "toolbox/views/frames/area_place.h"
#include "zvplugin.h"

namespace zv {

// What the program keeps of an area between two events. The plug-in may close the form or the
// window while it serves one, so whoever sends an event shares it.
struct PluginArea final : VObject, IRefCountable {
  PluginArea();
  ~PluginArea() override;

  int16_t command = 0;  // in gPluginNames; 0: it is not there
  AreaServer server;    // in its place: the program's own code
  PStr<31> name;        // of the variable that holds the reference; empty: there is none
  uint8_t scope = kProcessScope;

  WindowRef window = nullptr;  // in whose coordinates the rectangles are
  Rect rect{};
  Rect visible{};  // what may be drawn on

  int32_t reference = 0;                      // the plug-in's own
  bool isSelected = false, isActive = false;  // as it was told last
  VPlugInNotifierList watched;
  bool paintsAll = false;  // nothing needs to be drawn below

  const uint32_t process;  // its serial
};

// What an area answers whose plug-in is missing.
constexpr int32_t kNoPluginForArea = 4444;

// The answer is the event as the plug-in left it. One that tells it what it knows already doesn't
// reach it and comes back unchanged, and so do all while it is switched off. The port is the one of
// the area's window, unless something else is drawn on.
ZvEvent SendPluginAreaObjectEvent(const Counted<PluginArea>& area, ZvEvent event);

// The form event that the area's method runs when its plug-in answers kZvRunMethod. A plug-in sets
// another one for the next time. Of the running process.
struct AreaEvent {
  int32_t event = 19;      // that of plug-ins
  int32_t menuChoice = 0;  // what `Menu selected` answers meanwhile
};
AreaEvent& PendingAreaEvent();

// Plug-ins add menus with ids of their own, whose items areas and windows get.
constexpr bool IsMenuOfPlugin(int16_t menu) { return menu >= 0x2000 && menu <= 0x20FF; }

// The message of kZvAreaEditMenu. All items for editing are off: the plug-in turns on what it can
// do now.
intptr_t PrepareEditMenu();
// What an area gets when an item of that menu is chosen; 0: nothing.
uint16_t EventOfEditItem(int16_t item);

// As areas get them: a code that is no answer of theirs.
ZvEvent KeyForArea(const EventRecord& key);

Counted<PluginArea> FindPluginArea(int32_t reference);   // the newest one of the running process
std::vector<Counted<PluginArea>> WatchingPluginAreas();  // of all processes

// Drawing goes to the area, and stays in there, while this lives. The window may close before it.
class PluginAreaPort {
 public:
  explicit PluginAreaPort(const PluginArea& area);
  ~PluginAreaPort();
  PluginAreaPort(const PluginAreaPort&) = delete;
  PluginAreaPort& operator=(const PluginAreaPort&) = delete;

 private:
  const StPort fBefore;
  CGrafPtr fPort = nullptr;
  RgnHandle fClip = nullptr;
};

}  // namespace zv
