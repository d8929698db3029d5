// Where and why methods stop for the user: break points at a line, and catches wherever something
// is named or holds. Both are kept for each user of the database.
#pragma once

#include <memory>
#include <string>

#include "lang/interp/process/code_descriptor.h"
#include "lang/interp/run/frame_evaluation.h"

namespace zv {

struct MethodCode;

class ATraceDesc : public VStreamableObject {
 public:
  static constexpr int16_t kMostSkipped = 1000;

  int32_t id = 0;  // as long as the database is open
  bool isDisabled = false;

  int16_t SkipCount() const { return fSkipCount; }  // how often the process goes on first
  void SetSkipCount(int16_t count);

  std::string GetConditionText() const;
  // Empty: none.
  void SetConditionFromText(std::string_view text);
  // Why it could not be worked out when it was last asked; 0: it could.
  int32_t ConditionError() const { return fConditionError; }
  void TakeSettingsOf(ATraceDesc& other);

  // The process has come to the place. It counts.
  bool DecidesToStop(MethodFrame& frame);

  virtual std::string GetTitle() = 0;        // in lists
  virtual std::string GetDescription() = 0;  // why the process has stopped

  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  std::unique_ptr<FrameExpression> fCondition;
  int16_t fTag = -1;  // stored, and never looked at
  int16_t fSkipCount = 0, fSkipLeft = 0;
  int32_t fConditionError = 0;
};

class ABreakDesc final : public ATraceDesc {
 public:
  ABreakDesc() = default;
  ABreakDesc(std::unique_ptr<ACodeDesc> stopsIn, int16_t atLine)
      : code(std::move(stopsIn)), line(atLine) {}

  std::unique_ptr<ACodeDesc> code;
  int16_t line = 0;  // from 1; the one behind the last is the method's end
  // A passing one stops only runs of this code, and goes with it. Null: it is stored.
  const MethodCode* onlyIn = nullptr;

  int16_t CodeId() const { return code ? code->Id() : int16_t{0}; }

  std::string GetTitle() override;
  std::string GetDescription() override;
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;
};

class ACatchDesc : public ATraceDesc {
 public:
  virtual OSType GetKindTag() const = 0;
  // Whether a process is to be asked before this line.
  virtual bool ConcernsLine(Handle tokens) const = 0;
  virtual bool Matches(MethodFrame&) { return true; }  // at such a line

  std::string GetDescription() override;
};

// A line with the name in it: that of a command, a project method or a variable.
class ACatchCommand final : public ACatchDesc {
 public:
  explicit ACatchCommand(int16_t number = 0) : command(number) {}
  int16_t command;

  OSType GetKindTag() const override { return "Comm"_4; }
  bool ConcernsLine(Handle tokens) const override;
  std::string GetTitle() override;
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;
};

class ACatchMethod final : public ACatchDesc {
 public:
  explicit ACatchMethod(PView name = {}) : methodName(name) {}
  PStr<31> methodName;

  OSType GetKindTag() const override { return "Meth"_4; }
  bool ConcernsLine(Handle tokens) const override;
  std::string GetTitle() override { return std::string(methodName.View()); }
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;
};

class ACatchVariable final : public ACatchDesc {
 public:
  explicit ACatchVariable(PView name = {}, bool isShared = false)
      : variableName(name), isInterprocess(isShared) {}
  PStr<31> variableName;
  bool isInterprocess;

  OSType GetKindTag() const override { return "Vari"_4; }
  bool ConcernsLine(Handle tokens) const override;
  std::string GetTitle() override;
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;
};

// Stops before any line at which it holds: a boolean that is true, a number but 0, a text.
class ACatchExpression final : public ACatchDesc {
 public:
  ACatchExpression() = default;
  explicit ACatchExpression(OwnedHandle tokens);

  OSType GetKindTag() const override { return "Expr"_4; }
  bool ConcernsLine(Handle) const override { return fExpression != nullptr; }
  bool Matches(MethodFrame& frame) override;
  std::string GetTitle() override;
  std::string GetDescription() override;
  int32_t ReadFrom(VStreamVIT& stream, int32_t context = 0) override;
  int32_t WriteTo(VStreamVIT& stream) const override;

 private:
  std::unique_ptr<FrameExpression> fExpression;
};

// What the user typed: one name, or an expression. Null: nothing that can be caught.
std::unique_ptr<ACatchDesc> MakeCatchFromText(std::string_view text);
std::unique_ptr<ACatchDesc> MakeCatchOfKind(OSType kind);  // null: there is no such kind

// Code in these streams: its length and its bytes. What is damaged is an error.
int32_t WriteCode(VStreamVIT& stream, Handle tokens);
int32_t ReadCode(VStreamVIT& stream, OwnedHandle& tokens);

}  // namespace zv
