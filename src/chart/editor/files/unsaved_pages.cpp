#include "chart/editor/files/unsaved_pages.h"

#include <algorithm>
#include <string>
#include <vector>

#include "chart/document/storage/page_stream.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/page_files.h"
#include "net/link/server_session.h"

namespace zv {
namespace {

struct UnsavedPage {
  std::string database, page;
  ChosenDocument file;
};
std::vector<UnsavedPage> gUnsaved;

std::string OpenDatabase() {
  return std::string(gCurrentServer.name.View()) + '\r' +
         std::string(gCurrentServer.addressText.View());
}

}  // namespace

void KeepUnsavedPage(const ChartArea& area) {
  ChartDocument& page = area.GetDocument();
  if (area.IsKeptElsewhere() || !page.IsChanged() || !page.settings.asksToSave) return;
  gUnsaved.push_back({OpenDatabase(), WritePage(page), area.file});
  page.MarkSaved();
}

bool HasUnsavedPage() { return !gUnsaved.empty(); }

void BringUnsavedPages() {
  for (UnsavedPage& kept : gUnsaved) kept.database = OpenDatabase();
}

bool TakeUnsavedPage(ChartArea& area) {
  const std::string database = gUnsaved.empty() ? std::string() : OpenDatabase();
  const auto found =
      std::ranges::find(gUnsaved.rbegin(), gUnsaved.rend(), database, &UnsavedPage::database);
  if (found == gUnsaved.rend()) return false;
  const UnsavedPage kept = *found;
  gUnsaved.erase(std::next(found).base());
  if (LoadPage(kept.page, area.GetDocument()) != kPageIsSound) return false;
  if (!kept.file.path.IsEmpty()) TakePageFile(area, kept.file, false);
  area.GetDocument().MarkChanged();
  return true;
}

}  // namespace zv
