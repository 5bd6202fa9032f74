import { newReason, storedReason } from '@/base/text-error'
import { listCollector, putListsBack, type SharedLists } from '@/document/load/shared-lists'
import type { Composition, TimelineItem } from '@/document/records'
import type { ExportComposition, RenderQueueJob } from '../records'

const QUEUE_VERSION = 2

/** Written at each change of a job, so without the films. */
export interface SavedRenderQueue {
  version: number
  jobs: SavedJob[]
}

export type SavedJob = Omit<RenderQueueJob, 'snapshot'> & {
  /** The page that has it in its list. */
  pageId?: string
}

/** The film of one job, written once. Long lists stand once, however many clips share them. */
export interface SavedSnapshot extends SharedLists {
  snapshot: StoredComposition
}

type StoredComposition = Omit<ExportComposition, 'compositionById' | 'storedMattes'> & {
  compositions: Composition[]
}

/** The jobs of a page, behind those of the `others`. */
export function serializeRenderQueue(
  jobs: readonly RenderQueueJob[],
  pageId: string,
  others: readonly SavedJob[] = [],
): SavedRenderQueue {
  return {
    version: QUEUE_VERSION,
    jobs: [...others, ...jobs.map(({ snapshot: _, ...job }) => ({ ...job, pageId }))],
  }
}

/** None of a queue that another version has written. */
export function savedJobsOf(saved: unknown): SavedJob[] {
  const queue = saved as Partial<SavedRenderQueue> | null | undefined
  if (queue?.version !== QUEUE_VERSION || !Array.isArray(queue.jobs)) return []
  return queue.jobs.map((job) => ({ ...job, error: storedReason(job.error) }))
}

export function serializeSnapshot(composition: ExportComposition): SavedSnapshot {
  const { compositionById, storedMattes: _, ...rest } = composition
  const { lists, takeOut } = listCollector()
  const snapshot = withItems({ ...rest, compositions: [...compositionById.values()] }, takeOut)
  return { snapshot, ...lists }
}

/** Jobs that were cut off wait again; the queue is paused while any job does. */
export async function restoreRenderQueue(
  saved: readonly SavedJob[],
  readSnapshot: (jobId: string) => Promise<SavedSnapshot | null>,
): Promise<{ jobs: RenderQueueJob[]; isPaused: boolean }> {
  const jobs: RenderQueueJob[] = []
  for (const { runsWhilePaused: _, pageId: _page, ...job } of saved) {
    if (job.status === 'completed') {
      jobs.push(job)
      continue
    }
    const film = await readSnapshot(job.id)
    if (!film) {
      const isPromised = job.status === 'queued' || job.status === 'rendering'
      jobs.push(isPromised ? { ...job, status: 'failed', error: newReason('errors.exportLost') } : job)
      continue
    }
    const snapshot = restoreSnapshot(film)
    const isCutOff = job.status === 'rendering'
    jobs.push({
      ...job,
      snapshot,
      ...(isCutOff && { status: 'queued', progress: 0, phase: '', startedAt: undefined }),
    })
  }
  return { jobs, isPaused: jobs.some(({ status }) => status === 'queued') }
}

function restoreSnapshot({ snapshot, ...lists }: SavedSnapshot): ExportComposition {
  const { compositions, ...rest } = withItems(snapshot, (item) => putListsBack(item, lists))
  return { ...rest, compositionById: new Map(compositions.map((entry) => [entry.id, entry])) }
}

/** Every item changed, in all timelines of the snapshot. */
function withItems(
  snapshot: StoredComposition,
  change: (item: TimelineItem) => TimelineItem,
): StoredComposition {
  const changeItems = <Timeline extends { items: TimelineItem[] }>(timeline: Timeline): Timeline => ({
    ...timeline,
    items: timeline.items.map(change),
  })
  return {
    ...snapshot,
    tracks: snapshot.tracks.map(changeItems),
    compositions: snapshot.compositions.map(changeItems),
  }
}
