// A label that is being designed, without a window: what its canvas, its tools and the fields of
// the editor share.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "iff/document_history.h"
#include "labels/label.h"
#include "labels/label_elements.h"
#include "shell/user_documents.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum LabelTool : int16_t {
  kLabelArrow = 1,
  kRectangleTool = 2,  // these four draw the element of the same LabelKind
  kRoundRectangleTool = 3,
  kOvalTool = 4,
  kLineTool = 5,
  // From here on they are done at once.
  kAlignRight = 6,
  kAlignLeft = 7,
  kAlignBottom = 8,
  kAlignTop = 9,
  kCentreDownwards = 10,
  kCentreSideways = 11,
  kSpaceDownwards =
      12,  // with Shift between upper edges, with Option lower ones, with both centres
  kSpaceSideways = 13,
  kBringToFront = 14,  // with Shift one place only
  kSendToBack = 15,
  kDuplicate = 16,
};
constexpr int16_t kLabelTools = 16;
std::string NameOfLabelTool(int16_t tool);

// For the Edit menu; numbers of texts.
enum class LabelChange : int16_t {
  kMove = 1,
  kResize = 2,
  kAdd = 3,
  kDelete = 4,
  kCut = 5,
  kPaste = 6,
  kLook = 7,
  kFrame = 8,
  kSheet = 9,
  kOpen = 10,
};

class LabelDesign {
 public:
  LabelDesign(int16_t table, Label label);

  const int16_t table;
  Label label;
  PStr<255> documentPath;           // where it was stored last; empty: nowhere
  DocumentVersion documentVersion;  // of what lies there
  LabelLook look;                   // that new elements get
  int16_t tool = kLabelArrow;

  // Told after each change, and when others are selected.
  std::function<void()> changed = [] {};

  // To be called when something of the label is different.
  void Changed(LabelChange change, UndoSeries series = kNoSeries);
  void Changed(std::string_view name, UndoSeries series = kNoSeries);
  void SelectionChanged();

  DocumentHistory& History() { return fHistory; }
  void Undo();
  void Redo();

  // A drawing tool is in hand from then on; any other is done at once. False: there was nothing to
  // do.
  bool UseTool(int16_t number);

  bool CanPaste() const;
  void Copy() const;
  void Paste();
  void Delete(LabelChange change = LabelChange::kDelete);

 private:
  bool Arrange(int16_t number);
  bool Read(std::string_view bytes);
  void LeaveDocumentWith(std::string_view step);

  DocumentHistory fHistory;
};

}  // namespace zv
