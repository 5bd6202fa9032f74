import { isRecord } from '@quobrix/agent-core/plain-data'
import { lookUp } from '@/base/known-entries'
import { recordsIn } from '@/document/load/stored-timelines'
import { type Fields, isNumber } from '@/document/values/stored-fields'
import { isLoopExpression, LOTTIE_MEDIA_LAYERS } from '@/storage/intake/lottie-losses'

/** Of all compositions, as often as each is played. */
const MAX_LAYERS = 10_000
/** Of one shape, by all repeaters around it. */
const MAX_COPIES = 1_000
const MAX_STAR_POINTS = 1_000
const MAX_DASHES = 50_000

const PICTURE_LAYER = 2
const NULL_LAYER = 3

/** The player stops for good over slots anywhere else. */
const TAKES_SLOTS: ReadonlySet<unknown> = new Set(['fl', 'st', 'gf', 'gs', 'tr'])

/**
 * The player works on the page's own thread, and a small file can ask it for endless work. Cuts the counts of an
 * animation to what a picture needs, in place; false when it has more layers than can be played.
 */
export function boundLottie(animation: Fields): boolean {
  // Of compositions that share an id, either may be the one that plays.
  const layersById = new Map<unknown, Fields[]>()
  const missingPictures = new Set<unknown>()
  for (const { id, layers, p: file } of recordsIn<Fields>(animation.assets)) {
    if (typeof file === 'string' && !file.startsWith('data:')) missingPictures.add(id)
    const known = layersById.get(id) ?? []
    layersById.set(id, known)
    for (const layer of recordsIn<Fields>(layers)) known.push(layer)
  }
  if (countPlayedLayers(animation.layers, layersById, new Map()) > MAX_LAYERS) return false
  const colors: Fields[] = []
  cleanValues(animation, colors)
  narrowColors(colors)
  const slots = isRecord(animation.slots) ? animation.slots : {}
  for (const layers of [animation.layers, ...layersById.values()]) {
    for (const layer of recordsIn<Fields>(layers)) {
      // The player would show a sign in its place.
      if (layer.ty === PICTURE_LAYER && missingPictures.has(layer.refId)) layer.ty = NULL_LAYER
      boundLayer(layer, slots)
    }
  }
  return true
}

function countPlayedLayers(
  layers: unknown,
  layersById: ReadonlyMap<unknown, readonly Fields[]>,
  counts: Map<unknown, number>,
): number {
  let count = 0
  for (const { refId } of recordsIn<Fields>(layers)) {
    count++
    if (!layersById.has(refId)) continue
    if (!counts.has(refId)) {
      // It stands while they are counted: a composition that plays itself has no end.
      counts.set(refId, Number.POSITIVE_INFINITY)
      counts.set(refId, countPlayedLayers(layersById.get(refId), layersById, counts))
    }
    count += lookUp(counts, refId)
  }
  return count
}

/** Adds the colours of fills and strokes on the way. */
function cleanValues(node: Fields | unknown[], colors: Fields[]): void {
  const fields = node as Fields
  if ((fields.ty === 'fl' || fields.ty === 'st') && isRecord(fields.c)) colors.push(fields.c)
  for (const key in fields) {
    const value = fields[key]
    if (typeof value === 'number') {
      if (!Number.isFinite(value)) fields[key] = 0
    } else if (typeof value === 'string') {
      if (key === 'x' && !isLoopExpression(value)) delete fields[key]
    } else if (value) cleanValues(value as Fields, colors)
  }
}

/** Early exporters wrote colours from 0 to 255 where the player takes 0 to 1. */
function narrowColors(colors: readonly Fields[]): void {
  if (!colors.flatMap(propertyValues).some((value) => value >= 2)) return
  const narrow = (value: unknown): unknown => {
    if (isNumber(value)) return value / 255
    if (Array.isArray(value)) return value.map(narrow)
    if (isRecord(value)) for (const end of ['s', 'e']) if (end in value) value[end] = narrow(value[end])
    return value
  }
  for (const color of colors) color.k = narrow(color.k)
}

function boundLayer(layer: Fields, slots: Fields): void {
  if (LOTTIE_MEDIA_LAYERS.has(layer.ty)) layer.ty = NULL_LAYER
  if (isRecord(layer.ks)) fillSlot(layer.ks, 'a', slots)
  if (isRecord(layer.t)) orderLetters(layer.t)
  boundShapes(layer.shapes, MAX_COPIES, slots)
}

/** The player stops for good over letters that come in random order. */
function orderLetters(text: Fields): void {
  for (const { s: range } of recordsIn<Fields>(text.a)) if (isRecord(range)) range.rn = 0
}

function boundShapes(elements: unknown, mostCopies: number, slots: Fields): void {
  let copies = 1
  let reach: number | undefined
  for (const element of recordsIn<Fields>(elements)) {
    if (element.ty === 'tr') fillSlot(element, 'a', slots)
    if (!TAKES_SLOTS.has(element.ty)) for (const key of Object.keys(element)) fillSlot(element, key, slots)
    if (element.ty === 'sr') limitCount(element.pt, MAX_STAR_POINTS)
    if (element.ty === 'rp') copies *= limitCount(element.c, Math.floor(mostCopies / copies))
    if (Array.isArray(element.d)) {
      reach ??= furthestNumber(elements)
      if (countDashes(element.d, reach, slots) > MAX_DASHES) delete element.d
    }
  }
  const copiesLeft = Math.floor(mostCopies / copies)
  for (const { it } of recordsIn<Fields>(elements)) boundShapes(it, copiesLeft, slots)
}

/** Puts the slot's value in its place. One that moves is left, and the property keeps its own. */
function fillSlot(owner: Fields, key: string, slots: Fields): void {
  const property = owner[key]
  if (!isRecord(property) || typeof property.sid !== 'string') return
  const slot = Object.hasOwn(slots, property.sid) ? slots[property.sid] : undefined
  const value = isRecord(slot) && isRecord(slot.p) ? slot.p.k : undefined
  const { sid, ...own } = property
  owner[key] = isNumber(value) || isPoint(value) ? { a: 0, k: value } : own
}

function isPoint(value: unknown): boolean {
  return Array.isArray(value) && value.length <= 3 && value.every(isNumber)
}

/** The most that it comes to; one that goes too far stands still. */
function limitCount(property: unknown, most: number): number {
  if (!isRecord(property)) return 1
  delete property.x
  const limit = Math.max(1, most)
  const count = propertyValues(property).reduce((furthest, value) => Math.max(furthest, value), 1)
  if (count > limit) Object.assign(property, { a: 0, k: limit })
  return Math.min(count, limit)
}

/** About as many as fit around a shape that reaches so far. */
function countDashes(dashes: unknown, reach: number, slots: Fields): number {
  let period = 0
  for (const dash of recordsIn<Fields>(dashes)) {
    fillSlot(dash, 'v', slots)
    const lengths = propertyValues(dash.v)
    if (lengths.length > 0) period += lengths.reduce((shortest, length) => Math.min(shortest, length))
  }
  return (4 * reach) / Math.max(0, period)
}

/** The numbers of a property, with those of all its keys. */
function propertyValues(property: unknown): number[] {
  const numbersIn = (value: unknown): number[] => {
    if (typeof value === 'number') return [value]
    if (Array.isArray(value)) return value.flatMap(numbersIn)
    return isRecord(value) ? [value.s, value.e].flatMap(numbersIn) : []
  }
  return isRecord(property) ? numbersIn(property.k) : []
}

function furthestNumber(value: unknown): number {
  if (typeof value === 'number') return Math.abs(value)
  let furthest = 0
  if (typeof value === 'object') {
    for (const key in value) furthest = Math.max(furthest, furthestNumber((value as Fields)[key]))
  }
  return furthest
}
