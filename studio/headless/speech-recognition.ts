/*
 * Turns the speech of a media file into words with times, through a local whisper.cpp program or a
 * hosted service. chooseEngine settles which one and answers what it needs; the matching
 * transcribe function then has ffmpeg extract mono sound into the caller's scratch folder and
 * passes it on. The hosted path shifts the times back to the source's clock itself, while the
 * local one hands the range to whisperRun.
 */
import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { SourceRange } from '@/storage/records'
import { type HostedCredentials, hostedCredentials, hostedJson } from './hosted-service'
import { CliError } from './lib/cli-error'
import { type HeardSpeech, whisperRun } from './lib/heard-speech'
import { isExit, mediaInput, programOnPath, runMediaProgram, runProgram } from './lib/outside-programs'
import { clientSignal } from './lib/progress'

export type SpeechEngine =
  { engine: 'hosted'; credentials: HostedCredentials } | { engine: 'whisper'; binary: string; model: string }

interface Listening {
  file: string
  /** Of the source, in seconds. */
  range?: SourceRange
  /** Found out by the engine when absent. */
  language?: string
  /** A folder that the caller removes. */
  scratch: string
}

/**
 * The times of the words are milliseconds from the start of the uploaded sound, not of the source.
 */
interface HostedJob {
  id: string
  status: string
  result?: { words: { text: string; start: number; stop: number }[]; detectedLanguage?: string }
  error?: { message?: string }
  creditsCharged?: number
}

const POLL_MS = 250

const LOCAL_SETUP =
  'For a local transcript install whisper.cpp (MIT) and a ggml model, then set QUOBRIX_WHISPER_CPP (or put whisper-cli on the PATH) and QUOBRIX_WHISPER_MODEL (or pass --model).'
const HOSTED_SETUP =
  "For Quobrix' hosted transcription set QUOBRIX_API_URL and QUOBRIX_SESSION_COOKIE (the signed-in account's session cookie); it uses caption credits."
const BY_HAND =
  'Or write the words down and run quobrix engine transcribe <assetId> --from words.json; quobrix docs talk shows such a file.'

/** The hosted service comes first when nothing else is asked for. */
export function chooseEngine(asked = 'auto', modelOption?: string): SpeechEngine {
  if (!['auto', 'hosted', 'whisper'].includes(asked)) {
    throw new CliError('usage', '--engine is auto, hosted or whisper.')
  }
  const credentials = hostedCredentials()
  // With auto, missing credentials lead on to the local search below; an explicit hosted stops at
  // the next check instead.
  if (credentials && asked !== 'whisper') return { engine: 'hosted', credentials }
  if (asked === 'hosted') {
    throw new CliError('invalid_input', `Hosted transcription is not set up. ${HOSTED_SETUP}`)
  }
  // An empty variable falls through to the search on the PATH. Both program and model must be
  // found, since neither is of use alone.
  const binary = process.env.QUOBRIX_WHISPER_CPP || programOnPath('whisper-cli')
  const model = modelOption ?? process.env.QUOBRIX_WHISPER_MODEL
  if (binary && model) return { engine: 'whisper', binary, model }
  const setup = asked === 'auto' ? `${LOCAL_SETUP} ${HOSTED_SETUP}` : LOCAL_SETUP
  throw new CliError('invalid_input', `No transcription engine is available. ${setup} ${BY_HAND}`)
}

export async function transcribeLocal({
  binary,
  model,
  language = 'auto',
  ...listening
}: Listening & { binary: string; model: string }): Promise<HeardSpeech> {
  const { range, scratch } = listening
  const sound = join(scratch, 'speech.wav')
  // whisper.cpp takes 16 kHz PCM, so the sound is resampled here whatever the source has.
  await extractSound(listening, ['-ar', '16000', '-c:a', 'pcm_s16le', sound])
  const base = join(scratch, 'speech')
  try {
    // The -of option takes a name without its ending; -ojf makes whisper.cpp write the full JSON
    // to speech.json, which is read below.
    await runProgram(binary, ['-m', model, '-f', sound, '-ojf', '-of', base, '-np', '-l', language])
  } catch (error) {
    // A program that ran and failed explains itself on stderr, one that couldn't start only in the
    // error's message. The last three lines are kept, joined into one.
    const { stderr, message } = error as Error & { stderr?: Buffer }
    const told = isExit(error) ? String(stderr) : message
    const lines = told.trim().split('\n').slice(-3)
    throw new CliError('engine_failed', `whisper.cpp failed: ${lines.map((line) => line.trim()).join(' ')}`)
  }
  return whisperRun(JSON.parse(await readFile(`${base}.json`, 'utf8')), range)
}

export async function transcribeHosted({
  credentials,
  language,
  ...listening
}: Listening & { credentials: HostedCredentials }): Promise<HeardSpeech> {
  const sound = await hostedSound(listening)
  // The key is new for each call, so calling again asks for a new job. The length is measured on
  // the extracted file, because a range may reach past the end of the source.
  const query = new URLSearchParams({
    idempotencyKey: randomUUID(),
    durationSeconds: String(await soundSeconds(sound)),
    outputMode: 'native',
    ...(language && { sourceLanguage: language }),
  })
  let job = await hostedJson<HostedJob>(credentials, `/api/captions?${query}`, {
    method: 'POST',
    headers: { 'content-type': 'audio/ogg' },
    body: await readFile(sound),
  })
  // Asks again until the job reaches one of its three end states; there is no limit on the number
  // of rounds. Aborting the client's signal rejects the wait and so leaves the loop.
  while (!['completed', 'failed', 'cancelled'].includes(job.status)) {
    await wait(POLL_MS, undefined, { signal: clientSignal() })
    job = await hostedJson<HostedJob>(credentials, `/api/captions/${encodeURIComponent(job.id)}`)
  }
  const { result, error, creditsCharged } = job
  // A completed job without a result counts as failed too.
  if (job.status !== 'completed' || !result) {
    throw new CliError('engine_failed', error?.message || 'Hosted transcription failed.')
  }
  // The service heard only the cut, so its times start at zero there. With a range from 12 s, a
  // word at 1500 ms starts at 1.5 + 12 = 13.5 s.
  const offset = listening.range?.start ?? 0
  // The detected language goes before the requested one; when neither is known the field is left
  // out. A charge of 0 credits is still reported.
  const heard = result.detectedLanguage ?? language
  return {
    words: result.words.map(({ text, start, stop }) => ({
      text,
      start: start / 1000 + offset,
      end: stop / 1000 + offset,
    })),
    ...(heard && { language: heard }),
    ...(creditsCharged !== undefined && { credits: creditsCharged }),
  }
}

/** Some builds of ffmpeg have an Opus encoder of their own alone. */
async function hostedSound(listening: Listening): Promise<string> {
  const sound = join(listening.scratch, 'speech.ogg')
  const extract = (...codec: string[]) =>
    extractSound(listening, ['-ar', '48000', '-b:a', '32k', ...codec, '-f', 'ogg', sound])
  // Any failure of the first attempt leads to the second, whose error is the one the caller sees.
  // ffmpeg's own opus encoder is experimental and refuses to run without -strict -2. Both attempts
  // write the same file, which -y allows.
  await extract('-c:a', 'libopus').catch(() => extract('-c:a', 'opus', '-strict', '-2'))
  return sound
}

async function extractSound({ file, range }: Listening, output: readonly string[]): Promise<void> {
  // Placed before -i, these cut the input. -t is a length and not an end: a range from 12 to 20
  // gives -ss 12 -t 8.
  const cut = range ? ['-ss', String(range.start), '-t', String(range.end - range.start)] : []
  const args = ['-v', 'error', '-y', ...cut, '-i', mediaInput(file), '-vn', '-ac', '1', ...output]
  await runMediaProgram('ffmpeg', args).catch((error) => {
    // An error that is no exit means ffmpeg never ran, which is a fault of the setup; an exit is
    // blamed on the file.
    if (!isExit(error)) throw new CliError('engine_failed', `ffmpeg is not available: ${error.message}`)
    throw new CliError('invalid_input', `ffmpeg could not read the audio: ${String(error.stderr).trim()}`)
  })
}

async function soundSeconds(file: string): Promise<number> {
  const args = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', mediaInput(file)]
  const told = await runMediaProgram('ffprobe', args).catch((error) => {
    // An exit becomes empty text, which parses to NaN and fails the check below, so an unreadable
    // file ends in the same message as one without a length.
    if (isExit(error)) return ''
    throw new CliError('engine_failed', `ffprobe is not available: ${error.message}`)
  })
  const seconds = Number.parseFloat(String(told))
  if (seconds > 0 && Number.isFinite(seconds)) return seconds
  throw new CliError('invalid_input', `No sound in ${file}.`)
}
