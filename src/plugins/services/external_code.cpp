#include "plugins/services/external_code.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "lang/tokens/token_check.h"
#include "lang/tokens/token_stream.h"
#include "net/protocol/token_order.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr int16_t kUnusableCode = -50;

struct ExternalHead {
  static constexpr uint32_t kMark = "TOKN"_4, kMarkOfOtherOrder = "NKOT"_4;

  be32 mark, version, kind;
  uint8_t filler[20];
};
static_assert(sizeof(ExternalHead) == 32);

bool HasHead(Handle code, uint32_t mark) {
  return GetHandleSize(code) >= Size{sizeof(ExternalHead)} &&
         static_cast<uint32_t>(int32_t{HPtr<ExternalHead>(code)->mark}) == mark;
}

std::span<char> BytesOf(Handle code) { return {*code, static_cast<size_t>(GetHandleSize(code))}; }

uint32_t VersionOf(const ExternalHead& head, bool isSwapped) {
  const auto version = static_cast<uint32_t>(int32_t{head.version});
  return (isSwapped ? __builtin_bswap32(version) : version) & 0xFFFF;
}

bool IsSound(Handle line) { return ValidateTokenStream({}, line) == kSoundTokens; }

// Code of older versions: its tokens are written anew.
OwnedHandle Reencode(Handle line) {
  if (GetHandleSize(line) < Size{sizeof(TokenStreamHeader)}) return nullptr;
  OwnedHandle current = NewTokenStream();
  if (!current) return nullptr;
  const TokenStreamHeader before = *HPtr<TokenStreamHeader>(line);
  TokenRecord token;
  for (int32_t offset = 0;;) {
    const int32_t start = offset;
    ReadOldLayoutToken(line, token, offset);
    if (token.kind == kEndOfLine || offset <= start) break;
    if (!AppendToken(current.get(), token)) return nullptr;
  }
  TokenStreamHeader& header = *HPtr<TokenStreamHeader>(current.get());
  header.link = before.link;
  header.trueLink = before.trueLink;
  header.isCondition = before.isCondition;
  std::ranges::copy(before.carried, header.carried);
  return current;
}

void SwapHead(ExternalHead& head) {
  auto* bytes = reinterpret_cast<uint8_t*>(&head);
  for (size_t i = 0; i < sizeof head; i += sizeof(be32)) std::reverse(bytes + i, bytes + i + 4);
}

}  // namespace

ExternalLine ReadExternalLine(Handle code) {
  constexpr uint32_t kOldestVersion = 1616;
  if (!IsHandleValid(code)) return {nullptr, kUnusableCode};
  const bool isSwapped = HasHead(code, ExternalHead::kMarkOfOtherOrder);
  const bool hasHead = isSwapped || HasHead(code, ExternalHead::kMark);
  if (hasHead && VersionOf(*HPtr<ExternalHead>(code), isSwapped) < kOldestVersion)
    return {nullptr, kUnusableCode};

  const std::span<char> line = BytesOf(code).subspan(hasHead ? sizeof(ExternalHead) : 0);
  OwnedHandle tokens(NewHandleOf(line.data(), line.size()));
  if (!tokens) return {nullptr, kMemoryFull};
  if (isSwapped && !SwapCodeLine(true, BytesOf(tokens.get()))) return {nullptr, kUnusableCode};
  if (!hasHead && !IsSound(tokens.get())) tokens = Reencode(tokens.get());
  if (!tokens || !IsSound(tokens.get())) return {nullptr, kUnusableCode};
  return {std::move(tokens), 0};
}

OwnedHandle MakeExternalLine(Handle tokens) {
  const std::span<char> line = BytesOf(tokens);
  OwnedHandle code(NewHandleClear(static_cast<Size>(sizeof(ExternalHead) + line.size())));
  if (!code) return nullptr;
  ExternalHead& head = *HPtr<ExternalHead>(code.get());
  head.mark = static_cast<int32_t>(ExternalHead::kMark);
  head.version = gSettings.applicationVersion & 0xFFFF;
  head.kind = "XTRN"_4;
  std::ranges::copy(line, *code + sizeof head);
  return code;
}

int16_t SwapExternalLine(Handle code) {
  const ExternalLine current = ReadExternalLine(code);
  if (!current.tokens) return current.error;
  const bool isSwapped = HasHead(code, ExternalHead::kMarkOfOtherOrder);
  const bool hasHead = isSwapped || HasHead(code, ExternalHead::kMark);
  const OwnedHandle swapped = CopyHandleErr(code);
  if (!swapped) return kMemoryFull;
  if (hasHead) SwapHead(*HPtr<ExternalHead>(swapped.get()));
  if (!SwapCodeLine(isSwapped, BytesOf(swapped.get()).subspan(hasHead ? sizeof(ExternalHead) : 0)))
    return kUnusableCode;
  std::ranges::copy(BytesOf(swapped.get()), *code);
  return 0;
}

}  // namespace zv
