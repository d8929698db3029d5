/*
 * Keeps one current scrap in step with the host's clipboard and with the scrap that other clients
 * share. Reading pulls: CurrentScrap compares the host's change count with the last one seen and
 * starts a new scrap when others have copied. Writing pushes: a flavor is stored at once, and a
 * timer hands the whole scrap over later. A caller's reference is good only while it equals
 * `gScrap`, so each new scrap makes the older references fail.
 */
#include "platform/ui/ui_scrap.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/ui/shared_scrap.h"
#include "platform/ui/ui_display.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_labels.h"

namespace zv {

struct ScrapObject {
  std::vector<ScrapFlavor> flavors;

  ScrapFlavor* Find(uint32_t type) {
    const auto at = std::ranges::find(flavors, type, &ScrapFlavor::type);
    return at == flavors.end() ? nullptr : &*at;
  }
};

namespace {

constexpr uint32_t kText = "TEXT"_4, kUnicodeText = "utxt"_4, kPicture = "PICT"_4;

ScrapObject* gScrap = nullptr;
// The host's change count at the last look; a different one means that its contents must be taken.
uint32_t gSeenChanges = 0;
uint32_t gLastLook = 0;  // ticks
// Not 0 while a hand-over is waiting.
int32_t gHandOver = 0;   // timer

void StartNewScrap() {
  ScrapObject* before = gScrap;
  gScrap = LowMake<ScrapObject>();  // made first, so that the reference is a new one
  LowDelete(before);
}

void Put(uint32_t type, uint32_t flags, std::string data) {
  if (ScrapFlavor* flavor = gScrap->Find(type))
    *flavor = {type, flags, std::move(data)};
  else
    gScrap->flavors.push_back({type, flags, std::move(data)});
}

void TakeHostImage() {
  const std::string png = HostClipboardImage();
  // The new scrap stays empty if there is no image or no converter for it.
  if (png.empty() || !gScrapPictures.fromPng) return;
  if (std::string picture = gScrapPictures.fromPng(png); !picture.empty())
    Put(kPicture, 0, std::move(picture));
}

void TakeFromHost() {
  std::u16string text = HostClipboardText(), lines;
  // Line ends become returns: of "a\r\nb" the return is skipped and the line feed turned into one,
  // which gives "a\rb". A return that stands alone is kept.
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n') continue;
    lines += text[i] == u'\n' ? u'\r' : text[i];
  }
  StartNewScrap();
  if (lines.empty()) return TakeHostImage();
  Put(kUnicodeText, 0, {reinterpret_cast<const char*>(lines.data()), lines.size() * 2});
  Put(kText, 0, BytesOf(lines));
}

void GiveToHost() {
  const auto* picture = gScrap->Find(kPicture);
  const bool hasText = gScrap->Find(kUnicodeText) || gScrap->Find(kText);
  // The host gets either an image or a text. Text wins if the scrap has both; a picture that can't
  // be converted falls through and leaves an empty text.
  if (picture && !hasText && gScrapPictures.toPng) {
    const std::string png = gScrapPictures.toPng(picture->data);
    if (!png.empty()) return HostSetClipboardImage(png);
  }
  std::u16string text;
  if (const auto* unicode = gScrap->Find(kUnicodeText)) {
    // Two bytes make a unit; an odd last byte is dropped.
    text.resize(unicode->data.size() / 2);
    std::memcpy(text.data(), unicode->data.data(), text.size() * 2);
  } else if (const auto* bytes = gScrap->Find(kText)) {
    TextToUnicode(bytes->data, CFStringGetSystemEncoding(), text);
  }
  std::replace(text.begin(), text.end(), u'\r', u'\n');
  HostSetClipboardText(text);
}

// The host gets what it knows, other clients all of it. Of a picture the host knows the dots alone:
// its lines, and a chart page that lies in it, would be lost.
void HandOver() {
  const auto isText = [](const ScrapFlavor& flavor) {
    return flavor.type == kText || flavor.type == kUnicodeText;
  };
  if (std::ranges::any_of(gScrap->flavors, isText) || gScrap->Find(kPicture)) GiveToHost();
  // An empty scrap counts as all text, so it ends the sharing too.
  std::ranges::all_of(gScrap->flavors, isText) ? StopSharingScrap() : ShareScrap(gScrap->flavors);
}

ScrapObject* CurrentScrap(uint32_t hostChanges) {
  if (!gScrap) StartNewScrap();
  // The exchange notes the new count at once, so that one change is taken once.
  const bool hasHostChanged = std::exchange(gSeenChanges, hostChanges) != hostChanges;
  if (hasHostChanged) TakeFromHost();
  if (!HasNewSharedScrap() && !hasHostChanged) return gScrap;
  // Looked at after the host's contents, which it replaces if it has any flavors.
  if (std::vector<ScrapFlavor> shared = TakeSharedScrap(); !shared.empty()) {
    StartNewScrap();
    gScrap->flavors = std::move(shared);
  }
  return gScrap;
}

ScrapFlavor* FindFlavor(ScrapRef scrap, uint32_t type) {
  // Compares the pointer before using it, as an older scrap has been deleted.
  return scrap && scrap == gScrap ? scrap->Find(type) : nullptr;
}

}  // namespace

OSStatus GetCurrentScrap(ScrapRef* out) {
  *out = CurrentScrap(HostClipboardChanges());
  return 0;
}

// Asking the display takes longer than all else that a key needs.
bool IsInCurrentScrap(uint32_t type) {
  constexpr uint32_t kOften = kTicksPerSecond / 10;
  // Unsigned, so the difference stays right when the tick count wraps round.
  const bool isDue = TickCount() - gLastLook >= kOften;
  if (isDue) gLastLook = TickCount();
  return CurrentScrap(isDue ? HostClipboardChanges() : HostKnownClipboardChanges())->Find(type);
}

// What others have copied until now is over, too.
OSStatus ClearCurrentScrap() {
  // Both sources are marked as seen. Otherwise the next CurrentScrap would fill the cleared scrap
  // with what was copied before.
  gSeenChanges = HostClipboardChanges();
  std::ignore = HasNewSharedScrap();
  StartNewScrap();
  return 0;
}

OSStatus PutScrapFlavor(ScrapRef scrap, uint32_t type, uint32_t flags, int32_t size,
                        const void* data) {
  if (!scrap || scrap != gScrap || size < 0 || (size && !data)) return kUiParamErr;
  Put(type, flags, {static_cast<const char*>(data), static_cast<size_t>(size)});
  // Several flavors put in a row share one hand-over, which sends the scrap that is current when
  // the timer fires. The callback clears the timer first, so a later flavor can start another.
  if (!gHandOver)
    gHandOver = HostStartTimer(0, [] {
      gHandOver = 0;
      HandOver();
      return 0;
    });
  return 0;
}

OSStatus GetScrapFlavorSize(ScrapRef scrap, uint32_t type, int32_t* size) {
  const auto* flavor = FindFlavor(scrap, type);
  *size = flavor ? static_cast<int32_t>(flavor->data.size()) : 0;
  return flavor ? 0 : int32_t{kNoScrapFlavorErr};
}

OSStatus GetScrapFlavorData(ScrapRef scrap, uint32_t type, int32_t* size, void* data) {
  const auto* flavor = FindFlavor(scrap, type);
  if (!flavor) return kNoScrapFlavorErr;
  // `size` is the room on entry and the whole length on return: with room for 4 of 10 bytes, 4 are
  // copied and the answer is 10. A negative room copies nothing.
  const auto whole = static_cast<int32_t>(flavor->data.size());
  if (data)
    std::memcpy(data, flavor->data.data(), static_cast<size_t>(std::clamp(*size, 0, whole)));
  *size = whole;
  return 0;
}

}  // namespace zv
