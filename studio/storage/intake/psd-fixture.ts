/*
 * Builds small Photoshop documents and ink profiles in memory as input for tests. Channels are
 * packed before the records, because a record states the length of its channels' data; then
 * header, resources, layers and flattened picture are joined in file order. Sections stay lists of
 * byte arrays until they are joined, and a few helpers write numbers, text and blocks that begin
 * with their length. Numbers are big-endian throughout, as both formats require.
 */
import { zlibSync } from 'fflate'

/**
 * With no options set, a layer is a visible, opaque black box of 4 by 2 at the top left, which
 * covers a document of the default size.
 */
export interface PsdFixtureLayer {
  name?: string
  /** Left, top, width and height. */
  box?: [number, number, number, number]
  /**
   * Red, green, blue and alpha from 0 to 255. In a document of inks the first three fill the cyan,
   * magenta and yellow channels, where 0 is full ink.
   */
  rgba?: [number, number, number, number]
  /**
   * Four characters, padded with spaces where the key is shorter.
   */
  blendKey?: string
  opacity?: number
  isHidden?: boolean
  isClipped?: boolean
  /**
   * Written as a section block when above 0; otherwise the record has no such block.
   */
  section?: number
  /**
   * With 8 bits, a number above 1 stands ahead of data that stay in run lengths; the reader
   * refuses such a channel by the number alone.
   */
  compression?: number
  /** Hides the first pixel and nothing else. */
  hasMask?: boolean
  /** Additional blocks by their keys. */
  blocks?: Record<string, Uint8Array>
}

interface PsdFixture {
  width?: number
  height?: number
  /** From the bottom up, as in the file. */
  layers?: PsdFixtureLayer[]
  /** The planes of the flattened picture, a value each. */
  planes?: number[]
  hasTransparency?: boolean
  compression?: number
  /**
   * As the header counts them: 3 is RGB, 4 is CMYK.
   */
  mode?: number
  /** Bits; with more than 8 the layers stand in a block of their own. */
  depth?: number
  profile?: Uint8Array
  /** False as where the flattened picture is a white stand-in. */
  isPictureReal?: boolean
}

/** A Photoshop document of single-coloured layers in run lengths. */
export function makePsd({
  width = 4,
  height = 2,
  layers = [],
  planes = [10, 20, 30],
  hasTransparency = false,
  compression = 1,
  mode = 3,
  depth = 8,
  profile,
  isPictureReal,
}: PsdFixture = {}): Uint8Array<ArrayBuffer> {
  const channels = layers.map((layer) => layerChannels(layer, depth))
  const records = layers.map((layer, index) => layerRecord(layer, channels[index]!))
  const isDeep = depth > 8
  // With 8 bits a negative count says that the first plane after the colours is transparency, so
  // two layers give -2. Deep documents say it with an empty block of their own.
  const count = hasTransparency && !isDeep ? -layers.length : layers.length
  // All records come first, then the data of all channels in the same order.
  const layerInfo =
    layers.length > 0 ? [int(count, 2), ...records, ...channels.flat().map(([, data]) => data)] : []
  const transparency = hasTransparency ? [text(`8BIMMt${depth}`), block([])] : []
  // The two empty blocks are the usual places of the layers and of the global mask; deep layers
  // follow them under a key.
  const deepSection = [block([]), block([]), ...transparency, text(`8BIMLr${depth}`), block(layerInfo)]
  // Without layers the section is empty, and then nothing in it tells of transparency either.
  const section = layers.length === 0 ? [] : isDeep ? deepSection : [block(layerInfo)]
  const rows = planes.flatMap((value) => Array.from({ length: height }, () => run(value, width, depth)))
  // In run lengths, the lengths of all rows of all planes precede the first row. Otherwise a pixel
  // takes one byte, which fits a depth of 8.
  const picture =
    compression === 1
      ? [...rows.map((row) => int(row.length, 2)), ...rows]
      : planes.map((value) => new Uint8Array(width * height).fill(value))
  // Name and data are each filled up to an even size: the name counts its length byte, so an empty
  // one gets a filler byte and 'odd' gets none.
  const named = (id: number, name: string, data: Uint8Array) => [
    ...[text('8BIM'), int(id, 2), new Uint8Array([name.length]), text(name)],
    ...[new Uint8Array(name.length % 2 === 0 ? 1 : 0), block([data]), new Uint8Array(data.length % 2)],
  ]
  // The first resource has a name and data of three bytes each, so the profile is found only by a
  // reader that steps over the fillers correctly.
  const resources = profile ? [...named(1005, 'odd', new Uint8Array(3)), ...named(1039, '', profile)] : []
  if (isPictureReal !== undefined) {
    resources.push(...named(1057, '', new Uint8Array([0, 0, 0, 1, isPictureReal ? 1 : 0])))
  }
  return join([
    ...[text('8BPS'), int(1, 2), new Uint8Array(6), int(planes.length, 2)],
    ...[int(height, 4), int(width, 4), int(depth, 2), int(mode, 2)],
    ...[block([]), block(resources), block(section)],
    ...[int(compression, 2), ...picture],
  ])
}

/** An ICC profile with the colour of each full ink and of their mixes. */
export function makeInkProfile(version: 2 | 4 = 2): Uint8Array<ArrayBuffer> {
  const steps = Uint8Array.from({ length: 256 }, (_, value) => value)
  // The corners of a grid with two points for each ink, the last ink changing fastest: mix 8 is
  // cyan alone, mix 1 black alone.
  const mixes = Array.from({ length: 16 }, (_, mix) => {
    const full = (ink: number) => (mix & ink ? 1 : 0)
    const [cyan, magenta, yellow, black] = [full(8), full(4), full(2), full(1)]
    // Cyan alone gives a lightness of 60 with a at -30 and b at -40, stored as 153, 98 and 88.
    // Mixes darker than black stop at 0.
    const lightness = 100 - 40 * cyan - 45 * magenta - 10 * yellow - 95 * black
    const a = 70 * magenta - 30 * cyan
    const b = 80 * yellow - 40 * cyan
    return new Uint8Array([(Math.max(0, lightness) * 255) / 100, 128 + a, 128 + b])
  })
  const curves = (count: number) => Array.from({ length: count }, () => steps)
  // A curve with a count of zero leaves values as they are. It takes 12 bytes, on which the
  // offsets below rest.
  const lines = (count: number) => Array.from({ length: count }, () => [text('curv'), int(0, 4), int(0, 4)])
  // Offsets count from the start of the table: the head takes 32 bytes, three curves end at 68 and
  // four more at 116, where the grid begins. The zeros mean that there is no matrix and no middle
  // curves.
  const newTable = [
    ...[text('mAB '), int(0, 4), new Uint8Array([4, 3, 0, 0])],
    ...[[32, 0, 0, 116, 68].map((offset) => int(offset, 4)), lines(3), lines(4)].flat(2),
    ...[new Uint8Array(16).fill(2, 0, 4), new Uint8Array([1, 0, 0, 0]), ...mixes],
  ]
  // The older table has an identity matrix in fixed point, where 1 is 65,536, and full curves of
  // 256 steps around the same grid.
  const oldTable = [
    ...[text('mft1'), int(0, 4), new Uint8Array([4, 3, 2, 0])],
    ...[1, 0, 0, 0, 1, 0, 0, 0, 1].map((value) => int(value * 65_536, 4)),
    ...[...curves(4), ...mixes, ...curves(3)],
  ]
  const table = join(version === 4 ? newTable : oldTable)
  // The table starts at 144: 128 bytes of header, 4 for the number of tags and 12 for the one tag.
  return join([
    ...[int(144 + table.length, 4), new Uint8Array(4), int(version << 24, 4), text('prtrCMYKLab ')],
    ...[new Uint8Array(12), text('acsp'), new Uint8Array(28)],
    ...[0.9642, 1, 0.8249].map((value) => int(value * 65_536, 4)),
    ...[new Uint8Array(48), int(1, 4), text('A2B0'), int(144, 4), int(table.length, 4), table],
  ])
}

function layerChannels(
  {
    box: [, , width, height] = [0, 0, 4, 2],
    rgba: [red, green, blue, alpha] = [0, 0, 0, 255],
    compression = 1,
    hasMask = false,
  }: PsdFixtureLayer,
  depth: number,
): [id: number, data: Uint8Array<ArrayBuffer>][] {
  const values: [number, number][] = [
    [-1, alpha],
    [0, red],
    [1, green],
    [2, blue],
  ]
  // A value of 0 hides; the channel covers one pixel, matching the place that layerRecord writes.
  if (hasMask) values.push([-2, 0])
  return values.map(([id, value]) => {
    const [columns, lines] = id === -2 ? [1, 1] : [width, height]
    // ZIP packs the channel as one stream, with no table of row lengths.
    if (compression > 1 && depth > 8) {
      const rows = Array.from({ length: lines }, () => differences(value, columns, depth))
      return [id, join([int(compression, 2), zlibSync(join(rows))])]
    }
    const rows = Array.from({ length: lines }, () => run(value, columns, depth))
    return [id, join([int(compression, 2), ...rows.map((row) => int(row.length, 2)), ...rows])]
  })
}

function layerRecord(
  {
    name = '',
    box: [left, top, width, height] = [0, 0, 4, 2],
    blendKey = 'norm',
    opacity = 255,
    isHidden = false,
    isClipped = false,
    hasMask = false,
    section = 0,
    blocks = {},
  }: PsdFixtureLayer,
  channels: [id: number, data: Uint8Array][],
): Uint8Array<ArrayBuffer> {
  const units = [...name].flatMap((character) => [int(character.charCodeAt(0), 2)])
  const unicodeName = [text('8BIMluni'), block([int(units.length, 4), ...units])]
  const sectionKind = section > 0 ? [text('8BIMlsct'), block([int(section, 4)])] : []
  const others = Object.entries(blocks).flatMap(([key, data]) => [text(`8BIM${key}`), block([data])])
  // One pixel at the layer's own corner, as top, left, bottom and right. The 255 after it lets the
  // layer show everywhere outside.
  const maskPlace = [top, left, top + 1, left + 1].map((side) => int(side, 4))
  const mask = hasMask ? [...maskPlace, new Uint8Array([255, 0, 0, 0])] : []
  // Places are edges, not sizes. The old name field stays empty with its four bytes, as the name
  // travels in the Unicode block, and the value 2 among the flags hides the layer.
  return join([
    ...[top, left, top + height, left + width].map((side) => int(side, 4)),
    int(channels.length, 2),
    ...channels.flatMap(([id, data]) => [int(id, 2), int(data.length, 4)]),
    text(`8BIM${blendKey}`),
    new Uint8Array([opacity, isClipped ? 1 : 0, isHidden ? 2 : 0, 0]),
    block([block(mask), block([]), new Uint8Array(4), ...unicodeName, ...sectionKind, ...others]),
  ])
}

/** A row of one value, given from 0 to 255; of 32 bits it is the light from 0 to 1. */
function run(value: number, width: number, depth: number): Uint8Array<ArrayBuffer> {
  if (depth > 8) return deepRow(value, width, depth)
  const runs: number[] = []
  // A first byte above 128 repeats the next one 257 minus that many times, at most 128. A width of
  // 200 gives 129 and 185, for 128 and 72 pixels. One pixel is written as a literal, since 256
  // does not fit a byte.
  for (let left = width; left > 0; left -= 128) {
    const taken = Math.min(128, left)
    runs.push(...(taken === 1 ? [0, value] : [257 - taken, value]))
  }
  return new Uint8Array(runs)
}

function deepRow(value: number, width: number, depth: number): Uint8Array<ArrayBuffer> {
  const bytes = depth / 8
  // Each pixel is a literal of its own, a count byte ahead of its 2 or 4 bytes, so nothing needs
  // to repeat.
  const view = new DataView(new ArrayBuffer(width * (bytes + 1)))
  for (let x = 0; x < width; x++) {
    const at = x * (bytes + 1)
    view.setUint8(at, bytes - 1)
    // Multiplying by 257 maps the whole range, 0 to 0 and 255 to 65,535.
    if (depth === 16) view.setUint16(at + 1, value * 257)
    else view.setFloat32(at + 1, value / 255)
  }
  return new Uint8Array(view.buffer)
}

/** The same row as differences between numbers of 16 bits, or between bytes where those of 32 stand apart. */
function differences(value: number, width: number, depth: number): Uint8Array<ArrayBuffer> {
  // The first number stands in full, and the zeros after it repeat it across the row.
  if (depth === 16) return join([int(value * 257, 2), new Uint8Array((width - 1) * 2)])
  const number = new Uint8Array(4)
  new DataView(number.buffer).setFloat32(0, value / 255)
  // All first bytes of the row come first, then all second ones. Differences run on across these
  // planes and wrap at 256: the light 1 is 63, 128, 0, 0, so the planes start with 63, 65, 128 and
  // 0.
  const planes = [...number].map((byte, at) => {
    const plane = new Uint8Array(width)
    plane[0] = byte - (number[at - 1] ?? 0)
    return plane
  })
  return join(planes)
}

function block(parts: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const data = join(parts)
  return join([int(data.length, 4), data])
}

/**
 * The setters wrap round, so negative ids and counts are written as two's complement and large
 * unsigned values fit as well; fractions are cut off.
 */
function int(value: number, bytes: 2 | 4): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(bytes))
  if (bytes === 2) view.setInt16(0, value)
  else view.setInt32(0, value)
  return new Uint8Array(view.buffer)
}

function text(value: string): Uint8Array<ArrayBuffer> {
  return new TextEncoder().encode(value)
}

function join(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}
