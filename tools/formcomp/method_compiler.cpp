/*
 * Turns the lines of a method into packed tokens and back, and loads the words that the lexer
 * needs for it. The language is opened first, then plug-ins, whose commands and constants methods
 * can use from then on; these names are shared by all later compilations. CompileMethod lexes and
 * checks line by line, gathers the faults and packs the code only if there are none. MethodText
 * goes the other way, from packed code to lines.
 */
#include "tools/formcomp/method_compiler.h"

#include <stdlib.h>

#include <filesystem>

#include "lang/interp/process/plugin_commands.h"
#include "lang/tokens/code_bytes.h"
#include "lang/tokens/line_check.h"
#include "lang/tokens/published_arguments.h"
#include "lang/tokens/vocabulary.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "toolbox/core/scopes.h"
#include "toolbox/system/archive/folder_archive.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "tools/formcomp/source_lines.h"

namespace zv {
namespace {

// "m.txt:3: what is wrong" for each fault.
class Faults {
 public:
  explicit Faults(const SourcePlace& place) : fPlace(place) {}  // of the line before the method

  void Add(const LineFault& fault, int32_t line) {
    if (!fault || line == fLastLine) return;
    fLastLine = line;
    SourcePlace place = fPlace;
    place.line += line + 1;
    fText += (fText.empty() ? "" : "\n") +
             std::string(SourceError(place, FromProgramText(fault.Text())).what());
  }
  const std::string& Text() const { return fText; }

 private:
  const SourcePlace fPlace;
  int32_t fLastLine = -1;
  std::string fText;
};

int16_t OpenResources(const std::string& path) {
  FSRef file;
  HFSUniStr255 fork;
  FSGetDataForkName(&fork);
  int16_t number = 0;
  if (FSPathMakeRef(path, &file) != 0 || FSOpenResourceFile(file, fork, kPermRead, &number) != 0)
    throw std::runtime_error(path + ": no sound resource file");
  return number;
}

// Owns a temporary folder with the contents of an archive and deletes it at the end of its scope.
struct UnpackedFolder {
  explicit UnpackedFolder(const std::string& archive)
      : path(std::filesystem::temp_directory_path() / "plugin-XXXXXX") {
    FSRef from, to;
    if (FSPathMakeRef(archive, &from) != 0) throw std::runtime_error(archive + ": can't be read");
    // mkdtemp writes the real name over the X's in `path`, so it has to run before the path is
    // made into a reference.
    if (!mkdtemp(path.data()) || FSPathMakeRef(path, &to) != 0)
      throw std::runtime_error(path + ": can't be made");
    VFile file(from);
    VFileFolderUnStream unpacking;
    if (unpacking.SetArchiveFile(&file) == 0 &&
        unpacking.SetDestinationFolder(VFolder(to).GetPathText()) == 0 && unpacking.Extract() == 0)
      return;
    // The destructor does not run for an object whose constructor throws, so the folder must be
    // removed by hand.
    Remove();
    throw std::runtime_error(archive + ": holds no plug-in");
  }
  ~UnpackedFolder() { Remove(); }
  void Remove() const {
    // The overload with an error code, because this also runs in the destructor, where an
    // exception would end the program.
    std::error_code error;
    std::filesystem::remove_all(path, error);
  }
  std::string path;
};

}  // namespace

void OpenLanguage(const std::string& path) {
  // The number is not kept: ReadLanguage works on the current resource file, which the opening has
  // just set.
  OpenResources(path);
  ReadLanguage();
}

void ReadLanguage() {
  BuildCommandLists();
  // Names of the built-in plug-in are added with 0, those of an opened one with the number of its
  // resource file.
  if (const auto plugin = ReadPluginDefinition()) AddPluginNames(*plugin, 0);
  LoadPluginConstants(CurResFile());
}

void OpenPlugin(const std::string& archive) {
  const UnpackedFolder folder(archive);
  for (const auto& file : std::filesystem::recursive_directory_iterator(folder.path)) {
    if (file.path().extension() != ".rsrc") continue;
    // Must be made before OpenResources, while CurResFile() still names the file that was current
    // before.
    const StResFile language(CurResFile());
    const int16_t resources = OpenResources(file.path());
    const std::optional<PluginDefinition> plugin = ReadPluginDefinition();
    if (!plugin) continue;  // a module of another kind
    if (!plugin->faults.empty())
      throw std::runtime_error(archive + ": the command " +
                               std::string(plugin->faults[0].command.View()) + " is not sound");
    AddPluginNames(*plugin, resources);
    LoadPluginConstants(resources);
  }
}

// Does not stop at the first match, since several objects on several pages may share the name and
// all get the method.
bool GiveMethod(FormDescription& form, std::string_view object, int16_t id) {
  bool isFound = false;
  for (auto& page : form.pages)
    ForEachItem(page, [&](FormItem& item) {
      if (item.name != object) return;
      item.methodId = id;
      isFound = true;
    });
  return isFound;
}

std::string CompileMethod(const FormMethod& method, int16_t home) {
  if (method.lines.size() > kMostMethodLines)
    throw SourceError(method.place, "the method is too long");
  StoredCode code;
  SourcePlace place = method.place;
  BlockCheck blocks;
  Faults faults(place);
  CParser parser;
  for (const std::string& text : method.lines) {
    ++place.line;
    // The index of this line in the stored code, from 0, while `place` has already moved on to its
    // line in the source file.
    const auto line = static_cast<int32_t>(code.lines.size());
    parser.Lex({.table = home}, ToProgramText(text, place));
    // Ends the compilation at once, unlike the faults below, because without tokens there is
    // nothing to check or store.
    if (!parser.tokens) throw SourceError(place, "the line is too long");
    // The order decides what is reported, as only the first fault of a line is kept. The blocks
    // take every line, even a faulty one, so that their nesting stays in step.
    if (parser.hasOpenText) faults.Add({.message = kTextLeftOpen}, line);
    faults.Add(CCurrentCommand::Locate(parser.tokens.get()), line);
    faults.Add(blocks.Take(parser.tokens.get()), line);
    // Moves the tokens away, so it has to follow the checks that read them.
    code.lines.push_back(std::move(parser.tokens));
  }
  const LineFault openBlock = blocks.End();
  // A block left open is reported only when nothing else is wrong, since a faulty line may itself
  // have upset the nesting.
  if (faults.Text().empty()) faults.Add(openBlock, openBlock.line);
  if (!faults.Text().empty()) throw MethodFaults(faults.Text());
  std::string bytes;
  // A method within the limit of lines can still fail to pack.
  if (!PackMethodCode(code, bytes)) throw SourceError(method.place, "the method is too long");
  return bytes;
}

// Lexes the lines again without a home table and reports no faults: a line that gives no tokens is
// passed over.
std::string ArgumentsOfMethod(const FormMethod& method) {
  MethodScanner scanner;
  SourcePlace place = method.place;
  CParser parser;
  for (const std::string& text : method.lines) {
    ++place.line;
    parser.Lex({}, ToProgramText(text, place));
    if (parser.tokens) scanner.TakeLine(TokensOf(parser.tokens.get()));
  }
  return SavePublishedArguments(scanner.Arguments());
}

std::vector<std::string> MethodText(std::string_view code, const ZvFieldReference& home) {
  StoredCode method;
  if (UnpackMethodCode(code, method) != 0) throw std::runtime_error("a method is damaged");
  std::vector<std::string> lines;
  CTokens2Text renderer;
  for (const OwnedHandle& line : method.lines)
    lines.push_back(renderer.ConvertAll(home, line.get()));
  return lines;
}

}  // namespace zv
