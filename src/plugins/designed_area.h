// Areas of plug-ins in forms that are being designed, where nothing runs: the plug-in draws what
// designers see, and may keep settings with the object.
#pragma once

#include <string>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"
#include "zvdesign.h"

namespace zv {

struct DesignedArea {
  int16_t command = 0;  // in gPluginNames; 0: its plug-in is missing
  PStr<31> name;        // of its variable
  bool isInterprocess = false;
  Rect rect{};               // in the current port
  ZvAreaDescription look{};  // without its settings and places
  std::string settings;      // the plug-in's own
};

// False: the plug-in has drawn nothing.
bool DrawDesignedArea(const DesignedArea& area);

bool HasAreaSettings(const DesignedArea& area);
// The designer sets them. False: he has changed nothing.
bool AskAreaSettings(DesignedArea& area);

// What the program's own plug-ins draw: what the area is, and where its contents are kept.
struct AreaNote {
  std::string title, text;
  bool isFault = false;  // the text stands out
  int16_t icon = 0;      // a 'cicn'; 0: none
};
void DrawAreaNote(const ZvAreaBlock& area, const AreaNote& note);

}  // namespace zv
