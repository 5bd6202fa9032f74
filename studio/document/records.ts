import type { Size } from '@/base/geometry'
import '@quobrix/agent-core/no-generated-code'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { z } from 'zod'
import type {
  DiscreteLane,
  ItemKeyframes,
  KeyframeLane,
  PropertyExpression,
  PropertyLink,
  VectorLane,
} from './records/animation'
import type { CaptionCue } from './records/captions'
import type { CustomShaderDefinition } from './records/effects'
import type { TimelineItem } from './records/items'
import type { Marker } from './records/markers'
import type { Scene3DSettings } from './records/scene-3d'
import type { AudioDucking, AudioEqSettings } from './records/sound'
import type { Transition } from './records/transitions'

export type * from './records/animation'
export type * from './records/captions'
export type * from './records/effects'
export type * from './records/groups'
export type * from './records/items'
export type * from './records/markers'
export type * from './records/placement'
export type * from './records/presets'
export type * from './records/scene-3d'
export type * from './records/shapes'
export type * from './records/sound'
export type * from './records/styles'
export type * from './records/text'
export type * from './records/text-animators'
export type * from './records/transitions'
export type * from './records/vision'

export interface Project {
  id: string
  name: string
  description: string
  /** Milliseconds since 1970, as `updatedAt`. */
  createdAt: number
  updatedAt: number
  /** A name for this version of the record, then those of the versions that it was made from. */
  versions?: string[]
  duration: number
  schemaVersion: number
  thumbnailId?: string
  /** An older form of `thumbnailId`. */
  thumbnail?: string
  metadata: ProjectMetadata
  fonts?: ImportedFontRecord[]
  /** Absent until the first save: read it as an empty timeline. */
  timeline?: StoredTimeline
}

export interface ProjectMetadata extends Size {
  fps: number
  backgroundColor?: string
  colorBlending: 'linear' | 'srgb'
  textParentScale: 'scale' | 'reflow'
  motionBlur?: MotionBlurSettings
  colorSpace?: 'srgb' | 'display-p3'
  scene3d?: Scene3DSettings
  loudness?: 'social' | 'web' | 'off'
}

/** Degrees of the shutter, then pictures a frame. */
export interface MotionBlurSettings {
  shutterAngle?: number
  shutterPhase?: number
  samplesPerFrame?: number
  adaptiveSampleLimit?: number
}

export const projectRecordSchema = z.looseObject({
  id: z.string().min(1),
  name: z.string(),
  description: z.string().optional(),
  createdAt: z.number(),
  updatedAt: z.number(),
  duration: z.number().optional(),
  schemaVersion: z.int().positive().optional(),
  metadata: z.looseObject({
    width: z.number().positive(),
    height: z.number().positive(),
    fps: z.number().positive().optional(),
  }),
  timeline: z.looseObject({ tracks: z.array(z.unknown()), items: z.array(z.unknown()) }).optional(),
})

/** What a saved project holds under `timeline`; empty lists and nulls are left out. */
export interface StoredTimeline {
  tracks: Track[]
  items: TimelineItem[]
  keyframes?: ItemKeyframes[]
  transitions?: Transition[]
  markers?: Marker[]
  inPoint?: number
  outPoint?: number
  busAudioEq?: AudioEqSettings
  masterBusDb?: number
  assetOrganization?: AssetOrganization
  plan?: ProjectPlan
  compositions?: Composition[]
  topLevelSequenceIds?: string[]
  shaders?: CustomShaderDefinition[]
  currentFrame?: number
  zoomLevel?: number
  scrollPosition?: number
  /** Every distinct cue list once; the `transcript.cues` of caption items hold its index. */
  transcriptCues?: CaptionCue[][]
  /** The same of the `audioDucking.voicedRanges` of voices. */
  voicedRanges?: NonNullable<AudioDucking['voicedRanges']>[]
}

/** The open project, gathered from the stores. */
export interface ProjectDocument {
  rootTimeline: LiveTimeline & { compositionId: string | null }
  compositions: Composition[]
  shaders: CustomShaderDefinition[]
  topLevelSequenceIds: string[]
  assetOrganization?: AssetOrganization
  plan?: ProjectPlan
  /** A stored plan that its schema refuses; it is saved as it came. */
  unreadablePlan?: unknown
  markers: Marker[]
  inPoint: number | null
  outPoint: number | null
  currentFrame: number
  zoomLevel: number
  scrollPosition: number
  busAudioEq?: AudioEqSettings
  masterBusDb: number
  isRootTimelineLive: boolean
}

export interface LiveTimeline {
  items: TimelineItem[]
  tracks: Track[]
  transitions: Transition[]
  keyframes: ItemKeyframes[]
}

export interface Canvas extends Size {
  fps: number
  textParentScale?: 'scale' | 'reflow'
  /** The frames that have passed before frame 0, for what moves with the seconds of the film. */
  startFrame?: number
}

export interface Composition extends Size {
  id: string
  name: string
  editorKind: 'sequence' | 'composite-2d'
  items: TimelineItem[]
  tracks: Track[]
  transitions?: Transition[]
  keyframes?: ItemKeyframes[]
  markers?: Marker[]
  fps: number
  durationInFrames: number
  /** Where its layers began on the timeline that they were taken from: seconds count on from there. */
  startFrame?: number
  /** Only of a `composite-2d`: a sequence shows the project's. */
  backgroundColor?: string
  compositionControls?: CompositionControls
  busAudioEq?: AudioEqSettings
  inPoint?: number | null
  outPoint?: number | null
  scene3d?: Scene3DSettings
  /** The canvas as the agent built it. */
  agentSettings?: CompositionCanvas
}

export type CompositionCanvas = Pick<
  Composition,
  'name' | 'fps' | 'width' | 'height' | 'durationInFrames' | 'backgroundColor' | 'scene3d'
>

/** Properties of inner layers that each compound clip may set for itself. */
export interface CompositionControls {
  version: 1
  controls: CompositionControl[]
}

export interface CompositionControl {
  id: string
  name: string
  targetItemId: string
  property: string
  kind: 'text' | 'color'
  defaultValue: string
}

export type TrackKind = 'video' | 'audio'

export interface Track {
  id: string
  name: string
  kind: TrackKind
  /** A smaller order lies higher and draws in front. */
  order: number
  height: number
  locked: boolean
  syncLock: boolean
  visible: boolean
  muted: boolean
  solo: boolean
  /** dB. */
  volume: number
  audioEq?: AudioEqSettings
  color?: string
  shy?: boolean
  /** Shows in the preview only. */
  guide?: boolean
  isGroup?: boolean
  isCollapsed?: boolean
  parentTrackId?: string
  /** Empty in stores and files; only what a render is given has them filled. */
  items: TimelineItem[]
}

/** What a transition is apart from its place. */
export type TransitionSettings = Pick<Transition, 'presentation' | 'durationInFrames'> &
  Partial<Omit<Transition, 'id' | 'leftClipId' | 'rightClipId' | 'trackId' | 'alignment'>>

/** Marks of what the agent made and what a person changed of it. */
export interface ItemOwnership {
  madeByAgent?: { callId: string }
  /** By field group. */
  manual?: Record<string, ManualEntry>
  protected?: true
}

export interface ManualEntry {
  /** The group's value as the agent left it. */
  agentValue?: unknown
  /** Keys that the person's edit touched. */
  keyframeIds?: string[]
  agentAnimation?: GroupAnimation
}

/** The part of an item's animation that belongs to one field group. */
export interface GroupAnimation {
  properties: KeyframeLane[]
  discreteProperties: DiscreteLane[]
  vectorProperties: VectorLane[]
  drivers: (PropertyLink | PropertyExpression)[]
}

/** Everything that one undo step puts back. */
export interface EditorSnapshot extends LiveTimeline {
  markers: Marker[]
  inPoint: number | null
  outPoint: number | null
  compositions: Composition[]
  heldTimelines: CompositionSnapshot[]
  /** The trail to the open timeline. */
  breadcrumbs: Breadcrumb[]
  shaders: CustomShaderDefinition[]
  topLevelSequenceIds: string[]
  fps: number
  scrollPosition: number
  snapEnabled: boolean
  currentFrame: number
  busAudioEq: AudioEqSettings | undefined
  masterBusDb: number
  projectId: string | null
  projectMetadata: ProjectMetadata | null
  assetOrganization: AssetOrganization
  plan: ProjectPlan | null
  /** By media id. */
  mediaAlphaInterpretations: Record<string, MediaAlphaSettings>
}

export interface MediaAlphaSettings {
  interpretation?: string
  matteColor?: string
}

/** A timeline that waits while another is open. */
export interface CompositionSnapshot extends LiveTimeline {
  /** Null is the main timeline. */
  compositionId: string | null
  fps: number
  currentFrame: number
  zoomLevel: number
  scrollPosition: number
  busAudioEq?: AudioEqSettings
  markers: Marker[]
  inPoint: number | null
  outPoint: number | null
}

export interface Breadcrumb {
  compositionId: string | null
  label: string
}

export interface HistoryEntry {
  id: string
  type: string
  payload: Record<string, unknown>
  label: string
  origin: 'agent' | 'editor'
  /** Milliseconds since 1970. */
  at: number
  /** The project and timeline in which it was made. */
  contextKey: string
  beforeSnapshot: EditorSnapshot
  /** Only library folders or the plan changed. */
  documentsOnly?: boolean
  /** Library folders and plan as the step left them, each where it changed them. */
  documentsAfter: Partial<Pick<EditorSnapshot, 'assetOrganization' | 'plan'>>
}

/** Ids of the items that an edit replaced, made or took away. */
export interface ItemChanges {
  changed: string[]
  added: string[]
  removed: string[]
}

export interface TimelineRepair {
  code: 'TRACK_OVERLAP_REPAIRED' | 'COMPOSITION_CYCLE_REMOVED'
  message: string
  itemIds: string[]
  trackId?: string
  compositionId?: string
}

/** At most one entry an asset. */
export interface AssetOrganization {
  folders: AssetFolder[]
  assets: AssetPlacement[]
}

export interface AssetFolder {
  id: string
  parentId: string | null
  name: string
}

export interface AssetPlacement {
  assetId: string
  folderId: string | null
  label: string | null
  tags: string[]
}

export interface ImportedFontRecord {
  sha256: string
  size: number
  format: 'truetype' | 'opentype' | 'woff' | 'woff2'
  fileName: string
  family: string
  style: 'normal' | 'italic'
  weight: { min: number; max: number }
  axes?: { tag: string; min: number; max: number; default: number; name?: string }[]
  features?: { tag: string; name?: string }[]
  license: { embedding: string; url?: string; copyright?: string }
  importedAt: number
}
