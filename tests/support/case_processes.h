#pragma once

#include <gtest/gtest.h>
#include <sys/types.h>

#include <cstdio>
#include <map>
#include <string>
#include <vector>

namespace zv {

// Cases set up the hosts, settings and resources that the whole program shares as they need them.
// So each gets a process of its own, also when the program is asked for many; several run at once.
// One that fails runs once more when the others are done: those that play the user may miss a
// moment while all processors are busy.
class CaseProcesses final : public testing::EmptyTestEventListener {
 public:
  void OnTestProgramStart(const testing::UnitTest& program) override;

 private:
  struct Case {
    std::string name;
    FILE* output;
  };

  void Start(const std::string& name);
  void AwaitOne();
  void RunAgain(const std::string& name);

  std::map<pid_t, Case> fRunning;
  bool fIsCase = false;  // this process runs one case, and starts no others
  std::vector<std::string> fFailed;
};

// What one case leaves there the others find; removed with the program. Empty: it runs one case
// only.
const std::string& FolderOfAllCases();

}  // namespace zv
