// How a line of a method is drawn, and which character stands where. The painter has the font of
// methods; each kind of text has a face and a colour of its own.
#pragma once

#include "design/methodeditor/line_structure.h"
#include "platform/ui/ui_types.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

// For measuring outside an update: it draws nothing, and leaves the current port as it was.
class TextMeasure {
 public:
  explicit TextMeasure(WindowRef window);
  ~TextMeasure();
  TextMeasure(const TextMeasure&) = delete;
  TextMeasure& operator=(const TextMeasure&) = delete;

  VPainter& operator*() { return fPainter; }

 private:
  CGrafPtr fBefore = nullptr;
  VPainter fPainter;
};

// From the baseline. Answers the width.
int32_t DrawLineText(VPainter& painter, const LineContent& line, int32_t x, int32_t baseline);

int32_t WidthTo(VPainter& painter, const LineContent& line, int32_t column);
// The place between two characters that is nearest.
int32_t ColumnAt(VPainter& painter, const LineContent& line, int32_t x);

}  // namespace zv
