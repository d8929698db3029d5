/*
 * Makes the closing of the database close the XML documents that gXmlDocuments holds.
 */
#include "xml/install_xml.h"

#include "net/link/database_steps.h"
#include "xml/dom/xml_manager.h"

namespace zv {

void InstallXml() {
  AtDatabaseClose(kCloseLanguageFiles, [](bool) { gXmlDocuments.CloseAll(); });
}

}  // namespace zv
