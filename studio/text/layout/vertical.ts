import { firstOf } from '@/base/known-entries'
import type { TextItem } from '@/document/records'
import { canHaveVariant, canvasVariantFamily } from '../fonts/face-variants'
import { familyOfCluster, hasUprightForms } from '../fonts/fallbacks'
import type {
  DigitCombining,
  LetterCluster,
  ResolvedSpan,
  ResolvedTextStyle,
  TextOrientation,
  TextParagraph,
  WritingMode,
} from '../records'
import { splitLetters } from './letters'
import { fontRequestOf, withCssFont } from './text-style'
import { VERTICAL_ORIENTATIONS } from './vertical-orientations'

/** The class of UAX #50: upright, turned, or upright where the font has a form for it. */
export function verticalOrientationOf(codePoint: number): 'U' | 'Tu' | 'Tr' | 'R' {
  let low = 0
  let high = VERTICAL_ORIENTATIONS.length - 1
  while (low <= high) {
    const middle = (low + high) >> 1
    const [first, last, orientation] = VERTICAL_ORIENTATIONS[middle]!
    if (codePoint < first) high = middle - 1
    else if (codePoint > last) low = middle + 1
    else return orientation
  }
  return 'R'
}

/** Turned, they come closer to where a column has them than upright ones do. */
const LINE_MARKS = /[、。，．]/

/** Whether a letter stands upright in a column; `turnedUpright` tells that its font has a form for it. */
export function isUprightInVertical(
  grapheme: string,
  orientation: TextOrientation,
  turnedUpright: boolean,
): boolean {
  if (orientation !== 'mixed') return orientation === 'upright'
  const kind = verticalOrientationOf(grapheme.codePointAt(0) ?? 0)
  if (kind === 'R') return /[\uFE0F\u20E3]/.test(grapheme)
  return turnedUpright || (kind !== 'Tr' && !LINE_MARKS.test(grapheme))
}

/** The letters of a column; a run of up to `combine` digits shares one cell, a longer one doesn't. */
export function splitClustersForColumns(text: string, combine: DigitCombining): LetterCluster[] {
  const letters = splitLetters(text)
  if (combine === 0) return letters
  const clusters: LetterCluster[] = []
  for (let at = 0; at < letters.length; ) {
    let end = at
    while (end < letters.length && /^\p{Nd}$/u.test(letters[end]!.text)) end++
    const digits = letters.slice(at, end)
    if (digits.length > 1 && digits.length <= combine) {
      clusters.push({
        text: digits.map((digit) => digit.text).join(''),
        index: firstOf(digits).index,
        combined: true,
      })
    } else clusters.push(...(digits.length > 0 ? digits : [letters[at]!]))
    at = Math.max(end, at + 1)
  }
  return clusters
}

/** Every upright cell is as tall as the letters are large. */
export function columnAdvance({
  fontSize,
  letterSpacing,
}: {
  fontSize: number
  letterSpacing: number
}): number {
  return fontSize + letterSpacing
}

/** Gives the letters that stand upright spans of their own, one for each span and family that draws them. */
export function applyUprightSpans(
  paragraphs: readonly TextParagraph[],
  spans: readonly ResolvedSpan[],
  style: ResolvedTextStyle,
): { paragraphs: TextParagraph[]; spans: ResolvedSpan[] } {
  const allSpans = [...spans]
  const wholeText = spans.map((span) => span.text).join('\n')
  const families = new Map<string, string>()
  const uprightVersions = new Map<string, ResolvedSpan>()
  const uprightSpans = new Map<ResolvedSpan, number>()
  const familyOf = (span: ResolvedSpan, cluster: string) => {
    const key = `${span.fontFamily}\n${cluster}`
    const family =
      families.get(key) ??
      familyOfCluster(span.fontFamily, span.fallbackFamilies, cluster, wholeText, span.language)
    families.set(key, family)
    return family
  }
  const uprightVersionOf = (index: number, family: string) => {
    const key = `${index}\n${family}`
    const version = uprightVersions.get(key) ?? uprightSpan(spans[index]!, family, wholeText)
    uprightVersions.set(key, version)
    return version
  }
  const uprightSpanOf = (index: number, family: string) => {
    const version = uprightVersionOf(index, family)
    const known = uprightSpans.get(version)
    if (known !== undefined) return known
    uprightSpans.set(version, allSpans.length)
    allSpans.push({ ...version, turnedSpan: index })
    return allSpans.length - 1
  }
  const placed = paragraphs.map((paragraph): TextParagraph => {
    const styles = [...paragraph.styles]
    for (let start = 0; start < styles.length; ) {
      const index = paragraph.styles[start]!
      let end = start
      while (end < styles.length && paragraph.styles[end] === index) end++
      const span = spans[index]!
      const text = paragraph.text.slice(start, end)
      for (const cluster of splitClustersForColumns(text, style.textCombineUpright)) {
        const family = familyOf(span, cluster.text)
        const hasForms = uprightVersionOf(index, family).variantFamily !== undefined
        const isUpright =
          cluster.combined || isUprightInVertical(cluster.text, style.textOrientation, hasForms)
        if (!isUpright) continue
        const from = start + cluster.index
        styles.fill(uprightSpanOf(index, family), from, from + cluster.text.length)
      }
      start = end
    }
    return { ...paragraph, styles }
  })
  return { paragraphs: placed, spans: allSpans }
}

/** The item patch; a box that is shaped for the old mode turns, with its anchor. */
export function setWritingMode(item: TextItem, mode: WritingMode): Partial<TextItem> {
  const writingMode = mode === 'horizontal-tb' ? undefined : mode
  const { transform } = item
  const wasVertical = (item.writingMode ?? 'horizontal-tb') !== 'horizontal-tb'
  const isVertical = writingMode !== undefined
  if (!transform || wasVertical === isVertical) return { writingMode }
  const { width, height, anchorX, anchorY } = transform
  const isShapedForOldMode = isVertical ? width > height : height > width
  if (!isShapedForOldMode || width <= 0 || height <= 0) return { writingMode }
  return {
    writingMode,
    transform: {
      ...transform,
      width: height,
      height: width,
      ...(anchorX !== undefined && { anchorX: (anchorX * height) / width }),
      ...(anchorY !== undefined && { anchorY: (anchorY * width) / height }),
    },
  }
}

/**
 * Fonts draw brackets and full stops of columns only when asked for their vertical forms. The system's font, which draws
 * where a face can't be had, is not asked.
 */
function uprightSpan(span: ResolvedSpan, family: string, text: string): ResolvedSpan {
  const upright = { ...span, fontFamily: family, upright: true }
  const fontFeatures = { ...span.fontFeatures, vert: 1 }
  const variantFamily = hasUprightForms(family)
    ? canvasVariantFamily(fontRequestOf({ ...upright, fontFeatures }), text)
    : null
  if (!variantFamily || !canHaveVariant(variantFamily)) {
    return withCssFont({ ...upright, variantFamily: undefined })
  }
  return withCssFont({ ...upright, fontFeatures, variantFamily })
}
