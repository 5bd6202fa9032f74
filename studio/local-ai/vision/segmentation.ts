import { ModelWorker } from '../models/model-worker'
import type { ObjectWork } from './follow-object'
import { type CornerBox, maskArea, maskBox } from './mask-grid'
import type { PickedFrame, SegmentationAnswer, SegmentationRequest } from './segmentation-messages'
import { takeVisionAnswer, type VisionResult, type VisionWorkOptions } from './work-messages'

/** An object that can be cut out. */
interface PickedMask {
  /** Its place in the model's order, by which a matte names it. */
  candidate: number
  score: number
  /** A square grid; above 0 is inside. */
  logits: Float32Array
  box: CornerBox
  /** Share of the picture. */
  area: number
}

const worker = new ModelWorker<SegmentationRequest, SegmentationAnswer>(
  {
    id: 'segmentation:sam2.1-tiny-512-fp16',
    feature: 'matte',
    featureLabel: 'Object matte',
    modelKey: 'sam2.1-tiny-512-fp16',
    modelLabel: 'SAM 2.1',
  },
  () => new Worker(new URL('./segmentation.worker.ts', import.meta.url), { type: 'module' }),
  'segmentation',
)
const NEVER = new AbortController().signal

const fileNumbers = new WeakMap<Blob, number>()
let fileCount = 0

/** Looks at a frame ahead of the first pick on it. */
export async function segmentFrame(file: Blob, sourceSeconds: number): Promise<void> {
  const frame = pickedFrame(file, sourceSeconds)
  await worker.request({ op: 'frame', frame }, NEVER, ({ type }) => type === 'frame')
}

/** What a click there may mean, the best first; empty when nothing stands out. */
export async function segmentCandidates(
  file: Blob,
  sourceSeconds: number,
  point: [number, number],
): Promise<PickedMask[]> {
  const masks = await requestMasks({ op: 'candidates', frame: pickedFrame(file, sourceSeconds), point })
  return masks.filter(({ area }) => area > 0)
}

export async function segmentBox(file: Blob, sourceSeconds: number, box: CornerBox): Promise<PickedMask> {
  return (await requestMasks({ op: 'box', frame: pickedFrame(file, sourceSeconds), box }))[0]!
}

/** The matte of a picked object through its clip. */
export function runObjectMatte(
  file: Blob,
  work: ObjectWork,
  options: VisionWorkOptions,
): Promise<VisionResult> {
  return worker.request({ op: 'propagate', file, work }, options.signal, (answer) =>
    answer.type === 'frame' || answer.type === 'masks' ? undefined : takeVisionAnswer(answer, options),
  )
}

function pickedFrame(file: Blob, seconds: number): PickedFrame {
  const fileNumber = fileNumbers.get(file) ?? ++fileCount
  fileNumbers.set(file, fileNumber)
  return { file, fileNumber, seconds }
}

function requestMasks(request: SegmentationRequest): Promise<PickedMask[]> {
  return worker.request(request, NEVER, (answer) =>
    answer.type !== 'masks'
      ? undefined
      : answer.masks.map(({ logits, score }, candidate) => ({
          candidate,
          logits,
          score,
          box: maskBox(logits, answer.side),
          area: maskArea(logits),
        })),
  )
}
