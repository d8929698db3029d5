// The sample database, served to one test, with numbered firms ("Firm 007") in place of its own.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdio>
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
  std::string prepared = text.str();
  const std::string designer = "\nuser 1 \"Designer\"";  // scripts press places in his main window
  const size_t place = prepared.find(designer);
  EXPECT_NE(place, prepared.npos);
  return prepared.insert(place + designer.size(), " window 24 72 740 498");
}

// The same, whose user starts the web server at this port: its own may be taken on this machine.
inline std::string PrepareSample(uint16_t webPort) {
  std::string text = PrepareSample();
  char port[9];
  std::snprintf(port, sizeof port, "%08X", webPort);
  const size_t place = text.find("00001F90");
  EXPECT_NE(place, text.npos);
  return text.replace(place, 8, port);
}

class SampleServer : public ServerProcess {
 public:
  explicit SampleServer(std::vector<std::string> options = {})
      : ServerProcess(PrepareSample(), std::move(options)) {}
};

}  // namespace zv
