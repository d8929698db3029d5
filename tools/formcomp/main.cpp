// Compiler of forms.

#include <cstdio>

#include "tools/formcomp/dialogs.h"
#include "tools/formcomp/method_compiler.h"

namespace zv {
namespace {

constexpr char kUsage[] =
    "formcomp build [--language program.rsrc] -o forms.rsrc folder   compiles the program's forms\n"
    "formcomp check [--language program.rsrc] folder                 only says what is wrong\n"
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
  const bool isBuild = line.command == "build";
  if ((!isBuild && line.command != "check") || line.input.empty() || isBuild == line.output.empty())
    throw std::runtime_error(kUsage);
  if (!line.language.empty()) OpenLanguage(line.language);
  const DialogResult result = CompileDialogs(line.input);
  for (const std::string& warning : result.warnings) std::fprintf(stderr, "%s\n", warning.c_str());
  if (isBuild) WriteResources(line.output, result.resources);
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
