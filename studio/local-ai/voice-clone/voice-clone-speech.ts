/*
 * Turns texts and recordings into requests to a speech container, which is opened on demand and
 * shared by them. A request registers itself in `waiting` under a new id, is posted once the
 * container is open, and gets its answers back by that id; the audio chunks of a synthesis are
 * then joined, mixed to one channel and wrapped as a WAV file. `container`, `isModelReady` and the
 * entry in the runtime registry belong together and are reset together by `closeContainer`.
 * Listing voices needs no container, as it reads the stored manifest directly.
 */
import { newId } from '@/base/ids'
import { newReason, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { makeWavHeader } from '@/base/wav'
import { currentWorkspace } from '@/storage/session'
import { assertModelAvailable } from '../models/available-models'
import { RuntimeRegistry } from '../models/runtimes'
import { speechFileName } from '../synthesis/speech-file-name'
import { createManagedModelPath, isModelStored } from './model-store'
import type { CloneVoice, CodeFrame, SpeechFile } from './records'
import { decodeReferenceAudio } from './reference-voice'
import { openSpeechContainer, type SpeechContainer } from './speech-container'
import {
  CLIENT_SOURCE,
  MODEL_STORE_KEY,
  type SerializedAudioChunk,
  type TtsAnswer,
  type TtsAnswerMessage,
  type TtsRequestMessage,
} from './tts-messages'
import type { BrowserOnnxTtsRuntime } from './tts-runtime'

interface SpeechOptions {
  signal?: AbortSignal
  /** A line for the person. */
  onProgress?(stage: string): void
}

interface WaitingRequest {
  take(answer: TtsAnswerMessage): void
  fail(error: Error): void
}

const FLOAT_BYTES = 4

const RUNTIME_ID = 'voice-clone:moss-tts-nano'
const MODEL_LABEL = 'MOSS Nano'
const CANCEL = { source: CLIENT_SOURCE, action: 'cancel' } as const
/**
 * Requests without a settled outcome, by request id. An entry is set before the container is
 * opened and removed when its request ends, so its size is the number of active jobs.
 */
const waiting = new Map<string, WaitingRequest>()

let container: Promise<SpeechContainer> | null = null
/** Its files are there, and it fits in memory. */
let isModelReady = false

/** The voices of the model; null until its files are on this device. */
export async function listCloneVoices(): Promise<CloneVoice[] | null> {
  const runtime = await openStoredModel()
  return (
    runtime?.listBuiltinVoices().flatMap(({ voice, id, display_name: label }) => {
      // The id must be a name that synthesis can find again: `voice` first, then `id`, then the
      // label. A voice with none of them is left out.
      const name = voice ?? id ?? label
      return name ? [{ id: name, label: label ?? name }] : []
    }) ?? null
  )
}

/** Fetches the model's files when they are missing, and makes the model ready to speak. */
export async function prepareVoiceClone(options: SpeechOptions = {}): Promise<void> {
  await request({ action: 'warmup' }, options)
}

/** Learns the voice of a recording; the answer speaks as `promptAudioCodes`. */
export async function encodeReferenceAudioFromFile(
  file: Blob,
  options: SpeechOptions = {},
): Promise<CodeFrame[]> {
  // Without a readable manifest the codec's settings are unknown, so the model is fetched first
  // and then opened again. The recording is decoded here, and the container receives the waveform
  // rather than the file.
  if (!(await openStoredModel())) await prepareVoiceClone(options)
  const runtime = await openStoredModel()
  const { codec } = await runtime!.ensureManifestLoaded()
  const waveform = await decodeReferenceAudio(file, codec)
  const answer = await request({ action: 'learn', waveform }, options)
  return (answer as { promptAudioCodes: CodeFrame[] }).promptAudioCodes
}

/** Speaks a text on the device, in a voice of the model or a learnt one. Requests are served one after the other. */
export async function generateCloneSpeechFile({
  text,
  voice,
  promptAudioCodes,
  ...options
}: {
  text: string
  voice: string
  promptAudioCodes?: readonly CodeFrame[]
} & SpeechOptions): Promise<SpeechFile> {
  // `signal` and `onProgress` stay in `options` and out of the message: they are used on this
  // side, and functions cannot be posted to a worker.
  const message = { action: 'synthesize', text, voiceName: voice, promptAudioCodes } as const
  const { audioChunks } = (await request(message, options)) as TtsAnswer
  const { channels, sampleRate } = mergeSpeechChunks(audioChunks)
  const samples = mixToMono(channels)
  // Also keeps the division below from running on the rate of 0 that a result without chunks has.
  if (samples.length === 0) throw new TextError(newReason('errors.speechNoText'))
  const blob = encodeWavFloat32([samples], sampleRate)
  const file = new File([blob], speechFileName(text, voice), { type: blob.type, lastModified: Date.now() })
  return { file, blob, duration: samples.length / sampleRate }
}

/** What its files tell of it; nothing is loaded to speak. */
async function openStoredModel(): Promise<BrowserOnnxTtsRuntime | null> {
  if (!(await isModelStored(MODEL_STORE_KEY))) return null
  const { BrowserOnnxTtsRuntime } = await import('./tts-runtime')
  const runtime = new BrowserOnnxTtsRuntime()
  runtime.configure({ modelPath: createManagedModelPath(MODEL_STORE_KEY) })
  // A manifest that cannot be loaded counts as a model that is not there.
  return runtime.ensureManifestLoaded().then(
    () => runtime,
    () => null,
  )
}

async function request(
  message: Omit<TtsRequestMessage, 'source' | 'requestId'>,
  { signal, onProgress }: SpeechOptions,
) {
  signal?.throwIfAborted()
  for (const id of ['voice-clone', 'voice-clone-codec'] as const) assertModelAvailable(id, MODEL_LABEL)
  const requestId = newId()
  const end = new AbortController()
  try {
    return await new Promise<(TtsAnswerMessage & { type: 'response'; ok: true })['data']>(
      (resolve, reject) => {
        // Rejects at once, without waiting for the container to react. `end` removes the listener
        // afterwards, so a long-lived signal does not gather one for each request.
        signal?.addEventListener('abort', () => reject(signal.reason), { signal: end.signal })
        waiting.set(requestId, {
          fail: reject,
          take(answer) {
            if (answer.type === 'progress') {
              onProgress?.(translate(`localSpeech.stages.${answer.stage}`, { ...answer }))
            } else if (answer.type === 'download') noteDownload(answer)
            else if (answer.type === 'loaded') isModelReady = true
            else if (answer.type === 'response' && answer.ok) {
              isModelReady = true
              resolve(answer.data)
            } else if (answer.type === 'response') reject(new TextError(answer.error))
          },
        })
        // Assigned synchronously, so requests made while it is still opening share the one
        // container.
        container ??= openContainer()
        noteJobs()
        container.then((opened) => {
          // A request that was aborted while the container opened is no longer in the map and is
          // never posted.
          if (waiting.has(requestId)) opened.post({ source: CLIENT_SOURCE, requestId, ...message })
        }, reject)
      },
    )
  } finally {
    end.abort()
    waiting.delete(requestId)
    // Loading cannot be interrupted, and a model that failed to load stays so.
    if (waiting.size === 0 && !isModelReady) closeContainer()
    else {
      // The container knows nothing of the abort yet and may still be working on this request; the
      // message carries the same id to stop that one alone.
      if (signal?.aborted)
        container?.then(
          (opened) => opened.post({ ...CANCEL, requestId }),
          () => {},
        )
      noteJobs()
    }
  }
}

function openContainer(): Promise<SpeechContainer> {
  const now = Date.now()
  RuntimeRegistry.registerRuntime(
    {
      id: RUNTIME_ID,
      feature: 'tts',
      featureLabel: 'Voice cloning',
      modelKey: 'moss-tts-nano',
      modelLabel: MODEL_LABEL,
      backend: 'wasm',
      state: 'loading',
      loadingPhase: 'preparing',
      activeJobs: waiting.size,
      loadedAt: now,
      lastUsedAt: now,
      unloadable: true,
    },
    { unload: async () => closeContainer() },
  )
  // The container does not outlive the workspace in which it was opened.
  currentWorkspace()?.signal.addEventListener('abort', () => closeContainer(), { once: true })
  return openSpeechContainer({
    take(answer) {
      // Late answers to a cancelled request find no entry and are dropped.
      if (answer.type !== 'ready') waiting.get(answer.requestId)?.take(answer)
    },
    fail: closeContainer,
  })
}

function closeContainer(reason: Error = new DOMException('The voice model was closed.', 'AbortError')): void {
  // A container that is still opening is closed as soon as it is open; one that failed to open has
  // nothing to close, and its error reaches the requests by another way.
  container?.then((opened) => opened.close()).catch(() => {})
  container = null
  isModelReady = false
  RuntimeRegistry.unregisterRuntime(RUNTIME_ID)
  // Whoever still waits would otherwise wait forever, since no answer can come from a closed
  // container. With no reason given they see an AbortError, like a cancellation.
  for (const { fail } of [...waiting.values()]) fail(reason)
}

function noteDownload({ received, total }: { received: number; total: number }): void {
  RuntimeRegistry.updateRuntime(RUNTIME_ID, {
    loadingPhase: received < total ? 'downloading' : 'preparing',
    loadedBytes: received,
    estimatedBytes: total,
  })
}

function noteJobs(): void {
  // Until the model is ready the state from registration stays, so a waiting request does not show
  // as running during a download.
  RuntimeRegistry.updateRuntime(RUNTIME_ID, {
    activeJobs: waiting.size,
    lastUsedAt: Date.now(),
    ...(isModelReady && { state: waiting.size > 0 ? 'running' : 'ready', loadingPhase: undefined }),
  })
}

/** The chunks one after the other; a channel that a later chunk lacks is silent there. */
function mergeSpeechChunks(chunks: readonly SerializedAudioChunk[]): {
  channels: Float32Array<ArrayBuffer>[]
  sampleRate: number
} {
  // A chunk without buffers has no length to read below.
  const sounding = chunks.filter(({ buffers }) => buffers.length > 0)
  const [first] = sounding
  // A channel count of 0 falls back to the number of buffers; with no sounding chunk there are no
  // channels at all.
  const channelCount = first?.channels || first?.buffers.length || 0
  // The first buffer gives the length for the whole chunk: 40 bytes are 10 samples.
  const lengths = sounding.map(({ buffers }) => buffers[0]!.byteLength / FLOAT_BYTES)
  const channels = Array.from({ length: channelCount }, (_, channel) => {
    const merged = new Float32Array(lengths.reduce((sum, length) => sum + length, 0))
    let at = 0
    for (const [index, { buffers }] of sounding.entries()) {
      if (buffers[channel]) merged.set(new Float32Array(buffers[channel]), at)
      // Moves on even where the channel is missing, which leaves zeros there and keeps the
      // channels aligned.
      at += lengths[index]!
    }
    return merged
  })
  return { channels, sampleRate: sounding.find(({ sampleRate }) => sampleRate > 0)?.sampleRate ?? 0 }
}

/** A voice needs one channel. */
function mixToMono(channels: readonly Float32Array<ArrayBuffer>[]): Float32Array<ArrayBuffer> {
  const [first = new Float32Array()] = channels
  if (channels.length < 2) return first
  // The mean rather than the sum, so that mixing cannot exceed the loudest channel: 0.1 and 0.2
  // give 0.15.
  return first.map((_, at) => channels.reduce((sum, samples) => sum + samples[at]!, 0) / channels.length)
}

/** One channel of floats: the parts one after the other, as they are. */
function encodeWavFloat32(parts: readonly Float32Array<ArrayBuffer>[], sampleRate: number): Blob {
  const length = parts.reduce((sum, part) => sum + part.length, 0)
  // A float takes the room of a 16-bit sample in each of two channels.
  const header = new DataView(makeWavHeader(2, length, sampleRate))
  // Offsets 20, 22 and 34 hold the format code, the channel count and the bits per sample,
  // little-endian. The size fields can stay, since 2 channels of 2 bytes equal 1 channel of 4.
  header.setUint16(20, 3, true) // floats
  header.setUint16(22, 1, true)
  header.setUint16(34, 8 * FLOAT_BYTES, true)
  return new Blob([header, ...parts], { type: 'audio/wav' })
}
