/*
 * Starts the toolbox with test resources and language services for each test and stops it
 * afterwards, and converts text through the manager of a given dialect.
 */
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "tests/support/program_place.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

// The toolbox with its language services, in American English.
class IntlTest : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    MoveTestProgram();
    InstallLanguages();
    Start(kAmericanEnglish);
  }
  void TearDown() override { ToolboxShutdown(); }

  // Restarts the toolbox, since the dialect and the application's calls are given at the start.
  void Start(int32_t dialect, ZvHostCall application = nullptr) {
    ToolboxShutdown();
    ToolboxInit(application, dialect);
  }

  static std::string To(CharSet charSet, std::u16string_view text, int32_t dialect = 0) {
    // Three bytes for each UTF-16 unit are enough even for UTF-8. The result is then cut to what
    // was written.
    std::string bytes(3 * text.size(), 0);
    bytes.resize(GetIntlMgr(dialect)->FromUnicode(charSet, text, bytes).written);
    return bytes;
  }
  static std::u16string From(CharSet charSet, std::string_view bytes, int32_t dialect = 0) {
    // No byte yields more than one unit, so this size suffices.
    std::u16string text(bytes.size(), 0);
    text.resize(GetIntlMgr(dialect)->ToUnicode(charSet, bytes, text).written);
    return text;
  }
};

}  // namespace zv
