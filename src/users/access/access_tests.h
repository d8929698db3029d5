// What the user of the running process may do.
//
// Groups are numbered from 1; those that the administrator made are negative. Group 0 includes
// everybody. Without passwords in the database everything is allowed.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "toolbox/core/processes.h"

namespace zv {

class VSecurityToken;

// A program that is started so has no design environment.
inline bool gRunsWithoutDesign = false;

bool UserBelongsToGroup(int16_t group, VSecurityToken* user = nullptr);  // null: the current one
bool ProcessUserBelongsToGroup(int16_t group, ProcessNumber process);

// May open the design environment, the user environment.
bool HasDesignAccess();
bool HasUserModeAccess();
void ShowNoAccessAlert();  // the running method ends
void ShowNoUserModeAccessAlert();
void ShowNoMenuAccessAlert();

// Whether the server takes changes of such a resource from the current user, or some of them: see
// net/protocol/resource_rights.h. What shows a setting that he may not change is dimmed.
bool MayChangeResource(ResType type);

int16_t GetCurrentUserId();  // 0: a guest
bool IsCurrentUserDesigner();
bool IsCurrentUserDesignerOrAdmin();
int16_t GetCurrentUserDefaultOwner();  // group that owns what the user creates; 0: none

// Answers the questions of the rooms below: see UserHost.
void InstallAccessTests();

}  // namespace zv
