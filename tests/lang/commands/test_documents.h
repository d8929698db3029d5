// Files in the test's home folder, as methods name them.
#pragma once

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "platform/files/catalog.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "toolbox/system/files/path_refs.h"

namespace zv {

inline std::string TestFilePath(const std::string& name) { return TestHomeFolder() + "/" + name; }

// Only the folder goes through an FSRef, so the file needn't exist yet. The folder must, or
// canonical throws.
inline std::string ColonPathOf(const std::string& name) {
  FSRef home;
  FSPathMakeRef(std::filesystem::canonical(TestHomeFolder()).string(), &home);
  VText path;
  FSRefToHFSPath(home, path);
  return std::string(std::string_view(ByteView(path, kMacCharSet))) + ":" + name;
}

// Replaces what the file held. The stream is a temporary, so the bytes are written out before the
// function returns.
inline void WriteTestFile(const std::string& name, std::string_view bytes) {
  std::ofstream(TestFilePath(name), std::ios::binary) << bytes;
}

// For proofs that other programs understand what methods write.
inline std::string OutputOfPython(const std::string& script) {
  WriteTestFile("script.py", script);
  FILE* const program = popen(("python3 " + TestFilePath("script.py")).c_str(), "r");
  std::string output;
  // The byte stays an int until it is compared, or 0xFF could pass for the end.
  for (int byte; (byte = fgetc(program)) != EOF;) output += static_cast<char>(byte);
  // pclose waits for the script, and a failing one loses its output even if it printed some.
  return pclose(program) == 0 ? output : "it failed";
}

}  // namespace zv
