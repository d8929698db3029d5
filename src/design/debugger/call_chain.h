// The methods that a stopped process is in, the running one first, each with its parameters.
#pragma once

#include <functional>

#include "design/debugger/aview/tree_list_view.h"
#include "lang/interp/run/method_frame.h"

namespace zv {

// One that has lines to be looked at. Good while the process stands still.
struct CalledMethod {
  MethodFrame* frame = nullptr;
  ACodeDesc* code = nullptr;
};
std::vector<CalledMethod> GetCallChain();  // of the running process

class AStackView final : public ATreeListView {
 public:
  using Show = std::function<void(MethodFrame& frame)>;
  AStackView(VView* parent, Show show);

  void Rebuild(const MethodFrame* shown);

 protected:
  std::vector<TreeItem> GetChildren(int32_t row) override;
  void OpenRow(int32_t row) override;
  void RowSelected(int32_t row) override { OpenRow(row); }

 private:
  const Show fShow;
  std::vector<CalledMethod> fChain;
};

}  // namespace zv
