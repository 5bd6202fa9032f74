/*
 * Turns samples into timed words with a vocabulary and three ONNX sessions. For each sound, hear
 * runs the feature session, then the encoder, then the decoder once for each step that
 * decodeTokens takes, and wordsOfTokens joins the tokens. The loaded parts stay in the module for
 * later calls, while the decoder's states belong to one call of hear.
 */
import type { InferenceSession, Tensor } from 'onnxruntime-web/webgpu'
import { modelFileAddress, PUBLISHED_MODELS } from '../models/catalogue'
import { type InferenceRuntime, loadInferenceRuntime, outputOf } from '../models/inference-runtime'
import { fetchModelCached, joinProgress, loadModelFile } from '../models/model-files'
import { decodeTokens, wordsOfTokens } from './parakeet-decoding'
import { type ParakeetVocabulary, readParakeetVocabulary } from './parakeet-vocabulary'
import type { HearingModel } from './recognizer'
import type { RecognizerAnswer, RecognizerSettings, SpeechProgressEvent } from './recognizer-messages'

const FEATURES = 'nemo128.onnx'
const ENCODER = 'encoder-model.int8.onnx'
const DECODER = 'decoder_joint-model.int8.onnx'
const VOCABULARY = 'vocab.txt'

/** The memory of what was written: layers, sounds and width. */
const STATE_SHAPE = [2, 1, 640]

interface ParakeetParts {
  runtime: InferenceRuntime
  features: InferenceSession
  encoder: InferenceSession
  decoder: InferenceSession
  vocabulary: ParakeetVocabulary
}

let loaded: ParakeetParts | null = null
/**
 * Stays set after the first failure, so the progress of each later load is marked as restarted.
 */
let hasFailed = false

/** Finds out the language by itself. */
export async function loadParakeet(
  _settings: RecognizerSettings,
  post: (answer: RecognizerAnswer) => void,
): Promise<HearingModel> {
  // Assigned only when all parts are there, so a failed load leaves null and the next call tries
  // again. A call that comes while another is loading would load a second time; Recognizer avoids
  // this by queueing its loads.
  loaded ??= await loadParts(post).catch((error) => {
    hasFailed = true
    throw error
  })
  // The closure needs a constant, since TypeScript does not keep the narrowing of a module
  // variable inside a function that runs later.
  const parts = loaded
  return { hear: (samples) => hear(parts, samples) }
}

async function loadParts(post: (answer: RecognizerAnswer) => void): Promise<ParakeetParts> {
  const runtime = await loadInferenceRuntime()
  const model = PUBLISHED_MODELS.parakeet
  const sizes = Object.entries(model.files).map(([name, { bytes }]) => [name, bytes])
  const progressOf = joinProgress((receivedBytes, totalBytes, fromCache) => {
    const event: SpeechProgressEvent = {
      stage: 'downloading',
      progress: Math.min(1, receivedBytes / totalBytes),
      receivedBytes,
      totalBytes,
      fromCache,
      ...(hasFailed && { restarted: true }),
    }
    post({ type: 'progress', event })
  }, Object.fromEntries(sizes))
  const addressOf = (name: string) => modelFileAddress(model, name)
  const read = (name: string) => fetchModelCached(addressOf(name), progressOf(name))
  // The GPU has no operators for these whole numbers.
  const open = (name: string) =>
    loadModelFile(
      addressOf(name),
      (file) => runtime.InferenceSession.create(file, { executionProviders: ['wasm'] }),
      progressOf(name),
    )
  // Read before any session is opened, so a vocabulary without its blank token fails the load
  // early.
  const vocabulary = await loadParakeetVocabulary(read)
  return {
    runtime,
    vocabulary,
    features: await open(FEATURES),
    encoder: await open(ENCODER),
    decoder: await open(DECODER),
  }
}

async function loadParakeetVocabulary(
  read: (name: string) => Promise<Uint8Array>,
): Promise<ParakeetVocabulary> {
  return readParakeetVocabulary(new TextDecoder().decode(await read(VOCABULARY)))
}

async function hear(parts: ParakeetParts, samples: Float32Array<ArrayBuffer>) {
  const { runtime, features, encoder, decoder, vocabulary } = parts
  // Tensors of int64 take their data as BigInt, so a plain number has to be converted.
  const count = (value: number) => new runtime.Tensor('int64', BigInt64Array.of(BigInt(value)), [1])
  // The leading 1 is a batch of one sound: two seconds at 16 kHz have the shape [1, 32000].
  const sound = await features.run({
    waveforms: new runtime.Tensor('float32', samples, [1, samples.length]),
    waveforms_lens: count(samples.length),
  })
  const encoded = await encoder.run({
    audio_signal: outputOf(sound, 'features'),
    length: outputOf(sound, 'features_lens'),
  })
  // The length comes back as a BigInt too and must be a number to bound the loop in decodeTokens.
  const frameCount = Number((outputOf(encoded, 'encoded_lengths').data as BigInt64Array)[0])
  const frameAt = frameReader(outputOf(encoded, 'outputs'))

  // 2 × 1 × 640 gives 1280 values for each state.
  const size = STATE_SHAPE.reduce((product, side) => product * side, 1)
  const emptyState = () => new runtime.Tensor('float32', new Float32Array(size), STATE_SHAPE)
  // Both states start empty for each sound, so nothing carries over from the chunk before.
  let states: readonly [Tensor, Tensor] = [emptyState(), emptyState()]
  const tokens = await decodeTokens(frameCount, vocabulary, async (frame, lastToken) => {
    const values = frameAt(frame)
    const result = await decoder.run({
      encoder_outputs: new runtime.Tensor('float32', values, [1, values.length, 1]),
      targets: new runtime.Tensor('int32', Int32Array.of(lastToken), [1, 1]),
      target_length: new runtime.Tensor('int32', Int32Array.of(1), [1]),
      input_states_1: states[0],
      input_states_2: states[1],
    })
    return {
      scores: outputOf(result, 'outputs').data as Float32Array,
      accept() {
        // decodeTokens calls this only for a token that is not blank. After a blank the old states
        // stay, and the next frame is scored as if the blank step had not happened.
        states = [outputOf(result, 'output_states_1'), outputOf(result, 'output_states_2')]
      },
    }
  })
  return wordsOfTokens(tokens, vocabulary)
}

/** The values of a frame lie apart, one row a feature. */
function frameReader({ data, dims }: Tensor): (frame: number) => Float32Array<ArrayBuffer> {
  // The dimensions are batch, width and length. With a width of 3 and a length of 4, frame 1 is
  // gathered from the places 1, 5 and 9.
  const [, width = 0, length = 0] = dims
  return (frame) => Float32Array.from({ length: width }, (_, row) => Number(data[row * length + frame]))
}
