/*
 * Gives plug-in services about one table a common entry, and translates between the real numbers
 * of tables and fields and their places in the title lists. RegisterTableServices stores each
 * handler under its selector and registers ServeTable for it. ServeTable later looks the handler
 * up by that selector and runs it between BeginLanguageWork and EndLanguageWork, which clear the
 * shared error state and then turn what is left there into the error of the call.
 */
#include "plugins/services/table_service.h"

#include <algorithm>
#include <array>

#include "data/records/current_record.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "net/link/keep_alive.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

// Indexed by selector with no check of bounds, so a selector must lie between 0 and
// kLastHostSelector.
std::array<decltype(TableService::serve), kLastHostSelector + 1> gTableServices{};

void ServeTable(HostCallBlock& call, int16_t selector) {
  PollServer();
  TableState* state = StateOfTable(call.shortArg1);
  if (!state) {
    call.error = kZvNoSuchTable;
    return;
  }
  BeginLanguageWork();
  gTableServices[selector](call, *state);
  EndLanguageWork(call);
}

}  // namespace

void RegisterTableServices(std::span<const TableService> services) {
  for (const TableService& service : services) {
    gTableServices[service.selector] = service.serve;
    RegisterHostServices({{{service.selector, ServeTable, service.isForUsersOnly}}});
  }
}

void BeginLanguageWork() {
  PendingRuntimeError() = DatabaseErrorValue() = 0;
  RecordAbortFlag() = false;
}

// An error that the user has seen and let pass is one all the same.
void EndLanguageWork(HostCallBlock& call) {
  // An error that the handler set itself wins. After it come the database error, the runtime error
  // and, for an abort with neither, the error of the last request.
  if (call.error != 0) return;
  call.error = DatabaseErrorValue() != 0 ? DatabaseErrorValue() : PendingRuntimeError();
  if (call.error == 0 && RecordAbortFlag()) call.error = GetLastRequestError();
}

bool WantsShownStructure(const HostCallBlock& call) {
  return call.long4 == kZvShownStructure && !GetTitleLists().empty();
}

int16_t TableOfShown(int16_t table) {
  const auto& titles = GetTitleLists();
  // With titles of fields alone, tables keep their numbers.
  if (titles.empty() && FindTitleList(GetTable(table), TitleSet::kOrdinary)) return table;
  const bool exists = table >= 1 && table <= std::ssize(titles);
  // Titles for tables 3 and 1, in that order, make shown table 1 the real table 3.
  return exists ? int16_t{titles[table - 1]->table->number} : int16_t{0};
}

int16_t FieldOfShown(TableDefinition definition, int16_t field) {
  const TitleList* titles = FindTitleList(definition, TitleSet::kOrdinary);
  if (!titles || !titles->hasFieldTitles) return definition.HasField(field) ? field : int16_t{0};
  return field >= 1 && field <= std::ssize(titles->fields) ? titles->fields[field - 1].field
                                                           : int16_t{0};
}

ShownNumbers ShownNumbersOf(TableDefinition definition, int16_t field) {
  const int32_t index = definition ? FindTitleListIndex(definition, TitleSet::kOrdinary) : -1;
  if (index < 0) return {};
  const TitleList& titles = *GetTitleLists()[index];
  const auto table = static_cast<int16_t>(index + 1);
  if (!titles.hasFieldTitles) return {table, field};
  // Titles for fields 5, 2 and 7 turn field 2 into 2 and field 7 into 3. A field without a title
  // gives 0, but its table keeps its shown number.
  const auto found = std::ranges::find(titles.fields, field, &FieldTitle::field);
  return {table, found == titles.fields.end()
                     ? int16_t{0}
                     : static_cast<int16_t>(found - titles.fields.begin() + 1)};
}

TableDefinition DefinitionOfCall(const HostCallBlock& call) {
  return call.shortArg1 == 0 ? FindDefinitionOfResource(static_cast<int16_t>(call.handle))
                             : GetTable(call.shortArg1);
}

}  // namespace zv
