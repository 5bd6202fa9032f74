import { compositionOf } from '@/audio/mixdown/mix-fixture'
import type { Rect, Size } from '@/base/geometry'
import type { AudioItem, Canvas, CaptionItem } from '@/document/records'
import { canvasAspectLabel, captionSafeBand, platformSafeArea } from '@/document/values/caption-box'
import { bottomOf, rightOf } from '@/executor/perception/layer-edges'
import type { InspectedLayer, InspectedText, LayerEdges } from '@/executor/records'
import { captionPlacement } from '@/executor/review/captions/caption-boxes'
import { checkCaptionsOverContent } from '@/executor/review/frame-checks'
import { createCaptionItem } from '@/text/captions/caption-items'
import { measureCaptionWordRects } from '@/text/captions/draw-captions'
import { captionRecipes } from '@/text/captions/recipes'
import { TextMeasureCache } from '@/text/drawing/measure-cache'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import type { CaptionPlacement } from '@/text/records'

/**
 * The message takes part in telling failures apart, so its wording and rounding decide which ones
 * count as the same.
 */
interface PlacementFailure {
  rule: 'lower_band' | 'safe_area' | 'broken_word' | 'over_content'
  message: string
}

interface CaptionPage {
  canvas: Canvas
  caption: CaptionPlacement
  /** In canvas px; a word that is broken has a rectangle in each of its lines. */
  words: readonly { text: string; rects: readonly LayerEdges[] }[]
  layers: InspectedLayer[]
}

interface Sample {
  name: string
  words: readonly string[]
  emoji?: string
}

const FPS = 30
/**
 * At 30 frames a second a word lasts 12 frames.
 */
const WORD_SECONDS = 0.4
/** px. */
const TOLERANCE = 1
/**
 * From tall to wide: 9:16, 4:5, 1:1, 4:3 and 16:9.
 */
const CANVASES: readonly Size[] = [
  { width: 1080, height: 1920 },
  { width: 1080, height: 1350 },
  { width: 1080, height: 1080 },
  { width: 1440, height: 1080 },
  { width: 1920, height: 1080 },
]
/**
 * The word counts decide how many pages are checked, so a change here alters the totals that
 * callers expect.
 */
const SAMPLES: readonly Sample[] = [
  { name: 'short words', words: 'So this is how we do it at the sea'.split(' ') },
  { name: 'long words', words: 'Unbelievable, the internationalization conference starts here'.split(' ') },
  { name: 'emoji', words: 'Happy new year, everybody'.split(' '), emoji: '🎉' },
]

/** How the looks of captions stand on canvases of all shapes, under a title and a logo. */
export async function checkCaptionPlacements({ recipes }: { recipes?: readonly string[] } = {}): Promise<{
  styles: number
  aspects: number
  pages: number
  failures: (PlacementFailure & { recipe: string; aspect: string; sample: string })[]
}> {
  // Without a list all recipes are taken. An unknown id is passed over silently and shows only as
  // a lower `styles`.
  const chosen = captionRecipes.filter(({ id }) => recipes?.includes(id) ?? true)
  const result = { styles: chosen.length, aspects: CANVASES.length, pages: 0 }
  const failures: Awaited<ReturnType<typeof checkCaptionPlacements>>['failures'] = []
  // One cache serves the whole run, since the same words come back on canvas after canvas.
  const measures = new TextMeasureCache()
  for (const size of CANVASES) {
    const canvas = { ...size, fps: FPS }
    const layers = contentLayers(size)
    for (const { id: recipe } of chosen) {
      for (const sample of SAMPLES) {
        const item = sampleCaption(sample, recipe, size)
        // Must be done before anything is measured, or the widths would be those of a fallback
        // font.
        await registerCompositionFonts(compositionOf([item]))
        const pages = sample.words.flatMap((_, at) => {
          // The middle of the word, clear of the frames where one word gives way to the next: word
          // 0 is looked at in frame 6, word 1 in frame 18.
          const page = layOutPage(item, Math.round((at + 0.5) * WORD_SECONDS * FPS), canvas, measures)
          return page ? [{ ...page, canvas, layers }] : []
        })
        result.pages += pages.length
        // Pages of one sample often share a fault, so equal rule and message count once. Distances
        // are rounded to 0.1 px in the message, so a fault of another size stays separate.
        const found = new Map(
          pages.flatMap(checkCaptionPage).map((failure) => [`${failure.rule} ${failure.message}`, failure]),
        )
        const place = { recipe, aspect: canvasAspectLabel(size.width, size.height), sample: sample.name }
        failures.push(...[...found.values()].map((failure) => ({ ...failure, ...place })))
      }
    }
  }
  return { ...result, failures }
}

/** What is wrong with where one page of captions stands. */
export function checkCaptionPage({ canvas, caption, words, layers }: CaptionPage): PlacementFailure[] {
  // The words are included because they may reach beyond the caption's own bounds.
  const boxes = [caption.bounds, ...words.flatMap(({ rects }) => rects)]
  const top = Math.min(...boxes.map((box) => box.top))
  const safe = platformSafeArea(canvas.width, canvas.height)
  const band = captionSafeBand(canvas.width, canvas.height)
  // How far the boxes go beyond each edge, positive when outside. Top and bottom are held against
  // the caption band, the sides against the platform's area. The keys end up in the messages, and
  // their order is the order of the failures.
  const past = {
    top: band.top - top,
    bottom: Math.max(...boxes.map(bottomOf)) - band.bottom,
    left: safe.left - Math.min(...boxes.map((box) => box.left)),
    right: Math.max(...boxes.map(rightOf)) - rightOf(safe),
  }
  const failures: PlacementFailure[] = []
  // On a canvas 1920 high the middle is 960: a top of 959 passes, 958 is reported as 49.9 %.
  if (canvas.height / 2 - top > TOLERANCE) {
    const down = `${((top / canvas.height) * 100).toFixed(1)} %`
    failures.push({ rule: 'lower_band', message: `the lines start ${down} down, above the frame's middle` })
  }
  for (const [edge, distance] of Object.entries(past)) {
    if (distance <= TOLERANCE) continue
    const message = `the lines run ${distance.toFixed(1)} px past the safe area's ${edge} edge`
    failures.push({ rule: 'safe_area', message })
  }
  for (const { text, rects } of words) {
    if (rects.length < 2) continue
    failures.push({ rule: 'broken_word', message: `"${text}" breaks over ${rects.length} lines` })
  }
  const covered = checkCaptionsOverContent(layers, { captions: [caption], canvas })
  return [...failures, ...covered.map(({ message }) => ({ rule: 'over_content' as const, message }))]
}

/** Null while the captions say nothing. */
function layOutPage(
  item: CaptionItem,
  frame: number,
  canvas: Canvas,
  textMeasureCache: TextMeasureCache,
): Pick<CaptionPage, 'caption' | 'words'> | null {
  // A missing part of the transform counts as 0, which puts the box at the canvas centre.
  const { x = 0, y = 0, width = 0, height = 0 } = item.transform ?? {}
  const box = { x, y, width, height }
  const caption = captionPlacement(item, box, frame, canvas)
  if (!caption) return null
  // The transform gives the offset of the box's centre from the canvas centre, whereas the edges
  // need its top left corner. A box 800 wide at x 0 on a canvas of 1080 starts at 540 - 400 = 140.
  // The word rectangles are relative to this corner.
  const corner = { x: canvas.width / 2 + x - width / 2, y: canvas.height / 2 + y - height / 2 }
  const words = measureCaptionWordRects(
    item,
    box,
    { canvasSettings: canvas, textMeasureCache },
    { relativeFrame: frame, durationInFrames: item.durationInFrames, fps: canvas.fps },
  )
  return { caption, words: words.map(({ text, rect }) => ({ text, rects: [edgesOf(rect, corner)] })) }
}

function edgesOf({ x, y, width, height }: Rect, corner: { x: number; y: number }): LayerEdges {
  return { left: corner.x + x, top: corner.y + y, width, height }
}

/**
 * Builds the caption from a made-up transcript, the way a spoken clip would give it. Ten words
 * make 4 seconds, or 120 frames.
 */
function sampleCaption({ words, emoji }: Sample, recipeId: string, canvas: Size): CaptionItem {
  const endSeconds = words.length * WORD_SECONDS
  const clip: AudioItem = {
    id: 'voice',
    type: 'audio',
    trackId: 'voice',
    mediaId: 'voice',
    label: '',
    from: 0,
    durationInFrames: Math.round(endSeconds * FPS),
    sourceStart: 0,
    sourceFps: FPS,
  }
  // The words follow each other without a gap, so the middle of a word always falls within that
  // word alone.
  const spoken = words.map((text, at) => ({
    id: `word-${at}`,
    text,
    startSeconds: at * WORD_SECONDS,
    endSeconds: (at + 1) * WORD_SECONDS,
  }))
  return createCaptionItem({
    clip,
    cues: [{ id: 'cue', startSeconds: 0, endSeconds, text: words.join(' '), words: spoken, emoji }],
    timelineFps: FPS,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    trackId: 'captions',
    source: { type: 'transcript', mediaId: 'voice', clipId: 'voice' },
    captionPresentation: { recipeId, recipeVersion: 1 },
    label: 'Transcript',
  })!
}

/** A title and a logo in the upper corners of the safe area. */
function contentLayers({ width, height }: Size): InspectedLayer[] {
  const safe = platformSafeArea(width, height)
  const { top } = captionSafeBand(width, height)
  // Taken from the shorter side, so the logo keeps its proportion on tall and wide canvases. At
  // 1080 × 1920 it is 86.4 px; the title gives up one and a half times that, which leaves 43.2 px
  // between the two.
  const logoSide = 0.08 * Math.min(width, height)
  // 3600 frames outlast the longest sample, so the content is there on every page.
  const always = { from: 0, durationInFrames: 3600, opacity: 1, scope: '' }
  const text: InspectedText = {
    words: 4,
    fontSizePx: 0.04 * height,
    lines: 1,
    lastLineWords: 4,
    grewBy: 0,
    overflowX: 0,
    brokenWords: [],
    hiddenLines: 0,
    families: [],
  }
  return [
    {
      ...always,
      id: 'title',
      type: 'text',
      name: 'Hook title',
      text,
      bounds: { left: safe.left, top, width: safe.width - 1.5 * logoSide, height: 0.1 * height },
    },
    {
      ...always,
      id: 'logo',
      type: 'image',
      name: 'Logo',
      bounds: { left: rightOf(safe) - logoSide, top, width: logoSide, height: logoSide },
    },
  ]
}
