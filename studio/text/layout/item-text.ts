/*
 * Works out how a text item looks at one frame, then fits its box to the text or lays the text out
 * there. The box fitting and the fit reading both start from evaluateTextStyleAtFrame, so they see
 * the same words and sizes. That function passes copies of the item along in a fixed order:
 * changed words, keyframes, scale, floors, animators whose keys need the item's ids, counter. The
 * item that comes in is left as it is.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { textAnimatorAccess } from '@/animation/properties/text-animator-access'
import type { ExpressionContext } from '@/animation/records'
import { evaluateItemAtFrame } from '@/animation/values/evaluate-item'
import { evaluateLane } from '@/animation/values/interpolation'
import type { Canvas, ItemKeyframes, ItemTransform, TextItem, TextSpan } from '@/document/records'
import { shownTextChange, withTextChange } from '@/document/values/text-changes'
import { textDefaults } from '@/document/values/text-spans'
import { mayHaveFeature } from '../fonts/catalogue'
import type { ResolvedTextStyle, TextBox, TextLayoutResult } from '../records'
import { counterText } from './counter'
import { growBox, neededBoxExtent } from './text-box'
import { createCanvasTextMeasurer, layoutText, sharedTextMeasurer } from './text-layout'
import { resolveTextLayoutStyle, resolveTextSpans } from './text-style'

export { resolveTextLayoutStyle, resolveTextSpans }

/** The item with its animated style, animators, counter and words at a frame of its clip. */
export function evaluateTextStyleAtFrame(
  item: TextItem,
  keyframes: ItemKeyframes | undefined,
  relativeFrame: number,
  context: { fps: number; canvas?: Pick<Canvas, 'width' | 'height'>; expression?: ExpressionContext },
): TextItem {
  const { fps, expression } = context
  // Words change first, so that everything after works on the text of this frame.
  const worded = withTextChange(item, shownTextChange(item, relativeFrame))
  const animate = (base: TextItem) =>
    evaluateItemAtFrame(base, keyframes, relativeFrame, fps, expression) as TextItem
  let animated = animate(worded)
  // Only the change against the item's own scale counts: 2 animated to 3 gives 1.5. An own scale
  // of 0 gives Infinity or NaN, which the test below refuses. The second pass starts again from
  // the unanimated item, so nothing is animated twice.
  const scale = (animated.textStyleScale ?? 1) / (worded.textStyleScale ?? 1)
  // Sizes with keys of their own keep these values whatever the scale is.
  if (scale !== 1 && Number.isFinite(scale)) animated = animate(scaleTextSizes(worded, scale))
  // Read from the inside out. The counter comes last because it drops textCounter and puts plain
  // text in its place.
  return showCounter(animateNamedAnimators(withinFloors(animated), keyframes, relativeFrame, fps))
}

/** The box grown to the text as it reads at that frame. Heights by item id that are known already are taken. */
export function fitTextItemBox(
  item: TextItem,
  transform: ItemTransform,
  at: {
    keyframes?: ItemKeyframes
    relativeFrame: number
    canvas: Canvas
    /**
     * An item without an entry here is measured instead.
     */
    textFitHeights?: ReadonlyMap<string, number>
  },
): ItemTransform {
  const { width, height } = transform
  // A box without area is given back before any work is done on the text.
  if (width <= 0 || height <= 0) return transform
  const shown = evaluateTextStyleAtFrame(item, at.keyframes, at.relativeFrame, at.canvas)
  const measurer = sharedTextMeasurer()
  // A known height of 0 counts too, as only a missing one leads to measuring. Null, from want of a
  // measurer or from neededBoxExtent, leaves the box alone.
  const extent =
    at.textFitHeights?.get(item.id) ?? (measurer && neededBoxExtent(shown, width, height, measurer))
  return extent === null ? transform : growBox(shown, transform, extent)
}

/**
 * Sizes in here are in the units of the layout, except where a field says otherwise.
 */
export interface TextFitReading {
  style: ResolvedTextStyle
  /** As the text was laid out, before its layer's scale. */
  box: TextBox
  layout: TextLayoutResult
  /**
   * Split at white space after the lines are joined by spaces, so a word broken over two lines
   * stands here as two parts.
   */
  words: string[]
  /** Words that were too long for a line. */
  brokenWords: string[]
  /** As drawn, with the scale of the layer. */
  minFontSizePx: number
}

/** What a review of a text's fit needs to know of one frame. */
export function layoutTextItem(
  item: TextItem,
  keyframes: ItemKeyframes | undefined,
  relativeFrame: number,
  canvas: Pick<Canvas, 'width' | 'height' | 'fps'>,
  box: TextBox,
  options: { textParentScale?: Canvas['textParentScale'] },
  context: OffscreenCanvasRenderingContext2D,
): TextFitReading {
  const shown = evaluateTextStyleAtFrame(item, keyframes, relativeFrame, { fps: canvas.fps, canvas })
  // Reflowed text is laid out at the size of the box itself. Otherwise the scale is divided out
  // first and comes back in minFontSizePx: a box 400 wide at scale 2 is laid out at 200, and a 20
  // px run reads as 40.
  const isReflowed = options.textParentScale === 'reflow'
  const scaleX = isReflowed ? 1 : (box.contentScaleX ?? 1)
  const scaleY = isReflowed ? 1 : (box.contentScaleY ?? 1)
  const textBox = { ...box, width: box.width / scaleX, height: box.height / scaleY }
  const layout = layoutText(shown, textBox.width, textBox.height, createCanvasTextMeasurer(context))
  const text = layout.lines.map((line) => line.text)
  // Runs of white space are passed over, so a small space can't set the smallest size. With no
  // visible run the reading is 0, since Math.min of nothing would be Infinity.
  const sizes = layout.lines.flatMap((line) =>
    line.runs.filter((run) => run.text.trim()).map((run) => run.fontSize),
  )
  return {
    style: resolveTextLayoutStyle(shown),
    box: textBox,
    layout,
    words: text.join(' ').split(/\s+/).filter(Boolean),
    brokenWords: brokenWordsOf(layout),
    minFontSizePx: sizes.length > 0 ? Math.min(...sizes) * Math.min(scaleX, scaleY) : 0,
  }
}

/**
 * Puts words back together from the lines that cut them: "extra" and "ordin", both marked as
 * broken, then "ary day" give "extraordinary".
 */
function brokenWordsOf({ lines }: TextLayoutResult): string[] {
  const words: string[] = []
  // The parts of a word still open; empty means that none is.
  let begun = ''
  for (const { text, brokenWord } of lines) {
    // The first broken line gives only what follows its last white space. One straight after it
    // lies wholly inside the same word and is added whole.
    if (brokenWord) begun += begun ? text : (/\S*$/.exec(text)?.[0] ?? '')
    else if (begun) {
      words.push(begun + (/^\S*/.exec(text)?.[0] ?? ''))
      begun = ''
    }
  }
  return words
}

/** Every size of the text by the same factor, those of its spans included. */
export function scaleTextSizes(item: TextItem, factor: number): TextItem {
  // Optional sizes that are unset stay unset, while those with a default are filled in first so
  // that the factor reaches them as well.
  const scaled = (value: number | undefined) => (value === undefined ? undefined : value * factor)
  const { textShadow, stroke } = item
  return {
    ...item,
    fontSize: (item.fontSize ?? textDefaults.fontSize) * factor,
    letterSpacing: (item.letterSpacing ?? textDefaults.letterSpacing) * factor,
    textPadding: (item.textPadding ?? textDefaults.textPadding) * factor,
    backgroundRadius: scaled(item.backgroundRadius),
    paragraphSpacing: scaled(item.paragraphSpacing),
    textIndent: scaled(item.textIndent),
    ...(item.textFit === 'shrink' && {
      minFontSize: (item.minFontSize ?? textDefaults.minFontSize) * factor,
    }),
    ...(textShadow && {
      textShadow: {
        ...textShadow,
        offsetX: textShadow.offsetX * factor,
        offsetY: textShadow.offsetY * factor,
        blur: textShadow.blur * factor,
      },
    }),
    ...(stroke && { stroke: { ...stroke, width: stroke.width * factor } }),
    textSpans: item.textSpans?.map(
      (span): TextSpan => ({
        ...span,
        ...(span.fontSize !== undefined && { fontSize: span.fontSize * factor }),
        ...(span.letterSpacing !== undefined && { letterSpacing: span.letterSpacing * factor }),
      }),
    ),
  }
}

/**
 * Pairs of key and lowest value, in the shape that Object.fromEntries takes, so the pairs that
 * were undercut can be spread over the item as they are.
 */
const FLOORS = [
  ['fontSize', 1],
  ['lineHeight', 0.1],
  ['paragraphSpacing', 0],
  ['textPadding', 0],
  ['backgroundRadius', 0],
] as const

/** Easings may swing a value below what can be drawn. */
function withinFloors(item: TextItem): TextItem {
  // An unset value counts as its floor and so is never low. A paragraphSpacing of -3 keeps its
  // pair here and becomes 0.
  const low = FLOORS.filter(([key, floor]) => (item[key] ?? floor) < floor)
  const { textShadow, stroke } = item
  if (low.length === 0 && !(textShadow && textShadow.blur < 0) && !(stroke && stroke.width < 0)) return item
  return {
    ...item,
    ...Object.fromEntries(low),
    ...(textShadow && { textShadow: { ...textShadow, blur: Math.max(0, textShadow.blur) } }),
    ...(stroke && { stroke: { ...stroke, width: Math.max(0, stroke.width) } }),
  }
}

const ANIMATOR_LANE = 'textAnimator:'

/** Ids of animators in older projects may hold colons: only the item's own ids tell how such a key divides. */
function animateNamedAnimators(
  item: TextItem,
  keyframes: ItemKeyframes | undefined,
  frame: number,
  fps: number,
): TextItem {
  // Each lane writes onto the result of the one before, so several fields of one animator add up.
  let next = item
  for (const { property, keyframes: keys } of keyframes?.properties ?? []) {
    // Keys that parsePropertyKey can read are not handled here, nor are lanes without keys.
    if (!property.startsWith(ANIMATOR_LANE) || keys.length === 0 || parsePropertyKey(property)) continue
    // Tries the prefix of each animator and selector; what remains is the field and may hold no
    // colon. With an animator "a:b", the key "textAnimator:a:b:opacity" leaves "opacity", while an
    // animator "a" would leave "b:opacity" and is refused. If several match, the last one wins.
    const key = (item.textAnimators ?? [])
      .flatMap(({ id, selectors }) => [
        { animatorId: id, prefix: `${ANIMATOR_LANE}${id}:` },
        ...selectors.map((selector) => ({
          animatorId: id,
          selectorId: selector.id,
          prefix: `${ANIMATOR_LANE}${id}:selector:${selector.id}:`,
        })),
      ])
      .findLast(({ prefix }) => property.startsWith(prefix) && !property.slice(prefix.length).includes(':'))
    // No animator or selector of the item fits the key, so the lane has no effect.
    if (!key) continue
    const { prefix, ...ids } = key
    const access = textAnimatorAccess({ kind: 'textAnimator', ...ids, field: property.slice(prefix.length) })
    const base = Number(access.read(next) ?? 0)
    next = access.write(next, evaluateLane(keys, frame, base, fps)) as TextItem
  }
  return next
}

function showCounter(item: TextItem): TextItem {
  if (!item.textCounter) return item
  // Spans were made for the old text, so just the look of the first is kept and laid over the
  // whole number.
  const { textSpans, textCounter, ...rest } = item
  const [look] = textSpans ?? []
  const text = counterText(textCounter)
  const family = look?.fontFamily ?? item.fontFamily ?? textDefaults.fontFamily
  // Digits of equal width keep a running number from shifting. Leaving tabularDigits unset counts
  // as yes, and a tnum among the item's own features wins because it is spread later.
  const hasEvenDigits = textCounter.tabularDigits !== false && mayHaveFeature(family, 'tnum')
  return {
    ...rest,
    text,
    ...(look && { textSpans: [{ ...look, text }] }),
    ...(hasEvenDigits && { fontFeatures: { tnum: 1, ...item.fontFeatures } }),
  } as TextItem
}
