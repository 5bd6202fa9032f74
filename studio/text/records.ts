import type { Canvas2D } from '@/base/canvas-pool'
import type { Matrix2D, PathCurve, Point, Rect, Size } from '@/base/geometry'
import type { CaptionWord, CaptionWordStyle, SpanStyle, TextItem, TextSpan } from '@/document/records'
import type { TextMeasureCache } from './drawing/measure-cache'

export type WritingMode = NonNullable<TextItem['writingMode']>
export type TextOrientation = NonNullable<TextItem['textOrientation']>

/** The one means of measuring, so that every context breaks lines alike. */
export interface TextMeasurer {
  /** The advance in px. */
  measure(text: string, cssFont: string, letterSpacing: number): number
  fontMetrics(cssFont: string): FontMetrics
  /** Where the font's own vertical tables put an upright letter; null where they say nothing. */
  verticalGlyphMetrics?(cluster: string, cssFont: string, fontSize: number): VerticalGlyphPlace | null
}

/** px from the baseline. */
export interface FontMetrics {
  ascent: number
  descent: number
  /** Depth of the ideographic baseline, where the context tells it. */
  ideographic?: number
}

export interface VerticalGlyphPlace {
  /** Baseline of the letter from the top of its cell, px. */
  cellBaseline: number
}

/** The face that a stretch of text asks for. */
export interface FontRequest {
  family: string
  weight: number
  style: 'normal' | 'italic'
  features?: Record<string, number>
  axes?: Record<string, number>
}

/** The item's style with every field filled in. */
export interface ResolvedTextStyle {
  lineHeight: number
  letterSpacing: number
  textAlign: NonNullable<TextItem['textAlign']>
  verticalAlign: NonNullable<TextItem['verticalAlign']>
  paragraphSpacing: number
  textIndent: number
  textFit: NonNullable<TextItem['textFit']>
  textWrap: NonNullable<TextItem['textWrap']>
  minFontSize: number
  maxLines?: number
  textOverflow: NonNullable<TextItem['textOverflow']>
  writingMode: WritingMode
  textOrientation: TextOrientation
  textCombineUpright: DigitCombining
  textPadding: number
  color: string
  backgroundColor?: string
  backgroundRadius: number
  textShadow?: TextItem['textShadow']
  stroke?: TextItem['stroke']
}

/** Up to so many digits share one upright cell; 0 turns it off. */
export type DigitCombining = 0 | 2 | 3 | 4

/** A styled span with every field filled in. */
export interface ResolvedSpan {
  text: string
  fontSize: number
  fontFamily: string
  /** Families that cover letters which the span's own lacks. */
  fallbackFamilies: readonly string[]
  fontStyle: 'normal' | 'italic'
  fontWeightName: NonNullable<SpanStyle['fontWeight']>
  fontWeight: number
  fontFeatures?: Record<string, number>
  fontAxes?: Record<string, number>
  /** A face that carries the features and axes for canvases, which can't set them. */
  variantFamily?: string
  letterSpacing: number
  color: string
  underline: boolean
  strikethrough: boolean
  caps: NonNullable<SpanStyle['caps']>
  /** Where it has capitals or Chinese letters of its own. */
  language?: TextItem['textLanguage']
  textCombineUpright: DigitCombining
  cssFont: string
  /** Small capitals keep the line box of the letters around them. */
  lineBoxFont?: { cssFont: string; fontSize: number }
  /** Letters that stand upright in a column. */
  upright?: boolean
  /** The span, as an index, that turned letters beside these upright ones take. */
  turnedSpan?: number
}

/** Offsets in it count UTF-16 units. */
export interface TextParagraph {
  text: string
  /** The span of every unit of the text, as an index. */
  styles: number[]
  /** The span that an empty paragraph takes. */
  span: number
}

export interface LineRange {
  start: number
  end: number
  /** The line ends inside a word that alone is wider than a line. */
  brokenWord: boolean
}

/** A letter as a reader counts them. */
export interface LetterCluster {
  text: string
  /** From the start of its run or line, UTF-16 units. */
  index: number
  /** Several digits in one upright cell. */
  combined?: boolean
}

/** A letter at its place along the line. */
export interface PlacedCluster extends LetterCluster {
  x: number
  width: number
  run: TextRun
  /** Its shape depends on its neighbours. */
  joined: boolean
  cellBaseline?: number
}

/** A stretch of one font and one style within a line. */
export interface TextRun {
  text: string
  /** UTF-16 units from the line's start. */
  start: number
  /** px along the line from its start. */
  offsetX: number
  width: number
  rtl: boolean
  cssFont: string
  font: FontRequest
  fontSize: number
  letterSpacing: number
  textCombineUpright: DigitCombining
  color: string
  underline?: true
  strikethrough?: true
  /** Of the run's own box, px from the top of the text's box. */
  top: number
  lineHeightPx: number
  lineBoxFont?: ResolvedSpan['lineBoxFont']
  vertical?: {
    upright: boolean
    /** What centres turned letters on the column, px across it. */
    baselineX: number
    /** Baseline of an upright letter from the top of its cell, px. */
    cellBaseline: number
    /** The letters of an upright run. */
    clusters?: readonly LetterCluster[]
  }
}

/** A line, or a column of vertical text, whose lengths then run downwards. */
export interface TextLine {
  text: string
  width: number
  /** px along the line from the box's edge. */
  startX: number
  indent: number
  /** px across the lines from the box's edge, as `baselineY`. */
  top: number
  baselineY: number
  lineHeightPx: number
  letterSpacing: number
  cssFont: string
  font: FontRequest
  fontSize: number
  color: string
  underline: boolean
  rtl: boolean
  brokenWord: boolean
  /** From left to right. */
  runs: TextRun[]
  /** Centre of the column, px from the box's left edge. */
  columnX?: number
  onPath?: LineOnPath
}

export interface LineOnPath {
  clusters: PathCluster[]
  decorations: { color: string; thickness: number; points: Point[] }[]
  /** The line offset of the first letter that found no room. */
  visibleTo?: number
}

/** A letter on a path: the point under the middle of its baseline, and how it is turned, in radians. */
export interface PathCluster extends PlacedCluster {
  point: Point
  angle: number
}

/** A path in px of the text's box. */
export type PathGeometry = readonly PathCurve[]

export interface TextLayoutResult {
  lines: TextLine[]
  totalHeight: number
  /** Behind the text; drawn only with a background colour. */
  background?: Rect
  /** Below 1 only when the text shrank to fit. */
  fitScale: number
  hiddenLines: number
  writingMode: WritingMode
  path?: {
    geometry: PathGeometry
    length: number
    closed: boolean
    /** Letters without room on a closed path. */
    hidden: number
    /** Letters before the start or past the end of an open one. */
    pastEnds: number
  }
}

/** The item's box in canvas px, its centre measured from the canvas centre. */
export interface TextBox extends Rect {
  /** The text is laid out in the box without these scales and drawn with them. */
  contentScaleX?: number
  contentScaleY?: number
}

export interface TextFrameInfo {
  /** Of the clip. */
  relativeFrame: number
  fps: number
  durationInFrames: number
  /** Those of the film before the timeline's first one. */
  startFrame?: number
}

/** What drawing reads of the render context. */
export interface TextDrawContext {
  canvasSettings: { width: number; height: number; fps: number }
  textMeasureCache: TextMeasureCache
  textRasterCache?: {
    get(itemKey: string, rasterKey: string): OffscreenCanvas | undefined
    set(itemKey: string, rasterKey: string, canvas: OffscreenCanvas): void
  }
  textRasterAtlas?: TextRasterAtlas
  textLayoutCache?: {
    get(key: string): TextLayoutResult | undefined
    set(key: string, layout: TextLayoutResult): void
  }
}

export interface TextRasterAtlas {
  frameWidth: number
  frameHeight: number
  handles(context: Canvas2D): boolean
  /** False when it has no room. */
  paint(
    context: Canvas2D,
    rect: Rect,
    matrix: Matrix2D,
    draw: (context: Canvas2D) => void,
    itemKey?: string,
  ): boolean
}

/** Where a letter stands at a frame; px and radians. Absent colours keep the letter's own. */
export interface GlyphMotion {
  dx: number
  dy: number
  scale: number
  scaleX: number
  scaleY: number
  rotation: number
  skew: number
  skewAxis: number
  anchorX: number
  anchorY: number
  /** Away from the viewer. */
  dz: number
  rotationX: number
  rotationY: number
  anchorZ: number
  alpha: number
  soften: number
  tracking: number
  blur: number
  /** Each colour comes with the share, 0 to 1, that it takes of the letter's own. */
  fillColor?: string
  fillAlpha?: number
  strokeColor?: string
  strokeAlpha?: number
  strokeWidth?: number
  strokeWidthAlpha?: number
  frontColor?: string
  frontAlpha?: number
  bevelColor?: string
  bevelAlpha?: number
  sideColor?: string
  sideAlpha?: number
}

export type GlyphCommand =
  | { type: 'M' | 'L'; x: number; y: number }
  | { type: 'Q'; x1: number; y1: number; x: number; y: number }
  | { type: 'C'; x1: number; y1: number; x2: number; y2: number; x: number; y: number }
  | { type: 'Z' }

/** One letter as its font draws it, and where it goes. */
export interface GlyphOutline {
  glyph: { commands: readonly GlyphCommand[] }
  faceKey: string
  glyphId: number
  /** From font units to px. */
  scale: number
  matrix: Matrix2D
  color: string
  line: number
  /** Centre of the letter along its line. */
  middle: number
}

/** The letters of a text as their fonts draw them; `missing` names those without an outline. */
export interface OutlinedText {
  glyphs: readonly GlyphOutline[]
  /** Underlines and the like, as path data. */
  bars: readonly { path: string; color: string }[]
  layout: TextLayoutResult
  missing: readonly string[]
  /** Families whose files could not be had, so that their letters are missing. */
  unreadFamilies: readonly string[]
}

/** A caption word as it shows at a moment. */
export interface CaptionPageWord {
  id: string
  text: string
  startSeconds: number
  endSeconds: number
  /** White space parts it from the word before. */
  isSpaced: boolean
  breakAfter?: CaptionWord['breakAfter']
  style: CaptionWordStyle
  /** Of its own, instead of that of the captions. */
  motion?: string
}

/** Whether the words stand in their box as one page, by the letters' true widths. */
export type CaptionLineBreaker = (words: readonly CaptionPageWord[]) => boolean

/** A caption word at its place, px from the corner of the captions' box. */
export interface CaptionWordBox extends Size {
  word: CaptionPageWord
  text: string
  rtl: boolean
  x: number
  top: number
  baselineY: number
  ascent: number
  descent: number
  /** Of the blank beside it. */
  spaceWidth: number
  cssFont: string
  fontSize: number
  letterSpacing: number
  color: string
  fill?: CaptionWordStyle['fill']
  underline: boolean
  opacity: number
  /** Degrees. */
  rotation: number
  scale: number
  translateX: number
  translateY: number
  backgroundColor?: string
  backgroundRadius: number
  backgroundPadding: number
}

export interface CaptionPageLayout {
  words: CaptionWordBox[]
  totalHeight: number
  /** Behind all lines; only with a background colour. */
  background?: Rect
}

/** One caption page on a frame, in canvas px. */
export interface CaptionPlacement {
  itemId: string
  cueId: string
  bounds: { left: number; top: number; width: number; height: number }
  boxCentreY: number
}

/** The letters selected on the canvas. */
export interface RichTextRange {
  text: string
  values: Partial<TextSpan>
  style(patch: Partial<TextSpan>): void
  clear(): void
  deselect(): void
}
