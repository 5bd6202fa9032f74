/*
 * Runs `followVoices` against the real stores with made-up sounds, through both of its triggers:
 * the look it takes at the start and the change of a clip's medium afterwards. Only the source of
 * the samples is replaced; the levels are still computed by `buildLevelEnvelope`.
 */
import { expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { replaceMedia } from '@/editing/clips/replace-media'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { speechPorts } from '@/text/speech/ports'
import { buildLevelEnvelope } from '@/text/speech/quiet-pauses'
import { followVoices } from './follow-voices'

const RATE = 1000

/** Ten seconds in which somebody speaks for a while. */
function talk(start: number, end: number): Float32Array<ArrayBuffer> {
  // The end is exclusive: `talk(2, 9)` is loud from sample 2000 to 8999 of 10,000 and very faint
  // elsewhere.
  const isSpoken = (at: number) => at >= start * RATE && at < end * RATE
  return Float32Array.from({ length: 10 * RATE }, (_, at) => (isSpoken(at) ? 0.3 : 0.001) * Math.sin(at))
}

it('knows the whole voice of clips of an older project, and that of a new medium', async () => {
  const sounds = new Map([
    ['https://media.test/old', talk(2, 9)],
    ['https://media.test/new', talk(4, 6)],
  ])
  speechPorts.soundLevels = async (source, spans) =>
    buildLevelEnvelope(spans, async (start, seconds) => ({
      samples: sounds.get(source)!.slice(start * RATE, (start + seconds) * RATE),
      rate: RATE,
    }))
  for (const id of ['old', 'new']) setServedMediaUrl(id, `https://media.test/${id}`)
  // At 30 frames a second the source frames 60 to 105 below are the seconds 2 to 3.5, so this
  // range covers just the clip's cut, while the voice in the sound goes on until 9.
  const audioDucking = { duckOthersDb: -12, voicedRanges: [{ start: 2, end: 3.5 }] }
  const source = { mediaId: 'old', sourceStart: 60, sourceEnd: 105, sourceDuration: 300 }
  fillTimeline({ items: [makeClip('voice', 'A1', 0, 45, { ...source, audioDucking })] })
  const voice = () => ItemsStore.getState().itemById.get('voice')!
  // Rounded to whole seconds, as measured edges need not fall exactly on them.
  const voicedSeconds = () =>
    voice().audioDucking!.voicedRanges!.map(({ start, end }) => [Math.round(start), Math.round(end)])

  const end = followVoices()
  await expect.poll(voicedSeconds).toEqual([[2, 9]])
  replaceMedia(
    [voice()],
    { id: 'new', fileName: 'new.wav', duration: 10, fps: 30, isSilent: false },
    'old.wav',
  )
  // Checked without waiting: the ranges of the old sound must be gone at once, before the new one
  // has been measured.
  expect(voicedSeconds()).toEqual([])
  await expect.poll(voicedSeconds).toEqual([[4, 6]])
  end()
})
