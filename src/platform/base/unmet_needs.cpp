/*
 * Remembers each line in a set for the whole run and writes it the first time only, opening and
 * closing the log for it, so nothing waits in a buffer if the program ends abruptly.
 */
#include "platform/base/unmet_needs.h"

#include <cstdlib>
#include <fstream>
#include <set>
#include <string>

namespace zv {

void NoteUnmetNeed(std::string_view kind, std::string_view name) {
  static const char* const log = std::getenv("ZV_UNMET_LOG");
  static std::set<std::string> noted;
  if (!log) return;
  const auto [line, isNew] = noted.insert(std::string(kind) + ' ' + std::string(name));
  if (isNew) std::ofstream(log, std::ios::app) << *line << '\n';
}

void NoteUnmetNeed(std::string_view kind, int32_t number) {
  NoteUnmetNeed(kind, std::to_string(number));
}

}  // namespace zv
