// What may be typed into a field: a template with fixed characters and places to fill in, such as a
// phone number, or just a set of characters and a greatest length.
//
// The text form: "#" a place; "!" and a character: the one shown in empty places from here on;
// "&" and a class: what the following places take; "~" and a class: the same in upper case.
// Classes: 9 digits, A capitals, a letters, @ letters and digits, or a list such as "a-f;x" in
// quotes. All else stands in the template as it is. "|" and a name: a form stored in the structure.
//
// Texts are in the Mac set here, as the sets of characters are; positions count from 0.
#pragma once

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

class EntryMask {
 public:
  static constexpr int32_t kUsualLimit = 32000;  // of what a text value holds

  EntryMask() = default;  // takes everything
  explicit EntryMask(PView format);

  bool IsEmpty() const { return fSegments.empty(); }
  bool IsTemplate() const { return !IsEmpty() && !IsFree(); }
  bool IsFree() const { return fSegments.size() == 1 && fSegments[0].first < 0; }  // only a set

  // With a placeholder at every place; empty without a template.
  const std::string& GetTemplate() const { return fTemplate; }
  int32_t CountPlaces() const;  // -1: no template

  // Of free text; 0 stands for the usual one.
  void SetLimit(int32_t length) { fLimit = length; }
  int32_t GetLimit() const { return fLimit ? fLimit : kUsualLimit; }

  std::bitset<256> GetFirstCharacterSet() const;  // what the first place, or free text, takes

  // --- Templates ---

  // Writes the characters into the places of a text that began as the template; those that don't
  // belong there are left out. Answers where the caret goes, -1 when there are no places.
  int32_t Fill(std::string& text, std::string_view characters) const;
  // Up to the last place that was filled. Digits always count as typed; another placeholder only
  // where it may be typed, and with something behind it.
  std::string ReadFilledPlaces(std::string_view text) const;

  struct Step {
    std::optional<char> write;  // over the character at the caret
    int32_t caret;              // where it goes then, with one character selected
    bool isTaken = false;
    bool leaves = false;  // it ran past the last place
  };
  // What a key does, a character or a KeyCharacter, with the caret in a text of that length.
  Step TypeKey(char key, int32_t caret, int32_t length) const;
  // The place for a caret that a click has put somewhere in the text: never behind the first one
  // that is still open.
  int32_t PlaceNear(int32_t caret, std::string_view text) const;
  // Behind all that was typed. The length of the text: it is full.
  int32_t FirstOpenPlace(std::string_view text) const;
  void ClearPlaces(std::string& text, int32_t start, int32_t end) const;

  // --- Free text ---

  // The character as it goes into the text; none: refused.
  std::optional<char> Accept(char character) const;
  std::string Sift(std::string_view characters) const;  // those that Accept takes

 private:
  struct Segment {
    bool isLiteral;
    int32_t first, last;  // -1: free text
    char placeholder;
    std::bitset<256> allowed;
    bool upperCase;

    std::optional<char> Accept(char character) const;
  };
  class Parser;

  const Segment* SegmentAt(int32_t position) const;  // null: none
  const Segment* NextPlaces(const Segment* from) const;
  const Segment* PreviousPlaces(const Segment* from) const;
  int32_t LastPlace(int32_t otherwise) const;

  std::vector<Segment> fSegments;
  std::string fTemplate;
  int32_t fLimit = 0;
};

}  // namespace zv
