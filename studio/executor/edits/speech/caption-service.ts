/*
 * Prices caption and transcription work, chooses the model, and words both the approvals a person
 * sees and the error after a failed transcription. Nothing here sends a request: callers take the
 * returned approval or error and act on it. Both kinds of approval rest on the same credit
 * calculation, so equal ranges are quoted equally.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { ApiError } from '@/base/hosted-api'
import type { SourceRange } from '@/storage/records'
import { hostedAccount } from '@/storage/session'
import { FALLBACK_MODEL, HOSTED_MODEL, type OutputMode } from '@/text/speech/transcription-models'
import { NON_RETRYABLE_SERVICE_CODES, ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import type { Approval } from '../../records'

/** The service's published rate, set when the pages are built. */
const CREDITS_PER_MINUTE = Number(import.meta.env?.VITE_CAPTION_CREDITS_PER_MINUTE || 1)
/**
 * An unset or empty variable counts as 1, while the text "0" is not empty and gives 0.
 */
const MINIMUM_CREDITS = Number(import.meta.env?.VITE_CAPTION_MINIMUM_CREDITS || 1)

const LONGEST_NAME = 200
const LONGEST_REASON = 300

const PRICE_BASIS = 'the published caption rate and the per-request minimum'

/** The service hears best, and the person approves each use; without an account there is the device. */
export function approvableModel(): string {
  return hostedAccount() ? HOSTED_MODEL : FALLBACK_MODEL
}

/**
 * Each range is rounded up and raised to the minimum on its own before adding. At a rate and
 * minimum of 1, ranges of 90 s and 10 s cost 2 + 1 = 3, though 100 s in one range would cost 2. No
 * ranges cost 0.
 */
export function captionCredits(ranges: readonly SourceRange[]): number {
  return ranges.reduce(
    (sum, { start, end }) =>
      sum + Math.max(MINIMUM_CREDITS, Math.ceil(((end - start) / 60) * CREDITS_PER_MINUTE)),
    0,
  )
}

/**
 * Takes totals that the caller has already summed over its pending sources, and only words them.
 */
export function captionServiceApproval(request: {
  estimatedCredits: number
  audioSeconds: number
  language: string
  outputMode: OutputMode
}): Approval {
  const { estimatedCredits: credits, audioSeconds, language, outputMode } = request
  return {
    credits,
    summary: `Generate captions · up to about ${credits} credits`,
    details: [
      fact(
        'sound',
        `Send only the selected source-audio ranges (about ${audioSeconds.toFixed(0)} s) to Quobrix' caption service; video frames are not uploaded.`,
        { seconds: audioSeconds.toFixed(0) },
      ),
      `Spoken language: ${languageText(language)}; output: ${outputMode}.`,
      `The estimate uses ${PRICE_BASIS}; ranges that are already covered may reduce usage.`,
      'Completed transcript ranges are cached. Stopping after a service request begins may still use credits; undo only reverses the timeline edit.',
    ],
  }
}

export function transcriptionServiceApproval(
  fileName: string,
  ranges: readonly SourceRange[],
  language: string,
): Approval {
  const credits = captionCredits(ranges)
  // Rounded up for each range, so the figure shown is never below the real total: two ranges of
  // 1.2 s are announced as 4 s.
  const seconds = ranges.reduce((sum, { start, end }) => sum + Math.ceil(end - start), 0)
  // Drops everything up to the last slash or backslash, so `takes\day\one.wav` appears as
  // `one.wav` and folder names stay out of the approval.
  const name = outsideText(fileName.replace(/.*[\\/]/s, ''), LONGEST_NAME)
  return {
    credits,
    summary: `Transcribe source audio · up to about ${credits} credits`,
    details: [
      fact(
        'sound',
        `Source: ${name}. Only the following captured source-audio ranges (about ${seconds} s) are sent; no video frames.`,
        { seconds },
      ),
      `Spoken language: ${languageText(language)}. Native source text only; no translation.`,
      `The estimate uses ${PRICE_BASIS}.`,
      'Updates the source transcript cache, not clip captions, wording overrides, selection or timeline history. Existing incompatible cache options may be replaced.',
      'Completed ranges remain cached. Stopping after a request starts can still use credits; Undo cannot reverse an upload or charge.',
      ...ranges.map(({ start, end }) => `Source ${start.toFixed(3)}–${end.toFixed(3)} s`),
    ],
  }
}

/**
 * Returns the error and leaves the throwing to the caller.
 */
export function transcriptionFailure(error: unknown): ToolCallError {
  const message = messageOf(error)
  // Trailing dots collapse into one, so "Timed out..." reads "Timed out." before the advice
  // follows.
  const reason = cutText(message, LONGEST_REASON).replace(/\.*$/, '.')
  // Only a service error with a listed code is final. Anything else, including an error without a
  // code, gets the advice to retry.
  const isFinal = error instanceof ApiError && NON_RETRYABLE_SERVICE_CODES.has(error.body.code ?? '')
  const advice = isFinal
    ? "Don't retry: tell the person, and stop the steps that need the transcript"
    : 'Completed ranges stay cached, so a retry sends only the rest'
  return new ToolCallError('error', `Transcription failed: ${reason} ${advice}; no timeline edit was made.`)
}

function languageText(language: string): string {
  return language === 'auto' ? 'detect automatically' : language
}
