// The client with one dialog more, which Tools > Quick Report… opens: it has the toolbox's controls
// in an area between two fields.
#pragma once

#include <string_view>

#include "tests/app/client_process.h"

namespace zv {

ClientRun RunGallery(const ServerProcess& server, std::string_view script);

// The same, where the dialog opens again whenever it closes, until the script is over. Its bars
// have buttons that delete themselves, their bar or the area.
ClientRun RunRestlessGallery(const ServerProcess& server, std::string_view script);

// What its fields and commands held when it closed, one "name=value" a line; without empty ones.
std::string ReadGalleryValues();

}  // namespace zv
