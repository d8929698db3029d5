#include "chart/editor/files/unsaved_pages.h"

#include <optional>
#include <string>

#include "chart/document/storage/page_stream.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "net/link/kept_work.h"

namespace zv {
namespace {

struct UnsavedPage {
  std::string page;
  ChosenDocument file;
};
KeptWork<UnsavedPage> gUnsaved;

}  // namespace

void KeepUnsavedPage(const ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  const bool isOfRecord = area.IsKeptElsewhere() && !area.IsForAllRecords();
  const bool isToBeStored = isOfRecord ? page.CanBeStored() : page.settings.asksToSave;
  if (!isToBeStored || !page.IsChanged()) return;
  gUnsaved.Keep({WritePage(page), area.file}, false);
  page.MarkSaved();
}

bool HasUnsavedPage() { return !gUnsaved.IsEmpty(); }

void BringUnsavedPages() { gUnsaved.BringToOpenDatabase(); }

bool TakeUnsavedPage(ChartArea& area) {
  const std::optional<UnsavedPage> kept = gUnsaved.TakeLatestOfOpenDatabase();
  if (!kept || LoadPage(kept->page, area.GetDocument()) != kPageIsSound) return false;
  if (!kept->file.path.IsEmpty()) TakePageFile(area, kept->file, false);
  area.GetDocument().MarkChanged();
  return true;
}

}  // namespace zv
