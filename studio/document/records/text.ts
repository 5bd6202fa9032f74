import type { EasingId } from '@quobrix/agent-core/catalogue/easings'
import type { EasingConfig, PresetSource } from './animation'
import type { PictureFields } from './items'
import type { PathVertex } from './placement'

export interface TextShadow {
  offsetX: number
  offsetY: number
  blur: number
  color: string
}

export interface TextStroke {
  width: number
  color: string
}

export type FontWeightName = 'normal' | 'medium' | 'semibold' | 'bold'

/** What a range of letters may have of its own; px. */
export interface SpanStyle {
  fontFamily?: string
  fontSize?: number
  fontWeight?: FontWeightName
  fontStyle?: 'normal' | 'italic'
  underline?: boolean
  strikethrough?: boolean
  caps?: 'normal' | 'all-caps' | 'small-caps'
  color?: string
  letterSpacing?: number
  /** By tag of four letters: 1 on, 0 off, from 2 an alternate. */
  fontFeatures?: Record<string, number>
  fontAxes?: Record<string, number>
}

export interface TextStyleFields extends SpanStyle {
  backgroundColor?: string
  backgroundRadius?: number
  textAlign?: 'left' | 'center' | 'right' | 'justify'
  verticalAlign?: 'top' | 'middle' | 'bottom'
  /** Times the font size. */
  lineHeight?: number
  textPadding?: number
  paragraphSpacing?: number
  textIndent?: number
  textShadow?: TextShadow
  stroke?: TextStroke
  /** Absent: the first letter with a direction decides. */
  textDirection?: 'ltr' | 'rtl'
  textFit?: 'grow' | 'shrink' | 'fixed'
  textWrap?: 'wrap' | 'balance'
  minFontSize?: number
  maxLines?: number
  textOverflow?: 'ellipsis' | 'clip'
  writingMode?: 'horizontal-tb' | 'vertical-rl' | 'vertical-lr'
  textOrientation?: 'mixed' | 'upright' | 'sideways'
  /** Runs of up to so many digits share one upright cell in columns. */
  textCombineUpright?: 2 | 3 | 4
}

export interface TextSpan extends SpanStyle {
  text: string
}

/** The words, spans and style of a text without its place. */
export interface TextState extends TextStyleFields {
  text: string
  textSpans?: TextSpan[]
  spanLayout?: 'inline' | 'stack'
}

/** Other words from a frame of the clip on. */
export interface TextChange extends TextState {
  id: string
  frame: number
  source?: PresetSource
}

export type TextFields = PictureFields &
  TextState & {
    textPath?: TextPath
    /** Percent. */
    textPathOffset?: number
    textCounter?: TextCounter
    textCaret?: TextCaretSettings
    textMotion?: { in?: TextMotionSlot; loop?: TextMotionSlot; out?: TextMotionSlot }
    textAnimators?: TextAnimator[]
    textPerspective?: number
    textChanges?: TextChange[]
    textStylePresetId?: string
    textStyleScale?: number
    captionSource?: { type: 'transcript'; clipId: string }
    textRole?: 'caption'
    mediaId?: string
  }

export interface TextPath {
  shape: 'arc' | 'circle' | 'wave' | 'custom'
  bend?: number
  vertices?: PathVertex[]
  closed?: boolean
  reversed?: boolean
  upright?: boolean
}

/** A number in place of the words; fields at their default are left out. */
export interface TextCounter {
  value?: number
  decimals?: number
  grouping?: false
  prefix?: string
  suffix?: string
  numberStyle?: 'de' | 'fr' | 'ch' | 'in' | 'ar' | 'fa'
  tabularDigits?: false
}

export interface TextCaretSettings {
  style: 'bar' | 'block' | 'underscore'
  widthEm: number
  color?: string
  blinkSeconds: number
  holdSeconds: number
  source?: PresetSource
}

export interface TextMotionSlot {
  presetId: string
  durationFrames: number
  /** Of a loop without an entrance: the age of the text at which it began. */
  offsetFrames?: number
  staggerFrames: number
  intensity: number
  order: 'forward' | 'backward' | 'center' | 'random'
  easing: string
  seed: number
  unit?: 'character' | 'word' | 'line' | 'whole-clip'
}

export type TextUnit = 'characters' | 'characters-excluding-spaces' | 'words' | 'lines'
export type UnitOrder = 'forward' | 'backward' | 'center' | 'edges' | 'random'

export interface TextAnimator {
  id: string
  name: string
  enabled: boolean
  properties: TextAnimatorProperties
  selectors: TextSelector[]
  source?: PresetSource
}

export interface TextAnimatorProperties {
  position?: [number, number]
  positionZ?: number
  /** Percent. */
  scale?: [number, number]
  rotation?: number
  rotationX?: number
  rotationY?: number
  skew?: number
  skewAxis?: number
  opacity?: number
  fillColor?: string
  fillAlpha?: number
  strokeColor?: string
  strokeAlpha?: number
  strokeWidth?: number
  tracking?: number
  blur?: number
  anchorPoint?: [number, number]
  anchorPointZ?: number
  frontColor?: string
  bevelColor?: string
  sideColor?: string
}

export type TextSelector = {
  id: string
  mode: 'add' | 'subtract' | 'intersect' | 'min' | 'max' | 'difference'
  basedOn: TextUnit
} & (
  | {
      type: 'range'
      units: 'percentage' | 'index'
      start: number
      end: number
      offset: number
      amount: number
      shape: 'square' | 'ramp-up' | 'ramp-down' | 'triangle' | 'round' | 'smooth'
      smoothness: number
      easeHigh: number
      easeLow: number
      randomizeOrder?: boolean
      randomSeed?: number
    }
  | {
      type: 'stagger'
      delayFrames: number
      durationFrames: number
      startFrame: number
      easing: EasingId
      easingConfig?: EasingConfig
      order: UnitOrder
      direction: 'in' | 'out'
      randomSeed?: number
      /** `startFrame` counts back from the layer's end. */
      anchor?: 'end'
      /** The share of the layer's length that the walk must not exceed. */
      fitWithin?: number
    }
  | {
      type: 'wiggly'
      maxAmount: number
      minAmount: number
      wigglesPerSecond: number
      correlation: number
      temporalPhase: number
      spatialPhase: number
      lockDimensions: boolean
      randomSeed: number
    }
  /** A script that answers −100 to 100 for each unit. */
  | { type: 'expression'; amount: string }
)
