// Texts between encodings, and sorting names, beside ICU.
#include <benchmark/benchmark.h>
#include <unicode/ucnv.h>
#include <unicode/ucol.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "platform/files/resources.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/utf8.h"
#include "toolbox/system/intl/intl_manager.h"

namespace {

// The static's initialiser starts resources, languages and toolbox on the first call only; later
// calls just look up the manager. The dialect must be one that has a manager, since the pointer is
// dereferenced at once.
const zv::VIntlMgr& Converter(int32_t dialect) {
  static const bool isStarted = [] {
    zv::OpenProgramResources();
    zv::InstallLanguages();
    zv::ToolboxInit(nullptr, zv::kAmericanEnglish);
    return true;
  }();
  benchmark::DoNotOptimize(isStarted);
  return *zv::GetIntlMgr(dialect);
}

// A page of text.
const std::u16string& Text(int32_t dialect) {
  static const auto repeat = [](std::u16string_view sentence) {
    // Whole sentences are added until there are at least 4000 UTF-16 units, so a page can run a
    // little over: the Japanese sentence has 15 units, and 267 of them make 4005. An empty
    // sentence would keep the loop running forever.
    std::u16string text;
    while (text.size() < 4000) text += sentence;
    return text;
  };
  static const std::u16string western =
      repeat(u"The caf\u00E9 at the corner opens at 8 o'clock, \u00E0 c\u00F4t\u00E9 de la gare. ");
  static const std::u16string japanese = repeat(u"\u65E5\u672C\u8A9E\u306E\u6587\u66F8 ABC 123 ");
  return dialect == 1041 ? japanese : western;
}

// The dialect selects both the sample text and the converter, so it belongs to the encoding as
// much as the character set does: kAnsiCharSet stands beside windows-1252 under 1033 but beside
// windows-31j under 1041.
struct Encoding {
  int32_t dialect;
  zv::CharSet charSet;
  const char* name;  // as ICU calls it
};
// Benchmark arguments are indexes into this table. The DenseRange(0, 4) of the four conversion
// benchmarks has to follow when rows are added or removed.
constexpr Encoding kEncodings[] = {{1033, zv::kMacCharSet, "macintosh"},
                                   {1033, zv::kAnsiCharSet, "windows-1252"},
                                   {1041, zv::kAnsiCharSet, "windows-31j"},
                                   {1033, zv::kUtf8CharSet, "UTF-8"},
                                   {1041, zv::kUtf8CharSet, "UTF-8"}};

// Makes the input of both decoding benchmarks with our own converter, so that ICU reads exactly
// the same bytes.
std::string Encoded(const Encoding& encoding) {
  const std::u16string& text = Text(encoding.dialect);
  // Three bytes for each UTF-16 unit are enough even for UTF-8, where a surrogate pair takes four
  // bytes for its two units. The conversion runs before resize cuts the string down to what was
  // written.
  std::string bytes(3 * text.size(), 0);
  bytes.resize(Converter(encoding.dialect).FromUnicode(encoding.charSet, text, bytes).written);
  return bytes;
}

void ToUnicode(benchmark::State& state) {
  const Encoding& encoding = kEncodings[state.range(0)];
  const zv::VIntlMgr& converter = Converter(encoding.dialect);
  const std::string bytes = Encoded(encoding);
  // One unit per byte is room enough, as no encoding in the table makes more units than it has
  // bytes. The buffer is reused, which keeps allocation out of the measured time.
  std::u16string text(bytes.size(), 0);
  for (auto _ : state) benchmark::DoNotOptimize(converter.ToUnicode(encoding.charSet, bytes, text));
  state.SetLabel(encoding.name);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(bytes.size()));
}
BENCHMARK(ToUnicode)->DenseRange(0, 4);

void ToUnicode_ICU(benchmark::State& state) {
  const Encoding& encoding = kEncodings[state.range(0)];
  const std::string bytes = Encoded(encoding);
  std::u16string text(bytes.size(), 0);
  // Must start as zero: ICU functions return at once when the code they are handed already holds a
  // failure.
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(encoding.name, &error);
  for (auto _ : state) {
    // In the single-byte encodings the text fills the buffer exactly and leaves no room for a
    // closing zero. ICU reports that as a warning, not a failure, so the next rounds still
    // convert.
    benchmark::DoNotOptimize(ucnv_toUChars(converter, text.data(),
                                           static_cast<int32_t>(text.size()), bytes.data(),
                                           static_cast<int32_t>(bytes.size()), &error));
  }
  ucnv_close(converter);
  state.SetLabel(encoding.name);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(bytes.size()));
}
BENCHMARK(ToUnicode_ICU)->DenseRange(0, 4);

void FromUnicode(benchmark::State& state) {
  const Encoding& encoding = kEncodings[state.range(0)];
  const zv::VIntlMgr& converter = Converter(encoding.dialect);
  const std::u16string& text = Text(encoding.dialect);
  std::string bytes(3 * text.size(), 0);
  for (auto _ : state)
    benchmark::DoNotOptimize(converter.FromUnicode(encoding.charSet, text, bytes));
  state.SetLabel(encoding.name);
  // Counts the UTF-16 input at two bytes a unit, whatever the encoding: 4005 Japanese units are
  // 8010 bytes a round. Decoding counts encoded bytes instead, so the rates of the two directions
  // have different bases.
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(2 * text.size()));
}
BENCHMARK(FromUnicode)->DenseRange(0, 4);

void FromUnicode_ICU(benchmark::State& state) {
  const Encoding& encoding = kEncodings[state.range(0)];
  const std::u16string& text = Text(encoding.dialect);
  std::string bytes(3 * text.size(), 0);
  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(encoding.name, &error);
  for (auto _ : state) {
    benchmark::DoNotOptimize(ucnv_fromUChars(converter, bytes.data(),
                                             static_cast<int32_t>(bytes.size()), text.data(),
                                             static_cast<int32_t>(text.size()), &error));
  }
  ucnv_close(converter);
  state.SetLabel(encoding.name);
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(2 * text.size()));
}
BENCHMARK(FromUnicode_ICU)->DenseRange(0, 4);

std::vector<std::u16string> Names() {
  constexpr std::u16string_view kSyllables[] = {u"an",   u"dr\u00E9", u"du", u"pont", u"M\u00FC",
                                                u"ller", u"ro",       u"sa", u"le",   u"\u0141u",
                                                u"ka",   u"s",        u"Ber"};
  // The fixed seed gives both sorting benchmarks the same names in every run. The remainders below
  // are used because the standard fixes the generator's numbers, but not those of its
  // distributions.
  std::mt19937 random(7);
  std::vector<std::u16string> names(100000);
  for (std::u16string& name : names) {
    // Two to five syllables. Only 169 names of two syllables are possible from the 13, so many
    // names occur more than once.
    for (uint32_t count = 2 + random() % 4; count > 0; --count)
      name += kSyllables[random() % std::size(kSyllables)];
  }
  return names;
}

// Argument: whether case and accents count.
void SortNames(benchmark::State& state) {
  const zv::VIntlMgr& converter = Converter(1033);
  const std::vector<std::u16string> names = Names();
  const bool diacritical = state.range(0) != 0;
  for (auto _ : state) {
    // Every round sorts a fresh copy, as a list already in order would be other work. The copying
    // is timed here and in the ICU version alike.
    std::vector<std::u16string> sorted = names;
    std::ranges::stable_sort(sorted, [&](const auto& a, const auto& b) {
      return converter.CompareUniStrings(a, b, diacritical) < 0;
    });
    benchmark::DoNotOptimize(sorted.data());
  }
}
BENCHMARK(SortNames)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void SortNames_ICU(benchmark::State& state) {
  const std::vector<std::u16string> names = Names();
  UErrorCode error = U_ZERO_ERROR;
  UCollator* collator = ucol_open("en_US", &error);
  // Primary strength ignores case and accents, tertiary counts both, which matches the two
  // settings of the argument in SortNames.
  ucol_setStrength(collator, state.range(0) != 0 ? UCOL_TERTIARY : UCOL_PRIMARY);
  for (auto _ : state) {
    std::vector<std::u16string> sorted = names;
    std::ranges::stable_sort(sorted, [&](const auto& a, const auto& b) {
      return ucol_strcoll(collator, a.data(), static_cast<int32_t>(a.size()), b.data(),
                          static_cast<int32_t>(b.size())) == UCOL_LESS;
    });
    benchmark::DoNotOptimize(sorted.data());
  }
  ucol_close(collator);
}
BENCHMARK(SortNames_ICU)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
