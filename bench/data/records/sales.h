// A client of a database with 200,000 sales, and 5,000 names in its second table.
#pragma once

#include <string>

#include "bench/support/database_client.h"

namespace zv {

// Writes both tables as CSV files and starts one shared client on them at the first call of
// OpenSales.
constexpr int kSales = 200'000, kNames = 5000;
constexpr int16_t kSalesTable = 1, kNamesTable = 2;

// 7919 and kSales have no common factor, so sales 0 to 199,999 give each number once: 1 gives
// 7919, 26 gives 5894.
inline int Shuffled(int sale) { return static_cast<int>(int64_t{sale} * 7919 % kSales); }
// 3 to 19 equal letters: n = 1 gives 17 times 'b'.
inline std::string NameOf(int n) {
  return std::string(3 + n * 31 % 17, static_cast<char>('a' + n % 26));
}

inline void OpenSales() {
  static const DatabaseClient client([] {
    std::ofstream sales(Folder() + "/sales.csv"), names(Folder() + "/names.csv");
    sales << "ID,Amount,Firm,Notes\n";
    for (int sale = 0; sale < kSales; ++sale)
      sales << Shuffled(sale) << ',' << Shuffled(sale + 5) << ".5,Firm " << Shuffled(sale + 9)
            << ',' << std::string(60, 'x') << '\n';
    names << "Name\n";
    for (int n = 0; n < kNames; ++n) names << NameOf(n) << '\n';
    // The fields follow the order of the CSV columns.
    return "database \"Sales\"\ntable 1 \"Sales\"\n  field 1 \"ID\" longint indexed\n"
           "  field 2 \"Amount\" real\n  field 3 \"Firm\" alpha 40\n  field 4 \"Notes\" text\n"
           "table 2 \"Names\"\n  field 1 \"Name\" alpha 40\n"
           "user 1 \"Designer\"\nuser 2 \"Administrator\"\n"
           "data 1 from sales.csv\ndata 2 from names.csv\n";
  }());
}

}  // namespace zv
