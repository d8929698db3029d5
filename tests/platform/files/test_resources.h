// A resource file of a test's own, in front of all others while it lives.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <string>

#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/res_file.h"
#include "platform/files/resources.h"
#include "tests/support/test_places.h"

namespace zv {

// Opening the file makes it the current one, so its resources are found before those of files
// opened earlier. It can't be copied, since two objects would close the same number.
class TestResources {
 public:
  TestResources() {
    const std::string path = TestHomeFolder() + "/test.rsrc";
    std::string bytes;
    // Even an empty resource file needs a map; zero bytes would be refused.
    EXPECT_EQ(WriteResFile(ResFile{}, bytes), 0);
    std::ofstream(path, std::ios::binary) << bytes;
    FSRef file;
    HFSUniStr255 fork;
    FSGetDataForkName(&fork);
    EXPECT_EQ(FSPathMakeRef(path, &file), 0);
    EXPECT_EQ(FSOpenResourceFile(file, fork, kPermReadWrite, &fFile), 0);
  }
  ~TestResources() { CloseResFile(fFile); }
  TestResources(const TestResources&) = delete;
  TestResources& operator=(const TestResources&) = delete;

  // Adds to whichever file is current, so call it while this object's file is. The file takes the
  // handle over.
  static void Add(ResType type, int16_t id, std::string_view data) {
    const Handle handle = NewHandle(static_cast<Size>(data.size()));
    std::copy(data.begin(), data.end(), *handle);
    AddResource(handle, type, id, ""_p);
  }

 private:
  int16_t fFile = 0;
};

}  // namespace zv
