/*
 * Serves the sample text after putting passwords, a third user and a group into it, and builds the
 * script lines that log a user in.
 */
#pragma once

#include <string>
#include <string_view>

#include "tests/app/sample_server.h"

namespace zv {

// The sample with passwords, and a group "Chiefs" that one of its designers isn't in.
class ServerWithChiefs : public ServerProcess {
 public:
  ServerWithChiefs() : ServerProcess(Sample()) {}

 private:
  // Static, because it runs to make the argument of the base class, before this object's own part
  // exists.
  static std::string Sample() {
    std::string text = PrepareSample();
    constexpr std::string_view kDesigner = "user 1 \"Designer\"",
                               kSecond = "user 2 \"Administrator\"";
    text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
    // The insertion ends in mid-line: whatever followed the name of user 2 now follows "design".
    return text.insert(text.find(kSecond) + kSecond.size(),
                       "\nuser 3 \"Ann\" password \"pear\"\ngroup \"Chiefs\" \"Designer\"\ndesign");
  }
};

inline std::string LogInAs(std::string_view user, std::string_view password) {
  return "wait \"Log In\"\nclick obj \"listpass\" \"" + std::string(user) +
         "\"\nclick obj \"password\"\ntype \"" + std::string(password) + "\"\nkey return\n";
}

}  // namespace zv
