/*
 * Checks that activating one text service document replaces the other, and that deleting the
 * active one leaves none active.
 */
#include "platform/ui/text_services.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace zv {
namespace {

TEST(TextServices, OneDocumentIsActive) {
  TSMDocument *first, *second;
  ASSERT_EQ(NewTSMDocument("udoc"_4, &first), 0);
  ASSERT_EQ(NewTSMDocument("udoc"_4, &second), 0);
  EXPECT_EQ(TSMGetActiveDocument(), nullptr);
  EXPECT_EQ(ActivateTSMDocument(first), 0);
  EXPECT_EQ(ActivateTSMDocument(second), 0);
  EXPECT_EQ(DeactivateTSMDocument(first), 0);  // wasn't active any more
  EXPECT_EQ(TSMGetActiveDocument(), second);
  EXPECT_EQ(DeleteTSMDocument(second), 0);
  EXPECT_EQ(TSMGetActiveDocument(), nullptr);
  EXPECT_EQ(ActivateTSMDocument(second), kTextServicesError);
  EXPECT_EQ(DeleteTSMDocument(first), 0);

  // Another document type is refused, and the failure has to overwrite first, which still held the
  // deleted document.
  EXPECT_EQ(NewTSMDocument("tmTE"_4, &first), kTextServicesError);
  EXPECT_EQ(first, nullptr);
}

}  // namespace
}  // namespace zv
