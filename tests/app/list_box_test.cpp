// The products of a firm in a list box of the real program.

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

constexpr char kOpenProducts[] = R"(wait "Companies"
click "Tables" 13 12                # the table's input forms
popup "Products"
click obj "Name" 2 x2
)";

struct Difference {
  std::vector<std::string> removed, added;
};

Difference Compare(const std::string& before, const std::string& after) {
  const auto linesOf = [](const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) lines.push_back(line);
    std::ranges::sort(lines);
    return lines;
  };
  const std::vector<std::string> old = linesOf(before), now = linesOf(after);
  Difference difference;
  std::ranges::set_difference(old, now, std::back_inserter(difference.removed));
  std::ranges::set_difference(now, old, std::back_inserter(difference.added));
  return difference;
}

TEST(ListBox, ChangesSortsAndArrangesProducts) {
  SampleServer server, untouched;
  untouched.Stop();
  ExpectCleanRun(server, kOpenProducts + std::string(R"(png products.png
click obj "aPrice"                  # a column without a row: its header
png products_sorted.png
click obj "aPrice"
click obj "aPrice" 2
idle 60
click obj "aPrice" 2                # a slow second click opens the cell
idle 60
type "12.5"
key tab
key up                              # the choice before "Chairs"
png products_open.png
key return
click "Entry for" 599 95            # the box in row 2
drag "Entry for" 545 56 300 56      # "Since" before "Price"
drag "Entry for" 269 56 309 56      # "Product" wider
png products_arranged.png
click obj "bOK"
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  ASSERT_EQ(difference.removed.size(), 1u);
  ASSERT_EQ(difference.added.size(), 1u);
  EXPECT_NE(difference.added[0].find("\"Product 080\", 12.5, \"Lamps\", 2001-09-25, no"),
            std::string::npos)
      << difference.added[0];
}

// Escape, Cancel and a removed row: the cell first, then the record.
TEST(ListBox, AddsAndRemovesRows) {
  SampleServer server, untouched;
  untouched.Stop();
  ExpectCleanRun(server, kOpenProducts + std::string(R"(click obj "aName" 1
click obj "bRemove"
click obj "bAdd"
type "New one"
key tab
type "abc"                          # no price
key tab
key return                          # the message
click obj "bOK"
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  ASSERT_EQ(difference.removed.size(), 1u);
  EXPECT_NE(difference.removed[0].find("Product 061"), std::string::npos);
  ASSERT_EQ(difference.added.size(), 1u);
  EXPECT_NE(difference.added[0].find("\"New one\", 0"), std::string::npos) << difference.added[0];
}

// One firm with very many products: the first and the last row, sorted, changed and added.
TEST(ListBox, ShowsAsManyRowsAsThereAre) {
  constexpr int kProducts = 15000;
  const std::string text = PrepareSample();
  {
    std::ofstream file(TestHomeFolder() + "/data/products.csv");
    file << "ID,Company,Name,Price,Group,Since,InStock\n";
    for (int n = 1; n <= kProducts; ++n)
      file << n << ",2,Product " << 100000 + n << "," << n % 997 << ",Paper,2001-02-03,yes\n";
  }
  ServerProcess server(text), untouched(text);
  untouched.Stop();
  ExpectCleanRun(server, kOpenProducts + std::string(R"(wheel -20
click obj "aName"
click obj "aName"
key home
png products_many.png
click obj "aPrice" 1
idle 60
click obj "aPrice" 1
idle 60
type "7.25"
key return
click obj "bAdd"
type "One more"
key return
click obj "bOK"
key cmd+q
)"));
  server.Stop();
  const Difference difference = Compare(untouched.Dump(), server.Dump());
  ASSERT_EQ(difference.removed.size(), 1u);
  EXPECT_NE(difference.removed[0].find("Product 115000"), std::string::npos);
  EXPECT_EQ(difference.added.size(), 2u);
}

}  // namespace
}  // namespace zv
