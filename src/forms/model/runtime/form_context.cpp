/*
 * Loads a stored form, makes its running objects, and works out which page and which part of it
 * show. LoadForm, LoadDialogForm and ReloadForm share BuildObjects and ShowFirstPage. A reload
 * asked for during an event is only noted in fReloadPending, and the last FormEventScope to end
 * carries it out. A subform reaches the host of the entry and its place in the window through its
 * owner, which it holds by plain pointer, so the owner must outlive it.
 */
#include "forms/model/runtime/form_context.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "forms/model/runtime/user_form_loader.h"
#include "lang/interp/run/method_call.h"
#include "lang/tokens/text_references.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

Counted<VDBTableContext> RecordsOf(TableDefinition table) {
  return table ? VDBTableContext::Make(table) : Counted<VDBTableContext>();
}

}  // namespace

// Members are initialised in the order of their declaration: fTable must stay declared before
// fTableContext, which is made from it.
VFormContext::VFormContext(TableDefinition table, bool isListForm)
    : fTable(table ? table : zv::GetTable(1)),
      fTableContext(RecordsOf(fTable)),
      fProcess(CurrentTaskUser()),
      fIsListForm(isListForm) {}

VFormContext::VFormContext(VFormContext& owner, TableDefinition table)
    : fOwner(&owner),
      fTable(table),
      fTableContext(RecordsOf(table)),
      fProcess(CurrentTaskUser()),
      fIsListForm(true) {}

VFormContext::~VFormContext() {
  fScroller = {};
  // Left to themselves, members go in reverse order of declaration, which would take the window
  // before the form.
  fForm.reset();  // its objects may still ask for the rest
}

VFormContext& VFormContext::GetTopContext() {
  VFormContext* context = this;
  while (context->fOwner) context = context->fOwner;
  return *context;
}

EntryHost* VFormContext::GetInputContext() { return fOwner ? fOwner->GetInputContext() : nullptr; }

bool VFormContext::LoadForm(const FormReference& form, bool loadMethods) {
  const int16_t position = FormReferenceIndex(form);
  // A context keeps the form that it has, and a second call only shows it. Position 0 without a
  // form answers false.
  if (fForm || position == 0) return ShowFirstPage();

  fEntry = form.table.Form(position);
  fFormName = fEntry.name;
  fFormId = fEntry.id;
  fFormMethodId = fEntry.methodId;
  fTableNumber = fTable->number;
  fSource = FormSource::kStructure;
  if (loadMethods) {
    LoadedMethod ofTable = LoadMethodCode(fTable->methodId), ofForm = LoadMethodCode(fFormMethodId);
    if (IsUnreadable(ofTable) || IsUnreadable(ofForm)) return false;  // it may lock or check fields
    fTableMethod = std::move(ofTable.code);
    fFormMethod = std::move(ofForm.code);
  }
  BuildObjects(LoadUserForm(fFormId, form.name).form);
  // The braces follow the declaration of ListMarkers, where the footer comes first.
  if (fIsListForm)
    fMarkers = {fEntry.footerEnd, fEntry.headerEnd, fEntry.detailEnd, fEntry.breakEnd};
  return ShowFirstPage();
}

bool VFormContext::LoadDialogForm(int16_t formId, int16_t methodId, OSErr& error) {
  error = 0;
  if (!fForm) {
    fFormId = formId;
    fTableNumber = 0;
    fSource = FormSource::kProgram;
    LoadedForm loaded = LoadFormDefinition(formId, fSource);
    error = loaded.error;
    BuildObjects(std::move(loaded.form));
    fFormMethod = LoadMethodCode(methodId).code;
    // The number is kept only if its code was loaded.
    fFormMethodId = fFormMethod ? methodId : int16_t{0};
  }
  return ShowFirstPage();
}

bool VFormContext::ReloadForm() {
  if (IsInEvent()) return fReloadPending = true;
  fReloadPending = false;
  // The host may hold the object with the focus, so it must let go before BuildObjects deletes the
  // old form.
  if (EntryHost* host = GetInputContext()) host->ForgetObjects();
  const bool isUserForm = fForm && fSource == FormSource::kStructure;
  BuildObjects(isUserForm ? LoadUserForm(fFormId, PStr<31>(fForm->name)).form
                          : LoadFormDefinition(fFormId, fSource).form);
  return ShowFirstPage();
}

void VFormContext::BuildObjects(std::unique_ptr<FormPageTable> form) {
  fForm = std::move(form);
  if (!fForm) return;
  // Part 0 comes on top of the counted pages: a form of two pages has parts 0 to 2.
  for (int32_t part = 0; part <= fForm->PageCount(); ++part) {
    for (const auto& record : fForm->parts[part])
      record->running = MakeFormObject(*this, *record, part);
  }
}

bool VFormContext::ShowFirstPage() {
  if (!fForm) return false;
  // A reload keeps the page if it still exists; page 3 of a form that now has two becomes page 1.
  if (fPage == 0 || fPage > fForm->PageCount()) fPage = 1;
  NormaliseMarkers(fMarkers);
  return !CurrentChain().IsEmpty();
}

// Forces the ends of the bands into their order.
void VFormContext::NormaliseMarkers(ListMarkers& markers) const {
  // Each end is raised to the one before it: header 50, detail 20, break 0 and footer 0 become 50,
  // 51, 51 and 51.
  markers.header = std::max<int16_t>(markers.header, 0);
  if (markers.detail < markers.header) markers.detail = ClampToWord(markers.header + 1);
  markers.breakEnd = std::max(markers.breakEnd, markers.detail);
  markers.footer = std::max(markers.footer, markers.breakEnd);
}

PStr<255> VFormContext::GetWindowTitle() const {
  constexpr int32_t kLongest = 255;
  PStr<255> title = fForm ? PStr<255>(fForm->windowTitle) : PStr<255>();
  RecordBuffer* record = fTableContext ? fTableContext->GetRecordBuffer() : nullptr;
  SubstituteInPString(title, kLongest, fTable, record, ListReferences::kResolved);
  return title;
}

bool VFormContext::GetFormProperties(FormRecord& properties) const {
  properties = {};
  if (!fTable || fFormId == 0 || fSource == FormSource::kProgram) return false;
  for (int16_t position = fTable.FormCount(); position > 0; --position) {
    const FormRecord& entry = fTable.Form(position);
    if (entry.id != fFormId) continue;
    properties = entry;
    return true;
  }
  return false;
}

void VFormContext::SetCurrentPage(int32_t page) {
  // Without a form any page is taken; ShowFirstPage corrects one that is too large after loading.
  if (!fForm || (page >= 0 && page <= fForm->PageCount())) fPage = page;
}

bool VFormContext::ForEachObject(const std::function<bool(VFormObject&)>& visit) {
  for (size_t part = 0; fForm && part < fForm->parts.size(); ++part) {
    // The visitor may reload or drop the form, so the form and the sizes are looked up again at
    // each step; iterators could dangle.
    for (size_t n = 0; fForm && n < fForm->parts[part].size(); ++n) {
      VFormObject* object = ObjectOf(fForm->parts[part][n].get());
      if (object && visit(*object)) return true;
    }
  }
  return false;
}

bool VFormContext::IsDirectionReversed() {
  if (GetDialogContext() && !gSettings.dialogsRunRightToLeft) return false;
  return gSettings.formsRunRightToLeft && fForm && !fForm->keepsDirection;
}

void VFormContext::SetWindow(std::unique_ptr<VFormWindow> window) {
  fWindow = std::move(window);
  if (fWindow) fWindow->SetContext(this);
}

Rect VFormContext::GetVisibleRect(bool intersectOwner) const {
  if (!fOwner) {
    return {fVisibleTop, fVisibleLeft, ClampToWord(fVisibleTop + fVisibleHeight),
            ClampToWord(fVisibleLeft + fVisibleWidth)};
  }
  const VFormObject* subform = GetSubformObject();
  if (!subform) return {};
  const Rect& area = subform->GetStoredRect();
  // The size is the subform's own, but its place comes from the object, in the owner's form
  // coordinates.
  const Rect inOwner{area.top, area.left, ClampToWord(area.top + fVisibleHeight),
                     ClampToWord(area.left + fVisibleWidth)};
  Rect visible = fOwner->FormToWindowRect(inOwner);
  if (intersectOwner) {
    const Rect around = fOwner->GetVisibleRect(true);
    if (!SectRect(&visible, &around, &visible)) visible = {};
  }
  return visible;
}

void VFormContext::SetVisiblePlace(int16_t left, int16_t top) {
  fVisibleLeft = left;
  fVisibleTop = top;
}

void VFormContext::SetVisibleWidth(int16_t width) { fVisibleWidth = width; }

void VFormContext::SetVisibleHeight(int16_t height) { fVisibleHeight = height; }

Rect VFormContext::FormToWindowRect(const Rect& inForm, int32_t) const {
  const Rect visible = GetVisibleRect(false);
  // The visible part is taken uncut, as cutting it at the owner's edge would shift its origin.
  // With its left edge at 100 and a scroll of 30, 50 in the form lands at 120.
  const int32_t dh = visible.left - fScrollH, dv = visible.top - fScrollV;
  return {ClampToWord(inForm.top + dv), ClampToWord(inForm.left + dh),
          ClampToWord(inForm.bottom + dv), ClampToWord(inForm.right + dh)};
}

FormEventScope::~FormEventScope() {
  // The count falls first, since ReloadForm would otherwise just postpone itself again. Of nested
  // scopes only the outermost reaches 0 and reloads.
  if (--fContext.fEventNesting == 0 && fContext.fReloadPending) fContext.ReloadForm();
}

}  // namespace zv
