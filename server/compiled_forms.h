#pragma once

// The forms and methods of a database's text. Another program, beside this one, compiles them.

#include <optional>
#include <string>
#include <vector>

namespace zv::server {

struct DatabaseText;
class Store;

// Whether one of the resource files has forms or methods, which somebody has compiled.
bool HoldForms(const std::vector<std::string>& resourceFiles);

class CompiledForms {
 public:
  // For a database at `output`. `database`: it exists, and its forms and methods stay unless the
  // text names them. Nothing is compiled when the text has none, nor pictures or comments, or when
  // one of the `given` resource files holds them. Throws TextFault when they have faults, which
  // have been told then.
  CompiledForms(const DatabaseText& text, const std::string& source,
                const std::vector<std::string>& given, const std::string& output,
                Store* database = nullptr);

  // Those that were given, and one of what was compiled, which goes with the object.
  const std::vector<std::string>& Files() const { return fFiles; }
  // False: the text leaves forms and methods to the program.
  bool HaveForms() const { return fHaveForms; }

 private:
  struct Temporary {
    ~Temporary();
    const std::string path;
  };
  const Temporary fCompiled, fBefore;
  std::vector<std::string> fFiles;
  bool fHaveForms;
};

}  // namespace zv::server
