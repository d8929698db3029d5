#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

// Whoever loads definitions of tables again, or changes them.
inline ProcessLock gStructureLock;
constexpr int32_t kStructureLockTicks = 1200;  // wait no longer than this

// Tells the server that this client is alive, when nothing has been exchanged for ten seconds, and
// takes over what others have changed in the tables. For the start of what may take long.
void PollServer();
void PollServerNow();  // however short the time since then

// The server has told of a change in the definitions of tables, or this program has made one: the
// next process that can takes it over.
void TablesHaveChanged();
bool AreTablesOld();

// Every exchange counts as a sign of life.
void NoteServerExchange();
uint32_t TicksSinceServerExchange();

}  // namespace zv
