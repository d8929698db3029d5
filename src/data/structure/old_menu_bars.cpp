#include "data/structure/old_menu_bars.h"

#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_error.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"

namespace zv {
namespace {

// 'MEZv' 0 holds bars: a count of menus, and for each a count of items, its title and the items.
// With several bars their number comes first, negated and 1000 further from 0.
constexpr ResType kOldBars = "MEZv"_4, kOldBarList = "WLZv"_4;
constexpr int32_t kSeveralBars = 1000;
constexpr size_t kTitleSize = 16, kOldItemSize = 70, kItemSize = 86;
constexpr int16_t kMenusCantBeLoaded = 5;  // message

using Bar = std::vector<std::string>;  // its menus, each as a resource 'MENZ'

std::string ReadMenu(ByteReader& old) {
  constexpr size_t kUsedInMemory = 6;
  const int16_t items = old.S16();
  ByteWriter menu;
  menu.U16(static_cast<uint16_t>(items));
  menu.PStringSlot(old.PStringSlot(kTitleSize), kTitleSize);
  menu.Zeros(kUsedInMemory);
  if (!old.Expect(items, kOldItemSize)) return {};
  for (int16_t i = 0; i < items; ++i) {
    menu.Bytes(old.Bytes(kOldItemSize));
    menu.Zeros(kItemSize - kOldItemSize);
  }
  return std::string(menu.View());
}

Bar ReadBar(ByteReader& old) {
  const int16_t menus = old.S16();
  Bar bar;
  if (!old.Expect(menus, sizeof(int16_t) + kTitleSize)) return bar;
  while (std::ssize(bar) < menus) bar.push_back(ReadMenu(old));
  return bar;
}

// Nothing: they are damaged.
std::optional<std::vector<Bar>> ReadBars(Handle resource) {
  ByteReader old(*resource, static_cast<size_t>(GetHandleSize(resource)));
  const int16_t first = ByteReader(old).S16();
  if (first < 0) old.Skip(sizeof first);
  const int32_t count = first < 0 ? -first - kSeveralBars : 1;
  if (!old.Expect(count, sizeof(int16_t))) return {};
  std::vector<Bar> bars;
  while (std::ssize(bars) < count) bars.push_back(ReadBar(old));
  if (!old.Ok()) return {};
  return bars;
}

// Adds resources to the structure, all of them or none.
class BarWriter {
 public:
  OSErr Store(const std::vector<Bar>& bars) {
    ByteWriter list;
    list.U16(static_cast<uint16_t>(bars.size()));
    for (const Bar& bar : bars) list.U16(static_cast<uint16_t>(AddBar(bar)));
    if (fError == 0 && !PutPseudoResource(list.View(), kMenuBarsType, 0)) fError = PseudoResError();
    if (fError == 0) return 0;
    for (const auto& [type, id] : fAdded)
      std::ignore = RemovePseudoResourceById(type, id);  // nobody names it
    return fError;
  }

 private:
  int16_t AddBar(const Bar& menus) {
    constexpr size_t kRestOfHead = 10, kUsedInMemory = 4, kSpare = 6;
    ByteWriter bar;
    bar.U16(static_cast<uint16_t>(menus.size()));
    bar.Zeros(kRestOfHead);
    for (const std::string& menu : menus) {
      bar.U16(static_cast<uint16_t>(Add(kMenuType, menu)));
      bar.Zeros(kUsedInMemory);
    }
    bar.Zeros(kSpare);
    return Add(kMenuBarType, bar.View());
  }

  int16_t Add(ResType type, std::string_view bytes) {
    if (fError != 0) return 0;
    const int16_t id = UniquePseudoResID(type);
    if (id != 0 && PutPseudoResource(bytes, type, id))
      fAdded.emplace_back(type, id);
    else
      fError = PseudoResError();
    return id;
  }

  std::vector<std::pair<ResType, int16_t>> fAdded;
  OSErr fError = 0;
};

OSErr ConvertInTurn() {
  // Another client may be at it. Then there is nothing left to do when it has finished.
  EditLock old(kOldBars, 0);
  if (!old.Wait()) return 0;
  const std::optional<std::vector<Bar>> bars = ReadBars(old.Resource());
  const OSErr error = bars ? BarWriter().Store(*bars) : OSErr{kDamagedPseudoRes};
  if (error != 0) return error;
  std::ignore = RemovePseudoResourceById(kOldBarList, 0);
  std::ignore = RemovePseudoResourceById(kOldBars, 0);
  return 0;
}

}  // namespace

bool ConvertOldMenuBars() {
  const StPseudoResFile structure(StructurePseudoResFile());
  const OSErr error = ConvertInTurn();
  if (error == 0) return true;
  gLanguageHost.ReportError(kMenusCantBeLoaded, error);
  StopFlag() = true;
  return false;
}

}  // namespace zv
