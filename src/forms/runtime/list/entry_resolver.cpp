/*
 * Turns a name and an optional row into a rectangle on the screen. The form's own object of that
 * name comes first, then parts inside the objects of the current chain, then the navigator's
 * buttons. These searches work in window coordinates, and the result is shifted to global ones
 * once, at the end.
 */
#include "forms/runtime/list/entry_resolver.h"

#include <charconv>

#include "forms/model/records/form_lookup.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/list/list_context.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// By its number, or by the text that the object has shown in it.
int32_t FindListRow(const VFormListContext& list, const VFormObject& object, std::string_view row) {
  // The whole text must be a number: "12" gives row 11, while "12a" is searched for as text. "0"
  // gives -1, and so does a number too large for int32_t, because from_chars then leaves the 0 in
  // place; the caller refuses both.
  int32_t number = 0;
  if (std::from_chars(row.data(), row.data() + row.size(), number).ptr == row.data() + row.size())
    return number - 1;
  // Text is compared only with cached values of rows that show; a number may also name a row
  // scrolled out of view.
  const auto visible = list.GetVisibleRows(list.GetRowsAreaRect(), list.CountRecords());
  for (int32_t shown = visible.first; shown < visible.first + visible.count; ++shown) {
    const VCVCache::Entry* cached = object.GetValueCache().Fetch(shown);
    if (cached && ValueText(cached->value) == row) return shown;
  }
  return kNoRow;
}

bool FindInWindow(VFormObject& object, std::string_view row, Rect& bounds) {
  bounds = object.GetWindowRect();
  // Without a row the whole object is meant. Otherwise the object's own rows go before those of a
  // list.
  if (row.empty() || object.FindRow(row, bounds)) return true;
  EntryList* shown = ListOfSubform(&object);
  if (!shown) shown = ListOfForm(object.GetContext());
  const auto* list = static_cast<VFormListContext*>(shown);
  const int32_t found = list ? FindListRow(*list, object, row) : kNoRow;
  if (found < 0) return false;
  // The object keeps its left and right edges and takes its height from the row. A row that
  // doesn't show has an empty band, so the search fails.
  const Rect band = list->GetRowBounds(found);
  bounds.top = band.top;
  bounds.bottom = band.bottom;
  return !EmptyRect(&band);
}

bool FindPartInWindow(saisierec& entry, std::string_view name, std::string_view row, Rect& bounds) {
  for (FormObjectRecord& record : entry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record); object && object->FindPart(name, row, bounds))
      return true;
  }
  return false;
}

// The palette's buttons answer to the names that a form's own usually have.
bool FindInNavigator(const saisierec& entry, std::string_view name, Rect& bounds) {
  const StandardAction action = name == "bOK"       ? kAcceptAction
                                : name == "bCancel" ? kCancelAction
                                                    : kNoAction;
  return action != kNoAction && entry.navigator && entry.navigator->FindButton(action, bounds);
}

}  // namespace

bool FindObjectOfFrontEntry(std::string_view name, std::string_view row, Rect* global) {
  const WindowRef window = GetFrontDocumentWindow();
  saisierec* entry = EntryOfWindow(window);
  if (!entry || !entry->GetForm()) return false;
  // Lives until the return, so that the searches below run for the window's process.
  const ATaskSwitcher worksForIt(GetProcessOfWindow(window));
  VFormObject* object = ObjectOf(FormFindObjectByName(*entry->GetForm(), name));
  // Once an object has the name, a row it can't find ends the search; parts and navigator aren't
  // tried.
  const bool isFound = object ? FindInWindow(*object, row, *global)
                              : FindPartInWindow(*entry, name, row, *global) ||
                                    FindInNavigator(*entry, name, *global);
  // `*global` may already be overwritten here, so callers must not use it after false.
  if (!isFound) return false;
  const Rect content = GetWindowGlobalBounds(window);
  OffsetRect(global, content.left, content.top);
  return true;
}

// The first window that yields names wins, as `names` is then no longer empty. Unlike the search
// for parts, this walks all parts of the form, not just the current chain.
std::string NamesInFrontEntry() {
  std::string names;
  // A palette may lie in front of it.
  for (const WindowRef window : {GetFrontVisibleWindow(), GetFrontDocumentWindow()}) {
    for (saisierec* entry : OpenEntries()) {
      if (!names.empty() || entry->GetEntryWindow() != window || !entry->GetForm()) continue;
      for (const FormPart& part : entry->GetForm()->parts) {
        for (const auto& record : part) names += " \"" + std::string(record->name.View()) + '"';
      }
    }
  }
  return names;
}

}  // namespace zv
