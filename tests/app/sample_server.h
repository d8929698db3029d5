// The sample database, served to one test, with numbered firms ("Firm 007") in place of its own.
#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "tests/support/server_process.h"
#include "tests/support/test_places.h"

namespace zv {

// The files that the text names lie beside it.
inline std::string PrepareSample() {
  const std::filesystem::path sample = TestSourceFolder() + "/sample";
  using enum std::filesystem::copy_options;
  for (const char* folder : {"data", "forms", "methods", "pictures", "web"})
    std::filesystem::copy(sample / folder, TestHomeFolder() + "/" + folder,
                          recursive | overwrite_existing);
  std::filesystem::copy(TestSourceFolder() + "/tests/support/firms", TestHomeFolder() + "/data",
                        recursive | overwrite_existing);
  std::stringstream text;
  text << std::ifstream(sample / "contacts.zvt").rdbuf();
  return text.str();
}

class SampleServer : public ServerProcess {
 public:
  explicit SampleServer(std::vector<std::string> options = {})
      : ServerProcess(PrepareSample(), std::move(options)) {}
};

}  // namespace zv
