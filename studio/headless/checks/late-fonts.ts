/*
 * Draws a text in three states and compares the pictures: in a preview before its font is there,
 * in the same preview after the font was loaded and announced, and in an export renderer made
 * after that. A small difference between the refreshed picture and the export means that the
 * preview caught up, while a large one between the fallback and the export shows that the font
 * made a visible difference at all. The runs go one after another and share the `document.fonts`
 * of the page. A loaded face is not taken out again, so each run works with a family name of its
 * own.
 */
import { createRenderCanvasContext } from '@/base/canvas-pool'
import { createTrack } from '@/document/core/tracks'
import type { CaptionItem, ShapeItem, TextItem, TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import {
  createCompositionRenderer,
  type RenderOptions,
  type RenderOrchestrator,
} from '@/render/frame/orchestrator'
import { notifyFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { DEFAULT_FONT_FAMILY, SHIPPED_FACES } from '@/text/fonts/shipped-faces'

/**
 * Used for the canvas and for the box of the text and the caption, so that these fill the picture.
 */
const SIZE = { width: 360, height: 180 }
/**
 * Wide and narrow letters in turn, as their widths tell fonts apart more clearly than mixed text
 * does.
 */
const LATIN_TEXT = 'MMMMMMMM WWWWWW\niiiiii narrow'

/** Of another font than the one that stands in for it. */
const LATE_FACE = SHIPPED_FACES['Instrument Sans']![0]!

/**
 * Three pictures of frame 0 in the same size, which `largestDifference` needs.
 */
interface LateFontRun {
  fallback: ImageData
  refreshed: ImageData
  exported: ImageData
}

/** Whether text that was drawn before its font came is drawn again as an export draws it. */
export async function checkLateFonts(): Promise<Record<string, number | boolean>> {
  const latin = await drawAroundLoad(lateText('Preview', LATIN_TEXT))
  const emoji = await drawAroundLoad(lateText('Emoji', 'MMMM 🎬 WWWW'))
  const ascii = await drawAroundLoad(lateText('Ascii', '#@%& il.,:; 0123'))
  // Starts out in the default family, so the renderer has already drawn the text once when the
  // late family is first asked for.
  const changed = await drawAroundLoad(lateText('Changed', LATIN_TEXT), DEFAULT_FONT_FAMILY)
  const caption = await drawAroundLoad(lateCaption())
  // Differences run from 0 to 255. The first two compare the picture without the font with those
  // that have it, the others what the refreshed preview and the export make of the same item.
  return {
    fallbackVsExportLargest: largestDifference(latin.fallback, latin.exported),
    fallbackVsRefreshedLargest: largestDifference(latin.fallback, latin.refreshed),
    refreshedVsExportLargest: largestDifference(latin.refreshed, latin.exported),
    changedFontRefreshedVsExportLargest: largestDifference(changed.refreshed, changed.exported),
    captionRefreshedVsExportLargest: largestDifference(caption.refreshed, caption.exported),
    emojiRefreshedVsExportLargest: largestDifference(emoji.refreshed, emoji.exported),
    asciiRefreshedVsExportLargest: largestDifference(ascii.refreshed, ascii.exported),
    videoOnlyFrameCacheKept: await keepsFramesWithoutText(),
  }
}

/** With an `earlierFamily` the text takes on the late one while it is being edited. */
async function drawAroundLoad(
  item: (TextItem | CaptionItem) & { fontFamily: string },
  earlierFamily?: string,
): Promise<LateFontRun> {
  const family = item.fontFamily
  // The composition holds the earlier family throughout; the late one reaches the renderer through
  // the live snapshot alone, as during an edit.
  const stored = earlierFamily ? { ...item, fontFamily: earlierFamily } : item
  // Undefined during the first draw, which then shows the item as stored.
  let live: TimelineItem | undefined
  const pictures = await withRenderer(
    makeComposition(stored),
    { mode: 'preview', getLiveItemSnapshot: () => live },
    async (orchestrator, context) => {
      // Gives the renderer a picture in the earlier family, so that the later draws must replace
      // something drawn before.
      if (earlierFamily) await drawFrame(orchestrator, context)
      live = item
      // Has to come before the face is added, or this picture would show the late font too.
      const fallback = await drawFrame(orchestrator, context)
      // Quoting the address as JSON keeps brackets or spaces in it from ending the `url()` early.
      const face = new FontFace(family, `url(${JSON.stringify(LATE_FACE.src)})`, { weight: LATE_FACE.weight })
      document.fonts.add(await face.load())
      // Sent after the face was added, so that whoever hears the notice and measures again finds
      // the font.
      notifyFontFamiliesLoaded([family])
      return { fallback, refreshed: await drawFrame(orchestrator, context) }
    },
  )
  // The export is rendered once the preview is through, when the face is in `document.fonts`. It
  // is built from `item`, not from `stored`, so it has the late family even where the preview
  // began with another.
  return { ...pictures, exported: await withRenderer(makeComposition(item), { mode: 'export' }, drawFrame) }
}

/** A font that nothing uses must not cost the preview its frames. */
function keepsFramesWithoutText(): Promise<boolean> {
  const composition = { ...makeComposition(plainShape()), width: 96, height: 64 }
  return withRenderer(composition, { mode: 'preview' }, async (orchestrator, context) => {
    // Puts a frame into the cache first, as an empty cache would have nothing to lose.
    await drawFrame(orchestrator, context)
    const cachedFrames = () => orchestrator.getScrubbingCache().getStats().tier2Size
    const before = cachedFrames()
    notifyFontFamiliesLoaded([`Unused ${Date.now()}`])
    // Counted right after the notice, with no drawing in between that could fill the cache again
    // and hide a loss.
    return cachedFrames() === before
  })
}

/** The text's fonts are left as they are, unlike in the renders of the studio. */
async function withRenderer<Result>(
  composition: ExportComposition,
  options: RenderOptions,
  draw: (orchestrator: RenderOrchestrator, context: OffscreenCanvasRenderingContext2D) => Promise<Result>,
): Promise<Result> {
  const canvas = new OffscreenCanvas(composition.width, composition.height)
  const context = createRenderCanvasContext(canvas, {})
  const orchestrator = await createCompositionRenderer(composition, canvas, context, options)
  // The renderer is given up even when preloading or drawing fails. What `draw` returns must
  // therefore outlive it, as the copied pixels of an `ImageData` do.
  try {
    await orchestrator.preload()
    return await draw(orchestrator, context)
  } finally {
    orchestrator.dispose()
  }
}

async function drawFrame(
  orchestrator: RenderOrchestrator,
  context: OffscreenCanvasRenderingContext2D,
): Promise<ImageData> {
  await orchestrator.renderFrame(0)
  const { width, height } = context.canvas
  return context.getImageData(0, 0, width, height)
}

function largestDifference(first: ImageData, second: ImageData): number {
  // Goes over the alpha bytes as well. Values of 200 and 180 at one place give 20, and the largest
  // such gap wins, so a single wrong pixel shows. A shorter second picture would turn the result
  // into NaN.
  return first.data.reduce((largest, value, at) => Math.max(largest, Math.abs(value - second.data[at]!)), 0)
}

function lateFamily(name: string): string {
  // The time keeps a second run on the same page from finding the face of the first, and the name
  // keeps families apart that are made within one millisecond.
  return `Quobrix Delayed ${name} ${Date.now()}`
}

function makeComposition(item: TimelineItem): ExportComposition {
  // The new track takes over the id that the item names, so that the two refer to each other.
  const track = { ...createTrack({ tracks: [], kind: 'video', order: 0 }), id: item.trackId, items: [item] }
  return {
    ...SIZE,
    fps: 30,
    durationInFrames: 2,
    backgroundColor: '#000000',
    textParentScale: 'scale',
    tracks: [track],
    transitions: [],
    keyframes: [],
    compositionById: new Map(),
  }
}

const PLACEMENT = { trackId: 'track', from: 0, durationInFrames: 2 }

function lateText(name: string, text: string): TextItem & { fontFamily: string } {
  return {
    ...PLACEMENT,
    id: 'late-font-text',
    type: 'text',
    label: 'Late font',
    text,
    fontFamily: lateFamily(name),
    color: '#ffffff',
    fontSize: 72,
    fontWeight: 'normal',
    lineHeight: 0.9,
    textFit: 'grow',
    textAlign: 'center',
    verticalAlign: 'middle',
    transform: { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 },
  }
}

function lateCaption(): CaptionItem & { fontFamily: string } {
  // Splits the cue of one second in halves: MMMM from 0 to 0.5, WWWW from 0.5 to 1. Frame 0 thus
  // falls into the first word.
  const words = ['MMMM', 'WWWW'].map((text, at) => ({
    id: text,
    text,
    startSeconds: at / 2,
    endSeconds: (at + 1) / 2,
  }))
  return {
    ...PLACEMENT,
    id: 'recipe-caption',
    type: 'subtitle',
    label: 'Recipe caption',
    source: { type: 'transcript', mediaId: 'media', clipId: 'clip' },
    cues: [{ id: 'cue', startSeconds: 0, endSeconds: 1, text: 'MMMM WWWW', words }],
    captionPresentation: { recipeId: 'clean-highlight', recipeVersion: 1 },
    fontFamily: lateFamily('Caption'),
    fontSize: 72,
    fontWeight: 'bold',
    color: '#ffffff',
    textAlign: 'center',
    lineHeight: 1,
    textPadding: 0,
    transform: { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 },
  }
}

function plainShape(): ShapeItem {
  return {
    ...PLACEMENT,
    id: 'video-only-shape',
    type: 'shape',
    label: 'Video only shape',
    shapeType: 'rectangle',
    fillColor: '#ffffff',
    transform: { x: 0, y: 0, width: 60, height: 40, rotation: 0, opacity: 1 },
  }
}
