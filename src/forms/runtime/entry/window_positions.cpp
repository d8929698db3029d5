/*
 * Keeps one packed list per form, with an entry for each user who has left its window somewhere.
 * The resource's mere existence is the switch: remembering creates it empty, and storing gives up
 * without it. Storing rewrites the whole list, while remembering only searches it.
 */
#include "forms/runtime/entry/window_positions.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr ResType kPositionsType = "POSW"_4;  // with the id of the form

// The stored layout, big-endian: 2 bytes of user and 8 of rectangle. Changing it makes lists
// already stored unreadable.
struct StoredPosition {
  be16 user;
  beRect content;
};
static_assert(sizeof(StoredPosition) == 10);

std::vector<StoredPosition> ReadPositions(Handle stored) {
  std::vector<StoredPosition> positions;
  // An empty resource gives an empty list, and a incomplete tail is dropped: 25 bytes yield two
  // positions.
  for (ByteReader reader(*stored, GetHandleSize(stored)); reader.Left() >= sizeof(StoredPosition);)
    positions.push_back(reader.Get<StoredPosition>());
  return positions;
}

}  // namespace

void StoreFormWindowPosition(int16_t form, int16_t user, const Rect& content) {
  const Handle stored = GetPseudoResource(kPositionsType, form);
  if (!stored) return;
  std::vector<StoredPosition> positions = ReadPositions(stored);
  // Dropping the old entry before appending keeps one per user.
  std::erase_if(positions, [user](const StoredPosition& other) { return other.user == user; });
  StoredPosition& own = positions.emplace_back();
  own.user = user;
  own.content = content;
  ByteWriter bytes;
  for (const StoredPosition& position : positions) bytes.Bytes(&position, sizeof position);
  std::ignore = PutPseudoResource(bytes.View(), kPositionsType, form);  // only a place
}

std::optional<Rect> RememberFormWindowPosition(int16_t form, int16_t user) {
  const Handle stored = GetPseudoResource(kPositionsType, form);
  if (!stored) {
    std::ignore = PutPseudoResource(std::string_view(), kPositionsType, form);
    return {};
  }
  for (const StoredPosition& position : ReadPositions(stored)) {
    const Rect content = position.content;
    // An empty rectangle counts as no position.
    if (position.user == user && !EmptyRect(&content)) return content;
  }
  return {};
}

}  // namespace zv
