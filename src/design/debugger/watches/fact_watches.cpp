/*
 * Makes the debugger rows that tell facts about the running task, memory, network and web server.
 * A constant table pairs a kind of fact with a function that makes its text and, for some, one
 * that opens it into further watches. A small AWatch subclass refers to an entry of that table,
 * adds an index, and asks anew whenever its text is wanted. Some rates are worked out here from
 * samples kept in static variables; others come from statistics that SwitchStatistics turns on.
 * InstallFacts must have run before memory shortages are counted.
 */
#include "design/debugger/watches/fact_watches.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <sstream>

#include "lang/commands/object_args.h"
#include "lang/interp/scheduler/activity_profile.h"
#include "lang/tokens/vocabulary.h"
#include "net/components/network_call.h"
#include "net/link/link_host.h"
#include "net/link/link_state.h"
#include "net/link/request_link.h"
#include "platform/base/clock.h"
#include "platform/base/fiber.h"
#include "platform/base/memory.h"
#include "resources/design/debugger/debugger.h"
#include "shell/ask_for_all.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/memory_pressure.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/value_text.h"
#include "web/pages/page_cache.h"
#include "web/server/process_pool.h"
#include "web/server/web_server.h"

namespace zv {
namespace {

constexpr char kNothing[] = "-";
constexpr uint32_t kTicksPerSecond = 60;

std::string YesOrNo(bool yes) { return TextOf(yes ? kTrueValueText : kFalseValueText); }

// --- Numbers ---

std::string Grouped(uint64_t number, PView pattern) {
  PStr<80> text(std::to_string(number));
  FormatWithPattern(text, pattern);
  return std::string(text.View());
}

constexpr int32_t kPeriodSeconds = 3;  // that all counts are made for

// Zero and negative rates both show as "-", so callers can pass a difference that went backwards,
// or a first sample that has nothing to compare with, without a check of their own.
std::string Rate(int64_t perSecond) {
  return perSecond <= 0 ? kNothing
                        : Grouped(static_cast<uint64_t>(perSecond), "### ### ### ##0 /s");
}
// The division drops the remainder, so fewer than three events in a period show as "-": a count of
// 2 gives 0, a count of 3000 gives 1000 per second.
std::string RateOfPeriod(int64_t count) { return Rate(count / kPeriodSeconds); }

// 45000 microseconds and 10 calls in a period become 45000 / 3000 = 15 ms per second and 10 / 3 =
// 3 calls. Both are cut to whole numbers, so a little activity can show as 0; "-" is kept for a
// period without time and calls.
std::string TimeOfPeriod(uint64_t microseconds, int64_t calls) {
  constexpr uint64_t kPerMillisecond = 1000 * kPeriodSeconds;
  if (microseconds == 0 && calls == 0) return kNothing;
  return Grouped(microseconds / kPerMillisecond, "### ##0 ms/s") + " (" +
         std::to_string(calls / kPeriodSeconds) + " calls)";
}

// The words around the numbers come from the indexed string, and FormatPString puts the two
// numbers in. The result has to fit the 255 characters of the buffer.
std::string TwoNumbers(TextId pattern, int64_t first, int64_t second) {
  PStr<255> text(GetIndexedString(pattern));
  FormatPString(text, {std::to_string(first), std::to_string(second)});
  return std::string(text.View());
}

// --- Of the process ---

std::string TableInBrackets(int16_t table) {
  return std::string(SymbolText(kOpenTableSymbol)) +
         std::string(gStructure.TableName(table).View()) +
         std::string(SymbolText(kCloseTableSymbol));
}

// What a pointer to the table or field would open into.
WatchList WatchOfTable(int16_t table) {
  TokenRecord token;
  token.kind = kFieldToken;
  token.field = {0, table, 0, {}};
  return table == 0 ? WatchList() : WatchList{MakeWatchFromToken(token)};
}

// Needs a current task. AWatchFact checks for one before it calls any tell or open function, so
// the functions of the table use CurrentTaskUser() without a check.
const QueryDestination& Destination() { return CurrentTaskUser()->records.queryDestination; }

std::string DescribeDestination() {
  const QueryDestination& destination = Destination();
  // The texts must stand in the order of the destination kinds, since the kind is added to the
  // number of the first text.
  const std::string text = TextOf(kFirstDestinationText + destination.kind);
  if (destination.kind != QueryDestination::kVariable)
    return text + std::string(destination.name.View());
  return text + std::string(destination.variable.name.View());
}

// Sets and named selections open by name, a variable by way of a token, as if it had been typed.
// Any other kind has nothing to open and gives an empty list, though DescribeDestination still
// names it.
WatchList OpenDestination() {
  const QueryDestination& destination = Destination();
  switch (destination.kind) {
    case QueryDestination::kSet: return {NewNamedWatch(kSetWatch, destination.name)};
    case QueryDestination::kNamedSelection:
      return {NewNamedWatch(kSelectionWatch, destination.name)};
    case QueryDestination::kVariable: {
      TokenRecord token;
      // A scope that is neither interprocess nor process counts as local; the watch then looks the
      // name up in the locals of the frame being shown.
      token.kind = destination.variable.scope == kInterprocessScope ? kInterprocessVariable
                   : destination.variable.scope == kProcessScope    ? kProcessVariable
                                                                    : kLocalVariable;
      token.text = destination.variable.name;
      return {MakeWatchFromToken(token)};
    }
    default: return {};
  }
}

// The object whose method it is.
ZvPointer SelfOf(const WatchPlace& place) {
  // Without a frame the object is null, and the pointer is made from that. Both users pass the
  // result to MakeWatchFromPointer, whose null answer means that there is no object to show.
  return GetFormObjectPointer(place.frame ? place.frame->statement.object : nullptr);
}

WatchList OpenSelf(const WatchPlace& place) {
  const ZvPointer pointer = SelfOf(place);
  std::shared_ptr<AWatch> target = MakeWatchFromPointer(pointer);
  return target ? WatchList{std::move(target)} : WatchList();
}

// --- Memory ---

// How often it ran short in the last whole minute.
struct Shortages {
  uint32_t minuteStart = 0;
  int32_t now = 0, last = 0;

  // Has to run before the counts are read or raised, as no timer moves the minute on. With 4
  // shortages counted, a call 70 seconds after minuteStart moves the 4 to last; a call after 130
  // seconds sets last to 0, because the minute before it had none. The unsigned subtraction stays
  // right when the tick counter wraps round.
  void Follow() {
    // In ticks: 60 seconds of 60 ticks.
    constexpr uint32_t kMinute = 3600;
    const uint32_t passed = TickCount() - minuteStart;
    if (passed < kMinute) return;
    last = passed < 2 * kMinute ? now : 0;
    now = 0;
    minuteStart = TickCount();
  }
};
Shortages gShortages;

std::string DescribeShortages() {
  constexpr int32_t kSome = 2, kMany = 6, kVeryMany = 21;
  gShortages.Follow();
  // The larger of the two keeps the text from falling back to the lowest step whenever a new
  // minute begins with a count of 0.
  const int32_t count = std::max(gShortages.now, gShortages.last);
  // Each threshold reached adds 1 to the index: 0 or 1 shortages take text 1, 2 to 5 take text 2,
  // 6 to 20 text 3, and 21 or more text 4.
  return TextOf(kMemoryShortageTexts[1 + int{count >= kSome} + int{count >= kMany} +
                                     int{count >= kVeryMany}]);
}

// Index 0 is all physical memory, any other the part that is available now. The page count is
// widened to 64 bits before it is multiplied by the page size, so the product can't overflow where
// long has 32 bits.
std::string MemoryOfMachine(int16_t index) {
  return FormatByteSize(int64_t{sysconf(index == 0 ? _SC_PHYS_PAGES : _SC_AVPHYS_PAGES)} *
                        sysconf(_SC_PAGESIZE));
}

// --- The web server ---

bool WebServerRuns() { return gWebServer.listener != 0; }

// The statics are shared by all callers, so the rate covers the time since the last sample,
// whoever took it. A new sample is taken after a second at the earliest; looks in between repeat
// the old rate beside the newest total.
std::string WebHits() {
  static uint32_t lastTick = 0;
  static int32_t lastHits = 0;
  static int64_t rate = -1;  // between two looks
  if (!WebServerRuns()) return kNothing;
  const uint32_t now = TickCount(), passed = now - lastTick;
  if (passed >= kTicksPerSecond) {
    // The counter may have started anew since the last sample; the difference is then taken as 0
    // instead of a negative rate.
    const int64_t hits = std::max(gWebServer.requests - lastHits, 0);
    // 30 hits in 120 ticks make 30 * 60 / 120 = 15 per second. The first sample has nothing to
    // compare with, so the rate stays -1 and the row shows "-" until a later one.
    rate = lastTick == 0 ? -1 : hits * kTicksPerSecond / passed;
    lastTick = now;
    lastHits = gWebServer.requests;
  }
  return rate < 0 ? kNothing : TwoNumbers(kNowAndPerSecondText, gWebServer.requests, rate);
}

std::string WebElapsed() {
  if (!WebServerRuns()) return kNothing;
  constexpr int32_t kHoursMinutesSeconds = 1;
  PStr<255> text;
  FormatTime(static_cast<int32_t>((TickCount() - gWebServer.started) / kTicksPerSecond), text,
             kHoursMinutesSeconds);
  return std::string(text.View());
}

std::string FileForVisitor() {
  // The state is looked up by the number of the current task. A task that has none gives an empty
  // text, not "-".
  const WebProcessState* process = gWebProcess.Of(CurrentTaskUser()->number);
  return process ? process->pending.file : std::string();
}

// --- The network ---

constexpr const char* kSelectorNames[] = {"c_Init",
                                          "c_Idle",
                                          "c_DeInit",
                                          "c_Publish",
                                          "c_unPublish",
                                          "c_Listen",
                                          "c_SelectAddr",
                                          "c_FindAddr",
                                          "c_Open",
                                          "c_Close",
                                          "c_Read",
                                          "c_Write",
                                          "c_SetOption",
                                          "c_GetOption",
                                          "c_AltListen",
                                          "c_AltIdle",
                                          "c_AltClose",
                                          "c_AltRead",
                                          "c_AltWrite",
                                          "c_somethingToRead",
                                          "c_endWrite",
                                          "c_AltPublish",
                                          "c_AltUnpublish",
                                          "c_WriteBegin",
                                          "c_AltOpen",
                                          "c_InetInterfaceInfo",
                                          "c_LoadTCPIPNetworkShortcuts",
                                          "c_OpenBroadcast",
                                          "c_CloseBroadcast",
                                          "c_DoBroadcast",
                                          "c_ReadBroadcast",
                                          "c_ReadBroadcastZones",
                                          "c_ToggleReject",
                                          "c_AltOpen"};

// As the system counts them, for all interfaces together.
constexpr const char* kTrafficNames[] = {"input packets", "input errors", "output packets",
                                         "output errors", "collisions",   "drops",
                                         "input bytes",   "output bytes"};
using Traffic = std::array<int64_t, std::size(kTrafficNames)>;

// Sums the counters of every interface the system lists, the loopback one included. If the file
// can't be opened the loop doesn't run and all sums are 0.
Traffic ReadTraffic() {
  // Must keep the order of kTrafficNames, as the same index picks name and column. Columns 0 to 7
  // of a line are for receiving, 8 to 15 for sending, so input packets are column 1 and output
  // packets column 9. The drops are those of input alone.
  constexpr size_t kColumns[] = {1, 2, 9, 10, 13, 3, 0, 8};  // of a line, behind the name
  Traffic traffic{};
  std::ifstream file("/proc/net/dev");
  for (std::string line; std::getline(file, line);) {
    // The two heading lines have no colon and are skipped. Cutting at the colon also works where
    // the first number follows the name without a space.
    const size_t colon = line.find(':');
    if (colon == line.npos) continue;
    std::istringstream numbers(line.substr(colon + 1));
    // Starts at zero, so columns that a shorter line lacks add nothing to the sums.
    std::array<int64_t, 16> columns{};
    for (int64_t& column : columns) numbers >> column;
    for (size_t i = 0; i < traffic.size(); ++i) traffic[i] += columns[kColumns[i]];
  }
  return traffic;
}

// One reading of the file serves all rows of traffic: the first row asked after a second has
// passed takes the sample and works out all eight rates, and the others then find them in the
// static array. 3000 bytes more after 90 ticks give 3000 * 60 / 90 = 2000 per second. The first
// sample gives rates of 0, shown as "-".
std::string TrafficRate(int16_t index) {
  static uint32_t lastTick = 0;
  static Traffic last{}, rates{};
  const uint32_t now = TickCount(), passed = now - lastTick;
  if (passed >= kTicksPerSecond) {
    const Traffic traffic = ReadTraffic();
    for (size_t i = 0; i < traffic.size(); ++i)
      rates[i] = lastTick == 0 ? 0 : (traffic[i] - last[i]) * kTicksPerSecond / passed;
    last = traffic;
    lastTick = now;
  }
  return Rate(rates[static_cast<size_t>(index)]);
}

// --- All of them ---

constexpr int16_t kOfProcess = -1;  // the requests of one, beside those of the program

// The index passed to tell picks one of several rows of the same kind; functions for single facts
// ignore it. Without an open function the row has no elements.
struct Fact {
  WatchKind kind;
  int16_t name;  // of kProgramFactTexts
  std::string (*tell)(const WatchPlace& place, int16_t index);
  WatchList (*open)(const WatchPlace& place) = nullptr;
};
// Looked up by kind, so a kind may stand here only once. Name numbers may repeat: 26 begins the
// names of both network and scheduler times, and PartName adds what tells them apart. Numbers 20
// and 22 are missing because AWatchFact::GetName reaches them as 19 + 1 and 21 + 1.
constexpr Fact kFacts[] = {
    {kFormEventWatch, 1,
     [](const WatchPlace& place, int16_t) {
       // Without a frame there is no event, and 0 gives an empty text rather than an entry of the
       // table.
       const uint8_t event = place.frame ? place.frame->statement.formEvent : uint8_t{0};
       return event == 0 ? std::string() : TextOf(kTracedEventTexts[event]);
     }},
    {kStackSpaceWatch, 2,
     [](const WatchPlace&, int16_t) { return FormatByteSize(FiberFreeBytes()); }},
    {kFreeMemoryWatch, 3, [](const WatchPlace&, int16_t) { return FormatByteSize(FreeMem()); }},
    {kTransactionWatch, 4,
     [](const WatchPlace&, int16_t) { return YesOrNo(CurrentTaskUser()->records.inTransaction); }},
    {kSelfWatch, 5,
     [](const WatchPlace& place, int16_t) {
       const ZvPointer pointer = SelfOf(place);
       // The watch is made just to learn whether the pointer leads anywhere; OpenSelf makes it
       // again when the row is opened.
       return MakeWatchFromPointer(pointer) ? FormatPointerValue(&pointer) : std::string();
     },
     OpenSelf},
    {kDefaultTableWatch, 6,
     [](const WatchPlace&, int16_t) {
       const int16_t table = CurrentTaskUser()->defaultTable;
       return table == 0 ? std::string() : TableInBrackets(table);
     },
     [](const WatchPlace&) { return WatchOfTable(CurrentTaskUser()->defaultTable); }},
    {kManyToOneWatch, 7,
     [](const WatchPlace&, int16_t) {
       return YesOrNo(CurrentTaskUser()->records.allManyToOneAutomatic);
     }},
    {kOneToManyWatch, 8,
     [](const WatchPlace&, int16_t) {
       return YesOrNo(CurrentTaskUser()->records.allOneToManyAutomatic);
     }},
    {kDestinationWatch, 9, [](const WatchPlace&, int16_t) { return DescribeDestination(); },
     [](const WatchPlace&) { return OpenDestination(); }},
    {kWebFileWatch, 11, [](const WatchPlace&, int16_t) { return FileForVisitor(); }},
    {kQueryLimitWatch, 12,
     [](const WatchPlace&, int16_t) { return std::to_string(Destination().limit); }},
    {kLeastStackWatch, 13,
     [](const WatchPlace&, int16_t) {
       const AStack* stack = CurrentTaskUser()->callStack.get();
       // -1 stands both for a task without a call stack and for a level that isn't known; either
       // leaves the row empty.
       const int32_t least = stack ? stack->LowestStackLevel() : -1;
       return least < 0 ? std::string() : FormatByteSize(least);
     }},
    {kShortagesWatch, 14, [](const WatchPlace&, int16_t) { return DescribeShortages(); }},
    {kWebCacheWatch, 15,
     [](const WatchPlace&, int16_t) {
       return WebServerRuns() ? TwoNumbers(kPagesAndShareText, std::ssize(gWebPageCache.Entries()),
                                           gWebPageCache.PercentUsed())
                              : std::string(kNothing);
     }},
    {kWebElapsedWatch, 16, [](const WatchPlace&, int16_t) { return WebElapsed(); }},
    {kWebHitsWatch, 17, [](const WatchPlace&, int16_t) { return WebHits(); }},
    {kWebProcessesWatch, 18,
     [](const WatchPlace&, int16_t) {
       return WebServerRuns()
                  ? TwoNumbers(kNowAndAtMostText, CountWebProcesses(), gWebServer.mostProcesses)
                  : std::string(kNothing);
     }},
    {kMachineMemoryWatch, 19,
     [](const WatchPlace&, int16_t index) { return MemoryOfMachine(index); }},
    {kRequestsWatch, 21,
     [](const WatchPlace&, int16_t index) {
       return Grouped(
           index == kOfProcess ? gLinkHost.Current().requestCount : gRequestStatistics.requests,
           "### ### ### ### ##0");
     }},
    {kRequestRateWatch, 23,
     [](const WatchPlace&, int16_t) { return RateOfPeriod(gRequestStatistics.last.requests); }},
    {kBytesReceivedWatch, 24,
     [](const WatchPlace&, int16_t) {
       return RateOfPeriod(gRequestStatistics.last.bytesReceived);
     }},
    {kBytesSentWatch, 25,
     [](const WatchPlace&, int16_t) { return RateOfPeriod(gRequestStatistics.last.bytesSent); }},
    {kNetworkTimeWatch, 26,
     [](const WatchPlace&, int16_t index) {
       const NetworkStatistics::Period& last = gNetworkStatistics.last;
       return TimeOfPeriod(last.microseconds[size_t(index)], last.calls[size_t(index)]);
     }},
    {kSchedulerTimeWatch, 26,
     [](const WatchPlace&, int16_t index) {
       const ProfileCounts& last = LastProfile();
       return TimeOfPeriod(last.microseconds[size_t(index)], last.calls[size_t(index)]);
     }},
    {kTrafficWatch, 27, [](const WatchPlace&, int16_t index) { return TrafficRate(index); }},
};

// Those of which there are several, and what each is called.
int16_t CountOf(WatchKind kind) {
  switch (kind) {
    case kMachineMemoryWatch: return 2;
    case kNetworkTimeWatch: return kZvNetSelectors;
    case kSchedulerTimeWatch: return kProfileCategories;
    case kTrafficWatch: return static_cast<int16_t>(std::size(kTrafficNames));
    default: return 1;
  }
}

std::string PartName(WatchKind kind, int16_t index) {
  const auto part = static_cast<size_t>(index);
  switch (kind) {
    // There may be more selectors than names; one beyond the list gets an empty name. A negative
    // index turns into a huge size_t and ends the same way.
    case kNetworkTimeWatch: return part < std::size(kSelectorNames) ? kSelectorNames[part] : "";
    case kSchedulerTimeWatch: return ProfileCategoryName(static_cast<ProfileCategory>(index));
    case kTrafficWatch: return kTrafficNames[part];
    default: return {};
  }
}

class AWatchFact final : public AWatch {
 public:
  explicit AWatchFact(const Fact& fact, int16_t index = 0) : fFact(fact), fIndex(index) {}

  WatchKind GetKind() const override { return fFact.kind; }
  std::string GetName(const WatchPlace&) const override {
    // The second row of these two kinds has a whole name of its own, one number further: free
    // memory of the machine is 19 + 1 = 20, the requests of the process 21 + 1 = 22.
    const bool isNextName = (fFact.kind == kMachineMemoryWatch && fIndex == 1) ||
                            (fFact.kind == kRequestsWatch && fIndex == kOfProcess);
    return TextOf(kProgramFactTexts[fFact.name + int{isNextName}]) + PartName(fFact.kind, fIndex);
  }
  WatchValue GetValueText(const WatchPlace& place) override {
    // Outside a task there is nobody to ask, so the value stays empty.
    return CurrentTaskUser() ? WatchValue{fFact.tell(place, fIndex)} : WatchValue{};
  }
  bool HasElements(const WatchPlace& place) override { return !GetElements(place).empty(); }
  WatchList GetElements(const WatchPlace& place) override {
    return fFact.open && CurrentTaskUser() ? fFact.open(place) : WatchList();
  }

  // The numbers of requests can begin anew.
  bool CanEditValue(const WatchPlace&) override { return fFact.kind == kRequestsWatch; }
  std::string GetEditedText(const WatchPlace&) override { return std::to_string(RequestCount()); }
  bool SetValueFromText(const std::string& text, const WatchPlace&) override {
    OwnedValue count;
    // The type is set beforehand because it tells ParseValueText what to read the text as. A
    // negative number is refused, since the counter is unsigned and would take it for a huge one.
    count.type = kZvLongint;
    count.longint = 0;
    if (fFact.kind != kRequestsWatch || !ParseValueText(text, count) || count.longint < 0)
      return false;
    RequestCount() = static_cast<uint64_t>(count.longint);
    return true;
  }

  // Reads exactly what WriteTo writes: an index for kinds that have several rows, nothing for the
  // rest. If the two differ, whatever follows in the stream is read from the wrong place. The
  // range runs from -1 for requests and from 0 for the others up to CountOf - 1.
  int32_t ReadFrom(VStreamVIT& stream, int32_t) override {
    constexpr int32_t kDamaged = -1;
    if (!IsNumbered()) return 0;
    const int32_t error = stream.GetWord(fIndex);
    const int16_t least = fFact.kind == kRequestsWatch ? kOfProcess : int16_t{0};
    return error || (fIndex >= least && fIndex < CountOf(fFact.kind)) ? error : kDamaged;
  }
  int32_t WriteTo(VStreamVIT& stream) const override {
    return IsNumbered() ? stream.PutWord(fIndex) : 0;
  }

 private:
  // Requests are named apart because CountOf gives 1 for them, yet index 0 and -1 have to be told
  // apart in a stream.
  bool IsNumbered() const { return fFact.kind == kRequestsWatch || CountOf(fFact.kind) > 1; }
  // Gives the counter itself, not a copy, so SetValueFromText can assign to it. Which link is the
  // current one is asked at each call.
  uint64_t& RequestCount() const {
    return fIndex == kOfProcess ? gLinkHost.Current().requestCount : gRequestStatistics.requests;
  }

  // Refers to an entry of kFacts, which lasts as long as the program.
  const Fact& fFact;
  int16_t fIndex;
};

void AddFacts(WatchList& facts, std::initializer_list<WatchKind> kinds) {
  for (const WatchKind kind : kinds) {
    // The result of the search is used unchecked, so every kind passed in must have an entry in
    // kFacts.
    const Fact& fact = *std::ranges::find(kFacts, kind, &Fact::kind);
    for (int16_t index = 0; index < CountOf(kind); ++index)
      facts.push_back(std::make_shared<AWatchFact>(fact, index));
  }
}

}  // namespace

// The index is 0 at first; for a kind with several rows, ReadFrom can set another one afterwards.
std::shared_ptr<AWatch> NewFactWatch(WatchKind kind) {
  const auto fact = std::ranges::find(kFacts, kind, &Fact::kind);
  return fact == std::end(kFacts) ? nullptr : std::make_shared<AWatchFact>(*fact);
}

// The order in the braces is the order of the rows. kSelfWatch is in none of these groups and is
// had from NewFactWatch. While statistics are off, network and scheduler times give an empty list
// and the request counts only their two totals.
WatchList FactsOf(int32_t category) {
  WatchList facts;
  const bool isCounted = StatisticsAreOn();
  switch (category) {
    case kInformation:
      AddFacts(facts, {kDefaultTableWatch, kFormEventWatch, kTransactionWatch, kManyToOneWatch,
                       kOneToManyWatch, kDestinationWatch, kQueryLimitWatch, kStackSpaceWatch,
                       kLeastStackWatch, kFreeMemoryWatch, kShortagesWatch, kMachineMemoryWatch});
      break;
    case kRequestCounts:
      AddFacts(facts, {kRequestsWatch});
      facts.push_back(std::make_shared<AWatchFact>(
          *std::ranges::find(kFacts, kRequestsWatch, &Fact::kind), kOfProcess));
      if (isCounted) AddFacts(facts, {kRequestRateWatch, kBytesReceivedWatch, kBytesSentWatch});
      break;
    case kNetworkTimes:
      if (isCounted) AddFacts(facts, {kNetworkTimeWatch});
      break;
    case kSchedulerTimes:
      if (isCounted) AddFacts(facts, {kSchedulerTimeWatch});
      break;
    case kWebFacts:
      AddFacts(facts, {kWebFileWatch, kWebCacheWatch, kWebElapsedWatch, kWebHitsWatch,
                       kWebProcessesWatch});
      break;
    case kTraffic: AddFacts(facts, {kTrafficWatch}); break;
    default: break;
  }
  return facts;
}

bool StatisticsAreOn() { return gNetworkStatistics.isOn; }

// Both are switched together, so that StatisticsAreOn can answer for the profile of the scheduler
// too while it looks only at the network flag.
void SwitchStatistics(bool on) {
  gNetworkStatistics.isOn = on;
  SetProfiling(on);
}

void InstallFacts() {
  AtMemoryPressure(kNoteInDebugger, [](int32_t) {
    // The minute is moved on first; otherwise this shortage would be added to a minute that is
    // already over.
    gShortages.Follow();
    ++gShortages.now;
    return int32_t{0};
  });
}

}  // namespace zv
