// What a database is made of, as lists that the Explorer and the editors share. Each list exists
// once and follows the structure; whoever shows it has open branches and a selection of his own:
//
//   fMethods = GetDesignList(DesignListKind::kMethods);
//   HListLinkDisplay(fMethods->items, display);
//   ...
//   const DesignItem* item = fMethods->ItemOf(*HListGetSelectedItem(display));
//
// Only in the design process.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "design/common/design_item.h"
#include "toolbox/core/object.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

struct DesignRow;

enum class DesignListKind : uint8_t {
  kTables,      // with their fields
  kFields,      // of the table with the number `parameter`
  kForms,       // of that table; 0: of all, below their tables
  kMethods,     // of the project
  kAllMethods,  // in front of them those that run by themselves
  kChoiceLists,
  kMenuBars,
  kPictures,
  kCommands,       // by name
  kCommandThemes,  // with their commands
  kConstants,
  kPluginCommands,  // below their plug-ins; those of the plug-in `parameter` of that list alone
  kMacros,          // that the user has written
};

class DesignList final : public IRefCountable {
 public:
  DesignList(DesignListKind kind, int16_t parameter);

  const DesignListKind kind;
  const int16_t parameter;
  HList items;

  const DesignItem* ItemOf(const HListItem& row) const;  // null: a heading
  HListItem* RowOf(const DesignItem& item) const;        // null: it isn't there

  // Reads the structure anew. Rows of what is still there stay what they are.
  void Update();

 private:
  friend void UpdateDesignLists();
  friend void FollowDesignLists();
  ~DesignList() override;
  void Show(const std::vector<DesignRow>& rows, HListItem* parent);
  HListItem* Insert(const DesignRow& row, HListItem* parent, HListItem* before);
  void Forget(HListItem& row);

  std::map<const HListItem*, DesignItem> fItems;
  bool fIsOld = false;
};

// Null never. The list lives as long as somebody has it.
Counted<DesignList> GetDesignList(DesignListKind kind, int16_t parameter = 0);

std::vector<DesignItem> ListDatabaseMethods();

// That the row of any of the lists stands for; null: of none.
const DesignItem* FindDesignItem(const HListItem& row);

// Beside the names of such things. 0: they have none, or one of their own.
IconRef IconOfKind(DesignKind kind);

// Their names; an empty one isn't listed. Filled by the method editor, which says when there are
// others.
inline std::vector<std::string> (*gMacroNames)() = [] { return std::vector<std::string>(); };
void RefreshMacroLists();

// For the loop of the design process. Lists whose resources have changed are read anew.
void FollowDesignLists();  // once, when it begins
void UpdateDesignLists();

// How methods write it: [Companies]Name, "Entry", Count people. Mac characters.
std::string TextInMethods(const DesignItem& item);
std::string NameWithTable(const DesignItem& item);  // [Companies]Entry; others by their name alone

}  // namespace zv
