import { D50, d50OfLab, d50ToSrgb } from '@/base/color'
import { mapTuple } from '@/base/map-tuple'

/** Writes the sRGB colour of four inks, each from 0 to 255. */
export type InkConverter = (inks: ArrayLike<number>, target: Uint8Array, at: number) => void

/** What an ICC profile knows of some colours; all others lie between them. */
interface ColorTable {
  inputs: number
  outputs: number
  /** Along each side. */
  nodes: readonly number[]
  /** How far the next node along each side lies. */
  steps: readonly number[]
  /** Where each of the 256 values of an input lies, from 0 to 1; one input after the other. */
  curves: Float32Array
  /** The outputs of each node, from 0 to 1. */
  values: Float32Array
}

type Curve = (value: number) => number

const INKS = 4
const TAG_LIST = 128
/** How many bytes each value has. */
const VALUE_BYTES = { mft2: 2, mft1: 1 }
/** Of the formulas that a curve may have. */
const FORMULA_LENGTHS = [1, 3, 4, 5, 7]
const DARKEST_LAB = [0, 128, 128]

/** Undefined for a damaged profile, and for one that has no table of the common kind. */
export function readInkProfile(profile: Uint8Array): InkConverter | undefined {
  try {
    const view = new DataView(profile.buffer, profile.byteOffset, profile.length)
    const toLab = readTable(view, 'A2B1') ?? readTable(view, 'A2B0')
    if (toLab?.inputs !== INKS || toLab.outputs !== 3 || textAt(view, 20) !== 'Lab ') return undefined
    return makeConverter(toLab, readTable(view, 'B2A0'))
  } catch (error) {
    if (error instanceof RangeError) return undefined // it ends early
    throw error
  }
}

/** As prints are shown on screens, where the darkest that they can be is black. */
function makeConverter(toLab: ColorTable, fromLab: ColorTable | undefined): InkConverter {
  const darkest = new Float32Array(INKS).fill(1)
  if (fromLab?.inputs === 3 && fromLab.outputs === INKS) lookUp(fromLab, DARKEST_LAB, darkest)
  const lab = new Float32Array(3)
  lookUp(
    toLab,
    darkest.map((ink) => Math.round(ink * 255)),
    lab,
  )
  const black = d50OfLab([lab[0]! * 100, 0, 0])[1]
  const values = new Float32Array(toLab.values.length)
  for (let at = 0; at < values.length; at += 3) {
    const [l = 0, a = 0, b = 0] = toLab.values.subarray(at, at + 3)
    const light = d50OfLab([l * 100, a * 255 - 128, b * 255 - 128])
    const scaled = mapTuple(light, (value, axis) => (value - black * D50[axis]!) / (1 - black))
    values.set(d50ToSrgb(scaled), at)
  }
  const toSrgb = { ...toLab, values }
  const color = new Float32Array(3)
  return (inks, target, at) => {
    lookUp(toSrgb, inks, color)
    for (let index = 0; index < 3; index++) {
      target[at + index] = Math.round(Math.min(1, Math.max(0, color[index]!)) * 255)
    }
  }
}

function readTable(profile: DataView, name: string): ColorTable | undefined {
  const start = findTag(profile, name)
  if (!start) return undefined
  const type = textAt(profile, start)
  if (type === 'mAB ' || type === 'mBA ') return readTableOfVersion4(profile, start, type)
  const bytes = VALUE_BYTES[type as keyof typeof VALUE_BYTES]
  if (!bytes) return undefined
  const inputs = profile.getUint8(start + 8)
  const outputs = profile.getUint8(start + 9)
  const nodes = new Array<number>(inputs).fill(profile.getUint8(start + 10))
  if (!isUsable(nodes)) return undefined
  const isWide = bytes === 2
  const curveLength = isWide ? profile.getUint16(start + 48) : 256
  const outputLength = isWide ? profile.getUint16(start + 50) : 256
  const inputsAt = start + (isWide ? 52 : 48)
  const valuesAt = inputsAt + inputs * curveLength * bytes
  const outputsAt = valuesAt + countOf(nodes) * outputs * bytes
  const curves = (count: number, length: number, at: number) =>
    Array.from({ length: count }, (_, index) =>
      curveThrough(readValues(profile, at + index * length * bytes, length, bytes)),
    )
  // Wide values of Lab end at 0xff00.
  const scale = isWide && outputs === 3 ? 65_535 / 65_280 : 1
  return makeTable(
    nodes,
    curves(inputs, curveLength, inputsAt),
    readValues(profile, valuesAt, countOf(nodes) * outputs, bytes),
    curves(outputs, outputLength, outputsAt).map((curve) => (value) => scale * curve(value)),
  )
}

/** Undefined for one with a matrix, which tables of inks have no use for. */
function readTableOfVersion4(
  profile: DataView,
  start: number,
  type: 'mAB ' | 'mBA ',
): ColorTable | undefined {
  const inputs = profile.getUint8(start + 8)
  const outputs = profile.getUint8(start + 9)
  const [labCurves, matrix, , grid, deviceCurves] = [12, 16, 20, 24, 28].map((at) =>
    profile.getUint32(start + at),
  )
  if (matrix || !grid || !labCurves || !deviceCurves) return undefined
  const nodes = Array.from({ length: inputs }, (_, index) => profile.getUint8(start + grid + index))
  if (!isUsable(nodes)) return undefined
  const [before, after] = type === 'mAB ' ? [deviceCurves, labCurves] : [labCurves, deviceCurves]
  const bytes = profile.getUint8(start + grid + 16)
  return makeTable(
    nodes,
    readCurves(profile, start + before, inputs),
    readValues(profile, start + grid + 20, countOf(nodes) * outputs, bytes),
    readCurves(profile, start + after, outputs),
  )
}

function isUsable(nodes: readonly number[]): boolean {
  return nodes.length > 0 && nodes.length <= INKS && nodes.every((count) => count > 1)
}

function countOf(nodes: readonly number[]): number {
  return nodes.reduce((count, side) => count * side, 1)
}

function makeTable(
  nodes: readonly number[],
  before: readonly Curve[],
  values: Float32Array,
  after: readonly Curve[],
): ColorTable {
  return {
    inputs: nodes.length,
    outputs: after.length,
    nodes,
    steps: nodes.map((_, index) => countOf(nodes.slice(index + 1))),
    curves: new Float32Array(nodes.length * 256).map((_, index) =>
      Math.min(1, Math.max(0, before[index >> 8]!((index & 255) / 255))),
    ),
    values: values.map((value, index) => after[index % after.length]!(value)),
  }
}

function readValues(profile: DataView, at: number, count: number, bytes: number): Float32Array {
  if (at + count * bytes > profile.byteLength) throw new RangeError('The profile ends early.')
  return new Float32Array(count).map((_, index) =>
    bytes === 2 ? profile.getUint16(at + index * 2) / 65_535 : profile.getUint8(at + index) / 255,
  )
}

/** Each begins at a multiple of four bytes. */
function readCurves(profile: DataView, start: number, count: number): Curve[] {
  let at = start
  return Array.from({ length: count }, () => {
    const isFormula = textAt(profile, at) === 'para'
    const kind = isFormula ? profile.getUint16(at + 8) : profile.getUint32(at + 8)
    const place = at + 12
    if (!isFormula) {
      at = place + Math.ceil(kind / 2) * 4
      if (kind === 0) return (value) => value
      if (kind === 1) return powerCurve([profile.getUint16(place) / 256])
      return curveThrough(readValues(profile, place, kind, 2))
    }
    const length = FORMULA_LENGTHS[kind]
    if (!length) throw new RangeError('The profile has a curve that nobody knows.')
    at = place + length * 4
    return powerCurve(Array.from({ length }, (_, index) => profile.getInt32(place + index * 4) / 65_536))
  })
}

/** `(a x + b) ^ g + e` from `d` on, and `c x + f` below; without a `d` it begins where the power does. */
function powerCurve([g = 1, a = 1, b = 0, c = 0, d, e = 0, f = 0]: readonly number[]): Curve {
  if (d === undefined) return (value) => Math.max(0, a * value + b) ** g + c
  return (value) => (value >= d ? Math.max(0, a * value + b) ** g + e : c * value + f)
}

function findTag(profile: DataView, name: string): number | undefined {
  const count = profile.getUint32(TAG_LIST)
  for (let at = TAG_LIST + 4, tag = 0; tag < count; tag++, at += 12) {
    if (textAt(profile, at) === name) return profile.getUint32(at + 4)
  }
  return undefined
}

/** On the way from the node below to the one above, the inputs that are farthest along go first. */
function lookUp(
  { inputs, outputs, nodes, steps, curves, values }: ColorTable,
  input: ArrayLike<number>,
  target: Float32Array,
): void {
  let node = 0
  for (let index = 0; index < inputs; index++) {
    const stride = steps[index]!
    const last = nodes[index]! - 1
    const place = curves[index * 256 + input[index]!]! * last
    const below = Math.min(Math.floor(place), last - 1)
    node += below * stride
    let at = index
    for (; at > 0 && parts[at - 1]! < place - below; at--) {
      parts[at] = parts[at - 1]!
      strides[at] = strides[at - 1]!
    }
    parts[at] = place - below
    strides[at] = stride
  }
  target.fill(0)
  for (let step = 0, before = 1; step <= inputs; step++) {
    const part = step < inputs ? parts[step]! : 0
    for (let output = 0; output < outputs; output++) {
      target[output]! += (before - part) * values[node * outputs + output]!
    }
    before = part
    if (step < inputs) node += strides[step]!
  }
}

/** Of the look-up at hand, which must not make anything for each pixel. */
const parts = new Float64Array(INKS)
const strides = new Float64Array(INKS)

function curveThrough(values: Float32Array): Curve {
  return (value) => {
    const at = value * (values.length - 1)
    const below = Math.floor(at)
    const low = values[below]!
    const high = values[Math.min(below + 1, values.length - 1)]!
    return low + (high - low) * (at - below)
  }
}

function textAt(view: DataView, at: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((offset) => view.getUint8(at + offset)))
}
