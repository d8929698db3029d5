/*
 * Gathers edits to a page into one change that can be shown, taken back or kept. The constructor
 * opens it in the document; Edit copies an object at its first edit and notes the old one, while
 * EditContents notes the whole page. Show tells the watchers, Begin starts again from the page as
 * it was, and GiveUp drops the edits. Otherwise the destructor compares with the page before and
 * keeps what differs, as a step to undo or by clearing the steps. A change made while another of
 * the same process is open joins it and leaves the end to that one.
 */
#include "chart/document/chart_change.h"

#include <algorithm>
#include <unordered_map>

#include "chart/document/objects/object_geometry.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

ChartEvent EventOf(ChartUndoKind kind) {
  switch (kind) {
    case ChartUndoKind::kInsert:
    case ChartUndoKind::kDuplicate: return ChartEvent::kInserted;
    case ChartUndoKind::kClear:
    case ChartUndoKind::kCut: return ChartEvent::kDeleted;
    case ChartUndoKind::kMove: return ChartEvent::kMoved;
    case ChartUndoKind::kRotate: return ChartEvent::kRotated;
    case ChartUndoKind::kResize: return ChartEvent::kResized;
    case ChartUndoKind::kMoveEnd: return ChartEvent::kEndMoved;
    default: return ChartEvent::kNone;
  }
}

// What is left of an object: itself, or what was in it.
void AddRest(const ChartObject& object, const ChartObjectList& page, std::vector<int32_t>& ids) {
  // When a group 5 with members 6 and 7 has been dissolved, 5 isn't found any more, and 6 and 7
  // take its place. A lost object without members adds nothing.
  if (FindObject(page, object.id, true)) return ids.push_back(object.id);
  const ChartObjectList* members = MembersOf(object);
  for (size_t i = 0; members && i < members->size(); ++i) AddRest(*(*members)[i], page, ids);
}

// Ends with its process, whose number is used again.
using ProcessMark = std::shared_ptr<char>;
PerProcess<ProcessMark> gMark;

const ProcessMark& MarkOfProcess() {
  if (!*gMark) *gMark = std::make_shared<char>();
  return *gMark;
}

}  // namespace

PStr<255> NameOfChartStep(ChartUndoKind kind) {
  return GetIndexedString(kPageStepTexts[static_cast<int>(kind)]);
}

// Of the document, since the process that makes the change may end at any time.
struct ChartDocument::OpenChange {
  std::vector<std::pair<size_t, ChartObjectRef>> replaced;  // while the list is the same one
  std::optional<PageContents> before;                       // once more has changed
  // The copies made by this change, by address. The page holds them as const; this map lets them
  // be edited, and keeps them alive so that an address can't be used again meanwhile.
  std::unordered_map<const ChartObject*, std::shared_ptr<ChartObject>> own;
  const std::weak_ptr<char> process = MarkOfProcess();

  PageContents Before(const PageContents& now) const {
    if (before) return *before;
    PageContents contents = now;
    for (const auto& [index, object] : replaced) contents.objects[index] = object;
    return contents;
  }
  bool HasChanges() const { return before || !replaced.empty(); }
};

class ChartDocument::Step final : public UndoStep {
 public:
  Step(ChartDocument& document, PageContents before, std::vector<int32_t> selection,
       ChartEvent event, size_t size)
      : fDocument(document),
        fOther(std::move(before)),
        fSelection(std::move(selection)),
        fEvent(event),
        fSize(size) {}

  Outcome Exchange() override {
    // Afterwards the step holds the page and selection it has replaced, so the same call serves
    // undo and redo. The contents go in before SetSelection, since the selection names objects in
    // them.
    const std::vector<int32_t> selection = std::exchange(fSelection, fDocument.fSelection);
    fDocument.Exchange(fOther);
    fDocument.SetSelection(selection);
    fDocument.fEvent = fEvent;
    fDocument.TellWatchers([](ChartWatcher& watcher) { watcher.SelectionChanged(); });
    return kDone;
  }
  size_t GetSize() const override { return fSize; }
  bool Join(UndoStep&) override { return true; }  // it holds the page before all of them

 private:
  ChartDocument& fDocument;
  PageContents fOther;
  std::vector<int32_t> fSelection;
  const ChartEvent fEvent;
  const size_t fSize;
};

ChartChange::ChartChange(ChartDocument& document, ChartUndoKind kind, UndoSeries series,
                         bool isKept)
    : fDocument(document.shared_from_this()),
      fKind(kind),
      fSeries(series),
      fIsKept(isKept),
      fSelectionBefore(isKept ? document.fSelection : std::vector<int32_t>()) {
  Open();
}

// Somebody else may have begun a change meanwhile.
void ChartChange::Open() {
  if (fChange && fDocument->fOpen == fChange) return;
  // An open change of this process is joined. One of another process, or of one that has ended,
  // whose lock gives null, is taken back below.
  if (fDocument->fOpen && !fChange && fDocument->fOpen->process.lock() == MarkOfProcess()) {
    fChange = fDocument->fOpen;
    fIsInner = true;
    return;
  }
  TakeBack();
  fDocument->fOpen = fChange = std::make_shared<ChartDocument::OpenChange>();
}

// Whatever change is open: the page is as it was before.
void ChartChange::TakeBack() {
  const auto open = std::exchange(fDocument->fOpen, nullptr);
  if (!open || !open->HasChanges()) return;
  PageContents before = open->Before(fDocument->fContents);
  fDocument->Exchange(before);
}

ChartObject& ChartChange::Edit(size_t index) {
  Open();
  ChartObjectRef& object = fDocument->fContents.objects[index];
  // A second edit gets the same copy, so the object noted below is the one from before, not one
  // half edited.
  if (const auto own = fChange->own.find(object.get()); own != fChange->own.end())
    return *own->second;
  auto copy = std::make_shared<ChartObject>(*object);
  ChartObject& edited = *copy;
  fChange->own.emplace(copy.get(), copy);
  if (!fChange->before) fChange->replaced.emplace_back(index, object);
  object = std::move(copy);
  return edited;
}

ChartObject* ChartChange::Edit(ObjectId id) {
  const auto index = fDocument->FindIndex(id.number);
  return index ? &Edit(*index) : nullptr;
}

PageContents& ChartChange::EditContents() {
  Open();
  // Made by Before, not copied from the present page, so that single edits made so far are undone
  // in it too.
  if (!fChange->before) fChange->before = fChange->Before(fDocument->fContents);
  return fDocument->fContents;
}

int32_t ChartChange::Add(ChartObject object) {
  auto added = std::make_shared<const ChartObject>(std::move(object));
  fDocument->NumberAnew(added);
  const int32_t id = added->id;
  EditList().push_back(std::move(added));
  return id;
}

void ChartChange::Show() {
  if (!fChange) return;
  FitBounds();
  fDocument->ShowDifference(fChange->Before(fDocument->fContents));
}

void ChartChange::Begin() {
  // An inner change can't start again alone: taking back would undo the edits of the outer one as
  // well.
  if (fIsInner) return;
  if (fChange && fDocument->fOpen == fChange) TakeBack();
  fChange.reset();
  Open();
}

void ChartChange::GiveUp() {
  if (fChange && fDocument->fOpen == fChange && !fIsInner) TakeBack();
  fChange.reset();
  fIsOver = true;
}

void ChartChange::FitBounds() {
  for (const auto& [object, own] : fChange->own) UpdateBounds(*own);
}

// Objects that are as before are the ones from before.
void ChartChange::KeepEqual(PageContents& before) {
  if (fChange->own.empty()) return;
  std::unordered_map<int32_t, const ChartObjectRef*> old;
  for (const ChartObjectRef& object : before.objects) old.emplace(object->id, &object);
  for (ChartObjectRef& object : fDocument->fContents.objects) {
    if (!fChange->own.contains(object.get())) continue;
    const auto was = old.find(object->id);
    // The lists hold pointers, which compare by address. With the old pointer put back, an object
    // moved and then moved back counts as unchanged.
    if (was != old.end() && IsSameObject(**was->second, *object)) object = *was->second;
  }
}

void ChartChange::KeepEqualEdits() {
  // The same for edits without a list from before. If none is left, HasChanges is false and no
  // step is made.
  std::erase_if(fChange->replaced, [this](const auto& edit) {
    ChartObjectRef& now = fDocument->fContents.objects[edit.first];
    if (!IsSameObject(*edit.second, *now)) return false;
    now = edit.second;
    return true;
  });
}

// Editions have what is left of their objects. One without any goes when the page is saved.
void ChartChange::FitPublications(const PageContents& before) {
  PageContents& now = fDocument->fContents;
  if (now.objects == before.objects) return;
  for (ChartPublication& publication : now.publications) {
    std::vector<int32_t> rest;
    for (const int32_t id : publication.objects) {
      // First in the page as it is, then in the old one, where the members of a removed group can
      // still be found.
      ChartObjectRef object = FindObject(now.objects, id, true);
      if (!object) object = FindObject(before.objects, id, true);
      if (object) AddRest(*object, now.objects, rest);
    }
    publication.objects = std::move(rest);
  }
}

ChartChange::~ChartChange() {
  if (fIsOver || fIsInner || !fChange || fDocument->fOpen != fChange) return;
  FitBounds();
  // Closed before the watchers are told, so that a change begun by one of them doesn't join this
  // one.
  fDocument->fOpen.reset();
  if (fChange->before) FitPublications(*fChange->before);
  if (fChange->before)
    KeepEqual(*fChange->before);
  else
    KeepEqualEdits();
  // While `before` is unset, an empty optional differs from the contents, so HasChanges alone
  // decides.
  if (fChange->HasChanges() && fChange->before != fDocument->fContents) Keep();
  if (fSelection || fChange->before) SelectWanted();  // edits leave the selection alone
}

void ChartChange::Keep() {
  constexpr size_t kObjectSize = 512;
  // An estimate: 512 bytes for each copy and one more, plus the pointers of the list. Three edits
  // among 100 objects, at 16 bytes a pointer, make 4 * 512 + 1600 = 3648.
  const size_t size = (fChange->own.size() + 1) * kObjectSize +
                      fDocument->fContents.objects.size() * sizeof(ChartObjectRef);
  if (fIsKept) {
    PageContents before = fChange->Before(fDocument->fContents);
    fDocument->ShowDifference(before);
    fDocument->fSteps.Add(
        NameOfChartStep(fKind).View(),
        std::make_unique<ChartDocument::Step>(*fDocument, std::move(before), fSelectionBefore,
                                              EventOf(fKind), size),
        fSeries);
  } else {
    ShowEdits();
    // Older steps hold whole pages without this change, so undoing one of them would drop it
    // unnoticed.
    fDocument->fSteps.Clear();
    fDocument->MarkChanged();
  }
  // The list may be shorter now, and the index must not lie beyond its end.
  fDocument->fFoundAt = std::min(fDocument->fFoundAt, fDocument->fContents.objects.size());
  if (const ChartEvent event = EventOf(fKind); event != ChartEvent::kNone)
    fDocument->fEvent = event;
}

// Without making the list from before.
void ChartChange::ShowEdits() {
  if (fChange->before) return fDocument->ShowDifference(*fChange->before);
  for (const auto& [index, old] : fChange->replaced) {
    // Old and new ink together, so that an object that has moved is also wiped from its former
    // place.
    DocRect area = InkBounds(*old);
    area.Include(InkBounds(*fDocument->fContents.objects[index]));
    fDocument->TellWatchers([&](ChartWatcher& watcher) { watcher.PageChanged(area); });
  }
}

// Also when objects have gone.
void ChartChange::SelectWanted() {
  const std::vector<int32_t> selection = fSelection.value_or(fDocument->fSelection);
  fDocument->Select(selection);
}

}  // namespace zv
