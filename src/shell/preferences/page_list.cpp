/*
 * Builds the two-level list of preference pages from the program's texts and turns its rows into
 * page numbers of the form. An item below a group carries its page as `reference`; a group is
 * known by having children and stands for the first of them. Finding and opening a page both rely
 * on that shape, so the list must be built before.
 */
#include "shell/preferences/page_list.h"

#include <charconv>
#include <string_view>

#include "resources/forms/shell/preferences.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_services.h"

namespace zv {
namespace {

// "Text:option:option". A number is the page of the form, 0 and below that of a group.
struct PageTitle {
  std::string_view text;
  int16_t page = 0;
  bool isForDesign = false, isHidden = false;

  explicit PageTitle(std::string_view title) : text(title) {
    // Options come off the end one by one: "Web:6:d" gives d, then 6, and leaves "Web". An option
    // that is no number leaves `page` as it is.
    for (size_t colon; (colon = text.rfind(':')) != std::string_view::npos;) {
      const std::string_view option = text.substr(colon + 1);
      text = text.substr(0, colon);
      if (option == "d") {
        isForDesign = true;
      } else if (option == "p") {
        isHidden = true;
      } else {
        std::from_chars(option.data(), option.data() + option.size(), page);
      }
    }
  }
};

}  // namespace

void BuildPreferencesPageList(HList& list, const std::function<bool(int16_t)>& isThere) {
  constexpr int16_t kRowHeight = 20;
  HListClear(list);
  list.options.minimumRowHeight = kRowHeight;
  std::string group;
  HListItem* groupItem = nullptr;  // made with its first page
  PStr<255> stored;
  for (int16_t i = 1; !(stored = GetIndexedString(kPreferencePageTexts[i])).IsEmpty(); ++i) {
    const PageTitle title(stored.View());
    if (title.isHidden || title.isForDesign) continue;
    if (title.page <= 0) {
      group = title.text;
      // The new group waits for its first page that is there, so one whose pages are all denied
      // leaves no empty row.
      groupItem = nullptr;
    } else if (isThere(title.page)) {
      constexpr uint8_t kBold = 1;
      if (!groupItem) groupItem = HListAppendNewItem(list, {.text = group, .style = kBold});
      HListAppendNewItem(list, {.text = title.text, .reference = title.page}, groupItem);
    }
  }
  HListRebuildRows(list);
}

int16_t FindPreferencesPage(HList& list, PView page) {
  for (HListItem* group = list.items.first; group; group = group->next) {
    for (HListItem* item = HListGetChildren(*group); item; item = item->next) {
      // The first match counts; a title that two groups share needs the path.
      if (page == item->text || page == "/" + group->text + "/" + item->text)
        return static_cast<int16_t>(item->reference);
    }
  }
  return 0;
}

int16_t OpenSelectedPreferencesPage(HList& list) {
  HListItem* const selected = HListGetSelectedItem(list);
  if (!selected) return 0;
  HListItem* const firstPage = HListGetChildren(*selected);
  // A row without children is a page itself.
  if (!firstPage) return static_cast<int16_t>(selected->reference);
  if (!HListGetItemExpanded(selected, list)) {
    for (HListItem* group = list.items.first; group; group = group->next)
      HListSetItemExpanded(*group, list, group == selected);
    HListRebuildRows(list);
    // The rows were rebuilt, so the group is selected again.
    HListSelectItem(list, *selected);
    if (list.owner) list.owner->Invalidate();
  }
  return static_cast<int16_t>(firstPage->reference);
}

}  // namespace zv
