import { LruCache } from '@/base/lru-cache'
import { mapTuple } from '@/base/map-tuple'
import type { EffectEntry } from '@/document/records'
import { chromaKey, linearColorKey, lumaKey, spillSuppressor } from '@/effects/keying/color-keys'
import type { RenderContext } from '../records'
import { bakeEffects } from './film-effects'

/** The colours that are tabled: the last step ends at 255. */
const STEP = 5
const SIDE = 255 / STEP + 1
/** To the next step of red, green and blue. */
const [RED, GREEN, BLUE] = [1, SIDE, SIDE * SIDE]
const DIAGONAL = RED + GREEN + BLUE
/** Of a code in a table: the shares of four colours add up to `STEP`, and then to 1/256 of a code. */
const UNIT = 256 / STEP
const OPAQUE = 255 * 256
/** Codes by which a colour may lie off the middle of its neighbours, and how many of a thousand may lie further. */
const MOST_BEND = 16
const BENT = 1
/** Each takes 1 MB. */
const MAX_TABLES = 8
const KEYS = [chromaKey, linearColorKey, lumaKey, spillSuppressor].map(({ id }) => id)

/** Bits of how far a channel lies beyond the tabled colour below it. */
const REST_BITS = 3
const ALL_RESTS = (1 << (3 * REST_BITS)) - 1

/** For each code of red, green and blue its part of the place of the tabled colour below, and its rest in the lowest bits. */
const [REDS, GREENS, BLUES] = mapTuple([RED, GREEN, BLUE], (step, channel) =>
  Int32Array.from({ length: 256 }, (_, code) => {
    const below = Math.min(SIDE - 2, Math.floor(code / STEP))
    return ((below * step) << (3 * REST_BITS)) | ((code - below * STEP) << (channel * REST_BITS))
  }),
)

/**
 * For all rests: a colour lies between the tabled one below, that one a step on in the channel with the largest rest, then
 * also in the next, and in all three. The shares take a byte each.
 */
const WAYS = {
  second: new Int32Array(ALL_RESTS + 1),
  third: new Int32Array(ALL_RESTS + 1),
  shares: new Int32Array(ALL_RESTS + 1),
}
for (let rests = 0; rests <= ALL_RESTS; rests++) {
  const channels = [RED, GREEN, BLUE].map((step, channel) => ({
    step,
    rest: (rests >> (channel * REST_BITS)) & ((1 << REST_BITS) - 1),
  }))
  const [most, middle, least] = channels.sort((one, other) => other.rest - one.rest) as [Rest, Rest, Rest]
  WAYS.second[rests] = most.step
  WAYS.third[rests] = most.step + middle.step
  WAYS.shares[rests] =
    (STEP - most.rest) |
    ((most.rest - middle.rest) << 8) |
    ((middle.rest - least.rest) << 16) |
    (least.rest << 24)
}

interface Rest {
  step: number
  rest: number
}

/** Two premultiplied channels in each number, so that they are mixed at once. */
interface ColorTable {
  redAndBlue: Int32Array
  greenAndAlpha: Int32Array
}

const tables = new LruCache<string, ColorTable | null>({ maxEntries: MAX_TABLES })

/** Changes words of straight colour in their place. */
export type Recolouring = (words: Uint32Array) => void

/** Colour corrections and keys as one table; null when there are other effects, or edges that it would blur. */
export async function recolouringOf(
  effects: readonly EffectEntry[],
  rctx: RenderContext,
): Promise<Recolouring | null> {
  const table = await bakeEffects(effects, KEYS, tables, rctx, bakeColorTable)
  return table && ((words) => recolour(words, table))
}

let tabled: ImageData | undefined

function tabledColors(): ImageData {
  const pixels = new ImageData(SIDE * SIDE, SIDE)
  for (let at = 0; at < SIDE ** 3; at++) {
    const steps = [at % SIDE, Math.floor(at / GREEN) % SIDE, Math.floor(at / BLUE)]
    pixels.data.set([...steps.map((step) => step * STEP), 255], at * 4)
  }
  return pixels
}

function bakeColorTable(grade: (pixels: ImageData) => ImageData | null): ColorTable | null {
  tabled ??= tabledColors()
  const colors = grade(tabled)?.data
  if (!colors || isBent(colors)) return null
  const size = SIDE ** 3
  const table = { redAndBlue: new Int32Array(size), greenAndAlpha: new Int32Array(size) }
  for (let at = 0; at < size; at++) {
    const alpha = colors[at * 4 + 3]!
    const unit = (alpha * UNIT) / 255
    table.redAndBlue[at] = (colors[at * 4]! * unit + 0.5) | ((colors[at * 4 + 2]! * unit + 0.5) << 16)
    table.greenAndAlpha[at] = (colors[at * 4 + 1]! * unit + 0.5) | ((alpha * UNIT + 0.5) << 16)
  }
  return table
}

/** Keys may have hard edges: those are softened by less than a step. */
function isBent(colors: Uint8ClampedArray): boolean {
  let bent = 0
  for (let blue = 1; blue < SIDE - 1; blue++) {
    for (let green = 1; green < SIDE - 1; green++) {
      const row = green * GREEN + blue * BLUE
      for (let at = row + 1; at < row + SIDE - 1; at++) {
        if (bendsAt(colors, at, RED) || bendsAt(colors, at, GREEN) || bendsAt(colors, at, BLUE)) bent++
      }
    }
  }
  return bent * 1000 > SIDE ** 3 * BENT
}

function bendsAt(colors: Uint8ClampedArray, place: number, step: number): boolean {
  const at = place * 4
  const before = at - step * 4
  const after = at + step * 4
  if (colors[before + 3]! + colors[at + 3]! + colors[after + 3]! < 3 * 255) return false
  for (let channel = 0; channel < 3; channel++) {
    const twice = 2 * colors[at + channel]! - colors[before + channel]! - colors[after + channel]!
    if (Math.abs(twice) > 2 * MOST_BEND) return true
  }
  return false
}

/** Between the four tabled colours around each one. */
function recolour(words: Uint32Array, { redAndBlue, greenAndAlpha }: ColorTable): void {
  const { second: seconds, third: thirds, shares } = WAYS
  for (let at = 0; at < words.length; at++) {
    const word = words[at]!
    const cover = word >>> 24
    if (cover === 0) continue
    const place = REDS[word & 255]! + GREENS[(word >> 8) & 255]! + BLUES[(word >> 16) & 255]!
    const rests = place & ALL_RESTS
    const first = place >> (3 * REST_BITS)
    const second = first + seconds[rests]!
    const third = first + thirds[rests]!
    const fourth = first + DIAGONAL
    const share = shares[rests]!
    const cool =
      Math.imul(share & 255, greenAndAlpha[first]!) +
      Math.imul((share >> 8) & 255, greenAndAlpha[second]!) +
      Math.imul((share >> 16) & 255, greenAndAlpha[third]!) +
      Math.imul(share >> 24, greenAndAlpha[fourth]!)
    const alpha = cool >>> 16
    if (alpha === 0) {
      words[at] = 0
      continue
    }
    const warm =
      Math.imul(share & 255, redAndBlue[first]!) +
      Math.imul((share >> 8) & 255, redAndBlue[second]!) +
      Math.imul((share >> 16) & 255, redAndBlue[third]!) +
      Math.imul(share >> 24, redAndBlue[fourth]!)
    const scale = 255 / alpha
    words[at] =
      (((cover * alpha) / OPAQUE + 0.5) << 24) |
      (Math.min(255, (warm >>> 16) * scale + 0.5) << 16) |
      (Math.min(255, (cool & 0xffff) * scale + 0.5) << 8) |
      Math.min(255, (warm & 0xffff) * scale + 0.5)
  }
}
