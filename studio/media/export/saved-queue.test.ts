/*
 * Builds small jobs, writes queue and films to JSON text and reads them back, then compares the
 * outcome by status. Films sit in a map apart from the queue, so a test can lose one by its job
 * id. The other tests look at how a snapshot shares cue lists and at saved values that are no
 * readable queue.
 */
import { expect, it } from 'vitest'
import { newReason } from '@/base/text-error'
import type { TimelineItem } from '@/document/records'
import type { RenderQueueJob } from '../records'
import { convertTimelineToComposition } from './export-composition'
import { restoreRenderQueue, savedJobsOf, serializeRenderQueue, serializeSnapshot } from './saved-queue'

/**
 * Makes a new array at each call, so two captions hold equal lists and not the same one.
 */
const cues = () => [{ id: 'cue', startSeconds: 0, endSeconds: 1, text: 'Hello' }]
const caption = (id: string) =>
  ({
    id,
    type: 'subtitle',
    trackId: 'V1',
    from: 0,
    durationInFrames: 30,
    label: id,
    source: { type: 'transcript' },
    cues: [],
    transcript: { cues: cues(), updatedAt: 1 },
  }) as TimelineItem

const snapshotOf = (...ids: string[]) =>
  convertTimelineToComposition({
    tracks: [],
    items: ids.map(caption),
    transitions: [],
    keyframes: [],
    compositions: [],
    fps: 30,
    width: 320,
    height: 180,
  })

const jobOf = (id: string, status: RenderQueueJob['status'], snapshot: RenderQueueJob['snapshot']) =>
  ({ id, status, snapshot, progress: 40, fileName: `${id}.mp4` }) as RenderQueueJob

/** As another start of the page reads it. */
const saveAndRestore = (jobs: RenderQueueJob[], lostIds: string[] = []) => {
  // Every job needs a snapshot here. The trip through text leaves no object shared between what
  // was saved and what comes back.
  const films = new Map(jobs.map(({ id, snapshot }) => [id, JSON.stringify(serializeSnapshot(snapshot!))]))
  const saved = JSON.parse(JSON.stringify(serializeRenderQueue(jobs, 'page')))
  return restoreRenderQueue(savedJobsOf(saved), async (id) =>
    lostIds.includes(id) ? null : JSON.parse(films.get(id)!),
  )
}

it('gives back what was not exported, and says which film was lost', async () => {
  const jobs = [
    jobOf('done', 'completed', snapshotOf('a', 'b')),
    jobOf('failed', 'failed', snapshotOf('a', 'b')),
    jobOf('lost', 'queued', snapshotOf('c')),
    jobOf('cut off', 'rendering', snapshotOf('c')),
  ]
  // The finished job is lost as well, yet comes back unchanged, as no film is read for it.
  const restored = await saveAndRestore(jobs, ['done', 'lost'])
  const { snapshot: _, ...done } = jobs[0]!
  const { snapshot: __, ...lost } = jobs[2]!
  expect(restored).toEqual({
    isPaused: true,
    jobs: [
      done,
      jobs[1],
      { ...lost, status: 'failed', error: newReason('errors.exportLost') },
      { ...jobs[3], status: 'queued', progress: 0, phase: '' },
    ],
  })
})

it('stores a transcript once that several captions show', () => {
  // Two captions go in, but a single list comes out, found by its content.
  expect(serializeSnapshot(snapshotOf('a', 'b')).transcriptCues).toEqual([cues()])
})

// Nothing saved, a foreign version, and the right version without a list of jobs.
it.each([null, { version: 99, jobs: [] }, { version: 2 }])('reads %j as an empty queue', (saved) => {
  expect(savedJobsOf(saved)).toEqual([])
})
