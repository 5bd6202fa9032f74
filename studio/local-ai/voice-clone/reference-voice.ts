import type { InferenceModel, InferenceRuntime } from '../models/inference-runtime'
import { loadInferenceRuntime } from '../models/inference-runtime'
import type { CodecMeta, CodeFrame } from './records'
import type { BrowserOnnxTtsRuntime } from './tts-runtime'

/** Learns a voice from a short recording: the codes with which a synthesis speaks in it. Needs a page. */
export async function encodeReferenceAudioFromFile(
  runtime: BrowserOnnxTtsRuntime,
  file: Blob | ArrayBuffer,
): Promise<CodeFrame[]> {
  const { profile } = runtime
  return profile.measure('audio_encode.total', async () => {
    const { encoder, codec } = await runtime.ensureCodecEncodeLoaded()
    const bytes = file instanceof Blob ? await file.arrayBuffer() : file
    const waveform = await profile.measure('audio_encode.decode_audio_to_waveform', () =>
      decodeAudioToWaveform(bytes, codec),
    )
    const { Tensor } = await loadInferenceRuntime()
    const { channels, num_quantizers: codebooks } = codec.codec_config
    const results = await profile.measure('audio_encode.codec_encode_session', () =>
      encodeWaveform(Tensor, encoder, channels, waveform),
    )
    const codes = results.audio_codes!.data as Int32Array
    const frames = Array.from({ length: Number(results.audio_code_lengths!.data[0]) }, (_, frame) =>
      Array.from(codes.subarray(frame * codebooks, (frame + 1) * codebooks), Number),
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

/** At the codec's rate and with its channels. */
async function decodeAudioToWaveform(bytes: ArrayBuffer, { codec_config: config }: CodecMeta) {
  const { sample_rate: sampleRate, channels } = config
  // Decoding takes the buffer away from its owner.
  const decoded = await new OfflineAudioContext(channels, 1, sampleRate).decodeAudioData(bytes.slice(0))
  const sound = decoded.numberOfChannels === channels ? decoded : await mixChannels(decoded, channels)
  const waveform = new Float32Array(channels * sound.length)
  for (let channel = 0; channel < channels; channel++) {
    waveform.set(sound.getChannelData(channel), channel * sound.length)
  }
  return waveform
}

function mixChannels(sound: AudioBuffer, channels: number): Promise<AudioBuffer> {
  const context = new OfflineAudioContext(channels, sound.length, sound.sampleRate)
  const source = new AudioBufferSourceNode(context, { buffer: sound })
  source.connect(context.destination)
  source.start()
  return context.startRendering()
}
