import { basename } from 'node:path'
import { toThousandths } from '@/base/rounding'
import type { SourceRange, TranscriptWord } from '@/storage/records'

/** What a recogniser heard; times are seconds of the medium. */
export interface HeardSpeech {
  words: TranscriptWord[]
  language?: string
  /** The recogniser's own model file. */
  model?: string
  credits?: number
}

/** The full JSON that whisper.cpp writes; offsets are milliseconds. */
interface WhisperOutput {
  transcription?: { tokens?: { text?: string; offsets?: { from: number; to: number } }[] }[]
  result?: { language?: string }
  params?: { language?: string; model?: string }
}

/** For a word that was heard with no length, and the least when the next one starts sooner. */
const MIN_WORD_SECONDS = 0.12
const SHORTEST_SECONDS = 0.02

/** Marks of the model that nobody said, such as [_BEG_]. */
const CONTROL_TOKEN = /^\s*\[_[^\]]*\]\s*$/
const PUNCTUATION = /^[\p{P}\p{S}]+$/u

export function whisperRun(output: WhisperOutput, range?: SourceRange): HeardSpeech {
  const { result, params } = output
  const language = result?.language ?? params?.language
  return {
    words: whisperWords(output, range?.start ?? 0),
    ...(language && { language }),
    ...(params?.model && { model: params.model }),
  }
}

/** Tokens are pieces of words; one that begins with a space begins a word. */
export function whisperWords({ transcription = [] }: WhisperOutput, offset: number): TranscriptWord[] {
  const words: TranscriptWord[] = []
  for (const { text = '', offsets } of transcription.flatMap(({ tokens = [] }) => tokens)) {
    const said = text.trim()
    if (said === '' || CONTROL_TOKEN.test(text)) continue
    const start = toThousandths((offsets?.from ?? 0) / 1000 + offset)
    const end = toThousandths((offsets?.to ?? 0) / 1000 + offset)
    const word = words.at(-1)
    const isMark = PUNCTUATION.test(said)
    if (!word || (text.startsWith(' ') && !isMark)) {
      words.push({ text: said, start, end })
      continue
    }
    word.text += said
    if (!isMark) word.end = Math.max(word.end, end)
  }
  return words.map((word, at) => {
    const { start, end } = word
    if (end > start) return word
    const room = Math.min(start + MIN_WORD_SECONDS, words[at + 1]?.start ?? Number.POSITIVE_INFINITY)
    return { ...word, end: toThousandths(Math.max(start + SHORTEST_SECONDS, room)) }
  })
}

/** The name under which a transcript keeps the model of a file. */
export function whisperModelName(file: string): string {
  const name = basename(file).toLowerCase()
  if (name.includes('tiny')) return 'whisper-tiny'
  if (name.includes('small')) return 'whisper-small'
  return /medium|large/.test(name) ? 'whisper-large' : 'whisper-base'
}
