#pragma once

// A fault for tests of clients: chosen requests are answered with an error, and nothing is done.

#include <sys/types.h>

#include <climits>
#include <cstdint>
#include <ctime>
#include <optional>
#include <string>
#include <vector>

#include "server/result.h"

namespace zv::server {

class Refusals {
 public:
  // Its lines say "REQUEST ERROR [AFTER [TIMES]]", by number. Whoever puts another one in its place
  // begins anew; without a file nothing is refused. "-REQUEST" fails when its work has begun, as
  // over a damaged file, whatever ERROR says.
  explicit Refusals(std::string file) : fFile(std::move(file)) {}

  // The error that the request gets now; none: it is served.
  std::optional<Result> ErrorFor(int16_t request);

 private:
  struct Rule {
    int request, error;
    int after = 0;        // so many are served first
    int times = INT_MAX;  // and so many refused then
  };
  void ReadChanges();

  const std::string fFile;  // empty: there will be none
  std::vector<Rule> fRules;
  ino_t fNode = 0;
  timespec fWritten{};
};

}  // namespace zv::server
