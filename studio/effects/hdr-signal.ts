import { invert4, type Matrix4, multiply4, placePoint4, type Vector3 } from '@/base/matrix4'
import type { HdrSourceColor } from './records'

type Primaries = HdrSourceColor['primaries']
type Chromaticity = readonly [x: number, y: number]

/** The light of white text in an HDR film (BT.2408), in cd/m². */
const REFERENCE_WHITE = 203

const D65: Chromaticity = [0.3127, 0.329]

const CHROMATICITIES: Record<Primaries, readonly [Chromaticity, Chromaticity, Chromaticity]> = {
  bt709: [
    [0.64, 0.33],
    [0.3, 0.6],
    [0.15, 0.06],
  ],
  'display-p3': [
    [0.68, 0.32],
    [0.265, 0.69],
    [0.15, 0.06],
  ],
  bt2020: [
    [0.708, 0.292],
    [0.17, 0.797],
    [0.131, 0.046],
  ],
}

export const LUMA_WEIGHTS: Record<Primaries, Vector3> = {
  bt2020: [0.2627, 0.678, 0.0593],
  'display-p3': [0.22897456, 0.69173852, 0.07928691],
  bt709: [0.2126, 0.7152, 0.0722],
}

/** The brightest light of a source, in multiples of reference white. */
export const HDR_PEAKS: Record<HdrSourceColor['transfer'], number> = {
  pq: 10_000 / REFERENCE_WHITE,
  hlg: 1_000 / REFERENCE_WHITE,
}

/** Null when the source isn't HDR. */
export function hdrSourceColorOf(colorSpace: {
  transfer?: string | null
  primaries?: string | null
}): HdrSourceColor | null {
  const transfer = TRANSFERS[colorSpace.transfer?.toLowerCase() ?? '']
  if (!transfer) return null
  return { transfer, primaries: PRIMARIES[colorSpace.primaries?.toLowerCase() ?? ''] ?? 'bt2020' }
}

const TRANSFERS: Record<string, HdrSourceColor['transfer']> = {
  pq: 'pq',
  smpte2084: 'pq',
  hlg: 'hlg',
  'arib-std-b67': 'hlg',
}

const PRIMARIES: Record<string, Primaries> = {
  smpte432: 'display-p3',
  'display-p3': 'display-p3',
  bt709: 'bt709',
}

/** Linear light from one space to the other: 9 numbers, column by column. */
export function primariesMatrix(from: Primaries, to: Primaries): number[] {
  const matrix = multiply4(invert4(toXyz(to))!, toXyz(from))
  return [0, 1, 2].flatMap((column) => matrix.slice(column * 4, column * 4 + 3))
}

function toXyz(primaries: Primaries): Matrix4 {
  const columns = CHROMATICITIES[primaries].map(xyzOf)
  const [red, green, blue] = placePoint4(invert4(asMatrix4(columns))!, xyzOf(D65))
  const scales = [red, green, blue]
  return asMatrix4(columns.map((column, index) => column.map((value) => value * scales[index]!)))
}

function xyzOf([x, y]: Chromaticity): Vector3 {
  return [x / y, 1, (1 - x - y) / y]
}

function asMatrix4(columns: readonly (readonly number[])[]): Matrix4 {
  return [...columns.flatMap((column) => [...column, 0]), 0, 0, 0, 1]
}

export interface SignalCorrection {
  scale: number
  offset: Vector3
}

/** 10-bit samples as they stand in 16 bits, read as if they filled them. */
const WIDE_SAMPLE_SCALE = (1023 * 64) / 65_535
const NARROW_RATIO = 1020 / 1023

const YUV_MATRICES: Record<string, { red: number; blue: number; has8BitOffsets: boolean }> = {
  bt709: { red: 0.2126, blue: 0.0722, has8BitOffsets: true },
  smpte170m: { red: 0.299, blue: 0.114, has8BitOffsets: true },
  bt470bg: { red: 0.299, blue: 0.114, has8BitOffsets: true },
  'bt2020-ncl': { red: 0.2627, blue: 0.0593, has8BitOffsets: false },
}

/**
 * macOS hands out 10-bit frames without their pixels, and browsers there turn these into RGB with the range slightly
 * off. This takes the error back; null for a matrix that has none.
 */
export function opaqueFrameSignal(yuvMatrix: string): SignalCorrection | null {
  const weights = YUV_MATRICES[yuvMatrix]
  if (!weights) return null
  const { red, blue, has8BitOffsets } = weights
  const ratio = has8BitOffsets ? NARROW_RATIO : 1
  const black = has8BitOffsets ? 16 / 255 : 64 / 1023
  const middle = has8BitOffsets ? 128 / 255 : 512 / 1023
  const range = WIDE_SAMPLE_SCALE * ratio
  const luma = (ratio * ((64 / 1023) * WIDE_SAMPLE_SCALE - black) * 1023) / 876
  const chroma = (ratio * ((512 / 1023) * WIDE_SAMPLE_SCALE - middle) * 1023) / 896
  const redError = luma + 2 * (1 - red) * chroma
  const blueError = luma + 2 * (1 - blue) * chroma
  const greenError = (luma - red * redError - blue * blueError) / (1 - red - blue)
  return { scale: 1 / range, offset: [-redError / range, -greenError / range, -blueError / range] }
}
