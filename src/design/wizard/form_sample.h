// A recipe for new forms: everything about a form but its table and its fields. A value; users call
// it a template.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "design/wizard/button_bar.h"
#include "design/wizard/field_groups.h"
#include "design/wizard/style_set.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum class FormKind : int16_t {
  kEntry = 1,  // one record, on the screen
  kList = 2,
  kPrintedPage = 3,  // for each record
  kPrintedList = 4,
};
constexpr bool IsListKind(FormKind kind) {
  return kind == FormKind::kList || kind == FormKind::kPrintedList;
}
constexpr bool IsPaperKind(FormKind kind) {
  return kind == FormKind::kPrintedPage || kind == FormKind::kPrintedList;
}

enum LayoutOption : uint16_t {
  kColonLabels = 0x0001,
  kShowsTime = 0x0002,  // on paper, as the next two
  kShowsDate = 0x0004,
  kUsualPaper = 0x0008,  // that of the database, in place of the recipe's own
  kOneFieldPerRow = 0x0010,
  kDynamicNames = 0x0020,  // labels follow when fields are renamed
  kKeepsSize = 0x0040,     // of the page; else the form fits its objects
  kLimitsWidth = 0x0040,   // of lists
  kStrictWidth = 0x0080,   // columns that don't fit are left out
  kEntersRelated = 0x0100,
  kSeveralPages = 0x0200,
  kShowsPageNumber = 0x0400,  // on paper
  kWithPicture = 0x0800,      // behind everything
  kWithTitle = 0x1000,
  kShowsRecordNumber = 0x2000,
  kLabelsAbove = 0x4000,
  kLabelsLeft = 0x8000,  // neither of the two: no labels
};

// Related records below the fields.
struct SubformChoice {
  enum Option : uint16_t {
    kSelectsSeveral = 0x01,
    kEntersInList = 0x02,
    kWithButtons = 0x08,  // to add and to edit
    // How its rows are printed: as many as there are, or in the same frame.
    kVariableFrame = 0x10,
    kFixedMultiple = 0x20,
    kFixedTruncated = 0x40,
  };
  // As FillRelatedTablesArray numbers them: n is the subtable in field n, -n table n; 0: no
  // subform.
  int16_t table = 0;
  uint16_t options = 0;
  PStr<31> listForm;

  // A list form that is made together with the form, under the name above.
  struct NewForm {
    int16_t recipe = 0;
    std::vector<int16_t> fields;  // of the related table

    bool operator==(const NewForm&) const = default;
  };
  std::optional<NewForm> newForm;

  bool operator==(const SubformChoice&) const = default;
};

struct FormSize {
  int16_t width = 0, height = 0;  // 0 or less: as the main window has room

  bool operator==(const FormSize&) const = default;
};

// Decorators by their numbers; there is no 9.
constexpr int16_t kPlainStyle = 8, kLastStyle = 11;

struct AFormSample {
  FormKind kind = FormKind::kEntry;
  int16_t id = 0;  // above 0: of the program; below 0: of the structure
  PStr<31> name;

  int16_t decorator = kPlainStyle;
  uint16_t options = 0;  // LayoutOption
  int16_t picture = 0;   // behind everything, with kWithPicture
  AStyleSet styles;

  FormSize window;      // of entry forms; of lists the width is the limit
  int16_t menuBar = 0;  // below 0: the one in use; 0: none
  ButtonBar buttons;    // on the screen only
  SubformChoice subform;
  std::string paper;  // the classic print record (print_record.h); empty: as the printer proposes

  bool Has(LayoutOption option) const { return options & option; }
  void Set(LayoutOption option, bool isOn) {
    options = static_cast<uint16_t>(isOn ? options | option : options & ~option);
  }
  bool IsBuiltIn() const { return id > 0; }
  bool IsList() const { return IsListKind(kind); }
  bool IsOnPaper() const { return IsPaperKind(kind); }
  bool HasLabels() const { return options & (kLabelsAbove | kLabelsLeft); }

  bool operator==(const AFormSample&) const = default;
};

// The element for a field; its label has the next number.
int16_t ElementOfField(const AFormSample& sample, TableDefinition formTable, ChosenField field);
// kGroupBoxElement, kTitleElement and kButtonElement are those of entry forms; this answers the one
// of the recipe's kind.
int16_t ElementOfKind(const AFormSample& sample, StyleElementNumber element);

}  // namespace zv
