/*
 * Makes, plays and disposes of pictures held in handles: a Picture header followed by the bytes of
 * the operations. Opening hangs a recorder on the current port, the drawing procedures then feed
 * it, and closing finishes and removes it; the same port must be current at both ends.
 */
#include "platform/draw/draw_picture.h"

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/picture_player.h"
#include "platform/draw/picture_recorder.h"
#include "platform/files/resources.h"

namespace zv {

PicHandle OpenPicture(const Rect* frame) {
  CGrafPtr port = DrawCurrentPort();
  // A port records one picture at a time. A second opening answers null and leaves the first
  // recording running.
  if (port->recorder) return nullptr;
  auto picture = reinterpret_cast<PicHandle>(NewHandle(sizeof(Picture)));
  if (!picture) return nullptr;
  (*picture)->size = sizeof(Picture);
  (*picture)->frame = *frame;
  port->recorder = std::make_unique<PictureRecorder>(port, picture);
  return picture;
}

void ClosePicture() {
  CGrafPtr port = DrawCurrentPort();
  if (!port->recorder) return;
  // Finish has to run while the recorder still exists; the next line destroys it.
  static_cast<PictureRecorder*>(port->recorder.get())->Finish();
  port->recorder = nullptr;
}

void PicComment(int16_t kind, int16_t size, Handle data) {
  DrawCallComment(DrawCurrentPort(), kind, size, data);
}

void DrawPicture(PicHandle picture, const Rect* box) {
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  auto handle = reinterpret_cast<Handle>(picture);
  const Size size = GetHandleSize(handle);
  // Stops a picture with no operations, and keeps the subtraction below positive: with a 10-byte
  // header, 10 bytes end here and 14 leave 4 to play.
  if (size <= static_cast<Size>(sizeof(Picture))) return;
  // A copy: procedures of the port may dispose of the picture or change it.
  const std::string operations(*handle + sizeof(Picture), size - sizeof(Picture));
  PicturePlayer(DrawCurrentPort(), operations, frame, *box).Play();
}

PicHandle GetPicture(int16_t id) { return reinterpret_cast<PicHandle>(GetResource("PICT"_4, id)); }

void KillPicture(PicHandle picture) { DisposeHandle(reinterpret_cast<Handle>(picture)); }

Rect* QDGetPictureBounds(PicHandle picture, Rect* out) {
  // The size is tested before the frame is read, since a shorter handle doesn't hold a whole
  // header.
  const bool whole = picture && GetHandleSize(reinterpret_cast<Handle>(picture)) >=
                                    static_cast<Size>(sizeof(Picture));
  *out = whole ? static_cast<Rect>((*picture)->frame) : Rect{};
  return out;
}

}  // namespace zv
