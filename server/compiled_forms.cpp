/*
 * Has the forms and methods of a text compiled by a separate program and adds the result to the
 * resource files. The constructor decides whether there is anything to compile, writes out the
 * resources of an existing database for the compiler, runs it and waits. Its two files lie beside
 * the output and are deleted with the object, also when the constructor throws, so Files() is of
 * use only while the object lives.
 */
#include "server/compiled_forms.h"

#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "net/protocol/resource_types.h"
#include "platform/files/res_file.h"
#include "server/building.h"
#include "server/database_text.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

constexpr char kCompiler[] = "formcomp";

bool HoldsForms(const std::string& path) {
  ResFile file;
  // A file that doesn't read as resources counts as one without forms.
  return ReadResFiles(ReadWholeFile(path), file) == 0 &&
         std::ranges::any_of(file.resources, [](const Resource& resource) {
           return resource.type == kFormType || resource.type == kCodeType;
         });
}

bool RunCompiler(std::vector<std::string> words) {
  const fs::path program = fs::read_symlink("/proc/self/exe").replace_filename(kCompiler);
  std::vector<char*> arguments;
  // The pointers lead into `words`, which must stay unchanged until the program has started.
  for (std::string& word : words) arguments.push_back(word.data());
  arguments.push_back(nullptr);
  pid_t process = 0;
  int status = 0;
  if (posix_spawn(&process, program.c_str(), nullptr, nullptr, arguments.data(), environ) != 0)
    throw TextFault(program.string() + ", which compiles forms and methods, can't be started");
  waitpid(process, &status, 0);
  // Zero means a normal exit with code 0; an end by a signal fails too.
  return status == 0;
}

// What only clients with a password may see.
void WriteForOwner(const std::string& path, const std::string& bytes) {
  std::ofstream file(path, std::ios::binary);
  // Before the bytes are written, so that they never lie in a file that others may read.
  chmod(path.c_str(), S_IRUSR | S_IWUSR);
  file << bytes;
  // Closed before the check, as the last bytes may fail only then.
  file.close();
  if (!file) throw TextFault(path + " can't be written");
}

std::string NumbersOf(const auto& things) {
  std::string numbers;
  // Numbers 3, 7 and 12 give "3,7,12".
  for (const auto& thing : things)
    numbers += (numbers.empty() ? "" : ",") + std::to_string(thing.number);
  return numbers;
}

}  // namespace

bool HoldForms(const std::vector<std::string>& resourceFiles) {
  return std::ranges::any_of(resourceFiles, HoldsForms);
}

CompiledForms::CompiledForms(const DatabaseText& text, const std::string& source,
                             const std::vector<std::string>& given, const std::string& output,
                             Store* database)
    : fCompiled{output + ".forms"},
      fBefore{output + ".before"},
      fFiles(given),
      fHaveForms(text.hasFormsOrMethods) {
  if (HoldForms(given)) {
    fHaveForms = true;
    return;
  }
  if (!text.hasFormsOrMethods && !text.hasPicturesOrComments) return;
  std::vector<std::string> words = {kCompiler, "database", "-o", fCompiled.path, source};
  if (database) {
    WriteForOwner(fBefore.path, DumpResources(*database));
    words.insert(words.end(), {"--into", fBefore.path, "--styles", NumbersOf(text.styles), "--tips",
                               NumbersOf(text.tips)});
  }
  WriteForOwner(fCompiled.path, {});  // the compiler leaves its rights as they are
  if (!RunCompiler(std::move(words)))
    throw TextFault(source + ": its forms and methods can't be compiled");
  fFiles.push_back(fCompiled.path);
}

CompiledForms::Temporary::~Temporary() { unlink(path.c_str()); }

}  // namespace zv::server
