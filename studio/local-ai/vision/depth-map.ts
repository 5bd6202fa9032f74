/*
 * Turns a clip into one byte of depth a pixel for the frames of the work. mapDepth opens the clip,
 * settles the size of the map, gets a model made for that size, then takes the frames one after
 * another through readDepths and the converter from depthBytes into ResultChunks. The converter
 * carries the range of depths from one frame to the next, so frames must reach it in the order of
 * the shot. Models stay in memory between runs; the clip is closed at the end of its run, also
 * after a failure.
 */
import type { Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import type { VisionWork } from '@/document/records'
import { modelFileAddress, PUBLISHED_MODELS } from '../models/catalogue'
import {
  createInferenceModel,
  halfFloatBackend,
  type InferenceModel,
  loadInferenceRuntime,
} from '../models/inference-runtime'
import { loadModelFile } from '../models/model-files'
import type { ModelLoadReport } from '../models/model-worker'
import { type ColorSpread, pictureTensor } from '../models/picture-tensor'
import { frameTimes, openClipFrames } from './clip-frames'
import { ResultChunks, resultManifest } from './result-chunks'
import { frameReport, sendChunk, type VisionTask } from './work-messages'

export type DepthWork = Extract<VisionWork, { op: 'depth' }>

const MODEL_FILE = 'onnx/model_fp16.onnx'
/** Of the longer side; the model looks at patches of 14 pixels. */
const LONGEST_SIDE = 518
const PATCH = 14
const COLORS: ColorSpread = { mean: [0.485, 0.456, 0.406], deviation: [0.229, 0.224, 0.225] }
/** How fast the range of depths follows the shot: a sudden change would be seen as a flicker. */
const RANGE_SHARE = 0.1

/**
 * Holds promises, not finished models, so two requests for the same size at once share one
 * creation. An entry leaves when its creation fails.
 */
const models = new Map<string, Promise<InferenceModel>>()

/** A depth map of every frame, 255 nearest. */
export async function mapDepth(
  file: Blob,
  work: DepthWork,
  task: VisionTask,
  onLoading: (report: ModelLoadReport) => void,
): Promise<void> {
  const clip = await openClipFrames(file)
  try {
    const size = depthMapSize(clip.size)
    const { width, height } = size
    const manifest = resultManifest(work, clip.size, size)
    const model = await depthModelFor(size, onLoading)
    const chunks = new ResultChunks(manifest.frames, width * height, sendChunk(task))
    const report = frameReport(task, manifest.frames)
    // Made anew for each run: the range it remembers belongs to this shot and must not leak into
    // another.
    const toBytes = depthBytes()
    let frame = 0
    for await (const pixels of clip.read(frameTimes(work, 0, manifest.frames), size)) {
      await chunks.add(frame++, toBytes(await readDepths(model, pixels, size)))
      report()
    }
    task.answer({ type: 'result', manifest })
  } finally {
    clip.dispose()
  }
}

/**
 * Each side is rounded to whole patches on its own, so the proportions can change a little:
 * 1920x1080 gives 518 by 291.4, and 20.8 patches become 21, so 518x294. Smaller clips are
 * enlarged, and a very thin one keeps at least one patch.
 */
function depthMapSize({ width, height }: Size): Size {
  const scale = LONGEST_SIDE / Math.max(width, height)
  const inPatches = (side: number) => Math.max(1, Math.round((side * scale) / PATCH)) * PATCH
  return { width: inPatches(width), height: inPatches(height) }
}

/** One model for each size of picture. */
function depthModelFor(size: Size, onLoading: (report: ModelLoadReport) => void): Promise<InferenceModel> {
  const key = `${size.width}x${size.height}`
  const known = models.get(key)
  if (known) return known
  const creating = createModel(size, onLoading)
  models.set(key, creating)
  // A failed creation is forgotten, so the next request tries again; the caller still gets the
  // failure from the promise returned below.
  creating.catch(() => models.delete(key))
  return creating
}

async function createModel(
  { width, height }: Size,
  onLoading: (report: ModelLoadReport) => void,
): Promise<InferenceModel> {
  await loadInferenceRuntime()
  const backend = halfFloatBackend()
  const model = await loadModelFile(
    modelFileAddress(PUBLISHED_MODELS.depth, MODEL_FILE),
    (file) =>
      createInferenceModel(file, {
        executionProviders: [backend],
        graphOptimizationLevel: 'all',
        freeDimensionOverrides: { batch_size: 1, height, width },
      }),
    (received, total, fromCache) => onLoading({ type: 'model-download', received, total, fromCache }),
  )
  onLoading({ type: 'model-ready', backend })
  return model
}

async function readDepths(
  model: InferenceModel,
  pixels: Uint8ClampedArray,
  size: Size,
): Promise<Float32Array> {
  const picture = await pictureTensor(pixels, size, COLORS)
  const results = await model.run({ [firstOf(model.inputNames)]: picture })
  return results[firstOf(model.outputNames)]!.data as Float32Array
}

/** The model tells what is nearer, not by how much: its values are spread over the range of the shot. */
function depthBytes(): (depths: Float32Array) => Uint8Array {
  let range: { far: number; near: number } | null = null
  return (depths) => {
    let [far, near] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (const depth of depths) {
      if (depth < far) far = depth
      if (depth > near) near = depth
    }
    const { far: low, near: high } = range ?? { far, near }
    // The first frame sets the range outright. After that each end moves a tenth of the way: from
    // 0 to 10, a frame of 2 to 20 gives 0.2 to 11, and its depths above 11 are held at 255.
    range = { far: low + (far - low) * RANGE_SHARE, near: high + (near - high) * RANGE_SHARE }
    // The lower limit keeps a first frame of one single depth from dividing by zero; it comes out
    // as 0 everywhere.
    const scale = 255 / Math.max(1e-6, range.near - range.far)
    const first = range.far
    return Uint8Array.from(depths, (depth) => Math.max(0, Math.min(255, Math.round((depth - first) * scale))))
  }
}
