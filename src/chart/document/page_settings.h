// What a page keeps beside its objects: how it is shown, and how what is drawn next will look.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "chart/document/chart_units.h"
#include "chart/drawing/chart_settings.h"

namespace zv {

enum ChartTool : int8_t {
  kArrowTool = 0,
  kTextTool = 1,
  kLineTool = 2,
  kRectangleTool = 3,
  kRoundedTool = 4,
  kOvalTool = 5,
  kPolygonTool = 6,
  kChartTools = 7,
};

constexpr int kChartPatterns = 33;

// Taken back with the objects.
struct PageFormat {
  int32_t width = 576 * kUnitsPerPixel, height = 756 * kUnitsPerPixel;           // of one sheet
  int16_t marginLeft = 18, marginRight = 18, marginTop = 18, marginBottom = 18;  // points
  DocRect extent;           // of all sheets together
  std::string printRecord;  // 120 bytes, or none
  bool operator==(const PageFormat&) const = default;
};

// Of new pages: three sheets wide, two high.
DocRect UsualExtent(const PageFormat& size);

// A part of the page that other pages show.
struct ChartPublication {
  uint32_t kind = 0;
  std::string name;  // at most 31 characters
  std::vector<int32_t> objects;
  bool operator==(const ChartPublication&) const = default;
};

// What is kept of a page in a record.
enum PageStoring : uint8_t { kPictureAndPage = 0, kPictureAlone = 1, kPageAlone = 2 };

struct PageSettings {
  // --- The view ---
  Fixed zoom = 1 << 16;
  DocPoint origin;  // at the top left of the view
  bool isEnterable = true;
  bool scrollsWhileTracking = true;
  bool rulerOriginIsLocked = false;
  bool alerts = false;
  bool printsAcrossFirst = true;
  bool framesArea = true;
  bool showsMenuBar = true;
  bool showsHorizontalBar = true, showsVerticalBar = true;
  bool showsChartButton = true, showsTools = true;
  bool showsVerticalRuler = false, showsHorizontalRuler = false;
  bool showsZoom = false, showsPageFrame = false, showsExtentFrame = false;
  bool showsValues = true;  // of references and linked pictures; else their names
  bool fitsZoom = false;

  // --- Tools ---
  int8_t tool = kArrowTool;
  bool toolStays = false;
  bool snapsToGrid = false;
  int32_t gridStep = kUnitsPerPixel;
  DocPoint lastClick{INT32_MIN, INT32_MIN};  // that: none
  int16_t chartKind = 2;

  // --- Of new objects ---
  int8_t justification = 0;
  int16_t font = 1, fontSize = 12, fontFace = 0;
  uint32_t textColour = 0;  // packed
  LineStyle line = LineStyle::Solid();
  FillRecord fill;
  int32_t cornerRadius = 20 * kUnitsPerPixel;
  uint8_t lineEnds = 0;
  int32_t owner = 0;

  // --- Rulers ---
  int16_t rulerParts = 10;
  int32_t rulerLabel = 50, rulerStep = 50 * kUnitsPerPixel;
  DocPoint rulerOrigin;  // from the top left of the page, downwards

  std::array<Pattern, kChartPatterns> fillPatterns{}, linePatterns{};
  uint8_t storing = kPictureAndPage;  // PageStoring
  bool asksToSave = true;
  uint32_t publisher = 0;  // by which the server knows whose an edition is; 0: it has none

  std::string others;  // the block as it was read, for what has no name here
};

}  // namespace zv
