// The requests that clients send and the server answers: a line for each, which both sides read.
//
// Numbers in a body or reply lie where a template of "ByteSwap.txt" says; 0: there are none, or
// they are written and read in the server's byte order at once.
#pragma once

#include <cstdint>

namespace zv {

// What follows the request.
enum class RequestShape : uint8_t {
  kReply,
  // Behind the reply the server tells how far its work is, until it ends. The client answers each
  // time whether to go on. Then come:
  kWork,      // nothing
  kSearch,    // 16 bytes: records found, size of the selection, its position, its stamp
  kJoin,      // 12 bytes, unless it was stopped: size of the selection, slots of the table, stamp
  kDistinct,  // 4 bytes: the length of the values that follow, or an error
  kPieces,    // the reply tells how much raw data follows it
};

// What it changes for others. A database that may only be read refuses the last three.
enum class RequestEffect : uint8_t {
  kNothing,
  kSession,  // what the process works on: its selections, sets and locks
  kRecords,
  kDesign,  // resources, indexes, settings
  kUsers,
};

// Code, name, templates of the body and of the reply, shape, effect.
// clang-format off
#define ZV_REQUESTS(REQUEST) \
  REQUEST(0, pasreq, 0, 0, Reply, Nothing)                          \
  REQUEST(1, req_closeconnect, 0, 0, Reply, Nothing)                \
  REQUEST(2, req_accesfiche, 63, 0, Reply, Session)                 \
  REQUEST(3, req_accesfiche_select, 63, 0, Reply, Session)          \
  REQUEST(4, req_saverec, 63, 66, Reply, Records)                   \
  REQUEST(5, req_getfic, 63, 66, Reply, Nothing)                    \
  REQUEST(6, req_putfic, 84, 0, Reply, Session)                     \
  REQUEST(7, req_fixfic, 85, 0, Reply, Session)                     \
  REQUEST(8, req_supfich, 63, 0, Reply, Records)                    \
  REQUEST(9, req_supfichsel, 0, 0, Reply, Nothing)                  \
  REQUEST(10, req_liberefiche, 63, 0, Reply, Session)               \
  REQUEST(11, req_starttrans, 39, 0, Reply, Session)                \
  REQUEST(12, req_fintrans, 0, 0, Reply, Records)                   \
  REQUEST(13, req_annultrans, 0, 0, Reply, Session)                 \
  REQUEST(14, req_setsemaphore, 142, 39, Reply, Session)            \
  REQUEST(15, req_clearsemaphore, 142, 39, Reply, Session)          \
  REQUEST(16, req_supsel, 39, 0, Reply, Records)                    \
  REQUEST(17, req_selectall, 67, 66, Reply, Session)                \
  REQUEST(18, req_nbrecords, 39, 66, Reply, Nothing)                \
  REQUEST(19, req_sheettosel, 0, 0, Reply, Session)                 \
  REQUEST(20, req_seltosheet, 39, 0, Reply, Nothing)                \
  REQUEST(21, req_getnumficinsel, 72, 66, Reply, Nothing)           \
  REQUEST(22, req_put1fic, 84, 0, Reply, Session)                   \
  REQUEST(23, req_nbfic, 39, 0, Reply, Nothing)                     \
  REQUEST(24, req_getres, 95, 0, Reply, Nothing)                    \
  REQUEST(25, req_addres, 95, 0, Reply, Design)                     \
  REQUEST(26, req_writeres, 95, 0, Reply, Design)                   \
  REQUEST(27, req_countres, 0, 0, Reply, Nothing)                   \
  REQUEST(28, req_counttypes, 0, 0, Reply, Nothing)                 \
  REQUEST(29, req_rmveres, 95, 0, Reply, Design)                    \
  REQUEST(30, req_getindres, 95, 0, Reply, Nothing)                 \
  REQUEST(31, req_getindtype, 0, 0, Reply, Nothing)                 \
  REQUEST(32, req_getresmap, 95, 0, Pieces, Nothing)                \
  REQUEST(33, req_uniqid, 95, 39, Reply, Nothing)                   \
  REQUEST(34, req_getresfilenum, 0, 0, Reply, Nothing)              \
  REQUEST(35, req_search, 0, 66, Search, Session)                   \
  REQUEST(36, req_sort, 0, 66, Work, Session)                       \
  REQUEST(37, req_getcachefic, 83, 0, Reply, Nothing)               \
  REQUEST(38, req_flushcache, 0, 0, Reply, Nothing)                 \
  REQUEST(39, req_effsel, 0, 0, Reply, Records)                     \
  REQUEST(40, req_deldanstabfic, 63, 0, Reply, Session)             \
  REQUEST(41, req_hello, 39, 0, Reply, Nothing)                     \
  REQUEST(42, req_getreslock, 95, 0, Reply, Session)                \
  REQUEST(43, req_unloadres, 95, 0, Reply, Session)                 \
  REQUEST(44, req_sendid, 0, 0, Reply, Session)                     \
  REQUEST(45, req_wholockedres, 95, 39, Reply, Nothing)             \
  REQUEST(46, req_userinfo, 39, 73, Reply, Nothing)                 \
  REQUEST(47, req_dropindex, 39, 0, Reply, Design)                  \
  REQUEST(48, req_creindex, 97, 0, Reply, Design)                   \
  REQUEST(49, req_gotoselrecord, 0, 0, Reply, Nothing)              \
  REQUEST(50, req_GetFileDef, 0, 0, Reply, Nothing)                 \
  REQUEST(51, req_CountFiles, 0, 0, Reply, Nothing)                 \
  REQUEST(52, req_getfields, 0, 0, Reply, Nothing)                  \
  REQUEST(53, req_unlockrecord, 0, 0, Reply, Nothing)               \
  REQUEST(54, req_ModifyRecord, 0, 0, Reply, Nothing)               \
  REQUEST(55, req_NewRecord, 0, 0, Reply, Nothing)                  \
  REQUEST(56, req_truegetres, 0, 0, Reply, Nothing)                 \
  REQUEST(57, req_truegetindres, 0, 0, Reply, Nothing)              \
  REQUEST(58, req_truegetresinfo, 0, 0, Reply, Nothing)             \
  REQUEST(59, req_truewriteres, 0, 0, Reply, Nothing)               \
  REQUEST(60, req_gettabpack, 0, 0, Reply, Nothing)                 \
  REQUEST(61, req_gettabext, 0, 0, Reply, Nothing)                  \
  REQUEST(62, req_getcatlist, 0, 0, Reply, Nothing)                 \
  REQUEST(63, req_GetResName, 0, 0, Reply, Nothing)                 \
  REQUEST(64, req_getrelatedfields, 0, 0, Reply, Nothing)           \
  REQUEST(65, req_Fieldnumber, 0, 0, Reply, Nothing)                \
  REQUEST(66, req_newfile, 0, 0, Reply, Nothing)                    \
  REQUEST(67, req_AddFile, 0, 0, Reply, Design)                     \
  REQUEST(68, req_ChangeFile, 0, 0, Reply, Nothing)                 \
  REQUEST(69, req_GetProcessList, 0, 0, Reply, Nothing)             \
  REQUEST(70, req_lockfile, 0, 0, Reply, Nothing)                   \
  REQUEST(71, req_unlockfile, 0, 0, Reply, Nothing)                 \
  REQUEST(72, req_doisdialogpass, 0, 0, Reply, Nothing)             \
  REQUEST(73, req_testpass, 93, 0, Reply, Nothing)                  \
  REQUEST(74, req_getlistusers, 39, 0, Reply, Nothing)              \
  REQUEST(75, req_ecrispass, 92, 0, Reply, Users)                   \
  REQUEST(76, req_lispass, 39, 38, Reply, Nothing)                  \
  REQUEST(77, req_ecrisgroups, 79, 0, Reply, Users)                 \
  REQUEST(78, req_passcount, 0, 66, Reply, Nothing)                 \
  REQUEST(79, req_findcle, 0, 66, Reply, Nothing)                   \
  REQUEST(80, req_ecrisgroupsu, 79, 0, Reply, Users)                \
  REQUEST(81, req_getpaZv, 39, 0, Reply, Nothing)                   \
  REQUEST(82, req_putpaZv, 0, 0, Reply, Users)                      \
  REQUEST(83, req_copyselet, 87, 0, Reply, Session)                 \
  REQUEST(84, req_useselect, 87, 88, Reply, Session)                \
  REQUEST(85, req_killselect, 87, 0, Reply, Session)                \
  REQUEST(86, req_moveselect, 87, 0, Reply, Session)                \
  REQUEST(87, req_replaceselect, 0, 0, Reply, Nothing)              \
  REQUEST(88, req_autosequence, 39, 66, Reply, Records)             \
  REQUEST(89, req_loadrec, 89, 0, Reply, Session)                   \
  REQUEST(90, req_getcacheddisplay, 0, 0, Reply, Nothing)           \
  REQUEST(91, req_selTOarray, 0, 0, Reply, Nothing)                 \
  REQUEST(92, req_arrayTOsel, 0, 0, Reply, Records)                 \
  REQUEST(93, req_selret, 76, 66, Work, Session)                    \
  REQUEST(94, req_distinct_old, 0, 0, Reply, Nothing)               \
  REQUEST(95, req_protecr, 39, 0, Reply, Session)                   \
  REQUEST(96, req_deprotecr, 39, 0, Reply, Session)                 \
  REQUEST(97, req_searchinsel, 0, 66, Search, Session)              \
  REQUEST(98, req_addfictoset, 0, 0, Reply, Nothing)                \
  REQUEST(99, req_creset, 0, 0, Reply, Nothing)                     \
  REQUEST(100, req_creemptyset, 0, 0, Reply, Nothing)               \
  REQUEST(101, req_nbusers, 0, 39, Reply, Nothing)                  \
  REQUEST(102, req_nbuserprocess, 0, 39, Reply, Nothing)            \
  REQUEST(103, req_sum, 68, 69, Reply, Nothing)                     \
  REQUEST(104, req_average, 68, 69, Reply, Nothing)                 \
  REQUEST(105, req_min, 68, 69, Reply, Nothing)                     \
  REQUEST(106, req_max, 68, 69, Reply, Nothing)                     \
  REQUEST(107, req_readfile, 81, 0, Reply, Nothing)                 \
  REQUEST(108, req_writefile, 81, 0, Reply, Records)                \
  REQUEST(109, req_readdata, 82, 0, Reply, Nothing)                 \
  REQUEST(110, req_writedata, 82, 0, Reply, Records)                \
  REQUEST(111, req_setlogfile, 0, 0, Reply, Design)                 \
  REQUEST(112, req_fullbackup, 0, 0, Reply, Nothing)                \
  REQUEST(113, req_incbackup, 0, 0, Reply, Nothing)                 \
  REQUEST(114, req_selinlist, 80, 0, Reply, Nothing)                \
  REQUEST(115, req_curremoveindex, 76, 0, Reply, Design)            \
  REQUEST(116, req_sendtobackup, 0, 0, Reply, Nothing)              \
  REQUEST(117, req_getcheckres, 0, 66, Reply, Nothing)              \
  REQUEST(118, req_counttypestruct, 0, 0, Reply, Nothing)           \
  REQUEST(119, req_getindtypestruct, 0, 0, Reply, Nothing)          \
  REQUEST(120, req_countresstruct, 0, 0, Reply, Nothing)            \
  REQUEST(121, req_getindresstruct, 39, 66, Pieces, Nothing)        \
  REQUEST(122, req_join, 86, 66, Join, Session)                     \
  REQUEST(123, req_reducesel, 63, 0, Reply, Session)                \
  REQUEST(124, req_scanindex, 74, 0, Reply, Session)                \
  REQUEST(125, req_wholockedrec, 63, 39, Reply, Nothing)            \
  REQUEST(126, req_currentdate, 0, 70, Reply, Nothing)              \
  REQUEST(127, req_currenttime, 39, 66, Reply, Nothing)             \
  REQUEST(128, req_autolien, 0, 0, Reply, Session)                  \
  REQUEST(129, req_ficselverstabfic, 39, 0, Reply, Session)         \
  REQUEST(130, req_sendpeutloadrec, 0, 0, Reply, Session)           \
  REQUEST(131, req_addtotabfic, 63, 0, Reply, Session)              \
  REQUEST(132, req_updatemodulepass, 39, 0, Reply, Nothing)         \
  REQUEST(133, req_existfile, 81, 0, Reply, Nothing)                \
  REQUEST(134, req_cleardejanum, 39, 0, Reply, Session)             \
  REQUEST(135, req_setlocke, 0, 0, Reply, Nothing)                  \
  REQUEST(136, req_changesurpousse, 63, 0, Reply, Session)          \
  REQUEST(137, req_changesurpull, 63, 0, Reply, Session)            \
  REQUEST(138, req_searchanddelta, 0, 0, Reply, Nothing)            \
  REQUEST(139, req_setindex, 0, 0, Reply, Nothing)                  \
  REQUEST(140, req_liaisonfatale, 0, 0, Reply, Nothing)             \
  REQUEST(141, req_getrelatedfieldsformatted, 0, 0, Reply, Nothing) \
  REQUEST(142, req_getnbnewrec, 39, 66, Reply, Nothing)             \
  REQUEST(143, req_GetZvXCatInfo, 66, 100, Reply, Nothing)          \
  REQUEST(144, req_GetFileFinder, 101, 102, Pieces, Nothing)        \
  REQUEST(146, req_ExecOnServer, 106, 66, Reply, Nothing)           \
  REQUEST(147, req_findtask, 0, 39, Reply, Nothing)                 \
  REQUEST(148, req_SetVar, 0, 0, Reply, Nothing)                    \
  REQUEST(149, req_GetVar, 0, 0, Reply, Nothing)                    \
  REQUEST(150, req_SetSearchLimit, 66, 0, Reply, Session)           \
  REQUEST(151, req_SetSearchDest, 113, 0, Reply, Session)           \
  REQUEST(152, req_ens_isdedans, 66, 39, Reply, Nothing)            \
  REQUEST(153, req_ens_cardinal, 0, 66, Reply, Nothing)             \
  REQUEST(154, req_ens_createset, 114, 0, Reply, Session)           \
  REQUEST(155, req_ens_createemptyset, 114, 0, Reply, Session)      \
  REQUEST(156, req_ens_addtoset, 114, 0, Reply, Session)            \
  REQUEST(157, req_ens_sendset, 71, 0, Reply, Session)              \
  REQUEST(158, req_ens_getset, 0, 71, Reply, Nothing)               \
  REQUEST(159, req_ens_deleteset, 0, 0, Reply, Session)             \
  REQUEST(160, req_ens_useset, 0, 72, Reply, Session)               \
  REQUEST(161, req_ens_melange, 0, 0, Reply, Session)               \
  REQUEST(162, req_ens_copy, 0, 0, Reply, Session)                  \
  REQUEST(163, req_addinfostruct, 132, 0, Reply, Design)            \
  REQUEST(164, req_getlistsets, 0, 0, Reply, Nothing)               \
  REQUEST(165, req_getlistsels, 0, 0, Reply, Nothing)               \
  REQUEST(166, req_distinct, 75, 66, Distinct, Nothing)             \
  REQUEST(167, req_ens_findfile, 0, 39, Reply, Nothing)             \
  REQUEST(168, req_xgetresid, 138, 138, Reply, Nothing)             \
  REQUEST(169, req_xgetresname, 0, 0, Reply, Nothing)               \
  REQUEST(170, req_xsetresname, 138, 0, Reply, Design)              \
  REQUEST(171, req_RecNumsToSelOrSet, 0, 0, Reply, Session)         \
  REQUEST(172, req_dbparam, 0, 0, Reply, Design)                    \
  REQUEST(173, req_registerclient, 0, 0, Reply, Session)            \
  REQUEST(174, req_unregisterclient, 0, 0, Reply, Session)          \
  REQUEST(175, req_getregclients, 141, 0, Reply, Nothing)           \
  REQUEST(176, req_execonclient, 139, 0, Reply, Session)            \
  REQUEST(177, req_getproctoexec, 0, 0, Reply, Nothing)           \
  REQUEST(178, req_UnlockRecords, 63, 0, Reply, Session)            \
  REQUEST(179, req_ValidateIdentInfo, 0, 0, Reply, Nothing)         \
  REQUEST(180, req_OKPass, 39, 0, Reply, Nothing)                   \
  REQUEST(181, req_GetListOfGroupsAndUsers, 0, 0, Reply, Nothing)   \
  REQUEST(182, req_IsAdmin, 0, 0, Reply, Nothing)                   \
  REQUEST(183, req_SelToRecNums, 87, 0, Reply, Nothing)             \
  REQUEST(184, req_QueryWithArray, 0, 66, Reply, Session)           \
  REQUEST(185, req_dataname, 0, 0, Reply, Nothing)                  \
  REQUEST(187, req_reguserproperties, 0, 0, Reply, Nothing)         \
  REQUEST(188, req_serverusage, 0, 0, Reply, Nothing)               \
  REQUEST(189, req_getcacheddisplay_new, 104, 0, Reply, Nothing)    \
  REQUEST(190, req_isdatabaselocked, 0, 0, Reply, Nothing)          \
  REQUEST(192, req_GetDBType, 0, 0, Reply, Nothing)                 \
  REQUEST(193, req_GetLastOpeningMode, 0, 0, Reply, Nothing)        \
  REQUEST(194, req_ListPseudoResFiles, 0, 0, Reply, Nothing)        \
  REQUEST(195, req_ClientServerSignature, 0, 0, Reply, Nothing)     \
  REQUEST(196, req_sendid2, 64, 144, Reply, Session)                \
  REQUEST(197, req_GetBackupInfo, 0, 0, Reply, Nothing)             \
  REQUEST(198, req_GetRestoreInfo, 0, 0, Reply, Nothing)            \
  REQUEST(199, req_logname, 0, 0, Reply, Nothing)                   \
  REQUEST(201, req_getallindres, 95, 0, Reply, Nothing)             \
  REQUEST(202, req_FinDeListeDesRequetes, 0, 0, Reply, Nothing)
// clang-format on

enum RequestCode : int16_t {
#define ZV_REQUEST(code, name, body, reply, shape, effect) name = code,
  ZV_REQUESTS(ZV_REQUEST)
#undef ZV_REQUEST
};

struct RequestRow {
  const char* name = "";
  int16_t bodyTemplate = 0, replyTemplate = 0;
  RequestShape shape = RequestShape::kReply;
  RequestEffect effect = RequestEffect::kNothing;
};

// Without a name for numbers that are no request.
const RequestRow& RowOfRequest(int16_t request);
inline const char* RequestName(int16_t request) { return RowOfRequest(request).name; }

}  // namespace zv
