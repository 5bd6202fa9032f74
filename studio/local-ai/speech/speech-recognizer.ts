/*
 * Transcribes a file on the device with two workers, one for the model and one that decodes the
 * sound, joined by a message channel. Whisper and Parakeet each have a session of their own, and
 * using one unloads the other. During a call of hear, the model's answers go to the current run,
 * which gathers segments until done, while the runtime registry is told of loading, running and
 * ready. When a session closes, its cleanup fails the run that is still waiting.
 */
import { startMonoDecoder } from '@/audio/decode/mono-decoder'
import { newReason, TextError } from '@/base/text-error'
import { createSessionScopedWorker } from '@/storage/workers/session-worker'
import { ModelUnavailableError, type SpeechRecognizer, type SpeechSegment } from '@/text/speech/ports'
import { DEVICE_MODELS } from '@/text/speech/transcription-models'
import { inferenceBackend } from '../models/inference-runtime'
import { RuntimeRegistry } from '../models/runtimes'
import type { RecognizerAnswer, RecognizerRequest, SpeechProgressEvent } from './recognizer-messages'

type Request = Parameters<SpeechRecognizer['transcribe']>[1]

/**
 * What the worker's handlers see of the call under way: answers go to take, and whatever ends it
 * from outside goes to fail.
 */
interface Run {
  take(answer: RecognizerAnswer): void
  fail(error: unknown): void
}

const whisper = createModelWorker(
  () => new Worker(new URL('./whisper.worker.ts', import.meta.url), { type: 'module' }),
)
const parakeet = createModelWorker(
  () => new Worker(new URL('./parakeet.worker.ts', import.meta.url), { type: 'module' }),
)

/** The models on the device. A model that has loaded stays for the next sound. */
export const speechRecognizer: SpeechRecognizer = {
  transcribe(file, request) {
    // Any id that does not begin with "parakeet" goes to Whisper, also one that is unknown.
    const [used, other] = request.model.startsWith('parakeet') ? [parakeet, whisper] : [whisper, parakeet]
    return {
      collect() {
        // Done in collect, so asking for a transcription without collecting it leaves the loaded
        // model alone.
        other.unload()
        return used.hear(file, request)
      },
    }
  },
}

/**
 * There is room for one run and one listed runtime, so calls of hear on the same worker must
 * follow one another.
 */
function createModelWorker(createWorker: () => Worker) {
  let run: Run | null = null
  let runtimeId: string | null = null
  const session = createSessionScopedWorker({
    createWorker,
    setupWorker(worker) {
      worker.onmessage = ({ data }: MessageEvent<RecognizerAnswer>) => run?.take(data)
      worker.onerror = ({ message }) => {
        // Comes before the session is closed, because only the first rejection counts and the
        // cleanup would otherwise report a mere AbortError.
        run?.fail(new ModelUnavailableError(newReason('errors.speechModelStopped'), { cause: message }))
        session.terminate()
      }
      return () => {
        // Does nothing when no call is waiting, as after a finished run.
        run?.fail(new DOMException('Session closed', 'AbortError'))
        forgetRuntime()
      }
    },
  })

  function forgetRuntime(): void {
    if (runtimeId) RuntimeRegistry.unregisterRuntime(runtimeId)
    runtimeId = null
  }

  /** False when it is loaded already. */
  const listRuntime = (modelId: string): boolean => {
    const id = `speech:${modelId}`
    // The id is forgotten when the session closes, so the same model in a new worker is listed as
    // loading again.
    if (runtimeId === id) return false
    forgetRuntime()
    runtimeId = id
    const now = Date.now()
    RuntimeRegistry.registerRuntime(
      {
        id,
        feature: 'transcription',
        featureLabel: 'Speech recognition',
        modelKey: modelId,
        modelLabel: DEVICE_MODELS.find((model) => model.id === modelId)?.label ?? modelId,
        backend: modelId.startsWith('parakeet') ? 'wasm' : inferenceBackend(),
        state: 'loading',
        loadingPhase: 'preparing',
        activeJobs: 1,
        loadedAt: now,
        lastUsedAt: now,
        unloadable: true,
      },
      { unload: async () => session.terminate() },
    )
    return true
  }

  const noteProgress = ({ stage, receivedBytes, totalBytes, fromCache }: SpeechProgressEvent) => {
    // Nothing is listed once the session has closed, so there is no entry to update.
    if (!runtimeId) return
    RuntimeRegistry.updateRuntime(
      runtimeId,
      stage === 'transcribing'
        ? { state: 'running', loadingPhase: undefined, activeJobs: 1 }
        : {
            state: 'loading',
            loadingPhase: 'downloading',
            loadingFromCache: fromCache,
            loadedBytes: receivedBytes,
            estimatedBytes: totalBytes,
          },
    )
  }

  async function hear(file: Blob, request: Request): Promise<SpeechSegment[]> {
    const { model: modelId, quantization, language, outputMode, signal, onProgress } = request
    signal?.throwIfAborted()
    const worker = session.getWorker()
    // A model that is still loaded skips this first report of a download.
    if (listRuntime(modelId)) onProgress?.({ stage: 'downloading', progress: 0 })
    const segments: SpeechSegment[] = []
    const { port1, port2 } = new MessageChannel()
    // Assigned inside a callback, which TypeScript does not follow; hence the cast where it is
    // terminated.
    let decoder: Worker | null = null
    // What the model is working on cannot be interrupted.
    const stop = () => session.terminate()
    signal?.addEventListener('abort', stop)
    try {
      // Settles with done, an error answer, a failure of the decoder or the end of the session,
      // whichever comes first.
      await new Promise<void>((resolve, reject) => {
        run = {
          fail: reject,
          take(answer) {
            if (answer.type === 'done') resolve()
            else if (answer.type === 'segment') segments.push(answer.segment)
            else if (answer.type === 'language') request.onLanguage?.(answer.language)
            else if (answer.type === 'progress') {
              noteProgress(answer.event)
              onProgress?.(answer.event)
            } else {
              // Rejects before the session is closed, so that the caller gets this failure and not
              // the AbortError of the cleanup.
              reject(failureOf(answer))
              // The library of the models answers everything after a failure with that failure.
              session.terminate()
            }
          },
        }
        const post = (message: RecognizerRequest, transfer: Transferable[] = []) =>
          worker.postMessage(message, transfer)
        const { sourceRange: range } = request
        // Must go ahead of the port, since the Recognizer empties its queue on init. Without a
        // range or a duration the range is 0 to 0, and the progress of the transcription stays at
        // 0.
        post({
          type: 'init',
          modelId,
          quantization,
          language,
          isTranslated: outputMode === 'english',
          range: range ?? { start: 0, end: request.durationSeconds ?? 0 },
        })
        // The port is handed over for good: chunks go from the decoder straight to the model's
        // worker without passing through the page.
        post({ type: 'port', port: port1 }, [port1])
        decoder = startMonoDecoder(file, port2, {
          range,
          onFailure: (message) => reject(new Error(message)),
        })
      })
      return segments
    } catch (error) {
      // An abort arrives here as the AbortError of the closed session; the caller gets the
      // signal's own reason instead.
      signal?.throwIfAborted()
      throw error
    } finally {
      // Answers that come late are ignored from here on, and a later unload finds no run to fail.
      run = null
      signal?.removeEventListener('abort', stop)
      ;(decoder as Worker | null)?.terminate()
      // Empty when the session was closed on the way, so only a worker that still lives is marked
      // as ready.
      if (runtimeId) {
        RuntimeRegistry.updateRuntime(runtimeId, {
          state: 'ready',
          loadingPhase: undefined,
          activeJobs: 0,
          lastUsedAt: Date.now(),
        })
      }
    }
  }

  return { hear, unload: () => session.terminate() }
}

function failureOf({ isModelUnavailable, ...reason }: RecognizerAnswer & { type: 'error' }): Error {
  // A failure at one sound says nothing against the model, so it stays an ordinary error.
  // Otherwise a reason with a key is kept, and one without gets the general text, with its message
  // as the cause.
  if (!isModelUnavailable) return new TextError(reason)
  // A full disk or a lost connection, say, is told as such.
  return new ModelUnavailableError(reason.key ? reason : newReason('errors.speechModel'), {
    cause: reason.message,
  })
}
