/*
 * Keeps two lists of routines, for opening and for closing a database, and runs those entered
 * under a given step. Opening stops at the first routine that fails; closing goes through all in
 * its range. A step without routines counts as done.
 */
#include "net/link/database_steps.h"

#include <vector>

namespace zv {
namespace {

template <class Step, class Routine>
struct Entry {
  Step step;
  Routine* routine;
};
using OpenEntry = Entry<DatabaseOpenStep, bool()>;
using CloseEntry = Entry<DatabaseCloseStep, void(bool)>;

std::vector<OpenEntry>& OpenEntries() {
  static std::vector<OpenEntry> entries;
  return entries;
}

std::vector<CloseEntry>& CloseEntries() {
  static std::vector<CloseEntry> entries;
  return entries;
}

}  // namespace

void AtDatabaseOpen(DatabaseOpenStep step, bool (*open)()) {
  OpenEntries().push_back({step, open});
}

bool RunDatabaseOpenStep(DatabaseOpenStep step) {
  for (const OpenEntry& entry : OpenEntries()) {
    if (entry.step == step && !entry.routine()) return false;
  }
  return true;
}

void AtDatabaseClose(DatabaseCloseStep step, void (*close)(bool applicationEnds)) {
  CloseEntries().push_back({step, close});
}

void RunDatabaseCloseSteps(DatabaseCloseStep first, DatabaseCloseStep end, bool applicationEnds) {
  for (int step = first; step < end; ++step) {
    // The list is searched anew for each step, so the order of steps outranks the order of entry.
    for (const CloseEntry& entry : CloseEntries()) {
      if (entry.step == step) entry.routine(applicationEnds);
    }
  }
}

}  // namespace zv
