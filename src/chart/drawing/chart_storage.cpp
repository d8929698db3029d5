/*
 * Turns a chart into bytes and back, and does the same for single lists of values. FieldReader and
 * FieldWriter offer the same calls, so one template for a group of fields gives its layout in both
 * directions, and the order of its calls is the stored order. A chart is a plane flag, a head
 * block, a legend block, lists of styles and data, the fields for a plane or for space, and last a
 * block that depends on the kind. Reading fills a temporary ChartRecord and hands it over only
 * after everything succeeded; faults gather in the ByteReader and are checked between the stages.
 */
#include "chart/drawing/chart_storage.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "chart/drawing/kinds/chart_kind.h"
#include "chart/drawing/kinds/pie_chart.h"
#include "chart/drawing/plot/picture_bars.h"
#include "platform/base/numbers.h"

namespace zv {
namespace {

constexpr int32_t kMostItems = 32767;
// Written into each head. Read compares with it: below 2 the tips get their defaults, and at 0 a
// pie has the shorter block.
constexpr int32_t kFormatVersion = 2;
// The block sizes are the sums of what HeadFields and LegendFields pass through. A new field has
// to take its bytes from a Skip there, or the stored lengths no longer fit.
constexpr size_t kFirstBlock = 226, kLegendBlock = 64, kFormatText = 32, kMethodName = 16;

// One description of the fields serves both directions: `Field` reads into its argument or writes
// it. What a reader can't take becomes a fault of the bytes.
class FieldReader {
 public:
  // Lets the shared templates do what makes sense in one direction only, such as stopping at a
  // fault or taking a converted value back.
  static constexpr bool kReads = true;
  FieldReader(ByteReader& bytes, uint32_t version) : fBytes(bytes), fVersion(version) {}

  void U8(uint8_t& value) { value = fBytes.U8(); }
  void U8(bool& value) { value = fBytes.U8() != 0; }
  void S16(int16_t& value) { value = fBytes.S16(); }
  void S32(int32_t& value) { value = fBytes.S32(); }
  // Stored as an 80-bit extended number. When the bytes run out the zeroed buffer is converted, so
  // the result is 0.
  void Real(double& value) {
    be80 extended{};
    const std::string_view stored = fBytes.Bytes(sizeof extended);
    if (!stored.empty()) std::memcpy(&extended, stored.data(), sizeof extended);
    value = x80tod(&extended);
    if (!std::isfinite(value)) value = 0;  // nothing could be drawn there
  }
  void Colour(uint32_t& packed) {  // in one order always
    // The fresh reader doesn't take over the byte order of the chart, which may be little. The
    // mask drops the top byte, as packed colours use only the lower three.
    ByteReader bytes(fBytes.Bytes(4));
    packed = bytes.U32() & 0xFFFFFF;
  }
  // Needs `kind` to be read already, which FillFields sees to. For other kinds than patterns only
  // the first two bytes count, and the result is one of the two flags, so that equal looks also
  // compare as equal.
  void Pattern(FillRecord& style) {
    const std::string_view stored = fBytes.Bytes(sizeof style.pattern.pat);
    if (stored.empty()) return;
    std::memcpy(style.pattern.pat, stored.data(), stored.size());
    if (style.kind != kPatternStyle) style.pattern = IsSet(stored) ? kSolidFlag : kEmptyFlag;
  }
  void Skip(size_t count) { fBytes.Skip(count); }
  // Of a text in a slot of its own; the length byte included.
  void Slot(std::string& text, size_t width) { text = fBytes.PStringSlot(width); }
  // A length, -1 for none, and so many bytes.
  void Text(std::string& text) {
    // With a length of 0 or less `text` stays as it was, so callers pass an empty one.
    const int32_t length = fBytes.S32();
    if (length > 0 && fBytes.Expect(length)) text = fBytes.Bytes(static_cast<size_t>(length));
  }
  // Two lengths: the outer one of 32 bits covers the whole Pascal string, its own length byte
  // included. An outer length of -1 means an empty text.
  void PascalText(std::string& text) {
    std::string stored;
    Text(stored);
    ByteReader counted(stored);
    text = stored.empty() ? std::string_view() : counted.PString();
  }
  // The argument is there only to match the writer. After any fault the count is 0, so that loops
  // over it don't start.
  int16_t Count(size_t) {
    const int16_t count = fBytes.S16();
    if (count < 0) fBytes.Fail();
    return fBytes.Ok() ? count : int16_t{0};
  }

  // The same reader that the fields use, so direct reads and field calls can be mixed and move one
  // position on.
  ByteReader& Bytes() { return fBytes; }
  uint32_t Version() const { return fVersion; }

 private:
  static bool IsSet(std::string_view stored) { return stored[0] != 0 || stored[1] != 0; }

  ByteReader& fBytes;
  const uint32_t fVersion;
};

class FieldWriter {
 public:
  static constexpr bool kReads = false;
  explicit FieldWriter(ByteWriter& bytes) : fBytes(bytes) {}

  void U8(uint8_t value) { fBytes.U8(value); }
  void S16(int16_t value) { fBytes.U16(static_cast<uint16_t>(value)); }
  void S32(int32_t value) { fBytes.U32(static_cast<uint32_t>(value)); }
  // The counterpart of the reader's Real: both convert between double and the extended format, so
  // the width in the bytes is the same.
  void Real(double value) {
    be80 extended;
    dtox80(&value, &extended);
    fBytes.Bytes(&extended, sizeof extended);
  }
  void Colour(uint32_t packed) {
    // High byte first whatever the machine, to match the reader's Colour.
    const be32 colour(static_cast<int32_t>(packed));
    fBytes.Bytes(&colour, sizeof colour);
  }
  void Pattern(const FillRecord& style) { fBytes.Bytes(style.pattern.pat, 8); }
  // Skipped bytes are written as zeros; what a chart once held there is gone after reading and
  // writing it. Fields named `spare` are passed through instead.
  void Skip(size_t count) { fBytes.Zeros(count); }
  void Slot(const std::string& text, size_t width) { fBytes.PStringSlot(text, width); }
  void Text(const std::string& text) {
    S32(text.empty() ? -1 : static_cast<int32_t>(text.size()));
    fBytes.Bytes(text);
  }
  void PascalText(const std::string& text) {
    ByteWriter counted;
    if (!text.empty()) counted.PString(text);
    Text(std::string(counted.View()));
  }
  // Returns the number really stored, at most 32767 because counts are signed 16-bit. Loops must
  // run to this result and not to the size of the list.
  int16_t Count(size_t count) {
    const auto stored = static_cast<int16_t>(std::min<size_t>(count, kMostItems));
    S16(stored);
    return stored;
  }

  ByteWriter& Bytes() { return fBytes; }
  static constexpr uint32_t Version() { return 9; }

 private:
  ByteWriter& fBytes;
};

// 14 bytes: kind, spare, 4 of colour, 8 of pattern. The kind has to come before the pattern, since
// the reader's Pattern looks at it.
template <class Fields, class Style>
void FillFields(Fields& fields, Style& fill) {
  fields.U8(fill.kind);
  fields.U8(fill.spare);
  fields.Colour(fill.colour);
  fields.Pattern(fill);
}

// 16 bytes: the 14 of a fill, which a LineStyle also is, and the width.
template <class Fields, class Style>
void LineFields(Fields& fields, Style& line) {
  FillFields(fields, line);
  fields.S16(line.width);
}

template <class Fields, class Font>
void FontFields(Fields& fields, Font& font) {
  fields.S16(font.font);
  fields.S16(font.size);
  fields.S16(font.face);
  fields.Colour(font.colour);
}

}  // namespace

// --- Values ---

namespace {

// Bytes of one item. A date is three 16-bit numbers, hence 6. For texts the 6 only goes into the
// header, as each item has a length of its own. Alpha lists give 0 here and get their width from
// the longest item.
int16_t StoredWidth(int16_t type) {
  switch (type) {
    case kRealValues: return 10;
    case kTextValues:
    case kDateValues: return 6;
    case kBooleanValues: return 1;
    case kIntegerValues: return 2;
    case kLongintValues:
    case kPictureValues:
    case kTimeValues: return 4;
    default: return 0;
  }
}

// Types that aren't listed here read nothing and give 0, so the caller has to deal with them
// first.
double ReadNumber(FieldReader& fields, int16_t type) {
  double real = 0;
  if (type == kRealValues) fields.Real(real);
  if (type == kIntegerValues) real = fields.Bytes().S16();
  if (type == kLongintValues || type == kTimeValues) real = fields.Bytes().S32();
  if (type == kBooleanValues) real = fields.Bytes().U8() != 0;
  return real;
}

}  // namespace

ChartValueList ReadChartValues(ByteReader& bytes) {
  // The 9 has no influence here: of all the fields only the legend entries in ReadLists look at
  // the version.
  FieldReader fields(bytes, 9);
  const int16_t type = bytes.S16(), width = bytes.S16();
  const int32_t count = bytes.S32();
  const bool isAlpha = type == kAlphaValues;
  // Each item takes at least so many bytes, so a wrong count can't ask for much memory.
  const int least = type == kTextValues ? 4 : isAlpha ? std::max<int>(width, 1) : StoredWidth(type);
  // An empty text still takes the 4 bytes of its length, and a type without a width counts as 1
  // byte. So 1000 longints ask for 4000 bytes before the list is made.
  if (count < 0 || width < 0 || !bytes.Expect(count, static_cast<size_t>(std::max(least, 1))))
    bytes.Fail();
  if (!bytes.Ok()) return ChartValueList();
  ChartValueList values(type, static_cast<size_t>(count));
  // A fault halfway ends the loop but still returns the list, with the remaining items as they
  // were made. Callers have to look at `bytes.Ok()`.
  for (size_t i = 0; i < static_cast<size_t>(count) && bytes.Ok(); ++i) {
    if (isAlpha) {
      values.Set(i, std::string(bytes.PStringSlot(static_cast<size_t>(std::max<int>(width, 1)))));
    } else if (type == kTextValues) {
      std::string text;
      fields.Text(text);
      values.Set(i, std::move(text));
    } else if (type == kDateValues) {
      const int16_t day = bytes.S16(), month = bytes.S16(), year = bytes.S16();
      values.Set(i, DateRecord{day, month, year});
    } else if (StoredWidth(type) == 0 || type == kPictureValues) {
      // Nothing can be made of such an item, but its stored width must be passed over, or all that
      // follows would be read from the wrong place.
      bytes.Skip(static_cast<size_t>(width));
    } else {
      values.Set(i, ReadNumber(fields, type));
    }
  }
  return values;
}

void WriteChartValues(const ChartValueList& values, ByteWriter& bytes) {
  FieldWriter fields(bytes);
  const int16_t type = values.Type();
  const size_t count = values.Count();
  size_t width = static_cast<size_t>(StoredWidth(type));
  if (type == kAlphaValues) {
    // Alpha items share one slot width, that of the longest text and its length byte. With "Rome"
    // and "Berlin" it is 7. An empty list gets 1, and 256 is the most that a length byte can
    // describe.
    for (size_t i = 0; i < count; ++i) width = std::max(width, values.Text(i).size() + 1);
    width = std::clamp<size_t>(width, 1, 256);
  }
  fields.S16(type);
  fields.S16(static_cast<int16_t>(width));
  fields.S32(static_cast<int32_t>(count));
  for (size_t i = 0; i < count; ++i) {
    const double number = values.HasTexts() ? 0 : values.Number(i);
    // Limited to 32 bits while still a double, because converting a larger one to an integer is
    // undefined. Integers are limited again below: 40000 is stored as 32767.
    const double whole = std::clamp(std::round(number), -2147483648.0, 2147483647.0);
    switch (type) {
      case kAlphaValues: bytes.PStringSlot(values.Text(i), width); break;
      case kTextValues: fields.Text(std::string(values.Text(i))); break;
      case kDateValues: {
        const DateRecord date = values.Date(i);
        for (const int16_t part : {date.day, date.month, date.year}) fields.S16(part);
        break;
      }
      case kRealValues: fields.Real(number); break;
      case kBooleanValues: bytes.U8(number != 0); break;
      case kIntegerValues:
        fields.S16(static_cast<int16_t>(std::clamp(whole, -32768.0, 32767.0)));
        break;
      case kLongintValues:
      case kTimeValues: fields.S32(static_cast<int32_t>(whole)); break;
      // Keeps the size that the header announces: a list of pictures has 4 zero bytes for each
      // item, which ReadChartValues passes over.
      default: bytes.Zeros(width); break;
    }
  }
}

// --- The record ---

namespace {

// Top before left, as QuickDraw lays out a Rect; the members can't be put in another order.
template <class Fields, class Box>
void RectFields(Fields& fields, Box& box) {
  fields.S16(box.top);
  fields.S16(box.left);
  fields.S16(box.bottom);
  fields.S16(box.right);
}

// A format in its handle's place, with the codes ahead and the text in a slot behind.
template <class Fields, class Format>
void SlotFormatFields(Fields& fields, Format& format) {
  // 38 bytes: two codes, 4 skipped and a slot of 32, whose length byte leaves 31 for the text.
  fields.U8(format.date);
  fields.U8(format.time);
  fields.Skip(4);
  fields.Slot(format.text, kFormatText);
}

// 74 bytes: seven reals of 10 and two units of 2. The head and the block of point charts both rely
// on this size.
template <class Fields, class Scale>
void ScaleFields(Fields& fields, Scale& scale) {
  fields.Real(scale.dataMinimum);
  fields.Real(scale.dataMaximum);
  fields.Real(scale.minimum);
  fields.Real(scale.maximum);
  fields.S16(scale.minorUnit);
  fields.Real(scale.minorStep);
  fields.S16(scale.majorUnit);
  fields.Real(scale.majorStep);
  fields.Real(scale.pixelsPerUnit);
}

template <class Fields, class Scale>
void AutomaticFields(Fields& fields, Scale& scale) {
  fields.U8(scale.autoMinimum);
  fields.U8(scale.autoMaximum);
  fields.U8(scale.autoMinorStep);
  fields.U8(scale.autoMajorStep);
}

template <class Fields, class Axis>
void AxisFields(Fields& fields, Axis& axis) {
  fields.U8(axis.minorTicks);
  fields.U8(axis.majorTicks);
  LineFields(fields, axis.line);
  fields.Skip(10);  // where it stands
  fields.U8(axis.reversed);
  fields.U8(axis.isSetByHand);
}

template <class Fields, class Grid>
void GridFields(Fields& fields, Grid& grid) {
  fields.U8(grid.shown);
  fields.U8(grid.spare);
  LineFields(fields, grid.line);
}

template <class Fields, class Labels>
void LabelFields(Fields& fields, Labels& labels) {
  fields.U8(labels.position);
  fields.U8(labels.orientation);
  FontFields(fields, labels.font);
  fields.U8(labels.format.date);
  fields.U8(labels.format.time);
  fields.Skip(12);
  // Has a length of its own, so the labels, unlike the axis and grid fields, vary in size.
  // Everything up to here is 26 bytes.
  fields.PascalText(labels.format.text);
}

template <class Fields, class Title>
void TitleFields(Fields& fields, Title& title) {
  fields.U8(title.position);
  fields.U8(title.orientation);
  FontFields(fields, title.font);
  // The two format codes and the 12 bytes behind them that LabelFields has in this place.
  fields.Skip(14);
  // Has to be read all the same to get to the title. It stays empty when writing, which stores a
  // length of -1.
  std::string format;  // of no use to a text
  fields.PascalText(format);
  fields.PascalText(title.text);
}

// Bytes that a shorter block lacks are 0.
std::string PaddedBlock(ByteReader& bytes, size_t size) {
  // All stored bytes are consumed, even of a block longer than `size`, whose end is then cut off.
  // So the next block is found whatever the length: a head of 126 bytes grows to 226, a longer one
  // shrinks.
  const int16_t stored = bytes.S16();
  std::string block(bytes.Bytes(static_cast<size_t>(std::max<int16_t>(stored, 0))));
  if (stored < 0) bytes.Fail();
  block.resize(size);
  return block;
}

// Which order the bytes have, told by the length of the first block.
std::endian OrderOf(ByteReader bytes) {
  // Works on a copy of the reader, so the caller's position doesn't move. The length as the reader
  // decodes it is compared with the same two bytes taken high byte first. A 226 stored as E2 00
  // would be 57856 that way, so the order is little.
  const size_t start = bytes.Position();
  const uint16_t length = bytes.U16();
  bytes.Seek(start);
  const std::string_view raw = bytes.Bytes(2);
  const bool isBig =
      raw.empty() || length == (static_cast<uint8_t>(raw[0]) << 8 | static_cast<uint8_t>(raw[1]));
  return isBig ? std::endian::big : std::endian::little;
}

struct RecordHead {
  uint8_t kind = 0, isInPlane = 0;
  int32_t selection = 0, format = kFormatVersion;
  Rect frame{}, bounds{}, plot{};
};

// Bytes 0 to 225.
template <class Fields, class Settings, class Source>
void HeadFields(Fields& fields, RecordHead& head, Settings& settings, Source& source) {
  // The calls have to add up to 226 bytes. The first 126 end with `head.format`; a shorter, older
  // head stops there, and whatever comes after it is then read from the zeros of PaddedBlock.
  fields.U8(head.kind);
  fields.Skip(1);
  fields.U8(head.isInPlane);
  fields.U8(source.attachment);
  fields.S32(head.selection);
  RectFields(fields, head.frame);
  RectFields(fields, head.bounds);
  RectFields(fields, head.plot);
  fields.U8(source.groupCategories);
  fields.U8(source.groupSeries);
  fields.U8(settings.scale.kind);
  fields.Skip(1);
  fields.S16(source.table);
  for (auto& field : source.fields) fields.S16(field);
  AutomaticFields(fields, settings.scale);
  ScaleFields(fields, settings.scale);
  fields.S32(head.format);
  auto& category = settings.axes[kCategoryAxis];
  auto& series = settings.axes[kSeriesAxis];
  fields.U8(category.labelStep);
  fields.U8(series.labelStep);
  fields.U8(category.autoLabelStep);
  fields.U8(series.autoLabelStep);
  auto& tips = settings.tips;
  fields.U8(tips.contents);
  fields.U8(tips.option);
  fields.U8(tips.mode);
  fields.U8(tips.display);
  SlotFormatFields(fields, tips.format);
  SlotFormatFields(fields, tips.xFormat);
  fields.Slot(tips.method, kMethodName);
}

// The 64 bytes behind them.
template <class Fields, class Legend>
void LegendFields(Fields& fields, Legend& legend) {
  // 6 bytes of choices, 8 of box, 16 of frame, 14 of fill, 10 of font, 6 of sizes and 4 skipped
  // make the 64.
  fields.U8(legend.shown);
  fields.U8(legend.isColumn);
  fields.U8(legend.reversed);
  fields.U8(legend.sampleAfterText);
  fields.U8(legend.across);
  fields.U8(legend.down);
  RectFields(fields, legend.box);
  LineFields(fields, legend.frame);
  FillFields(fields, legend.fill);
  FontFields(fields, legend.font);
  fields.S16(legend.marginH);
  fields.S16(legend.marginV);
  fields.S16(legend.sampleSize);
  fields.Skip(4);
}

// Of a list of styles: as many as there are.
template <class Settings>
auto& StyleAt(Settings& settings, size_t index) {
  // While reading, the list grows to reach the index. Fills, lines, label fills, fonts, slices and
  // pictures come as separate lists with counts of their own, so the longest decides how many
  // styles there are. A const list is only looked up, so there the index must exist.
  if constexpr (!std::is_const_v<Settings>)
    if (index >= settings.styles.size()) settings.styles.resize(index + 1);
  return settings.styles[index];
}

template <class Fields, class Settings, class Each>
void StyleList(Fields& fields, Settings& settings, Each each) {
  const int16_t count = fields.Count(settings.styles.size());
  for (int16_t i = 0; i < count; ++i) {
    // Without this a wrong count could grow the list by thousands of empty styles after the bytes
    // have run out.
    if constexpr (Fields::kReads)
      if (!fields.Bytes().Ok()) return;
    each(StyleAt(settings, static_cast<size_t>(i)));
  }
}

template <class Fields, class Settings>
void PlaneFields(Fields& fields, Settings& settings) {
  auto& categories = settings.axes[kCategoryAxis];
  auto& values = settings.axes[kValueAxis];
  fields.U8(settings.categoriesOnTicks);
  fields.S16(settings.depthH);
  fields.S16(settings.depthV);
  LineFields(fields, settings.plotLine);
  FillFields(fields, settings.plotFill);
  fields.Real(categories.crossing);
  // On this axis the crossing is the number of a category, stored in 16 bits. Writing limits a
  // copy and leaves the settings alone; reading fills the copy, which then goes back into the
  // settings.
  auto crossing = static_cast<int16_t>(std::clamp(values.crossing, -32768.0, 32767.0));
  fields.S16(crossing);
  if constexpr (Fields::kReads) values.crossing = crossing;
  // Two full lists one after the other, not pairs of fill and font; each starts with its own
  // count.
  StyleList(fields, settings, [&](auto& style) { FillFields(fields, style.labelFill); });
  StyleList(fields, settings, [&](auto& style) { FontFields(fields, style.labelFont); });
  auto& labels = settings.valueLabels;
  fields.U8(labels.position);
  fields.U8(labels.content);
  fields.U8(labels.orientation);
  fields.U8(labels.spare);
  fields.U8(labels.format.date);
  fields.U8(labels.format.time);
  fields.Skip(4);
  fields.PascalText(labels.format.text);
  // Stored by sort of field: both axes, then both pairs of grids, both sets of labels, both
  // titles. Joining these loops would change the layout. The series axis isn't stored in a plane.
  for (auto* axis : {&categories, &values}) AxisFields(fields, *axis);
  for (auto* axis : {&categories, &values}) {
    GridFields(fields, axis->minorGrid);
    GridFields(fields, axis->majorGrid);
  }
  for (auto* axis : {&categories, &values}) LabelFields(fields, axis->labels);
  for (auto* axis : {&categories, &values}) TitleFields(fields, axis->title);
}

template <class Fields, class Settings>
void SpaceFields(Fields& fields, Settings& settings, int16_t series) {
  fields.S32(settings.rotation);
  fields.S32(settings.elevation);
  // When reading, the number lands in the parameter and is dropped, as the series themselves were
  // read before.
  fields.S16(series);
  fields.U8(settings.categoriesOnTicks);
  fields.U8(settings.seriesOnTicks);
  for (auto& wall : settings.walls) {
    LineFields(fields, wall.line);
    FillFields(fields, wall.fill);
  }
  // Zeros when written. These bytes still have to be there, since the axes follow them.
  fields.Skip(136);  // the projection, which is worked out
  for (auto& axis : settings.axes) AxisFields(fields, axis);
  for (auto& axis : settings.axes) {
    GridFields(fields, axis.minorGrid);
    GridFields(fields, axis.majorGrid);
  }
  for (auto& axis : settings.axes) LabelFields(fields, axis.labels);
  for (auto& axis : settings.axes) TitleFields(fields, axis.title);
}

// --- What belongs to a kind ---

constexpr size_t kPieBlock = 20, kOldPieBlock = 14, kPairedFlag = 96;

// Of charts of points: the scale of their other axis.
template <class Fields, class Scale>
void XScaleFields(Fields& fields, Scale& scale) {
  // 82 bytes with the 3 skipped: they lie at the very start of the block of point charts.
  fields.U8(scale.kind);
  fields.Skip(3);
  AutomaticFields(fields, scale);
  ScaleFields(fields, scale);
}

void ReadSlices(ByteReader& bytes, ChartSettings& settings) {
  const int32_t size = bytes.S32();
  // A reader of just these bytes, so a wrong count can't run on into what follows.
  ByteReader slices = bytes.Block(static_cast<size_t>(std::max(size, 0)));
  const int16_t count = slices.S16();
  for (int16_t i = 0; i < count && slices.Ok(); ++i) {
    // The distance is a fraction in 16.16: 16384 is 0.25, thus 25 per cent. Rounding matters,
    // because WriteSlices cuts off: 33 per cent is stored as 21626, which comes back as 32.998.
    const double part = slices.S32() / 65536.0;
    slices.Skip(4);
    StyleAt(settings, static_cast<size_t>(i)).pulledOut =
        static_cast<int16_t>(std::clamp(std::round(part * 100), 0.0, 200.0));
  }
}

void WriteSlices(const ChartRecord& chart, ByteWriter& bytes) {
  const std::vector<PieChart::Slice> slices = PieChart::SlicesOf(chart.Data(), 0);
  // 2 bytes for the count and 8 for each slice, so three slices make 26.
  bytes.U32(static_cast<uint32_t>(2 + 8 * slices.size()));
  bytes.U16(static_cast<uint16_t>(slices.size()));
  int32_t start = 0;
  for (size_t i = 0; i < slices.size(); ++i) {
    // Whole numbers for both places. Each slice begins where the last one ended, so cutting off
    // leaves no gaps: extents of 120.5, 120.5 and 119 become 120, 121 and 119, still 360. The
    // small addition keeps a sum just below a whole number from losing one.
    const auto end = static_cast<int32_t>(slices[i].start + slices[i].extent + 1e-9);
    const int16_t out =
        i < chart.settings.styles.size() ? chart.settings.styles[i].pulledOut : int16_t{0};
    bytes.U32(static_cast<uint32_t>(out * 65536 / 100));
    bytes.U16(static_cast<uint16_t>(start));
    bytes.U16(static_cast<uint16_t>(end - start));
    start = end;
  }
}

// The size and frame of a picture are numbers, too.
std::string PictureInOrder(std::string picture, std::endian order) {
  // Five 16-bit numbers, the size and the four sides of the frame, have their bytes swapped. A
  // text shorter than that stays as it is.
  constexpr size_t kNumbers = 10;
  if (order == std::endian::big || picture.size() < kNumbers) return picture;
  for (size_t i = 0; i < kNumbers; i += 2) std::swap(picture[i], picture[i + 1]);
  return picture;
}

void ReadPictures(ByteReader& bytes, std::endian order, ChartSettings& settings) {
  const int16_t count = bytes.S16();
  for (int16_t i = 0; i < count && bytes.Ok(); ++i) {
    const int32_t size = bytes.S32();
    // An entry without bytes leaves the picture null, yet counts: the place in the list is the
    // place of the series.
    if (size <= 0 || !bytes.Expect(size)) continue;
    StyleAt(settings, static_cast<size_t>(i)).picture = std::make_shared<const std::string>(
        PictureInOrder(std::string(bytes.Bytes(static_cast<size_t>(size))), order));
  }
}

void WritePictures(const ChartSettings& settings, ByteWriter& bytes) {
  bytes.U16(static_cast<uint16_t>(settings.styles.size()));
  for (size_t i = 0; i < settings.styles.size(); ++i) {
    const std::string picture = PictureOfSeries(settings, i);
    bytes.U32(static_cast<uint32_t>(picture.size()));
    bytes.Bytes(picture);
  }
}

// `kind` goes in as stored and may come out as kCategoryPointChart. Trouble in this block doesn't
// make the chart damaged: a short one is filled up with zeros, and the lists behind it end early.
void ReadKindBlock(std::string_view stored, std::endian order, int32_t format, uint8_t& kind,
                   ChartSettings& settings) {
  const ChartKind* drawing = KindOf(kind);
  size_t size = drawing->StoredSize();
  if (kind == kPieChart && format == 0) size = kOldPieBlock;
  std::string block(stored.substr(0, size));
  // An old pie has 14 bytes, but its options may lie anywhere in the 20 of today; those beyond the
  // old end read as 0.
  block.resize(std::max(size, kPieBlock));
  settings.options.clear();
  for (const KindOption& option : drawing->Options()) {
    ByteReader at(block, order);
    at.Seek(option.place);
    // Options are signed in both sizes: a byte of FF is -1, not 255.
    settings.options.push_back(option.size == 1 ? static_cast<int8_t>(at.U8()) : at.S16());
  }
  // Slices or pictures start right behind the fixed part, for old pies after 14 bytes. The limit
  // is needed because `substr` throws when the start is past the end.
  ByteReader rest(stored.substr(std::min(size, stored.size())), order);
  if (kind == kPieChart) ReadSlices(rest, settings);
  if (kind == kPictureChart) ReadPictures(rest, order, settings);
  if (kind != kPointChart) return;
  ByteReader bytes(block, order);
  FieldReader fields(bytes, 9);
  XScaleFields(fields, settings.xScale);
  // Both sorts of point chart are stored as kind 8; this byte alone tells them apart. The stored
  // size of that kind has to be above 96.
  if (block[kPairedFlag] != 0) kind = kCategoryPointChart;
}

std::string WriteKindBlock(const ChartRecord& chart, bool usesCategories) {
  const ChartKind& drawing = *KindOf(chart.Kind());
  ByteWriter bytes;
  const ChartSettings& settings = chart.settings;
  if (chart.Kind() == kPointChart) {
    FieldWriter fields(bytes);
    // Comes first because the options and the flag are put into the finished block by their
    // places, on top of it.
    XScaleFields(fields, settings.xScale);
  }
  std::string block(bytes.View());
  block.resize(drawing.StoredSize());
  const std::span<const KindOption> options = drawing.Options();
  for (size_t i = 0; i < options.size(); ++i) {
    // A chart with fewer options than the table has gets the initial values for the rest.
    const int32_t value = i < settings.options.size() ? settings.options[i] : options[i].initial;
    char* place = block.data() + options[i].place;
    // High byte first: 300 is stored as 01 2C. One-byte options keep only the low byte.
    if (options[i].size == 2) *place++ = static_cast<char>(value >> 8);
    *place = static_cast<char>(value);
  }
  if (usesCategories) block[kPairedFlag] = 1;
  ByteWriter rest;
  if (chart.Kind() == kPieChart) WriteSlices(chart, rest);
  if (chart.Kind() == kPictureChart) WritePictures(settings, rest);
  return block.append(rest.View());
}

// --- Lists ---

void ReadLists(FieldReader& fields, ChartSettings& settings, ChartData& data) {
  ByteReader& bytes = fields.Bytes();
  const int16_t entries = fields.Count(0);
  for (int16_t i = 0; i < entries && bytes.Ok(); ++i) {
    constexpr size_t kFill = 14, kPen = 16;
    // The fill of the sample is passed over, since the styles hold the same. Before version 8 a
    // line style came with it, which makes 30 bytes instead of 14.
    bytes.Skip(kFill + (fields.Version() < 8 ? kPen : 0));
    LegendEntry entry;
    fields.U8(entry.isOwnText);
    fields.Text(entry.text);
    settings.legend.entries.push_back(std::move(entry));
  }
  StyleList(fields, settings, [&](SeriesStyle& style) { FillFields(fields, style.fill); });
  StyleList(fields, settings, [&](SeriesStyle& style) { LineFields(fields, style.line); });
  const int16_t series = fields.Count(0);
  for (int16_t i = 0; i < series && bytes.Ok(); ++i) {
    ChartSeries one;
    one.field = bytes.S16();
    fields.Text(one.formula);
    one.values = ReadChartValues(bytes);
    one.origin = FormulaOrigin::kElsewhere;
    data.series.push_back(std::move(one));
  }
  data.categories = ReadChartValues(bytes);
  data.names = ReadChartValues(bytes);
}

void WriteLists(FieldWriter& fields, const ChartSettings& settings, const ChartData& data) {
  const std::vector<LegendEntry>& entries = settings.legend.entries;
  const int16_t count = fields.Count(entries.size());
  for (size_t i = 0; i < static_cast<size_t>(count); ++i) {
    // Entries beyond the styles get a plain default fill, because the reader counts on 14 bytes
    // ahead of each text.
    FillFields(fields, i < settings.styles.size() ? settings.styles[i].fill : FillRecord());
    fields.U8(entries[i].isOwnText);
    fields.Text(entries[i].text);
  }
  StyleList(fields, settings, [&](const SeriesStyle& style) { FillFields(fields, style.fill); });
  StyleList(fields, settings, [&](const SeriesStyle& style) { LineFields(fields, style.line); });
  fields.Count(data.series.size());
  for (const ChartSeries& one : data.series) {
    fields.S16(one.field);
    fields.Text(one.formula);
    WriteChartValues(one.values, fields.Bytes());
  }
  WriteChartValues(data.categories, fields.Bytes());
  WriteChartValues(data.names, fields.Bytes());
}

Rect SoundFrame(const Rect& frame) {
  constexpr int kLargest = 16000;
  // Worked out as int, since a difference of two 16-bit sides may not fit into 16 bits: from
  // -30000 to 30000 is 60000, which is then cut to 16000. No width or height gives the empty
  // frame, with which the plot keeps its own size.
  const int width = frame.right - frame.left, height = frame.bottom - frame.top;
  if (width <= 0 || height <= 0) return {};
  Rect sound;
  SetRect(&sound, frame.left, frame.top, frame.left + std::min(width, kLargest),
          frame.top + std::min(height, kLargest));
  return sound.right > sound.left && sound.bottom > sound.top ? sound : Rect{};
}

}  // namespace

class ChartStorage {
 public:
  // `out` is touched only at the end, so a damaged chart leaves the caller's one as it was.
  static ChartError Read(ByteReader& bytes, uint32_t version, ChartRecord& out) {
    constexpr size_t kOldHead = 126;
    bytes.Skip(1);  // says again whether it is in a plane
    const std::endian order = OrderOf(bytes);
    // A copy to look ahead with; PaddedBlock below still needs the length.
    ByteReader whole = bytes;
    const bool isOld = whole.S16() <= static_cast<int16_t>(kOldHead);
    const std::string head = PaddedBlock(bytes, kFirstBlock),
                      legend = PaddedBlock(bytes, kLegendBlock);
    if (!bytes.Ok()) return kDamagedChart;

    ChartRecord chart;
    ChartSettings& settings = chart.settings;
    RecordHead stored;
    ByteReader headBytes(head, order), legendBytes(legend, order);
    FieldReader headFields(headBytes, version), legendFields(legendBytes, version);
    HeadFields(headFields, stored, settings, chart.source);
    LegendFields(legendFields, settings.legend);
    // A head of at most 126 bytes ends before the label steps, which would be 0 from the filling.
    // A step of 1 labels every category and series.
    if (isOld) settings.axes[kCategoryAxis].labelStep = settings.axes[kSeriesAxis].labelStep = 1;
    if (stored.format < kFormatVersion) settings.tips = {};
    const bool inSpace = IsChartInSpace(stored.kind);
    // The kind and the plane flag have to agree, since the kind decides which of two different
    // layouts is read next.
    if (!KindOf(stored.kind) || inSpace == (stored.isInPlane != 0)) return kDamagedChart;

    FieldReader fields(bytes, version);
    ChartData data;
    ReadLists(fields, settings, data);
    if (inSpace) {
      SpaceFields(fields, settings, 0);
    } else {
      PlaneFields(fields, settings);
    }
    std::string kindBlock;
    fields.Text(kindBlock);
    // Checked before the kind block is taken apart, so a fault in any list or field above ends
    // here.
    if (!bytes.Ok()) return kDamagedChart;
    ReadKindBlock(kindBlock, order, stored.format, stored.kind, settings);
    chart.fKind = stored.kind;
    chart.fFrame = SoundFrame(stored.frame);
    // Taken from the stored plot, as an empty frame relies on it. The limits keep a plot of no
    // size or of a negative one away from the layout.
    chart.fPlotWidth =
        static_cast<int16_t>(std::clamp(stored.plot.right - stored.plot.left, 10, 16000));
    chart.fPlotHeight =
        static_cast<int16_t>(std::clamp(stored.plot.bottom - stored.plot.top, 10, 16000));
    // The code in the upper half, the index in the lower: 0x00030002 is part 3 with index 2.
    chart.selected = {static_cast<int16_t>(stored.selection >> 16),
                      static_cast<int16_t>(stored.selection)};
    // Comes after the kind, settings and sizes are in place, and can still refuse the data.
    if (const ChartError error = chart.TakeStoredData(std::move(data))) return error;
    out = std::move(chart);
    return kChartOk;
  }

  static void Write(const ChartRecord& chart, ByteWriter& bytes) {
    const bool inSpace = chart.IsInSpace();
    const ChartSettings& settings = chart.settings;
    FieldWriter fields(bytes);
    fields.U8(!inSpace);
    // Kind() gives kPointChart for kCategoryPointChart, too; the flag in the kind block, set at
    // the end, keeps the difference. The bounds are written, but Read takes nothing from them.
    RecordHead head{.kind = chart.Kind(),
                    .isInPlane = !inSpace,
                    .selection = chart.selected.code << 16 | (chart.selected.index & 0xFFFF),
                    .frame = chart.fFrame,
                    .bounds = chart.Bounds()};
    SetRect(&head.plot, 0, 0, chart.fPlotWidth, chart.fPlotHeight);
    fields.S16(kFirstBlock);
    HeadFields(fields, head, settings, chart.source);
    fields.S16(kLegendBlock);
    LegendFields(fields, settings.legend);
    WriteLists(fields, settings, chart.Data());
    if (inSpace) {
      // The number of series goes in by value, as it belongs to the data and not to the settings.
      SpaceFields(fields, settings, static_cast<int16_t>(chart.Data().SeriesCount()));
    } else {
      PlaneFields(fields, settings);
    }
    fields.Text(WriteKindBlock(chart, chart.fKind == kCategoryPointChart));
  }
};

ChartError ReadChartRecord(ByteReader& bytes, uint32_t version, ChartRecord& chart) {
  return ChartStorage::Read(bytes, version, chart);
}

void WriteChartRecord(const ChartRecord& chart, ByteWriter& bytes) {
  ChartStorage::Write(chart, bytes);
}

}  // namespace zv
