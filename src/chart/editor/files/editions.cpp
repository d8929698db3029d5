/*
 * Publishes objects of a page as files on the server, and shows such editions as pictures or
 * charts. An edition is a picture or table file, and a second file under its name holds the number
 * of the page that published it last. Work on a page's own editions begins with ForgetLostNames,
 * which stops those that another page has taken over, and files are written before the document's
 * list changes. Shown objects carry a link with the name and a stamp of the contents, by which a
 * refresh tells whether anything is new.
 */
#include "chart/editor/files/editions.h"

#include <algorithm>
#include <functional>
#include <random>
#include <string_view>
#include <unordered_set>

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/text/reference_values.h"
#include "chart/document/text/tab_table.h"
#include "chart/document/text/table_chart.h"
#include "data/assets/server_files.h"
#include "platform/base/bytes.h"
#include "platform/draw/draw_picture.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr uint32_t kPictureEdition = "PICT"_4, kTableEdition = "TTR "_4, kPublisher = "Publ"_4,
                   kCreator = "ZvEd"_4;
enum EditionError : int16_t {
  kNoEdition = 5,
  kNothingSelected = 15,
  kNoChartInIt = 21,
  kShowsItself = 22,
  kNoName = 38,
};

// --- What the server keeps ---

ServerFile FileOf(const std::string& name, uint32_t kind) { return {name, kind, kCreator}; }

// A part of a page, or a table that others have put there.
struct Edition {
  uint32_t kind = kPictureEdition;
  std::string contents;  // empty: there is none
};

// A file that is missing, can't be read or is empty gives the same empty text, so callers see only
// that there is nothing to show.
std::string Read(const std::string& name, uint32_t kind) {
  if (!ServerFileExists(FileOf(name, kind))) return {};
  const ServerReply reply = ReadServerFile(FileOf(name, kind));
  return reply.Error() == 0 ? std::string(reply.Bytes()) : std::string();
}
Edition Read(const std::string& name) {
  // Where both kinds exist under one name, the picture wins.
  for (const uint32_t kind : {kPictureEdition, kTableEdition})
    if (std::string contents = Read(name, kind); !contents.empty())
      return {kind, std::move(contents)};
  return {};
}

// One that nobody publishes any more is empty, and its name is free.
bool IsTaken(const std::string& name, uint32_t kind) {
  if (!ServerFileExists(FileOf(name, kind))) return false;
  const ServerReply reply = ReadServerFile(FileOf(name, kind));
  // A file that can't be read counts as taken, so that an unknown edition isn't overwritten.
  return reply.Error() != 0 || !reply.Bytes().empty();
}

// --- Whose it is: the number of the page that has published it last ---

int16_t TakeName(ChartDocument& document, const std::string& name) {
  // 0 means that the page has no number yet. It gets a random one at its first publication and
  // keeps it, so later checks can recognise its names.
  uint32_t& publisher = document.settings.publisher;
  while (publisher == 0) publisher = std::random_device()();
  ByteWriter number;
  number.U32(publisher);
  return WriteServerFile(FileOf(name, kPublisher), number.View());
}

// What others have published under its names isn't touched by this page any more. An error: nobody
// can tell, and `unread` is the name.
int16_t ForgetLostNames(ChartDocument& document, std::string* unread = nullptr) {
  // The loop runs over a copy of the names, so stopping one of them doesn't disturb it.
  for (const std::string& name : NamesOfEditions(document)) {
    // Without a publisher file nobody has claimed the name, and the page keeps it.
    if (!ServerFileExists(FileOf(name, kPublisher))) continue;
    const ServerReply number = ReadServerFile(FileOf(name, kPublisher));
    if (number.Error() != 0 && unread) *unread = name;
    if (number.Error() != 0) return number.Error();
    // Only a number of exactly four bytes that differs from this page's proves a loss; contents of
    // another size leave the name with the page.
    const bool isLost = number.Bytes().size() == sizeof(uint32_t) &&
                        ByteReader(number.Bytes()).U32() != document.settings.publisher;
    // The publication stays in the document's list. FindEdition, NamesOfEditions and WriteEditions
    // pass over the names in stoppedEditions.
    if (isLost) document.stoppedEditions.insert(name);
  }
  return 0;
}

int16_t GiveNameBack(ChartDocument& document, const std::string& name) {
  // The file is emptied, not deleted, and IsTaken reads an empty one as free. On an error the page
  // goes on holding the name.
  const int16_t error = WriteServerFile(FileOf(name, kPictureEdition), {});
  if (error == 0) document.stoppedEditions.insert(name);
  return error;
}

// Answers kNothingSelected when none of the edition's objects is left on the page, so an existing
// file isn't replaced by an empty picture.
int16_t Write(const ChartDocument& document, const ChartPublication& edition) {
  const ChartObjectList objects = ObjectsOfEdition(document, edition);
  if (objects.empty()) return kNothingSelected;
  const OwnedHandle picture = MakeObjectsPicture(objects);
  if (!picture) return kMemoryFull;
  return WriteServerFile(FileOf(edition.name, kPictureEdition),
                         {*picture, static_cast<size_t>(GetHandleSize(picture.get()))});
}

// --- What of it a page shows: its picture, or its values as a chart ---

// Which contents are shown, and as what.
std::array<uint8_t, 8> StampOf(const Edition& edition, ChartObjectKind shownAs) {
  // Two numbers of four bytes fill the stamp exactly.
  ByteWriter bytes;
  bytes.U32(static_cast<uint32_t>(std::hash<std::string_view>()(edition.contents)));
  // What counts is how the object shows the edition, not the kind of its file: a chart made from a
  // picture edition has the table's mark. The same contents thus have one stamp as a picture and
  // another as a chart.
  bytes.U32(shownAs == ChartObjectKind::kChart ? kTableEdition : kPictureEdition);
  std::array<uint8_t, 8> stamp{};
  std::ranges::copy(bytes.View(), stamp.begin());
  return stamp;
}

std::shared_ptr<const OwnedHandle> PictureOf(const Edition& edition) {
  const std::string_view alone = StripPicture(edition.contents);
  return std::make_shared<const OwnedHandle>(NewHandleOf(alone.data(), alone.size()));
}

// Numbers and dates in files are written alike on every desktop.
class StFileSettings {
 public:
  // fOfDesktop is initialised before this body runs and so holds the settings as they were. Copies
  // are forbidden, since each would put them back at a time of its own.
  StFileSettings() {
    gSettings.decimalSeparator = '.';
    gSettings.thousandsSeparator = ',';
    gSettings.dateOrder = kMonthDayYear;
  }
  ~StFileSettings() { gSettings = fOfDesktop; }
  StFileSettings(const StFileSettings&) = delete;
  StFileSettings& operator=(const StFileSettings&) = delete;

 private:
  const Settings fOfDesktop = gSettings;
};

// Of the first chart that was published. Nothing: there is none.
std::optional<ChartData> DataOf(const Edition& edition) {
  std::optional<ChartData> found;
  if (edition.kind == kTableEdition) {
    const StFileSettings settings;
    ChartData data;
    if (ReadTabTable(edition.contents, data) == 0) found = std::move(data);
    return found;
  }
  ForEachObject(ObjectsOfPicture(edition.contents), [&](const ChartObject& object) {
    if (const ChartRecord* chart = object.GetChart()) found = chart->Data();
    return !found;
  });
  // They aren't those of any records here.
  for (size_t i = 0; found && i < found->series.size(); ++i)
    found->series[i] = {static_cast<int16_t>(i + 1), {}, std::move(found->series[i].values)};
  return found;
}

// False: it stays as it is.
bool ShowIn(ChartObject& object, const Edition& edition) {
  // The object must have a link; RefreshEditions makes sure of it by asking Shows first. Equal
  // stamps mean that these contents are already shown in this form.
  const auto stamp = StampOf(edition, object.Kind());
  if (object.link->source == stamp) return false;
  if (object.Kind() == ChartObjectKind::kPicture) {
    // A name that has turned from a picture into a table leaves the old picture standing, as a
    // table has none to offer.
    if (edition.kind != kPictureEdition) return false;
    ReplacePicture(object, PictureOf(edition));
  } else if (ChartRecord* chart = object.EditChart()) {
    std::optional<ChartData> data = DataOf(edition);
    if (!data || chart->SetData(std::move(*data)) != kChartOk) return false;
  }
  // Set only after the contents have gone in, so a failed attempt is tried again at the next
  // refresh.
  object.link->source = stamp;
  return true;
}

// The server finds them in any letters.
bool Shows(const ChartObject& object, const std::string& name) {
  return (object.Kind() == ChartObjectKind::kPicture || object.GetChart()) && object.link &&
         AreTextsEqual(object.link->name, name);
}

// Also when another edition, which they show, does.
bool Show(const ChartObjectList& objects, const std::string& name,
          std::vector<std::string>& looked) {
  // ForEachObject answers false when its function has stopped it, and here that means found. If
  // the objects show Costs, and the picture of Costs holds an object that shows Sales, the search
  // for Sales goes down one level and succeeds.
  return !ForEachObject(objects, [&](const ChartObject& object) {
    if (Shows(object, name)) return false;
    const bool isEdition = object.link && Shows(object, object.link->name);
    if (!isEdition || std::ranges::count(looked, object.link->name) > 0) return true;
    // Entered before its contents are searched. Two editions that show each other would otherwise
    // send the search round without end.
    looked.push_back(object.link->name);
    return !Show(ObjectsOfPicture(Read(object.link->name, kPictureEdition)), name, looked);
  });
}
bool Show(const ChartDocument& document, const std::vector<int32_t>& ids, const std::string& name) {
  std::vector<std::string> looked;
  // A publication made up for the search, with nothing but the ids, lets ObjectsOfEdition collect
  // the objects.
  return Show(ObjectsOfEdition(document, {.objects = ids}), name, looked);
}

// Also from groups, which go with their last member.
bool RemoveShown(ChartObjectList& list, const std::string& name) {
  const size_t before = list.size();
  // A group that loses one of two members leaves the list as long as it was, so the length alone
  // wouldn't tell of the change.
  bool hasChanged = false;
  std::erase_if(list, [&](ChartObjectRef& object) {
    const ChartObjectList* members = MembersOf(*object);
    if (!members) return Shows(*object, name);
    // Objects are shared and can't be changed in place. The members are filtered in a copy, and a
    // group that has lost some is replaced by a new one with new bounds.
    ChartObjectList rest = *members;
    if (!RemoveShown(rest, name)) return false;
    auto group = std::make_shared<ChartObject>(*object);
    group->As<ChartObject::Group>()->members = rest;
    UpdateBounds(*group);
    object = std::move(group);
    hasChanged = true;
    return rest.empty();
  });
  return hasChanged || list.size() != before;
}

ChartObject MakeEditionPicture(const Edition& edition) {
  const auto picture = PictureOf(edition);
  // Stays all zero when there is no picture, so the check below turns that case away too. The
  // empty object answered then is of the kind kUnknown, which InsertEdition takes as a failure.
  Rect frame{};
  if (*picture) QDGetPictureBounds(reinterpret_cast<PicHandle>(picture->get()), &frame);
  if (frame.right <= frame.left || frame.bottom <= frame.top) return {};
  ChartObject object = MakePicture(
      {0, 0, -UnitsOfPixels(frame.bottom - frame.top), UnitsOfPixels(frame.right - frame.left)},
      nullptr);
  object.As<ChartObject::Picture>()->picture = picture;
  return object;
}

// Null also for one whose name was given back.
const ChartPublication* FindEdition(const ChartDocument& document, const std::string& name) {
  if (document.stoppedEditions.contains(name)) return nullptr;
  const auto& editions = document.GetPublications();
  const auto found = std::ranges::find(editions, name, &ChartPublication::name);
  return found == editions.end() ? nullptr : &*found;
}

}  // namespace

// All refusals come before the first write. The name is claimed, then the picture is written, and
// only then does the document's list change, so an error leaves the list as it was.
int16_t PublishObjects(ChartDocument& document, const std::string& name,
                       const std::vector<int32_t>& ids, TakenName taken) {
  if (name.empty()) return kNoName;
  if (ids.empty()) return kNothingSelected;
  const auto isName = [&](const std::string& other) { return AreTextsEqual(other, name); };
  // An edition that shows itself, directly or through others, would feed on its own picture. A
  // name that the page shows anywhere is refused as well, whatever is in `ids`.
  if (std::ranges::any_of(NamesOfShownEditions(document), isName) || Show(document, ids, name))
    return kShowsItself;
  // Has to come before FindEdition, which would otherwise still find a name that another page has
  // taken.
  if (const int16_t error = ForgetLostNames(document)) return error;
  const ChartPublication* own = FindEdition(document, name);
  // When all objects of the page's own edition are gone, the page may use the name again without
  // being asked, even if the file still has contents.
  const bool isLeft = own && ObjectsOfEdition(document, *own).empty();
  const bool isTaken = taken == TakenName::kRefused && !isLeft && IsTaken(name, kPictureEdition);
  // A table under this name stands in the way even when `taken` allows a picture to be replaced.
  if (isTaken || IsTaken(name, kTableEdition)) return kEditionExists;
  const ChartPublication edition{kPictureEdition, name, ids};
  if (const int16_t error = TakeName(document, name)) return error;
  if (const int16_t error = Write(document, edition)) return error;
  // A name given back or lost earlier would stay hidden from FindEdition although it is published
  // again.
  document.stoppedEditions.erase(name);
  ChartChange change(document, ChartUndoKind::kLooks);
  // An edition of the same name is replaced, so that the list has one entry for it.
  std::erase_if(change.EditPublications(), [&](const auto& one) { return one.name == name; });
  change.EditPublications().push_back(edition);
  return 0;
}

int16_t AddToEdition(ChartDocument& document, const std::string& name,
                     const std::vector<int32_t>& ids) {
  if (const int16_t error = ForgetLostNames(document)) return error;
  const ChartPublication* found = FindEdition(document, name);
  if (!found) return kNoEdition;
  if (Show(document, ids, name)) return kShowsItself;
  // The ids are added to a copy, which enters the document only when the file is written. Objects
  // 5 and 8 added to 3 and 5 give 3, 5 and 8, as an id that is already there isn't repeated.
  ChartPublication edition = *found;
  for (const int32_t id : ids)
    if (std::ranges::count(edition.objects, id) == 0) edition.objects.push_back(id);
  if (const int16_t error = Write(document, edition)) return error;
  ChartChange change(document, ChartUndoKind::kLooks);
  *std::ranges::find(change.EditPublications(), name, &ChartPublication::name) = edition;
  return 0;
}

int16_t StopPublishing(ChartDocument& document, const std::string& name) {
  if (const int16_t error = ForgetLostNames(document)) return error;
  if (!FindEdition(document, name)) return kNoEdition;
  // The file is emptied first; if that fails, the page goes on publishing. The name also stays in
  // stoppedEditions, so an entry that came back into the list would still be passed over.
  if (const int16_t error = GiveNameBack(document, name)) return error;
  std::erase_if(ChartChange(document, ChartUndoKind::kLooks).EditPublications(),
                [&](const ChartPublication& edition) { return edition.name == name; });
  return 0;
}

// One failure doesn't stop the others from being written. If the second and third of three fail,
// the first is written, and the answer and `refused` are those of the second. Only when ownership
// can't be read is nothing written at all.
int16_t WriteEditions(ChartDocument& document, std::string* refused) {
  int16_t first = 0;
  if (const int16_t error = ForgetLostNames(document, refused)) return error;
  const std::vector<ChartPublication> editions = document.GetPublications();
  for (const ChartPublication& edition : editions) {
    const bool isOver = document.stoppedEditions.contains(edition.name);
    if (edition.kind != kPictureEdition || isOver) continue;
    const bool isLeft = ObjectsOfEdition(document, edition).empty();
    // An edition whose objects have all been deleted gives its name back, where Write would only
    // report an error.
    const int16_t error = isLeft ? GiveNameBack(document, edition.name) : Write(document, edition);
    if (error == 0 || first != 0) continue;
    first = error;
    if (refused) *refused = edition.name;
  }
  return first;
}

int16_t InsertEdition(ChartDocument& document, const std::string& name, ShownEdition as) {
  const Edition edition = Read(name);
  if (edition.contents.empty()) return kNoEdition;
  ChartObject object;
  // A table becomes a chart even when a picture was asked for, since it has no picture.
  if (as == ShownEdition::kChart || edition.kind == kTableEdition) {
    std::optional<ChartData> data = DataOf(edition);
    if (data) object = MakeChartOfTable(std::move(*data), document.settings);
  } else {
    object = MakeEditionPicture(edition);
  }
  // Reached by both ways: without data no chart was made, and a picture without a usable frame
  // comes back empty.
  if (object.Kind() == ChartObjectKind::kUnknown) return kNoChartInIt;
  // The stamp is made just as ShowIn makes it, so the next refresh leaves the object alone until
  // the contents change.
  object.link = ChartObject::Link{StampOf(edition, object.Kind()), name};
  document.Insert({std::make_shared<const ChartObject>(std::move(object))});
  return 0;
}

// Takes away the objects that show the edition. The file on the server isn't touched, and
// kNoEdition means that no object showed it.
int16_t RemoveEdition(ChartDocument& document, const std::string& name) {
  ChartChange change(document, ChartUndoKind::kClear);
  return RemoveShown(change.EditList(), name) ? int16_t{0} : int16_t{kNoEdition};
}

void RefreshEditions(ChartDocument& document) {
  for (const std::string& name : NamesOfShownEditions(document)) {
    const Edition edition = Read(name);
    // An edition that is gone or can't be read at the moment leaves its objects with what they
    // showed last.
    if (edition.contents.empty()) continue;
    std::vector<ChartObjectRef> changed;
    // A copy of the reference: ChangeObject works on it, and the page gets the changed objects
    // together through Refresh.
    for (ChartObjectRef object : document.GetObjects()) {
      const bool hasChanged = ChangeObject(
          object, [&](ChartObject& part) { return Shows(part, name) && ShowIn(part, edition); });
      if (hasChanged) changed.push_back(std::move(object));
    }
    document.Refresh(changed);
  }
}

// The objects come in the order in which the page is walked, not in that of the ids. Ids that no
// object has any more drop out, and callers take an empty list as a sign that nothing of the
// edition is left.
ChartObjectList ObjectsOfEdition(const ChartDocument& document, const ChartPublication& edition) {
  const std::unordered_set<int32_t> published(edition.objects.begin(), edition.objects.end());
  ChartObjectList objects;
  ForEachObject(document.GetObjects(), [&](const ChartObject& object) {
    // The walk hands out plain references, so Find fetches the shared one that the list needs.
    if (published.contains(object.id)) objects.push_back(document.Find(object.id));
    return true;
  });
  return objects;
}

std::vector<std::string> NamesOfEditions(const ChartDocument& document) {
  std::vector<std::string> names;
  for (const ChartPublication& edition : document.GetPublications())
    if (!document.stoppedEditions.contains(edition.name)) names.push_back(edition.name);
  return names;
}

std::vector<std::string> NamesOfShownEditions(const ChartDocument& document) {
  std::vector<std::string> names;
  ForEachObject(document.GetObjects(), [&](const ChartObject& object) {
    // The link is tested first, because its name is read for the call before Shows could test it.
    // Comparing an object with its own name leaves the question whether it is a picture or a
    // chart.
    const bool shows = object.link && Shows(object, object.link->name);
    // Names are compared letter for letter here: Sales and SALES are both listed, though Shows
    // takes them as one.
    if (shows && std::ranges::count(names, object.link->name) == 0)
      names.push_back(object.link->name);
    return true;
  });
  return names;
}

}  // namespace zv
