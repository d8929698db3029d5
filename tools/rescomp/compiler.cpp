/*
 * Sorts the contents of the given files into two collections, one for the program and one for its
 * help, and makes the resource file and the headers from them. AddFile comes first, for every
 * file; sources are read statement by statement, and the first word decides who compiles each.
 * FinishProgram then adds the command tables and closes the program's collection, while the
 * headers and Missing only read what has been gathered.
 */
#include "tools/rescomp/compiler.h"

#include "platform/base/bytes.h"
#include "tools/rescomp/bars.h"

namespace zv {
namespace {

constexpr ResType kStringList = "STR#"_4;
constexpr ResType kString = "STR "_4;

std::string PStringData(std::string_view text) {
  ByteWriter data;
  data.PString(text);
  return std::string(data.View());
}

std::string HeaderWith(const std::string& constants) {
  // Only the types of text constants need the toolbox header; for the others <cstdint> is enough.
  const bool namesTexts = constants.find("constexpr Text") != std::string::npos;
  return std::string("#pragma once\n\n#include ") +
         (namesTexts ? "\"toolbox/core/text_id.h\"" : "<cstdint>") + "\n\nnamespace zv {\n\n" +
         constants + "\n}  // namespace zv\n";
}

}  // namespace

void Compiler::AddFile(const std::string& path) {
  const std::string bytes = ReadWholeFile(path);
  if (path.ends_with(".rsrc"))
    AddCompiled(path, bytes);
  else
    AddSource(path, bytes);
}

void Compiler::AddCompiled(const std::string& path, std::string_view bytes) {
  ResFile file;
  if (ReadResFile(bytes, file) != 0) throw std::runtime_error(path + ": no sound resource file");
  for (Resource& resource : file.resources) fProgram.Add(resource, resource.id, {path, 0});
}

void Compiler::AddSource(const std::string& path, std::string_view text) {
  Source source(path, text);
  Collection* target = &fProgram;
  // This is recognized only at the start of a source and holds for all of it. Commands and
  // plug-ins are handed both collections, whatever the target.
  if (source.TakeIf("target")) {
    source.Expect("help");
    source.Expect(";");
    target = &fHelp;
  }
  while (!source.AtEnd()) {
    if (source.TakeIf("command")) {
      fCommands.CompileCommand(source, fProgram, fHelp);
    } else if (source.TakeIf("plugin")) {
      fCommands.CompilePluginCommand(source, fProgram, fHelp);
    } else if (source.TakeIf("reserved")) {
      fCommands.CompileReserved(source);
    } else if (source.TakeIf("dock")) {
      CompileDock(source, *target);
    } else if (source.TakeIf("attributes")) {
      target->SetFileAttributes(uint16_t(source.TakeInteger(0, 0xFFFF)));
      source.Expect(";");
    } else {
      CompileResource(source, *target);
    }
  }
}

// 'TYPE' id attributes 32 "name" content; for lists of texts: 'STR#' id dense as Name "name"
void Compiler::CompileResource(Source& source, Collection& collection) {
  Entry entry;
  entry.place = source.Place();
  entry.type = source.TakeCode();
  // "+" leaves the id open until the collection is finished.
  if (!source.TakeIf("+")) entry.id = int16_t(source.TakeInteger(-32768, 32767));
  if (source.TakeIf("attributes")) entry.attributes = uint8_t(source.TakeInteger(0, 255));
  // A list without an id can't grow from several places, so it is compiled like any other
  // resource, without "dense" or "as".
  const bool isList = entry.type == kStringList && entry.id;
  const bool isDense = isList && source.TakeIf("dense");
  if (isList && source.TakeIf("as"))
    collection.AddConstant("TextList", "k" + source.TakeName() + "Texts",
                           "{" + std::to_string(*entry.id) + "}", entry.place);
  if (source.AtText()) {
    // Just one token, because a second text has a meaning of its own: 'STR ' 128 "Hello" has the
    // content "Hello", while 'STR ' 128 "Greeting" "Hello" has the name "Greeting" and the content
    // "Hello".
    std::string text = source.Take().text;
    if (text.size() > 255) source.Fail("the text is longer than 255");
    // A string resource is its text, so a name stands before another one.
    if (entry.type == kString && !source.AtText() && !source.At("{"))
      return entry.AddTo(collection, PStringData(text));
    entry.name = std::move(text);
    if (entry.type == kString && source.AtText())
      return entry.AddTo(collection, PStringData(source.TakeText(255)));
  }
  if (!isList || !source.At("{")) return CompileBody(source, entry, collection);
  CompileListItems(source, entry, collection);
  // This only notes the demand; gaps are looked for when the collection is finished, so later
  // sources may still fill them.
  if (isDense) collection.ForbidGaps(*entry.id, entry.place);
}

// { 65 "text"  66 "text" as Name }, or a record of bytes like that of any other type.
void Compiler::CompileListItems(Source& source, const Entry& entry, Collection& collection) {
  source.Expect("{");
  // A record begins with a word such as i16, and items begin with a number. Empty braces count as
  // a list without items, which then exists with a count of 0.
  if (!source.AtNumber() && !source.At("}")) return entry.AddTo(collection, CompileRecord(source));
  collection.SetListInfo(*entry.id, entry.name, entry.attributes, entry.place);
  while (!source.TakeIf("}")) {
    const SourcePlace place = source.Place();
    const int item = int(source.TakeInteger(1, 32767));
    collection.AddListItem(*entry.id, item, source.TakeText(255), place);
    // Item 65 of list 128 "as Open" becomes "constexpr TextId kOpenText{128, 65};".
    if (source.TakeIf("as"))
      collection.AddConstant("TextId", "k" + source.TakeName() + "Text",
                             "{" + std::to_string(*entry.id) + ", " + std::to_string(item) + "}",
                             place);
  }
}

ResFile Compiler::FinishProgram() {
  // The tables must be in the collection before Finish, which returns a copy of the resources;
  // what is added later would not be in it.
  fCommands.AddTablesTo(fProgram);
  return fProgram.Finish();
}

std::string Compiler::NumbersHeader() const {
  std::string constants = fCommands.Constants();
  for (const auto& [name, definition] : fProgram.Constants()) constants += definition;
  return HeaderWith(constants);
}

std::string Compiler::LastCommandHeader() const {
  // Without commands the constant is 0.
  return HeaderWith("constexpr int16_t kLastCommand = " + std::to_string(fCommands.GetLast()) +
                    ";\n");
}

// The wanted text holds entries of a type, an id and, for a string list, possibly an item number.
// Those not found come back one on each line, and an empty result means that nothing is lacking.
std::string Compiler::Missing(const std::string& path, std::string_view wanted) const {
  std::string missing;
  Source source(path, wanted);
  while (!source.AtEnd()) {
    // Built before TakeCode, which consumes the token that Peek shows.
    std::string name = "'" + source.Peek().text + "' ";
    const ResType type = source.TakeCode();
    const auto id = int16_t(source.TakeInteger(-32768, 32767));
    name += std::to_string(id);
    bool isThere = fProgram.Has(type, id) || fHelp.Has(type, id);
    if (source.AtNumber()) {
      const int item = int(source.TakeInteger(1, 32767));
      // An item number replaces the answer for the whole resource: the item has to be in the
      // program's list, and help doesn't count.
      isThere = fProgram.HasListItem(id, item);
      name += " " + std::to_string(item);
    }
    if (!isThere) missing += name + "\n";
  }
  return missing;
}

}  // namespace zv
