/*
 * Saves clip or font settings of the current port and puts them back when the scope ends. Each
 * saver remembers its port and checks that it is still valid before touching it. The saved clip
 * never changes, so each narrowing is computed from it into a new region.
 */
#include "toolbox/graphics/quickdraw/port_scopes.h"

#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

CGrafPtr CurrentPort() {
  CGrafPtr port;
  GetPort(&port);
  return port;
}

}  // namespace

ClipSaver::ClipSaver() : fPort(CurrentPort()), fClip(MakeRegion()) { GetClip(fClip.get()); }

void ClipSaver::ClipTo(const Rect& rect) { ClipTo(MakeRegion(rect).get()); }

void ClipSaver::ClipTo(RgnHandle region) {
  const OwnedRegion clip = MakeRegion();
  SectRgn(region, fClip.get(), clip.get());
  UseClip(clip.get());
}

void ClipSaver::Exclude(const Rect& rect) {
  const OwnedRegion clip = MakeRegion(rect);
  DiffRgn(fClip.get(), clip.get(), clip.get());
  UseClip(clip.get());
}

void ClipSaver::ReapplyClip() { UseClip(fClip.get()); }

void ClipSaver::UseClip(RgnHandle clip) {
  if (!IsValidPort(fPort)) return;  // its window has closed meanwhile
  // The clip belongs to the saved port, which need not be current by now.
  const StPort port(fPort);
  SetClip(clip);
}

FontSaver::FontSaver()
    : fPort(CurrentPort()),
      fFont(GetPortTextFont(fPort)),
      fSize(GetPortTextSize(fPort)),
      fFace(GetPortTextFace(fPort)) {}

FontSaver::~FontSaver() {
  if (!IsValidPort(fPort)) return;
  if (CurrentPort() != fPort) return;
  SetTextFont(fFont);
  TextSize(fSize);
  TextFace(fFace);
}

}  // namespace zv
