import type { VideoKind } from '@quobrix/agent-core/records'
import type { ItemKeyframes, KeyframeLane, TimelineItem, VectorLane } from '@/document/records'
import type { DrawnLayer } from '../../perception/drawn-layers'
import type { ReviewTimeline } from '../../records'

/** A problem of motion in a timeline; whoever files it gives category and severity. */
export interface MotionFinding {
  code: string
  message: string
  itemId?: string
  frame?: number
  /** The last frame of a range. */
  toFrame?: number
}

export interface MotionCheckOptions {
  /** The frame behind the last one of the video; where its picture ends when absent. */
  endFrame?: number
  /** It plays inside another timeline, to which its first and last frames join. */
  nested?: boolean
  /** Judges dead air, the final hold, empty frames and flashes, too. */
  wholeVideo?: boolean
  kind?: VideoKind
}

/** A property of a layer over its own frames. */
export type LayerLane = KeyframeLane | VectorLane

export type LayerEdge = 'start' | 'end'

/** A timeline as the motion checks look at it. */
export interface MotionTimeline {
  view: ReviewTimeline
  itemById: ReadonlyMap<string, TimelineItem>
  keyframesOf(itemId: string): ItemKeyframes | undefined
  guideTrackIds: ReadonlySet<string>
  /** Layers that hang on a group. The group is judged for them. */
  groupMemberIds: ReadonlySet<string>
  /** What draws by itself: neither guides nor parts of a group. */
  pictures: readonly TimelineItem[]
  /** `start:` or `end:` and the id of a layer that goes over into another there. */
  joined: ReadonlySet<string>
  endFrame: number
  /** What is drawn at a frame, looked up once. */
  layersAt(frame: number): readonly DrawnLayer[]
}
