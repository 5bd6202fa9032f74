import type { CapabilityCall } from '@quobrix/agent-core/records'
import type { ExportProjectBundleArgs } from '@quobrix/agent-core/tools/delivery'
import { assembleProjectDocument, saveTimeline } from '@/document/load/save-timeline'
import type { ProjectDocument } from '@/document/records'
import {
  exportProjectBundleStreaming,
  loadBundleInputs,
  verifySavedBundle,
} from '@/storage/library/project-bundle'
import { currentWorkspaceRoot } from '@/storage/session'
import { noteProjectExport, writeExportFile } from '@/storage/workspace/exports'
import { getMediaForProject } from '@/storage/workspace/media-records'
import { readWorkspaceFile, removeEntry } from '@/storage/workspace/workspace-files'
import { refuseInvalid } from '../core/errors'
import type { HandlerContext, ToolResult } from '../records'

const MIB = 1024 ** 2
const MAX_ITEMS = 2000
const MAX_SOURCES = 100
const MAX_SOURCE_BYTES = 128 * MIB
const MAX_TOTAL_BYTES = 256 * MIB
const MEDIA_TYPES = new Set(['video', 'audio', 'image', 'lottie'])

/** Saves the project, packs it with its media into its exports folder and reads the file once more. */
export async function exportProjectBundle(
  { args, scope }: CapabilityCall,
  { signal, assertScope, approve, onProgress }: HandlerContext,
): Promise<ToolResult> {
  const { projectId } = scope
  const fileName = `${(args as ExportProjectBundleArgs).fileName.replace(/(\.quobrix)?\.zip$/i, '')}.quobrix.zip`
  checkBundleTimeline(assembleProjectDocument())
  const bytes = checkBundleSources(await getMediaForProject(projectId))
  await approve({
    summary: `Save the editable project as ${fileName}`,
    details: [
      `Writes the project with ${(bytes / MIB).toFixed(1)} MiB of media into its exports folder. No edit, upload or credit charge.`,
    ],
  })
  const guard = { signal, assertCurrent: assertScope }
  await saveTimeline(projectId)
  const inputs = await loadBundleInputs(projectId, guard)
  onProgress('Packing the project')
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>()
  const [packed, data] = await Promise.all([
    exportProjectBundleStreaming(inputs, writable, guard),
    new Response(readable).blob(),
  ])
  const saved = await writeExportFile(projectId, fileName, data, guard)
  const path = saved.relPath.split('/')
  try {
    onProgress('Checking the saved file')
    const file = await readWorkspaceFile(currentWorkspaceRoot(), path)
    const { verification, mediaCount, size } = await verifySavedBundle(
      file ?? new File([], ''),
      inputs,
      packed,
    )
    assertScope()
    noteProjectExport(projectId)
    return {
      summary: `Saved the editable project with ${mediaCount} media files as ${saved.relPath}.`,
      data: { ...saved, size, mediaCount, verification, manifestChecksum: packed.manifestChecksum },
    }
  } catch (error) {
    await removeEntry(currentWorkspaceRoot(), path).catch(() => {})
    throw error
  }
}

export function checkBundleTimeline({ rootTimeline, compositions }: ProjectDocument): void {
  const timelines = [rootTimeline, ...compositions]
  const items = timelines.flatMap((timeline) => timeline.items)
  if (timelines.some(({ tracks }) => tracks.some(({ order }) => !Number.isFinite(order)))) {
    refuseInvalid(
      'The timeline contains an invalid track order. Reopen or repair its track layout before packaging.',
    )
  }
  if (items.length > MAX_ITEMS) {
    refuseInvalid(
      'Package at most 2000 items with the assistant; use the manual exporter for larger projects.',
    )
  }
  if (items.some(({ type, mediaId, compositionId }) => MEDIA_TYPES.has(type) && !mediaId && !compositionId)) {
    refuseInvalid('Import or relink every media source before packaging this project.')
  }
  const known = new Set(compositions.map(({ id }) => id))
  if (items.some(({ compositionId }) => compositionId && !known.has(compositionId))) {
    refuseInvalid('A referenced composition is missing; no incomplete bundle was written.')
  }
}

/** Answers how many bytes they are together. */
export function checkBundleSources(sources: readonly { fileSize: number }[]): number {
  if (sources.length > MAX_SOURCES) refuseInvalid('Package at most 100 source assets with the assistant.')
  const isUsable = ({ fileSize }: { fileSize: number }) =>
    Number.isInteger(fileSize) && fileSize >= 1 && fileSize <= MAX_SOURCE_BYTES
  if (!sources.every(isUsable)) {
    refuseInvalid(
      'Every bundle source must have a known size from 1 byte to 128 MiB. Use the manual exporter for larger files.',
    )
  }
  const total = sources.reduce((sum, { fileSize }) => sum + fileSize, 0)
  if (total > MAX_TOTAL_BYTES) {
    refuseInvalid('Use the manual exporter for bundles exceeding 256 MiB of source media.')
  }
  return total
}
