/*
 * Answers what family, language, script, keyboard layout or font charset belongs to a dialect
 * code. Families, languages and charsets come from constant tables here; scripts, layouts and the
 * names offered to the user come from the resources XDLC and XDLN, which are read anew at each
 * call. The lookups of language and script try the exact dialect first and then the primary one of
 * its language, while those of family and keyboard layout take an exact match only.
 */
#include "toolbox/system/intl/dialects.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "platform/files/script_manager.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

// By the numbers of the resources with their code pages.
constexpr CodePageFamily kFamilies[] = {{"us-european", 0, 0x0500},
                                        {"japanese", 1, 0x0420},
                                        {"chinese traditional", 2, 0x0423},
                                        {"chinese simplified", 25, 0x0421},
                                        {"korean", 3, 0x0422},
                                        {"arabic", 4, 0x0506},
                                        {"hebrew", 5, 0x0505},
                                        {"greek", 6, 0x0503},
                                        {"cyrillic", 7, 0x0502},
                                        {"eastern european", 29, 0x0501},
                                        {"croatian", 36, 0x0501},
                                        {"icelandic", 37, 0x0500},
                                        {"farsi", 140, 0x0506},
                                        {"romanian", 38, 0x0501},
                                        {"thai", 21, 0x041D},
                                        {"vietnamese", 30, 0x0508},
                                        {"turkish", 35, 0x0504}};
// The families in the next table are indexes into this one, so its rows can't be reordered alone.
// VIntlManagerRoot sizes its array of converter data by the same constant.
static_assert(std::size(kFamilies) == kCodePageFamilies);

struct FamilyOfDialect {
  int32_t dialect;
  int32_t family;
};
// Must stay in ascending order of dialect, since DialectToFamily searches it by halves. A row out
// of place could make itself or others impossible to find.
constexpr FamilyOfDialect kFamiliesOfDialects[] = {
    {1025, 5},  {1026, 8},  {1027, 0},  {1028, 2},  {1029, 9},  {1030, 0},  {1031, 0},  {1032, 7},
    {1033, 0},  {1034, 0},  {1035, 0},  {1036, 0},  {1037, 6},  {1038, 9},  {1039, 11}, {1040, 0},
    {1041, 1},  {1042, 4},  {1043, 0},  {1044, 0},  {1045, 9},  {1046, 0},  {1048, 13}, {1049, 8},
    {1050, 10}, {1051, 9},  {1052, 0},  {1053, 0},  {1054, 14}, {1055, 16}, {1057, 0},  {1058, 8},
    {1059, 8},  {1060, 10}, {1061, 9},  {1062, 9},  {1063, 9},  {1065, 5},  {1066, 15}, {1069, 0},
    {1078, 0},  {1080, 11}, {2049, 5},  {2052, 3},  {2055, 0},  {2057, 0},  {2058, 0},  {2060, 0},
    {2064, 0},  {2066, 4},  {2067, 0},  {2068, 0},  {2070, 0},  {2074, 9},  {2077, 0},  {3073, 5},
    {3076, 2},  {3079, 0},  {3081, 0},  {3082, 0},  {3084, 0},  {3098, 8},  {4097, 5},  {4100, 2},
    {4103, 0},  {4105, 0},  {4106, 0},  {4108, 0},  {5121, 5},  {5127, 0},  {5129, 0},  {5130, 0},
    {5132, 0},  {6145, 5},  {6153, 0},  {6154, 0},  {7169, 5},  {7177, 0},  {7178, 0},  {8193, 5},
    {8201, 0},  {8202, 0},  {9217, 5},  {9225, 0},  {9226, 0},  {10241, 5}, {10249, 0}, {10250, 0},
    {11265, 5}, {11273, 0}, {11274, 0}, {12289, 5}, {12298, 0}, {13313, 5}, {13322, 0}, {14337, 5},
    {14346, 0}, {15361, 5}, {15370, 0}, {16385, 5}, {16394, 0}, {17418, 0}, {18442, 0}, {19466, 0},
    {20490, 0}};

// The first dialect of a language stands for it.
struct DialectOfLanguage {
  int16_t language;
  int32_t dialect;
};
// Searched from the front in both directions, so the order of rows with the same language matters.
// Language 6 gives 3082, the first of its two rows, but 3082 and 1034 both lead back to 6.
constexpr DialectOfLanguage kDialectsOfLanguages[] = {
    {0, 1033},   {1, 1036},  {2, 1031},  {3, 1040},  {4, 1043},  {5, 1053},  {6, 3082},
    {6, 1034},   {7, 1030},  {8, 2070},  {9, 1044},  {10, 1037}, {11, 1041}, {12, 1025},
    {13, 1035},  {14, 1032}, {15, 1039}, {17, 1055}, {18, 1050}, {19, 1028}, {22, 1054},
    {23, 1042},  {24, 1063}, {25, 1045}, {26, 1038}, {28, 1062}, {30, 1080}, {31, 1065},
    {32, 1049},  {33, 2052}, {36, 1052}, {37, 1048}, {38, 1029}, {39, 1051}, {40, 1060},
    {42, 2074},  {44, 1026}, {45, 1058}, {46, 1059}, {80, 1066}, {81, 1057}, {129, 1069},
    {130, 1027}, {141, 1078}};
constexpr int16_t kSerbian = 42;
constexpr int32_t kSerbianCyrillic = 3098;

// By the language in a dialect code.
constexpr uint8_t kFontCharsets[] = {
    1,   178, 204, 0,   136, 238, 0, 0,   161, 0,   0,   0, 0,   177, 238, 0,   0,
    128, 129, 0,   0,   238, 0,   1, 238, 204, 238, 238, 0, 0,   222, 163, 178, 0,
    204, 204, 238, 238, 238, 238, 1, 178, 163, 0,   204, 0, 1,   0,   1,   1,   1,
    1,   1,   1,   0,   204, 0,   0, 1,   1,   1,   1,   0, 204, 204, 0,   1,   238,
    204, 0,   0,   0,   0,   0,   0, 0,   0,   0,   0,   0, 204, 1,   1,   1,   1,
    1,   0,   0,   0,   0,   0,   1, 1,   1,   1,   1,   0, 0,   1,   1,   1,   0};
constexpr int32_t kDefaultFontCharset = 1;

constexpr int16_t kDialectsResource = 128;

struct DialectRecord {
  be32 dialect;
  be16 script;  // -1: none
  be16 unused;
  be16 keyboardLayout;
  uint8_t rest[12];
};
// The fields mirror the bytes of the resource: 4 + 2 + 2 + 2 + 12 = 22. Padding or a changed field
// would shift the records that follow, so it stops the build here.
static_assert(sizeof(DialectRecord) == 22);

// The structure's resource, else the program's.
ByteReader DialectResource(ResType type) {
  Handle resource = gStructure.GetResource(type, kDialectsResource);
  if (!resource) resource = GetResource(type, kDialectsResource);
  return resource ? ByteReader(*resource, GetHandleSize(resource)) : ByteReader({});
}

// Goes through the records in their stored order and answers the first that passes the test, so
// that order decides between several matches.
template <class Test>
std::optional<DialectRecord> FindDialectRecord(Test test) {
  ByteReader records = DialectResource("XDLC"_4);
  // The resource begins with the number of its records. Zero or a negative number means no pass at
  // all.
  for (int16_t left = records.S16(); left > 0; --left) {
    const auto record = records.Get<DialectRecord>();
    // Checked before the test sees the record, so that one cut off by the end of the resource is
    // never taken for a match.
    if (!records.Ok()) break;
    if (test(record)) return record;
  }
  return std::nullopt;
}

std::optional<int16_t> ScriptInRecordOf(int32_t dialect) {
  const auto record = FindDialectRecord([&](const auto& one) { return one.dialect == dialect; });
  // A record without a script counts as no answer, which lets DialectToScript go on to the primary
  // dialect.
  return record && record->script != -1 ? std::optional<int16_t>(record->script) : std::nullopt;
}

int16_t LanguageInTable(int32_t dialect) {
  const auto* row = std::ranges::find(kDialectsOfLanguages, dialect, &DialectOfLanguage::dialect);
  return row != std::end(kDialectsOfLanguages) ? row->language : int16_t{-1};
}

}  // namespace

int32_t DialectToFamily(int32_t dialect) {
  const auto* row =
      std::ranges::lower_bound(kFamiliesOfDialects, dialect, {}, &FamilyOfDialect::dialect);
  // The search ends at the first row that isn't below the dialect, which needn't be the dialect
  // itself: 1047 ends at the row of 1048 and so gets -1.
  return row != std::end(kFamiliesOfDialects) && row->dialect == dialect ? row->family : -1;
}

const CodePageFamily* GetFamilyInfo(int32_t dialect) {
  const int32_t family = DialectToFamily(dialect);
  // The check for -1 has to come before the index.
  return family < 0 ? nullptr : &kFamilies[family];
}

int32_t LanguageToDialect(int16_t language) {
  if (language == kLanguageUnknown) {
    // An unknown language is guessed from the system's script. Where no record has that script,
    // the answer is American English, so that callers don't get the placeholder kDefaultDialect
    // from here.
    const int32_t dialect = ScriptToDialect(GetSystemScriptCode());
    return dialect == kDefaultDialect ? kAmericanEnglish : dialect;
  }
  // Must come before the search, which would find 2074 for this language whatever the system's
  // script is.
  if (language == kSerbian && GetSystemScriptCode() == kScriptCyrillic) return kSerbianCyrillic;
  const auto* row = std::ranges::find(kDialectsOfLanguages, language, &DialectOfLanguage::language);
  return row != std::end(kDialectsOfLanguages) ? row->dialect : kAmericanEnglish;
}

int16_t DialectToLanguage(int32_t dialect) {
  // Takes in just 0, -1 and -2. Lower numbers go on to the table and end as -1.
  if (dialect <= 0 && dialect >= kDefaultDialect) return GetSystemLanguage();
  const int16_t language = LanguageInTable(dialect);
  // For 3084 there is no row: its low ten bits are 12, and 12 | 0x400 is 1036, whose row gives
  // language 1.
  return language >= 0 ? language : LanguageInTable(PrimaryDialect(dialect));
}

std::optional<int16_t> DialectToScript(int32_t dialect) {
  const auto script = ScriptInRecordOf(dialect);
  return script ? script : ScriptInRecordOf(PrimaryDialect(dialect));
}

std::optional<int16_t> DialectToKeyboardID(int32_t dialect) {
  // The script is part of the test, so a record without one is passed over and the search goes on.
  // There is no second try with the primary dialect.
  const auto record = FindDialectRecord(
      [&](const auto& one) { return one.dialect == dialect && one.script != -1; });
  return record ? std::optional<int16_t>(record->keyboardLayout) : std::nullopt;
}

int32_t ScriptToDialect(int16_t script) {
  const auto record = FindDialectRecord([&](const auto& one) { return one.script == script; });
  // The first record with the script may be that of any country, so its variety is replaced: 2057
  // has language 9 and becomes 1033.
  return record ? PrimaryDialect(record->dialect) : kDefaultDialect;
}

void GetDialectNames(VArrayLong* dialects, VArrayString* names) {
  ByteReader records = DialectResource("XDLN"_4);
  for (int16_t left = records.S16(); left > 0; --left) {
    const int32_t dialect = records.S32();
    const std::string_view name = records.PString();
    // Code and name are both read before either is appended. A record that is cut off thus adds to
    // neither array, and equal positions in the two keep belonging together.
    if (!records.Ok()) break;
    if (dialects) dialects->AppendLong(dialect);
    if (names) names->AppendObject(std::make_unique<VText>(PView(name), kMacCharSet));
  }
}

int32_t DialectToFontCharset(int32_t language) {
  if (language <= 0) {
    const Counted<VIntlMgr> converter = GetIntlMgr(language);
    // The low byte is enough for the languages in the table: 1032 & 0xFF is 8, which gives 161.
    // Without a converter the 0 leads to the default charset.
    language = converter ? converter->GetDialect() & 0xFF : 0;
  }
  // A positive argument has to be the bare language, not a whole dialect code: 17 gives 128, but
  // 1041 lies beyond the table and gets the default 1.
  const bool isKnown = language > 0 && language < static_cast<int32_t>(std::size(kFontCharsets));
  return isKnown ? kFontCharsets[language] : kDefaultFontCharset;
}

}  // namespace zv
