/*
 * Undoes the WOFF2 transforms of the glyph, location and horizontal metrics tables. The
 * transformed glyph table holds seven parallel streams, and the glyphs are rebuilt strictly in
 * order, because each one continues where the one before stopped in the shared readers. Simple
 * glyphs are decoded to absolute points and packed again, while composite records are copied as
 * they stand. The left edges gathered on the way are needed afterwards to restore bearings that
 * the metrics table left out.
 */
import { DAMAGED_FONT, SfntReader, SfntWriter } from './sfnt'

interface RebuiltGlyphs {
  glyf: Uint8Array
  loca: Uint8Array
  hasLongOffsets: boolean
  /** Left edge of every glyph, 0 for empty ones. */
  xMins: Int16Array
}

interface GlyphStreams {
  pointCounts: SfntReader
  flags: SfntReader
  glyphs: SfntReader
  composites: SfntReader
  boxes: SfntReader
  instructions: SfntReader
}

type Box = readonly [xMin: number, yMin: number, xMax: number, yMax: number]

interface GlyphPoint {
  x: number
  y: number
  isOnCurve: boolean
}

const MAX_POINTS = 65_535
/**
 * Short locations store half the offset in 16 bits, so 65,535 * 2 is the furthest they reach.
 */
const LARGEST_SHORT_OFFSET = 131_070

const ON_CURVE = 1
const X_SHORT = 2
const Y_SHORT = 4
const X_SAME_OR_POSITIVE = 16
const Y_SAME_OR_POSITIVE = 32
const OVERLAPS = 64

const ARGUMENTS_ARE_WORDS = 1
const HAS_SCALE = 8
const MORE_COMPONENTS = 32
const HAS_TWO_SCALES = 64
const HAS_MATRIX = 128
const HAS_INSTRUCTIONS = 256

/** The glyph and location tables from their transformed form. */
export function rebuildGlyfAndLoca(table: Uint8Array): RebuiltGlyphs {
  const reader = new SfntReader(table)
  reader.u16()
  const options = reader.u16()
  const glyphCount = reader.u16()
  const indexFormat = reader.u16()
  const sizes = Array.from({ length: 7 }, () => reader.u32())
  // The streams lie back to back in this order, so all seven sizes must be read before the first
  // stream is cut, and the optional overlap bits come after the last one.
  const [contours, pointCounts, flags, glyphs, composites, boxes, instructions] = sizes.map(
    (size) => new SfntReader(reader.bytes(size)),
  ) as [SfntReader, SfntReader, SfntReader, SfntReader, SfntReader, SfntReader, SfntReader]
  const overlaps = options & 1 ? reader.bytes(Math.floor((glyphCount + 7) / 8)) : null
  // The box stream opens with one bit per glyph, rounded up to whole 32-bit words: 33 glyphs take
  // 8 bytes. Taking them here leaves the reader at the first box. The overlap bits are rounded to
  // bytes instead, 5 for 33 glyphs.
  const boxBits = boxes.bytes(4 * Math.floor((glyphCount + 31) / 32))
  const streams = { pointCounts, flags, glyphs, composites, boxes, instructions }

  const writer = new SfntWriter()
  // Holds one entry more than there are glyphs, so that the last glyph has an end as well.
  const offsets = [0]
  const xMins = new Int16Array(glyphCount)
  for (let glyph = 0; glyph < glyphCount; glyph++) {
    const contourCount = contours.i16()
    const hasBox = isBitSet(boxBits, glyph)
    // An empty glyph must not have a box, and a composite one must have it, as its extent can't be
    // computed from its own points.
    if (contourCount < -1 || (contourCount === 0 && hasBox)) throw new Error(DAMAGED_FONT)
    if (contourCount > 0) {
      const isOverlapping = overlaps !== null && isBitSet(overlaps, glyph)
      xMins[glyph] = writeSimpleGlyph(writer, streams, contourCount, hasBox, isOverlapping)
    } else if (contourCount === -1) {
      if (!hasBox) throw new Error(DAMAGED_FONT)
      xMins[glyph] = writeCompositeGlyph(writer, streams)
    }
    // An empty glyph writes nothing and repeats the offset before it. The padding also keeps every
    // offset even, which the halving in writeLocations depends on.
    writer.padTo4()
    offsets.push(writer.length)
  }
  // The format asked for is only a wish: short offsets give way to long ones once the table
  // outgrows them, so the caller has to store the returned flag in the font's head table.
  const hasLongOffsets = indexFormat !== 0 || writer.length > LARGEST_SHORT_OFFSET
  return { glyf: writer.result(), loca: writeLocations(offsets, hasLongOffsets), hasLongOffsets, xMins }
}

/** The horizontal metrics, whose bearings may stand for the left edges of the glyphs. */
export function rebuildHmtx(
  table: Uint8Array,
  tables: ReadonlyMap<string, Uint8Array>,
  xMins: Int16Array | undefined,
): Uint8Array {
  const hhea = tables.get('hhea')
  const maxp = tables.get('maxp')
  if (!xMins || !hhea || !maxp) throw new Error(DAMAGED_FONT)
  const metricCount = new SfntReader(hhea, 34).u16()
  const glyphCount = new SfntReader(maxp, 4).u16()
  const reader = new SfntReader(table)
  const flags = reader.u8()
  // Bit 1 leaves out the bearings of glyphs with an advance of their own, bit 2 those of the rest.
  // At least one must be set, and every glyph needs a known left edge.
  if ((flags & 0xfc) !== 0 || (flags & 3) === 0 || metricCount > glyphCount || glyphCount > xMins.length) {
    throw new Error(DAMAGED_FONT)
  }
  const advances = Array.from({ length: metricCount }, () => reader.u16())
  // Bearings that are present follow all the advances, in glyph order. With flags 1, two metrics
  // and three glyphs, glyphs 0 and 1 take their left edge and only glyph 2 is read.
  const bearings = Array.from({ length: glyphCount }, (_, glyph) => {
    const isLeftEdge = flags & (glyph < metricCount ? 1 : 2)
    return isLeftEdge ? xMins[glyph]! : reader.i16()
  })
  const writer = new SfntWriter()
  for (const [glyph, bearing] of bearings.entries()) {
    // Glyphs past the metric count get a bearing alone, so the two metrics and three glyphs above
    // make 4 + 4 + 2 = 10 bytes.
    if (glyph < metricCount) writer.u16(advances[glyph]!)
    writer.u16(bearing)
  }
  return writer.result()
}

function writeSimpleGlyph(
  writer: SfntWriter,
  streams: GlyphStreams,
  contourCount: number,
  hasBox: boolean,
  isOverlapping: boolean,
): number {
  const endPoints: number[] = []
  let pointCount = 0
  for (let contour = 0; contour < contourCount; contour++) {
    pointCount += readPacked16(streams.pointCounts)
    if (pointCount > MAX_POINTS) throw new Error(DAMAGED_FONT)
    // The stream counts points per contour, the table wants the index of each last point: counts 4
    // and 3 become 3 and 6.
    endPoints.push(pointCount - 1)
  }
  const points = readPoints(streams, pointCount)
  // Must come after readPoints: the instruction length follows this glyph's coordinates in the
  // same stream.
  const instructions = streams.instructions.bytes(readPacked16(streams.glyphs))
  const box = hasBox ? readBox(streams.boxes) : boxOf(points)

  writer.u16(contourCount)
  for (const edge of box) writer.u16(edge)
  for (const end of endPoints) writer.u16(end)
  writer.u16(instructions.length)
  writer.append(instructions)
  writePoints(writer, points, isOverlapping)
  return box[0]
}

function writeCompositeGlyph(writer: SfntWriter, { composites, glyphs, boxes, instructions }: GlyphStreams) {
  const start = composites.position
  let flags: number
  let hasInstructions = false
  // Walks the components only to find where they end. With word arguments and a matrix, 2 + 4 + 8
  // = 14 bytes follow the flags: glyph index, arguments, scale.
  do {
    flags = composites.u16()
    hasInstructions ||= (flags & HAS_INSTRUCTIONS) !== 0
    const scaleBytes = flags & HAS_SCALE ? 2 : flags & HAS_TWO_SCALES ? 4 : flags & HAS_MATRIX ? 8 : 0
    composites.bytes(2 + (flags & ARGUMENTS_ARE_WORDS ? 4 : 2) + scaleBytes)
  } while (flags & MORE_COMPONENTS)

  const box = readBox(boxes)
  // Minus one as a signed contour count, the mark of a composite glyph.
  writer.u16(0xffff)
  for (const edge of box) writer.u16(edge)
  writer.append(composites.data.subarray(start, composites.position))
  // One component with the flag is enough, and the instructions come once, after the last
  // component.
  if (hasInstructions) {
    const length = readPacked16(glyphs)
    writer.u16(length)
    writer.append(instructions.bytes(length))
  }
  return box[0]
}

function readPoints({ flags, glyphs }: GlyphStreams, count: number): GlyphPoint[] {
  let x = 0
  let y = 0
  return Array.from({ length: count }, () => {
    // The top bit is set for points off the curve, the other seven say how the step is packed.
    // Steps add up from 0, 0 within each glyph.
    const flag = flags.u8()
    const [dx, dy] = readTriplet(flag & 0x7f, glyphs)
    x += dx
    y += dy
    return { x, y, isOnCurve: flag < 128 }
  })
}

/** A step between two points, packed by its size into one to four bytes. */
function readTriplet(flag: number, glyphs: SfntReader): [dx: number, dy: number] {
  // A set bit means a positive step. The ranges below start at even numbers, and at multiples of 4
  // where two signs are needed, so subtracting the start leaves the sign bits alone.
  const signed = (value: number, bit: number) => (flag & bit ? value : -value)
  // Flag 3 with byte 10 gives (2 << 7) + 10 = 266 upwards, as its lowest bit is set.
  if (flag < 10) return [0, signed(((flag & 14) << 7) + glyphs.u8(), 1)]
  if (flag < 20) return [signed((((flag - 10) & 14) << 7) + glyphs.u8(), 1), 0]
  if (flag < 84) {
    const size = flag - 20
    const low = glyphs.u8()
    // Both steps share one byte and run from 1 to 64. Flag 57 with byte 0x5A has size 37: x is 1 +
    // 32 + 5 = 38, y is 1 + 16 + 10 = 27, and the clear second bit makes it -27.
    return [signed(1 + (size & 0x30) + (low >> 4), 1), signed(1 + ((size & 0x0c) << 2) + (low & 0x0f), 2)]
  }
  if (flag < 120) {
    const size = flag - 84
    // Steps of 1 to 768, with the x byte read before the y byte. Flag 100 has size 16, which adds
    // 256 to both, so bytes 9 and 20 give -266 and -277.
    return [
      signed(1 + (Math.floor(size / 12) << 8) + glyphs.u8(), 1),
      signed(1 + (((size % 12) >> 2) << 8) + glyphs.u8(), 2),
    ]
  }
  if (flag < 124) {
    const [first, second, third] = [glyphs.u8(), glyphs.u8(), glyphs.u8()]
    // Two 12-bit values in three bytes, the middle byte split between them.
    return [signed((first << 4) + (second >> 4), 1), signed(((second & 0x0f) << 8) + third, 2)]
  }
  return [signed(glyphs.u16(), 1), signed(glyphs.u16(), 2)]
}

function writePoints(writer: SfntWriter, points: readonly GlyphPoint[], isOverlapping: boolean): void {
  // The table holds all flags, then all x steps, then all y steps, so the coordinates wait in
  // writers of their own while the flags go out.
  const xs = new SfntWriter()
  const ys = new SfntWriter()
  let previous = { x: 0, y: 0 }
  for (const [at, point] of points.entries()) {
    const flags =
      (point.isOnCurve ? ON_CURVE : 0) |
      (isOverlapping && at === 0 ? OVERLAPS : 0) |
      writeStep(xs, point.x - previous.x, X_SHORT, X_SAME_OR_POSITIVE) |
      writeStep(ys, point.y - previous.y, Y_SHORT, Y_SAME_OR_POSITIVE)
    writer.u8(flags)
    previous = point
  }
  writer.append(xs.result())
  writer.append(ys.result())
}

/** Writes a step in its shortest form; the answer is what the point's flags say of it. */
function writeStep(writer: SfntWriter, step: number, short: number, sameOrPositive: number): number {
  // The same bit means "unchanged" without the short bit and "positive" with it. For x, a step of
  // 0 writes nothing and gives 16, 7 writes one byte and gives 18, -7 gives 2, and 300 takes two
  // bytes and gives 0.
  if (step === 0) return sameOrPositive
  if (Math.abs(step) > 255) {
    writer.u16(step)
    return 0
  }
  writer.u8(Math.abs(step))
  return short | (step > 0 ? sameOrPositive : 0)
}

function writeLocations(offsets: readonly number[], hasLongOffsets: boolean): Uint8Array {
  const data = new Uint8Array(offsets.length * (hasLongOffsets ? 4 : 2))
  const view = new DataView(data.buffer)
  for (const [glyph, offset] of offsets.entries()) {
    if (hasLongOffsets) view.setUint32(glyph * 4, offset)
    else view.setUint16(glyph * 2, offset / 2)
  }
  return data
}

function readPacked16(reader: SfntReader): number {
  // Values up to 252 fit in one byte. 255 and 254 add 253 and 506 to the next byte, so 255, 10
  // reads as 263, and 253 announces a full 16-bit value.
  const first = reader.u8()
  if (first === 253) return reader.u16()
  if (first === 255) return reader.u8() + 253
  return first === 254 ? reader.u8() + 506 : first
}

function readBox(reader: SfntReader): Box {
  return [reader.i16(), reader.i16(), reader.i16(), reader.i16()]
}

function boxOf(points: readonly GlyphPoint[]): Box {
  // Without points the infinities would stay, so such a glyph gets a box of zeros.
  let [xMin, yMin, xMax, yMax] = points[0] ? [Infinity, Infinity, -Infinity, -Infinity] : [0, 0, 0, 0]
  for (const { x, y } of points) {
    xMin = Math.min(xMin, x)
    yMin = Math.min(yMin, y)
    xMax = Math.max(xMax, x)
    yMax = Math.max(yMax, y)
  }
  return [xMin, yMin, xMax, yMax]
}

function isBitSet(bits: Uint8Array, at: number): boolean {
  // Bits count from the highest of each byte: glyph 10 is tested with 0x20 in byte 1.
  return (bits[at >> 3]! & (0x80 >> (at & 7))) !== 0
}
