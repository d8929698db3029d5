// A wrong syntax swallows arguments, and the line still runs. So every command is typed, shown
// again, and called with a routine that notes what it gets.
#include <set>

#include "lang/interp/run/dispatcher.h"
#include "lang/tokens/token_text.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

// Gives the letter for the type of a plain value. A type without a letter of its own, such as that
// of a variable nobody has set, becomes _, so that the length of the note still tells how many
// arguments came.
char LetterOfValue(uint8_t type) {
  switch (type) {
    case kZvReal: return 'n';
    case kZvText: return 's';
    case kZvBoolean: return 'b';
    case kZvDate: return 'd';
    case kZvTime: return 'h';
    // ->v given as a value is p, as for command 315. Where a command takes the variable, (->v)->
    // is followed first and V is noted, as for command 295.
    case kZvPointer: return 'p';
    // Nothing assigns v before the lines run, so commands 82 and 720, which take its value, get a
    // type that ends here.
    default: return '_';
  }
}

// Tells first how an argument was handed over and only then, for a plain value, what type it has.
// So v is V where a command takes the variable itself, but _ where it takes the value, and a
// quoted ">" is s while a bare > stays >.
char LetterOf(const CommandArgument& argument) {
  switch (argument.kind) {
    // $a, <>c and the element v{1} count as variables just like v: the first two are V for command
    // 282, the last is V for command 219.
    case CommandArgument::kVariable: return 'V';
    // A table comes as a kField argument too, with 0 as its field; without this test [Customers]
    // and [Customers]Visits would leave the same note.
    case CommandArgument::kField: return argument.field.field ? 'F' : 'T';
    // $1, $0 and ${2} are parameters of the method and noted apart from $a, which is a variable:
    // ($a;$1;<>c;${2}) gives V$V$.
    case CommandArgument::kParameter: return '$';
    // A mark is noted by the first byte of its text, so a mark of one byte reads in the note as it
    // was typed: (F;<;F;>;*) gives F<F>*. The byte \xB1 is such a mark too, and two numbers follow
    // it in the call of command 64.
    case CommandArgument::kMark: return OperatorText(argument.mark)[0];
    // A formula leaves X__ however much was typed: (F>1) gives X__ for command 48, and F+1;<;F
    // after the table gives the same for command 296.
    case CommandArgument::kFormula: return 'X';
    // What came as a value, be it a literal or the result of an expression, is noted by its type:
    // 1=1 gives b.
    default: return LetterOfValue(argument.value.type);
  }
}

// What the last routine called has noted; empty as long as none was called. It is shared by
// NoteCall, a plain function, and the test, which has to clear it before each line.
std::string gCall;

// Takes the place of each command's routine. It writes the number, a space and one letter per
// argument: (v;"jpeg";500) for command 355 gives 355 Vsn. The number shows that the line reached
// the right command, not just one with a like syntax.
void NoteCall(CommandParams& params) {
  // The assignment starts a new note, so a second call within one line would wipe out the first
  // and only the last one would be compared.
  gCall = std::to_string(static_cast<int>(params.commandNumber)) + " ";
  // The letters follow the order of the arguments with nothing between them. A swallowed or
  // doubled argument changes the string; two of the same kind in the wrong order do not.
  for (const CommandArgument& argument : params.args) gCall += LetterOf(argument);
}

// In the arguments, "T" stands for a table and "F" for a field.
struct Call {
  const char* arguments;
  // An empty string is not null: it asks for a call that succeeds and brings no arguments. With
  // null the line has to end in an error before any routine is called.
  const char* received;  // null: they are refused
};
// A group of commands whose syntax these calls cannot tell apart. The test tries every call with
// every command of the group, so a command that differs in a single call needs a group of its own.
struct CommandsAlike {
  std::vector<int16_t> commands;
  // Each call starts with a cleared gCall, so their order does not matter for the note. Two
  // accepted calls of different length show where arguments may be left out: command 344 takes
  // (F;1=1;50;*) and also (F;1=1;*).
  std::vector<Call> calls;
};

// Each call pairs what is typed with the note expected of it. The small letters are variables, n
// as well as v, w and x, since only T and F are replaced: (1;n;v) gives nVV for command 258. A
// refused call lacks an argument or has one of a kind the command does not take there: (F;v) is
// fine for command 260 and (v;F) is not. After \xB1 or \xCA the next character must not be a hex
// digit, or C++ would read it into the escape.
const std::vector<CommandsAlike> kCommands = {
    {{29,  30,  31,  112, 113, 157, 191, 214, 215, 239, 240, 241, 259, 269, 270, 297,
      308, 321, 328, 346, 347, 388, 390, 397, 402, 617, 618, 657, 698, 783, 100, 254,
      363, 524, 156, 158, 182, 291, 458, 483, 484, 486, 489, 491, 492, 715, 716, 928},
     {{"", ""}}},

    // Pictures.
    {{355}, {{"(v;\"jpeg\";500)", "Vsn"}, {"(v;\"jpeg\")", nullptr}}},
    {{678}, {{"(\"a\";v)", "sV"}, {"(\"a\")", nullptr}}},
    {{679}, {{"(F;v)", "FV"}, {"(F;v;1;2;3;4)", "FVnnnn"}, {"(F)", nullptr}}},
    {{680}, {{"(\"a\";v;\"JPEG\")", "sVs"}, {"(\"a\";F;*)", "sF*"}, {"(\"a\")", nullptr}}},
    {{681}, {{"(v)", "V"}, {"(v;w)", "VV"}}},
    {{692}, {{"(v;w;\"JPEG\")", "VVs"}, {"(v;w)", nullptr}}},

    // Printing.
    {{101, 106, 275, 702, 788}, {{"", ""}}},
    {{5}, {{"(\"a\")", "s"}, {"(T;\"a\";1;2)", "Tsnn"}, {"", nullptr}}},
    {{54, 55}, {{"(\"a\")", "s"}, {"(T;\"a\";\"b\";*)", "Tss*"}, {"(1)", nullptr}}},
    {{299}, {{"(\"a\")", "s"}, {"(T;\"a\")", "Ts"}, {"(T)", nullptr}}},
    {{364}, {{"(1=1)", "b"}, {"(1)", nullptr}}},
    {{6}, {{"", ""}, {"(*)", "*"}, {"(>)", ">"}}},
    {{60, 71}, {{"", ""}, {"(T;*)", "T*"}, {"(>)", ">"}}},
    {{97}, {{"(F)", "F"}, {"(v;1)", "Vn"}, {"(1)", nullptr}}},
    {{302}, {{"(1)", "n"}, {"(1;1)", "nn"}}},
    {{303}, {{"(F;v)", "FV"}, {"(1)", nullptr}}},
    {{708}, {{"(0)", "n"}, {"", nullptr}}},
    {{703, 711}, {{"(v)", "V"}, {"(v;w)", "VV"}, {"", nullptr}}},
    {{710}, {{"(1;2;3;4)", "nnnn"}, {"(1;2;3)", nullptr}}},
    {{733}, {{"(1;2;3)", "nnn"}, {"(1;\"A4\")", "ns"}, {"(9;3;\"a\")", "nns"}, {"(1)", nullptr}}},
    {{734}, {{"(1;v)", "nV"}, {"(1;v;w)", "nVV"}, {"(1)", nullptr}}},
    {{785}, {{"(1;v)", "nV"}, {"(1;v;w;x)", "nVVV"}, {"(1)", nullptr}}},
    {{787}, {{"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{789}, {{"(v)", "V"}, {"(v;w;x)", "VVV"}, {"(1)", nullptr}}},
    {{709}, {{"(0;20)", "nn"}, {"(0;20;*)", "nn*"}}},

    // Texts and other values.
    {{10}, {{"(1)", "n"}, {"(1;\"0\")", "ns"}, {"(?01:00:00?;2)", "hn"}, {"(\"a\")", nullptr}}},
    {{11}, {{"(\"1\")", "s"}, {"(1=1)", "b"}, {"(1)", nullptr}}},
    {{12}, {{"(\"a\";1)", "sn"}, {"(\"a\";1;2)", "snn"}, {"(\"a\")", nullptr}}},
    {{13, 14, 16, 88, 91, 102, 179, 304, 389}, {{"(\"a\")", "s"}, {"(1)", nullptr}, {"", nullptr}}},
    {{15}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\";1)", nullptr}}},
    {{90}, {{"(65)", "n"}, {"(\"a\")", nullptr}}},
    {{161}, {{"(1;2)", "nn"}, {"(1)", nullptr}}},
    {{231, 234}, {{"(\"a\";\"b\";1)", "ssn"}, {"(\"a\";\"b\")", nullptr}}},
    {{232, 360}, {{"(\"a\";1;2)", "snn"}, {"(\"a\";1)", nullptr}}},
    {{233}, {{"(\"a\";\"b\";\"c\")", "sss"}, {"(\"a\";\"b\";\"c\";1)", "sssn"}}},
    {{34}, {{"(1=1)", "b"}, {"(1)", nullptr}}},
    {{82}, {{"(v)", "_"}, {"(1)", "n"}}},
    {{41, 162}, {{"(\"a\")", "s"}, {"(\"a\";\"b\";\"c\")", "sss"}, {"(\"a\";1)", nullptr}}},
    {{163}, {{"(\"a\")", "s"}, {"(\"a\";\"b\";\"c\";\"d\")", "ssss"}}},

    // Numbers, dates and times.
    {{8, 9, 17, 18, 19, 20, 21, 22, 99, 539, 623}, {{"(1)", "n"}, {"(\"a\")", nullptr}}},
    {{94, 95, 98}, {{"(1;2)", "nn"}, {"(1)", nullptr}}},
    {{676}, {{"(1;\"a\";\"b\")", "nss"}, {"(1;\"a\")", nullptr}}},
    {{23, 24, 25, 114}, {{"(!01/02/03!)", "d"}, {"(1)", nullptr}}},
    {{33, 178}, {{"", ""}, {"(*)", "*"}}},
    {{180}, {{"(1)", "n"}, {"(?01:00:00?)", "h"}}},
    {{393}, {{"(!01/02/03!;1;2;3)", "dnnn"}, {"(!01/02/03!;1;2)", nullptr}}},

    // The clipboard.
    {{400, 523}, {{"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{401, 403}, {{"(\"a\";v)", "sV"}, {"(\"a\";F)", "sF"}, {"(\"a\")", nullptr}}},
    {{521, 522}, {{"(v)", "V"}, {"(F)", "F"}, {"(1)", nullptr}}},

    // Variables and pointers.
    {{282, 283, 284, 285, 286, 301, 305, 306, 307, 352, 354, 604},
     {{"(v)", "V"}, {"($a;$1;<>c;${2})", "V$V$"}, {"(1)", nullptr}, {"(v;F)", nullptr}}},
    {{293}, {{"(9;v;$0)", "nV$"}, {"(9)", nullptr}}},
    {{89}, {{"(v)", "V"}, {"(\"v\")", "s"}}},
    {{295}, {{"(v)", "V"}, {"(F)", "F"}, {"($1)", "$"}, {"((->v)->)", "V"}, {"(T)", nullptr}}},
    {{315}, {{"(->v)", "p"}, {"(->T)", "p"}, {"(1)", nullptr}}},
    {{394}, {{"(->F;a;b;c)", "pVVV"}, {"(->F;a;b)", nullptr}}},

    // Arrays.
    {{218}, {{"(9;v;1)", "nVn"}, {"(9;v;1;2)", "nVnn"}, {"(v;1)", nullptr}}},
    {{219, 220, 221, 222, 223, 224, 227, 228, 279, 280},
     {{"(v;1)", "Vn"}, {"(v{1};1;2)", "Vnn"}, {"(v)", nullptr}}},
    {{226}, {{"(v;w)", "VV"}, {"(v;1)", nullptr}}},
    {{229, 718}, {{"(v)", "V"}, {"(v;>;w;<;x)", "V>V<V"}, {"(v;1)", nullptr}}},
    {{230, 907}, {{"(v;\"a\")", "Vs"}, {"(v;1;2)", "Vnn"}, {"(v)", nullptr}}},
    {{274}, {{"(v)", "V"}, {"(1)", nullptr}}},
    {{911}, {{"(v;1)", "Vn"}, {"(v;w)", nullptr}}},

    // The structure.
    {{252, 255, 256}, {{"(1)", "n"}, {"(->T)", "p"}, {"(\"a\")", nullptr}}},
    {{253, 257}, {{"(1;2)", "nn"}, {"(1;2;3)", "nnn"}, {"(->F)", "p"}}},
    {{258}, {{"(1;2;v;w)", "nnVV"}, {"(1;n;v)", "nVV"}, {"(->F;v)", "pV"}, {"(1)", nullptr}}},

    // Documents.
    {{77}, {{"(11)", "n"}, {"(20;1)", "nn"}, {"(12;\"a\")", "ns"}, {"(\"a\")", nullptr}}},
    {{267, 268, 395}, {{"(1)", "n"}, {"(\"a\")", nullptr}}},
    {{103}, {{"(\"a\")", "s"}, {"(?00:00:04?;\"a\")", "hs"}, {"(1)", nullptr}}},
    {{104}, {{"(v;1)", "Vn"}, {"(?00:00:04?;v;\"a\")", "hVs"}, {"(v)", nullptr}}},
    {{172}, {{"(v)", "V"}, {"(1)", nullptr}}},
    {{205}, {{"(\"a\")", "s"}, {"(*;1)", "*n"}, {"(1)", nullptr}}},
    {{80, 81}, {{"(v)", "V"}, {"(v;w;x)", "VVV"}, {"(1)", nullptr}}},
    {{264}, {{"(\"a\")", "s"}, {"(\"a\";2)", "sn"}, {"(\"a\";\"b\";2)", "ssn"}, {"(1)", nullptr}}},
    {{265, 266}, {{"(\"a\")", "s"}, {"(\"a\";\"b\")", "ss"}, {"(1)", nullptr}}},
    {{74, 75}, {{"(\"a\";v)", "sV"}, {"(\"a\";v;w)", "sVV"}, {"(\"a\")", nullptr}}},
    {{670}, {{"", ""}, {"(\"a\")", "s"}}},
    {{366}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\";\"b\";*)", "ss*"}, {"(\"a\")", nullptr}}},

    // BLOBs.
    {{605, 535}, {{"(v)", "V"}, {"(F)", "F"}, {"(1)", nullptr}}},
    {{606}, {{"(v;1)", "Vn"}, {"(v;1;2)", "Vnn"}, {"(v)", nullptr}}},
    {{548, 550, 552},
     {{"(1;v)", "nV"}, {"(1;v;2;w)", "nVnV"}, {"(1;v;2;*)", "nVn*"}, {"(v;1)", nullptr}}},
    {{549, 551, 553}, {{"(v)", "V"}, {"(v;2;w)", "VnV"}, {"(v;2;1)", nullptr}}},
    {{554}, {{"(\"a\";v;1;w)", "sVnV"}, {"(\"a\";v;*)", "sV*"}, {"(1;v)", nullptr}}},
    {{555}, {{"(v)", "V"}, {"(v;1;w;2)", "VnVn"}, {"(v;\"a\")", nullptr}}},
    {{532}, {{"(v;F)", "VF"}, {"(v;w;*)", "VV*"}, {"(v;w;x)", "VVV"}, {"(1;w)", nullptr}}},
    {{533}, {{"(F;v)", "FV"}, {"(v;w;x)", "VVV"}, {"(v)", nullptr}}},
    {{558}, {{"(v;w;1;2;3)", "VVnnn"}, {"(v;w;1)", nullptr}}},
    {{559}, {{"(v;1;2)", "Vnn"}, {"(v;1;2;3)", "Vnnn"}, {"(v;1)", nullptr}}},
    {{560}, {{"(v;1;2)", "Vnn"}, {"(v;1)", nullptr}}},
    {{534}, {{"(v)", "V"}, {"(v;1)", "Vn"}, {"(1)", nullptr}}},
    {{536}, {{"(v;w)", "VV"}, {"(v;w;x;y)", "VVVV"}, {"(v)", nullptr}}},
    {{525, 526}, {{"(\"a\";v)", "sV"}, {"(\"a\";F;*)", "sF*"}, {"(\"a\")", nullptr}}},

    // Relations, subrecords and statistics.
    {{42, 44}, {{"", ""}, {"(T)", "T"}, {"(F;F)", "FF"}, {"(1)", nullptr}}},
    {{43, 45, 65}, {{"(F)", "F"}, {"(T)", nullptr}}},
    {{262, 263}, {{"", ""}, {"(T)", "T"}, {"(F)", "F"}, {"(1)", nullptr}}},
    {{310}, {{"(1=1)", "b"}, {"(1=1;1=2)", "bb"}, {"(1)", nullptr}}},
    {{899}, {{"(v;w)", "VV"}, {"(v)", nullptr}}},
    {{919}, {{"(F;1;2)", "Fnn"}, {"(T;1;2)", "Tnn"}, {"(F;1)", nullptr}}},
    {{920}, {{"(F;v;w)", "FVV"}, {"(F;v;w;*)", "FVV*"}, {"(F;v)", nullptr}}},
    {{37, 61, 62, 72, 96, 109, 111, 199, 201}, {{"(F)", "F"}, {"(T)", nullptr}}},
    {{73, 108}, {{"(F;F:=1)", "FX__"}, {"(F)", nullptr}}},
    {{107}, {{"(F;F)", "FF"}, {"(F;F;<;F;>)", "FF<F>"}, {"(F)", nullptr}}},
    {{1, 2, 3, 4, 26, 27, 28}, {{"(F)", "F"}, {"(v)", "V"}, {"(1)", nullptr}}},
    {{653}, {{"(F;v)", "FV"}, {"(F;F)", "FF"}, {"(F;1)", nullptr}}},
    {{644}, {{"(F;v)", "FV"}, {"(F)", nullptr}}},
    {{344}, {{"(F;1=1)", "Fb"}, {"(F;1=1;50;*)", "Fbn*"}, {"(F;1=1;*)", "Fb*"}, {"(F)", nullptr}}},

    // More of the structure.
    {{685, 686},
     {{"(1;2;v)", "nnV"}, {"(1;n;v;w)", "nVVV"}, {"(->F;v;w)", "pVV"}, {"(1)", nullptr}}},
    {{687}, {{"(1;v)", "nV"}, {"(->T;v;w)", "pVV"}, {"(1)", nullptr}}},
    {{601, 803}, {{"(v;w)", "VV"}, {"(v;w;*)", "VV*"}, {"(v)", nullptr}}},
    {{602, 804}, {{"(T;v;w)", "TVV"}, {"(F;v;w;*)", "FVV*"}, {"(v;w)", nullptr}}},

    // Files and the system.
    {{471, 527}, {{"(v)", "V"}, {"(1)", nullptr}}},
    {{472}, {{"(\"a\";v)", "sV"}, {"(\"a\";v;w;x)", "sVVV"}, {"(\"a\")", nullptr}}},
    {{473, 474, 695}, {{"(\"a\";v)", "sV"}, {"(\"a\")", nullptr}}},
    {{475, 476, 528, 529, 693}, {{"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{477}, {{"(\"a\";v)", "sV"}, {"(\"a\";a;b;c;d;e;f)", "sVVVVVV"}, {"(\"a\")", nullptr}}},
    {{478},
     {{"(\"a\";1=1)", "sb"},
      {"(\"a\";1=1;1=2;!01/02/03!;1;!01/02/03!;?00:00:01?)", "sbbdndh"},
      {"(\"a\")", nullptr}}},
    {{479}, {{"(\"a\";*)", "s*"}, {"(?00:00:04?)", "h"}, {"(4)", "n"}}},
    {{481}, {{"(?00:00:04?)", "h"}, {"(4)", "n"}, {"(\"a\")", nullptr}}},
    {{480}, {{"(4;1)", "nn"}, {"(4)", nullptr}}},
    {{482}, {{"(4;1)", "nn"}, {"(4;1;2)", "nnn"}, {"(4)", nullptr}}},
    {{530, 531, 540, 694, 812}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\")", nullptr}}},
    {{541}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\";\"b\";*)", "ss*"}, {"(\"a\")", nullptr}}},
    {{922}, {{"(\"a\")", "s"}, {"(\"a\";*)", "s*"}, {"(1)", nullptr}}},
    {{811}, {{"(\"a\")", "s"}, {"(\"a\";\"b\";v;w)", "ssVV"}, {"(1)", nullptr}}},
    {{151, 485, 487, 490}, {{"", ""}, {"(1)", "n"}, {"(\"a\")", nullptr}}},
    {{345}, {{"(\"a\")", "s"}, {"(*)", "*"}, {"(1)", nullptr}}},
    {{488}, {{"(\"a\")", "s"}, {"(\"a\";v)", "sV"}, {"(1)", nullptr}}},
    {{493}, {{"", ""}, {"(*)", "*"}}},
    {{392}, {{"(19)", "n"}, {"(19;30)", "nn"}, {"(\"a\")", nullptr}}},

    // Records.
    {{7, 32}, {{"(F)", "F"}, {"(T)", nullptr}}},
    {{46}, {{"(T)", "T"}, {"(F)", nullptr}}},
    {{36, 78, 79, 362, 662, 76, 83, 147, 198, 243, 244, 246, 314, 668, 669},
     {{"", ""}, {"(T)", "T"}, {"((->T)->)", "T"}, {"(F)", nullptr}}},
    {{47, 50, 51, 52, 53, 58, 66, 68, 110, 145, 146, 176, 177, 189, 200, 212, 225, 292},
     {{"", ""}, {"(T)", "T"}, {"(*)", "*"}, {"(T;*)", "T*"}, {"(1)", nullptr}}},

    {{35}, {{"(F)", "F"}, {"(T)", nullptr}}},
    {{242, 245, 351}, {{"(1)", "n"}, {"(T;1)", "Tn"}, {"(T)", nullptr}}},

    // Sets and named selections.
    {{116, 119, 140, 331, 334, 561, 902},
     {{"(\"a\")", "s"}, {"(T;\"a\")", "Ts"}, {"(T)", nullptr}}},
    {{117, 118}, {{"", ""}, {"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{120, 121, 122}, {{"(\"a\";\"b\";\"c\")", "sss"}, {"(\"a\";\"b\")", nullptr}}},
    {{184, 600}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\")", nullptr}}},
    {{185}, {{"(\"a\";\"b\")", "ss"}, {"(T;\"a\";\"b\")", "Tss"}, {"(T;\"a\")", nullptr}}},
    {{159, 195, 273, 332, 333}, {{"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{646}, {{"(v)", "V"}, {"(v;\"a\")", "Vs"}, {"(v;*)", "V*"}, {"(1)", nullptr}}},
    {{656}, {{"", ""}, {"(T;\"a\";*)", "Ts*"}, {"(*)", "*"}, {"(\"a\")", "s"}}},
    {{640, 641, 647}, {{"(v)", "V"}, {"(T;v;\"a\")", "TVs"}, {"(v;*)", "V*"}, {"(1)", nullptr}}},
    {{260}, {{"(F;v)", "FV"}, {"(F;v;F;w)", "FVFV"}, {"(F)", nullptr}, {"(v;F)", nullptr}}},
    {{261}, {{"(v;F)", "VF"}, {"(v;F;w;F)", "VFVF"}, {"(v)", nullptr}}},
    {{368}, {{"(1;2;F;v;F;w)", "nnFVFV"}, {"(F;v)", nullptr}}},

    // Queries and sorts.
    {{48, 70, 207}, {{"", ""}, {"(T)", "T"}, {"(F>1)", "X__"}, {"(T;F:=1)", "TX__"}}},
    {{64}, {{"(F;=;1)", "F=n"}, {"(F;\xB1;1;2;F;=;\"a\")", "F\xB1nnF=s"}, {"(F;1)", nullptr}}},
    {{277, 341},
     {{"", ""},
      {"(T)", "T"},
      {"(F;=;1)", "F=n"},
      {"(T;F;\">\";\"a\";*)", "TFss*"},
      {"(T;#;F;<;1)", "T#F<n"},
      {"(\xCA|\xCA;F;#;1;*)", "|F#n*"}}},
    {{396}, {{"(0)", "n"}, {"(1;\"a\")", "ns"}, {"(3;v)", "nV"}}},
    {{688}, {{"(v;w)", "VV"}, {"(v;F;1024)", "VFn"}, {"(v)", nullptr}}},
    {{689, 690}, {{"(v;w)", "VV"}, {"(F;v;w)", "FVV"}, {"(v;1)", nullptr}}},
    {{691}, {{"(v;w;x;y)", "VVVV"}, {"(v;w;x)", nullptr}}},
    {{661}, {{"", ""}, {"(5)", "n"}}},
    {{49}, {{"(F)", "F"}, {"(F;<;F;>;*)", "F<F>*"}, {"(F;1)", nullptr}}},
    {{170}, {{"(F)", "F"}, {"(F;<)", "F<"}}},
    {{296, 300}, {{"(T;F+1;<;F)", "TX__"}, {"(F)", nullptr}}},

    // Objects of forms.
    {{93, 192, 193, 206, 707, 894},
     {{"(*;\"a@\")", "*s"}, {"(v)", "V"}, {"(F)", "F"}, {"(1)", nullptr}, {"", nullptr}}},
    {{164}, {{"(*;\"a\";1)", "*sn"}, {"(v;\"Sans\")", "Vs"}, {"(F)", nullptr}}},
    {{165, 166, 706}, {{"(*;\"a\";1)", "*sn"}, {"(F;1)", "Fn"}, {"(v;\"a\")", nullptr}}},
    {{174}, {{"(v)", "V"}, {"(F)", "F"}, {"(1)", nullptr}}},
    {{194, 235, 236, 237}, {{"(*;\"a\";\"b\")", "*ss"}, {"(v;\"b\")", "Vs"}, {"(v;1)", nullptr}}},
    {{238}, {{"(*;\"a\";1=1)", "*sb"}, {"(T;1=1)", "Tb"}, {"(F;1=1)", "Fb"}, {"(v)", nullptr}}},
    {{603}, {{"(*;\"a\";1=1)", "*sb"}, {"(F;1=1)", "Fb"}, {"(v)", nullptr}}},
    {{271}, {{"(*;\"a\";1)", "*sn"}, {"(v;1;2)", "Vnn"}, {"(v)", nullptr}}},
    {{628}, {{"(*;\"a\";1;2)", "*snn"}, {"(v;1;2;3)", "Vnnn"}, {"(v;1)", nullptr}}},
    {{278, 655, 897}, {{"", ""}}},
    {{607}, {{"(v;w;x)", "VVV"}, {"(v;w)", nullptr}}},
    {{608}, {{"", ""}, {"(v)", "V"}}},
    {{663}, {{"(*;\"a\";v;w;x;y)", "*sVVVV"}, {"(z;v;w;x;y)", "VVVVV"}, {"(v)", nullptr}}},
    {{664},
     {{"(*;\"a\";1;2)", "*snn"},
      {"(v;1;2;3;4)", "Vnnnn"},
      {"(v;1;2;3;4;*)", "Vnnnn*"},
      {"(v;1)", nullptr}}},
    {{717}, {{"(*;\"a\";v;w)", "*sVV"}, {"(F;v;w;100)", "FVVn"}, {"(F;v)", nullptr}}},
    {{843}, {{"(*;\"a\";1=1;1=2)", "*sbb"}, {"(v;1=1;1=2)", "Vbb"}, {"(v;1=1)", nullptr}}},
    {{870}, {{"(*;\"a\")", "*s"}, {"(F;3)", "Fn"}, {"(3)", nullptr}}},
    {{898}, {{"(v)", "V"}, {"(v;w;x;*)", "VVV*"}, {"(v;*)", "V*"}, {"(1)", nullptr}}},
    {{906}, {{"(*;\"a\";3;*)", "*sn*"}, {"(T)", "T"}, {"(v;*)", "V*"}, {"(3)", nullptr}}},

    // Visitors of the web server.
    {{619, 677}, {{"(\"a\")", "s"}, {"(\"a\";1=1)", "sb"}, {"(1)", nullptr}}},
    {{620}, {{"(20)", "n"}, {"(20;10;5)", "nnn"}, {"", nullptr}}},
    {{622}, {{"(60)", "n"}, {"(\"a\")", nullptr}}},
    {{634, 639}, {{"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{654}, {{"(v)", "V"}, {"(F;\"a\";1=1)", "Fsb"}, {"(v;1)", nullptr}}},
    {{658}, {{"(v;w;x)", "VVV"}, {"(v;w)", nullptr}}},
    {{659, 673}, {{"(\"a\")", "s"}, {"(\"a\";*)", "s*"}, {"(1)", nullptr}}},
    {{660, 697}, {{"(v)", "V"}, {"(v;w)", "VV"}, {"(1)", nullptr}}},
    {{683}, {{"(v;w)", "VV"}, {"(v)", nullptr}}},
    {{813}, {{"(\"a\")", "s"}, {"(\"a\";\"b\")", "ss"}, {"(1)", nullptr}}},
    {{814}, {{"(v)", "V"}, {"(F)", "F"}, {"(1)", nullptr}}},
    {{815}, {{"(\"a\")", "s"}, {"(\"a\";*)", "s*"}}},
    {{816}, {{"(\"a\";v)", "sV"}, {"(\"a\")", nullptr}}},
    // XML.
    {{895, 896}, {{"(v)", "V"}, {"(F)", "F"}, {"(1)", nullptr}}},
    {{851, 852, 855, 856, 857}, {{"(1;\"b\")", "ns"}, {"(?00:00:01?;1)", "hn"}, {"(1)", nullptr}}},
    {{853}, {{"(1;\"b\")", "ns"}, {"(1;\"b\";\"c\";1)", "nssn"}, {"(1)", nullptr}}},
    {{854, 860}, {{"(1)", "n"}, {"(?00:00:01?)", "h"}, {"", nullptr}}},
    {{858}, {{"(1;\"b\";1=1;1=1)", "nsbb"}, {"(1;1)", nullptr}}},
    {{921}, {{"(1;\"b\";v;w;\"x\";1)", "nsVVsn"}, {"(1)", nullptr}}},
    {{873, 879}, {{"(1;v)", "nV"}, {"(1;v;F;$1)", "nVF$"}, {"(1)", nullptr}}},
    {{874, 877, 878}, {{"(1;v)", "nV"}, {"(1;1)", nullptr}}},
    {{875}, {{"(1;v;w)", "nVV"}, {"(1;1)", nullptr}}},
    {{876}, {{"(1;v;w;x;y)", "nVVVV"}, {"(1)", nullptr}}},
    {{882}, {{"(v;F;$1)", "VF$"}, {"(\"a\";\"b\";\"c\")", "sss"}, {"(v;w)", nullptr}}},
    {{883}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\")", nullptr}}},
    {{884}, {{"(v)", "V"}, {"(v;w;x)", "VVV"}, {"(1)", nullptr}}},
    {{781}, {{"(1;\"a\")", "ns"}, {"(1)", nullptr}}},
    {{782}, {{"(v;9;1)", "Vnn"}, {"($1;9;2;\"a\")", "$nns"}, {"(v;9)", nullptr}}},
    {{784}, {{"(1;v)", "nV"}, {"(1)", nullptr}}},
    {{777}, {{"(\"a\";v)", "sV"}, {"(\"a\";$1;\"b\")", "s$s"}, {"(\"a\";1)", nullptr}}},
    {{778},
     {{"(\"a\";\"b\";\"c\";\"d\")", "ssss"},
      {"(\"a\";\"b\";\"c\";\"d\";1)", "ssssn"},
      {"(\"a\")", nullptr}}},
    {{779}, {{"(v)", "V"}, {"(v;\"a\";*)", "Vs*"}, {"(v;*)", "V*"}, {"(1)", nullptr}}},
    {{780}, {{"(1)", "n"}, {"", nullptr}}},
    {{786}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\")", nullptr}}},
    {{901}, {{"(1;2)", "nn"}, {"(2;\"a\")", "ns"}, {"(1)", nullptr}}},
    {{719}, {{"(\"a\")", "s"}, {"(\"a\";1=1;\"b\")", "sbs"}, {"(1)", nullptr}}},
    {{720}, {{"(v)", "_"}, {"(\"a\";1=1;\"b\")", "sbs"}}},
    {{732}, {{"(\"a\")", "s"}, {"(\"a\";v;F;$1)", "sVF$"}, {"(\"a\";1)", nullptr}}},
    {{721}, {{"(\"a\";1)", "sn"}, {"(\"a\")", nullptr}}},
    {{722, 727, 869}, {{"(\"a\")", "s"}, {"(1)", nullptr}}},
    {{723, 724, 923, 924, 925}, {{"(\"a\")", "s"}, {"(\"a\";v;w)", "sVV"}, {"(\"a\";1)", nullptr}}},
    {{725},
     {{"(\"a\";\"b\";1)", "ssn"}, {"(\"a\";\"b\";1;v;w;x)", "ssnVVV"}, {"(\"a\";\"b\")", nullptr}}},
    {{726, 862, 867}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\")", nullptr}}},
    {{728}, {{"(\"a\";\"b\";v)", "ssV"}, {"(\"a\";1)", nullptr}}},
    {{729}, {{"(\"a\";1;v;w)", "snVV"}, {"(\"a\";\"b\")", nullptr}}},
    {{730, 863}, {{"(\"a\";v)", "sV"}, {"(\"a\";F)", "sF"}, {"(\"a\")", nullptr}}},
    {{731}, {{"(\"a\";v)", "sV"}, {"(\"a\";v;$1)", "sV$"}, {"(\"a\")", nullptr}}},
    {{864}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\";\"b\";v;w;x)", "ssVVV"}}},
    {{861}, {{"(\"a\")", "s"}, {"(\"a\";\"b\";\"c\";1)", "sssn"}, {"(1)", nullptr}}},
    {{859}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\";\"b\";1=1;1=1)", "ssbb"}, {"(\"a\")", nullptr}}},
    {{865}, {{"(\"a\";\"b\")", "ss"}, {"(\"a\";\"b\";\"c\";1)", "sssn"}, {"(\"a\")", nullptr}}},
    {{866}, {{"(\"a\";\"b\";1)", "ssn"}, {"(\"a\")", nullptr}}},
    {{868},
     {{"(\"a\";1)", "sn"},
      {"(\"a\";1;*)", "sn*"},
      {"(\"a\";\"b\";1)", "ssn"},
      {"(\"a\";\"b\";1;*)", "ssn*"},
      {"(\"a\")", nullptr}}},
};

// Runs each line of kCommands through the tokenizer, the interpreter and the dispatcher, with
// NoteCall where the real routines would be. So no command does its work here, and only the syntax
// decides what is accepted.
class CommandSyntaxTest : public MethodsTest {
 protected:
  CommandSyntaxTest() {
    // The lines name [Customers] and its field Visits, so the table is added before any of them is
    // tokenized.
    AddTestTable();
    // Every number gets the routine, with a name or without. i is an int16_t, so the loop only
    // ends while kLastCommand is below 32767.
    for (int16_t i = 1; i <= kLastCommand; ++i) RegisterCommand(CommandNumber{i}, NoteCall);
  }

  static std::string LineOf(int16_t command, std::string_view arguments) {
    std::string line(CommandName(command));
    // T and F are replaced wherever they stand, within quotes too, so a text in kCommands has to
    // do without these capitals; "JPEG" and "A4" come through as they are.
    for (const char c : arguments)
      line += c == 'T' ? "[Customers]" : c == 'F' ? "[Customers]Visits" : std::string(1, c);
    return line;
  }
};

// Checks three things for each command and call: that the typed line is shown again unchanged,
// that it runs or is refused as expected, and that the arguments arrive as noted. EXPECT rather
// than ASSERT lets the loop go on, so one run reports every command that fails.
TEST_F(CommandSyntaxTest, GivesEveryCommandWhatWasTyped) {
  for (const CommandsAlike& alike : kCommands) {
    for (const int16_t command : alike.commands) {
      for (const Call& call : alike.calls) {
        const std::string line = LineOf(command, call.arguments);
        // Tokenized and turned back into text, the line must be the same to the byte, so kCommands
        // has to spell everything as TokensToText writes it, blanks and the form of numbers and
        // dates included.
        EXPECT_EQ(TokensToText({}, Tokenize(line)[0].get()).text, line);
        // Without this a refused line would be compared with the note of the call before it.
        gCall.clear();
        EXPECT_EQ(ErrorOf(line) == 0, call.received != nullptr) << line;
        // For command 64 and (F;=;1) this is 64 F=n. For a refused call it is the empty string, so
        // an error raised only after the routine was entered fails here though the check above
        // passed.
        EXPECT_EQ(gCall, call.received ? std::to_string(command) + " " + call.received : "")
            << line;
      }
    }
  }
}

// Holds the table to the list of names in both directions: a named command without a group fails,
// and so does a group for a number that has no name. Whoever adds a command has to add its calls.
TEST_F(CommandSyntaxTest, LeavesNoCommandOut) {
  // A number above kLastCommand in kCommands would land here unnoticed, as the loop below stops at
  // kLastCommand.
  std::set<int16_t> tried;
  for (const CommandsAlike& alike : kCommands)
    tried.insert(alike.commands.begin(), alike.commands.end());
  // A name that begins with @ counts as no name, so such a command must not be in kCommands. The
  // empty name is tested first, as [0] of an empty string_view may not be read.
  for (int16_t i = 1; i <= kLastCommand; ++i)
    EXPECT_EQ(tried.contains(i), !CommandName(i).empty() && CommandName(i)[0] != '@')
        << i << " " << CommandName(i);
}

}  // namespace
}  // namespace zv
