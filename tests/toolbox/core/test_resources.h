#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "tests/support/test_places.h"

namespace zv {

// The program's resources, and in front of them an empty file that takes those of a test.
inline void OpenTestResources() {
  ASSERT_NE(OpenProgramResources(), -1);
  std::string bytes;
  ASSERT_EQ(WriteResFile({}, bytes), 0);
  const std::string path = TestHomeFolder() + "/test.rsrc";
  std::ofstream(path, std::ios::binary) << bytes;
  FSRef file;
  ASSERT_EQ(FSPathMakeRef(path, &file), 0);
  HFSUniStr255 fork;
  FSGetDataForkName(&fork);
  int16_t number;
  ASSERT_EQ(FSOpenResourceFile(file, fork, kPermReadWrite, &number), 0);
}

// `first` is the item that the first text becomes; those before it are empty.
inline void AddStringList(int16_t id, const std::vector<std::string_view>& texts, int first = 1) {
  ByteWriter list;
  list.U16(static_cast<uint16_t>(texts.size() + first - 1));
  list.Zeros(first - 1);
  for (const std::string_view text : texts) list.PString(text);
  AddResource(NewHandleOf(list.Data(), list.Size()), "STR#"_4, id, nullptr);
}

}  // namespace zv
