// Objects of the structure that are open in windows of their own: forms, methods, menus and so on.
// They live in the process of the design environment, see design_process.h.
//
// An editor derives its window from DesignDocument and enters itself once:
//
//   RegisterEditor(kCodeType, [](int16_t id, const DesignOwner& owner) { ... });
//
// Whoever opens, closes or saves an object finds it here, whatever its editor is.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "data/structure/table_definition.h"
#include "platform/base/types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/pstring.h"

namespace zv {

// What is to be seen in an object when it opens.
struct ObjectPlace {
  int32_t line = 0;  // from 1; 0: none in particular
  PStr<255> text;    // that is selected there, or searched for
  PStr<255> error;   // that stands beside it
};

class DesignDocument : public CommandTarget {
 public:
  // Known from here on until it is deleted, which is up to the editor.
  DesignDocument(ResType type, int16_t id);
  virtual ~DesignDocument();
  DesignDocument(const DesignDocument&) = delete;
  DesignDocument& operator=(const DesignDocument&) = delete;

  const ResType type;  // 'CCZv', 'FOZv', 'PICT' …
  int16_t id;          // 0: new, nothing of it is stored yet

  virtual WindowRef GetWindow() = 0;
  virtual bool IsChanged() = 0;
  // False: it stays open as it is, and the user knows why.
  [[nodiscard]] virtual bool Save() = 0;
  // True: the window closes, and the document goes now or when the event is over. Without `saves`
  // it is given up as it is; then the answer is true.
  [[nodiscard]] virtual bool Close(bool saves) = 0;

  // Commands of the menus, see design_commands.h. What this document leaves is done by the design
  // environment.
  std::optional<CommandState> GetCommandState(int32_t /*command*/) override { return {}; }

  // A key with a modifier, before the menus get it. True: it is the document's own.
  virtual bool TakeShortcut(const EventRecord&) { return false; }

  virtual PStr<255> GetSelectedText() { return {}; }
  // Of a method that has another name now, as in what is stored.
  virtual void RenameCalls(PView /*before*/, PView /*now*/) {}
  // The same for a named format, and for another form, that is used in here.
  virtual void RenameFormat(PView /*before*/, PView /*now*/) {}
  virtual void RenameForm(TableDefinition, PView /*before*/, PView /*now*/) {}
  virtual void Reveal(const ObjectPlace&) {}
  // The resource as it would be saved now; empty: it can't be.
  virtual std::string GetBytes() { return {}; }
  // What the user could not save if the server were lost.
  virtual std::string GetUnsavedText() { return {}; }
  // The window has to go before it could be saved: whoever designs the database next goes on with
  // it.
  virtual void KeepUnsaved() {}
  // The object has been stored anew, or removed: by another client, by another window, or by the
  // last Save.
  virtual void StoredObjectChanged(ResourceChange) {}
};

DesignDocument* FindDocument(ResType type, int16_t id);  // null: it isn't open
DesignDocument* FindDocumentOfWindow(WindowRef window);  // null: it shows none
DesignDocument* FrontDocument();                         // null: another window is in front
// In the order in which they have opened. The visitor may close documents; true ends the walk.
void ForEachDocument(const std::function<bool(DesignDocument&)>& visit);

// --- Editors ---

// Whose object it is: a method may belong to a form or a table, a form always does.
struct DesignOwner {
  TableDefinition table;  // none: the object is the project's
  int16_t form = 0;       // id of its 'FOZv'; 0: none
  PStr<255> title;        // of the window; empty: the editor knows it
};

// Opens a window with the object; id 0 makes a new one. Null: the user knows why not.
using DesignEditor = DesignDocument* (*)(int16_t id, const DesignOwner& owner);
void RegisterEditor(ResType type, DesignEditor open);
bool HasEditor(ResType type);

// In the design process: brings the object's window to the front, or opens one. Others ask
// OpenObject of design_process.h.
DesignDocument* OpenDocument(ResType type, int16_t id, const DesignOwner& owner = {},
                             const ObjectPlace& place = {});

// All of them, until one can't be saved. True: none is open any more.
[[nodiscard]] bool CloseDocuments();
void KeepUnsavedDocuments();  // the one in front comes last, and is in front again
// The same for one object that is going to be deleted: nothing of it is saved.
void GiveUpDocument(ResType type, int16_t id);

void FollowDocuments();  // once, when the design process begins: they hear what becomes of objects

}  // namespace zv
