/*
 * Runs a segmentation model that is split into several ONNX graphs. A picture is encoded once, and
 * the result serves the later steps: a box or a click is decoded into scored masks, a chosen mask
 * is turned into memory, and that memory finds the object again in another frame. Keeping the
 * memory between frames is the caller's task; the class itself holds only the runtime, the graphs
 * and their constants. Places come in as shares of the picture and are scaled just before
 * decoding.
 */
import type { Tensor } from 'onnxruntime-web/webgpu'
import { firstOf } from '@/base/known-entries'
import { SEGMENTATION_FOLDER } from '../models/catalogue'
import {
  createInferenceModel,
  halfFloatBackend,
  type InferenceModel,
  type InferenceRuntime,
  loadInferenceRuntime,
  outputOf,
} from '../models/inference-runtime'
import { joinProgress, loadModelFile } from '../models/model-files'
import type { ModelLoadReport } from '../models/model-worker'
import { exposeGraphOutputs } from '../models/onnx-format'
import { type ColorSpread, pictureTensor } from '../models/picture-tensor'
import type { CornerBox } from './mask-grid'
import { assembleMemory, type FrameMemory, type MemoryBank } from './memory-bank'

/** `constants.json`, beside the graphs. */
interface SegmentationConstants
  extends ColorSpread,
    Pick<MemoryBank, 'temporal' | 'slotPositions' | 'tokensPerFrame'> {
  /** Sides of the square picture and of the square masks. */
  size: number
  gridSize: number
  /** What the decoder calls the object: a tensor within its graph. */
  pointerTensor: string
}

/**
 * One answer of the decoder. The logits go back in through `remember`, while the pointer is meant
 * for the `pointers` that `follow` receives.
 */
interface Mask {
  logits: Float32Array
  score: number
  pointer: Float32Array
}

/** What the model sees in a picture. */
type EncodedFrame = Record<'features' | 'promptFeatures' | 'fine0' | 'fine1', Tensor>

/**
 * Each name is both the file name under `onnx/` and the key in `graphs`, so renaming one means
 * renaming its file.
 */
const PARTS = ['image-encoder', 'mask-decoder', 'memory-encoder', 'memory-attention'] as const
type Part = (typeof PARTS)[number]

/** What a point means to the decoder. */
const POINT_LABELS = { none: -1, object: 1, corners: [2, 3] }

export class SegmentationModel {
  private constructor(
    private readonly runtime: InferenceRuntime,
    private readonly graphs: Record<Part, InferenceModel>,
    readonly constants: SegmentationConstants,
  ) {}

  static async load(report: (report: ModelLoadReport) => void): Promise<SegmentationModel> {
    // A relative address replaces whatever follows the last slash of its base, so the folder has
    // to end with a slash.
    const addressOf = (name: string) => new URL(name, SEGMENTATION_FOLDER).href
    // The constants must be there before the graphs are made, because the decoder's graph is
    // changed by one of them.
    const [runtime, constants] = await Promise.all([
      loadInferenceRuntime(),
      loadModelFile(
        addressOf('constants.json'),
        async (file): Promise<SegmentationConstants> => JSON.parse(new TextDecoder().decode(file)),
      ),
    ])
    const backend = halfFloatBackend()
    const progressOf = joinProgress((received, total, fromCache) =>
      report({ type: 'model-download', received, total, fromCache }),
    )
    const graphs = await Promise.all(
      PARTS.map(async (part) => {
        const createPart = (file: Uint8Array<ArrayBuffer>) => {
          // A run returns only what a graph declares as output. The pointer is an inner tensor, so
          // it is declared here, or `decode` could not read it.
          const graph = part === 'mask-decoder' ? exposeGraphOutputs(file, [constants.pointerTensor]) : file
          return createInferenceModel(graph, {
            executionProviders: [backend],
            graphOptimizationLevel: 'disabled',
          })
        }
        return [
          part,
          await loadModelFile(addressOf(`onnx/${part}.onnx`), createPart, progressOf(part)),
        ] as const
      }),
    )
    // Sent only once all graphs stand; if one fails, `Promise.all` rejects and nothing is reported
    // as ready.
    report({ type: 'model-ready', backend })
    return new SegmentationModel(
      runtime,
      Object.fromEntries(graphs) as Record<Part, InferenceModel>,
      constants,
    )
  }

  /** RGBA pixels of a square picture. */
  async encode(pixels: Uint8ClampedArray): Promise<EncodedFrame> {
    const { size } = this.constants
    const picture = await pictureTensor(pixels, { width: size, height: size }, this.constants)
    const results = await this.graphs['image-encoder'].run({ picture })
    // The cast checks nothing: the encoder's outputs must bear exactly the names in
    // `EncodedFrame`.
    return results as EncodedFrame
  }

  /**
   * The corners are shares from 0 to 1, and their order must match the labels: 2 belongs to the
   * first corner, 3 to the second.
   */
  async box(frame: EncodedFrame, [x0, y0, x1, y1]: CornerBox): Promise<Mask> {
    const corners = [
      [x0, y0],
      [x1, y1],
    ] as const
    return firstOf(await this.decode(frame, frame.promptFeatures, corners, POINT_LABELS.corners))
  }

  /** What a click there may mean, the best first. */
  candidates(frame: EncodedFrame, point: readonly [number, number]): Promise<Mask[]> {
    return this.decode(frame, frame.promptFeatures, [point], [POINT_LABELS.object])
  }

  /** The object again, by what is known of it. */
  async follow(
    frame: EncodedFrame,
    known: Pick<MemoryBank, 'prompt' | 'recent' | 'pointers'>,
  ): Promise<Mask> {
    const { temporal, slotPositions, tokensPerFrame } = this.constants
    const slots = slotPositions.map((_, slot) => slot)
    const { memory, positions, rows } = assembleMemory({
      ...known,
      temporal,
      slotPositions,
      tokensPerFrame,
      slots,
    })
    // Both tensors have one row per token; the width follows from the length, so 6400 values in
    // 100 rows make 64 columns.
    const results = await this.graphs['memory-attention'].run({
      features: frame.features,
      memory: this.tensor(memory, [rows, memory.length / rows]),
      positions: this.tensor(positions, [rows, positions.length / rows]),
    })
    const conditioned = outputOf(results, 'conditioned')
    // The point at 0, 0 is a filler that its label marks as no click. What to look for lies in the
    // conditioned features, which take the place of `promptFeatures`.
    return firstOf(await this.decode(frame, conditioned, [[0, 0]], [POINT_LABELS.none]))
  }

  async remember(frame: EncodedFrame, logits: Float32Array): Promise<FrameMemory> {
    const { gridSize } = this.constants
    // The logits are copied, so the tensor does not share the caller's buffer. Their count must be
    // `gridSize` squared to fit the shape.
    const mask = this.tensor(new Float32Array(logits), [1, 1, gridSize, gridSize])
    const results = await this.graphs['memory-encoder'].run({ features: frame.features, mask })
    return { tokens: copyOf(results, 'tokens'), positions: copyOf(results, 'positions') }
  }

  private async decode(
    { fine0, fine1 }: EncodedFrame,
    features: Tensor,
    places: readonly (readonly [number, number])[],
    labels: readonly number[],
  ): Promise<Mask[]> {
    const { size, pointerTensor } = this.constants
    // With a size of 512, the share 0.25 becomes 128. The pairs are flattened to x, y, x, y, as
    // the shape of places by 2 expects.
    const points = new Float32Array(places.flat().map((share) => share * size))
    const results = await this.graphs['mask-decoder'].run({
      features,
      fine0,
      fine1,
      points: this.tensor(points, [1, places.length, 2]),
      labels: this.tensor(new Float32Array(labels), [1, labels.length]),
    })
    const scores = copyOf(results, 'scores')
    const masks = copyOf(results, 'masks')
    const pointers = copyOf(results, pointerTensor)
    // The answers for all masks lie end to end. With 3 scores and 768 pointer values each piece
    // has 256, and index 1 takes 256 up to 512; `slice` copies, so each mask owns its numbers.
    const pieceOf = (all: Float32Array, index: number) => {
      const length = all.length / scores.length
      return all.slice(index * length, (index + 1) * length)
    }
    // Pieces are cut by the decoder's index before sorting, which keeps score, logits and pointer
    // together. The best comes first, and `box` and `follow` rely on that when they take the
    // first.
    return Array.from(scores, (score, index) => ({
      score,
      logits: pieceOf(masks, index),
      pointer: pieceOf(pointers, index),
    })).sort((one, other) => other.score - one.score)
  }

  private tensor(values: Float32Array, shape: readonly number[]): Tensor {
    return new this.runtime.Tensor('float32', values, shape)
  }
}

function copyOf(results: Readonly<Record<string, Tensor>>, name: string): Float32Array {
  return new Float32Array(outputOf(results, name).data as Float32Array)
}
