// check_unused BUILD [--all]: functions that no program of a test build reaches, only tests if
// anything, and members that nobody reads, below their sources. With --all also those that may
// stay: what it writes then is kept.txt. Each of them is
//   - a part of an interface that is kept whole, for whoever writes its next caller: the calls of
//     the platform, the classes and values of the toolbox, and what data, language, forms and shell
//     offer to dialogs and plug-ins,
//   - a help for tests,
//   - or a member that keeps a place in a record, or works by being there.
// Whatever else shows up wants a use, or to go.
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

// Lines that begin with blanks are names; functions may move to another source.
std::set<std::string> ReadKept(const std::filesystem::path& sources) {
  std::ifstream file(sources / "tools/check_unused/kept.txt");
  std::set<std::string> kept;
  for (std::string line; std::getline(file, line);)
    if (line.starts_with("  ")) kept.insert(line.substr(2));
  return kept;
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return std::fputs("usage: check_unused BUILD [--all]\n", stderr), 2;
  zv::CallGraph graph;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(arguments[1])) {
    const std::string path = entry.path().string();
    const ObjectPath parts = PartsOf(path);
    if (parts.target.empty() || IsForTests(parts.target)) continue;
    const bool isLibrary = parts.target.starts_with("zv_");
    graph.AddObject(path, isLibrary ? zv::CallGraph::Use::kLibrary : zv::CallGraph::Use::kProgram);
  }
  const std::filesystem::path sources = SourcesOf(arguments[1]);
  const std::set<std::string> kept = count > 2 ? std::set<std::string>() : ReadKept(sources);
  std::map<std::string, std::set<std::string>> bySource;
  const auto add = [&](const std::string& source, const std::string& name) {
    if (!kept.contains(name)) bySource[source].insert(name);
  };
  for (const zv::CallGraph::Function& function : graph.FindUnreached())
    add(PartsOf(function.object).source, function.name);
  for (const zv::MemberScan::Member& member : ScanMembers(sources).FindUnread())
    add(member.source, member.name);
  for (const auto& [source, names] : bySource) {
    std::printf("%s\n", source.c_str());
    for (const std::string& name : names) std::printf("  %s\n", name.c_str());
  }
  return 0;
}
