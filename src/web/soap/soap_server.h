#pragma once

namespace zv {

// Methods of the database as web services, at /ZvSOAP, and their description at /ZvWSDL.
void InstallSoapServer();

}  // namespace zv
