/*
 * Compares the selectors named in the two public headers with the services that are registered, in
 * both directions. It installs everything, collects names by number from the header texts, takes
 * out those that are handled elsewhere and then asks for each selector up to the last.
 */
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "plugins/area_services.h"
#include "plugins/dialog_services.h"
#include "tests/plugins/services/services_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The headers for authors name exactly what there is.
TEST(ServiceNames, StandForServices) {
  InstallDialogServices();
  InstallAreaServices();
  InstallAllServices();
  std::map<int, std::string> names;
  for (const char* header : {"/include/zvservices.h", "/include/zvplugin.h"}) {
    std::stringstream text;
    text << std::ifstream(TestSourceFolder() + header).rdbuf();
    const std::string source = text.str();
    // The first pattern finds the bodies of the service enumerations, the second the names with a
    // decimal value in them. An enumerator without a written number would be passed over.
    const std::regex enumeration(R"(enum Zv\w*Service \{[^}]*\})"), value(R"((kZv\w+) = (\d+))");
    for (std::sregex_iterator found(source.begin(), source.end(), enumeration), end; found != end;
         ++found) {
      const std::string body = found->str();
      for (std::sregex_iterator name(body.begin(), body.end(), value); name != end; ++name)
        EXPECT_TRUE(names.emplace(std::stoi((*name)[2]), (*name)[1]).second) << (*name)[1];
    }
  }
  // Those that the entry does itself, and those of the web server and the design environment.
  for (const int selector : {kZvRealToExtended, kZvExtendedToReal})
    EXPECT_TRUE(names.erase(selector));
  for (const int selector : {kZvWebPort, kZvSetWebPort, kZvWebSessionTimeout})
    EXPECT_TRUE(names.erase(selector));
  // The braces make plain ints of the enumerators, because the list needs a single type.
  for (const int selector : {int{kZvCreateMethod}, int{kZvArrangeTables}, int{kZvOpenMethod},
                             int{kZvEditPicture}, int{kZvMethodWindow}})
    EXPECT_TRUE(names.erase(selector));
  // Without effect, or refused.
  const std::set<int> former = {39, 52, 53,  54,  55,  58,  59,  62,  63,  70,  71,  72, 77,
                                78, 79, 114, 119, 134, 181, 182, 186, 304, 341, 344, 345};
  // A selector taken out above must not be registered here, unless it is among the former ones.
  for (int16_t selector = 0; selector <= kLastHostSelector; ++selector) {
    EXPECT_EQ(IsHostServiceRegistered(selector),
              names.contains(selector) || former.contains(selector))
        << selector << " " << names[selector];
  }
}

}  // namespace
}  // namespace zv
