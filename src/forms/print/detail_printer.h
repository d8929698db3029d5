// The part of a printed form that each record gets. Texts and pictures whose frames aren't fixed
// take the room that they need, over several pages if they must; what stands beside them is drawn
// once, lines and frames again for each line. List boxes go on below their headers. Subforms list
// their records one below the other, or as many as their frame holds; then the whole part may be
// printed again with the next ones.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "forms/print/page_printer.h"
#include "net/protocol/table_set.h"

namespace zv {

class VFormGrid;
class VFormObject_Plugin;
class VFormObject_Value;
struct GrownContent;

class DetailPrinter {
 public:
  explicit DetailPrinter(PagePrinter& pages) : fPages(pages) {}

  // The current record of the innermost form, on a new page when it fits there and not here. False:
  // it doesn't fit on any page.
  bool Print();

 private:
  enum class Pages { kMayBreak, kStays };

  struct Growing {
    int16_t top, bottom;  // in the form
    ObjectGuard object;
  };

  // Subforms whose records go on when the part is printed again, by their places in the form.
  struct Continuation {
    int32_t row = 0;
    bool isOpen = false;
  };

  bool PrintOnce();
  // Runs the methods for the record that is about to be printed. 0 when they end the printing.
  int32_t MeasureDetail(VPrintingFormContext& form);
  std::vector<Growing> ListGrowing(VPrintingFormContext& form) const;  // from the top
  void PrintMeasured(VPrintingFormContext& form, Pages pages);
  // For what has no room here. False: the page is new. Its head may still leave no room, so callers
  // who print nothing there keep `isTurned` and go on without.
  bool TurnPage(bool& isTurned);
  // On the next page when what stands beside the list, or its beginning, has no room here.
  template <class PrintList>
  void PrintWithOthersBeside(VFormObject& list, int32_t leastHeight, Pages pages, PrintList print);
  void PrintFixed(PrintBand band, Pages pages);
  void PrintGrowing(VFormObject_Value& object);
  void PrintArea(VFormObject_Plugin& area);
  // Over as many pages as the content wants, which `print` may find to be higher after each part.
  void PrintInParts(VFormObject& object, GrownContent& content,
                    const std::function<void(int32_t from, int32_t height)>& print);
  void PrintListBox(VFormGrid& list);
  void PrintPart(PrintBand band, Pages pages);
  // None: a form can contain itself, but the records of its table are on their way already.
  TableDefinition TableOfRows(const SubformRecord& subform) const;
  // Of the lists in the innermost form.
  TableSet ListTablesInRows() const;
  // With its head and end and so many records at most, unless some of them grow.
  int32_t HeightOfRows(const SubformRecord& subform, int32_t most) const;
  // `bottom`: of the frame that holds its records, on the page; else they take what they need.
  // Between the head and the end of the list, `print` prints them.
  template <class PrintRows>
  void PrintSubform(const SubformRecord& subform, const int16_t* bottom, PrintRows print);
  // Selects what belongs to it where its form lists that.
  bool LoadRowWithItsLists(VPrintingFormContext& rows, int32_t row);
  int32_t RowBehind(int32_t row) const;  // that has had its turn
  void PrintAllRows(VPrintingFormContext& rows);
  void PrintFittingRows(VPrintingFormContext& rows, Continuation& from);
  void PrintWithoutGrowing(VPrintingFormContext& rows);
  void FillFrame(const VPrintingFormContext& rows);

  PagePrinter& fPages;
  std::map<int, Continuation> fContinued;
};

}  // namespace zv
