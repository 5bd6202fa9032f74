import { throwReaderError } from '@/assets/bounded-reading'
import type { Size } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import type { LeftOutPart } from './left-out'
import { PsdReader } from './psd-reader'

export interface PsdLayerRecord extends Size {
  left: number
  top: number
  name: string
  /** From 0 to 1. */
  opacity: number
  /** Four letters; `pass` for a group that is not drawn as one. */
  blendKey: string
  isClipped: boolean
  isHidden: boolean
  section: number
  channels: { id: number; length: number }[]
  mask?: PsdMask
  /** What its additional blocks ask for and the editor does not do. */
  leftOut: LeftOutPart[]
}

/** Where the pixels of a layer's mask lie, and how much of the layer shows around them, from 0 to 1. */
export interface PsdMask extends Size {
  left: number
  top: number
  outside: number
}

/** What marks the ends of a group; every other record is a layer. */
export const SECTION = { layer: 0, openGroup: 1, closedGroup: 2, groupBottom: 3 }

const MAX_LAYERS = 1_024
const MAX_CHANNELS = 56
const HIDDEN_FLAG = 2
const DISABLED_MASK_FLAG = 2
const NAME_ALIGNMENT = 4

/** Layers of documents with more than 8 bits a channel stand in a block of their own. */
const DEEP_LAYERS = ['Lr16', 'Lr32']
/** Where layers stand in such a block, this one tells that the first transparency is that of the whole picture. */
const DEEP_TRANSPARENCY = ['Mt16', 'Mt32']
/** Blocks that make a layer change the colours below it. */
const ADJUSTMENTS = [
  ...['levl', 'curv', 'brit', 'CgEd', 'blnc', 'hue ', 'hue2', 'selc', 'thrs', 'nvrt', 'post', 'expA'],
  ...['vibA', 'blwh', 'phfl', 'mixr', 'clrL', 'grdm'],
]
const FILLS = ['SoCo', 'GdFl', 'PtFl']
const EFFECTS = ['lfx2', 'lmfx']
const ARTBOARDS = ['artb', 'artd', 'abdd']
const TRANSPARENT_ARTBOARD = 3

export const BLEND_MODE_BY_KEY: ReadonlyMap<string, BlendMode> = new Map([
  ['pass', 'normal'],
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

/**
 * The layers from the bottom up, as the section lists them, and the reader of their pixels where there are any. The first
 * transparency may be that of the whole picture.
 */
export function readLayerSection(section: PsdReader): {
  records: PsdLayerRecord[]
  pixels: PsdReader | null
  hasMergedTransparency: boolean
} {
  let pixels = section.left > 0 ? section.block() : null
  if (pixels?.left) return { pixels, ...readLayerRecords(pixels) }
  pixels = null
  if (section.left > 0) section.block()
  let isTransparent = false
  for (const { key, block } of readAdditionalBlocks(section)) {
    if (DEEP_LAYERS.includes(key) && block.left > 0) pixels ??= block
    if (DEEP_TRANSPARENCY.includes(key)) isTransparent = true
  }
  if (!pixels) return { records: [], pixels, hasMergedTransparency: isTransparent }
  const { records, hasMergedTransparency } = readLayerRecords(pixels)
  return { records, pixels, hasMergedTransparency: hasMergedTransparency || isTransparent }
}

function readLayerRecords(reader: PsdReader): {
  records: PsdLayerRecord[]
  hasMergedTransparency: boolean
} {
  const count = reader.int16()
  if (Math.abs(count) > MAX_LAYERS) {
    throwReaderError('too_many', `PSD files may have at most ${MAX_LAYERS} layers.`)
  }
  const records = Array.from({ length: Math.abs(count) }, () => readLayerRecord(reader))
  return { records, hasMergedTransparency: count < 0 }
}

export function isPictureLayer({ section }: PsdLayerRecord): boolean {
  return section === SECTION.layer
}

function readLayerRecord(reader: PsdReader): PsdLayerRecord {
  const place = readPlace(reader)
  const channelCount = reader.uint16()
  if (channelCount > MAX_CHANNELS) throwReaderError('malformed', 'A PSD layer has too many channels.')
  const channels = Array.from({ length: channelCount }, () => ({
    id: reader.int16(),
    length: reader.uint32(),
  }))
  if (reader.key() !== '8BIM') throwReaderError('malformed', 'A PSD layer record is damaged.')
  const blendKey = readBlendKey(reader)
  const opacity = reader.uint8() / 255
  const isClipped = reader.uint8() !== 0
  const isHidden = (reader.uint8() & HIDDEN_FLAG) !== 0
  reader.uint8()
  const extra = reader.block()
  const mask = readMask(extra.block())
  const _blendingRanges = extra.block()
  return {
    ...place,
    channels,
    mask,
    blendKey,
    opacity,
    isClipped,
    isHidden,
    ...readExtras(extra, place.width * place.height > 0),
  }
}

/** Some programs write it back to front. */
function readBlendKey(reader: PsdReader): string {
  const key = reader.key()
  const reversed = [...key].reverse().join('')
  return BLEND_MODE_BY_KEY.has(reversed) ? reversed : key
}

function readPlace(reader: PsdReader): Size & { left: number; top: number } {
  const [top, left, bottom, right] = [reader.int32(), reader.int32(), reader.int32(), reader.int32()]
  return { left, top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) }
}

function readMask(reader: PsdReader): PsdMask | undefined {
  if (reader.left < 18) return undefined
  const mask = { ...readPlace(reader), outside: reader.uint8() / 255 }
  return reader.uint8() & DISABLED_MASK_FLAG ? undefined : mask
}

/** The short name comes first; a full one may stand among the additional blocks. */
function readExtras(
  reader: PsdReader,
  hasPixels: boolean,
): Pick<PsdLayerRecord, 'name' | 'section' | 'leftOut'> & { blendKey?: string } {
  const nameLength = reader.uint8()
  let name = readShortName(reader.take(nameLength))
  const padding = (NAME_ALIGNMENT - ((nameLength + 1) % NAME_ALIGNMENT)) % NAME_ALIGNMENT
  reader.take(Math.min(padding, reader.left))
  let section = SECTION.layer
  let blendKey: string | undefined
  const leftOut: LeftOutPart[] = []
  for (const { key, block } of readAdditionalBlocks(reader)) {
    if (key === 'luni') name = readUnicodeName(block)
    else if (key === 'lsct' || key === 'lsdk') {
      section = block.uint32()
      if (block.left >= 8 && section !== SECTION.layer) blendKey = block.key() && readBlendKey(block)
    } else leftOut.push(...partLeftOut(key, block, hasPixels))
  }
  return { name: name.replace(/\0+$/, '').trim(), section, leftOut, ...(blendKey && { blendKey }) }
}

function partLeftOut(key: string, block: PsdReader, hasPixels: boolean): LeftOutPart[] {
  if (ADJUSTMENTS.includes(key)) return ['adjustment']
  if (FILLS.includes(key) && !hasPixels) return ['fill']
  if (key === 'iOpa' && block.left > 0 && block.uint8() < 255) return ['fillOpacity']
  if (!EFFECTS.includes(key) && !ARTBOARDS.includes(key)) return []
  // A tree of named values; only a few of them matter here.
  const values = new TextDecoder('latin1').decode(block.take(block.left))
  if (EFFECTS.includes(key)) {
    const isOn = values.includes('enabbool\x01') && !values.includes('masterFXSwitchbool\0')
    return isOn ? ['effects'] : []
  }
  const background = values.split('artboardBackgroundTypelong')[1]?.charCodeAt(3) ?? TRANSPARENT_ARTBOARD
  return background === TRANSPARENT_ARTBOARD ? [] : ['artboard']
}

/** Blocks are filled up with zeros, whatever length they tell. */
function* readAdditionalBlocks(reader: PsdReader): Generator<{ key: string; block: PsdReader }> {
  while (reader.left >= 12) {
    const signature = reader.key()
    if (signature !== '8BIM' && signature !== '8B64') return
    const key = reader.key()
    const length = reader.uint32()
    yield { key, block: new PsdReader(reader.take(length)) }
    if (length % 2 === 1 && reader.left > 0) reader.uint8()
    reader.skipZeros()
  }
}

/** In the letters of old Macs, but for the programs that write UTF-8. */
function readShortName(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('macintosh').decode(bytes)
  }
}

function readUnicodeName(reader: PsdReader): string {
  return new TextDecoder('utf-16be').decode(reader.take(reader.uint32() * 2))
}
