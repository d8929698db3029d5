// What the program asks about the machine, the system and the person in front of it.
#pragma once

#include <cstddef>
#include <string>

#include "platform/base/types.h"

namespace zv {

constexpr OSErr kUnknownSelector = -5551;

// Answers are numbers by four-character selector: the system calls itself 10.4.11.
OSErr Gestalt(OSType selector, int32_t* answer);

// In bytes, at most 0x7FFFFFFF: callers compute with 32 bits.
int32_t HostPhysicalMemory();
int32_t HostWiredMemory();
int32_t HostFreeMemory();

// The name that the machine's owner gave it, else its host name without the domain. UTF-8.
std::string MachineName();
// Null when the user has no name.
const char* LoginName();

// No such values exist here: always -1, errno ENOENT.
int sysctl(const int* name, unsigned count, void* value, size_t* size, void* next, size_t nextSize);
int sysctlbyname(const char* name, void* value, size_t* size, void* next, size_t nextSize);
int sysctlnametomib(const char* name, int* mib, size_t* count);

// The program never gives itself higher rights: running something with them is refused. Whoever
// needs ports below 1024 grants the installed program cap_net_bind_service.
using AuthorizationRef = const void*;
constexpr OSStatus kAuthorizationDenied = -60005;
OSStatus AuthorizationCreate(AuthorizationRef* authorization);
OSStatus AuthorizationExecuteWithPrivileges(AuthorizationRef authorization, const char* path,
                                            const char* const* arguments);

}  // namespace zv
