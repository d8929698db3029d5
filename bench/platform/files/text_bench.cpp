/*
 * Times turning MacRoman text into UTF-16 and back, and comparing two names, each beside ICU.
 * TextOf picks a short name or a long article by the benchmark's argument, which shows the cost of
 * a call apart from the cost of a character. The output strings are declared outside the loops, so
 * their memory can serve again in the next pass.
 */
#include <benchmark/benchmark.h>
#include <unicode/ucnv.h>
#include <unicode/ucol.h>

#include <string>

#include "platform/base/text_encodings.h"
#include "platform/files/text_utils.h"

namespace {

// Byte 8E is an accented e in MacRoman, so the text is not pure ASCII and has to be mapped.
const std::string kName = "Andr\x8E Dupont";  // a cell of a list
// Must stand below kName, as globals of a file are initialised from the top down. Each round adds
// 14 bytes, so it stops after 2286 rounds at 32,004.
const std::string kArticle = [] {
  std::string text;
  while (text.size() < 32000) text += kName + ", ";
  return text;
}();

const std::string& TextOf(const benchmark::State& state) {
  return state.range(0) ? kArticle : kName;
}

void MacRomanToUnicode(benchmark::State& state) {
  std::u16string unicode;
  for (auto _ : state) {
    zv::TextToUnicode(TextOf(state), zv::kTextEncodingMacRoman, unicode);
    benchmark::DoNotOptimize(unicode.data());
  }
}
BENCHMARK(MacRomanToUnicode)->Arg(0)->Arg(1);

void MacRomanToUnicode_ICU(benchmark::State& state) {
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open("macintosh", &error);
  const std::string& text = TextOf(state);
  std::u16string unicode;
  for (auto _ : state) {
    // One MacRoman byte makes one UTF-16 unit, so this room is enough. It leaves none for a
    // terminator, which ICU reports as a warning and not as an error, so the next call still runs.
    unicode.resize(text.size());
    ucnv_toUChars(converter, unicode.data(), static_cast<int32_t>(unicode.size()), text.data(),
                  static_cast<int32_t>(text.size()), &error);
    benchmark::DoNotOptimize(unicode.data());
  }
  ucnv_close(converter);
}
BENCHMARK(MacRomanToUnicode_ICU)->Arg(0)->Arg(1);

void MacRomanFromUnicode(benchmark::State& state) {
  std::u16string unicode;
  std::string text;
  zv::TextToUnicode(TextOf(state), zv::kTextEncodingMacRoman, unicode);
  for (auto _ : state) {
    zv::TextFromUnicode(unicode, zv::kTextEncodingMacRoman, text);
    benchmark::DoNotOptimize(text.data());
  }
}
BENCHMARK(MacRomanFromUnicode)->Arg(0)->Arg(1);

void MacRomanFromUnicode_ICU(benchmark::State& state) {
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open("macintosh", &error);
  std::u16string unicode;
  std::string text;
  zv::TextToUnicode(TextOf(state), zv::kTextEncodingMacRoman, unicode);
  for (auto _ : state) {
    // The text came from MacRoman, so each unit goes back into one byte.
    text.resize(unicode.size());
    ucnv_fromUChars(converter, text.data(), static_cast<int32_t>(text.size()), unicode.data(),
                    static_cast<int32_t>(unicode.size()), &error);
    benchmark::DoNotOptimize(text.data());
  }
  ucnv_close(converter);
}
BENCHMARK(MacRomanFromUnicode_ICU)->Arg(0)->Arg(1);

// As long as kName and equal to it for eight characters, so a comparison has to get past the
// accent to the p and the r.
const std::string kOtherName = "Andr\x8E Durand";

void CompareNames(benchmark::State& state) {
  for (auto _ : state) {
    benchmark::DoNotOptimize(zv::CompareText(kName.data(), kOtherName.data(),
                                             static_cast<int32_t>(kName.size()),
                                             static_cast<int32_t>(kOtherName.size())));
  }
}
BENCHMARK(CompareNames);

void CompareNames_ICU(benchmark::State& state) {  // which has them in UTF-16 already
  UErrorCode error = U_ZERO_ERROR;
  UCollator* collator = ucol_open("en_US", &error);
  std::u16string a, b;
  zv::TextToUnicode(kName, zv::kTextEncodingMacRoman, a);
  zv::TextToUnicode(kOtherName, zv::kTextEncodingMacRoman, b);
  for (auto _ : state) {
    benchmark::DoNotOptimize(ucol_strcoll(collator, a.data(), static_cast<int32_t>(a.size()),
                                          b.data(), static_cast<int32_t>(b.size())));
  }
  ucol_close(collator);
}
BENCHMARK(CompareNames_ICU);

}  // namespace
