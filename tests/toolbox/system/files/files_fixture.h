/*
 * Gives the file tests a folder of their own on disk, made in SetUp and removed with its contents
 * in TearDown. Tests name items in it in two ways: fDisk with slashes for the standard library,
 * and Path with colons for the classes under test.
 */
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "platform/files/catalog.h"
#include "tests/support/test_places.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {

inline VText Text(const char* utf8) { return VText(PView(utf8), kUtf8CharSet); }
inline std::string Utf8(const VString& text) {
  return std::string(std::string_view(ByteView(text, kUtf8CharSet)));
}

// An empty folder on disk, and paths in it.
class FilesTest : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directories(fDisk);
    FSRef ref;
    ASSERT_EQ(FSPathMakeRef(fDisk, &ref), 0);
    fFolder = std::make_unique<VFolder>(ref);
  }
  void TearDown() override { std::filesystem::remove_all(fDisk); }

  // "Sub:file" in the folder.
  VText Path(const char* below) const {
    // The folder's path text ends in a colon, so the name can follow directly: "Sub:file" needs no
    // separator in front.
    VText path(fFolder->GetPathText());
    path.AppendString(Text(below));
    return path;
  }
  // Cuts off the folder's path by its length without comparing it, so the item must lie in the
  // folder.
  std::string PathBelow(const VPath& item) const {
    return Utf8(item.GetPathText()).substr(Utf8(fFolder->GetPathText()).size());
  }

  void Write(const char* name, std::string_view bytes = "text") const {
    std::ofstream(fDisk + "/" + name, std::ios::binary) << bytes;
  }
  // A missing file reads as empty, so IsOnDisk is needed to tell the two apart.
  std::string Read(const char* name) const {
    std::ifstream file(fDisk + "/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  bool IsOnDisk(const char* name) const { return std::filesystem::exists(fDisk + "/" + name); }

  // The home folder must exist already, since canonical throws otherwise; it also resolves
  // symbolic links in the path.
  const std::string fDisk = std::filesystem::canonical(TestHomeFolder()).string() + "/Files";
  std::unique_ptr<VFolder> fFolder;
};

}  // namespace zv
