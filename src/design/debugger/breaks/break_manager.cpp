/*
 * Keeps all break points and catches, decides at a line whether to stop, and stores both lists in
 * the user's preferences. Changes raise fChanges, by which the lists on screen and SaveIfChanged
 * notice them. fLines is a sorted index of the lines with break points and rules out most lines
 * quickly. fMoved translates the lines of code that still runs into those of the changed method.
 * Load sets the user for whom lists are read and written, so it belongs before any saving.
 */
#include "design/debugger/breaks/break_manager.h"

#include <algorithm>

#include "design/debugger/breaks/followed_lines.h"
#include "lang/interp/run/line_watch.h"
#include "lang/tokens/method_line.h"
#include "toolbox/core/preferences.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

uint32_t KeyOf(int16_t codeId, int32_t line) {
  return static_cast<uint32_t>(static_cast<uint16_t>(codeId)) << 16 | static_cast<uint16_t>(line);
}

template <class List>
auto FindById(const List& list, int32_t id) {
  const auto found = std::ranges::find_if(list, [id](const auto& each) { return each->id == id; });
  return found != list.end() ? found->get() : nullptr;
}

template <class List>
bool RemoveById(List& list, int32_t id) {
  return std::erase_if(list, [id](const auto& each) { return each->id == id; }) > 0;
}

}  // namespace

ABreakManager& BreakManager() {
  static auto* manager = new ABreakManager;  // outlives all exits
  return *manager;
}

int16_t GetBreakPointIcon(int32_t id) {
  constexpr int16_t kStored = 851, kDisabled = 878, kPassing = 879;
  const ABreakDesc* point = BreakManager().FindBreakPoint(id);
  if (!point) return 0;
  // Disabled goes before passing: a disabled one that passes shows the disabled icon.
  return point->isDisabled ? kDisabled : point->onlyIn ? kPassing : kStored;
}

void ABreakManager::NoteChange() {
  // Only compared for being equal or not. Code that changes an entry directly must call NoteChange
  // itself, or the change is neither shown nor saved.
  ++fChanges;
  NoteLines();
  RelinkLines();
}

void ABreakManager::NoteLines() {
  fLines.clear();
  for (const auto& point : fBreaks) fLines.push_back(KeyOf(point->CodeId(), point->line));
  // MarkOfLine searches by halves and needs the order.
  std::ranges::sort(fLines);
}

bool ABreakManager::Insert(std::unique_ptr<ABreakDesc> added) {
  if (!added->code->Resolve() || added->line < 1) return false;
  // A line holds one break point, be it stored or passing.
  const bool isTaken = std::ranges::any_of(fBreaks, [&](const auto& point) {
    return point->line == added->line && point->CodeId() == added->CodeId();
  });
  if (isTaken) return false;
  FollowWithoutDesign();  // those that are there
  // Given only once nothing can be refused any more, so after success fLastId is the new point's
  // id, which the callers return.
  added->id = ++fLastId;
  fBreaks.push_back(std::move(added));
  NoteChange();
  FollowWithoutDesign();  // from now on this one, too
  return true;
}

int32_t ABreakManager::AddBreakPoint(const ACodeDesc& code, int16_t line, bool isStored) {
  if (!isStored) {
    const std::vector<const MethodCode*> loaded = LoadedCode(code.Id());
    return loaded.empty() ? 0 : AddPassingBreakPoint(code, *loaded.back(), line);
  }
  return Insert(std::make_unique<ABreakDesc>(code.Clone(), line)) ? fLastId : 0;
}

int32_t ABreakManager::AddPassingBreakPoint(const ACodeDesc& code, const MethodCode& loaded,
                                            int16_t line) {
  auto added = std::make_unique<ABreakDesc>(code.Clone(), line);
  // Compared by address only. ForgetCode must be called when that code goes, or the point would
  // refer to memory that is no longer it.
  added->onlyIn = &loaded;
  return Insert(std::move(added)) ? fLastId : 0;
}

void ABreakManager::RemoveBreakPoint(int32_t id) {
  // An unknown id counts as no change, so nothing is redrawn or saved for it.
  if (RemoveById(fBreaks, id)) NoteChange();
}

void ABreakManager::ToggleBreakPoint(int32_t id) {
  ABreakDesc* point = FindBreakPoint(id);
  if (!point) return;
  point->isDisabled = !point->isDisabled;
  NoteChange();
}

void ABreakManager::RemoveAllBreakPoints() {
  fBreaks.clear();
  NoteChange();
}

ABreakDesc* ABreakManager::FindBreakPoint(int32_t id) const { return FindById(fBreaks, id); }

std::vector<int32_t> ABreakManager::GetMethodBreakMarks(int16_t codeId) const {
  std::vector<int32_t> marks;
  for (const auto& point : fBreaks) {
    if (point->CodeId() != codeId || point->onlyIn) continue;
    if (std::ssize(marks) < point->line) marks.resize(point->line);
    marks[point->line - 1] = point->id;
  }
  return marks;
}

int32_t ABreakManager::StoredLine(const MethodCode& code, int32_t line) const {
  const auto moved = fMoved.find(&code);
  // Code without a table still has the lines of the stored method. With a table, 0 means that the
  // line is gone or outside it.
  if (moved == fMoved.end()) return line;
  const std::vector<int16_t>& lines = moved->second;
  return line >= 1 && line <= std::ssize(lines) ? lines[line - 1] : 0;
}

int32_t ABreakManager::MarkOfLine(const MethodCode& code, int32_t line) const {
  // The quick ways out come first; the list itself is searched only when the index has the line.
  if (fLines.empty()) return 0;
  if (!fMoved.empty()) line = StoredLine(code, line);
  if (line < 1 || !std::ranges::binary_search(fLines, KeyOf(code.id, line))) return 0;
  for (const auto& point : fBreaks) {
    const bool isHere = point->line == line && point->CodeId() == code.id;
    // A passing point counts only in the very code it is tied to, not in another loaded copy of
    // the same method.
    if (isHere && (!point->onlyIn || point->onlyIn == &code)) return point->id;
  }
  return 0;
}

void ABreakManager::MoveBreakPoints(int16_t codeId, std::span<const int16_t> lines,
                                    const std::function<bool(const MethodCode&)>& isNew) {
  const auto placeOf = [lines](int32_t line) -> int16_t {
    return line >= 1 && line <= std::ssize(lines) ? lines[line - 1] : int16_t{0};
  };
  // What runs on keeps its marks.
  for (const MethodCode* code : LoadedCode(codeId)) {
    if (isNew(*code)) continue;
    std::vector<int16_t>& moved = fMoved[code];
    // A filled table is never empty, as it has one entry more than the code has lines. So empty
    // means that this code is moved for the first time.
    if (moved.empty()) {
      for (int32_t line = 1; line <= std::ssize(code->lines) + 1; ++line)
        moved.push_back(placeOf(line));
    } else {
      for (int16_t& line : moved) line = placeOf(line);
    }
  }
  for (const auto& point : fBreaks)
    if (point->CodeId() == codeId) point->line = placeOf(point->line);
  std::erase_if(fBreaks, [](const auto& point) { return point->line == 0; });
  NoteChange();
}

int32_t ABreakManager::AddCatch(std::unique_ptr<ACatchDesc> added) {
  if (!added) return 0;
  added->id = ++fLastId;
  fCatches.push_back(std::move(added));
  NoteChange();
  return fLastId;
}

void ABreakManager::ReplaceCatch(int32_t id, std::unique_ptr<ACatchDesc> other) {
  const auto found =
      std::ranges::find_if(fCatches, [id](const auto& each) { return each->id == id; });
  if (found == fCatches.end() || !other) return;
  // Must come before the assignment, which can release the old catch. The new one takes its place
  // in the list, so the order in which FindStop asks stays the same.
  other->TakeSettingsOf(**found);
  *found = std::move(other);
  NoteChange();
}

void ABreakManager::RemoveCatch(int32_t id) {
  if (RemoveById(fCatches, id)) NoteChange();
}

void ABreakManager::ToggleCatch(int32_t id) {
  ACatchDesc* caught = FindCatch(id);
  if (!caught) return;
  caught->isDisabled = !caught->isDisabled;
  NoteChange();
}

void ABreakManager::RemoveAllCatches() {
  fCatches.clear();
  NoteChange();
}

ACatchDesc* ABreakManager::FindCatch(int32_t id) const { return FindById(fCatches, id); }

void ABreakManager::Reset() {
  fBreaks.clear();
  fCatches.clear();
  fMoved.clear();
  for (StoredList* list : {&fStoredBreaks, &fStoredCatches}) {
    list->bytes.clear();
    // Nothing is left to read, so ReadMissing won't bring back what was just cleared.
    list->isRead = true;
  }
  NoteChange();
  // An emptied state counts as saved; otherwise it would be written over the user's stored lists.
  fSavedChanges = fChanges;
}

void ABreakManager::Read(StoredList& list, VStreamableObject& content) const {
  const int32_t unread = CountUnreadPreferences();
  const OwnedHandle stored = ReadPrefResourceHandle(list.type, fUser, kStructurePreferences);
  // Null alone doesn't tell whether nothing is stored or reading failed. If the number of unread
  // preferences has changed, it failed, and the list stays marked as missing.
  list.isRead = CountUnreadPreferences() == unread;
  if (!stored) return;
  list.bytes.assign(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
  content.LoadFromHandleVIT(stored.get());
}

void ABreakManager::Load() {
  Reset();
  fUser = GetCurrentUserId();
  // Reset has marked both as read, so this has to follow it, and fUser must be set before the
  // reading.
  fStoredBreaks.isRead = fStoredCatches.isRead = false;
  ReadMissing();
  fSavedChanges = fChanges;
}

// What is stored joins what the user has made since. False: it still can't be read, and must stay.
bool ABreakManager::ReadMissing() {
  if (fStoredBreaks.isRead && fStoredCatches.isRead) return true;
  BreakList breaks;
  CatchList catches;
  ABreakDescArray storedBreaks(breaks);
  ACatchDescArray storedCatches(catches);
  // A list already read is not read again, which would add its catches a second time.
  if (!fStoredBreaks.isRead) Read(fStoredBreaks, storedBreaks);
  if (!fStoredCatches.isRead) Read(fStoredCatches, storedCatches);
  for (const auto& point : breaks) {
    // Where the user has set a point on the same line in the meantime, that one stays and the
    // stored one is dropped.
    const bool isTaken = std::ranges::any_of(fBreaks, [&](const auto& other) {
      return other->line == point->line && other->CodeId() == point->CodeId();
    });
    if (isTaken) continue;
    point->id = ++fLastId;
    fBreaks.push_back(point);
  }
  for (const auto& caught : catches) {
    caught->id = ++fLastId;
    fCatches.push_back(caught);
  }
  NoteChange();
  return fStoredBreaks.isRead && fStoredCatches.isRead;
}

bool ABreakManager::Store(StoredList& list, const VStreamableObject& content) const {
  OwnedHandle saved;
  if (content.SaveToHandleVIT(saved) != 0 || !saved) return false;
  std::string bytes(*saved, static_cast<size_t>(GetHandleSize(saved.get())));
  // Nothing is written when the bytes equal those last read or written. They are renewed only
  // after a successful write, so a failed one is tried again.
  if (bytes == list.bytes) return true;
  if (WritePrefResourceHandle(list.type, fUser, saved.get(), kStructurePreferences) != 0)
    return false;
  list.bytes = std::move(bytes);
  return true;
}

void ABreakManager::SaveIfChanged(bool triesAgain) {
  // After a failed attempt nothing is tried until something changes or the caller asks for it with
  // `triesAgain`.
  if (fSavedChanges == fChanges || (fTriedChanges == fChanges && !triesAgain)) return;
  const bool isWhole = ReadMissing();
  // Taken after ReadMissing, which may itself raise fChanges. Taken earlier, the number would be
  // behind, and the next call would save again.
  const uint32_t changes = fTriedChanges = fChanges;
  // Saving now would overwrite stored entries that could not be read yet.
  if (!isWhole) return;
  // Kept in a variable so that the catches are stored even if the break points fail. Only when
  // both succeed does the state count as saved.
  const bool areBreaksStored = Store(fStoredBreaks, ABreakDescArray(fBreaks));
  if (Store(fStoredCatches, ACatchDescArray(fCatches)) && areBreaksStored) fSavedChanges = changes;
}

bool ABreakManager::ConcernsLine(const MethodCode& code, int32_t line) const {
  // Says only that the line is worth a look: no condition is worked out here, and even a disabled
  // break point counts.
  if (MarkOfLine(code, line) != 0) return true;
  if (fCatches.empty() || line > std::ssize(code.lines)) return false;
  return std::ranges::any_of(fCatches, [&](const auto& caught) {
    return !caught->isDisabled && caught->ConcernsLine(code.lines[line - 1].get());
  });
}

bool ABreakManager::AnyOfAllLines() const {
  return std::ranges::any_of(fCatches, [](const auto& caught) {
    return !caught->isDisabled && caught->GetKindTag() == "Expr"_4;
  });
}

// The last reason counts when there are several.
std::shared_ptr<ATraceDesc> ABreakManager::FindStop(MethodFrame& frame, int32_t line) {
  const MethodCode& code = *frame.code;
  std::shared_ptr<ATraceDesc> found;
  if (!fCatches.empty() && line <= std::ssize(code.lines)) {
    const Handle tokens = code.lines[line - 1].get();
    // Goes from the last catch to the first and ends at the first that stops. DecidesToStop is
    // asked only once the cheaper tests have passed.
    for (size_t i = fCatches.size(); i > 0 && !found; --i) {
      // With three catches, if asking the third removes two, one is left: i = 2 is passed over and
      // i = 1 is still asked.
      if (i > fCatches.size()) continue;  // while the last one was asked, others went
      // Holds the catch while it is asked, as it may be removed from the list meanwhile.
      const std::shared_ptr<ACatchDesc> each = fCatches[i - 1];
      if (!each->isDisabled && each->ConcernsLine(tokens) && each->Matches(frame) &&
          each->DecidesToStop(frame))
        found = each;
    }
  }
  // Looked up only after the catches were asked, since they may have changed the list. The id
  // comes from fBreaks as it is now, so the search below finds it.
  if (const int32_t mark = MarkOfLine(code, line)) {
    const auto point =
        std::ranges::find_if(fBreaks, [mark](const auto& each) { return each->id == mark; });
    const std::shared_ptr<ABreakDesc> here = *point;
    // Asked even if a catch has matched already, and then it takes the catch's place as the
    // reason.
    if (here->DecidesToStop(frame)) found = here;
  }
  return found;
}

void ABreakManager::ForgetCode(const MethodCode& code) {
  // New code could later get the same address and would then be given the old line table.
  fMoved.erase(&code);
  const auto goes = [&code](const auto& point) { return point->onlyIn == &code; };
  // Stored points remain, and without passing ones the index is still right.
  if (std::erase_if(fBreaks, goes) == 0) return;
  ++fChanges;
  NoteLines();
}

}  // namespace zv
