// Records to walk through and change, whether they are the selection of a table or the subrecords
// of the current record. For forms, lists and plug-ins.
#pragma once

#include <cstdint>
#include <functional>

#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/user_set.h"
#include "toolbox/core/object.h"

namespace zv {

// A record, wherever it stands by now. Whoever goes on after methods, windows or a save may have
// run finds it again by this, never by its position.
struct RecordIdentity {
  int32_t record = kNoRecord;               // of a table
  const RecordBuffer* subrecord = nullptr;  // of a subtable; only to be compared

  bool IsKnown() const { return record >= 0 || subrecord; }
};

// Only for the process that made it. Positions count from 0; -1: none.
class VDBTableContext : public VObject, public IRefCountable {
 public:
  static Counted<VDBTableContext> Make(TableDefinition definition);

  TableDefinition Definition() const { return fDefinition; }
  int16_t OwnerTable() const { return fOwnerTable; }  // of a subtable: the table that contains it

  virtual int32_t GetRecordsInSelection() = 0;
  virtual int32_t GetSelectionStamp() = 0;  // another one: the selection changed
  virtual RecordBuffer* GetRecordBuffer() = 0;
  virtual int32_t GetPosition() = 0;

  virtual RecordIdentity IdentityAt(int32_t position) = 0;
  virtual int32_t FindPosition(const RecordIdentity& record) = 0;  // -1: it isn't selected

  // Without loading the record.
  virtual void GoToPosition(int32_t position) = 0;
  [[nodiscard]] virtual bool LoadRecordAt(int32_t position, FollowRelations follow) = 0;
  virtual void UnloadRecord(bool keepPosition) = 0;
  virtual bool HasPrevious() = 0;
  virtual bool HasNext() = 0;

  // False: refused or failed, and the user has been told. What is deleted need not be selected.
  [[nodiscard]] virtual bool DeleteRecord(const RecordIdentity& record,
                                          bool clearSelection = false) = 0;
  [[nodiscard]] bool DeleteRecordAt(int32_t position, bool clearSelection = false) {
    return DeleteRecord(IdentityAt(position), clearSelection);
  }
  // `prepare` gives it values before it is stored.
  [[nodiscard]] virtual bool CreateRecord(const std::function<void()>& prepare = {}) = 0;

  // Of a subtable; else nowhere.
  virtual SubtablePlace GetOwner() { return {}; }
  bool AreSubrecords() { return GetOwner().owner != nullptr; }

 protected:
  VDBTableContext(TableDefinition definition, int16_t ownerTable)
      : fDefinition(definition), fOwnerTable(ownerTable) {}

 private:
  const TableDefinition fDefinition;
  const int16_t fOwnerTable;
};

class VDBTableContext_Table final : public VDBTableContext {
 public:
  explicit VDBTableContext_Table(TableDefinition definition);

  int32_t GetRecordsInSelection() override;
  int32_t GetSelectionStamp() override;
  RecordBuffer* GetRecordBuffer() override;
  int32_t GetPosition() override;
  RecordIdentity IdentityAt(int32_t position) override;
  int32_t FindPosition(const RecordIdentity& record) override;
  void GoToPosition(int32_t position) override;
  [[nodiscard]] bool LoadRecordAt(int32_t position, FollowRelations follow) override;
  void UnloadRecord(bool keepPosition) override;
  bool HasPrevious() override;
  bool HasNext() override;
  bool DeleteRecord(const RecordIdentity& record, bool clearSelection) override;
  bool CreateRecord(const std::function<void()>& prepare) override;

  // A record that exists joins the selection.
  void AddRecordNumber(int32_t record);
  // Deletes what is highlighted.
  [[nodiscard]] bool DeleteUserSetRecords(VUserSet& userSet);

 private:
  TableState& fState;
};

class VDBTableContext_SubTable final : public VDBTableContext {
 public:
  explicit VDBTableContext_SubTable(TableDefinition definition);

  int32_t GetRecordsInSelection() override;
  int32_t GetSelectionStamp() override;
  RecordBuffer* GetRecordBuffer() override;
  int32_t GetPosition() override;
  RecordIdentity IdentityAt(int32_t position) override;
  int32_t FindPosition(const RecordIdentity& record) override;
  void GoToPosition(int32_t position) override;
  [[nodiscard]] bool LoadRecordAt(int32_t position, FollowRelations follow) override;
  void UnloadRecord(bool keepPosition) override;
  bool HasPrevious() override;
  bool HasNext() override;
  bool DeleteRecord(const RecordIdentity& record, bool clearSelection) override;
  bool CreateRecord(const std::function<void()>& prepare) override;
  SubtablePlace GetOwner() override { return fPlace; }

  // Deletes what is highlighted. The set holds positions here.
  void DeleteSetRecords(VUserSet& userSet);

 private:
  Subrecords* List() const;  // null: the owner has no record
  RecordBuffer* At(int32_t position) const;

  const SubtablePlace fPlace;
};

// Another number: another record came. 0: there is none.
uint32_t GetContextRecordSerial(VDBTableContext& context);

}  // namespace zv
