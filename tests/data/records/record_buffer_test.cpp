/*
 * Takes records through their life in memory: made new or read from a byte stream, set and asked
 * field by field, written back, copied, and refused when damaged. A TestTable supplies the
 * definition, small makers build the TypedValues, and Show turns results into text, so that one
 * comparison covers type and content. Definition and buffer are separate objects, and a buffer
 * remembers the types it was filled with, so a test may change the table between Set and Get. The
 * later tests deal with failing allocations, old values and subrecords.
 */
#include "data/records/record_buffer.h"

#include <random>

#include "data/records/record_stream.h"
#include "tests/data/records/records_fixture.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// A definition with fields of these types, which the test may change.
class TestTable {
 public:
  // Resize comes first, because the handle must have room for the fields before their types are
  // written. Fields are numbered from 1.
  explicit TestTable(std::initializer_list<uint8_t> types) {
    Resize(types.size());
    int16_t field = 1;
    for (const uint8_t type : types) definition.Field(field++).type = type;
  }
  // Changes the handle in place, so definition, which refers to the same one, sees the new count
  // at once. New fields get no type here; the caller has to set it.
  void Resize(size_t fields) {
    const auto size = static_cast<Size>(sizeof(TableRecord) + fields * sizeof(FieldRecord));
    SetHandleSize(fResource.get(), size);
    definition->fieldCount = static_cast<int16_t>(fields);
  }

 private:
  // Has to stand before definition, since members are initialized in the order of their
  // declaration and definition takes this handle.
  OwnedHandle fResource{NewHandleClear(2000)};

 public:
  const TableDefinition definition{fResource.get()};
};

// Asks by the definition as it is now, so the result has the type of the table's field even if the
// buffer was filled under another. With an empty definition, the type in the buffer counts.
TypedValue Get(TableDefinition definition, RecordBuffer& buffer, int16_t field) {
  TypedValue value;
  GetRecordFieldValue(definition, &buffer, field, value);
  return value;
}

TypedValue Alpha(PView text) {
  TypedValue value{};
  value.type = kZvAlpha;
  PBuffer(value.alpha).Assign(text);
  return value;
}

// Refers to the caller's handle, which must live as long as the value. The length is an int16_t
// and therefore capped: 40000 characters give 32767.
TypedValue Text(Handle characters) {
  TypedValue value{};
  value.type = kZvText;
  value.text = {static_cast<int16_t>(std::min(GetHandleSize(characters), 32767)), characters};
  return value;
}

TypedValue Real(double number) {
  TypedValue value{};
  value.type = kZvReal;
  value.real = number;
  return value;
}

TypedValue Whole(uint8_t type, int64_t number) {
  TypedValue value{};
  value.type = type;
  switch (type) {
    case kZvBoolean: value.boolean = number != 0; break;
    case kZvInteger: value.integer = static_cast<int16_t>(number); break;
    case kZvInteger64: value.integer64 = number; break;
    default: value.longint = static_cast<int32_t>(number); break;
  }
  return value;
}

TypedValue Bytes(uint8_t type, Handle data) {
  TypedValue value{};
  value.type = type;
  value.bytes = {GetHandleSize(data), data};
  return value;
}

TypedValue Date(int16_t day, int16_t month, int16_t year) {
  TypedValue value{};
  value.type = kZvDate;
  value.date = {day, month, year};
  return value;
}

// As a text that is the same for equal values.
std::string Show(const TypedValue& value) {
  // Goes by the size and not by a terminator, so a zero inside a blob counts as a character. A
  // null handle shows as none, unlike an empty one.
  const auto characters = [](Handle data, int32_t size) {
    return data ? std::string(*data, static_cast<size_t>(size)) : std::string("none");
  };
  switch (value.type) {
    case kZvAlpha: return "alpha " + std::string(PView(value.alpha));
    case kZvReal: return "real " + std::to_string(value.real);
    case kZvText: return "text " + characters(value.text.characters, value.text.length);
    case kZvDate:
      return "date " + std::to_string(value.date.day) + "/" + std::to_string(value.date.month) +
             "/" + std::to_string(value.date.year);
    case kZvBoolean: return value.boolean ? "yes" : "no";
    case kZvInteger: return "integer " + std::to_string(value.integer);
    case kZvLongint: return "longint " + std::to_string(value.longint);
    case kZvTime: return "time " + std::to_string(value.time);
    case kZvInteger64: return "integer64 " + std::to_string(value.integer64);
    case kZvPicture:
    case kZvBlob: return "bytes " + characters(value.bytes.data, value.bytes.size);
    default: return "type " + std::to_string(value.type);
  }
}

void Set(TableDefinition definition, RecordBuffer& buffer, int16_t field, const TypedValue& value) {
  SetRecordFieldValue(definition, buffer, field, value);
}

// Null when the stream is refused. The error is dropped, so tests that check it call
// ReadRecordStream themselves. The bytes must last through this call, as the temporary string from
// Write does.
std::unique_ptr<RecordBuffer> Read(TableDefinition definition, std::string_view stream) {
  ByteReader reader(stream);
  return std::move(ReadRecordStream(definition, reader).buffer);
}

// Also holds ComputeRecordStreamSize to the bytes really written. Not for buffers that are meant
// to fail, as it expects success.
std::string Write(TableDefinition definition, RecordBuffer& buffer) {
  ByteWriter writer;
  EXPECT_EQ(WriteRecordStream(definition, buffer, writer), 0);
  EXPECT_EQ(ComputeRecordStreamSize(definition, buffer), std::ssize(writer.View()));
  return std::string(writer.View());
}

TEST(RecordBufferTest, ValuesSurviveTheJourney) {
  const OwnedHandle text(NewHandleOf("some text", 9)), blob(NewHandleOf("a\0b", 3));
  // A wrong width would show here: 70000 needs more than 16 bits and -5000000000 more than 32.
  // Field i takes values[i - 1], so the table below must keep this order.
  const TypedValue values[] = {Alpha("Montevideo"),       Real(-2.5),
                               Text(text.get()),          Bytes(kZvPicture, blob.get()),
                               Date(31, 12, 2004),        Whole(kZvBoolean, 1),
                               Whole(kZvInteger, -7),     Whole(kZvLongint, 70000),
                               Whole(kZvTime, 3661),      Whole(kZvInteger64, -5000000000),
                               Bytes(kZvBlob, blob.get())};
  const TestTable table{kAlphaField, kRealField,      kTextField,    kPictureField,
                        kDateField,  kBooleanField,   kIntegerField, kLongintField,
                        kTimeField,  kInteger64Field, kBlobField};
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(table.definition);
  EXPECT_TRUE(IsRecordBufferModified(*buffer)) << "all fields of a new record count as changed";
  for (int16_t i = 1; i <= 11; ++i) Set(table.definition, *buffer, i, values[i - 1]);

  const std::unique_ptr<RecordBuffer> copy =
      Read(table.definition, Write(table.definition, *buffer));
  ASSERT_TRUE(copy);
  EXPECT_FALSE(IsRecordBufferModified(*copy));
  for (int16_t i = 1; i <= 11; ++i) {
    EXPECT_EQ(Show(Get(table.definition, *copy, i)), Show(values[i - 1])) << i;
  }
  // Serials tell buffers apart even if their content is equal. They are also the upper part of the
  // field change stamps.
  EXPECT_NE(copy->serial, buffer->serial);
}

// Fields longint 5, alpha "Rio", text "ab".
constexpr char kStream[] =
    "\0\1\0\x08\0\3\1\0"
    "\x09\0\0\0"
    "\0\0\0\4"
    "\2\1\0\0"
    "\0\0\0\5"
    "\3Rio"
    "\0\0\0\2"
    "ab";
// The length is given because the record is full of zeros, and the terminator is left out. The
// header has 8 bytes: byte order, data size 8, field count 3 and whether handles follow. Each slot
// has 4: type, whether it has a handle, and the offset in the data, which is 4 for the alpha
// behind the longint. After 8 bytes of data comes the text with its own 32-bit length, which makes
// 34 in all.
constexpr std::string_view kRecord(kStream, sizeof kStream - 1);

TEST(RecordBufferTest, StreamsAreWrittenAsTheyAreRead) {
  const TestTable table{kLongintField, kAlphaField, kTextField};
  const std::unique_ptr<RecordBuffer> buffer = Read(table.definition, kRecord);
  ASSERT_TRUE(buffer);
  EXPECT_EQ(Show(Get(table.definition, *buffer, 1)), "longint 5");
  EXPECT_EQ(Write(table.definition, *buffer), kRecord);
}

TEST(RecordBufferTest, StreamsOfTheOtherByteOrder) {
  // The leading 1 now comes out as the bytes 1, 0 instead of 0, 1, which is how the reader knows
  // the order.
  ByteWriter stream(std::endian::little);
  const uint8_t types[] = {kLongintField, kDateField, kRealField, kInteger64Field, kPictureField};
  // A longint of 4 bytes, a date of 6, a real of 10 and an integer64 of 8 end at 28, the size in
  // the header. The picture has 0, as its bytes follow after the data.
  const uint16_t offsets[] = {0, 4, 10, 20, 0};
  for (const uint16_t number : {1, 28, 5}) stream.U16(number);
  stream.U16(1);  // handles follow
  for (int i = 0; i < 5; ++i) {
    stream.U8(types[i]);
    stream.U8(types[i] == kPictureField);
    stream.U16(offsets[i]);
  }
  stream.U32(70000);
  for (const uint16_t part : {3, 2, 2001}) stream.U16(part);
  // Reals have 80 bits and keep their big-endian order even here; 3FFF and a mantissa that starts
  // with 80 are 1.0. The integer64 below has its lowest byte last, too.
  stream.Bytes("\x3F\xFF\x80\0\0\0\0\0\0\0", 10);
  stream.Bytes("\0\0\0\0\0\0\0\7", 8);
  stream.U32(12);
  // The first ten bytes are taken as five 16-bit numbers, so their pairs are swapped, ba to ab.
  // The XY behind them stays as it is.
  stream.Bytes("badcfehgjiXY");
  const std::unique_ptr<RecordBuffer> buffer = Read({}, stream.View());
  ASSERT_TRUE(buffer);
  const char* const values[] = {"longint 70000", "date 3/2/2001", "real 1.000000", "integer64 7",
                                "bytes abcdefghijXY"};
  for (int16_t i = 1; i <= 5; ++i) EXPECT_EQ(Show(Get({}, *buffer, i)), values[i - 1]);
}

TEST(RecordBufferTest, DamagedStreamsAreRefused) {
  // Changes one byte of the sound record. Bytes 0 to 7 are the header, 8 to 19 the slots, 20 to 27
  // the data, and the text starts at 28.
  const auto with = [](size_t at, char byte) {
    std::string stream(kRecord);
    stream[at] = byte;
    return stream;
  };
  // The first three are empty, without a valid byte order, and cut off before the data. In the
  // others, the size becomes 0xFF08, the count 0x0903 = 2307, the longint ends at 5 + 4 = 9 of 8
  // bytes, the alpha at 4 + 1 + 9 = 14, and the text claims 0x01000002 characters where 2 follow.
  const std::string streams[] = {
      "",          std::string(2, '\0'), std::string(kRecord.substr(0, 20)),
      with(2, -1),  // negative size
      with(4, 9),   // too many fields
      with(8, 77),  // no such type
      with(11, 5),  // a longint across the end
      with(24, 9),  // an alpha across the end
      with(28, 1),  // a text longer than what follows
  };
  for (const std::string& stream : streams) {
    ByteReader reader(stream);
    const RecordReading reading = ReadRecordStream({}, reader);
    EXPECT_FALSE(reading.buffer);
    EXPECT_EQ(reading.error, kDamagedRecordError);
  }
  std::string nested;
  for (int i = 0; i < 10; ++i)
    nested += std::string("\0\1\0\x08\0\1\0\1\7\0\0\0\0\0\0\0\0\0\0\0", 20);
  EXPECT_FALSE(Read({}, nested));
}

// For the sanitizers: what is wrong must be refused, and what is read must be sound.
TEST(RecordBufferTest, AnyBytesAreSafe) {
  const TestTable inner{kAlphaField, kTextField};
  const TestTable table{kAlphaField, kSubtableField, kPictureField, kDateField, kRealField};
  table.definition.Field(2).subtable = inner.definition.Resource();
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(table.definition);
  AppendSubrecord(table.definition, *buffer, 2, NewRecordBuffer(inner.definition));
  const OwnedHandle picture(NewHandleOf("1234567890", 10));
  Set(table.definition, *buffer, 3, Bytes(kZvPicture, picture.get()));
  const std::string sound = Write(table.definition, *buffer);

  // The fixed seed gives the same streams on each run, so a failure can be repeated.
  std::minstd_rand random(1);
  for (int i = 0; i < 20000; ++i) {
    std::string stream = sound;
    for (unsigned changes = random() % 3 + 1; changes > 0; --changes) {
      stream[random() % stream.size()] = static_cast<char>(random() >> 8);
    }
    // Comes after the random changes, so it holds in each odd round. The other bytes aren't
    // swapped to match, so a size of 8 would now be read as 2048.
    if (i % 2) stream[0] = 1, stream[1] = 0;  // the other byte order
    const std::unique_ptr<RecordBuffer> read = Read(table.definition, stream);
    // The values themselves don't matter here. Write does expect success, though, so a stream that
    // is accepted must also be writable again.
    for (int16_t field = 1; read && field <= 5; ++field) Get(table.definition, *read, field);
    if (read) Write(table.definition, *read);
  }
}

TEST(RecordBufferTest, ValuesConvertToTheTypeThatTheFieldHasNow) {
  const OwnedHandle twelve(NewHandleOf("12", 2));
  // Where no conversion exists or the number doesn't fit, the result is the zero of the new type:
  // 40000 exceeds 32767 and gives 0 instead of wrapping to -25536. Reals are rounded, 2.6 to 3,
  // and 0.1 counts as true because it isn't 0.
  struct {
    uint8_t stored, now;
    TypedValue value;
    const char* shown;
  } const cases[] = {
      {kAlphaField, kIntegerField, Alpha("12"), "integer 12"},
      {kAlphaField, kTextField, Alpha("12"), "text 12"},
      {kAlphaField, kTimeField, Alpha("01:00:01"), "time 3601"},
      {kTextField, kAlphaField, Text(twelve.get()), "alpha 12"},
      {kTextField, kRealField, Text(twelve.get()), "real 12.000000"},
      {kLongintField, kIntegerField, Whole(kZvLongint, 40000), "integer 0"},
      {kLongintField, kAlphaField, Whole(kZvLongint, 40000), "alpha 40000"},
      {kLongintField, kInteger64Field, Whole(kZvLongint, -1), "integer64 -1"},
      {kRealField, kIntegerField, Real(2.6), "integer 3"},
      {kRealField, kBooleanField, Real(0.1), "yes"},
      {kBooleanField, kTimeField, Whole(kZvBoolean, 1), "time 0"},
      {kInteger64Field, kRealField, Whole(kZvInteger64, 5000000000), "real 5000000000.000000"},
      {kDateField, kLongintField, Date(1, 1, 2000), "longint 0"},
      {kAlphaField, kBlobField, Alpha("12"), "bytes none"},
  };
  for (const auto& test : cases) {
    const TestTable table{test.stored};
    const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(table.definition);
    Set(table.definition, *buffer, 1, test.value);
    // Only after Set, which ignores a value of another type than the field's. The buffer keeps
    // what it has, so the conversion happens in Get.
    table.definition.Field(1).type = test.now;
    EXPECT_EQ(Show(Get(table.definition, *buffer, 1)), test.shown);
  }
}

TEST(RecordBufferTest, FieldsThatWereAddedLater) {
  TestTable table{kAlphaField};
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(table.definition);
  // The buffer was made for one field, so asking for field 2 must give the zero of its type and
  // not reach past the end.
  table.Resize(3);
  table.definition.Field(2).type = kLongintField;
  table.definition.Field(3).type = kAlphaField;
  EXPECT_EQ(Show(Get(table.definition, *buffer, 2)), "longint 0");
  // Field 3 goes first, so the buffer grows past a field that was never set, which must still take
  // its value afterwards.
  Set(table.definition, *buffer, 3, Alpha("late"));
  Set(table.definition, *buffer, 2, Whole(kZvLongint, 9));
  const std::unique_ptr<RecordBuffer> copy =
      Read(table.definition, Write(table.definition, *buffer));
  EXPECT_EQ(Show(Get(table.definition, *copy, 1)), "alpha ");
  EXPECT_EQ(Show(Get(table.definition, *copy, 2)), "longint 9");
  EXPECT_EQ(Show(Get(table.definition, *copy, 3)), "alpha late");
}

TEST(RecordBufferTest, LongValues) {
  const TestTable table{kAlphaField, kTextField, kAlphaField};
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(table.definition);
  // An alpha field keeps 80 characters, so 20 of these are dropped. Field 3 would show it if they
  // were written too far.
  Set(table.definition, *buffer, 1, Alpha(std::string(100, 'x')));
  EXPECT_EQ(Show(Get(table.definition, *buffer, 1)), "alpha " + std::string(80, 'x'));
  EXPECT_EQ(Show(Get(table.definition, *buffer, 3)), "alpha ") << "neighbours are safe";

  const OwnedHandle text(NewHandleClear(40000));
  // Put straight into the slot, since a value made by Text counts at most 32767 characters. Slots
  // are numbered from 0, so this is field 2.
  buffer->slots[1].value.reset(NewHandleOf(*text, 40000));
  const TypedValue value = Get(table.definition, *buffer, 2);
  EXPECT_EQ(value.text.length, 32767);
  EXPECT_EQ(GetHandleSize(value.text.characters), 40000);
}

TEST(RecordBufferTest, DataBeyondWhatAStreamCanCountIsRefused) {
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer({});
  // 400 alphas of 82 bytes are 32800, more than the 32767 that fit into the signed 16-bit size of
  // the header.
  buffer->data.resize(2);
  buffer->slots.resize(400);  // alphas, of 82 bytes each
  for (int16_t field = 1; field <= 400; ++field)
    Set({}, *buffer, field, Alpha(std::string(80, 'x')));
  ByteWriter stream;
  EXPECT_EQ(WriteRecordStream({}, *buffer, stream), kDamagedRecordError);
}

TEST(RecordBufferTest, ValuesStayWhenMemoryIsShort) {
  const TestTable table{kLongintField, kAlphaField, kTextField};
  const std::unique_ptr<RecordBuffer> buffer = Read(table.definition, kRecord);
  // One change is made before allocations fail, so the failures below fall on later changes.
  Set(table.definition, *buffer, 1, Whole(kZvLongint, 1));
  // Has to be made before TestFailAlloc, or this handle would be the one that fails.
  const OwnedHandle text(NewHandleOf("abcdef", 6));
  TestFailAlloc(1);
  Set(table.definition, *buffer, 2, Alpha("Montevideo"));
  TestFailAlloc(1);
  Set(table.definition, *buffer, 3, Text(text.get()));
  EXPECT_EQ(Show(Get(table.definition, *buffer, 2)), "alpha Rio");
  EXPECT_EQ(Show(Get(table.definition, *buffer, 3)), "text ab");
  TestFailAlloc(1);
  EXPECT_FALSE(CopyRecordBuffer(table.definition, *buffer));
}

TEST(RecordBufferTest, ValuesBeforeTheFirstChange) {
  const TestTable table{kLongintField, kAlphaField, kTextField};
  const std::unique_ptr<RecordBuffer> buffer = Read(table.definition, kRecord);
  const uint32_t stamp = GetFieldChangeStamp(buffer.get(), 2);
  Set(table.definition, *buffer, 2, Alpha("Lima"));
  // The second change must not replace the value that was kept at the first one, so the old value
  // is Rio and not Lima.
  Set(table.definition, *buffer, 2, Alpha("Quito"));
  EXPECT_NE(GetFieldChangeStamp(buffer.get(), 2), stamp);
  // An untouched field has the serial in the upper part of its stamp and 0 in the lower 16 bits.
  EXPECT_EQ(GetFieldChangeStamp(buffer.get(), 1), buffer->serial << 16);
  TypedValue old;
  GetOldFieldValue(table.definition, buffer.get(), 2, old);
  EXPECT_EQ(Show(old), "alpha Rio");
  // Indexed by the field number itself, while slots start at 0.
  EXPECT_TRUE(buffer->changed[2]);
  ClearFormChangeBits(*buffer);
  EXPECT_TRUE(buffer->changedForForms.none());
  Set(table.definition, *buffer, 2, Whole(kZvLongint, 1));
  EXPECT_EQ(Show(Get(table.definition, *buffer, 2)), "alpha Quito") << "a value of another type";
}

TEST(RecordBufferTest, PicturesThatTheServerHoldsBack) {
  // A single slot without a handle or data, with 0x8001 where an offset would stand.
  constexpr char kUnreadable[] = "\0\1\0\0\0\1\0\0\3\0\x80\1";
  const std::unique_ptr<RecordBuffer> buffer = Read({}, {kUnreadable, sizeof kUnreadable - 1});
  ASSERT_TRUE(buffer);
  EXPECT_EQ(Show(Get({}, *buffer, 1)), "bytes none");
  EXPECT_EQ(LastError, -4000);
  // The mark has to go back unchanged, or saving the record would turn an unreadable picture into
  // an empty one.
  EXPECT_EQ(Write({}, *buffer), std::string_view(kUnreadable, sizeof kUnreadable - 1));
}

// The subrecords in a table of their own.
class SubrecordsTest : public testing::Test {
 protected:
  void SetUp() override { fOwner.definition.Field(2).subtable = fInner.definition.Resource(); }

  RecordBuffer* Append(RecordBuffer& buffer, PView text) {
    std::unique_ptr<RecordBuffer> subrecord = NewRecordBuffer(fInner.definition);
    Set(fInner.definition, *subrecord, 1, Alpha(text));
    // The buffer owns the subrecord from here on, and the caller gets a plain pointer to it.
    return AppendSubrecord(fOwner.definition, buffer, 2, std::move(subrecord));
  }
  std::string Texts(const std::vector<std::unique_ptr<RecordBuffer>>& list) {
    std::string texts;
    // Show gives "alpha a", and what is left from position 5 is a space and the letter.
    for (const auto& one : list) texts += Show(Get(fInner.definition, *one, 1)).substr(5);
    return texts;
  }

  const TestTable fOwner{kLongintField, kSubtableField}, fInner{kAlphaField};
};

TEST_F(SubrecordsTest, TravelWithTheirRecord) {
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(fOwner.definition);
  for (const char* text : {"a", "b", "c"}) Append(*buffer, text);
  // The trip through the stream makes the three count as saved, which decides below whether a
  // deleted one is kept.
  const std::unique_ptr<RecordBuffer> copy =
      Read(fOwner.definition, Write(fOwner.definition, *buffer));
  ASSERT_TRUE(copy);
  Subrecords& subrecords = *GetSubrecordOfField(fOwner.definition, copy.get(), 2);
  EXPECT_EQ(Texts(subrecords.all), " a b c");
  EXPECT_EQ(subrecords.selection.size(), 3u);

  // With false, DeleteSubrecord removes the current subrecord, so this has to be set first.
  subrecords.current = subrecords.all[1].get();
  DeleteSubrecord(fOwner.definition, *copy, 2, false);
  EXPECT_EQ(Texts(subrecords.all), " a c");
  EXPECT_EQ(Texts(subrecords.deleted), " b") << "it may still be shown until the record is saved";
  EXPECT_EQ(subrecords.selection.size(), 2u);
  EXPECT_TRUE(IsRecordBufferModified(*copy));
  // This one is new and has never been through a stream, so deleting it adds nothing to the
  // deleted ones.
  Append(*copy, "d");
  DeleteSubrecord(fOwner.definition, *copy, 2, true);
  EXPECT_EQ(Texts(subrecords.deleted), " b") << "the other was never saved";
  EXPECT_TRUE(subrecords.selection.empty());
}

TEST_F(SubrecordsTest, CopiesKeepSelectionAndCurrentOne) {
  const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(fOwner.definition);
  for (const char* text : {"a", "b", "c"}) Append(*buffer, text);
  Subrecords& subrecords = *GetSubrecordOfField(fOwner.definition, buffer.get(), 2);
  subrecords.current = subrecords.all[1].get();
  // The selection is now c, b, a while the list of all stays a, b, c, so a copy that rebuilt one
  // from the other would be noticed.
  std::swap(subrecords.selection[0], subrecords.selection[2]);
  const std::unique_ptr<RecordBuffer> copy = CopyRecordBuffer(fOwner.definition, *buffer);
  const Subrecords& copied = *GetSubrecordOfField(fOwner.definition, copy.get(), 2);
  EXPECT_EQ(Texts(copied.all), " a b c");
  // The pointers of a copy must lead to its own subrecords, not to those of the original.
  EXPECT_EQ(copied.current, copied.all[1].get());
  EXPECT_EQ(copied.selection[0], copied.all[2].get());

  fOwner.definition.Field(2).type = kLongintField;
  // A header of 8 bytes, two slots of 4 and 8 of data. The subrecords are still in the buffer but
  // are no longer written.
  EXPECT_EQ(Write(fOwner.definition, *buffer).size(), 8u + 8 + 8) << "the subtable is gone";
}

}  // namespace
}  // namespace zv
