/*
 * Loads a Whisper pipeline and wraps it as a model that turns samples into words with times. One
 * pipeline is kept for the whole module and replaced when the model or its format changes. Where
 * the settings name no language, `hear` asks the model for it before transcribing, and keeps the
 * answer once a chunk has yielded words.
 */
import type { AutomaticSpeechRecognitionPipeline } from '@huggingface/transformers'
import { PUBLISHED_MODELS, type PublishedModelId } from '../models/catalogue'
import { inferenceBackend } from '../models/inference-runtime'
import type { HearingModel } from './recognizer'
import type { RecognizerAnswer, RecognizerSettings } from './recognizer-messages'
import { loadHubModel } from './transformers-library'
import type { WordChunk } from './word-times'

const WINDOW_SECONDS = 30
/**
 * Applied on both sides of a window, so windows advance by 30 - 2 × 5 = 20 seconds.
 */
const OVERLAP_SECONDS = 5
const SAMPLE_RATE = 16_000

type ModelFormat = 'fp32' | 'q8' | 'q4'

let loaded: { key: string; recognizer: AutomaticSpeechRecognitionPipeline } | null = null

export async function loadWhisper(
  settings: RecognizerSettings,
  post: (answer: RecognizerAnswer) => void,
): Promise<HearingModel> {
  const recognizer = await loadRecognizer(settings, post)
  const { isTranslated } = settings
  // Whisper knows languages without regions: “de-AT” becomes “de”. Undefined means that it is
  // still to be detected.
  let language = settings.language?.split('-')[0]
  return {
    async hear(samples) {
      const spoken = language ?? (await detectLanguage(recognizer, samples))
      const { chunks = [] } = await recognizer(samples, {
        return_timestamps: 'word',
        chunk_length_s: WINDOW_SECONDS,
        stride_length_s: OVERLAP_SECONDS,
        force_full_sequences: false,
        top_k: 0,
        do_sample: false,
        task: isTranslated ? 'translate' : 'transcribe',
        ...(spoken && { language: spoken }),
      })
      // Music and silence tell nothing of the language.
      if (chunks.length > 0 && spoken && !language) {
        // Later chunks skip the detection from here on. A language from the settings is not
        // posted.
        language = spoken
        post({ type: 'language', language })
      }
      return chunks as readonly WordChunk[]
    },
  }
}

async function loadRecognizer(
  { modelId, quantization = 'hybrid' }: RecognizerSettings,
  post: (answer: RecognizerAnswer) => void,
): Promise<AutomaticSpeechRecognitionPipeline> {
  // Exports whose attention tells when each word is said.
  if (!isPublished(modelId)) throw new Error(`There is no speech model called “${modelId}”.`)
  const key = `${modelId}:${quantization}`
  if (loaded?.key === key) return loaded.recognizer
  // The old model goes first, so that two are not held in memory at once.
  await loaded?.recognizer.dispose()
  // If the load below fails, the next call must not find the disposed recognizer.
  loaded = null
  const onProgress = (receivedBytes: number, totalBytes: number) => {
    // An unknown total of 0 counts as no progress instead of dividing by zero.
    const progress = totalBytes > 0 ? Math.min(1, receivedBytes / totalBytes) : 0
    post({ type: 'progress', event: { stage: 'downloading', progress, receivedBytes, totalBytes } })
  }
  const recognizer = await loadHubModel(modelId, onProgress, ({ pipeline }, repository, options) => {
    const device = inferenceBackend()
    const dtype = formatsOf(quantization, device)
    return pipeline('automatic-speech-recognition', repository, { ...options, device, dtype })
  })
  loaded = { key, recognizer }
  return recognizer
}

function isPublished(modelId: string): modelId is PublishedModelId {
  // An own key is asked for, so that “toString” does not pass for a model.
  return Object.hasOwn(PUBLISHED_MODELS, modelId)
}

/** `hybrid` keeps the ears precise; without a GPU whole numbers are quicker. */
function formatsOf(
  quantization: string,
  device: 'webgpu' | 'wasm',
): ModelFormat | Record<string, ModelFormat> {
  // Any other value, not just `hybrid`, leaves the choice to the device.
  if (quantization === 'fp32' || quantization === 'q8') return quantization
  return device === 'wasm' ? 'q8' : { encoder_model: 'fp32', decoder_model_merged: 'q4' }
}

/** The first thing that the model writes is the language; the library itself would take English. */
async function detectLanguage(
  { model, processor }: AutomaticSpeechRecognitionPipeline,
  samples: Float32Array,
): Promise<string | undefined> {
  const config = model.generation_config as {
    decoder_start_token_id: number
    lang_to_id?: Record<string, number>
  }
  // At most 30 × 16,000 = 480,000 samples, one window, are looked at.
  const { input_features } = await processor(samples.subarray(0, WINDOW_SECONDS * SAMPLE_RATE))
  // One new token after the start token, with nothing forced into its place.
  const request = {
    inputs: input_features,
    decoder_input_ids: [config.decoder_start_token_id],
    max_new_tokens: 1,
    return_timestamps: false,
    forced_decoder_ids: null,
  }
  const written = await model.generate(request as object as Parameters<typeof model.generate>[0])
  // Ids may come as bigints, which would not equal the plain numbers of `lang_to_id`. An empty
  // answer becomes NaN and matches none.
  const token = Number((written as { tolist(): (number | bigint)[][] }).tolist()[0]?.at(-1))
  const [found] = Object.entries(config.lang_to_id ?? {}).find(([, id]) => id === token) ?? []
  // `<|de|>` becomes “de”; a token that is no language gives undefined.
  return found?.replace(/^<\||\|>$/g, '')
}
