// The windows that methods open. Each belongs to the running process and stands above the one
// before.
#pragma once

#include <cstdint>
#include <optional>

#include "data/structure/table_definition.h"
#include "lang/interp/run/dispatcher.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// What a stored form wants.
struct FormShape {
  int16_t width, height;
  bool isResizable, hasFixedWidth, hasFixedHeight;
  PStr<255> title;
  int16_t id;
  int32_t pages;
};
std::optional<FormShape> ShapeOfForm(TableDefinition table, PView name);  // none: no such form

struct ProcessWindowOptions {
  Rect content{};  // global
  int16_t type = 1;
  int32_t kind = 0;  // 0: as the type says
  PStr<255> title;
  PStr<31> closeMethod;
  bool closeBox = false;
  WindowRef parent = nullptr;  // of a sheet
};
WindowRef OpenProcessWindow(const ProcessWindowOptions& options);  // null: it could not be made

// Whether the running method may show a form and wait for its end: somebody sees it, at the screen
// or as a visitor in a session, and no window would be left half drawn, which is reported.
bool MayWaitWithForm(const CommandParams& params);

// The next window that a method opens without a size, or without a title, takes them from this
// form.
void ShapeNextWindow(TableDefinition table, PView form);
void UseShapeOfNextWindow(ProcessWindowOptions& options);

// As methods number them: of sheets, palettes, dialogs and documents.
void UseWindowType(int16_t type, ProcessWindowOptions& options);

// Codes in place of a coordinate.
enum WindowPlace : int32_t {
  kHorizontallyCentred = 0x10000,
  kAtLeft = 0x20000,
  kAtRight = 0x30000,
  kVerticallyCentred = 0x40000,
  kAtTop = 0x50000,
  kAtBottom = 0x60000,
};
struct FormWindowOptions {
  int32_t type = 8;
  int32_t horizontal = kHorizontallyCentred, vertical = kVerticallyCentred;
  bool isRemembered = false;  // it opens where the user has left it, and keeps doing so
};
// As large as the form wants it. Null: there is no such form.
WindowRef OpenFormWindow(TableDefinition table, PView form, const FormWindowOptions& options);

}  // namespace zv
