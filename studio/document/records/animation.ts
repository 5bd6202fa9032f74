import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { Point } from '@/base/geometry'
import type { TangentMode } from './placement'
import type { TextCaretSettings, TextUnit, UnitOrder } from './text'

/** The animation of one item; frames count from its `from`. */
export interface ItemKeyframes {
  itemId: string
  animationVersion?: number
  properties: KeyframeLane[]
  vectorProperties?: VectorLane[]
  discreteProperties?: DiscreteLane[]
  separatedVectorProperties?: VectorProperty[]
  propertyLinks?: PropertyLink[]
  expressions?: PropertyExpression[]
  behaviours?: LayerBehaviour[]
}

export type VectorProperty = 'position' | 'scale' | 'anchor'

export interface KeyframeLane {
  property: string
  /** Perceptual when absent. */
  colorInterpolation?: 'srgb'
  keyframes: Keyframe[]
}

export interface VectorLane {
  property: VectorProperty
  keyframes: VectorKeyframe[]
}

export interface DiscreteLane {
  property: string
  keyframes: DiscreteKeyframe[]
}

export interface Keyframe {
  id: string
  /** May be fractional. */
  frame: number
  /** A text on colour lanes. */
  value: number | string
  /** Towards the next key. */
  easing: EasingId
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  source?: KeySource
}

export interface VectorValue {
  x: number
  y: number
  z?: number
}

export interface VectorKeyframe extends Omit<Keyframe, 'value'> {
  value: VectorValue
  spatial?: SpatialTangents
  /** Takes its time from its neighbours. */
  roving?: boolean
}

/** Offsets from the key's value. */
export interface SpatialTangents {
  inTangent?: VectorValue
  outTangent?: VectorValue
  continuous?: boolean
  tangentMode?: TangentMode
}

export type DiscreteValue = string | number | boolean

/** Holds its value until the next key. */
export interface DiscreteKeyframe {
  id: string
  frame: number
  value: DiscreteValue
  source?: KeySource
}

export interface EasingConfig {
  type: EasingId
  bezier?: { x1: number; y1: number; x2: number; y2: number }
  spring?: { tension: number; friction: number; mass: number }
  params?: { overshoot?: number; amplitude?: number; period?: number }
  steps?: { count: number; jump: 'start' | 'end' | 'none' | 'both' }
  points?: { x: number; y: number; in?: Point; out?: Point }[]
}

export interface TemporalEase {
  in?: TemporalHandle
  out?: TemporalHandle
}

export interface TemporalHandle {
  /** Percent, 0.1 to 100. */
  influence: number
  /** Units a second. */
  speed: number
}

export interface PropertyLink {
  type: 'link'
  targetProperty: string
  sourceItemId: string
  sourceProperty: string
  enabled: boolean
  timeOffsetFrames: number
}

export interface PropertyExpression {
  type: 'expression'
  targetProperty: string
  source: string
  enabled: boolean
}

/** A number, or a point on vector properties. */
export type BehaviourAmount = number | Point

export type LayerBehaviour = {
  id: string
  targetProperty: string
  enabled: boolean
  presetSource?: PresetSource
} & (
  | {
      type: 'oscillate'
      amplitude: BehaviourAmount
      /** Hz. */
      frequency: number
      phase: number
      wave: 'sine' | 'triangle' | 'square' | 'sawtooth'
      decay: number
      start?: number
      end?: number
    }
  | {
      type: 'wiggle'
      frequency: number
      amplitude: BehaviourAmount
      octaves: number
      octaveMultiplier: number
      seed: number
    }
  | { type: 'inertia'; amplitude: number; frequency: number; decay: number }
  | { type: 'bounce'; elasticity: number; gravity: number; maxBounces: number }
  | {
      type: 'spring-follow'
      sourceItemId: string
      sourceProperty?: string
      stiffness: number
      damping: number
      mass: number
      offset?: BehaviourAmount
    }
  | { type: 'look-at'; sourceItemId: string; angleOffset: number }
  | {
      type: 'follow-path'
      pathItemId: string
      /** Percent of the path. */
      progress: number
      orientToPath: boolean
      angleOffset: number
    }
  | {
      type: 'audio'
      source: 'mix' | 'item'
      sourceItemId?: string
      lowDb: number
      highDb: number
      min: BehaviourAmount
      max: BehaviourAmount
      /** Seconds, as `release`. */
      attack: number
      release: number
      band: 'full' | 'low' | 'mid' | 'high'
    }
)

/** Keys that a preset lays over the layer's own motion. */
export interface MotionLayer {
  id: string
  name: string
  enabled: boolean
  source: 'built-in-preset' | 'saved-preset'
  sourcePresetId: string
  tracks: MotionLayerTrack[]
  /** The application that wrote it. */
  presetSource?: PresetSource
}

export interface MotionLayerTrack {
  property: string
  blend: 'add' | 'multiply'
  keyframes: { id: string; frame: number; value: number; easing: EasingId; easingConfig?: EasingConfig }[]
}

export interface MotionModifier {
  version?: 2
  id: string
  type: string
  enabled: boolean
  amplitude: number
  frequency: number
  phaseFrames: number
  seed: number
  channelGains?: Record<string, number>
  source?: PresetSource
}

/** Marks everything that one application of a preset wrote. */
export interface PresetSource {
  applicationId: string
  presetId: string
  /** `motion` when absent. */
  library?: 'text' | 'motion'
  options?: PresetApplyOptions
}

export type KeySource = PresetSource | { kind: 'group-state' }

export interface PresetApplyOptions {
  atFrame?: number
  durationFrames?: number
  staggerFrames?: number
  intensity?: number
  basedOn?: TextUnit
  order?: UnitOrder
  /** The clip frame at which each unit is reached. */
  unitFrames?: number[]
  /** A caption item whose words time the text. */
  wordsFrom?: string
  seed?: number
  caret?: Partial<Omit<TextCaretSettings, 'source'>>
}

/** A layer bound to a motion track of a clip. */
export interface TrackFollow {
  clipId: string
  trackId: string
  channels: ('position' | 'scale' | 'rotation' | 'cornerPin')[]
  offset: Point
  referenceWidth?: number
  referenceRotation?: number
  smoothing?: number
  place?: 'above' | 'below' | 'left' | 'right'
  keepInFrame?: boolean
}

export interface Puppet {
  /** Rest places as shares of the box. */
  pins: { id: string; x: number; y: number }[]
  mesh?: PuppetMesh
}

export interface PuppetMesh {
  columns: number
  rows: number
  /** The cells of the grid that the picture fills. */
  cells: number[]
  /** How the mesh was asked for; the frame counts from the clip's start. */
  density?: 'coarse' | 'medium' | 'fine'
  frame?: number
}
