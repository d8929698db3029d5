// What the program does for plug-ins and for the toolbox, beside what the plug-in host knows
// itself: see zvservices.h.
#pragma once

namespace zv {

void InstallServices();

// By subject.
void InstallRecordServices();
void InstallStructureServices();
void InstallStructureListServices();
void InstallStructureBuildingServices();
void InstallFieldServices();
void InstallValueServices();
void InstallTextServices();
void InstallCodeServices();
void InstallProcessServices();
void InstallFormServices();
void InstallFormDescriptionServices();
void InstallPrintServices();
void InstallReportServices();
void InstallHookServices();
void InstallResourceServices();
void InstallProgramServices();
void InstallOtherServices();

}  // namespace zv
