import { ModelWorker } from '../models/model-worker'
import type { ObjectWork } from './follow-object'
import { type CornerBox, maskArea, maskBox } from './mask-grid'
import type { SegmentationAnswer, SegmentationRequest } from './segmentation-messages'
import { takeVisionAnswer, type VisionResult, type VisionWorkOptions } from './work-messages'

export { maskArea, maskBox } from './mask-grid'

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
)
const NEVER = new AbortController().signal

/** Makes that frame the one to pick on. */
export async function segmentFrame(file: File | Blob, sourceSeconds: number): Promise<void> {
  await worker.request({ op: 'frame', file, seconds: sourceSeconds }, NEVER, ({ type }) => type === 'frame')
}

/** What a click there may mean, the best first; empty when nothing stands out. */
export async function segmentCandidates(point: [number, number]): Promise<PickedMask[]> {
  const masks = await requestMasks({ op: 'candidates', point })
  return masks.filter(({ area }) => area > 0)
}

export async function segmentBox(box: CornerBox): Promise<PickedMask> {
  return (await requestMasks({ op: 'box', box }))[0]!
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

function requestMasks(request: SegmentationRequest): Promise<PickedMask[]> {
  return worker.request(request, NEVER, (answer) =>
    answer.type !== 'masks'
      ? undefined
      : answer.masks.map(({ logits, score }, candidate) => ({
          ...{ candidate, logits, score },
          box: maskBox(logits, answer.side),
          area: maskArea(logits),
        })),
  )
}
