/*
 * Serves each call of the plug-in, which is an event of an area, a request about publications, or
 * a command of the language. ChartPluginMain counts nested calls and puts the current area back
 * after inner ones; Serve sorts by selector. Areas are passed on by reference number and looked up
 * again after anything that can run a method, as that may close them. A command's error goes into
 * gError, where kErrorCommand reads it later, and then to the error method.
 */
#include "chart/editor/chart_plugin.h"

#include <algorithm>
#include <vector>

#include "chart/editor/chart_area.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/chart_methods.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/designed_page.h"
#include "chart/editor/files/publication_pictures.h"
#include "chart/editor/page_preferences.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "plugins/built_in_plugins.h"
#include "resources/charts/pages.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"
#include "toolbox/screen/alerts.h"
#include "zvplugin.h"

namespace zv {
namespace {

enum Selector : int32_t { kAreaEvent = 1, kFirstCommand = 2, kErrorCommand = 13 };
constexpr int32_t kDefaultArea = -1;

// FindChartCommand answers pointers into this list, so they last only until more commands are
// registered.
std::vector<ChartCommand> gCommands;  // by their numbers
PerProcess<int16_t> gError;           // of the command before
PerProcess<int32_t> gCalls;           // that are being served, one within the other

// --- Areas ---

WindowRef WindowOfPort() {
  CGrafPtr port = nullptr;
  GetPort(&port);
  return port ? GetWindowFromPort(port) : nullptr;
}

// Too small for a page. Where menus and tools leave no room for one, whatever the preferences say.
bool IsButton(const Rect& rect) {
  constexpr int16_t kLeastWidth = 300, kLeastHeight = 150, kNoWidth = 110, kNoHeight = 90;
  const int width = rect.right - rect.left, height = rect.bottom - rect.top;
  const bool isSmall = width < kLeastWidth || height < kLeastHeight,
             hasNoRoom = width < kNoWidth || height < kNoHeight;
  return hasNoRoom || (isSmall && GetPagePreferences().smallAreasAreButtons);
}

// A window is told by `when` being UINT32_MAX; for an area in a form the same field holds the
// number of its table. A form's area without a name isn't opened, and the reference then becomes
// 0.
ChartArea* OpenArea(const ZvAreaBlock& block, const AreaPlace& place) {
  constexpr uint32_t kIsWindow = UINT32_MAX;
  const ZvEvent& event = *block.event;
  const PStr<255> name{PView(block.name)};
  const bool isWindow = event.when == kIsWindow, isPlain = event.message == kPlainArea,
             isInRows = event.modifiers == kAreaInRows;
  if (!isWindow && name.IsEmpty()) return nullptr;
  const ChartArea* owner = isWindow ? GetOwnerOfNewWindow() : nullptr;
  // The order of the cases matters: without a window the area is printed, whatever else holds, and
  // only an area of a form that is neither plain nor in rows can become a button.
  const ChartArea::Start start{.kind = !place.window ? ChartAreaKind::kPrinted
                                       : isInRows    ? ChartAreaKind::kInRows
                                       : !isWindow && !isPlain && IsButton(place.rect)
                                           ? ChartAreaKind::kButton
                                           : ChartAreaKind::kLive,
                               .isWindow = isWindow,
                               .isPlain = isPlain,
                               .name = name,
                               .table = isWindow ? int16_t{0} : static_cast<int16_t>(event.when),
                               .owner = owner ? owner->GetReference() : 0};
  // With an owner both areas work on one document, so a change in the large window is one in the
  // form's page too. The pointer isn't kept here; later events find the area by its reference.
  auto* area = new ChartArea(place, start, owner ? owner->ShareDocument() : ChartDocument::Make());
  area->BeginAs(ChartArea::GetDefault());
  return area;
}

void ServeArea(ZvAreaBlock& block) {
  const ZvRect& rect = *block.rect;
  const AreaPlace place{WindowOfPort(), {rect.top, rect.left, rect.bottom, rect.right}};
  ZvEvent& event = *block.event;
  if (event.what == kZvDesignDraw) return DrawDesignedPage(block);
  if (event.what == kZvAreaInitialise) {
    const ChartArea* made = OpenArea(block, place);
    *block.reference = made ? made->GetReference() : 0;
  }
  ChartArea* area = ChartArea::Find(*block.reference);
  if (!area) return;
  // The reference and a share of the page are taken before the event is handled, since handling
  // may delete the area. Afterwards `area` is looked up anew, and the page can still note events.
  const int32_t reference = area->GetReference();
  const std::shared_ptr<ChartDocument> page = area->ShareDocument();
  page->TakeEvent();
  const bool begins = event.what == kZvAreaInitialise, ends = event.what == kZvAreaEnd;
  event = area->HandlePageEvent(place, event);
  area = ChartArea::Find(reference);
  if (ends && !area) *block.reference = 0;
  // Noted after the handling, so that it is the event that TellEventMethod finds in the next line.
  if (begins) page->NoteEvent(ChartEvent::kCreated);
  if (area && TellEventMethod(*area)) event.message = kZvRunMethod;
}

// --- Commands ---

// Of the process's last command, with its text.
void TellError(void** parameters, void* result) {
  // This goes round RunCommand and leaves gError alone, so asking twice gives the same number
  // twice.
  ChartCall call(kErrorCommand, parameters, result, nullptr);
  call.PutText(1, TextOfChartError(*gError).View());
  call.Answer(*gError);
}

// Finds the area, readies the answers, runs the command and answers its error. An area whose old
// charts can't be updated counts as none, so the command ends with kNoSuchArea before it has run.
int16_t RunCommand(const ChartCommand& command, void** parameters, void* result) {
  ChartArea* area = nullptr;
  if (command.worksOnArea) {
    // Read straight from the cell, because ChartCall needs the area when it is made.
    const int32_t reference = *static_cast<int32_t*>(parameters[0]);
    area = reference == kDefaultArea ? &ChartArea::GetDefault() : ChartArea::Find(reference);
  }
  if (area && !area->UpdateOldCharts()) area = nullptr;
  ChartCall call(command.number, parameters, result, area);
  // Put in before the check for the area, so that a command without one also leaves kNoAnswer
  // behind. The answers in parameters are cleared only when the command will run.
  call.Answer(kNoAnswer);
  if (command.worksOnArea) ChartArea::SetCurrent(area);
  if (command.worksOnArea && !area) return kNoSuchArea;
  if (command.firstAnswer > 0) call.ClearAnswers(command.firstAnswer);
  if (area) area->GetDocument().GetSteps().EndSeries();
  const int16_t error = command.run(call);
  // Looked up through the call, as the command may have closed the area that `area` points to.
  if (ChartArea* open = command.worksOnArea ? call.FindArea() : nullptr) open->LeaveTakenText();
  return error;
}

void EndSession() {
  // Emptied first, so that no method is told of anything while the hidden areas are closed.
  gChartMethods = {};
  if (ChartArea::CloseHidden()) StandardAlertMessage(GetIndexedString(kPageLeftOpenText));
}

void Serve(int32_t selector, void* params, void* result) {
  if (selector == kAreaEvent) return ServeArea(*static_cast<ZvAreaBlock*>(params));
  if (selector == kZvEnd) EndSession();
  if (IsPublicationRequest(selector))
    return AnswerPublicationRequest(selector, params, *static_cast<int32_t*>(result));
  // A command's number has 16 bits; larger selectors would be cut to the number of some other
  // command.
  if (selector < kFirstCommand || selector > INT16_MAX) return;
  const auto parameters = static_cast<void**>(params);
  if (selector == kErrorCommand) return TellError(parameters, result);
  const ChartCommand* command = FindChartCommand(static_cast<int16_t>(selector));
  // An unknown command does nothing and counts as a success, which also clears the error of the
  // command before.
  const int16_t error = command ? RunCommand(*command, parameters, result) : int16_t{0};
  *gError = error;
  // gError is set by now, so the method can ask for the error by kErrorCommand. Other commands
  // that it runs put their own results there.
  if (error != 0) TellErrorMethod(error);
}

}  // namespace

void RegisterChartCommands(std::span<const ChartCommand> commands) {
  gCommands.insert(gCommands.end(), commands.begin(), commands.end());
  // FindChartCommand searches by halves and relies on this order.
  std::ranges::sort(gCommands, {}, &ChartCommand::number);
}

const ChartCommand* FindChartCommand(int16_t number) {
  const auto found = std::ranges::lower_bound(gCommands, number, {}, &ChartCommand::number);
  return found != gCommands.end() && found->number == number ? &*found : nullptr;
}

// A method that runs within an event or a command may work on other pages: what it was called from
// goes on with its own.
void ChartPluginMain(int32_t selector, void* params, intptr_t*, void* result) {
  const ChartArea* before = ChartArea::GetCurrent();
  // Kept as a number, since the area may be closed during the call; Find then gives null and no
  // area is current.
  const int32_t outer = before ? before->GetReference() : 0;
  // Only inner calls put the area back. The outermost one leaves current what its command has
  // chosen.
  const bool isInner = (*gCalls)++ > 0;
  Serve(selector, params, result);
  --*gCalls;
  if (isInner) ChartArea::SetCurrent(ChartArea::Find(outer));
}

}  // namespace zv
