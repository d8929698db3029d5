// A record that a field names and that doesn't exist yet: the user may enter it on the spot.
#pragma once

namespace zv {

class VFormObject;

// After the field's value has been stored and its relation has been followed. False: there is no
// such record, and the user has made none; the value is not accepted.
bool CreateLinkedRecord(VFormObject& object);

}  // namespace zv
