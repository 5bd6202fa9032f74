/*
 * Turns the bytes of a PSD into a flattened picture and a list of layers, encoded as PNGs. One
 * reader walks through header, colour table, resources, layers and flattened picture in file
 * order, so each step must take its section before the next can begin. The format gathered from
 * header and resources governs how layers and composite are unpacked, and one shared set of notes
 * collects what was left out. If the stored picture is marked as not real, the layers also go to a
 * flattener, whose result replaces it. Errors are thrown on the way and become a refusal at the
 * exported function.
 */
import { throwReaderError } from '@/assets/bounded-reading'
import { ReaderError, type ReadRefusal } from '@/assets/records'
import { refusalOf } from '@/assets/refusal'
import type { Size } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import type { BlendMode } from '@/document/records'
import { readInkProfile } from './ink-profile'
import { type LeftOut, LeftOutNotes, type LeftOutPart } from './left-out'
import { encodePng, profileSpaceOf } from './png-encoder'
import { type MaskPicture, PsdFlattener } from './psd-flattener'
import { resolveGroups } from './psd-groups'
import {
  BLEND_MODE_BY_KEY,
  isPictureLayer,
  type PsdLayerRecord,
  type PsdMask,
  readLayerSection,
} from './psd-layers'
import {
  COLOR_CHANNELS,
  PSD_COLOR_MODES,
  type PsdColorMode,
  type PsdPixelFormat,
  PsdPixels,
  removeWhiteMatte,
  TRANSPARENCY,
} from './psd-pixels'
import { PsdReader } from './psd-reader'

/** One layer as it shows inside its groups; places and sizes in pixels of the document. */
export interface LayeredPictureLayer extends Size {
  name: string
  /**
   * Can be negative, since a layer may begin outside the document; its PNG still holds the layer
   * at full size.
   */
  left: number
  top: number
  /** From 0 to 1. */
  opacity: number
  blendMode: BlendMode
  /**
   * Hidden layers stay in the list with their pixels; the flattener is what skips them.
   */
  visible: boolean
  png: Uint8Array<ArrayBuffer>
}

export interface LayeredPicture extends Size {
  /** The flattened picture, a PNG as those of the layers. */
  composite: Uint8Array<ArrayBuffer>
  /** The top layer first. */
  layers: LayeredPictureLayer[]
  /** What was left out, in a few words each, and the same with its layers. */
  notes: string[]
  leftOut: LeftOut[]
}

interface PsdHeader extends Size, PsdPixelFormat {
  /**
   * Planes of the flattened picture, saved selections included. After readHeader there are at
   * least as many as the mode has colours.
   */
  channels: number
}

interface PsdResources extends Pick<PsdPixelFormat, 'profile' | 'convertInks'> {
  /** Whether the flattened picture shows the document; some programs save a white one to save room. */
  isPictureReal: boolean
}

const MAX_SIDE = 30_000
/**
 * Needed beside the limit on sides: 30,000 by 30,000 would pass that one with 900 million pixels,
 * while this one stops at 134,217,728, or 512 MiB at four bytes a pixel.
 */
const MAX_PICTURE_PIXELS = 128 * 1024 * 1024
/** Of all layers together. */
const MAX_LAYER_PIXELS = 512 * 1024 * 1024

const RESOURCES = { profile: 1039, version: 1057 }
/** What a profile says of the pixels. */
const PROFILE_SPACES: Record<PsdColorMode, string> = { grey: 'GRAY', rgb: 'RGB ', cmyk: 'CMYK' }

/** The id of the channel that holds a layer's mask. */
const MASK = -2

/**
 * The numbers as they stand in the file. Their order counts, because readLayerChannel refuses
 * whatever lies above the highest one it takes for a depth.
 */
const COMPRESSION = { plain: 0, runs: 1, zip: 2, predictedZip: 3 }

/** Never throws. */
export async function readPsdDocument(
  bytes: ArrayBuffer,
): Promise<({ ok: true } & LayeredPicture) | ReadRefusal> {
  try {
    // The await has to stand inside the try, or a rejection would pass by the catch and reach the
    // caller.
    return { ok: true, ...(await readDocument(new PsdReader(new Uint8Array(bytes)))) }
  } catch (error) {
    return refusalOf(error, 'The Photoshop document could not be read.')
  }
}

async function readDocument(reader: PsdReader): Promise<LayeredPicture> {
  const header = readHeader(reader)
  // Its content is not needed, but the block must be taken so that the reader stands at the
  // resources.
  const _colorTable = reader.block()
  const { isPictureReal, ...colors } = readResources(reader.block(), header)
  const format = { ...header, ...colors }
  const notes = new LeftOutNotes()
  // Like the resources, the layers get a reader of their own, so bytes they leave unread do not
  // shift the start of the flattened picture.
  const { records, pixels, hasMergedTransparency } = readLayerSection(reader.block())
  // Without a layer that has pixels there is nothing to draw from, and the stored picture serves
  // even when it is marked as not real.
  const flattener = isPictureReal || !records.some(hasPixels) ? undefined : new PsdFlattener(header)
  const layers = pixels ? await readLayers(pixels, records, { format, notes, flattener }) : []
  // No layer could be read, so drawing would give an empty picture; the document is refused
  // instead.
  if (flattener && layers.length === 0) {
    throwReaderError('unsupported', newReason('errors.photoshopPicture'))
  }
  if (flattener) notes.add('picture')
  const composite = flattener?.finish() ?? readComposite(reader, format, hasMergedTransparency)
  // Listed after the last add, so that the note on the drawn picture is among them.
  const leftOut = notes.list()
  return {
    width: header.width,
    height: header.height,
    layers,
    leftOut,
    composite: await encodePng(composite, header, format.profile),
    notes: leftOut.map(({ note }) => note),
  }
}

function readResources(reader: PsdReader, { mode, depth }: PsdPixelFormat): PsdResources {
  const resources: PsdResources = { isPictureReal: true }
  // The shortest resource has twelve bytes.
  while (reader.left >= 12) {
    reader.key()
    const id = reader.uint16()
    const nameLength = reader.uint8()
    // The length byte and the name together fill an even number of bytes: after the length byte,
    // an empty name leaves 1 byte to take, a name of 3 leaves 3, and one of 4 leaves 5.
    const nameBytes = nameLength + (nameLength % 2 === 0 ? 1 : 0)
    // Resources that are cut short end the loop, here and below, and what was found until then is
    // kept; they do not fail the document.
    if (nameBytes + 4 > reader.left) break
    reader.take(nameBytes)
    const length = reader.uint32()
    if (length > reader.left) break
    const data = reader.take(length)
    // Light itself becomes sRGB.
    if (id === RESOURCES.profile && depth !== 32 && profileSpaceOf(data) === PROFILE_SPACES[mode]) {
      // A PNG can keep the profile of light, not that of inks.
      if (mode === 'cmyk') resources.convertInks = readInkProfile(data)
      else resources.profile = new Uint8Array(data)
    }
    // The flag follows four bytes of version number. In a shorter block it is undefined, which
    // counts as real.
    if (id === RESOURCES.version) resources.isPictureReal = data[4] !== 0
    // Data of odd length are followed by a filler byte that the length does not count; the last
    // resource may lack it.
    reader.take(Math.min(length % 2, reader.left))
  }
  return resources
}

function readHeader(reader: PsdReader): PsdHeader {
  if (reader.key() !== '8BPS') throwReaderError('malformed', 'This is not a Photoshop document.')
  const version = reader.uint16()
  if (version !== 1) {
    throwReaderError('unsupported', newReason('errors.psb'))
  }
  reader.take(6)
  const channels = reader.uint16()
  // The file has the height before the width, and the array is evaluated in that order.
  const [height, width] = [reader.uint32(), reader.uint32()]
  const depth = reader.uint16()
  // A number that the table lacks gives undefined, which is refused below together with odd
  // depths.
  const mode = PSD_COLOR_MODES[reader.uint16() as keyof typeof PSD_COLOR_MODES]
  if ((depth !== 8 && depth !== 16 && depth !== 32) || !mode) {
    throwReaderError('unsupported', newReason('errors.photoshopMode'))
  }
  if (width === 0 || height === 0 || channels < COLOR_CHANNELS[mode]) {
    throwReaderError('malformed', 'The PSD file has no picture.')
  }
  if (Math.max(width, height) > MAX_SIDE || width * height > MAX_PICTURE_PIXELS) {
    throwReaderError('too_large', 'The PSD file’s picture is larger than the reader takes.')
  }
  return { width, height, mode, depth, channels }
}

interface LayerReading {
  format: PsdPixelFormat
  notes: LeftOutNotes
  /** Takes the layers where the document has no picture of its own. */
  flattener?: PsdFlattener
}

async function readLayers(
  reader: PsdReader,
  records: readonly PsdLayerRecord[],
  { format, notes, flattener }: LayerReading,
): Promise<LayeredPictureLayer[]> {
  // Sizes come from the records alone, so the limits hold before any pixel is unpacked.
  const pixels = records.filter(isPictureLayer).map(({ width, height }) => width * height)
  const total = pixels.reduce((sum, count) => sum + count, 0)
  if (total > MAX_LAYER_PIXELS || pixels.some((count) => count > MAX_PICTURE_PIXELS)) {
    throwReaderError('too_large', 'The PSD’s layers hold more pixels than the reader takes.')
  }
  const shown = resolveGroups(records, notes)
  const layers: LayeredPictureLayer[] = []
  // The pixels lie one layer after another in the order of the records, so each record must go
  // through readLayerPixels, even one that yields no layer.
  for (const [index, record] of records.entries()) {
    const { name, left, top, width, height, isClipped } = record
    for (const part of record.leftOut) notes.add(part, name)
    const read = readLayerPixels(reader, record, format, notes)
    if (!read) continue
    const { rgba, mask } = read
    // The layer's own PNG is not cut to the layer below, hence the note; the flattener does cut
    // it.
    if (isClipped) notes.add('clipping', name)
    const blendMode = blendModeOf(record, notes)
    const layer = { left, top, width, height, ...shown[index]!, blendMode }
    // Records run from the bottom up, the order in which the flattener needs them to find the base
    // of a clipped layer.
    flattener?.add(rgba, layer, { isClipped, mask })
    layers.push({ name, ...layer, png: await encodePng(rgba, record, format.profile) })
  }
  // Turned round to have the top layer first, and numbered after that, so an unnamed top layer is
  // Layer 1 and skipped records do not count.
  return layers.reverse().map((layer, index) => ({ ...layer, name: layer.name || `Layer ${index + 1}` }))
}

function hasPixels(record: PsdLayerRecord): boolean {
  return isPictureLayer(record) && record.width * record.height > 0
}

/** Null for the ends of groups, empty layers and those whose pixels cannot be read. */
function readLayerPixels(
  reader: PsdReader,
  record: PsdLayerRecord,
  format: PsdPixelFormat,
  notes: LeftOutNotes,
): { rgba: Uint8Array<ArrayBuffer>; mask?: MaskPicture } | null {
  const { name, height, channels } = record
  const pixels = hasPixels(record) ? new PsdPixels(format, record) : null
  let mask: MaskPicture | undefined
  let isComplete = true
  for (const { id, length } of channels) {
    // Taken before any test, so that the next channel begins in the right place whatever becomes
    // of this one. Its own reader keeps damaged data from running into the next channel.
    const channel = new PsdReader(reader.take(length))
    // Too short for the two bytes that name the compression.
    if (length < 2) continue
    if (id < TRANSPARENCY) {
      // Group records have masks too and are noted, while an empty picture layer is not, as its
      // mask hides nothing.
      if (pixels || !isPictureLayer(record)) notes.add('masks', name)
      if (id === MASK && pixels && record.mask) mask = readMaskPicture(record.mask, channel, format)
      continue
    }
    const problem = pixels && readLayerChannel(pixels, id, channel, { height, depth: format.depth })
    if (!problem) continue
    notes.add(problem, name)
    // One unreadable channel drops the whole layer, but the loop goes on to take the remaining
    // channels.
    isComplete = false
  }
  return pixels && isComplete ? { rgba: pixels.finish(), mask } : null
}

function readMaskPicture(
  mask: PsdMask,
  channel: PsdReader,
  { depth }: PsdPixelFormat,
): MaskPicture | undefined {
  // The size of a mask is its own and does not count in the limits of readLayers. Without its mask
  // the layer is drawn uncut.
  if (mask.width * mask.height > MAX_PICTURE_PIXELS) return undefined
  // A mask is a single plane, so it is read as the transparency of a picture whose colours get no
  // data; the flattener cuts with that alpha.
  const pixels = new PsdPixels({ mode: 'rgb', depth }, mask)
  return readLayerChannel(pixels, TRANSPARENCY, channel, { height: mask.height, depth })
    ? undefined
    : { ...mask, rgba: pixels.finish() }
}

/** Answers what keeps the channel from being read, if anything does. */
function readLayerChannel(
  pixels: PsdPixels,
  id: number,
  channel: PsdReader,
  { height, depth }: { height: number; depth: PsdPixelFormat['depth'] },
): LeftOutPart | null {
  const compression = channel.uint16()
  // Programs pack deep layers in no other way, and those of 8 bits hardly ever so.
  if (compression > (depth === 8 ? COMPRESSION.runs : COMPRESSION.predictedZip)) return 'zip'
  try {
    // For runs, the table of row lengths is read while the arguments are evaluated, so the channel
    // stands at the packed rows when readRuns starts.
    if (compression === COMPRESSION.plain) pixels.readPlain(id, channel)
    else if (compression === COMPRESSION.runs) pixels.readRuns(id, readRowLengths(channel, height), channel)
    else pixels.readZip(id, channel, compression === COMPRESSION.predictedZip)
    return null
  } catch (error) {
    // Damage costs one layer or mask; any other error goes up and ends the whole reading.
    if (error instanceof ReaderError) return 'damaged'
    throw error
  }
}

/** Channels beyond the colours are selections that somebody saved, but for the first where it is transparency. */
function readComposite(reader: PsdReader, header: PsdHeader, hasTransparency: boolean): Uint8Array {
  const { mode, channels, height } = header
  const compression = reader.uint16()
  if (compression !== COMPRESSION.plain && compression !== COMPRESSION.runs) {
    throwReaderError('unsupported', 'The PSD’s flattened image is ZIP-compressed.')
  }
  const pixels = new PsdPixels(header, header)
  // Unlike a layer's channels, the planes share one compression number and one table ahead of the
  // first plane. With 3 planes of 2 rows it has 6 lengths, and the plane at index 1 uses those at
  // 2 and 3.
  const rowLengths = compression === COMPRESSION.runs ? readRowLengths(reader, height * channels) : null
  const transparencyIndex = hasTransparency ? COLOR_CHANNELS[mode] : -1
  const taken = hasTransparency ? transparencyIndex + 1 : COLOR_CHANNELS[mode]
  // The header vouches for the colour planes alone, so a promised transparency plane may be
  // lacking. Planes follow one another in the reader and must be read in order.
  for (let index = 0; index < Math.min(taken, channels); index++) {
    const id = index === transparencyIndex ? TRANSPARENCY : index
    if (!rowLengths) pixels.readPlain(id, reader)
    else pixels.readRuns(id, rowLengths.slice(index * height, (index + 1) * height), reader)
  }
  const rgba = pixels.finish()
  if (hasTransparency) removeWhiteMatte(rgba)
  return rgba
}

function readRowLengths(reader: PsdReader, rows: number): number[] {
  return Array.from({ length: rows }, () => reader.uint16())
}

/**
 * A layer with an unknown mode is kept as normal and noted with its key, whose padding spaces, as
 * in 'mul ', are trimmed.
 */
function blendModeOf({ blendKey, name }: PsdLayerRecord, notes: LeftOutNotes): BlendMode {
  const known = BLEND_MODE_BY_KEY.get(blendKey)
  if (!known) notes.add('blendMode', name, blendKey.trim())
  return known ?? 'normal'
}
