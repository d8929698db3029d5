// The objects of a form as they are designed and stored. Forms that run have records, which each
// object can make.
//
// Once a form holds an object, nobody changes it: an edit puts a new version in its place, and all
// that share the old one (the steps of undo, copies of the form) keep it as it was.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "forms/model/layout/object_stream.h"
#include "forms/model/records/form_record.h"

namespace zv {

class LayoutObject;
using ObjectRef = std::shared_ptr<const LayoutObject>;

// Names an object of a form through all its versions. 0: none.
using ObjectKey = uint32_t;
ObjectKey NewObjectKey();

// What objects take from their form.
struct FormTraits {
  int16_t look = 0;
  // One of the program's own, which has help tips in string lists and the interface's look.
  bool isProgramForm = false;
  bool keepsReferences = false;  // texts that stand for others aren't replaced by these
};

class LayoutObject : public VObject, public FormObjectHead {
 public:
  // The next version, with the same key.
  virtual std::unique_ptr<LayoutObject> Clone() const = 0;
  virtual FormObjectKind GetRecordKind() const = 0;

  // The data of the object's chunk. Fields were added at its end over time: where an older chunk
  // ends, the rest keeps its value.
  virtual void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) = 0;
  // Objects that are stored in several chunks get those behind their own, until they have all.
  virtual bool NeedsFurtherChunk() const { return false; }
  virtual void ReadFurtherChunk(int32_t /*id*/, ByteReader&) {}
  // Once all of it is there: what older streams meant otherwise.
  virtual void AdaptToStreamVersion(const ObjectStreamReadState&) {}
  // All of them, with what many objects share in front where it changes.
  virtual void WriteObjectChunks(ObjectStreamWriter& stream) const = 0;

  // For the running form. Null: it has none.
  virtual std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const = 0;

  // Ids of the code that its events run: its own first, then that of its parts, as columns are. 0:
  // none. Nothing: it has no events.
  virtual std::vector<int16_t> GetMethods() const { return {}; }
  virtual void SetMethods(const std::vector<int16_t>&) {}  // as many, in the same order
  // Its own, and those of parts with names, as columns are.
  virtual std::vector<PView> GetPartNames() const { return {name}; }

  ObjectKey key = NewObjectKey();
  int16_t look = 0;  // 0: that of the form; -1: the current one of the database
  int16_t lookVariant = 0;
  uint8_t layer = 0;            // of the form editor, 0 to 9
  bool isUserEditable = false;  // also where users may change only some objects
  std::vector<int32_t> themes;  // of the list of properties, which the object belongs to

 protected:
  LayoutObject() = default;
  LayoutObject(const LayoutObject&) = default;

  void FillHead(FormObjectRecord& record, const FormTraits& form) const;
};

class DrawingObject : public LayoutObject {
 public:
  explicit DrawingObject(FormObjectKind shape) : fShape(shape) {}

  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return fShape; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  StoredDrawing drawing;

 protected:
  void FillShape(ShapeRecord& record, const FormTraits& form) const;

 private:
  const FormObjectKind fShape;
};

struct RectObject final : DrawingObject {
  RectObject() : DrawingObject(kRectangleObject) {}
};
struct RoundRectObject final : DrawingObject {
  RoundRectObject() : DrawingObject(kRoundRectObject) {}
};
struct OvalObject final : DrawingObject {
  OvalObject() : DrawingObject(kOvalObject) {}
};
struct LineObject final : DrawingObject {
  LineObject() : DrawingObject(kLineObject) {}
};

struct MatrixObject final : DrawingObject {
  MatrixObject() : DrawingObject(kMatrixObject) {}

  std::unique_ptr<LayoutObject> Clone() const override;
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  int16_t rows = 2, columns = 2;  // at least 1
};

struct StaticTextObject : LayoutObject {
  explicit StaticTextObject(FormObjectKind kind = kTextObject) : fKind(kind) {}

  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return fKind; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  TextLook textLook;
  int16_t styleSheet = -1;  // -1: none
  std::string text;
  Pattern fillPattern{};
  uint8_t fillPatternIndex = 0;  // 0: nothing is painted behind the text

 private:
  const FormObjectKind fKind;
};

struct GroupBoxObj final : StaticTextObject {
  GroupBoxObj() : StaticTextObject(kGroupBoxObject) {}
};

struct ImageObject : LayoutObject, PictureSettings {
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kPictureObject; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  std::shared_ptr<const std::string> picture;  // as it is stored; null: none
};

struct LibraryImageObject final : ImageObject {
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kLibraryPictureObject; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;
};

struct GroupObject final : LayoutObject {
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kGroupObject; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  std::vector<ObjectRef> members;  // which make their own records
};

struct SubFormObject final : LayoutObject, SubformSettings {
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kSubformObject; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  // Of an object without actions: what its options meant then.
  void ConvertOlderOptions();

  bool hasAutoSize = false;  // as its form needs
};

// Fields and variables.
class EditableObject : public LayoutObject, public ControlSettings {
 public:
  std::vector<int16_t> GetMethods() const override { return {objectMethod}; }
  void SetMethods(const std::vector<int16_t>& ids) override { objectMethod = ids.front(); }

  int16_t styleSheet = -1;
  int16_t linesSetting = 0;
  bool verticalScrollBar = false, horizontalScrollBar = false;
  bool isTransparent = false;

 protected:
  void ReadHead(ByteReader& chunk, const ObjectStreamReadState& state);
  void WriteStates(ObjectStreamWriter& stream) const;
  void FillControl(ControlRecord& record, const FormTraits& form) const;
};

class FieldObject final : public EditableObject {
 public:
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kFieldObject; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void AdaptToStreamVersion(const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  int16_t fieldNumber = 0, tableNumber = 0;  // table 0: the form's own
  uint8_t fieldOption = 0;
};

class VarObject final : public EditableObject, public ActiveObjectBody {
 public:
  std::unique_ptr<LayoutObject> Clone() const override;
  FormObjectKind GetRecordKind() const override { return kActiveObject; }
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void AdaptToStreamVersion(const ObjectStreamReadState& state) override;
  void WriteObjectChunks(ObjectStreamWriter& stream) const override;
  std::unique_ptr<FormObjectRecord> MakeRecord(const FormTraits& form) const override;

  void SetObjectType(int32_t type);  // a DisplayType

  uint8_t valueType = 0;   // of the variable, for compilers
  uint8_t drawOption = 0;  // not 0: a list shows without its scroll bar in the editor

 private:
  void ApplyDisplayType(ActiveObjectRecord& record, const FormTraits& form) const;
};

}  // namespace zv
