/*
 * Turns a scene and its files into a session that returns frames as bitmaps. The scene is checked
 * and built into one input, from which each page of a pool is started; the first page must start
 * before the session exists. An image call takes its frame from those drawn ahead or else has the
 * pool draw it, and calls pass through a queue in the order they were made. Closing, by hand or
 * through the signal, drops the frames drawn ahead and shuts the pool.
 */
import { type GraphicScene, runtimeHtmlGraphicSchema } from '@quobrix/agent-core/graphics/records'
import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { onCanvasesLost } from '@/base/canvas-loss'
import { newId } from '@/base/ids'
import { ToolCallError } from '@/executor/core/errors'
import { FramesAhead } from '@/media/export/frames-ahead'
import { settledWithin } from '@/media/frames/video-readiness'
import type { GraphicFrameArguments, GraphicSession } from '@/media/records'
import type { SceneAsset } from '@/storage/workspace/scene-revisions'
import { CodeLayerFramePool } from './code-layer-frame-pool'
import { CodeLayerRenderer, type ReportBoxes } from './code-layer-renderer'
import { buildGraphicFrameRequest } from './frame-request'
import { GraphicSceneError, graphicFrameError, graphicSourceError } from './graphic-errors'
import type { SessionInput } from './page-messages'
import { graphicPorts } from './ports'
import { buildGraphicSessionInput } from './session-input'

const PAGE_URL = `${import.meta.env.BASE_URL}code-layer.html`
const START_TIMEOUT_MS = 60_000
const FRAME_DEADLINE_MS = 30_000
const IDLE_MS = 60_000
const MAX_PAGES = 3
/** A frame that takes longer no longer holds up the next ones, which get a page of their own. */
const SLOW_FRAME_MS = 3000

/** Runs the scene in sandboxed pages until it is closed or the signal aborts. */
export async function openGraphicSession(
  scene: GraphicScene,
  files: readonly SceneAsset[],
  signal: AbortSignal,
  options: { frameDeadlineMs?: number; onBoxes?: ReportBoxes } = {},
): Promise<GraphicSession & { initializeMs: number }> {
  signal.throwIfAborted()
  const checked = runtimeHtmlGraphicSchema.parse(scene)
  const start = performance.now()
  const input = await buildGraphicSessionInput(checked, files)
  const { frameDeadlineMs = FRAME_DEADLINE_MS, onBoxes } = options
  const openPage = () => startCodeLayerRenderer(input, PAGE_URL, onBoxes)
  const pool = new CodeLayerFramePool(await openPage(), openPage, {
    deadlineMs: frameDeadlineMs,
    idleMs: IDLE_MS,
    maxWorkers: MAX_PAGES,
    // Refers to a constant declared further down, so the pool must not call this before that line
    // has run.
    onPagesLost: () => ahead.clear(),
  })
  // The frame is checked against the scene before it reaches the pool. The sixth argument is who
  // asks, and goes to the pool on its own.
  const draw = async (...request: GraphicFrameArguments) =>
    pool.render(buildGraphicFrameRequest(checked, ...request), request[5])
  const ahead = new FramesAhead(draw)
  const unfollowLoss = onCanvasesLost(() => ahead.clear())

  let isClosed = false
  const close = () => {
    isClosed = true
    signal.removeEventListener('abort', close)
    unfollowLoss()
    ahead.clear()
    pool.close()
  }
  signal.addEventListener('abort', close)
  // The signal may have aborted while the first page was starting, and a listener added afterwards
  // does not hear of it. Closing before the throw keeps the pool from staying behind.
  if (signal.aborted) close()
  signal.throwIfAborted()

  const assertOpen = () => {
    signal.throwIfAborted()
    if (isClosed) throw new Error('The graphic scene is closed.')
  }
  let lastCall: Promise<unknown> = Promise.resolve()
  const image = (...request: GraphicFrameArguments): Promise<ImageBitmap> => {
    const call = lastCall.then(async () => {
      assertOpen()
      try {
        // A frame that was not drawn ahead is drawn now. Errors from either way get the frame
        // number added below.
        return (await ahead.take(...request)) ?? (await draw(...request))
      } catch (error) {
        throw graphicFrameError(request[0], error)
      }
    })
    // The next call starts once this one has settled or 3000 ms have passed, whichever comes
    // first. The caller still gets the full result of its own call, however long that takes.
    lastCall = lastCall.then(() => settledWithin(call, SLOW_FRAME_MS))
    return call
  }
  return {
    id: newId(),
    initializeMs: performance.now() - start,
    image,
    async frame(...request) {
      const picture = await image(...request)
      return { image: picture, width: checked.width, height: checked.height }
    },
    async warm(...request) {
      // Skips the queue, and does nothing on a closed session, where an image call would reject.
      if (!isClosed) ahead.add(...request)
    },
    close,
    dispose: close,
  }
}

/** Reads the files of a stored revision; rejects when one is missing or changed. */
export async function openStoredScene(
  scene: GraphicSceneReference,
  signal: AbortSignal,
  onBoxes?: ReportBoxes,
): Promise<GraphicSession> {
  const { source, assets } = await graphicPorts.readScene(scene)
  return openGraphicSession(source, assets, signal, { onBoxes })
}

async function startCodeLayerRenderer(
  input: SessionInput,
  page: string,
  onBoxes?: ReportBoxes,
): Promise<CodeLayerRenderer> {
  const renderer = new CodeLayerRenderer(input, page, onBoxes)
  try {
    await renderer.start(START_TIMEOUT_MS)
    return renderer
  } catch (error) {
    // The caller never receives a renderer that failed to start, so it has to be disposed of here.
    renderer.dispose()
    // Errors of the scene itself keep their text, so that the source can be corrected; other
    // failures give way to one general message.
    if (error instanceof GraphicSceneError) throw graphicSourceError(error.message)
    throw new ToolCallError(
      'error',
      'The graphic renderer could not start the scene. The saved clip is retained. Retry once; if it fails again, inspect the source and resource readiness instead of regenerating unchanged code.',
    )
  }
}
