/*
 * Loads shared objects, alone as fragments or inside bundle folders, and looks up what they
 * export. GetDiskFragment and CFBundleLoadExecutable both go through LoadCode, which checks the
 * file for missing parts before the dynamic loader sees it. Lookups go through FindExport, which
 * accepts symbols of the module itself and not those of its libraries. A bundle reads its
 * Info.plist when created but its code only on request, so function lookups give null until
 * CFBundleLoadExecutable has succeeded.
 */
#include "platform/files/modules.h"

#include <dlfcn.h>
#include <elf.h>
#include <link.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "platform/files/whole_file.h"

namespace zv {

// One is made for each successful GetDiskFragment and deleted by CloseConnection; `code` is the
// handle from dlopen.
struct Fragment {
  void* code;
};

namespace {

namespace fs = std::filesystem;

constexpr char kMainName[] = "ZvFragmentMain";

// What the module itself exports; the search goes on to the libraries that it uses.
void* FindExport(void* code, const std::string& name, SymbolClass* symbolClass) {
  // dlsym also searches the libraries that the module depends on. An address counts only if the
  // object it lies in, found by dladdr1, has the load address of `code`. `symbolClass` is written
  // on success alone.
  void* address = dlsym(code, name.c_str());
  Dl_info info;
  const ElfW(Sym)* symbol = nullptr;
  const link_map* module = nullptr;
  if (!address || !dladdr1(address, &info, (void**)&symbol, RTLD_DL_SYMENT) || !symbol ||
      dlinfo(code, RTLD_DI_LINKMAP, &module) != 0 ||
      reinterpret_cast<uintptr_t>(info.dli_fbase) != module->l_addr)
    return nullptr;
  const int type = ELF64_ST_TYPE(symbol->st_info);
  *symbolClass = type == STT_FUNC || type == STT_GNU_IFUNC ? kCodeSymbol : kDataSymbol;
  return address;
}

// Refuses data, which a caller would otherwise jump into.
void* FindFunction(void* code, const std::string& name) {
  SymbolClass symbolClass;
  void* address = FindExport(code, name, &symbolClass);
  return address && symbolClass == kCodeSymbol ? address : nullptr;
}

// Writes a length byte and at most 255 bytes of text; a null `out` is allowed.
void SetText(std::string_view text, Str255 out) {
  if (!out) return;
  out[0] = static_cast<unsigned char>(std::min<size_t>(text.size(), 255));
  std::copy_n(text.begin(), out[0], out + 1);
}

// The loader maps what the headers say, and the program would die of what isn't there, as when a
// file was copied in part. What is no library at all the loader finds out.
bool IsCutOff(const std::string& path) {
  // Opened at the end, so that tellg gives the size. A file that can't be opened counts as size 0,
  // fails the read below and is left for dlopen to report.
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  const auto size = static_cast<uint64_t>(std::max<std::streamoff>(file.tellg(), 0));
  ElfW(Ehdr) head{};
  file.seekg(0);
  if (!file.read(reinterpret_cast<char*>(&head), sizeof head) ||
      !std::equal(head.e_ident, head.e_ident + SELFMAG, ELFMAG))
    return false;
  // Linkers usually put the section table last, so its end shows most cuts: a table at 8000 with
  // 30 entries of 64 bytes ends at 9920, too far for a file of 9000.
  if (head.e_shoff + uint64_t{head.e_shentsize} * head.e_shnum > size) return true;  // its end
  ElfW(Phdr) part{};
  for (int i = 0; i < head.e_phnum; ++i) {
    file.seekg(static_cast<std::streamoff>(head.e_phoff + uint64_t{head.e_phentsize} * i));
    if (!file.read(reinterpret_cast<char*>(&part), sizeof part)) return true;
    // Subtracting instead of adding keeps huge values from wrapping round, and the first test
    // keeps the difference from going below zero. In a file of 4096 bytes, 1000 bytes at 3500 are
    // cut off, since 3500 > 3096.
    if (part.p_filesz > size || part.p_offset > size - part.p_filesz) return true;
  }
  return false;
}

// Null: `errorText`, if it is there, says why, without the folder, which could leave no room for
// it.
void* LoadCode(const std::string& path, Str255 errorText) {
  const std::string name = fs::path(path).filename();
  if (IsCutOff(path)) return SetText(name + ": file too short", errorText), nullptr;
  // RTLD_NOW reports missing symbols here instead of at a later call, RTLD_LOCAL keeps modules
  // from seeing each other's names, and RTLD_NODELETE keeps the code mapped after dlclose.
  void* code = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
  if (code) return code;
  std::string_view reason = dlerror();
  // Looks for the last slash before the first ": " only, so slashes in the reason itself survive:
  // "/a/b/X.so: undefined symbol: f" becomes "X.so: undefined symbol: f".
  const size_t folderEnd = reason.substr(0, reason.find(": ")).rfind('/');
  if (folderEnd != reason.npos) reason.remove_prefix(folderEnd + 1);
  SetText(reason, errorText);
  return nullptr;
}

// `code` is null until the executable is loaded, `info` when there is no readable Info.plist.
struct CodeBundle final : CFBundle {
  void* code = nullptr;
  CFOwned<CFObject> info;
};

// Null for the main bundle and the system's own, whose code is always there.
const CodeBundle* AsCodeBundle(const CFBundle* bundle) {
  return dynamic_cast<const CodeBundle*>(bundle);
}

CFOwned<CFObject> ReadInfo(const std::string& path) {
  CFData data;
  if (ReadWholeFile(path + "/Contents/Info.plist", &data.bytes) != 0) return nullptr;
  return CFPropertyListCreateFromXMLData(&data);
}

std::string InfoText(const CFBundle* bundle, std::u16string_view key) {
  const CFDictionary* info = CFBundleGetInfoDictionary(bundle);
  const CFString* value = info ? CFDictionaryGetValue<CFString>(info, key) : nullptr;
  std::string text;
  if (value) TextFromUnicode(value->text, kTextEncodingUTF8, text);
  return text;
}

// Without an entry, "/a/Foo.bundle" gives "Foo".
std::string ExecutableName(const CFBundle* bundle) {
  const std::string name = InfoText(bundle, u"CFBundleExecutable");
  return name.empty() ? fs::path(bundle->path).stem().string() : name;
}

// Takes exactly four bytes, the first becoming the highest: "BNDL" is 0x424E444C. Other lengths
// give `otherwise`.
OSType CodeOfText(const std::string& text, OSType otherwise) {
  if (text.size() != 4) return otherwise;
  beu32 code;
  std::copy_n(text.begin(), 4, code.b.begin());
  return code;
}

}  // namespace

OSErr GetDiskFragment(const FSSpec& file, FragmentConnection* connection, void** mainAddress,
                      Str255 errorText) {
  *connection = nullptr;
  // The outputs are cleared before anything can fail, so after kFragmentNoFile the text is empty.
  if (mainAddress) *mainAddress = nullptr;
  SetText("", errorText);
  FSRef ref;
  std::string path;
  if (FSpMakeFSRef(file, &ref) != 0 || FSRefMakePath(ref, &path) != 0) return kFragmentNoFile;
  void* code = LoadCode(path, errorText);
  if (!code) return kFragmentNotLoadable;
  // A fragment without this function still loads.
  if (mainAddress) *mainAddress = FindFunction(code, kMainName);
  *connection = new Fragment{code};
  return 0;
}

// Clears the caller's variable, so closing it again gives kErrParameter; copies of the connection
// are no longer valid.
OSErr CloseConnection(FragmentConnection* connection) {
  if (!*connection) return kErrParameter;
  dlclose((*connection)->code);
  delete *connection;
  *connection = nullptr;
  return 0;
}

OSErr FindSymbol(FragmentConnection connection, ConstStr255Param name, void** address,
                 SymbolClass* symbolClass) {
  // The name is length-prefixed: its first byte is the count.
  const std::string text(name + 1, name + 1 + name[0]);
  *address = connection ? FindExport(connection->code, text, symbolClass) : nullptr;
  return *address ? 0 : kErrNotFound;
}

CFOwned<CFBundle> CFBundleCreate(const CFURL* url) {
  std::error_code error;
  // With an error code, a missing folder gives false and throws nothing.
  if (!url || !fs::is_directory(url->path + "/Contents", error)) return nullptr;
  CFOwned<CodeBundle> bundle(new CodeBundle);
  bundle->path = url->path;
  bundle->info = ReadInfo(url->path);
  return bundle;
}

// Loaded code is kept, so a repeated call returns true at once and leaves `errorText` alone. After
// a failure the next call tries again.
Boolean CFBundleLoadExecutable(CFBundle* bundle, Str255 errorText) {
  auto* own = dynamic_cast<CodeBundle*>(bundle);
  if (own && !own->code)
    own->code =
        LoadCode(bundle->path + "/Contents/Linux/" + ExecutableName(bundle) + ".so", errorText);
  return own && own->code;
}

void* CFBundleGetFunctionPointerForName(const CFBundle* bundle, const CFString* name) {
  // A bundle without a path has no module to search, so this one function is answered from the
  // program itself.
  if (bundle->path.empty() && name->text == u"CSCopyMachineName")
    return reinterpret_cast<void*>(&CSCopyMachineName);
  const CodeBundle* own = AsCodeBundle(bundle);
  std::string text;
  return own && own->code && TextFromUnicode(name->text, kTextEncodingUTF8, text)
             ? FindFunction(own->code, text)
             : nullptr;
}

void CFBundleGetPackageInfo(const CFBundle* bundle, OSType* type, OSType* creator) {
  if (type) *type = CodeOfText(InfoText(bundle, u"CFBundlePackageType"), "BNDL"_4);
  if (creator) *creator = CodeOfText(InfoText(bundle, u"CFBundleSignature"), 0);
}

const CFDictionary* CFBundleGetInfoDictionary(const CFBundle* bundle) {
  const CodeBundle* own = AsCodeBundle(bundle);
  return own ? dynamic_cast<const CFDictionary*>(own->info.get()) : nullptr;
}

int16_t CFBundleOpenBundleResourceMap(const CFBundle* bundle) {
  // The resources lie in the data fork of an ordinary file, which is opened for reading.
  const std::string path = bundle->path + "/Contents/Resources/" + ExecutableName(bundle) + ".rsrc";
  FSRef file;
  HFSUniStr255 fork;
  int16_t number;
  FSGetDataForkName(&fork);
  const bool opened =
      FSPathMakeRef(path, &file) == 0 && FSOpenResourceFile(file, fork, kPermRead, &number) == 0;
  return opened ? number : -1;
}

}  // namespace zv
