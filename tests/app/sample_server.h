// The sample database, served to one test.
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
  std::filesystem::copy(
      sample / "data", TestHomeFolder() + "/data",
      std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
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
