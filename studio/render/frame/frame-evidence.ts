import { context2D } from '@/base/canvas-pool'
import type { Composition, TimelineItem } from '@/document/records'
import { textDefaults } from '@/document/values/text-spans'
import type { ExportComposition } from '@/media/records'
import { captionStyleFamilies } from '@/text/captions/recipes'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import { fontFallbackFamilies } from '@/text/fonts/fallbacks'
import { waitForFontsByWidth } from '@/text/fonts/loading'
import { createCompositionRenderer } from './orchestrator'

type CompositionsById = ReadonlyMap<string, Composition>

export interface FrameEvidenceRenderer {
  /** The next frame is drawn on the same canvas. */
  frame(timelineFrame: number): Promise<OffscreenCanvas>
  dispose(): void
}

/** Stills as an export draws them, whatever the preview shows meanwhile. */
export async function createFrameEvidenceRenderer(
  document: ExportComposition,
  compositionById: CompositionsById,
  { longEdge, strictMedia }: { longEdge?: number; strictMedia?: boolean },
  signal: AbortSignal,
): Promise<FrameEvidenceRenderer> {
  signal.throwIfAborted()
  const composition = { ...document, compositionById }
  const { width, height, colorSpace } = composition
  const scale = longEdge === undefined ? 1 : Math.min(1, longEdge / Math.max(width, height))
  const canvas = new OffscreenCanvas(
    Math.max(1, Math.round(width * scale)),
    Math.max(1, Math.round(height * scale)),
  )
  // In memory, where a frame that was read once can no longer go with the GPU.
  const context = context2D(canvas, { colorSpace, willReadFrequently: true })
  const orchestrator = await createCompositionRenderer(composition, canvas, context, { strictMedia })
  try {
    await orchestrator.preload({ signal, opensLate: true })
  } catch (error) {
    orchestrator.dispose()
    throw error
  }
  return {
    async frame(timelineFrame) {
      signal.throwIfAborted()
      await orchestrator.renderFrame(timelineFrame)
      context.getImageData(0, 0, 1, 1)
      await orchestrator.confirmFrame()
      signal.throwIfAborted()
      return canvas
    },
    dispose: () => orchestrator.dispose(),
  }
}

/** One sentence for each font that could not be loaded. */
export async function prepareEvidenceFonts(
  document: ExportComposition,
  compositionById: CompositionsById,
  signal: AbortSignal,
): Promise<string[]> {
  await registerCompositionFonts({ ...document, compositionById })
  signal.throwIfAborted()
  const families = collectUsedFontFamilies([...document.tracks, ...compositionById.values()])
  // What can be had is there by now; waiting for the others would hold up every picture.
  const absent = await waitForFontsByWidth(families, [400], '', 0)
  const missing = new Set(absent.map((pair) => pair.slice(0, pair.lastIndexOf(':'))))
  signal.throwIfAborted()
  return [...missing].map(
    (family) => `The font "${family}" could not be loaded; another one stands in for it.`,
  )
}

/** The families that text asks for and those that stand in for letters which they lack, each once. */
export function collectUsedFontFamilies(tracks: readonly { items: readonly TimelineItem[] }[]): string[] {
  const families = tracks
    .flatMap((track) => track.items)
    .flatMap((item) => {
      if (item.type === 'subtitle') {
        const words = [item.text, ...item.cues.map((cue) => cue.text)].join('')
        return captionStyleFamilies(item).flatMap((family) => [
          family,
          ...fontFallbackFamilies(family, words),
        ])
      }
      if (item.type !== 'text') return []
      const own = item.fontFamily ?? textDefaults.fontFamily
      const named = [own, ...(item.textSpans ?? []).map((span) => span.fontFamily ?? own)]
      return named.flatMap((family) => [
        family,
        ...fontFallbackFamilies(family, item.text, item.text, item.textLanguage),
      ])
    })
  return [...new Set(families)]
}
