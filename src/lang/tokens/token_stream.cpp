/*
 * Translates between the bytes of a line and TokenRecord. Reading goes through ReadToken, which
 * gives a TokenParser the bytes from the offset on; writing goes through WriteToken into a buffer
 * and then StoreTokens, which resizes the handle and sets usedLength. The two directions must
 * agree on the form: a kind, a filler byte, and contents padded to an even length. The old layout
 * can be read but not written.
 */
#include "lang/tokens/token_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/base/bytes.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// usedLength is a signed 16-bit number: a longer line would turn it negative, and TokensOf would
// then find no tokens.
constexpr size_t kMaxTokenBytes = 32767;
constexpr size_t kMaxNameLength = 31;
// Zero bytes behind the tokens. They are part of the handle's size but not of usedLength.
constexpr Size kSpareBytes = 4;
constexpr OSErr kNoRoomForToken = -108;

enum class Layout : bool { kCurrent, kOld };

// Reads one token. A fault of the reader means that it makes no sense.
class TokenParser {
 public:
  TokenParser(std::string_view bytes, Layout layout) : fBytes(bytes), fLayout(layout) {}

  void Parse(TokenRecord& token) {
    token.kind = fBytes.U8();
    fBytes.Skip(1);
    switch (token.kind) {
      case kOperatorToken:
        token.operatorCode = fBytes.U8();
        fBytes.Skip(1);
        break;
      case kCommandToken:
      case kParameterToken: token.number = fBytes.S16(); break;
      case kLiteralToken: ParseLiteral(token); break;
      case kFieldToken: ParseField(token.field); break;
      case kProcessVariable:
      case kLocalVariable:
      case kInterprocessVariable: ParseVariableName(token); break;
      case kMethodToken:
      case kPluginCommandToken: ParseMethodName(token); break;
      case kConstantToken: ParseText(token); break;
      case kComment:
      case kUnresolvedText:
        fBytes.Skip(2);
        ParseText(token);
        break;
      // The other kinds are complete with their two bytes.
      default: break;
    }
  }

  int32_t Position() const { return static_cast<int32_t>(fBytes.Position()); }
  bool Ok() const { return fBytes.Ok(); }

 private:
  // Tokens begin at even places.
  void ParseText(TokenRecord& token) {
    const std::string_view text = fBytes.PString();
    token.text = text;
    // The length byte counts too: 3 characters fill 4 bytes and need no padding, 4 characters fill
    // 5 and are followed by one more byte.
    fBytes.Skip(text.size() % 2 == 0);
  }

  // The old layout had slots of fixed width for names.
  void ParseVariableName(TokenRecord& token) {
    if (fLayout == Layout::kCurrent) return ParseText(token);
    constexpr size_t kShortSlot = 6, kLongSlot = 12;
    // A copy of the reader looks at the length, so the position stays put for PStringSlot. A name
    // of 5 characters fits the slot of 6 with its length byte; one of 6 needs the slot of 12.
    const bool isShort = ByteReader(fBytes).U8() < kShortSlot;
    token.text = fBytes.PStringSlot(isShort ? kShortSlot : kLongSlot);
  }
  void ParseMethodName(TokenRecord& token) {
    if (fLayout == Layout::kCurrent) return ParseText(token);
    constexpr size_t kSlot = 16;
    token.text = fBytes.PStringSlot(kSlot);
  }

  // Whoever resolves the field refuses a path that is too long.
  void ParseField(ZvFieldReference& field) {
    field.field = fBytes.S16();
    field.table = fBytes.S16();
    field.depth = fBytes.S16();
    if (fLayout == Layout::kOld) field.depth = std::min(field.depth, kMaxFieldPath);
    if (field.depth < 0) return fBytes.Fail();
    // Every step is read, though only the first 5 are kept, so that the next token is found in the
    // right place. A depth of 7 takes 14 bytes and stays 7 in the record.
    for (int16_t i = 0; i < field.depth && fBytes.Ok(); ++i) {
      const int16_t step = fBytes.S16();
      if (i < kMaxFieldPath) field.path[i] = step;
    }
  }

  void ParseLiteral(TokenRecord& token) {
    token.literal = fBytes.U8();
    fBytes.Skip(1);
    // The numbers and the date share a union: token.literal says which member may be read.
    switch (token.literal) {
      case kZvAlpha: return ParseText(token);
      case kZvReal: {
        const std::string_view extended = fBytes.Bytes(sizeof(be80));
        if (!extended.empty())
          token.real = ZvRealFromExtended(reinterpret_cast<const uint8_t*>(extended.data()));
        return;
      }
      case kZvDate:
        token.date.day = fBytes.S16();
        token.date.month = fBytes.S16();
        token.date.year = fBytes.S16();
        return;
      case kZvLongint:
      case kZvTime: token.longint = fBytes.S32(); return;
      case kZvInteger64: token.integer64 = fBytes.S64(); return;
      default: fBytes.Fail();
    }
  }

  ByteReader fBytes;
  const Layout fLayout;
};

void ReadToken(std::string_view tokens, Layout layout, TokenRecord& token, int32_t& offset) {
  const auto end = static_cast<int32_t>(tokens.size());
  // Cleared before the offset is checked, so reading past the end yields kEndOfLine and not the
  // previous token.
  token = {};
  if (offset < 0 || offset >= end) return;
  const auto kind = static_cast<uint8_t>(tokens[offset]);
  const uint8_t lastKind = layout == Layout::kOld ? kInterprocessVariable : kConstantToken;
  // Such a token counts as two bytes and comes back as an empty record. Reading goes on behind it,
  // unlike after a damaged token.
  if (kind > lastKind || kind == 10) {  // older versions wrote others
    offset = std::min(offset + 2, end);
    return;
  }
  TokenParser parser(tokens.substr(offset), layout);
  parser.Parse(token);
  // A token is handed out whole or not at all. With the offset at the end, loops over the line
  // stop here.
  if (!parser.Ok()) token = {};
  offset = parser.Ok() ? offset + parser.Position() : end;
}

// The counterpart of ParseText: change the padding in both or in neither.
void WriteText(ByteWriter& bytes, std::string_view text) {
  bytes.PString(text);
  bytes.Zeros(text.size() % 2 == 0);
}

void WriteLiteral(ByteWriter& bytes, const TokenRecord& token) {
  bytes.U8(token.literal);
  bytes.U8(0);
  switch (token.literal) {
    case kZvReal: {
      uint8_t extended[sizeof(be80)];
      ZvExtendedFromReal(extended, token.real);
      return bytes.Bytes(extended, sizeof extended);
    }
    case kZvDate:
      bytes.U16(token.date.day);
      bytes.U16(token.date.month);
      bytes.U16(token.date.year);
      return;
    case kZvLongint:
    case kZvTime: return bytes.U32(token.longint);
    case kZvInteger64: return bytes.U64(token.integer64);
    default: return WriteText(bytes, token.text.View());
  }
}

void WriteField(ByteWriter& bytes, const ZvFieldReference& field) {
  bytes.U16(field.field);
  bytes.U16(field.table);
  bytes.U16(field.depth);
  for (int16_t i = 0; i < std::min(field.depth, kMaxFieldPath); ++i) bytes.U16(field.path[i]);
}

// Empty for kinds that are never stored.
void WriteToken(ByteWriter& bytes, const TokenRecord& token) {
  // AppendToken still succeeds with such a kind, and the tokens stay the same.
  if (token.kind > kConstantToken || token.kind == 10) return;
  bytes.U8(token.kind);
  bytes.U8(0);
  switch (token.kind) {
    case kOperatorToken: bytes.U8(token.operatorCode); return bytes.U8(0);
    case kCommandToken:
    case kParameterToken: return bytes.U16(token.number);
    case kLiteralToken: return WriteLiteral(bytes, token);
    case kFieldToken: return WriteField(bytes, token.field);
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable:
    case kMethodToken:
    case kPluginCommandToken:
    // 31 is also the longest name that ValidateTokenStream accepts.
    case kConstantToken: return WriteText(bytes, token.text.View().substr(0, kMaxNameLength));
    case kComment:
    // These two bytes are the ones that Parse skips before the text.
    case kUnresolvedText: bytes.U16(0); return WriteText(bytes, token.text.View());
    default: return;
  }
}

TokenStreamHeader& HeaderOf(Handle stream) { return *HPtr<TokenStreamHeader>(stream); }

bool Refuse() {
  LastError = kNoRoomForToken;
  return false;
}

// What lies behind the first `kept` bytes of tokens gives way to the new ones.
bool StoreTokens(Handle stream, size_t kept, std::string_view tokens) {
  const size_t used = kept + tokens.size();
  if (used > kMaxTokenBytes) return Refuse();
  const auto size = static_cast<Size>(sizeof(TokenStreamHeader) + used) + kSpareBytes;
  if (SetHandleSizeErr(stream, size)) return false;
  // The block can move when it is resized, so its address is taken only now.
  std::memcpy(*stream + sizeof(TokenStreamHeader) + kept, tokens.data(), tokens.size());
  std::memset(*stream + size - kSpareBytes, 0, kSpareBytes);
  HeaderOf(stream).usedLength = static_cast<int16_t>(used);
  return true;
}

constexpr uint8_t kNumberedNameLength = 5, kNumberedNameMark = 2;

}  // namespace

// Five bytes: the mark, then two big-endian numbers. List 3 and item 7 give 2, 0, 3, 0, 7.
PStr<31> EncodeNumberedName(const NumberedName& name) {
  ByteWriter bytes;
  bytes.U8(kNumberedNameMark);
  bytes.U16(name.list);
  bytes.U16(name.item);
  return bytes.View();
}

bool DecodeNumberedName(PView text, NumberedName& name) {
  // Length and mark must both fit; anything else is taken for a name, and `name` stays untouched.
  if (text.size() != kNumberedNameLength || text[0] != kNumberedNameMark) return false;
  ByteReader bytes(text.substr(1));
  name.list = bytes.S16();
  name.item = bytes.S16();
  return true;
}

OwnedHandle NewTokenStream() {
  OwnedHandle stream = NewHandleErr(sizeof(TokenStreamHeader) + kSpareBytes);
  if (stream) std::memset(*stream, 0, sizeof(TokenStreamHeader) + kSpareBytes);
  return stream;
}

// A length below 0 stood for machine code, which nothing here runs.
std::string_view TokensOf(Handle stream) {
  constexpr auto kHeader = static_cast<Size>(sizeof(TokenStreamHeader));
  const Size size = stream ? GetHandleSize(stream) : 0;
  if (size < kHeader) return {};
  // Neither a negative length nor one beyond the block gets through: 300 in a handle of 56 bytes
  // becomes 40.
  const Size used = std::clamp<Size>(HeaderOf(stream).usedLength, 0, size - kHeader);
  return {*stream + kHeader, static_cast<size_t>(used)};
}

void ReadNextToken(std::string_view tokens, TokenRecord& token, int32_t& offset) {
  ReadToken(tokens, Layout::kCurrent, token, offset);
}
void ReadNextToken(Handle stream, TokenRecord& token, int32_t& offset) {
  ReadToken(TokensOf(stream), Layout::kCurrent, token, offset);
}
void ReadOldLayoutToken(Handle stream, TokenRecord& token, int32_t& offset) {
  ReadToken(TokensOf(stream), Layout::kOld, token, offset);
}

bool AppendToken(Handle stream, const TokenRecord& token) {
  ByteWriter bytes;
  WriteToken(bytes, token);
  // Asks TokensOf and not the header, so that the new token goes right behind what readers see,
  // and a negative length counts as 0.
  return StoreTokens(stream, TokensOf(stream).size(), bytes.View());
}

void TokenWriter::Append(const TokenRecord& token) {
  ByteWriter bytes;
  WriteToken(bytes, token);
  // Once a token finds no room, later ones are dropped too, even if they would fit: at 32760
  // bytes, a token of 10 closes the writer for a following one of 2. Otherwise Store could write a
  // line with a hole in it.
  fHasRoom = fHasRoom && fTokens.size() + bytes.Size() <= kMaxTokenBytes;
  if (fHasRoom) fTokens += bytes.View();
}

bool TokenWriter::Store(Handle stream) const {
  // Keeping 0 bytes replaces all tokens. A writer that ran out of room doesn't touch the stream.
  return fHasRoom ? StoreTokens(stream, 0, fTokens) : Refuse();
}

}  // namespace zv
