/*
 * Times the toolbox's strings, comparisons and number conversions, most of them beside a
 * counterpart from the standard library or ICU. The inputs are constants shared by both sides: two
 * names that differ late, a few reals and a few numbers as text. Converters, collators and fixed
 * buffers are set up before the timed loop, while the append benchmarks make their string inside
 * it to include its growth. Results go through DoNotOptimize so that the work isn't dropped.
 */
#include <benchmark/benchmark.h>
#include <unicode/ucnv.h>
#include <unicode/ucol.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "toolbox/core/number_format.h"
#include "toolbox/core/string.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/ustring.h"

namespace {

// The byte 0x8E is the é of the Mac character set, and kWideName is the same name in UTF-16. The
// space after it also ends the hex escape, which would otherwise take in further hex digits.
const std::string kName = "Andr\x8E Dupont";  // a cell of a list
// Both names begin with the same 8 characters and first differ at p and r, so a comparison has to
// go through the common part.
const std::string kOtherName = "Andr\x8E Durand";
const std::u16string kWideName = u"Andr\u00E9 Dupont";
const std::u16string kOtherWideName = u"Andr\u00E9 Durand";

void StringAssign(benchmark::State& state) {
  zv::VStr<255> text;
  for (auto _ : state) {
    text.SetUniChars(kWideName);
    benchmark::DoNotOptimize(text.GetCPointer());
  }
}
BENCHMARK(StringAssign);

void StringAssign_Std(benchmark::State& state) {
  std::u16string text;
  for (auto _ : state) {
    text = kWideName;
    benchmark::DoNotOptimize(text.data());
  }
}
BENCHMARK(StringAssign_Std);

void StringFromMac(benchmark::State& state) {
  zv::VStr<255> text;
  for (auto _ : state) {
    text.SetChars(kName, zv::kMacCharSet);
    benchmark::DoNotOptimize(text.GetCPointer());
  }
}
BENCHMARK(StringFromMac);

void StringFromMac_ICU(benchmark::State& state) {
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open("macintosh", &error);
  char16_t text[255];
  for (auto _ : state) {
    // ICU does nothing when error already holds a failure, so it must start as U_ZERO_ERROR. The
    // capacity of 255 leaves ample room for the 12 characters and the zero at the end.
    ucnv_toUChars(converter, text, 255, kName.data(), static_cast<int32_t>(kName.size()), &error);
    benchmark::DoNotOptimize(text);
  }
  ucnv_close(converter);
}
BENCHMARK(StringFromMac_ICU);

void StringAppend(benchmark::State& state) {
  for (auto _ : state) {
    zv::VText text;
    // One character per call, so the cost of the call and of growing the buffer dominates, not the
    // copying of text.
    for (int i = 0; i < 10000; ++i) text.AppendUniChar(u'x');
    benchmark::DoNotOptimize(text.GetCPointer());
  }
}
BENCHMARK(StringAppend);

void SharedStringAppend(benchmark::State& state) {
  for (auto _ : state) {
    zv::UString text;
    for (int i = 0; i < 10000; ++i) text.AppendChar(u'x');
    benchmark::DoNotOptimize(text.Chars());
  }
}
BENCHMARK(SharedStringAppend);

void StringAppend_Std(benchmark::State& state) {
  for (auto _ : state) {
    std::u16string text;
    for (int i = 0; i < 10000; ++i) text += u'x';
    benchmark::DoNotOptimize(text.data());
  }
}
BENCHMARK(StringAppend_Std);

void StringCompare(benchmark::State& state) {
  const zv::VStr<255> a(kWideName), b(kOtherWideName);
  for (auto _ : state) benchmark::DoNotOptimize(a.Compare(b));
}
BENCHMARK(StringCompare);

void TextsCompare(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(zv::CompareTextRuns(kName, kOtherName));
}
BENCHMARK(TextsCompare);

void Compare_ICU(benchmark::State& state) {
  UErrorCode error = U_ZERO_ERROR;
  UCollator* collator = ucol_open("en_US", &error);
  // Primary strength compares base letters and ignores accents and case. The two names still
  // differ, as p and r are different letters.
  ucol_setStrength(collator, UCOL_PRIMARY);
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        ucol_strcoll(collator, kWideName.data(), static_cast<int32_t>(kWideName.size()),
                     kOtherWideName.data(), static_cast<int32_t>(kOtherWideName.size())));
  }
  ucol_close(collator);
}
BENCHMARK(Compare_ICU);

void StringFind(benchmark::State& state) {
  std::u16string article;
  while (article.size() < 32000) article += kWideName;
  // The article is 2667 copies of the name, 32004 characters. "durand" isn't in it, since Dupont
  // leaves the pattern at its third letter, so Find has to go through the whole text whether or
  // not it heeds case.
  const zv::VText text(article), pattern(u"durand");
  for (auto _ : state) benchmark::DoNotOptimize(text.Find(pattern));
}
BENCHMARK(StringFind);

const double kReals[] = {0.1, 1234.5678, 1.0 / 3, 42, -99.95, 1e20};

void FormatReals(benchmark::State& state) {
  zv::PStr<80> text;
  for (auto _ : state) {
    for (const double value : kReals) zv::FormatReal(value, text);
    benchmark::DoNotOptimize(text);
  }
}
BENCHMARK(FormatReals);

void FormatReals_Printf(benchmark::State& state) {
  char text[80];
  for (auto _ : state) {
    // One digit before the point and 18 behind it make 19 significant digits, more than the 17
    // that tell any two doubles apart.
    for (const double value : kReals) std::snprintf(text, sizeof text, "%.18e", value);
    benchmark::DoNotOptimize(text);
  }
}
BENCHMARK(FormatReals_Printf);

// The third text is 1.0 / 3 with 19 digits, so long fractions are parsed as well as short ones.
const char* const kNumbers[] = {"0.1", "1234.5678", "0.3333333333333333148", "42", "-99.95"};

void ParseReals(benchmark::State& state) {
  for (auto _ : state) {
    for (const char* text : kNumbers) benchmark::DoNotOptimize(zv::ParseReal(text));
  }
}
BENCHMARK(ParseReals);

void ParseReals_Strtod(benchmark::State& state) {
  for (auto _ : state) {
    for (const char* text : kNumbers) benchmark::DoNotOptimize(std::strtod(text, nullptr));
  }
}
BENCHMARK(ParseReals_Strtod);

}  // namespace
