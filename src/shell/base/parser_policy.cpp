#include "shell/base/parser_policy.h"

#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/Wrapper4InputSource.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/XMLUni.hpp>

namespace zv {
namespace {

class LevelLimit final : public xercesc::DOMLSParserFilter {
 public:
  explicit LevelLimit(int32_t levels) : fLevels(levels) {}

  FilterAction startElement(xercesc::DOMElement* element) override {
    int32_t level = 0;
    for (const xercesc::DOMNode* node = element; node; node = node->getParentNode()) ++level;
    if (level > fLevels)
      throw xercesc::DOMLSException(xercesc::DOMLSException::PARSE_ERR, 0,
                                    xercesc::XMLPlatformUtils::fgMemoryManager);
    return FILTER_ACCEPT;
  }
  FilterAction acceptNode(xercesc::DOMNode*) override { return FILTER_ACCEPT; }
  xercesc::DOMNodeFilter::ShowType getWhatToShow() const override {
    return xercesc::DOMNodeFilter::SHOW_ELEMENT;
  }

 private:
  int32_t fLevels;
};

class NothingOutside final : public xercesc::DOMLSResourceResolver {
 public:
  xercesc::DOMLSInput* resolveResource(const XMLCh*, const XMLCh*, const XMLCh*,
                                       const XMLCh* systemId, const XMLCh*) override {
    static constexpr XMLByte kNothing[1] = {};
    return new xercesc::Wrapper4InputSource(
        new xercesc::MemBufInputSource(kNothing, 0, systemId ? systemId : u""));
  }
};

}  // namespace

void StartXmlLibrary() {
  static const bool isStarted = [] {
    xercesc::XMLPlatformUtils::Initialize();
    return true;
  }();
  (void)isStarted;
}

ParserPolicy::ParserPolicy(const ParserLimits& limits)
    : fExpansions(std::make_unique<xercesc::SecurityManager>()),
      fLevels(std::make_unique<LevelLimit>(limits.levels)) {
  fExpansions->setEntityExpansionLimit(static_cast<XMLSize_t>(limits.expansions));
  if (!limits.externalParts) fNothingOutside = std::make_unique<NothingOutside>();
}

ParserPolicy::~ParserPolicy() = default;

void ParserPolicy::ApplyTo(xercesc::DOMLSParser& parser) {
  xercesc::DOMConfiguration& settings = *parser.getDomConfig();
  settings.setParameter(xercesc::XMLUni::fgXercesSecurityManager, fExpansions.get());
  settings.setParameter(xercesc::XMLUni::fgXercesLoadExternalDTD, !fNothingOutside);
  settings.setParameter(xercesc::XMLUni::fgDOMResourceResolver, fNothingOutside.get());
  parser.setFilter(fLevels.get());
}

}  // namespace zv
