/*
 * Fills in what a text item leaves open, so that layout can read complete styles and spans. A
 * span's own value goes before the item's, and the item's before the default. Each resolved span
 * also carries the CSS font string built from its fields, which is rebuilt whenever the size
 * changes.
 */
import type { TextItem, TextSpan } from '@/document/records'
import { isNumber } from '@/document/values/stored-fields'
import { fontWeights, textDefaults } from '@/document/values/text-spans'
import { cssFontOf } from '../fonts/css-font'
import { canvasVariantFamily } from '../fonts/face-variants'
import { fontFallbackFamilies } from '../fonts/fallbacks'
import type { FontRequest, ResolvedSpan, ResolvedTextStyle } from '../records'
import { capsAsDrawn, languageOfLetters } from './letters'

/** The item's style with every field filled in; never fails. */
export function resolveTextLayoutStyle(item: TextItem): ResolvedTextStyle {
  // Numbers that make no sense are replaced, not reported: a limit of 2.7 lines becomes 2, one
  // below 1 means no limit, a minimum size of 0 gives way to the default, and negative padding or
  // paragraph spacing becomes 0.
  const { maxLines, minFontSize } = item
  return {
    lineHeight: item.lineHeight ?? textDefaults.lineHeight,
    letterSpacing: item.letterSpacing ?? textDefaults.letterSpacing,
    textAlign: item.textAlign ?? textDefaults.textAlign,
    verticalAlign: item.verticalAlign ?? textDefaults.verticalAlign,
    paragraphSpacing: Math.max(0, finiteOr(item.paragraphSpacing, 0)),
    textIndent: finiteOr(item.textIndent, 0),
    textFit: item.textFit ?? textDefaults.textFit,
    textWrap: item.textWrap ?? textDefaults.textWrap,
    minFontSize: isNumber(minFontSize) && minFontSize > 0 ? minFontSize : textDefaults.minFontSize,
    ...(isNumber(maxLines) && maxLines >= 1 && { maxLines: Math.floor(maxLines) }),
    textOverflow: item.textOverflow ?? textDefaults.textOverflow,
    writingMode: item.writingMode ?? textDefaults.writingMode,
    textOrientation: item.textOrientation ?? textDefaults.textOrientation,
    textCombineUpright: item.textCombineUpright ?? 0,
    textPadding: Math.max(0, item.textPadding ?? textDefaults.textPadding),
    color: item.color ?? textDefaults.color,
    backgroundColor: item.backgroundColor,
    backgroundRadius: Math.max(0, item.backgroundRadius ?? 0),
    textShadow: item.textShadow,
    stroke: item.stroke,
  }
}

/** The styled spans with every field filled in. Canvases need the variants, readers of outlines don't. */
export function resolveTextSpans(
  item: TextItem,
  { canvasVariants = true }: { canvasVariants?: boolean } = {},
): ResolvedSpan[] {
  const spans: readonly TextSpan[] = item.textSpans ?? [{ text: item.text }]
  // Language and fallback families are chosen with the letters of all spans in view, so a span
  // without telling letters gets the same language as its neighbours.
  const wholeText = spans.map((span) => span.text).join('\n')
  const language = item.textLanguage ?? languageOfLetters(wholeText)
  return spans.map((span) => {
    const caps = span.caps ?? item.caps ?? textDefaults.caps
    const fontFamily = span.fontFamily ?? item.fontFamily ?? textDefaults.fontFamily
    const fontWeightName = span.fontWeight ?? item.fontWeight ?? textDefaults.fontWeight
    const fontFeatures = mergedSettings(item.fontFeatures, span.fontFeatures)
    const fontAxes = mergedSettings(item.fontAxes, span.fontAxes)
    // Fonts are chosen for the letters as caps will draw them, while the span keeps its text as
    // stored; layout applies the caps later.
    const drawnText = capsAsDrawn(span.text, { caps, language })
    // A `wght` axis outranks the weight's name: 650 on the axis wins over a bold name. A name that
    // isn't in the table counts as normal.
    const resolved = {
      text: span.text,
      fontSize: span.fontSize ?? item.fontSize ?? textDefaults.fontSize,
      fontFamily,
      fallbackFamilies: fontFallbackFamilies(fontFamily, drawnText, wholeText, language),
      fontStyle: span.fontStyle ?? item.fontStyle ?? textDefaults.fontStyle,
      fontWeightName,
      fontWeight: fontAxes?.wght ?? fontWeights[fontWeightName] ?? fontWeights.normal,
      fontFeatures,
      fontAxes,
      letterSpacing: span.letterSpacing ?? item.letterSpacing ?? textDefaults.letterSpacing,
      color: span.color ?? item.color ?? textDefaults.color,
      underline: span.underline ?? item.underline ?? textDefaults.underline,
      strikethrough: span.strikethrough ?? item.strikethrough ?? textDefaults.strikethrough,
      caps,
      ...(language && { language }),
      textCombineUpright: item.textCombineUpright ?? (0 as const),
    }
    // Must come before the CSS font is built, because a variant goes to the front of its families.
    const variantFamily = canvasVariants ? canvasVariantFamily(fontRequestOf(resolved), drawnText) : null
    return withCssFont({ ...resolved, ...(variantFamily && { variantFamily }) })
  })
}

/** The same span in another size. */
export function scaleSpan(span: ResolvedSpan, scale: number): ResolvedSpan {
  if (scale === 1) return span
  // The size is part of the CSS font, so the string has to be built anew. Spacing shrinks along,
  // so that widths keep their proportions: 40 px with a spacing of 2 becomes 20 with 1 at a scale
  // of 0.5.
  return withCssFont({
    ...span,
    fontSize: span.fontSize * scale,
    letterSpacing: span.letterSpacing * scale,
  })
}

/** The span with the CSS font that its fields ask for. */
export function withCssFont(span: Omit<ResolvedSpan, 'cssFont'>): ResolvedSpan {
  const { variantFamily, fontFamily, fallbackFamilies } = span
  // The order decides which face draws a letter: later families serve only for letters that the
  // earlier ones lack.
  const families = [...(variantFamily ? [variantFamily] : []), fontFamily, ...fallbackFamilies]
  return { ...span, cssFont: cssFontOf({ ...span, families }) }
}

export function fontRequestOf(
  span: Pick<ResolvedSpan, 'fontFamily' | 'fontWeight' | 'fontStyle' | 'fontFeatures' | 'fontAxes'>,
): FontRequest {
  // Features and axes are left out when unset, instead of being present as undefined.
  return {
    family: span.fontFamily,
    weight: span.fontWeight,
    style: span.fontStyle,
    ...(span.fontFeatures && { features: span.fontFeatures }),
    ...(span.fontAxes && { axes: span.fontAxes }),
  }
}

function mergedSettings(
  own: Record<string, number> | undefined,
  over: Record<string, number> | undefined,
): Record<string, number> | undefined {
  // Merges key by key: `wght` 400 and `wdth` 90 under a span's `wght` 700 give 700 and 90. An
  // empty result becomes undefined, so that it counts as no settings.
  const merged = over ? { ...own, ...over } : own
  return merged && Object.keys(merged).length > 0 ? merged : undefined
}

function finiteOr(value: number | undefined, fallback: number): number {
  // Catches NaN and the infinities, which `??` would let through; zero and negative numbers pass.
  return value !== undefined && Number.isFinite(value) ? value : fallback
}
