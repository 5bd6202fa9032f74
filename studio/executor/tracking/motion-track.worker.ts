/*
 * Runs tracking jobs off the main thread: it opens the film a job asks for, hands it to the
 * region, cursor or camera tracker, and posts progress for each frame before the final answer. A
 * job that is no longer wanted ends by an error thrown from within the tracker's callbacks.
 */
import { answerRequests } from '@/storage/workers/answer-requests'
import { trackAndSolveCamera, trackCameraMotion } from './camera-motion'
import { trackCursor } from './cursor-track'
import { trackRegion } from './region-track'
import { openTrackingFrames } from './tracking-frames'
import type { TrackingAnswer, TrackingWork } from './worker-client'

answerRequests<TrackingWork, TrackingAnswer>('MotionTrackWorker', (work, { answer, isWanted }) =>
  openTrackingFrames(work, async (film) => {
    const onFrame = (frame: number) => {
      if (!isWanted()) throw new Error('Cancelled.')
      answer({ type: 'progress', frame })
    }
    const { sourceWidth, sourceHeight } = film
    if (work.type === 'region') {
      answer({ type: 'region', ...(await trackRegion(film, work.region, onFrame)) })
    } else if (work.type === 'cursor') {
      answer({ type: 'cursor', track: await trackCursor(film, onFrame), sourceWidth, sourceHeight })
    } else if (work.solve) {
      const pause = async () => {
        // A timer, unlike a promise that is already settled, lets waiting messages in, so a
        // cancellation can arrive before the check below.
        await new Promise((resolve) => setTimeout(resolve))
        if (!isWanted()) throw new Error('Cancelled.')
      }
      answer({ type: 'camera', ...(await trackAndSolveCamera(film, work.solve.lens, { onFrame, pause })) })
    } else {
      answer({ type: 'camera', ...(await trackCameraMotion(film, onFrame)) })
    }
  }),
)
