import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { Rect } from '@/base/geometry'
import { firstOf, lastOf } from '@/base/known-entries'
import type {
  CaptionCue,
  CaptionItem,
  CaptionPresentation,
  CaptionRecipe,
  CaptionWord,
  CuePresentation,
  Marker,
  TextItem,
  TextSpan,
} from '@/document/records'
import { applyMarkerEmphasis, markerTriggersFor } from '@/document/values/marker-effects'
import { textDefaults } from '@/document/values/text-spans'
import { BoundsBuilder, growByShadow } from '../drawing/text-bounds'
import type {
  CaptionLineBreaker,
  CaptionPageLayout,
  CaptionPageWord,
  CaptionWordBox,
  TextMeasurer,
} from '../records'
import { captionTextBase, parseSubtitleMarkup } from './markup'
import { mergeCuePresentation } from './presentation'
import { captionLookOf, DEFAULT_CAPTION_RECIPE_ID, resolveCaptionRecipe } from './recipes'
import { splitSpokenText } from './spoken-text'
import {
  backgroundReach,
  breakCaptionLines,
  type CaptionLine,
  captionWordMatrix,
  measureCaptionWords,
  wordRect,
} from './word-boxes'
import { dressPage, groupWordsIntoPages, withoutPunctuation } from './word-pages'

/** Longer silences between two cues stay empty. */
const MAX_FILLED_GAP_SECONDS = 1
const EMOJI_FAMILY = 'Noto Color Emoji'
const EMOJI_SIZE = 1.3
const CUE_SIZES = { small: 0.8, medium: 1, large: 1.25 }
/** px that sums of widths may be off by. */
const ROUNDING = 0.01

/** A page of captions as it shows at a moment. */
export interface ShownCaptionPage {
  presentation: CaptionPresentation
  recipe: CaptionRecipe
  /** Its style; the words stand in `words`. */
  textItem: TextItem
  words: CaptionPageWord[]
}

/** The cues that show at a time from the item's first frame; the last one stays through a short silence. */
export function cuesAt(cues: readonly CaptionCue[], seconds: number): CaptionCue[] {
  const spoken = cues.filter((cue) => cue.startSeconds <= seconds && seconds < cue.endSeconds)
  if (spoken.length > 0) return spoken
  const before = cues.findLast((cue) => cue.endSeconds <= seconds)
  const after = cues.find((cue) => cue.startSeconds > seconds)
  const isFilled = before && after && after.startSeconds - before.endSeconds <= MAX_FILLED_GAP_SECONDS
  return isFilled ? [before] : []
}

/** False for hidden cues and for those that a graphic draws. */
export function isCueShown(cue: CaptionCue): boolean {
  return !cue.hidden && cue.drawnBy === undefined
}

/** Of each record the last one made: what is drawn from it is kept by its identity. */
const emphasised = new WeakMap<CaptionItem, { markers: readonly Marker[]; fps: number; item: CaptionItem }>()

/** The captions with the words that markers emphasise; the same record when they emphasise none. */
export function withMarkerEmphasis(item: CaptionItem, markers: readonly Marker[], fps: number): CaptionItem {
  if (markerTriggersFor(markers, item.id, 'emphasis', item.originId).length === 0) return item
  const known = emphasised.get(item)
  if (known?.markers === markers && known.fps === fps) return known.item
  const cues = item.cues.map((cue) => {
    // The plain text of a subtitle file has no words of its own to style.
    if (isPlainCue(item, cue)) return cue
    const spoken = wordsOfCue(cue)
    const words = applyMarkerEmphasis(spoken, item, markers, fps)
    return words === spoken ? cue : { ...cue, words: [...words] }
  })
  const made = { markers, fps, item: { ...item, cues } }
  emphasised.set(item, made)
  return made.item
}

/** Subtitles of a file look as they did there, until somebody gives them, a line or a word a look. */
export function isPlainCue(
  { captionPresentation, source }: CaptionItem,
  { words, presentation }: CaptionCue,
): boolean {
  if (captionPresentation || presentation) return false
  const hasLook = ({ emphasis, style, motion }: CaptionWord) => emphasis || style || motion
  return !words || (source.type === 'subtitle-import' && !words.some(hasLook))
}

/** Equal at times that show the same words alike; null while any of them may move. */
export function subtitleLook(item: CaptionItem, seconds: number): string | null {
  const shown = cuesAt(item.cues, seconds).filter(isCueShown)
  const isMoving = shown.some(({ presentation, words = [] }) => {
    const { caption, word, emoji } = { ...item.captionPresentation?.motion, ...presentation?.motion }
    const motions = [caption, word, emoji, ...words.map((entry) => entry.motion)]
    return motions.some((motion) => motion !== undefined && motion !== 'none')
  })
  if (isMoving) return null
  const leavesGaps = captionLookOf(item).fillGaps === false
  const looks = shown.map((cue) => {
    const words = drawnWords(cue)
    const begun = words.filter((word) => word.startSeconds <= seconds).length
    const ended = leavesGaps && words.filter((word) => word.endSeconds <= seconds).length
    return [cue.id, begun, ended, seconds >= cue.endSeconds]
  })
  return JSON.stringify(looks)
}

/** What a cue shows at a time in a box of this size; null when it shows nothing. */
export function captionPageAt(
  item: CaptionItem,
  cue: CaptionCue,
  seconds: number,
  box: { width: number; height: number },
  measurer: TextMeasurer,
): ShownCaptionPage | null {
  const presentation = mergeCuePresentation(captionLookOf(item), cue.presentation)
  // Another build may know looks that this one does not; the words are to be read all the same.
  const resolved =
    resolveCaptionRecipe(presentation) ??
    resolveCaptionRecipe({ ...presentation, recipeId: DEFAULT_CAPTION_RECIPE_ID })!
  const isPlain = presentation.keywordHighlights === false
  const recipe = isPlain ? { ...resolved, autoEmphasis: undefined } : resolved
  const spoken = drawnWords(cue)
  const words = isPlain ? spoken.map((word) => ({ ...word, emphasis: undefined })) : spoken
  const { alignment } = item.source.type === 'subtitle-import' ? parseSubtitleMarkup(cue.text) : {}
  const textItem = {
    ...buildCaptionTextItem(item, presentation, cue.presentation, recipe),
    ...alignment,
  }
  const { maxLinesPerPage } = recipe.grouping
  const breaker =
    presentation.writingMode === 'vertical-rl'
      ? () => true
      : captionLineBreaker(textItem, box.width, box.height, maxLinesPerPage, measurer)
  const fillGaps = presentation.fillGaps !== false
  if (!fillGaps && seconds >= cue.endSeconds) return null
  const page = captionPageWords(words, seconds, recipe, fillGaps, breaker, item.transcript?.language)
  const { visible = true, sizeMultiplier } = presentation.emoji ?? {}
  const shown = cue.emoji && visible ? addCueEmoji(page, cue.id, cue.emoji, sizeMultiplier) : page
  return shown.length > 0 ? { presentation, recipe, textItem, words: shown } : null
}

/** The words shown at a time, as the recipe writes and styles them. */
export function captionPageWords(
  words: readonly CaptionWord[],
  seconds: number,
  recipe: CaptionRecipe,
  fillGaps: boolean,
  lineBreaker: CaptionLineBreaker,
  language?: string,
): CaptionPageWord[] {
  const written = recipe.punctuation === 'hide' ? withoutPunctuation(words) : words
  const pages = groupWordsIntoPages(written, recipe, lineBreaker, language)
  const page = pages.findLast((entry) => firstOf(entry.words).startSeconds <= seconds) ?? pages[0]
  if (!page) return []
  const isSpoken = seconds >= firstOf(page.words).startSeconds && seconds < lastOf(page.words).endSeconds
  return fillGaps || isSpoken ? dressPage(page, recipe, { seconds, language }) : []
}

/** The emoji stands above the lines. */
function addCueEmoji(
  page: readonly CaptionPageWord[],
  cueId: string,
  emoji: string,
  sizeMultiplier = EMOJI_SIZE,
): CaptionPageWord[] {
  const [first] = page
  if (!first) return []
  const { startSeconds, endSeconds } = first
  const style = { fontFamily: EMOJI_FAMILY, fontSizeMultiplier: sizeMultiplier }
  const word = { id: `${cueId}:emoji`, text: emoji, startSeconds, endSeconds, isSpaced: false, style }
  return [{ ...word, breakAfter: 'line' }, ...page]
}

/** The text item that stands for the captions, in the look of the recipe and of what was chosen over it. */
export function buildCaptionTextItem(
  item: CaptionItem,
  presentation: CaptionPresentation,
  cue: CuePresentation | undefined,
  recipe: CaptionRecipe,
): TextItem {
  const { fontFamily, fontWeight, fontStyle, color } = recipe.wordStyles.default ?? {}
  const background = presentation.background === undefined ? recipe.background : presentation.background
  const base = captionTextBase(item)
  const size = CUE_SIZES[cue?.size ?? 'medium'] * (cue?.fontSizeMultiplier ?? 1)
  const multiplier = Math.min(4, Math.max(0.25, presentation.fontSizeMultiplier ?? 1))
  return {
    ...base,
    fontSize: Math.max(1, (item.fontSize ?? textDefaults.fontSize) * multiplier * size),
    fontFamily: fontFamily ?? base.fontFamily,
    fontWeight: fontWeight ?? base.fontWeight,
    fontStyle: fontStyle ?? base.fontStyle,
    color: color ?? base.color,
    backgroundColor: background === null ? undefined : (background?.color ?? base.backgroundColor),
    backgroundRadius: background?.radius ?? base.backgroundRadius,
    textPadding: background?.padding ?? base.textPadding,
    textAlign: cue?.textAlign ?? recipe.layout?.textAlign ?? item.textAlign,
    verticalAlign: item.verticalAlign,
    lineHeight: cue?.lineHeight ?? recipe.lineHeight,
    stroke: presentation.stroke === null ? undefined : (presentation.stroke ?? recipe.stroke ?? item.stroke),
    textShadow:
      presentation.shadow === null ? undefined : (presentation.shadow ?? recipe.shadow ?? item.textShadow),
  }
}

/** Judges whether words stand in the box without more lines than this. */
function captionLineBreaker(
  item: TextItem,
  boxWidth: number,
  boxHeight: number,
  maxLines: number,
  measurer: TextMeasurer,
): CaptionLineBreaker {
  const available = roomIn(item, boxWidth, boxHeight)
  return (words) => {
    const lines = breakCaptionLines(measureCaptionWords(item, words, measurer), available.width)
    const { width, height } = extentOf(lines)
    return (
      lines.length <= maxLines && width <= available.width + ROUNDING && height <= available.height + ROUNDING
    )
  }
}

/** The words in their lines; they shrink where even one alone would leave the box. */
export function layoutCaptionPage(
  item: TextItem,
  words: readonly CaptionPageWord[],
  boxWidth: number,
  boxHeight: number,
  measurer: TextMeasurer,
): CaptionPageLayout {
  if (words.length === 0) return { words: [], totalHeight: 0 }
  const available = roomIn(item, boxWidth, boxHeight)
  const linesAt = (scale: number) =>
    breakCaptionLines(measureCaptionWords(item, words, measurer, scale), available.width)
  let lines = linesAt(1)
  let scale = Math.min(1, available.width / extentOf(lines).width)
  if (scale < 1) lines = linesAt(scale)
  const { height } = extentOf(lines)
  if (height > available.height + ROUNDING) {
    scale *= available.height / height
    lines = linesAt(scale)
  }
  return placeLines(item, lines, boxWidth, boxHeight)
}

/** What the page covers, px from the box's corner; null without words. */
export function captionInkBounds(layout: CaptionPageLayout, item: TextItem): Rect | null {
  const bounds = new BoundsBuilder()
  bounds.addRect(layout.background)
  for (const box of layout.words) bounds.addRect(wordRect(box, backgroundReach(box)), captionWordMatrix(box))
  return growByShadow(bounds.result(item.stroke?.width ?? 0), item)
}

function placeLines(
  item: TextItem,
  lines: readonly CaptionLine[],
  boxWidth: number,
  boxHeight: number,
): CaptionPageLayout {
  const { textPadding: padding = textDefaults.textPadding, textAlign = 'center', verticalAlign } = item
  const { width, height: totalHeight } = extentOf(lines)
  const free = boxHeight - totalHeight
  const start = verticalAlign === 'top' ? padding : verticalAlign === 'bottom' ? free - padding : free / 2
  const share = textAlign === 'center' ? 0.5 : textAlign === 'right' ? 1 : 0
  const leftOf = (length: number) => padding + (boxWidth - 2 * padding - length) * share
  let top = start
  const words = lines.flatMap((line): CaptionWordBox[] => {
    const left = leftOf(line.width)
    const baseline = top + line.baselineOffset
    top += line.height
    return line.words.map((box) => ({
      ...box,
      x: left + box.x,
      top: baseline - box.ascent,
      baselineY: baseline + box.baselineY,
    }))
  })
  const background = {
    x: leftOf(width) - padding,
    y: start - padding,
    width: width + 2 * padding,
    height: totalHeight + 2 * padding,
  }
  const hasBackground = item.backgroundColor && item.backgroundColor !== 'transparent'
  return { words, totalHeight, ...(hasBackground && { background }) }
}

/** All words of a line, also where a cut divided it: its pages go on over the cut. */
export function drawnWords(cue: CaptionCue): readonly CaptionWord[] {
  const { beside, words = [] } = cue
  return beside ? [...beside, ...words].sort((a, b) => a.startSeconds - b.startSeconds) : wordsOfCue(cue)
}

/** Subtitles of files have no words of their own: their letters share out the time. */
export function wordsOfCue(cue: CaptionCue): readonly CaptionWord[] {
  if (cue.words?.length) return cue.words
  const { spans, plainText } = parseSubtitleMarkup(cue.text)
  const written = spans.map(({ text }) => text).join('')
  const texts = splitSpokenText(plainText)
  const letters = texts.reduce((sum, text) => sum + text.length, 0)
  const secondsPerLetter = (cue.endSeconds - cue.startSeconds) / letters
  let startSeconds = cue.startSeconds
  let place = 0
  return texts.map((text, at): CaptionWord => {
    const endSeconds = startSeconds + text.length * secondsPerLetter
    const start = written.indexOf(text, place)
    place = start + text.length
    const style = lookAt(spans, start)
    const endsLine = /^[^\S\n]*\n/.test(written.slice(place))
    const word = { id: `${cue.id}:${at}`, text, startSeconds, endSeconds }
    startSeconds = endSeconds
    return { ...word, ...(style && { style }), ...(endsLine && { breakAfter: 'line' }) }
  })
}

/** How the letter at a place of the text is marked up. */
function lookAt(spans: readonly TextSpan[], place: number): CaptionWord['style'] {
  let end = 0
  const span = spans.find(({ text }) => {
    end += text.length
    return place < end
  })
  const { color, fontStyle, fontWeight, underline } = span ?? {}
  const style = withoutGaps({ color, fontStyle, fontWeight, underline })
  return Object.keys(style).length > 0 ? style : undefined
}

function extentOf(lines: readonly CaptionLine[]): { width: number; height: number } {
  return {
    width: Math.max(0, ...lines.map((line) => line.width)),
    height: lines.reduce((sum, line) => sum + line.height, 0),
  }
}

function roomIn(
  { textPadding = textDefaults.textPadding }: TextItem,
  width: number,
  height: number,
): { width: number; height: number } {
  return { width: Math.max(1, width - 2 * textPadding), height: Math.max(1, height - 2 * textPadding) }
}
