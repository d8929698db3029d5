/*
 * Keeps pages that couldn't be stored as bytes in gUnsaved, together with the file they belonged
 * to, and loads the latest one into an area later. Keeping marks the page as saved; taking it back
 * marks it as changed, so it still has to be stored.
 */
#include "chart/editor/files/unsaved_pages.h"

#include <optional>
#include <string>

#include "chart/document/storage/page_stream.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "data/records/record_buffer.h"
#include "data/records/table_state.h"
#include "net/link/kept_work.h"

namespace zv {
namespace {

struct UnsavedPage {
  std::string page;
  ChosenDocument file;
};
KeptWork<UnsavedPage> gUnsaved;

// An area that loses the focus hands its page to the record, which isn't stored yet.
bool WaitsInRecord(const ChartArea& area) {
  // Field 0 means that the page belongs to no field, so no record can be holding it.
  const TableState* state = area.GetField() != 0 ? StateOfTable(area.GetTable()) : nullptr;
  return state && state->buffer && state->buffer->changed.test(size_t(area.GetField()));
}

}  // namespace

void KeepUnsavedPage(const ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  const bool isToBeStored = area.IsOfRecord() ? page.CanBeStored() : page.settings.asksToSave;
  // A page already handed to its record may no longer count as changed, so the record buffer is
  // asked too.
  if (!isToBeStored || !(page.IsChanged() || WaitsInRecord(area))) return;
  gUnsaved.Keep({WritePage(page), area.file}, false);
  page.MarkSaved();
}

bool HasUnsavedPage() { return !gUnsaved.IsEmpty(); }

void BringUnsavedPages() { gUnsaved.BringToOpenDatabase(); }

bool TakeUnsavedPage(ChartArea& area) {
  const std::optional<UnsavedPage> kept = gUnsaved.TakeLatestOfOpenDatabase();
  if (!kept || LoadPage(kept->page, area.GetDocument()) != kPageIsSound) return false;
  // A page that never had a file comes back without one.
  if (!kept->file.path.IsEmpty()) TakePageFile(area, kept->file, false);
  area.GetDocument().MarkChanged();
  return true;
}

}  // namespace zv
