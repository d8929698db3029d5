// Limits and default values. Designers read and write them as their desktop has numbers, dates and
// times; forms keep them so that every other desktop reads the same.
#pragma once

namespace zv {

void RegisterTypedProperties();  // once

}  // namespace zv
