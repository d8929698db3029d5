/*
 * Draws the stored operations of a picture into a port, mapped from the picture's frame to a box.
 * Play saves the port's state, then reads one opcode after the other and hands it to Step, whose
 * helpers must consume exactly the data of that opcode, or the next one is read from the wrong
 * place. Positions are kept in the picture's coordinates and placed when something is drawn,
 * except for polygons, which are placed as they are read. Comments and images also leave state
 * behind that changes how later text and polygons are treated.
 */
#include "platform/draw/picture_player.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "platform/base/memory.h"
#include "platform/base/numbers.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_procs.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_smooth.h"
#include "platform/draw/draw_stored.h"
#include "platform/draw/draw_vectors.h"
#include "platform/draw/fonts.h"
#include "platform/draw/picture_compressed.h"
#include "platform/draw/picture_images.h"
#include "platform/draw/picture_opcodes.h"

namespace zv {
namespace {

// Pictures start from fresh state and leave the port as it was.
class FreshPortState {
 public:
  // The initializers save the old values before the body changes them. PenNormal, ForeColor and
  // BackColor take no port, so they count on `port` being the current one.
  explicit FreshPortState(CGrafPtr port)
      : fPort(port),
        fState(DrawSaveState(port)),
        fText(port->text),
        fOp(port->op),
        fHighlight(port->highlight),
        fFillPat(port->fillPat),
        fLineScale(port->lineScale),
        fSmooth(port->smooth),
        fClip(MakeRegion()) {
    CopyRgn(port->clip, fClip.get());
    if (fSmooth) DrawSetSmooth(port, false);
    PenNormal();
    // This must follow PenNormal, because the fill pattern starts as the pattern of the normal
    // pen.
    port->fillPat = port->penPat;
    ForeColor(kBlackColor);
    BackColor(kWhiteColor);
    port->backPat = {};
    port->text = {};
  }
  ~FreshPortState() {
    DrawRestoreState(fPort, fState);
    fPort->text = fText;
    fPort->op = fOp;
    fPort->highlight = fHighlight;
    fPort->fillPat = fFillPat;
    fPort->lineScale = fLineScale;
    // Fractions sent for a polygon must not reach what is drawn after the picture.
    fPort->fractions.clear();
    if (fPort->smooth != fSmooth) DrawSetSmooth(fPort, fSmooth);
    // The contents go back into the port's own region; its handle stays the same.
    CopyRgn(fClip.get(), fPort->clip);
  }
  // A copy would put the old state back a second time.
  FreshPortState(const FreshPortState&) = delete;
  FreshPortState& operator=(const FreshPortState&) = delete;

 private:
  CGrafPtr fPort;
  DrawState fState;
  TextState fText;
  RGBColor fOp, fHighlight;
  Pattern fFillPat;
  double fLineScale;
  bool fSmooth;
  OwnedRegion fClip;
};

// A length that isn't zero comes out as at least 1, so thin pens don't vanish: 1 scaled from 200
// to 50 gives 0.25, rounds to 0 and becomes 1. Zero stays zero, and with an empty `from` the
// length stays as it is.
int16_t ScaleLength(int length, int from, int to) {
  if (!length || !from) return static_cast<int16_t>(length);
  return static_cast<int16_t>(std::max(1L, std::lround(static_cast<double>(length) * to / from)));
}

// The product of two ratios in 16 bits.
void Multiply(int16_t* numerator, int16_t* denominator, int64_t by, int64_t over) {
  // The products are taken in 64 bits, so they can't overflow before they are reduced: 1/1 by 300
  // over 200 gives 300/200 and then 3/2.
  int64_t up = *numerator * by, down = *denominator * over;
  // An empty frame or box, or a ratio with a zero in it, leaves the old ratio.
  if (up <= 0 || down <= 0) return;
  const int64_t common = std::gcd(up, down);
  up /= common;
  down /= common;
  // Halving both sides keeps the ratio nearly the same: 40001/20000 becomes 20000/10000. Neither
  // side falls below 1, so the denominator can't become zero.
  while (std::max(up, down) > INT16_MAX) {
    up = std::max<int64_t>(up / 2, 1);
    down = std::max<int64_t>(down / 2, 1);
  }
  *numerator = static_cast<int16_t>(up);
  *denominator = static_cast<int16_t>(down);
}

}  // namespace

void PicturePlayer::PolygonDeleter::operator()(Polygon** polygon) const { KillPoly(polygon); }

// A first byte of 0x11 means the old form, with opcodes of one byte; its version takes two bytes
// and is passed over here. In the form with word opcodes the version and header are operations
// that Step skips by their length. The port's clip is kept now, as the outer limit for the clips
// that the picture sets.
PicturePlayer::PicturePlayer(CGrafPtr port, std::string_view operations, const Rect& frame,
                             const Rect& box)
    : fPort(port),
      fData(operations),
      fWordOpcodes(!operations.starts_with('\x11')),
      fFrame(frame),
      fBox(box),
      fOuterClip(MakeRegion()),
      fLastRegion(MakeRegion()) {
  CopyRgn(port->clip, fOuterClip.get());
  if (!fWordOpcodes) fData.Skip(2);
}

void PicturePlayer::Play() {
  // Its destructor puts the port back however the loop ends.
  const FreshPortState state(fPort);
  for (bool more = true; more && fData.Ok();) {
    // Word opcodes stand at even offsets, so `operations` has to begin where the picture's count
    // of even and odd begins. Byte opcodes follow each other without filler.
    if (fWordOpcodes && fData.Position() & 1) fData.Skip(1);
    const uint16_t opcode = fWordOpcodes ? fData.U16() : fData.U8();
    // Playing ends at the end opcode, at a fault of the reader, or when Step can't tell how long
    // the data is; what was drawn until then stays.
    more = fData.Ok() && opcode != kOpEnd && Step(opcode);
  }
}

bool PicturePlayer::Step(uint16_t opcode) {
  switch (opcode) {
    case kOpLine: {
      // Read in a statement of its own, because C++ doesn't fix the order in which arguments are
      // evaluated.
      const Point from = ReadPoint();
      DrawLine(from, ReadPoint());
      return true;
    }
    case kOpLineFrom: DrawLine(fPen, ReadPoint()); return true;
    case kOpShortLine:
    case kOpShortLineFrom: {
      const Point from = opcode == kOpShortLine ? ReadPoint() : fPen;
      // The offsets are signed bytes, horizontal first, unlike the order in a Point: 05 FB from v
      // 100, h 20 leads to v 95, h 25.
      const auto dh = static_cast<int8_t>(fData.U8()), dv = static_cast<int8_t>(fData.U8());
      DrawLine(from, {static_cast<int16_t>(from.v + dv), static_cast<int16_t>(from.h + dh)});
      return true;
    }
    case kOpShortComment:
    case kOpComment: DrawComment(opcode == kOpComment); return true;
    default: break;
  }
  if (opcode >= kOpRect && opcode < kOpBits) {
    DrawShape(opcode);
    return true;
  }
  // Each of these returns false without having read anything when the opcode isn't its own, so the
  // next finds the data untouched. Skipping by length comes last, for what nobody draws.
  return StepState(opcode) || StepText(opcode) || StepImage(opcode) ||
         SkipPictureData(fData, opcode);
}

// --- State ---

bool PicturePlayer::StepState(uint16_t opcode) {
  switch (opcode) {
    case kOpClip: SetClip(); return true;
    case kOpOrigin: {
      // Origins add up, each moving on from the last, and the horizontal part is stored first.
      const int16_t dh = fData.S16(), dv = fData.S16();
      fOrigin = {static_cast<int16_t>(fOrigin.v + dv), static_cast<int16_t>(fOrigin.h + dh)};
      return true;
    }
    case kOpBackPattern: fPort->backPat = ReadPattern(); return true;
    case kOpPenPattern: fPort->penPat = ReadPattern(); return true;
    case kOpFillPattern: fPort->fillPat = ReadPattern(); return true;
    case kOpBackPixelPattern: ReadPixelPattern(&fPort->backPat, &fPort->back); return true;
    case kOpPenPixelPattern: ReadPixelPattern(&fPort->penPat, &fPort->fore); return true;
    case kOpFillPixelPattern: ReadPixelPattern(&fPort->fillPat, &fPort->fore); return true;
    case kOpPenSize: {
      // Soft lines that are thin stay so at any size, as they do before another pen is named.
      const Point size = ReadPoint();
      const bool isThin = fPort->smooth && size == Point{1, 1};
      fPort->penSize = isThin ? size : Scale(size);
      return true;
    }
    case kOpPenMode: fPort->penMode = fData.S16(); return true;
    case kOpOvalSize: fOvalSize = Scale(ReadPoint()); return true;
    case kOpClassicForeColor: ::zv::ForeColor(fData.S32()); return true;
    case kOpClassicBackColor: ::zv::BackColor(fData.S32()); return true;
    case kOpForeColor: fPort->fore = ReadColor(); return true;
    case kOpBackColor: fPort->back = ReadColor(); return true;
    case kOpHighlightColor: fPort->highlight = ReadColor(); return true;
    case kOpDefaultHighlight: LMGetHiliteRGB(&fPort->highlight); return true;
    case kOpOperationColor: fPort->op = ReadColor(); return true;
    case kOpHighlightNext:
      // The flag is a global one, not part of the port. In QuickDraw a cleared bit makes the next
      // inversion use the highlight color.
      LMSetHiliteMode(LMGetHiliteMode() & static_cast<uint8_t>(~kHiliteModeBit));
      return true;
    default: return false;
  }
}

void PicturePlayer::SetClip() {
  const OwnedRegion clip = ReadPictureRegion(fData);
  if (!clip) return;
  Place(clip.get());
  // Each clip replaces the one before it, as it is cut with the outer clip and not with the
  // current one. So a picture can widen its own clip again, but not past what the port allowed at
  // the start.
  SectRgn(clip.get(), fOuterClip.get(), fPort->clip);
}

Pattern PicturePlayer::ReadPattern() {
  // Starts as zeros, so bytes that don't come leave a defined pattern.
  Pattern pattern{};
  const std::string_view bytes = fData.Bytes(sizeof pattern.pat);
  std::copy(bytes.begin(), bytes.end(), pattern.pat);
  return pattern;
}

RGBColor PicturePlayer::ReadColor() { return fData.Get<StoredRGB>(); }

// Patterns of many colours show their black-and-white form.
void PicturePlayer::ReadPixelPattern(Pattern* pattern, RGBColor* color) {
  constexpr int kOneColor = 2;
  const int type = fData.S16();
  *pattern = ReadPattern();
  // A pattern of one color has an RGB value behind the eight bytes, other types have an image. The
  // image is passed over to reach the next opcode, and the color stays unchanged then.
  if (type == kOneColor)
    *color = ReadColor();
  else
    SkipPatternImage(fData);
}

// --- Text ---

bool PicturePlayer::StepText(uint16_t opcode) {
  // Relative texts count from where the last text began, not from where it ended, and in the
  // picture's coordinates.
  const auto below = [this](int dh, int dv) {
    return Point{static_cast<int16_t>(fTextAt.v + dv), static_cast<int16_t>(fTextAt.h + dh)};
  };
  TextState& text = fPort->text;
  switch (opcode) {
    case kOpTextFont: {
      const int16_t number = fData.S16();
      // The picture's font numbers may mean other families here. A number that kOpFontName has
      // tied to a family found here is replaced; others are used as they are.
      const auto known = fFonts.find(number);
      text.font = known == fFonts.end() ? number : known->second;
      return true;
    }
    case kOpFontName: {
      // The entry is read through a reader of its own, made from the stated length.
      ByteReader font = fData.Block(fData.U16());
      const int16_t number = font.S16();
      const std::string_view name = font.PString();
      // The length of a PString is one byte, so the name fits behind the count in a Str255.
      Str255 counted = {static_cast<unsigned char>(name.size())};
      std::copy(name.begin(), name.end(), counted + 1);
      const int16_t family = FMGetFontFamilyFromName(counted);
      if (family != kInvalidFontFamily) fFonts[number] = family;
      return true;
    }
    case kOpTextFace: text.face = fData.U8(); return true;
    case kOpTextMode: text.mode = fData.S16(); return true;
    case kOpTextSize: text.size = fData.S16(); return true;
    case kOpSpaceExtra: text.spaceExtra = fData.S32(); return true;
    case kOpCharExtra: text.charExtra = fData.S16() << 8; return true;
    case kOpPenFraction: fData.Skip(2); return true;
    case kOpTextRatio:
      fNumerator = ReadPoint();
      fDenominator = ReadPoint();
      return true;
    case kOpText: DrawText(ReadPoint()); return true;
    case kOpTextRight: DrawText(below(fData.U8(), 0)); return true;
    case kOpTextDown: DrawText(below(0, fData.U8())); return true;
    case kOpTextRightDown: {
      // Read first, since the horizontal offset precedes the vertical one and the order of
      // arguments isn't fixed.
      const int dh = fData.U8();
      DrawText(below(dh, fData.U8()));
      return true;
    }
    default: return false;
  }
}

void PicturePlayer::DrawText(Point from) {
  // Set before any return, because later relative texts count from this one even when it isn't
  // drawn.
  fTextAt = from;
  const std::string_view text = fData.PString();
  // Old pictures say on the place of a compressed image what is missing when it doesn't show.
  const bool isNotice =
      from.v > fImageBefore.top && from.v <= fImageBefore.bottom && from.h < fImageBefore.right;
  if (text.empty() || isNotice) return;
  // While a turned text is open its pieces are only collected, and the first fixes the start;
  // TurnText draws them together at the closing comment.
  if (fTurned.isOpen) {
    if (fTurned.text.empty()) fTurned.start = from;
    fTurned.text += text;
    return;
  }
  fPort->pen = Place(from);
  // The scale goes into copies of the ratio, so it isn't applied again at the next text. With a
  // frame 200 high and a box 300 high, 1/1 becomes 3/2.
  Point numerator = fNumerator, denominator = fDenominator;
  Multiply(&numerator.v, &denominator.v, fBox.bottom - fBox.top, fFrame.bottom - fFrame.top);
  Multiply(&numerator.h, &denominator.h, fBox.right - fBox.left, fFrame.right - fFrame.left);
  CallProcedure(&CQDProcs::text, StdText, static_cast<int16_t>(text.size()),
                static_cast<const void*>(text.data()), numerator, denominator);
}

// --- Lines and shapes ---

void PicturePlayer::DrawLine(Point from, Point to) {
  // Once something else is drawn, text at that place is no longer taken for a notice about the
  // image.
  fImageBefore = {};
  fPort->pen = Place(from);
  // Kept unscaled, so that rounding doesn't pile up over a chain of lines that each start where
  // the last ended.
  fPen = to;
  CallProcedure(&CQDProcs::line, StdLine, Place(to));
}

void PicturePlayer::DrawShape(uint16_t opcode) {
  const auto verb = static_cast<GrafVerb>(opcode & 7);
  const int kind = opcode & 0xF0;
  const bool isNew = !(opcode & 8), hasRect = kind < kOpPolygon;
  // The rectangle is kept as stored and placed at each use, so a repeated shape follows an origin
  // that has moved since.
  if (hasRect && isNew) fLastRect = fData.Get<beRect>();
  // Arcs store their angles even when they repeat the last rectangle.
  const int16_t start = kind == kOpArc ? fData.S16() : int16_t{0};
  const int16_t extent = kind == kOpArc ? fData.S16() : int16_t{0};
  if (kind == kOpPolygon && isNew) ReadPolygon();
  if (kind == kOpRegion && isNew) {
    if (OwnedRegion region = ReadPictureRegion(fData)) fLastRegion = std::move(region);
  }
  // This comes after the reading, so that an unknown verb still gets past its data. It also stops
  // shapes whose polygon or region was damaged.
  if (!fData.Ok() || verb > kVerbFill) return;
  fImageBefore = {};

  const Rect box = Place(fLastRect);
  switch (kind) {
    case kOpRect: return CallProcedure(&CQDProcs::rect, StdRect, verb, &box);
    case kOpRoundRect:
      return CallProcedure(&CQDProcs::roundRect, StdRRect, verb, &box, fOvalSize.h, fOvalSize.v);
    case kOpOval: return CallProcedure(&CQDProcs::oval, StdOval, verb, &box);
    case kOpArc: return CallProcedure(&CQDProcs::arc, StdArc, verb, &box, start, extent);
    case kOpPolygon:
      // A picture may ask for the same polygon again before it has named one.
      if (!fLastPolygon) return;
      // The fractions have to be at the port before the polygon is drawn.
      if (fPort->smooth) SendFractions(verb);
      return CallProcedure(&CQDProcs::poly, StdPoly, verb, fLastPolygon.get());
    default: {
      // Place changes a region itself, so a copy is placed and the stored one stays ready for the
      // next repetition.
      const OwnedRegion region = MakeRegion();
      CopyRgn(fLastRegion.get(), region.get());
      Place(region.get());
      return CallProcedure(&CQDProcs::region, StdRgn, verb, region.get());
    }
  }
}

// Its points are placed at once: the same polygon again lies where it lay.
void PicturePlayer::ReadPolygon() {
  constexpr int kHeader = offsetof(Polygon, points);
  const int size = fData.U16();
  // The header is the size word and the box, 10 bytes: a size of 26 gives (26 - 10) / 4 = 4
  // corners. For a smaller size the count means nothing, and the next line refuses it.
  const int count = (size - kHeader) / static_cast<int>(sizeof(Point));
  // The size counts its own word, which has been read already. A size beyond the data that is left
  // is refused before memory is taken for it.
  if (size < kHeader || !fData.Expect(size - 2)) return fData.Fail();
  fLastPolygon.reset(reinterpret_cast<PolyHandle>(NewHandle(size)));
  if (!fLastPolygon) return fData.Fail();
  Polygon& polygon = **fLastPolygon;
  polygon.size = static_cast<int16_t>(size);
  polygon.box = Place(static_cast<Rect>(fData.Get<beRect>()));
  fLastCorners.resize(static_cast<size_t>(count));
  // The corners are also kept as stored, because SendFractions needs them to find what the
  // rounding took away.
  for (int i = 0; i < count; ++i) polygon.points[i] = Place(fLastCorners[i] = ReadPoint());
}

// Where the corners lie between pixels, at the size that the picture has here.
void PicturePlayer::SendFractions(GrafVerb verb) {
  constexpr double kParts = 128;
  // Taken out of the member, so that fractions from a comment serve one polygon and not the next.
  const std::vector<int8_t> exact = std::exchange(fFractions, {});
  // There must be two for each corner, horizontal first; any other number is ignored.
  const bool isExact = exact.size() == 2 * fLastCorners.size();
  const double widthOf = fFrame.right - fFrame.left, heightOf = fFrame.bottom - fFrame.top;
  const double scaleH = widthOf > 0 ? (fBox.right - fBox.left) / widthOf : 1;
  const double scaleV = heightOf > 0 ? (fBox.bottom - fBox.top) / heightOf : 1;
  // Whole corners at their own size lose nothing in rounding, so there is nothing to send.
  if (!isExact && scaleH == 1 && scaleV == 1) return;
  const auto part = [&](double place, double scale, int from, int to, int placed) {
    // Lines go through the middle of their pen, which grows too; areas through that of a pixel.
    const double middle = verb == kVerbFrame ? 0 : (scale - 1) / 2;
    // What rounding left over, in 128ths of a pixel: a framed corner at 3, scaled by 1.5, belongs
    // at 4.5; if it was placed at 4, 0.5 is left and 64 is sent. The clamp keeps the result within
    // a signed byte.
    const double off = (place - from) * scale + to + middle - placed;
    return static_cast<int8_t>(std::clamp<double>(std::lround(off * kParts), -127, 127));
  };
  std::vector<int8_t> fractions;
  for (size_t i = 0; i < fLastCorners.size(); ++i) {
    const Point corner = fLastCorners[i], placed = (*fLastPolygon)->points[i];
    const double h = corner.h - fOrigin.h + (isExact ? exact[2 * i] / kParts : 0);
    const double v = corner.v - fOrigin.v + (isExact ? exact[2 * i + 1] / kParts : 0);
    fractions.push_back(part(h, scaleH, fFrame.left, fBox.left, placed.h));
    fractions.push_back(part(v, scaleV, fFrame.top, fBox.top, placed.v));
  }
  DrawSendFractions(fPort, fractions);
}

// --- Images and comments ---

bool PicturePlayer::StepImage(uint16_t opcode) {
  switch (opcode) {
    case kOpBits:
    case kOpBits + 1:
    case kOpPackedBits:
    case kOpPackedBits + 1:
    case kOpDirectBits:
    case kOpDirectBits + 1: DrawImage(fData, opcode); return true;
    case kOpCompressedImage: DrawCompressedImage(); return true;
    case kOpUncompressedImage: {
      // The block has its own reader, so a fault inside the image doesn't mark fData, which Play
      // checks.
      ByteReader data = fData.Block(fData.U32());
      SkipImagePlacement(data);
      DrawImage(data, data.U16());
      return true;
    }
    default: return false;
  }
}

void PicturePlayer::DrawImage(ByteReader& data, uint16_t opcode) {
  PictureImage image;
  if (!ReadPictureImage(data, opcode, &image)) return;
  fImageBefore = {};
  // The image has been read to get past its data, but while a turned text is open it isn't drawn.
  if (fTurned.isOpen) return;
  if (image.mask) Place(image.mask.get());
  const Rect to = Place(image.to);
  DrawCallBits(fPort, &image.image->Map(), &image.from, &to, image.mode, image.mask.get());
}

// Whoever records or changes what is drawn gets all that there is.
double PicturePlayer::ShownPixelsPerPoint() const {
  constexpr double kOnPaper = 300.0 / 72, kOnScreen = 2;
  if (fPort->recorder || fPort->procs) return kAllPixels;
  const auto scale = [](int from, int to) { return from > 0 ? double(to) / from : 1; };
  // The larger of the two scales counts, so that neither direction gets too few pixels. On a
  // screen, a picture shown at half its size needs 0.5 * 2 = 1 pixel per point.
  return std::max(scale(fFrame.right - fFrame.left, fBox.right - fBox.left),
                  scale(fFrame.bottom - fFrame.top, fBox.bottom - fBox.top)) *
         (fPort->kind == PortKind::page ? kOnPaper : kOnScreen);
}

void PicturePlayer::DrawCompressedImage() {
  const CompressedImage image =
      ReadCompressedImage(fData.Block(fData.U32()), ShownPixelsPerPoint());
  const Rect to = Place(image.to);
  // A gray frame marks the place of an image that can't be shown. fImageBefore isn't set on this
  // path, since the notice in the picture is wanted then.
  if (!image.image) {
    const DrawState state = DrawSaveState(fPort);
    PenNormal();
    fPort->fore = {0x8000, 0x8000, 0x8000};
    CallProcedure(&CQDProcs::rect, StdRect, kVerbFrame, &to);
    return DrawRestoreState(fPort, state);
  }
  if (image.mask) Place(image.mask.get());
  DrawPixelImage(fPort, *image.image, image.from, to, image.mode, image.mask.get());
  // Kept in the picture's coordinates, in which DrawText compares it with the place of a text.
  fImageBefore = image.to;
}

void PicturePlayer::DrawComment(bool hasData) {
  const int16_t kind = fData.S16();
  // Short comments have no length word, so none may be read for them.
  const std::string_view bytes = fData.Bytes(hasData ? fData.U16() : 0);
  if (TurnText(kind, bytes)) return;
  // Notes about smoothing and fractions are used up here; other comments go on to the port.
  // Fractions wait in fFractions for a polygon drawn with smoothing on.
  if (kind == kApplicationComment) {
    std::string_view rest;
    const DrawNote note = ReadDrawNote(bytes, rest);
    if (note == DrawNote::kPlain || note == DrawNote::kSmooth)
      return DrawSetSmooth(fPort, note == DrawNote::kSmooth);
    if (note == DrawNote::kFractions) return fFractions.assign(rest.begin(), rest.end());
  }
  // A comment without data gets a null handle and size 0, and so does one whose handle could not
  // be made.
  OwnedHandle data(bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size()));
  DrawCallComment(fPort, kind, data ? static_cast<int>(bytes.size()) : 0, data.get());
}

// Whether the comment belongs to a text that stands turned by a quarter.
bool PicturePlayer::TurnText(int kind, std::string_view data) {
  ByteReader bytes(data);
  if (kind == kTextBeginComment) {
    bytes.Skip(2);
    const int16_t angle = bytes.S16();
    // Other angles aren't handled here: the comment is passed on and the texts are drawn as usual.
    if (!bytes.Ok() || (angle != 90 && angle != 270)) return false;
    fTurned = {};
    fTurned.isOpen = true;
    fTurned.isClockwise = angle == 90;
    return true;
  }
  if (!fTurned.isOpen) return false;
  if (kind == kTextCenterComment) {
    // Both offsets are Fixed numbers, the vertical one first: 0x00018000 is 1.5.
    fTurned.down = Fix2X(bytes.S32());
    fTurned.right = Fix2X(bytes.S32());
    return true;
  }
  if (kind != kTextEndComment) return false;
  fTurned.isOpen = false;
  // The lower limit of 1 keeps an empty frame from dividing by zero.
  const double scaleH = double(fBox.right - fBox.left) / std::max(fFrame.right - fFrame.left, 1);
  const double scaleV = double(fBox.bottom - fBox.top) / std::max(fFrame.bottom - fFrame.top, 1);
  const Point start = Place(fTurned.start);
  // Here the font size itself is scaled, while DrawText hands on a ratio, so the old size is put
  // back afterwards. A size of 0 counts as 12; with a frame 100 high and a box 200 high it becomes
  // 24.
  const int16_t size = fPort->text.size;
  fPort->text.size =
      ScaleLength(size > 0 ? size : 12, fFrame.bottom - fFrame.top, fBox.bottom - fBox.top);
  DrawTurnedText(fTurned.text,
                 fTurned.isClockwise ? TextTurn::kClockwise : TextTurn::kCounterClockwise,
                 {start.h + fTurned.right * scaleH, start.v + fTurned.down * scaleV});
  fPort->text.size = size;
  return true;
}

// --- From the picture's coordinates to the port's ---

Point PicturePlayer::Place(Point p) const {
  // The origin is in the picture's units, so it comes off before the mapping: h 60 with origin 10
  // is 50, and from a frame 100 wide to a box 200 wide, both starting at 0, it becomes 100.
  p = {static_cast<int16_t>(p.v - fOrigin.v), static_cast<int16_t>(p.h - fOrigin.h)};
  MapPt(&p, &fFrame, &fBox);
  return p;
}

Rect PicturePlayer::Place(Rect r) const {
  OffsetRect(&r, -fOrigin.h, -fOrigin.v);
  MapRect(&r, &fFrame, &fBox);
  return r;
}

// Unlike the other two forms, this one changes what it is given, so callers pass a region they may
// alter.
void PicturePlayer::Place(RgnHandle region) const {
  OffsetRgn(region, -fOrigin.h, -fOrigin.v);
  MapRgn(region, &fFrame, &fBox);
}

// For sizes, which have no position: the origin plays no part, and a side that isn't zero stays at
// least 1.
Point PicturePlayer::Scale(Point size) const {
  return {ScaleLength(size.v, fFrame.bottom - fFrame.top, fBox.bottom - fBox.top),
          ScaleLength(size.h, fFrame.right - fFrame.left, fBox.right - fBox.left)};
}

}  // namespace zv
