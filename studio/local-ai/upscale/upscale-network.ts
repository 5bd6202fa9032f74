import { encodeOnnxModel, type OnnxNode, type OnnxWeights } from '../models/onnx-format'

/** A trained network as it is published: 4 × 4 matrices, column by column, for each neighbour of a pixel. */
export interface UpscaleWeights {
  layers: Record<string, { name?: string; weights?: number[]; bias?: number[] }>
}

/** Layers that look at the neighbours; each takes what the one before answers. */
const LAYERS = ['conv2d_tf', ...[1, 2, 3, 4, 5, 6].map((number) => `conv2d_${number}_tf`)]
/** One for each colour; its four values are the pixels of a doubled pixel. */
const COLORS = ['conv2d_7_tf', 'conv2d_7_tf1', 'conv2d_7_tf2']

/** px around a picture that change its result. */
export const NETWORK_REACH = LAYERS.length

/** Doubles the sides of `picture` into `doubled`; colours are from 0 to 1. */
export function encodeUpscaleNetwork({ layers }: UpscaleWeights): Uint8Array<ArrayBuffer> {
  const nodes: OnnxNode[] = []
  const weights: OnnxWeights[] = [{ name: 'scales', shape: [4], values: [1, 1, 2, 2] }]
  const convolve = (
    name: string,
    input: string,
    kernel: OnnxWeights['values'],
    shape: number[],
    bias: number[],
  ) => {
    weights.push({ name: `${name}.kernel`, shape, values: kernel })
    weights.push({ name: `${name}.bias`, shape: [bias.length], values: bias })
    const reach = (shape[2]! - 1) / 2
    nodes.push({
      op: 'Conv',
      inputs: [input, `${name}.kernel`, `${name}.bias`],
      output: name,
      attributes: { pads: [reach, reach, reach, reach] },
    })
  }
  /** Values above 0, and those below it turned round. */
  const bothSides = (name: string) => {
    nodes.push({ op: 'Neg', inputs: [name], output: `${name}.turned` })
    const joined = [name, `${name}.turned`]
    nodes.push({ op: 'Concat', inputs: joined, output: `${name}.joined`, attributes: { axis: 1 } })
    nodes.push({ op: 'Relu', inputs: [`${name}.joined`], output: `${name}.sides` })
    return `${name}.sides`
  }

  let input = 'picture'
  const sides: string[] = []
  for (const name of LAYERS) {
    const { weights: matrices = [], bias = [] } = layers[name] ?? {}
    const inputs = input === 'picture' ? 3 : 8
    convolve(name, input, kernelOf(matrices, inputs), [4, inputs, 3, 3], bias)
    input = bothSides(name)
    sides.push(input)
  }
  nodes.push({ op: 'Concat', inputs: sides, output: 'all', attributes: { axis: 1 } })
  const colors = COLORS.map((name) => layers[name] ?? {})
  const kernel = colors.flatMap(({ weights: matrices = [] }) => pointKernelOf(matrices))
  const bias = colors.flatMap((color) => color.bias ?? [])
  convolve('details', 'all', kernel, [12, 56, 1, 1], bias)
  nodes.push(
    { op: 'DepthToSpace', inputs: ['details'], output: 'detail', attributes: { blocksize: 2, mode: 'CRD' } },
    {
      op: 'Resize',
      inputs: ['picture', '', 'scales'],
      output: 'soft',
      attributes: { mode: 'linear', coordinate_transformation_mode: 'half_pixel' },
    },
    { op: 'Add', inputs: ['soft', 'detail'], output: 'doubled' },
  )
  return encodeOnnxModel({
    inputs: [{ name: 'picture', shape: [1, 3, 'height', 'width'] }],
    outputs: [{ name: 'doubled', shape: [1, 3, 'doubledHeight', 'doubledWidth'] }],
    nodes,
    weights,
  })
}

/** From neighbours column by column, and matrices of four inputs, to [output][input][row][column]. */
function kernelOf(matrices: readonly number[], inputs: number): number[] {
  const kernel: number[] = []
  for (let output = 0; output < 4; output++) {
    for (let input = 0; input < inputs; input++) {
      for (let row = 0; row < 3; row++) {
        for (let column = 0; column < 3; column++) {
          const matrix = (input >> 2) * 9 + column * 3 + row
          kernel.push(matrices[matrix * 16 + (input % 4) * 4 + output] ?? 0)
        }
      }
    }
  }
  return kernel
}

function pointKernelOf(matrices: readonly number[]): number[] {
  const inputs = matrices.length / 4
  return Array.from({ length: matrices.length }, (_, at) => {
    const input = at % inputs
    return matrices[(input >> 2) * 16 + (input % 4) * 4 + Math.floor(at / inputs)]!
  })
}
