/*
 * Carries one command of the language to a chart area and back: it reads the parameter cells,
 * finds the objects meant, and writes answers into cells or the result. The kinds in the command's
 * declaration decide how a cell is read and whether an answer is written at all. Places are given
 * in points from the ruler origin, growing downwards, and turned into document units that grow
 * upwards. Lookups answer 0 or an error number, and a change is made only after they succeed.
 * Changes go through ChartChange, after a text being written in one of the objects has ended.
 */
#include "chart/editor/chart_call.h"

#include <algorithm>

#include "chart/document/objects/object_geometry.h"
#include "chart/editor/chart_plugin.h"
#include "chart/editor/tools/text_editing.h"
#include "lang/values/array_value.h"
#include "platform/base/numbers.h"

namespace zv {
namespace {

// Bytes at the end of a picture from the language that aren't part of the picture itself. Picture
// takes them off, and AnswerPicture adds them as zeros.
constexpr Size kPictureTrailer = 6;

// As the language knows it; null: it doesn't.
const PluginNames::Command* FindDeclaration(int16_t number) {
  const int16_t plugin = FindPluginById(kChartPlugin);
  if (plugin == 0) return nullptr;
  // Plugin numbers begin at 1, hence the subtraction. The search needs the commands of a plugin to
  // stand together, sorted by routine: it runs from the first one to where the owner changes, and
  // halves that stretch.
  const auto first =
      static_cast<size_t>(gPluginNames.plugins[static_cast<size_t>(plugin - 1)].firstCommand);
  const std::span all = std::span(gPluginNames.commands).subspan(first);
  const auto end = std::ranges::find_if(
      all, [&](const PluginNames::Command& command) { return command.owner != plugin; });
  const auto found =
      std::ranges::lower_bound(all.begin(), end, number, {}, &PluginNames::Command::routine);
  return found != end && found->routine == number ? &*found : nullptr;
}

int32_t UnitsOfPoints(double points) { return TruncToLong(points * kUnitsPerPixel); }

// Groups around what has changed get their bounds anew.
bool ChangeMember(ChartObject& object, int32_t id, const ObjectChange& change) {
  // Members are shared, so they aren't changed in place. Each one on the way down to the id is
  // copied, and a copy takes its place only if the change succeeded; on false, the members of the
  // object passed in stay as they were.
  if (object.id == id) return change(object);
  auto* group = object.As<ChartObject::Group>();
  if (!group) return false;
  for (ChartObjectRef& member : group->members) {
    if (!FindObject({member}, id, true)) continue;
    auto copy = std::make_shared<ChartObject>(*member);
    if (!ChangeMember(*copy, id, change)) return false;
    UpdateBounds(*copy);
    member = std::move(copy);
    return true;
  }
  return false;
}

// The page edits its objects by index, and a member of a group has none. This finds the index of
// the group on the page that holds it, at whatever depth.
std::optional<size_t> FindOutermost(const ChartDocument& page, int32_t id) {
  if (const auto index = page.FindIndex(id)) return index;
  const ChartObjectList& objects = page.GetObjects();
  const auto found = std::ranges::find_if(objects, [id](const ChartObjectRef& object) {
    return MembersOf(*object) && FindObject({object}, id, true);
  });
  return found == objects.end() ? std::nullopt : std::optional<size_t>(found - objects.begin());
}

}  // namespace

// --- Arrays ---

int16_t NumberArray::Check(bool alsoIntegers) const {
  const bool isNumeric = fArray.type == kZvRealArray || fArray.type == kZvLongintArray ||
                         (fArray.type == kZvIntegerArray && alsoIntegers);
  // A wrong type is reported before missing elements. Integer arrays pass only if the caller
  // allows them.
  if (!isNumeric) return kWrongArrays;
  return fArray.array.elements ? int16_t{0} : int16_t{kArrayWithoutElements};
}

int32_t NumberArray::Count() const { return std::max(GetArraySize(fArray), 0); }
double NumberArray::Real(int32_t element) const { return GetArrayElementAsReal(fArray, element); }
int32_t NumberArray::Long(int32_t element) const { return TruncToLong(Real(element)); }

int16_t NumberArray::Rounded(int32_t element) const {
  // Clamped before it is narrowed: 40000 becomes 32767 and doesn't turn negative.
  return static_cast<int16_t>(std::clamp<int32_t>(rinttol(Real(element)), INT16_MIN, INT16_MAX));
}

// --- What was given ---

ChartCall::ChartCall(int16_t command, void** cells, void* result, ChartArea* area)
    : fCells(cells),
      fResult(result),
      fArea(area ? area->GetReference() : 0),
      fPage(area ? area->ShareDocument() : nullptr) {
  // A command the language doesn't know leaves the kinds as they are, with no parameters or result
  // filled in from a declaration.
  const PluginNames::Command* declaration = FindDeclaration(command);
  if (!declaration) return;
  fKinds = declaration->parameters;
  fResultKind = declaration->result;
}

int32_t ChartCall::Long(int n) const { return CellOf<int32_t>(n); }
double ChartCall::Real(int n) const { return CellOf<double>(n); }

std::string ChartCall::Text(int n) const {
  if (KindOf(n) != kTextCell) return std::string(PView(&CellOf<uint8_t>(n)));
  const auto& text = CellOf<ZvText>(n);
  // The length given is held to the real size of the handle, so no byte beyond it is read. An
  // invalid handle or a negative length gives an empty text.
  const Size length = IsHandleValid(text.characters)
                          ? std::min<Size>(text.length, GetHandleSize(text.characters))
                          : 0;
  return length > 0 ? std::string(*text.characters, static_cast<size_t>(length)) : std::string();
}

DateRecord ChartCall::Date(int n) const { return CellOf<DateRecord>(n); }

OwnedHandle ChartCall::Picture(int n) const {
  constexpr Size kSmallest = 17;
  const auto picture = CellOf<Handle>(n);
  const Size size = IsHandleValid(picture) ? GetHandleSize(picture) : 0;
  // Too small to be a picture, which an invalid handle also is with its size of 0. Otherwise the
  // caller gets a handle of its own: one of 100 bytes comes back with 94.
  if (size < kSmallest) return nullptr;
  return OwnedHandle(NewHandleOf(*picture, static_cast<size_t>(size - kPictureTrailer)));
}

DocPoint ChartCall::RulerOrigin() const {
  const DocRect& page = fPage->GetSize().extent;
  const DocPoint& rulers = fPage->settings.rulerOrigin;
  // The ruler origin is counted down from the page's top, so it is subtracted there but added to
  // the left: a top of 7000 with 1000 gives 6000. It is widened before the sign changes, as the
  // lowest 32-bit number has no positive partner.
  return {AddUnits(page.top, -int64_t{rulers.v}), AddUnits(page.left, rulers.h)};
}

int32_t ChartCall::Units(int n) const { return UnitsOfPoints(Real(n)); }

// What is no number lies far off the page.
DocPoint ChartCall::PlaceOf(double across, double down) const {
  const DocPoint origin = RulerOrigin();
  return {AddUnits(origin.v, -int64_t{UnitsOfPoints(down)}),
          AddUnits(origin.h, UnitsOfPoints(across))};
}

// --- Answers ---

void ChartCall::Put(int n, double number) {
  // Cells of other kinds are passed over without an error. ClearAnswers relies on this when it
  // tries each cell as number, text and date.
  if (KindOf(n) == kLongCell)
    CellOf<int32_t>(n) = TruncToLong(number);
  else if (KindOf(n) == kDoubleCell)
    CellOf<double>(n) = number;
}

void ChartCall::PutText(int n, std::string_view text) {
  if (KindOf(n) == kStringCell) PBuffer(&CellOf<uint8_t>(n), sizeof(Str255)).Assign(text);
}

void ChartCall::PutRect(int n, const DocRect& rect) {
  const DocPoint origin = RulerOrigin();
  const auto points = [](int32_t from, int32_t to) {
    // Widened before subtracting, as two far coordinates can differ by more than 32 bits hold. The
    // vertical pairs below are turned round, so that lower places give larger numbers.
    return static_cast<double>(int64_t{to} - from) / kUnitsPerPixel;
  };
  PutAll(n, {points(origin.h, rect.left), points(rect.top, origin.v), points(origin.h, rect.right),
             points(rect.bottom, origin.v)});
}

void ChartCall::ClearAnswers(int n) {
  // Parameters count from 1, so the last one has the number of all kinds.
  for (; n <= std::ssize(fKinds); ++n) {
    Put(n, kNoAnswer);
    PutText(n, {});
    if (KindOf(n) == kDateCell) PutDate(n, {});
  }
}

void ChartCall::Answer(int32_t number) {
  if (fResult && fResultKind == kLongCell) *static_cast<int32_t*>(fResult) = number;
}

void ChartCall::AnswerText(std::string_view text) {
  // The length of a text is kept in 16 bits with a sign, so at most 32767 bytes can be answered.
  text = text.substr(0, INT16_MAX);
  if (fResult && fResultKind == kStringCell)
    PBuffer(static_cast<uint8_t*>(fResult), sizeof(Str255)).Assign(text);
  else if (fResult && fResultKind == kTextCell)
    *static_cast<ZvText*>(fResult) = {static_cast<int16_t>(text.size()),
                                      NewHandleOf(text.data(), text.size())};
}

int16_t ChartCall::AnswerPicture(OwnedHandle picture) {
  constexpr int16_t kNoMemory = -108;
  if (!picture || !fResult || fResultKind != kPictureCell) return kNoMemory;
  const Size size = GetHandleSize(picture.get());
  SetHandleSize(picture.get(), size + kPictureTrailer);
  // An unchanged size shows that the handle couldn't grow. It still belongs to this method then
  // and is freed on return; only release, further down, passes it on with the result.
  if (GetHandleSize(picture.get()) == size) return kNoMemory;
  // The handle is followed again after growing, because its block may have moved.
  std::fill_n(*picture + size, kPictureTrailer, 0);
  *static_cast<Handle*>(fResult) = picture.release();
  return 0;
}

// --- Objects ---

int16_t ChartCall::FindObject(int n, ChartObjectKind kind, ChartObjectRef& found) const {
  const int32_t reference = Long(n);
  const ChartObjectList& objects = fPage->GetObjects();
  if (reference < kFirstOrAllObjects) return kNoReference;
  // Here the number means the first object, and in FindObjects all of them. In the same way the
  // selected objects stand for the first of them here.
  if (reference == kFirstOrAllObjects) {
    if (objects.empty()) return kPageIsEmpty;
    found = objects.front();
  } else if (reference == kSelectedObjects) {
    if (fPage->GetSelection().empty()) return kNothingSelected;
    found = fPage->Find(fPage->GetSelection().front(), false);
  } else {
    found = fPage->Find(reference, false);
  }
  if (!found) return kNoSuchObject;
  // The kind is tested last, so found is filled even when kWrongObject is answered.
  return found->Kind() == kind ? int16_t{0} : int16_t{kWrongObject};
}

int16_t ChartCall::FindObjects(int32_t reference, SearchIn where, ChartObjectList& found) const {
  if (reference < kFirstOrAllObjects) return kNoReference;
  if (reference == kFirstOrAllObjects) {
    found = fPage->GetObjects();
    return found.empty() ? int16_t{kPageIsEmpty} : int16_t{0};
  }
  if (reference == kSelectedObjects) {
    found = fPage->GetSelected();
    return found.empty() ? int16_t{kNothingSelected} : int16_t{0};
  }
  ChartObjectRef object = fPage->Find(reference, where == SearchIn::kGroups);
  if (!object) return kNoSuchObject;
  found = {std::move(object)};
  return 0;
}

int16_t ChartCall::ReadChart(int n, const ChartReader& read) const {
  ChartObjectRef object;
  const int16_t error = FindObject(n, ChartObjectKind::kChart, object);
  return error != 0 ? error : read(*object->GetChart());
}

int16_t ChartCall::ChangeChart(int n, const ChartEditor& change) {
  ChartObjectRef object;
  if (const int16_t error = FindObject(n, ChartObjectKind::kChart, object)) return error;
  // The change works on a copy. If it reports an error, the page is untouched and no ChartChange
  // has begun.
  ChartRecord chart = *object->GetChart();
  if (const int16_t error = change(chart)) return error;
  // The copy is laid out before it is stored, so the page gets a chart whose layout fits its new
  // contents.
  chart.Layout();
  ChartChange edit(*fPage, ChartUndoKind::kChart, kNoSeries, false);
  if (ChartObject* edited = edit.Edit(ObjectId(object->id))) *edited->EditChart() = chart;
  return 0;
}

TextEditing* ChartCall::WrittenText() const {
  ChartArea* area = FindArea();
  // This may open a text again that was left when the area lost it; LeaveTakenText closes it
  // afterwards.
  return area ? area->TakeUpText() : nullptr;
}

int16_t ChartCall::ChangeObjects(int32_t reference, SearchIn where, ChartUndoKind kind,
                                 const ObjectChange& change) {
  ChartObjectList found;
  if (const int16_t error = FindObjects(reference, where, found)) return error;
  // What is being written would come back when that ends.
  ChartArea* area = FindArea();
  const TextEditing* text = area ? area->GetTextEditing() : nullptr;
  // A text not yet on the page has the id 0 and can't be among the objects found, so it goes on
  // being written.
  const int32_t written = text ? text->GetObject().id : 0;
  if (written != 0 && zv::FindObject(found, written, true)) {
    area->EndText();
    // Ending the text may have replaced or removed it, so the references found before are out of
    // date.
    if (const int16_t error = FindObjects(reference, where, found)) return error;
  }
  ChartChange edit(*fPage, kind, kNoSeries, false);
  // One change covers all the objects. Each is looked up again by its id, and one without a place
  // on the page is skipped. For a member of a group, the whole group is edited and the change goes
  // down to the member.
  for (const ChartObjectRef& object : found)
    if (const auto index = FindOutermost(*fPage, object->id))
      ChangeMember(edit.Edit(*index), object->id, change);
  return 0;
}

int16_t ChartCall::AddObject(ChartObject object) {
  constexpr int16_t kTooManyObjects = 26;
  // Tested before the change begins, so a full page gets no undo step. Otherwise the command's
  // result is the number that Add gives for the new object.
  if (fPage->GetObjects().size() >= kMostChartObjects) return kTooManyObjects;
  ChartChange change(*fPage, ChartUndoKind::kInsert, kNoSeries, false);
  Answer(change.Add(std::move(object)));
  return 0;
}

}  // namespace zv
