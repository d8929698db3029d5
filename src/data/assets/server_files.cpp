/*
 * Builds requests for files on the server and sends them, with one body layout for reading and
 * writing and another for asking whether a file exists.
 */
#include "data/assets/server_files.h"

#include "platform/base/bytes.h"
#include "zvplugin.h"

namespace zv {
namespace {

constexpr size_t kNumbersPlace = 34;

void PutNumbers(const ServerFile& file, ByteWriter& body) {
  body.U32(file.type);
  body.U32(file.creator);
}

// Behind the numbers everything is as the server has it.
std::string RequestFor(const ServerFile& file, std::string_view data = {}) {
  // Two writers are needed because the numbers keep the default byte order while the rest follows
  // the server's. The rest begins at byte 42: 34 zeros and two numbers of 4 bytes.
  ByteWriter numbers, rest(ServerByteOrder());
  numbers.Zeros(kNumbersPlace);
  PutNumbers(file, numbers);
  const PView name(file.name);
  rest.U8(kZvText);
  rest.U16(static_cast<uint16_t>(name.size()));
  rest.Bytes(name);
  rest.Bytes(data);
  return std::string(numbers.View()) + std::string(rest.View());
}

}  // namespace

ServerReply ReadServerFile(const ServerFile& file) {
  return sendxrequest(req_readfile, RequestFor(file));
}

int16_t WriteServerFile(const ServerFile& file, std::string_view data) {
  return sendxrequest(req_writefile, RequestFor(file, data)).Error();
}

// The server answers with a failure when the file exists.
bool ServerFileExists(const ServerFile& file) {
  constexpr size_t kNameWidth = 33;
  ByteWriter body;
  // The name is cut to 32 characters, since its length byte takes the first of the 33. One zero
  // then brings the numbers to byte 34, as in the other requests.
  body.PStringSlot(PView(file.name).substr(0, kNameWidth - 1), kNameWidth);
  body.Zeros(kNumbersPlace - kNameWidth);
  PutNumbers(file, body);
  body.Zeros(4);
  return sendxrequest(req_existfile, body.View()).Error() != 0;
}

}  // namespace zv
