// The application as the toolbox asks for it: its database, variables, processes, windows and
// dialogs. Without an application numbers are 0, texts empty and values null.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/ui/ui_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/resource_source.h"
#include "toolbox/core/string.h"
#include "toolbox/core/typed_value.h"
#include "toolbox/core/value.h"

namespace zv {

class VFolder;
class VMacResFile;
class VDesignResFile;

// Enters the engine and the cursor in the start of the toolbox.
void InstallBridge();

namespace VEngine {

// After another database was opened.
void Refresh();
void Forget();

// Null before the toolbox starts.
VMacResFile* GetHostResFile();       // the application's own resources, and all behind them
VDesignResFile* GetDesignResFile();  // the structure
VMacResFile* OpenSharedResFile();    // null: there is none
void CloseSharedResFile();

bool KeepsUntypedValues();  // the application gives each record its type itself

// --- Tables and fields ---

// The order and names that the database shows to its users, or the real ones.
enum Numbering : bool { kRealStructure = false, kShownStructure = true };

constexpr int16_t kNoField = -1;

int16_t CountTables(Numbering numbering);
int16_t CountTableFields(int16_t table, Numbering numbering);
int16_t GetFieldInfo(int16_t table, int16_t field, Numbering numbering);  // its type, or kNoField
void GetTableName(VString& name, int16_t table, Numbering numbering);
void GetFieldName(VString& name, int16_t table, int16_t field, Numbering numbering);
void GetFieldLabel(VString& label, int16_t table, int16_t field, Numbering);  // "[Table]Field"
void FindField(const VString& name, int16_t& table, int16_t& field, Numbering numbering);
int16_t FindTable(const VString& name, Numbering numbering);
// From the shown numbers to the real ones, when the two differ.
bool MapFieldNumber(int16_t& table, int16_t& field);

// --- Records of the running process ---

void CreateRecord(int16_t table);
void StoreRecord(int16_t table);
int16_t GotoTableRecord(int16_t table, int32_t position, bool loads, bool follows);  // an error
int32_t GetTableValue(int16_t table);                  // the records of its selection
int32_t GetTableValue2(int16_t table, int16_t field);  // the subrecords of the current record
std::unique_ptr<VValue> GetFieldValue(int16_t table, int16_t field, Numbering numbering);
std::unique_ptr<VValue> GetFieldValueAt(int16_t table, int16_t field, int32_t subfield,
                                        int32_t subrecord, Numbering numbering);
bool SetFieldValue(const VValue& value, int16_t table, int16_t field, Numbering numbering);

// --- Variables of the language ---

enum class NameScope : int32_t {
  kProcess = 1,       // the name is taken as it is
  kInterprocess = 2,  // the same
  kByPrefix = 10,     // "<>" or the diamond: interprocess; "$": local, which can't be reached
};
std::unique_ptr<VValue> GetVariableByName(const VString& name, NameScope scope);
bool SetVariableByName(const VValue& value, const VString& name, NameScope scope,
                       bool replaces = false);
void RedrawVariable(const VString& name, NameScope scope);
// Null: the formula has a fault.
std::unique_ptr<VValue> EvaluateToValue(const VString& formula);

void ReleaseValue(TypedValue& record);  // one that the application has filled

// --- Processes ---

void Yield(int32_t count = 0);  // above 0: so often, and only when the time slice has elapsed
void DelayProcess(int32_t ticks, ProcessNumber process = 0);  // 0: the running one
ProcessNumber GetCurrentProcess();
// Of the stack. Below the minimum the application has told the user.
int32_t GetFreeStackBytes(int32_t minimum);
void PostEvent(VObject* event, ProcessNumber process);
VObject* GetCurrentEvent();          // null: none
ProcessNumber GetKeyEventProcess();  // that takes all keys; 0: none

// --- Alerts and system dialogs ---

void BeginSystemDialog();
void EndSystemDialog();
void Alert(const VString& text);
bool AlertOK(const VString& question);
bool AlertOKFromResource(ResourceSource& file, int16_t list, int16_t item);

// The value shows first, and receives what was typed. Empty titles: the usual ones.
struct TextRequest {
  const VString& prompt;
  const VString* confirmTitle = nullptr;
  const VString* cancelTitle = nullptr;
  bool showsValue = true;
};
bool RequestText(const TextRequest& request, VValue& value);

// --- Windows, menus and the interface ---

// A help tip beside the area, or at the point; both in the coordinates of the current window.
void ShowTip(const VString& text, const Rect& area, const Point* point = nullptr);
// The standard edit commands: EditBits of those that are possible, and "Undo Move", "Redo Move".
void SetMenuEnableBits(int32_t bits, const VString& undo, const VString& redo);
// For windows that are made next.
enum HostWindowClass : int32_t { kUsualWindow = 0, kFloatingHostWindow = 2, kDropDownWindow = 8 };
void SetNextWindowClass(HostWindowClass windowClass);
void SetWindowState(WindowRef window, bool active);
int16_t GetHostState();  // the look that the toolbox draws in, see GetLookHandler
void GetToolBarInfo(bool& isShown, int32_t& height);
constexpr char GetSeparatorChar() { return '@'; }

// --- The user and places on disk ---

int16_t GetCurrentUserId();
void GetCurrentUserName(VString& name);
// A file or folder of the application, borrowed; null: there is none of that kind.
VObject* GetHostItem(int32_t kind, bool creates);
std::unique_ptr<VFolder> GetHostFolder();  // with the preferences
void GetHostPath(VString& path);           // of the database
void GetHostFolderPath(VString& path);     // with ":" at the end
bool IsFullPath(const VString& path);

// --- Printing ---

// `waits`: until the printer is free. `owned`: the running process had it already. Answers whether
// it was taken for this process, which then gives it back.
bool UsePrintSession(bool waits, bool& owned);
void ReleasePrintSession();

// --- Texts ---

int32_t ParseTime(const VString& text);  // seconds
void FormatReal(double value, const VString& format, VString& text);
void GetDefaultCentury(int32_t& pivot, int32_t& century);
// Answers the number of lines that the text takes at that width.
int16_t MeasureTextLines(const VString& text, int32_t lineWidth, int16_t& height, int16_t& width);

// Whether the process that asks works for the database's own users, not for its designers.
bool IsEnvironmentMode2();

}  // namespace VEngine
}  // namespace zv
