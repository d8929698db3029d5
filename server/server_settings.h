#pragma once

// Settings of the database that concern the server alone.

#include <cstdint>
#include <string>
#include <vector>

#include "server/resources.h"

namespace zv::server {

// How clients that look for servers find this one.
struct Publication {
  bool isOn = true;
  std::string service = "Zv Server";  // only those that look for it get an answer
  std::string database;
};
Publication ReadPublication(DatabaseResources& resources, const std::string& databaseName);

uint16_t ReadPort(DatabaseResources& resources);  // where clients come, from the next start on
bool ReadWhetherToEncrypt(DatabaseResources& resources);                // the same
std::vector<std::string> ReadAccessList(DatabaseResources& resources);  // see MayConnect
int32_t ReadDataCacheSize(DatabaseResources& resources);                // bytes, for this machine
int16_t ReadWebUser(DatabaseResources& resources);  // for whom visitors of the web work; 0: nobody
int16_t ReadUsualUser(DatabaseResources& resources);  // who is taken without a question; 0: nobody
bool ListsUsers(DatabaseResources& resources);        // the login does

bool IsServerSetting(ResType type);

}  // namespace zv::server
