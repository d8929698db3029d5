#include "design/web_services/soap_wizard.h"

#include <algorithm>

#include "design/common/design_commands.h"
#include "design/common/design_process.h"
#include "design/common/stored_methods.h"
#include "design/web_services/service_fetch.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/values/array_value.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/outer.h"
#include "platform/ui/ui_events.h"
#include "resources/lang/errors.h"
#include "shell/dialog_class.h"
#include "shell/tip_window.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/lists/list_rows.h"
#include "web/server/web_settings.h"
#include "xml/wsdl/proxy_method.h"
#include "xml/wsdl/wsdl_analysis.h"

namespace zv {
namespace {

constexpr char kAddress[] = "vSoapURL", kServices[] = "hlSoapWebServiceDetails",
               kDetails[] = "saSoapMethoddetails", kMethodName[] = "vSoapMethodName",
               kMethodAddress[] = "vSoapMethodURL", kAction[] = "vSoapSoapAction",
               kNameSpace[] = "vSoapNameSpace", kParameters[] = "lbSoapParameters",
               kNames[] = "hlSoapParamNameList", kTypes[] = "hlSoapParamTypeList",
               kDirections[] = "hlSoapParamInOutList", kName[] = "vSoapParamName",
               kType[] = "vSoapParamType", kIn[] = "vSoapParamIn", kOut[] = "vSoapParamOut",
               kCreate[] = "bCreateUse", kDelete[] = "bDelete", kStatus[] = "Stat_vStatus",
               kThermometer[] = "Stat_vThermometer", kDescribed[] = "rbSoapWSDL",
               kManual[] = "rbSoapManual", kManualHelp[] = "vSoapManual";

constexpr IconRef kServiceIcon = 874, kOperationIcon = 880;

// Newest first, as long as the program runs.
std::vector<std::string> gHistory;

void Remember(const std::string& address) {
  constexpr size_t kMostAddresses = 15;
  if (std::ranges::find(gHistory, address) != gHistory.end()) return;
  gHistory.insert(gHistory.begin(), address);
  if (gHistory.size() > kMostAddresses) gHistory.pop_back();
}

constexpr std::string_view kTypeNames[] = {
    "string",       "int",        "float",         "boolean",    "date",         "time",
    "base64Binary", "AsXML",      "ArrayOfString", "ArrayOfInt", "ArrayOfFloat", "ArrayOfBoolean",
    "ArrayOfDate",  "ArrayOfTime"};

OwnedValue ListOf(auto&& texts, int32_t current) {
  OwnedValue list;
  InitTextArrayValue(list);
  for (const auto& text : texts) AppendTextArrayElement(list, PView(text));
  list.array.current = current;
  return list;
}

class ASOAPWizardWindow final : public ADialZv {
 public:
  ASOAPWizardWindow() : ADialZv("SoapWizard") { SetWindowType(kZoomableDocument); }
  ~ASOAPWizardWindow() override { gWizard = nullptr; }

  static inline ASOAPWizardWindow* gWizard = nullptr;

  WindowRef Window() { return Context().form->GetWindow(); }
  void FetchIfWanted();

 protected:
  void InitObjects() override;
  int32_t HandleHit(DialogHit& hit) override;
  void HandleDialogEvent(PView object, int32_t event) override;

 private:
  static constexpr int16_t kZoomableDocument = 8;

  std::string TextIn(const char* variable) {
    return std::string(GetDialogTextVariable(Context(), variable).View());
  }
  void ShowAddress(const std::string& address);
  std::string TypedAddress();
  void Discover(const std::string& address);
  void ShowStage(TextId stage, int32_t percent);
  void ShowProgress(bool isAsking);
  void ShowMode();
  void ShowServices();
  void SelectService();
  void ShowOperation(const WSDL_OperationInfo& operation);
  void ShowRows(size_t selected);  // from 1; 0: none
  void ShowEditors();
  void TakeEditors();
  void Create();

  WSDL_Definition fDefinition;
  HList fServices;
  std::string fWanted;   // an address that will be asked when the window shows that
  int32_t fPercent = 0;  // of the discovery
  bool fIsManual = false;
  bool fIsDocument = false;
  std::string fOperation, fElement;
  std::vector<ProxyParameter> fRows;
  size_t fRow = 0;  // the selected one, from 1
};

void ASOAPWizardWindow::InitObjects() {
  ShowAddress({});
  SetDialogNumVariable(Context(), kServices, AddrToRef(&fServices));
  for (const char* field : {kMethodName, kMethodAddress, kAction, kNameSpace})
    SetDialogTextVariable(Context(), field, {});
  EnableVariable(kCreate, false);
  ShowProgress(false);
  SetDialogTextVariable(Context(), kManualHelp, TextOf(kProxyByHandText));
  ShowMode();
}

void ASOAPWizardWindow::ShowAddress(const std::string& address) {
  OwnedValue list = ListOf(gHistory, 0);
  SetTextArrayElement(list, 0, address);
  DefineDialogVariable(Context(), kAddress, std::move(list), true);
}

std::string ASOAPWizardWindow::TypedAddress() {
  TypedValue value;
  PStr<255> text;
  if (GetDialogVariableValue(Context(), kAddress, value))
    GetTextArrayElement(value, value.array.current, text);
  return std::string(text.View());
}

void ASOAPWizardWindow::ShowStage(TextId stage, int32_t percent) {
  fPercent = percent;
  BeginDialogUpdate(Context());
  SetDialogTextVariable(Context(), kStatus, GetIndexedString(stage));
  SetDialogNumVariable(Context(), kThermometer, percent);
  EndDialogUpdate(Context());
}

void ASOAPWizardWindow::ShowProgress(bool isAsking) {
  for (const char* shown : {kStatus, kThermometer})
    ShowObject(shown, ObjectsBy::kVariable, isAsking);
  ShowObject(kAddress, ObjectsBy::kVariable, !isAsking);
  for (const char* button : {"bSoapDiscover", "bBrowse"})
    EnableVariable(button, !isAsking && !fIsManual);
  for (const char* mode : {kDescribed, kManual}) EnableVariable(mode, !isAsking);
}

// Without a description everything is typed: the services make room for a word about that.
void ASOAPWizardWindow::ShowMode() {
  SetDialogNumVariable(Context(), kDescribed, !fIsManual);
  SetDialogNumVariable(Context(), kManual, fIsManual);
  ShowObject(kServices, ObjectsBy::kVariable, !fIsManual);
  ShowObject(kManualHelp, ObjectsBy::kVariable, fIsManual);
  EnableVariable(kAddress, !fIsManual);
  ShowProgress(false);
  fRows.clear();
  fIsDocument = false;
  fElement.clear();
  ShowRows(0);
  EnableVariable(kCreate, fIsManual);
  if (!fIsManual) {
    SelectService();
  } else {
    SetDialogTextVariable(Context(), kDetails, {});
    SetDialogTextVariable(Context(), kMethodName, gWebSettings.soapPrefix.View());
  }
  GotoDialogObject(Context(), fIsManual ? kMethodName : kAddress);
}

// The window has drawn itself by then. Nothing of it is touched while the server takes its time.
void ASOAPWizardWindow::FetchIfWanted() {
  if (fWanted.empty()) return;
  const std::string address = std::exchange(fWanted, {});
  Discover(address);
}

void ASOAPWizardWindow::Discover(const std::string& address) {
  const bool isFile = address.starts_with("file://");
  ShowStage(isFile ? kSearchReadsFileText : kSearchAsksText, 15);
  FetchedDescription fetched = FetchDescription(address, [] {
    constexpr int32_t kReceived = 40;
    if (gWizard && gWizard->fPercent < kReceived)
      gWizard->ShowStage(kSearchAsksText, gWizard->fPercent + 1);
  });
  if (gWizard != this) return;
  WSDL_Definition found;
  if (fetched.problem.empty()) {
    ShowStage(kSearchReadsTextText, 45);
    found = AnalyzeWsdl(fetched.bytes, address,
                        [](const std::string& import) -> std::optional<std::string> {
                          FetchedDescription part = FetchDescription(import);
                          if (!part.problem.empty()) return std::nullopt;
                          return std::move(part.bytes);
                        });
    if (found.state != WSDL_Definition::kAnalysed || found.services.empty())
      fetched.problem = TextOf(kServiceNotReadText);
  }
  if (gWizard != this) return;
  BeginDialogUpdate(Context());
  ShowProgress(false);
  ShowAddress(address);
  SetDialogTextVariable(Context(), kDetails, fetched.problem);
  if (fetched.problem.empty()) {
    fDefinition = std::move(found);
    ShowServices();
  }
  EndDialogUpdate(Context());
  GotoDialogObject(Context(), fetched.problem.empty() ? kServices : kAddress);
}

void ASOAPWizardWindow::ShowServices() {
  HListSelectNothing(fServices);
  while (HListItem* first = fServices.items.first) HListDeleteItem(fServices, *first);
  for (const WSDL_Service& service : fDefinition.services) {
    HListItem* row = HListAppendNewItem(fServices, {.text = service.name});
    row->icon = kServiceIcon;
    for (const WSDL_OperationInfo& operation : service.operations)
      HListAppendNewItem(
          fServices, {.text = operation.name, .reference = reinterpret_cast<intptr_t>(&operation)},
          row)
          ->icon = kOperationIcon;
    HListSetItemExpanded(*row, fServices, true);
  }
  HListRebuildRows(fServices);
  if (HListItem* row = HListGetRowItem(&fServices, 1)) HListSelectItem(fServices, *row);
  SetDialogNumVariable(Context(), kServices, AddrToRef(&fServices));
  SelectService();
}

void ASOAPWizardWindow::SelectService() {
  const HListItem* row = HListGetSelectedItem(fServices);
  if (!row) {
    const TextId advice =
        fDefinition.services.empty() ? kHowToFindServicesText : kChooseOperationText;
    return SetDialogTextVariable(Context(), kDetails, TextOf(advice));
  }
  const auto* operation = reinterpret_cast<const WSDL_OperationInfo*>(row->reference);
  if (operation) return ShowOperation(*operation);
  for (const char* field : {kMethodName, kMethodAddress, kAction, kNameSpace})
    SetDialogTextVariable(Context(), field, {});
  const auto service = std::ranges::find(fDefinition.services, row->text, &WSDL_Service::name);
  const bool isKnown = service != fDefinition.services.end();
  std::string text = isKnown ? service->documentation : std::string();
  if (isKnown && service->operations.empty()) text = TextOf(kNoOperationsToCallText);
  SetDialogTextVariable(Context(), kDetails, text.empty() ? TextOf(kChooseOperationText) : text);
  fRows.clear();
  ShowRows(0);
  EnableVariable(kCreate, false);
}

void ASOAPWizardWindow::ShowOperation(const WSDL_OperationInfo& operation) {
  fOperation = operation.name;
  fElement = operation.element;
  fIsDocument = operation.IsDocument();
  const std::string prefix(gWebSettings.soapPrefix.View());
  SetDialogTextVariable(Context(), kMethodName, NameOfProxy(prefix, operation.name));
  SetDialogTextVariable(Context(), kMethodAddress, operation.location);
  SetDialogTextVariable(Context(), kAction, operation.soapAction);
  SetDialogTextVariable(Context(), kNameSpace, operation.nameSpace);
  SetDialogTextVariable(Context(), kDetails,
                        operation.documentation.empty() ? TextOf(kOperationNotDescribedText)
                                                        : operation.documentation);
  fRows.clear();
  for (const WSDL_ArgumentInfo& input : operation.inputs) fRows.push_back({input, false});
  for (const WSDL_ArgumentInfo& output : operation.outputs) fRows.push_back({output, true});
  ShowRows(0);
  EnableVariable(kCreate, true);
}

void ASOAPWizardWindow::ShowRows(size_t selected) {
  fRow = std::min(selected, fRows.size());
  std::vector<std::string> names, types, directions;
  for (const ProxyParameter& row : fRows) {
    names.push_back(row.argument.name);
    types.push_back(row.argument.type);
    directions.emplace_back(row.isOutput ? "out" : "in");
  }
  const auto current = static_cast<int32_t>(fRow);
  DefineDialogVariable(Context(), kNames, ListOf(names, current), true);
  DefineDialogVariable(Context(), kTypes, ListOf(types, current), true);
  DefineDialogVariable(Context(), kDirections, ListOf(directions, current), true);
  ShowEditors();
}

void ASOAPWizardWindow::ShowEditors() {
  const ProxyParameter* row = fRow > 0 ? &fRows[fRow - 1] : nullptr;
  const auto* type = row ? std::ranges::find(kTypeNames, row->argument.type) : kTypeNames;
  SetDialogTextVariable(Context(), kName, row ? row->argument.name : std::string());
  DefineDialogVariable(
      Context(), kType,
      ListOf(kTypeNames, type == std::end(kTypeNames) ? 1 : int32_t(type - kTypeNames) + 1), true);
  SetDialogNumVariable(Context(), kIn, row && !row->isOutput);
  SetDialogNumVariable(Context(), kOut, row && row->isOutput);
  for (const char* editor : {kName, kType, kIn, kOut, kDelete}) EnableObject(editor, row);
}

void ASOAPWizardWindow::TakeEditors() {
  if (fRow == 0) return;
  ProxyParameter& row = fRows[fRow - 1];
  row.argument.name = TextIn(kName);
  const int32_t type = GetDialogNumVariable(Context(), kType);
  if (type >= 1 && type <= std::ssize(kTypeNames)) row.argument.type = kTypeNames[type - 1];
  row.isOutput = GetDialogNumVariable(Context(), kOut) == 1;
  ShowRows(fRow);
}

void ASOAPWizardWindow::HandleDialogEvent(PView object, int32_t event) {
  const auto is = [&](const char* name) { return DialogNameEquals(object, name); };
  if (is(kServices) && event == kEventSelectionChange) SelectService();
  if (is(kParameters) && (event == kEventClick || event == kEventSelectionChange)) {
    const int32_t row = GetDialogNumVariable(Context(), kNames);
    fRow = row >= 1 && row <= std::ssize(fRows) ? size_t(row) : 0;
    ShowEditors();
  }
  if (is(kName) && event == kEventDataChange) TakeEditors();
}

int32_t ASOAPWizardWindow::HandleHit(DialogHit&) {
  if (IsHitObject("bSoapDiscover")) fWanted = TypedAddress();
  if (IsHitObject("bBrowse")) {
    const auto file = SelectDocumentToOpen({.kind = "Wsdl"_4, .setDocument = false});
    if (file && gWizard == this) fWanted = AddressOfFile(file->file);
  }
  const bool isForBrowser =
      IsHitObject("bSoapDiscover") && (GetCurrentKeyModifiers() & kShiftModifier);
  if (!fWanted.empty()) Remember(fWanted);
  if (isForBrowser && !fWanted.empty()) {
    OpenURLOutside(std::exchange(fWanted, {}));
  } else if (!fWanted.empty()) {
    ShowProgress(true);
    ShowStage(kSearchBeginsText, 5);
  }
  if (IsHitObject(kDescribed) || IsHitObject(kManual)) {
    fIsManual = IsHitObject(kManual);
    ShowMode();
  }
  if (IsHitObject(kType) || IsHitObject(kIn) || IsHitObject(kOut)) TakeEditors();
  if (IsHitObject("bNew")) {
    fRows.push_back({{.name = "new_arg", .type = "string"}, false});
    ShowRows(fRows.size());
  }
  if (IsHitObject(kDelete) && fRow > 0) {
    fRows.erase(fRows.begin() + std::ptrdiff_t(fRow) - 1);
    ShowRows(fRow);
  }
  if (IsHitObject(kCreate)) Create();
  return 0;
}

void ASOAPWizardWindow::Create() {
  const std::string name = TextIn(kMethodName);
  if (name.empty()) return Alert(TextOf(kProxyNeedsNameText));
  if (const PStr<255> fault = FaultOfMethodName(name); !fault.IsEmpty()) {
    Rect bounds{};
    FindDialogObjectByVariable(Context(), kMethodName, bounds);
    GotoDialogObject(Context(), kMethodName);
    return ShowTipBeside(fault, bounds, TipOf::kCaret);
  }
  const std::string prefix(gWebSettings.soapPrefix.View());
  if (fIsManual) fOperation = name.substr(name.starts_with(prefix) ? prefix.size() : 0);
  const std::string text = GenerateProxy({.name = name,
                                          .description = fIsManual ? std::string() : TypedAddress(),
                                          .address = TextIn(kMethodAddress),
                                          .soapAction = TextIn(kAction),
                                          .nameSpace = TextIn(kNameSpace),
                                          .operation = fOperation,
                                          .isDocument = fIsDocument,
                                          .element = fElement,
                                          .prefix = prefix,
                                          .parameters = fRows});
  int16_t code = 0;
  if (CreateMethodFromText(name, text, code)) OpenObject(kCodeType, code);
}

}  // namespace

void OpenSoapWizard() {
  if (!ASOAPWizardWindow::gWizard) {
    StoredWebSettings();  // the prefix of methods may be another one
    auto wizard = std::make_unique<ASOAPWizardWindow>();
    ASOAPWizardWindow::gWizard = wizard.get();
    if (!wizard->OpenModeless()) return;
    wizard.release();  // deletes itself
  }
  SelectWindowEntry(ASOAPWizardWindow::gWizard->Window());
}

void InstallSoapWizard() {
  AtProcessEnd(kCloseDocumentsStep, [](ProcessNumber process) {
    if (GetProcessKind(process) == kDesignProcess) delete ASOAPWizardWindow::gWizard;
  });
  AtDesignIdle([] {
    if (ASOAPWizardWindow::gWizard) ASOAPWizardWindow::gWizard->FetchIfWanted();
  });
  RegisterDesignCommand({.command = kWebServicesCommand, .run = OpenSoapWizard});
}

}  // namespace zv
