// Texts that all editors share while the program runs: clipboards with numbers, which the user
// fills, and what he has copied last. In the characters that are stored.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "zvvalue.h"

namespace zv {

class VString;

// A piece of a method. In others its names may mean other fields, or none.
struct CopiedCode {
  std::string text;         // as it stood there
  std::string named{};      // with the table of its fields; empty: none of them lacks it
  ZvFieldReference home{};  // the table or subtable whose fields needed no brackets there

  const std::string& For(const ZvFieldReference& otherHome) const;
};

constexpr int32_t kNumberedClipboards = 10;

// Empty: nothing was put there, or there is none of this number, from 0.
CopiedCode GetNumberedClipboard(int32_t number);
void SetNumberedClipboard(int32_t number, const CopiedCode& code);

// The last 10 stay. One that is there keeps its place.
void PushCopyHistory(const CopiedCode& code);

// What a menu offers: what was copied, and then what the clipboards hold.
struct KeptText {
  std::string title;
  CopiedCode code;
};
std::vector<KeptText> ListKeptTexts();

// The clipboard of the system. `plain` is for all else than methods.
void PutCodeOnClipboard(const CopiedCode& code, const VString& plain);
std::string GetCodeOfClipboard(const ZvFieldReference& home);  // empty: it holds no text

}  // namespace zv
