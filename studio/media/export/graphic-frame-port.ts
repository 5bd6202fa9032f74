/*
 * Carries scene frames between a worker and the page over a message port. The worker side numbers
 * each question and keeps its promise until the answer with that number arrives; the page side
 * checks the request, draws with one source per scene revision and transfers the picture back.
 * Warm-ups use the same channel but get no answer when they succeed. Drawing on the page waits for
 * a visible tab and starts again if the tab was hidden meanwhile.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import type { GraphicFrame, GraphicFrameRequest } from '../records'
import { createPlaybackGuess } from './frames-ahead'
import {
  createSceneFrameSource,
  pixelBuffersOf,
  type SceneFrameSource,
  validateGraphicFrameRequest,
} from './graphic-frames'
import { exportPorts } from './ports'

interface Question {
  id: number
  request: GraphicFrameRequest
  isWarmUp?: boolean
}

type Answer = { id: number; frame: GraphicFrame } | { id: number; error: string }

/** The page's side: scenes run here, and their pictures go to the worker until the signal ends it. */
export function serveGraphicFrames(port: MessagePort, signal: AbortSignal): void {
  const sources = new Map<string, SceneFrameSource>()
  const sourceOf = ({ scene }: GraphicFrameRequest) => {
    const source =
      sources.get(scene.revision) ?? createSceneFrameSource(() => exportPorts.openStoredScene(scene, signal))
    sources.set(scene.revision, source)
    return source
  }
  port.onmessage = async ({ data }: MessageEvent<Question>) => {
    const { id, request, isWarmUp } = data
    try {
      validateGraphicFrameRequest(request, request.scene)
      // Nobody waits for a warm-up. If its request is refused, an error is still posted, and the
      // worker side ignores it because no promise has that number.
      if (isWarmUp) return sourceOf(request).warm(request)
      const frame = await whileShown(() => sourceOf(request).frame(request), signal)
      port.postMessage({ id, frame } satisfies Answer, [frame.image])
    } catch (error) {
      port.postMessage({ id, error: messageOf(error) } satisfies Answer)
    }
  }
  signal.addEventListener('abort', () => {
    port.close()
    for (const source of sources.values()) source.dispose()
  })
}

/** A browser paints no scene in a tab that is hidden: the film goes on once the person is back. */
async function whileShown<Result>(draw: () => Promise<Result>, ended: AbortSignal): Promise<Result> {
  for (;;) {
    await untilShown(ended)
    // A draw starts while the tab is shown, so any change means it was hidden. This is remembered
    // because the tab may be visible again by the time the draw fails.
    let wasHidden = false
    const noteChange = () => {
      wasHidden = true
    }
    document.addEventListener('visibilitychange', noteChange)
    try {
      return await draw()
    } catch (error) {
      // Without a visibility change the failure is real and goes to the asker; otherwise the loop
      // waits and draws again.
      if (!wasHidden) throw error
    } finally {
      document.removeEventListener('visibilitychange', noteChange)
    }
  }
}

function untilShown(ended: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      // The end of the export also ends the wait, or a hidden tab would hold the request forever.
      if (document.hidden && !ended.aborted) return
      document.removeEventListener('visibilitychange', look)
      ended.removeEventListener('abort', look)
      resolve()
    }
    document.addEventListener('visibilitychange', look)
    ended.addEventListener('abort', look)
    look()
  })
}

/** The worker's side; while a scene plays evenly, its next frames are drawn ahead. */
export function graphicFrameSource(port: MessagePort): SceneFrameSource {
  const waiting = new Map<number, { resolve(frame: GraphicFrame): void; reject(error: Error): void }>()
  let lastId = 0
  let isClosed = false
  const framesAfter = createPlaybackGuess()
  // Pixel buffers are moved, not copied, so the sender can't read them after this.
  const ask = (question: Question) => port.postMessage(question, pixelBuffersOf(question.request))
  port.onmessage = ({ data }: MessageEvent<Answer>) => {
    const asked = waiting.get(data.id)
    waiting.delete(data.id)
    if ('frame' in data) asked?.resolve(data.frame)
    else asked?.reject(new Error(data.error))
  }
  const warm = (request: GraphicFrameRequest) => {
    if (!isClosed) ask({ id: ++lastId, request, isWarmUp: true })
  }
  return {
    frame: (request) =>
      new Promise((resolve, reject) => {
        if (isClosed) return reject(new Error('The scene frame source is closed.'))
        waiting.set(++lastId, { resolve, reject })
        const next = framesAfter(request)
        ask({ id: lastId, request })
        // Warm-ups follow the question because they raise `lastId`: question 7 is followed by 8, 9
        // and 10. Reusing the request is possible although its buffers were moved, since the guess
        // proposes nothing for a request with a background or matte.
        for (const frame of next) warm({ ...request, frame })
      }),
    warm,
    dispose() {
      isClosed = true
      port.close()
      // A closed port brings no more answers, so open promises are rejected here.
      for (const { reject } of waiting.values()) reject(new Error('The scene frame source is closed.'))
      waiting.clear()
    },
  }
}
