/*
 * Answers for one client whether a word is right, what replaces it and what could be meant
 * instead. OpenMain follows a descriptor file to a pair of Hunspell files and wraps them in a
 * MainDictionary, which converts between Mac Roman and the encoding of the dictionary. User lists
 * and main dictionaries are kept by number, and the questions go through the session's own lists
 * and all that is open.
 */
#include "modules/speller/session.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <hunspell/hunspell.hxx>

#include "modules/speller/mac_text.h"
#include "spellkit.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kTag = "ZvSpell1";
constexpr size_t kPathOffset = 28;  // behind the language code
constexpr char kSystemFolder[] = "/usr/share/hunspell";

// The dictionary that a descriptor file leads to, without its extensions; empty: none.
fs::path FindDictionary(const fs::path& descriptor) {
  std::ifstream file(descriptor, std::ios::binary);
  std::string text{std::istreambuf_iterator<char>(file), {}};
  if (!text.starts_with(kTag) || text.size() <= kPathOffset) return {};
  // Without a zero byte, find gives npos and the length stays huge, so substr takes all the rest.
  // The size check above keeps the offset inside the text.
  const std::string name = text.substr(kPathOffset, text.find('\0', kPathOffset) - kPathOffset);
  // A dictionary beside the descriptor wins over one of the same name in the system folder.
  for (const fs::path& folder : {descriptor.parent_path(), fs::path(kSystemFolder)}) {
    const fs::path base = folder / name;
    std::error_code error;
    if (fs::exists(base.string() + ".aff", error) && fs::exists(base.string() + ".dic", error))
      return base;
  }
  return {};
}

}  // namespace

class MainDictionary {
 public:
  explicit MainDictionary(const std::string& base)
      : fWords((base + ".aff").c_str(), (base + ".dic").c_str()),
        fEncoding(fWords.get_dict_encoding()) {}

  bool Accepts(std::string_view word) {
    // An empty result means that the dictionary's encoding lacks a character of the word, so the
    // word can't be in it.
    const std::string converted = Convert(word);
    return !converted.empty() && fWords.spell(converted);
  }

  std::vector<std::string> Suggest(std::string_view word) {
    const std::string converted = Convert(word);
    if (converted.empty()) return {};
    std::vector<std::string> suggestions = fWords.suggest(converted);
    // A suggestion that Mac Roman can't hold becomes empty here and is erased below.
    for (std::string& suggestion : suggestions) suggestion = fEncoding.ToMac(suggestion);
    std::erase(suggestions, "");
    return suggestions;
  }

 private:
  // Dictionaries know the straight apostrophe only.
  std::string Convert(std::string_view word) const {
    std::string straight(word);
    std::replace(straight.begin(), straight.end(), kCurlyApostrophe, '\'');
    return fEncoding.FromMac(straight);
  }

  // Must stay before fEncoding, whose initializer asks it for the encoding.
  Hunspell fWords;
  MacConverter fEncoding;
};

// Constructor and destructor are defined here because the header only declares MainDictionary, and
// unique_ptr needs the complete type to delete it.
Session::Session() = default;
Session::~Session() = default;

uint16_t Session::OpenMain(const std::string& descriptorPath, std::string* name) {
  const fs::path base = FindDictionary(descriptorPath);
  if (base.empty()) return 0;
  *name = base.filename();
  // Main and user dictionaries draw from one counter: after a main dictionary with number 1, a
  // user list gets 2.
  fMain[++fLastNumber] = std::make_unique<MainDictionary>(base);
  return fLastNumber;
}

bool Session::CloseMain(uint16_t dictionary) { return fMain.erase(dictionary); }

uint16_t Session::OpenUser(const std::string& path) {
  WordList list;
  if (!WordList::Open(path, &list)) return 0;
  fUser[++fLastNumber] = std::move(list);
  return fLastNumber;
}

bool Session::CloseUser(uint16_t dictionary) { return fUser.erase(dictionary); }

// The pointer into fUser holds until that list is closed, since a map doesn't move its entries
// when others come or go.
WordList* Session::List(uint16_t dictionary) {
  if (dictionary == kSpellIgnored) return &fIgnored;
  if (dictionary == kSpellReplacements) return &fReplacements;
  const auto found = fUser.find(dictionary);
  return found == fUser.end() ? nullptr : &found->second;
}

bool Session::Accepts(std::string_view word) const {
  return fIgnored.Accepts(word) ||
         std::any_of(fUser.begin(), fUser.end(),
                     [&](const auto& list) { return list.second.Accepts(word); }) ||
         std::any_of(fMain.begin(), fMain.end(),
                     [&](const auto& dictionary) { return dictionary.second->Accepts(word); });
}

// The session's own replacements come first, then the user lists in the order of their numbers.
const std::string* Session::ReplacementOf(std::string_view word) const {
  if (const std::string* replacement = fReplacements.ReplacementOf(word)) return replacement;
  for (const auto& [number, list] : fUser)
    if (const std::string* replacement = list.ReplacementOf(word)) return replacement;
  return nullptr;
}

// Keeps the order of the dictionaries' numbers and, within each, that of Hunspell. A suggestion
// that several dictionaries make stays at its first place.
std::vector<std::string> Session::Suggest(std::string_view word) const {
  std::vector<std::string> all;
  for (const auto& [number, dictionary] : fMain)
    for (std::string& suggestion : dictionary->Suggest(word))
      if (std::find(all.begin(), all.end(), suggestion) == all.end())
        all.push_back(std::move(suggestion));
  return all;
}
