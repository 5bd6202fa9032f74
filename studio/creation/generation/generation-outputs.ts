/*
 * Downloads the outputs of finished jobs and saves them to Assets, with a file name and an
 * attribution that lead back to the job. While an output is on its way its index is marked in the
 * job's `importing`; once saved, its asset id stands under the same index in `imported`. Each step
 * reads the job from GenerationStore again, because other imports may change it during the waits.
 * Outputs are saved only into the project the job belongs to, and only while that one is open.
 */
import type { Attribution } from '@quobrix/desktop-bridge/toolbelt'
import { createLogger } from '@/base/logger'
import { newReason, reasonOf, TextError } from '@/base/text-error'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { downloadOutput } from './generation-service'
import { findJob, GenerationStore } from './generation-store'
import type { GenerationJob, GenerationModel, GenerationOutput } from './records'

const log = createLogger('Generation')

/** All outputs of a finished job are in Assets. */
export function isImported(job: GenerationJob | undefined): boolean {
  // A completed job without outputs counts as imported.
  return job?.status === 'completed' && job.view.outputs.every(({ index }) => job.imported[index])
}

/** Saves one output to Assets; a failure leaves it as it was. */
export async function importGenerationOutput(
  { id, modelId }: GenerationJob,
  output: GenerationOutput,
  index: number,
  projectId: string | null,
): Promise<MediaMetadata> {
  setImporting(id, index, true)
  try {
    const blob = await downloadOutput(id, output)
    // Checked after the download, since another project may have been opened meanwhile.
    if (projectId === null || projectId !== MediaLibraryStore.getState().currentProjectId) {
      throw new TextError(newReason('errors.otherProject'))
    }
    const model = GenerationStore.getState().catalog.find((known) => known.id === modelId)
    const [media] = await MediaLibraryStore.getState().importMediaFromFile(
      outputFile(modelId, id, index, blob),
      { attribution: outputAttribution(id, index, model) },
    )
    if (!media)
      throw new TextError(reasonOf('The generated file could not be saved to Assets.', 'errors.notStored'))
    // The job passed in may be outdated by now; spreading its `imported` would lose outputs saved
    // in the meantime.
    const job = findJob(id)
    if (job?.projectId === projectId) {
      GenerationStore.getState().upsertJob({ ...job, imported: { ...job.imported, [index]: media.id } })
    }
    return media
  } finally {
    setImporting(id, index, false)
  }
}

/** True once all of them are in Assets. */
export async function importJobOutputs(jobId: string): Promise<boolean> {
  const job = findJob(jobId)
  if (!job || job.projectId === null || job.projectId !== MediaLibraryStore.getState().currentProjectId) {
    return false
  }
  for (const output of job.view.outputs) {
    const { index } = output
    // An output that another call is importing is skipped, so the result can be false while that
    // call is still busy.
    if (job.imported[index] || findJob(jobId)?.importing[index]) continue
    try {
      await importGenerationOutput(job, output, index, job.projectId)
    } catch (error) {
      // One failure does not keep the remaining outputs from being tried.
      log.warn('Generated output could not be imported', { jobId, index, error })
    }
  }
  return isImported(findJob(jobId))
}

/** As it stands in Assets, with a name that tells where it came from. */
export function outputFile(modelId: string, jobId: string, index: number, blob: Blob): File {
  // The match ends at a plus sign, so `image/svg+xml` gives `svg`; a blob without a type gives
  // `bin`.
  const subtype = /\/([\w-]+)/.exec(blob.type)?.[1] ?? 'bin'
  const extension = subtype === 'mpeg' ? 'mp3' : subtype
  // Output 0 of `video.tide` as `video/mp4`, from a job whose id begins with `1234abcd`, becomes
  // `tide-1234abcd-1.mp4`. An id without a dot is used whole.
  const name = modelId.slice(modelId.lastIndexOf('.') + 1)
  return new File([blob], `${name}-${jobId.slice(0, 8)}-${index + 1}.${extension}`, { type: blob.type })
}

export function outputAttribution(
  jobId: string,
  index: number,
  model: Pick<GenerationModel, 'name' | 'vendor'> | undefined,
): Attribution {
  // The index counts from 0 here but from 1 in the file name. A model missing from the catalogue
  // leaves the author out.
  return {
    provider: 'Quobrix AI',
    ...(model && { author: `${model.name} · ${model.vendor}` }),
    sourceId: `${jobId}:${index}`,
    license: 'AI-generated',
  }
}

function setImporting(jobId: string, index: number, isImporting: boolean): void {
  const job = findJob(jobId)
  if (!job) return
  // The mark is removed, not set to false, so only outputs on their way have a key.
  const { [index]: _earlier, ...others } = job.importing
  GenerationStore.getState().upsertJob({
    ...job,
    importing: isImporting ? { ...others, [index]: true } : others,
  })
}
