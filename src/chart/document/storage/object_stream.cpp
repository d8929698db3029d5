/*
 * Writes objects to bytes and reads them back. An entry of a known kind is a length, a record of
 * that length with the fixed fields and the link, and then the content, such as text, points or
 * the members of a group, which the length doesn't count. CommonFields and ContentFields serve
 * both directions, so the order of fields is laid down once. Groups make WriteObjects and ReadList
 * call themselves through WriteObject and ReadOne. NumberObjects works on lists in memory and
 * gives each object an id of its own.
 */
#include "chart/document/storage/object_stream.h"

#include <unordered_set>

#include "chart/document/storage/stored_fields.h"
#include "chart/document/text/page_text.h"
#include "chart/drawing/chart_storage.h"
#include "platform/base/memory.h"

namespace zv {
namespace {

enum Flag : uint8_t { kHidden = 0x80, kClosed = 0x10, kFixedHeight = 0x04 };
constexpr int kDeepestGroup = 100;
constexpr size_t kLinkSource = 8;

// --- The fixed part, one function for each kind ---

struct Common {
  // linkSize is 0 without a link; else it counts the 8 bytes of the source, the length byte and
  // the name.
  uint8_t kind = 0, linkSize = 0, flags = 0;
  int32_t id = 0, owner = 0;
  DocRect bounds;
  int16_t rotation = 0;
};

template <class Fields>
void CommonFields(Fields& fields, Common& common) {
  // The order is the stored format. Fields is a FieldWriter or a FieldReader, and what one writes
  // the other must meet at the same place.
  fields(common.kind, common.linkSize, common.flags);
  fields.Skip(1);
  fields(common.id, common.owner, common.bounds, common.rotation);
}

constexpr size_t kImageSize = 22, kReference = 4;  // of what has a meaning in memory alone

template <class Fields>
void ContentFields(Fields& fields, ChartObject::Text& text) {
  fields.Skip(kImageSize + 2 * kReference);
  fields.Line(text.frame);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Picture& picture) {
  // Written as 1; what is read goes nowhere. The depth of a bitmap is treated alike.
  uint8_t scales = 1;
  fields.Skip(kImageSize);
  fields(scales, picture.display);
  fields.Skip(kReference);
  fields(picture.table, picture.field);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Chart&) {
  fields.Skip(kReference);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Bitmap& bitmap) {
  int16_t depth = 1;
  fields.Skip(kImageSize + 2 * kReference + 2);
  fields(depth, bitmap.rowBytes, bitmap.bounds);
  fields.Skip(8);
  fields(bitmap.source);
  fields.Skip(1);
  fields(bitmap.fillKind);
  fields.Colour(bitmap.colour);
  fields(bitmap.solid);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Rectangle& rectangle) {
  fields.Line(rectangle.line);
  fields.Fill(rectangle.fill);
  fields(rectangle.cornerRadius);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Polygon& polygon) {
  fields.Line(polygon.line);
  fields.Fill(polygon.fill);
  fields.Skip(kReference);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Arc& arc) {
  fields.Line(arc.line);
  fields.Fill(arc.fill);
  fields(arc.radiusV, arc.radiusH, arc.centre, arc.start, arc.extent);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Line& line) {
  fields.Line(line.line);
  fields(line.arrowhead, line.ends, line.from, line.to);
}
template <class Fields>
void ContentFields(Fields& fields, ChartObject::Group&) {
  fields.Skip(kReference);
}
template <class Fields>
void ContentFields(Fields&, ChartObject::Unknown&) {}

size_t FixedSize(size_t kind) {
  // Bytes by kind. The first is the common part alone, 30, to which a chart or a group adds a
  // kReference of 4. A field added to ContentFields has to be counted here too. Kinds beyond the
  // table must not get here: ReadOne makes them Unknown, and WriteObject returns early for those.
  constexpr size_t kSizes[] = {30, 76, 62, 34, 98, 64, 64, 80, 64, 34};
  return kSizes[kind];
}

// --- Writing ---

// Its length first; none is -1 for what may be missing.
void WriteStored(std::string_view data, ByteWriter& bytes) {
  bytes.U32(static_cast<uint32_t>(data.size()));
  bytes.Bytes(data);
}

void WriteText(const ChartObject& object, const ChartObject::Text& text, ByteWriter& bytes) {
  FieldWriter fields(bytes);
  const Rect box = PagePlace{{object.bounds.top, object.bounds.left}}.ToPort(object.bounds);
  fields(text.justification, text.lineBreaks, box, box);
  WriteStored(text.text, bytes);
  WriteStored(StoredStyles(text), bytes);
  bytes.U16(static_cast<uint16_t>(text.references.size()));
  for (const ChartReference& reference : text.references) {
    constexpr size_t kHead = 14;
    // The size counts what follows it, not itself: a name of 5 bytes and a format of 3 make 22.
    const size_t size = kHead + reference.name.size() + reference.format.size();
    bytes.U16(static_cast<uint16_t>(size));
    // Starts are stored from 1; ReadReference takes the 1 off again.
    fields(static_cast<int16_t>(reference.start + 1), static_cast<int16_t>(reference.length),
           reference.table, reference.field, static_cast<int16_t>(reference.name.size()),
           static_cast<int16_t>(reference.format.size()), reference.options[0],
           reference.options[1]);
    bytes.Bytes(reference.name);
    bytes.Bytes(reference.format);
  }
}

void WriteObject(const ChartObject& object, ByteWriter& bytes);

struct ContentWriter {
  const ChartObject& object;
  ByteWriter& bytes;

  void operator()(const ChartObject::Text& text) const { WriteText(object, text, bytes); }
  void operator()(const ChartObject::Picture& picture) const {
    // A missing picture is told by the length -1, which Stored reads as empty.
    if (!picture.picture || !*picture.picture) return bytes.U32(UINT32_MAX);
    const Handle data = picture.picture->get();
    WriteStored({*data, static_cast<size_t>(GetHandleSize(data))}, bytes);
  }
  void operator()(const ChartObject::Chart& chart) const { WriteChartRecord(*chart.record, bytes); }
  void operator()(const ChartObject::Bitmap& bitmap) const { WriteStored(*bitmap.bits, bytes); }
  void operator()(const ChartObject::Polygon& polygon) const {
    bytes.U16(static_cast<uint16_t>(polygon.points.size()));
    FieldWriter fields(bytes);
    for (const DocPoint point : polygon.points) fields(point);
  }
  void operator()(const ChartObject::Group& group) const { WriteObjects(group.members, bytes); }
  void operator()(const auto&) const {}
};

void WriteObject(const ChartObject& object, ByteWriter& bytes) {
  if (const auto* unknown = object.As<ChartObject::Unknown>())
    return WriteStored(unknown->record, bytes);
  const auto* text = object.As<ChartObject::Text>();
  const auto* polygon = object.As<ChartObject::Polygon>();
  Common common{.kind = static_cast<uint8_t>(object.Kind()),
                .id = object.id,
                .owner = object.owner,
                .bounds = object.bounds,
                .rotation = object.rotation};
  if (object.link)
    common.linkSize = static_cast<uint8_t>(kLinkSource + 1 + object.link->name.size());
  if (object.isHidden) common.flags |= kHidden;
  if (polygon && polygon->isClosed) common.flags |= kClosed;
  if (text && text->hasFixedHeight) common.flags |= kFixedHeight;

  bytes.U32(static_cast<uint32_t>(FixedSize(common.kind) + common.linkSize));
  const size_t start = bytes.Size();
  FieldWriter fields(bytes);
  CommonFields(fields, common);
  std::visit(
      [&](const auto& content) {
        // ContentFields takes a plain reference because reading fills it; writing shares the
        // function, hence the cast.
        ContentFields(fields, const_cast<std::remove_cvref_t<decltype(content)>&>(content));
      },
      object.content);
  // Zeros fill the record up to FixedSize. The fields must not be longer than that, or the
  // unsigned count would wrap round.
  bytes.Zeros(start + FixedSize(common.kind) - bytes.Size());
  if (object.link) {
    bytes.Bytes(object.link->source.data(), kLinkSource);
    bytes.PString(object.link->name);
  }
  std::visit(ContentWriter{object, bytes}, object.content);
}

// --- Reading ---

class ObjectReader {
 public:
  ObjectReader(ByteReader& bytes, PageByteOrder from) : fBytes(bytes), fFrom(from) {}

  PageError ReadList(ChartObjectList& objects, int depth);

 private:
  PageError ReadOne(ChartObjectList& objects, int depth);
  // Nothing: it can't be shown.
  template <class Content>
  bool ReadContent(ChartObject& object, Content& content, int depth);
  std::string_view Stored();
  bool ReadText(ChartObject::Text& text);
  bool ReadReference(ChartObject::Text& text);
  void Fail() { fBytes.Fail(); }

  ByteReader& fBytes;
  const PageByteOrder fFrom;
};

// Empty: there is none.
std::string_view ObjectReader::Stored() {
  // Lengths of 0 and below, such as the -1 of a missing picture, give an empty view, as does one
  // that the bytes left can't meet. The view is no copy, so callers copy what they keep.
  const int32_t size = fBytes.S32();
  return size > 0 && fBytes.Expect(size) ? fBytes.Bytes(static_cast<size_t>(size))
                                         : std::string_view();
}

bool ObjectReader::ReadReference(ChartObject::Text& text) {
  const int16_t size = fBytes.S16();
  if (size <= 0) return Fail(), false;
  ByteReader bytes = fBytes.Block(static_cast<size_t>(size));
  FieldReader fields(bytes);
  ChartReference reference;
  int16_t start = 0, length = 0, name = 0, format = 0;
  fields(start, length, reference.table, reference.field, name, format, reference.options[0],
         reference.options[1]);
  reference.start = start - 1;
  reference.length = length;
  reference.name = bytes.Bytes(static_cast<uint16_t>(name));
  reference.format = bytes.Bytes(static_cast<uint16_t>(format));
  reference.origin = FormulaOrigin::kElsewhere;
  const auto textSize = static_cast<int32_t>(text.text.size());
  // References lie in order and don't overlap. After one at 3 with a length of 4, the next has to
  // start at 7 or later.
  const int32_t free =
      text.references.empty() ? 0 : text.references.back().start + text.references.back().length;
  const bool isSound = bytes.Ok() && length >= 0 && reference.start >= free &&
                       reference.start + reference.length <= textSize;
  // An unsound reference is left out, and the text stays.
  if (isSound) text.references.push_back(std::move(reference));
  return fBytes.Ok();
}

bool ObjectReader::ReadText(ChartObject::Text& text) {
  FieldReader fields(fBytes);
  Rect box;
  // The boxes are read only to get past them; the bounds of the object count.
  fields(text.justification, text.lineBreaks, box, box);
  text.text = Stored();
  // Cut before the references are read, so that those reaching beyond the cut fall away in
  // ReadReference.
  if (text.text.size() > static_cast<size_t>(kLongestPageText))
    text.text.resize(static_cast<size_t>(kLongestPageText));
  text.styles = StylesFromStored(Stored(), fFrom.order);
  for (int16_t count = fBytes.S16(); count > 0 && fBytes.Ok(); --count) ReadReference(text);
  return true;
}

template <class Content>
bool ObjectReader::ReadContent(ChartObject& object, Content& content, int depth) {
  if constexpr (std::is_same_v<Content, ChartObject::Text>) {
    return ReadText(content);
  } else if constexpr (std::is_same_v<Content, ChartObject::Picture>) {
    constexpr size_t kLeastPicture = 10;
    const std::string_view data = Stored();
    // A QuickDraw picture starts with 10 bytes, its size and its frame. With less the object
    // stays, but has no picture.
    if (data.size() >= kLeastPicture)
      content.picture = std::make_shared<const OwnedHandle>(NewHandleOf(data.data(), data.size()));
    return true;
  } else if constexpr (std::is_same_v<Content, ChartObject::Chart>) {
    ChartRecord chart;
    // This fails the whole page: the content has no length in front, so after a bad chart the next
    // object can't be found.
    if (ReadChartRecord(fBytes, fFrom.version, chart) != kChartOk) return Fail(), false;
    content.record = std::make_shared<const ChartRecord>(std::move(chart));
    return true;
  } else if constexpr (std::is_same_v<Content, ChartObject::Bitmap>) {
    content.bits = std::make_shared<const std::string>(Stored());
    const int64_t height = content.bounds.bottom - content.bounds.top;
    // With 4 bytes in a row and a height of 10, at least 40 are needed. With fewer the object is
    // left out, and the page goes on.
    return content.rowBytes > 0 && height > 0 &&
           static_cast<int64_t>(content.bits->size()) >= content.rowBytes * height;
  } else if constexpr (std::is_same_v<Content, ChartObject::Polygon>) {
    const int16_t count = fBytes.S16();
    if (!fBytes.Expect(count, sizeof(DocPoint))) return false;
    content.points.resize(static_cast<size_t>(count));
    FieldReader fields(fBytes);
    for (DocPoint& point : content.points) fields(point);
    return count > 0;
  } else if constexpr (std::is_same_v<Content, ChartObject::Group>) {
    if (ReadList(content.members, depth + 1) != kPageIsSound) Fail();
    // A group whose members have all fallen away goes too.
    return !content.members.empty();
  }
  std::ignore = object;
  return true;
}

template <size_t... Kinds>
void MakeContent(ChartObject& object, size_t kind, std::index_sequence<Kinds...>) {
  ((kind == Kinds ? void(object.content.emplace<Kinds>()) : void()), ...);
}

PageError ObjectReader::ReadOne(ChartObjectList& objects, int depth) {
  const int32_t size = fBytes.S32();
  if (size <= 0 || !fBytes.Expect(size)) return kDamagedPage;
  std::string_view record = fBytes.Bytes(static_cast<size_t>(size));
  const auto kind = static_cast<uint8_t>(record[0]);
  auto object = std::make_shared<ChartObject>();
  if (kind == 0 || kind >= std::variant_size_v<decltype(object->content)>) {
    object->content = ChartObject::Unknown{std::string(record)};
    objects.push_back(std::move(object));
    return kPageIsSound;
  }
  // Records of other versions are longer or shorter.
  std::string whole;
  if (record.size() < FixedSize(kind)) {
    // The record becomes a view of this string, which therefore has to live as long as the readers
    // below. Fields that a short record lacks are read as 0.
    whole = record;
    whole.resize(FixedSize(kind));
    record = whole;
  }
  ByteReader bytes(record, fFrom.order);
  FieldReader fields(bytes);
  fields.SetSwapped(fFrom.order != std::endian::big);
  Common common;
  CommonFields(fields, common);
  object->id = common.id;
  object->owner = common.owner;
  object->bounds = common.bounds;
  object->rotation = common.rotation;
  object->isHidden = common.flags & kHidden;
  // The variant must hold the right kind before it is visited below. The kind is known only at run
  // time, so it is compared with each index, and the one that matches is emplaced.
  MakeContent(*object, kind,
              std::make_index_sequence<std::variant_size_v<decltype(object->content)>>());
  // The link follows the fixed fields. A record that had to be filled up ends there and has none.
  // A link that can't be read is dropped, and the object stays.
  if (common.linkSize > kLinkSource && record.size() >= FixedSize(kind) + common.linkSize) {
    ByteReader trailer(record.substr(FixedSize(kind)));
    ChartObject::Link link;
    std::ranges::copy(trailer.Bytes(kLinkSource), link.source.begin());
    link.name = trailer.PString();
    if (trailer.Ok()) object->link = std::move(link);
  }
  const bool isShown = std::visit(
      [&](auto& content) {
        // The fixed fields come first: ReadContent checks the bits of a bitmap by the rowBytes and
        // bounds read here.
        ContentFields(fields, content);
        return ReadContent(*object, content, depth);
      },
      object->content);
  if (auto* polygon = object->As<ChartObject::Polygon>())
    polygon->isClosed = common.flags & kClosed;
  if (auto* text = object->As<ChartObject::Text>())
    text->hasFixedHeight = common.flags & kFixedHeight;
  if (!fBytes.Ok()) return kDamagedPage;
  if (isShown) objects.push_back(std::move(object));
  return kPageIsSound;
}

PageError ObjectReader::ReadList(ChartObjectList& objects, int depth) {
  constexpr size_t kLeastEntry = 5;
  const int16_t count = fBytes.S16();
  // An entry has 4 bytes of length and at least one of record, hence 5. The depth limits how far
  // ReadList, ReadOne and ReadContent go on calling each other.
  if (depth > kDeepestGroup || !fBytes.Expect(count, kLeastEntry)) return kDamagedPage;
  for (int16_t i = 0; i < count; ++i)
    if (const PageError error = ReadOne(objects, depth)) return error;
  return kPageIsSound;
}

// There are more to come.
bool IsUsable(int32_t id) { return id > 0 && id < 1 << 30; }

void NumberIn(ChartObjectRef& object, std::unordered_set<int32_t>& used, int32_t& lastId) {
  // The first object with an id keeps it; a later one with the same id gets a new one.
  const bool isFree = IsUsable(object->id) && used.insert(object->id).second;
  const ChartObjectList* members = MembersOf(*object);
  if (isFree && !members) return;
  // Objects are shared, so changes go into a copy. Groups are copied even when their id is free,
  // since members may be replaced. The copy takes over the references to the members, and each is
  // then numbered in turn.
  auto copy = std::make_shared<ChartObject>(*object);
  if (!isFree) {
    while (!used.insert(++lastId).second) {
    }
    copy->id = lastId;
  }
  if (members)
    for (ChartObjectRef& member : copy->As<ChartObject::Group>()->members)
      NumberIn(member, used, lastId);
  object = std::move(copy);
}

}  // namespace

std::string StoredObject(const ChartObject& object) {
  ByteWriter bytes;
  WriteObject(object, bytes);
  return std::string(bytes.View());
}

void WriteObjects(const ChartObjectList& objects, ByteWriter& bytes) {
  bytes.U16(static_cast<uint16_t>(objects.size()));
  for (const ChartObjectRef& object : objects) WriteObject(*object, bytes);
}

PageError ReadObjects(ByteReader& bytes, PageByteOrder from, ChartObjectList& objects) {
  // Read aside, so that the caller's list is untouched when the page turns out to be damaged.
  ChartObjectList read;
  if (const PageError error = ObjectReader(bytes, from).ReadList(read, 0)) return error;
  objects = std::move(read);
  return kPageIsSound;
}

void NumberObjects(ChartObjectList& objects, int32_t& lastId) {
  if (!IsUsable(lastId)) lastId = 0;
  // First the highest id in use, then the numbering: in a single pass, a new number could take the
  // id of an object further on. Ids 5, 5 and 0 with a lastId of 7 become 5, 8 and 9.
  ForEachObject(objects, [&](const ChartObject& object) {
    if (IsUsable(object.id)) lastId = std::max(lastId, object.id);
    return true;
  });
  // The argument is the number of buckets to start with; the set itself is empty.
  std::unordered_set<int32_t> used(objects.size());
  for (ChartObjectRef& object : objects) NumberIn(object, used, lastId);
}

}  // namespace zv
