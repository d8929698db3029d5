// Which resources this client has written, and what the server says about its files.
#pragma once

#include "data/pseudores/pseudo_res_map.h"
#include "net/link/server_reply.h"

namespace zv {

// See GetResourceWriteCount.
void RecordWrittenResource(PseudoResKey key);

// By these the server names its files; 0: it never named one.
struct ServerPseudoResFiles {
  int32_t structure = 0, custom = 0;
};
inline ServerPseudoResFiles gServerPseudoResFiles;

// Answers to req_ListPseudoResFiles. Files that the list doesn't name keep their reference.
void ReadServerFileList(const ServerReply& reply);

}  // namespace zv
