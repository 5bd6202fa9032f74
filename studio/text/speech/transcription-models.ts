import type { Transcript } from '@/storage/records'

export type OutputMode = NonNullable<Transcript['outputMode']>

/** Of the hosted caption service. */
export const HOSTED_MODEL = 'quobrix-cloud-v1'
export const LARGE_MODEL = 'whisper-large'
/** Runs where the large one does not. */
export const FALLBACK_MODEL = 'whisper-small'

/** Those that run on the device, the quickest first. */
export const DEVICE_MODELS: readonly { id: string; label: string; detectedLanguages?: number }[] = [
  { id: 'whisper-tiny', label: 'Whisper Tiny' },
  { id: 'whisper-base', label: 'Whisper Base' },
  { id: FALLBACK_MODEL, label: 'Whisper Small' },
  { id: LARGE_MODEL, label: 'Whisper Large' },
  { id: 'parakeet-v3', label: 'Parakeet', detectedLanguages: 25 },
]

/** `hybrid` keeps what hears precise and makes what writes small. */
export const QUANTIZATIONS = ['hybrid', 'q8', 'fp32'] as const

/** What the service will really produce: English needs no translation, and Latin letters no transliteration. */
export function resolveCaptionOutputMode(mode: OutputMode, language?: string): OutputMode {
  if (!language) return mode
  if (mode === 'english' && baseLanguage(language) === 'en') return 'native'
  return mode === 'romanized' && !hasOwnScript(language) ? 'native' : mode
}

/** Its speakers often mix in English words, which can then stay in their letters. */
export function hasOwnScript(language: string): boolean {
  return new Intl.Locale(baseLanguage(language)).maximize().script !== 'Latn'
}

function baseLanguage(language: string): string {
  return language.replace(/-.*/s, '').toLowerCase()
}
