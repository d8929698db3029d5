/*
 * Lets the user change the settings of a break point in a modal dialog, and handles the menu and
 * the clicks in a margin that lead there. Everything goes by id, with 0 for a line without a break
 * point, and the point is looked up in the manager when it is needed. To edit where there is none,
 * one is made first through `add` and removed again if the dialog is given up. The dialog writes
 * to the point only on OK and then tells the manager once.
 */
#include "design/debugger/breaks/break_dialog.h"

#include <algorithm>

#include "design/debugger/breaks/break_manager.h"
#include "lang/interp/run/line_watch.h"
#include "platform/ui/ui_events.h"
#include "resources/design/debugger/menus.h"
#include "shell/dialog_class.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {
namespace {

constexpr char kLocation[] = "vLocation", kCondition[] = "vCondition", kSkipCount[] = "vSkipCount",
               kDisabled[] = "bDisabled", kPasses[] = "cBreakv5", kStays[] = "cBreakv6";

class BreakDialog final : public ADialZv {
 public:
  BreakDialog(int32_t id, bool onlyStored)
      : ADialZv("BreakPoint"), fId(id), fOnlyStored(onlyStored) {}

 protected:
  void InitObjects() override {
    ABreakDesc* point = BreakManager().FindBreakPoint(fId);
    if (!point) return;
    // Kept as shown, cut to 255 bytes, so that HandleHit can tell whether the user changed it. A
    // condition of 300 bytes shows 255 of them; if they come back the same, the full 300 stay.
    fShownCondition = point->GetConditionText().substr(0, 255);
    SetDialogTextVariable(Context(), kLocation, PStr<255>(point->GetTitle()));
    SetDialogTextVariable(Context(), kCondition, fShownCondition);
    SetDialogNumVariable(Context(), kSkipCount, point->SkipCount());
    SetDialogNumVariable(Context(), kDisabled, point->isDisabled);
    // Two buttons for one choice, always set opposite to each other; HandleHit reads only the
    // second.
    SetDialogNumVariable(Context(), kPasses, point->onlyIn != nullptr);
    SetDialogNumVariable(Context(), kStays, point->onlyIn == nullptr);
    // Where nothing is loaded there is nothing that it could pass with.
    if (fOnlyStored || (!point->onlyIn && LoadedCode(point->CodeId()).empty()))
      EnableVariable(kPasses, false);
  }

  // Nothing changes before OK.
  int32_t HandleHit(DialogHit& hit) override {
    const int32_t count = GetDialogNumVariable(Context(), kSkipCount);
    const int32_t most = ATraceDesc::kMostSkipped;
    // Runs at each hit, so a number out of range is corrected in the field while the dialog is
    // open: -3 becomes 0. `count` itself keeps the old value and is clamped once more when it is
    // stored.
    if (count < 0 || count > most)
      SetDialogNumVariable(Context(), kSkipCount, std::clamp(count, 0, most));
    if (!hit.ended || hit.cancelled) return 0;
    // Looked up anew, since no pointer is kept from InitObjects. If the point is gone, the answer
    // is 0, as for a cancelled dialog.
    ABreakDesc* point = BreakManager().FindBreakPoint(fId);
    if (!point) return 0;
    const std::string condition(GetDialogTextVariable(Context(), kCondition).View());
    if (condition != fShownCondition) point->SetConditionFromText(condition);
    point->isDisabled = GetDialogNumVariable(Context(), kDisabled) != 0;
    point->SetSkipCount(static_cast<int16_t>(std::clamp(count, 0, most)));
    SetPassing(*point, GetDialogNumVariable(Context(), kStays) == 0);
    BreakManager().NoteChange();
    return 1;
  }

 private:
  // One that passes goes with the code that runs now.
  static void SetPassing(ABreakDesc& point, bool passes) {
    // When the choice is unchanged, the point stays tied to the code it had, even if the method
    // has been loaded again since.
    if (passes == (point.onlyIn != nullptr)) return;
    const std::vector<const MethodCode*> loaded = LoadedCode(point.CodeId());
    // The last loaded code is taken, as in AddBreakPoint. With nothing loaded the point stays a
    // stored one.
    point.onlyIn = passes && !loaded.empty() ? loaded.back() : nullptr;
  }

  const int32_t fId;
  const bool fOnlyStored;
  std::string fShownCondition;
};

struct BreakMenuTarget final : CommandTarget {
  BreakMenuTarget(int32_t theId, bool isOnlyStored, const std::function<int32_t()>& theAdd)
      : id(theId), onlyStored(isOnlyStored), add(theAdd) {}

  std::optional<CommandState> GetCommandState(int32_t command) override {
    const ABreakDesc* point = BreakManager().FindBreakPoint(id);
    switch (command) {
      case kSetBreakPointCommand: return point ? std::nullopt : std::optional(CommandState{});
      // Offered with or without a break point, because DoCommand makes one when there is none.
      case kEditBreakPointCommand: return CommandState{};
      case kDisableBreakPointCommand:
        if (!point) return {};
        return CommandState{.mark = point->isDisabled ? CommandState::kMarked
                                                      : CommandState::kUnmarked};
      case kRemoveBreakPointCommand: return point ? std::optional(CommandState{}) : std::nullopt;
      case kRemoveAllBreakPointsCommand: return CommandState{!BreakManager().BreakPoints().empty()};
      default: return {};
    }
  }
  bool DoCommand(int32_t command) override {
    ABreakManager& breaks = BreakManager();
    switch (command) {
      case kSetBreakPointCommand: add(); return true;
      case kEditBreakPointCommand: {
        const bool isNew = id == 0;
        if (isNew) id = add();
        // Only a point made just now is taken back; one that was there before survives a cancelled
        // dialog. If `add` made none, the id is 0 and the removal finds nothing.
        if (!RunBreakpointDialog(id, onlyStored) && isNew) breaks.RemoveBreakPoint(id);
        return true;
      }
      case kDisableBreakPointCommand: breaks.ToggleBreakPoint(id); return true;
      case kRemoveBreakPointCommand: breaks.RemoveBreakPoint(id); return true;
      case kRemoveAllBreakPointsCommand: breaks.RemoveAllBreakPoints(); return true;
      default: return false;
    }
  }

  // Not const: editing on an empty line puts the new point's id here.
  int32_t id;
  const bool onlyStored;
  // Only a reference, so the target must not outlive the call of PopUpBreakMenu that it is made
  // in.
  const std::function<int32_t()>& add;
};

}  // namespace

bool RunBreakpointDialog(int32_t id, bool onlyStored) {
  // Without the point no dialog opens at all.
  return BreakManager().FindBreakPoint(id) && BreakDialog(id, onlyStored).DoModal() != 0;
}

void PopUpBreakMenu(int32_t id, bool onlyStored, const std::function<int32_t()>& add) {
  constexpr int16_t kMenu = 857;
  const OwnedMenu menu = LoadCommandMenu(kMenu);
  if (!menu) return;
  Point mouse;
  GetGlobalMouse(&mouse);
  BreakMenuTarget target(id, onlyStored, add);
  PopUpCommandMenu(menu.get(), mouse, target);
}

void ClickBreakMark(const VClic& click, int32_t id, bool onlyStored,
                    const std::function<int32_t()>& add) {
  // The order decides: the other button wins over any key, and Option together with Shift counts
  // as a plain click. A plain click with id 7 removes that point, and with id 0 it calls `add`.
  if (click.IsSecondary()) {
    PopUpBreakMenu(id, onlyStored, add);
  } else if (click.HasOptionKey() && !click.HasShiftKey()) {
    const bool isNew = id == 0;
    if (isNew) id = add();
    if (id != 0 && !RunBreakpointDialog(id, onlyStored) && isNew)
      BreakManager().RemoveBreakPoint(id);
  } else if (id != 0) {
    BreakManager().RemoveBreakPoint(id);
  } else {
    add();
  }
}

}  // namespace zv
