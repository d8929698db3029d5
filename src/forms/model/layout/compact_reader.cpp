#include "forms/model/layout/compact_reader.h"

#include <vector>

#include "forms/look/look_manager.h"
#include "forms/model/layout/compact_object.h"
#include "forms/model/records/array_group.h"

namespace zv {
namespace {

constexpr int kMaxNesting = 63;

class CompactReader {
 public:
  explicit CompactReader(std::string_view data) : fBytes(data) {}

  std::unique_ptr<FormPageTable> Read();

 private:
  void ReadList(FormPart& page, int nesting);

  ByteReader fBytes;
  std::vector<ActiveObjectRecord*> fAreas;  // that scroll, of the outermost group
  bool fHasUnknownKind = false;             // nobody knows where the next element begins
};

std::unique_ptr<FormPageTable> CompactReader::Read() {
  constexpr size_t kShortestList = 2;
  fBytes.Skip(2);
  const int16_t pages = fBytes.S16();
  if (pages < 1 || !fBytes.Expect(pages, kShortestList)) return nullptr;
  auto form = std::make_unique<FormPageTable>();
  form->look = &LookManager().GetHandler(0);
  form->parts.resize(static_cast<size_t>(pages) + 1);
  for (int16_t page = 1; page <= pages && !fHasUnknownKind; ++page) ReadList(form->parts[page], 0);
  return fBytes.Ok() ? std::move(form) : nullptr;
}

void CompactReader::ReadList(FormPart& page, int nesting) {
  if (nesting > kMaxNesting) return fBytes.Fail();
  CompactElement element;
  while (ReadCompactElement(fBytes, element)) {
    if (element.kind == kGroupObject) {
      ReadList(page, nesting + 1);
      if (nesting == 0) LinkScrollableAreas(std::exchange(fAreas, {}));
      if (fHasUnknownKind) return;
      continue;
    }
    const auto object = MakeCompactObject(element);
    object->AdaptToStreamVersion({});
    page.push_back(object->MakeRecord());
    ActiveObjectRecord* area = AsActiveRecord(page.back().get());
    if (nesting > 0 && area && area->displayType == kArrayDisplay) fAreas.push_back(area);
  }
  fHasUnknownKind = element.kind != 0;
}

}  // namespace

std::unique_ptr<FormPageTable> ReadCompactForm(std::string_view data) {
  return CompactReader(data).Read();
}

}  // namespace zv
