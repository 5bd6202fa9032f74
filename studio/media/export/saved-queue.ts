import { newReason, storedReason } from '@/base/text-error'
import type { CaptionCue, Composition, TimelineItem } from '@/document/records'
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

/** The film of one job, written once. Cue lists stand once, however many captions share them. */
export interface SavedSnapshot {
  snapshot: StoredComposition
  transcriptCues: CaptionCue[][]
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
  const transcriptCues: CaptionCue[][] = []
  const cueIndexes = new Map<string, number>()
  const indexOfCues = (cues: unknown) => {
    const text = JSON.stringify(cues)
    const known = cueIndexes.get(text)
    if (known !== undefined) return known
    cueIndexes.set(text, transcriptCues.length)
    return transcriptCues.push(cues as CaptionCue[]) - 1
  }
  const { compositionById, storedMattes: _, ...rest } = composition
  return {
    snapshot: withCues({ ...rest, compositions: [...compositionById.values()] }, indexOfCues),
    transcriptCues,
  }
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

function restoreSnapshot({ snapshot, transcriptCues }: SavedSnapshot): ExportComposition {
  const { compositions, ...rest } = withCues(snapshot, (index) => transcriptCues[index as number] ?? [])
  return { ...rest, compositionById: new Map(compositions.map((entry) => [entry.id, entry])) }
}

/** Every cue list of a transcript changed, in all timelines of the snapshot. */
function withCues(snapshot: StoredComposition, change: (cues: unknown) => unknown): StoredComposition {
  const changeItems = (items: readonly TimelineItem[]) =>
    items.map((item) =>
      item.type === 'subtitle' && item.transcript
        ? ({
            ...item,
            transcript: { ...item.transcript, cues: change(item.transcript.cues) },
          } as TimelineItem)
        : item,
    )
  return {
    ...snapshot,
    tracks: snapshot.tracks.map((track) => ({ ...track, items: changeItems(track.items) })),
    compositions: snapshot.compositions.map((composition) => ({
      ...composition,
      items: changeItems(composition.items),
    })),
  }
}
