/*
 * Checks two searches for unused code. The call graph reads compiled objects, marked as program or
 * library, and names the functions that no program reaches; small sources are compiled on the spot
 * for it. The member scan reads source text and names the data members that are set but not read.
 */
#include "tools/check_unused/call_graph.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>

#include "tests/support/test_places.h"
#include "tools/check_unused/unread_members.h"

namespace zv {
namespace {

std::string Compile(const std::string& name, const std::string& source) {
  const std::string path = TestHomeFolder() + "/" + name;
  // The stream is a temporary that closes at the end of this statement, so the source is complete
  // on disk before the compiler starts.
  std::ofstream(path + ".cpp") << source;
  EXPECT_EQ(std::system(("c++ -O1 -fPIC -c -o " + path + ".o " + path + ".cpp").c_str()), 0);
  return path + ".o";
}

TEST(CheckUnusedTest, NamesWhatNoProgramReaches) {
  CallGraph graph;
  EXPECT_TRUE(graph.AddObject(Compile("main",
                                      "namespace zv { void Start(); }"
                                      "int main() { zv::Start(); }"),
                              CallGraph::Use::kProgram));
  // Start reaches its targets by a helper, a table and an initializer list, and AtStart runs while
  // a constant is initialised. All of these must count as used. The attribute noinline keeps Help
  // a function of its own, so the path through it is really tested.
  EXPECT_TRUE(graph.AddObject(Compile("room", R"(#include <initializer_list>
namespace zv {
void ByHelper(); void ByTable(); void ByList(); void AtStart(); void ByUnused();
struct Steps { Steps(std::initializer_list<void (*)()>); };
namespace {
__attribute__((noinline)) void Help(int& n) { for (; n > 0; --n) ByHelper(); }
void (*const kTable[])() = {ByTable};
const bool kIsReady = (AtStart(), true);
}
void Start() { int n = 3; Help(n); for (auto* step : kTable) step(); Steps{ByList, ByTable}; }
void Unused() { ByUnused(); }
})"),
                              CallGraph::Use::kLibrary));
  EXPECT_TRUE(graph.AddObject(
      Compile(
          "lower",
          "namespace zv { void ByHelper() {} void ByTable() {} void ByList() {} void AtStart() {}"
          "void ByUnused() {} }"),
      CallGraph::Use::kLibrary));
  // A source file is not an object and must be turned down.
  EXPECT_FALSE(graph.AddObject(TestHomeFolder() + "/main.cpp", CallGraph::Use::kLibrary));

  std::vector<std::string> names;
  for (const CallGraph::Function& function : graph.FindUnreached()) names.push_back(function.name);
  std::ranges::sort(names);
  // ByUnused does have a caller, but one that is itself unreached, so both are named.
  EXPECT_EQ(names, (std::vector<std::string>{"zv::ByUnused()", "zv::Unused()"}));
}

TEST(CheckUnusedTest, NamesMembersThatNobodyReads) {
  MemberScan scan;
  // The size of Stored is asserted, so its filler counts as needed and is not reported.
  scan.AddSource("lamp.h", R"(
namespace zv {
struct Place { int h = 0, v{0}; const char* name; };
struct Stored { int filler; };
static_assert(sizeof(Stored) == 4);
class Lamp {
 public:
  Lamp(int watts) : fWatts(watts), fIsOn{true} {}
  bool IsOn() const { return fIsOn; }  // not fWatts
  std::function<void(int)> changed;

 private:
  int fWatts, fHours = 0;
  bool fIsOn : 1;
};
})");
  // Writing is not reading, so h and name are reported, while v is compared and changed is called.
  // The words fHours in a string and fWatts in a comment don't count as reads either.
  scan.AddSource("lamp.cpp", R"(
void Use(Lamp& lamp, Place& place) {
  place.h = 3;
  place.name = "fHours";
  if (lamp.changed) lamp.changed(place.v == 3);
})");
  std::vector<std::string> names;
  for (const MemberScan::Member& member : scan.FindUnread()) names.push_back(member.name);
  EXPECT_EQ(names, (std::vector<std::string>{"h", "name", "fWatts", "fHours"}));
}

}  // namespace
}  // namespace zv
