// Records as the client gets them from the server, beside rows of SQLite in memory.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdlib>
#include <string>
#include <tuple>

#include "data/records/record_stream.h"

namespace zv {
namespace {

// Times reading a whole record, reading a single field, and changing two fields, beside the same
// steps on an SQLite table in memory. SampleTable builds a table definition and the stream of one
// sample record once; ReadSample decodes that stream into a new RecordBuffer, from which fields
// are read or into which they are set. The SQLite side holds 10,000 equal rows with ten columns of
// corresponding kinds. Record fields are numbered from 1 and SQLite's result columns from 0, so
// field 2 and column 1 are both the first short text.
constexpr int kColumns = 10;  // three alphas, a text, two longints, two reals, a date, a boolean

TypedValue Value(uint8_t type) {
  TypedValue value{};
  value.type = type;
  return value;
}

// `text` is used only for kZvText, so other types may pass null. A type without a case of its own
// is filled as a boolean.
TypedValue SampleValue(uint8_t type, Handle text) {
  TypedValue value = Value(type);
  switch (type) {
    case kZvAlpha: PBuffer(value.alpha).Assign("Somebody 1234"); break;
    case kZvText: value.text = {200, text}; break;
    case kZvLongint: value.longint = 70000; break;
    case kZvReal: value.real = 1234.5; break;
    case kZvDate: value.date = {31, 12, 2004}; break;
    default: value.boolean = 1; break;
  }
  return value;
}

class SampleTable {
 public:
  // Built on the first call and kept until the program ends, so the benchmarks share one
  // definition and one stream.
  static SampleTable& Get() {
    static SampleTable table;
    return table;
  }

  TableDefinition definition;
  std::string stream;  // of one record

 private:
  SampleTable() {
    constexpr uint8_t kTypes[kColumns] = {kLongintField, kAlphaField, kAlphaField, kAlphaField,
                                          kLongintField, kRealField,  kRealField,  kDateField,
                                          kBooleanField, kTextField};
    // The handle has room for the table record and ten field records behind it, all zero, so only
    // the count and the types need setting. A larger kColumns needs as many entries in kTypes.
    definition =
        TableDefinition(NewHandleClear(sizeof(TableRecord) + kColumns * sizeof(FieldRecord)));
    definition->fieldCount = kColumns;
    for (int16_t i = 0; i < kColumns; ++i) definition.Field(i + 1).type = kTypes[i];

    const OwnedHandle text(NewHandleOf(std::string(200, 'x').data(), 200));
    const std::unique_ptr<RecordBuffer> buffer = NewRecordBuffer(definition);
    for (int16_t i = 0; i < kColumns; ++i) {
      SetRecordFieldValue(definition, *buffer, i + 1, SampleValue(kTypes[i], text.get()));
    }
    ByteWriter writer;
    std::ignore = WriteRecordStream(definition, *buffer, writer);
    // Copies the bytes into the string, as the writer is gone after the constructor.
    stream = writer.View();
  }
};

std::unique_ptr<RecordBuffer> ReadSample() {
  // A new reader starts at the beginning of the stream, so each call decodes the whole record
  // again.
  ByteReader reader(SampleTable::Get().stream);
  return std::move(ReadRecordStream(SampleTable::Get().definition, reader).buffer);
}

// The record arrives and every field is read once.
void RecordRead(benchmark::State& state) {
  const TableDefinition definition = SampleTable::Get().definition;
  TypedValue value;
  for (auto _ : state) {
    // Decoding and freeing the buffer both belong to the timed pass.
    const std::unique_ptr<RecordBuffer> buffer = ReadSample();
    for (int16_t field = 1; field <= kColumns; ++field) {
      GetRecordFieldValue(definition, buffer.get(), field, value);
      benchmark::DoNotOptimize(value);
    }
  }
}
BENCHMARK(RecordRead);

void RecordFieldRead(benchmark::State& state) {
  const TableDefinition definition = SampleTable::Get().definition;
  const std::unique_ptr<RecordBuffer> buffer = ReadSample();
  TypedValue value;
  for (auto _ : state) {
    GetRecordFieldValue(definition, buffer.get(), 2, value);
    benchmark::DoNotOptimize(value);
  }
}
BENCHMARK(RecordFieldRead);

// Two fields are changed and the record is made ready to be sent.
void RecordWrite(benchmark::State& state) {
  const TableDefinition definition = SampleTable::Get().definition;
  const std::unique_ptr<RecordBuffer> buffer = ReadSample();
  TypedValue number = Value(kZvLongint);
  for (auto _ : state) {
    // Gives the field a different number on each pass.
    ++number.longint;
    SetRecordFieldValue(definition, *buffer, 1, number);
    SetRecordFieldValue(definition, *buffer, 2, SampleValue(kZvAlpha, nullptr));
    // A new writer for each pass, so the stream holds one record and doesn't grow.
    ByteWriter writer;
    std::ignore = WriteRecordStream(definition, *buffer, writer);
    benchmark::DoNotOptimize(writer.Data());
  }
}
BENCHMARK(RecordWrite);

void Require(bool isDone, const char* what) {
  if (isDone) return;
  std::fprintf(stderr, "SQLite: %s failed\n", what);
  std::exit(1);
}

class SQLite {
 public:
  SQLite() {
    Require(sqlite3_open(":memory:", &fDatabase) == SQLITE_OK, "opening");
    Run("CREATE TABLE people(id INTEGER PRIMARY KEY, a TEXT, b TEXT, c TEXT, number INTEGER,"
        " x REAL, y REAL, since TEXT, active INTEGER, notes TEXT)");
    // The recursive query counts from 1 to 10,000 and makes one row for each number. SQLite's
    // printf repeats a character as often as the precision says, so notes has 200 of them, like
    // the text in SampleValue.
    Run("WITH RECURSIVE i(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM i WHERE n < 10000)"
        " INSERT INTO people SELECT n, 'Somebody 1234', 'Somebody 1234', 'Somebody 1234', 70000,"
        " 1234.5, 1234.5, '2004-12-31', 1, printf('%.200c', 'x') FROM i");
  }
  ~SQLite() { sqlite3_close(fDatabase); }

  void Run(const char* sql) {
    Require(sqlite3_exec(fDatabase, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql);
  }
  sqlite3_stmt* Prepare(const char* sql) {
    sqlite3_stmt* statement;
    Require(sqlite3_prepare_v2(fDatabase, sql, -1, &statement, nullptr) == SQLITE_OK, sql);
    return statement;
  }

 private:
  sqlite3* fDatabase = nullptr;
};

// Picks the accessor by the stored type, so SQLite converts nothing. The date is text here and
// goes the default way.
void ReadColumn(sqlite3_stmt* row, int column) {
  switch (sqlite3_column_type(row, column)) {
    case SQLITE_INTEGER: benchmark::DoNotOptimize(sqlite3_column_int64(row, column)); break;
    case SQLITE_FLOAT: benchmark::DoNotOptimize(sqlite3_column_double(row, column)); break;
    default: benchmark::DoNotOptimize(sqlite3_column_text(row, column)); break;
  }
}

void RecordReadSQLite(benchmark::State& state) {
  SQLite database;
  sqlite3_stmt* rows = database.Prepare("SELECT * FROM people");
  for (auto _ : state) {
    // After the last of the 10,000 rows the step finds none; the reset and the second step go back
    // to the first row, so the columns are always read from a row.
    if (sqlite3_step(rows) != SQLITE_ROW) {
      sqlite3_reset(rows);
      sqlite3_step(rows);
    }
    for (int column = 0; column < kColumns; ++column) ReadColumn(rows, column);
  }
  sqlite3_finalize(rows);
}
BENCHMARK(RecordReadSQLite);

void RecordFieldReadSQLite(benchmark::State& state) {
  SQLite database;
  sqlite3_stmt* rows = database.Prepare("SELECT * FROM people");
  // The statement stays on its first row, so the loop measures only the access to a column.
  sqlite3_step(rows);
  for (auto _ : state) ReadColumn(rows, 1);
  sqlite3_finalize(rows);
}
BENCHMARK(RecordFieldReadSQLite);

void RecordWriteSQLite(benchmark::State& state) {
  SQLite database;
  // With a transaction open, the updates aren't committed one by one. It is never committed, so
  // closing the database drops the changes.
  database.Run("BEGIN");
  sqlite3_stmt* change = database.Prepare("UPDATE people SET number = ?, a = ? WHERE id = 5000");
  int number = 0;
  for (auto _ : state) {
    sqlite3_bind_int(change, 1, ++number);
    // SQLITE_STATIC makes no copy, which suits a literal because it lives as long as the program.
    sqlite3_bind_text(change, 2, "Somebody 1234", -1, SQLITE_STATIC);
    Require(sqlite3_step(change) == SQLITE_DONE, "updating");
    // A statement must be reset before new values can be bound.
    sqlite3_reset(change);
  }
  // Must come before `database` is destroyed, as sqlite3_close refuses while a statement is open.
  sqlite3_finalize(change);
}
BENCHMARK(RecordWriteSQLite);

}  // namespace
}  // namespace zv
