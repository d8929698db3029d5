// The pages of the wizard. Each shows a part of the recipe and takes over what the user changes
// there; the preview follows by itself.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "design/wizard/dialogs/field_chooser.h"
#include "design/wizard/dialogs/wizard.h"

namespace zv {

class WizardPage;

// By the number of the form's page.
enum WizardPageNumber : int16_t {
  kFieldsPage = 1,
  kTextsPage = 2,
  kEntryLayoutPage = 3,
  kButtonsPage = 4,
  kRelatedPage = 5,
  kListLayoutPage = 6,
  kPaperPageLayoutPage = 7,
  kPaperListLayoutPage = 8,
};

class ADialFormWizard final : public ADialFieldSelect {
 public:
  ADialFormWizard(TableDefinition table, const AFormSample& sample, const AFieldGroupArray& groups,
                  PView name);
  ~ADialFormWizard() override;

  const WizardResult& Result() const { return fResult; }

  // --- For the pages ---

  AFormSample& Recipe() { return fSample; }
  TableDefinition FormTable() const { return Table(); }
  DialogContext& Dialog() { return Context(); }
  bool IsHit(PView name) const { return IsHitObject(name); }
  void Enable(PView variable, bool enable) { EnableObject(variable, enable); }
  using ADialZv::ClassifyHit;
  using ADialZv::GetDropRow;
  using ADialZv::GetEditedText;
  using ADialZv::ListHit;

  bool IsOn(PView variable) { return GetDialogNumVariable(Context(), variable) != 0; }
  void Set(PView variable, int32_t value) { SetDialogNumVariable(Context(), variable, value); }

 private:
  const AFormSample& Sample() const override { return fSample; }
  void BeforeOpen() override;
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;
  void FieldsChanged() override;

  VPlugIn* NewAreaObject(const VString& area, const AreaPlace& place) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

  void ShowTabs();
  WizardPage* CurrentPage();
  void Follow();  // what a page has changed
  bool Accept();

  const AFormSample fFirst;  // as it was read
  AFormSample fSample, fShown;
  const AFieldGroupArray fFirstGroups;
  const PStr<31> fName;
  std::vector<int16_t> fTabs;  // the pages behind them
  std::vector<std::unique_ptr<WizardPage>> fPages;
  WizardResult fResult;
};

class WizardPage {
 public:
  WizardPage(ADialFormWizard& wizard, int16_t number) : number(number), fWizard(wizard) {}
  virtual ~WizardPage() = default;
  WizardPage(const WizardPage&) = delete;
  WizardPage& operator=(const WizardPage&) = delete;

  const int16_t number;

  virtual void Fill() {}     // before the dialog opens
  virtual void Update() {}   // what can be used now, whenever the recipe has changed
  virtual void TakeHit() {}  // an object of the page, also when a value was typed
  // True: it was the page's.
  virtual bool TakeEvent(PView /*object*/, int32_t /*event*/) { return false; }
  // Areas with views of the toolbox: they send commands.
  virtual VPlugIn* NewArea(PView /*area*/, const AreaPlace&) { return nullptr; }
  virtual void TakeCommand(int32_t /*command*/) {}
  // Why the form can't be made so, and where that is mended. An empty text: it can.
  struct Fault {
    PStr<255> text;
    const char* variable = "";
  };
  virtual Fault GetFault() { return {}; }

 protected:
  AFormSample& Recipe() { return fWizard.Recipe(); }

  ADialFormWizard& fWizard;
};

std::unique_ptr<WizardPage> NewOptionsPage(ADialFormWizard& wizard);
std::unique_ptr<WizardPage> NewStylePage(ADialFormWizard& wizard);
std::unique_ptr<WizardPage> NewButtonsPage(ADialFormWizard& wizard);
std::unique_ptr<WizardPage> NewSubformPage(ADialFormWizard& wizard);

}  // namespace zv
