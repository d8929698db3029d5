// Parts of pages that other pages show. Without a name the user chooses one.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/dialogs/field_dialogs.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/page_files.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

using Names = std::vector<std::string>;

// What a method does can't be taken back.
int16_t EndSteps(ChartCall& call, int16_t error) {
  // After an error the steps and the changed mark stay as they were.
  if (error != 0) return error;
  call.Page().GetSteps().Clear();
  call.Page().MarkChanged();
  return 0;
}

// Cut to 31 bytes, so longer names that begin alike become the same name. An empty one stays
// empty, which tells the callers to ask the user.
std::string NameIn(const ChartCall& call, int n) {
  constexpr size_t kLongest = 31;
  return call.Text(n).substr(0, kLongest);
}

std::vector<int32_t> IdsOf(const ChartObjectList& objects) {
  std::vector<int32_t> ids;
  for (const ChartObjectRef& object : objects) ids.push_back(object->id);
  return ids;
}

int16_t CtPublishObjects(ChartCall& call) {
  ChartObjectList objects;
  // The objects are looked up before the name, so a wrong object ends the command without a
  // dialog.
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kGroups, objects))
    return error;
  std::string name = NameIn(call, 3);
  if (name.empty()) name = RunEditionNameDialog();
  // Still empty after the dialog means that the user gave no name, and nothing is published.
  if (name.empty()) return kPageCancelled;
  return EndSteps(call, PublishObjects(call.Page(), name, IdsOf(objects)));
}

int16_t CtAddToPublication(ChartCall& call) {
  ChartObjectList objects;
  if (const int16_t error = call.FindObjects(call.Long(2), SearchIn::kGroups, objects))
    return error;
  std::string name = NameIn(call, 3);
  // Here the user picks from the editions that the page already publishes, where CtPublishObjects
  // asks for a new name.
  if (name.empty()) name = RunEditionDialog(NamesOfEditions(call.Page()));
  if (name.empty()) return kPageCancelled;
  return EndSteps(call, AddToEdition(call.Page(), name, IdsOf(objects)));
}

// One that the page publishes, or what it shows of others.
int16_t CtCancelLink(ChartCall& call) {
  std::string name = NameIn(call, 2);
  if (name.empty()) name = RunEditionDialog(NamesOfEditions(call.Page()));
  if (name.empty()) return kPageCancelled;
  // The page's own list decides what the name means: if it is there, publishing stops, otherwise
  // what the page shows under that name is removed. A name that is both counts as published.
  const Names own = NamesOfEditions(call.Page());
  return EndSteps(call, std::ranges::count(own, name) > 0 ? StopPublishing(call.Page(), name)
                                                          : RemoveEdition(call.Page(), name));
}

int16_t CtSubscribe(ChartCall& call) {
  std::string name = NameIn(call, 2);
  bool isChart = false;
  // Only the dialog can set isChart, so an edition named by the method is inserted as a picture.
  if (name.empty()) name = RunEditionNameDialog(&isChart);
  if (name.empty()) return kPageCancelled;
  const auto shown = isChart ? ShownEdition::kChart : ShownEdition::kPicture;
  if (const int16_t error = EndSteps(call, InsertEdition(call.Page(), name, shown))) return error;
  // Read after the insertion has succeeded, when the last id of the page is that of the new
  // object. After an error there is no answer.
  call.Answer(call.Page().GetLastId());
  return 0;
}

int16_t CtSelectLinked(ChartCall& call) {
  std::string name = NameIn(call, 2);
  if (name.empty()) name = RunEditionDialog(NamesOfShownEditions(call.Page()));
  if (name.empty()) return kPageCancelled;
  // Of groups the whole one.
  std::vector<int32_t> ids;
  // True for an object without a link or with a link of another name. The walk over an object
  // fails once this is false, so a single linked member is enough to select the outer object.
  const auto isOther = [&](const ChartObject& one) { return !one.link || one.link->name != name; };
  for (const ChartObjectRef& object : call.Page().GetObjects())
    if (!ForEachObject(*object, isOther)) ids.push_back(object->id);
  // If nothing matches, the list is empty and is still passed on, without an error.
  call.Page().Select(ids);
  return 0;
}

constexpr ChartCommand kCommands[] = {
    {kPublishChartObjectsCommand, CtPublishObjects},
    {kAddToChartEditionCommand, CtAddToPublication},
    {kRemoveChartEditionCommand, CtCancelLink},
    {kInsertChartEditionCommand, CtSubscribe},
    {kSelectChartEditionCommand, CtSelectLinked},
};

}  // namespace

std::span<const ChartCommand> EditionCommands() { return kCommands; }

}  // namespace zv
