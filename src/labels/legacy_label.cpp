/*
 * Recognises label records of a fixed size and turns them into labels with field elements.
 * IsLegacyLabel looks only at the size and the first four bytes; ConvertLegacyLabel then reads the
 * values strictly in their order. It builds a separate label and replaces the caller's at the very
 * end, so a failure leaves that one untouched.
 */
#include "labels/legacy_label.h"

#include <algorithm>
#include <utility>

#include "labels/label_drawing.h"
#include "labels/label_elements.h"
#include "labels/label_values.h"
#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"

namespace zv {
namespace {

// The longer form has 8 bytes more at its end: font, size, style, a filler byte and the labels per
// record, 2 + 2 + 1 + 1 + 2.
constexpr size_t kSize = 986, kSizeWithoutFont = 978;
constexpr int kLines = 20, kFieldsInLine = 10;

}  // namespace

bool IsLegacyLabel(std::string_view bytes) {
  const bool hasItsSize = bytes.size() == kSize || bytes.size() == kSizeWithoutFont;
  return hasItsSize && !bytes.starts_with("FORM") && !bytes.starts_with("MROF");
}

// The margins are those of the printer, whatever the record says, and the labels fill the sheet.
// Each line becomes an element; they share the height of the label.
bool ConvertLegacyLabel(std::string_view bytes, Label& label) {
  ByteReader record(bytes);
  Label converted;
  const int lines = std::clamp<int>(record.S16(), 0, kLines);
  const uint8_t flag = record.U8();
  record.Skip(1);
  converted.spareValues[0] = flag;
  converted.spareValues[1] = record.S16();
  const std::string_view image = record.Bytes(static_cast<size_t>(kClassicPrintRecordSize));
  PrintRecord settings;
  // If the old print record can't be used, the new label keeps the settings it began with.
  if (UseOldPrintRecord(settings, image)) {
    ValidatePrintRecord(settings);
    converted.SetPrintRecord(settings);
  }
  record.Skip(4 * sizeof(int16_t));  // margins
  converted.down = record.S16();
  converted.across = record.S16();
  std::vector<std::vector<LabelFieldRef>> fields;
  for (int line = 0; line < kLines; ++line) {
    const int count = std::clamp<int>(record.S16(), 0, kFieldsInLine);
    // All ten places are read, whatever the count says, since each line takes 42 bytes: the count,
    // ten fields, then ten tables.
    std::vector<LabelFieldRef> inLine(kFieldsInLine);
    for (LabelFieldRef& field : inLine) field.field = record.S16();
    for (LabelFieldRef& field : inLine) field.table = record.S16();
    inLine.resize(static_cast<size_t>(count));
    // Unused lines are read but dropped, so each list kept has a first field, which front() below
    // needs.
    if (line < lines && count > 0) fields.push_back(std::move(inLine));
  }
  if (!record.Ok()) return false;

  LabelLook look;
  // A back colour below 0 stands for no fill pattern.
  look.fillBackColor = static_cast<int16_t>(-look.fillBackColor);
  if (bytes.size() == kSize) {
    GetFontName(record.S16(), look.fontName.bytes);
    look.fontSize = std::max(record.S16(), int16_t{1});
    look.textStyle = record.U8();
    record.Skip(1);
    converted.labelsPerRecord = record.S16();
  }
  converted.Mend();
  // Must come before the width and height of the label are used below.
  FitLabelToPaper(converted);

  constexpr int16_t kLeft = 10;
  const int height = LabelLineHeight(look);
  const int count = static_cast<int>(fields.size());
  const int room = std::max(converted.height - count * height, 0);
  int line = 0;
  for (const std::vector<LabelFieldRef>& inLine : fields) {
    // The free height is split into equal gaps above, between and below the lines. Three lines of
    // 12 in a height of 100 leave 64, so the tops are 16, 44 and 72.
    const int top = room * (line + 1) / (count + 1) + line * height;
    ++line;
    const auto typeOf = [](const LabelFieldRef& field) {
      return IsLabelField(field) ? TypeOfLabelField(field) : int16_t{0};
    };
    AddFieldElement(converted, look, inLine.front(), typeOf(inLine.front()),
                    Point{static_cast<int16_t>(top), kLeft});
    LabelElement& element = converted.elements.back();
    for (size_t i = 1; i < inLine.size(); ++i)
      AddFieldToElement(element, inLine[i], typeOf(inLine[i]));
    // Reaches to 10 from the right edge, unless the element is wider already.
    element.bounds.right =
        std::max(element.bounds.right, static_cast<int16_t>(converted.width - kLeft));
  }
  DeselectAllLabelElements(converted);
  // The usual look is the caller's, and must be taken over before the label is replaced.
  converted.usualLook = label.usualLook;
  label = std::move(converted);
  return true;
}

}  // namespace zv
