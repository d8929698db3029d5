// Members of classes that the sources set at most, and never read. Names stand for themselves: one
// that is read anywhere counts as read.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace zv {

class MemberScan {
 public:
  void AddSource(const std::string& path, std::string_view text);

  struct Member {
    std::string name, source;
  };
  // Not those of classes that are compared as a whole, or whose size is asked for: they are stored,
  // or not the project's own.
  std::vector<Member> FindUnread() const;

 private:
  struct Declared : Member {
    std::string owner;
  };
  class Reader;

  std::vector<Declared> fMembers;
  std::unordered_set<std::string> fRead, fWhole;
};

}  // namespace zv
