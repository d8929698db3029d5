/*
 * Checks that a connection's name drops a final .ZvB or .ZvC and turns slash, colon and newline
 * into underscores.
 */
#include "shell/common_commands.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(About, NamesAConnectionFileThatStaysInItsFolder) {
  EXPECT_EQ(NameOfConnectionFile("Contacts.ZvB"), "Contacts");
  EXPECT_EQ(NameOfConnectionFile("Contacts.ZvB.old"), "Contacts.ZvB.old");
  EXPECT_EQ(NameOfConnectionFile("../a:b\n.ZvC"), ".._a_b_");
}

}  // namespace
}  // namespace zv
