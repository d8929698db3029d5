// Services about one table, whose number stands in `shortArg1`, and what the sources of such
// services share.
#pragma once

#include <span>

#include "data/records/table_state.h"
#include "data/structure/table_definition.h"
#include "plugins/host_entry.h"
#include "zvservices.h"

namespace zv {

struct TableService {
  int16_t selector;
  void (*serve)(HostCallBlock& call, TableState& state);
  bool isForUsersOnly = true;
};
// What goes wrong in the language or with its records is the error of the call.
void RegisterTableServices(std::span<const TableService> services);

// Around work that methods can do too, when a service isn't registered by the above.
void BeginLanguageWork();
void EndLanguageWork(HostCallBlock& call);

// Whether the call asks for the tables and fields as the database shows them.
bool WantsShownStructure(const HostCallBlock& call);
// The n-th table as users see it; 0: none.
int16_t TableOfShown(int16_t table);
// Its n-th field, also where its fields have no titles; 0: none.
int16_t FieldOfShown(TableDefinition definition, int16_t field);
// And back. Without titles of its own, a table's fields keep their numbers.
struct ShownNumbers {
  int16_t table = 0, field = 0;  // 0: it isn't shown
};
ShownNumbers ShownNumbersOf(TableDefinition definition, int16_t field);

// The table of the call or, when that is 0, the subtable whose number stands in `handle`.
TableDefinition DefinitionOfCall(const HostCallBlock& call);

template <class T>
T* AtAddress(intptr_t address) {
  return reinterpret_cast<T*>(address);
}
inline Handle HandleOfCall(const HostCallBlock& call) { return AtAddress<char*>(call.handle); }
template <class Owned>
intptr_t GiveAway(Owned object) {
  return reinterpret_cast<intptr_t>(object.release());
}

}  // namespace zv
