/*
 * Loads four ONNX networks with their configuration and turns text into audio samples. Loading
 * tries the preferred backend and may start over on WASM; the instance then keeps the networks,
 * the runtime and a map of voice styles. For each segment, the text becomes token ids, one network
 * predicts the duration and another encodes the text, noise of matching length is refined step by
 * step, and the vocoder turns the result into samples. The caller loads a voice style first and
 * passes it in.
 */
import type { Tensor } from 'onnxruntime-web/webgpu'
import { firstOf } from '@/base/known-entries'
import { createLogger } from '@/base/logger'
import { TextError } from '@/base/text-error'
import { modelFileAddress, PUBLISHED_MODELS } from '../models/catalogue'
import {
  createInferenceModel,
  type InferenceModel,
  type InferenceRuntime,
  inferenceBackend,
  loadInferenceRuntime,
} from '../models/inference-runtime'
import { type FileProgress, fetchModelCached, joinProgress, loadModelFile } from '../models/model-files'
import { type SpeechModelConfig, sampleNoisyLatent } from './noisy-latent'
import { SupertonicTextProcessor } from './speech-text'

type Backend = ReturnType<typeof inferenceBackend>

/** What happens while the model loads; each has a text under `localSpeech.stages`. */
export type SpeechStage =
  | { stage: 'configuration' | 'fallback' }
  | { stage: 'models'; backend: string }
  | { stage: 'network'; backend: string; count: number }

interface VoiceStyle {
  styleTtl: Tensor
  styleDp: Tensor
}

/**
 * How a voice file stores a tensor; the product of `dims` has to equal the count of numbers in
 * `data`.
 */
interface StoredTensor {
  /** Numbers in nested lists. */
  data: readonly unknown[]
  dims: readonly number[]
}

const NETWORKS = {
  durationPredictor: 'duration_predictor.onnx',
  textEncoder: 'text_encoder.onnx',
  vectorEstimator: 'vector_estimator.onnx',
  vocoder: 'vocoder.onnx',
} as const
type Role = keyof typeof NETWORKS
type Networks = Record<Role, InferenceModel>

/**
 * The order here also settles which error is reported when several networks fail.
 */
const ROLES = Object.keys(NETWORKS) as Role[]

/** More make the voice cleaner and take longer. */
const DENOISING_STEPS = 5

/** Holds the folders `onnx` and `voice_styles`. */
export const SPEECH_MODEL_FOLDER: string =
  import.meta.env?.VITE_SPEECH_MODEL || modelFileAddress(PUBLISHED_MODELS.voice, '')

const log = createLogger('Supertonic')

/** Speaks a text of a few sentences in one of its voices. */
export class SpeechModel {
  /**
   * Holds promises rather than finished styles, so that a second request during the fetch joins
   * the first.
   */
  private readonly voiceStyles = new Map<string, Promise<VoiceStyle>>()

  private constructor(
    readonly backend: Backend,
    private readonly runtime: InferenceRuntime,
    private readonly config: SpeechModelConfig,
    private readonly networks: Networks,
    private readonly textProcessor: SupertonicTextProcessor,
  ) {}

  static async load(onStage: (stage: SpeechStage) => void, onDownload: FileProgress): Promise<SpeechModel> {
    onStage({ stage: 'configuration' })
    const [runtime, config, indexer] = await Promise.all([
      loadInferenceRuntime(),
      fetchJson('onnx/tts.json'),
      fetchJson('onnx/unicode_indexer.json'),
    ])
    let backend = inferenceBackend()
    // Reads `backend` when called, not when defined, so the second call below loads for WASM.
    const loadOnBackend = () => {
      onStage({ stage: 'models', backend: backend.toUpperCase() })
      return loadNetworks(backend, onStage, onDownload)
    }
    // A retry happens at most once: a failure of the second load goes straight to the caller, as
    // does a first failure on WASM.
    const networks = await loadOnBackend().catch((error) => {
      // What could not be fetched is missing there, too.
      if (backend === 'wasm' || error instanceof TextError) throw error
      log.warn('Supertonic WebGPU load failed; falling back to WASM', error)
      onStage({ stage: 'fallback' })
      backend = 'wasm'
      return loadOnBackend()
    })
    const textProcessor = new SupertonicTextProcessor(indexer as Record<string, number>)
    // `backend` is by now the one on which the networks really loaded, which may differ from the
    // first choice.
    return new SpeechModel(backend, runtime, config as SpeechModelConfig, networks, textProcessor)
  }

  get sampleRate(): number {
    return this.config.ae.sample_rate
  }

  /** One fetch for all who ask; a failed one is forgotten. */
  loadVoiceStyle(voice: string): Promise<VoiceStyle> {
    const known = this.voiceStyles.get(voice)
    if (known) return known
    const loading = fetchJson(`voice_styles/${voice}.json`).then((style) => {
      const { style_ttl: ttl, style_dp: dp } = style as Record<'style_ttl' | 'style_dp', StoredTensor>
      return { styleTtl: this.storedTensor(ttl), styleDp: this.storedTensor(dp) }
    })
    this.voiceStyles.set(voice, loading)
    // This handler sits on a branch of its own. The caller still receives the rejection through
    // `loading`, while the next request for that voice fetches again.
    loading.catch(() => this.voiceStyles.delete(voice))
    return loading
  }

  /** Mono samples. A duration factor above 1 speaks slower. */
  async synthesizeSegment(request: {
    text: string
    language: string
    style: VoiceStyle
    durationFactor: number
  }): Promise<Float32Array> {
    const { text, language, style, durationFactor } = request
    const { durationPredictor, textEncoder, vectorEstimator, vocoder } = this.networks
    const { textIds, textMask } = this.textProcessor.call([text], language)
    // Only one text goes in, so its row has no padding and its length holds for ids and mask
    // alike.
    const length = firstOf(textIds).length
    // An int64 tensor takes its values as BigInt, which the plain numbers of the text processor
    // are not.
    const ids = BigInt64Array.from(firstOf(textIds), BigInt)
    const words = {
      text_ids: new this.runtime.Tensor('int64', ids, [1, length]),
      text_mask: this.tensor(firstOf(textMask), [1, 1, length]),
    }
    const { styleTtl: style_ttl, styleDp: style_dp } = style
    // The predictor gets the `style_dp` half of the voice; the text encoder and the estimator get
    // `style_ttl`.
    const duration = firstOf(await valuesOf(durationPredictor, { ...words, style_dp }))
    // Stretching happens here, before the noise is made, so the speech is shaped at the new length
    // rather than resampled: 2 s with a factor of 1.25 become 2.5 s.
    const seconds = duration * durationFactor
    const text_emb = await resultOf(textEncoder, { ...words, style_ttl })

    const { latentBuffer, latentMask, latentShape, latentMaskShape } = sampleNoisyLatent(this.config, seconds)
    const latent_mask = this.tensor(latentMask, latentMaskShape)
    const total_step = this.tensor([DENOISING_STEPS], [1])
    let latent: Tensor = this.tensor(latentBuffer, latentShape)
    // Each pass takes the latent of the pass before, so the steps cannot run side by side.
    // `current_step` counts from 0 to 4 while `total_step` stays 5.
    for (let step = 0; step < DENOISING_STEPS; step++) {
      latent = await resultOf(vectorEstimator, {
        noisy_latent: latent,
        text_emb,
        style_ttl,
        latent_mask,
        text_mask: words.text_mask,
        current_step: this.tensor([step], [1]),
        total_step,
      })
    }
    // The last latent frame is rarely spoken to its end.
    return (await valuesOf(vocoder, { latent })).slice(0, Math.round(seconds * this.sampleRate))
  }

  /**
   * Flattening goes through the nested lists in order, last dimension fastest, which is the layout
   * a tensor expects.
   */
  private storedTensor({ data, dims }: StoredTensor): Tensor {
    return this.tensor(data.flat(Number.POSITIVE_INFINITY) as number[], dims)
  }

  private tensor(values: ArrayLike<number>, shape: readonly number[]): Tensor {
    return new this.runtime.Tensor('float32', Float32Array.from(values), shape)
  }
}

/** All four or none. */
async function loadNetworks(
  backend: Backend,
  onStage: (stage: SpeechStage) => void,
  onDownload: FileProgress,
): Promise<Networks> {
  const progressOf = joinProgress(onDownload)
  let count = 0
  // Waiting for all to settle, instead of stopping at the first failure, lets no network finish
  // unnoticed after the error is thrown; those that did load can then be released.
  const settled = await Promise.allSettled(
    ROLES.map(async (role) => {
      const create = (bytes: Uint8Array) =>
        createInferenceModel(bytes, { executionProviders: [backend], graphOptimizationLevel: 'all' })
      const address = addressOf(`onnx/${NETWORKS[role]}`)
      // A graphics card may refuse what the processor then takes.
      const network = await (backend === 'wasm'
        ? loadModelFile(address, create, progressOf(role))
        : fetchModelCached(address, progressOf(role)).then(create))
      // Networks load side by side and finish in any order, so this counts finished ones and says
      // nothing about which.
      count++
      onStage({ stage: 'network', backend: backend.toUpperCase(), count })
      return [role, network] as const
    }),
  )
  const loaded = settled.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))
  const failure = settled.find(({ status }) => status === 'rejected')
  if (failure?.status !== 'rejected') return Object.fromEntries(loaded) as Networks
  // Releasing comes before the throw, so a second try on WASM begins when these networks have been
  // let go. A failing release does not hide the original error.
  await Promise.allSettled(loaded.map(([, network]) => network.release()))
  throw failure.reason
}

async function fetchJson(path: string): Promise<unknown> {
  return JSON.parse(new TextDecoder().decode(await fetchModelCached(addressOf(path))))
}

function addressOf(path: string): string {
  // The inner URL lets the folder be relative to the page. The folder has to end in a slash, or
  // its last part would be replaced by `path`.
  return new URL(path, new URL(SPEECH_MODEL_FOLDER, globalThis.location.href)).href
}

/** Each of the networks answers one tensor. */
async function resultOf(network: InferenceModel, inputs: Record<string, Tensor>): Promise<Tensor> {
  return (await network.run(inputs))[firstOf(network.outputNames)]!
}

async function valuesOf(network: InferenceModel, inputs: Record<string, Tensor>): Promise<Float32Array> {
  return (await resultOf(network, inputs)).data as Float32Array
}
