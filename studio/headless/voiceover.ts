/*
 * Turns a script into a WAV file and imports it into the library, returning the import's fields
 * with the operation id, the engine and the credits spent. The engine is chosen first, then
 * `readAloud` yields the audio, which is written to a scratch folder for `importMedia` to take.
 * The operation id ties the steps together: it goes to the hosted service, names the file, becomes
 * the import's source id and appears in the advice when an import fails after a paid reading.
 */
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ToolArgs } from '@quobrix/agent-core/tools/catalogue'
import { importMedia } from './imports'
import { CliError } from './lib/cli-error'
import type { Options } from './lib/engine-cli'
import { withScratchFolder } from './lib/scratch-folder'
import { required } from './project-edits'
import { chooseVoiceEngine, synthesizeLocally, synthesizeSpeech, type VoiceEngine } from './speech-synthesis'

type Script = Partial<Pick<ToolArgs<'generate_voiceover'>, 'text' | 'voiceId' | 'language' | 'operationId'>>

const TEST_VOICE_NOTE = 'Read by Piper on this machine: a test voice for evals, not one to deliver.'

/** The `generate` command: a script, read aloud into the library. */
export async function voiceoverTask(options: Options, args: object): Promise<object> {
  const script = args as Script
  required(options, 'workspace') // before anything is paid for
  const chosen = chooseVoiceEngine(options.engine === undefined ? undefined : required(options, 'engine'))
  // An id from the caller is kept, since it is what lets a repeated run get a paid reading again;
  // without one, each run counts as a new reading.
  const operationId = script.operationId ?? randomUUID()
  return withScratchFolder('voiceover', async (scratch) => {
    const { wav, credits } = await readAloud(chosen, { ...script, operationId }, scratch)
    const file = join(scratch, `voiceover-${operationId}.wav`)
    await writeFile(file, wav)
    const imported = await importMedia(file, options, {
      provider: 'Quobrix voiceover',
      sourceId: operationId,
      license: 'AI-generated',
      ...(chosen.engine === 'hosted' && { author: script.voiceId }),
    }).catch((error: CliError) => {
      // A reading by Piper cost nothing, so its error passes unchanged.
      throw chosen.engine === 'hosted' ? withPaidSpeech(error, operationId) : error
    })
    return {
      ...imported,
      operationId,
      engine: chosen.engine,
      credits,
      ...(chosen.engine === 'piper' && { note: TEST_VOICE_NOTE }),
    }
  })
}

/** The speech is gone with the scratch folder, but the service gives it again. */
function withPaidSpeech({ code, message, details }: CliError, operationId: string): CliError {
  const advice = `The speech is paid for: run this again with --operation-id ${operationId} to get it at no further charge.`
  return new CliError(code, `${message}\n${advice}`, details)
}

async function readAloud(
  chosen: VoiceEngine,
  { text = '', voiceId, language = 'en', operationId }: Script & { operationId: string },
  scratch: string,
): Promise<{ wav: Buffer; credits: number }> {
  if (chosen.engine === 'piper') {
    const { binary, voice } = chosen
    return { wav: await synthesizeLocally({ text, binary, voice, scratch }), credits: 0 }
  }
  // Checked only on the hosted path: Piper takes its voice from `chosen` and uses neither
  // `voiceId` nor `language`.
  if (voiceId === undefined) throw new CliError('usage', 'Pass --voice-id.')
  const { credentials } = chosen
  return synthesizeSpeech({ text, voiceId, language, operationId, credentials })
}
