// The whole program with the sample database, whose user has started the web server.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/net/tcp/scripted_server.h"
#include "tests/support/free_port.h"
#include "tests/support/test_files.h"

namespace zv {

class WebServerTest : public testing::Test {
 protected:
  // The sample, at a port of the test's own, and what else the text says.
  std::string Sample(std::string_view more = {}) const {
    return PrepareSample(fPort) + std::string(more);
  }

  std::string WebFolder() const { return TestHomeFolder() + "/web"; }

  // The user starts the web server, and looks whether it works.
  ClientRun Play(const ServerProcess& server, const std::function<void(pid_t)>& visit,
                 std::string_view before = {}, std::string_view after = {}) const {
    const std::string opened = TestHomeFolder() + "/opened";
    std::filesystem::remove(opened);
    setenv("ZV_VOLUMES", ("ContactsWeb=" + WebFolder()).c_str(), true);
    setenv("ZV_OPEN_LOG", opened.c_str(), true);
    const ClientRun run = RunClientWhile(
        server,
        std::string(before) + "wait \"Companies\"\nmenu 1703 6\ntree started.txt\n" +
            std::string(after) + "menu 1703 7\n",
        [&] { return std::filesystem::exists(opened); }, visit);
    EXPECT_EQ(ReadTestFile(opened), "http://localhost:" + std::to_string(fPort) + "/\n");
    EXPECT_NE(ReadScriptFile("started.txt").find("Stop Web Server"), std::string::npos);
    return run;
  }
  void Serve(const ServerProcess& server, const std::function<void(pid_t)>& visit) const {
    ExpectCleanRun(Play(server, visit));
  }

  uint16_t fPort = FreePort();
};

}  // namespace zv
