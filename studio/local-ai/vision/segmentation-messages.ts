import type { ObjectWork } from './follow-object'
import type { CornerBox } from './mask-grid'
import type { VisionWorkAnswer } from './work-messages'

/** A moment of a film to pick on. */
export interface PickedFrame {
  file: Blob
  /** Tells files apart, which lose their identity on the way to a worker. */
  fileNumber: number
  seconds: number
}

export type SegmentationRequest =
  | { op: 'frame'; frame: PickedFrame }
  | { op: 'box'; frame: PickedFrame; box: CornerBox }
  | { op: 'candidates'; frame: PickedFrame; point: [number, number] }
  | { op: 'propagate'; file: Blob; work: ObjectWork }

export type SegmentationAnswer =
  | VisionWorkAnswer
  | { type: 'frame' }
  | { type: 'masks'; side: number; masks: { logits: Float32Array; score: number }[] }
