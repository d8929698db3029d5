/*
 * Reads and packs the settings stored beside a picture under its id: how it is divided, and
 * whether it is made of dots. ReadSettings fetches the bytes, and the two functions that take
 * settings pick values out at fixed offsets, so these must stay in step with the order in which
 * PackGrid writes. Settings of another size than kSettingsSize, or none, mean 1 x 1 and no dots.
 */
#include "design/common/picture_grid.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"

namespace zv {
namespace {

constexpr size_t kSettingsSize = 20;

std::string ReadSettings(int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kPictureSettingsType, id);
  return std::string(stored ? BytesOfHandle(stored) : std::string_view());
}

}  // namespace

CellGrid ReadPictureGrid(int16_t id) { return GridOfSettings(ReadSettings(id)); }

bool IsPictureOfDots(int16_t id) { return IsOfDots(ReadSettings(id)); }

std::string PackGrid(CellGrid grid, bool isDots) {
  constexpr uint32_t kVersion = 1;
  ByteWriter bytes;
  bytes.U32(kPictureSettingsType);
  bytes.U32(kVersion);
  bytes.U16(isDots);
  bytes.U16(static_cast<uint16_t>(grid.columns));
  bytes.U16(static_cast<uint16_t>(grid.lines));
  bytes.U16(grid.Count() > 1);
  // 16 bytes have been written by now, so 4 zeros follow; without them the readers would refuse
  // the size.
  bytes.Zeros(kSettingsSize - bytes.View().size());
  return std::string(bytes.View());
}

bool IsOfDots(std::string_view settings) {
  if (settings.size() != kSettingsSize) return false;
  ByteReader bytes(settings);
  bytes.Skip(8);
  return bytes.S16() != 0;
}

CellGrid GridOfSettings(std::string_view settings) {
  if (settings.size() != kSettingsSize) return {};
  ByteReader bytes(settings);
  bytes.Skip(10);
  const int16_t columns = bytes.S16(), lines = bytes.S16();
  const bool isOn = bytes.S16() != 0;
  return isOn && columns > 0 && lines > 0 ? CellGrid{columns, lines} : CellGrid();
}

}  // namespace zv
