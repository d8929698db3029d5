// The break points and catches of the user at the screen. The debugger shows them, and so does the
// margin of method editors.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "design/debugger/breaks/trace_descriptors.h"

namespace zv {

// Shared, since other processes may remove one whose condition is being worked out.
using BreakList = std::vector<std::shared_ptr<ABreakDesc>>;
using CatchList = std::vector<std::shared_ptr<ACatchDesc>>;

// Lines count from 1; the one behind the last is the method's end.
class ABreakManager {
 public:
  // Raised whenever something here changes: who shows it compares at idle time.
  uint32_t Changes() const { return fChanges; }

  // Break points. Adding answers its id, 0 when the line has one or the method is gone.
  int32_t AddBreakPoint(const ACodeDesc& code, int16_t line, bool isStored = true);
  // One that stops only runs of this loaded code.
  int32_t AddPassingBreakPoint(const ACodeDesc& code, const MethodCode& loaded, int16_t line);
  void RemoveBreakPoint(int32_t id);
  void ToggleBreakPoint(int32_t id);
  void RemoveAllBreakPoints();
  ABreakDesc* FindBreakPoint(int32_t id) const;  // null: it is gone
  const BreakList& BreakPoints() const { return fBreaks; }

  std::vector<int32_t> GetMethodBreakMarks(int16_t codeId) const;  // an id or 0 for each line
  // The same for code that is loaded, whose lines may have moved since.
  int32_t MarkOfLine(const MethodCode& code, int32_t line) const;
  int32_t StoredLine(const MethodCode& code, int32_t line) const;  // 0: it is gone
  // Other text was saved: where each line has gone; 0: away. `isNew`: code that was loaded since.
  void MoveBreakPoints(
      int16_t codeId, std::span<const int16_t> lines,
      const std::function<bool(const MethodCode&)>& isNew = [](const MethodCode&) {
        return false;
      });

  // Catches. Each has an id from when it is added.
  int32_t AddCatch(std::unique_ptr<ACatchDesc> added);               // null: answers 0
  void ReplaceCatch(int32_t id, std::unique_ptr<ACatchDesc> other);  // which takes over the rest
  void RemoveCatch(int32_t id);
  void ToggleCatch(int32_t id);
  void RemoveAllCatches();
  ACatchDesc* FindCatch(int32_t id) const;
  const CatchList& Catches() const { return fCatches; }

  // For changes of what was found here.
  void NoteChange();

  // Of the user who has opened the database.
  void Load();
  // What isn't stored yet. At idle time, and before the database closes.
  void SaveIfChanged(bool triesAgain = false);  // what the server has refused
  void Reset();                                 // without saving

  // For the interpreter.
  bool ConcernsLine(const MethodCode& code, int32_t line) const;
  bool AnyOfAllLines() const;  // an expression is caught
  // Why the process stops before the line; null: nothing here wants it.
  std::shared_ptr<ATraceDesc> FindStop(MethodFrame& frame, int32_t line);
  void ForgetCode(const MethodCode& code);

 private:
  struct StoredList {
    ResType type;
    std::string bytes;   // as they were stored last
    bool isRead = true;  // false: the server didn't tell what is stored
  };

  bool Insert(std::unique_ptr<ABreakDesc> added);
  void NoteLines();
  void Read(StoredList& list, VStreamableObject& content) const;
  bool ReadMissing();
  bool Store(StoredList& list, const VStreamableObject& content) const;

  BreakList fBreaks;
  CatchList fCatches;
  std::vector<uint32_t> fLines;  // of all break points, for a quick look; sorted
  // Code that is older than what is stored: where its lines are now.
  std::map<const MethodCode*, std::vector<int16_t>> fMoved;
  int32_t fLastId = 0;
  uint32_t fChanges = 0, fTriedChanges = 0, fSavedChanges = 0;
  int16_t fUser = 0;
  StoredList fStoredBreaks{"brkp"_4, {}}, fStoredCatches{"atbl"_4, {}};
};

ABreakManager& BreakManager();

int16_t GetBreakPointIcon(int32_t id);  // 0: there is none

// The lists as they are stored. What can be read of damaged ones is there.
class ABreakDescArray final : public VStreamableObject {
 public:
  explicit ABreakDescArray(BreakList& list) : fList(list) {}
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  BreakList& fList;
};
class ACatchDescArray final : public VStreamableObject {
 public:
  explicit ACatchDescArray(CatchList& list) : fList(list) {}
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  CatchList& fList;
};

}  // namespace zv
