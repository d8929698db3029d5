// What stands on a page: texts, pictures, charts, shapes and groups of them.
//
// An object on a page never changes: ChartChange puts another one in its place. So pages, steps of
// undo and the clipboard share objects, and a copy of a page is a list of references.
//
//   ChartObject frame = MakeRectangle({0, 0, -20480, 40960});
//   FillOf(frame)->colour = 0x0000FF;
//   ChartChange(document, ChartUndoKind::kInsert).Add(std::move(frame));
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "chart/document/chart_units.h"
#include "chart/drawing/chart_record.h"
#include "platform/base/memory.h"
#include "platform/draw/fonts.h"

namespace zv {

struct ChartObject;
using ChartObjectRef = std::shared_ptr<const ChartObject>;
using ChartObjectList = std::vector<ChartObjectRef>;  // from the back to the front
constexpr size_t kMostChartObjects = 32700;           // in one list

enum class ChartObjectKind : uint8_t {
  kUnknown = 0,  // of a program that knows more: kept, but not shown
  kText = 1,
  kPicture = 2,
  kChart = 3,
  kBitmap = 4,
  kRectangle = 5,
  kPolygon = 6,
  kArc = 7,
  kLine = 8,
  kGroup = 9,
};

// --- Parts of texts ---

struct ChartTextStyle {  // from `start` to the next one
  int32_t start = 0;
  TextStyle style;
  int16_t height = 0, ascent = 0;  // of its lines, as they are stored
  bool operator==(const ChartTextStyle&) const = default;
};

// A stretch of a text that shows a value, and is one piece for whoever edits it.
struct ChartReference {
  int32_t start = 0, length = 0;
  int16_t table = 0,
          field = 0;  // a table above 0: a field. Else field 0 is a variable, -1 a formula
  std::array<uint8_t, 2> options{};  // named format of dates, of times; 0: none
  std::string name;                  // of the variable, or the formula as it is stored
  std::string format;
  FormulaOrigin origin = FormulaOrigin::kTyped;
  bool operator==(const ChartReference&) const = default;
};

// --- Objects ---

struct ChartObject {
  struct Text {
    std::string text;  // in the program's character set; lines end with a return
    std::vector<ChartTextStyle> styles;
    std::vector<ChartReference> references;  // by their start
    int8_t justification = 0;                // 0 left, 1 centred, -1 right
    uint8_t lineBreaks = 0;                  // above 127: at returns alone
    LineStyle frame{{.kind = kNoStyle}};
    bool hasFixedHeight = false;  // else as high as its lines
  };
  struct Picture {
    std::shared_ptr<const OwnedHandle> picture;  // null: none
    int8_t display = 0;  // 0 as large as the object, 1 in its middle, 2 in its top left corner
    int16_t table = 0, field = 0;  // both above 0: shows the field of the current record
  };
  struct Chart {
    // Copies share it. Edit it through EditChart.
    std::shared_ptr<const ChartRecord> record = std::make_shared<ChartRecord>();
  };
  struct Bitmap {  // one bit a pixel
    std::shared_ptr<const std::string> bits = std::make_shared<std::string>();
    int16_t rowBytes = 0;
    Rect bounds{}, source{};
    uint8_t fillKind = kPlainStyle;
    uint32_t colour = 0;  // packed
    int16_t solid = 0;    // 0: what is under it is cleared where it is black
  };
  struct Rectangle {
    LineStyle line;
    FillRecord fill;
    int32_t cornerRadius = 0;
  };
  struct Polygon {
    LineStyle line;
    FillRecord fill;
    std::vector<DocPoint> points;
    bool isClosed = true;
  };
  struct Arc {  // a wedge when it is filled
    LineStyle line;
    FillRecord fill;
    int32_t radiusV = 0, radiusH = 0;
    DocPoint centre;
    int16_t start = 0, extent = 360;  // degrees from three o'clock, counter-clockwise

    bool IsWhole() const { return extent == 360 || extent == -360; }
  };
  struct Line {
    LineStyle line;
    uint8_t arrowhead = 1;  // 1: a filled triangle
    uint8_t ends = 0;       // with arrowheads: 0 none, 1 the first, 2 the second, 3 both
    DocPoint from, to;
  };
  struct Group {
    ChartObjectList members;
  };
  struct Unknown {
    std::string record;  // as it is stored
  };
  // Ties a text or picture to where it comes from.
  struct Link {
    std::array<uint8_t, 8> source{};
    std::string name;  // at most 31 characters
    bool operator==(const Link&) const = default;
  };

  int32_t id = 0;        // the only one of its page; 0: it isn't on one yet
  int32_t owner = 0;     // kept for methods
  DocRect bounds;        // before it is turned
  int16_t rotation = 0;  // degrees around its middle, counter-clockwise
  bool isHidden = false;
  std::optional<Link> link;
  std::variant<Unknown, Text, Picture, Chart, Bitmap, Rectangle, Polygon, Arc, Line, Group> content;

  ChartObjectKind Kind() const { return static_cast<ChartObjectKind>(content.index()); }
  template <class Content>
  const Content* As() const {  // null: it is something else
    return std::get_if<Content>(&content);
  }
  template <class Content>
  Content* As() {
    return std::get_if<Content>(&content);
  }
  const ChartRecord* GetChart() const;  // null: no chart
  ChartRecord* EditChart();             // of this copy alone
};

// --- New ones, with the looks of an empty page ---

ChartObject MakeText(const DocRect& bounds, std::string text, const TextStyle& style);
ChartObject MakePicture(const DocRect& bounds, OwnedHandle picture);
ChartObject MakeChart(const DocRect& bounds, ChartRecord chart);  // laid out in there
ChartObject MakeRectangle(const DocRect& bounds, int32_t cornerRadius = 0);
ChartObject MakePolygon(std::vector<DocPoint> points, bool isClosed);
ChartObject MakeArc(const DocRect& bounds, int16_t start = 0, int16_t extent = 360);
ChartObject MakeLine(DocPoint from, DocPoint to);
ChartObject MakeGroup(ChartObjectList members);

// --- Looks. Null: the object has none. ---

LineStyle* LineOf(ChartObject& object);  // of texts their frame
const LineStyle* LineOf(const ChartObject& object);
FillRecord* FillOf(ChartObject& object);
const FillRecord* FillOf(const ChartObject& object);

// --- Groups ---

const ChartObjectList* MembersOf(const ChartObject& object);  // null: it is no group

// The object, or what it has inside, however deep: false ends the walk.
bool ForEachObject(const ChartObject& object, const std::function<bool(const ChartObject&)>& visit);
bool ForEachObject(const ChartObjectList& list,
                   const std::function<bool(const ChartObject&)>& visit);

// The same for changing them. `change` answers whether it did something: groups around what has
// changed get their bounds anew, all others stay shared.
using ObjectChange = std::function<bool(ChartObject&)>;
bool ChangeObject(ChartObject& object, const ObjectChange& change);
bool ChangeObject(ChartObjectRef& object, const ObjectChange& change);

ChartObjectRef FindObject(const ChartObjectList& list, int32_t id, bool inGroups);  // null: none

// As the commands of methods number kinds: 2 for whatever has a link.
int16_t TypeCodeOf(const ChartObject& object);

// Whether both are stored in the same way.
bool IsSameObject(const ChartObject& a, const ChartObject& b);

}  // namespace zv
