/*
 * Answers three kinds of work away from the page: the loudness side of shots, the light of a film
 * range, and the sharpness and camera step of a single picture.
 */
import { readSoundBlocks } from '@/audio/decode/sound-blocks'
import { openSoundTrack } from '@/audio/decode/sound-track'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { answerRequests } from '@/storage/workers/answer-requests'
import { readFilmLight } from './film-light'
import { estimateCameraStep, frameSharpness } from './shot-measures'
import { measureShotSounds, type ShotSound } from './shot-sound'
import type { ShotAnswer, ShotWork } from './shot-worker'

type SoundWork = Extract<ShotWork, { type: 'sound' }>

answerRequests<ShotWork, ShotAnswer>('ShotMeasuresWorker', async (work, { answer, isWanted }) => {
  if (work.type === 'sound') {
    answer({ type: 'sound', sounds: await listen(work, isWanted) })
    return
  }
  if (work.type === 'light') {
    answer({ type: 'light', light: await readFilmLight(work.film, work.range, isWanted) })
    return
  }
  const { picture, previous } = work
  // The first picture has none before it, so no step is estimated.
  const step = previous && estimateCameraStep(previous, picture)
  answer({ type: 'picture', measures: { sharpness: frameSharpness(picture), step } })
})

/**
 * Null tells that the film has no sound track to open.
 */
async function listen({ film, shots }: SoundWork, isWanted: () => boolean): Promise<ShotSound[] | null> {
  const track = await openSoundTrack(mediaSourceOfWorker(film))
  if (!track) return null
  const blocks = async function* () {
    for await (const block of readSoundBlocks(track)) {
      // Throws instead of returning, because a quiet end would look like the end of the track and
      // give measures of only a part.
      if (!isWanted()) throw new Error('Cancelled.')
      yield block
    }
  }
  try {
    return await measureShotSounds(blocks(), shots)
  } finally {
    // Runs after a cancellation too, so the track is released either way.
    track.dispose()
  }
}
