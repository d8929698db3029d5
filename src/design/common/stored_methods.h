// The methods of the project, as designers change them: each has an entry in the list 'TPZv' 0 and
// its code in a 'CCZv', by whose id it is known here.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string_view>

#include "data/structure/method_list.h"
#include "data/structure/table_definition.h"
#include "design/common/design_change.h"
#include "lang/interp/run/method_code.h"

namespace zv {

// Why a method can't have this name, as a sentence; empty: it can. `code`: of the method that has
// it already; 0: a new one.
PStr<255> FaultOfMethodName(PView name, int16_t code = 0);

// For a method that is lost otherwise: this one, unless it is taken or belonged to a table or a
// form.
PStr<31> FindNameForLost(PView method);
// One that nothing in the forms of a table names any more becomes a method of the project. False:
// the user knows why not.
[[nodiscard]] bool KeepLostMethod(int16_t code, PView name, TableDefinition table);

// What the list says of a method; nothing: there is none with this code.
std::optional<MethodRecord> FindMethodRecord(int16_t code);

// Calls hold the name of their method; menus and users name it, too.
enum class MethodCalls : bool { kStay, kFollow };  // but for those that somebody else edits

MethodCalls AskForCalls(PView method);  // one question for all of them; none without any
// After a rename; empty: nothing does.
void TellWhatKeepsOldName(const std::string& names);

// These tell the user why they fail, and can be taken back.
[[nodiscard]] bool CreateMethodFromText(PView name, std::string_view text, int16_t& code);  // Mac
[[nodiscard]] bool RenameMethod(int16_t code, PView name, MethodCalls calls = MethodCalls::kStay);
[[nodiscard]] bool DeleteMethod(int16_t code);  // an open window of it closes

bool RenameCallsInLine(Handle tokens, PView before, PView name);  // false: it has none

// Steps of larger changes: 0 or an error, see DesignChange. The code gets its id, the entry's name
// is free.
[[nodiscard]] OSErr AddMethod(DesignChange& change, MethodRecord entry, MethodCode& code);
// Of a form or one of its objects, which keeps the code's id; Mac characters.
[[nodiscard]] OSErr AddFormMethod(DesignChange& change, std::string_view text, int16_t& code);
[[nodiscard]] OSErr ChangeMethodRecord(DesignChange& change, int16_t code,
                                       const std::function<void(MethodRecord&)>& set);
// Of a method that is offered as a web service: what it takes, as these lines declare it.
[[nodiscard]] OSErr PublishArguments(DesignChange& change, int16_t code,
                                     std::span<const OwnedHandle> lines);
// With its comment; the method may belong to anything. 0: nothing to do.
[[nodiscard]] OSErr DeleteMethodCode(DesignChange& change, int16_t code);

}  // namespace zv
