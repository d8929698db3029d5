/*
 * Asks for the format and quality of a compressed picture. The settings live in the component
 * instance: SCSetInfo puts them in, SCRequestImageSettings shows and changes them, SCGetInfo reads
 * them out. The sample is compressed anew whenever it is drawn, from the values the controls have
 * set by then.
 */
#include <algorithm>
#include <string>

#include "platform/base/memory.h"
#include "platform/dialogs/still_image_objects.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_form.h"
#include "platform/ui/ui_test.h"

namespace zv {
namespace {

constexpr int kOK = 1, kSampleHeight = 100;
constexpr OSType kUncompressed = "raw "_4;

// The picture as it would look, at its own size.
void DrawSample(const Rect& box, PicHandle picture, uint32_t quality, OSType compressor) {
  const OwnedHandle compressed(NewHandle(0));
  const auto shown = reinterpret_cast<PicHandle>(compressed.get());
  if (!shown || CompressPicture(picture, shown, quality, compressor)) return;
  Rect frame;
  QDGetPictureBounds(shown, &frame);
  // Brings the top left corner of the picture to that of the box without scaling; the clip below
  // cuts off what goes beyond the box.
  OffsetRect(&frame, box.left - frame.left, box.top - frame.top);
  // The clip belongs to the port, so the old one is kept here and put back after drawing.
  const OwnedRegion clip = MakeRegion();
  GetClip(clip.get());
  ClipRect(&box);
  DrawPicture(shown, &frame);
  SetClip(clip.get());
}

}  // namespace

OSErr SCSetInfo(ComponentInstance dialog, OSType kind, const void* settings) {
  if (!dialog || kind != kSpatialSettings) return kErrParameter;
  dialog->settings = *static_cast<const SpatialSettings*>(settings);
  return 0;
}

OSErr SCGetInfo(ComponentInstance dialog, OSType kind, void* settings) {
  if (!dialog || kind != kSpatialSettings) return kErrParameter;
  *static_cast<SpatialSettings*>(settings) = dialog->settings;
  return 0;
}

// Tests prepare "cancel", or anything else for what is proposed.
OSErr SCRequestImageSettings(ComponentInstance dialog) {
  if (!dialog) return kErrParameter;
  if (std::string answer; UiTakeAnswer("image", answer))
    return answer == "cancel" ? kErrCancelled : OSErr{0};

  // Any codec but JPEG is shown as "None", and OK then stores it as kUncompressed.
  int format = dialog->settings.codecType == "jpeg"_4 ? 0 : 1;
  // Limited before the cast, so that a larger value starts the slider at its upper end.
  int quality = static_cast<int>(std::min(dialog->settings.quality, kBestCompressionQuality));
  const auto compressor = [&format] { return format == 0 ? "jpeg"_4 : kUncompressed; };
  UiForm form("Compression"_p);
  if (dialog->picture)
    form.AddPicture(kSampleHeight, [&](const Rect& box) {
      DrawSample(box, dialog->picture, static_cast<uint32_t>(quality), compressor());
    });
  form.AddPopup(u"Format:", {u"JPEG", u"None"}, &format);
  form.AddSlider(u"Quality:", int{kBestCompressionQuality}, &quality);
  form.AddButton("OK"_p, kOK);
  form.AddButton("Cancel"_p, 0);
  // Nothing has been written to the settings so far, so Cancel leaves them as they were.
  if (form.Run() != kOK) return kErrCancelled;
  dialog->settings.codecType = compressor();
  dialog->settings.quality = static_cast<uint32_t>(quality);
  return 0;
}

}  // namespace zv
