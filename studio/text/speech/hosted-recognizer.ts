/*
 * Has a media file's speech heard by a remote service and turns the answer into segments timed in
 * seconds of the medium. Work begins at `collect()`, which hears one stretch after another until a
 * stretch comes back whole. Each stretch is extracted, sent and disposed of before the next
 * begins, and its end is where the next one starts.
 */
import { type CaptionResult, requestCaptionGeneration } from '@/base/hosted-api'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import type { SourceRange } from '@/storage/records'
import { hostedAccount } from '@/storage/session'
import type { SpeechRecognizer, SpeechSegment } from './ports'

type Request = Parameters<SpeechRecognizer['transcribe']>[1]

const log = createLogger('HostedCaptions')

/** Quobrix' caption service, which gets the sound alone. It costs credits. */
export const hostedRecognizer: SpeechRecognizer = {
  transcribe: (file, request) => ({ collect: () => hearWindows(file, request) }),
}

/** The service takes a very long sound in several requests. */
async function hearWindows(file: Blob, request: Request): Promise<SpeechSegment[]> {
  const segments: SpeechSegment[] = []
  let range = request.sourceRange
  for (;;) {
    const { segment, end, truncated } = await hear(file, request, range)
    if (segment) segments.push(segment)
    if (!truncated) return segments
    // The next stretch starts in seconds of the medium: one from 600 that holds 300 seconds of
    // sound continues at 900. Without a requested range the end stays open.
    range = { start: end, end: request.sourceRange?.end ?? Number.POSITIVE_INFINITY }
  }
}

async function hear(file: Blob, request: Request, range: SourceRange | undefined) {
  const account = hostedAccount()
  // Checked again for each stretch, before any sound is extracted. A throw here rejects the whole
  // `collect()`, with the segments heard so far.
  if (!account) throw new TextError(newReason('errors.captionSignIn'))
  const { language, outputMode, durationSeconds = 0, signal, onProgress, onLanguage } = request
  const extractionStart = performance.now()
  onProgress?.({ stage: 'decoding', progress: 0 })
  const { extractTranscriptionAudio } = await import('./speech-audio')
  const audio = await extractTranscriptionAudio(file, durationSeconds, range, signal)
  try {
    const requestStart = performance.now()
    onProgress?.({ stage: 'transcribing', progress: 0 })
    const result = await requestCaptionGeneration({
      audio: audio.blob,
      durationSeconds: audio.durationSeconds,
      account,
      outputMode,
      language,
      signal,
    })
    if (result.detectedLanguage) onLanguage?.(result.detectedLanguage)
    log.event('hosted-transcription', {
      source_bytes: file.size,
      source_duration_seconds: durationSeconds,
      audio_bytes: audio.blob.size,
      audio_duration_seconds: audio.durationSeconds,
      audio_extraction_ms: Math.round(requestStart - extractionStart),
      api_request_ms: Math.round(performance.now() - requestStart),
      output_mode: outputMode ?? 'native',
      word_count: result.words.length,
      detected_language: result.detectedLanguage,
    })
    const start = audio.sourceStartSeconds ?? 0
    return {
      segment: segmentOf(result, start),
      end: start + audio.durationSeconds,
      truncated: audio.truncated,
    }
  } finally {
    // Runs after a failed or aborted request too. A failed extraction throws before the `try` and
    // leaves no audio to dispose of.
    await audio.dispose()
  }
}

function segmentOf({ words: heard }: CaptionResult, offset: number): SpeechSegment | null {
  // The service counts milliseconds from the start of the sound it was sent: with an offset of
  // 600, a word at 1500 starts at 601.5.
  const words = heard.map(({ text, start, stop, confidence }) => ({
    text,
    start: offset + start / 1000,
    end: offset + stop / 1000,
    ...(confidence !== undefined && { confidence }),
  }))
  const [first] = words
  if (!first) return null
  // The last word need not end last when words overlap, so the latest end counts.
  const end = words.reduce((last, word) => Math.max(last, word.end), first.end)
  return { text: words.map(({ text }) => text.trim()).join(' '), start: first.start, end, words }
}
