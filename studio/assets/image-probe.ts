/*
 * Tells the format and pixel size of a picture from its header, without decoding any pixels. The
 * signature picks the branch, and bytes that match none are tried as AVIF. All branches read
 * through one ByteProbe and answer null for what they refuse. KTX2 gets a closer look than the
 * others: its level index is also held against the length of the file and the size of the picture.
 */
import { mapTuple } from '@/base/map-tuple'
import { probeAvif } from './avif-probe'
import { ByteProbe } from './byte-probe'
import type { ImageKind } from './records'

export interface ImageProbe {
  format: ImageKind
  width: number
  height: number
  /** Of a KTX2 file, as `layers` and `faces`. */
  depth?: number
  layers?: number
  faces?: number
}

export const IMAGE_MEDIA_TYPES: Record<ImageKind, string> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  avif: 'image/avif',
  ktx2: 'image/ktx2',
}

const PNG_SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10]
const KTX2_SIGNATURE = [171, 75, 84, 88, 32, 50, 48, 187, 13, 10, 26, 10]
const KTX2_LEVEL_INDEX = 80
const KTX2_LEVEL_BYTES = 24
/** Basis Universal, as ETC1S and UASTC. */
const BASIS_COLOR_MODELS = [163, 166]

/** Kind and size of a picture out of its header; null for what a model can't hold. */
export function probeImage(bytes: Uint8Array): ImageProbe | null {
  const probe = new ByteProbe(bytes)
  const found = readHeader(probe)
  // Holds for all formats, so the branches can return a size of 0 as they find it.
  return found && found.width > 0 && found.height > 0 ? found : null
}

function readHeader(probe: ByteProbe): ImageProbe | null {
  if (probe.startsWith(PNG_SIGNATURE)) {
    if (probe.ascii(12, 4) !== 'IHDR') return null
    return { format: 'png', width: probe.u32be(16), height: probe.u32be(20) }
  }
  if (probe.startsWith(KTX2_SIGNATURE)) return probeKtx2(probe)
  if (probe.startsWith([255, 216])) return probeJpeg(probe)
  if (probe.ascii(0, 4) === 'RIFF' && probe.ascii(8, 4) === 'WEBP') return probeWebp(probe)
  const size = probeAvif(probe)
  return size && { format: 'avif', ...size }
}

function probeKtx2(probe: ByteProbe): ImageProbe | null {
  // The number at 48 is the start of the data format descriptor; its colour model follows 12 bytes
  // in, after the total size and two words of block header.
  const colorModel = probe.u8(probe.u32le(48) + 12)
  if (probe.u32le(12) !== 0 || !BASIS_COLOR_MODELS.includes(colorModel)) return null
  // KTX2 writes 0 for a height, depth or layer count that doesn't apply. Raising it to 1 below
  // keeps the products in `holdsKtx2Level` from becoming 0.
  const [width, height, depth, layers] = mapTuple([20, 24, 28, 32], (offset) => probe.u32le(offset))
  const image = {
    format: 'ktx2',
    width,
    height: Math.max(1, height),
    depth: Math.max(1, depth),
    layers: Math.max(1, layers),
    faces: probe.u32le(36),
  } as const
  if (image.faces !== 1 && image.faces !== 6) return null
  const levels = probe.u32le(40)
  // A full chain halves the longest side down to 1: 256 × 64 allows log2(256) + 1 = 9 levels.
  const mostLevels = Math.floor(Math.log2(Math.max(1, width, image.height, image.depth))) + 1
  if (levels < 0 || levels > mostLevels) return null
  // A level count of 0 still has one entry in the index, which is checked too.
  for (let level = 0; level < Math.max(1, levels); level++) {
    if (!holdsKtx2Level(probe, image, level)) return null
  }
  return image
}

function holdsKtx2Level(
  probe: ByteProbe,
  { width, height, depth, layers, faces }: Required<ImageProbe>,
  level: number,
): boolean {
  const entry = KTX2_LEVEL_INDEX + level * KTX2_LEVEL_BYTES
  const offset = u64le(probe, entry)
  const length = u64le(probe, entry + 8)
  const plainLength = u64le(probe, entry + 16)
  // The level must lie wholly within the file; a negative number stands for one that could not be
  // read.
  if (offset < 0 || length < 0 || plainLength < 0 || !probe.has(offset, length)) return false
  const side = (size: number) => Math.max(1, Math.floor(size / 2 ** level))
  // Partly filled blocks count whole: a side of 10 takes 3 blocks, and 5 at the next level takes
  // 2.
  const blocks = Math.ceil(side(width) / 4) * Math.ceil(side(height) / 4)
  // No block needs more than 16 bytes, so a file can't announce more unpacked data than its size
  // in texels accounts for.
  return plainLength <= blocks * side(depth) * layers * faces * 16
}

/** −1 as well for what a number can't hold. */
function u64le(probe: ByteProbe, offset: number): number {
  const high = probe.u32le(offset + 4)
  // A high word below 2 ** 21 keeps the sum below 2 ** 53, where whole numbers are still exact.
  return high < 0 || high >= 2 ** 21 ? -1 : high * 2 ** 32 + probe.u32le(offset)
}

function probeJpeg(probe: ByteProbe): ImageProbe | null {
  let at = 2
  while (probe.has(at, 4) && probe.u8(at) === 255) {
    const marker = probe.u8(at + 1)
    if (isJpegFrame(marker)) {
      // Marker, segment length and sample precision take the first 5 bytes; the height comes
      // before the width.
      return { format: 'jpeg', width: probe.u16be(at + 7), height: probe.u16be(at + 5) }
    }
    // 255 may be repeated as filling before a marker, so this moves by one byte. The markers in
    // the next branch stand alone, without a length.
    if (marker === 255) at++
    else if (marker === 216 || marker === 1 || (marker >= 208 && marker <= 215)) at += 2
    else {
      // The length counts its own 2 bytes but not the marker: a length of 16 moves on by 18.
      const length = probe.u16be(at + 2)
      if (length < 2) return null
      at += 2 + length
    }
  }
  return null
}

/** The range also holds tables (196, 204) and an extension (200). */
function isJpegFrame(marker: number): boolean {
  return marker >= 192 && marker <= 207 && marker !== 196 && marker !== 200 && marker !== 204
}

function probeWebp(probe: ByteProbe): ImageProbe | null {
  const chunk = probe.ascii(12, 4)
  // The lower 14 bits are the size; the upper 2 hold a scaling hint and are masked off.
  if (chunk === 'VP8 ' && probe.u24le(23) === 0x2a019d && probe.has(26, 4)) {
    return { format: 'webp', width: probe.u16le(26) & 0x3fff, height: probe.u16le(28) & 0x3fff }
  }
  if (chunk === 'VP8L' && probe.u8(20) === 47 && probe.has(21, 4)) {
    // Two sizes of 14 bits, each stored less one, share this word: a stored 0 means 1 pixel.
    const bits = probe.u32le(21)
    return { format: 'webp', width: (bits & 0x3fff) + 1, height: ((bits >>> 14) & 0x3fff) + 1 }
  }
  if (chunk === 'VP8X' && probe.has(24, 6)) {
    return { format: 'webp', width: probe.u24le(24) + 1, height: probe.u24le(27) + 1 }
  }
  return null
}
