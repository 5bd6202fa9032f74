/*
 * Turns the words of a recogniser into a transcript with a single segment, wrapped in the envelope
 * it is stored in. The words are tidied and sorted first, as the segment's text and times are
 * taken from them.
 */
import { toTranscriptEnvelope } from '@/storage/workspace/transcripts'
import { createTranscript } from '@/text/speech/transcripts'
import type { HarnessApi } from '../records'
import { RequestError } from './request-error'

const HOSTED_ENGINE = 'quobrix-cloud'

/** The stored transcript of what a recogniser heard. */
export const composeTranscript: HarnessApi['composeTranscript'] = async (input) => {
  const { mediaId, engine, model = 'whisper-base', language, sourceRange } = input
  // Trimming comes before the filter, so a word of spaces only is dropped, as is one that doesn't
  // end after its start.
  const words = input.words
    .map((word) => ({ ...word, text: word.text.trim() }))
    .filter(({ text, start, end }) => text !== '' && end > start)
    .sort((a, b) => a.start - b.start)
  const first = words[0]
  if (!first) throw new RequestError('No speech was recognised in this audio.')
  // The segment ends at the latest end, which needn't be the last word's: words at 0–5 s and 1–2 s
  // give 5.
  const transcript = createTranscript(
    {
      mediaId,
      model: engine === HOSTED_ENGINE ? 'quobrix-cloud-v1' : model,
      language,
      quantization: 'hybrid',
      outputMode: 'native',
      ...(sourceRange && { sourceRanges: [sourceRange] }),
    },
    [
      {
        text: words.map(({ text }) => text).join(' '),
        start: first.start,
        end: words.reduce((last, { end }) => Math.max(last, end), first.end),
        words,
      },
    ],
  )
  return {
    ok: true,
    transcript: toTranscriptEnvelope(transcript),
    wordCount: words.length,
    segmentCount: transcript.segments.length,
  }
}
