import type { PictureFields } from './items'
import type { FontWeightName, TextShadow, TextStroke, TextStyleFields } from './text'

export type CaptionFields = PictureFields &
  TextStyleFields & {
    mediaId?: string
    source: CaptionSource
    sourceLabel?: string
    /** Seconds from the item's first frame, derived from the transcript where there is one. */
    cues: CaptionCue[]
    transcript?: CaptionTranscriptRecord
    captionPresentation?: CaptionPresentation
    /** Plain subtitles carry their markup here. */
    text?: string
  }

/** `transcript` follows its clip, `subtitle-import` belongs to none. */
export interface CaptionSource {
  type: string
  mediaId?: string
  clipId?: string
}

export interface CaptionTranscriptRecord {
  /** Seconds of the medium. */
  cues: CaptionCue[]
  updatedAt: number
  sourceTranscriptUpdatedAt?: number
  timingVersion?: number
  language?: string
}

export type CaptionEmphasis = 'primary' | 'secondary' | 'accent'
export type CaptionCasing = 'source' | 'upper' | 'lower'
type CaptionPunctuation = 'source' | 'hide'

export interface CaptionCue {
  id: string
  startSeconds: number
  endSeconds: number
  text: string
  words?: CaptionWord[]
  emoji?: string
  hidden?: boolean
  presentation?: CuePresentation
  textEditedAt?: number
  /** The graphic that draws this line instead of the captions. */
  drawnBy?: string
}

export interface CaptionWord {
  id: string
  text: string
  startSeconds: number
  endSeconds: number
  confidence?: number
  emphasis?: CaptionEmphasis
  breakAfter?: 'auto' | 'none' | 'line' | 'page'
  style?: Pick<
    CaptionWordStyle,
    'color' | 'fontFamily' | 'fontWeight' | 'fontSizeMultiplier' | 'underline' | 'casing'
  >
  motion?: string
}

/** One line's own look, laid over that of its captions. */
export interface CuePresentation {
  size?: 'small' | 'medium' | 'large'
  positionXPercent?: number
  positionYPercent?: number
  canvasScale?: number
  canvasRotation?: number
  recipeId?: string
  fontFamily?: string
  fontWeight?: FontWeightName
  fontSizeMultiplier?: number
  color?: string
  backgroundColor?: string
  emphasisColor?: string
  spotlightColor?: string
  emphasisScale?: number
  letterSpacing?: number
  casing?: CaptionCasing
  motion?: CaptionMotionSettings
}

export interface CaptionMotionSettings {
  caption?: string
  word?: string
  emoji?: string
  speedMode?: 'dynamic' | 'manual'
  /** 1 to 100. */
  speed?: number
}

export interface CaptionGrouping {
  maxWordsPerPage: number
  maxLinesPerPage: number
  maxCharactersPerLine: number
  pauseBreakSeconds: number
}

export interface CaptionBackground {
  color: string
  /** px, as `padding`. */
  radius?: number
  padding?: number
}

export interface CaptionPresentation {
  recipeId: string
  recipeVersion: 1
  /** A look of one's own; it counts when its id is `recipeId`. */
  recipeSnapshot?: CaptionRecipe
  grouping?: Partial<CaptionGrouping>
  casing?: CaptionCasing
  punctuation?: CaptionPunctuation
  wordStyles?: Partial<CaptionWordStyles>
  fontSizeMultiplier?: number
  position?: { xPercent: number; yPercent: number }
  canvasScale?: number
  canvasRotation?: number
  writingMode?: 'horizontal-tb' | 'vertical-rl'
  /** Null is none, as for `stroke` and `shadow`. */
  background?: CaptionBackground | null
  stroke?: TextStroke | null
  shadow?: TextShadow | null
  timingOffsetSeconds?: number
  keywordHighlights?: boolean
  fillGaps?: boolean
  emoji?: { visible?: boolean; sizeMultiplier?: number }
  motion?: CaptionMotionSettings
}

export interface CaptionRecipe {
  version: 1
  id: string
  label: string
  description: string
  previewText: string
  family: string
  galleryVisible?: boolean
  grouping: CaptionGrouping
  casing: CaptionCasing
  punctuation: CaptionPunctuation
  lineHeight: number
  autoEmphasis?: { primary?: 'first' | 'last' | 'longest'; accent?: 'first' | 'last' | 'longest' }
  layout?: { breakAroundEmphasis?: boolean; textAlign?: 'left' }
  wordStyles: CaptionWordStyles
  background?: CaptionBackground
  shadow?: TextShadow
  stroke?: TextStroke
}

/** A role's style is laid over the default one. */
export interface CaptionWordStyles {
  default: CaptionWordStyle
  past?: CaptionWordStyle
  active?: CaptionWordStyle
  future?: CaptionWordStyle
  emphasis?: CaptionWordStyle
  secondary?: CaptionWordStyle
  accent?: CaptionWordStyle
  activeEmphasis?: CaptionWordStyle
  activeSecondary?: CaptionWordStyle
  activeAccent?: CaptionWordStyle
}

export interface CaptionWordStyle {
  color?: string
  fill?: { type: 'linear-gradient'; from: string; to: string; angleDegrees: number }
  fontFamily?: string
  fontWeight?: FontWeightName
  fontStyle?: 'normal' | 'italic'
  underline?: boolean
  casing?: CaptionCasing
  backgroundColor?: string
  fontSizeMultiplier?: number
  letterSpacingEm?: number
  wordSpacingEm?: number
  baselineShiftEm?: number
  translateXEm?: number
  translateYEm?: number
  backgroundRadiusEm?: number
  backgroundPaddingEm?: number
  opacity?: number
  rotation?: number
  /** px. */
  letterSpacing?: number
}
