// Compiler of forms.

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tools/formcomp/database_forms.h"
#include "tools/formcomp/dialogs.h"
#include "tools/formcomp/form_dump.h"
#include "tools/formcomp/help_page.h"
#include "tools/formcomp/method_compiler.h"
#include "tools/formcomp/source_lines.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

// Also the message of the exception for a malformed command line, so main prints it to stderr and
// returns 1.
constexpr char kUsage[] =
    "formcomp build [--language program.rsrc] -o forms.rsrc folder   compiles the program's forms\n"
    "formcomp check [--language program.rsrc] folder                 only says what is wrong\n"
    "formcomp database [--language program.rsrc] [--into database.rsrc [--styles 1,2] [--tips "
    "1,2]]\n"
    "                  -o forms.rsrc database.zvt\n"
    "                                            compiles the forms and methods of a database\n"
    "formcomp dump [--language program.rsrc] forms.rsrc [name]       shows stored forms as "
    "sources\n"
    "formcomp help [--language program.rsrc] -o page.htm page.htm    adds tables of numbers to a "
    "page\n"
    "--language names the resources with the words that methods are written in, which are usually\n"
    "those of the program beside this one; --into those of a database that gets them, whose other\n"
    "forms and methods come along; --styles and --tips the numbers that it gives to those of the\n"
    "text, in their order\n";

// An option that was not given is an empty string, and the code below tests for just that.
struct CommandLine {
  std::string output, language, database, styles, tips;
  std::vector<std::string> words;  // the command and what it works on
};

// Options may stand before, between or after the words, and a repeated one keeps its last value.
// "build -o a.rsrc forms" gives the words "build" and "forms" and the output "a.rsrc".
CommandLine Parse(const std::vector<std::string>& arguments) {
  CommandLine line;
  for (size_t i = 0; i < arguments.size(); ++i) {
    std::string* const option = arguments[i] == "-o"           ? &line.output
                                : arguments[i] == "--language" ? &line.language
                                : arguments[i] == "--into"     ? &line.database
                                : arguments[i] == "--styles"   ? &line.styles
                                : arguments[i] == "--tips"     ? &line.tips
                                                               : nullptr;
    if (!option)
      line.words.push_back(arguments[i]);
    else if (++i < arguments.size())
      *option = arguments[i];
  }
  // Only dump may have a third word, the name of a form. Run relies on this check when it reads
  // words[0] and words[1] without looking at the size.
  const bool isDump = !line.words.empty() && line.words[0] == "dump";
  if (line.words.size() != 2 && !(isDump && line.words.size() == 3))
    throw std::runtime_error(kUsage);
  return line;
}

// An empty path gives an empty file instead of an error, so Run can pass on --into whether it was
// given or not.
ResFile ReadResources(const std::string& path) {
  ResFile file;
  if (!path.empty() && ReadResFiles(ReadWholeFile(path), file) != 0)
    throw std::runtime_error(path + ": no sound resource file");
  return file;
}

// "1,2" gives 1 and 2; empty text gives an empty list, because the first getline already fails.
// The bounds handed to NumberOf are those of a positive int16_t, so a number within them survives
// the cast.
std::vector<int16_t> ReadNumbers(const std::string& text) {
  std::vector<int16_t> numbers;
  std::istringstream reader(text);
  for (std::string number; std::getline(reader, number, ',');)
    numbers.push_back(static_cast<int16_t>(NumberOf(number, 1, INT16_MAX, {"a list", 0})));
  return numbers;
}

void Dump(const CommandLine& line) {
  const std::string name = line.words.size() > 2 ? line.words[2] : "";
  std::fputs(DumpForms(ReadResources(line.words[1]), name).c_str(), stdout);
}

void WriteHelp(const std::string& page, const std::string& output) {
  std::ofstream file(output, std::ios::binary);
  file << WithTablesOfNumbers(ReadWholeFile(page));
  // A failed opening or writing leaves the stream in a failed state, and the flush brings out
  // errors of bytes still buffered, so this one test covers them all.
  if (!file.flush()) throw std::runtime_error(output + ": can't be written");
}

// Of the program whose folder this tool lies in. Empty: there is none.
std::string UsualLanguage() {
  // Goes two folders up from the executable: /opt/zv/bin/formcomp leads to
  // /opt/zv/Resources/ZvClient.rsrc. The error code keeps the filesystem calls from throwing,
  // since a missing file is a normal outcome here.
  std::error_code error;
  const auto self = std::filesystem::read_symlink("/proc/self/exe", error);
  const auto file = self.parent_path().parent_path() / "Resources" / "ZvClient.rsrc";
  return std::filesystem::exists(file, error) ? file.string() : std::string();
}

void Run(const std::vector<std::string>& arguments) {
  const CommandLine line = Parse(arguments);
  const std::string language = line.language.empty() ? UsualLanguage() : line.language;
  // Comes before the choice of command because each of them accepts --language. Without any
  // language file the command still runs.
  if (!language.empty()) OpenLanguage(language);
  const std::string &command = line.words[0], &input = line.words[1];
  if (command == "dump") return Dump(line);
  // Help without -o is not caught here but falls through to the test below, which answers with the
  // usage.
  if (command == "help" && !line.output.empty()) return WriteHelp(input, line.output);

  const bool isCheck = command == "check", isDatabase = command == "database";
  // The last comparison demands that check has no -o and that the others have one: "build folder"
  // compares false with true and is refused, as is "check -o x folder", which compares true with
  // false.
  if ((!isCheck && !isDatabase && command != "build") || isCheck != line.output.empty())
    throw std::runtime_error(kUsage);
  const ResFile before = ReadResources(line.database);
  const CompiledForms forms =
      isDatabase
          ? CompileDatabase(input, before, {ReadNumbers(line.styles), ReadNumbers(line.tips)})
          : CompileDialogs(input);
  // Warnings leave the exit code at 0; only exceptions make it 1. Check does the whole compilation
  // too and merely skips the writing.
  for (const std::string& warning : forms.warnings) std::fprintf(stderr, "%s\n", warning.c_str());
  if (!isCheck) WriteResources(line.output, forms.resources, isDatabase);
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
