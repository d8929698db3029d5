/* The speller kit: a bundle that finds misspelt words and suggests others. The program looks the
 * functions up by name, and works without a speller when one of the 17 is missing. A kit built with
 * ZV_SPELL_PLAIN_NAMES has them under plain names, as the program expects of the one for Norwegian.
 *
 * Texts are Mac Roman. The low 16 bits of a result are 0 when the call succeeded. */
#ifndef SPELLKIT_H
#define SPELLKIT_H

#include "zvmodule.h"

#ifdef ZV_SPELL_PLAIN_NAMES
#define ZV_SPELL extern "C" __attribute__((visibility("default")))
#else
#define ZV_SPELL __attribute__((visibility("default")))
#endif

/* A file, as the program names it; see FSRefMakePath in zvcalls.h. */
struct FSRef {
  unsigned char hidden[80];
};

/* What is checked. */
struct SIS {
  uint16_t length;
  const uint8_t* text;
  uint16_t state; /* 2 at the start of a text, 1 after a rejected word */
};

/* What was found. */
struct SRS {
  uint16_t offset, length; /* the word, from the start of the text */
  uint16_t code;           /* ZvSpellCode */
  uint16_t count;          /* suggestions in the area */
  uint16_t spare;
  uint16_t areaSize;
  uint8_t* area; /* suggestions, each with a zero at its end */
  uint8_t* work;
};

enum ZvSpellCode {
  kSpellNothing = 0,  /* all words are right */
  kSpellRejected = 1, /* shown to the user */
  kSpellReplace = 2,  /* to be replaced by the first suggestion without asking */
  kSpellNoMore = 7    /* no further suggestions */
};

enum ZvSpellMode { kSpellFind = 0, kSpellSuggest = 1, kSpellSuggestMore = 2 };

/* Lists of the session beside the user's dictionaries. */
enum { kSpellReplacements = 0xFFFD, kSpellIgnored = 0xFFFE };

struct NLVersion {
  uint16_t major, minor;
};
struct NLCD {
  uint8_t classes[256];
};

ZV_SPELL unsigned long Spell_Version(NLVersion* version, unsigned short* first,
                                     unsigned short* second);
ZV_SPELL unsigned long Spell_Initialize(unsigned long* session, unsigned long client);
ZV_SPELL unsigned long Spell_Character_Definitions(unsigned long session, NLCD* definitions);
ZV_SPELL unsigned long Spell_Get_Supported_Options(unsigned long session, unsigned long* first,
                                                   unsigned long* second);
ZV_SPELL unsigned long Spell_Get_Options(unsigned long session, unsigned long* first,
                                         unsigned long* second);
ZV_SPELL unsigned long Spell_Set_Options(unsigned long session, unsigned long first,
                                         unsigned long second);

/* Main dictionaries are described by files of 24 bytes that begin with "ZvSpell1", the language
 * code (32 bits, big-endian) and the path of the dictionary without ".aff" and ".dic": beside the
 * file, else in the system's folder. `name` may be null. */
ZV_SPELL unsigned long Spell_Open_Main_Dictionary(unsigned long session, unsigned long language,
                                                  FSRef* file, unsigned short* dictionary,
                                                  unsigned short* spare, unsigned char* name,
                                                  unsigned long nameSize);
ZV_SPELL unsigned long Spell_Close_Main_Dictionary(unsigned long session,
                                                   unsigned short dictionary);

/* User dictionaries are UTF-8 texts with a word on each line, and behind a tab what it is always
 * replaced by. Words and replacements end with a zero. */
ZV_SPELL unsigned long Spell_Open_User_Dictionary(unsigned long session, unsigned long language,
                                                  FSRef* file, unsigned short mode,
                                                  unsigned short kind, unsigned short* dictionary);
ZV_SPELL unsigned long Spell_Close_User_Dictionary(unsigned long session, unsigned short dictionary,
                                                   long discard);
ZV_SPELL unsigned long Spell_Add_User_Dictionary(unsigned long session, unsigned short dictionary,
                                                 const unsigned char* word,
                                                 const unsigned char* replacement);
ZV_SPELL unsigned long Spell_Del_User_Dictionary(unsigned long session, unsigned short dictionary,
                                                 const unsigned char* word);
ZV_SPELL unsigned long Spell_Clear_User_Dictionary(unsigned long session,
                                                   unsigned short dictionary);
ZV_SPELL unsigned long Spell_Get_Entries_User_Dictionary(unsigned long session,
                                                         unsigned short dictionary,
                                                         unsigned short* count);
/* Up to `count` words from place `first`, each with a zero at its end, as far as they fit. */
ZV_SPELL unsigned long Spell_List_User_Dictionary(unsigned long session, unsigned short dictionary,
                                                  unsigned short first, unsigned short count,
                                                  unsigned char* words, unsigned short size);

ZV_SPELL unsigned long Spell_Check(unsigned long session, unsigned long mode, SIS* input,
                                   SRS* result);
ZV_SPELL unsigned long Spell_Terminate(unsigned long session);

#endif
