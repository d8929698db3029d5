// Where the comment of what the Explorer shows is read and written. It is stored when the designer
// goes on.
#pragma once

#include <string>

#include "data/assets/object_comments.h"
#include "design/explorer/explorer_search.h"
#include "toolbox/controls/text/styled_text_editor.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class CommentArea final : public VPlugIn {
 public:
  explicit CommentArea(const AreaPlace& place);

  void Show(const FoundObject& object);  // what is being typed about the same one stays
  void Store();
  std::string Unsaved();

 protected:
  void ActivateArea() override;
  void DeactivateArea() override;
  void CloseArea() override;

 private:
  // What it is about; id 0: this has none.
  struct Subject {
    CommentOf kind = CommentOf::kMethod;
    int16_t id = 0;
    bool operator==(const Subject&) const = default;
  };
  static Subject SubjectOf(const FoundObject& object);
  static bool Exists(const Subject& subject);

  VTeTextEditor* const fEditor;
  Subject fSubject;
  StyledMacText fStored;
  std::string fRead;  // the same without styles, as the database had it
};

}  // namespace zv
