/*
 * Reads the boxes and relations of the tables in a structure, has ArrangeTableNodes find new
 * places, and writes the boxes back. `ids` and the nodes run parallel through these steps, and the
 * index links a result to its table. Writing begins after the layout is complete, so a cancelled
 * run moves nothing. The open database gets one DesignChange, another file is written resource by
 * resource.
 */
#include "design/structure/arrangement.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/structure_builder.h"
#include "design/common/design_change.h"
#include "design/structure/table_layout.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"
#include "platform/base/text_memory.h"
#include "plugins/host_entry.h"
#include "resources/design/texts.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "zvservices.h"

namespace zv {
namespace {

// The boxes of the tables and subtables with these ids. Nothing: one relates to none of them.
std::optional<std::vector<TableNode>> ReadNodes(const std::vector<int16_t>& ids) {
  std::vector<TableNode> nodes(ids.size());
  for (size_t i = 0; i < ids.size(); ++i) {
    const Handle resource = GetPseudoResource(kTableType, ids[i]);
    const std::string bytes(resource ? BytesOfHandle(resource) : std::string_view());
    // A missing resource arrives here as an empty string. The size has to be tested before the
    // bytes are read as a record.
    if (bytes.size() < sizeof(TableRecord)) return std::nullopt;
    const auto* table = reinterpret_cast<const TableRecord*>(bytes.data());
    const Rect box = table->box;
    nodes[i].width = static_cast<int16_t>(box.right - box.left);
    nodes[i].height = static_cast<int16_t>(box.bottom - box.top);
    nodes[i].fieldCount = table->fieldCount;
    for (int16_t field = 1; field <= table->fieldCount; ++field) {
      const FieldLead lead = FollowFieldRelation(bytes, field);
      if (!lead) continue;
      const auto target = std::ranges::find(ids, lead.definition);
      if (target == ids.end()) return std::nullopt;
      // The target is kept as an index, not as an id: with ids 5, 9 and 12 a relation to table 9
      // gets target 1.
      nodes[i].relations.push_back({field, static_cast<size_t>(target - ids.begin()), lead.field});
    }
  }
  return nodes;
}

void MoveBox(std::string& definition, const TableNode& node) {
  // The layout starts at 0, so the margin keeps the boxes off the edges. A node at 0, 0 with width
  // 200 and height 100 gets left 50, top 50, right 250 and bottom 150.
  constexpr int32_t kMargin = 50;
  const int32_t left = node.x + kMargin, top = node.y + kMargin;
  reinterpret_cast<TableRecord*>(definition.data())->box =
      Rect{static_cast<int16_t>(top), static_cast<int16_t>(left),
           static_cast<int16_t>(top + node.height), static_cast<int16_t>(left + node.width)};
}

// Those of the open database move as one change, which can be taken back.
int16_t MoveInDatabase(const std::vector<int16_t>& ids, const std::vector<TableNode>& nodes) {
  DesignChange change(kArrangeTablesStepText);
  // The first error ends the loop, and Finish is told of it; it has to be called in either case.
  OSErr error = 0;
  for (size_t i = 0; i < ids.size() && error == 0; ++i)
    error = change.ChangeTable(kTableType, ids[i], [&](std::string& definition) {
      MoveBox(definition, nodes[i]);
      return OSErr{0};
    });
  change.Finish(error);
  return error;
}

// Unlike MoveInDatabase it goes on after a failure: the other tables still move, and the first
// error is the one reported. The error is fetched at once, before the next resource call can
// replace it.
int16_t MoveInFile(const std::vector<int16_t>& ids, const std::vector<TableNode>& nodes) {
  int16_t firstError = 0;
  for (size_t i = 0; i < ids.size(); ++i) {
    const Handle resource = GetPseudoResource(kTableType, ids[i]);
    std::string bytes(resource ? BytesOfHandle(resource) : std::string_view());
    if (!bytes.empty()) MoveBox(bytes, nodes[i]);
    const bool isMoved = !bytes.empty() && PutPseudoResource(bytes, kTableType, ids[i]);
    if (!isMoved && firstError == 0) firstError = PseudoResError();
  }
  return firstError;
}

}  // namespace

int16_t ArrangeStructureTables(int16_t file) {
  // Makes the file the current one until the function ends. Listing the ids, ReadNodes and
  // MoveInFile name no file and depend on this.
  const StPseudoResFile current(file);
  const std::vector<int16_t> ids = GetPseudoResourceIDs(kTableType);
  std::optional<std::vector<TableNode>> nodes = ReadNodes(ids);
  if (ids.empty() || !nodes) return PseudoResError();
  gDialogHost.OpenProgress({.title = GetIndexedString(kArrangingTablesText)});
  // The callback's answer decides whether the layout goes on; false makes ArrangeTableNodes give
  // up. The progress window is closed before the result is looked at, so it goes away in both
  // cases.
  const bool isDone = ArrangeTableNodes(*nodes, [&](size_t placed) {
    return gDialogHost.UpdateProgress(static_cast<int32_t>(placed),
                                      static_cast<int32_t>(ids.size()));
  });
  gDialogHost.CloseProgress();
  if (!isDone) return kErrCancelled;
  return file == StructurePseudoResFile() ? MoveInDatabase(ids, *nodes) : MoveInFile(ids, *nodes);
}

void InstallArrangement() {
  // The caller passes the file in shortArg1 and finds the result in the error of its call block.
  static constexpr HostService kServices[] = {{kZvArrangeTables, [](HostCallBlock& call, int16_t) {
                                                 call.error =
                                                     ArrangeStructureTables(call.shortArg1);
                                               }}};
  RegisterHostServices(kServices);
}

}  // namespace zv
