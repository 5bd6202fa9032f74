/*
 * Stores a miniature speech model in the browser's cache, under the addresses that `SpeechModel`
 * asks for. Its configuration, character index, voice style and four networks fit together so that
 * the length and level of the resulting speech can be worked out beforehand.
 */
import { encodeOnnxModel, OnnxElement } from '../models/onnx-format'
import { SPEECH_MODEL_FOLDER } from './speech-model'

export const TINY_RATE = 8000
/** Of each piece of text. */
export const TINY_SECONDS = 0.25
/** All samples of the speech. */
export const TINY_LEVEL = 0.8

/**
 * Names in a shape stand for sizes that vary from run to run; numbers are fixed.
 */
const TEXT_IDS = { name: 'text_ids', shape: [1, 'letters'], element: OnnxElement.int64 }
const TEXT_MASK = { name: 'text_mask', shape: [1, 1, 'letters'] }
const STYLE_TTL = { name: 'style_ttl', shape: [1, 2, 2] }
const latentNamed = (name: string) => ({ name, shape: [1, 'depth', 'frames'] })
const step = (name: string) => ({ name, shape: [1] })

/** For tests: networks of a few bytes that hum the share of the steps done, in the voice F1. */
export async function storeTinyVoice(): Promise<void> {
  const cache = await caches.open('quobrix-model-files')
  const store = (path: string, body: BodyInit) =>
    cache.put(new URL(path, SPEECH_MODEL_FOLDER), new Response(body))
  // Each code below 592 is its own token. A JSON array serves as the index because looking up a
  // decimal key works on it as on an object.
  const indexer = Array.from({ length: 0x250 }, (_, code) => code)
  // A frame covers 4 * 2 = 8 samples and also holds 4 * 2 = 8 values, so flattening the latent
  // yields exactly the samples needed: 0.25 s at 8000 Hz are 2000 samples, or 250 frames.
  const config = {
    ae: { sample_rate: TINY_RATE, base_chunk_size: 4 },
    ttl: { chunk_compress_factor: 2, latent_dim: 4 },
  }
  // The duration is the mean of `style_dp`, so both of its values are the wanted seconds.
  const style = {
    style_dp: { data: [[[TINY_SECONDS, TINY_SECONDS]]], dims: [1, 1, 2] },
    style_ttl: {
      data: [
        [
          [1, 2],
          [3, 4],
        ],
      ],
      dims: [1, 2, 2],
    },
  }
  await store('onnx/tts.json', JSON.stringify(config))
  await store('onnx/unicode_indexer.json', JSON.stringify(indexer))
  await store('voice_styles/F1.json', JSON.stringify(style))
  // The keys of `networks` become file names and must match those that `SpeechModel` loads.
  for (const [name, model] of Object.entries(networks())) await store(`onnx/${name}.onnx`, model)
}

/**
 * The estimator multiplies the noise by 0 and adds `current_step / total_step`. With five steps
 * counted from 0, the last pass leaves 4 / 5 = 0.8 everywhere, which is `TINY_LEVEL`; another
 * number of steps would change it. The vocoder merely flattens that into samples.
 */
function networks() {
  return {
    duration_predictor: encodeOnnxModel({
      inputs: [TEXT_IDS, TEXT_MASK, { name: 'style_dp', shape: [1, 1, 2] }],
      outputs: [{ name: 'duration', shape: [1] }],
      weights: [],
      nodes: [
        {
          op: 'ReduceMean',
          inputs: ['style_dp'],
          output: 'duration',
          attributes: { axes: [1, 2], keepdims: 0 },
        },
      ],
    }),
    text_encoder: encodeOnnxModel({
      inputs: [TEXT_IDS, TEXT_MASK, STYLE_TTL],
      outputs: [{ name: 'text_emb', shape: [1, 'letters'] }],
      weights: [],
      nodes: [
        { op: 'Cast', inputs: ['text_ids'], output: 'text_emb', attributes: { to: OnnxElement.float } },
      ],
    }),
    vector_estimator: encodeOnnxModel({
      inputs: [
        ...[latentNamed('noisy_latent'), { name: 'text_emb', shape: [1, 'letters'] }, STYLE_TTL, TEXT_MASK],
        ...[{ name: 'latent_mask', shape: [1, 1, 'frames'] }, step('current_step'), step('total_step')],
      ],
      outputs: [latentNamed('denoised_latent')],
      weights: [{ name: 'nothing', shape: [1], values: [0] }],
      nodes: [
        { op: 'Mul', inputs: ['noisy_latent', 'nothing'], output: 'silence' },
        { op: 'Div', inputs: ['current_step', 'total_step'], output: 'share' },
        { op: 'Add', inputs: ['silence', 'share'], output: 'denoised_latent' },
      ],
    }),
    vocoder: encodeOnnxModel({
      inputs: [latentNamed('latent')],
      outputs: [{ name: 'wav_tts', shape: [1, 'samples'] }],
      weights: [],
      nodes: [{ op: 'Flatten', inputs: ['latent'], output: 'wav_tts', attributes: { axis: 1 } }],
    }),
  }
}
