/*
 * Runs exports inside a worker: it takes render and cancel requests as messages and answers with
 * progress and one final reply. A render first claims the worker, then fills the shared registries
 * with what the page sent, is checked for things that need a page, and is drawn or mixed. The
 * module variables `running` and `scenes` belong to the accepted request and are cleared when it
 * ends. A refusal goes back as an error whose message marks that the main thread is required.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { isAbortError, MAIN_THREAD_REFUSAL, mainThreadRequired } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { captureError } from '@/base/telemetry'
import { reasonOf } from '@/base/text-error'
import { wholePercents } from '@/base/whole-percents'
import { workerScope } from '@/base/worker-scope'
import type { QuarantineEntry } from '@/gpu/records'
import { syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { shaderQuarantine } from '@/gpu/shaders/shader-quarantine'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { StorageScope } from '@/storage/records'
import { boundWorkerScope } from '@/storage/workspace/worker-storage'
import { framePorts } from '../frames/ports'
import { receiveMattes } from '../frames/stored-mattes'
import type {
  ExportComposition,
  GraphicFrame,
  GraphicFrameRequest,
  RenderResult,
  RenderSettings,
} from '../records'
import { graphicFrameSource } from './graphic-frame-port'
import type { SceneFrameSource } from './graphic-frames'
import { discardExportOutput, finalizeExportOutput } from './output'
import { playedTimelines } from './played-timelines'
import { renderComposition } from './render-composition'
import { renderAudioOnly } from './render-sound-file'
import { registerSentFonts } from './sent-fonts'

export type ExportRequest =
  | {
      type: 'render'
      requestId: string
      scopeId: string
      settings: RenderSettings
      composition: ExportComposition
      /** By their addresses, which a worker could only read from through requests. */
      files: ReadonlyMap<string, Blob>
      /** The page draws code-layer scenes for the worker. */
      scenePort?: MessagePort
      /** Of the page and of earlier workers. */
      shaderVerdicts: QuarantineEntry[]
    }
  | { type: 'cancel'; requestId: string; scopeId: string }

type RenderRequest = Extract<ExportRequest, { type: 'render' }>

/**
 * Both ids go back with the reply, so that the page can match it to its request.
 */
export type ExportReply = Answer & { requestId: string; scopeId: string }

type Answer =
  | { type: 'progress'; progress: number }
  | { type: 'complete'; result: RenderResult }
  | { type: 'cancelled' }
  /** The page keeps what the worker learnt of shaders that held up or lost the GPU. */
  | { type: 'error'; error: Reason; shaderVerdicts: QuarantineEntry[] }

/** What only pages have; a reference to it means that the render must run there. */
const PAGE_OBJECT = /\b(document|navigator|HTML\w*Element)\b/

const log = createLogger('ExportWorker')

/**
 * Also the lock: while it is set, a further render request is refused.
 */
let running: { requestId: string; scopeId: string; ending: AbortController } | null = null
let scenes: SceneFrameSource | null = null

/** The worker's side: one render at a time; the answers go out as messages. */
export async function handleExportRequest(request: ExportRequest): Promise<void> {
  const { requestId, scopeId } = request
  if (request.type === 'cancel') {
    // A cancel for another request or scope does nothing. It gets no reply of its own; the aborted
    // render answers with 'cancelled' from its catch.
    if (running?.requestId === requestId && running.scopeId === scopeId) running.ending.abort()
    return
  }
  const ending = new AbortController()
  // Holds the finished output until the page has been told of it. What is still here in `finally`
  // belongs to nobody and is discarded.
  let result: RenderResult | null = null
  // A request that is refused because another one renders must not clear that one's `running` and
  // `scenes` in `finally`.
  let isAccepted = false
  try {
    const scope = boundWorkerScope(scopeId, ending.signal)
    if (!requestId) throw new Error('Export request identity is required')
    if (running) throw new Error('Export worker is already rendering')
    running = { requestId, scopeId, ending }
    isAccepted = true
    // From here on state that the whole worker shares is changed, which is why the request has to
    // be accepted first.
    shaderQuarantine.merge(request.shaderVerdicts)
    for (const [address, file] of request.files) ObjectUrlRegistry.register(address, file)
    receiveMattes(request.composition.storedMattes ?? new Map())
    framePorts.mediaAlpha = (mediaId) => request.composition.mediaAlpha?.[mediaId]
    scenes = request.scenePort ? graphicFrameSource(request.scenePort) : null
    // Before any rendering, so that a refusal costs little time.
    checkWorkerRenderable(request)
    // Also after a cancel, until it has removed its file.
    const rendered = await render(request, scope, ending.signal)
    result = await finalizeExportOutput(scope, scopeId, rendered)
    // A cancel may have come while the output was finalized. Throwing here leaves `result` set, so
    // the file is removed.
    scope.assertCurrent()
    answer(request, { type: 'complete', result })
    // The page has the result now; without this line `finally` would discard the file just
    // announced.
    result = null
  } catch (error) {
    postExportFailure(request, ending.signal, error)
  } finally {
    // Stops what still listens to this signal. It must come after postExportFailure, which would
    // otherwise take any failure for a cancel.
    ending.abort()
    // Awaited before `running` is cleared, so that no new render starts while the old file is
    // being removed.
    if (result) await discardExportOutput(result)
    if (isAccepted) {
      scenes?.dispose()
      scenes = null
      running = null
    }
  }
}

/** Throws for what the page alone can render, nested compositions included. */
function checkWorkerRenderable({
  settings,
  composition,
}: Pick<RenderRequest, 'settings' | 'composition'>): void {
  const timelines = playedTimelines(composition)
  const items = timelines.flatMap((timeline) => timeline.items)
  const keyframes = timelines.flatMap((timeline) => timeline.keyframes)
  if (settings.mode === 'video') {
    if (hasAnimatedImageItems(composition)) throw mainThreadRequired('animated-image')
    // A lottie item with neither address nor media id has nothing to load and does not force the
    // render onto the page.
    const hasSource = ({ src, mediaId }: (typeof items)[number]) => Boolean(src || mediaId)
    if (items.some((item) => item.type === 'lottie' && hasSource(item))) throw mainThreadRequired('lottie')
    if (typeof createImageBitmap === 'undefined' && items.some((item) => item.type === 'image')) {
      throw mainThreadRequired('imagebitmap')
    }
    // The media that keys switch to are found through the library.
    const showsKeyedMedia = keyframes.some(({ discreteProperties = [] }) =>
      discreteProperties.some(({ property }) => property === 'videoAssetId' || property === 'imageAssetId'),
    )
    if (showsKeyedMedia) throw mainThreadRequired('composition')
  }
  // Checked for sound exports too, unlike the conditions above. Behaviours that are switched off
  // do not count.
  const hearsSound = keyframes.some(({ behaviours = [] }) =>
    behaviours.some((behaviour) => behaviour.enabled && behaviour.type === 'audio'),
  )
  if (hearsSound) throw mainThreadRequired('audio-behaviour')
}

/** By name alone; the renderer looks into the files and refuses the rest. */
export function hasAnimatedImageItems(composition: ExportComposition): boolean {
  // "Cat.GIF" matches, "cat.gif.png" does not.
  return playedTimelines(composition).some(({ items }) =>
    items.some((item) => item.type === 'image' && /\.gif$/i.test(item.label)),
  )
}

/** The `getGraphicFrame` of a renderer in the worker. */
export function getWorkerGraphicFrame(request: GraphicFrameRequest): Promise<GraphicFrame> {
  // There is no source when the page sent no port, or when no render is running.
  if (!scenes) throw mainThreadRequired('composition')
  return scenes.frame(request)
}

function postExportFailure(request: RenderRequest, signal: AbortSignal, failure: unknown): void {
  // After a cancel any error counts as its consequence, whatever its type.
  if (signal.aborted || isAbortError(failure)) {
    answer(request, { type: 'cancelled' })
    return
  }
  const message = messageOf(failure)
  const { requestId } = request
  log.error('Export worker failed', { requestId, error: message, stack: (failure as Error)?.stack })
  // "document is not defined" matches and sends the render to the page. A ReferenceError that
  // names something else stays an ordinary failure.
  const needsPage = failure instanceof ReferenceError && PAGE_OBJECT.test(message)
  // Refusals are an expected way to the page and are not reported. A missing page object is,
  // because the test sees the original message.
  if (!message.startsWith(MAIN_THREAD_REFUSAL)) captureError(failure, { subject: 'export', handled: true })
  answer(request, {
    type: 'error',
    error: reasonOf(needsPage ? mainThreadRequired(`dom-dependency:${message}`) : failure),
    shaderVerdicts: shaderQuarantine.entries(),
  })
}

async function render(
  { settings, composition }: RenderRequest,
  scope: StorageScope,
  signal: AbortSignal,
): Promise<RenderResult> {
  const job = {
    settings,
    composition,
    signal,
    scope,
    onProgress: wholePercents((progress) => {
      // Progress that arrives after a cancel or after the end is dropped, so it cannot follow the
      // final reply.
      if (!scope.signal.aborted && running) answer(running, { type: 'progress', progress })
    }),
  }
  // Sound needs neither fonts nor shaders, so it leaves before they are set up.
  if (settings.mode === 'audio') return renderAudioOnly(job)
  await registerSentFonts(composition)
  syncCustomShaders(composition.shaders ?? [])
  return renderComposition(job)
}

function answer({ requestId, scopeId }: { requestId: string; scopeId: string }, reply: Answer): void {
  workerScope.postMessage({ ...reply, requestId, scopeId })
}
