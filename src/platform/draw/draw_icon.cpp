/*
 * Loads, draws and frees icons, using the general copying calls. A colour icon is one handle with
 * the mask bits right behind the record, plus a separate pixel handle and a colour table, so
 * DisposeCIcon frees those two before the record that points to them.
 */
#include "platform/draw/draw_icon.h"

#include "platform/base/memory.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/draw_stored.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

constexpr int kIconSide = 32;
constexpr int kIconBytes = kIconSide * kIconSide / 8;

}  // namespace

CIconHandle GetCIcon(int16_t id) { return DrawReadCIcon(GetResource("cicn"_4, id)); }

void DisposeCIcon(CIconHandle icon) {
  if (!icon) return;
  DisposeCTable((*icon)->pixMap.table);
  DisposeHandle((*icon)->data);
  DisposeHandle(reinterpret_cast<Handle>(icon));
}

void PlotCIcon(const Rect* box, CIconHandle icon) {
  if (!icon) return;
  CIcon& record = **icon;
  // The base addresses are set anew for each drawing, because blocks behind handles can move.
  record.pixMap.baseAddr = *record.data;
  record.mask.baseAddr = reinterpret_cast<char*>(*icon + 1);

  CGrafPtr port = DrawCurrentPort();
  const DrawState state = DrawSaveState(port);
  // Copying tints with the port's colours; black on white leaves the icon's own.
  ForeColor(kBlackColor);
  BackColor(kWhiteColor);
  CopyMask(&record.pixMap, &record.mask, GetPortBitMapForCopyBits(port), &record.pixMap.bounds,
           &record.mask.bounds, box);
  DrawRestoreState(port, state);
}

Handle GetIcon(int16_t id) {
  Handle icon = GetResource("ICON"_4, id);
  return icon && GetHandleSize(icon) >= kIconBytes ? icon : nullptr;
}

void PlotIcon(const Rect* box, Handle icon) {
  // A shorter block would be read past its end.
  if (!icon || GetHandleSize(icon) < kIconBytes) return;
  const BitMap map{*icon, kIconSide / 8, {0, 0, kIconSide, kIconSide}};
  CopyBits(&map, GetPortBitMapForCopyBits(DrawCurrentPort()), &map.bounds, box, kSrcCopy, nullptr);
}

}  // namespace zv
