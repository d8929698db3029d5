#pragma once

// Databases as text: building one, and writing one for comparison.

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

namespace zv::server {

// Makes the file when everything is sound; otherwise throws std::runtime_error with the place of
// the fault. A file that is there already isn't touched. Equal sources give an equal database.
void BuildDatabase(const std::string& source, const std::vector<std::string>& resourceFiles,
                   const std::string& output);

// Takes the tables, forms, methods, menus, pictures and files of the text into a database with
// records, or throws and changes nothing when any of those would lose values. What forms share and
// the menus stay as designers have left them until the text says something new of them; of its
// lists, users and groups only new ones are taken. All else stays as it is there.
void UpdateDatabase(const std::string& source, const std::vector<std::string>& resourceFiles,
                    const std::string& database);

class Store;
struct DatabaseText;

// A database without records and users.
void BuildStructure(DatabaseText text, const std::string& source,
                    const std::vector<std::string>& resourceFiles, const std::string& output);

// Tables with their fields and records.
void DumpDatabase(const std::string& path, std::ostream& out);
// What BuildDatabase makes an equal database of: forms, methods, users and pictures included.
void DumpStoredRows(const std::string& path, std::ostream& out);
// The resources of its structure, as a file of resources: `formcomp dump` shows its forms.
std::string DumpResources(Store& store);

}  // namespace zv::server
