/*
 * Loads a speller kit from a bundle at run time and wraps one of its sessions, with the
 * dictionaries of one language, in a SpellerSession. Open does this in a fixed order: find the
 * bundle, start the kit, open dictionaries and word lists, and last the personal dictionary. Words
 * then go through Check, whose answers lie in fArea until the next call. The end keeps the usual
 * session in gSpeller and those for other dialects in gOfDialects; both are shared, so a running
 * check keeps its session when they are replaced.
 */
#include "toolbox/controls/spelling/speller.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <utility>

#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "resources/toolbox/spelling.h"
#include "toolbox/core/extensions_folder.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {

// The entry points of the kit, null until Start has found them. Their types come from the kit's
// header, so a call is checked against its declaration.
struct SpellKit {
  decltype(&Spell_Initialize) initialize = nullptr;
  decltype(&Spell_Set_Options) setOptions = nullptr;
  decltype(&Spell_Open_Main_Dictionary) openMain = nullptr;
  decltype(&Spell_Close_Main_Dictionary) closeMain = nullptr;
  decltype(&Spell_Open_User_Dictionary) openUser = nullptr;
  decltype(&Spell_Close_User_Dictionary) closeUser = nullptr;
  decltype(&Spell_Add_User_Dictionary) add = nullptr;
  decltype(&Spell_Clear_User_Dictionary) clear = nullptr;
  decltype(&Spell_Check) check = nullptr;
  decltype(&Spell_Terminate) terminate = nullptr;
};

namespace {

namespace fs = std::filesystem;

// The first part of fArea, for the texts of an answer. The other 496 of its 4096 bytes are the
// kit's work space.
constexpr size_t kAnsweredTexts = 3600;
enum TextItem : int16_t { kKitText, kLanguageText };
constexpr int32_t kNorwegian = 9;  // its kit has plain names

// The upper half names the family and the lower half a variant: 0x20010 is of family 2, which is
// also its index in kFamilies.
int32_t FamilyOf(int32_t language) { return language >> 16; }

struct Range {
  int32_t first, last;
};
// Both ends belong to a range. A new family here needs its folder in kFamilies, which Open indexes
// without a further check.
constexpr Range kLanguages[] = {
    {0x10000, 0x10000}, {0x10040, 0x10040}, {0x10080, 0x10080}, {0x10090, 0x10090},
    {0x10100, 0x10100}, {0x10180, 0x10180}, {0x10200, 0x10200}, {0x10280, 0x10280},
    {0x10290, 0x10290}, {0x11000, 0x11000}, {0x20000, 0x20001}, {0x20010, 0x20011},
    {0x20020, 0x20020}, {0x20030, 0x20030}, {0x20100, 0x20100}, {0x20120, 0x20120},
    {0x20200, 0x20200}, {0x20220, 0x20220}, {0x30000, 0x30000}, {0x30100, 0x30113},
    {0x30201, 0x30201}, {0x40000, 0x40000}, {0x40010, 0x40011}, {0x40020, 0x40021},
    {0x40030, 0x40030}, {0x40040, 0x40040}, {0x40050, 0x40050}, {0x40060, 0x40060},
    {0x40070, 0x40070}, {0x40080, 0x40091}, {0x90000, 0x90000}, {0x90100, 0x90100},
    {0x90200, 0x90200}};

bool IsSupportedSpellLanguage(int32_t language) {
  return std::ranges::any_of(kLanguages, [language](const Range& range) {
    return language >= range.first && language <= range.last;
  });
}

// Folders beside the dictionaries, with lists of words.
constexpr const char* kFamilies[] = {
    "",         "English",   "German",   "Spanish",      "French",    "Italian",       "Portuguese",
    "Dutch",    "Danish",    "Norsk",    "Finnish",      "Swedish",   "Icelandic",     "Lithuanian",
    "Estonian", "Latvian",   "Russian",  "Czech",        "Polish",    "CroatoSerbian", "Slovak",
    "Sloven",   "Bulgarian", "Rumanian", "Byelorussian", "Ukrainian", "Albanian",      "Greek",
    "Turkish",  "Catalan",   "Basque",   "Macedonian",   "Bosnian",   "Armenian"};

std::string SpellingFolder() {
  const std::string extensions = ExtensionsFolder();
  const PStr<255> name = GetIndexedString(kSpellingFolderText);
  return extensions.empty() || name.IsEmpty() ? std::string()
                                              : extensions + "/" + std::string(name.View());
}

// Only the lower 16 bits tell of an error; whatever stands above them is ignored.
bool Succeeded(uint64_t result) { return (result & 0xFFFF) == 0; }

// The kit's header has an FSRef of its own beside the one of this namespace. Both have the same
// size, so the bytes are copied across.
bool MakeKitRef(const std::string& path, ::FSRef& out) {
  FSRef ref;
  static_assert(sizeof ref == sizeof out);
  if (FSPathMakeRef(path, &ref) != 0) return false;
  std::memcpy(&out, &ref, sizeof out);
  return true;
}

// 0: the file is none that describes a dictionary.
int32_t LanguageOfDictionary(const fs::path& path) {
  constexpr size_t kPlace = 24;
  std::ifstream file(path, std::ios::binary);
  uint8_t head[kPlace + 4];
  // Needs 28 bytes; a shorter file gives 0, which matches no supported language.
  if (!file.read(reinterpret_cast<char*>(head), sizeof head)) return 0;
  const uint8_t* code = head + kPlace;
  // The number is stored with its highest byte first: 0, 2, 0, 16 make 0x20010.
  return code[0] << 24 | code[1] << 16 | code[2] << 8 | code[3];
}

// The variants of English are kept apart: 0x10040 doesn't serve 0x10000. Elsewhere the family is
// enough, so 0x20010 serves 0x20000.
bool IsForLanguage(int32_t dictionary, int32_t language) {
  const bool isEnglish = FamilyOf(language) == 1;
  return isEnglish ? dictionary == language : FamilyOf(dictionary) == FamilyOf(language);
}

std::vector<fs::path> FilesIn(const std::string& folder, const char* extension) {
  std::vector<fs::path> files;
  // With an error code nothing is thrown, and a folder that doesn't exist simply has no files.
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error)) {
    if (entry->path().extension() == extension && entry->is_regular_file(error))
      files.push_back(entry->path());
  }
  // A directory is listed in no particular order; sorting makes the dictionaries open in the same
  // order each time.
  std::ranges::sort(files);
  return files;
}

// Made when it is missing. Empty: there is no folder for it.
std::string PersonalDictionaryPath(int32_t language) {
  const std::string folder = gSpellerHost.GetPersonalFolder();
  if (folder.empty()) return {};
  // The number is written in decimal, so each language variant has its own file: 0x20000 gives
  // "perso131072.dic".
  const std::string path = folder + "/perso" + std::to_string(language) + ".dic";
  std::error_code error;
  if (!fs::exists(path, error)) std::ofstream file(path);
  return path;
}

// Points into the string, which has to outlive the call, and ends with a zero.
const uint8_t* Bytes(const std::string& text) {
  return reinterpret_cast<const uint8_t*>(text.c_str());
}

}  // namespace

SpellerSession::SpellerSession(const VPath& bundle, int32_t language)
    : fLibrary(bundle), fKit(std::make_unique<SpellKit>()), fLanguage(language) {}

// Looks up each entry point before any is called; a single missing one keeps the kit from being
// initialized. On failure the session is of no use, and Open drops it.
bool SpellerSession::Start() {
  bool isWhole = fLibrary.IsLoaded();
  const auto find = [&](auto& function, const char* plain, const char* mangled) {
    // The Norwegian kit exports plain C names, the other one C++ names with the parameter types
    // encoded in them.
    void* found = fLibrary.GetProcAddress(FamilyOf(fLanguage) == kNorwegian ? plain : mangled);
    function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(found);
    isWhole &= found != nullptr;
  };
  find(fKit->initialize, "Spell_Initialize", "_Z16Spell_InitializePmm");
  find(fKit->setOptions, "Spell_Set_Options", "_Z17Spell_Set_Optionsmmm");
  find(fKit->openMain, "Spell_Open_Main_Dictionary",
       "_Z26Spell_Open_Main_DictionarymmP5FSRefPtS1_Phm");
  find(fKit->closeMain, "Spell_Close_Main_Dictionary", "_Z27Spell_Close_Main_Dictionarymt");
  find(fKit->openUser, "Spell_Open_User_Dictionary", "_Z26Spell_Open_User_DictionarymmP5FSRefttPt");
  find(fKit->closeUser, "Spell_Close_User_Dictionary", "_Z27Spell_Close_User_Dictionarymtl");
  find(fKit->add, "Spell_Add_User_Dictionary", "_Z25Spell_Add_User_DictionarymtPKhS0_");
  find(fKit->clear, "Spell_Clear_User_Dictionary", "_Z27Spell_Clear_User_Dictionarymt");
  find(fKit->check, "Spell_Check", "_Z11Spell_CheckmmP3SISP3SRS");
  find(fKit->terminate, "Spell_Terminate", "_Z15Spell_Terminatem");
  constexpr uint64_t kClient = 0x5A76, kOptions[] = {133, 414};
  return isWhole && Succeeded(fKit->initialize(&fSession, kClient)) &&
         Succeeded(fKit->setOptions(fSession, kOptions[0], kOptions[1]));
}

SpellerSession::~SpellerSession() {
  // 0 means that the kit never opened a session, and then its entry points may be null. Otherwise
  // the dictionaries are closed before the session that they belong to.
  if (fSession == 0) return;
  for (const uint16_t number : fUser) fKit->closeUser(fSession, number, 0);
  for (const uint16_t number : fMain) fKit->closeMain(fSession, number);
  fKit->terminate(fSession);
}

std::shared_ptr<SpellerSession> SpellerSession::Open(int32_t language) {
  const std::string folder = SpellingFolder();
  // This test also keeps the index into kFamilies within its bounds further down.
  if (folder.empty() || !IsSupportedSpellLanguage(language)) return nullptr;
  const bool isNorwegian = FamilyOf(language) == kNorwegian;
  const std::string kit = isNorwegian ? "nlsapinb" : TextOf(kSpellingBundleText);
  FSRef bundle;
  if (FSPathMakeRef(folder + "/" + kit + ".bundle", &bundle) != 0) return nullptr;
  const std::shared_ptr<SpellerSession> session(new SpellerSession(VFolder(bundle), language));
  // From here on each early return is cleaned up by the destructor, which closes whatever has been
  // opened.
  if (!session->Start()) return nullptr;
  if (isNorwegian) session->OpenDictionaries(folder + "/" + kit + ".bundle/Contents/SharedSupport");
  session->OpenDictionaries(folder);
  session->OpenDictionaries(folder + "/" + kFamilies[FamilyOf(language)]);
  // Lists of words alone aren't enough: without a main dictionary ordinary words would be
  // rejected.
  if (session->fMain.empty()) return nullptr;
  const std::string personal = PersonalDictionaryPath(language);
  // If this fails, fPersonal isn't set, and Learn does nothing.
  if (!personal.empty()) session->OpenUser(personal, &session->fPersonal);
  return session;
}

// What the kit refuses is left out.
void SpellerSession::OpenDictionaries(const std::string& folder) {
  for (const fs::path& path : FilesIn(folder, ".dic")) {
    if (IsForLanguage(LanguageOfDictionary(path), fLanguage)) OpenMain(path);
  }
  // Unlike the dictionaries, the lists aren't tested for their language; each one in the folder is
  // opened.
  for (const fs::path& path : FilesIn(folder, ".txt")) OpenUser(path);
}

void SpellerSession::OpenMain(const std::string& path) {
  ::FSRef file;
  // The kit also fills in the spare number and the name, which nothing here uses. The number is
  // kept for closing.
  uint16_t number = 0, spare = 0;
  uint8_t name[256];
  if (MakeKitRef(path, file) &&
      Succeeded(fKit->openMain(fSession, fLanguage, &file, &number, &spare, name, sizeof name)))
    fMain.push_back(number);
}

void SpellerSession::OpenUser(const std::string& path, uint16_t* out) {
  constexpr uint16_t kMode = 1, kKind = 0xFFFE;
  ::FSRef file;
  uint16_t number = 0;
  if (!MakeKitRef(path, file) ||
      !Succeeded(fKit->openUser(fSession, fLanguage, &file, kMode, kKind, &number)))
    return;
  // Reached only when the kit took the file, so `out` never gets the number of a failed one.
  fUser.push_back(number);
  if (out) *out = number;
}

// --- Words ---

bool SpellerSession::Check(uint32_t mode, SIS& input, SRS& result) {
  constexpr size_t kWhole = 4096;
  // Cleared for each call, so no text of an earlier answer is left behind. Views from
  // AnsweredTexts are valid only until the next call.
  fArea.assign(kWhole, 0);
  result = {};
  result.areaSize = kAnsweredTexts;
  result.area = fArea.data();
  result.work = fArea.data() + kAnsweredTexts;
  return Succeeded(fKit->check(fSession, mode, &input, &result));
}

std::string_view SpellerSession::AnsweredTexts() const {
  return {reinterpret_cast<const char*>(fArea.data()), kAnsweredTexts};
}

std::optional<SpellFinding> SpellerSession::FindWord(std::string_view text, bool isStart) {
  // The kit takes the length in 16 bits, so anything beyond 65535 bytes is left out rather than
  // wrapped around.
  text = text.substr(0, UINT16_MAX);
  SIS input{static_cast<uint16_t>(text.size()), reinterpret_cast<const uint8_t*>(text.data()),
            static_cast<uint16_t>(isStart ? 2 : 1)};
  SRS result;
  // A call that fails looks like a text without errors, so the checker goes on to its next
  // portion.
  if (text.empty() || !Check(kSpellFind, input, result)) return std::nullopt;
  return ReadSpellFinding(text, result, AnsweredTexts());
}

std::vector<std::string> SpellerSession::Suggest(std::string_view word) {
  std::vector<std::string> all;
  SRS result;
  uint32_t mode = kSpellSuggest;
  do {
    SIS input{static_cast<uint16_t>(word.size()), reinterpret_cast<const uint8_t*>(word.data()), 1};
    // The first round asks for suggestions, each later one for more of them. ReadSuggestions ends
    // the loop when a round brings nothing new or the list is full.
    if (!Check(std::exchange(mode, kSpellSuggestMore), input, result)) break;
  } while (ReadSuggestions(result, AnsweredTexts(), all));
  return all;
}

void SpellerSession::Learn(const std::string& word) {
  // Without a personal dictionary the word is dropped silently.
  if (fPersonal != 0 && !word.empty()) fKit->add(fSession, fPersonal, Bytes(word), nullptr);
}

void SpellerSession::Ignore(const std::string& word) {
  fKit->add(fSession, kSpellIgnored, Bytes(word), nullptr);
}

void SpellerSession::ReplaceAlways(const std::string& word, const std::string& replacement) {
  fKit->add(fSession, kSpellReplacements, Bytes(word), Bytes(replacement));
}

// Empties only the list of replacements; ignored words stay with the session and hold for later
// checks too.
void SpellerSession::ForgetReplacements() { fKit->clear(fSession, kSpellReplacements); }

// --- The one in use ---

namespace {

std::shared_ptr<SpellerSession> gSpeller;
bool gWasAsked = false;  // a missing speller is looked for once
std::map<int32_t, std::shared_ptr<SpellerSession>> gOfDialects;  // by language; null: it is missing

// 0: no kit knows it.
int32_t LanguageForDialect(int32_t dialect) {
  switch (LanguageOfDialect(dialect)) {
    case 7: return 0x20000;
    case 9: return 0x10000;
    case 10: return 0x30000;
    case 12: return 0x40000;
    // Gives 0x90000. Like the other results above 0 it lies in kLanguages, so Open accepts it.
    case 20: return kNorwegian << 16;
    default: return 0;
  }
}

// In the user's language, if the program knows it, else in the program's own. Null where that one's
// dictionary is missing: another one would ask about every word.
std::shared_ptr<SpellerSession> OpenUsualSpeller() {
  constexpr struct {
    std::string_view locale;
    int32_t language;
  } kOfUsers[] = {{"de", 0x20000}, {"es", 0x30000}, {"fr", 0x40000}};
  const std::string locale = SystemLocale();
  for (const auto& [name, language] : kOfUsers)
    if (locale.starts_with(name)) return SpellerSession::Open(language);
  // A text that is no number becomes 0, which Open refuses.
  return SpellerSession::Open(std::atoi(TextOf(kSpellingLanguageText).c_str()));
}

}  // namespace

// A session that is already open is returned whatever language is asked for; SetSpellingLanguage
// is what changes it. After a failure, 0 doesn't search again, but a definite language does.
std::shared_ptr<SpellerSession> GetSpeller(int32_t language) {
  if (!gSpeller && (!gWasAsked || language != 0)) {
    gWasAsked = true;
    gSpeller = language != 0 ? SpellerSession::Open(language) : OpenUsualSpeller();
  }
  return gSpeller;
}

std::shared_ptr<SpellerSession> GetSpellerOfDialect(int32_t dialect) {
  const std::shared_ptr<SpellerSession> used = GetSpeller();
  const int32_t language = LanguageForDialect(dialect);
  // The usual session serves its whole family. With a German one in use, a dialect mapped to
  // 0x20000 gets that session and no second one is opened.
  if (dialect <= 0 || (used && FamilyOf(used->GetLanguage()) == FamilyOf(language))) return used;
  // The entry is made as null before anything is opened, so a missing dictionary is searched for
  // just once. Dialects that no kit knows share the entry for 0, which stays null.
  const auto [known, isNew] = gOfDialects.try_emplace(language);
  if (isNew && language != 0) known->second = SpellerSession::Open(language);
  return known->second;
}

bool SetSpellingLanguage(int32_t language) {
  if (gSpeller && gSpeller->GetLanguage() == language) return true;
  // Opened before the old one is let go, so a failure leaves the speller in use as it was.
  std::shared_ptr<SpellerSession> next = SpellerSession::Open(language);
  if (!next) return false;
  gSpeller = std::move(next);
  return true;
}

void CloseSpeller() {
  gSpeller.reset();
  gOfDialects.clear();
  // Lets the next GetSpeller search again. Sessions that a checker still holds live on until it
  // releases them.
  gWasAsked = false;
}

}  // namespace zv
