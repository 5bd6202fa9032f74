/*
 * Gives a film its sound track, either by copying sound that is already encoded or by mixing and
 * encoding it anew. The track is added at once, while filling it is handed back as a function for
 * the caller to run along with the picture. Whether there is sound at all is settled beforehand
 * and comes in as a promise.
 */
import { IsobmffOutputFormat, type Output, Quality } from 'mediabunny'
import { isAbortError } from '@/base/failures'
import { newReason, TextError } from '@/base/text-error'
import type { StorageScope } from '@/storage/records'
import type { ExportComposition, LeftOutItem, RenderSettings } from '../records'
import { canEncodeExportAudio } from './audio-encoders'
import type { Mp4PrimingEditor } from './audio-priming'
import { copyExportAudio, hasItemsWithSound, prepareAudioCopy } from './audio-track'
import { createSoundTrack } from './mastered-sound'
import { exportPorts } from './ports'

export const MIX_FORMAT = { sampleRate: 48_000, numberOfChannels: 2 }

interface SoundRequest {
  settings: RenderSettings
  composition: ExportComposition
  signal: AbortSignal
  scope: StorageScope
  priming: Mp4PrimingEditor
  isHeard: Promise<boolean>
  onLeftOut(item: LeftOutItem): void
  onLoudness?(lufs: number | null): void
}

/** Adds the sound track; what it answers fills it. Null when the film is silent. */
export async function addFilmSound(
  film: Output,
  request: SoundRequest,
): Promise<((pace: (seconds: number) => Promise<void>) => Promise<void>) | null> {
  const { settings, composition, signal, scope, priming, isHeard, onLeftOut } = request
  const { audioCodec: codec, audioBitrate: bitrate, strictMedia = false } = settings
  const { canvasAudio } = exportPorts
  // Before a track is added, as a silent film should not carry an empty one.
  if (!(await isHeard)) return null

  // Tried first, since copying needs no encoder; only the film's own codec will do.
  const prepared = await prepareAudioCopy({
    canvasAudio,
    composition,
    scope,
    supportedCodecs: [codec],
    hidesPriming: film.format.negativeTimestampSupport === 'full',
  })
  if (prepared) {
    film.addAudioTrack(prepared.source)
    return (pace) => copyExportAudio({ prepared, signal, pace })
  }

  // Only now, so that a browser without this encoder can still export sound that is copied.
  await assertAudioEncoder(settings)
  const config = { codec, quality: new Quality({ bitrate }) }
  const { source, fill } = createSoundTrack(config, composition)
  film.addAudioTrack(source)
  // Tied to AAC in the MP4 family; other pairs of codec and container go without it.
  if (codec === 'aac' && film.format instanceof IsobmffOutputFormat) priming.start(config, MIX_FORMAT)
  return async (pace) => {
    await fill({ composition, signal, pace, strictMedia, onLeftOut, onLoudness: request.onLoudness })
    // Closed once all sound is in, so that the film no longer waits for this track.
    source.close()
  }
}

export async function assertAudioEncoder({ audioCodec, audioBitrate }: RenderSettings): Promise<void> {
  if (await canEncodeExportAudio(audioCodec, { bitrate: audioBitrate })) return
  throw new TextError(newReason('errors.soundEncoder', { codec: audioCodec.toUpperCase() }))
}

/** Videos may turn out to have no sound track. A file that can't be opened is named by the mix. */
export async function hasFilmSound(
  composition: ExportComposition,
  { strictMedia = false }: RenderSettings,
  signal: AbortSignal,
): Promise<boolean> {
  // Spares opening files when no item could have sound.
  if (!hasItemsWithSound(composition)) return false
  try {
    return await exportPorts.canvasAudio.hasCompositionAudio(composition, true, signal)
  } catch (error) {
    // A file that fails to open counts as heard, so that the mix runs and can report it. Aborts
    // and strict exports must not be softened in this way.
    if (strictMedia || isAbortError(error)) throw error
    return true
  }
}
