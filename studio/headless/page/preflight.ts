/*
 * Checks that a composition has what it needs to be drawn or exported: its fonts, a GPU for
 * effects and transitions, and sound. What can be lived with comes back as a list of warnings,
 * which callers add to their own; what can't is thrown. The checks can run side by side, as none
 * waits for the result of another, except that `refuseSilence` runs `checkSound` first.
 */
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { createLogger } from '@/base/logger'
import { newReason } from '@/base/text-error'
import type { TimelineItem } from '@/document/records'
import { usesGpuEffects } from '@/effects/catalogue'
import { requestCachedDevice } from '@/gpu/device'
import { hasItemsWithSound } from '@/media/export/audio-track'
import { playedTimelines } from '@/media/export/played-timelines'
import type { ExportComposition } from '@/media/records'
import { collectUsedFontFamilies } from '@/render/frame/frame-evidence'
import { getMediaAudioCodecById } from '@/storage/library/media-lookup'
import { registerCompositionFonts } from '@/text/fonts/composition-fonts'
import { waitForFontsByWidth } from '@/text/fonts/loading'
import type { RenderWarning } from '../records'
import type { EmbeddedFonts } from './load-project'
import { RequestError } from './request-error'

const CHECKED_WEIGHTS = [400, 500, 600, 700]

const log = createLogger('Preflight')

/** Loads every face that the text needs, and names those that didn't come. */
export async function readyFonts(
  composition: ExportComposition,
  { warnings, missingFamilies }: EmbeddedFonts,
): Promise<RenderWarning[]> {
  // Must be awaited before the families are checked, because that check gives them no further
  // time.
  await registerCompositionFonts(composition)
  const timelines = [...composition.tracks, ...composition.compositionById.values()]
  const families = collectUsedFontFamilies(timelines).filter((family) => !missingFamilies.has(family))
  // The loaders have waited already: what isn't there now won't come.
  const unresolved = await waitForFontsByWidth(families, CHECKED_WEIGHTS, '', 0)
  // This is the array that came in, not a copy: what a caller pushes onto it shows up in
  // `fonts.warnings` too.
  if (unresolved.length === 0) return warnings
  const message = `Fonts never became active within the budget: ${unresolved.join(', ')} — text is rasterised with a fallback family and its geometry will not match dumpLayout`
  return [...warnings, { code: 'FONTS_NOT_APPLIED', message, details: { unresolved } }]
}

/** Effects can't be drawn without WebGPU; transitions have a plainer way. */
export async function checkGpu(composition: ExportComposition): Promise<RenderWarning[]> {
  const usesEffects = playedTimelines(composition).some(({ items }) =>
    items.some((item) => usesGpuEffects(item)),
  )
  // Decided before a device is requested, so a project without effects and transitions never
  // depends on WebGPU.
  if (!usesEffects && composition.transitions.length === 0) return []
  if (await requestCachedDevice()) return []
  // Effects decide the outcome: a project with both effects and transitions is refused, one with
  // transitions alone gets the warning below.
  if (usesEffects) {
    throw new Error(
      'This project uses GPU effects but WebGPU is unavailable in this environment, so effects cannot render. Launch Chrome with --enable-unsafe-webgpu on a machine with a GPU (or SwiftShader/Vulkan in headless/Docker).',
    )
  }
  const message = 'WebGPU unavailable; transitions will use the Canvas2D fallback'
  log.warn(message)
  return [{ code: 'WEBGPU_TRANSITION_FALLBACK', message }]
}

/** A strict render fails when items that should sound would leave the file silent. */
export async function checkSound(composition: ExportComposition, strict: boolean): Promise<RenderWarning[]> {
  // A composition that isn't meant to sound passes even when `strict` is set, so a silent film is
  // no failure.
  if (!isMeantToSound(composition)) return []
  if (await canvasAudio.hasCompositionAudio(composition)) return []
  const code = 'NO_AUDIO_IN_MIX'
  const message =
    'Composition contains items with audio, but the final mix has zero audible segments — the output file will have NO audio track'
  log.warn(message)
  if (strict) throw new RequestError(`Strict validation failed (render): ${code}: ${message}`)
  return [{ code, message }]
}

/** A file of sound alone needs some. */
export async function refuseSilence(
  composition: ExportComposition,
  strict: boolean,
): Promise<RenderWarning[]> {
  // The warnings are dropped, since the same silence throws below anyway. With `strict`, though,
  // this call throws first, and its error names the code. A composition with nothing meant to
  // sound gets past it and is stopped by the next line.
  await checkSound(composition, strict)
  if (await canvasAudio.hasCompositionAudio(composition)) return []
  throw new RequestError(newReason('errors.noSoundToExport').message)
}

/** Of a video without a sound track nobody expects any. */
export function isMeantToSound(composition: ExportComposition): boolean {
  // Leaves out the videos for which no audio codec is found, so a track holding one such video and
  // nothing else is judged as empty. Nested compositions are filtered in the same way, and all of
  // it on copies, so that the composition itself still has its videos.
  const keep = (items: readonly TimelineItem[]) =>
    items.filter((item) => item.type !== 'video' || getMediaAudioCodecById(item.mediaId))
  const { tracks, compositionById } = composition
  return hasItemsWithSound({
    ...composition,
    tracks: tracks.map((track) => ({ ...track, items: keep(track.items) })),
    compositionById: new Map(
      Array.from(compositionById, ([id, played]) => [id, { ...played, items: keep(played.items) }]),
    ),
  })
}
