/*
 * The paper of a form is put together from what its entry and page setup hold, measured for the
 * layout, and changed through the page setup dialog. Drawing and asking both start from
 * PrintRecordOf, so they agree on the record.
 */
#include "design/formeditor/form_paper.h"

#include <string>
#include <string_view>

#include "shell/printing/print_job.h"
#include "toolbox/graphics/printing/stored_print_record.h"

namespace zv {

// Older forms have nothing but the classic record in the list of their table.
PrintRecord PrintRecordOf(const LayoutEditor& editor) {
  constexpr size_t kClassicRecordAt = 50;
  const std::string_view classic(
      reinterpret_cast<const char*>(&editor.GetEntry()) + kClassicRecordAt,
      static_cast<size_t>(kClassicPrintRecordSize));
  PrintRecord record;
  // Nothing but zeros means that there is no classic record, and the fresh one stays as it is.
  if (classic.find_first_not_of('\0') != std::string_view::npos) UseOldPrintRecord(record, classic);
  // Comes last, so that the form's stored page setup has its say over the classic record.
  PrintRecordApplyStored(record, editor.GetPageSetup());
  return record;
}

SheetSize SheetOf(const LayoutEditor& editor) {
  constexpr int32_t kLeast = 10, kUsualWidth = 600, kUsualHeight = 800;
  Rect page = editor.GetForm().properties.paper;
  // The form's own paper comes first; the print record is asked only if that is empty.
  if (EmptyRect(&page)) page = GetPrintableRect(PrintRecordOf(editor));
  const int32_t width = page.right - page.left, height = page.bottom - page.top;
  // Each side is judged alone: 5 by 700 becomes 600 by 700.
  return {width < kLeast ? kUsualWidth : width, height < kLeast ? kUsualHeight : height};
}

void AskPageSetup(LayoutEditor& editor) {
  constexpr int16_t kDotsPerInch = 72;  // in which print records count
  PrintRecord record = PrintRecordOf(editor);
  if (BeginPrintJob() != 0) return;
  const bool isAccepted = PageSetupDialog(record);
  EndPrintJob();
  // Null both after a cancel and when nothing could be built; either way the form is left alone
  // and no step begins.
  const OwnedHandle stored = isAccepted ? PrintRecordBuildStored(record) : nullptr;
  if (!stored) return;
  FormEdit edit(editor, UndoKind::kPageSetup);
  edit.PageSetup().assign(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
  FormPropertiesBlock& properties = edit.Properties();
  properties.paper = GetPrintableRect(record);
  properties.horizontalResolution = properties.verticalResolution = kDotsPerInch;
}

}  // namespace zv
