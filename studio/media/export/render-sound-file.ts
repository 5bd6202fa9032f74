/*
 * Writes the sound of a composition to a file without a picture. The delay that encoders add is
 * dealt with in two ways: bare mp3 and aac files get a finisher that works on the finished blob,
 * while MP4-type files are corrected by an editor as they are written. Either one is started
 * before any sound is mixed and finished after the last of it.
 */
import { IsobmffOutputFormat, Output, Quality } from 'mediabunny'
import { newReason, TextError } from '@/base/text-error'
import type { LeftOutItem, RenderResult } from '../records'
import { ensureMp3Encoder } from './audio-encoders'
import { createMp4PrimingEditor, createRawAudioFinisher } from './audio-priming'
import { hasItemsWithSound } from './audio-track'
import { exportMimeType } from './codecs'
import { createOutputFormat } from './containers'
import { assertAudioEncoder, MIX_FORMAT } from './film-sound'
import { createSoundTrack } from './mastered-sound'
import { type RenderJob, writeExport } from './render-composition'

/** The sound of a composition as a file of its own. */
export async function renderAudioOnly(job: RenderJob): Promise<RenderResult> {
  const { settings, composition, onProgress, signal } = job
  const { container, audioCodec: codec, audioBitrate: bitrate, strictMedia } = settings
  if (!hasItemsWithSound(composition)) throw new TextError(newReason('errors.noSoundToExport'))
  // Comes before the check, so that an encoder it makes ready is counted there.
  await ensureMp3Encoder(container)
  await assertAudioEncoder(settings)
  const config = { codec, ...(codec !== 'pcm-s16' && { quality: new Quality({ bitrate }) }) }
  const duration = composition.durationInFrames / composition.fps
  // Null for the other containers, whose result is returned as it was written.
  const finisher = container === 'aac' || container === 'mp3' ? createRawAudioFinisher(container) : null
  await finisher?.start(config, MIX_FORMAT)
  // Set while the file is written and needed by the finisher afterwards, so it lives outside the
  // callback.
  let sampleCount = 0

  const result = await writeExport(job, `sound.${container}`, exportMimeType(container), async (opening) => {
    const output = await opening
    const leftOut: LeftOutItem[] = []
    let reachedLufs: number | null | undefined
    const isInMemory = output.kind === 'buffer'
    const priming = createMp4PrimingEditor(output.replace, isInMemory)
    const format = createOutputFormat(container, { fastStart: isInMemory, onMoov: priming.onMoov })
    // For wav, mp3 and aac the editor is made but not started.
    if (format instanceof IsobmffOutputFormat) priming.start(config, MIX_FORMAT)
    const file = new Output({ format, target: output.target })
    const { source, fill } = createSoundTrack(config, composition)
    file.addAudioTrack(source)
    try {
      await file.start()
      sampleCount = await fill({
        composition,
        signal,
        strictMedia,
        leadSamples: finisher?.leadSamples(),
        onLeftOut: (item) => leftOut.push(item),
        onLoudness: (lufs) => {
          reachedLufs = lufs
        },
        // Samples over the rate give seconds, and those over the duration the share. Capped, since
        // 1.02 s counted for a film of 1 s would show 102.
        onProgress: (samples) =>
          onProgress?.(Math.min(100, (samples / MIX_FORMAT.sampleRate / duration) * 100)),
      })
      await priming.finish(duration)
      await file.finalize()
    } catch (error) {
      // A failure of the cancel itself is dropped, so the caller gets the error that came first.
      await file.cancel().catch(() => {})
      throw error
    }
    return { duration, leftOut, reachedLufs }
  })
  return finisher ? { ...result, blob: await finisher.finish(result.blob, sampleCount) } : result
}
