// One client of the speller: its dictionaries and the lists that live as long as it.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "modules/speller/word_list.h"

class MainDictionary;

class Session {
 public:
  Session();
  ~Session();

  // The number of the dictionary, 0 when it can't be used. `name` is what its files are called.
  uint16_t OpenMain(const std::string& descriptorPath, std::string* name);
  bool CloseMain(uint16_t dictionary);
  uint16_t OpenUser(const std::string& path);
  bool CloseUser(uint16_t dictionary);

  // Also of the session's own lists; null: no such list.
  WordList* List(uint16_t dictionary);

  bool Accepts(std::string_view word) const;
  const std::string* ReplacementOf(std::string_view word) const;  // null: none
  std::vector<std::string> Suggest(std::string_view word) const;

 private:
  uint16_t fLastNumber = 0;
  std::map<uint16_t, std::unique_ptr<MainDictionary>> fMain;
  std::map<uint16_t, WordList> fUser;
  WordList fIgnored, fReplacements;
};
