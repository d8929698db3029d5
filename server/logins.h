#pragma once

// Who may do what. A session works for a user once it has given his password, or when another one
// of the same client has.

#include "server/request.h"

namespace zv::server {

bool HasRight(const Session& session, Right right);
// Before somebody has logged in, only what the login itself needs is served.
bool MayReadBeforeLogin(ResType type);

enum class RecordAccess { kLoad, kModify, kCreate, kDelete };
bool MayAccess(const Session& session, int table, RecordAccess access);

// The designer and the administrator change users and rights.
bool MayChangeUsers(const Session& session);
bool IsDesigner(const Session& session);
// The structure, its code, forms and menus: who belongs to the group that the database names.
bool MayDesign(const Session& session);

// Processes without a user work in the name of the client that has logged in.
bool BelongsTo(const Session& session, int16_t group);

}  // namespace zv::server
