// Who wants to look before certain lines of methods run. Nothing is tested while they run: before a
// line that concerns somebody an instruction is linked in, and elsewhere there is none.
#pragma once

#include <cstdint>
#include <vector>

namespace zv {

class MethodFrame;
struct MethodCode;

// Lines count from 1; the one behind the last is the method's end. Default: nobody looks.
struct LineWatch {
  bool (*Concerns)(const MethodCode&, int32_t line) = [](const MethodCode&, int32_t) {
    return false;
  };  // asked only while lines are linked
  // Answers the line to go on with. Other code and other processes may run meanwhile.
  int32_t (*BeforeLine)(MethodFrame&, int32_t line) = [](MethodFrame&, int32_t line) {
    return line;
  };
  void (*CodeGoes)(const MethodCode&) = [](const MethodCode&) {};  // after its last run
};
inline constinit LineWatch gLineWatch;

// All that is loaded under an id, the newest last: who runs older code keeps it to its end.
std::vector<const MethodCode*> LoadedCode(int16_t id);
// Of all loaded methods, also of those that run: somebody looks elsewhere now.
void RelinkLines();

// Where the frame stands in its method; 0: it runs a formula.
int32_t LineOfFrame(const MethodFrame& frame);

}  // namespace zv
