/*
 * Decodes a stretch of a film into small pictures and passes their pixels, in order, to the finder
 * for the chosen method. Progress goes out along the way, and the cuts follow in one last answer
 * once the finder has finished. It takes one film at a time, and the input is released however the
 * work ends.
 */
import { ALL_FORMATS, CanvasSink, Input } from 'mediabunny'
import { context2D } from '@/base/canvas-pool'
import '@/base/reader-worker'
import { mediaStartOf } from '@/assets/media-start'
import { wholePercents } from '@/base/whole-percents'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { answerRequests } from '@/storage/workers/answer-requests'
import type { SceneCut } from '../records'
import { detectAdaptiveCuts } from './adaptive-cuts'
import { extractFrameFeatures, FrameChanges } from './frame-changes'
import { HistogramCuts } from './histogram-cuts'
import type { SceneCutAnswer, SceneCutWork, SceneMethod } from './scene-cuts'

/** Takes the frames of a film in their order. */
interface CutFinder {
  add(rgba: Uint8ClampedArray, width: number, height: number, time: number): void
  finish(): SceneCut[]
}

/** px: enough to tell shots apart. */
const WIDTH = 96
/** Into the frame, so that rounding does not read the one before. */
const INSET_SECONDS = 0.001

/**
 * Finders remember earlier frames, so each request makes its own.
 */
const createFinder: Record<SceneMethod, () => CutFinder> = {
  histogram: () => new HistogramCuts(),
  adaptive() {
    const changes = new FrameChanges()
    return {
      add: (rgba, width, height, time) => changes.add(extractFrameFeatures(rgba, width, height), time),
      // Judged only at the end, since a change is weighed against those on both sides of it.
      finish: () => detectAdaptiveCuts(changes.scores),
    }
  },
}

let isBusy = false

answerRequests<SceneCutWork, SceneCutAnswer>('SceneCutWorker', async ({ film, start, end, method }, task) => {
  // Thrown before the try, so a refused request does not clear the flag of the one still running.
  if (isBusy) throw new Error('Adaptive scene analysis worker is already busy')
  isBusy = true
  const input = new Input({ source: mediaSourceOfWorker(film), formats: ALL_FORMATS })
  try {
    const track = await input.getPrimaryVideoTrack()
    if (!track) throw new Error('No video track found for scene analysis')
    if (!(await track.canDecode())) {
      throw new Error('The primary video track cannot be decoded in this browser')
    }
    // Added to the times asked for and taken off those that come back: with a delay of 0.5, a
    // start of 2 reads from 2.501, and a picture at 2.52 counts as 2.02.
    const delay = await mediaStartOf(input)
    const finder = createFinder[method]()
    const report = wholePercents((percent) => task.answer({ type: 'progress', percent }))
    // The single canvas is used again for each picture, so its pixels have to be read before the
    // loop goes on.
    const pictures = new CanvasSink(track, { width: WIDTH, poolSize: 1 })
    for await (const picture of pictures.canvases(start + INSET_SECONDS + delay, end + delay)) {
      const { canvas } = picture
      const timestamp = picture.timestamp - delay
      if (!task.isWanted()) throw new Error('Cancelled.')
      const context = context2D(canvas)
      const { data, width, height } = context.getImageData(0, 0, canvas.width, canvas.height)
      finder.add(data, width, height, timestamp)
      // The first picture may begin before the start, which would give a negative share; 100 is
      // left to the final answer.
      report(Math.max(0, Math.min(99, (100 * (timestamp - start)) / (end - start))))
    }
    task.answer({ type: 'complete', cuts: finder.finish() })
  } finally {
    isBusy = false
    input.dispose()
  }
})
