import type { CodeFrame, TtsManifest } from './records'

/** A text or slot token, then a code of each codebook. */
type PromptRow = readonly number[]

/** Shows the model how the voice sounds, then what it is to say; ends where the sound begins. */
export function buildVoiceCloneRequestRows(
  manifest: TtsManifest,
  promptAudioCodes: readonly CodeFrame[],
  textTokenIds: readonly number[],
): PromptRow[] {
  const { prompt_templates: template, tts_config: config } = manifest
  const silence = new Array<number>(config.n_vq).fill(config.audio_pad_token_id)
  const textRows = (...tokens: readonly number[]): PromptRow[] => tokens.map((token) => [token, ...silence])
  return [
    ...textRows(...template.user_prompt_prefix_token_ids, config.audio_start_token_id),
    ...promptAudioCodes.map((codes) => [
      config.audio_user_slot_token_id,
      ...silence.map((pad, channel) => codes[channel] ?? pad),
    ]),
    ...textRows(
      config.audio_end_token_id,
      ...template.user_prompt_after_reference_token_ids,
      ...textTokenIds,
      ...template.assistant_prompt_prefix_token_ids,
      config.audio_start_token_id,
    ),
  ]
}
