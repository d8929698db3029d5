// The requests that clients send and the server answers. request_list.inc tells what each does, in
// a line that both sides read.
//
// Numbers in a body or reply lie where a template of "ByteSwap.txt" says; 0: there are none, or
// they are written and read in the server's byte order at once.
#pragma once

#include <cstdint>

namespace zv {

// What follows the request.
enum class RequestShape : uint8_t {
  kReply,
  // Behind the reply the server tells how far its work is, until it ends. The client answers each
  // time whether to go on. Then come:
  kWork,      // nothing
  kSearch,    // 16 bytes: records found, size of the selection, its position, its stamp
  kJoin,      // 12 bytes, unless it was stopped: size of the selection, slots of the table, stamp
  kDistinct,  // 4 bytes: the length of the values that follow, or an error
  kPieces,    // the reply tells how much raw data follows it
};

// What it changes for others. A database that may only be read refuses the last three.
enum class RequestEffect : uint8_t {
  kNothing,
  kSession,  // what the process works on: its selections, sets and locks
  kRecords,
  kDesign,  // resources, indexes, settings
  kUsers,
};

enum RequestCode : int16_t {
#define REQUEST(code, name, ...) name = code,
#include "net/protocol/request_list.inc"
#undef REQUEST
};

struct RequestRow {
  const char* name = "";
  int16_t bodyTemplate = 0, replyTemplate = 0;
  RequestShape shape = RequestShape::kReply;
  RequestEffect effect = RequestEffect::kNothing;
};

constexpr int16_t kLastRequest = req_getallindres;
// Without a name for numbers that are no request.
const RequestRow& RowOfRequest(int16_t request);
inline const char* RequestName(int16_t request) { return RowOfRequest(request).name; }

}  // namespace zv
