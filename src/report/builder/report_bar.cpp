/*
 * Loads the designer's tool bars into a dock and shows or hides them by number.
 */
#include "report/builder/report_bar.h"

#include "report/builder/builder_commands.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace zv {

ReportBars::ReportBars(VBarDock& dock) : fDock(dock) {
  fShown.fill(true);
  if (VMacResFile* file = VEngine::GetHostResFile()) dock.LoadToolBars(*file, kReportBars);
}

VToolBar* ReportBars::BarOf(int32_t bar) const { return fDock.FindToolBar(kReportBars + bar); }

bool ReportBars::IsBarVisible(int32_t bar) const {
  return BarOf(bar) ? BarOf(bar)->IsInUse() : fShown[static_cast<size_t>(bar)];
}

void ReportBars::ShowBar(int32_t bar, bool shows) {
  // Kept even for a bar that the dock lacks, so IsBarVisible can answer for it. The number must be
  // below kQRBars.
  fShown[static_cast<size_t>(bar)] = shows;
  if (BarOf(bar)) fDock.ShowToolBar(*BarOf(bar), shows);
}

}  // namespace zv
