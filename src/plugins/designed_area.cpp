/*
 * Talks with plug-ins about their areas in forms that are being designed. Drawing, asking whether
 * there are settings and letting the designer set them each open a DesignTalk, which sends events
 * about one area to the plug-in's command. A reference that the plug-in stores on the way decides
 * which form of an event it gets next and whether a closing event follows. DrawAreaNote belongs to
 * the answering side: it draws a framed note and marks the event as drawn.
 */
#include "plugins/designed_area.h"

#include <algorithm>

#include "platform/draw/draw_icon.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/ui/text_edit.h"
#include "plugins/plugin_call.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

constexpr uint16_t kWithReferences = 1632;  // the interface version

// What a plug-in is told of one area, from the first event to the last one.
class DesignTalk {
 public:
  // The settings are lent, not copied, so `area` has to outlive the talk and its settings must not
  // change meanwhile. Empty ones go out as a null pointer with size 0.
  explicit DesignTalk(const DesignedArea& area) : fArea(area), fLook{area.look, nullptr, 0} {
    fLook.look.version = kZvWithSettings;
    fLook.settings = area.settings.empty() ? nullptr : area.settings.data();
    fLook.settingsSize = static_cast<int32_t>(area.settings.size());
    const PlugInRecord* plugin = PluginOfCommand(area.command);
    fTakesDescriptions = plugin && plugin->TakesAreaDescriptions();
    // Lets newer plug-ins store a reference before the first real event. As long as fReference is
    // 0, Send picks the `first` form of an event.
    if (plugin && plugin->interfaceVersion >= kWithReferences) Send(kZvDesignBegins);
  }
  ~DesignTalk() {
    // Runs on early returns as well, so a plug-in that has stored a reference is told of the end
    // in each case.
    if (fReference != 0) Send(kZvDesignEnds);
  }
  // A copy would send kZvDesignEnds a second time for the same reference.
  DesignTalk(const DesignTalk&) = delete;
  DesignTalk& operator=(const DesignTalk&) = delete;

  // `again`: for those who keep a reference.
  ZvEvent Send(ZvDesignEvent first, ZvDesignEvent again) {
    return Send(fReference == 0 ? first : again);
  }
  bool TakesDescriptions() const { return fTakesDescriptions; }
  ZvDesignedArea& Look() { return fLook; }

 private:
  // The look and the reference go out by address, so what the plug-in writes there is kept for the
  // next event. The rectangle and the name are copies, and changes to them are lost.
  ZvEvent Send(ZvDesignEvent what) {
    CGrafPtr port = nullptr;
    GetPort(&port);
    fLook.look.port = port;
    ZvEvent event{.what = static_cast<uint16_t>(what),
                  .message = reinterpret_cast<intptr_t>(&fLook),
                  .where = {static_cast<int16_t>(fArea.isInterprocess), 0},
                  .modifiers = static_cast<uint16_t>(fLook.look.table)};
    ZvRect rect{fArea.rect.top, fArea.rect.left, fArea.rect.bottom, fArea.rect.right};
    PStr<31> name = fArea.name;
    ZvAreaBlock block{&event, &rect, name.bytes, &fReference, 0};
    // Not looked at afterwards: the callers read the answer from the event that is returned.
    int32_t result = -1;
    CallPluginCommandEntry(fArea.command, &block, &result, PluginRefusal::kQuiet);
    return event;
  }

  const DesignedArea& fArea;
  ZvDesignedArea fLook;
  int32_t fReference = 0;
  bool fTakesDescriptions = false;
};

}  // namespace

bool DrawDesignedArea(const DesignedArea& area) {
  if (area.command == 0) return false;
  const FontSaver font;
  const StPortColors colours(kBlackRGB, kWhiteRGB);
  ClipSaver clip;
  clip.ClipTo(area.rect);
  // Made after the savers and so destroyed before them: the closing event still finds the colours
  // and the clipping of this area.
  DesignTalk talk(area);
  const bool isDrawn = talk.Send(kZvDesignDraw, kZvDesignDrawAgain).message == kZvHasDrawn;
  PenNormal();
  return isDrawn;
}

bool HasAreaSettings(const DesignedArea& area) {
  if (area.command == 0) return false;
  DesignTalk talk(area);
  if (!talk.TakesDescriptions()) return false;
  const ZvEvent answer = talk.Send(kZvDesignHasSettings, kZvDesignHasSettingsAgain);
  // The plug-in says yes with the question itself, and either form of it counts, whichever was
  // sent.
  return answer.message == kZvDesignHasSettings || answer.message == kZvDesignHasSettingsAgain;
}

bool AskAreaSettings(DesignedArea& area) {
  if (area.command == 0) return false;
  std::string settings;
  {
    DesignTalk talk(area);  // its last event still lends the old ones
    // Here the answer stands in the modifiers, not in the message. Without it the area keeps its
    // settings untouched.
    if (talk.Send(kZvDesignAskSettings, kZvDesignAskSettingsAgain).modifiers != kZvHasSettings)
      return false;
    const ZvDesignedArea& look = talk.Look();
    // Copied while the talk is open, since the pointer may lead to memory of the plug-in, which
    // the next event tells that the settings are taken. A null pointer or a size of 0 leaves them
    // empty.
    if (look.settings && look.settingsSize > 0)
      settings.assign(static_cast<const char*>(look.settings),
                      static_cast<size_t>(look.settingsSize));
    talk.Send(kZvDesignSettingsTaken, kZvDesignSettingsTakenAgain);
  }
  // Compared before the move, after which `settings` can no longer be relied on.
  const bool isNew = settings != area.settings;
  area.settings = std::move(settings);
  return isNew;
}

// --- Notes ---

void DrawAreaNote(const ZvAreaBlock& area, const AreaNote& note) {
  // The answer that DrawDesignedArea looks for.
  area.event->message = kZvHasDrawn;
  constexpr int16_t kMargin = 4, kIcon = 16, kFont = 1, kSize = 9, kLine = 14;
  constexpr RGBColor kFrame{0x8888, 0x8888, 0x8888}, kFault{0xC000, 0, 0};
  const Rect all{area.rect->top, area.rect->left, area.rect->bottom, area.rect->right};
  PenNormal();
  EraseRect(&all);
  {
    const StPortColors grey(kFrame, kWhiteRGB);
    FrameRect(&all);
  }
  SetTextFont(kFont);
  TextSize(kSize);
  Rect box = all;
  InsetRect(&box, kMargin, kMargin);
  if (note.icon != 0) {
    const Rect icon{box.top, box.left, ClampToPort(box.top + kIcon), ClampToPort(box.left + kIcon)};
    if (const CIconHandle drawn = GetCIcon(note.icon)) {
      PlotCIcon(&icon, drawn);
      DisposeCIcon(drawn);
    }
    // The text moves aside even when the icon could not be loaded. In an area whose left edge is
    // 100 the icon spans 104 to 120, and the text starts at 124.
    box.left = ClampToPort(box.left + kIcon + kMargin);
  }
  const auto draw = [&](const std::string& text) {
    // In a small area the margins and the icon can use up the box or turn it inside out; then no
    // text is drawn.
    if (box.right > box.left && box.bottom > box.top)
      TETextBox(text.data(), static_cast<int32_t>(text.size()), &box, 0);
  };
  TextFace(kFaceBold);
  draw(note.title);
  TextFace(0);
  box.top = ClampToPort(box.top + kLine);
  const StPortColors colours(note.isFault ? kFault : kBlackRGB, kWhiteRGB);
  draw(note.text);
}

}  // namespace zv
