/*
 * Opens the place where the voice model runs and returns a handle that posts requests to it and
 * closes it. A module worker is tried first; if it fails before it reports `ready`, a hidden
 * iframe takes over. Neither promise resolves before the other side has sent `ready`, and its
 * other answers go to the listener's `take`.
 */
import { createLogger } from '@/base/logger'
import { reasonOf, TextError } from '@/base/text-error'
import { resolveBrowserAssetUrl } from './asset-address'
import {
  HOST_PAGE_SOURCE,
  type TtsAnswerMessage,
  type TtsRequestMessage,
  WORKER_SOURCE,
} from './tts-messages'

export interface SpeechContainer {
  post(request: TtsRequestMessage): void
  close(): void
}

interface Listener {
  take(answer: TtsAnswerMessage): void
  fail(error: Error): void
}

const log = createLogger('VoiceClone')

/** A worker, or a hidden page where workers cannot hold the model. */
export async function openSpeechContainer(listener: Listener): Promise<SpeechContainer> {
  try {
    // Without `await` the promise would leave this block before it rejects, and the catch below
    // would never open the page.
    return await openWorker(listener)
  } catch (error) {
    log.warn('The voice model runs on a page, as its worker could not start', error)
    return openHostPage(listener)
  }
}

function openWorker({ take, fail }: Listener): Promise<SpeechContainer> {
  const worker = new Worker(new URL('./voice-clone.worker.ts', import.meta.url), { type: 'module' })
  const container = {
    post: (request: TtsRequestMessage) => worker.postMessage(request),
    close: () => worker.terminate(),
  }
  return new Promise((resolve, reject) => {
    // An error before `ready` rejects the promise, which leads to the page. After it the promise
    // is settled and can tell nobody, so `report` becomes `fail`.
    let report = reject
    worker.onerror = ({ message }) => {
      worker.terminate()
      report(new TextError(reasonOf(new Error(message), 'errors.voiceModelStopped')))
    }
    worker.onmessage = ({ data }: MessageEvent<TtsAnswerMessage>) => {
      if (data.source !== WORKER_SOURCE) return
      if (data.type === 'ready') {
        report = fail
        resolve(container)
      } else take(data)
    }
  })
}

export function openHostPage({ take }: Pick<Listener, 'take'>): Promise<SpeechContainer> {
  const frame = document.createElement('iframe')
  const closing = new AbortController()
  frame.hidden = true
  frame.src = resolveBrowserAssetUrl('host.html')
  const container = {
    post: (request: TtsRequestMessage) => frame.contentWindow?.postMessage(request, location.origin),
    close() {
      closing.abort()
      frame.remove()
    },
  }
  return new Promise((resolve, reject) => {
    const takeMessage = ({ data, source }: MessageEvent<TtsAnswerMessage | null>) => {
      if (source !== frame.contentWindow || data?.source !== HOST_PAGE_SOURCE) return
      if (data.type === 'ready') resolve(container)
      else take(data)
    }
    // Listening starts before the frame is attached, so an early `ready` is not missed.
    window.addEventListener('message', takeMessage, { signal: closing.signal })
    frame.onload = () => {
      // Only a document of the same origin can be read here, so null marks a failed load. Without
      // the rejection the promise would stay open.
      if (frame.contentDocument) return
      // The browser's own page stands there, and says nothing.
      container.close()
      reject(new Error('The page of the voice model could not be loaded.'))
    }
    document.body.append(frame)
  })
}
