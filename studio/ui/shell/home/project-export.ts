/*
 * Exports a project with its media as one file. Where the system can offer a save dialog, the
 * bundle is streamed into the chosen file; elsewhere it is gathered in memory and downloaded. Both
 * ways end in a list of what is missing, and one notice follows the work to its result.
 */
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import type { ProjectSummary } from '@/storage/records'
import { BUNDLE_EXTENSION, cleanFileName } from '@/storage/workspace/paths'
import {
  canPickSavePlace,
  pickSavePlace,
  type SavePlace,
  writeToSavePlace,
} from '@/storage/workspace/system-picker'
import { downloadFile } from '../../panels/export/save-copy'
import { storageFailureText } from '../start/storage-failure'

/** Saves the project as it was saved last, with its media, as one file where the person wants it. */
export async function saveProjectBundle({ id, name }: ProjectSummary): Promise<void> {
  const fileName = `${cleanFileName(name)}${BUNDLE_EXTENSION}`
  const canChoose = canPickSavePlace()
  const chosen = canChoose ? await chooseFile(fileName) : null
  // A null choice has two meanings: with a picker it ends the export, and without one it leads to
  // the download below.
  if (canChoose && !chosen) return
  const work = notices.promise(chosen ? writeBundle(id, chosen) : downloadBundle(id, fileName), {
    loading: translate('projects.export.running', { name }),
    // An export with gaps still counts as done: two missing entries give the message with a count
    // of 2, an empty list gives the plain one.
    success: (missing) =>
      missing.length > 0
        ? translate('projects.export.doneWithout', { name, count: missing.length })
        : translate('projects.export.done', { name }),
    error: (error) => `${translate('projects.export.failed')}: ${storageFailureText(error)}`,
  })
  // The notice has told it.
  await work.catch(() => {})
}

/** Null when the person changes their mind. */
async function chooseFile(suggestedName: string): Promise<SavePlace | null> {
  const description = translate('projects.export.fileKind')
  const types = [{ description, accept: { 'application/zip': ['.zip'] } }]
  try {
    return await pickSavePlace({
      id: 'quobrix-studio-export',
      startIn: 'documents',
      suggestedName,
      types,
    })
  } catch (error) {
    // The picker reports a cancelled choice as an AbortError, which needs no notice. Other
    // failures are shown here, and null then stops the caller without a second message.
    if ((error as Error).name !== 'AbortError') {
      notices.error(translate('projects.export.failed'), { description: storageFailureText(error) })
    }
    return null
  }
}

/**
 * Loads the bundle code on demand and streams straight into the chosen file, so the finished
 * bundle needn't be held in memory as a whole.
 */
function writeBundle(projectId: string, place: SavePlace): Promise<string[]> {
  return writeToSavePlace(place, async (file) => {
    const { exportProjectBundleStreaming, loadBundleInputs } = await import(
      '@/storage/library/project-bundle'
    )
    return (await exportProjectBundleStreaming(await loadBundleInputs(projectId), file)).missing
  })
}

async function downloadBundle(projectId: string, fileName: string): Promise<string[]> {
  const { exportProjectBundleStreaming, loadBundleInputs } = await import('@/storage/library/project-bundle')
  const inputs = await loadBundleInputs(projectId)
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>()
  // Writing and reading must run side by side. The stream holds back its writer while nobody
  // reads, so waiting for the export before starting to read would stall it.
  const [{ missing }, data] = await Promise.all([
    exportProjectBundleStreaming(inputs, writable),
    new Response(readable).blob(),
  ])
  // Reached only when both sides have finished, so a failed export doesn't hand over a partial
  // file.
  downloadFile(data, fileName)
  return missing
}
