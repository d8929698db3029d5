// Methods also change without an editor of this client: others save them, or a change is taken
// back. Break points then go with their lines.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace zv {

// At idle time of the process that editors belong to: not while one of them saves.
void FollowChangedMethods();
void FollowWithoutDesign();  // the same for all others, who do it while that process doesn't run
// Whoever has moved the break points himself, as editors do when they save, says so here.
void NoteFollowedMethod(int16_t codeId);
void ForgetFollowedMethods();  // the next database has others

// Where each line has gone, from 1; 0: away. What is alike at both ends stays together.
std::vector<int16_t> LinesAfterChange(std::span<const std::string> before,
                                      std::span<const std::string> now);

}  // namespace zv
