// A structure as its resources hold it: settings, tables, fields and lists of forms.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Also the types of the values in records. No other types exist for fields.
enum FieldType : uint8_t {
  kAlphaField = 0,
  kRealField = 1,
  kTextField = 2,
  kPictureField = 3,  // its values have the type kZvPicture
  kDateField = 4,
  kBooleanField = 6,
  kSubtableField = 7,
  kIntegerField = 8,
  kLongintField = 9,
  kTimeField = 11,
  kInteger64Field = 25,
  kBlobField = 30,
};

constexpr bool IsHandleField(uint8_t type) {
  return type == kTextField || type == kPictureField || type == kBlobField;
}
// Bytes of a value in the data of a record. Alphas count as empty ones, what lies in handles as 0.
int16_t FieldDataSize(uint8_t type);
// Values that have an order: by them records are found and related.
bool IsIndexableType(uint8_t type);

enum FieldAttribute : uint8_t {
  kFieldInvisible = 0x01,
  kFieldIndexUnusable = 0x02,
  kFieldEnterable = 0x04,
  kFieldModifiable = 0x08,
  kFieldHasChoiceList = 0x10,
  kFieldMandatory = 0x20,
  kFieldUnique = 0x40,
  kFieldIndexed = 0x80,
};

enum RelationFlag : uint8_t {
  kRelationFillsNewRecords = 0x01,  // the related value goes into new records
  kRelationPresent = 0x02,          // the field relates to another one
  kRelationTarget = 0x10,           // a field of another table relates to this one
  kRelationAutoOneToMany = 0x20,
  kRelationAutoManyToOne = 0x40,
};

struct RelatedField {
  be16 table, field;
};

// A field in the resource of its table.
struct FieldRecord {
  PStr<31> name;
  uint8_t type;
  uint8_t filler1;
  be16 length;  // how many characters an alpha has
  be16 offset;  // in the data of a record
  be16 filler2;
  union {
    RelatedField related;    // zeros: none
    Ref32<Handle> subtable;  // of a subtable field, while the structure is open
  };
  be16 index;  // the server's reference of it
  be16 choiceList;
  uint8_t attributes;  // FieldAttribute; a subtable field has its resource's id in these two bytes
  uint8_t relationFlags;  // RelationFlag
  // Subtables between the related table and the related field. The path leads through them and ends
  // with the field; the related field is then a subtable.
  be16 relatedDepth;
  be16 relatedPath[4];
  be16 display;
  be16 filler3;
  be16 relationChoice;  // what the dialog shows that lets the user choose among related records

  bool IsSubtable() const { return type == kSubtableField; }
  bool IsInvisible() const;
  bool IsIndexed() const { return !IsSubtable() && attributes & kFieldIndexed; }
  bool HasRelation() const { return !IsSubtable() && related.table > 0 && related.field > 0; }
  // To a field of the related table itself, so that a whole record is related.
  bool RelatesToRecord() const { return HasRelation() && relatedDepth == 0; }
  // What is typed into it is the beginning of the related value.
  bool RelatesByWildcard() const { return HasRelation() && display & 0x8000; }
  int16_t SubtableResource() const;
};
static_assert(sizeof(FieldRecord) == 66);

// The resource 'FIZv' of a table or subtable; its fields follow.
struct TableRecord {
  be16 fieldCount;
  be16 methodId;  // 'CCZv' of its trigger; 0: none
  be16 formList;  // id of its 'TFZv'
  be16 number;    // of the table; 0: it is a subtable
  uint8_t hasHandles, hasSubtables;
  Ref32<Handle> forms;  // the 'TFZv' itself, while the structure is open
  beRect box;           // in the structure window
  be16 dataSize;        // of a record, without what lies in handles
  uint8_t triggers[4];
  be16 filler;
};
static_assert(sizeof(TableRecord) == 30);

// A form in the list 'TFZv' of its table.
struct FormRecord {
  PStr<31> name;
  be16 id;  // of its 'FOZv'
  be16 menuBar;
  uint8_t filler1[4];
  be16 methodId;  // of its 'CCZv'; 0: none
  be16 objectCount;
  be16 owner;
  be16 accessGroup;
  uint8_t layout[144];
  be16 version;  // of the settings that follow
  uint8_t filler2[2];
  be16 usage;  // 0: any; 1 and 3: one record, on the screen and on paper; 2 and 4: lists
  uint8_t filler3[9];
  uint8_t flags;
  uint8_t design[10];
  be16 breakCount, headerLevels;
  // Where the bands of a list end, from the top of the form.
  be16 footerEnd, headerEnd, detailEnd, breakEnd;
  uint8_t breakLevels[38];
  uint8_t redrawsHighlight;  // else highlighted rows are inverted
  uint8_t filler4;

  bool IsHidden() const { return flags & 1; }  // not shown in lists
};
static_assert(sizeof(FormRecord) == 270);

struct FormListRecord {
  be16 count;
  be16 outputForm, inputForm;  // those used unless another is set; positions from 1
};
static_assert(sizeof(FormListRecord) == 6);

// 'PRZv' 0: the settings, then a TableEntry for each table.
enum class StartMode { kDesign = 0, kUserEnvironment = 1, kCustomMenus = 2 };

struct StructurePrefs {
  be16 tableCount;
  uint8_t options[2];  // the first one: also a StartMode, in the upper two bits
  uint8_t kind;        // 15
  uint8_t version;
  uint8_t filler1;
  uint8_t hidesUsers;              // who logs in types a name
  uint8_t entersLockedRecords;     // their fields take entries all the same
  uint8_t runsTableMethods;        // in forms; else they are triggers
  be16 check;                      // kStructureCheck in every structure that this system can open
  beRect mainWindow, tableWindow;  // of the user environment, unless the user has his own
  beRect designWindows[2];
  be32 saveInterval;  // ticks
  be32 designGroup;   // who may open the design environment; the high half is not used
  uint8_t filler2[6];
  beRect toolWindow;
  be16 externalGroup;
  be16 port;
  uint8_t sortsUsers;
  uint8_t filler3;
  uint8_t startsOldMethods, dialogLook, defaultLook;
  uint8_t filler4[3];

  StartMode GetStartMode() const { return static_cast<StartMode>(options[0] >> 6); }
  bool NumbersRadioGroups() const { return options[1] & 4; }  // else first letters make them
  // Else an index on a variable that is no array names another variable.
  bool ChecksArrays() const { return options[0] & 1; }
  bool PasswordsMayChange() const { return options[1] & 2; }
  bool HasAutomaticTransactions() const { return options[1] & 0x80; }
};
static_assert(sizeof(StructurePrefs) == 78);

constexpr int16_t kStructureCheck = 4444;

struct TableEntry {
  be16 definition;       // id of the table's 'FIZv'
  be16 accessGroups[4];  // by RecordAccess; 0: everybody
  be16 ownerGroup;
  uint8_t isInvisible;
  uint8_t filler;
};
static_assert(sizeof(TableEntry) == 14);

}  // namespace zv
