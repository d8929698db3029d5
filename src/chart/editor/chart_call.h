// A call of a chart command by a method: what it was given, and where its answers go. Parameters
// count from 1, which for commands that work on a page is the page.
//
//   int16_t CtSetDepth(ChartCall& call) {
//     return call.ChangeChart(2, [&](ChartRecord& chart) {
//       if (!HasDepth(chart)) return kNotForThisChart;
//       call.Take(3, {-100, 100}, chart.settings.depthH);
//       call.Take(4, {-100, 100}, chart.settings.depthV);
//       return kChartOk;
//     });
//   }
//
// Routines answer 0, or the number of an error in 'STR#' 14521, or one of the system. What a
// routine doesn't answer is kNoAnswer. Changes by commands are no steps of undo, and one that
// leaves all as it was is none.
#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "chart/document/chart_change.h"
#include "chart/editor/chart_area.h"
#include "lang/interp/process/method_lookup.h"
#include "platform/base/memory.h"
#include "toolbox/core/typed_value.h"

namespace zv {

constexpr int32_t kNoAnswer = -32000;  // as an argument: leave it as it is

enum CommandError : int16_t {
  kNoSuchArea = 1,
  kNoSuchTable = 6,
  kNoSuchField = 7,
  kNoPicture = 8,
  kNoReference = 11,
  kNoSuchObject = 12,
  kWrongObject = 13,
  kNoSuchPlace = 14,
  kNothingSelected = 15,
  kPageIsEmpty = 16,
  kWrongKind = 31,
  kWrongArrays = 35,
  kObjectsDiffer = 36,
  kWrongSize = 39,
  kNothingToChange = 45,
  kNoTextWritten = 46,
  kNoSuchAxis = 47,
  kNoObjectHasIt = 52,
  kNoPictureField = 54,
  kArrayWithoutElements = -109,
};

// References to objects: numbers above 0 are ids.
enum ObjectReference : int32_t {
  kFirstOrAllObjects = -1,
  kSelectedObjects = 0,
  kNextObjects = -2,  // what is drawn from now on
  kWrittenText = -3,
};
enum class SearchIn : bool { kPage, kGroups };

struct ChoiceRange {
  int32_t least, most;
  bool Holds(int32_t value) const { return value >= least && value <= most; }
};

// Numbers of any type. Elements count from 1.
class NumberArray {
 public:
  explicit NumberArray(const TypedValue& array) : fArray(array) {}
  int16_t Check(bool alsoIntegers = true) const;  // 0, or what is wrong with it
  int32_t Count() const;
  double Real(int32_t element) const;
  int32_t Long(int32_t element) const;     // truncated, as far as numbers reach
  int16_t Rounded(int32_t element) const;  // the same for 16 bits

 private:
  const TypedValue& fArray;
};

class ChartCall {
 public:
  // `cells` and `result`: see zvplugin.h. `area`: that the command works on; null: on none.
  ChartCall(int16_t command, void** cells, void* result, ChartArea* area);

  // --- The page. Only of commands that work on one. ---

  ChartDocument& Page() const { return *fPage; }  // lives as long as the call
  // Null: it is gone. Methods and dialogs may close it.
  ChartArea* FindArea() const { return ChartArea::Find(fArea); }
  ChartArea& Area() const { return *FindArea(); }  // before any of these could
  TextEditing* WrittenText() const;                // kWrittenText; null: nobody writes

  // --- What was given. Left-out parameters are 0 or empty. ---

  int32_t Long(int n) const;
  double Real(int n) const;
  std::string Text(int n) const;
  DateRecord Date(int n) const;
  const TypedValue& Array(int n) const { return CellOf<TypedValue>(n); }
  TypedValue& Array(int n) { return CellOf<TypedValue>(n); }
  OwnedHandle Picture(int n) const;  // without its trailer; null: there is none
  // Lengths are points. Places count from where the rulers begin, to the right and down.
  int32_t Units(int n) const;
  DocPoint PlaceOf(double across, double down) const;
  DocPoint Place(int n) const { return PlaceOf(Real(n), Real(n + 1)); }

  // What lies outside the range leaves the field as it is. Flags are left by numbers below 0.
  template <std::integral Field>
  void Take(int n, ChoiceRange range, Field& field) const {
    if (range.Holds(Long(n))) field = static_cast<Field>(Long(n));
  }
  void TakeFlag(int n, bool& field) const {
    if (Long(n) >= 0) field = Long(n) != 0;
  }

  // --- Answers ---

  void Put(int n, double number);  // also whole numbers
  void PutText(int n, std::string_view text);
  void PutDate(int n, const DateRecord& date) { CellOf<DateRecord>(n) = date; }
  // In the cells from n on.
  void PutAll(int n, std::initializer_list<double> numbers) {
    for (const double number : numbers) Put(n++, number);
  }
  void PutRect(int n, const DocRect& rect);  // as Place, in four cells
  void ClearAnswers(int n);                  // from there on: kNoAnswer, and no texts
  void Answer(int32_t number);
  void AnswerText(std::string_view text);
  int16_t AnswerPicture(OwnedHandle picture);  // gives it its trailer

  // --- Charts and other objects of the page. Each answers an error. ---

  int16_t FindObject(int n, ChartObjectKind kind, ChartObjectRef& found) const;
  int16_t FindObjects(int32_t reference, SearchIn where, ChartObjectList& found) const;

  using ChartReader = std::function<int16_t(const ChartRecord&)>;
  using ChartEditor = std::function<int16_t(ChartRecord&)>;
  int16_t ReadChart(int n, const ChartReader& read) const;
  // On an error nothing has changed. The chart is laid out afterwards.
  int16_t ChangeChart(int n, const ChartEditor& change);
  // `change` gets copies of the objects, which may be groups. False: it has left one as it is.
  int16_t ChangeObjects(int32_t reference, SearchIn where, ChartUndoKind kind,
                        const ObjectChange& change);
  int16_t AddObject(ChartObject object);  // in front. Its id is the answer

 private:
  template <class Cell>
  Cell& CellOf(int n) const {
    return *static_cast<Cell*>(fCells[n - 1]);
  }
  PluginCell KindOf(int n) const {
    return n >= 1 && n <= std::ssize(fKinds) ? fKinds[static_cast<size_t>(n - 1)] : kNoCell;
  }

  DocPoint RulerOrigin() const;

  void** const fCells;
  void* const fResult;
  std::span<const PluginCell> fKinds;  // of the cells
  PluginCell fResultKind = kNoCell;
  const int32_t fArea;
  const std::shared_ptr<ChartDocument> fPage;
};

}  // namespace zv
