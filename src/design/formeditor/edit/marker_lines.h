// The lines that end the bands of a list, on the screen and on paper: its head, the heads of its
// groups, the rows, the breaks and the foot. From the top of the form they always keep this order.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "net/protocol/structure_records.h"

namespace zv {

bool HasMarkers(const FormRecord& entry);         // it may run as a list
void SetUsage(FormRecord& entry, int16_t usage);  // a list gets its first lines

struct MarkerLine {
  int number = 0;  // 1: foot; 2: head; 3: rows; from 4: breaks; from 14: heads of groups
  int16_t place = 0;
  std::string name;
  std::string sign;  // its first letter, with a number where there are several
};
std::vector<MarkerLine> ListMarkerLines(const FormRecord& entry);  // from the top downwards

// Between its neighbours. `pushes`: those below go along, as far down as there is room.
void MoveMarker(FormRecord& entry, int number, int32_t place, bool pushes = false);

// False: this one stays. There is always one break.
bool RemoveMarker(FormRecord& entry, int number);
// On the same place, behind it; of the head the first head of a group. Answers the new one; 0:
// there is no room, or only one of the kind.
int DuplicateMarker(FormRecord& entry, int number);

void ScaleMarkers(FormRecord& entry, int32_t percent);

constexpr int kMostBreaks = 10, kMostHeadLevels = 10;
// New ones lie on the last one of their kind. There is always one break.
void SetBreaks(FormRecord& entry, int count);
void SetHeadLevels(FormRecord& entry, int count);

}  // namespace zv
