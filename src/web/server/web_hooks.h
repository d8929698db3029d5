// What plug-ins do in the web server, see zvweb.h.
#pragma once

#include <cstdint>
#include <string>

#include "web/server/web_context.h"

namespace zv {

// A component that stands for the connections of a plug-in; 0: the program's own are used.
int16_t GuestWebComponent();
// A visitor has come over them who wasn't taken yet.
bool HasGuestVisitor();

bool HasWebFilters();  // which see what sessions are asked, and answer

// In the process of a session.
bool MaySessionBegin();
void NoteSessionEnd();
void FilterWebRequest(VWebContext& context);  // one that could be read in two ways stays as it was
void FilterWebReply(std::string& bytes);

void InstallWebHooks();

}  // namespace zv
