/*
 * Makes the language's commands available by calling the installer of each group in turn. The
 * installers whose code is at hand only register handlers under command constants; the work and
 * the lookups wait until a method calls a command. A new group needs both its header above and its
 * call below: with the header alone the program still builds, but nothing registers the group's
 * commands.
 */
#include "lang/commands/commands.h"

#include "lang/commands/alert_commands.h"
#include "lang/commands/array_commands.h"
#include "lang/commands/backup_commands.h"
#include "lang/commands/base64_commands.h"
#include "lang/commands/blob_commands.h"
#include "lang/commands/channel_commands.h"
#include "lang/commands/child_commands.h"
#include "lang/commands/client_commands.h"
#include "lang/commands/clipboard_commands.h"
#include "lang/commands/crypto_commands.h"
#include "lang/commands/currency_commands.h"
#include "lang/commands/date_commands.h"
#include "lang/commands/dispatcher_actions.h"
#include "lang/commands/document_commands.h"
#include "lang/commands/dom_commands.h"
#include "lang/commands/entry_commands.h"
#include "lang/commands/file_commands.h"
#include "lang/commands/font_commands.h"
#include "lang/commands/form_commands.h"
#include "lang/commands/form_printing.h"
#include "lang/commands/formula_commands.h"
#include "lang/commands/handler_commands.h"
#include "lang/commands/index_commands.h"
#include "lang/commands/library_commands.h"
#include "lang/commands/list_box_commands.h"
#include "lang/commands/list_commands.h"
#include "lang/commands/menu_commands.h"
#include "lang/commands/message_commands.h"
#include "lang/commands/number_commands.h"
#include "lang/commands/object_commands.h"
#include "lang/commands/page_commands.h"
#include "lang/commands/parameter_commands.h"
#include "lang/commands/picture_commands.h"
#include "lang/commands/picture_documents.h"
#include "lang/commands/plugin_commands.h"
#include "lang/commands/print_commands.h"
#include "lang/commands/print_settings.h"
#include "lang/commands/process_commands.h"
#include "lang/commands/query_commands.h"
#include "lang/commands/record_navigation.h"
#include "lang/commands/reference_commands.h"
#include "lang/commands/relation_commands.h"
#include "lang/commands/remote_variable_commands.h"
#include "lang/commands/report_commands.h"
#include "lang/commands/resource_commands.h"
#include "lang/commands/sax_commands.h"
#include "lang/commands/screen_commands.h"
#include "lang/commands/selection_commands.h"
#include "lang/commands/set_commands.h"
#include "lang/commands/set_documents.h"
#include "lang/commands/soap_commands.h"
#include "lang/commands/sort_commands.h"
#include "lang/commands/sound_commands.h"
#include "lang/commands/state_queries.h"
#include "lang/commands/statistics_commands.h"
#include "lang/commands/structure_commands.h"
#include "lang/commands/subrecord_commands.h"
#include "lang/commands/system_commands.h"
#include "lang/commands/text_commands.h"
#include "lang/commands/title_commands.h"
#include "lang/commands/transaction_commands.h"
#include "lang/commands/typed_resources.h"
#include "lang/commands/user_commands.h"
#include "lang/commands/user_form_commands.h"
#include "lang/commands/variable_commands.h"
#include "lang/commands/web_commands.h"
#include "lang/commands/window_commands.h"
#include "lang/commands/xslt_commands.h"

namespace zv {

// Takes no argument and returns no result, so a caller is not told whether a group was registered.
void InstallCommands() {
  // This group is a mixture: truth values, conversions from text, form entry and tracing are
  // registered together.
  InstallDispatcherActions();
  InstallVariableCommands();
  InstallArrayCommands();
  InstallTextCommands();
  InstallStateQueries();
  InstallRecordNavigation();
  InstallTransactionCommands();
  InstallQueryCommands();
  InstallSortCommands();
  InstallPictureCommands();
  InstallPictureDocuments();
  InstallLibraryCommands();
  InstallResourceCommands();
  InstallTypedResources();
  InstallFontCommands();
  InstallSoundCommands();
  InstallPrintCommands();
  InstallPrintSettings();
  InstallReportCommands();
  InstallFormPrintingCommands();
  InstallUserFormCommands();
  // These commands are registered whether or not the crypto bundle is loaded. Each checks for it
  // when it is called and fails with a message if it is absent.
  InstallCryptoCommands();
  InstallBase64Commands();
  InstallDomCommands();
  InstallSaxCommands();
  InstallXsltCommands();
  InstallSoapCommands();
  InstallAlertCommands();
  InstallMessageCommands();
  InstallTitleCommands();
  // Only registers; gProgramEnvironment is first touched when one of the two commands runs, so it
  // has to exist by then.
  InstallChildCommands();
  InstallSystemCommands();
  InstallStructureCommands();
  InstallIndexCommands();
  InstallStatisticsCommands();
  InstallSubrecordCommands();
  InstallRelationCommands();
  InstallFileCommands();
  InstallBlobCommands();
  InstallDocumentCommands();
  // Not to be confused with InstallChannels from channel_io.h, which is a separate function and is
  // not called here.
  InstallChannelCommands();
  InstallObjectCommands();
  InstallListBoxCommands();
  InstallFormCommands();
  InstallPageCommands();
  InstallMenuCommands();
  InstallWindowCommands();
  InstallScreenCommands();
  InstallFormulaCommands();
  InstallSelectionCommands();
  InstallSetDocuments();
  InstallSetCommands();
  InstallReferenceCommands();
  // The command that empties the clipboard is not in this group; InstallDispatcherActions
  // registers it.
  InstallClipboardCommands();
  // Exchange rates are looked up at each conversion, so their resources need not be available yet.
  InstallCurrencyCommands();
  // The choice between the short and the long calendar is read at each calculation, not fixed
  // here. A later change of the setting therefore takes effect without installing again.
  InstallDateCommands();
  InstallNumberCommands();
  InstallWebCommands();
  InstallEntryCommands();
  InstallListCommands();
  InstallUserCommands();
  InstallParameterCommands();
  InstallPluginCommands();
  InstallProcessCommands();
  // Sends no request: the server is first asked when a command runs, so this call does not depend
  // on a connection.
  InstallClientCommands();
  InstallHandlerCommands();
  InstallRemoteVariableCommands();
  InstallBackupCommands();
}

}  // namespace zv
