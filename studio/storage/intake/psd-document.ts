import { throwReaderError } from '@/assets/bounded-reading'
import { ReaderError, type ReadRefusal } from '@/assets/records'
import { refusalOf } from '@/assets/refusal'
import type { Size } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import { encodePng, profileSpaceOf } from './png-encoder'
import { isPictureLayer, type PsdLayerRecord, readLayerRecords, resolveGroups } from './psd-layers'
import {
  COLOR_CHANNELS,
  PSD_COLOR_MODES,
  type PsdColorMode,
  PsdPixels,
  removeWhiteMatte,
  TRANSPARENCY,
} from './psd-pixels'
import { PsdReader } from './psd-reader'

/** One layer as it shows inside its groups; places and sizes in pixels of the document. */
export interface LayeredPictureLayer extends Size {
  name: string
  left: number
  top: number
  /** From 0 to 1. */
  opacity: number
  blendMode: BlendMode
  visible: boolean
  png: Uint8Array<ArrayBuffer>
}

export interface LayeredPicture extends Size {
  /** The flattened picture, a PNG as those of the layers. */
  composite: Uint8Array<ArrayBuffer>
  /** The top layer first. */
  layers: LayeredPictureLayer[]
  /** What was left out. */
  notes: string[]
}

interface PsdHeader extends Size {
  mode: PsdColorMode
  channels: number
}

const MAX_SIDE = 30_000
const MAX_PICTURE_PIXELS = 128 * 1024 * 1024
/** Of all layers together. */
const MAX_LAYER_PIXELS = 512 * 1024 * 1024

const PROFILE_RESOURCE = 1039
/** What a profile says of the pixels, where a PNG can hold it. */
const PROFILE_SPACES: Partial<Record<PsdColorMode, string>> = { grey: 'GRAY', rgb: 'RGB ' }

const COMPRESSION = { plain: 0, runs: 1 }

const BLEND_MODE_BY_KEY: ReadonlyMap<string, BlendMode> = new Map([
  ['norm', 'normal'],
  ['diss', 'dissolve'],
  ['dark', 'darken'],
  ['mul ', 'multiply'],
  ['idiv', 'color-burn'],
  ['lbrn', 'linear-burn'],
  ['dkCl', 'darker-color'],
  ['lite', 'lighten'],
  ['scrn', 'screen'],
  ['div ', 'color-dodge'],
  ['lddg', 'linear-dodge'],
  ['lgCl', 'lighter-color'],
  ['over', 'overlay'],
  ['sLit', 'soft-light'],
  ['hLit', 'hard-light'],
  ['vLit', 'vivid-light'],
  ['lLit', 'linear-light'],
  ['pLit', 'pin-light'],
  ['hMix', 'hard-mix'],
  ['diff', 'difference'],
  ['smud', 'exclusion'],
  ['fsub', 'subtract'],
  ['fdiv', 'divide'],
  ['hue ', 'hue'],
  ['sat ', 'saturation'],
  ['colr', 'color'],
  ['lum ', 'luminosity'],
])

/** Never throws. */
export async function readPsdDocument(
  bytes: ArrayBuffer,
): Promise<({ ok: true } & LayeredPicture) | ReadRefusal> {
  try {
    return { ok: true, ...(await readDocument(new PsdReader(new Uint8Array(bytes)))) }
  } catch (error) {
    return refusalOf(error, 'The Photoshop document could not be read.')
  }
}

async function readDocument(reader: PsdReader): Promise<LayeredPicture> {
  const header = readHeader(reader)
  const _colorTable = reader.block()
  const profile = readProfile(reader.block(), header.mode)
  const notes = new Set<string>()
  const section = reader.block()
  const layerInfo = section.left > 0 ? section.block() : section
  const hasLayers = layerInfo.left > 0
  const { records, hasMergedTransparency } = hasLayers
    ? readLayerRecords(layerInfo)
    : { records: [], hasMergedTransparency: false }
  const layers = await readLayers(layerInfo, records, header.mode, notes, profile)
  const composite = readComposite(reader, header, hasMergedTransparency)
  const { width, height } = header
  return { width, height, composite: await encodePng(composite, header, profile), layers, notes: [...notes] }
}

/** The ICC profile among the document's resources. */
function readProfile(resources: PsdReader, mode: PsdColorMode): Uint8Array<ArrayBuffer> | undefined {
  // The shortest resource has twelve bytes.
  while (resources.left >= 12) {
    resources.key()
    const id = resources.uint16()
    const nameLength = resources.uint8()
    const nameBytes = nameLength + (nameLength % 2 === 0 ? 1 : 0)
    if (nameBytes + 4 > resources.left) break
    resources.take(nameBytes)
    const length = resources.uint32()
    if (length > resources.left) break
    const data = resources.take(length)
    if (id === PROFILE_RESOURCE) {
      return profileSpaceOf(data) === PROFILE_SPACES[mode] ? new Uint8Array(data) : undefined
    }
    resources.take(Math.min(length % 2, resources.left))
  }
  return undefined
}

function readHeader(reader: PsdReader): PsdHeader {
  if (reader.key() !== '8BPS') throwReaderError('malformed', 'This is not a Photoshop document.')
  const version = reader.uint16()
  if (version !== 1) throwReaderError('unsupported', 'Large Photoshop documents (PSB) are not read.')
  reader.take(6)
  const channels = reader.uint16()
  const [height, width] = [reader.uint32(), reader.uint32()]
  const depth = reader.uint16()
  const mode = PSD_COLOR_MODES[reader.uint16() as keyof typeof PSD_COLOR_MODES]
  if (depth !== 8 || !mode) {
    throwReaderError('unsupported', 'Only RGB, greyscale and CMYK documents with 8 bits a channel are read.')
  }
  if (width === 0 || height === 0 || channels < COLOR_CHANNELS[mode]) {
    throwReaderError('malformed', 'The PSD file has no picture.')
  }
  if (Math.max(width, height) > MAX_SIDE || width * height > MAX_PICTURE_PIXELS) {
    throwReaderError('too_large', 'The PSD file’s picture is larger than the reader takes.')
  }
  return { width, height, mode, channels }
}

async function readLayers(
  reader: PsdReader,
  records: readonly PsdLayerRecord[],
  mode: PsdColorMode,
  notes: Set<string>,
  profile?: Uint8Array<ArrayBuffer>,
): Promise<LayeredPictureLayer[]> {
  const pixels = records.filter(isPictureLayer).map(({ width, height }) => width * height)
  const total = pixels.reduce((sum, count) => sum + count, 0)
  if (total > MAX_LAYER_PIXELS || pixels.some((count) => count > MAX_PICTURE_PIXELS)) {
    throwReaderError('too_large', 'The PSD’s layers hold more pixels than the reader takes.')
  }
  const shown = resolveGroups(records)
  const layers: LayeredPictureLayer[] = []
  for (const [index, record] of records.entries()) {
    const rgba = readLayerPixels(reader, record, mode, notes)
    if (!rgba) continue
    const { name, left, top, width, height, isClipped, blendKey } = record
    if (isClipped) notes.add('clipping masks are not applied')
    const png = await encodePng(rgba, record, profile)
    const blendMode = blendModeOf(blendKey, notes)
    layers.push({ name, left, top, width, height, ...shown[index]!, blendMode, png })
  }
  return layers.reverse().map((layer, index) => ({ ...layer, name: layer.name || `Layer ${index + 1}` }))
}

/** Null for the ends of groups, empty layers and those whose pixels cannot be read. */
function readLayerPixels(
  reader: PsdReader,
  record: PsdLayerRecord,
  mode: PsdColorMode,
  notes: Set<string>,
): Uint8Array | null {
  const { width, height, channels } = record
  const isPicture = isPictureLayer(record) && width * height > 0
  const pixels = isPicture ? new PsdPixels(mode, record) : null
  let isComplete = isPicture
  for (const { id, length } of channels) {
    const channel = new PsdReader(reader.take(length))
    if (!pixels || length < 2) continue
    if (id < TRANSPARENCY) {
      notes.add('layer masks are not applied')
      continue
    }
    const problem = readLayerChannel(pixels, id, channel, height)
    if (!problem) continue
    notes.add(problem)
    isComplete = false
  }
  return isComplete ? pixels!.finish() : null
}

/** Answers what keeps the channel from being read, if anything does. */
function readLayerChannel(pixels: PsdPixels, id: number, channel: PsdReader, rows: number): string | null {
  const compression = channel.uint16()
  if (compression > COMPRESSION.runs) return 'ZIP-compressed layers were left out'
  try {
    if (compression === COMPRESSION.plain) pixels.readPlain(id, channel)
    else pixels.readRuns(id, readRowLengths(channel, rows), channel)
    return null
  } catch (error) {
    if (error instanceof ReaderError) return 'damaged layers were left out'
    throw error
  }
}

/** Channels beyond the colours are selections that somebody saved, but for the first where it is transparency. */
function readComposite(
  reader: PsdReader,
  { mode, channels, ...size }: PsdHeader,
  hasTransparency: boolean,
): Uint8Array {
  const compression = reader.uint16()
  if (compression !== COMPRESSION.plain && compression !== COMPRESSION.runs) {
    throwReaderError('unsupported', 'The PSD’s flattened image is ZIP-compressed.')
  }
  const pixels = new PsdPixels(mode, size)
  const rowLengths = compression === COMPRESSION.runs ? readRowLengths(reader, size.height * channels) : null
  const transparencyIndex = hasTransparency ? COLOR_CHANNELS[mode] : -1
  const taken = hasTransparency ? transparencyIndex + 1 : COLOR_CHANNELS[mode]
  for (let index = 0; index < Math.min(taken, channels); index++) {
    const id = index === transparencyIndex ? TRANSPARENCY : index
    if (!rowLengths) pixels.readPlain(id, reader)
    else pixels.readRuns(id, rowLengths.slice(index * size.height, (index + 1) * size.height), reader)
  }
  const rgba = pixels.finish()
  if (hasTransparency) removeWhiteMatte(rgba)
  return rgba
}

function readRowLengths(reader: PsdReader, rows: number): number[] {
  return Array.from({ length: rows }, () => reader.uint16())
}

function blendModeOf(key: string, notes: Set<string>): BlendMode {
  const known = BLEND_MODE_BY_KEY.get(key)
  if (!known) notes.add(`the blend mode ${key.trim()} reads as normal`)
  return known ?? 'normal'
}
