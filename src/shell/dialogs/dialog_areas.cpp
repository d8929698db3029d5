/*
 * Connects the areas of a dialog's form to the code that runs them. An area's events go to the
 * server registered for its name, or else to a ViewServer, which makes a view at the initialise
 * event, hands events on to it and destroys it after the end event. Either kind runs with the
 * variables of the process. Views are also listed in the context, so that EndDialogAreas can end
 * those still alive.
 */
#include <algorithm>
#include <memory>

#include "platform/ui/ui_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {
namespace {

// Hands the events of an area to the view that the dialog makes for it, and ends with that.
class ViewServer {
 public:
  ViewServer(DialogContext& dialog, PView area) : fDialog(dialog.reference), fArea(area) {}

  ZvEvent Serve(const AreaPlace& place, ZvEvent event) {
    if (event.what == kZvAreaInitialise) Begin(place);
    const FrameRef view = fView;
    if (!view) {  // it has gone with one of its own commands, and its keys are the form's
      const bool isKey = event.what == kZvAreaKeyDown || event.what == kZvAreaAutoKey;
      event.message = isKey ? kZvNotDone : 0;
      return event;
    }
    event = static_cast<VPlugIn*>(view.get())->HandleAreaEvent(place, event);
    // The reference turns empty when its frame is destroyed, so this second test catches a view
    // that closed itself while it handled the event.
    if (!view) Leave(place);
    if (event.what == kZvAreaEnd && event.message != kZvStaysOpen) DestroyFrame(view.get());
    if (VDialZv* dialog = VDialZv::FindByContext(fDialog)) dialog->EndUpdate();
    return event;
  }

 private:
  // The context's own newArea goes first, and the VDialZv is asked only without it. When neither
  // gives a view, fView stays empty and Serve answers in its place.
  void Begin(const AreaPlace& place) {
    DialogContext* dialog = FindDialogContext(fDialog);
    VStr<31> name;
    name.FromPString(fArea);
    VPlugIn* view = nullptr;
    if (dialog && dialog->newArea) {
      view = dialog->newArea(fArea, place);
    } else if (VDialZv* owner = VDialZv::FindByContext(fDialog)) {
      view = owner->NewAreaObject(name, place);
    }
    fView = view;
    if (!view) return;
    view->SetName(name);
    if (dialog) dialog->areaViews.push_back(fView);
  }

  // Nothing is left there where the user could go.
  void Leave(const AreaPlace& place) {
    if (IsValidWindowPtr(place.window)) InvalWindowRect(place.window, &place.rect);
    if (DialogContext* dialog = FindDialogContext(fDialog))
      EnableDialogVariableObjects(*dialog, fArea, false);
  }

  // A number and not a pointer: the server can outlive the dialog, so each use looks the dialog up
  // again and copes with finding none.
  const int32_t fDialog;
  const PStr<31> fArea;
  FrameRef fView;
};

}  // namespace

void ServeDialogArea(DialogContext& dialog, PView area, AreaServer server) {
  dialog.areaServers.emplace_back(area, std::move(server));
}

AreaServer FindDialogAreaServer(DialogContext& dialog, PView area) {
  const auto named = std::ranges::find_if(
      dialog.areaServers, [=](const auto& known) { return DialogNameEquals(known.first, area); });
  AreaServer serve;
  if (named != dialog.areaServers.end()) {
    serve = named->second;
  } else {
    // Shared, so that copies of the lambda still lead to the same view.
    const auto view = std::make_shared<ViewServer>(dialog, area);
    serve = [view](const AreaPlace& place, ZvEvent event) { return view->Serve(place, event); };
  }
  return [serve = std::move(serve)](const AreaPlace& place, ZvEvent event) {
    const StProcessVariables database;  // areas show and run what it has
    return serve(place, event);
  };
}

void EndDialogAreas(DialogContext& dialog) {
  // The list is emptied before the first view is told, so a handler that gets back here finds
  // nothing to end twice.
  for (const FrameRef& view : std::exchange(dialog.areaViews, {})) {
    if (!view) continue;
    static_cast<VPlugIn*>(view.get())
        ->HandleAreaEvent({GetDialogWindow(dialog), {}},
                          {.what = kZvAreaEnd, .message = kZvClosedByProgram});
    DestroyFrame(view.get());
  }
}

}  // namespace zv
