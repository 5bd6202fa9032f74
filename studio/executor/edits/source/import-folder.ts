/*
 * Asks for approval and then imports a folder of media into the project library, either afresh or
 * as the continuation of an interrupted import. A resume is first checked against the stored
 * intake, so nobody is asked to approve a continuation that does not exist. The record that comes
 * back is reduced to counts for the result, and the timeline is not touched.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import {
  importMediaFolder,
  readFolderIntake,
  resumeFolderIntake,
  summarizeFolderIntake,
} from '@/storage/library/folder-intake'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import { fact } from '../../core/facts'
import type { HandlerContext, ToolResult } from '../../records'

/** The person picks the folder; with `resume` an interrupted import goes on. */
export async function importFolder(
  { args: { resume }, scope }: ToolCall<'import_folder'>,
  { signal, assertScope, approve }: HandlerContext,
): Promise<ToolResult> {
  const { projectId } = scope
  const guard = { signal, assertCurrent: assertScope }
  if (resume && !(await readFolderIntake(projectId, guard))) {
    refuseInvalid('No interrupted folder import was found. Start a new one without resume.')
  }
  await approve({
    summary: resume ? 'Continue the folder import' : 'Choose a folder to import',
    details: [
      fact(
        'pick',
        'Imports the media in the folder and its subfolders, at most 256 files, into the project library.',
      ),
      'Adds library assets only. No timeline placement, transcription, upload, paid work or undo entry.',
      'Stopping keeps what is imported; resume continues with the rest.',
    ],
  })
  // The import gets its own controller. A stop of the run is passed on to it, while an abort of
  // this controller does not reach the run's signal.
  const controller = new AbortController()
  const stop = () => controller.abort()
  signal.addEventListener('abort', stop)
  try {
    const run = resume ? resumeFolderIntake : importMediaFolder
    const record = await run(projectId, controller, guard)
    const counts = summarizeFolderIntake(record)
    return {
      summary: `${counts.ready} of ${counts.total} files of ${outsideText(record.label)} are in the project library. No timeline clip was placed.`,
      data: { ...counts, phase: record.phase, timelineChanged: false, undoable: false },
    }
  } catch (error) {
    // Both a stopped run and a dismissed choice can surface as AbortError. Only while the run's
    // signal is still live is it reported as a denial; otherwise the error goes on unchanged.
    const isCancelled = (error as Error).name === 'AbortError' && !signal.aborted
    if (isCancelled) throw new ToolCallError('denied', 'No folder was chosen. Nothing was imported.')
    throw error
  } finally {
    signal.removeEventListener('abort', stop)
  }
}
