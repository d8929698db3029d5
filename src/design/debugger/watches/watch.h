// What the debugger shows as a row of a name and a value: a variable, a field, an expression, or a
// group of such rows. A watch keeps names and looks its value up whenever it is asked.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "lang/interp/run/frame_evaluation.h"
#include "lang/interp/run/method_frame.h"
#include "lang/interp/run/value_display.h"
#include "toolbox/containers/typed_stream.h"

namespace zv {

// How rows show, as each user likes it. The bits are stored.
enum WatchOption : uint32_t {
  kShowIcons = 1,
  kShowNumbers = 2,  // of tables and fields
  kShowTypes = 4,
  kSortByName = 16,  // tables and fields; else by number
  kShowHexadecimal = 32,
};

// Where values are looked up: in the running process, or the one that is worked for.
struct WatchPlace {
  MethodFrame* frame = nullptr;  // null: in no method
  uint32_t options = kShowIcons;
  // What came from elsewhere, and might change something, waits until the user asks for it.
  bool runsAnything = false;
  EvaluationLimit limit = {};

  bool Has(WatchOption option) const { return options & option; }
  DisplayFlags HowToShow() const {
    return {.quotesTexts = true,
            .isHexadecimal = Has(kShowHexadecimal),
            .showsKind = false,
            .showsCurrent = false};
  }
};

// The numbers are stored.
enum WatchKind : int32_t {
  kCategoryWatch = 1,
  kInterprocessWatch = 2,
  kProcessVariableWatch = 3,
  kLocalWatch = 4,
  kParameterWatch = 5,
  kSetWatch = 6,
  kSemaphoreWatch = 7,
  kTableWatch = 8,
  kFieldWatch = 9,
  kExpressionWatch = 10,
  kProcessWatch = 11,
  kSelectionWatch = 12,
  kFormEventWatch = 13,
  kStackSpaceWatch = 14,
  kLeastStackWatch = 15,
  kFreeMemoryWatch = 16,
  kTransactionWatch = 17,
  kSelfWatch = 18,
  kConstantWatch = 19,
  kConstantListWatch = 20,
  kDefaultTableWatch = 21,
  kManyToOneWatch = 22,
  kOneToManyWatch = 23,
  kWebFileWatch = 25,
  kDestinationWatch = 26,
  kQueryLimitWatch = 27,
  kShortagesWatch = 28,
  kRequestRateWatch = 42,
  kBytesReceivedWatch = 43,
  kBytesSentWatch = 44,
  kMachineMemoryWatch = 45,
  kNetworkTimeWatch = 46,
  kSchedulerTimeWatch = 47,
  kWebCacheWatch = 48,
  kWebElapsedWatch = 49,
  kWebHitsWatch = 50,
  kWebProcessesWatch = 51,
  kRequestsWatch = 52,
  kTrafficWatch = 53,
};
enum WatchIcon : int16_t {
  kConstantIcon = 664,
  kTableIcon = 864,
  kFieldIcon = 865,
  kVariableIcon = 866,
  kSetIcon = 867,
  kSemaphoreIcon = 868,
  kSelectionIcon = 872,
  kLineObjectsIcon = 873,
  kProcessIcon = 874,
  kExpressionIcon = 875,
  kInformationIcon = 877,
};

class AWatch;
using WatchList = std::vector<std::shared_ptr<AWatch>>;

struct WatchValue {
  std::string text;
  bool isDimmed = false;  // it tells of an error, or of what wasn't worked out
};

class AWatch : public VStreamableObject {
 public:
  virtual WatchKind GetKind() const = 0;
  virtual int16_t GetIconId() const { return kInformationIcon; }
  virtual bool IsCategory() const { return false; }

  virtual std::string GetName(const WatchPlace& place) const = 0;
  virtual WatchValue GetValueText(const WatchPlace&) { return {}; }

  // What a row opens into.
  virtual bool HasElements(const WatchPlace&) { return false; }
  virtual WatchList GetElements(const WatchPlace&) { return {}; }

  virtual bool CanEditValue(const WatchPlace&) { return false; }
  virtual std::string GetEditedText(const WatchPlace& place) { return GetValueText(place).text; }
  // False: it is no such value, or can't be changed now.
  virtual bool SetValueFromText(const std::string&, const WatchPlace&) { return false; }
  virtual bool IsHeldByOther() const { return false; }  // which is why it can't be

  // As methods write it; empty: they can't.
  virtual std::string GetCode() const { return {}; }

  bool IsSame(const AWatch& other) const;
};

// What a tokenised text is: one name, perhaps with indexes, or an expression. `isOwn`: the user
// typed it. Null: nothing.
std::shared_ptr<AWatch> MakeWatchFromText(std::string_view text, bool isOwn);
std::shared_ptr<AWatch> MakeWatchFromToken(const TokenRecord& token);  // null: it names nothing
std::shared_ptr<AWatch> MakeWatchFromPointer(const PointerRecord& pointer);  // the same
std::shared_ptr<AWatch> NewNamedWatch(WatchKind kind, PView name);  // a set, selection, semaphore

// A watch with its kind, and a list of them with a mark for those that are open.
struct ListedWatch {
  std::shared_ptr<AWatch> watch;
  bool isOpen = false;
};
int32_t WriteWatch(const AWatch& watch, VStreamVIT& stream);
std::shared_ptr<AWatch> ReadWatch(VStreamVIT& stream);  // null: it is damaged, or of no kind
OwnedHandle WriteWatchList(const std::vector<ListedWatch>& list);
std::vector<ListedWatch> ReadWatchList(Handle stored);  // what can be read

// Empty, to be read.
std::shared_ptr<AWatch> NewVariableWatch(WatchKind kind);
std::shared_ptr<AWatch> NewDataWatch(WatchKind kind);

// Groups. The numbers are stored.
enum WatchCategory : int32_t {
  kLineObjects = 1,
  kVariables = 2,
  kInterprocessVariables = 3,
  kProcessVariables = 4,
  kLocalVariables = 5,
  kParameters = 6,
  kFields = 7,
  kSemaphores = 8,
  kSets = 9,
  kProcesses = 10,
  kNamedSelections = 11,
  kInformation = 12,
  kConstants = 13,
  kRequestCounts = 25,
  kNetworkTimes = 26,
  kSchedulerTimes = 27,
  kWebFacts = 28,
  kTraffic = 29,
};
std::shared_ptr<AWatch> NewCategory(int32_t category);

}  // namespace zv
