/*
 * Keeps what was said under each key in a single resource of the database, as alternating lines of
 * key and text. Comparisons read fBefore, while Store writes fNow, which starts as its copy.
 */
#include "tools/formcomp/said_before.h"

#include <sstream>

#include "net/protocol/resource_types.h"

namespace zv {

SaidBefore::SaidBefore(const ResFile& database) {
  const Resource* stored = database.Find(kSaidByTextType, 0);
  std::istringstream lines(stored ? stored->data : std::string());
  for (std::string key, said; std::getline(lines, key) && std::getline(lines, said);)
    fBefore[key] = said;
  fNow = fBefore;  // what has left the text may come back
}

bool SaidBefore::IsNew(const std::string& key, const std::string& now, const std::string& assumed) {
  Note(key, now);
  return now != Before(key).value_or(assumed);
}

std::optional<std::string> SaidBefore::Before(const std::string& key) const {
  const auto before = fBefore.find(key);
  return before == fBefore.end() ? std::nullopt : std::optional(before->second);
}

Resource SaidBefore::Store() const {
  std::string lines;
  // Neither part may contain a line break, or all later pairs would shift when they are read back.
  for (const auto& [key, said] : fNow) lines += key + '\n' + said + '\n';
  return {.type = kSaidByTextType, .id = 0, .data = lines};
}

}  // namespace zv
