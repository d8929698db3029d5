/*
 * Counts in memory how often each resource was written, and picks two file references out of the
 * server's list by their kind.
 */
#include "data/pseudores/written_resources.h"

#include <map>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

constexpr ResType kStructureKind = "BAS5"_4, kCustomKind = "AlDB"_4;

std::map<PseudoResKey, int16_t> gWriteCounts;

}  // namespace

void RecordWrittenResource(PseudoResKey key) { ++gWriteCounts[key]; }

int16_t GetResourceWriteCount(ResType type, int16_t id) {
  const auto found = gWriteCounts.find({type, id});
  return found == gWriteCounts.end() ? int16_t{0} : found->second;
}

void ReadServerFileList(const ServerReply& reply) {
  ByteReader reader = reply.Reader(ServerByteOrder());
  for (int32_t left = reader.U16(); left > 0; --left) {
    const int32_t reference = reader.S32();
    const ResType kind = reader.U32();
    // A list that breaks off ends here, before a half-read entry is stored; earlier ones count.
    if (!reader.Ok()) return;
    if (kind == kStructureKind) gServerPseudoResFiles.structure = reference;
    if (kind == kCustomKind) gServerPseudoResFiles.custom = reference;
    // Unused, but must be passed to reach the next entry.
    reader.Skip(2);
    reader.PString();
  }
}

}  // namespace zv
