// Which functions the programs can reach, by what their object files refer to. Those have to be
// compiled as position-independent code: then no call of a function that others can see is inlined.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace zv {

class CallGraph {
 public:
  // A program has all of a part of its own, and from the others what that needs. False: the file is
  // no object file.
  enum class Use : bool { kLibrary, kProgram };
  bool AddObject(const std::string& path, Use use);

  struct Function {
    std::string name, object;
  };
  std::vector<Function> FindUnreached();

 private:
  // What a symbol stands for, code or data.
  struct Node {
    std::string name;
    int32_t object = 0;
    uint64_t end = 0;  // in its section
    bool isFunction = false, isReached = false;
    std::vector<int32_t> uses;           // nodes of the same object
    std::vector<std::string> usesNames;  // that may lie in others
  };
  struct Object {
    std::string path;
    Use use;
    std::vector<int32_t> initialisers;  // they run when any part of the object is linked
  };
  class Reader;

  bool IsOwnFunction(const Node& node) const;
  void Reach(int32_t node);
  void ReachName(const std::string& name);

  std::vector<Object> fObjects;
  std::vector<Node> fNodes;
  std::unordered_map<std::string, int32_t> fByName;  // those that other objects can see
  std::vector<int32_t> fOpen;                        // reached, but not followed yet
};

}  // namespace zv
