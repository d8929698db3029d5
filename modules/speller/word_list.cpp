#include "modules/speller/word_list.h"

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "modules/speller/mac_text.h"

namespace {

const MacConverter& FileEncoding() {
  static const MacConverter converter("UTF-8");
  return converter;
}

bool FitsLine(std::string_view text) {
  return std::none_of(text.begin(), text.end(),
                      [](char character) { return static_cast<unsigned char>(character) < ' '; });
}

}  // namespace

bool WordList::Open(const std::string& path, WordList* list) {
  std::ifstream file(path);
  if (!file) return false;
  *list = {};
  list->fPath = path;
  for (std::string line; std::getline(file, line);) {
    if (line.ends_with('\r')) line.pop_back();
    const size_t tab = std::min(line.find('\t'), line.size());
    const std::string word = FileEncoding().ToMac(line.substr(0, tab));
    if (!word.empty())
      list->fWords[word] = tab < line.size() ? FileEncoding().ToMac(line.substr(tab + 1)) : "";
  }
  return true;
}

bool WordList::Add(const std::string& word, const std::string& replacement) {
  if (word.empty() || !FitsLine(word) || !FitsLine(replacement)) return false;
  fWords[word] = replacement;
  return Save();
}

bool WordList::Remove(const std::string& word) { return fWords.erase(word) && Save(); }

bool WordList::Clear() {
  fWords.clear();
  return Save();
}

bool WordList::Accepts(std::string_view word) const {
  const auto accepts = [this](std::string_view form) {
    const auto found = fWords.find(form);
    return found != fWords.end() && found->second.empty();
  };
  return accepts(word) || accepts(Lowercase(word));
}

const std::string* WordList::ReplacementOf(std::string_view word) const {
  const auto found = fWords.find(word);
  return found == fWords.end() || found->second.empty() ? nullptr : &found->second;
}

// The old file stays until the new one is complete.
bool WordList::Save() const {
  if (fPath.empty()) return true;
  const std::string temporary = fPath + ".new";
  std::ofstream file(temporary);
  for (const auto& [word, replacement] : fWords) {
    file << FileEncoding().FromMac(word);
    if (!replacement.empty()) file << '\t' << FileEncoding().FromMac(replacement);
    file << '\n';
  }
  file.close();
  return file && std::rename(temporary.c_str(), fPath.c_str()) == 0;
}
