// Code that is ready to run, and the frames that its runs use one after the other.
#pragma once

#include <memory>
#include <vector>

#include "lang/interp/run/code_tree.h"

namespace zv {

class PreparedCode {
 protected:
  explicit PreparedCode(CodeTree::Locals locals) : fTree(locals) {}
  CodeTree fTree;

 private:
  friend class BorrowedFrame;
  std::vector<std::unique_ptr<MethodFrame>> fSpareFrames;
};

// For one run. The code outlives it.
class BorrowedFrame {
 public:
  explicit BorrowedFrame(PreparedCode& code) : fSpare(code.fSpareFrames) {
    if (fSpare.empty()) [[unlikely]]
      fSpare.push_back(std::make_unique<MethodFrame>(code.fTree.Layout()));
    fFrame = std::move(fSpare.back());
    fSpare.pop_back();
  }
  ~BorrowedFrame() {
    constexpr size_t kMostKept = 64;  // of methods that call themselves
    if (fSpare.size() >= kMostKept) return;
    fFrame->Empty();
    fSpare.push_back(std::move(fFrame));
  }
  BorrowedFrame(const BorrowedFrame&) = delete;
  BorrowedFrame& operator=(const BorrowedFrame&) = delete;

  MethodFrame& operator*() const { return *fFrame; }
  MethodFrame* operator->() const { return fFrame.get(); }

 private:
  std::vector<std::unique_ptr<MethodFrame>>& fSpare;
  std::unique_ptr<MethodFrame> fFrame;
};

class PreparedMethod : public PreparedCode {
 public:
  explicit PreparedMethod(const MethodCode& code);

  int16_t CodeId() const { return fCodeId; }
  const CodeLine* FirstLine() const { return fFirstLine; }  // null: it does nothing

 private:
  const int16_t fCodeId;
  const CodeLine* const fFirstLine;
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
