// A form on paper. Horizontal markers divide it into areas: the head of every page, heads of
// groups, the detail that each record gets, ends of groups, and the foot of every page.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "data/records/lists_behind.h"
#include "forms/model/runtime/form_context.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Positions in a form.
struct PrintBand {
  int16_t top = 0, bottom = 0;
  int16_t Height() const { return static_cast<int16_t>(bottom > top ? bottom - top : 0); }
};

// As the form's entry in the table's list has them. Areas that a form doesn't have are empty.
struct PrintMarkers {
  static constexpr int kMostLevels = 10;

  int16_t breakAreas = 0;  // N, from the detail on downwards
  // 0: the number K of heads of groups; 1: foot; 2: head; 3: detail; from 4: breaks; from 14: heads
  // of groups.
  std::array<int16_t, 24> at{};

  explicit PrintMarkers(const FormRecord& entry);
  PrintMarkers() = default;

  PrintBand PageHeader() const { return {0, at[2]}; }
  PrintBand LevelHeader(int level) const;  // from 1, the outermost
  PrintBand Detail() const;
  PrintBand BreakArea(int number) const;  // from 1
  // Level 0, the end of all, has the lowest area; the deepest levels share the highest.
  PrintBand BreakOfLevel(int level) const;
  PrintBand Footer() const { return {at[breakAreas + 3], at[1]}; }

  // Forms for the screen have none. All of such a form is its detail.
  bool AreAllAtTheTop() const;
  void PutBelow(int16_t bottom);

  std::vector<int> InOrder() const;  // their places in `at`, from the top of the form downwards
  int Find(int32_t number) const;    // as methods know them; the place in that order, or -1
  PrintBand AreaOf(int32_t number) const;  // which ends at the marker; empty: there is none
};

// Format, colours and letters.
struct ObjectLook {
  PStr<255> format = {};
  TextLook text = {};  // shapes only have its colours
  bool operator==(const ObjectLook& other) const;
};

class VPrintingFormContext final : public VFormContext {
 public:
  explicit VPrintingFormContext(TableDefinition table) : VFormContext(table, true) {}

  bool LoadForm(const FormReference& form);  // with its methods
  // Undoes what the methods of a record did to places and visibility, but for recorded shifts.
  void ResetObjects();

  PrintMarkers markers;

  // What `position` in the form is drawn at `onPage`, in the port of the page.
  void SetPrintOffset(int32_t horizontal, int32_t vertical);
  Rect FormToWindowRect(const Rect& inForm, int32_t row = kNoRow) const override;

  // Draws what lies in the area of the page and suits the caller.
  void DrawObjects(const Rect& onPage, const std::function<bool(VFormObject&)>& takes);

  // What stands below the position moves down by the amount; what reaches over it moves or grows as
  // it does in a window. `record`: also for the records to come.
  void ShiftPrintedObjects(int16_t position, int16_t amount, bool record);

  // Runs methods whose formats, colours and letters are for all records below, also while one of
  // these is being printed.
  void GiveLooksToAll(const std::function<void()>& methods);

 private:
  friend class StRecordLooks;

  struct Shift {
    int16_t position, amount;
  };

  struct Place {
    Rect bounds;
    bool isHidden;
    bool operator==(const Place&) const = default;
  };

  void PrepareObjects();
  void ApplyShift(const Shift& shift);
  std::vector<Place> PlacesOfObjects();
  std::vector<ObjectLook> LooksOfObjects();
  void SetLooks(const std::vector<ObjectLook>& looks, PrintBand band);
  int16_t LowestObject();

  int32_t fOffsetH = 0, fOffsetV = 0;
  std::vector<Shift> fShifts;
  std::vector<Place> fPlaces;                     // where each record finds the objects
  std::vector<ObjectLook>* fNextLooks = nullptr;  // while a record is printed: for those behind it
};

// While it lives, a record is printed. Formats, colours and letters that its methods give it are
// its own; what a head has given all records stays.
class StRecordLooks {
 public:
  explicit StRecordLooks(VPrintingFormContext& form);
  ~StRecordLooks();
  StRecordLooks(const StRecordLooks&) = delete;
  StRecordLooks& operator=(const StRecordLooks&) = delete;

 private:
  VPrintingFormContext& fForm;
  std::vector<ObjectLook> fLooks;  // for the next one
};

// While it lives, records of the table are printed: relations put no others in their place.
class StPrintedTable {
 public:
  explicit StPrintedTable(int16_t table);
  ~StPrintedTable();
  StPrintedTable(const StPrintedTable&) = delete;
  StPrintedTable& operator=(const StPrintedTable&) = delete;

 private:
  const int16_t fTable;
  const ListInUse fRecords;  // also where its list is open
  bool fWasMarked;
};

}  // namespace zv
