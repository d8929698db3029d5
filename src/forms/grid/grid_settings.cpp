// What commands on objects do with a list box, its columns and its headers.
#include <algorithm>

#include "forms/grid/cell_kind.h"
#include "forms/grid/form_grid.h"
#include "forms/grid/form_grid_view.h"
#include "forms/look/look_context.h"
#include "forms/look/look_painter.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kAllParts = GridItem::kGrid | GridItem::kColumn | GridItem::kHeader;

// By GridJustification.
constexpr int16_t kJustifications[] = {kJustOfSystem, kJustLeft, kJustRight, kJustCentre};

}  // namespace

void VFormGrid::SetHidden(bool hidden, bool silent, const VFormObjectRef* part) {
  const int32_t edited = GridView().GetEditCell().column;
  const auto hidesOpenCell = [&](const GridItem& item) {
    return item.kind == GridItem::kColumn && item.column == edited;
  };
  if (hidden && std::ranges::any_of(FindGridItems(*this, part, GridItem::kColumn), hidesOpenCell) &&
      !CloseCell(true))
    return;
  bool hasChanged = false;
  for (const GridItem& item : FindGridItems(*this, part, kAllParts)) {
    if (item.kind == GridItem::kGrid) {
      VFormFrame::SetHidden(hidden, silent);
    } else if (item.kind == GridItem::kColumn) {
      Column(item.column)->isVisible = !hidden;
      hasChanged = true;
    } else {
      Settings().showsHeaders = !hidden;
      hasChanged = true;
    }
  }
  if (!hasChanged) return;
  GridView().LoadSettings();
  if (!silent) MarkDirty(true);
}

// --- Fonts ---

// `change` gets each font that is meant. New columns begin with that of the list box.
template <class Change>
void VFormGrid::ChangeFonts(const VFormObjectRef* part, Change change) {
  for (const GridItem& item : FindGridItems(*this, part, kAllParts)) {
    for (int32_t column = 1; column <= CountColumns(); ++column) {
      if (item.column != 0 && item.column != column) continue;
      if (item.kind != GridItem::kHeader) change(Column(column)->font);
      if (item.kind != GridItem::kColumn) change(Column(column)->header.font);
    }
    GridView().StyleChanged();
    MarkDirty();
  }
}

void VFormGrid::SetJustification(int16_t justification, const VFormObjectRef* part) {
  const auto* found = std::ranges::find(kJustifications, justification);
  const auto chosen = found == std::end(kJustifications)
                          ? GridJustification::kAutomatic
                          : static_cast<GridJustification>(found - std::begin(kJustifications));
  ChangeFonts(part, [&](GridFont& font) { font.justification = chosen; });
}

int16_t VFormGrid::GetJustification(const VFormObjectRef* part) {
  const auto items = FindGridItems(*this, part, GridItem::kColumn | GridItem::kHeader);
  if (items.empty()) return kJustOfSystem;
  const GridColumn& column = *Column(items.front().column);
  const GridFont& font = items.front().kind == GridItem::kHeader ? column.header.font : column.font;
  return kJustifications[static_cast<size_t>(font.justification)];
}

void VFormGrid::SetFontNumber(int16_t font, const VFormObjectRef* part) {
  ChangeFonts(part, [&](GridFont& changed) { changed.font = font; });
}

void VFormGrid::SetFontSize(int16_t size, const VFormObjectRef* part) {
  ChangeFonts(part, [&](GridFont& changed) { changed.size = size; });
}

void VFormGrid::SetFontStyle(uint8_t face, const VFormObjectRef* part) {
  constexpr uint8_t kStyles = kFaceBold | kFaceItalic | kFaceUnderline;
  ChangeFonts(part, [&](GridFont& changed) { changed.face = face & kStyles; });
}

// Numbers of objects' colours as columns have them.
int32_t VFormGrid::PackedColour(int32_t colour) const {
  if (colour < 0) return colour;
  RGBColor rgb{};
  GetLookHandler().GetColour(colour, rgb);
  return rgb.red >> 8 | (rgb.green >> 8) << 8 | (rgb.blue >> 8) << 16;
}

void VFormGrid::SetColours(int32_t fore, int32_t, int32_t back, int32_t alternateBack,
                           const VFormObjectRef* part) {
  const int32_t text = PackedColour(fore);
  const GridColours rows{PackedColour(back), PackedColour(alternateBack)};
  ChangeFonts(part, [&](GridFont& font) { font.colour = text; });
  for (const GridItem& item : FindGridItems(*this, part, GridItem::kGrid | GridItem::kColumn)) {
    for (int32_t column = 1; column <= CountColumns(); ++column)
      if (item.column == 0 || item.column == column) Column(column)->colours = rows;
  }
}

// --- Formats and titles ---

PStr<255> VFormGrid::GetFormatText(const VFormObjectRef* part) {
  const auto items = FindGridItems(*this, part, GridItem::kColumn);
  if (items.empty()) return {};
  const GridColumn& column = *Column(items.front().column);
  const TypedValue* array = fRows.Column(items.front().column);
  return array ? FormatOfCells(column, CellValue(column, *array, 0).type) : PStr<255>();
}

void VFormGrid::SetFormatText(PView format, const VFormObjectRef* part) {
  constexpr uint8_t kLastTimeFormat = 5;
  const auto code = format.empty() ? uint8_t{0} : static_cast<uint8_t>(format[0]);
  for (const GridItem& item : FindGridItems(*this, part, GridItem::kColumn)) {
    GridColumn& column = *Column(item.column);
    const TypedValue* array = fRows.Column(item.column);
    switch (array ? CellValue(column, *array, 0).type : uint8_t{kZvUndefined}) {
      case kZvReal:
      case kZvInteger:
      case kZvLongint:
      case kZvInteger64:
        if (format.size() == 1 && code >= 1 && code <= kLastTimeFormat) {  // numbers of seconds
          column.kind = GridArrayKind::kTime;
          column.format.time = code;
        } else {
          column.format.number = format;
        }
        break;
      case kZvTime: column.format.time = code; break;
      case kZvDate: column.format.date = code; break;
      case kZvPicture: column.format.picture = StoredPictureFormat(code); break;
      case kZvAlpha:
      case kZvText: column.format.text = format; break;
      case kZvBoolean: {
        const size_t separator = format.find(';');
        const bool hasTexts = separator != format.npos;
        column.format.booleans = hasTexts ? GridBooleans::kTexts : GridBooleans::kCheckBox;
        if (hasTexts) {
          column.format.trueText = format.substr(0, separator);
          column.format.falseText = format.substr(separator + 1);
        } else {
          column.format.checkBoxTitle = format;
        }
        break;
      }
      default: break;
    }
    MarkDirty();
  }
}

PStr<255> VFormGrid::GetFormatTextOfPart(const VFormObjectRef* part) {
  const auto items = FindGridItems(*this, part, GridItem::kHeader);
  return items.empty() ? PStr<255>() : Column(items.front().column)->header.title;
}

void VFormGrid::SetFormatTextOfPart(PView title, const VFormObjectRef* part) {
  for (const GridItem& item : FindGridItems(*this, part, GridItem::kHeader)) {
    Column(item.column)->header.title = title;
    MarkDirty();
  }
}

// --- Entry ---

bool VFormGrid::IsEnterable(const VFormObjectRef* part) {
  const auto items = FindGridItems(*this, part, GridItem::kColumn);
  return items.empty() || Column(items.front().column)->isEnterable;
}

void VFormGrid::SetEnterable(bool enterable, const VFormObjectRef* part) {
  for (const GridItem& item : FindGridItems(*this, part, GridItem::kGrid | GridItem::kColumn)) {
    const int32_t edited = GridView().GetEditCell().column;
    if (!enterable && edited > 0 && (item.column == 0 || item.column == edited))
      GridView().EndEdit(false);
    for (int32_t column = 1; column <= CountColumns(); ++column)
      if (item.column == 0 || item.column == column) Column(column)->isEnterable = enterable;
    MarkDirty();
  }
}

void VFormGrid::SetEntryFilter(PView filter, const VFormObjectRef* part) {
  for (const GridItem& item : FindGridItems(*this, part, GridItem::kGrid | GridItem::kColumn)) {
    for (int32_t column = 1; column <= CountColumns(); ++column)
      if (item.column == 0 || item.column == column) Column(column)->filter = filter;
  }
}

void VFormGrid::SetChoiceList(int16_t id, const VFormObjectRef* part) {
  for (const GridItem& item : FindGridItems(*this, part, GridItem::kColumn)) {
    Column(item.column)->choiceList = id;
    MarkDirty();
  }
}

// --- Places ---

void VFormGrid::SetScrollBars(bool horizontal, bool vertical, const VFormObjectRef* part) {
  if (FindGridItems(*this, part, GridItem::kGrid).empty()) return;
  Settings().horizontalScrollBar = horizontal;
  Settings().verticalScrollBar = vertical;
  GridView().LoadSettings();
  MarkDirty();
}

void VFormGrid::GoToElement(int32_t row, const VFormObjectRef* part) {
  const auto items = FindGridItems(*this, part, kAllParts);
  if (items.empty() || items.front().kind != GridItem::kColumn) return;
  SyncWithArrays();
  GridView().GoToCell(items.front().column, std::max(row < 0 ? fRows.GetCurrentRow() : row, 1));
}

// Once the arrays stand: a method may fill them afterwards.
void VFormGrid::ScrollToElement(int32_t row, bool onTop, const VFormObjectRef* part) {
  if (!FindGridItems(*this, part, GridItem::kGrid | GridItem::kColumn).empty())
    fPendingScrolls.push_back({row, onTop});
}

}  // namespace zv
