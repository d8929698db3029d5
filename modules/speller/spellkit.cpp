/*
 * Implements the C-style Spell_ calls on top of Session. Spell_Initialize makes a Session and
 * hands out its address as a number; the calls that work with dictionaries or text turn it back
 * with SessionOf, and Spell_Terminate deletes it. Most of that work runs inside Succeeds, which
 * turns false and exceptions into kFailed. Lists of texts go back to the caller through
 * WriteTexts, one behind the other with a zero byte after each.
 */
#include "spellkit.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <limits>

#include "modules/speller/mac_text.h"
#include "modules/speller/session.h"
#include "zvcalls.h"

namespace {

constexpr unsigned long kDone = 0, kFailed = 1;

// The number is the bare address, unchecked: it has to come from Spell_Initialize and is void
// after Spell_Terminate.
Session& SessionOf(unsigned long session) { return *reinterpret_cast<Session*>(session); }

// No exception may reach the program.
template <class Work>
unsigned long Succeeds(Work work) {
  try {
    return work() ? kDone : kFailed;
  } catch (...) {
    return kFailed;
  }
}

// An empty path when the reference can't be resolved. Neither OpenMain nor OpenUser can read a
// file by that name, so both then return 0.
std::string PathOf(const FSRef* file) {
  uint8_t path[PATH_MAX];
  return FSRefMakePath(file, path, sizeof path) == 0 ? reinterpret_cast<char*>(path) : "";
}

// Null counts as empty: as a replacement it makes Add store a word that is simply accepted, as a
// word it makes Add fail.
std::string TextOf(const unsigned char* text) {
  return text ? reinterpret_cast<const char*>(text) : "";
}

// As many whole texts as fit; their number.
template <class Texts>
uint16_t WriteTexts(const Texts& texts, uint8_t* area, size_t size) {
  uint16_t count = 0;
  for (const std::string& text : texts) {
    // The size has to leave room for the zero byte. With 8 bytes, "their" takes 6, and "the" would
    // need 4 of the remaining 2, so the count is 1. Stopping at the first text that doesn't fit
    // keeps the order without gaps, and size can't fall below zero.
    if (text.size() >= size || count == std::numeric_limits<uint16_t>::max()) break;
    std::memcpy(area, text.c_str(), text.size() + 1);
    area += text.size() + 1;
    size -= text.size() + 1;
    ++count;
  }
  return count;
}

void FindRejected(const Session& session, std::string_view text, SRS* result) {
  result->code = kSpellNothing;
  result->count = 0;
  // Starts at 0, since a new Word is empty, and then goes on behind the word before. Only the
  // first word that needs attention is reported; its offset counts from the beginning of the text.
  for (Word word; (word = FindWord(text, word.start + word.length)).length > 0;) {
    const std::string* replacement = session.ReplacementOf(word.In(text));
    // A replacement beats acceptance: a word that some dictionary knows is still reported when a
    // list replaces it.
    if (!replacement && session.Accepts(word.In(text))) continue;
    result->offset = static_cast<uint16_t>(word.start);
    result->length = static_cast<uint16_t>(word.length);
    if (replacement)
      result->count =
          WriteTexts(std::vector<std::string>{*replacement}, result->area, result->areaSize);
    // The count is also 0 when the replacement doesn't fit into the area; the word is then
    // reported as merely rejected.
    result->code = result->count ? kSpellReplace : kSpellRejected;
    return;
  }
}

}  // namespace

unsigned long Spell_Version(NLVersion* version, unsigned short* first, unsigned short* second) {
  *version = {};
  *first = *second = 0;
  return kDone;
}

unsigned long Spell_Initialize(unsigned long* session, unsigned long) {
  *session = 0;
  // The session was set to 0 before, so that is what the caller finds when memory runs out.
  return Succeeds([&] {
    *session = reinterpret_cast<unsigned long>(new Session);
    return true;
  });
}

unsigned long Spell_Character_Definitions(unsigned long, NLCD* definitions) {
  *definitions = {};
  return kDone;
}

unsigned long Spell_Get_Supported_Options(unsigned long, unsigned long* first,
                                          unsigned long* second) {
  *first = *second = 0;
  return kDone;
}

unsigned long Spell_Get_Options(unsigned long, unsigned long* first, unsigned long* second) {
  *first = *second = 0;
  return kDone;
}

// Accepts whatever is set and ignores it, in keeping with the zeros that the two calls above
// report.
unsigned long Spell_Set_Options(unsigned long, unsigned long, unsigned long) { return kDone; }

unsigned long Spell_Open_Main_Dictionary(unsigned long session, unsigned long, FSRef* file,
                                         unsigned short* dictionary, unsigned short* spare,
                                         unsigned char* name, unsigned long nameSize) {
  *dictionary = *spare = 0;
  return Succeeds([&] {
    std::string found;
    *dictionary = SessionOf(session).OpenMain(PathOf(file), &found);
    // The name is optional. One that is too long for the area is not written, and the dictionary
    // is open all the same.
    if (*dictionary && name) WriteTexts(std::vector<std::string>{found}, name, nameSize);
    return *dictionary != 0;
  });
}

unsigned long Spell_Close_Main_Dictionary(unsigned long session, unsigned short dictionary) {
  // Fails for a number that isn't open, as erase then removes nothing.
  return Succeeds([&] { return SessionOf(session).CloseMain(dictionary); });
}

unsigned long Spell_Open_User_Dictionary(unsigned long session, unsigned long, FSRef* file,
                                         unsigned short, unsigned short,
                                         unsigned short* dictionary) {
  *dictionary = 0;
  return Succeeds([&] { return (*dictionary = SessionOf(session).OpenUser(PathOf(file))) != 0; });
}

// Changes are in the file already, so there is nothing to discard.
unsigned long Spell_Close_User_Dictionary(unsigned long session, unsigned short dictionary, long) {
  return Succeeds([&] { return SessionOf(session).CloseUser(dictionary); });
}

unsigned long Spell_Add_User_Dictionary(unsigned long session, unsigned short dictionary,
                                        const unsigned char* word,
                                        const unsigned char* replacement) {
  return Succeeds([&] {
    // List also knows kSpellIgnored and kSpellReplacements, so this call fills the session's own
    // lists, too. Those have no path and stay in memory.
    WordList* list = SessionOf(session).List(dictionary);
    return list && list->Add(TextOf(word), TextOf(replacement));
  });
}

unsigned long Spell_Del_User_Dictionary(unsigned long session, unsigned short dictionary,
                                        const unsigned char* word) {
  return Succeeds([&] {
    WordList* list = SessionOf(session).List(dictionary);
    // Fails when the word isn't in the list, not only when the number is unknown.
    return list && list->Remove(TextOf(word));
  });
}

unsigned long Spell_Clear_User_Dictionary(unsigned long session, unsigned short dictionary) {
  return Succeeds([&] {
    WordList* list = SessionOf(session).List(dictionary);
    return list && list->Clear();
  });
}

unsigned long Spell_Get_Entries_User_Dictionary(unsigned long session, unsigned short dictionary,
                                                unsigned short* count) {
  // More than 65535 words are reported as 65535, the most that the count can hold.
  const WordList* list = SessionOf(session).List(dictionary);
  *count = static_cast<uint16_t>(list ? std::min<size_t>(list->Words().size(), 0xFFFF) : 0);
  return list ? kDone : kFailed;
}

unsigned long Spell_List_User_Dictionary(unsigned long session, unsigned short dictionary,
                                         unsigned short first, unsigned short count,
                                         unsigned char* words, unsigned short size) {
  return Succeeds([&] {
    const WordList* list = SessionOf(session).List(dictionary);
    if (!list) return false;
    std::vector<std::string> wanted;
    // Skips `first` words and takes the next `count`: of a, b, c, d with first 1 and count 2 come
    // b and c. The order is that of the map, so a word added between two calls can shift the
    // places behind it.
    for (const auto& [word, replacement] : list->Words()) {
      if (first > 0)
        --first;
      else if (wanted.size() < count)
        wanted.push_back(word);
    }
    WriteTexts(wanted, words, size);
    return true;
  });
}

unsigned long Spell_Check(unsigned long session, unsigned long mode, SIS* input, SRS* result) {
  return Succeeds([&] {
    // The length comes from the caller, so the text needs no zero byte at its end.
    const std::string_view text(reinterpret_cast<const char*>(input->text), input->length);
    if (mode == kSpellFind) {
      FindRejected(SessionOf(session), text, result);
      return true;
    }
    // All suggestions come at once.
    result->code = kSpellNoMore;
    result->count = 0;
    // The whole input is taken as one word here, not searched for words. A mode that is neither of
    // the two gets kSpellNoMore with a count of 0.
    if (mode == kSpellSuggest)
      result->count = WriteTexts(SessionOf(session).Suggest(text), result->area, result->areaSize);
    return true;
  });
}

unsigned long Spell_Terminate(unsigned long session) {
  // Closes whatever dictionaries are still open. The ignored words and the replacements of the
  // session are gone with it.
  delete reinterpret_cast<Session*>(session);
  return kDone;
}
