// Pictures that stand on the background of their object: the user moves them in it, and a double
// click chooses how they mix with what lies there.
#pragma once

namespace zv {

class VClic;
class VFormObject_Control;

// True: the value has changed. The object is there. Pictures of other formats stay where they are.
bool TrackPictureDrag(VFormObject_Control& object, const VClic& click);

}  // namespace zv
