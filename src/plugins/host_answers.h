#pragma once

namespace zv {

// What plug-ins ask about the program itself, its structure and each other.
void InstallHostAnswers();

}  // namespace zv
