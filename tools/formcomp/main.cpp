// Compiler of forms.

#include <cstdio>

#include "tools/formcomp/database_forms.h"
#include "tools/formcomp/dialogs.h"
#include "tools/formcomp/method_compiler.h"
#include "tools/rescomp/collection.h"

namespace zv {
namespace {

constexpr char kUsage[] =
    "formcomp build [--language program.rsrc] -o forms.rsrc folder   compiles the program's forms\n"
    "formcomp check [--language program.rsrc] folder                 only says what is wrong\n"
    "formcomp database [--language program.rsrc] -o forms.rsrc database.zvt\n"
    "                                              compiles the forms and methods of a database\n"
    "--language names the resources with the words that methods are written in\n";

struct CommandLine {
  std::string command, output, language, input;
};

CommandLine Parse(const std::vector<std::string>& arguments) {
  CommandLine line;
  for (size_t i = 0; i < arguments.size(); ++i) {
    std::string* const option = arguments[i] == "-o"           ? &line.output
                                : arguments[i] == "--language" ? &line.language
                                                               : nullptr;
    std::string* const place = option ? option : line.command.empty() ? &line.command : &line.input;
    if (option && ++i == arguments.size()) throw std::runtime_error(kUsage);
    if (!place->empty()) throw std::runtime_error(kUsage);
    *place = arguments[i];
  }
  return line;
}

void Run(const std::vector<std::string>& arguments) {
  const CommandLine line = Parse(arguments);
  const bool isCheck = line.command == "check", isDatabase = line.command == "database";
  if ((!isCheck && !isDatabase && line.command != "build") || line.input.empty() ||
      isCheck != line.output.empty())
    throw std::runtime_error(kUsage);

  if (!line.language.empty()) OpenLanguage(line.language);
  const CompiledForms forms = isDatabase ? CompileDatabase(line.input) : CompileDialogs(line.input);
  for (const std::string& warning : forms.warnings) std::fprintf(stderr, "%s\n", warning.c_str());
  if (!isCheck) WriteResources(line.output, forms.resources);
}

}  // namespace
}  // namespace zv

int main(int count, char** arguments) {
  try {
    zv::Run({arguments + 1, arguments + count});
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
