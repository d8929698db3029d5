// Pages of a printed form: areas one below the other, and what every page begins and ends with.
#pragma once

#include <functional>
#include <vector>

#include "data/records/lists_behind.h"
#include "forms/print/print_totals.h"
#include "forms/print/printing_context.h"
#include "lang/interp/process/runtime_error.h"
#include "net/protocol/table_set.h"

namespace zv {

// A form on the page: the main one, or a subform inside it. Measures are points from the top left
// of what can be printed.
struct PrintedForm {
  VPrintingFormContext* form;
  int16_t left = 0, right = 30000;
  int16_t headerHeight = 0;  // of the page heads from the main form's to its own
  int16_t reserve = 0;       // kept free at the bottom of each page
  // Back to the record behind methods that have looked for others of its table, say, to count them.
  // None: they choose what is printed.
  std::function<void(int32_t record)> returnsTo = {};
  WalkedSelection* rows = nullptr;  // of a subform whose methods may look for others
};

void TellPrintError(int16_t error);  // to the user, unless he has cancelled the printing

class PagePrinter {
 public:
  using BandOf = std::function<PrintBand(const PrintMarkers&)>;
  using Takes = std::function<bool(VFormObject&)>;

  bool Begin();  // a page, unless one is open, without its head; false: it can't be printed
  bool IsStopped() const;

  std::vector<PrintedForm> forms;       // the main form first
  const PrintTotals* totals = nullptr;  // of before the record that is being printed; null: as now
  // Called for each record of the main form when its methods have run and it is to be drawn.
  std::function<void()> drawsRecord = [] {};

  int16_t Position() const;
  void MoveTo(int32_t position);
  int16_t Limit() const { return fLimit; }
  int16_t Room() const;         // below the position, without the reserve of the innermost form
  int16_t LargestRoom() const;  // on a new page

  // For heads, feet and groups, whose methods may look up what stands there: the record on the page
  // goes on with those that relations have led to, or with none where these have found none.
  // Others, such as rates, are for what stands below. Turning the page, which may come anywhere in
  // a group, also leaves what the printed record names, where the group's head has looked for that
  // itself.
  void PrintBesideRecord(const std::function<void()>& areas) const;
  bool keepsRows = false;  // the same with the records that its subforms list
  // Its rows may lead to others of the tables that the record around them names, by relations or by
  // a method.
  void PrintListBesideRecord(const std::function<void()>& list) const;

  // Runs the methods that want the event, then draws the area as they left it and moves below it.
  void PrintArea(const PrintedForm& on, int32_t event, const BandOf& bandOf);
  // Only runs them. False: one of them has ended the printing.
  bool RunEvent(VPrintingFormContext& form, int32_t event, PrintBand band);
  bool RunMethods(const std::function<void()>& run);  // the same with methods of no form
  // See `returnsTo`. Whoever runs several methods comes back between them, too.
  using Methods = std::function<void(const std::function<void()>& comeBack)>;
  void KeepRecordsDuring(const Methods& methods) const;
  // Only draws, from the position on.
  void DrawBand(const PrintedForm& on, PrintBand band, const Takes& takes);

  bool NextPage();   // without head and foot; false: that was the last one
  void BreakPage();  // ends the page and begins the next one
  void PrintFooter();

 private:
  void PrintBeside(const TableSet& records, const std::function<void()>& areas) const;
  // `missing`: the tables that have no record, and none behind it.
  void KeepInHandDuring(const TableSet& records, const TableSet& missing,
                        const std::function<void()>& others) const;
  void PrintEndAndHeads();  // of one page, and of the next one
  void CheckSession();
  bool HasAborted();

  Rect fPrintable{};
  int16_t fLimit = 0;
  int32_t fShownErrors = CountShownErrors();
  bool fIsErrorTold = false;  // in an alert
};

}  // namespace zv
