/*
 * Registers the services of all subjects by calling the installer of each group once; a new group
 * takes effect here only when its installer is added to the list.
 */
#include "plugins/services/services.h"

namespace zv {

void InstallServices() {
  InstallRecordServices();
  InstallStructureServices();
  InstallStructureListServices();
  InstallStructureBuildingServices();
  InstallFieldServices();
  InstallValueServices();
  InstallTextServices();
  InstallCodeServices();
  InstallProcessServices();
  InstallFormServices();
  InstallFormDescriptionServices();
  InstallPrintServices();
  InstallReportServices();
  InstallHookServices();
  InstallResourceServices();
  InstallProgramServices();
  InstallOtherServices();
}

}  // namespace zv
