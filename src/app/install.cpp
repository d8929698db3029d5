/*
 * Connects the program's parts by running their install functions one after another, from the
 * toolbox at the bottom through data, language, shell and plug-ins to forms, reports, charts, web
 * and design. InstallProgram looks at no result, so a part that can't be installed has no way to
 * say so here. The keyboard services are the one thing handed over directly: a small table links
 * their selectors to a function that passes the call on to the design part.
 */
#include "app/install.h"

#include "chart/building/record_charts.h"
#include "chart/commands/chart_commands.h"
#include "chart/editor/chart_windows.h"
#include "chart/menus/page_menus.h"
#include "data/assets/icon_cache.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "design/common/design_drag.h"
#include "design/common/design_process.h"
#include "design/common/design_services.h"
#include "design/debugger/explorer/runtime_explorer.h"
#include "design/debugger/trace_window.h"
#include "design/explorer/explorer_window.h"
#include "design/formeditor/editor_windows.h"
#include "design/intl/keyboard_mapping_file.h"
#include "design/intl/unicode_dialog.h"
#include "design/methodeditor/editor_window.h"
#include "design/structure/arrangement.h"
#include "design/toolkit/toolkit_window.h"
#include "design/web_services/soap_wizard.h"
#include "design/wizard/default_forms.h"
#include "forms/grid/install_grids.h"
#include "forms/model/layout/form_reader.h"
#include "forms/model/runtime/control_kinds.h"
#include "forms/print/format_choice.h"
#include "forms/runtime/entry/entry_dialog.h"
#include "forms/runtime/list/subform_object.h"
#include "forms/runtime/userenv/order_by_editor.h"
#include "forms/runtime/userenv/record_choice.h"
#include "forms/runtime/userenv/user_environment.h"
#include "labels/label_printing.h"
#include "lang/commands/commands.h"
#include "lang/compiled/install_compiled.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/interpreter.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/structure_changes.h"
#include "lang/interp/scheduler/table_edit_access.h"
#include "lang/interp/values/string_list_reference.h"
#include "net/link/network_alert.h"
#include "net/tcp/tcp_entry.h"
#include "plugins/area_services.h"
#include "plugins/dialog_services.h"
#include "plugins/external_windows.h"
#include "plugins/host_answers.h"
#include "plugins/host_entry.h"
#include "plugins/plugin_scan.h"
#include "plugins/services/services.h"
#include "plugins/system_calls.h"
#include "report/builder/report_dialog.h"
#include "shell/install_shell.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/dialogs/tool_bars_dialog.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/core/grow_zone.h"
#include "toolbox/graphics/pictures/image_transfer.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/system/intl/intl_manager.h"
#include "toolbox/views/drag/data_drag.h"
#include "toolbox/views/frames/window_events.h"
#include "users/access/access_tests.h"
#include "users/backups/backup_page.h"
#include "users/login.h"
#include "web/server/web_server.h"
#include "web/soap/soap_server.h"
#include "xml/install_xml.h"

namespace zv {
namespace {

// Turns the arguments round: the service table wants the call block first, AnswerKeyboardCall
// wants the selector first. One function can serve the whole table because the selector tells it
// which service was asked for.
void AnswerKeyboard(HostCallBlock& call, int16_t selector) { AnswerKeyboardCall(selector, call); }

// Services that only rooms above the plug-in host can do.
constexpr HostService kKeyboardServices[] = {
    {kSaveKeyboardSettings, AnswerKeyboard},
    {kGetKeyboardSettings, AnswerKeyboard},
    {kDisposeKeyboardSettings, AnswerKeyboard},
};

}  // namespace

// In the order of the rooms: later ones may replace what earlier ones gave.
void InstallProgram() {
  // The toolbox comes first, with the grow zone at its head, so that its parts are in place before
  // data, language and windows are installed. A new call belongs after the ones whose answers it
  // is to replace; placed before them, its own answer would be the one that is replaced.
  InstallGrowZone();
  InstallSystemServices();
  InstallImageTransfer();
  InstallLanguages();
  InstallBridge();
  InstallWindows();
  InstallLooks();
  InstallDataDrags();
  InstallTextMenus();
  InstallToolBarsDialog();

  // Network and data stand before the language, whose commands and processes are installed further
  // down.
  InstallTcpComponent();
  InstallRequestLink();
  InstallPseudoResources();
  InstallTables();
  InstallRecords();
  InstallIconCache();

  // The language goes in from its tasks and scheduler up to the interpreter, compiled code and
  // commands; the shell and the plug-in host follow.
  InstallTaskUsers();
  InstallLanguageServices();
  InstallStringListReferences();
  InstallScheduler();
  InstallTableReload();
  InstallStructureChanges();
  InstallAccessTests();
  InstallInterpreter();
  InstallCompiledCode();
  InstallXml();
  InstallCommands();
  InstallShell();
  InstallDialogServices();
  InstallSystemCalls();
  InstallHostAnswers();
  InstallPlugins();
  InstallExternalWindows();
  InstallAreaServices();
  // The host can't name the keyboard functions itself, as they belong to the design part above it,
  // so they are registered from here, after the plug-in calls above. The table is a constant with
  // static storage, so it stays valid for the whole run even if the host keeps only a reference to
  // it.
  RegisterHostServices(kKeyboardServices);
  // What shows forms and records to the user starts here, followed by printing, labels, reports,
  // charts and the web.
  InstallLogin();
  InstallFormReader();
  InstallFormControls();
  InstallGrids();
  InstallDialogForms();
  InstallServices();
  InstallSubforms();
  InstallOrderByEditor();
  InstallRecordChoice();
  InstallUserEnvironment();
  InstallFormPrinting();
  InstallLabels();
  InstallQuickReports();
  InstallChartEditor();
  InstallChartBuilding();
  InstallPageMenus();
  InstallChartCommands();
  InstallWebServer();
  InstallBackupPages();
  InstallSoapServer();
  // The design environment is last, so it can replace answers of every part installed before it.
  InstallDesignProcess();
  InstallDesignDrags();
  InstallExplorer();
  InstallDesignServices();
  InstallArrangement();
  InstallFormEditor();
  InstallFormWizard();
  InstallToolKit();
  InstallUnicodeDialog();
  InstallMethodEditor();
  InstallDebugger();
  InstallRuntimeExplorer();
  InstallSoapWizard();
}

}  // namespace zv
