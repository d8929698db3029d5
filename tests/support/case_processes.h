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

  std::map<pid_t, Case> fRunning;
  std::vector<std::string> fFailed;
};

}  // namespace zv
