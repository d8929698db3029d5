/*
 * Takes in what the server pushes ahead of a reply and passes it on to the link host or the
 * language host. HasPushedBlock tells whether a block follows the header; the block is then cut
 * into entries of fixed size, each brought into our byte order and read. An announced shutdown
 * comes as a bare number of seconds instead, and gAnnouncement remembers its notification so that
 * a later one can replace it.
 */
#include "net/link/server_messages.h"

#include <string>

#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "resources/lang/errors.h"
#include "resources/net/link.h"
#include "resources/shell/connect.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr int32_t kNoticeTemplate = 105, kChangeTemplate = 132;
constexpr size_t kNoticeSize = 12;
constexpr uint8_t kMessageNotice = 5;

int32_t gAnnouncement = 0;

// In our byte order.
std::string Entry(std::string_view block, size_t position, size_t size, int32_t swapTemplate) {
  // A copy, since the swap works in place and the block is only a view.
  std::string entry(block.substr(position, size));
  if (ServerByteOrder() != std::endian::big) SwapDataByTemplate(swapTemplate, entry);
  return entry;
}

// The range of the code picks the list: 1005 is text 5 of the statements, 12 is text 12 of the
// methods, -20003 is text 3 of the compiled faults. What lies in no range, such as -43, is shown
// as a number.
PStr<255> MessageText(int16_t code) {
  if (code > 1000) return GetIndexedString(kStatementErrorTexts[code - 1000]);
  if (code > 0) return GetIndexedString(kMethodErrorTexts[code]);
  if (code < -20000) return GetIndexedString(kCompiledFaultTexts[-code - 20000]);
  return std::to_string(code);
}

void ReplaceFirst(std::string& text, std::string_view mark, std::string_view replacement) {
  if (const size_t at = text.find(mark); at != text.npos)
    text.replace(at, mark.size(), replacement);
}

void ShowServerProgress(int16_t method, int16_t code) {
  if (code == 0) return;
  std::string text = TextOf(kServerMethodFailedText);
  ReplaceFirst(text, "^0", MessageText(code).View());
  ReplaceFirst(text, "^1", gLanguageHost.MethodName(method).View());
  gLanguageHost.PostNotification(text, true);
}

bool DefinesTables(ResType type) {
  return type == kStructureType || type == kTableNamesType || type == kTableType ||
         type == kTableFormsType;
}

void TakeResourceNotice(std::string_view bytes) {
  ByteReader entry(bytes);
  // An entry takes 4, 2, 4 and 1 bytes; the twelfth isn't read.
  const ResType type = entry.U32();
  const int16_t id = entry.S16();
  const int32_t file = entry.S32();
  const uint8_t kind = entry.U8();
  // Has to come before the test of the file: in this kind the id is a method and the file field
  // carries its code.
  if (kind == kMessageNotice) return ShowServerProgress(id, static_cast<int16_t>(file));
  if (kind == 0 || file == 0) return;
  gLinkHost.TakeResourceNotice({type, id, file, static_cast<ResourceNotice::Kind>(kind)});
  if (DefinesTables(type)) TablesHaveChanged();
}

}  // namespace

bool HasPushedBlock(const MessageHeader& header) {
  return header.length > 0 && (header.code == kResourceNotices || header.code == kStructureChanges);
}

void TakeAnnouncement(int32_t seconds) {
  const bool isFirst = gAnnouncement == 0;
  if (!isFirst) gLanguageHost.RemoveNotification(gAnnouncement);
  // Cleared before the return, so that -1 withdraws the notification and leaves none to remove
  // next time.
  gAnnouncement = 0;
  if (seconds == -1) return;
  PStr<255> text = GetIndexedString(kServerShutsDownText);
  PStr<31> duration;
  FormatTime(seconds, duration, 3);
  AppendPascalString(text, text, duration);
  gAnnouncement = gLanguageHost.PostNotification(text, isFirst);
}

void ReceivePushedData(std::string_view block) {
  // Bytes at the end that don't fill an entry are left out: a block of 30 gives two entries and 6
  // unread bytes.
  for (size_t at = 0; at + kNoticeSize <= block.size(); at += kNoticeSize)
    TakeResourceNotice(Entry(block, at, kNoticeSize, kNoticeTemplate));
}

void ReceivePushedMessage(std::string_view block) {
  constexpr size_t kChangeSize = sizeof(StructureChangeRecord);
  for (size_t at = 0; at + kChangeSize <= block.size(); at += kChangeSize) {
    const std::string entry = Entry(block, at, kChangeSize, kChangeTemplate);
    gLinkHost.QueueStructureChange(ByteReader(entry).Get<StructureChangeRecord>());
  }
}

}  // namespace zv
