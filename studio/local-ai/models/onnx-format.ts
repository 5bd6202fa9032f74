/*
 * Writes ONNX models from plain descriptions and adds outputs to existing ones, working directly
 * on protobuf bytes. Messages are built from the inside out, because the length of each nested one
 * precedes its content. The numbers given to the field helpers are those of the ONNX schema, so a
 * changed number changes what a reader finds there.
 */
import { type Bytes, joinBytes, readProtobuf, sizedField, textField, varint, wholeField } from './protobuf'

/** A step of a graph. Numbers are whole. */
export interface OnnxNode {
  op: string
  inputs: readonly string[]
  output: string
  /**
   * The kind of value picks the encoding: a number, a list of numbers or a text.
   */
  attributes?: Record<string, number | readonly number[] | string>
}

/**
 * Values are written as 32-bit floats, and their number has to be the product of the shape: [2, 3]
 * takes six.
 */
export interface OnnxWeights {
  name: string
  shape: readonly number[]
  values: readonly number[]
}

/** A side given by a name may have any length. */
export interface OnnxValue {
  name: string
  shape: readonly (number | string)[]
  /** One of `OnnxElement`; floats when left out. */
  element?: number
}

/** What a tensor holds, as the format numbers it. */
export const OnnxElement = { float: 1, int32: 6, int64: 7, bool: 9 }

interface OnnxGraph {
  inputs: readonly OnnxValue[]
  outputs: readonly OnnxValue[]
  nodes: readonly OnnxNode[]
  weights: readonly OnnxWeights[]
}

const FORMAT_VERSION = 8
/**
 * Nodes have to use the operators in the form this set defines.
 */
const OPERATOR_SET = 17
const ATTRIBUTE_TYPES = { whole: 2, text: 3, wholes: 7 }

/** Fields of the model and of its graph. */
const GRAPH_FIELD = 7
const OUTPUT_FIELD = 12

/** The file of a model that is put together here. */
export function encodeOnnxModel({ inputs, outputs, nodes, weights }: OnnxGraph): Bytes {
  // Nodes keep the order they are given in; ONNX wants each one after those whose outputs it
  // reads.
  const graph = joinBytes([
    ...nodes.map((node) => sizedField(1, encodeNode(node))),
    textField(2, 'graph'),
    ...weights.map((tensor) => sizedField(5, encodeWeights(tensor))),
    ...inputs.map((value) => sizedField(11, encodeValue(value))),
    ...outputs.map((value) => sizedField(OUTPUT_FIELD, encodeValue(value))),
  ])
  return joinBytes([
    wholeField(1, FORMAT_VERSION),
    sizedField(GRAPH_FIELD, graph),
    sizedField(8, wholeField(2, OPERATOR_SET)),
  ])
}

/** The model with further tensors of its graph among the results. */
export function exposeGraphOutputs(model: Uint8Array<ArrayBuffer>, names: readonly string[]): Bytes {
  // A new output carries just its name, without type or shape.
  const added = joinBytes(names.map((name) => sizedField(OUTPUT_FIELD, textField(1, name))))
  for (const { number, content, keyEnd, end } of readProtobuf(model, 'an ONNX model')) {
    if (number !== GRAPH_FIELD) continue
    // The length is written anew because it may itself need more bytes: 120 fits in one, 130 takes
    // two. That is why the copy of the old model stops at `keyEnd`, before the old length.
    const size = varint(content.length + added.length)
    return joinBytes([model.subarray(0, keyEnd), size, content, added, model.subarray(end)])
  }
  throw new Error('The ONNX model has no graph.')
}

function encodeNode({ op, inputs, output, attributes = {} }: OnnxNode): Bytes {
  return joinBytes([
    ...inputs.map((name) => textField(1, name)),
    textField(2, output),
    textField(4, op),
    ...Object.entries(attributes).map(([name, value]) => sizedField(5, encodeAttribute(name, value))),
  ])
}

function encodeAttribute(name: string, value: number | readonly number[] | string): Bytes {
  if (typeof value === 'string') {
    return joinBytes([textField(1, name), textField(4, value), wholeField(20, ATTRIBUTE_TYPES.text)])
  }
  if (typeof value === 'number') {
    return joinBytes([textField(1, name), wholeField(3, value), wholeField(20, ATTRIBUTE_TYPES.whole)])
  }
  // An empty list still gets its type, which is the one thing that tells a reader it is a list.
  return joinBytes([
    textField(1, name),
    ...value.map((one) => wholeField(8, one)),
    wholeField(20, ATTRIBUTE_TYPES.wholes),
  ])
}

function encodeWeights({ name, shape, values }: OnnxWeights): Bytes {
  // Four bytes a value in the byte order of the machine; ONNX reads raw data as little-endian.
  const raw = new Uint8Array(new Float32Array(values).buffer)
  return joinBytes([
    ...shape.map((side) => wholeField(1, side)),
    wholeField(2, OnnxElement.float),
    textField(8, name),
    sizedField(9, raw),
  ])
}

function encodeValue({ name, shape, element = OnnxElement.float }: OnnxValue): Bytes {
  // A named side goes to field 2 and a fixed one to field 1, so ['n', 3] gives one of each.
  const sides = shape.map((side) =>
    sizedField(1, typeof side === 'string' ? textField(2, side) : wholeField(1, side)),
  )
  const tensor = joinBytes([wholeField(1, element), sizedField(2, joinBytes(sides))])
  // The tensor description is wrapped twice, first as the tensor case of a type, then as the type
  // of the value.
  return joinBytes([textField(1, name), sizedField(2, sizedField(1, tensor))])
}
