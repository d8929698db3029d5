// What a program of the web folder is told about the request.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace zv {

// The parts of an address that names a program: "/cgi-bin/prog/a/b?x=1".
struct CgiAddress {
  std::string script;     // "cgi-bin/prog", from the web folder on
  std::string extraPath;  // "/a/b"
};
CgiAddress ReadCgiAddress(std::string_view path);

class AScriptEnv {
 public:
  // Of the request in hand. `folder`: the web folder on disk; `document`: what the program is to
  // read, or empty.
  AScriptEnv(const CgiAddress& address, std::string_view method, const std::string& folder,
             const std::string& document);

  const std::vector<std::pair<std::string, std::string>>& Pairs() const { return fPairs; }
  // Empty: there is none of this name.
  std::string FindValue(std::string_view name) const;

 private:
  void Add(std::string name, std::string value);
  void AddFields();
  void AddForm();

  std::vector<std::pair<std::string, std::string>> fPairs;
};

}  // namespace zv
