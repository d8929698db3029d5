/*
 * Reads and sets single looks, such as a line's width or a text's font, of objects, charts and
 * page settings. Each look has a row of four functions in one table, and the public functions find
 * theirs through RowOf, with a LookValue carrying the value either way. SetLook changes the
 * selected objects inside one ChartChange, or the defaults of the page if nothing is selected. The
 * common looks are gathered by walking through groups and comparing what the rows tell.
 */
#include "chart/document/objects/common_looks.h"

#include <algorithm>
#include <cstring>

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"

namespace zv {
namespace {

using MaybeLook = std::optional<LookValue>;

// Where a look lies in the settings of a page, and in an object.
struct LookRow {
  // No value: the object has no such look. `set` answers false in that case, which ChangeObject
  // takes as nothing done.
  MaybeLook (*get)(const ChartObject& object);
  bool (*set)(ChartObject& object, const LookValue& value);
  LookValue (*getDefault)(const PageSettings& settings);
  void (*setDefault)(PageSettings& settings, const LookValue& value);
};

// Lines come here as well, since their style is that of a fill. The colour isn't touched.
void SetStyle(FillRecord& fill, const LookValue& value) {
  fill.kind = static_cast<uint8_t>(value.number);
  fill.pattern = value.pattern;
}

// --- Lines and fills. Charts have those of their selected part. ---

// The chart is a copy whenever it is to be changed.
const LineStyle* AnyLineOf(const ChartObject& object) {
  const ChartRecord* chart = object.GetChart();
  if (!chart) return LineOf(object);
  // The cast only reaches a LineOf that isn't const. What it finds is handed out as const, so a
  // record that is shared isn't written to.
  return const_cast<ChartRecord*>(chart)->LineOf(chart->selected);
}
const FillRecord* AnyFillOf(const ChartObject& object) {
  const ChartRecord* chart = object.GetChart();
  if (!chart) return FillOf(object);
  return const_cast<ChartRecord*>(chart)->FillOf(chart->selected);
}
LineStyle* AnyLineOf(ChartObject& object) {
  // EditChart makes sure the record belongs to this object alone. Reading has to go through the
  // const versions above, so that asking for a look never needs a record of its own.
  ChartRecord* chart = object.EditChart();
  return chart ? chart->LineOf(chart->selected) : LineOf(object);
}
FillRecord* AnyFillOf(ChartObject& object) {
  ChartRecord* chart = object.EditChart();
  return chart ? chart->FillOf(chart->selected) : FillOf(object);
}

template <auto Member>
LookRow LineRow() {
  // The member is part of the template, so the four functions capture nothing and fit into plain
  // pointers. Numbers are cast back to the type of the member when they are stored.
  return {
      [](const ChartObject& object) -> MaybeLook {
        const LineStyle* line = AnyLineOf(object);
        return line ? MaybeLook({.number = line->*Member}) : std::nullopt;
      },
      [](ChartObject& object, const LookValue& value) {
        LineStyle* line = AnyLineOf(object);
        if (line) line->*Member = static_cast<std::decay_t<decltype(line->*Member)>>(value.number);
        return line != nullptr;
      },
      [](const PageSettings& settings) -> LookValue { return {.number = settings.line.*Member}; },
      [](PageSettings& settings, const LookValue& value) {
        settings.line.*Member =
            static_cast<std::decay_t<decltype(settings.line.*Member)>>(value.number);
      }};
}

constexpr LookRow kLineStyleRow{
    [](const ChartObject& object) -> MaybeLook {
      const LineStyle* line = AnyLineOf(object);
      return line ? MaybeLook(LookValue::OfStyle(*line)) : std::nullopt;
    },
    [](ChartObject& object, const LookValue& value) {
      LineStyle* line = AnyLineOf(object);
      if (line) SetStyle(*line, value);
      return line != nullptr;
    },
    [](const PageSettings& settings) { return LookValue::OfStyle(settings.line); },
    [](PageSettings& settings, const LookValue& value) { SetStyle(settings.line, value); }};

constexpr LookRow kFillStyleRow{
    [](const ChartObject& object) -> MaybeLook {
      // A bitmap has no FillRecord. Its kind and whether it is solid are put into the form of one,
      // so that it compares with the fills of other objects.
      if (const auto* bitmap = object.As<ChartObject::Bitmap>())
        return LookValue::OfStyle(
            {.kind = bitmap->fillKind, .pattern = bitmap->solid ? kSolidFlag : kEmptyFlag});
      const FillRecord* fill = AnyFillOf(object);
      return fill ? MaybeLook(LookValue::OfStyle(*fill)) : std::nullopt;
    },
    [](ChartObject& object, const LookValue& value) {
      if (auto* bitmap = object.As<ChartObject::Bitmap>()) {
        // Patterns and other kinds are refused, and the bitmap stays as it was.
        if (value.number != kPlainStyle) return false;
        bitmap->fillKind = kPlainStyle;
        // The first two bytes of the pattern make the number, the first one on top: FF FF gives
        // -1, which counts as solid, and 00 00 gives 0.
        bitmap->solid = static_cast<int16_t>(value.pattern.pat[0] << 8 | value.pattern.pat[1]);
        return true;
      }
      FillRecord* fill = AnyFillOf(object);
      if (fill) SetStyle(*fill, value);
      return fill != nullptr;
    },
    [](const PageSettings& settings) { return LookValue::OfStyle(settings.fill); },
    [](PageSettings& settings, const LookValue& value) { SetStyle(settings.fill, value); }};

constexpr LookRow kFillColourRow{
    [](const ChartObject& object) -> MaybeLook {
      if (const auto* bitmap = object.As<ChartObject::Bitmap>())
        return LookValue{.number = bitmap->colour};
      const FillRecord* fill = AnyFillOf(object);
      return fill ? MaybeLook({.number = fill->colour}) : std::nullopt;
    },
    [](ChartObject& object, const LookValue& value) {
      const auto colour = static_cast<uint32_t>(value.number);
      // Bitmaps keep their colour beside the fill, so they are served before AnyFillOf, which
      // looks at charts and at FillOf.
      if (auto* bitmap = object.As<ChartObject::Bitmap>()) return bitmap->colour = colour, true;
      FillRecord* fill = AnyFillOf(object);
      if (fill) fill->colour = colour;
      return fill != nullptr;
    },
    [](const PageSettings& settings) -> LookValue { return {.number = settings.fill.colour}; },
    [](PageSettings& settings, const LookValue& value) {
      settings.fill.colour = static_cast<uint32_t>(value.number);
    }};

// --- Single fields ---

template <class Content, auto Member, auto Default>
constexpr LookRow FieldRow() {
  // For looks that one kind of object has. All other kinds, charts included, give no value and
  // refuse to be set.
  return {
      [](const ChartObject& object) -> MaybeLook {
        const Content* content = object.As<Content>();
        return content ? MaybeLook({.number = content->*Member}) : std::nullopt;
      },
      [](ChartObject& object, const LookValue& value) {
        Content* content = object.As<Content>();
        if (content)
          content->*Member = static_cast<std::decay_t<decltype(content->*Member)>>(value.number);
        return content != nullptr;
      },
      [](const PageSettings& settings) -> LookValue { return {.number = settings.*Default}; },
      [](PageSettings& settings, const LookValue& value) {
        settings.*Default = static_cast<std::decay_t<decltype(settings.*Default)>>(value.number);
      }};
}

// --- Texts ---

int64_t ColourOf(const TextStyle& style) { return PackedColour(style.color); }

int64_t FacesAfter(int64_t before, int64_t change) {
  // The flags are taken off first, so they never end up among the faces. With faces 1 before,
  // adding 2 gives 3; taking 1 from 3 leaves 2; a change without a flag replaces what was there.
  // If both flags are set, adding wins.
  const int64_t faces = change & ~(kAddsFaces | kTakesFaces);
  if (change & kAddsFaces) return before | faces;
  return change & kTakesFaces ? before & ~faces : faces;
}

template <Look Kind>
int64_t StyleNumber(const TextStyle& style) {
  if constexpr (Kind == Look::kFont) return style.font;
  if constexpr (Kind == Look::kFontSize) return style.size;
  if constexpr (Kind == Look::kFontFace) return style.face;
  // What is left is the colour, packed into a number as shapes and charts store theirs.
  return ColourOf(style);
}

template <Look Kind>
void SetStyleNumber(TextStyle& style, int64_t number) {
  if constexpr (Kind == Look::kFont) style.font = static_cast<FMFontFamily>(number);
  if constexpr (Kind == Look::kFontSize) style.size = static_cast<int16_t>(number);
  // The one number that builds on the old one: each stretch of a text keeps the faces that the
  // change doesn't mention.
  if constexpr (Kind == Look::kFontFace)
    style.face = static_cast<uint8_t>(FacesAfter(style.face, number));
  if constexpr (Kind == Look::kTextColour)
    style.color = ColourOfPacked(static_cast<uint32_t>(number));
}

template <Look Kind>
int64_t GetChartFont(const FontRecord& font) {
  if constexpr (Kind == Look::kFont) return font.font;
  if constexpr (Kind == Look::kFontSize) return font.size;
  if constexpr (Kind == Look::kFontFace) return font.face;
  // Fonts of charts hold their colour packed already, so unlike that of a text it needs no
  // conversion.
  return font.colour;
}

template <Look Kind>
void SetChartFont(FontRecord& font, int64_t number) {
  if constexpr (Kind == Look::kFont) font.font = static_cast<int16_t>(number);
  if constexpr (Kind == Look::kFontSize) font.size = static_cast<int16_t>(number);
  if constexpr (Kind == Look::kFontFace)
    font.face = static_cast<int16_t>(FacesAfter(font.face, number));
  if constexpr (Kind == Look::kTextColour) font.colour = static_cast<uint32_t>(number);
}

// A text with several styles has none in common: that of its start is told, and GetCommonLook finds
// out.
template <Look Kind, auto Default>
constexpr LookRow TextRow() {
  return {[](const ChartObject& object) -> MaybeLook {
            // A chart answers for the font of its selected part, and has no value if that part has
            // no font.
            if (const ChartRecord* chart = object.GetChart()) {
              const FontRecord* font = const_cast<ChartRecord*>(chart)->FontOf(chart->selected);
              return font ? MaybeLook({.number = GetChartFont<Kind>(*font)}) : std::nullopt;
            }
            const auto* text = object.As<ChartObject::Text>();
            // The look is read from the first style, so a text without styles has none to tell.
            if (!text || text->styles.empty()) return {};
            return LookValue{.number = StyleNumber<Kind>(text->styles[0].style)};
          },
          [](ChartObject& object, const LookValue& value) {
            // Asks for a chart first, as for reading. The change goes to its selected part and
            // leaves its other fonts alone.
            if (ChartRecord* chart = object.EditChart()) {
              FontRecord* font = chart->FontOf(chart->selected);
              if (font) SetChartFont<Kind>(*font, value.number);
              return font != nullptr;
            }
            auto* text = object.As<ChartObject::Text>();
            if (!text) return false;
            // The whole text is changed, however many styles it has.
            for (ChartTextStyle& run : text->styles) SetStyleNumber<Kind>(run.style, value.number);
            return true;
          },
          [](const PageSettings& settings) -> LookValue { return {.number = settings.*Default}; },
          [](PageSettings& settings, const LookValue& value) {
            // The settings get the finished faces, not the flags: adding to or taking from them
            // works on the default as it stands.
            const int64_t number = Kind == Look::kFontFace
                                       ? FacesAfter(settings.*Default, value.number)
                                       : value.number;
            settings.*Default = static_cast<std::decay_t<decltype(settings.*Default)>>(number);
          }};
}

const LookRow& RowOf(Look look) {
  using Settings = PageSettings;
  // The value of a Look is the index of its row. A look that is added or moved needs its row at
  // the same place, or the others read and write the wrong fields.
  static const LookRow kRows[] = {
      kLineStyleRow,
      LineRow<&LineStyle::colour>(),
      LineRow<&LineStyle::width>(),
      kFillStyleRow,
      kFillColourRow,
      FieldRow<ChartObject::Rectangle, &ChartObject::Rectangle::cornerRadius,
               &Settings::cornerRadius>(),
      FieldRow<ChartObject::Line, &ChartObject::Line::ends, &Settings::lineEnds>(),
      TextRow<Look::kFont, &Settings::font>(),
      TextRow<Look::kFontSize, &Settings::fontSize>(),
      TextRow<Look::kFontFace, &Settings::fontFace>(),
      TextRow<Look::kTextColour, &Settings::textColour>(),
      FieldRow<ChartObject::Text, &ChartObject::Text::justification, &Settings::justification>(),
  };
  return kRows[static_cast<size_t>(look)];
}

// Relies on the font, its size, its faces and its colour standing side by side in Look.
bool IsTextStyle(Look look) { return look >= Look::kFont && look <= Look::kTextColour; }

bool HasSeveralStyles(const ChartObject& object, Look look) {
  const auto* text = IsTextStyle(look) ? object.As<ChartObject::Text>() : nullptr;
  if (!text) return false;
  return std::ranges::any_of(text->styles, [&](const ChartTextStyle& run) {
    // Each style is put into a text of its own and asked for the look, then compared with that of
    // the whole, which is the look of its first style. Only this look counts: two fonts of one
    // size are several for kFont, but one for kFontSize.
    ChartObject one;
    one.content = ChartObject::Text{.styles = {run}};
    return RowOf(look).get(one) != RowOf(look).get(object);
  });
}

}  // namespace

LookValue LookValue::OfStyle(const FillRecord& fill) {
  // Makes equal looks compare as equal. A plain style is told as solid or empty whatever its
  // pattern holds, and without a style the pattern is cleared, since leftovers in it don't show.
  if (fill.kind == kPlainStyle)
    return {.number = kPlainStyle, .pattern = fill.IsSolid() ? kSolidFlag : kEmptyFlag};
  return {.number = fill.kind, .pattern = fill.kind == kNoStyle ? Pattern{} : fill.pattern};
}

std::optional<LookValue> GetLook(const ChartObject& object, Look look) {
  return RowOf(look).get(object);
}

// What all texts are beside their differences: bold, if some of the bold ones are in italics.
CommonLook GetCommonFace(const ChartObjectList& objects) {
  CommonLook common;
  const auto add = [&](int64_t face) {
    // Faces 1 and 3 have 1 in common and count as one look. If 2 follows, nothing is left of 1 & 2
    // and the state is mixed. It stays so, even if later faces match the 0 that is left.
    const int64_t now = common.value.number;
    const bool isSame = common.state == CommonLook::kNone || now == face;
    common.value.number = isSame ? face : now & face;
    const bool isMixed = common.state == CommonLook::kMixed || (!isSame && !common.value.number);
    common.state = isMixed ? CommonLook::kMixed : CommonLook::kOne;
  };
  ForEachObject(objects, [&](const ChartObject& object) {
    // Texts give the faces of every style, not just of the first one that GetLook would tell.
    // Charts go through GetLook.
    const auto* text = object.As<ChartObject::Text>();
    if (text)
      for (const ChartTextStyle& run : text->styles) add(run.style.face);
    else if (const MaybeLook face = GetLook(object, Look::kFontFace))
      add(face->number);
    // Never ends early, as each further face can still take something away.
    return true;
  });
  return common;
}

CommonLook GetCommonLook(const ChartObjectList& objects, Look look) {
  if (look == Look::kFontFace) return GetCommonFace(objects);
  CommonLook common;
  ForEachObject(objects, [&](const ChartObject& object) {
    const MaybeLook one = GetLook(object, look);
    // Objects without this look, groups among them, don't count. If none has it, the state stays
    // as it began.
    if (!one) return true;
    // There is nothing to compare the first one with, but a text can be mixed by itself.
    const bool differs = (common.state == CommonLook::kOne && !(common.value == *one)) ||
                         HasSeveralStyles(object, look);
    common = {differs ? CommonLook::kMixed : CommonLook::kOne, *one};
    // Ends at the first difference, since nothing after it can undo that. The value is then the
    // one of the object that differed.
    return !differs;
  });
  return common;
}

bool SetLookOf(ChartObject& object, Look look, const LookValue& value) {
  const bool hasChanged =
      ChangeObject(object, [&](ChartObject& part) { return RowOf(look).set(part, value); });
  if (!hasChanged) return false;
  // Has to come after the change and before the bounds are updated, so that the layout is made
  // with the new look.
  if (ChartRecord* chart = object.EditChart()) chart->Layout();
  UpdateBounds(object);
  return true;
}

bool SetLook(ChartDocument& document, Look look, const LookValue& value) {
  // Without a selection the look becomes the default of the page. No ChartChange is opened for
  // this, so the document is marked by hand.
  if (document.GetSelection().empty()) {
    RowOf(look).setDefault(document.settings, value);
    document.MarkChanged();
    return true;
  }
  const ChartObjectRef single = document.GetSingleSelection();
  // Only a chart selected alone makes this a change of a chart. Among other objects its look is
  // set too, but the step is named after the look.
  const bool isChart = single && single->GetChart();
  ChartChange change(document, isChart             ? ChartUndoKind::kChart
                               : IsTextStyle(look) ? ChartUndoKind::kTextStyle
                                                   : ChartUndoKind::kLooks);
  bool hasChanged = false;
  // Joined with |= rather than ||, which would skip all objects after the first that has changed.
  for (const int32_t id : document.GetSelection())
    hasChanged |= SetLookOf(*change.Edit(ObjectId(id)), look, value);
  return hasChanged;
}

LookValue GetDefaultLook(const PageSettings& settings, Look look) {
  return RowOf(look).getDefault(settings);
}

void SetDefaultLook(PageSettings& settings, Look look, const LookValue& value) {
  // Writes the settings alone. Unlike SetLook it marks no document as changed.
  RowOf(look).setDefault(settings, value);
}

void UseSettings(ChartObject& object, const PageSettings& settings) {
  object.owner = settings.owner;
  // Looks that the object lacks are refused by their rows, and the answer is ignored: a line
  // simply takes no fill. Texts, pictures, charts and bitmaps come before kRectangle and get the
  // owner alone. The rows don't walk into groups, so members keep their looks.
  for (const Look look : {Look::kLineStyle, Look::kLineColour, Look::kLineWidth, Look::kFillStyle,
                          Look::kFillColour, Look::kLineEnds})
    if (object.Kind() >= ChartObjectKind::kRectangle)
      RowOf(look).set(object, GetDefaultLook(settings, look));
}

}  // namespace zv
