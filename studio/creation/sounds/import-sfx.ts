/*
 * Copies one library sound into the project: look up, ask, make the file, import. The order
 * matters, as nothing is made before approval and the scope and the stop signal are checked again
 * after the waits.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { makeLibraryFile } from '@/audio/sfx/library-file'
import { librarySoundOf } from '@/audio/sfx/sound-library'
import { createLogger } from '@/base/logger'
import { refuseInvalid } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import { SOUND_LIBRARY_PROVIDER } from '@/executor/media/sound-placement'
import type { HandlerContext, ToolResult } from '@/executor/records'

const log = createLogger('SoundLibrary')

/** Brings a sound of the library into the project. */
export async function importSfx(
  { args: { soundId } }: ToolCall<'import_sfx'>,
  { approve, assertScope, signal, importAsset }: HandlerContext,
): Promise<ToolResult> {
  // refuseInvalid throws, so sound is defined from here on.
  const sound = librarySoundOf(soundId) ?? refuseInvalid('Choose a bundled sound ID from list_audio_options.')
  await approve({
    summary: `Import sound: ${sound.name}`,
    details: [
      fact(
        'file',
        'Copy this bundled sound into the current project Assets, up to 16 MiB. No private audio upload, paid generation, credits or arbitrary URL fetching.',
        { name: sound.name },
      ),
      'Uses the existing product sound library; this is not an independent license clearance. No timeline placement or undo entry. Completed imports remain after Stop.',
    ],
  })
  assertScope()
  // The cause goes to the log with the sound's id, while the caller gets a plain refusal.
  const file = await makeLibraryFile(sound).catch((error: unknown) => {
    log.warn('A sound of the library could not be made', { soundId }, error)
    return refuseInvalid('The bundled sound is unavailable.')
  })
  // Making the file takes no signal, so a stop during it is noticed here, before the project is
  // changed.
  signal.throwIfAborted()
  return importAsset(file, { provider: SOUND_LIBRARY_PROVIDER, title: sound.name, sourceId: sound.id })
}
