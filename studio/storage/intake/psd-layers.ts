import { throwReaderError } from '@/assets/bounded-reading'
import type { Size } from '@/base/geometry'
import { PsdReader } from './psd-reader'

export interface PsdLayerRecord extends Size {
  left: number
  top: number
  name: string
  /** From 0 to 1. */
  opacity: number
  blendKey: string
  isClipped: boolean
  isHidden: boolean
  section: number
  channels: { id: number; length: number }[]
}

/** What marks the ends of a group; every other record is a layer. */
const SECTION = { layer: 0, openGroup: 1, closedGroup: 2, groupBottom: 3 }

const MAX_LAYERS = 1_024
const MAX_CHANNELS = 56
const HIDDEN_FLAG = 2
const NAME_ALIGNMENT = 4

/** From the bottom layer up, as the file lists them. The first transparency may be that of the whole picture. */
export function readLayerRecords(reader: PsdReader): {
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

/** How each record shows inside its groups, in the same order. */
export function resolveGroups(records: readonly PsdLayerRecord[]): { opacity: number; visible: boolean }[] {
  const groups = [{ opacity: 1, visible: true }]
  const shown = records.toReversed().map((record) => {
    const around = groups.at(-1)!
    const own = {
      opacity: around.opacity * record.opacity,
      visible: around.visible && !record.isHidden,
    }
    if (record.section === SECTION.openGroup || record.section === SECTION.closedGroup) groups.push(own)
    else if (record.section === SECTION.groupBottom && groups.length > 1) groups.pop()
    return own
  })
  return shown.reverse()
}

function readLayerRecord(reader: PsdReader): PsdLayerRecord {
  const [top, left, bottom, right] = [reader.int32(), reader.int32(), reader.int32(), reader.int32()]
  const channelCount = reader.uint16()
  if (channelCount > MAX_CHANNELS) throwReaderError('malformed', 'A PSD layer has too many channels.')
  const channels = Array.from({ length: channelCount }, () => ({
    id: reader.int16(),
    length: reader.uint32(),
  }))
  if (reader.key() !== '8BIM') throwReaderError('malformed', 'A PSD layer record is damaged.')
  const blendKey = reader.key()
  const opacity = reader.uint8() / 255
  const isClipped = reader.uint8() !== 0
  const isHidden = (reader.uint8() & HIDDEN_FLAG) !== 0
  reader.uint8()
  const extra = reader.block()
  const _mask = extra.block()
  const _blendingRanges = extra.block()
  return {
    ...{ left, top, width: Math.max(0, right - left), height: Math.max(0, bottom - top) },
    ...{ channels, blendKey, opacity, isClipped, isHidden },
    ...readNameAndSection(extra),
  }
}

/** The short name comes first; a full one may stand among the additional blocks. */
function readNameAndSection(reader: PsdReader): { name: string; section: number } {
  const nameLength = reader.uint8()
  let name = new TextDecoder('macintosh').decode(reader.take(nameLength))
  const padding = (NAME_ALIGNMENT - ((nameLength + 1) % NAME_ALIGNMENT)) % NAME_ALIGNMENT
  reader.take(Math.min(padding, reader.left))
  let section = SECTION.layer
  while (reader.left >= 12) {
    const signature = reader.key()
    if (signature !== '8BIM' && signature !== '8B64') break
    const key = reader.key()
    const length = reader.uint32()
    const block = new PsdReader(reader.take(length))
    if (key === 'luni') name = readUnicodeName(block)
    if (key === 'lsct' || key === 'lsdk') section = block.uint32()
    // Blocks are an even number of bytes long, whatever length they tell.
    if (length % 2 === 1 && reader.left > 0) reader.uint8()
  }
  return { name: name.replace(/\0+$/, '').trim(), section }
}

function readUnicodeName(reader: PsdReader): string {
  return new TextDecoder('utf-16be').decode(reader.take(reader.uint32() * 2))
}
