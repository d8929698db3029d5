#include "shell/connect_dialog.h"

#include <algorithm>
#include <string>
#include <vector>

#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/connect_flow.h"
#include "net/link/database_open.h"
#include "net/link/server_choice.h"
#include "net/link/structure_cache.h"
#include "net/link/unsaved_work.h"
#include "platform/ui/sound.h"
#include "resources/net/link.h"
#include "resources/shell/connect.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int32_t kSearchTicks = 30;
constexpr int16_t kBeforePageLabels = 2;

constexpr char kCancel[] = "bCancel", kQuit[] = "bQuit";
constexpr char kTabs[] = "fTab", kZones[] = "tNBPList", kAddress[] = "vAddress",
               kName[] = "vBaseName", kDownload[] = "chkUpdateClientResources";

// The lists of a page lie side by side.
struct PageObjects {
  ServerPage page;
  const char *names, *details, *addresses;
  const char *search, *component;  // how far it is, and what it looks with; null: none
};
constexpr PageObjects kPageObjects[] = {
    {kFavoritesPage, "tFavoris", "tFavoris2", "tFavoris3", nullptr, nullptr},
    {kTcpPage, "tIPList", "tIPList2", "tIPList3", "vSearchIP", "vInfoIP"},
    {kIpxPage, "tIPXList", "tIPXList2", "tIPXList3", "vSearchIPX", "vInfoIPX"},
    {kAppleTalkPage, "tNBPList2", nullptr, "tNBPList3", "vSearchADSP", "vInfoADSP"},
};

class DBOpenDialogClient final : public VDialZv {
 public:
  explicit DBOpenDialogClient(ServerChooser& chooser)
      : VDialZv(nullptr, "AssistantOpenClient"), fChooser(chooser) {}

 private:
  bool Loaded() override {
    gForcesStructureDownload = false;
    ShowTabs();
    ShowObject(kCancel, gDatabaseIsOpen);  // else there is nothing to go back to
    for (const PageObjects& objects : kPageObjects) {
      if (objects.component)
        SetPStringByName(objects.component, fChooser.ComponentName(objects.page));
    }
    ShowPage();
    SetTimer(kSearchTicks);
    return true;
  }

  // Of the networks that there are.
  void ShowTabs() {
    ResetTextArray(kTabs);
    fTabs.clear();
    for (int16_t page = kFavoritesPage; page <= kAddressPage; ++page) {
      if (!fChooser.HasPage(static_cast<ServerPage>(page))) continue;
      fTabs.push_back(static_cast<ServerPage>(page));
      SetArrayElementText(kTabs, -1,
                          VText(GetIndexedString(kServerPageTexts[kBeforePageLabels + page])));
    }
  }

  const PageObjects* Objects() const {
    for (const PageObjects& objects : kPageObjects) {
      if (objects.page == fChooser.Page()) return &objects;
    }
    return nullptr;
  }

  void ShowPage() {
    const auto tab = std::ranges::find(fTabs, fChooser.Page()) - fTabs.begin();
    SetLongByName(kTabs, static_cast<int32_t>(tab + 1));
    GotoPage(fChooser.Page());
    if (fChooser.Page() == kAddressPage) {
      SetPStringByName(kAddress, fChooser.typedAddress);
      SetPStringByName(kName, fChooser.typedName);
    }
    if (fChooser.Page() == kAppleTalkPage) ShowZones();
    ShowRows();
  }

  void ShowZones() {
    ResetTextArray(kZones);
    for (const PStr<255>& zone : fChooser.Zones()) SetArrayElementText(kZones, -1, VText(zone));
  }

  void ShowRows() {
    const PageObjects* objects = Objects();
    using Column = PStr<255> ServerChooser::Row::*;
    const auto show = [&](const char* list, Column column) {
      if (!list) return;
      ResetTextArray(list);
      for (const ServerChooser::Row& row : fChooser.Rows())
        SetArrayElementText(list, -1, VText(row.*column));
    };
    if (objects) {
      show(objects->names, &ServerChooser::Row::name);
      show(objects->details, &ServerChooser::Row::detail);
      show(objects->addresses, &ServerChooser::Row::address);
    }
    ShowSearch();
    ShowSelection();
  }

  void ShowSearch() {
    const PageObjects* objects = Objects();
    if (!objects || !objects->search) return;
    const TextId text = !fChooser.Rows().empty()    ? kServersFoundText
                        : fChooser.IsSearchInVain() ? kNoServersFoundText
                                                    : kLookingForServersText;
    SetPStringByName(objects->search, GetIndexedString(text));
  }

  void ShowSelection() {
    if (const PageObjects* objects = Objects()) {
      for (const char* list : {objects->names, objects->details, objects->addresses}) {
        if (list) SetLongByName(list, fChooser.Selected() + 1);
      }
    }
    EnableObject("bOK", fChooser.MayAccept());
  }

  void TakeTypedAddress() {
    const auto read = [this](const char* name, PStr<255>& typed) {
      VStr<255> text;
      GetTextByName(name, text);
      text.ToPString(typed);
    };
    read(kAddress, fChooser.typedAddress);
    read(kName, fChooser.typedName);
  }

  void ObjectHit(const VString& object, int16_t) override {
    const auto is = [&](const char* name) { return object.EqualsCString(name); };
    if (is(kTabs)) {
      const int32_t tab = GetLongByName(kTabs);
      if (tab >= 1 && tab <= std::ssize(fTabs)) fChooser.GoToPage(fTabs[tab - 1]);
      ShowPage();
    } else if (is("bUp") || is("bDown")) {
      fChooser.MoveSelection(is("bUp") ? -1 : 1);
      ShowSelection();
    } else if (is("bDelete1")) {
      fChooser.DeleteFavorite();
      ShowRows();
    } else if (is(kDownload)) {
      gForcesStructureDownload = GetLongByName(kDownload) != 0;
    } else if (is(kZones)) {
      VStr<255> zone;
      GetArrayElementText(kZones, GetLongByName(kZones), zone);
      PStr<255> name;
      zone.ToPString(name);
      fChooser.SearchZone(name);
      ShowRows();
    } else if (IsList(object)) {
      fChooser.Select(GetLongByName(Objects()->names) - 1);
      ShowSelection();
    }
  }

  bool IsList(const VString& object) const {
    const PageObjects* objects = Objects();
    return objects && object.EqualsCString(objects->names);
  }

  void OnEvent13(const VString& object, int16_t, const ObjectClick&) override {
    if (IsList(object) && fChooser.HasChoice()) Accept();
  }

  void TimerElapsed(int16_t) override {
    if (fChooser.Idle()) ShowRows();
    ShowSearch();
  }

  bool DoAccept(const VString&, int16_t) override {
    TakeTypedAddress();
    if (fChooser.HasChoice()) return true;
    SysBeep(1);
    if (fChooser.Page() == kAddressPage)
      GotoObject(fChooser.typedAddress.IsEmpty() ? kAddress : kName);
    return false;
  }

  // Without a database the program ends by itself.
  bool DoCancel(const VString& object, int16_t) override {
    if (gDatabaseIsOpen && object.EqualsCString(kQuit))
      PostProcessMessage(kApplicationProcessNumber, kQuitMessage);
    return true;
  }

  ServerChooser& fChooser;
  std::vector<ServerPage> fTabs;
};

// Without a database the program ends with the dialog, and with it what was rescued from a lost
// server. A wish to quit would cancel the question, too.
bool MayLeave() {
  if (gDatabaseIsOpen || MustDialogsEnd()) return true;
  if (!IsThereUnsavedWork() && TextOfUnsavedWork().empty()) return true;
  WithdrawProcessMessage(kQuitMessage);
  return AlertDanger(nullptr, kAskQuitUnsavedText) || MustDialogsEnd();
}

bool ChooseServer(ServerChooser& chooser) {
  do {
    // Who quits while a database opens wants no other one.
    if (!HasProcessMessage(kQuitMessage) && DBOpenDialogClient(chooser).Open()) return true;
  } while (!MayLeave());
  return false;
}

}  // namespace

void InstallConnectDialog() { gShowServerChooser = ChooseServer; }

}  // namespace zv
