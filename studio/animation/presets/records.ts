import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { Size } from '@/base/geometry'
import type { TextIn } from '@/base/translate'
import type {
  DiscreteLane,
  DiscreteValue,
  EasingConfig,
  EffectEntry,
  EffectValues,
  ItemTransform,
  ItemType,
  KeyframeLane,
  LayerBehaviour,
  MotionLayer,
  MotionModifier,
  PresetSource,
  SpatialTangents,
  TemporalEase,
  TextAnimator,
  TextAnimatorProperties,
  TextCaretSettings,
  TextChange,
  TextItem,
  TextMotionSlot,
  TextUnit,
  TransitionDefinition,
  UnitOrder,
  VectorLane,
  VectorProperty,
  VectorValue,
} from '@/document/records'
import type { MotionModifierType } from '../values/motion-layers'

export type PresetLibrary = 'text' | 'motion' | 'transition'

/** Where in its clip a look plays: its start, its end, a moment, a stretch of it, or all the time. */
export type PresetSlot = 'in' | 'out' | 'emphasis' | 'span' | 'loop'

export type TextMotionSlotName = keyof NonNullable<TextItem['textMotion']>

/** How the small picture of a preset moves. */
export type PresetThumbnail =
  | { motion: 'enter'; from: ThumbnailPose; ease?: 'smooth' | 'overshoot' | 'bounce' | 'linear' }
  | { motion: 'exit'; to: ThumbnailPose }
  | {
      motion: 'flash' | 'pulse' | 'shake' | 'wobble' | 'drift' | 'sway' | 'breathe' | 'spin' | 'jitter'
    }

/** Shares of the card, degrees and factors. */
export interface ThumbnailPose {
  x?: number
  y?: number
  rotate?: number
  scale?: number
  opacity?: number
}

/** Names a preset in the interface texts. */
export type PresetLabel = TextIn<'editor.motionPresets.items'>

/** Fields that only other kinds of presets have read as undefined. */
interface PresetHead {
  id: string
  name: string
  labelKey: PresetLabel
  category: string
  tags: string[]
  aliases?: string[]
  /** Looks that flicker are told to whoever reviews the film. */
  flicker?: true
}

interface PresetTiming {
  /** The motion of one unit. */
  durationSeconds: number
  /** From the start of one unit to that of the next. */
  staggerSeconds: number
  easing: EasingConfig
  order: UnitOrder
}

export type TextPreset = PresetHead & {
  library: 'text'
  slot: PresetSlot
  thumbnail: PresetThumbnail
  properties?: undefined
  scalesBox?: undefined
  presentation?: undefined
  energy?: undefined
} & (
    | {
        engine: 'animators'
        basedOn: TextUnit
        timing: PresetTiming
        animators: AnimatorDefinition[]
        /** The letters of the first animator change until they settle. */
        decode?: true
        caret?: TextCaretSettings
        legacyId?: undefined
      }
    | {
        engine: 'text-motion'
        slot: TextMotionSlotName
        /** The look that a motion slot of the text stores; `textMotionLooks` has its timing. */
        legacyId: string
        basedOn?: undefined
        timing?: undefined
        caret?: undefined
      }
  )

export type AnimatorPreset = Extract<TextPreset, { engine: 'animators' }>
export type SlotPreset = Extract<TextPreset, { engine: 'text-motion' }>

export interface AnimatorDefinition {
  /** Lengths are shares of the font size. */
  properties: TextAnimatorProperties
  easing?: EasingConfig
  /**
   * `stagger` walks through the units, `sweep` lights up a band that runs over the text, `fill` all units
   * reached so far, `step` the one now reached, `wiggle` moves every unit by chance.
   */
  selector:
    | 'stagger'
    | 'sweep'
    | 'fill'
    | 'step'
    | { wigglesPerSecond: number; correlation: number; minAmount: number }
}

/** The layer as a generator sees it. */
export interface MotionScene {
  pose: ItemTransform
  frame: { width: number; height: number }
  durationInFrames: number
  fps: number
}

export interface GeneratedKey {
  property: string
  frame: number
  value: number
  easing: EasingId
  easingConfig?: EasingConfig
}

export type GeneratedEffectKey = Omit<GeneratedKey, 'property'> & { param: string }

export interface PresetEffect {
  gpuEffectType: string
  params: Record<string, number | string | boolean>
  ranges: Record<string, { min: number; max: number }>
  keys(scene: MotionScene): GeneratedEffectKey[]
}

export type NewBehaviour = LayerBehaviour extends infer Behaviour
  ? Behaviour extends LayerBehaviour
    ? Omit<Behaviour, 'id' | 'presetSource'>
    : never
  : never

export type MotionLook = PresetHead & {
  library: 'motion'
  slot: PresetSlot
  thumbnail: PresetThumbnail
  /** The layers whose box it moves. */
  appliesTo: readonly ItemType[]
  scalesBox?: true
  /** The settings that it moves. */
  properties: string[]
  basedOn?: undefined
  timing?: undefined
  caret?: undefined
  legacyId?: undefined
  presentation?: undefined
  energy?: undefined
} & (
    | { engine: 'modifier'; modifier: MotionModifierType }
    | {
        engine: 'keys'
        modifier?: undefined
        keys?(scene: MotionScene): GeneratedKey[]
        effect?: PresetEffect
        behaviours?(scene: MotionScene): NewBehaviour[]
      }
  )

export type TransitionEnergy = 'calm' | 'steady' | 'lively' | 'wild'

export type TransitionPreset = PresetHead & {
  library: 'transition'
  /** An id of the transition catalogue. */
  presentation: TransitionDefinition['id']
  durationSeconds: number
  easing: EasingConfig
  direction?: string
  parameters?: Record<string, number | string>
  energy: TransitionEnergy
  slot?: undefined
  engine?: undefined
  properties?: undefined
  scalesBox?: undefined
  basedOn?: undefined
  timing?: undefined
  caret?: undefined
  legacyId?: undefined
}

/** One built-in preset that goes on a layer. */
export type AnimationPreset = TextPreset | MotionLook

export type Preset = AnimationPreset | TransitionPreset

/** What a text preset gives a text, before it is written. */
export interface TextPresetApplication {
  /** Go behind those that the text has. */
  animators: TextAnimator[]
  keys?: KeyframeLane[]
  /** Take the place of the text's own. */
  textChanges?: TextChange[]
  caret?: TextCaretSettings
  legacy?: { slot: TextMotionSlotName; effect: TextMotionSlot }
}

/** A key of a motion preset where it stands in its clip. */
export interface PlannedKey {
  property: string
  frame: number
  value: number | string
  easing: EasingId
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  source: PresetSource
}

/** Frames of the clip, both of them played. */
export interface PresetWindow {
  from: number
  to: number
}

/** A layer as a motion preset finds it. */
export interface PresetContext {
  /** Without any keys. */
  base: ItemTransform
  /** Without the keys that stand in the window. */
  restAt(frame: number, window: PresetWindow): ItemTransform
  poseAt(frame: number): ItemTransform
  /** What is keyed as points. */
  vectorLanes: { position: boolean; scale: boolean }
  restValueAt(property: string, frame: number, window: PresetWindow): DiscreteValue
  offers(setting: string): boolean
  keysScalar(property: string): boolean
  /** A look on the layer stands at the other end of the clip. */
  oppositeSlotUsed: boolean
  durationInFrames: number
  /** Where keys may stand: between the clip's transitions. The whole clip when left out. */
  room?: PresetWindow
  fps: number
  frame: Size
  applicationId: string
  newId?(): string
}

/** All that a motion preset writes onto a layer. */
export interface PresetPlan {
  slot: PresetSlot
  /** Without room on the clip nothing is written. */
  fits: boolean
  window: PresetWindow | null
  keys: PlannedKey[]
  vectorKeys: VectorLane[]
  behaviours: LayerBehaviour[]
  effects: EffectEntry[]
  modifier?: MotionModifierType
}

export interface SavedPresetPlan extends PresetPlan {
  discreteKeys: DiscreteLane[]
  /** Settings that the layer lacks. */
  skipped: string[]
}

/** Animation that a person saved from a clip. */
export interface SavedPreset {
  /** `saved:` and an id of its own. */
  id: string
  name: string
  library: 'text' | 'motion'
  slot: PresetSlot
  entry: { capture: 'relative'; content: SavedPresetContent } | { capture: 'absolute'; legacy: MotionPreset }
  properties?: string[]
  appliesTo?: readonly ItemType[]
  scalesBox?: true
}

export type SavedPresetContent = SavedMotion | SavedText

/** Times count from the anchor frame; numbers are read against the clip that they come from. */
export interface SavedMotion {
  kind: 'motion'
  lanes: { property: string; keys: SavedKey<number | string>[] }[]
  vectorLanes: { property: VectorProperty; keys: SavedKey<VectorValue>[] }[]
  discreteLanes: { property: string; keys: Pick<SavedKey<DiscreteValue>, 't' | 'value'>[] }[]
  effects: { gpuEffectType: string; params: EffectValues }[]
  /** `effect` is an index into `effects`. */
  effectLanes: { effect: number; param: string; keys: SavedKey<number | string>[] }[]
  behaviours: LayerBehaviour[]
}

/** Lengths are shares of the font size. */
export interface SavedText {
  kind: 'text'
  animators: TextAnimator[]
  /** `animator` and `selector` are indexes; without a selector the field is the animator's own. */
  lanes: { animator: number; selector?: number; field: string; keys: SavedKey<number | string>[] }[]
  caret?: TextCaretSettings
}

export interface SavedKey<Value> {
  /** Seconds. */
  t: number
  value: Value
  easing: EasingId
  easingConfig?: EasingConfig
  temporalEase?: TemporalEase
  spatial?: SpatialTangents
}

/** The older form of a saved preset, with the frames and values of its clip. */
export interface MotionPreset {
  id: string
  name: string
  sourceItemType: ItemType
  properties: KeyframeLane[]
  vectorProperties?: VectorLane[]
  effects: EffectEntry[]
  motionModifiers?: MotionModifier[]
  motionLayers?: MotionLayer[]
  textMotion?: TextItem['textMotion']
  /** 0 when unknown, as `createdAt`. */
  sourceDurationInFrames: number
  /** ms. */
  createdAt: number
}
