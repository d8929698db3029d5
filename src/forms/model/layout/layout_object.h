// The objects of a form as they are designed and stored. Forms that run have records, which each
// object can make.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "forms/model/layout/object_stream.h"
#include "forms/model/records/form_record.h"

namespace zv {

class LayoutObject : public VObject, public FormObjectHead {
 public:
  // The data of the object's chunk. Fields were added at its end over time: where an older chunk
  // ends, the rest keeps its value.
  virtual void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) = 0;
  // Objects that are stored in several chunks get those behind their own, until they have all.
  virtual bool NeedsFurtherChunk() const { return false; }
  virtual void ReadFurtherChunk(int32_t /*id*/, ByteReader&) {}
  // Once all of it is there: what older streams meant otherwise.
  virtual void AdaptToStreamVersion(const ObjectStreamReadState&) {}

  // For the running form; the object may give its texts and pictures away. Null: it has none.
  virtual std::unique_ptr<FormObjectRecord> MakeRecord() = 0;

  int16_t look = 0;  // 0: that of the form; -1: the current one of the database
  int16_t lookVariant = 0;
  uint8_t layer = 0;            // of the form editor, 0 to 9
  bool isUserEditable = false;  // also where users may change only some objects

 protected:
  void ReadBounds(ByteReader& chunk);
  void ReadName(ByteReader& chunk);
  void ReadLook(ByteReader& chunk);
  void SetLook(int32_t stored);
  void ReadFlags(ByteReader& chunk);  // the four that end most chunks
  void FillHead(FormObjectRecord& record) const;
};

class DrawingObject : public LayoutObject, public ShapeSettings {
 public:
  explicit DrawingObject(FormObjectKind shape) : fShape(shape) {}

  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

 protected:
  void TakeState(const StoredDrawing& state);
  void FillShape(ShapeRecord& record) const;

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

  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

  int16_t rows = 2, columns = 2;
};

struct StaticTextObject : LayoutObject {
  explicit StaticTextObject(FormObjectKind kind = kTextObject) : fKind(kind) {}

  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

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
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

  OwnedHandle picture;

 protected:
  void ReadPictureOptions(ByteReader& chunk);
};

struct LibraryImageObject final : ImageObject {
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;
};

struct GroupObject final : LayoutObject {
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;  // its members make their own
};

struct SubFormObject final : LayoutObject, SubformSettings {
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

  // Of an object without actions: what its options meant then.
  void ConvertOlderOptions();

  bool hasAutoSize = false;  // as its form needs

 private:
  void ReadActions(ByteReader& chunk);
};

// Fields and variables.
class EditableObject : public LayoutObject, public ControlSettings {
 public:
  int16_t styleSheet = -1;
  int16_t linesSetting = 0;
  bool verticalScrollBar = false, horizontalScrollBar = false;
  bool isTransparent = false;

 protected:
  void ReadHead(ByteReader& chunk, const ObjectStreamReadState& state);
  void ReadFocusBits(ByteReader& chunk);
  void ReadHelpTipPair(ByteReader& chunk, const ObjectStreamReadState& state);
  void ReadEventMask(ByteReader& chunk);
  void FillControl(ControlRecord& record) const;
};

class FieldObject final : public EditableObject {
 public:
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void AdaptToStreamVersion(const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

  int16_t fieldNumber = 0, tableNumber = 0;  // table 0: the form's own
};

class VarObject final : public EditableObject, public ActiveObjectBody {
 public:
  void ReadObjectChunk(ByteReader& chunk, const ObjectStreamReadState& state) override;
  void AdaptToStreamVersion(const ObjectStreamReadState& state) override;
  std::unique_ptr<FormObjectRecord> MakeRecord() override;

  void SetObjectType(int32_t type);  // a DisplayType

 private:
  void ReadVariable(ByteReader& chunk);
  bool ReadTypeBlock(ByteReader& chunk);
  void CompleteBevelFormat();
  void ApplyDisplayType(ActiveObjectRecord& record) const;
};

}  // namespace zv
