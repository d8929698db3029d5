// The speller of the program: the kit that finds misspelt words (spellkit.h), with dictionaries of
// one language. It is loaded when it is first asked for.
//
// A language is a family in the high 16 bits, such as 1 for English, and a variant in the low ones.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/controls/spelling/spell_answers.h"
#include "toolbox/system/files/code_library.h"

namespace zv {

struct SpellKit;  // the functions of a kit

struct SpellerHost {
  // Where the words that the user teaches are kept. Empty: they can't be.
  std::string (*GetPersonalFolder)() = [] { return std::string(); };
};
inline constinit SpellerHost gSpellerHost;

// Texts are Mac Roman.
class SpellerSession {
 public:
  // Null: there is no kit, or no dictionary for the language.
  static std::shared_ptr<SpellerSession> Open(int32_t language);
  ~SpellerSession();
  SpellerSession(const SpellerSession&) = delete;
  SpellerSession& operator=(const SpellerSession&) = delete;

  int32_t GetLanguage() const { return fLanguage; }
  VLibrary& GetLibrary() { return fLibrary; }
  intptr_t GetReference() const { return static_cast<intptr_t>(fSession); }
  uint16_t GetPersonalDictionary() const { return fPersonal; }  // 0: it can't be used

  // The next rejected word. `isStart`: of what is checked.
  std::optional<SpellFinding> FindWord(std::string_view text, bool isStart);
  std::vector<std::string> Suggest(std::string_view word);

  void Learn(const std::string& word);   // for good
  void Ignore(const std::string& word);  // as long as the session lasts
  void ReplaceAlways(const std::string& word, const std::string& replacement);
  void ForgetReplacements();

 private:
  SpellerSession(const VPath& bundle, int32_t language);
  bool Start();
  void OpenMain(const std::string& path);
  void OpenUser(const std::string& path, uint16_t* number = nullptr);
  void OpenDictionaries(const std::string& folder);
  bool Check(uint32_t mode, SIS& input, SRS& result);
  std::string_view AnsweredTexts() const;

  VLibrary fLibrary;
  std::unique_ptr<SpellKit> fKit;
  const int32_t fLanguage;
  uint64_t fSession = 0;
  uint16_t fPersonal = 0;
  std::vector<uint16_t> fMain, fUser;
  std::vector<uint8_t> fArea;
};

// The one in use. Without one, it is opened for the language; 0: the user's own. Null: none.
// Whoever keeps it may go on with it after another language was chosen.
std::shared_ptr<SpellerSession> GetSpeller(int32_t language = 0);
// For texts that are written in a dialect (dialects.h), whichever one is in use; 0 and below: that
// one. Null: there is none.
std::shared_ptr<SpellerSession> GetSpellerOfDialect(int32_t dialect);
// False: there is none for that language, and the old one stays.
bool SetSpellingLanguage(int32_t language);
void CloseSpeller();

}  // namespace zv
