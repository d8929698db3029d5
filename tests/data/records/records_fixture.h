/*
 * Gives record tests a database with fresh record state, and a second client in the same process
 * that can hold locks or change records meanwhile. Link and record code find their state through
 * the Current functions of the hosts. OtherClient replaces these with functions that follow two
 * static pointers, and turns the pointers to its own state for the length of each Do. RecordsTest
 * resets what outlives a test and collects error reports in gReports.
 */
#pragma once

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "net/link/link_host.h"
#include "tests/data/database_test.h"

namespace zv {

// Another client of the same server, with records of its own, while it is in scope.
class OtherClient {
 public:
  // Connects to the server of the running test, so it has to be made after the fixture's SetUp and
  // destroyed before its TearDown.
  OtherClient() {
    gLink = &fLink;
    gRecords = &fRecords;
    // The functions capture nothing and stay in place after this object is gone. By then Leave has
    // turned the pointers back to the ordinary state.
    gLinkHost.Current = gLinkHost.Application = []() -> LinkState& { return *gLink; };
    gRecordHost.Current = []() -> RecordState& { return *gRecords; };
    EXPECT_EQ(OpenServerConnection(gCurrentServer.address), 0);
    EXPECT_TRUE(SendClientIdentity());
    InitTableStates(fRecords);
    Leave();
  }
  ~OtherClient() {
    // Without this, the lines below would clear the tables and close the session of the first
    // client.
    Enter();
    fRecords.tables.clear();
    CloseServerSession();
    Leave();
  }

  template <class Work>
  void Do(const Work& work) {
    // Calls can't be nested, since the inner Leave returns to the ordinary state and not to the
    // outer client's.
    Enter();
    work();
    Leave();
  }

 private:
  void Enter() {
    gLink = &fLink;
    gRecords = &fRecords;
  }
  void Leave() {
    gLink = &LinkHost::TheOnlyState();
    gRecords = &RecordHost::TheOnlyState();
  }

  static inline LinkState* gLink;
  static inline RecordState* gRecords;
  LinkState fLink;
  RecordState fRecords;
};

class RecordsTest : public DatabaseTest {
 protected:
  using DatabaseTest::DatabaseTest;

  void SetUp() override {
    // This state lives as long as the process, so without the reset an earlier test would still
    // have its effect.
    gRecordHost.Current().tablesLeftAlone = {};
    gRecordHost.Current().queryDestination = {};
    DatabaseTest::SetUp();
    // A local static is initialized once, so the installation runs for the first test only.
    [[maybe_unused]] static const bool isInstalled = (InstallRecords(), true);
    InitTableStates(gRecordHost.Current());
    RefreshAllTableCounts();
    gLanguageHost.ReportDatabaseError = [](int16_t message, int16_t code, int16_t, int32_t) {
      gReports.emplace_back(message, code);
    };
    gLanguageHost.ReportRecordAccessError = gLanguageHost.ReportDatabaseError;
    gReports.clear();
  }
  void TearDown() override {
    // The buffers go before the database that they belong to.
    gRecordHost.Current().tables.clear();
    DatabaseTest::TearDown();
  }

  static TableState& State(int16_t table) { return *StateOfTable(table); }

  // Of the current record, as text.
  static std::string Text(int16_t table, int16_t field) { return Text(GetTable(table), field); }
  static std::string Text(TableDefinition definition, int16_t field) {
    TypedValue value;
    GetRecordFieldValue(definition, GetCurrentRecordBuffer(definition), field, value);
    switch (value.type) {
      case kZvAlpha: return std::string(PView(value.alpha));
      case kZvText: return std::string(*value.text.characters, size_t(value.text.length));
      case kZvLongint: return std::to_string(value.longint);
      default: return "type " + std::to_string(value.type);
    }
  }
  // Needs a loaded record, and changes only its buffer until somebody saves it.
  static void SetAlpha(int16_t table, int16_t field, PView text) {
    SetRecordFieldValue(GetTable(table), *State(table).buffer, field, Alpha(text));
  }
  static void SetLongint(int16_t table, int16_t field, int32_t number) {
    SetRecordFieldValue(GetTable(table), *State(table).buffer, field, Longint(number));
  }

  static TypedValue Alpha(PView text) {
    TypedValue value{};
    value.type = kZvAlpha;
    PBuffer(value.alpha).Assign(text);
    return value;
  }
  static TypedValue Longint(int32_t number) {
    TypedValue value{};
    value.type = kZvLongint;
    value.longint = number;
    return value;
  }

  static inline std::vector<std::pair<int16_t, int16_t>> gReports;  // message and code
};

}  // namespace zv
