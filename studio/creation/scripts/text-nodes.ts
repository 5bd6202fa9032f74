/*
 * Turns the text nodes of a plan into text items and finds the size of their boxes. One style,
 * built from the node, feeds the font loading, the measuring and the item itself, so the three
 * work from the same look. The calls of the plan are gathered by node into the words, numbers and
 * font axes that a text takes on later. Loading reads those words to ask for the right characters,
 * and measuring takes the gathered record to find a box that holds every state.
 */
import type { Size } from '@/base/geometry'
import { firstOf } from '@/base/known-entries'
import type { Placed, TextAnimator, TextCounter, TextItem, TextSpan } from '@/document/records'
import { fontWeights, restyleText, textDefaults } from '@/document/values/text-spans'
import { fontFallbackFamilies } from '@/text/fonts/fallbacks'
import { loadFonts, waitForTextFaces } from '@/text/fonts/loading'
import { counterCharacters, counterText, counterTextVariants } from '@/text/layout/counter'
import { layoutText } from '@/text/layout/text-layout'
import type { TextMeasurer } from '@/text/records'
import type { PlanCall } from './call-schema'
import type { PlacedBase } from './node-items'
import type { NodeOf, ScenePlan } from './plan-schema'

type TextNode = NodeOf<'text'>
type TextStyle = Omit<Partial<TextItem>, 'type'> & { text: string }

export interface MeasuredText extends Size {
  /** As they wrap. */
  lines: string[]
}

const DEFAULT_STAGGER_SECONDS = 0.5
/** A selector of no length would show nothing of its motion. */
const SHORTEST_STAGGER_FRAMES = 0.0001
const MAX_LABEL = 60
/**
 * Stands for no limit in the layout, as a finite number that can still be calculated with.
 */
const UNLIMITED = 1e6

/** The look of the node in the words of the text model. */
function scriptTextStyle(node: TextNode): TextStyle {
  const { content, spans, outline, path, fit, maxLines, background, radius } = node
  // Fields spread in with && are absent when the node leaves them unset, and also when they are 0,
  // as with radius or maxLines. The others get a default, so the style is complete without the
  // node naming them.
  return {
    text: content,
    ...(spans && { textSpans: spans.map(spanOf), spanLayout: 'inline' as const }),
    fontSize: node.fontSize ?? textDefaults.fontSize,
    fontFamily: node.fontFamily ?? textDefaults.fontFamily,
    fontWeight: node.fontWeight ?? 'normal',
    fontStyle: node.italic ? 'italic' : 'normal',
    underline: false,
    color: node.color ?? textDefaults.color,
    textAlign: node.align ?? 'center',
    verticalAlign: 'middle',
    lineHeight: node.lineHeight ?? textDefaults.lineHeight,
    letterSpacing: node.letterSpacing ?? 0,
    textPadding: node.padding ?? 0,
    ...(background && { backgroundColor: background }),
    ...(radius && { backgroundRadius: radius }),
    ...(outline && { stroke: outline }),
    ...(path && { textPath: path }),
    ...(fit && { textFit: fit }),
    ...(maxLines && { maxLines }),
  }
}

/** The box for all that the text will ever read, so that it never changes its size. */
export function measureScriptText(
  node: TextNode,
  widthLimit: number,
  measurer: TextMeasurer,
  heightLimit: number,
  { counted = [], texts = [], axes = [] }: ShownTexts = {},
): MeasuredText {
  const style = scriptTextStyle(node)
  const counter = counterOf(node)
  // A counter with neither a width nor the fit "shrink" is measured without a practical limit, so
  // its number stays unwrapped and its box may grow past widthLimit.
  const limit = counter && node.width === undefined && node.fit !== 'shrink' ? UNLIMITED : widthLimit
  // A counter is measured at its starting value and at every counted one, each with its variants;
  // later texts play no part for it. A count from 0 to 100 on a counter without a value measures
  // 0, 0 and 100, and the repeat does no harm to a maximum.
  const states = counter
    ? [counter.value ?? 0, ...counted].flatMap((value) =>
        [counterText(counter, value), ...counterTextVariants(counter, value)].map((text) => ({
          ...style,
          text,
        })),
      )
    : [style, ...texts.map((text) => ({ ...style, ...restyleText(style, text) }))]
  // Each state is measured plain and once more for each setting of the font axes: 3 states and 2
  // settings give 3 + 2 * 3 = 9 looks.
  const looks = [...states, ...axes.flatMap((fontAxes) => states.map((state) => ({ ...state, fontAxes })))]
  const boxes = looks.map((state) => measureStyle(state, node, limit, heightLimit, measurer))
  // The width and the height may come from different looks. The lines are those of the first look,
  // which is the text or number that the node starts with.
  return {
    width: Math.max(...boxes.map(({ width }) => width)),
    height: Math.max(...boxes.map(({ height }) => height)),
    lines: firstOf(boxes).lines,
  }
}

export function buildScriptTextItem(node: TextNode, base: PlacedBase, fps: number): Placed<TextItem> {
  const { name, animators, content } = node
  const counter = counterOf(node)
  const shown = counter ? counterText(counter) : content
  // The style is spread after the base and so wins where both set a field. Without a name, the
  // label is what the text shows, with runs of white space made one space and cut to MAX_LABEL
  // characters; blank text falls back to "Text".
  return {
    ...base,
    ...scriptTextStyle(node),
    type: 'text',
    ...(counter && { textCounter: counter }),
    ...(animators && { textAnimators: animators.map((animator) => animatorOf(animator, fps)) }),
    label: name ?? (shown.replace(/\s+/g, ' ').trim().slice(0, MAX_LABEL) || 'Text'),
  } as Placed<TextItem>
}

/** What a text reads and how wide its font gets later on. */
export interface ShownTexts {
  counted?: readonly number[]
  texts?: readonly string[]
  axes?: readonly Record<string, number>[]
}

/** By node. */
export function shownTexts(calls: readonly PlanCall[]): Map<string, ShownTexts> {
  const shown = new Map<string, ShownTexts>()
  for (const call of calls) {
    // The lists found so far are copied, because their type is readonly, and the new entry
    // replaces the old one. Several calls on one node therefore add up.
    const { counted = [], texts = [], axes = [] } = shown.get(call.node) ?? {}
    const next = { counted: [...counted], texts: [...texts], axes: [...axes] }
    if (call.recipe === 'text') next.texts.push(...call.texts)
    else if (call.recipe === 'count') next.counted.push(call.from ?? call.to, call.to)
    else if (call.recipe === 'fontAxis') {
      // Both ends of the motion are kept, since the box must hold the text at either. Without a
      // start, the end is entered twice, which costs one more measurement and changes nothing.
      next.axes.push(...[call.from ?? call.to, call.to].map((value) => ({ [call.axis]: value })))
    }
    shown.set(call.node, next)
  }
  return shown
}

/** Every face that the texts of the plan need, before any of them is measured. */
export async function loadScriptFonts({ nodes, animations }: ScenePlan): Promise<void> {
  const texts = nodes.filter((node) => node.kind === 'text')
  if (texts.length === 0) return
  const later = shownTexts(animations)
  const styles = texts.flatMap((node) => {
    const style = scriptTextStyle(node)
    // A counter needs the characters that its numbers can use, not the content of the node. Other
    // texts need their content and each text that a call shows later.
    const counter = counterOf(node)
    const words = counter
      ? [counterCharacters(counter)]
      : [node.content, ...(later.get(node.id)?.texts ?? [])]
    // The content keeps its style and spans as they are; other words get theirs fitted by
    // restyleText.
    return words.map((text) => (text === node.content ? style : { ...style, ...restyleText(style, text) }))
  })
  // Spreading a string splits it by code points, so a character made of a surrogate pair, such as
  // an emoji, stays whole.
  const characters = [...new Set(styles.flatMap(({ text }) => [...text]))].join('')
  // Spans can bring a family and weight of their own, so they are listed beside the style they
  // belong to. A span without a family adds none, as the style already names one.
  const looks = styles.flatMap((style) => [style, ...(style.textSpans ?? [])])
  const families = looks.flatMap(({ fontFamily, text }) =>
    fontFamily ? [fontFamily, ...fontFallbackFamilies(fontFamily, text)] : [],
  )
  const weights = looks.map(({ fontWeight = 'normal' }) => fontWeights[fontWeight])
  await loadFonts([...new Set(families)], [...new Set(weights)], characters)
  // Runs after the fonts have been requested, so that the promise resolves only when the wait for
  // each style is over.
  await Promise.all(styles.map((style) => waitForTextFaces(style)))
}

function measureStyle(
  style: TextStyle,
  node: TextNode,
  widthLimit: number,
  heightLimit: number,
  measurer: TextMeasurer,
): MeasuredText {
  const item = { ...style, type: 'text' } as TextItem
  // A width set on the node beats the limit here and is returned unchanged below; the same goes
  // for its height.
  const limit = node.width ?? widthLimit
  const padding = style.textPadding ?? 0
  if (style.textPath) {
    // The path is taken off for a first layout without limits, which tells how long the text runs
    // when straight. The second layout then follows the path in a box of that width.
    const free = layoutText({ ...item, textPath: undefined }, UNLIMITED, UNLIMITED, measurer)
    const width = node.width ?? Math.min(widthLimit, Math.ceil(widestOf(free.lines)) + 2 * padding + 1)
    const laid = layoutText(item, width, node.height ?? 0, measurer)
    const height = node.height ?? Math.ceil(laid.totalHeight) + 2 * padding
    return { width, height, lines: laid.lines.map(({ text }) => text) }
  }
  const { lines, totalHeight } = layoutText(item, limit, node.height ?? heightLimit, measurer)
  // Negative letter spacing adds twice its size to each line: -3 adds 6 pixels, while 0 or more
  // adds nothing.
  const spacing = 2 * Math.max(0, -(style.letterSpacing ?? 0))
  // The leading 0 keeps the result finite when there are no lines, as Math.max of nothing is
  // -Infinity. A run of 200.3 with a padding of 10 gives 201 + 20 + 1 = 222, unless the limit is
  // smaller.
  const run = Math.max(0, ...lines.map((line) => line.width + spacing + line.indent))
  return {
    width: node.width ?? Math.min(limit, Math.ceil(run) + 2 * padding + 1),
    height: node.height ?? Math.ceil(totalHeight) + 2 * padding,
    lines: lines.map(({ text }) => text),
  }
}

function widestOf(lines: readonly { width: number }[]): number {
  return Math.max(0, ...lines.map(({ width }) => width))
}

function spanOf({ italic, ...span }: NonNullable<TextNode['spans']>[number]): TextSpan {
  // An explicit false becomes "normal", while an unset italic leaves fontStyle out of the span
  // altogether.
  return { ...span, ...(italic !== undefined && { fontStyle: italic ? 'italic' : 'normal' }) }
}

/** Fields at their default are left out. */
function counterOf({ counter }: TextNode): TextCounter | undefined {
  if (!counter) return undefined
  const { grouping, numberStyle, ...rest } = counter
  return {
    ...rest,
    ...(grouping === false && { grouping }),
    ...(numberStyle && numberStyle !== 'en' && { numberStyle }),
  }
}

function animatorOf(
  { id, name = 'Animator', position, opacity, stagger, range }: NonNullable<TextNode['animators']>[number],
  fps: number,
): TextAnimator {
  // A stagger wins over a range when both are given, here and in the selector below. With neither,
  // the selector is a range from 0 to 100 percent, counted by characters.
  const basedOn = (stagger ?? range)?.basedOn ?? 'characters'
  // Times in seconds become frames: at 30 fps a delay of 0.2 is 6 frames, and a stagger without a
  // duration takes 15. An opacity of 0 is kept, because it is compared with undefined.
  return {
    id,
    name,
    enabled: true,
    properties: { ...(position && { position }), ...(opacity !== undefined && { opacity }) },
    selectors: [
      stagger
        ? {
            id: 'stagger',
            type: 'stagger',
            mode: 'add',
            basedOn,
            easing: 'linear',
            delayFrames: (stagger.delay ?? 0) * fps,
            durationFrames: Math.max(
              SHORTEST_STAGGER_FRAMES,
              (stagger.duration ?? DEFAULT_STAGGER_SECONDS) * fps,
            ),
            startFrame: (stagger.start ?? 0) * fps,
            order: stagger.order ?? 'forward',
            direction: stagger.direction ?? 'out',
          }
        : {
            id: 'range',
            type: 'range',
            mode: 'add',
            units: 'percentage',
            basedOn,
            start: range?.start ?? 0,
            end: range?.end ?? 100,
            offset: range?.offset ?? 0,
            amount: 100,
            shape: 'square',
            smoothness: 100,
            easeHigh: 0,
            easeLow: 0,
          },
    ],
  }
}
