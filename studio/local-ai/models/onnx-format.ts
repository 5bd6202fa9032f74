/** A step of a graph. Numbers are whole. */
export interface OnnxNode {
  op: string
  inputs: readonly string[]
  output: string
  attributes?: Record<string, number | readonly number[] | string>
}

export interface OnnxWeights {
  name: string
  shape: readonly number[]
  values: readonly number[]
}

/** Float tensors; a side given by a name may have any length. */
interface OnnxValue {
  name: string
  shape: readonly (number | string)[]
}

interface OnnxGraph {
  inputs: readonly OnnxValue[]
  outputs: readonly OnnxValue[]
  nodes: readonly OnnxNode[]
  weights: readonly OnnxWeights[]
}

const FORMAT_VERSION = 8
const OPERATOR_SET = 17
const FLOAT = 1
const ATTRIBUTE_TYPES = { whole: 2, text: 3, wholes: 7 }

/** Fields of the model and of its graph. */
const GRAPH_FIELD = 7
const OUTPUT_FIELD = 12

const VARINT = 0
const EIGHT_BYTES = 1
const SIZED = 2
const FOUR_BYTES = 5

type Bytes = Uint8Array<ArrayBuffer>

/** The file of a model that is put together here. */
export function encodeOnnxModel({ inputs, outputs, nodes, weights }: OnnxGraph): Bytes {
  const graph = join([
    ...nodes.map((node) => sized(1, encodeNode(node))),
    text(2, 'graph'),
    ...weights.map((tensor) => sized(5, encodeWeights(tensor))),
    ...inputs.map((value) => sized(11, encodeValue(value))),
    ...outputs.map((value) => sized(OUTPUT_FIELD, encodeValue(value))),
  ])
  return join([whole(1, FORMAT_VERSION), sized(GRAPH_FIELD, graph), sized(8, whole(2, OPERATOR_SET))])
}

/** The model with further tensors of its graph among the results. */
export function exposeGraphOutputs(model: Uint8Array, names: readonly string[]): Bytes {
  const added = join(names.map((name) => sized(OUTPUT_FIELD, text(1, name))))
  let at = 0
  while (at < model.length) {
    const key = readVarint(model, at)
    const field = Math.floor(key.value / 8)
    const type = key.value % 8
    if (type === SIZED) {
      const size = readVarint(model, key.end)
      const end = size.end + size.value
      if (end > model.length) throw new Error('Not an ONNX model.')
      if (field === GRAPH_FIELD) {
        return join([
          model.subarray(0, key.end),
          varint(size.value + added.length),
          model.subarray(size.end, end),
          added,
          model.subarray(end),
        ])
      }
      at = end
    } else if (type === VARINT) at = readVarint(model, key.end).end
    else if (type === EIGHT_BYTES) at = key.end + 8
    else if (type === FOUR_BYTES) at = key.end + 4
    else throw new Error('Not an ONNX model.')
  }
  throw new Error('The ONNX model has no graph.')
}

function encodeNode({ op, inputs, output, attributes = {} }: OnnxNode): Bytes {
  return join([
    ...inputs.map((name) => text(1, name)),
    text(2, output),
    text(4, op),
    ...Object.entries(attributes).map(([name, value]) => sized(5, encodeAttribute(name, value))),
  ])
}

function encodeAttribute(name: string, value: number | readonly number[] | string): Bytes {
  if (typeof value === 'string') {
    return join([text(1, name), text(4, value), whole(20, ATTRIBUTE_TYPES.text)])
  }
  if (typeof value === 'number') {
    return join([text(1, name), whole(3, value), whole(20, ATTRIBUTE_TYPES.whole)])
  }
  return join([text(1, name), ...value.map((one) => whole(8, one)), whole(20, ATTRIBUTE_TYPES.wholes)])
}

function encodeWeights({ name, shape, values }: OnnxWeights): Bytes {
  const raw = new Uint8Array(new Float32Array(values).buffer)
  return join([...shape.map((side) => whole(1, side)), whole(2, FLOAT), text(8, name), sized(9, raw)])
}

function encodeValue({ name, shape }: OnnxValue): Bytes {
  const sides = shape.map((side) => sized(1, typeof side === 'string' ? text(2, side) : whole(1, side)))
  const tensor = join([whole(1, FLOAT), sized(2, join(sides))])
  return join([text(1, name), sized(2, sized(1, tensor))])
}

function whole(field: number, value: number): Bytes {
  return join([varint(field * 8 + VARINT), varint(value)])
}

function text(field: number, value: string): Bytes {
  return sized(field, new TextEncoder().encode(value))
}

function sized(field: number, content: Uint8Array): Bytes {
  return join([varint(field * 8 + SIZED), varint(content.length), content])
}

/** Seven bits a byte, the lowest first. */
function varint(value: number): Bytes {
  const bytes: number[] = []
  let rest = value
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) + 128)
  return new Uint8Array([...bytes, rest])
}

function readVarint(bytes: Uint8Array, start: number): { value: number; end: number } {
  let value = 0
  for (let at = start, unit = 1; at < bytes.length; at++, unit *= 128) {
    value += (bytes[at]! % 128) * unit
    if (bytes[at]! < 128) return { value, end: at + 1 }
  }
  throw new Error('Not an ONNX model.')
}

function join(parts: readonly Uint8Array[]): Bytes {
  const joined = new Uint8Array(parts.reduce((size, { length }) => size + length, 0))
  let at = 0
  for (const part of parts) {
    joined.set(part, at)
    at += part.length
  }
  return joined
}
