import {
  type InferenceModel,
  type InferenceRuntime,
  loadInferenceRuntime,
  outputOf,
} from '../models/inference-runtime'
import type { CodecMeta, CodeFrame } from './records'
import type { BrowserOnnxTtsRuntime } from './tts-runtime'

/** More of a recording makes the voice no better, and every sentence slower. */
const LONGEST_REFERENCE_SECONDS = 30

/**
 * The beginning of a recording at the codec's rate and with its channels, one after the other. Only pages can decode all
 * that browsers play.
 */
export async function decodeReferenceAudio(
  file: Blob,
  { codec_config: config }: CodecMeta,
): Promise<Float32Array<ArrayBuffer>> {
  const { sample_rate: sampleRate, channels } = config
  const bytes = await file.arrayBuffer()
  const decoded = await new OfflineAudioContext(channels, 1, sampleRate).decodeAudioData(bytes)
  const length = Math.min(decoded.length, LONGEST_REFERENCE_SECONDS * sampleRate)
  const context = new OfflineAudioContext(channels, length, sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer: decoded })
  source.connect(context.destination)
  source.start()
  const sound = await context.startRendering()
  const waveform = new Float32Array(channels * length)
  for (let channel = 0; channel < channels; channel++) {
    waveform.set(sound.getChannelData(channel), channel * length)
  }
  return waveform
}

/** Learns a voice: the codes with which a synthesis speaks in it. */
export async function encodeReferenceAudio(
  runtime: BrowserOnnxTtsRuntime,
  waveform: Float32Array,
): Promise<CodeFrame[]> {
  const { profile } = runtime
  return profile.measure('audio_encode.total', async () => {
    const { encoder, codec } = await runtime.ensureCodecEncodeLoaded()
    const { Tensor } = await loadInferenceRuntime()
    const { channels, num_quantizers: codebooks } = codec.codec_config
    const results = await profile.measure('audio_encode.codec_encode_session', () =>
      encodeWaveform(Tensor, encoder, channels, waveform),
    )
    const codes = outputOf(results, 'audio_codes').data as Int32Array
    const frames = Array.from(
      { length: Number(outputOf(results, 'audio_code_lengths').data[0]) },
      (_, frame) => Array.from(codes.subarray(frame * codebooks, (frame + 1) * codebooks), Number),
    )
    profile.count('audio_encode.prompt_audio_frames', frames.length)
    return frames
  })
}

/** The samples of one channel stand after those of the other. */
export function encodeWaveform(
  TensorType: InferenceRuntime['Tensor'],
  encoder: InferenceModel,
  channels: number,
  waveform: Float32Array,
) {
  const length = waveform.length / channels
  return encoder.run({
    waveform: new TensorType('float32', waveform, [1, channels, length]),
    ...(encoder.inputNames.includes('input_lengths') && {
      input_lengths: new TensorType('int32', Int32Array.of(length), [1]),
    }),
  })
}
