import { D50, d50OfLab, d50ToSrgb, type RgbUnit } from '@/base/color'

/** Writes the sRGB colour of four inks, each from 0 to 255. */
export type InkConverter = (inks: ArrayLike<number>, target: Uint8Array, at: number) => void

/** What an ICC profile knows of some colours; all others lie between them. */
interface ColorTable {
  inputs: number
  outputs: number
  /** Along each side. */
  nodes: number
  /** Where each of the 256 values of an input lies, from 0 to 1; one input after the other. */
  curves: Float32Array
  /** The outputs of each node, from 0 to 1. */
  values: Float32Array
}

const INKS = 4
const TAG_LIST = 128
/** How many bytes each value has. */
const VALUE_BYTES = { mft2: 2, mft1: 1 }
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
    const [l, a, b] = toLab.values.subarray(at, at + 3)
    const light = d50OfLab([l! * 100, a! * 255 - 128, b! * 255 - 128])
    const scaled = light.map((value, axis) => (value - black * D50[axis]!) / (1 - black)) as RgbUnit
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
  const bytes = start && VALUE_BYTES[textAt(profile, start) as keyof typeof VALUE_BYTES]
  if (!bytes) return undefined
  const inputs = profile.getUint8(start + 8)
  const outputs = profile.getUint8(start + 9)
  const nodes = profile.getUint8(start + 10)
  if (inputs > INKS || nodes < 2) return undefined
  const isWide = bytes === 2
  const curveLength = isWide ? profile.getUint16(start + 48) : 256
  const outputLength = isWide ? profile.getUint16(start + 50) : 256
  let at = start + (isWide ? 52 : 48)
  const read = (count: number) => {
    if (at + count * bytes > profile.byteLength) throw new RangeError('The profile ends early.')
    const values = new Float32Array(count)
    for (let index = 0; index < count; index++, at += bytes) {
      values[index] = isWide ? profile.getUint16(at) / 65_535 : profile.getUint8(at) / 255
    }
    return values
  }
  const inputCurves = read(inputs * curveLength)
  const values = read(nodes ** inputs * outputs)
  const outputCurves = read(outputs * outputLength)
  // Wide values of Lab end at 0xff00.
  const scale = isWide && outputs === 3 ? 65_535 / 65_280 : 1
  return {
    ...{ inputs, outputs, nodes },
    curves: new Float32Array(inputs * 256).map((_, index) =>
      onCurve(inputCurves, index >> 8, curveLength, (index & 255) / 255),
    ),
    values: values.map((value, index) => scale * onCurve(outputCurves, index % outputs, outputLength, value)),
  }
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
  { inputs, outputs, nodes, curves, values }: ColorTable,
  input: ArrayLike<number>,
  target: Float32Array,
): void {
  let node = 0
  for (let index = 0, stride = nodes ** (inputs - 1); index < inputs; index++, stride /= nodes) {
    const place = curves[index * 256 + input[index]!]! * (nodes - 1)
    const below = Math.min(Math.floor(place), nodes - 2)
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

function onCurve(curves: Float32Array, index: number, length: number, place: number): number {
  const at = place * (length - 1)
  const below = Math.floor(at)
  const low = curves[index * length + below]!
  const high = curves[index * length + Math.min(below + 1, length - 1)]!
  return low + (high - low) * (at - below)
}

function textAt(view: DataView, at: number): string {
  return String.fromCharCode(...[0, 1, 2, 3].map((offset) => view.getUint8(at + offset)))
}
