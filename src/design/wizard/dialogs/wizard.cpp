/*
 * Runs the dialog that shapes a new form, from its first fields to the accepted result. A hit, an
 * event or a toolbox command goes to the page in front, which writes into the shared recipe
 * fSample; the page of fields is left to the base class. Follow then compares the recipe with
 * fShown, the state last shown, and on a difference updates the pages and the preview. At the end
 * Accept asks the pages for faults before it hands the recipe to the accepting dialog.
 */
#include "design/wizard/dialogs/wizard.h"

#include <algorithm>

#include "design/wizard/dialogs/accept_form.h"
#include "design/wizard/dialogs/wizard_page.h"
#include "forms/model/runtime/form_events.h"
#include "resources/forms/wizard/dialogs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr char kTabs[] = "fTab";

// Kinds count from 1, hence the subtraction; kPages must keep the order of FormKind.
int16_t LayoutPageOf(FormKind kind) {
  constexpr int16_t kPages[] = {kEntryLayoutPage, kListLayoutPage, kPaperPageLayoutPage,
                                kPaperListLayoutPage};
  return kPages[static_cast<size_t>(kind) - 1];
}

}  // namespace

ADialFormWizard::ADialFormWizard(TableDefinition table, const AFormSample& sample,
                                 const AFieldGroupArray& groups, PView name)
    : ADialFieldSelect("LayoutWizard", table),
      fFirst(sample),
      fSample(sample),
      fShown(sample),
      fFirstGroups(groups),
      fName(name) {
  // Their order is also the order in which Accept looks for faults. Paper forms get no page for
  // buttons and list forms none for related records.
  fPages.push_back(NewOptionsPage(*this));
  fPages.push_back(NewStylePage(*this));
  if (!sample.IsOnPaper()) fPages.push_back(NewButtonsPage(*this));
  if (!sample.IsList()) fPages.push_back(NewSubformPage(*this));
}

ADialFormWizard::~ADialFormWizard() = default;

// Pages fill their variables here, after the fields are chosen. What can be used is settled in
// InitObjects.
void ADialFormWizard::BeforeOpen() {
  ADialFieldSelect::BeforeOpen();
  ChooseFields(fFirstGroups);
  Set("bEnterLinke", fSample.Has(kEntersRelated));
  ShowTabs();
  for (const auto& page : fPages) page->Fill();
}

void ADialFormWizard::InitObjects() {
  ADialFieldSelect::InitObjects();
  for (const auto& page : fPages) page->Update();
}

void ADialFormWizard::ShowTabs() {
  const int16_t pages[] = {kFieldsPage, LayoutPageOf(fSample.kind), kButtonsPage, kRelatedPage,
                           kTextsPage};
  NameChoice tabs;
  for (size_t i = 0; i < std::size(pages); ++i) {
    const bool isThere =
        pages[i] == kFieldsPage ||
        std::ranges::any_of(fPages, [&](const auto& page) { return page->number == pages[i]; });
    // The text goes by the place in the array, not by the tab's row, so a page left out doesn't
    // shift the names after it: without buttons the related records still take text 4.
    if (isThere) tabs.Add(GetIndexedString(kWizardPageTexts[i + 1]), pages[i]);
  }
  fTabs = tabs.numbers;
  tabs.Select(1);
  ShowChoice(Context(), kTabs, std::move(tabs));
}

// Null when no page object has the number, as with the fields; callers then fall back on the base
// class or do nothing.
WizardPage* ADialFormWizard::CurrentPage() {
  const int16_t number = Context().form ? Context().form->GetPage() : int16_t{0};
  const auto page = std::ranges::find(fPages, number, &WizardPage::number);
  return page == fPages.end() ? nullptr : page->get();
}

int32_t ADialFormWizard::HandleHit(DialogHit& hit) {
  if (hit.cancelled) return 0;
  if (IsHitObject(kTabs)) {
    if (const int16_t page = ChosenNumber(Context(), kTabs, fTabs)) GotoDialogPage(Context(), page);
    return 0;
  }
  if (WizardPage* page = CurrentPage()) {
    page->TakeHit();
  } else if (!HandleFieldHit()) {
    fSample.Set(kEntersRelated, IsOn("bEnterLinke"));
  }
  Follow();
  if (!hit.ended) return 0;
  // A refusal clears the end of the dialog again, so it stays open with all that was entered.
  hit.ended = Accept();
  return hit.ended;
}

void ADialFormWizard::HandleDialogEvent(PView object, int32_t event) {
  WizardPage* page = CurrentPage();
  if (!page) return ADialFieldSelect::HandleDialogEvent(object, event);
  const bool isTaken = page->TakeEvent(object, event);
  // A changed value that the page didn't take itself is treated as a hit; other events end here.
  if (!isTaken && event != kEventDataChange) return;
  BeginDialogUpdate(Context());
  if (!isTaken) page->TakeHit();
  Follow();
  EndDialogUpdate(Context());
}

// Asks the pages in turn, not just the one in front, and the first that knows the area makes its
// view.
VPlugIn* ADialFormWizard::NewAreaObject(const VString& area, const AreaPlace& place) {
  PStr<31> name;
  area.ToPString(name);
  for (const auto& page : fPages)
    if (VPlugIn* view = page->NewArea(name, place)) return view;
  return nullptr;
}

intptr_t ADialFormWizard::HandleMessage(VObject*, int32_t message, intptr_t) {
  WizardPage* page = CurrentPage();
  if (!page) return 0;
  BeginDialogUpdate(Context());
  page->TakeCommand(message);
  Follow();
  EndDialogUpdate(Context());
  return 1;
}

void ADialFormWizard::FieldsChanged() {
  ADialFieldSelect::FieldsChanged();
  // Marks the recipe as shown; otherwise Follow would find the same difference after every hit.
  fShown = fSample;
}

void ADialFormWizard::Follow() {
  if (fSample == fShown) return;
  // Updates the other pages too, since what they allow may depend on this change.
  for (const auto& page : fPages) page->Update();
  FieldsChanged();
}

// What is still wrong shows on its page.
bool ADialFormWizard::Accept() {
  for (const auto& page : fPages) {
    const WizardPage::Fault fault = page->GetFault();
    if (fault.text.IsEmpty()) continue;
    // Rows of tabs count from 1: a page at index 2 of fTabs is row 3. Tab and page are switched
    // before the fault is shown, as its object is on that page.
    Set(kTabs, static_cast<int32_t>(std::ranges::find(fTabs, page->number) - fTabs.begin()) + 1);
    GotoDialogPage(Context(), page->number);
    ShowFaultOf(Context(), fault.variable, fault.text);
    return false;
  }
  // Form 0 means that none was made, which keeps the wizard open.
  fResult = RunAcceptFormDialog(Table(), fSample, fFirst, Groups(), fName);
  return fResult.form != 0;
}

WizardResult RunFormWizard(TableDefinition table, const AFormSample& sample,
                           const AFieldGroupArray& groups, PView name) {
  ADialFormWizard wizard(table, sample, groups, name);
  wizard.DoModal();
  return wizard.Result();
}

}  // namespace zv
