/*
 * Keeps a list of words with optional replacements, in memory or in a UTF-8 file that several
 * programs may share. Add, Remove and Clear all pass through Change, which for a file takes the
 * lock, reads the list again, applies the change and saves. Accepts and ReplacementOf answer from
 * memory, as it was after the last read or change.
 */
#include "modules/speller/word_list.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "modules/speller/mac_text.h"

namespace {

const MacConverter& FileEncoding() {
  static const MacConverter converter("UTF-8");
  return converter;
}

// Tabs and line ends separate the parts of the file. The cast matters: where char is signed, Mac
// Roman letters from 0x80 on would be negative and count as control characters.
bool FitsLine(std::string_view text) {
  return std::none_of(text.begin(), text.end(),
                      [](char character) { return static_cast<unsigned char>(character) < ' '; });
}

// Each program that has the list open changes it in its turn.
class Turn {
 public:
  // Locks a file beside the list, because Save puts a new file in the place of the list and a lock
  // would stay with the old one.
  explicit Turn(const std::string& path)
      : fFile(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (fFile >= 0) flock(fFile, LOCK_EX);
  }
  ~Turn() {
    if (fFile >= 0) close(fFile);
  }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  const int fFile;
};

}  // namespace

bool WordList::Open(const std::string& path, WordList* list) {
  *list = {};
  list->fPath = path;
  return list->Read();
}

// When the file can't be opened, the words in memory stay as they are.
bool WordList::Read() {
  std::ifstream file(fPath);
  if (!file) return false;
  fWords.clear();
  for (std::string line; std::getline(file, line);) {
    if (line.ends_with('\r')) line.pop_back();
    // "teh\tthe" gives tab 3, word "teh" and replacement "the". Without a tab, the whole line is
    // the word.
    const size_t tab = std::min(line.find('\t'), line.size());
    const std::string word = FileEncoding().ToMac(line.substr(0, tab));
    if (!word.empty())
      fWords[word] = tab < line.size() ? FileEncoding().ToMac(line.substr(tab + 1)) : "";
  }
  return true;
}

bool WordList::Add(const std::string& word, const std::string& replacement) {
  if (word.empty() || !FitsLine(word) || !FitsLine(replacement)) return false;
  return Change([&](WordMap& words) {
    words[word] = replacement;
    return true;
  });
}

bool WordList::Remove(const std::string& word) {
  return Change([&](WordMap& words) { return words.erase(word) > 0; });
}

bool WordList::Clear() {
  return Change([](WordMap& words) {
    words.clear();
    return true;
  });
}

// What others have learned meanwhile stays.
bool WordList::Change(const std::function<bool(WordMap&)>& change) {
  if (fPath.empty()) return change(fWords);
  const Turn turn(fPath);
  // Refills fWords, so pointers from ReplacementOf don't outlive a change. The lock is held until
  // Save has returned.
  Read();
  return change(fWords) && Save();
}

bool WordList::Accepts(std::string_view word) const {
  const auto accepts = [this](std::string_view form) {
    const auto found = fWords.find(form);
    return found != fWords.end() && found->second.empty();
  };
  // "paris" in the list accepts "Paris" and "PARIS", but "Paris" in the list accepts only itself.
  // Words with a replacement are not accepted.
  return accepts(word) || accepts(Lowercase(word));
}

const std::string* WordList::ReplacementOf(std::string_view word) const {
  const auto found = fWords.find(word);
  return found == fWords.end() || found->second.empty() ? nullptr : &found->second;
}

// The old file stays until the new one is complete.
bool WordList::Save() const {
  const std::string temporary = fPath + ".new";
  std::ofstream file(temporary);
  for (const auto& [word, replacement] : fWords) {
    file << FileEncoding().FromMac(word);
    if (!replacement.empty()) file << '\t' << FileEncoding().FromMac(replacement);
    file << '\n';
  }
  // Closing writes what is still buffered, so a full disk shows in the state of the stream before
  // the rename.
  file.close();
  return file && std::rename(temporary.c_str(), fPath.c_str()) == 0;
}
