// How interface elements, colours and fonts look on one platform. The handlers themselves stand
// with the controls; everything finds them here.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/object.h"

namespace zv {

class VPainter;
class VString;

class VLookHandler : public VObject {
 public:
  // At a place in the painter's coordinates. `extra` is a record of the element's own, or null.
  virtual int32_t DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x,
                              int32_t y, int32_t width, int32_t height, const VString* text,
                              const void* extra) = 0;
  virtual int32_t GetColor(int32_t role) = 0;  // 0x00BBGGRR; -1: no such role
  // False: no such role.
  virtual bool GetFont(int32_t role, VString& name, int16_t& size, bool& bold, bool& italic) = 0;
  virtual int32_t GetMetric(int32_t role) = 0;  // pixels, or a flag
};

// Looks are numbered from 1 to 7; every other number stands for 6, the theme.
constexpr int32_t kThemeLook = 6;

// Null until the handlers have been made.
VLookHandler* GetLookHandler(int32_t look);
VLookHandler* GetCurrentLookHandler();  // that of the open database
// At start-up; null takes it away again.
void SetLookHandler(int32_t look, std::unique_ptr<VLookHandler> handler);

// Of the current look. Without one: greys from white (0) to black (10), then red, green, blue,
// yellow, magenta and cyan; -1 for others.
int32_t GetDefaultColor(int32_t role);
bool GetLookFont(int32_t role, VString& name, int16_t& size, bool& bold, bool& italic);

}  // namespace zv
