/*
 * Judges where captions sit on the picture and whether their words stand out from it.
 * placedCaptions has to run first: it lays out the lines at some cue starts and files their boxes
 * by timeline frame, and both checks take that result. The place check works from the boxes and
 * needs no rendering; the contrast check renders frames without text and compares the ink with
 * what lies behind each box. Findings point at the clip the captions were made from, unless the
 * captions were imported.
 */
import { safeAreaRect } from '@quobrix/agent-core/safe-areas'
import { firstOf } from '@/base/known-entries'
import type { CaptionItem } from '@/document/records'
import { frameOfCueTime } from '@/document/values/cue-times'
import { buildCaptionTextItem } from '@/text/captions/pages'
import { captionLookOf, resolveCaptionRecipe } from '@/text/captions/recipes'
import type { CaptionPlacement } from '@/text/records'
import { backgroundLuminanceRange, type RenderFrame } from '../../perception/backdrops'
import { colourAlpha, colourLuminance } from '../../perception/css-colour'
import { evaluateFrame } from '../../perception/frame-evaluation'
import { withoutTextLayers } from '../../perception/solo-layers'
import type { ReviewFinding, ReviewTimeline } from '../../records'
import { pickEvenly } from '../frame-sampling'
import { contrastRatio } from '../layer-checks'
import { captionPlacement } from './caption-boxes'

/** A caption with its lines at some of its frames. */
interface PlacedCaption {
  item: CaptionItem
  /** By timeline frame. */
  pages: ReadonlyMap<number, CaptionPlacement>
}

/** Of the height: a taller frame is a phone's. */
const VERTICAL_SHAPE = 1.5
/** Shares of the height that platforms cover. */
const PROFILE_BAR = 0.12
/**
 * Measured from the top, as the bar is: lines may reach down to here, and the lowest quarter
 * counts as covered.
 */
const DESCRIPTION = 0.75
/** A talking head's face, head to chin, in the picture of its clip. */
const FACE = { top: 0.16, bottom: 0.42 }
const FACE_GAP = 0.02
/** Per cent of the height: a taller box has no place. */
const MAX_BOX_PERCENT = 88
const MAX_PAGES = 8

const PLATE_ALPHA_MIN = 0.5
const MIN_INK_ALPHA = 0.5
/**
 * With the usual contrast formula, 0.18 is about equally far from black (0.23 / 0.05 = 4.6) and
 * from white (1.05 / 0.23 = 4.6).
 */
const LIGHT_LUMINANCE = 0.18
const CAPTION_CONTRAST_MIN = 4.5
const CAPTION_CONTRAST_SHADOWED = 3
const MAX_CONTRAST_FRAMES = 12
/** px, of the longer side. */
const BACKDROP_EDGE = 480

/** Captions where platforms, screens or a face are in the way. */
export function checkCaptionPlaces(
  captions: readonly PlacedCaption[],
  view: ReviewTimeline,
): ReviewFinding[] {
  return captions.flatMap(({ item, pages }) => {
    const bounds = [...pages.values()].map((page) => page.bounds)
    if (bounds.length === 0) return []
    // The span runs from the highest top to the lowest bottom of the sampled pages, so an item
    // yields at most one finding. Without pages Math.min would give Infinity, hence the return
    // above.
    const top = Math.min(...bounds.map((page) => page.top))
    const bottom = Math.max(...bounds.map((page) => page.top + page.height))
    const isVertical = view.height >= VERTICAL_SHAPE * view.width
    const problem = isVertical ? verticalProblem(item, top, bottom, view) : screenProblem(top, bottom, view)
    return problem ? [{ category: 'composition', ...problem, ...placeOf(item) } as ReviewFinding] : []
  })
}

/** Captions that do not stand out from the picture behind them. */
export async function checkCaptionContrast(
  placed: readonly PlacedCaption[],
  view: ReviewTimeline,
  renderFrame: RenderFrame,
): Promise<ReviewFinding[]> {
  const captions = placed.flatMap((caption) => {
    const ink = inkOf(caption.item)
    return ink ? [{ ...caption, ...ink }] : []
  })
  // Frames are merged over the captions and sorted as numbers; the default sort compares text and
  // would put 100 before 20.
  const shown = [...new Set(captions.flatMap(({ pages }) => [...pages.keys()]))].sort((a, b) => a - b)
  // Otherwise the caption's own letters would count as part of what is behind them.
  const background = withoutTextLayers(view)
  const ratios = new Map<CaptionItem, { frame: number; ratio: number }[]>()
  for (const frame of pickEvenly(shown, MAX_CONTRAST_FRAMES)) {
    const picture = await renderFrame(frame, BACKDROP_EDGE, background)
    for (const { item, pages, luminance } of captions) {
      const page = pages.get(frame)
      const behind = page && backgroundLuminanceRange(picture, page.bounds, view)
      if (!behind) continue
      // The worst case counts: light words are held against the brightest part behind them, dark
      // words against the darkest.
      const ratio = contrastRatio(luminance, luminance > LIGHT_LUMINANCE ? behind.high : behind.low)
      ratios.set(item, [...(ratios.get(item) ?? []), { frame, ratio }])
    }
  }
  return captions.flatMap(({ item, luminance, isShadowed }): ReviewFinding[] => {
    const measured = (ratios.get(item) ?? []).sort((a, b) => a.ratio - b.ratio)
    // The list is ascending, so its first entry is the worst frame and this one the middle, the
    // upper of two for an even count: 1.2, 2, 5 and 6 give 5, which passes. One bad frame among
    // several does not fail a caption.
    const median = measured[Math.floor(measured.length / 2)]
    if (!median || median.ratio >= (isShadowed ? CAPTION_CONTRAST_SHADOWED : CAPTION_CONTRAST_MIN)) return []
    const tone = luminance > LIGHT_LUMINANCE ? 'light' : 'dark'
    const message = `the captions are ${tone} words on a ${tone} frame, about ${median.ratio.toFixed(1)}:1 against what is behind them (captions need ${CAPTION_CONTRAST_MIN}:1): pick a caption style with a plate or the opposite ink for this background, or add an outline`
    const about = { category: 'typography', code: 'caption_contrast', severity: 'fail' } as const
    // frame has to follow the spread: placeOf sets it to the start of the item, and the worst
    // measured frame replaces that.
    return [{ ...about, message, ...placeOf(item), frame: firstOf(measured).frame }]
  })
}

/** The pages at the beginning of some of their lines. Pauses between pages, as each is laid out. */
export function* placedCaptions(view: ReviewTimeline): Generator<void, PlacedCaption[]> {
  const { items, tracks, fps } = view
  const hidden = new Set(tracks.flatMap(({ id, visible }) => (visible ? [] : id)))
  const captions: PlacedCaption[] = []
  for (const item of items) {
    if (item.type !== 'subtitle' || item.hidden || hidden.has(item.trackId)) continue
    const { canvas, transformOf } = evaluateFrame(view, item.from)
    const box = transformOf(item)
    const starts = item.cues.filter((cue) => !cue.hidden).map((cue) => frameOfCueTime(cue.startSeconds, fps))
    const pages = new Map<number, CaptionPlacement>()
    for (const frame of pickEvenly(starts, MAX_PAGES)) {
      // Cue starts count from the start of the item: local frame 60 of an item from frame 30 is
      // filed under 90. Cues that begin at or after the end of the item are passed over.
      const page = frame < item.durationInFrames && captionPlacement(item, box, frame, canvas)
      if (page) pages.set(item.from + frame, page)
      yield
    }
    captions.push({ item, pages })
  }
  return captions
}

type Problem = Pick<ReviewFinding, 'code' | 'severity' | 'message'>

/**
 * The first problem wins: the platform's bars before the face, and the top bar before the bottom.
 * In a height of 480 px the lines must lie between 57.6 and 360 px.
 */
function verticalProblem(
  item: CaptionItem,
  top: number,
  bottom: number,
  view: ReviewTimeline,
): Problem | undefined {
  const { height } = view
  const span = tellSpan(top, bottom, height)
  const isUnderBar = top < PROFILE_BAR * height
  if (isUnderBar || bottom > DESCRIPTION * height) {
    const cover = isUnderBar ? 'profile bar (top 12 %)' : 'description and buttons (bottom 25 %)'
    const advice = placeAdvice(top, bottom, height, { from: 100 * PROFILE_BAR, to: 100 * DESCRIPTION })
    const message = `captions span ${span} of the height, under the platform's ${cover}; keep the lines between 12 % and 75 %: ${advice}`
    return { code: 'captions_unsafe', severity: 'fail', message }
  }
  const face = faceBand(item, view)
  // For a clip that fills 480 px the face runs from 76.8 to 201.6 px, and lines are clear of it
  // from 211.2 px on. Whatever gets past this line starts higher than that, so placeAdvice sends
  // it down, not up.
  if (!face || top >= face.bottom + FACE_GAP * height || bottom <= face.top) return undefined
  const below = { from: (100 * face.bottom) / height + 100 * FACE_GAP, to: 100 * DESCRIPTION }
  const message = `captions span ${span}, over or touching the speaker's face, which runs about ${tellSpan(face.top, face.bottom, height)} of the height head to chin (estimated from how the clip is framed); move them below it: ${placeAdvice(top, bottom, height, below)}; or check the frame`
  return { code: 'captions_over_face', severity: 'warn', message }
}

function screenProblem(top: number, bottom: number, view: ReviewTimeline): Problem | undefined {
  const { height } = view
  const safe = safeAreaRect('title', view)
  if (top >= safe.top && bottom <= safe.top + safe.height) return undefined
  // The top margin stands for both ends: a middle of 90 % gives 5, and so a band from 5 to 95.
  const margin = (100 * safe.top) / height
  const advice = placeAdvice(top, bottom, height, { from: margin, to: 100 - margin })
  const message = `captions span ${tellSpan(top, bottom, height)} of the height, outside the title-safe area (the middle ${Math.round(100 - 2 * margin)} %), where screens may crop them: ${advice}`
  return { code: 'captions_unsafe', severity: 'fail', message }
}

/** Where the middle of the lines would be clear of both ends of a band, per cent of the height. */
function placeAdvice(
  top: number,
  bottom: number,
  height: number,
  band: { from: number; to: number },
): string {
  const size = (100 * (bottom - top)) / height
  // The 2 keeps one per cent free at each end, the same one that the centre below adds or takes
  // off. Between 12 and 75 a box may be 61 % high.
  if (size > Math.min(MAX_BOX_PERCENT, band.to - band.from - 2)) {
    return 'make them smaller or fewer lines first (set_caption_style fontSizeMultiplier, or a style with fewer lines)'
  }
  const isAbove = (100 * top) / height < band.from
  // Rounded into the band. Between 12 and 75, lines of 6 % that sit too low go to floor(75 − 3 −
  // 1) = 71 and span 68 to 74; too high, they go to ceil(12 + 3 + 1) = 16.
  const centre = isAbove ? Math.ceil(band.from + size / 2 + 1) : Math.floor(band.to - size / 2 - 1)
  return `set_caption_style centerYPercent ${centre}`
}

/** Where the head of somebody who speaks to the camera is; nothing for sound without a picture. */
function faceBand(
  { source, from }: CaptionItem,
  view: ReviewTimeline,
): { top: number; bottom: number } | undefined {
  const clip = view.items.find(({ id }) => id === source.clipId)
  if (clip?.type !== 'video' || clip.hidden) return undefined
  // The later of the two starts, so that a clip which begins after the captions is not measured
  // before it shows.
  const { canvas, transformOf } = evaluateFrame(view, Math.max(clip.from, from))
  const { y, height } = transformOf(clip)
  // y is the distance of the clip's middle from the middle of the canvas, hence the two halves.
  const top = canvas.height / 2 + y - height / 2
  return { top: top + FACE.top * height, bottom: top + FACE.bottom * height }
}

/** The luminance of the words; nothing where a plate or an outline sets them off, or where their colour is unknown. */
function inkOf(item: CaptionItem): { luminance: number; isShadowed: boolean } | undefined {
  const presentation = captionLookOf(item)
  const recipe = resolveCaptionRecipe(presentation)
  if (!recipe) return undefined
  const text = buildCaptionTextItem(item, presentation, undefined, recipe)
  const plates = [text.backgroundColor, recipe.wordStyles.default?.backgroundColor]
  const isPlated = plates.some((color) => color && colourAlpha(color) >= PLATE_ALPHA_MIN)
  if (isPlated || (text.stroke?.width ?? 0) > 0) return undefined
  const luminance = colourLuminance(text.color ?? '#ffffff', MIN_INK_ALPHA)
  // Black ink has luminance 0, so the test is for undefined and not for a falsy value.
  return luminance === undefined ? undefined : { luminance, isShadowed: text.textShadow !== undefined }
}

function placeOf({ from, source }: CaptionItem): Pick<ReviewFinding, 'frame' | 'itemId'> {
  const isImported = source.type === 'subtitle-import'
  return { frame: from, ...(source.clipId && !isImported && { itemId: source.clipId }) }
}

function tellSpan(top: number, bottom: number, height: number): string {
  return `${Math.round((100 * top) / height)}–${Math.round((100 * bottom) / height)} %`
}
