/*
 * Answers requests for the picture of one edition, found by kind and name on an open page, in a
 * file, or in data in memory. AnswerPublicationRequest reads the key, chooses the source by the
 * selector, and each source brings its page to PictureOf, which draws the objects. The answer
 * replaces the key in the same variable.
 */
#include "chart/editor/files/publication_pictures.h"

#include <algorithm>
#include <string>

#include "chart/document/storage/page_picture.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/editions.h"
#include "platform/base/bytes.h"
#include "platform/files/forks.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

// Tells a page that lacks the edition, or has no objects left in it, from a page that can't be had
// at all.
constexpr int32_t kNotPublished = -1, kNoSuchPage = 0;

struct PublicationKey {
  uint32_t kind = 0;
  std::string name;
};

PublicationKey ReadKey(const void* key) {
  const auto* bytes = static_cast<const uint8_t*>(key);
  PublicationKey read;
  // Four bytes of kind, then a Pascal string. They are copied singly, since the address needn't be
  // aligned for a number.
  std::copy_n(bytes, sizeof read.kind, reinterpret_cast<uint8_t*>(&read.kind));
  read.name = std::string(PView(bytes + sizeof read.kind));
  return read;
}

int32_t PictureOf(const ChartDocument& page, const PublicationKey& key) {
  for (const ChartPublication& published : page.GetPublications()) {
    if (published.kind != key.kind || published.name != key.name) continue;
    const ChartObjectList objects = ObjectsOfEdition(page, published);
    if (objects.empty()) return kNotPublished;
    // The handle is released to whoever asked, who owns it from then on.
    return AddrToRef(DrawPagePicture(objects, page.settings.showsValues).release());
  }
  return kNotPublished;
}

int32_t PictureOfFile(int16_t file, const PublicationKey& key) {
  const auto page = ChartDocument::Make();
  std::string bytes;
  if (ReadWholeFork(file, &bytes) != 0 || LoadPage(bytes, *page) != kPageIsSound)
    return kNoSuchPage;
  RefreshReferences(*page);
  RefreshEditions(*page);
  return PictureOf(*page, key);
}

// A page as files have it, or a picture with one.
int32_t PictureOfData(Handle data, const PublicationKey& key) {
  if (!data) return kNoSuchPage;
  const std::string_view bytes(*data, static_cast<size_t>(GetHandleSize(data)));
  const auto page = ChartDocument::Make();
  // What isn't a page may be a picture with one inside, so that is tried before giving up.
  if (LoadPage(bytes, *page) != kPageIsSound) {
    PictureContents contents = ReadPicture(bytes);
    if (contents.error != kPageIsSound) return kNoSuchPage;
    page->Replace(std::move(contents.page.contents), contents.page.settings, contents.page.lastId);
  }
  return PictureOf(*page, key);
}

}  // namespace

void AnswerPublicationRequest(int32_t selector, void* parameter, int32_t& result) {
  // `result` comes in as the address of the key, so it must be read before an answer is put there.
  const PublicationKey key = ReadKey(RefToAddr(result));
  const auto number = static_cast<int32_t>(reinterpret_cast<intptr_t>(parameter));
  if (selector == kPictureFromData) {
    result = PictureOfData(static_cast<Handle>(parameter), key);
  } else if (selector == kPictureFromFile) {
    result = PictureOfFile(static_cast<int16_t>(number), key);
  } else {
    const ChartArea* area = ChartArea::Find(number);
    ChartArea::SetCurrent(area);
    result = area ? PictureOf(area->GetDocument(), key) : kNoSuchPage;
  }
}

}  // namespace zv
