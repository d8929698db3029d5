/*
 * Counts down the rules of a text file as requests come in, and reads the file again only when its
 * inode or modification time differs, because reading it starts the counts anew.
 */
#include "server/refusals.h"

#include <sys/stat.h>

#include <fstream>
#include <sstream>

namespace zv::server {

void Refusals::ReadChanges() {
  struct stat state {};
  stat(fFile.c_str(), &state);
  const timespec& written = state.st_mtim;
  if (state.st_ino == fNode && written.tv_sec == fWritten.tv_sec &&
      written.tv_nsec == fWritten.tv_nsec)
    return;
  fNode = state.st_ino;
  fWritten = written;
  fRules.clear();
  std::ifstream file(fFile);
  for (std::string line; std::getline(file, line);) {
    Rule rule{};
    std::istringstream words(line);
    if (words >> rule.request >> rule.error) {
      words >> rule.after;  // 0 when it isn't there
      if (int times; words >> times) rule.times = times;
      fRules.push_back(rule);
    }
  }
}

std::optional<Result> Refusals::ErrorFor(int16_t request) {
  if (fFile.empty()) return {};
  ReadChanges();
  for (Rule& rule : fRules) {
    if (rule.request != request) continue;
    // With "5 -1 2 1" two requests 5 pass, the third gets -1, and later ones pass again. A rule
    // that doesn't refuse leaves the request to the rules after it.
    if (rule.after > 0) {
      --rule.after;
    } else if (rule.times > 0) {
      --rule.times;
      return Result(rule.error);
    }
  }
  return {};
}

}  // namespace zv::server
