import type { ObjectWork } from './follow-object'
import type { CornerBox } from './mask-grid'
import type { VisionWorkAnswer } from './work-messages'

export type SegmentationRequest =
  | { op: 'frame'; file: Blob; seconds: number }
  | { op: 'box'; box: CornerBox }
  | { op: 'candidates'; point: [number, number] }
  | { op: 'propagate'; file: Blob; work: ObjectWork }

export type SegmentationAnswer =
  | VisionWorkAnswer
  | { type: 'frame' }
  | { type: 'masks'; side: number; masks: { logits: Float32Array; score: number }[] }
