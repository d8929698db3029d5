/*
 * Creates structure files for plug-ins and adds tables, fields and relations to them. CreateFile
 * makes the file, fills it with default resources, opens a resource file beside it and answers
 * both numbers; if the defaults or the resource file fail, the new structure is closed and
 * deleted. The calls that add single things then name the file in shortArg1. Adding a table with
 * all its fields takes no file number and goes on to its default forms.
 */
#include <algorithm>
#include <string>
#include <tuple>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/structure_builder.h"
#include "data/structure/tables.h"
#include "lang/interp/scheduler/scheduler_settings.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "plugins/services/services.h"
#include "plugins/services/table_service.h"
#include "shell/design_host.h"
#include "shell/preferences/font_settings.h"
#include "toolbox/core/password_scrambling.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

using Call = HostCallBlock;

constexpr OSType kStructureKind = "BAS5"_4;
constexpr int16_t kNoFile = -1;

// --- A new file ---

StructurePrefs NewStructurePrefs() {
  constexpr uint8_t kVersion = 15;
  // 15 minutes of 60 seconds with 60 ticks each: 15 * 60 * 60 = 54000.
  constexpr int32_t kQuarterOfAnHour = 54000;  // ticks
  constexpr int16_t kWebPort = 8080;
  // Bottom and right lie before top and left, so the rectangle is empty.
  constexpr Rect kNowhere{0, 0, -1, -1};
  // The struct is stored byte for byte; the braces keep fields that are not set below from going
  // into the file with chance values.
  StructurePrefs prefs{};
  prefs.options[0] = 0x19;  // listings, with the title printed
  prefs.options[1] = 0x0E;  // passwords may change; older ways of forms are off
  prefs.kind = prefs.version = kVersion;
  prefs.check = kStructureCheck;
  for (beRect* place : {&prefs.mainWindow, &prefs.tableWindow, &prefs.designWindows[0],
                        &prefs.designWindows[1], &prefs.toolWindow})
    *place = kNowhere;
  prefs.saveInterval = kQuarterOfAnHour;
  prefs.port = kWebPort;
  prefs.sortsUsers = prefs.startsOldMethods = prefs.dialogLook = prefs.defaultLook = 1;
  return prefs;
}

// What every structure has from the beginning. False: the first of them that failed ended it.
bool CreateDefaultPreferences(int16_t file) {
  // The puts below name no file, so this guard decides where they go.
  const StPseudoResFile current(file);
  const StructurePrefs prefs = NewStructurePrefs();
  const std::string_view prefsBytes(reinterpret_cast<const char*>(&prefs), sizeof prefs);
  // Scrambled once in place, then stored under the ids 0 and 1.
  std::string noUsers(4, '\0');
  ScramblePasswordBlock(noUsers);
  // PutPseudoResource also takes an owned handle, so a bare {} would not say which form is meant;
  // the parameter of the lambda settles it as text.
  const auto put = [](std::string_view bytes, ResType type, int16_t id) {
    return PutPseudoResource(bytes, type, id);
  };
  // The chain stops at the first failure, so the later puts do not run and CreateFile can still
  // read the error of the one that failed. WriteSchedulerPrefs answers with an error code, hence
  // the comparison with 0.
  return put(prefsBytes, kStructureType, 0) && put({}, kTableNamesType, 0) &&
         put("\xFF", "Look"_4, 128) && put(noUsers, kUsersType, 0) && put(noUsers, kUsersType, 1) &&
         put(std::string(20, '\xFF'), kDatabaseMethodsType, 0) &&
         WriteSchedulerPrefs(-1, GetSchedulerSettings()) == 0 &&
         put(FontsOfNewStructure(), "xfon"_4, 0) && put(std::string(2, '\0'), kMenuBarsType, 0) &&
         put({}, kMethodsType, 0) && put(std::string(50, '\0'), kChoiceListsType, 0) &&
         put({}, kTipsType, 0);
}

// The resources that programs have of their own lie in a file beside it.
int16_t CreateResourcesBeside(const FSSpec& structure) {
  // A copy, so the caller's spec keeps the name of the structure, which is still needed to delete
  // it after a failure.
  FSSpec file = structure;
  AppendPascalString(file.name, PView(structure.name), "RSR");
  if (CreateResourceFork(file, gSettings.applicationCreator, kStructureKind, false) != 0)
    return kNoFile;
  // A failed opening gives -1, the same as kNoFile, so the result can go back unchanged.
  return OpenResourceForkOfFile(file, kPermReadWrite);
}

void CopyProgramMark(int16_t file) {
  constexpr ResType kMark = "INZv"_4;
  const StPseudoResFile current(file);
  // GetResource looks in the open resource files, not in the pseudo-resources of the guard above;
  // the mark thus passes from one kind to the other.
  const Handle mark = GetResource(kMark, 1);
  if (!mark) return;
  const std::string_view bytes(*mark, static_cast<size_t>(GetHandleSize(mark)));
  // Saved only if the put worked. A failure is ignored: the new file is handed out without the
  // mark.
  std::ignore = PutPseudoResource(bytes, kMark, 1) && UpdatePseudoResFile(file);
}

void CreateFile(Call& call, int16_t) {
  const char* path = AtAddress<const char>(call.handle);
  // Set before anything can fail, so each early return answers with no files.
  call.shortArg1 = call.shortArg2 = kNoFile;
  FSSpec spec;
  call.error = PathToFileSpec(PView(path), spec, false);
  // Not found is the outcome wanted here. A path that was found gives 0 and is turned into
  // kErrExists; other errors go back as they are.
  if (call.error != kErrNotFound) {  // nothing is made in the place of what exists
    if (call.error == 0) call.error = kErrExists;
    return;
  }
  const int16_t file =
      CreatePseudoResFileFromSpec(spec, gSettings.applicationCreator, kStructureKind);
  // Taken at once, as later calls change the shared error. A file number of 0 means failure here,
  // unlike kNoFile.
  call.error = PseudoResError();
  if (file == 0) return;
  const int16_t resources = CreateDefaultPreferences(file) ? CreateResourcesBeside(spec) : kNoFile;
  if (resources == kNoFile) {
    // Must be read before the closing below, which can change the shared error. ResError is asked
    // only when the pseudo-resources report none, as the resource file may be what failed.
    if (call.error == 0) call.error = PseudoResError() != 0 ? PseudoResError() : ResError();
    // Left in place, the half-made file would make a second try at the same path end in
    // kErrExists.
    std::ignore = ClosePseudoResFile(file, true);
    FSpDelete(spec);
    return;
  }
  CopyProgramMark(file);
  call.shortArg1 = file;
  call.shortArg2 = resources;
}

// --- What goes into it ---

void AddTable(Call& call, int16_t) {
  const NewTable table{.name = PView(call.text),
                       .isVisible = call.flag2 != 0,
                       .left = static_cast<int16_t>(call.long1),
                       .top = static_cast<int16_t>(call.long2)};
  // Copied because shortArg1 names the file on entry and is also passed as the place for the new
  // table's number.
  const int16_t file = call.shortArg1;
  call.error = call.flag1 != 0 ? CreateStructureSubtable(file, table, call.shortArg1)
                               : CreateStructureTable(file, table, call.shortArg1);
}

void AddField(Call& call, int16_t) {
  // The old shortArg2, the field of a subtable, is stored here before the same field of the call
  // is passed on for the new field's number.
  const NewField field{.name = PView(call.text),
                       .table = static_cast<int16_t>(call.long1),
                       .subtableField = call.shortArg2,
                       .type = static_cast<FieldType>(call.long2),
                       .length = static_cast<int16_t>(call.long3),
                       .attributes = static_cast<uint16_t>(call.long4)};
  call.error = CreateStructureField(call.shortArg1, field, call.shortArg2);
}

void AddRelation(Call& call, int16_t) {
  // long1 and long2 name the field that the relation starts from, long3 and long4 the one it leads
  // to.
  call.error =
      CreateStructureRelation(call.shortArg1, {.table = static_cast<int16_t>(call.long1),
                                               .field = static_cast<int16_t>(call.long2),
                                               .relatedTable = static_cast<int16_t>(call.long3),
                                               .relatedField = static_cast<int16_t>(call.long4)});
}

// Which of the templates the forms are made from; empty: the usual one.
PStr<31> InputRecipeOf(const Call& call) {
  // The handle is checked first, and its text is copied into the result, which then no longer
  // depends on it.
  const Handle text = AtAddress<char*>(call.valueHandle);
  return IsHandleValid(text) ? PView(BytesOfHandle(text)) : PView();
}

// 16 bits with their number, then the fields as the structure stores them.
void AddTableWithFields(Call& call, int16_t) {
  const Handle list = HandleOfCall(call);
  const auto size = static_cast<size_t>(GetHandleSize(list));
  // A negative count is taken as 0, and a handle too short for the count itself is not read.
  const size_t count = size < sizeof(be16) ? 0 : size_t(std::max<int>(*HPtr<be16>(list), 0));
  // A count of 3 needs 2 bytes and 3 records; a longer handle passes and its rest is ignored. One
  // with fewer than 2 bytes fails here as well.
  if (size < sizeof(be16) + count * sizeof(FieldRecord)) {
    call.error = kZvNoSuchField;
    return;
  }
  const std::string copy(*list + sizeof(be16), count * sizeof(FieldRecord));  // adding it yields
  int16_t number;
  call.error =
      CreateTableWithFields({reinterpret_cast<const FieldRecord*>(copy.data()), count}, number);
  // Forms are made only for a table that exists, since number is not set before that.
  if (call.error != 0) return;
  // The name of the call chooses the output form's template, and valueHandle the input form's.
  const PStr<31> output = PView(call.name), input = InputRecipeOf(call);
  gDesignHost.EnsureDefaultForms(GetTable(number), nullptr, {output, input});
}

// The first two rows also name handle as the field of the call that carries an address.
constexpr HostService kServices[] = {
    {.selector = kZvAddTableWithFields, .routine = AddTableWithFields, .address = &Call::handle},
    {.selector = kZvCreateStructureFile, .routine = CreateFile, .address = &Call::handle},
    {kZvAddTable, AddTable},
    {kZvAddField, AddField},
    {kZvAddRelation, AddRelation},
};

}  // namespace

void InstallStructureBuildingServices() { RegisterHostServices(kServices); }

}  // namespace zv
