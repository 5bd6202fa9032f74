/*
 * Fills the browser's cache with hand-made ONNX networks in place of the segmentation and depth
 * models. `storeTinyModels` first marks both as published, then writes the constants, the four
 * segmentation networks and the depth network under the addresses that the catalogue gives. The
 * networks do plain arithmetic on brightness, so what they answer for a picture can be worked out
 * by hand. The names of inputs and outputs, the shapes and the constants have to agree with each
 * other across the networks.
 */
import { modelFileAddress, PUBLISHED_MODELS, type PublishedModelId, SEGMENTATION_FOLDER } from './catalogue'
import { encodeOnnxModel } from './onnx-format'

/**
 * Picture and grid share this side, so each pixel has its own cell and no network has to resample.
 */
const SIDE = 16
const PICTURE = { name: 'picture', shape: [1, 3, SIDE, SIDE] }
const GRID = [1, 1, SIDE, SIDE]
const gridsOf = (...names: string[]) => names.map((name) => ({ name, shape: GRID }))

/** For tests: models of a few bytes that take the bright parts of a picture for the object, and for near. */
export async function storeTinyModels(): Promise<void> {
  const cache = await caches.open('quobrix-model-files')
  const store = (address: string, body: BodyInit) => cache.put(address, new Response(body))
  publishTinyModels('segmentation', 'depth')
  const zeros = (rows: number) => Array.from({ length: rows }, () => new Array<number>(64).fill(0))
  // The memory encoder passes a 16 × 16 mask through as its tokens: 256 values, which make 4 rows
  // of the 64 that the memory attention takes. Another `SIDE` must keep its square divisible by
  // 64.
  const constants = {
    size: SIDE,
    gridSize: SIDE,
    tokensPerFrame: (SIDE * SIDE) / 64,
    mean: [0, 0, 0],
    deviation: [1, 1, 1],
    pointerTensor: 'pointer',
    temporal: zeros(7),
    slotPositions: zeros(16),
  }
  await store(new URL('constants.json', SEGMENTATION_FOLDER).href, JSON.stringify(constants))
  for (const [name, model] of Object.entries(segmentationParts())) {
    await store(new URL(`onnx/${name}.onnx`, SEGMENTATION_FOLDER).href, model)
  }
  await store(modelFileAddress(PUBLISHED_MODELS.depth, 'onnx/model_fp16.onnx'), brightnessModel())
}

/** As if their digests were known. Nothing is fetched, so that none is compared. */
export function publishTinyModels(...ids: readonly PublishedModelId[]): void {
  // Replaces the file list in the shared catalogue object, and nothing here puts the former one
  // back.
  for (const id of ids) PUBLISHED_MODELS[id].files = { tiny: { bytes: 1, sha256: 'unread' } }
}

/**
 * Averages the three channels and drops their axis: a pixel of 0.9, 0.6 and 0.3 gets the depth
 * 0.6.
 */
function brightnessModel() {
  return encodeOnnxModel({
    inputs: [{ name: 'pixel_values', shape: ['batch_size', 3, 'height', 'width'] }],
    outputs: [{ name: 'predicted_depth', shape: ['batch_size', 'height', 'width'] }],
    weights: [],
    nodes: [
      {
        op: 'ReduceMean',
        inputs: ['pixel_values'],
        output: 'predicted_depth',
        attributes: { axes: [1], keepdims: 0 },
      },
    ],
  })
}

/**
 * Each key becomes a file name under `onnx/`. Masks are (brightness − 0.5) × 40, so 0.75 gives 10
 * and 0.25 gives −10: the sign parts object from background. Points and labels are declared but
 * read by no node, so a click changes nothing. The memory attention multiplies the mean of the
 * memory by 0 before adding it, which leaves the features as they were.
 */
function segmentationParts() {
  const copies = ['promptFeatures', 'fine0', 'fine1']
  return {
    'image-encoder': encodeOnnxModel({
      inputs: [PICTURE],
      outputs: gridsOf('features', ...copies),
      weights: [],
      nodes: [
        { op: 'ReduceMean', inputs: ['picture'], output: 'features', attributes: { axes: [1], keepdims: 1 } },
        ...copies.map((output) => ({ op: 'Identity', inputs: ['features'], output })),
      ],
    }),
    'mask-decoder': encodeOnnxModel({
      inputs: [
        ...gridsOf('features', 'fine0', 'fine1'),
        { name: 'points', shape: [1, 'count', 2] },
        { name: 'labels', shape: [1, 'count'] },
      ],
      outputs: [
        { name: 'masks', shape: GRID },
        { name: 'scores', shape: [1, 1] },
      ],
      weights: [
        { name: 'half', shape: [1], values: [0.5] },
        { name: 'steepness', shape: [1], values: [40] },
        { name: 'name', shape: [1, 1, 256], values: new Array(256).fill(1) },
      ],
      nodes: [
        { op: 'Sub', inputs: ['features', 'half'], output: 'brightness' },
        { op: 'Mul', inputs: ['brightness', 'steepness'], output: 'masks' },
        {
          op: 'ReduceMean',
          inputs: ['features'],
          output: 'scores',
          attributes: { axes: [2, 3], keepdims: 0 },
        },
        { op: 'Mul', inputs: ['name', 'scores'], output: 'pointer' },
      ],
    }),
    'memory-encoder': encodeOnnxModel({
      inputs: gridsOf('features', 'mask'),
      outputs: gridsOf('tokens', 'positions'),
      weights: [],
      nodes: [
        { op: 'Identity', inputs: ['mask'], output: 'tokens' },
        { op: 'Identity', inputs: ['features'], output: 'positions' },
      ],
    }),
    'memory-attention': encodeOnnxModel({
      inputs: [
        ...gridsOf('features'),
        { name: 'memory', shape: ['rows', 64] },
        { name: 'positions', shape: ['rows', 64] },
      ],
      outputs: gridsOf('conditioned'),
      weights: [{ name: 'nothing', shape: [1], values: [0] }],
      nodes: [
        { op: 'ReduceMean', inputs: ['memory'], output: 'summary', attributes: { keepdims: 0 } },
        { op: 'Mul', inputs: ['summary', 'nothing'], output: 'silence' },
        { op: 'Add', inputs: ['features', 'silence'], output: 'conditioned' },
      ],
    }),
  }
}
