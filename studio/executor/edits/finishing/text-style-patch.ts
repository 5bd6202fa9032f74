/*
 * Checks a set of text settings and turns it into a patch for one text layer. In the patch, a key
 * with the value undefined takes the stored setting away, while an absent key leaves it as it is.
 * Some settings pull others along: a new family affects features and axes, and a path is computed
 * for the writing mode that will apply. With the scope all_spans, the same look is also copied
 * into the spans.
 */
import type { FinishingOperation } from '@quobrix/agent-core/operations/finishing'
import type { TextStyle } from '@quobrix/agent-core/operations/text-styles'
import type { ItemPatch } from '@/document/core/item-patch'
import type { SpanStyle, TextItem } from '@/document/records'
import { normalizeTextCaret } from '@/document/records/presets'
import { normalizeTextCounter, normalizeTextPath } from '@/document/records/text'
import { textDefaults } from '@/document/values/text-spans'
import { reconcileFontFeatures } from '@/text/fonts/catalogue'
import { counterFromText } from '@/text/layout/counter'
import { setTextPath } from '@/text/layout/text-path'
import { setWritingMode } from '@/text/layout/vertical'
import { refuseInvalid } from '../../core/errors'
import { checkFontFamily, checkFontSettings } from './font-checks'

export type SetTextStyle = Extract<FinishingOperation, { type: 'set_text_style' }>

/** What every span has of its own; the rest belongs to the whole text. */
const SPAN_FIELDS = [
  'fontFamily',
  'fontSize',
  'fontWeight',
  'fontStyle',
  'underline',
  'strikethrough',
  'color',
  'letterSpacing',
] as const satisfies readonly (keyof SpanStyle)[]

/** Stored only where they differ from what a text has anyway. */
const FIELDS_WITH_DEFAULT = ['textFit', 'textWrap', 'textOverflow', 'textOrientation'] as const

export function checkTextStyle(item: TextItem, style: TextStyle): void {
  // Only undefined counts as not given; null is a request to reset and passes.
  if (Object.values(style).every((value) => value === undefined)) {
    refuseInvalid('Specify a text style setting.')
  }
  checkFontFamily(style.fontFamily, '/style')
  // Features and axes without a family in the request are judged by the layer's own family or the
  // default one.
  checkFontSettings([style.fontFamily ?? item.fontFamily ?? textDefaults.fontFamily], style, '/style')
  if (style.textPath) checkTextPath(style.textPath)
}

export function textStylePatch(item: TextItem, { style, scope }: SetTextStyle): ItemPatch {
  // These five need more than a copy and are handled one by one; in the plain rest, null simply
  // becomes undefined.
  const { counter, caret, textPath, writingMode, textDirection, ...plain } = style
  // Computed ahead of the patch, because the path below must be set on the item as it will be
  // turned.
  const turned = writingMode && setWritingMode(item, writingMode)
  // The order matters, as later spreads win. The plain values come first, so that defaults can
  // then be blanked out and font settings adjusted. A counter or caret given in part is laid over
  // the present one, and null removes it; a text without a counter starts from the one read out of
  // its letters.
  const patch: Partial<TextItem> = {
    ...(Object.fromEntries(
      Object.entries(plain).map(([field, value]) => [field, value ?? undefined]),
    ) as Partial<TextItem>),
    ...defaultsLeftOut(style),
    ...fontSettings(item, style),
    ...(textDirection && { textDirection: textDirection === 'auto' ? undefined : textDirection }),
    ...turned,
    ...(textPath !== undefined && setTextPath({ ...item, ...turned }, normalizeTextPath(textPath) ?? null)),
    ...(counter !== undefined && {
      textCounter:
        counter === null
          ? undefined
          : normalizeTextCounter({ ...(item.textCounter ?? counterFromText(item.text)), ...counter }),
    }),
    ...(caret !== undefined && {
      textCaret:
        caret === null
          ? undefined
          : normalizeTextCaret({ ...item.textCaret, ...caret, color: caret.color ?? undefined }),
    }),
    ...(scope === 'all_spans' && spanPatch(item, style)),
  }
  return patch as ItemPatch
}

function checkTextPath({ shape, vertices, closed, bend }: NonNullable<TextStyle['textPath']>): void {
  if (shape !== 'custom' && (vertices || closed !== undefined)) {
    refuseInvalid('vertices and closed shape a custom textPath only.')
  }
  if (bend !== undefined && shape !== 'arc' && shape !== 'wave') {
    refuseInvalid('bend shapes an arc or wave textPath only.')
  }
  // Positions become strings so that equal points count once. The points 0,0 and 0,0 and 5,5 make
  // 2 places: enough for an open path, too few for a closed one. Missing vertices give 0 places
  // and are refused for a custom shape.
  const places = new Set(vertices?.map(({ position }) => position.join()))
  if (shape !== 'custom' || places.size >= (closed ? 3 : 2)) return
  refuseInvalid('A custom textPath needs vertices in at least 2 different places (3 when it is closed).')
}

function defaultsLeftOut(style: TextStyle): Partial<TextItem> {
  // A field that was not requested is undefined and matches no default, so only an explicit
  // default value is turned into undefined.
  const usual = FIELDS_WITH_DEFAULT.filter((field) => style[field] === textDefaults[field])
  return Object.fromEntries(usual.map((field) => [field, undefined]))
}

/** Another family keeps what it offers of the features and axes that are set. */
function fontSettings(item: TextItem, { fontFamily, fontFeatures, fontAxes }: TextStyle): Partial<TextItem> {
  // Without a change of family there is nothing to reconcile, and the stored features and axes
  // stay untouched.
  if (!fontFamily || fontFamily === item.fontFamily) return {}
  // What the request sets itself is left out of the result, as this spread comes after the plain
  // values and would override them.
  const kept = reconcileFontFeatures(fontFamily, item)
  return {
    ...(fontFeatures === undefined && { fontFeatures: kept.fontFeatures }),
    ...(fontAxes === undefined && { fontAxes: kept.fontAxes }),
  }
}

function spanPatch({ textSpans }: TextItem, style: TextStyle): Partial<TextItem> {
  if (!textSpans?.length) return {}
  // Only given fields are copied; an undefined one would wipe out the value that a span has of its
  // own.
  const given = SPAN_FIELDS.filter((field) => style[field] !== undefined)
  const look: Partial<SpanStyle> = Object.fromEntries(given.map((field) => [field, style[field]]))
  return { textSpans: textSpans.map((span) => ({ ...span, ...look })) }
}
