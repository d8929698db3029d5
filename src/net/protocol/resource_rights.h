// Who may change which resource of a database. The server refuses what isn't allowed, and clients
// dim it. A new type is the designers' until it is listed here.
#pragma once

#include <algorithm>
#include <iterator>

#include "net/protocol/resource_types.h"
#include "platform/base/types.h"

namespace zv {

enum class ResourceRight : uint8_t {
  kDesign,          // for who may open the design environment
  kAdministration,  // for the Designer and the Administrator
  kDesignOrAdministration,
  kOwn,          // each user writes that of his number
  kOwnDesign,    // the same, for who may design: it holds code that his program will run
  kWrite,        // everybody makes and changes it; only designers remove it
  kAdd,          // everybody adds something new; the rest is the designers'
  kChooseForms,  // everybody chooses the forms that a table is shown in
};

// What concerns other machines, the web, what others may do, or how all clients store and compare.
constexpr ResType kAdministrationTypes[] = {
    // Users, and where they may come from.
    "umod"_4, "dusr"_4, "FEsu"_4, "FEc3"_4, "creg"_4, "ALDN"_4,
    // How texts compare.
    "cmps"_4, "DICS"_4, "TRI2"_4,
    // The server.
    "PUBL"_4, "PBNM"_4, "SENM"_4, "SEpo"_4, "eSSL"_4, "mem!"_4,
    // The web server.
    "wasw"_4, "wgen"_4, "webl"_4, "wcpt"_4, "sslP"_4, "path"_4, "hmpg"_4, "wpas"_4, "SOOK"_4,
    "SOse"_4, "SOna"_4, "SOpr"_4, "tim!"_4, "cook"_4, "wvar"_4, "wpgc"_4, "wpgo"_4, "wsla"_4,
    "keAl"_4, "keMR"_4, "keTI"_4, "wePR"_4, "wjsc"_4, "wcgi"_4, "wcon"_4, "wlog"_4, "wprs"_4,
    "ZvCo"_4, "cset"_4, "xchr"_4, "rmax"_4, "Webf"_4};

struct RightToType {
  ResType type;
  ResourceRight right;
};
constexpr RightToType kFurtherRights[] = {
    {kStructureType, ResourceRight::kDesignOrAdministration},
    // Places of windows, and what the rows of a list read ahead.
    {"rex1"_4, ResourceRight::kOwn},
    {"exru"_4, ResourceRight::kOwn},
    {"POSW"_4, ResourceRight::kWrite},
    {"LAYc"_4, ResourceRight::kWrite},
    // What the debugger stops at and looks at.
    {"atbl"_4, ResourceRight::kOwnDesign},
    {"brkp"_4, ResourceRight::kOwnDesign},
    {"dbws"_4, ResourceRight::kOwnDesign},
    // Methods and entries of everybody store lists and pictures.
    {kChoiceListType, ResourceRight::kWrite},
    {"PICT"_4, ResourceRight::kWrite},
    {kChoiceListsType, ResourceRight::kAdd},
    {kPicturesType, ResourceRight::kAdd},
    // A part from a library brings these into a form that somebody changes for himself.
    {kStylesType, ResourceRight::kAdd},
    {kTipsType, ResourceRight::kAdd},
    {kTipType, ResourceRight::kAdd},
    {kTableFormsType, ResourceRight::kChooseForms},
};

constexpr ResourceRight RightToResource(ResType type) {
  if (std::ranges::count(kAdministrationTypes, type) > 0) return ResourceRight::kAdministration;
  const auto* found = std::ranges::find(kFurtherRights, type, &RightToType::type);
  return found == std::end(kFurtherRights) ? ResourceRight::kDesign : found->right;
}

}  // namespace zv
