// Editions: parts of a page that other pages show, also those of other users. The server keeps each
// by its name. It is written with the page; who shows it follows, and keeps what he has when it is
// gone.
#pragma once

#include <string>
#include <vector>

#include "chart/document/chart_document.h"

namespace zv {

// All answer 0 or the number of an error in 'STR#' 14521.
constexpr int16_t kEditionExists = 37;
// Whoever shows an edition that is replaced follows the new one: the page that has published it may
// be gone.
enum class TakenName : bool { kRefused, kReplaced };
int16_t PublishObjects(ChartDocument& document, const std::string& name,
                       const std::vector<int32_t>& ids, TakenName taken = TakenName::kRefused);
int16_t AddToEdition(ChartDocument& document, const std::string& name,
                     const std::vector<int32_t>& ids);
inline int16_t AddSelectionToEdition(ChartDocument& document, const std::string& name) {
  return AddToEdition(document, name, document.GetSelection());
}
int16_t StopPublishing(ChartDocument& document, const std::string& name);
// All that the page has, also when the server refuses some: of these others see the former ones.
// What has nothing left on the page gives its name back. Names that another page has taken are its
// own now, and stay as they are there. Answers the first error, and whose it is.
int16_t WriteEditions(ChartDocument& document, std::string* refused = nullptr);

enum class ShownEdition : bool { kPicture, kChart };
// Its picture, or a chart of the page's kind with the values of the first chart in it. What others
// have put on the server as a table between tabs is always a chart.
int16_t InsertEdition(ChartDocument& document, const std::string& name,
                      ShownEdition as = ShownEdition::kPicture);
int16_t RemoveEdition(ChartDocument& document, const std::string& name);  // what shows it
void RefreshEditions(ChartDocument& document);  // the page doesn't count as changed

// In the order in which they lie on the page.
ChartObjectList ObjectsOfEdition(const ChartDocument& document, const ChartPublication& edition);
std::vector<std::string> NamesOfEditions(const ChartDocument& document);  // that it publishes
std::vector<std::string> NamesOfShownEditions(const ChartDocument& document);

}  // namespace zv
