// The texts of a page, laid out and drawn.
#pragma once

#include <cstdint>
#include <memory>

#include "chart/document/chart_object.h"
#include "platform/ui/text_edit.h"

namespace zv {

constexpr int32_t kLongestPageText = 32760;

struct TextRecordDeleter {
  void operator()(TERec** record) const { TEDispose(record); }
};
using OwnedTextRecord = std::unique_ptr<TERec*, TextRecordDeleter>;

// With the text of the object, in a box as wide as it; lines may go on below. It has no port yet.
// Null: memory is short, or it is no text.
OwnedTextRecord MakeTextRecord(const ChartObject& object, const Rect& box);
// Text, styles and justification of the record come into the object. References stay.
void TakeTextOf(TEHandle record, ChartObject::Text& text);

// Pixels from the top of the first line to the bottom of the last one, also of an empty one.
int32_t HeightOfText(TEHandle record);
// Unless it is fixed. The top stays.
void FitTextHeight(ChartObject& object);

// What is under the text shows through.
void DrawTextOf(const ChartObject& object, const Rect& box);
// In the current port, with its top left corner there.
void DrawTextRecord(TEHandle record, const Rect& box);

// Styles as they are stored: 'styl' of the clipboard.
std::string StoredStyles(const ChartObject::Text& text);
std::vector<ChartTextStyle> StylesFromStored(std::string_view stored, std::endian order);

}  // namespace zv
