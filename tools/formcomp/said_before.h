#pragma once

// What the text of a database said of its forms and methods when they were last taken into the
// database, which keeps it. Designers change some of that in the program, and it stays so until the
// text says something new.

#include <map>
#include <optional>
#include <string>

#include "platform/files/res_file.h"

namespace zv {

class SaidBefore {
 public:
  explicit SaidBefore(const ResFile& database);

  // Whether the text says something else `now`, which this notes. `assumed` is what it said where
  // nobody knows: it didn't have this, or the database is older.
  bool IsNew(const std::string& key, const std::string& now, const std::string& assumed = {});
  // What was noted then, by IsNew or Note.
  std::optional<std::string> Before(const std::string& key) const;
  void Note(const std::string& key, const std::string& now) { fNow[key] = now; }

  // For the next time.
  Resource Store() const;

 private:
  std::map<std::string, std::string> fBefore, fNow;  // without line ends
};

}  // namespace zv
