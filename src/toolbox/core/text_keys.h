// Texts as keys, of records and groups. They mean themselves: to these "@" is a character like any
// other, unless somebody asks for a pattern.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolbox/core/text_compare.h"

namespace zv {

// As "<" and ">" do; equal ones differ in case and accents alone.
TextOrder OrderTexts(std::string_view first, std::string_view second);

// What has the same key belongs to one group, as in reports: there, accents count and case doesn't.
// These keys are ordered like those of TextKey, and then by accents.
std::string TextGroupKey(std::string_view text);

// Where "@" stands for any characters.
enum class Wildcards : uint8_t {
  kAsSet,  // in the database: everywhere, or at the ends of a pattern
  kNone,
  kAtEnds,
};
bool MatchesKey(std::string_view text, std::string_view key, Wildcards wildcards);

}  // namespace zv
