/*
 * Checks how values move between variables and the fields of a loaded record, and which
 * conversions happen on the way. The fixture describes one table with a field of each type, loads
 * it and gives it an empty new record. Assignments then write into the buffer of that record and
 * reads take from it, so both depend on the shared table state. The last test is about delimiters,
 * which are kept in process variables.
 */
#include "lang/interp/values/field_value.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "data/records/table_state.h"
#include "lang/interp/process/process_start.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/lang/values/test_values.h"

namespace zv {
namespace {

// The order decides the field numbers, as Field counts positions in this list. The definition is
// built from the same list, so the two agree.
constexpr FieldType kTypes[] = {kAlphaField, kRealField,      kTextField,    kPictureField,
                                kDateField,  kBooleanField,   kIntegerField, kLongintField,
                                kTimeField,  kInteger64Field, kBlobField};

// One table with a field of each type. Its record is loaded.
class FieldValueTest : public testing::Test {
 protected:
  FieldValueTest() {
    AddTestTable();
    std::string definition;
    TableRecord table{};
    table.fieldCount = std::size(kTypes);
    // The table record comes first, followed by as many field records as fieldCount says.
    Append(definition, table);
    for (const FieldType type : kTypes) {
      FieldRecord field{};
      field.type = type;
      field.length = 20;
      Append(definition, field);
    }
    AddToStructure("FIZv"_4, 1, definition);
    EXPECT_TRUE(LoadTables());
    // The layout has to be known before a buffer can be made for it, and the tables must be loaded
    // before either.
    ComputeRecordLayout(GetTable(1));
    InstallTaskUsers();
    AdoptProcess("test", kApplicationProcess);
    State().buffer = NewRecordBuffer(GetTable(1));
    State().record = kNewRecord;
    State().isLoaded = true;
  }

  static TableState& State() { return *StateOfTable(1); }
  // Fields are numbered from 1, so kAlphaField, at position 0, is field 1 of table 1.
  static ZvFieldReference Field(FieldType type) {
    const auto place = std::ranges::find(kTypes, type) - std::begin(kTypes);
    return {static_cast<int16_t>(place + 1), 1, 0, {}};
  }
  // Starts from a value without a type, so the field alone decides what comes back.
  static OwnedValue Read(FieldType type) {
    OwnedValue value;
    EXPECT_EQ(ReadFieldReference(Field(type), value), 0);
    return value;
  }
  // Here the type the value already has is kept where the field's contents can be converted to it.
  static OwnedValue ReadInto(FieldType type, OwnedValue value) {
    EXPECT_EQ(ReadFieldReference(Field(type), value, {}, FieldRead::kKeepType), 0);
    return value;
  }
};

TEST_F(FieldValueTest, AssignsWhatConverts) {
  struct Case {
    FieldType field;
    OwnedValue value;
    double expected;
  };
  // Halves go to the even neighbour, so 2.5 gives 2 and 3.5 gives 4. A number too large for 16
  // bits wraps: 70000 - 65536 = 4464.
  Case cases[] = {{kIntegerField, RealValue(2.5), 2},       {kIntegerField, RealValue(3.5), 4},
                  {kIntegerField, LongValue(70000), 4464},  {kIntegerField, BooleanValue(true), 1},
                  {kRealField, LongValue(61, kZvTime), 61}, {kLongintField, Integer64Value(5), 5},
                  {kInteger64Field, RealValue(1e12), 1e12}};
  for (const Case& test : cases) {
    SCOPED_TRACE(test.expected);
    AssignFieldReference(Field(test.field), test.value);
    const OwnedValue read = Read(test.field);
    // Numeric fields of every width tested here read back as reals, so one comparison serves for
    // all cases.
    EXPECT_EQ(read.type, kZvReal);
    EXPECT_EQ(read.real, test.expected);
  }
  EXPECT_TRUE(State().isModified);

  // The definition gives the field a length of 20, so the other 80 characters are cut off.
  AssignFieldReference(Field(kAlphaField), TextValue(std::string(100, 'x')));
  EXPECT_EQ(TextOf(Read(kAlphaField)), std::string(20, 'x'));
  AssignFieldReference(Field(kTextField), StringValue(255, "text"));
  EXPECT_EQ(TextOf(Read(kTextField)), "text");
  AssignFieldReference(Field(kBlobField), BytesValue("bytes"));
  EXPECT_EQ(Read(kBlobField).bytes.size, 5);
  AssignFieldReference(Field(kDateField), DateValue(1, 2, 2003));
  // A number can't become a date, so the assignment is ignored and the year stays 2003. The same
  // goes for a number and the boolean field below, although a boolean does go into an integer
  // field as 1.
  AssignFieldReference(Field(kDateField), LongValue(5));
  EXPECT_EQ(Read(kDateField).date.year, 2003);
  AssignFieldReference(Field(kBooleanField), LongValue(1));
  EXPECT_FALSE(Read(kBooleanField).boolean);
}

TEST_F(FieldValueTest, ReadsIntoTheTypeOfAVariable) {
  AssignFieldReference(Field(kRealField), RealValue(-2.7));
  // Reading cuts the fraction off toward zero, so -2.7 gives -2, while assigning to an integer
  // field rounds.
  EXPECT_EQ(ReadInto(kRealField, IntegerValue(9)).integer, -2);
  EXPECT_EQ(ReadInto(kRealField, LongValue(9)).longint, -2);
  EXPECT_EQ(ReadInto(kRealField, Integer64Value(9)).integer64, -2);
  // A number doesn't turn into text, so here the variable takes the type of the field.
  EXPECT_EQ(ReadInto(kRealField, TextValue("old")).real, -2.7);
  AssignFieldReference(Field(kAlphaField), TextValue("abcdef"));
  // The string holds 4 characters, and what goes beyond is dropped.
  EXPECT_EQ(TextOf(ReadInto(kAlphaField, StringValue(4, "old"))), "abcd");
  EXPECT_EQ(ReadInto(kAlphaField, AlphaValue("old")).type, kZvAlpha);
  EXPECT_EQ(Read(kAlphaField).type, kZvText);
}

TEST_F(FieldValueTest, NeedsALoadedRecord) {
  AssignFieldReference(Field(kLongintField), LongValue(5));
  State().buffer.reset();
  // With the buffer gone there is nowhere to store the 6. Reading gives neither the 5 nor an
  // error, but the empty value of the field's type.
  AssignFieldReference(Field(kLongintField), LongValue(6));
  EXPECT_FALSE(ResolveFieldReference(Field(kLongintField)));
  EXPECT_EQ(Read(kLongintField).type, kZvReal);
  EXPECT_EQ(Read(kLongintField).real, 0);
  EXPECT_EQ(Read(kTextField).type, kZvText);
  OwnedValue value = TextValue("old");
  // For a field number the table doesn't have, the old value is replaced by an undefined one and
  // the result is still 0.
  EXPECT_EQ(ReadFieldReference({99, 1, 0, {}}, value), 0);
  EXPECT_EQ(value.type, kZvUndefined);
}

TEST_F(FieldValueTest, StoresOnlyTheFieldsOwnType) {
  RecordBuffer* buffer = State().buffer.get();
  const int16_t alpha = Field(kAlphaField).field;
  // The value must already have the field's type: text is refused for an alpha field, where
  // assigning by reference would convert it. The length is still cut to 20.
  EXPECT_TRUE(StoreValueInField(GetTable(1), buffer, alpha, AlphaValue(std::string(50, 'x'))));
  EXPECT_EQ(TextOf(Read(kAlphaField)).size(), 20u);
  EXPECT_FALSE(StoreValueInField(GetTable(1), buffer, alpha, TextValue("text")));
  EXPECT_FALSE(StoreValueInField(GetTable(1), nullptr, alpha, AlphaValue("text")));
}

TEST_F(FieldValueTest, KeepsDelimitersInVariables) {
  const auto set = [](const char* name, OwnedValue value) {
    SetVariableByName(kProcessScope, name, std::move(value));
  };
  EXPECT_EQ(GetDelimiterParameters().field, '\t');
  EXPECT_EQ(GetDelimiterParameters().record, '\r');
  set("FLDdelimit", TextValue(""));
  EXPECT_EQ(GetDelimiterParameters().field, '\t');
  set("FLDdelimit", RealValue(44.4));
  // The fraction is dropped, as a delimiter is a whole character code.
  EXPECT_EQ(GetDelimiterParameters().field, 44);

  set("RECdelimit", DateValue(1, 1, 2000));
  // The first variable holds a real and keeps that type with its new number. The second holds a
  // date, which can't carry a delimiter, so it is replaced by a string with room for 80
  // characters.
  SetDelimiterParameters({59, 10});
  EXPECT_EQ(GetDelimiterParameters().field, 59);
  EXPECT_EQ(GetDelimiterParameters().record, 10);
  TypedValue value;
  GetVariableByName(kProcessScope, "FLDdelimit", value);
  EXPECT_EQ(value.type, kZvReal);
  GetVariableByName(kProcessScope, "RECdelimit", value);
  EXPECT_EQ(value.type, kZvString);
  EXPECT_EQ(value.string.capacity, 80);
}

}  // namespace
}  // namespace zv
