// Words that a user added, each with what always replaces it or nothing. Mac Roman.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>

class WordList {
 public:
  WordList() = default;
  // Kept in a UTF-8 file, which is written again after every change. Other programs may change it,
  // too.
  static bool Open(const std::string& path, WordList* list);

  // False: the word isn't one that a line can hold, or the file couldn't be written.
  bool Add(const std::string& word, const std::string& replacement);
  bool Remove(const std::string& word);
  bool Clear();

  // A word in small letters also stands for its forms with capitals.
  bool Accepts(std::string_view word) const;
  const std::string* ReplacementOf(std::string_view word) const;  // null: none
  const std::map<std::string, std::string, std::less<>>& Words() const { return fWords; }

 private:
  using WordMap = std::map<std::string, std::string, std::less<>>;

  bool Read();
  bool Save() const;
  bool Change(const std::function<bool(WordMap&)>& change);

  std::string fPath;  // empty: only in memory
  WordMap fWords;
};
