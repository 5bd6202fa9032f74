import type { CaptionCue, Composition, TimelineItem } from '@/document/records'
import type { ExportComposition, RenderQueueJob } from '../records'

const QUEUE_VERSION = 1

type SavedJob = Omit<RenderQueueJob, 'snapshot'> & { snapshotId: string }
type SavedSnapshot = Omit<ExportComposition, 'compositionById' | 'subjectMattes' | 'objectFills'> & {
  compositions: Composition[]
}

/** Snapshots and cue lists stand once, however many jobs share them. */
export interface SavedRenderQueue {
  version: number
  isPaused: boolean
  snapshots: Record<string, SavedSnapshot>
  jobs: SavedJob[]
  transcriptCues: CaptionCue[][]
}

export function serializeRenderQueue(jobs: readonly RenderQueueJob[], isPaused: boolean): SavedRenderQueue {
  const snapshots: SavedRenderQueue['snapshots'] = {}
  const snapshotIds = new Map<ExportComposition, string>()
  const transcriptCues: CaptionCue[][] = []
  const cueIndexes = new Map<string, number>()

  function indexOfCues(cues: CaptionCue[]): number {
    const text = JSON.stringify(cues)
    const known = cueIndexes.get(text)
    if (known !== undefined) return known
    cueIndexes.set(text, transcriptCues.length)
    return transcriptCues.push(cues) - 1
  }
  function idOfSnapshot(snapshot: ExportComposition): string {
    const known = snapshotIds.get(snapshot)
    if (known) return known
    const id = `s${snapshotIds.size}`
    const { compositionById, subjectMattes: _, objectFills: __, ...rest } = snapshot
    const saved = { ...rest, compositions: [...compositionById.values()] }
    snapshotIds.set(snapshot, id)
    snapshots[id] = withCues(saved, (cues) => indexOfCues(cues as CaptionCue[]))
    return id
  }
  const saved = jobs.map(({ snapshot, ...job }) => ({ ...job, snapshotId: idOfSnapshot(snapshot) }))
  return { version: QUEUE_VERSION, isPaused, snapshots, jobs: saved, transcriptCues }
}

/** Jobs that were cut off wait again; the queue is paused while any job does. */
export function restoreRenderQueue(saved: unknown): { jobs: RenderQueueJob[]; isPaused: boolean } {
  const queue = saved as Partial<SavedRenderQueue> | null | undefined
  if (queue?.version !== QUEUE_VERSION || !Array.isArray(queue.jobs)) return { jobs: [], isPaused: false }
  const { snapshots = {}, transcriptCues = [] } = queue
  const restored = new Map(
    Object.entries(snapshots).map(([id, snapshot]) => {
      const { compositions, ...rest } = withCues(snapshot, (index) => transcriptCues[index as number] ?? [])
      const compositionById = new Map(compositions.map((composition) => [composition.id, composition]))
      return [id, { ...rest, compositionById } satisfies ExportComposition]
    }),
  )
  const jobs = queue.jobs.flatMap(({ snapshotId, runsWhilePaused: _, ...job }): RenderQueueJob[] => {
    const snapshot = restored.get(snapshotId)
    if (!snapshot) return []
    if (job.status !== 'rendering') return [{ ...job, snapshot }]
    return [{ ...job, snapshot, status: 'queued', progress: 0, phase: '', startedAt: undefined }]
  })
  return { jobs, isPaused: jobs.some(({ status }) => status === 'queued') }
}

/** Every cue list of a transcript changed, in all timelines of the snapshot. */
function withCues(snapshot: SavedSnapshot, change: (cues: unknown) => unknown): SavedSnapshot {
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
