#pragma once

// What is wrong or looks wrong in a form.

#include <string_view>

#include "tools/formcomp/form_description.h"

namespace zv {

// Throws SourceError for what can't work; answers what only looks wrong, "file:line: what".
std::vector<std::string> CheckForm(const FormDescription& form);

// Each once, though objects of several pages are looked at for each of them.
void AddWarning(std::vector<std::string>& warnings, const SourcePlace& place,
                const std::string& what);

// The objects that the program's code expects of its forms, one block for a form:
//
//   form "Search Form"
//     entry rechval           objects by kind; "any" is any kind
//     radio xboolrechval1..2
//     button bDelete@         at least one whose name begins so
//     accept                  some object accepts the form
//     cancel
class FormContracts {
 public:
  void Add(const std::string& path, std::string_view text);
  void Check(const FormDescription& form) const;  // throws SourceError

 private:
  struct Demand {
    std::string kind, name;  // without a name: an action
    SourcePlace place;
  };
  std::map<std::string, std::vector<Demand>> fForms;
};

}  // namespace zv
