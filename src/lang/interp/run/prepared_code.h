// Code that is ready to run, and the frames that its runs use one after the other.
#pragma once

#include <memory>
#include <vector>

#include "lang/interp/run/code_tree.h"

namespace zv {

class PreparedCode {
 public:
  ~PreparedCode() {
    while (fSpareFrames) delete std::exchange(fSpareFrames, fSpareFrames->nextSpare);
  }
  PreparedCode(const PreparedCode&) = delete;
  PreparedCode& operator=(const PreparedCode&) = delete;

  bool IsRunning() const { return fFrameCount > fSpareCount; }

  // Each run has a frame, and gives it back empty. It stays as it is until the next run.
  MethodFrame* TakeFrame() {
    if (!fSpareFrames) [[unlikely]]
      return MakeFrame();
    --fSpareCount;
    return std::exchange(fSpareFrames, fSpareFrames->nextSpare);
  }
  void GiveBack(MethodFrame* frame) {
    constexpr int32_t kMostKept = 64;  // of methods that call themselves
    if (fSpareCount >= kMostKept) [[unlikely]]
      DropFrame();
    ++fSpareCount;
    frame->nextSpare = std::exchange(fSpareFrames, frame);
  }

 protected:
  explicit PreparedCode(CodeTree::Locals locals, const MethodCode* code = nullptr)
      : fTree(locals, code) {}
  CodeTree fTree;

 private:
  MethodFrame* MakeFrame();
  void DropFrame();

  MethodFrame* fSpareFrames = nullptr;  // owned; each leads to the next one
  int32_t fSpareCount = 0, fFrameCount = 0;
};

// For one run. The code outlives it.
class BorrowedFrame {
 public:
  explicit BorrowedFrame(PreparedCode& code) : fCode(code), fFrame(code.TakeFrame()) {}
  ~BorrowedFrame() {
    fFrame->Empty();
    fCode.GiveBack(fFrame);
  }
  BorrowedFrame(const BorrowedFrame&) = delete;
  BorrowedFrame& operator=(const BorrowedFrame&) = delete;

  MethodFrame& operator*() const { return *fFrame; }
  MethodFrame* operator->() const { return fFrame; }

 private:
  PreparedCode& fCode;
  MethodFrame* const fFrame;
};

class LineOrder;

class PreparedMethod : public PreparedCode {
 public:
  explicit PreparedMethod(const MethodCode& code);
  ~PreparedMethod();

  void LinkLines();
  int16_t CodeId() const { return fTree.Layout().codeId; }
  const MethodCode& Code() const { return *fTree.Layout().code; }
  const Instruction* FirstLine() const { return fFirstLine; }

 private:
  const std::unique_ptr<LineOrder> fLines;
  const Instruction* fFirstLine = nullptr;
};

// At its first run.
inline PreparedMethod& PreparedCodeOf(MethodCode& code) {
  if (!code.prepared) [[unlikely]]
    code.prepared = std::make_shared<PreparedMethod>(code);
  return *code.prepared;
}

void RunFromPause(MethodFrame& frame);  // to the end of the method

// To their end, in a frame that has begun. The caller has pushed the method's descriptor.
inline void RunMethodLines(const PreparedMethod& method, MethodFrame& frame) {
  TaskUser& user = frame.User();
  VZvVariables* const localsBefore = std::exchange(user.localVariables, &frame.locals);
  const bool mustLook = --gRoundsUntilYield <= 0 || frame.HasError();
  if (mustLook) [[unlikely]] {
    frame.pausedAt = method.FirstLine();
  } else {
    frame.statement.line = method.FirstLine()->line;
    RunFrom(*method.FirstLine(), frame);
  }
  if (frame.pausedAt) [[unlikely]]
    RunFromPause(frame);
  user.localVariables = localsBefore;
}

}  // namespace zv
