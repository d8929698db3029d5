// The documents of object libraries, as files of the host.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/files/catalog.h"

namespace zv {

constexpr OSType kLibraryType = "ZvLB"_4, kLibraryCreator = "ZvIN"_4;

std::string PathOf(const FSSpec& document);  // empty: it isn't there
FSSpec SpecOf(const std::string& path);

// Nothing: there is no such document, or none that could be a library.
std::optional<std::string> ReadDocument(const std::string& path);
// All of it, or nothing.
[[nodiscard]] OSErr ReplaceDocument(const FSSpec& document, std::string_view bytes);
// Of the user alone. Empty: there is no room.
std::string MakePrivateFile(std::string_view bytes);

// Who changes a document holds it open, until he closes the descriptor or dies. -1: it may not be
// written, or another program does.
int HoldDocument(const FSSpec& document);

}  // namespace zv
