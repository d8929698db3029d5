/*
 * Reverses the numbers in a resource where they lie and leaves its texts and single bytes alone.
 * Swap picks a rule by the type, first from kRules, then from the families of types; the users go
 * their own way, because their block is scrambled. A rule moves an OrderCursor from front to back
 * and reads counts and lengths while it reverses them, so no number may be passed twice. Parts
 * with a size of their own get a cursor of their own, whose damage doesn't reach the outer one by
 * itself. Swap turns the damage into its result.
 */
#include "net/protocol/resource_order.h"

#include <cstring>

#include "net/protocol/order_cursor.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"
#include "net/protocol/token_order.h"
#include "toolbox/core/password_scrambling.h"

namespace zv {
namespace {

// Of seven bytes three numbers are reversed, and the last byte stays as it is.
void SwapShorts(OrderCursor& data) { data.Shorts(static_cast<int32_t>(data.Left() / 2)); }
void SwapLongs(OrderCursor& data) { data.Longs(static_cast<int32_t>(data.Left() / 4)); }
void SwapNothing(OrderCursor&) {}

// Records of fixed fields; one that is too short is none. '2' and '4' stand for numbers of so many
// bytes.
void SwapFields(OrderCursor& data, std::string_view fields) {
  int64_t size = 0;
  for (const char field : fields) size += field - '0';
  // "4424" needs 14 bytes: with 13 nothing changes, and that isn't damage. Bytes behind the fields
  // stay as they are.
  if (data.Left() < size) return;
  for (const char field : fields) field == '4' ? data.Longs(1) : data.Shorts(1);
}
void SwapFirstLong(OrderCursor& data) { SwapFields(data, "4"); }
void SwapPictureHeader(OrderCursor& data) { SwapFields(data, "22222"); }
void SwapPictureWindow(OrderCursor& data) { SwapFields(data, "442222"); }
void SwapCompilerDate(OrderCursor& data) { SwapFields(data, "4424"); }
void SwapPluginPrefs(OrderCursor& data) { SwapFields(data, "42244"); }
void SwapMovieSettings(OrderCursor& data) { SwapFields(data, "4444424444"); }

// Records of one size, each by a template.
void SwapRecords(OrderCursor& data, int32_t size, int32_t swapTemplate) {
  // Only whole records count: 100 bytes hold two of 44, and the last 12 are left alone.
  while (data.Left() >= size && !data.IsDamaged()) {
    OrderCursor record(data.Take(size), data.IsIncoming());
    record.Template(swapTemplate);
    // Handing the damage on also ends the loop.
    if (record.IsDamaged()) data.Fail();
  }
}
void SwapMethodList(OrderCursor& data) { SwapRecords(data, 44, 16); }
void SwapHelpList(OrderCursor& data) { SwapRecords(data, 18, 17); }

void SwapStructurePrefs(OrderCursor& data) {
  constexpr int64_t kSmallest = 10;
  if (data.Left() >= kSmallest) data.Template(11);
}

// A block of a stated length within the data, filled up to an even place.
template <class Swap>
void SwapBlock(OrderCursor& data, const Swap& swap) {
  // Long() answers in our order in both directions, so the length can be used at once. A negative
  // one makes Take fail.
  const int64_t length = data.Long();
  OrderCursor block(data.Take(length), data.IsIncoming());
  if (length > 0) swap(block);
  if (block.IsDamaged()) data.Fail();
  // A block of 5 bytes has one more behind it, which may be missing at the very end of the data.
  if (length % 2 != 0 && !data.IsAtEnd()) data.Skip(1);
}

void SwapStyledText(OrderCursor& data) {
  SwapBlock(data, SwapNothing);
  // The second block tells how many entries the third has, so the number must outlive the first
  // cursor that reads it. If the second block is empty, the third stays unchanged.
  int16_t runs = 0;
  SwapBlock(data, [&](OrderCursor& styles) {
    const int16_t count = styles.Short();
    runs = styles.Short();
    styles.Longs(4);
    styles.Shorts(2 * count);
  });
  SwapBlock(data, [&](OrderCursor& block) {
    // An entry takes 18 bytes: four numbers, two bytes that stay, four numbers.
    for (; runs > 0 && !block.IsDamaged(); --runs) {
      block.Shorts(4);
      block.Skip(2);
      block.Shorts(4);
    }
  });
}

// Help is either a list of places in texts or a text of its own.
void SwapHelp(OrderCursor& data) {
  // The first character of the data is the top byte of this number once it is in our order. The
  // number is passed by then, so a styled text is read from behind it.
  const int32_t kind = data.Long() >> 24;
  if (kind != 'H' && kind != 'O') return SwapStyledText(data);
  data.Longs(2);
  for (int16_t left = data.Short(); left > 0 && !data.IsDamaged(); --left) {
    data.Longs(1);
    data.Shorts(8);
  }
}

void SwapMethod(OrderCursor& data) {
  data.Shorts(4);
  // The sign of the count is ignored: -3 means three lines. It is widened first because -32768 has
  // no positive counterpart in 16 bits.
  for (int32_t lines = std::abs(int32_t{data.Short()}); lines > 0 && !data.IsDamaged(); --lines) {
    if (!SwapCodeLine(data.IsIncoming(), data.Take(data.Short()))) data.Fail();
  }
}

// Forms as they were stored once: lists of objects, some of which hold lists again. Templates swap
// what an object has of numbers.
class OldForm {
 public:
  explicit OldForm(OrderCursor& data) : fData(data) {}

  void SwapList(int32_t depth) {
    constexpr int32_t kDeepest = 32;
    // Lists within lists call this again, so the limit keeps damaged data from using up the stack.
    if (depth > kDeepest) return fData.Fail();
    while (!fData.IsDamaged() && SwapItem(depth)) {
    }
  }

 private:
  // False: the list ends here.
  bool SwapItem(int32_t depth) {
    // At the end of the data Byte() answers 0, which is no kind, so the list ends there and is
    // damaged.
    const uint8_t kind = fData.Byte();
    fData.Skip(1);
    switch (kind) {
      // The commas keep the order in which the parts lie: body, name, script.
      case 1: return SwapBody(28, 29), SkipName(), SwapScript(), true;
      case 2:
      case 3:
      case 4:
      case 6: return SwapBody(34, 32), true;
      case 5:
      // The length behind the body may be odd: 7 skips 8 bytes.
      case 20: return SwapBody(28, 28), fData.Skip(RoundedUpToEven(fData.Short())), true;
      case 9: return SwapVariable(), SkipName(), SwapScript(), true;
      case 10: return SwapPicture(), true;
      case 11: return SwapBody(48, 30), true;
      // The inner list runs to its own end; then this one goes on behind it.
      case 18: return fData.Shorts(4), SwapList(depth + 1), true;
      case 19: return SwapBody(38, 24), true;
      default: return false;
    }
  }

  void SwapBody(int32_t size, int32_t swapTemplate) {
    // If the body is cut off, Take marks the form as damaged and the template gets nothing to do.
    OrderCursor body(fData.Take(size), fData.IsIncoming());
    body.Template(swapTemplate);
  }

  // Name and length byte fill an even number of bytes: lengths 4 and 5 both skip 5 more, 6 in all.
  void SkipName() { fData.Skip(1 + (fData.Byte() & ~1)); }

  void SwapVariable() {
    constexpr size_t kBodySize = 42;
    const std::span<char> body = fData.Take(kBodySize);
    // Take has failed, and the bytes looked at below don't exist.
    if (body.empty()) return;
    // These two bytes tell whether a number of four bytes lies at 10. They are read before the
    // template gets the body.
    if (body[8] == 5 && (body[9] == 1 || body[9] == 7))
      OrderCursor(body.subspan(10), fData.IsIncoming()).Longs(1);
    OrderCursor(body, fData.IsIncoming()).Template(25);
  }

  void SwapPicture() {
    fData.Shorts(4);
    // Only the first five numbers of the picture are reversed, and none if it has fewer than 10
    // bytes.
    OrderCursor picture(fData.Take(RoundedUpToEven(fData.Long())), fData.IsIncoming());
    SwapPictureHeader(picture);
  }

  // What is attached to a field or a variable.
  void SwapScript() {
    constexpr int16_t kLongForm = -2;
    int16_t isThere = fData.Short();
    // In this form one more number stands ahead of the one that tells whether a script follows.
    if (isThere == kLongForm) {
      fData.Shorts(1);
      isThere = fData.Short();
    }
    if (isThere == 0) return;
    SwapBody(68, 27);
    SkipName();
  }

  OrderCursor& fData;
};

void SwapForm(OrderCursor& data) {
  const auto startsWith = [&](const char* tag) {
    return data.Left() >= 4 && std::memcmp(data.Rest().data(), tag, 4) == 0;
  };
  if (startsWith("FORM") || startsWith("MROF")) return;  // says itself in which order it is
  const std::span<char> head = data.Take(2);
  if (head.empty()) return;
  // This pair isn't reversed: in both directions the second byte takes the value of the first.
  head[1] = head[0];
  // All lists share the cursor, so each begins where the one before it ended.
  for (int16_t lists = data.Short(); lists > 0 && !data.IsDamaged(); --lists)
    OldForm(data).SwapList(0);
}

void SwapFontList(OrderCursor& data) {
  for (int16_t fonts = data.Short(); fonts > 0 && !data.IsDamaged(); --fonts) {
    data.Shorts(1);
    const int64_t length = data.Byte();
    // The length byte has been read, hence 1 less: 4 characters skip 5 bytes, the last of them a
    // filler.
    data.Skip(RoundedUpToEven(1 + length) - 1);
  }
}

void SwapNameList(OrderCursor& data) {
  constexpr int64_t kNameSize = 32;
  // Data that ends between two entries, before the counts are used up, isn't damage.
  for (int32_t groups = data.Long(); groups > 0 && data.HasMore(); --groups) {
    data.Longs(1);
    for (int32_t names = data.Long(); names > 0 && data.HasMore(); --names) {
      data.Shorts(1);
      data.Skip(kNameSize);
    }
  }
}

void SwapPictureList(OrderCursor& data) {
  constexpr int64_t kNameSize = 32, kEntrySize = 34;
  const int16_t count = data.Short();
  // Two entries must leave exactly 68 bytes. With any other size only the count has been reversed.
  if (data.Left() != kEntrySize * count) return;
  for (int16_t left = count; left > 0; --left) {
    data.Skip(kNameSize);
    data.Shorts(1);
  }
}

void SwapColourTable(OrderCursor& data) {
  data.Longs(1);
  data.Shorts(1);
  // The stored count is one less than the entries: 255 stands for 256 of four numbers each, -1 for
  // none.
  data.Shorts(4 * (data.Short() + 1));
}

// Style sheets for three platforms, or for as many as they say.
void SwapStyleSheets(OrderCursor& data) {
  constexpr int64_t kSmall = 238, kLarge = 376;
  constexpr int16_t kLargeCount = 5;
  const int16_t count = data.Short();
  data.Shorts(1);
  const int64_t size = data.Left();
  const std::span<const char> sheets = data.Rest();
  const auto saysItIsLarge = [&](int64_t sheet) {
    be16 platforms;
    std::memcpy(&platforms, &sheets[static_cast<size_t>(sheet * kLarge + 34)], sizeof platforms);
    // Rest() shows bytes that aren't swapped yet: incoming ones must be reversed to be compared,
    // outgoing ones are in our order still.
    const int16_t reversed = ReverseBytes(int16_t{platforms});
    return (data.IsIncoming() ? reversed : int16_t{platforms}) == kLargeCount;
  };
  const auto allAreLarge = [&] {
    for (int64_t sheet = 0; sheet < count; ++sheet)
      if ((sheet + 1) * kLarge > size || !saysItIsLarge(sheet)) return false;
    return true;
  };
  // Sizes that fit both kinds are multiples of 44744, which is 119 large sheets or 188 small ones.
  // Only then must the sheets themselves tell.
  const bool areLarge = size % kLarge == 0 && (size % kSmall != 0 || allAreLarge());
  if (!areLarge && size % kSmall != 0) return;
  for (int16_t left = count; left > 0 && !data.IsDamaged(); --left) {
    OrderCursor sheet(data.Take(areLarge ? kLarge : kSmall), data.IsIncoming());
    sheet.Skip(32);
    sheet.Shorts(areLarge ? 2 : 1);
  }
}

void SwapUsersAndGroups(OrderCursor& data) {
  constexpr int16_t kNewMarker = static_cast<int16_t>(0xA0A0);
  constexpr int64_t kUserSize = 112, kOldUserSize = 96, kGroupHead = 38, kSecondCount = 34;
  int16_t users = data.Short();
  // The marker has two equal bytes and so reads the same in either order. As a number it is
  // negative, which no count of users should be.
  const bool isNew = users == kNewMarker;
  if (isNew) users = data.Short();
  int16_t groups = data.Short();
  for (; users > 0 && !data.IsDamaged(); --users) {
    OrderCursor user(data.Take(isNew ? kUserSize : kOldUserSize), data.IsIncoming());
    user.Template(isNew ? 38 : 107);
  }
  for (; groups > 0 && data.Left() >= kGroupHead; --groups) {
    const std::span<const char> group = data.Rest();
    // The count of members stands at 0 and again at 34. Both are compared before either is
    // reversed, so the order doesn't matter.
    if (std::memcmp(&group[0], &group[kSecondCount], 2) != 0) break;
    const int16_t members = data.Short();
    // The 2 bytes just read belong to the group: with three members it needs 44 in all.
    if (members < 0 || data.Left() + 2 < kGroupHead + 2 * members) break;
    data.Template(40);
  }
  // Both breaks above leave bytes over and so end as damage here.
  if (!data.IsAtEnd()) data.Fail();
}

using Rule = void (*)(OrderCursor&);
template <int32_t Number>
void SwapByTemplate(OrderCursor& data) {
  data.Template(Number);
}

// Four characters for each type, without anything between them.
struct TypeRule {
  Rule rule;
  std::string_view types;
};
// The first match from the top counts. Each string must keep a multiple of four characters, blanks
// included: one lost character shifts all types behind it.
constexpr TypeRule kRules[] = {
    {SwapShorts,
     "#GMO#GRP#MODZvTRCRCMDBPRDICSDTPTFGdfFOR#KEYSLAYcLIBAPRO#SHDTTRI2VEZvZRNTenu explexrupassproc"
     "rex1schdstrux001xfonPOSWfbo_"},
    {SwapLongs, "ZvZvDPrtTBa2TBarXCXCgracmem!offstim!RegIRegRRegS"},
    {SwapFirstLong,
     "ZvCoAUreCPELCrShFEc3FEsuHTpoHTprPUBLRTOLRWDBRtoLSEpoSOOKTRHEafgncmpscookcregcsetdusreSSLfnum"
     "fsizrmaxshprtmpmumodwaswwcgiwconwcptwgenwjscwlogwpaswpgcwpgowprswvarxchrkeAlkeMRkeTIpversslP"
     "wePRwsla"},
    {SwapPictureHeader, "MEPIPICT"},
    {SwapStructurePrefs, "PRZv"},
    {SwapByTemplate<13>, "FIZv"},
    {SwapByTemplate<15>, "TFZv"},
    {SwapMethodList, "TPZv"},
    {SwapHelpList, "LiHe"},
    {SwapByTemplate<19>, "LEZv"},
    {SwapByTemplate<21>, "ENZv"},
    {SwapByTemplate<23>, "WLZv"},
    {SwapByTemplate<35>, "MENZ"},
    {SwapByTemplate<37>, "BAZv"},
    {SwapByTemplate<43>, "STZv"},
    {SwapByTemplate<116>, "StyS"},
    {SwapByTemplate<118>, "SCD#"},
    {SwapByTemplate<120>, "TAB#"},
    {SwapByTemplate<123>, "FGps"},
    {SwapByTemplate<125>, "FGS#"},
    {SwapByTemplate<126>, "FGls"},
    {SwapByTemplate<127>, "FGpp"},
    {SwapByTemplate<128>, "FGlp"},
    {SwapByTemplate<129>, "FGdl"},
    {SwapByTemplate<134>, "FGb#"},
    {SwapByTemplate<137>, "FGa#"},
    {SwapPictureWindow, "PIWZ"},
    {SwapCompilerDate, "cdZv"},
    {SwapPluginPrefs, "plpr"},
    {SwapHelp, "ZvHEBAHECCHEFIHEFOHEGRHEIHHEMEHE"},
    {SwapMethod, "CCZvccZv"},
    {SwapForm, "FOZv"},
    {SwapFontList, "FON#"},
    {SwapNameList, "NAM#"},
    {SwapPictureList, "PIC#"},
    {SwapStyleSheets, "StylStlx"},
    {SwapColourTable, "clut"},
    {SwapNothing,
     "****ALDNBKBKBKBPBKDPBKSPBLDABXPPCERTCMN#DOCHFOZUHEZvHTadIOthKOptLBKPLCKMLPMEListLookM68KMAPZ"
     "MEGAMEPLMNFGMODZMPPCMX86PBNMPKEYPRPGPSZvPrToQATZSENMSGANSGGASHCWSOnaSOprSOseSTR SYNTUUIDVART"
     "VLFGWEDDWFSHWNZvWebfXTDEXXZvatblbrklbrkpcompdbprdbwsfnamformhmpgmoZvpathtmpfweblxmd@"},
};

bool Names(const TypeRule& rule, ResType type) {
  // Big-endian puts the first character first in memory, as the strings have it.
  const beu32 code(type);
  // Steps of four keep a type from matching across two neighbours: "CDEF" isn't found in
  // "ABCDEFGH".
  for (size_t at = 0; at < rule.types.size(); at += sizeof code)
    if (std::memcmp(&rule.types[at], &code, sizeof code) == 0) return true;
  return false;
}

// Types whose last characters are numbers of their own.
Rule FindFamilyRule(ResType type, size_t size) {
  const char first = static_cast<char>(type >> 24), second = static_cast<char>(type >> 16);
  if (first == 'Q' && second == 'T') return SwapMovieSettings;
  if (first == 'F' && second == 'i') return SwapNothing;
  // One letter says too little, so the size must fit as well: 47 bytes under 'f' are an unknown
  // type.
  if (first == 'f' && size == 48) return SwapByTemplate<33>;
  if (first == 'l' && size == 14) return SwapShorts;
  if ((first == 'm' || first == 'x') && size == 8) return SwapShorts;
  return nullptr;
}

Rule FindRule(ResType type, size_t size) {
  for (const TypeRule& rule : kRules)
    if (Names(rule, type)) return rule.rule;
  return FindFamilyRule(type, size);
}

SwapResult SwapUsers(std::span<char> data, bool isIncoming) {
  constexpr size_t kSmallest = 6;
  if (data.size() < kSmallest) return SwapResult::kSwapped;
  ScramblePasswordBlock(data);
  OrderCursor users(data, isIncoming);
  SwapUsersAndGroups(users);
  // This must run after damage too, or the block would be left in the form that only the swap
  // needs.
  ScramblePasswordBlock(data);
  return users.IsDamaged() ? SwapResult::kDamaged : SwapResult::kSwapped;
}

SwapResult Swap(ResType type, std::span<char> data, bool isIncoming) {
  if (type == kUsersType) return SwapUsers(data, isIncoming);
  const Rule rule = FindRule(type, data.size());
  if (!rule) return SwapResult::kUnknownType;
  OrderCursor cursor(data, isIncoming);
  rule(cursor);
  return cursor.IsDamaged() ? SwapResult::kDamaged : SwapResult::kSwapped;
}

}  // namespace

SwapResult SwapResourceData(ResType type, std::span<char> data) { return Swap(type, data, true); }
SwapResult SwapResourceDataOut(ResType type, std::span<char> data) {
  return Swap(type, data, false);
}

bool IsWholeTable(std::string_view definition) {
  constexpr int16_t kMostFields = 511;
  if (definition.size() < sizeof(TableRecord)) return false;
  const int16_t fields = reinterpret_cast<const TableRecord*>(definition.data())->fieldCount;
  // A negative count has to fail before the cast, which would make it huge. Bytes behind the last
  // field do no harm.
  return fields >= 0 && fields <= kMostFields &&
         definition.size() >= sizeof(TableRecord) + size_t(fields) * sizeof(FieldRecord);
}

}  // namespace zv
