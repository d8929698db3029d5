#include "chart/editor/files/editions.h"

#include <algorithm>
#include <functional>
#include <string_view>

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_picture.h"
#include "data/assets/server_files.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_picture.h"

namespace zv {
namespace {

constexpr uint32_t kPictureEdition = "PICT"_4, kCreator = "ZvEd"_4;
enum EditionError : int16_t { kNoEdition = 5, kNothingSelected = 15, kExists = 37, kNoName = 38 };

ServerFile FileOf(const std::string& name) { return {name, kPictureEdition, kCreator}; }

std::string Read(const std::string& name) {
  if (!ServerFileExists(FileOf(name))) return {};
  const ServerReply reply = ReadServerFile(FileOf(name));
  return reply.Error() == 0 ? std::string(reply.Bytes()) : std::string();
}

int16_t Write(const ChartDocument& document, const ChartPublication& edition) {
  ChartObjectList objects;
  for (const int32_t id : edition.objects)
    if (ChartObjectRef object = document.Find(id)) objects.push_back(std::move(object));
  const OwnedHandle picture = objects.empty() ? nullptr : MakeObjectsPicture(objects);
  if (!picture) return kNothingSelected;
  return WriteServerFile(FileOf(edition.name),
                         {*picture, static_cast<size_t>(GetHandleSize(picture.get()))});
}

// What the link keeps: which contents are shown, and their kind.
std::array<uint8_t, 8> StampOf(std::string_view contents) {
  ByteWriter bytes;
  bytes.U32(static_cast<uint32_t>(std::hash<std::string_view>()(contents)));
  bytes.U32(kPictureEdition);
  std::array<uint8_t, 8> stamp{};
  std::ranges::copy(bytes.View(), stamp.begin());
  return stamp;
}

std::shared_ptr<const OwnedHandle> PictureOf(std::string_view contents) {
  const std::string_view alone = StripPicture(contents);
  return std::make_shared<const OwnedHandle>(NewHandleOf(alone.data(), alone.size()));
}

bool Shows(const ChartObject& object, const std::string& name) {
  return object.Kind() == ChartObjectKind::kPicture && object.link && object.link->name == name;
}

template <class Change>
int16_t ChangeEdition(ChartDocument& document, const std::string& name, const Change& change) {
  ChartChange open(document, ChartUndoKind::kLooks);
  auto& editions = open.EditPublications();
  const auto found = std::ranges::find(editions, name, &ChartPublication::name);
  if (found == editions.end()) return kNoEdition;
  change(editions, found);
  return 0;
}

}  // namespace

int16_t PublishObjects(ChartDocument& document, const std::string& name,
                       const std::vector<int32_t>& ids) {
  if (name.empty()) return kNoName;
  if (ids.empty()) return kNothingSelected;
  if (ServerFileExists(FileOf(name))) return kExists;
  const ChartPublication edition{kPictureEdition, name, ids};
  if (const int16_t error = Write(document, edition)) return error;
  ChartChange(document, ChartUndoKind::kLooks).EditPublications().push_back(edition);
  return 0;
}

int16_t AddToEdition(ChartDocument& document, const std::string& name,
                     const std::vector<int32_t>& ids) {
  return ChangeEdition(document, name, [&](auto&, auto edition) {
    for (const int32_t id : ids)
      if (std::ranges::count(edition->objects, id) == 0) edition->objects.push_back(id);
    Write(document, *edition);
  });
}

int16_t StopPublishing(ChartDocument& document, const std::string& name) {
  return ChangeEdition(document, name,
                       [](auto& editions, auto edition) { editions.erase(edition); });
}

void WriteEditions(const ChartDocument& document) {
  for (const ChartPublication& edition : document.GetPublications())
    if (edition.kind == kPictureEdition) Write(document, edition);
}

int16_t InsertEdition(ChartDocument& document, const std::string& name) {
  const std::string contents = Read(name);
  const auto picture = PictureOf(contents);
  Rect frame{};
  if (!contents.empty() && *picture)
    QDGetPictureBounds(reinterpret_cast<PicHandle>(picture->get()), &frame);
  if (frame.right <= frame.left || frame.bottom <= frame.top) return kNoEdition;
  ChartObject object = MakePicture(
      {0, 0, -UnitsOfPixels(frame.bottom - frame.top), UnitsOfPixels(frame.right - frame.left)},
      nullptr);
  object.As<ChartObject::Picture>()->picture = picture;
  object.link = ChartObject::Link{StampOf(contents), name};
  document.Insert({std::make_shared<const ChartObject>(std::move(object))});
  return 0;
}

int16_t RemoveEdition(ChartDocument& document, const std::string& name) {
  ChartChange change(document, ChartUndoKind::kClear);
  const size_t count =
      std::erase_if(change.EditList(), [&](const auto& object) { return Shows(*object, name); });
  return count > 0 ? int16_t{0} : int16_t{kNoEdition};
}

void RefreshEditions(ChartDocument& document) {
  std::vector<ChartObjectRef> changed;
  for (const std::string& name : NamesOfShownEditions(document)) {
    const std::string contents = Read(name);
    if (contents.empty()) continue;
    const auto stamp = StampOf(contents);
    for (const ChartObjectRef& object : document.GetObjects()) {
      if (!Shows(*object, name) || object->link->source == stamp) continue;
      auto copy = std::make_shared<ChartObject>(*object);
      copy->As<ChartObject::Picture>()->picture = PictureOf(contents);
      copy->link->source = stamp;
      changed.push_back(std::move(copy));
    }
  }
  document.Refresh(changed);
}

std::vector<std::string> NamesOfEditions(const ChartDocument& document) {
  std::vector<std::string> names;
  for (const ChartPublication& edition : document.GetPublications()) names.push_back(edition.name);
  return names;
}

std::vector<std::string> NamesOfShownEditions(const ChartDocument& document) {
  std::vector<std::string> names;
  for (const ChartObjectRef& object : document.GetObjects()) {
    const bool shows = object->link && Shows(*object, object->link->name);
    if (shows && std::ranges::count(names, object->link->name) == 0)
      names.push_back(object->link->name);
  }
  return names;
}

}  // namespace zv
