// check_unused BUILD [--list]: how many functions no program of a test build reaches, only tests if
// anything, and how many members nobody reads; with --list which ones, below their sources.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <set>

#include "tools/check_unused/call_graph.h"
#include "tools/check_unused/unread_members.h"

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

// Where the build has its sources from.
std::filesystem::path SourcesOf(const std::filesystem::path& build) {
  constexpr std::string_view kEntry = "CMAKE_HOME_DIRECTORY:INTERNAL=";
  std::ifstream cache(build / "CMakeCache.txt");
  for (std::string line; std::getline(cache, line);)
    if (line.starts_with(kEntry)) return line.substr(kEntry.size());
  return {};
}

zv::MemberScan ScanMembers(const std::filesystem::path& sources) {
  zv::MemberScan scan;
  for (const char* const part : {"src", "modules", "server", "tools"}) {
    if (!std::filesystem::exists(sources / part)) continue;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(sources / part)) {
      const std::string extension = entry.path().extension().string();
      if (extension != ".h" && extension != ".cpp") continue;
      std::ifstream file(entry.path(), std::ios::binary);
      scan.AddSource(entry.path().lexically_relative(sources).string(),
                     std::string(std::istreambuf_iterator<char>(file), {}));
    }
  }
  return scan;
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
  const auto unread = ScanMembers(SourcesOf(arguments[1])).FindUnread();
  for (const zv::MemberScan::Member& member : unread) bySource[member.source].insert(member.name);
  if (count > 2) {
    for (const auto& [source, functions] : bySource) {
      std::printf("%s\n", source.c_str());
      for (const std::string& function : functions) std::printf("  %s\n", function.c_str());
    }
  }
  std::printf("%zu of %d functions are in no program, and nobody reads %zu members.\n", unused,
              graph.CountFunctions(), unread.size());
  return 0;
}
