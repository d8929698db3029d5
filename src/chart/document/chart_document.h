// A page with charts, texts, shapes and pictures.
//
//   const auto document = ChartDocument::Make();
//   document->Insert({std::make_shared<ChartObject>(MakeRectangle(bounds))});
//   document->MoveObjects(10 * kUnitsPerPixel, 0);  // to the right
//   document->GetSteps().Undo();
//
// Its areas, its window and a running change share it. Objects change through ChartChange alone
// (chart_change.h), which all operations here use: so everything can be taken back and is drawn.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unordered_set>
#include <vector>

#include "chart/document/chart_object.h"
#include "chart/document/page_settings.h"
#include "platform/base/undo_steps.h"
#include "shell/user_documents.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ChartDocument;

// What changes when a change is taken back.
struct PageContents {
  ChartObjectList objects;
  PageFormat size;
  std::vector<ChartPublication> publications;
  bool operator==(const PageContents&) const = default;  // the same objects, not equal ones
};

// Told to methods that ask for it.
enum class ChartEvent : int16_t {
  kNone = 0,
  kCreated = 1,
  kClosed = 2,
  kActivated = 3,
  kDeactivated = 4,
  kInserted = 5,
  kDeleted = 6,
  kCommandClick = 7,
  kMoved = 8,
  kResized = 9,
  kRotated = 10,
  kSelectionChanged = 11,
  kDoubleClick = 12,
  kEndMoved = 13,
};

// What was done, for the words of the Edit menu and the events of methods.
enum class ChartUndoKind : uint8_t {
  kNone = 0,
  kInsert = 1,
  kClear = 2,
  kCut = 3,
  kMove = 4,
  kRotate = 5,
  kResize = 6,
  kMoveEnd = 7,
  kLooks = 8,
  kTextStyle = 9,
  kTyping = 10,
  kToEnd = 11,  // of the stack
  kStepInStack = 12,
  kGroup = 13,
  kUngroup = 14,
  kChart = 15,
  kPageSize = 16,
  kAlign = 17,
  kDuplicate = 18,
  kOpen = 19,
};

PStr<255> NameOfChartStep(ChartUndoKind kind);

class ChartWatcher {
 public:
  virtual ~ChartWatcher() = default;
  // Drawn anew: all that touches the area.
  virtual void PageChanged(const DocRect& area) = 0;
  virtual void PageSizeChanged() = 0;
  virtual void SelectionChanged() = 0;
  virtual void PageReplaced() = 0;  // another one, with its own place and zoom of the view
  // What the user sees of the page, which is where new objects go. Empty: nothing.
  virtual DocRect GetShownArea() const = 0;
};

enum class StackMove : uint8_t { kToFront, kToBack, kForward, kBackward };

class ChartDocument : public std::enable_shared_from_this<ChartDocument> {
 public:
  static std::shared_ptr<ChartDocument> Make();  // empty, with the settings of new pages
  ~ChartDocument();

  // --- What there is ---

  const ChartObjectList& GetObjects() const { return fContents.objects; }
  const PageFormat& GetSize() const { return fContents.size; }
  const std::vector<ChartPublication>& GetPublications() const { return fContents.publications; }
  // Others may use these names by now, so Undo doesn't bring them back.
  std::set<std::string> stoppedEditions;
  // By its id; the object after the one that was asked for last is found at once.
  std::optional<size_t> FindIndex(int32_t id) const;
  ChartObjectRef Find(int32_t id, bool inGroups = true) const;  // null: none
  int32_t NewId() { return ++fLastId; }
  int32_t GetLastId() const { return fLastId; }

  PageSettings settings;  // taken back by nobody. MarkChanged tells that they are to be stored

  // --- Whether it is to be stored ---

  DocumentVersion fileVersion;  // of the file that it was read from, or last written to
  bool IsChanged() const { return fHasOwnChange || !fSteps.IsSaved(); }
  void MarkChanged() { fHasOwnChange = true; }
  void MarkSaved();
  // Others hold the record, or the page is of a newer program: it is looked at.
  bool CanBeStored() const { return fCanBeStored; }
  void SetCanBeStored(bool canBeStored) { fCanBeStored = canBeStored; }
  // By the user; methods may draw on any page.
  bool IsEditable() const { return fCanBeStored && settings.isEnterable; }

  // --- Selection. It holds objects of the page, not members of groups. ---

  const std::vector<int32_t>& GetSelection() const { return fSelection; }  // from back to front
  ChartObjectList GetSelected() const;
  ChartObjectRef GetSingleSelection() const;  // null: none, or several
  bool IsSelected(int32_t id) const { return fIsSelected.contains(id); }
  void Select(const std::vector<int32_t>& ids);  // what is hidden or gone is passed over
  void SelectAll();
  // Of a chart; the others lose theirs.
  void SelectChartPart(int32_t id, ChartPart part);

  // --- Undo ---

  UndoSteps& GetSteps() { return fSteps; }
  const UndoSteps& GetSteps() const { return fSteps; }

  DocPoint SnapToGrid(DocPoint point) const;  // from where the rulers begin

  // Each object, and whatever is in it, still touches the page.
  bool StayOnPage(const ChartObjectList& objects) const;

  // --- Operations on the selection. False: nothing has changed. ---

  // In front and selected, with ids of their own; where the user works, or with their top left
  // corner at `at`.
  bool Insert(ChartObjectList objects, std::optional<DocPoint> at = {},
              ChartUndoKind kind = ChartUndoKind::kInsert);
  bool DeleteSelection(ChartUndoKind kind = ChartUndoKind::kClear);
  bool DuplicateSelection();
  // False also when an object would leave the page.
  bool MoveObjects(int32_t dh, int32_t dv, UndoSeries series = kNoSeries);
  bool RotateObjects(int32_t degrees);
  // The edges or middles that are named come to those of the whole selection. 0: none, 1 left or
  // top, 2 the middle, 3 right or bottom.
  bool AlignObjects(int32_t horizontally, int32_t vertically);
  bool MoveInStack(StackMove move);
  bool GroupSelection();
  bool UngroupSelection(bool allLevels = false);

  // --- Events ---

  ChartEvent GetEvent() const { return fEvent; }
  ChartEvent TakeEvent() { return std::exchange(fEvent, ChartEvent::kNone); }
  void NoteEvent(ChartEvent event) { fEvent = event; }

  // --- Others ---

  // As it was read. Nothing can be taken back, and the page counts as saved.
  void Replace(PageContents contents, PageSettings newSettings, int32_t lastId);
  // By a copy of another page, as one step that can be taken back.
  void ReplaceByCopy(const ChartDocument& other);
  // What the user sees has changed with the record, not by him: it isn't stored for that.
  void Refresh(const std::vector<ChartObjectRef>& objects);

  void AddWatcher(ChartWatcher& watcher) { fWatchers.push_back(&watcher); }
  void RemoveWatcher(ChartWatcher& watcher) { std::erase(fWatchers, &watcher); }

 private:
  friend class ChartChange;
  class Step;
  class OtherPageStep;
  struct OpenChange;

  ChartDocument();
  template <class Tell>
  void TellWatchers(const Tell& tell);
  void Exchange(PageContents& other);  // and draws what differs
  void TellReplaced();
  void KeepEditions(const std::vector<ChartPublication>& published);
  void ShowDifference(const PageContents& before);
  void SetSelection(const std::vector<int32_t>& ids);
  void NumberAnew(ChartObjectRef& object);
  DocPoint PlaceForNew(const DocRect& bounds) const;

  PageContents fContents;
  int32_t fLastId = 0;
  mutable size_t fFoundAt = 0;
  std::optional<DocPoint> fDuplicateOffset;  // v up, h to the right; until the selection changes
  std::vector<int32_t> fSelection;
  std::unordered_set<int32_t> fIsSelected;
  UndoSteps fSteps;
  std::shared_ptr<OpenChange> fOpen;  // null: nobody changes the page
  bool fHasOwnChange = false, fCanBeStored = true;
  ChartEvent fEvent = ChartEvent::kNone;
  std::vector<ChartWatcher*> fWatchers;
};

// One may come or go meanwhile.
template <class Tell>
void ChartDocument::TellWatchers(const Tell& tell) {
  const std::vector<ChartWatcher*> watchers = fWatchers;
  for (ChartWatcher* watcher : watchers)
    if (std::ranges::find(fWatchers, watcher) != fWatchers.end()) tell(*watcher);
}

}  // namespace zv
