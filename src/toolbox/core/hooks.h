// What the core needs of rooms above it. Each hook works by itself until a higher room fills it in
// its Install...(), which the application calls at start-up.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "platform/intl_records.h"
#include "platform/types.h"
#include "platform/ui_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VArrayString;
class VFileStream;
class VString;
struct TwoByteCollation;
struct VariableRef;

// A file with resources: one of the platform's, or the structure of a database.
class ResourceSource {
 public:
  virtual int16_t GetIDByName(ResType type, const VString& name) = 0;  // -1: none
  // Borrowed; null when missing. `heldByOther`: asks for it to edit it, and learns whether somebody
  // else is doing so.
  virtual Handle GetResource(ResType type, int16_t id, bool* heldByOther = nullptr) = 0;
  virtual void ReleaseResource(Handle resource) = 0;
  // Text `item` of a list, or the single text when it is 0; empty when missing.
  virtual void GetString(VString& text, int16_t listId, int16_t item) = 0;
  // All texts of a list behind those that the array has.
  virtual void AppendStringList(int16_t id, VArrayString& texts) = 0;

 protected:
  ~ResourceSource() = default;
};

// A file as streams use it. Results are 0 or file error codes.
class StreamFile {
 public:
  enum Permission : int16_t { kRead = 1, kWrite = 2, kReadWrite = 3, kSharedReadWrite = 4 };

  virtual bool IsOpen() = 0;
  virtual bool MayWrite() = 0;  // open with write access
  virtual int32_t Open(int16_t permission, bool resourceFork) = 0;
  virtual int32_t Close() = 0;

  virtual int64_t GetSize() = 0;
  virtual int32_t SetSize(int64_t size) = 0;
  virtual int32_t SetPosition(int64_t position) = 0;
  virtual int32_t GetData(void* bytes, int32_t& count) = 0;  // 200: fewer bytes were there
  virtual int32_t PutData(const void* bytes, int32_t count) = 0;

  // The one stream that writes the file, if any. The file flushes it before it reads, and answers
  // its size. Attaching none always works; 202: another one is attached.
  virtual VFileStream* AttachedStream() = 0;
  virtual int32_t AttachStream(VFileStream* stream) = 0;

 protected:
  ~StreamFile() = default;
};

// What start-up and the open database settle and all rooms read.
struct OrderingTables {
  uint8_t classes[256];  // equal for characters that differ in case or accents alone
  uint8_t order[256];    // of classes, and of the characters within one
};

enum SortMode : int16_t {
  kSortByTables = 0,
  kSortOneByteKatakana = 10,
  kSortTwoByteKatakana = 11,
  kSortTwoByteHiragana = 12,
  kSortByScript = 128,
  kSortGerman = 130,
};

struct Settings {
  // Texts.
  bool twoByteScript = false;
  SortMode sortMode = kSortByTables;
  const OrderingTables* ordering = nullptr;  // none: the platform's order
  const OrderingTables* alternateOrdering = nullptr;
  const TwoByteCollation* twoByteCollation = nullptr;  // none: the platform compares
  // In two-byte scripts: the items of the language's list of symbols, by the code of their first
  // characters.
  std::span<const int16_t> symbolsByFirstCharacter;
  char wildcard = '@';
  bool wildcardOnlyAtEnds = false;
  PStr<31> interprocessPrefix = "<>";

  // Numbers.
  char decimalSeparator = '.';
  char thousandsSeparator = ',';
  char listSeparator = ';';
  int16_t realNoiseDigits = 5;  // last digits of a real that may be noise of its conversion
  double realTolerance = 1e-6;
  uint16_t zeroDigits[3] = {'0', 0, 0};  // the zeros of the digit sets
  // See number_format.h; the decimal point is the separator above.
  char patternCharacters[10] = {'#', '^', '*', '0', '.', ';', ' ', '&', 0, '-'};

  // Dates and times.
  DateOrder dateOrder = kMonthDayYear;
  char dateSeparator = '/';
  char timeSeparator = ':';
  PStr<15> morning = "AM", afternoon = "PM";
  // Years of two digits from the pivot on belong to the century, those below to the next.
  int16_t century = 19, centuryPivot = 30;

  // Screen.
  int16_t applicationFont = 1;
  int16_t interfaceFont = 0, interfaceFontSize = 12;
  int16_t look = 0;                      // 0: no database is open
  Rect defaultWindow{60, 20, 460, 620};  // global; for windows without a place of their own
  bool drawingForPrinter = false, drawingForWeb = false;
  bool inBackground = false;           // another program is in front
  bool formsRunRightToLeft = false;    // unless a form keeps its direction
  bool dialogsRunRightToLeft = false;  // the program's own, when forms do

  int32_t applicationVersion = 0;
  OSType applicationCreator = 0;
};
inline Settings gSettings;

// Where the variables of compiled code lie: those of the running process, and those of all of them.
// References to one hold a tag and an offset in place of a name, see typed_value.h.
struct CompiledVariables {
  bool (*AreUsed)() = [] { return false; };  // whether the database runs compiled
  int32_t (*BaseOfTag)(uint8_t tag) = [](uint8_t) { return 0; };  // to be added to the offset
  bool (*HaveOffset)(uint8_t tag, int32_t offset) = [](uint8_t, int32_t) { return false; };
  // A reference that holds an address receives the offset and its tag.
  void (*MakeRelative)(VariableRef&) = [](VariableRef&) {};
};
inline constinit CompiledVariables gCompiledVariables;

// Objects of the toolbox, made at start-up in this order and destroyed in the reverse one.
enum StartStep {
  kStartLanguages,
  kStartEngine,
  kStartSystem,
  kStartKeyboard,
  kStartFonts,
  kStartCursor,
  kStartTips,
  kStartClipboard,
  kStartLooks,
  kStartMenus,
  kStartTextEngines,
  kStartSteps,
};
// `start` answers false when the program can't run without what it should have made.
void AtToolboxStart(StartStep step, bool (*start)(), void (*stop)());

// Caches that are given up, in this order, when memory is short. Each is told how many bytes are
// still wanted and answers how many it freed. It may touch only what can be emptied at any time,
// and must not yield.
enum PressureStep {
  kFreePictures,
  kFreeIcons,
  kFreeStructureResources,
  kFreeCompiledCode,
  kFreeWebPages,  // always asked
  kFreePlugins,
  kFreeRecordBlocks,
  kFreeOffscreen,
  kNoteInDebugger,  // always asked
  kPressureSteps,
};
void AtMemoryPressure(PressureStep step, int32_t (*release)(int32_t wanted));

// Told of forms and methods that are about to be freed, which the debugger may be showing.
using HandleNotice = void (*)(Handle);
inline constinit HandleNotice gBeforeDispose = [](Handle) {};

// One call of the structure's resources. Each operation reads and fills what it needs.
struct StructureCall {
  int16_t file = -1;
  bool flag = false;  // in: take it for editing; out: somebody else holds it
  PStr<255> name;
  Handle handle = nullptr;
  OSErr error = 0;
  ResType type = 0;
  int32_t id = 0;      // or an index
  int32_t result = 0;  // a count or a size
};

// The structure of the open database: its resources, tables and fields. Default: none is open.
struct Structure {
  static void NoFile(StructureCall& call) { call.error = -4; }
  void (*Get)(StructureCall&) = NoFile;
  void (*GetIndexed)(StructureCall&) = NoFile;
  void (*Info)(StructureCall&) = NoFile;
  void (*Count)(StructureCall&) = NoFile;
  void (*IdList)(StructureCall&) = NoFile;
  void (*NameList)(StructureCall&) = NoFile;
  void (*SetName)(StructureCall&) = NoFile;
  void (*Remove)(StructureCall&) = NoFile;

  bool (*IsOpen)() = [] { return false; };
  // Borrowed; null when missing.
  Handle (*GetResource)(ResType, int16_t id) = [](ResType, int16_t) -> Handle { return nullptr; };
  // Replaces or adds, and writes the file.
  OSErr (*PutResource)(ResType, int16_t id, std::string_view bytes) =
      [](ResType, int16_t, std::string_view) -> OSErr { return -1; };
  OSErr (*RemoveResource)(ResType, int16_t id) = [](ResType, int16_t) -> OSErr { return 0; };
  int16_t (*UniqueId)(ResType) = [](ResType) -> int16_t { return -1; };

  // Tables and fields count from 1; names are empty when there is none.
  int16_t (*TableCount)() = []() -> int16_t { return 0; };
  int16_t (*FieldCount)(int16_t table) = [](int16_t) -> int16_t { return 0; };
  PStr<31> (*TableName)(int16_t table) = [](int16_t) { return PStr<31>(); };
  PStr<31> (*FieldName)(int16_t table, int16_t field) = [](int16_t, int16_t) { return PStr<31>(); };

  int16_t (*CurrentUser)() = []() -> int16_t { return 1; };

  // ":list,item" as that text of the structure.
  PStr<255> (*ResolveStringListReference)(PView) = [](PView) { return PStr<255>(); };
};
inline constinit Structure gStructure;

// A dialog form of the application. Its objects have names, such as "mess0".
class Dialog {
 public:
  virtual ~Dialog() = default;
  virtual void SetText(const char* object, PView text) = 0;
  virtual PStr<255> GetText(const char* object) = 0;
  virtual void SetLong(const char* object, int32_t value) = 0;
  virtual int32_t GetLong(const char* object) = 0;
  virtual void Enable(const char* object, bool enabled) = 0;
  virtual void Show(const char*, bool) {}
  // A list in which the user selects one text.
  virtual void SetList(const char*, std::span<const PStr<31>>) {}
  virtual PStr<31> GetSelected(const char*) { return {}; }  // empty: none
  virtual void Focus(const char*) {}
  // Characters of a text, from 0.
  virtual void SelectText(const char*, int32_t /*start*/, int32_t /*end*/) {}
  // Waits until the user acts on an object, whose name comes back. False: the dialog has ended.
  virtual bool Step(PStr<31>& hit) = 0;
  virtual bool WasCancelled() = 0;  // also true when the form could not be opened
};

// Default: texts go to the error output, and everything counts as cancelled.
struct DialogHost {
  static std::unique_ptr<Dialog> OpenNone(const char* form, WindowRef parent);
  static void Print(PView message);

  std::unique_ptr<Dialog> (*Open)(const char* form, WindowRef parent) = OpenNone;
  // The system's own alert, which needs no form.
  void (*Note)(PView message) = Print;
  // Shows the resource and waits for a click, without yielding; goes on when it can't be shown.
  void (*MemoryIsLow)(int16_t dialogId) = [](int16_t) { Print("Memory is low."); };

  // Tells the server that the user may take so many seconds, in which the program can't answer it.
  void (*ExpectPause)(int32_t seconds) = [](int32_t) {};

  // Levels nest; the innermost title is shown. Updating answers false when the user wants to stop.
  void (*OpenProgress)(PView title) = [](PView) {};
  bool (*UpdateProgress)(int32_t value, int32_t maximum) = [](int32_t, int32_t) {
    gProcesses.YieldIfSliceElapsed();
    return true;
  };
  void (*CloseProgress)() = [] {};
};
inline constinit DialogHost gDialogHost;

// Windows by the process that owns them. Default: there are none.
struct WindowHost {
  WindowRef (*FrontWindow)() = []() -> WindowRef { return nullptr; };    // of all processes
  WindowRef (*FrontDocument)() = []() -> WindowRef { return nullptr; };  // or dialog
  WindowRef (*FrontVisible)() = []() -> WindowRef { return nullptr; };   // no floating palette
  ProcessNumber (*ProcessOf)(WindowRef) = [](WindowRef) { return 0; };
  int32_t (*KindOf)(WindowRef) = [](WindowRef) { return 0; };  // of its entry; 0: not registered
  bool (*IsActive)(WindowRef) = [](WindowRef) { return false; };
  void (*Select)(WindowRef) = [](WindowRef) {};
  void (*Show)(WindowRef) = [](WindowRef) {};
  void (*Close)(WindowRef) = [](WindowRef) {};  // and forgets it
  void (*AllowInFront)(WindowRef, bool) = [](WindowRef, bool) {};
  void (*SetTitle)(WindowRef, PView title) = [](WindowRef, PView) {};
  // In the user environment, while its process lets the user work.
  bool (*ShowsTableTitles)() = [] { return false; };

  void (*SetLookColours)() = [] {};  // the current port gets those of the look's windows
  void (*SetMenuBar)(int16_t index) = [](int16_t) {};  // of the running process
  int16_t (*ToolBarHeight)() = []() -> int16_t { return 0; };
  void (*CloseSplash)() = [] {};
};
inline constinit WindowHost gWindowHost;

}  // namespace zv
