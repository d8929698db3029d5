// Compiler of the program's resources.

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "tools/rescomp/bodies.h"
#include "tools/rescomp/compiler.h"
#include "tools/rescomp/dump.h"

namespace zv {
namespace {

constexpr char kUsage[] =
    "rescomp -o program.rsrc [-h help.rsr] files...   compiles .rtx sources and merges .rsrc "
    "files\n"
    "rescomp --dump file.rsrc                         shows a resource file as source\n"
    "rescomp --numbers header.h files...              names the sources' commands, menu items and "
    "texts\n"
    "rescomp --last-command header.h files...         names the highest command\n"
    "rescomp --missing wanted.txt files...            lists what the sources don't define\n";

void Dump(const std::string& path) {
  ResFile file;
  if (ReadResFile(ReadWholeFile(path), file) != 0)
    throw std::runtime_error(path + ": no sound resource file");
  std::fputs(DumpAsSource(file).c_str(), stdout);
}

// One that stays the same keeps its date, and nothing is compiled again for it.
void WriteChangedText(const std::string& path, const std::string& text) {
  if (std::filesystem::exists(path) && ReadWholeFile(path) == text) return;
  std::ofstream file(path, std::ios::binary);
  // The flush comes before the test because a full disk may show only when the buffered text is
  // really written.
  if (!(file << text).flush()) throw std::runtime_error(path + ": can't be written");
}

// Files are added in the order they are named, while option values are only collected, so options
// may stand before, between or behind the files. When several outputs are asked for, --numbers
// wins over --last-command, and both win over the rest.
void Run(const std::vector<std::string>& arguments) {
  if (arguments.size() == 2 && arguments[0] == "--dump") return Dump(arguments[1]);

  std::map<std::string, std::string> options{
      {"-o", {}}, {"-h", {}}, {"--missing", {}}, {"--numbers", {}}, {"--last-command", {}}};
  Compiler compiler;
  // An option takes the argument behind it as its value, and a repeated option keeps the last one.
  // An option at the very end stays empty and counts as not given.
  for (size_t i = 0; i < arguments.size(); ++i) {
    const auto option = options.find(arguments[i]);
    if (option == options.end())
      compiler.AddFile(arguments[i]);
    else if (++i < arguments.size())
      option->second = arguments[i];
  }
  const std::string &program = options["-o"], &help = options["-h"], &wanted = options["--missing"];
  if (const std::string& header = options["--numbers"]; !header.empty())
    return WriteChangedText(header, compiler.NumbersHeader());
  if (const std::string& header = options["--last-command"]; !header.empty())
    return WriteChangedText(header, compiler.LastCommandHeader());
  // The usage text travels as an error, so main prints it to stderr and returns 1. -h alone also
  // ends here, since the help file is only written along with other work.
  if (program.empty() && wanted.empty()) throw std::runtime_error(kUsage);

  // The program is finished before any output, so an exception here leaves both resource files
  // untouched.
  const ResFile resources = compiler.FinishProgram();
  if (!wanted.empty()) std::fputs(compiler.Missing(wanted, ReadWholeFile(wanted)).c_str(), stdout);
  if (!program.empty()) WriteResources(program, resources);
  if (!help.empty()) WriteResources(help, compiler.FinishHelp());
}

}  // namespace
}  // namespace zv

int main(int count, char** arguments) {
  try {
    // The first argument is the program's own name and is skipped. SourceError is a
    // std::runtime_error too, so the handler below prints its file and line like any other
    // message.
    zv::Run({arguments + 1, arguments + count});
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
