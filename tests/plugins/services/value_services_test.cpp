/*
 * Passes typed values between plug-ins and the language: variables, pointers, arrays, formatted
 * texts and converted ones. Values travel by address, so a block holds the address of a TypedValue
 * or request that must outlive the call. What a value refers to lies in handles, and the tests
 * also hand over wrong sizes, wrong handles and no address at all to see that the host answers
 * instead of following them.
 */
#include "tests/plugins/services/services_fixture.h"

#include "lang/values/array_value.h"

namespace zv {
namespace {

intptr_t AddressOf(const auto& object) { return reinterpret_cast<intptr_t>(&object); }

class ValueServices : public ServicesTest {
 protected:
  // The variable's name goes in as text and the address of the value in handle, for reading as
  // well as writing.
  static HostCallBlock ValueOf(const char* name, TypedValue& value) {
    return Named(name, {.handle = AddressOf(value)});
  }
  // Here the address goes in long1 and not in handle. The TypedValue itself belongs to the caller,
  // and only what it holds is given up.
  static void Release(TypedValue& value) { Ask(kZvReleaseValue, {.long1 = AddressOf(value)}); }
};

TEST_F(ValueServices, ReadAndWriteVariables) {
  Run("pets:=\"cat\"");
  TypedValue value;
  std::memset(&value, 0xEE, sizeof value);  // as a plug-in's stack is
  Ask(kZvReadVariable, ValueOf("pets", value));
  EXPECT_EQ(TextOf(value), "cat");
  (*value.text.characters)[0] = 'r';
  // Changing the letter in the plug-in's value leaves the variable alone, so reading gave a copy.
  EXPECT_EQ(Text("pets"), "cat");
  // This service takes the bare name, while commands write the same variable as <>shared.
  Ask(kZvWriteInterprocess, ValueOf("shared", value));
  Run("pets:=<>shared");
  EXPECT_EQ(Text("pets"), "rat");
  Ask(kZvReadVariable, ValueOf("nothing", value));
  EXPECT_EQ(value.type, kZvUndefined);

  // More than there is.
  value = {.type = kZvText, .text = {.length = 300, .characters = NewHandleOf("ab", 2)}};
  Ask(kZvWriteVariable, ValueOf("pets", value));
  // A text is cut to what its handle holds, 2 bytes and not the 300 claimed. An array or blob
  // whose size doesn't fit its handle can't be cut like that, and the variable becomes undefined.
  EXPECT_EQ(Evaluate("Length(pets)"), 2);
  value = {.type = kZvTextArray, .array = {.count = 9, .elements = NewHandleOf("ab", 2)}};
  Ask(kZvWriteVariable, ValueOf("pets", value));
  EXPECT_EQ(Variable("pets").type, kZvUndefined);
  value = {.type = kZvBlob, .bytes = {.size = 9, .data = reinterpret_cast<Handle>(4711)}};
  Ask(kZvWriteVariable, ValueOf("pets", value));
  EXPECT_EQ(Variable("pets").type, kZvUndefined);

  Ask(kZvCreateVariable, Named("<>made", {.long1 = kZvLongintArray}));
  // The array is made without elements, so the appended 5 becomes element 1.
  Run("Append to array(<>made;5)");
  EXPECT_EQ(Evaluate("<>made{1}"), 5);
}

TEST_F(ValueServices, AnswerCallsThatForgetTheAddress) {
  constexpr int16_t kSelectors[] = {kZvReadVariable,      kZvWriteVariable,  kZvReadInterprocess,
                                    kZvWriteInterprocess, kZvReadPointer,    kZvWritePointer,
                                    kZvReleaseValue,      kZvDeclareArray,   kZvNextEvent,
                                    kZvSelectionToArrays, kZvOfferToDialogs, kZvStartProcess,
                                    kZvTextRoutines,      kZvLastKeyEvent};
  // Named leaves handle and long1 at 0, so each of these services sees a missing address and must
  // answer with an error.
  for (const int16_t selector : kSelectors)
    EXPECT_EQ(Ask(selector, Named("pets")).error, kZvNoSuchService) << selector;
}

TEST_F(ValueServices, FollowPointers) {
  Run("Select all records\nnumbers:=3");
  for (const char* target : {"Sizes", "numbers"}) {
    SCOPED_TRACE(target);
    const bool isField = target[0] == 'S';
    const HostCallBlock made = Ask(kZvMakePointer, isField ? OfTable(kFirms, 7) : Named(target));
    ASSERT_NE(made.handle, 0);
    const std::string bytes = TakeBytes(made.handle);
    ZvPointer pointer;
    ASSERT_EQ(bytes.size(), sizeof pointer);
    // The bytes are copied into a real ZvPointer, as a string's storage isn't one. The handle was
    // already released by TakeBytes.
    std::memcpy(&pointer, bytes.data(), sizeof pointer);

    TypedValue value;
    // The block keeps just the two addresses, so later changes to value and pointer are seen by
    // the calls below without building it again.
    const HostCallBlock through{.handle = AddressOf(value), .long1 = AddressOf(pointer)};
    EXPECT_EQ(Ask(kZvReadPointer, through).error, 0);
    EXPECT_EQ(ValueToLongint(value), isField ? 7 : 3);
    value = {.type = kZvLongint, .longint = 12};
    EXPECT_EQ(Ask(kZvWritePointer, through).error, 0);
    EXPECT_EQ(Evaluate(isField ? "[Firms]Size" : "numbers"), 12);

    // A pointer with a flag that makes no sense is refused, and the 12 left in value from before
    // must not pass for an answer.
    pointer.isVariable = 7;
    EXPECT_NE(Ask(kZvReadPointer, through).error, 0);
    EXPECT_EQ(value.type, kZvUndefined);
  }
  EXPECT_EQ(Ask(kZvMakePointer, OfTable(9)).error, kZvNoSuchTable);
}

TEST_F(ValueServices, FillArraysFromASelection) {
  Run("Select all records\nLast record");
  // first counts from 1: records 2 and 3 of the selection are taken, so Oslo becomes element 2 of
  // an array of two.
  ZvArrayRequest request{
      .first = 2, .count = 2, .table = kFirms, .fieldCount = 1, .fields = {{kFirms, 2}}};
  const HostCallBlock filled = Ask(kZvSelectionToArrays, {.handle = AddressOf(request)});
  ASSERT_EQ(filled.error, 0);
  const auto values = reinterpret_cast<Handle>(filled.handle);
  EXPECT_EQ(GetArraySize(*HPtr<TypedValue>(values)), 2);
  EXPECT_EQ(ArrayElementText(*HPtr<TypedValue>(values), 2), "Oslo");
  EXPECT_EQ(FirmName(), "Oslo");  // still the current record
  // The handle holds one TypedValue for each field asked for. Their contents must be released
  // before the handle that they lie in is disposed of.
  Release(*HPtr<TypedValue>(values));
  DisposeHandle(values);

  request.fields[0].field = 12;
  EXPECT_EQ(Ask(kZvSelectionToArrays, {.handle = AddressOf(request)}).error, kZvNoSuchField);
}

TEST_F(ValueServices, SortArraysTogether) {
  Run("Declare text array(names;3)\nnames{1}:=\"pear\"\nnames{2}:=\"apple\"\nnames{3}:=\"fig\"\n"
      "Declare longint array(counts;3)\ncounts{1}:=1\ncounts{2}:=2\ncounts{3}:=3\nDeclare longint "
      "array(few;1)");
  // Criteria serve as array entries here: field holds the scope of the variable and value its
  // name, of at most 31 letters after the length byte.
  const auto entry = [](const char* name, uint8_t op) {
    ZvCriterion criterion{.field = kProcessScope, .table = -1, .op = op, .value = {}};
    PBuffer(criterion.value, 32).Assign(name);
    return criterion;
  };
  const Handle places = NewHandle(0);
  BlockWithCriteria call{.count = 3, .criteria = {entry("names", 3), entry("counts", 0), {}}};
  // An entry with field -1 names no array but a handle, which receives the former places of the
  // elements.
  call.criteria[2].field = -1;
  call.criteria[2].handle = reinterpret_cast<intptr_t>(places);
  PluginCallback(-kZvSortArrays, &call.block);
  EXPECT_EQ(call.block.error, 0);
  // Sorted by name the order is apple, fig, pear, and the counts go along as 2, 3, 1.
  EXPECT_EQ(Evaluate("counts{1}"), 2);
  EXPECT_EQ(Evaluate("counts{3}"), 1);
  // Four longints, since element 0 counts too. The last is 1 because pear came from place 1.
  ASSERT_EQ(GetHandleSize(places), 16);
  EXPECT_EQ(HPtr<int32_t>(places)[3], 1);
  DisposeHandle(places);

  call.criteria[0].op = 5;
  // The array few has one element and the others three, so nothing may be sorted. Had names been
  // sorted the other way round, pear would be first and its count 1 with it.
  call.criteria[2] = entry("few", 0);
  PluginCallback(-kZvSortArrays, &call.block);
  EXPECT_EQ(call.block.error, 52);
  EXPECT_EQ(Evaluate("counts{1}"), 2);
}

TEST_F(ValueServices, WriteAndReadTexts) {
  HostCallBlock number{.long1 = kZvReal, .real = 1234.5};
  PBuffer(number.name, 81).Assign("#,##0.00");
  EXPECT_EQ(TextIn(Ask(kZvFormatValue, number).name), "1,234.50");
  HostCallBlock date{.long1 = kZvDate, .long2 = 4, .dateDay = 29, .dateMonth = 2, .dateYear = 2004};
  const HostCallBlock written = Ask(kZvFormatValue, date);
  EXPECT_EQ(written.long2, 7);
  HostCallBlock read = written;
  // The date members are cleared so that the values checked below can only come from the written
  // text.
  read.dateDay = read.dateMonth = read.dateYear = 0;
  read = Ask(kZvParseValue, read);
  EXPECT_EQ(read.dateDay, 29);
  EXPECT_EQ(read.dateYear, 2004);

  const char first[] = "Zebra", second[] = "ze@";
  HostCallBlock texts{
      .long1 = AddressOf(first), .long2 = AddressOf(second), .long3 = 5, .long4 = 3};
  EXPECT_NE(Ask(kZvCompareTexts, texts).long1, 0);
  // A negative length must not be taken for a size, and the answer is 0.
  texts.long3 = -5;
  EXPECT_EQ(Ask(kZvCompareTexts, texts).long1, 0);
  EXPECT_EQ(TextIn(Ask(kZvHostString, {.long1 = 2}).text), "[");
  EXPECT_NE(Ask(kZvHostString, {.long1 = 48}).error, 0);
}

TEST_F(ValueServices, ConvertTexts) {
  const std::string mac = "caf\x8E\r";  // as this program has it
  HostCallBlock wide = Ask(kZvConvertText, {.handle = HandleWith(mac), .long1 = 1});
  // Five characters of two bytes each, with nothing added at the end.
  EXPECT_EQ(GetHandleSize(reinterpret_cast<Handle>(wide.handle)), 10);
  wide.long1 = 0;
  EXPECT_EQ(TakeBytes(Ask(kZvConvertText, wide).handle), mac);

  uint8_t target[256];
  const HostCallBlock buffer{
      .long1 = 2, .long2 = 3, .long3 = AddressOf(*mac.c_str()), .long4 = AddressOf(target)};
  EXPECT_EQ(Ask(kZvConvertText, buffer).error, 0);
  // Besides the accented letter, which has another code in the target's character set, the line
  // end changes from one character to two.
  EXPECT_EQ(TextIn(target), "caf\xE9\r\n");
  const std::string longOne(400, 'x');
  HostCallBlock tooLong = buffer;
  tooLong.long3 = AddressOf(*longOne.c_str());
  Ask(kZvConvertText, tooLong);
  // The target has room for a length byte and 255 characters, so the 400 are cut.
  EXPECT_EQ(target[0], 255);
  EXPECT_NE(Ask(kZvConvertText, {.long1 = 6}).error, 0);
}

}  // namespace
}  // namespace zv
