/*
 * Converts the texts of chart objects to TextEdit records and back, and measures and draws them
 * through such records. MakeTextRecord builds a fresh record and passes the styles in as a style
 * scrap made by StoredStyles; TakeTextOf reads an edited record back through StylesFromStored.
 * FitTextHeight and DrawTextOf each make a record of their own and drop it afterwards.
 * DrawTextRecord lends the record a port just for the update.
 */
#include "chart/document/text/page_text.h"

#include <algorithm>
#include <cstring>

#include "platform/base/bytes.h"
#include "platform/draw/draw_port.h"

namespace zv {
namespace {

constexpr int16_t kEndless = 32000;  // of a box that texts may grow in

OwnedHandle AsHandle(std::string_view bytes) {
  return OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
}

// Text records erase what they draw on. Selection and caret are rectangles, too.
void DrawButErase(GrafVerb verb, const Rect* box) {
  if (verb != kVerbErase) StdRect(verb, box);
}

// Gives the port a copy of its drawing procedures that doesn't erase rectangles. The port points
// at fProcs inside this object, so the object must outlive the drawing and can't be copied. A port
// that had no procedures of its own gets null back at the end.
class StNoErasing {
 public:
  explicit StNoErasing(CGrafPtr port) : fPort(port), fBefore(GetPortGrafProcs(port)) {
    if (fBefore)
      fProcs = *fBefore;
    else
      SetStdCProcs(&fProcs);
    fProcs.rect = DrawButErase;
    SetPortGrafProcs(fPort, &fProcs);
  }
  ~StNoErasing() { SetPortGrafProcs(fPort, fBefore); }
  StNoErasing(const StNoErasing&) = delete;
  StNoErasing& operator=(const StNoErasing&) = delete;

 private:
  const CGrafPtr fPort;
  CQDProcs* const fBefore;
  CQDProcs fProcs{};
};

}  // namespace

std::string StoredStyles(const ChartObject::Text& text) {
  ByteWriter out;
  out.U16(static_cast<uint16_t>(text.styles.size()));
  for (const ChartTextStyle& run : text.styles) {
    StyleScrapElement element{};
    element.start = run.start;
    element.height = run.height;
    element.ascent = run.ascent;
    element.font = run.style.font;
    element.face = run.style.face;
    element.size = run.style.size;
    element.red = run.style.color.red;
    element.green = run.style.color.green;
    element.blue = run.style.color.blue;
    out.Put(element);
  }
  return std::string(out.View());
}

std::vector<ChartTextStyle> StylesFromStored(std::string_view stored, std::endian order) {
  ByteReader bytes(stored, order);
  std::vector<ChartTextStyle> styles;
  const int16_t count = bytes.S16();
  // The count comes from the stored bytes, so it is checked before the loop relies on it; if the
  // check fails, there are no styles.
  if (!bytes.Expect(count, sizeof(StyleScrapElement))) return styles;
  for (int16_t i = 0; i < count; ++i) {
    ChartTextStyle run;
    run.start = bytes.S32();
    run.height = bytes.S16();
    run.ascent = bytes.S16();
    run.style.font = bytes.S16();
    run.style.face = bytes.U8();
    bytes.Skip(1);
    run.style.size = bytes.S16();
    // Colours keep their order, whatever that of the page.
    const auto colour = [&] {
      const std::string_view two = bytes.Bytes(2);
      return two.empty() ? uint16_t{0} : ByteReader(two).U16();
    };
    run.style.color.red = colour();
    run.style.color.green = colour();
    run.style.color.blue = colour();
    styles.push_back(run);
  }
  return styles;
}

OwnedTextRecord MakeTextRecord(const ChartObject& object, const Rect& box) {
  const auto* text = object.As<ChartObject::Text>();
  if (!text) return nullptr;
  const Rect room{box.top, box.left, std::max(box.bottom, kEndless), box.right};
  OwnedTextRecord record(TEStyleNew(&room, &room));
  if (!record) return record;
  TERec& fields = **record;
  fields.inPort = nullptr;  // nothing is to be drawn meanwhile
  fields.crOnly = text->lineBreaks > 127 ? -1 : 0;
  // 0 stands for left here, and TakeTextOf turns kJustifyLeft back into 0. To TextEdit itself, 0
  // would mean the direction of the system's script.
  fields.just = text->justification == 0 ? int16_t{kJustifyLeft} : text->justification;
  const OwnedHandle styles = AsHandle(StoredStyles(*text));
  const auto length = static_cast<int32_t>(text->text.size());
  if (text->text.empty()) {
    // No characters can carry a style here, so the first run's style is set for what will be
    // typed. TakeTextOf saves it the same way.
    if (!text->styles.empty()) TESetStyle(kTEAll, &text->styles[0].style, false, record.get());
  } else {
    const auto scrap =
        text->styles.empty() ? nullptr : reinterpret_cast<StyleScrapHandle>(styles.get());
    TEStyleInsert(text->text.data(), length, scrap, record.get());
  }
  // crOnly and just were set directly in the record, so the lines are worked out again;
  // HeightOfText relies on nLines.
  TECalText(record.get());
  return record;
}

void TakeTextOf(TEHandle record, ChartObject::Text& text) {
  const TERec& fields = **record;
  text.text.assign(*fields.hText, static_cast<size_t>(fields.teLength));
  text.justification = static_cast<int8_t>(fields.just == kJustifyLeft ? 0 : fields.just);
  const int16_t start = fields.selStart, end = fields.selEnd;
  if (fields.teLength == 0) {
    ChartTextStyle typing;
    TEGetStyle(0, &typing.style, &typing.height, &typing.ascent, record);
    text.styles = {typing};
    return;
  }
  // The scrap covers the selection alone, so everything is selected for a moment and the user's
  // selection is put back after. Without a scrap the object keeps its old styles.
  TESetSelect(0, fields.teLength, record);
  const OwnedHandle scrap(reinterpret_cast<Handle>(TEGetStyleScrapHandle(record)));
  TESetSelect(start, end, record);
  if (scrap)
    text.styles = StylesFromStored({*scrap, static_cast<size_t>(GetHandleSize(scrap.get()))},
                                   std::endian::big);
}

int32_t HeightOfText(TEHandle record) {
  const TERec& fields = **record;
  int32_t height = TEGetHeight(fields.nLines, 1, record);
  // A return at the end opens a line that nLines leaves out. With lines of 12 pixels, "A\r" has 12
  // for the counted line and 12 for the open one, 24 in all.
  const bool hasOpenLine = fields.teLength == 0 || (*fields.hText)[fields.teLength - 1] == '\r';
  if (hasOpenLine) {
    TextStyle style;
    int16_t lineHeight = 0, ascent = 0;
    TEGetStyle(fields.teLength, &style, &lineHeight, &ascent, record);
    height += lineHeight;
  }
  return height;
}

void FitTextHeight(ChartObject& object) {
  const auto* text = object.As<ChartObject::Text>();
  if (!text || text->hasFixedHeight) return;
  const PagePlace place{{object.bounds.top, object.bounds.left}};
  // This record is for measuring alone. Page units grow upwards, so the height is subtracted from
  // the top; without a record the bounds stay.
  const OwnedTextRecord record = MakeTextRecord(object, place.ToPort(object.bounds));
  if (record)
    object.bounds.bottom =
        AddUnits(object.bounds.top, -int64_t{UnitsOfPixels(HeightOfText(record.get()))});
}

void DrawTextRecord(TEHandle record, const Rect& box) {
  CGrafPtr port = nullptr;
  GetPort(&port);
  if (!port) return;
  TERec& fields = **record;
  fields.destRect =
      fields.viewRect = {box.top, box.left, std::max(box.bottom, kEndless), box.right};
  fields.inPort = port;
  {
    const StNoErasing seeThrough(port);
    TEUpdate(&fields.viewRect, record);
  }
  fields.inPort = nullptr;
}

void DrawTextOf(const ChartObject& object, const Rect& box) {
  if (const OwnedTextRecord record = MakeTextRecord(object, box)) DrawTextRecord(record.get(), box);
}

}  // namespace zv
