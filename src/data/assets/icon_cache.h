// The colour icons of the program ('cicn'), loaded once for all windows.
#pragma once

#include <cstdint>

#include "data/assets/resource_cache.h"
#include "platform/draw/draw_types.h"

namespace zv {

class AIconList final : public ACachedResourceArray {
 public:
  ~AIconList() override { Clear(); }

  CIconHandle GetIcon(int16_t id);  // as Acquire
  // In its own size, at the top left of the frame. An unknown one draws nothing.
  void PlotIcon(const Rect& frame, int16_t id);

 private:
  Handle LoadResource(int16_t id) override;
  int32_t ReleaseResource(Handle resource) override;
};

// The one list of the program.
AIconList& GetIconList();
inline CIconHandle GetIconHandle(int16_t id) { return GetIconList().GetIcon(id); }
inline void ReleaseIcon(int16_t id) { GetIconList().Release(id); }
inline int32_t PurgeIcons() { return GetIconList().Purge(0); }

void InstallIconCache();  // unused icons go when memory is short

// Uses an icon of the list while it lives. It draws in the current port in its own size: at the top
// left of the frame, or in its middle.
class AIcon {
 public:
  // `plotBlackAndWhite`: when there is no such colour icon, the 'ICON' fills the frame.
  explicit AIcon(int16_t id, bool plotBlackAndWhite = false);
  ~AIcon();
  AIcon(const AIcon&) = delete;
  AIcon& operator=(const AIcon&) = delete;

  void GetSize(int16_t& width, int16_t& height) const;  // 0 without a colour icon

  void Draw(const Rect& frame, bool disabled, bool centred) const;
  void DrawTransformed(const Rect& frame, bool centred, bool lighten) const;  // else darker
  void DrawWithThemeGreys(const Rect& frame, bool centred) const;

  bool HitTest(Point point, Point topLeft) const;  // inside its mask

 private:
  Rect PlaceIn(const Rect& frame, bool centred) const;
  void DrawSubstitute(const Rect& frame) const;

  const int16_t fID;
  const bool fPlotsBlackAndWhite;
  const CIconHandle fIcon;  // null: there is none
};

}  // namespace zv
