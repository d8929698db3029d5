#pragma once

// The resources of one file under construction, with the places that define them.

#include <map>
#include <optional>

#include "platform/files/res_file.h"
#include "tools/rescomp/source.h"

namespace zv {

class Collection {
 public:
  // Without an id the resource gets a free one at the end.
  void Add(Resource resource, std::optional<int16_t> id, const SourcePlace& place);

  // String lists grow from everywhere; items count from 1, gaps become empty strings.
  void AddListItem(int16_t list, int item, std::string text, const SourcePlace& place);
  void SetListInfo(int16_t list, std::string name, uint8_t attributes, const SourcePlace& place);
  void ForbidGaps(int16_t list, const SourcePlace& place);

  void SetFileAttributes(uint16_t attributes) { fFileAttributes = attributes; }

  // Of the program, for what a source calls by a name. The value stands with its "=" or braces.
  void AddConstant(const std::string& type, const std::string& name, const std::string& value,
                   const SourcePlace& place);
  const std::map<std::string, std::string>& Constants() const { return fConstants; }

  // Menu items have commands, which those of other menus may stand for, also in earlier sources.
  void AddMenuCommand(const std::string& name, int32_t command) { fMenuCommands[name] = command; }
  void AddStandIn(int32_t command, const std::string& name, const SourcePlace& place);

  bool Has(ResType type, int16_t id) const { return fDefined.count({type, id}) > 0; }
  bool HasListItem(int16_t list, int item) const;
  int FindListItem(int16_t list, std::string_view text) const;  // 0: it has no such item

  ResFile Finish();

 private:
  struct ListItem {
    std::string text;
    SourcePlace place;
  };
  struct List {
    std::map<int, ListItem> items;
    std::optional<SourcePlace> dense;
  };

  Resource& ListResource(int16_t list, const SourcePlace& place);
  std::string ListData(const List& list) const;
  int16_t FreeID(ResType type) const;

  struct StandIn {
    int32_t command;
    std::string name;  // of the one that it stands for
    SourcePlace place;
  };
  void AddStandIns();

  uint16_t fFileAttributes = 0;
  std::vector<Resource> fResources;
  std::vector<size_t> fWithoutID;
  std::map<std::pair<ResType, int16_t>, std::pair<size_t, SourcePlace>> fDefined;
  std::map<int16_t, List> fLists;
  std::map<std::string, std::string> fConstants;  // by name, as C++ defines them
  std::map<std::string, int32_t> fMenuCommands;
  std::vector<StandIn> fStandIns;
};

// Throws runtime_error. `mayBeLarge`: only the tools for databases read it, see WriteResFiles.
void WriteResources(const std::string& path, const ResFile& resources, bool mayBeLarge = false);

}  // namespace zv
