/*
 * Builds a graph of the functions and data in x86-64 ELF object files and finds library functions
 * that no program reaches. AddObject has a Reader turn symbols into nodes, and relocations and
 * calls into edges. FindUnreached starts from the nodes of the program objects, follows the edges
 * and returns what is left. References to global symbols are kept as names and looked up during
 * that walk, so all objects have to be added before it, in whatever order.
 */
#include "tools/check_unused/call_graph.h"

#include <cxxabi.h>
#include <elf.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <set>
#include <span>
#include <utility>

namespace zv {
namespace {

std::string Demangle(const std::string& name) {
  int status = 0;
  // The result is allocated with malloc and belongs to the caller. It is null for names that are
  // not mangled, such as main; these stay as they are, and free takes the null.
  char* text = abi::__cxa_demangle(name.c_str(), nullptr, nullptr, &status);
  const std::string plain = text ? text : name;
  std::free(text);
  return plain;
}

// What the sanitizers and the unwinder keep refers to everything, needed or not.
bool IsBookkeeping(std::string_view section) {
  return section.starts_with(".eh_frame") || section.starts_with(".gcc_except_table") ||
         section.starts_with("asan_globals");
}

}  // namespace

class CallGraph::Reader {
 public:
  Reader(CallGraph& graph, std::string bytes) : fGraph(graph), fBytes(std::move(bytes)) {}

  // The size is tested first because Header() reads the bytes in place as a structure.
  bool IsObjectFile() const {
    return fBytes.size() > sizeof(Elf64_Ehdr) && fBytes.starts_with(ELFMAG) &&
           Header().e_type == ET_REL;
  }
  // Symbols come first: NodeAt can only assign a reference or a call to nodes that already exist.
  void Read() {
    fSections = Table<Elf64_Shdr>(Header().e_shoff, Header().e_shnum);
    fNodesAt.resize(fSections.size());
    fNamelessIn.assign(fSections.size(), -1);
    for (const Elf64_Shdr& section : fSections)
      if (section.sh_type == SHT_SYMTAB) ReadSymbols(section);
    for (const Elf64_Shdr& section : fSections)
      if (section.sh_type == SHT_RELA) ReadReferences(section);
    for (size_t section = 0; section < fSections.size(); ++section)
      if (fSections[section].sh_flags & SHF_EXECINSTR) ReadCallsInside(section);
  }

 private:
  template <class Entry>
  std::span<const Entry> Table(uint64_t offset, uint64_t count) const {
    if (offset + count * sizeof(Entry) > fBytes.size()) return {};
    return {reinterpret_cast<const Entry*>(fBytes.data() + offset), count};
  }
  const Elf64_Ehdr& Header() const { return *reinterpret_cast<const Elf64_Ehdr*>(fBytes.data()); }
  const char* TextAt(uint32_t table, uint32_t offset) const {
    return fBytes.data() + fSections[table].sh_offset + offset;
  }

  void ReadSymbols(const Elf64_Shdr& table) {
    fSymbols = Table<Elf64_Sym>(table.sh_offset, table.sh_size / sizeof(Elf64_Sym));
    fSymbolNames = table.sh_link;
    for (const Elf64_Sym& symbol : fSymbols) {
      const int type = ELF64_ST_TYPE(symbol.st_info);
      // Special indices such as SHN_ABS lie above the number of sections and drop out here, so the
      // index can be used for fNodesAt.
      const bool isDefined = symbol.st_shndx != SHN_UNDEF && symbol.st_shndx < fSections.size();
      if (!isDefined || (type != STT_FUNC && type != STT_OBJECT)) continue;
      const auto node = static_cast<int32_t>(fGraph.fNodes.size());
      Node& added = fGraph.fNodes.emplace_back();
      added.name = TextAt(fSymbolNames, symbol.st_name);
      // The last object is the one being read, because AddObject appends it before it calls Read.
      added.object = static_cast<int32_t>(fGraph.fObjects.size()) - 1;
      added.isFunction = type == STT_FUNC;
      // In an object file a symbol's value counts from the start of its section, so this is an
      // offset as well.
      added.end = symbol.st_value + symbol.st_size;
      fNodesAt[symbol.st_shndx][symbol.st_value] = node;
      // Inline functions are defined in many files; the first definition keeps the name. Local
      // names are left out because different files may use the same one.
      if (ELF64_ST_BIND(symbol.st_info) != STB_LOCAL) fGraph.fByName.try_emplace(added.name, node);
    }
  }

  // That holds the byte; -1: none does. What fills a container has no name: it is one for each
  // section.
  int32_t NodeAt(size_t section, int64_t offset) {
    const std::map<uint64_t, int32_t>& nodes = fNodesAt[section];
    const auto place = static_cast<uint64_t>(std::max<int64_t>(offset, 0));
    // The symbol that begins last at or before the place: with symbols at 0 and 32, place 31
    // belongs to the first and 40 to the second.
    const auto behind = nodes.upper_bound(place);
    const int32_t node = behind == nodes.begin() ? -1 : std::prev(behind)->second;
    const bool isCode = fSections[section].sh_flags & SHF_EXECINSTR;
    // In code the end does not matter, so bytes behind a function count as part of it. In data
    // such bytes go to the nameless node.
    if (isCode || (node >= 0 && place < fGraph.fNodes[node].end)) return node;
    // Refers into fNamelessIn, so it stays valid when fNodes grows below.
    int32_t& nameless = fNamelessIn[section];
    if (nameless < 0) {
      nameless = static_cast<int32_t>(fGraph.fNodes.size());
      fGraph.fNodes.emplace_back().object = static_cast<int32_t>(fGraph.fObjects.size()) - 1;
    }
    return nameless;
  }

  void ReadReferences(const Elf64_Shdr& table) {
    // For a table of relocations sh_info is the section that they change, and so the one the
    // references come from.
    const size_t section = table.sh_info;
    const std::string_view name = TextAt(Header().e_shstrndx, fSections[section].sh_name);
    // Sections that are not loaded, such as debug information, mention functions without using
    // them.
    if (!(fSections[section].sh_flags & SHF_ALLOC) || IsBookkeeping(name)) return;
    // Pointers in .init_array are called at the start of the program, so they count as uses as
    // soon as something else of the object is reached.
    const bool isStart = name.starts_with(".init_array");
    for (const Elf64_Rela& reference :
         Table<Elf64_Rela>(table.sh_offset, table.sh_size / sizeof(Elf64_Rela))) {
      const int32_t from = NodeAt(section, static_cast<int64_t>(reference.r_offset));
      const Elf64_Sym& target = fSymbols[ELF64_R_SYM(reference.r_info)];
      // The definition may lie in an object that has not been read yet, so the name is kept.
      if (ELF64_ST_BIND(target.st_info) != STB_LOCAL) {
        if (from >= 0)
          fGraph.fNodes[from].usesNames.push_back(TextAt(fSymbolNames, target.st_name));
        continue;
      }
      if (target.st_shndx >= fSections.size()) continue;
      // Relative ones count from behind the four bytes that they fill.
      const bool isAbsolute = ELF64_R_TYPE(reference.r_info) == R_X86_64_64;
      // A relative reference to offset 64 is stored with 60, as the processor counts from the end
      // of the field; the 4 makes up for that.
      const int64_t place =
          static_cast<int64_t>(target.st_value) + reference.r_addend + (isAbsolute ? 0 : 4);
      const int32_t to = NodeAt(target.st_shndx, place);
      if (to >= 0 && isStart) fGraph.fObjects.back().initialisers.push_back(to);
      if (to >= 0 && from >= 0 && to != from) fGraph.fNodes[from].uses.push_back(to);
    }
  }

  // Where code reaches functions of its own file, the assembler has filled the distance in.
  void ReadCallsInside(size_t section) {
    const std::span<const uint8_t> code =
        Table<uint8_t>(fSections[section].sh_offset, fSections[section].sh_size);
    // Tries every byte as the start of an instruction, as it does not know where they begin. A
    // chance match can add an edge but not remove one, so at worst a function wrongly counts as
    // used. The limit keeps two bytes of instruction and four of distance inside the section.
    for (size_t at = 0; at + 6 < code.size(); ++at) {
      const uint8_t first = code[at], second = code[at + 1];
      // E8 is a call and E9 a jump. Below, 0F 80 to 0F 8F are conditional jumps, and 8D with these
      // bits is a lea relative to the instruction pointer, which takes an address.
      const bool calls = first == 0xE8 || first == 0xE9;
      const bool jumpsOrLoads =
          (first == 0x0F && (second & 0xF0) == 0x80) || (first == 0x8D && (second & 0xC7) == 0x05);
      if (!calls && !jumpsOrLoads) continue;
      const size_t place = at + (calls ? 1 : 2);
      int32_t distance;
      std::memcpy(&distance, &code[place], sizeof distance);
      // Counted from behind the distance: a call at 16 has it at 17, so with 11 it leads to 17 + 4
      // + 11 = 32.
      const auto target = static_cast<uint64_t>(static_cast<int64_t>(place + 4) + distance);
      // Only the exact start of a symbol counts, which drops jumps within a function and most
      // chance matches.
      const auto to = fNodesAt[section].find(target);
      const int32_t from = NodeAt(section, static_cast<int64_t>(at));
      if (to != fNodesAt[section].end() && from >= 0)
        fGraph.fNodes[from].uses.push_back(to->second);
    }
  }

  CallGraph& fGraph;
  // The spans below point into these bytes.
  const std::string fBytes;
  std::span<const Elf64_Shdr> fSections;
  std::span<const Elf64_Sym> fSymbols;
  uint32_t fSymbolNames = 0;
  std::vector<std::map<uint64_t, int32_t>> fNodesAt;  // by section and place
  std::vector<int32_t> fNamelessIn;                   // by section; -1: nothing yet
};

// A file that can't be opened gives no bytes and fails the same test as one of another format; the
// graph is then unchanged.
bool CallGraph::AddObject(const std::string& path, Use use) {
  std::ifstream file(path, std::ios::binary);
  Reader reader(*this, {std::istreambuf_iterator<char>(file), {}});
  if (!reader.IsObjectFile()) return false;
  fObjects.push_back({path, use, {}});
  reader.Read();
  return true;
}

void CallGraph::Reach(int32_t node) {
  // Marked before its uses are followed, so cycles come to an end and a node is opened once.
  if (std::exchange(fNodes[node].isReached, true)) return;
  fOpen.push_back(node);
  // The list is taken out of the object first, so its initialisers are followed once, although
  // they belong to the same object and come back here.
  for (const int32_t start : std::exchange(fObjects[fNodes[node].object].initialisers, {}))
    Reach(start);
}

void CallGraph::ReachName(const std::string& name) {
  // Names that no added object defines, such as those of the C library, lead nowhere.
  if (const auto found = fByName.find(name); found != fByName.end()) Reach(found->second);
}

// Not those that the compiler makes of them, nor of templates from elsewhere.
bool CallGraph::IsOwnFunction(const Node& node) const {
  // These are the mangled beginnings of names in namespace zv; the K marks const members.
  return node.isFunction && fObjects[node.object].use == Use::kLibrary &&
         (node.name.starts_with("_ZN2zv") || node.name.starts_with("_ZNK2zv")) &&
         node.name.find('.') == node.name.npos && node.name.find("UlvE") == node.name.npos;
}

std::vector<CallGraph::Function> CallGraph::FindUnreached() {
  // Everything in a program object counts as needed, called or not.
  for (size_t node = 0; node < fNodes.size(); ++node)
    if (fObjects[fNodes[node].object].use == Use::kProgram) Reach(static_cast<int32_t>(node));
  while (!fOpen.empty()) {
    const int32_t node = fOpen.back();
    fOpen.pop_back();
    for (const int32_t used : fNodes[node].uses) Reach(used);
    for (const std::string& used : fNodes[node].usesNames) ReachName(used);
  }
  // Constructors and functions of headers exist several times.
  std::set<std::string> reached, seen;
  // The copies have different nodes or mangled names but the same plain name, so one reached copy
  // clears the others. An unreached name is listed once, with the first object that has it.
  for (const Node& node : fNodes)
    if (node.isReached && IsOwnFunction(node)) reached.insert(Demangle(node.name));
  std::vector<Function> unreached;
  for (const Node& node : fNodes) {
    if (node.isReached || !IsOwnFunction(node)) continue;
    std::string name = Demangle(node.name);
    if (!reached.contains(name) && seen.insert(name).second)
      unreached.push_back({std::move(name), fObjects[node.object].path});
  }
  return unreached;
}

}  // namespace zv
