/*
 * Reads the size of an AVIF picture from its nested boxes without decoding the image. The way
 * leads from the top level into `meta`, there to the primary item and its type, and through the
 * list of its properties to the one that holds the size. The helpers pass on absolute offsets into
 * the file. A missing step ends in null, as the probe answers reads beyond the end with −1 or an
 * empty text instead of throwing.
 */
import type { Size } from '@/base/geometry'
import type { ByteProbe } from './byte-probe'

interface Box {
  type: string
  /** Of the content. */
  start: number
  /**
   * Exclusive, and the place where the next box begins.
   */
  end: number
}

/** The size of a still AVIF picture; null for anything else. */
export function probeAvif(probe: ByteProbe): Size | null {
  if (probe.ascii(4, 4) !== 'ftyp' || probe.ascii(8, 4) !== 'avif') return null
  const top = boxes(probe, 0, probe.length)
  const meta = top.find(({ type }) => type === 'meta')
  if (!meta || top.some(({ type }) => type === 'moov')) return null
  // `meta` opens with 4 bytes of version and flags, and its inner boxes follow them.
  const inMeta = boxes(probe, meta.start + 4, meta.end)
  const inner = (type: string) => inMeta.find((box) => box.type === type)
  const primary = primaryItem(probe, inner('pitm'))
  if (primary < 0 || itemType(probe, inner('iinf'), primary) !== 'av01') return null
  const properties = inner('iprp')
  return properties ? itemSize(probe, boxes(probe, properties.start, properties.end), primary) : null
}

function boxes(probe: ByteProbe, start: number, end: number): Box[] {
  const found: Box[] = []
  let at = start
  while (at + 8 <= end) {
    const size = probe.u32be(at)
    // Stops at a size that can't hold the 8-byte header, including the −1 of a failed read, so
    // `at` moves forward in each round. Boxes found before are kept.
    if (size < 8 || at + size > end) break
    found.push({ type: probe.ascii(at + 4, 4), start: at + 8, end: at + size })
    at += size
  }
  return found
}

function primaryItem(probe: ByteProbe, box: Box | undefined): number {
  if (!box) return -1
  // Version 0 stores the id in 2 bytes, later ones in 4.
  return probe.u8(box.start) === 0 ? probe.u16be(box.start + 4) : probe.u32be(box.start + 4)
}

function itemType(probe: ByteProbe, box: Box | undefined, item: number): string {
  if (!box) return ''
  // Skips version and flags, then the count of entries, which takes 2 or 4 bytes.
  const entries = box.start + 4 + (probe.u8(box.start) === 0 ? 2 : 4)
  for (const { type, start } of boxes(probe, entries, box.end)) {
    const version = probe.u8(start)
    if (type !== 'infe' || version < 2) continue
    const id = version === 2 ? probe.u16be(start + 4) : probe.u32be(start + 4)
    // A protection index stands between the id and the type.
    if (id === item) return probe.ascii(start + (version === 2 ? 8 : 10), 4)
  }
  return ''
}

function itemSize(probe: ByteProbe, boxesOfItems: readonly Box[], item: number): Size | null {
  const container = boxesOfItems.find(({ type }) => type === 'ipco')
  if (!container) return null
  const properties = boxes(probe, container.start, container.end)
  for (const box of boxesOfItems) {
    if (box.type !== 'ipma') continue
    for (const number of propertiesOf(probe, box, item)) {
      // Number 1 is the first property. Number 0 looks up index −1, finds undefined and is passed
      // over.
      const property = properties[number - 1]
      if (property?.type === 'ispe') {
        return { width: probe.u32be(property.start + 4), height: probe.u32be(property.start + 8) }
      }
    }
  }
  return null
}

/** The numbers of an item's properties, counted from 1. */
function propertiesOf(probe: ByteProbe, { start, end }: Box, item: number): number[] {
  const isShortId = probe.u8(start) === 0
  const isWide = (probe.u8(start + 3) & 1) === 1
  const entries = probe.u32be(start + 4)
  let at = start + 8
  for (let entry = 0; entry < entries && at < end; entry++) {
    const id = isShortId ? probe.u16be(at) : probe.u32be(at)
    at += isShortId ? 2 : 4
    const count = probe.u8(at)
    at++
    if (id === item) {
      // The top bit is a flag and not part of the number: 0x81 stands for property 1. A count of
      // −1 from a cut-off file gives an empty list.
      return Array.from({ length: Math.max(0, count) }, (_, index) =>
        isWide ? probe.u16be(at + index * 2) & 0x7fff : probe.u8(at + index) & 0x7f,
      )
    }
    at += count * (isWide ? 2 : 1)
  }
  return []
}
