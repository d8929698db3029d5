// check_unused BUILD [--list]: how many functions no program of a test build reaches, only tests if
// anything; with --list which ones, below their sources.
#include <cstdio>
#include <filesystem>
#include <map>
#include <regex>
#include <set>

#include "tools/check_unused/call_graph.h"

namespace {

// Libraries are folders that begin with "zv_", all others programs and modules.
struct ObjectPath {
  std::string target, source;
};
ObjectPath PartsOf(const std::string& path) {
  static const std::regex kParts(R"(CMakeFiles/([^/]+)\.dir/(.+)\.o$)");
  std::smatch parts;
  if (!std::regex_search(path, parts, kParts)) return {};
  return {parts[1], parts[2]};
}

bool IsForTests(const std::string& target) {
  return target.starts_with("test_") || target.starts_with("fixtures_") ||
         target == "zv_test_support";
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return std::fputs("usage: check_unused BUILD [--list]\n", stderr), 2;
  zv::CallGraph graph;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(arguments[1])) {
    const std::string path = entry.path().string();
    const ObjectPath parts = PartsOf(path);
    if (parts.target.empty() || IsForTests(parts.target)) continue;
    const bool isLibrary = parts.target.starts_with("zv_");
    graph.AddObject(path, isLibrary ? zv::CallGraph::Use::kLibrary : zv::CallGraph::Use::kProgram);
  }
  std::map<std::string, std::set<std::string>> bySource;
  size_t unused = 0;
  for (const zv::CallGraph::Function& function : graph.FindUnreached())
    unused += bySource[PartsOf(function.object).source].insert(function.name).second;
  if (count > 2) {
    for (const auto& [source, functions] : bySource) {
      std::printf("%s\n", source.c_str());
      for (const std::string& function : functions) std::printf("  %s\n", function.c_str());
    }
  }
  std::printf("%zu of %d functions are in no program.\n", unused, graph.CountFunctions());
  return 0;
}
