#pragma once

// Databases as text: building one, and writing one for comparison.

#include <string>
#include <vector>

namespace zv::server {

// Replaces the output when everything is sound; otherwise throws std::runtime_error with the place
// of the fault. Equal sources give an equal database.
void BuildDatabase(const std::string& source, const std::vector<std::string>& resourceFiles,
                   const std::string& output);

// Tables with their fields and records.
std::string DumpDatabase(const std::string& path);
// What BuildDatabase makes an equal database of: forms, methods, users and pictures included.
std::string DumpStoredRows(const std::string& path);

}  // namespace zv::server
