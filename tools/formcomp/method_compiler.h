#pragma once

// Methods of forms and databases, as the program stores them.

#include <stdexcept>

#include "lang/tokens/name_source.h"
#include "tools/formcomp/form_description.h"

namespace zv {

// Opens the resources that hold the words of the language. Throws std::runtime_error.
void OpenLanguage(const std::string& path);
// Of the current resource file: commands, and those of the plug-in that is a part of the program.
void ReadLanguage();
// As zvpack packs it. Methods can call its commands and name its constants then. Throws the same.
void OpenPlugin(const std::string& archive);

// Lets the objects of this name run the method. False: there are none.
bool GiveMethod(FormDescription& form, std::string_view object, int16_t id);

// All that is wrong in the lines of a method, "file:line: what" for each.
struct MethodFaults : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// The names of tables, fields and methods come from `gNameSource`. `home` is the table or subtable
// that a form belongs to: its fields need no brackets. Throws MethodFaults.
std::string CompileMethod(const FormMethod& method, int16_t home = 0);

// What a method that is offered as a web service takes and answers, as it is stored.
std::string ArgumentsOfMethod(const FormMethod& method);

// The lines of a stored method. Throws std::runtime_error when it is damaged.
std::vector<std::string> MethodText(std::string_view code, const ZvFieldReference& home = {});

}  // namespace zv
