/*
 * Keeps a page's objects, size and selection, and swaps whole pages for undo and redo. Objects are
 * replaced by changed copies, so two states of a page can share what is the same in both, and
 * ShowDifference finds the rest by comparing pointers. fSelection and fIsSelected hold the same
 * ids and are filled together by SetSelection, which tells no watcher: its callers see to that.
 * After a swap the search place starts at 0 again, and KeepEditions merges the editions of the
 * page that left into the one that came.
 */
#include "chart/document/chart_document.h"

#include <algorithm>

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "toolbox/controls/menus/grid_menu.h"

namespace zv {

// Lies evenly around v = 0. A page 500 wide and 700 high gives top 700, left 2500, bottom -700 and
// right 4000: three widths by two heights.
DocRect UsualExtent(const PageFormat& size) {
  constexpr int32_t kFirstColumn = 5, kLastColumn = 8;
  return {size.height, kFirstColumn * size.width, -size.height, kLastColumn * size.width};
}

std::shared_ptr<ChartDocument> ChartDocument::Make() {
  // The constructor is private, so make_shared can't call it. A shared owner from the start is
  // what shared_from_this needs.
  return std::shared_ptr<ChartDocument>(new ChartDocument);
}

// The program's own, without white and black.
static std::array<Pattern, kChartPatterns> UsualPatterns() {
  constexpr Pattern kWhite{}, kBlack{{255, 255, 255, 255, 255, 255, 255, 255}};
  std::array<Pattern, kChartPatterns> patterns{};
  size_t count = 0;
  Pattern pattern;
  // Ends when the list is full or a number has no pattern; places left over stay equal to kWhite.
  for (int32_t number = 2; count < patterns.size() && GetMenuPattern(number, pattern); ++number)
    if (!(pattern == kWhite) && !(pattern == kBlack)) patterns[count++] = pattern;
  return patterns;
}

ChartDocument::ChartDocument() {
  // Worked out once, then copied into the settings of each new document.
  static const std::array<Pattern, kChartPatterns> patterns = UsualPatterns();
  settings.fillPatterns = settings.linePatterns = patterns;
  // The extent has to be set before the origin is read from it.
  fContents.size.extent = UsualExtent(fContents.size);
  settings.origin = {fContents.size.extent.top, fContents.size.extent.left};
}

ChartDocument::~ChartDocument() = default;

// --- What there is ---

std::optional<size_t> ChartDocument::FindIndex(int32_t id) const {
  const ChartObjectList& objects = fContents.objects;
  for (size_t n = 0; n < objects.size(); ++n) {
    // Starts at the last find and wraps round: with 5 objects and fFoundAt 3 the order is 3, 4, 0,
    // 1, 2. The remainder also keeps a place in range that was noted when the list was longer.
    const size_t index = (fFoundAt + n) % objects.size();
    if (objects[index]->id == id) return fFoundAt = index;
  }
  return {};
}

ChartObjectRef ChartDocument::Find(int32_t id, bool inGroups) const {
  if (const auto index = FindIndex(id)) return fContents.objects[*index];
  return inGroups ? FindObject(fContents.objects, id, true) : nullptr;
}

void ChartDocument::MarkSaved() {
  // IsChanged looks at both, so both have to be settled.
  fHasOwnChange = false;
  fSteps.MarkSaved();
}

// --- Selection ---

ChartObjectList ChartDocument::GetSelected() const {
  ChartObjectList selected;
  if (fSelection.empty()) return selected;
  std::ranges::copy_if(fContents.objects, std::back_inserter(selected),
                       [this](const auto& object) { return IsSelected(object->id); });
  return selected;
}

ChartObjectRef ChartDocument::GetSingleSelection() const {
  return fSelection.size() == 1 ? Find(fSelection[0], false) : nullptr;
}

// In the order of the page.
void ChartDocument::SetSelection(const std::vector<int32_t>& ids) {
  // Walking the page instead of `ids` gives the order and makes repeated ids count once.
  const std::unordered_set<int32_t> wanted(ids.begin(), ids.end());
  fSelection.clear();
  fIsSelected.clear();
  if (wanted.empty()) return;
  for (const ChartObjectRef& object : fContents.objects)
    if (!object->isHidden && wanted.contains(object->id)) fSelection.push_back(object->id);
  fIsSelected.insert(fSelection.begin(), fSelection.end());
}

void ChartDocument::Select(const std::vector<int32_t>& ids) {
  const std::vector<int32_t> before = fSelection;
  SetSelection(ids);
  if (before == fSelection) return;
  fDuplicateOffset.reset();
  fSteps.EndSeries();
  // Charts that are no longer selected lose their selected part. This comes after SetSelection,
  // since IsSelected has to answer for the new selection.
  for (const int32_t id : before)
    if (!IsSelected(id)) SelectChartPart(id, {});
  // An event that hasn't been taken yet isn't overwritten.
  if (fEvent == ChartEvent::kNone) fEvent = ChartEvent::kSelectionChanged;
  TellWatchers([](ChartWatcher& watcher) { watcher.SelectionChanged(); });
}

void ChartDocument::SelectAll() {
  std::vector<int32_t> all;
  for (const ChartObjectRef& object : fContents.objects) all.push_back(object->id);
  Select(all);
}

void ChartDocument::SelectChartPart(int32_t id, ChartPart part) {
  const auto index = FindIndex(id);
  const ChartRecord* chart = index ? fContents.objects[*index]->GetChart() : nullptr;
  if (!chart || chart->selected == part) return;
  // The object may also belong to a state kept for Undo, so a copy is changed and Refresh puts it
  // in place. No ChartChange is opened: picking a part is no step of undo.
  auto copy = std::make_shared<ChartObject>(*fContents.objects[*index]);
  copy->EditChart()->selected = part;
  Refresh({copy});
  TellWatchers([](ChartWatcher& watcher) { watcher.SelectionChanged(); });
}

// --- Others ---

void ChartDocument::Replace(PageContents contents, PageSettings newSettings, int32_t lastId) {
  // Watchers are told last, when selection and steps no longer refer to the former page.
  fOpen.reset();
  fContents = std::move(contents);
  settings = std::move(newSettings);
  fLastId = lastId;
  fFoundAt = 0;
  SetSelection({});
  fSteps.Clear();
  MarkSaved();
  TellReplaced();
}

void ChartDocument::TellReplaced() {
  TellWatchers([](ChartWatcher& watcher) {
    watcher.PageSizeChanged();
    watcher.SelectionChanged();
    watcher.PageReplaced();
  });
}

// Exchanges the page with another one. Names of editions stay with the document.
class ChartDocument::OtherPageStep final : public UndoStep {
 public:
  OtherPageStep(ChartDocument& document, const ChartDocument& other)
      : fDocument(document), fOther(other.fContents), fSettings(other.settings) {
    fSettings.publisher = document.settings.publisher;
  }

  // Serves undo and redo alike: each swap leaves the step holding the page that was shown before.
  Outcome Exchange() override {
    std::swap(fDocument.fContents, fOther);
    std::swap(fDocument.settings, fSettings);
    // Since the swap, fOther is the page that left. Its editions are copied, so that it keeps
    // their objects for when it comes back.
    std::vector<ChartPublication> names = fOther.publications;
    for (ChartPublication& edition : names) edition.objects.clear();  // they have gone
    fDocument.KeepEditions(names);
    fDocument.fFoundAt = 0;
    fDocument.SetSelection({});
    fDocument.TellReplaced();
    return kDone;
  }
  size_t GetSize() const override { return fOther.objects.size() * sizeof(ChartObject); }

 private:
  ChartDocument& fDocument;
  PageContents fOther;
  PageSettings fSettings;
};

void ChartDocument::ReplaceByCopy(const ChartDocument& other) {
  auto step = std::make_unique<OtherPageStep>(*this, other);
  fOpen.reset();
  // Undo can bring back either page, so the higher number stays: 40 here and 25 there give 41 as
  // the next id, used by neither.
  fLastId = std::max(fLastId, other.fLastId);
  // Does the replacing itself; the step is added when it is already done.
  step->Exchange();
  fSteps.Add(NameOfChartStep(ChartUndoKind::kOpen).View(), std::move(step));
}

void ChartDocument::Refresh(const std::vector<ChartObjectRef>& objects) {
  for (const ChartObjectRef& object : objects) {
    const auto index = FindIndex(object->id);
    if (!index) continue;
    // Old and new ink together, measured before the old object is overwritten, so that what it
    // covered is drawn again too.
    DocRect area = InkBounds(*fContents.objects[*index]);
    area.Include(InkBounds(*object));
    fContents.objects[*index] = object;
    TellWatchers([&](ChartWatcher& watcher) { watcher.PageChanged(area); });
  }
}

// --- Differences ---

// Around everything that isn't the same object at the same place of the stack.
void ChartDocument::ShowDifference(const PageContents& before) {
  const ChartObjectList &old = before.objects, &now = fContents.objects;
  if (!(before.size == fContents.size))
    return TellWatchers([](ChartWatcher& watcher) { watcher.PageSizeChanged(); });
  const size_t shorter = std::min(old.size(), now.size());
  // Trims what is the same at both ends: old A B C D and now A X C D give first 1 and last 2,
  // which leaves B and X. The limit of shorter - first stops the ends from overlapping; equal
  // lists leave nothing to draw.
  size_t first = 0, last = 0;  // the last ones count from the end
  while (first < shorter && old[first] == now[first]) ++first;
  while (last < shorter - first && old[old.size() - 1 - last] == now[now.size() - 1 - last]) ++last;

  std::optional<DocRect> area;
  const auto add = [&](const ChartObjectRef& object) {
    const DocRect ink = InkBounds(*object);
    if (area) area->Include(ink);
    area = area.value_or(ink);
  };
  // With equal lengths, objects that kept their place between the ends are passed over. Otherwise
  // places don't correspond, so all between the ends count, and the other list isn't read, where i
  // could be past its end.
  const bool isInOrder = old.size() == now.size();
  for (size_t i = first; i + last < old.size(); ++i)
    if (!isInOrder || old[i] != now[i]) add(old[i]);
  for (size_t i = first; i + last < now.size(); ++i)
    if (!isInOrder || old[i] != now[i]) add(now[i]);
  if (area) TellWatchers([&](ChartWatcher& watcher) { watcher.PageChanged(*area); });
}

// What the server has got isn't taken back with the page: the name stays here, where it can be
// given back.
void ChartDocument::KeepEditions(const std::vector<ChartPublication>& published) {
  // With A and B here, B stopped, and A and C in `published`, A and C remain. An edition that is
  // already here keeps its own entry.
  std::vector<ChartPublication>& now = fContents.publications;
  std::erase_if(now, [this](const auto& one) { return stoppedEditions.contains(one.name); });
  for (const ChartPublication& edition : published)
    if (std::ranges::find(now, edition.name, &ChartPublication::name) == now.end())
      now.push_back(edition);
}

void ChartDocument::Exchange(PageContents& other) {
  // From here on `other` is the page as it was, which both calls below expect.
  std::swap(fContents, other);
  KeepEditions(other.publications);
  fFoundAt = 0;
  ShowDifference(other);
}

}  // namespace zv
