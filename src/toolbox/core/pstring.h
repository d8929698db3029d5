// Length-prefixed strings: a length byte, then up to 255 characters of 8 bits. Names and most texts
// of the user interface are held so. Positions count from 1; what doesn't fit is cut.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

template <int N>
struct PStr;

// The characters of a string to be read, wherever it lies and however it is stored.
class PView : public std::string_view {
 public:
  PView() = default;
  PView(std::string_view text) : basic_string_view(text) {}
  PView(const std::string& text) : basic_string_view(text) {}
  PView(const char* text) : basic_string_view(text) {}
  PView(ConstStr255Param text)
      : basic_string_view(reinterpret_cast<const char*>(text) + 1, text[0]) {}
  template <int N>
  PView(const PStr<N>& text) : PView(text.View()) {}
};

// Room for a string to be written.
class PBuffer {
 public:
  // `bytes` counts the length byte too; more than 256 are not used.
  PBuffer(unsigned char* text, int32_t bytes)
      : fText(text),
        fRoom(bytes < 1     ? -1
              : bytes > 256 ? 255
                            : bytes - 1) {}
  template <size_t N>
  PBuffer(unsigned char (&text)[N]) : PBuffer(text, static_cast<int32_t>(N)) {}
  template <int N>
  PBuffer(PStr<N>& text) : PBuffer(text.bytes) {}

  // The source may lie in the buffer itself. All bytes behind the text become 0, so that nothing
  // old is stored or sent with a record.
  void Assign(PView text) const;

  operator PView() const {
    if (fRoom < 0) return {};
    return std::string_view(reinterpret_cast<const char*>(fText) + 1,
                            static_cast<size_t>(Length()));
  }
  int32_t Room() const { return fRoom; }  // in characters; -1: there is no buffer
  int32_t Length() const { return fRoom < 0 ? 0 : fText[0] < fRoom ? fText[0] : fRoom; }

 private:
  unsigned char* fText;
  int32_t fRoom;
};

// A string of up to N characters, as it lies in stored records too.
template <int N>
struct PStr {
  static_assert(N > 0 && N < 256);
  unsigned char bytes[N + 1] = {};

  PStr() = default;
  template <class Text>
    requires std::convertible_to<const Text&, PView>
  PStr(const Text& text) {
    PBuffer(*this).Assign(text);
  }

  // For calls of the platform.
  operator ConstStr255Param() const { return bytes; }

  // The length byte of a damaged record may tell of more than there is.
  int32_t Length() const { return bytes[0] < N ? bytes[0] : N; }
  bool IsEmpty() const { return bytes[0] == 0; }
  char CharAt(int32_t position) const { return static_cast<char>(bytes[position]); }
  std::string_view View() const {
    return {reinterpret_cast<const char*>(bytes) + 1, static_cast<size_t>(Length())};
  }
};

template <int N, int M>
bool operator==(const PStr<N>& a, const PStr<M>& b) {
  return a.View() == b.View();
}
template <int N>
bool operator==(const PStr<N>& a, std::string_view b) {
  return a.View() == b;
}

// Position of the first occurrence, 0 when there is none. An empty pattern is found at 1.
int32_t FindPString(PView pattern, PView text);
// In a two-byte script, neither half of a two-byte character counts.
int32_t FindCharInPString(char character, PView text);

// In all of these a source may be the destination itself.

// Inserts before the character at the position. What was there is kept whole, the source is cut.
void InsertPascalString(PView source, PBuffer text, int32_t position);
void DeletePascalChars(PBuffer text, int32_t position, int32_t count);
// a followed by b. When b is the destination, b is kept whole and a is cut.
void AppendPascalString(PBuffer destination, PView a, PView b);
void ConcatPascalStrings(PBuffer destination, std::initializer_list<PView> parts);

// Cuts an extension of up to three characters, with its full stop.
void StripShortExtension(PBuffer name);
// Puts another in its place; a name that has no room for it is left without.
void ReplaceFileExtension(PBuffer name, PView extension);

// The name of an interprocess variable as it is shown: the prefix of the settings in place of "<>".
void PStringWithoutAngleBrackets(PBuffer name);

}  // namespace zv
