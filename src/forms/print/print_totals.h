// Sums, smallest and greatest values of the records that a form has printed, and subtotals of its
// groups. Which ones are wanted is found in the methods before the first record.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "data/structure/table_definition.h"
#include "lang/interp/run/method_code.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VPrintingFormContext;

enum class AggregateKind : uint8_t { kSum = 0, kSumOfSquares = 1, kMinimum = 3, kMaximum = 4 };

bool IsNumericField(uint8_t type);

// A numeric field, or a variable when the field is 0.
struct TotalSource {
  int16_t field = 0, table = 0;
  PStr<31> variable;

  bool IsVariable() const { return field == 0; }
  bool operator==(const TotalSource& other) const;
};

// Of a process that prints.
class PrintTotals {
 public:
  static constexpr int kMostLevels = 20;

  void ResetAggregateTable() { fAggregates.clear(), fRecordCount = 0; }
  void ResetSubtotalTable() { fSubtotals.clear(), fUsesBreaks = false; }

  // Whether the areas of groups are printed: something asks for subtotals or levels.
  bool UsesBreaks() const { return fUsesBreaks; }

  void CollectFormTotals(VPrintingFormContext& form);
  void AddAggregates(const TotalSource& source);  // of all kinds
  void AddSubtotal(const TotalSource& source);

  // Around the methods of a record, which may work out variables: these count as they leave them,
  // or as they are when a method asks meanwhile. Fields count from the beginning.
  void BeginRecord();
  void EndRecord();
  // Groups from `firstLevel` on begin anew with this record.
  void AccumulateSubtotals(int firstLevel, int levels);

  // 0 for what nobody has asked for. A minimum without values is 1e50.
  double GetAggregateValue(AggregateKind kind, const TotalSource& source) const;
  double GetSquaredDistances(const TotalSource& source) const;  // from the average, all together
  int32_t CountRecords() const { return fRecordCount; }         // that the aggregates are made of
  double GetSubtotalValue(const TotalSource& source, int level) const;

 private:
  // Sums have digits to spare, so that many amounts add up to the cent.
  struct Aggregate {
    AggregateKind kind;
    TotalSource source;
    long double value;
    double count = 0, average = 0, distances = 0;  // of squares

    void AddCurrent();  // what the field or variable holds now
    void AddSquare(double number);
  };
  std::optional<Aggregate> Find(AggregateKind kind, const TotalSource& source) const;
  struct Subtotal {
    TotalSource source;
    std::array<long double, kMostLevels + 1> values{};
  };

  void ScanMethod(int16_t id, int16_t table);
  void ScanLine(Handle line, int16_t table);
  void Add(AggregateKind kind, const TotalSource& source);

  std::vector<Aggregate> fAggregates;
  std::vector<Subtotal> fSubtotals;
  int32_t fRecordCount = 0;
  bool fUsesBreaks = false, fIsInRecord = false;
};

// What the running process prints. For the commands of the language.
struct PrintState {
  bool isPrinting = false;     // a form
  int16_t table = 0;           // whose records it shows
  int16_t breakLevel = 0;      // whose area is printed
  int16_t pageBreakLevel = 0;  // groups of this level and above it begin a page; 0: none does
  int16_t breakLevels = 0;
  int16_t mostLevels = INT16_MAX;  // the printed records are sorted by so many values
  bool levelsAreSet = false;       // by a method, together with the totals
  // Of table t in entry t - 1, when the running methods began; see `otherSelections`.
  std::vector<int32_t> selections;
  PrintTotals totals;
};
PrintState& GetPrintState();

}  // namespace zv
