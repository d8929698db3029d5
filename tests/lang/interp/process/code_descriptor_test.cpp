/*
 * Checks that descriptors of methods, triggers, layouts, scripts and other code come back the same
 * from a stream, and still give a name when their code is gone. Tables, methods and texts are
 * added first, because names and ids are taken from them. The last test reads damaged streams,
 * which must give either a descriptor or an error.
 */
#include "lang/interp/process/code_descriptor.h"

#include <gtest/gtest.h>

#include <random>

#include "tests/lang/interp/process/test_structure.h"
#include "tests/lang/interp/process/test_texts.h"

namespace zv {
namespace {

constexpr TableReference kVisits{1, 1, 1, {0}};  // the subtable in field 1 of table 1

// Hands the stream its own bytes again between writing and reading, so that reading begins at the
// front. The result may be null, so callers must check it.
std::unique_ptr<ACodeDesc> StoreAndRead(const ACodeDesc& descriptor) {
  VHandleStreamVIT stream;
  EXPECT_EQ(WriteCodeDescriptor(stream, descriptor), 0);
  stream.SetHandle(stream.DetachHandle());
  std::unique_ptr<ACodeDesc> read;
  EXPECT_EQ(ReadCodeDescriptor(stream, read), 0);
  return read;
}

TEST(CodeDescriptorTest, FindsTheCodeAgainThatItWasStoredFor) {
  // The texts show their own numbers, so a name tells which were used: "852.52Customers" is text
  // 52 of list 852 and then the table's name.
  AddNumberedTexts({104, 405, 852});
  AddTestTable();
  AddMethods({{"First", 11}, {"Second", 12}});
  AddToStructure("DBPR"_4, 0, std::string_view("\0\1\0\2\0\3", 6));

  const struct {
    std::unique_ptr<ACodeDesc> descriptor;
    std::string name;
    int16_t id;
  } cases[] = {
      {AProcDesc::OfMethod(2).Clone(), "Second", 12},
      {std::make_unique<ATriggerDesc>(ReferenceToTable(1)), "852.52Customers", 300},
      {std::make_unique<ATriggerDesc>(kVisits), "852.52Visits", 302},
      {std::make_unique<AFileFormulaDesc>(ReferenceToTable(1)), "Customers", 300},
      {std::make_unique<ALayoutDesc>(ReferenceToTable(1), 21), "Customers852.3Input", 301},
      {std::make_unique<AScriptDynaDesc>(ReferenceToTable(1), 21, 55, "bOK"),
       "104.2Customers104.3Input852.3bOK", 55},
      {std::make_unique<ADBProcDesc>(3), "405.4", 3},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const std::unique_ptr<ACodeDesc> read = StoreAndRead(*test.descriptor);
    ASSERT_NE(read, nullptr);
    EXPECT_EQ(read->GetName(), test.name);
    EXPECT_EQ(read->Id(), test.id);
    EXPECT_TRUE(read->IsSame(*test.descriptor));
    EXPECT_TRUE(read->Clone()->IsSame(*read));
  }
  EXPECT_FALSE(cases[1].descriptor->IsSame(*cases[3].descriptor));  // the same id, another kind
}

TEST(CodeDescriptorTest, NamesWhatIsGoneByItsLastName) {
  AddNumberedTexts({852});
  AddTestTable();
  AddMethods({{"Method", 11}});
  const std::unique_ptr<ACodeDesc> method = AProcDesc::OfMethod(1).Clone();
  // The clone was made while the method existed and must keep its name now that the list is empty.
  AddMethods({});
  EXPECT_EQ(method->GetName(), "Method");
  AProcDesc unknown(11);
  EXPECT_FALSE(unknown.Resolve());
  EXPECT_EQ(AProcDesc::OfMethod(0).GetName(), "??");
  EXPECT_EQ(ALayoutDesc(ReferenceToTable(1), 22).GetName(), "Customers852.3??");
  EXPECT_EQ(AExpressionDesc().GetName(), "852.50");
}

TEST(CodeDescriptorTest, ReadsDamagedStreamsWithoutHarm) {
  VHandleStreamVIT stream;
  std::unique_ptr<ACodeDesc> read;
  for (const int16_t word : {7, 0, 7, 1, 0, 6}) stream.PutWord(word);  // a path of six
  stream.SetHandle(stream.DetachHandle());
  EXPECT_EQ(ReadCodeDescriptor(stream, read), -1);
  EXPECT_EQ(read, nullptr);

  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    std::string bytes(random() % 40, '\0');
    // Two bytes in three are from 0 to 8, so many streams look right at first and get deeper into
    // the reading than pure noise would.
    for (char& byte : bytes) byte = static_cast<char>(random() % 3 ? random() % 9 : random());
    stream.SetHandle(OwnedHandle(NewHandleOf(bytes.data(), bytes.size())));
    const int32_t error = ReadCodeDescriptor(stream, read);
    // read lives on from round to round, so a failed reading must also empty it, or an old
    // descriptor would meet an error here.
    if (read) {
      EXPECT_EQ(error, 0);
      read->GetName();
    }
  }
}

}  // namespace
}  // namespace zv
