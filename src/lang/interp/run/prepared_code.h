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

 protected:
  explicit PreparedCode(CodeTree::Locals locals) : fTree(locals) {}
  CodeTree fTree;

 private:
  friend class BorrowedFrame;
  MethodFrame* TakeFrame() {
    if (!fSpareFrames) [[unlikely]]
      return new MethodFrame(fTree.Layout());
    --fSpareCount;
    return std::exchange(fSpareFrames, fSpareFrames->nextSpare);
  }
  void GiveBack(MethodFrame* frame) {
    constexpr int32_t kMostKept = 64;  // of methods that call themselves
    if (fSpareCount >= kMostKept) [[unlikely]]
      return delete frame;
    ++fSpareCount;
    frame->Empty();
    frame->nextSpare = std::exchange(fSpareFrames, frame);
  }

  MethodFrame* fSpareFrames = nullptr;  // owned; each leads to the next one
  int32_t fSpareCount = 0;
};

// For one run. The code outlives it.
class BorrowedFrame {
 public:
  explicit BorrowedFrame(PreparedCode& code) : fCode(code), fFrame(code.TakeFrame()) {}
  ~BorrowedFrame() { fCode.GiveBack(fFrame); }
  BorrowedFrame(const BorrowedFrame&) = delete;
  BorrowedFrame& operator=(const BorrowedFrame&) = delete;

  MethodFrame& operator*() const { return *fFrame; }
  MethodFrame* operator->() const { return fFrame; }

 private:
  PreparedCode& fCode;
  MethodFrame* const fFrame;
};

class PreparedMethod : public PreparedCode {
 public:
  explicit PreparedMethod(const MethodCode& code);

  int16_t CodeId() const { return fCodeId; }
  const Instruction* FirstLine() const { return fFirstLine; }

 private:
  const int16_t fCodeId;
  const Instruction* const fFirstLine;
};

// At its first run.
inline PreparedMethod& PreparedCodeOf(MethodCode& code) {
  if (!code.prepared) [[unlikely]]
    code.prepared = std::make_shared<PreparedMethod>(code);
  return *code.prepared;
}

// To their end, in a frame that has begun. The caller has pushed the method's descriptor.
void RunMethodLines(const PreparedMethod& method, MethodFrame& frame);

}  // namespace zv
