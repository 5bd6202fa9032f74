/*
 * Measures the words of a caption one by one, breaks them into lines and works out the rectangles
 * and matrices of single words. Measuring gives boxes that all stand at x 0; breaking fills lines
 * in reading order, and closing a line returns copies with their x and direction set, in the order
 * seen. The line breaker therefore needs boxes that are already measured. Background padding
 * counts in a line's size, while a word's turn, scale and translation do not.
 */
import { multiply, radians } from '@/animation/values/box-matrix'
import type { Matrix2D, Point, Rect, Size } from '@/base/geometry'
import { lastOf, lookUp } from '@/base/known-entries'
import type { TextItem, TextSpan } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import { GLYPH_MIDDLE_EM } from '../drawing/glyph-painting'
import { analyzeDirections, visualOrderFromLevels } from '../layout/bidi'
import { resolveTextSpans } from '../layout/text-style'
import type { CaptionPageWord, CaptionWordBox, TextMeasurer } from '../records'

/**
 * Shares of the font size, for styles that name none.
 */
const BACKGROUND_RADIUS_EM = 0.18
const BACKGROUND_PADDING_EM = 0.08

/**
 * Its words stand from left to right as seen, which differs from reading order in right-to-left
 * text.
 */
export interface CaptionLine extends Size {
  words: CaptionWordBox[]
  /** From the line's top. */
  baselineOffset: number
}

/** The styled spans of the words at a share of their size. */
export function captionSpans(item: TextItem, words: readonly CaptionPageWord[], scale = 1): TextSpan[] {
  const base = item.fontSize ?? textDefaults.fontSize
  return words.map(({ text, style }) => {
    // The floor of 1 holds before scaling, so a scaled-down caption keeps its proportions. A base
    // of 40 with a multiplier of 1.5 at scale 0.5 gives 30; spacing of 0.1 em is then 3 without
    // scaling again, while 4 px become 2.
    const fontSize = Math.max(1, base * (style.fontSizeMultiplier ?? 1)) * scale
    const spacing = style.letterSpacing ?? item.letterSpacing ?? textDefaults.letterSpacing
    const { fontFamily, fontWeight, fontStyle, color, underline } = style
    return {
      text,
      fontSize,
      letterSpacing: style.letterSpacingEm === undefined ? spacing * scale : style.letterSpacingEm * fontSize,
      fontFamily,
      fontWeight,
      fontStyle,
      color,
      underline,
    }
  })
}

/** Every word by itself; its place comes with its line. */
export function measureCaptionWords(
  item: TextItem,
  words: readonly CaptionPageWord[],
  measurer: TextMeasurer,
  scale = 1,
): CaptionWordBox[] {
  // The spans are read by the words' index below, so there must be one for each word in the same
  // order.
  const spans = resolveTextSpans({ ...item, textSpans: captionSpans(item, words, scale) })
  const lineHeight = item.lineHeight ?? textDefaults.lineHeight
  return words.map((word, at) => {
    const { style } = word
    const { cssFont, fontSize, letterSpacing, color, underline } = spans[at]!
    const font = measurer.fontMetrics(cssFont)
    const height = fontSize * lineHeight
    // Half of what the line height adds to the font's own, negative for tight lines. With 48 px
    // and a font of 32 above and 8 below, it is 4, giving 36 and 12. A shift moves height from one
    // side to the other and keeps the sum.
    const leading = (height - font.ascent - font.descent) / 2
    const shift = (style.baselineShiftEm ?? 0) * fontSize
    return {
      word,
      text: word.text,
      rtl: false,
      x: 0,
      top: 0,
      baselineY: shift,
      height,
      width: measurer.measure(word.text, cssFont, letterSpacing),
      spaceWidth: measurer.measure(' ', cssFont, letterSpacing) + (style.wordSpacingEm ?? 0) * fontSize,
      ascent: font.ascent + leading - shift,
      descent: font.descent + leading + shift,
      cssFont,
      fontSize,
      letterSpacing,
      color,
      underline,
      fill: style.fill,
      opacity: style.opacity ?? 1,
      rotation: style.rotation ?? 0,
      scale: 1,
      translateX: (style.translateXEm ?? 0) * fontSize,
      translateY: (style.translateYEm ?? 0) * fontSize,
      backgroundColor: style.backgroundColor,
      backgroundRadius: (style.backgroundRadiusEm ?? BACKGROUND_RADIUS_EM) * fontSize,
      backgroundPadding: (style.backgroundPaddingEm ?? BACKGROUND_PADDING_EM) * fontSize,
    }
  })
}

/** Lines no wider than this, as far as their words allow. */
export function breakCaptionLines(boxes: readonly CaptionWordBox[], available: number): CaptionLine[] {
  const lines: CaptionWordBox[][] = []
  let width = 0
  for (const box of boxes) {
    const line = lines.at(-1)
    const last = line?.at(-1)
    // Zero for the very first word, which opens a line however wide it is.
    const wider = last ? width + gapBetween(last, box) + box.width : 0
    const breakAfter = last?.word.breakAfter
    // With 100 available and gaps of 10, words of 50 and 40 fit exactly, and a following 30 would
    // make 140 and breaks. A "none" on the word before holds the two together even when too wide.
    const isTooWide = breakAfter !== 'none' && wider + backgroundReach(box) > available
    if (!line || breakAfter === 'line' || isTooWide) {
      lines.push([box])
      width = box.width
    } else {
      line.push(box)
      width = wider
    }
  }
  // Directions are found over the whole caption, not line by line, so a break does not change
  // them.
  const text = boxes.map((box) => box.text).join(' ')
  const levels = analyzeDirections(text, undefined)?.levels
  let offset = 0
  const levelOf = new Map(
    boxes.map((box) => {
      const level = levels?.[offset] ?? 0
      // The one more is the blank of the join above, there even for words shown without a gap. The
      // level at a word's first character stands for the whole word.
      offset += box.text.length + 1
      return [box, level]
    }),
  )
  return lines.map((line) => closeLine(line, levelOf))
}

/** How far the word's own background stands out around it. */
export function backgroundReach(box: CaptionWordBox): number {
  return box.backgroundColor ? box.backgroundPadding : 0
}

export function wordRect({ x, top, width, height }: CaptionWordBox, reach = 0): Rect {
  return { x: x - reach, y: top - reach, width: width + 2 * reach, height: height + 2 * reach }
}

/** Turned and scaled about its middle, and moved. */
export function captionWordMatrix(box: CaptionWordBox): Matrix2D {
  const { x, width, baselineY, fontSize, rotation, scale, translateX, translateY } = box
  // The pivot lies above the baseline, near the middle of the glyphs, so a shifted word still
  // turns about itself.
  return turnAbout({ x: x + width / 2, y: baselineY - GLYPH_MIDDLE_EM * fontSize }, rotation, scale, {
    x: translateX,
    y: translateY,
  })
}

/** Degrees and a factor about a point, then a way in px. */
export function turnAbout(pivot: Point, rotation: number, scale: number, moved: Point): Matrix2D {
  const cos = Math.cos(radians(rotation)) * scale
  const sin = Math.sin(radians(rotation)) * scale
  const turn = { a: cos, b: sin, c: -sin, d: cos, e: pivot.x + moved.x, f: pivot.y + moved.y }
  // The pivot is brought to the origin first, then turned, scaled and put back. About (10, 0), 90
  // degrees and a factor of 2 take (11, 0) to (10, 2). The final move is neither turned nor
  // scaled.
  return multiply(turn, { a: 1, b: 0, c: 0, d: 1, e: -pivot.x, f: -pivot.y })
}

/** Puts the words side by side in the order in which they are seen. */
function closeLine(
  words: readonly CaptionWordBox[],
  levelOf: ReadonlyMap<CaptionWordBox, number>,
): CaptionLine {
  // Holds indices into the words, by place from the left.
  const order = visualOrderFromLevels(words.map((box) => lookUp(levelOf, box)))
  const reaches = words.map(backgroundReach)
  const above = Math.max(...words.map((box, at) => box.ascent + reaches[at]!))
  const below = Math.max(...words.map((box, at) => box.descent + reaches[at]!))
  let x = 0
  const placed = order.map((index, at) => {
    const box = words[index]!
    const before = order[at - 1]
    if (before !== undefined) {
      // The gap depends on the later word in reading order, so the pair is put back into that
      // order. Seen as 1 then 0, it is still word 1 that tells whether there is a blank.
      const [first, second] = before < index ? [before, index] : [index, before]
      x += gapBetween(words[first]!, words[second]!)
    }
    // Odd levels run from right to left. A copy is placed, and the measured box stays as it was.
    const seen = { ...box, x, rtl: lookUp(levelOf, box) % 2 === 1 }
    x += box.width
    return seen
  })
  return {
    words: placed,
    width: x + (reaches[lastOf(order)] ?? 0),
    height: Math.max(above + below, ...words.map((box) => box.height)),
    baselineOffset: above,
  }
}

/** Halfway between the blanks of the two looks. */
function gapBetween(before: CaptionWordBox, word: CaptionWordBox): number {
  // Blanks of 10 and 20 give 15.
  return word.word.isSpaced ? (before.spaceWidth + word.spaceWidth) / 2 : 0
}
