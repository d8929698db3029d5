#include "design/debugger/call_chain.h"

#include "lang/interp/run/line_watch.h"
#include "resources/design/debugger/debugger.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kMethodIcon = 880;

}  // namespace

std::vector<CalledMethod> GetCallChain() {
  std::vector<CalledMethod> chain;
  TaskUser* const user = CurrentTaskUser();
  AStack* const stack = user ? user->callStack.get() : nullptr;
  for (int32_t i = stack ? stack->GetCount() - 1 : -1; i >= 0; --i) {
    const StackEntry* entry = stack->GetEntry(i);
    auto* frame = const_cast<MethodFrame*>(static_cast<const MethodFrame*>(entry->context));
    if (frame && frame->code) chain.push_back({frame, entry->descriptor.get()});
  }
  return chain;
}

AStackView::AStackView(VView* parent, Host host)
    : ATreeListView(parent, TextOf(kCallsColumnText), {}), fHost(std::move(host)) {}

void AStackView::Rebuild(const MethodFrame* shown) {
  constexpr size_t kMostShown = 1000;  // of methods that call themselves
  fChain = GetCallChain();
  if (fChain.size() > kMostShown) fChain.resize(kMostShown);
  Items().Clear();
  int32_t selected = -1;
  for (size_t i = 0; i < fChain.size(); ++i) {
    const CalledMethod& method = fChain[i];
    const int32_t line = LineOfFrame(*method.frame);
    Items().InsertItem(-1, {.name = std::string(method.code->GetName().View()) +
                                    TextOf(kBeforeLineNumberText) + std::to_string(line),
                            .icon = kMethodIcon,
                            .canOpen = method.frame->statement.parameters.size() > 0,
                            .id = static_cast<int32_t>(i)});
    if (method.frame == shown) selected = static_cast<int32_t>(i);
  }
  ItemsChanged();
  SelectRow(selected);
}

AWatch* AStackView::ParameterAt(int32_t row) {
  return Items().Has(row) ? static_cast<AWatch*>(Items().At(row).data.get()) : nullptr;
}

WatchPlace AStackView::PlaceOf(int32_t row) {
  return {.frame = fChain[size_t(Items().At(row).id)].frame};
}

std::vector<TreeItem> AStackView::GetChildren(int32_t row) {
  std::vector<TreeItem> rows;
  const WatchPlace place = PlaceOf(row);
  for (const std::shared_ptr<AWatch>& watch : NewCategory(kParameters)->GetElements(place))
    rows.push_back({.name = watch->GetName(place) + " = " + watch->GetValueText(place).text,
                    .id = Items().At(row).id,
                    .data = watch});
  return rows;
}

void AStackView::RowSelected(int32_t row) {
  if (Items().Has(row)) fHost.show(*PlaceOf(row).frame);
}

void AStackView::OpenRow(int32_t row) {
  if (ParameterAt(row))
    fHost.watch(std::static_pointer_cast<AWatch>(Items().At(row).data));
  else
    RowSelected(row);
}

bool AStackView::MayEdit(int32_t row, Column) {
  AWatch* parameter = ParameterAt(row);
  return parameter && Items().At(row).id == 0 && parameter->CanEditValue(PlaceOf(row));
}

std::string AStackView::GetEditedText(int32_t row, Column) {
  return ParameterAt(row)->GetEditedText(PlaceOf(row));
}

bool AStackView::TakeEdit(int32_t row, Column, const std::string& text) {
  if (!ParameterAt(row)->SetValueFromText(text, PlaceOf(row))) return false;
  const int32_t method = Items().GetParent(row);
  Items().SetChildren(method, GetChildren(method));
  ItemsChanged();
  fHost.changed();
  return true;
}

std::string AStackView::GetRowText(int32_t row) {
  const AWatch* parameter = ParameterAt(row);
  return parameter ? parameter->GetCode() : Items().At(row).name;
}

}  // namespace zv
