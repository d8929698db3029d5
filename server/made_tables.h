#pragma once

// Tables, fields and relations that designers have made in the program, and that the text of the
// database doesn't know. They stay when it is taken into the database again.

#include <string>
#include <vector>

#include "server/schema.h"

namespace zv::server {

class Store;

// Which places of the database are the text's. What stands behind them was made in the program.
void NotePlacesOfText(Store& store, const Schema& ofText);

// Adds what was made in the program to `wanted`, the structure of the text. Answers what can't stay
// where it is.
std::vector<std::string> KeepMadeTables(Store& store, Store& wanted, const Schema& before,
                                        const Schema& ofText);

}  // namespace zv::server
