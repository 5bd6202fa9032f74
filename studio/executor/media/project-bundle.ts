/*
 * Exports the open project as a single bundle file. Limits are checked and approval is asked
 * before anything is written; then the timeline is saved, the inputs are loaded, and the bundle is
 * packed, written and read back for verification. One guard carries the abort signal and the scope
 * check through the loading, packing and writing.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { assembleProjectDocument, saveTimeline } from '@/document/load/save-timeline'
import {
  exportProjectBundleStreaming,
  loadBundleInputs,
  verifySavedBundle,
} from '@/storage/library/project-bundle'
import { currentWorkspaceRoot } from '@/storage/session'
import { writeExportFile } from '@/storage/workspace/exports'
import { getMediaForProject } from '@/storage/workspace/media-records'
import { BUNDLE_EXTENSION } from '@/storage/workspace/paths'
import { readWorkspaceFile, removeEntry } from '@/storage/workspace/workspace-files'
import { fact } from '../core/facts'
import type { HandlerContext, ToolResult } from '../records'
import { checkBundleSources, checkBundleTimeline } from './delivery-limits'

const MIB = 1024 ** 2

/** Saves the project, packs it with its media into its exports folder and reads the file once more. */
export async function exportProjectBundle(
  { args, scope }: ToolCall<'export_project_bundle'>,
  { signal, assertScope, approve, onProgress }: HandlerContext,
): Promise<ToolResult> {
  const { projectId } = scope
  // Strips an ending that was typed, in any case, so that Film, Film.zip and Film.quobrix.zip all
  // give the same name.
  const fileName = `${args.fileName.replace(/(\.quobrix)?\.zip$/i, '')}${BUNDLE_EXTENSION}`
  checkBundleTimeline(assembleProjectDocument())
  const bytes = checkBundleSources(await getMediaForProject(projectId))
  await approve({
    summary: `Save the editable project as ${fileName}`,
    details: [
      fact(
        'file',
        `Writes the project with ${(bytes / MIB).toFixed(1)} MiB of media into its exports folder. No edit, upload or credit charge.`,
        { name: fileName },
      ),
    ],
  })
  const guard = { signal, assertCurrent: assertScope }
  // Must come before the inputs are loaded: they are fetched by project id alone, so unsaved edits
  // would be missing from the bundle.
  await saveTimeline(projectId)
  const inputs = await loadBundleInputs(projectId, guard)
  onProgress('Packing the project')
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>()
  // Writer and reader have to run together. The stream holds back a writer whose output nobody
  // reads, so awaiting the packing first would stall.
  const [packed, data] = await Promise.all([
    exportProjectBundleStreaming(inputs, writable, guard),
    new Response(readable).blob(),
  ])
  const saved = await writeExportFile(projectId, fileName, data, guard)
  const path = saved.relPath.split('/')
  // From here on the file exists, so a failed check or a changed scope removes it again.
  try {
    onProgress('Checking the saved file')
    const file = await readWorkspaceFile(currentWorkspaceRoot(), path)
    // A file that cannot be found is checked as an empty one.
    const { verification, mediaCount, size } = await verifySavedBundle(
      file ?? new File([], ''),
      inputs,
      packed,
    )
    assertScope()
    return {
      summary: `Saved the editable project with ${mediaCount} media files as ${saved.relPath}.`,
      data: { ...saved, size, mediaCount, verification, manifestChecksum: packed.manifestChecksum },
    }
  } catch (error) {
    // A failed removal is ignored so that the caller gets the error that caused it.
    await removeEntry(currentWorkspaceRoot(), path).catch(() => {})
    throw error
  }
}
