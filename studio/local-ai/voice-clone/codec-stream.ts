/*
 * Runs the streaming codec model on a few frames at a time and feeds the state it returns into its
 * next run. The metadata names the carried tensors; `reset` gives them their initial values, and
 * `runFrames` replaces them after a run. Frames therefore have to come in order, one run after the
 * other, with a reset before a new sound.
 */
import type { Tensor } from 'onnxruntime-web/webgpu'
import type { InferenceModel, InferenceRuntime } from '../models/inference-runtime'
import type { SpeechProfile } from './profile'
import type { CodecMeta, CodeFrame } from './records'

/** A tensor that a run reads and then writes anew. */
interface CarriedState {
  input: string
  output: string
  shape: readonly number[]
  type: 'int32' | 'float32'
  initial: number
}

/** Decodes a few frames a run; what it carries from run to run lets their sound go on without a seam. */
export class CodecStreamingDecodeSession {
  private readonly states: readonly CarriedState[]
  /**
   * One input for each batch size met so far, kept and written over, as a tensor's shape can't
   * change.
   */
  private readonly codesByFrameCount = new Map<number, { data: Int32Array; tensor: Tensor }>()
  /**
   * The length tensor is built over this array, so writing the number here changes what the next
   * run reads.
   */
  private readonly length = new Int32Array(1)
  private readonly feeds: Record<string, Tensor> = {}

  constructor(
    private readonly TensorType: InferenceRuntime['Tensor'],
    private readonly session: InferenceModel,
    private readonly codecMeta: CodecMeta,
    private readonly profile: SpeechProfile,
  ) {
    this.states = carriedStates(codecMeta)
    this.feeds.audio_code_lengths = new TensorType('int32', this.length, [1])
    this.reset()
  }

  /**
   * Makes new tensors, because after a run the feeds hold the model's own outputs instead of the
   * initial ones.
   */
  reset(): void {
    for (const { input, shape, type, initial } of this.states) {
      const size = multiplyShape(shape)
      this.feeds[input] =
        type === 'int32'
          ? new this.TensorType('int32', new Int32Array(size).fill(initial), shape)
          : new this.TensorType('float32', new Float32Array(size).fill(initial), shape)
    }
  }

  /** Null without frames. */
  async runFrames(frames: readonly CodeFrame[]): Promise<Record<string, Tensor> | null> {
    if (frames.length === 0) return null
    const codebooks = this.codecMeta.codec_config.num_quantizers
    const { data, tensor } = this.ensureAudioCodeTensor(frames.length)
    for (let index = 0; index < data.length; index++) {
      // Codes lie frame after frame: with 4 codebooks, index 6 is codebook 2 of frame 1. A missing
      // code becomes 0.
      data[index] = frames[Math.floor(index / codebooks)]![index % codebooks] ?? 0
    }
    this.length[0] = frames.length
    this.feeds.audio_codes = tensor
    const results = await this.profile.measure('audio_decode.streaming_codec_decode_session', () =>
      this.session.run(this.feeds),
    )
    this.profile.count('audio_decode.streaming_codec_decode_frames', frames.length)
    // Only after a run that succeeded; if it throws, the feeds keep the state from before.
    for (const { input, output } of this.states) this.feeds[input] = results[output]!
    return results
  }

  private ensureAudioCodeTensor(frameCount: number) {
    const known = this.codesByFrameCount.get(frameCount)
    if (known) return known
    const { num_quantizers: codebooks } = this.codecMeta.codec_config
    const data = new Int32Array(frameCount * codebooks)
    const codes = { data, tensor: new this.TensorType('int32', data, [1, frameCount, codebooks]) }
    this.codesByFrameCount.set(frameCount, codes)
    return codes
  }
}

function multiplyShape(shape: readonly number[]): number {
  return shape.reduce((size, side) => size * side, 1)
}

/**
 * Without streaming metadata the list is empty and nothing is carried over.
 */
function carriedStates({ streaming_decode: streaming = {} }: CodecMeta): CarriedState[] {
  const offsets = (streaming.transformer_offsets ?? []).map(
    ({ input_name, output_name, shape }): CarriedState => ({
      input: input_name,
      output: output_name,
      shape,
      type: 'int32',
      initial: 0,
    }),
  )
  // An attention cache takes four tensors: offset, keys, values and positions. Positions start at
  // -1, unlike the others, as 0 would be a real position.
  const caches = (streaming.attention_caches ?? []).flatMap((cache): CarriedState[] => [
    {
      input: cache.offset_input_name,
      output: cache.offset_output_name,
      shape: cache.offset_shape,
      type: 'int32',
      initial: 0,
    },
    {
      input: cache.cached_keys_input_name,
      output: cache.cached_keys_output_name,
      shape: cache.cache_shape,
      type: 'float32',
      initial: 0,
    },
    {
      input: cache.cached_values_input_name,
      output: cache.cached_values_output_name,
      shape: cache.cache_shape,
      type: 'float32',
      initial: 0,
    },
    {
      input: cache.cached_positions_input_name,
      output: cache.cached_positions_output_name,
      shape: cache.positions_shape,
      type: 'int32',
      initial: -1,
    },
  ])
  return [...offsets, ...caches]
}
