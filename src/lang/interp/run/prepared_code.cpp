/*
 * Turns token streams into lines that can be run without reading the tokens again, and links the
 * lines of a method to each other. All lines are read first, then number expressions are found in
 * them, and last come the links: a listing is searched for the ends of its structures, while a
 * flowchart has its links in the headers of its lines. Tokens point to literals, names and fields
 * in the CodeTexts, so these must live as long as the lines. A prepared method also keeps emptied
 * frames for its next calls.
 */
#include "lang/interp/run/prepared_code.h"

#include "lang/interp/run/method_targets.h"
#include "lang/interp/run/number_code.h"
#include "lang/interp/run/run_state.h"
#include "lang/tokens/token_text.h"

namespace zv {
namespace {

OwnedValue ValueOfLiteral(const TokenRecord& token) {
  OwnedValue value;
  if (token.literal == kZvAlpha) {
    // Characters need an owned value of their own, while the other literals are plain numbers
    // copied below.
    SetValueFromText(token.text.View(), value);
    return value;
  }
  value.type = token.literal;
  switch (token.literal) {
    case kZvReal: value.real = token.real; break;
    case kZvDate: value.date = token.date; break;
    case kZvInteger64: value.integer64 = token.integer64; break;
    default: value.longint = token.longint;
  }
  return value;
}

uint8_t ScopeOf(uint8_t kind) {
  return kind == kLocalVariable          ? kLocalScope
         : kind == kInterprocessVariable ? kInterprocessScope
                                         : kProcessScope;
}

bool CallsOut(uint8_t kind) {
  return kind == kCommandToken || kind == kMethodToken || kind == kPluginCommandToken;
}

CodeToken PrepareToken(const TokenRecord& read, CodeTexts& texts, CodeNames& names) {
  CodeToken token;
  token.kind = read.kind;
  token.code = read.operatorCode;
  token.number = read.number;
  switch (read.kind) {
    // The token keeps the address of the new element, as it does for fields and names below, so
    // the lists in `texts` must not move their elements when they grow.
    case kLiteralToken: token.literal = &texts.literals.emplace_back(ValueOfLiteral(read)); break;
    case kFieldToken: token.field = &texts.fields.emplace_back(read.field); break;
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable:
      // For a variable the code is its scope; the operator code set above doesn't apply.
      token.code = ScopeOf(read.kind);
      token.name = &texts.names.emplace_back(read.text.View());
      token.slot = names.SlotOf(read.kind, *token.name);
      break;
    case kMethodToken: token.slot = TargetOfMethod(read.text.View()); break;
    case kPluginCommandToken: token.name = &texts.names.emplace_back(read.text.View()); break;
    case kConstantToken:
      token.name = &texts.names.emplace_back(GetConstantName(read.text.View()));
      break;
    default: break;
  }
  return token;
}

CodeLine PrepareTokens(Handle stream, CodeTexts& texts, CodeNames& names) {
  CodeLine line;
  // The line refers to the stream without owning it.
  line.stream = stream;
  const std::string_view tokens = TokensOf(stream);
  TokenRecord read;
  int32_t offset = 0;
  while (offset < std::ssize(tokens)) {
    ReadNextToken(tokens, read, offset);
    if (read.kind == kEndOfLine) break;
    line.tokens.push_back(PrepareToken(read, texts, names));
    line.tokens.back().end = offset;
    line.callsOut = line.callsOut || CallsOut(read.kind);
  }
  // An extra token closes the line, so that `tokens.front()` exists even for an empty line and a
  // scan finds an end.
  line.tokens.push_back({.end = offset});
  return line;
}

bool BeginsExpression(uint8_t kindBefore) {
  return kindBefore == kOpenParenthesis || kindBefore == kSeparator || kindBefore == kOpenBrace ||
         kindBefore == kAssignment || kindBefore == kOpenCharacterIndex;
}

// Finds where lines go on. Structures may be incomplete: then the method ends there.
class JumpFinder {
 public:
  // The searches below answer -1 for a structure that isn't closed, and Behind passes that on
  // unchanged.
  explicit JumpFinder(const std::vector<CodeLine>& lines) : fLines(lines) {}

  void FindJumpsOf(int32_t line, CodeLine& found) const {
    switch (KindAt(line)) {
      case kWhile: found.jump = Behind(MatchOf(line, kWhile, kEndWhile)); break;
      // Leads to the end line itself, whereas a kWhile leads behind its end.
      case kFor: found.jump = MatchOf(line, kFor, kEndFor); break;
      case kIf: found.jump = BehindAlternative(line, true); break;
      case kElse: found.jump = BehindAlternative(line, false); break;
      // A case needs two targets: where to go after its lines have run, and where to go when it
      // doesn't apply.
      case kCase: found.caseEnd = CaseEndOf(line); [[fallthrough]];
      case kCaseOf: FindNextCase(line, found); break;
      default: break;
    }
  }

 private:
  int32_t Count() const { return static_cast<int32_t>(fLines.size()); }
  uint8_t KindAt(int32_t line) const { return fLines[line].tokens.front().kind; }
  static int32_t Behind(int32_t line) { return line < 0 ? line : line + 1; }

  int32_t CaseEndOf(int32_t line) const {
    int depth = 0;
    for (int32_t i = line + 1; i < Count(); ++i) {
      if (KindAt(i) == kCaseOf) ++depth;
      if (KindAt(i) == kEndCase && depth-- == 0) return Behind(i);
    }
    return -1;
  }

  int32_t MatchOf(int32_t line, uint8_t head, uint8_t end) const {
    int depth = 0;
    for (int32_t i = line + 1; i < Count(); ++i) {
      if (KindAt(i) == head) ++depth;
      if (KindAt(i) == end && depth-- == 0) return i;
    }
    return -1;
  }

  int32_t BehindAlternative(int32_t line, bool stopsAtElse) const {
    int depth = 0;
    for (int32_t i = line + 1; i < Count(); ++i) {
      switch (KindAt(i)) {
        case kIf:
        case kCaseOf: ++depth; break;
        case kElse:
          if (stopsAtElse && depth == 0) return Behind(i);
          break;
        case kEndIf:
          if (depth-- == 0) return Behind(i);
          break;
        case kEndCase:
          if (depth > 0) {
            --depth;
          } else if (!stopsAtElse) {
            return Behind(i);
          }
          break;
        default: break;
      }
    }
    return -1;
  }

  void FindNextCase(int32_t line, CodeLine& found) const {
    int depth = 0;
    for (int32_t i = line + 1; i < Count(); ++i) {
      const uint8_t kind = KindAt(i);
      if (depth == 0 && kind == kCase) {
        found.nextCase = i;
        return;
      }
      if (depth == 0 && (kind == kElse || kind == kEndCase)) {
        found.jump = Behind(i);
        return;
      }
      if (kind == kIf || kind == kCaseOf) ++depth;
      if (depth > 0 && (kind == kEndIf || kind == kEndCase)) --depth;
    }
  }

  const std::vector<CodeLine>& fLines;
};

}  // namespace

// These are defined here because the NumberExpression that a line owns must be a complete type
// wherever its destructor is generated.
CodeLine::CodeLine() = default;
CodeLine::CodeLine(CodeLine&&) noexcept = default;
CodeLine& CodeLine::operator=(CodeLine&&) noexcept = default;
CodeLine::~CodeLine() = default;

// The same name under two kinds gets two slots. Slots are never given up, so their count is also
// the size that TakeFrame asks for.
int32_t CodeNames::SlotOf(uint8_t kind, PView name) {
  for (int32_t i = 0; i < Count(); ++i)
    if (fNames[i].kind == kind && fNames[i].name == name) return i;
  fNames.push_back({kind, name});
  return Count() - 1;
}

PreparedLine::PreparedLine(Handle stream) {
  // The names end with this constructor, so their slots would mean nothing later and are taken out
  // below.
  CodeNames names;
  fLine = PrepareTokens(stream, fTexts, names);
  for (CodeToken& token : fLine.tokens)
    if (token.IsVariable()) token.slot = -1;  // nothing is kept between evaluations
}

PreparedMethod::PreparedMethod(const MethodCode& code) {
  for (const OwnedHandle& line : code.lines)
    fLines.push_back(PrepareTokens(line.get(), fTexts, fNames));
  // Runs only after all lines have been read, as the links look ahead to later lines.
  for (CodeLine& line : fLines) FindNumbers(line);
  code.isFlowchart ? LinkFlowchart(code) : LinkListing();
}

PreparedMethod::~PreparedMethod() = default;

void PreparedMethod::FindNumbers(CodeLine& line) {
  line.numbers = NumberLine::Read(line);
  CodeToken* const tokens = line.tokens.data();
  // Begins at 1 because the token before decides. The count of parts is limited since a token
  // keeps its part in 16 bits.
  for (size_t i = 1; i < line.tokens.size() && line.parts.size() < UINT16_MAX; ++i) {
    if (!BeginsExpression(tokens[i - 1].kind)) continue;
    const CodeToken* end = tokens + i;
    // Read moves `end` behind what it has understood. Unless an expression may end there, it was
    // only the beginning of something larger and is dropped.
    std::unique_ptr<NumberExpression> expression = NumberExpression::Read(end);
    if (!expression || !EndsExpression(end->kind)) continue;
    line.parts.push_back({std::move(expression), static_cast<int32_t>(end - tokens)});
    // Parts are numbered from 1: the first one pushed gets 1, not its index 0.
    tokens[i].numbers = static_cast<uint16_t>(line.parts.size());
  }
}

void PreparedMethod::LinkListing() {
  const JumpFinder jumps(fLines);
  for (int32_t i = 0; i < Count(); ++i) {
    CodeLine& line = fLines[i];
    line.role = line.tokens.front().kind;
    // The last line leads to Count(), which is behind the method.
    line.next = i + 1;
    jumps.FindJumpsOf(i, line);
  }
  SkipIdleLines();
}

// Ends of structures, comments and empty lines only lead on. So does what ends an alternative or a
// case that was run.
void PreparedMethod::SkipIdleLines() {
  // Follows links until a line has something to do. The links of idle lines in a listing lead
  // forward, so this ends, and -1 is returned as it is.
  const auto behindIdleLines = [this](int32_t line) {
    while (line >= 0 && line < Count()) {
      const CodeLine& idle = fLines[line];
      switch (idle.role) {
        case kEndOfLine:
        case kComment:
        case kEndIf:
        case kEndCase: line = idle.next; break;
        // Reached from the line before, a kElse means that the first alternative has run, so its
        // other lines are skipped. The same holds for a kCase.
        case kElse: line = idle.jump; break;
        case kCase: line = idle.caseEnd; break;
        default: return line;
      }
    }
    return line;
  };
  // Going backwards, the lines ahead are already shortened, which keeps the walks short.
  // `nextCase` is left alone: a case reached that way has to be tested, not skipped.
  for (int32_t i = Count() - 1; i >= 0; --i) {
    fLines[i].next = behindIdleLines(fLines[i].next);
    if (fLines[i].jump >= 0) fLines[i].jump = behindIdleLines(fLines[i].jump);
  }
}

// Its lines name each other, from 1 on. All are conditions or statements.
void PreparedMethod::LinkFlowchart(const MethodCode& code) {
  for (int32_t i = 0; i < Count(); ++i) {
    CodeLine& line = fLines[i];
    const auto& header = *HPtr<TokenStreamHeader>(code.lines[i].get());
    line.role = header.isCondition ? kIf : kOperatorToken;
    // Links count from 1 and lines from 0. A condition with true link 3 and link 5 goes on to
    // index 2 when it holds and to 4 otherwise; link 0 becomes -1, which is no line.
    line.next = (header.isCondition ? header.trueLink : header.link) - 1;
    line.jump = header.link - 1;
  }
}

// A frame leaves the store while it is in use, so a method that calls itself gets a different one
// for each level.
std::unique_ptr<MethodFrame> PreparedMethod::TakeFrame() {
  if (fFrames.empty()) return std::make_unique<MethodFrame>(fNames.Count());
  std::unique_ptr<MethodFrame> frame = std::move(fFrames.back());
  fFrames.pop_back();
  return frame;
}

void PreparedMethod::GiveBack(std::unique_ptr<MethodFrame> frame) {
  constexpr size_t kMostKept = 64;  // of methods that call themselves
  // After 100 nested calls of one method 64 frames are kept, and the other 36 are destroyed as
  // they come back.
  if (fFrames.size() >= kMostKept) return;
  // Emptied before it is kept, so that values of the finished call don't hold memory or show up in
  // the next one.
  frame->Empty();
  fFrames.push_back(std::move(frame));
}

}  // namespace zv
