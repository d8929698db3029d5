// The methods that a stopped process is in, the running one first, each with its parameters.
#pragma once

#include <functional>

#include "design/debugger/aview/tree_list_view.h"
#include "design/debugger/watches/watch.h"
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
  struct Host {
    std::function<void(MethodFrame& frame)> show;
    std::function<void(const std::shared_ptr<AWatch>&)> watch;  // a parameter
    std::function<void()> changed;                              // a parameter has another value
  };
  AStackView(VView* parent, Host host);

  void Rebuild(const MethodFrame* shown);

 protected:
  std::vector<TreeItem> GetChildren(int32_t row) override;
  void RowSelected(int32_t row) override;
  void OpenRow(int32_t row) override;
  // Parameters of the running method take other values.
  bool MayEdit(int32_t row, Column column) override;
  std::string GetEditedText(int32_t row, Column column) override;
  bool TakeEdit(int32_t row, Column column, const std::string& text) override;
  std::string GetRowText(int32_t row) override;

 private:
  AWatch* ParameterAt(int32_t row);  // null: it is a method
  WatchPlace PlaceOf(int32_t row);

  const Host fHost;
  std::vector<CalledMethod> fChain;
};

}  // namespace zv
