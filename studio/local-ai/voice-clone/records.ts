/** A voice to choose from. */
export interface CloneVoice {
  /** What a request names it by. */
  id: string
  label: string
}

/** A sound file with speech made on the device. */
export interface SpeechFile {
  file: File
  blob: Blob
  /** Seconds. */
  duration: number
}

/** The codes of a moment of sound, one from each codebook of the codec. */
export type CodeFrame = readonly number[]

/** A voice that the model brings along. */
export interface VoicePreset {
  voice?: string
  id?: string
  display_name?: string
  /** A short recording of the voice. */
  prompt_audio_codes?: readonly CodeFrame[]
}

export type SampleMode = 'greedy' | 'fixed' | 'full'

export interface GenerationDefaults {
  do_sample: boolean
  sample_mode?: string
  text_temperature: number
  text_top_k: number
  text_top_p: number
  audio_temperature: number
  audio_top_k: number
  audio_top_p: number
  audio_repetition_penalty: number
  max_new_frames: number
}

/** Where the model's files are, and how it wants to be asked. */
export interface TtsManifest {
  model_files: { tts_meta: string; codec_meta: string; tokenizer_model?: string }
  tts_config: {
    /** Codebooks: audio tokens in a frame. */
    n_vq: number
    audio_pad_token_id: number
    audio_start_token_id: number
    audio_end_token_id: number
    audio_user_slot_token_id: number
    audio_assistant_slot_token_id: number
  }
  prompt_templates: {
    user_prompt_prefix_token_ids: readonly number[]
    user_prompt_after_reference_token_ids: readonly number[]
    assistant_prompt_prefix_token_ids: readonly number[]
  }
  generation_defaults: GenerationDefaults
  builtin_voices?: readonly VoicePreset[]
  text_samples?: readonly { text_token_ids: readonly number[] }[]
}

/** By the name of a model's file. */
type ExternalDataFiles = Readonly<Record<string, readonly string[]>>

export interface TtsMeta {
  files: {
    prefill: string
    decode_step: string
    local_decoder: string
    local_cached_step?: string
    local_greedy_frame?: string
    local_fixed_sampled_frame?: string
  }
  external_data_files?: ExternalDataFiles
  model_config?: { local_heads?: number; local_head_dim?: number; audio_codebook_sizes?: readonly number[] }
  onnx: {
    decode_input_names: readonly string[]
    decode_output_names: readonly string[]
    local_cached_output_names: readonly string[]
    local_cached_input_names?: readonly string[]
  }
}

export interface CodecMeta {
  files: { encode: string; decode_full: string; decode_step?: string }
  external_data_files?: ExternalDataFiles
  codec_config: { sample_rate: number; channels: number; num_quantizers: number; downsample_rate: number }
  streaming_decode?: {
    transformer_offsets?: readonly { input_name: string; output_name: string; shape: readonly number[] }[]
    attention_caches?: readonly AttentionCacheSpec[]
  }
}

interface AttentionCacheSpec {
  offset_input_name: string
  offset_output_name: string
  offset_shape: readonly number[]
  cached_keys_input_name: string
  cached_keys_output_name: string
  cached_values_input_name: string
  cached_values_output_name: string
  cache_shape: readonly number[]
  cached_positions_input_name: string
  cached_positions_output_name: string
  positions_shape: readonly number[]
}

export interface AudioChunk {
  channels: number
  sampleRate: number
  /** One array a channel, all of one length. */
  chunkData: Float32Array<ArrayBuffer>[]
  /** Silence between two pieces of text. */
  isPause?: true
}

export interface ChunkResult {
  /** How many the model generated. */
  frames: number
  chunks: AudioChunk[]
}

export interface VoiceCloneResult {
  textChunks: string[]
  outputs: ChunkResult[]
}

/** A text as it will be spoken, and what was done to it. */
export interface PreparedText {
  rawText: string
  text: string
  changed: boolean
  normalizationOptions: { enableNormalizeTtsText: boolean; enableWeTextProcessing: boolean }
  wetextRequested: boolean
  wetextAvailable: false
  wetextApplied: false
  normalizeTtsTextApplied: boolean
  normalizationStages: string[]
  normalizationMethod: string
  warnings: string[]
}
