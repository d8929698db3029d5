// The requests that the server knows, under the names that its protocol and the request log use.
#pragma once

#include <cstdint>

namespace zv {

// clang-format off
#define ZV_REQUESTS(REQUEST) \
  REQUEST(0, pasreq) REQUEST(1, req_closeconnect) REQUEST(2, req_accesfiche) \
  REQUEST(3, req_accesfiche_select) REQUEST(4, req_saverec) REQUEST(5, req_getfic) \
  REQUEST(6, req_putfic) REQUEST(7, req_fixfic) REQUEST(8, req_supfich) \
  REQUEST(9, req_supfichsel) REQUEST(10, req_liberefiche) REQUEST(11, req_starttrans) \
  REQUEST(12, req_fintrans) REQUEST(13, req_annultrans) REQUEST(14, req_setsemaphore) \
  REQUEST(15, req_clearsemaphore) REQUEST(16, req_supsel) REQUEST(17, req_selectall) \
  REQUEST(18, req_nbrecords) REQUEST(19, req_sheettosel) REQUEST(20, req_seltosheet) \
  REQUEST(21, req_getnumficinsel) REQUEST(22, req_put1fic) REQUEST(23, req_nbfic) \
  REQUEST(24, req_getres) REQUEST(25, req_addres) REQUEST(26, req_writeres) \
  REQUEST(27, req_countres) REQUEST(28, req_counttypes) REQUEST(29, req_rmveres) \
  REQUEST(30, req_getindres) REQUEST(31, req_getindtype) REQUEST(32, req_getresmap) \
  REQUEST(33, req_uniqid) REQUEST(34, req_getresfilenum) REQUEST(35, req_search) \
  REQUEST(36, req_sort) REQUEST(37, req_getcachefic) REQUEST(38, req_flushcache) \
  REQUEST(39, req_effsel) REQUEST(40, req_deldanstabfic) REQUEST(41, req_hello) \
  REQUEST(42, req_getreslock) REQUEST(43, req_unloadres) REQUEST(44, req_sendid) \
  REQUEST(45, req_wholockedres) REQUEST(46, req_userinfo) REQUEST(47, req_dropindex) \
  REQUEST(48, req_creindex) REQUEST(49, req_gotoselrecord) REQUEST(50, req_GetFileDef) \
  REQUEST(51, req_CountFiles) REQUEST(52, req_getfields) REQUEST(53, req_unlockrecord) \
  REQUEST(54, req_ModifyRecord) REQUEST(55, req_NewRecord) REQUEST(56, req_truegetres) \
  REQUEST(57, req_truegetindres) REQUEST(58, req_truegetresinfo) REQUEST(59, req_truewriteres) \
  REQUEST(60, req_gettabpack) REQUEST(61, req_gettabext) REQUEST(62, req_getcatlist) \
  REQUEST(63, req_GetResName) REQUEST(64, req_getrelatedfields) REQUEST(65, req_Fieldnumber) \
  REQUEST(66, req_newfile) REQUEST(67, req_AddFile) REQUEST(68, req_ChangeFile) \
  REQUEST(69, req_GetProcessList) REQUEST(70, req_lockfile) REQUEST(71, req_unlockfile) \
  REQUEST(72, req_doisdialogpass) REQUEST(73, req_testpass) REQUEST(74, req_getlistusers) \
  REQUEST(75, req_ecrispass) REQUEST(76, req_lispass) REQUEST(77, req_ecrisgroups) \
  REQUEST(78, req_passcount) REQUEST(79, req_findcle) REQUEST(80, req_ecrisgroupsu) \
  REQUEST(81, req_getpaZv) REQUEST(82, req_putpaZv) REQUEST(83, req_copyselet) \
  REQUEST(84, req_useselect) REQUEST(85, req_killselect) REQUEST(86, req_moveselect) \
  REQUEST(87, req_replaceselect) REQUEST(88, req_autosequence) REQUEST(89, req_loadrec) \
  REQUEST(90, req_getcacheddisplay) REQUEST(91, req_selTOarray) REQUEST(92, req_arrayTOsel) \
  REQUEST(93, req_selret) REQUEST(94, req_distinct_old) REQUEST(95, req_protecr) \
  REQUEST(96, req_deprotecr) REQUEST(97, req_searchinsel) REQUEST(98, req_addfictoset) \
  REQUEST(99, req_creset) REQUEST(100, req_creemptyset) REQUEST(101, req_nbusers) \
  REQUEST(102, req_nbuserprocess) REQUEST(103, req_sum) REQUEST(104, req_average) \
  REQUEST(105, req_min) REQUEST(106, req_max) REQUEST(107, req_readfile) \
  REQUEST(108, req_writefile) REQUEST(109, req_readdata) REQUEST(110, req_writedata) \
  REQUEST(111, req_setlogfile) REQUEST(112, req_fullbackup) REQUEST(113, req_incbackup) \
  REQUEST(114, req_selinlist) REQUEST(115, req_curremoveindex) REQUEST(116, req_sendtobackup) \
  REQUEST(117, req_getcheckres) REQUEST(118, req_counttypestruct) \
  REQUEST(119, req_getindtypestruct) REQUEST(120, req_countresstruct) \
  REQUEST(121, req_getindresstruct) REQUEST(122, req_join) REQUEST(123, req_reducesel) \
  REQUEST(124, req_scanindex) REQUEST(125, req_wholockedrec) REQUEST(126, req_currentdate) \
  REQUEST(127, req_currenttime) REQUEST(128, req_autolien) REQUEST(129, req_ficselverstabfic) \
  REQUEST(130, req_sendpeutloadrec) REQUEST(131, req_addtotabfic) \
  REQUEST(132, req_updatemodulepass) REQUEST(133, req_existfile) REQUEST(134, req_cleardejanum) \
  REQUEST(135, req_setlocke) REQUEST(136, req_changesurpousse) REQUEST(137, req_changesurpull) \
  REQUEST(138, req_searchanddelta) REQUEST(139, req_setindex) REQUEST(140, req_liaisonfatale) \
  REQUEST(141, req_getrelatedfieldsformatted) REQUEST(142, req_getnbnewrec) \
  REQUEST(143, req_GetZvXCatInfo) REQUEST(144, req_GetFileFinder) REQUEST(146, req_ExecOnServer) \
  REQUEST(147, req_findtask) REQUEST(148, req_SetVar) REQUEST(149, req_GetVar) \
  REQUEST(150, req_SetSearchLimit) REQUEST(151, req_SetSearchDest) REQUEST(152, req_ens_isdedans) \
  REQUEST(153, req_ens_cardinal) REQUEST(154, req_ens_createset) \
  REQUEST(155, req_ens_createemptyset) REQUEST(156, req_ens_addtoset) REQUEST(157, req_ens_sendset) \
  REQUEST(158, req_ens_getset) REQUEST(159, req_ens_deleteset) REQUEST(160, req_ens_useset) \
  REQUEST(161, req_ens_melange) REQUEST(162, req_ens_copy) REQUEST(163, req_addinfostruct) \
  REQUEST(164, req_getlistsets) REQUEST(165, req_getlistsels) REQUEST(166, req_distinct) \
  REQUEST(167, req_ens_findfile) REQUEST(168, req_xgetresid) REQUEST(169, req_xgetresname) \
  REQUEST(170, req_xsetresname) REQUEST(171, req_RecNumsToSelOrSet) REQUEST(172, req_dbparam) \
  REQUEST(173, req_registerclient) REQUEST(174, req_unregisterclient) \
  REQUEST(175, req_getregclients) REQUEST(176, req_execonclient) REQUEST(177, req_getproctoexec) \
  REQUEST(178, req_UnlockRecords) REQUEST(179, req_ValidateIdentInfo) REQUEST(180, req_OKPass) \
  REQUEST(181, req_GetListOfGroupsAndUsers) REQUEST(182, req_IsAdmin) REQUEST(183, req_SelToRecNums) \
  REQUEST(184, req_QueryWithArray) REQUEST(185, req_dataname) REQUEST(187, req_reguserproperties) \
  REQUEST(188, req_serverusage) REQUEST(189, req_getcacheddisplay_new) \
  REQUEST(190, req_isdatabaselocked) REQUEST(192, req_GetDBType) \
  REQUEST(193, req_GetLastOpeningMode) REQUEST(194, req_ListPseudoResFiles) \
  REQUEST(195, req_ClientServerSignature) REQUEST(196, req_sendid2) REQUEST(197, req_GetBackupInfo) \
  REQUEST(198, req_GetRestoreInfo) REQUEST(199, req_logname) REQUEST(201, req_getallindres) \
  REQUEST(202, req_FinDeListeDesRequetes)
// clang-format on

enum RequestCode : int16_t {
// Each pair of the list becomes an enumerator with its number, so REQUEST(50, req_GetFileDef)
// gives req_GetFileDef = 50. RequestName expands the same list into its cases, and a request added
// to the list gets its constant and its log name together. The numbers travel to the server, so an
// entry keeps its number whatever its place in the list. A name used twice fails to compile here.
// A number used twice would pass here, but fails as a duplicate case in RequestName.
#define ZV_REQUEST(code, name) name = code,
  // The numbers run from 0 to 202 with gaps at 145, 186, 191 and 200, which is why they are
  // written out and not counted up by the compiler. An int16_t read from elsewhere may therefore
  // name no enumerator, and RequestName needs its default case. The enum is unscoped: callers
  // write req_GetFileFinder without a prefix, and a RequestCode converts by itself to the int16_t
  // that RequestName takes. The fixed underlying type keeps the codes at two bytes and makes a
  // number above 32767 an error at compile time.
  ZV_REQUESTS(ZV_REQUEST)
#undef ZV_REQUEST
};

// Empty for numbers that name no request.
const char* RequestName(int16_t request);

}  // namespace zv
