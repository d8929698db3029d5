// Packs plug-ins for clients.

#include <cstdio>
#include <stdexcept>
#include <string_view>

#include "tools/zvpack/pack.h"

int main(int count, char** arguments) {
  // The count includes the program's own name, so exactly three arguments must follow, with -o in
  // the middle; anything else prints the usage and returns 1.
  if (count != 4 || std::string_view(arguments[2]) != "-o") {
    std::fputs("zvpack BUNDLE -o ARCHIVE   packs a plug-in as servers hand it to their clients\n",
               stderr);
    return 1;
  }
  try {
    zv::PackBundle(arguments[1], arguments[3]);
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
