import type { Transcript } from '@/storage/records'
import type { OutputMode } from '@/text/speech/transcription-models'

/** Whether a cached transcript says what is asked for; any language will do for "auto". */
export function matchesRequest(
  transcript: Transcript | null,
  language: string,
  outputMode: OutputMode,
): transcript is Transcript {
  if (!transcript || (transcript.outputMode ?? 'native') !== outputMode) return false
  return language === 'auto' || transcript.language === language
}
