import { expect, it } from 'vitest'
import type { TimelineItem } from '@/document/records'
import type { RenderQueueJob } from '../records'
import { convertTimelineToComposition } from './export-composition'
import { restoreRenderQueue, serializeRenderQueue } from './saved-queue'

const cues = () => [{ id: 'cue', startSeconds: 0, endSeconds: 1, text: 'Hello' }]
const caption = (id: string) =>
  ({
    ...{ id, type: 'subtitle', trackId: 'V1', from: 0, durationInFrames: 30, label: id },
    ...{ source: { type: 'transcript' }, cues: [], transcript: { cues: cues(), updatedAt: 1 } },
  }) as TimelineItem

const snapshotOf = (...ids: string[]) =>
  convertTimelineToComposition({
    ...{ tracks: [], items: ids.map(caption), transitions: [], keyframes: [], compositions: [] },
    ...{ fps: 30, width: 320, height: 180 },
  })

const jobOf = (id: string, status: RenderQueueJob['status'], snapshot: RenderQueueJob['snapshot']) =>
  ({ id, status, snapshot, progress: 40, fileName: `${id}.mp4` }) as RenderQueueJob

it('keeps what jobs share once, and gives everything back', () => {
  const shared = snapshotOf('a', 'b')
  const jobs = [
    jobOf('first', 'completed', shared),
    jobOf('second', 'queued', shared),
    jobOf('third', 'queued', snapshotOf('c')),
  ]
  const saved = serializeRenderQueue(jobs, false)
  expect(saved.jobs.map(({ snapshotId }) => snapshotId)).toEqual(['s0', 's0', 's1'])
  expect(Object.keys(saved.snapshots)).toEqual(['s0', 's1'])
  expect(saved.transcriptCues).toEqual([cues()])

  const restored = restoreRenderQueue(JSON.parse(JSON.stringify(saved)))
  expect(JSON.parse(JSON.stringify(restored.jobs))).toEqual(JSON.parse(JSON.stringify(jobs)))
  expect(restored.jobs[0]!.snapshot).toBe(restored.jobs[1]!.snapshot)
  expect(restored.isPaused).toBe(true)
})

it('queues a job again that was cut off', () => {
  const saved = serializeRenderQueue([jobOf('film', 'rendering', snapshotOf('a'))], false)
  expect(restoreRenderQueue(saved)).toMatchObject({
    isPaused: true,
    jobs: [{ status: 'queued', progress: 0 }],
  })
})

it.each([null, { version: 99, jobs: [] }, { version: 1 }])('reads %j as an empty queue', (saved) => {
  expect(restoreRenderQueue(saved)).toEqual({ jobs: [], isPaused: false })
})
