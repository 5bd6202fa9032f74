/*
 * Serves speech requests inside whatever container holds the model, and posts progress, results
 * and errors back under the request's id. Requests wait in a promise chain, because they share one
 * runtime; a cancel skips that chain. `answer` gets the runtime from the container, warms it up
 * when needed, and then either learns a voice or collects the synthesised chunks.
 * `configureRuntime` and `createRuntime` are the parts from which a container can build its
 * `getRuntime`.
 */
import { createLogger } from '@/base/logger'
import { reasonOf } from '@/base/text-error'
import { ensureExternalBrowserOnnxModels } from './model-store'
import { encodeReferenceAudio } from './reference-voice'
import {
  CLIENT_SOURCE,
  type CloneStage,
  MODEL_STORE_KEY,
  type SerializedAudioChunk,
  serializeChunk,
  type TtsAnswerMessage,
  type TtsRequestMessage,
} from './tts-messages'
import { BrowserOnnxTtsRuntime } from './tts-runtime'
import { synthesizeVoiceClone, warmup } from './voice-clone-synthesis'

interface Report {
  stage(stage: CloneStage): void
  download(received: number, total: number): void
}

/** What holds the voice model: a worker, or a page in a frame. */
interface TtsContainer {
  name: 'host' | 'worker'
  source: TtsAnswerMessage['source']
  getRuntime(threadCount: number | undefined, report: Report): Promise<BrowserOnnxTtsRuntime>
  dispose(): void
  post(answer: TtsAnswerMessage, transfer?: Transferable[]): void
}

const MAX_CHUNK_TOKENS = 75

const log = createLogger('VoiceClone')

/** Answers what the container takes one request at a time; a failed one does not stop those behind it. */
export function serveTtsRequests(container: TtsContainer): (message: TtsRequestMessage | null) => void {
  // `post` is called detached from the container, so an implementation must not rely on `this`.
  const { source, post } = container
  const cancelled = new Set<string>()
  let lastTurn: Promise<void> = Promise.resolve()
  post({ source, type: 'ready' })

  const handle = async (request: TtsRequestMessage) => {
    const { requestId } = request
    // A request cancelled while it waited is dropped here without a response; `delete` also tells
    // whether the id was there.
    if (cancelled.delete(requestId)) return
    try {
      // Ties the progress of the shared work to the request that is running now.
      const report: Report = {
        stage: (stage) => post({ source, type: 'progress', requestId, ...stage }),
        download: (received, total) => post({ source, type: 'download', requestId, received, total }),
      }
      // The last argument is a function so that a cancel arriving during the synthesis can still
      // be seen.
      const data = await answer(container, request, report, () => cancelled.has(requestId))
      const chunks = data.status === 'completed' ? data.audioChunks : []
      const buffers = chunks.flatMap((chunk) => chunk.buffers)
      // The audio buffers go along as the transfer list, so they move to the receiver instead of
      // being copied and can't be used here afterwards.
      post({ source, type: 'response', requestId, ok: true, data }, buffers)
    } catch (error) {
      post({ source, type: 'response', requestId, ok: false, error: reasonOf(error) })
    } finally {
      // Clears a cancel that came in while the request was running.
      cancelled.delete(requestId)
    }
  }
  return (message) => {
    if (message?.source !== CLIENT_SOURCE || !message.requestId) return
    // Handled at once: in the queue it would wait for the very request it is meant to stop.
    if (message.action === 'cancel') cancelled.add(message.requestId)
    else lastTurn = lastTurn.then(() => handle(message))
  }
}

/** Fetches the model's files when one is missing, and hands them to the runtime. */
export async function configureRuntime(
  runtime: BrowserOnnxTtsRuntime,
  threadCount: number | undefined,
  report: Report,
): Promise<BrowserOnnxTtsRuntime> {
  const { managedPath } = await ensureExternalBrowserOnnxModels({
    key: MODEL_STORE_KEY,
    onProgress({ fileName: name, fileIndex: count, fileCount: total }) {
      // Progress without a file name, or with a zero index or count, is not reported.
      if (name && count && total) report.stage({ stage: 'file', name, count, total })
    },
    onBytes: report.download,
  })
  runtime.configure({ modelPath: managedPath, threadCount })
  return runtime
}

export function createRuntime(): BrowserOnnxTtsRuntime {
  return new BrowserOnnxTtsRuntime({ logger: log.debug })
}

async function answer(
  container: TtsContainer,
  request: TtsRequestMessage,
  report: Report,
  isCancelled: () => boolean,
) {
  const { action, threadCount, requestId } = request
  // Comes before `getRuntime`, so disposing does not first load a model. It still waits for the
  // requests ahead of it.
  if (action === 'dispose') {
    container.dispose()
    return { status: 'disposed' } as const
  }
  if (action !== 'warmup' && action !== 'synthesize' && action !== 'learn') {
    throw new Error(`Unsupported ${container.name} action: ${action}`)
  }
  const runtime = await container.getRuntime(threadCount, report)
  // Learning returns before the warm-up and posts no `loaded` message.
  if (action === 'learn') {
    const waveform = request.waveform ?? new Float32Array()
    return { status: 'learnt', promptAudioCodes: await encodeReferenceAudio(runtime, waveform) } as const
  }
  // The flag lives on the runtime, so later requests skip this until `configure` resets it.
  if (!runtime.isWarmedUp) {
    report.stage({ stage: 'warmUp' })
    await warmup(runtime)
  }
  container.post({ source: container.source, type: 'loaded', requestId })
  if (action === 'warmup') return { status: 'ready' } as const

  runtime.profile.setEnabled(true)
  const audioChunks: SerializedAudioChunk[] = []
  const { textChunks } = await synthesizeVoiceClone(runtime, {
    text: request.text ?? '',
    voiceName: request.voiceName,
    promptAudioCodes: request.promptAudioCodes,
    streaming: false,
    sampleMode: 'fixed',
    voiceCloneMaxTextTokens: MAX_CHUNK_TOKENS,
    isCancelled,
    onPreparedText: () => report.stage({ stage: 'text' }),
    onAudioChunk(chunk) {
      // Chunks are gathered and sent together in the final response; only their running count is
      // reported meanwhile.
      audioChunks.push(serializeChunk(chunk))
      report.stage({ stage: 'chunk', count: audioChunks.length })
    },
  })
  log.event('voice_clone_synthesis', { textChunks: textChunks.length, ...runtime.profile.snapshot() })
  return { status: 'completed', textChunkCount: textChunks.length, audioChunks } as const
}
