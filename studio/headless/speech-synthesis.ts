/*
 * Turns a script into speech in one of two ways: a request to the hosted service, or a run of
 * Piper on this machine. chooseVoiceEngine settles which, and its result carries what the matching
 * function needs: the credentials, or the program and its voice model. Both ways give the bytes of
 * the sound, and the hosted one adds the credits charged. Missing setup, refusals and failed runs
 * end in a CliError, whose code tells bad input from a failed engine.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type HostedCredentials, hostedCredentials, hostedRequest } from './hosted-service'
import { CliError } from './lib/cli-error'
import { isExit, programOnPath, runProgram } from './lib/outside-programs'

export type VoiceEngine =
  { engine: 'hosted'; credentials: HostedCredentials } | { engine: 'piper'; binary: string; voice: string }

const SHOWN_ERROR_LENGTH = 400

const PIPER_SETUP =
  'For evals without an account, --engine piper reads it on this machine with Piper (MIT): set QUOBRIX_PIPER (or put piper on the PATH) and QUOBRIX_PIPER_VOICE to a voice model (.onnx with its .onnx.json beside it) whose licence allows it, such as en_US-ljspeech-high (trained on the public-domain LJ Speech). It is a test voice, not one to deliver.'
const VOICEOVER_SETUP = `For Quobrix' hosted voiceover set QUOBRIX_API_URL and QUOBRIX_SESSION_COOKIE (the signed-in account's session cookie); it uses voiceover credits. ${PIPER_SETUP}`

/** The hosted service comes first when nothing else is asked for. */
export function chooseVoiceEngine(asked = 'auto'): VoiceEngine {
  if (!['auto', 'hosted', 'piper'].includes(asked)) {
    throw new CliError('usage', '--engine is auto, hosted or piper.')
  }
  const credentials = hostedCredentials()
  // An account that is set up is passed over when piper is asked for, so a local test costs no
  // credits.
  if (credentials && asked !== 'piper') return { engine: 'hosted', credentials }
  if (asked === 'hosted') {
    throw new CliError('invalid_input', `Hosted voiceover is not set up. ${VOICEOVER_SETUP}`)
  }
  // An empty QUOBRIX_PIPER counts as unset, hence || and not ??, and the PATH is searched instead.
  const binary = process.env.QUOBRIX_PIPER || programOnPath('piper')
  const voice = process.env.QUOBRIX_PIPER_VOICE
  if (binary && voice) return { engine: 'piper', binary, voice }
  const setup =
    asked === 'piper'
      ? `Piper is not set up. ${PIPER_SETUP}`
      : `Voiceover needs Quobrix' hosted service or, for evals, Piper. ${VOICEOVER_SETUP}`
  throw new CliError('invalid_input', setup)
}

/** The same operation id gives the same speech again, and is charged once. */
export async function synthesizeSpeech(request: {
  text: string
  voiceId: string
  language: string
  operationId: string
  credentials: HostedCredentials
}): Promise<{ wav: Buffer; credits: number }> {
  // What is left in speech becomes the JSON body, so a field added to the request type is sent too
  // unless it is taken out here.
  const { credentials, operationId, ...speech } = request
  const response = await hostedRequest(credentials, '/api/tts', {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'idempotency-key': operationId },
    body: JSON.stringify(speech),
  })
  if (!response.ok) {
    // A body that is null or not JSON becomes {}, and the message then falls back to the status.
    const { error } = ((await response.json().catch(() => null)) ?? {}) as { error?: unknown }
    throw new CliError(
      response.status === 400 ? 'invalid_input' : 'engine_failed',
      typeof error === 'string' ? error : `The speech service answered ${response.status}.`,
    )
  }
  // A missing or unreadable charge header counts as 0 credits.
  return {
    wav: Buffer.from(await response.arrayBuffer()),
    credits: Number(response.headers.get('x-credits-charged')) || 0,
  }
}

/** The caller removes the folder. */
export async function synthesizeLocally(request: {
  text: string
  binary: string
  voice: string
  scratch: string
}): Promise<Buffer> {
  const { text, binary, voice, scratch } = request
  const file = join(scratch, 'piper.wav')
  // For example, "One \n\n two" becomes "One two".
  const input = text.replace(/\s*\n\s*/g, ' ') // Piper writes each line over the one before
  let told = ''
  try {
    const { stderr } = await runProgram(binary, ['--model', voice, '--output_file', file], { input })
    told = String(stderr)
    return await readFile(file)
  } catch (error) {
    // A program that ran and failed has its stderr on the error. When it ended well but left no
    // file, told still holds what it printed.
    if (isExit(error)) told = String(error.stderr)
    // Trimmed before the cut, so trailing blank lines use up none of the length. With nothing
    // printed, the message of the error itself is shown.
    const reason = told.trim().slice(-SHOWN_ERROR_LENGTH) || (error as Error).message
    throw new CliError('engine_failed', `Piper did not read the script: ${reason.trim()}`)
  }
}
