import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { JoinObstacle } from '@/document/core/clip-pieces'
import type { KeyframeRef, NewKeyframe } from '@/document/core/keyframes-store'
import type {
  DiscreteValue,
  EasingConfig,
  ItemType,
  Keyframe,
  KeySource,
  TimelineItem,
  Transition,
  VectorKeyframe,
  VectorProperty,
  VectorValue,
} from '@/document/records'

export type Edge = 'start' | 'end'

/** Frames of the timeline, `end` exclusive. */
export interface FrameRange {
  start: number
  end: number
}

export interface ItemMove {
  id: string
  from: number
  trackId?: string
}

/** Ids of the items that were cut, trimmed or moved, and of those that are gone. */
export interface EditResult {
  affectedIds: string[]
  removedIds: string[]
}

export interface RangeEdit extends EditResult {
  splits: SplitRecord[]
}

/** The left piece keeps the id of the clip. */
export interface SplitResult {
  leftItem: TimelineItem
  rightItem: TimelineItem
}

export interface SplitRecord {
  originalId: string
  originalLinkedGroupId?: string
  result: SplitResult
}

/** Why a command left everything as it was. The page has a notice for each, and the agent's tools a sentence. */
export type RefusalReason =
  | 'captions'
  | 'in-transition'
  | 'linked'
  | 'locked'
  | 'loop'
  | 'no-cut'
  | 'no-footage'
  | 'no-gap'
  | 'no-group'
  | 'no-layers'
  | 'no-picture'
  | 'no-room'
  | 'no-shader'
  | 'not-linked'
  | 'outside'
  | JoinObstacle

export interface Refusal<Reason extends string = RefusalReason> {
  ok: false
  reason: Reason
  /** The name of the locked one. */
  track?: string
  /** What exactly is missing, in English, for the log and for an agent. */
  detail?: string
}

/** What a command answers: its result, or why there is none. */
export type Outcome<Result extends object = object, Reason extends string = RefusalReason> =
  ({ ok: true } & Result) | (Refusal<Reason> & { [Field in keyof Result]?: undefined })

/** Frames of keys count from the start of their item. */
export type KeyEntry = NewKeyframe
export type { KeyframeRef }

export interface DiscreteKeyEntry {
  itemId: string
  property: string
  frame: number
  value: DiscreteValue
  source?: KeySource
}

export type PropertyValue = number | string | boolean

/** A key that goes with a drag on the canvas. */
export type AutoKeyframeOperation =
  | { type: 'update'; itemId: string; property: string; keyframeId: string; updates: Partial<Keyframe> }
  | {
      type: 'vector-update'
      itemId: string
      property: VectorProperty
      keyframeId: string
      updates: Partial<VectorKeyframe>
    }
  | {
      type: 'add'
      itemId: string
      property: string
      frame: number
      value: number | string
      easing: EasingId
      easingConfig?: EasingConfig
    }
  | {
      type: 'vector-add'
      itemId: string
      property: VectorProperty
      frame: number
      value: VectorValue
      easing: EasingId
    }

/** Where a transition may go, or the one that is there already. */
export interface TransitionPlacement {
  leftClipId: string
  rightClipId: string
  leftClip: TimelineItem
  rightClip: TimelineItem
  hasExisting: boolean
  existingTransitionId?: string
  canApply: boolean
  maxDurationInFrames: number
  suggestedDurationInFrames: number
  alignment: number
  /** Why it cannot apply. */
  reason?: string
}

/** What copying a transition takes. */
export type TransitionLook = Pick<
  Transition,
  | 'presentation'
  | 'direction'
  | 'timing'
  | 'easing'
  | 'properties'
  | 'shaderId'
  | 'shaderValues'
  | 'compositionId'
>

/** What placing asks of a library record. */
export interface PlaceableMedia {
  id: string
  fileName: string
  mimeType: string
  /** Seconds. */
  duration: number
  fps?: number
  width?: number
  height?: number
  codec?: string
  audioCodec?: string
}

/** One thing that is dragged onto the timeline; `payload` is the dragger's own. */
export interface DropEntry<Payload = unknown> {
  payload: Payload
  label: string
  mediaType: ItemType
  durationInFrames: number
  hasLinkedAudio: boolean
}

export interface PlannedDrop<Payload = unknown> {
  entry: DropEntry<Payload>
  placements: { mediaType: ItemType; trackId: string; from: number; durationInFrames: number }[]
  linkVideoAudio: boolean
}

/** The copy that stands for a reversed video. */
export interface ReverseConformResult {
  itemId: string
  quality: 'full' | 'preview'
  src: string
  path: string
  key: string
  usesProxy?: boolean
  /** It holds the whole source, not only what the clip plays. */
  isSourceLevel?: boolean
  sourceDuration?: number
  conformFps?: number
}

/** A still on its way onto the timeline; `discard` it when it is not placed. */
export interface PreparedFreeze {
  /** The clip as it was when the still was taken. */
  item: TimelineItem
  atFrame: number
  durationFrames: number
  fps: number
  media: PlaceableMedia
  src: string
  sampleTimeSeconds: number
  discard(): Promise<void>
}
