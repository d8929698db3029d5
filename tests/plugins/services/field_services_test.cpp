/*
 * Reads and writes the fields of a current record as a plug-in would, through a HostCallBlock that
 * OfTable addresses to a table and field. The tests settle which member carries which type, who
 * owns the handles of texts, and how a record is packed into a handle and restored from it. Run,
 * Evaluate and Text look at the same record from the side of the language, so both views are
 * compared.
 */
#include "data/records/record_save.h"
#include "tests/plugins/services/services_fixture.h"

namespace zv {
namespace {

using FieldServices = ServicesTest;

TEST_F(FieldServices, CarryEachTypeInItsPlace) {
  Run("Select all records");
  EXPECT_EQ(Ask(kZvReadField, OfTable(kFirms, 1)).long5, 1);
  EXPECT_EQ(Ask(kZvReadField, OfTable(kFirms, 3)).dateYear, 2001);
  EXPECT_EQ(Ask(kZvReadField, OfTable(kFirms, 4)).real, 100.5);
  EXPECT_EQ(Ask(kZvReadField, OfTable(kFirms, 6)).shortArg3, 1);
  EXPECT_EQ(Ask(kZvReadField, OfTable(kFirms, 7)).shortArg3, 7);
  EXPECT_EQ(Ask(kZvReadField, OfTable(0, 1)).error, kZvNoSuchTable);

  // Goes through PluginCallback itself with the positive selector, for which the entry takes the
  // real from real80 and not from real.
  HostCallBlock real = OfTable(kFirms, 4);
  ZvExtendedFromReal(real.real80, 2.5);
  PluginCallback(kZvWriteField, &real);
  EXPECT_EQ(Evaluate("[Firms]Turnover"), 2.5);

  HostCallBlock name = OfTable(kFirms, 2);
  PBuffer(name.name, 81).Assign(std::string(30, 'x'));
  // The field holds 20 characters, so the 30 are cut. The length byte in the returned block tells
  // the plug-in what was stored.
  EXPECT_EQ(Ask(kZvWriteField, name).name[0], 20);
  EXPECT_EQ(FirmName(), std::string(20, 'x'));
}

TEST_F(FieldServices, TakeHandlesOver) {
  Run("Select all records");
  HostCallBlock notes = OfTable(kFirms, 5);
  // Only the first 9 characters of the handle count, which makes the value "new notes".
  notes.valueLength = 9;
  int32_t handles = 0;
  for (int i = 0; i < 2; ++i) {
    notes.valueHandle = HandleWith("new notes, and more");
    EXPECT_EQ(Ask(kZvWriteField, notes).error, 0);
    // Counted after the first write. The second one replaces the field's handle, so the old one
    // must be freed, and writing the record's own handle back must neither add nor lose one.
    if (i == 0) handles = TestLiveHandles();
  }

  // The record's own handle, which the plug-in has changed in place.
  notes = Ask(kZvReadField, OfTable(kFirms, 5));
  **reinterpret_cast<Handle>(notes.valueHandle) = 'N';
  EXPECT_EQ(Ask(kZvWriteField, notes).error, 0);
  EXPECT_EQ(TestLiveHandles(), handles);
  Run("text:=[Firms]Notes");
  EXPECT_EQ(Text("text"), "New notes");

  // A bad handle leaves the field as it was, with its 9 characters. A zero handle empties it,
  // although valueLength still says 9.
  notes.valueHandle = 4711;
  EXPECT_EQ(Ask(kZvWriteField, notes).error, kZvNoHandle);
  EXPECT_EQ(Evaluate("Length([Firms]Notes)"), 9);
  notes.valueHandle = 0;
  EXPECT_EQ(Ask(kZvWriteField, notes).error, 0);
  EXPECT_EQ(Evaluate("Length([Firms]Notes)"), 0);
}

TEST_F(FieldServices, KeepWhatTheyLend) {
  Run("Select all records");
  const HostCallBlock notes = Ask(kZvReadField, OfTable(kFirms, 5));
  // The value holds the record's own handle, so the variable needs a copy. If it kept the handle,
  // setting it to 0 below would take the text from the field as well.
  TypedValue value{.type = kZvText,
                   .text = {notes.valueLength, reinterpret_cast<Handle>(notes.valueHandle)}};
  Ask(kZvWriteVariable, Named("copy", {.handle = reinterpret_cast<intptr_t>(&value)}));
  EXPECT_EQ(Text("copy"), "ab");
  Run("copy:=0\ntext:=[Firms]Notes");
  EXPECT_EQ(Text("text"), "ab");
}

TEST_F(FieldServices, PackRecordsAndUnpackThem) {
  Run("Select all records([People])\nCreate subrecord([People]Phones)\n"
      "[People]Phones'Number:=\"555\"");
  EXPECT_EQ(Ask(kZvCountSubrecords, OfTable(kPeople, 4)).long1, 1);
  HostCallBlock subfield = OfTable(kPeople, 4);
  subfield.long1 = 2;
  EXPECT_EQ(TextIn(Ask(kZvReadSubfield, subfield).name), "555");
  // There is only one subrecord, so asking for a second gives an undefined value.
  subfield.long2 = 2;
  EXPECT_EQ(Ask(kZvReadSubfield, subfield).long1, kZvUndefined);

  HostCallBlock packed = Ask(kZvPackRecord, OfTable(kPeople));
  ASSERT_NE(packed.handle, 0);
  const int32_t length = GetHandleSize(reinterpret_cast<Handle>(packed.handle));
  ZvPackedRecord record{.ofCaller = {}, .table = kPeople, .length = length};
  HostCallBlock field{
      .handle = packed.handle, .long1 = reinterpret_cast<intptr_t>(&record), .long2 = 3};
  EXPECT_EQ(TextIn(Ask(kZvReadPackedAlone, field).name), "Ann");
  EXPECT_EQ(Ask(kZvPackedType, field).long3, kAlphaField);
  // With the length understated, the third field no longer lies within the record, and reading has
  // to stop with an error.
  record.length = 10;
  EXPECT_NE(Ask(kZvReadPackedAlone, field).error, 0);

  // Empties the current record, so that what is read next can only come from the packed one. It
  // returns as a new record, without its old number.
  Run("Unload record([People])");
  EXPECT_EQ(Ask(kZvUnpackRecord, packed).error, 0);
  EXPECT_EQ(Ask(kZvRecordNumber, OfTable(kPeople)).longArg0, kNewRecord);
  EXPECT_EQ(TextIn(Ask(kZvReadField, OfTable(kPeople, 3)).name), "Ann");
  EXPECT_EQ(Ask(kZvCountSubrecords, OfTable(kPeople, 4)).long1, 1);
  // A handle cut short by 10 bytes must fail without touching the record unpacked before, so the
  // name is still there.
  SetHandleSize(reinterpret_cast<Handle>(packed.handle), length - 10);
  EXPECT_NE(Ask(kZvUnpackRecord, packed).error, 0);
  EXPECT_EQ(TextIn(Ask(kZvReadField, OfTable(kPeople, 3)).name), "Ann");
  TakeBytes(packed.handle);
}

}  // namespace
}  // namespace zv
