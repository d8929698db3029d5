/*
 * Adds, finds, renames, lists and removes a plug-in's resource in the open structure through the
 * services. The number that the host gives on adding identifies the resource in nearly all later
 * calls, so the steps build on each other.
 */
#include "platform/base/bytes.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "tests/plugins/services/services_fixture.h"

namespace zv {
namespace {

class ResourceServices : public StructureResourcesTest {
 protected:
  void SetUp() override {
    StructureResourcesTest::SetUp();
    InstallAllServices();
  }
};
// The base fixture takes a list of strings as its parameter, and one empty list makes the test run
// once.
INSTANTIATE_TEST_SUITE_P(, ResourceServices, testing::Values(std::vector<std::string>{}));

TEST_P(ResourceServices, KeepResourcesInTheStructure) {
  HostCallBlock own = Named("First", {.flag1 = 1, .long1 = "PLUG"_4});
  own.handle = HandleWith("abc");
  own = Ask(kZvAddResource, own);
  ASSERT_EQ(own.error, 0);
  const HostCallBlock known{.long1 = "PLUG"_4, .long2 = own.long2};
  HostCallBlock found = Ask(kZvGetResource, known);
  EXPECT_EQ(Text(reinterpret_cast<Handle>(found.handle)), "abc");
  EXPECT_EQ(Ask(kZvCountResources, known).long3, 1);

  const HostCallBlock info = Ask(kZvResourceInfo, Named("First", {.long1 = "PLUG"_4}));
  EXPECT_EQ(info.long2, own.long2);
  EXPECT_EQ(info.shortArg3, own.long2);
  EXPECT_EQ(info.long3, 3);
  EXPECT_EQ(Ask(kZvNameResource, Named("Second", known)).error, 0);
  // Names are Pascal strings: a length byte of 6 and six letters make the 7 bytes compared.
  EXPECT_EQ(TakeBytes(Ask(kZvResourceNames, known).handle).substr(0, 7), "\6Second");

  const std::string ids = TakeBytes(Ask(kZvResourceIds, known).handle);
  EXPECT_EQ(ByteReader(ids).S16(), own.long2);
  const std::string types = TakeBytes(Ask(kZvResourceTypes).handle);
  EXPECT_NE(types.find("PLUG"), types.npos);
  // Each type takes four bytes in the list.
  EXPECT_EQ(std::ssize(types) / 4, Ask(kZvCountResourceTypes).long3);

  // 4711 is no handle, and the service has to notice that and answer with an error.
  EXPECT_NE(Ask(kZvAddResource, {.handle = 4711, .long1 = "PLUG"_4}).error, 0);
  EXPECT_EQ(Ask(kZvRemoveResource, known).error, 0);
  EXPECT_EQ(Ask(kZvGetResource, known).handle, 0);
  EXPECT_EQ(Ask(kZvGetResource, known).error, -5);
  EXPECT_EQ(Ask(kZvLoadResources).flag1, 1);

  // The structure isn't theirs to close.
  const int16_t structure = Ask(kZvStructureFile).shortArg1;
  EXPECT_NE(Ask(kZvCloseResourceFile, {.shortArg1 = structure}).error, 0);
  EXPECT_EQ(Ask(kZvStructureFile).shortArg1, structure);
}

}  // namespace
}  // namespace zv
