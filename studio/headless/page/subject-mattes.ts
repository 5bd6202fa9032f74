import { segmentationJobFor } from '@/document/core/segmentation-job'
import { loadProjectDocument } from '@/document/load/read-project'
import type { Project } from '@/document/records'
import { registerExportMattes } from '@/media/export/mattes'
import type { StoredMatte } from '@/media/records'
import { storedResultId } from '@/storage/workspace/vision-format'
import type { MatteKey, ServedMatte } from '../records'
import { blameRequest } from './request-error'

/** The stored mattes that a render of the project needs, each once. */
export function subjectMatteKeys(project: Project): MatteKey[] {
  const { metadata, timeline } = blameRequest(() => loadProjectDocument(project)).project
  const timelines = [{ fps: metadata.fps, items: timeline.items }, ...(timeline.compositions ?? [])]
  const jobs = timelines.flatMap(({ fps, items }) =>
    items.flatMap((item) => segmentationJobFor(item, fps) ?? []),
  )
  return [
    ...new Map(jobs.map(({ mediaId, key }) => [storedResultId({ mediaId, key }), { mediaId, key }])).values(),
  ]
}

/** From then on the renderer finds them. */
export async function fetchSubjectMattes(mattes: Readonly<Record<string, ServedMatte>> = {}): Promise<void> {
  const stored = await Promise.all(
    Object.entries(mattes).map(async ([key, { manifest, chunks }]): Promise<[string, StoredMatte]> => {
      return [key, { manifest, chunks: await Promise.all(chunks.map((url) => fetchChunk(key, url))) }]
    }),
  )
  registerExportMattes({ subjectMattes: new Map(stored) })
}

async function fetchChunk(key: string, url: string): Promise<Uint8Array> {
  const response = await fetch(url)
  if (!response.ok) throw new Error(`The stored matte ${key} is unavailable.`)
  return new Uint8Array(await response.arrayBuffer())
}
