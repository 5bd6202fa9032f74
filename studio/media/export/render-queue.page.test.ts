/*
 * Drives the render queue in a test workspace with a small square renderer and checks which job
 * runs when, what ends it, and what is kept in storage. The tests share one queue store, one open
 * project and one short timeline, so jobs and the paused state left by one test are there for the
 * next. Tests that switch the project or enter a composition therefore go back at their end. Most
 * of them build a job, enqueue it and poll until it has finished.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import {
  currentWorkspaceScope,
  openScopedFolder,
  readScopedFile,
  writeScopedFile,
} from '@/storage/workspace/storage-scope'
import { withWorkspaceLock } from '@/storage/workspace/workspace-files'
import type { ExportSettings, RenderQueueJob } from '../records'
import { exportPorts } from './ports'
import { buildRenderJob, exportJobService, RenderQueueStore, snapshotOpenTimeline } from './render-queue'
import { createSquareRenderer } from './renderer-fixture'
import { savedJobsOf } from './saved-queue'

const settings: ExportSettings = {
  mode: 'video',
  codec: 'vp8',
  quality: 'low',
  frameRate: 30,
  videoContainer: 'webm',
  resolution: { width: 32, height: 18 },
}
const request = { settings, fileName: 'Film 1.10.mp4', inPoint: null, outPoint: null }

/** How many films are being drawn, and how many were at most. */
const drawing = { now: 0, most: 0 }

beforeAll(async () => {
  await openTestWorkspace()
  CurrentProjectStore.setState({
    currentProject: { id: 'project', metadata: { width: 32, height: 18, fps: 30 } } as Project,
  })
  fillTimeline({ items: [makeClip('square', 'V1', 0, 20, { type: 'shape' })] })
  // Counts up before the renderer is made and down when it is disposed. Two films at once would
  // leave most at 2, and a renderer that is not disposed would keep now above 0.
  exportPorts.createCompositionRenderer = async (...film) => {
    drawing.now++
    drawing.most = Math.max(drawing.most, drawing.now)
    return { ...(await createSquareRenderer(...film)), dispose: () => void drawing.now-- }
  }
})

async function jobOnceFinished(id: string): Promise<RenderQueueJob> {
  // Rendering goes on in the background, so the job is read again until the expectation holds. A
  // cancelled job gets a finishedAt as well, so callers check the status themselves.
  return vi.waitFor(
    async () => {
      const job = (await exportJobService.read(id, new AbortController().signal))!
      expect(job.finishedAt).toBeDefined()
      return job
    },
    { timeout: 20_000 },
  )
}

it('renders one job after another into the exports of the project', async () => {
  const { enqueue } = RenderQueueStore.getState()
  // Both names come down to "Film 1.10": ".mp4" is cut off as a container ending, ".10" is not.
  // The second film therefore needs a number to keep clear of the first.
  const named = [request, { ...request, fileName: 'Film 1.10' }]
  const jobs = await Promise.all(named.map(buildRenderJob))
  jobs.forEach(enqueue)
  const finished = await Promise.all(jobs.map(({ id }) => jobOnceFinished(id)))
  expect(drawing).toEqual({ now: 0, most: 1 })
  expect(finished.map(({ status, savedPath }) => [status, savedPath])).toEqual([
    ['completed', 'projects/project/exports/Film 1.10.webm'],
    ['completed', 'projects/project/exports/Film 1.10 (2).webm'],
  ])
  expect(finished[0]).toMatchObject({
    progress: 100,
    output: { durationSeconds: 20 / 30, audioExpected: false },
  })
})

it('stops a job of the agent when its run ends, and one that the person cancels', async () => {
  const run = new AbortController()
  // Behaves like the guard of a live run: once the run is aborted, assertCurrent throws the reason
  // of the abort.
  const guard = { signal: run.signal, assertCurrent: () => run.signal.throwIfAborted() }
  const assistant = { purpose: 'export', sourceRevision: '1', compositionId: null }
  RenderQueueStore.getState().setPaused(true)
  const queued = await exportJobService.enqueue({ ...request, assistant }, guard)
  const cancelled = await exportJobService.enqueue({ ...request, assistant }, guard)
  // One job is ended by its id, the other through the signal of the guard it was enqueued with.
  // Both have to come out as cancelled, not as failed.
  exportJobService.cancel(cancelled.id)
  run.abort()
  RenderQueueStore.getState().setPaused(false)
  expect((await jobOnceFinished(cancelled.id)).status).toBe('cancelled')
  expect((await jobOnceFinished(queued.id)).status).toBe('cancelled')
})

it('runs what the person asks for while restored exports wait to be resumed', async () => {
  const { enqueue, setPaused, cancelJob } = RenderQueueStore.getState()
  const restored = await buildRenderJob(request)
  setPaused(true)
  // Goes into the list without enqueue, while the next job, built from the same request, goes
  // through it. That difference alone decides which of them runs during the pause.
  RenderQueueStore.setState(({ jobs }) => ({ jobs: [...jobs, restored] }))
  const asked = await buildRenderJob(request)
  enqueue(asked)
  expect((await jobOnceFinished(asked.id)).status).toBe('completed')
  const { jobs } = RenderQueueStore.getState()
  expect(jobs.find(({ id }) => id === restored.id)!.status).toBe('queued')
  cancelJob(restored.id)
  // Nothing in this test lifts the pause; it has to be gone once the last waiting job is
  // cancelled.
  expect(RenderQueueStore.getState().isPaused).toBe(false)
})

it('stops with its project, whose waiting exports run once it is open again', async () => {
  // Changes only the id, which is what ties a job to its project.
  const open = (id: string) =>
    CurrentProjectStore.setState(({ currentProject }) => ({ currentProject: { ...currentProject!, id } }))
  const statusOf = ({ id }: RenderQueueJob) =>
    RenderQueueStore.getState().jobs.find((job) => job.id === id)!.status
  const jobs = [await buildRenderJob(request), await buildRenderJob(request)] as const
  jobs.forEach(RenderQueueStore.getState().enqueue)
  // The job of the test before may still be on its way out.
  await vi.waitFor(() => expect(jobs.map(statusOf)).toEqual(['rendering', 'queued']), { interval: 1 })
  open('other')
  expect((await jobOnceFinished(jobs[0].id)).status).toBe('cancelled')
  // The waiting job is passed over while another project is open, but keeps its place and its
  // status.
  expect(statusOf(jobs[1])).toBe('queued')
  open('project')
  expect((await jobOnceFinished(jobs[1].id)).status).toBe('completed')
})

it('stores the film of a job until it is exported or removed', async () => {
  const { enqueue, removeJob, setPaused } = RenderQueueStore.getState()
  const folder = await openScopedFolder(currentWorkspaceScope(), 'export-queue/films')
  const storedFilms = async () => {
    const names: string[] = []
    for await (const name of folder.keys()) names.push(name)
    return names
  }
  // The checks below name the exact contents of the folder, so the list starts out empty.
  RenderQueueStore.setState({ jobs: [] })
  const exported = await buildRenderJob(request)
  const removed = await buildRenderJob(request)
  setPaused(true)
  // Set directly and during a pause, so that this job stays queued while the enqueued one runs.
  RenderQueueStore.setState({ jobs: [removed] })
  enqueue(exported)
  await jobOnceFinished(exported.id)
  // The film on disk goes some time after the job has changed, hence the polling.
  await vi.waitFor(async () => expect(await storedFilms()).toEqual([`${removed.id}.json`]))
  removeJob(removed.id)
  await vi.waitFor(async () => expect(await storedFilms()).toEqual([]))
})

it('renders a 2D composition as long as it was set', () => {
  const id = createCompoundClip('Sting', ['square']) as string
  CompositionsStore.getState().updateComposition(id, { editorKind: 'composite-2d', durationInFrames: 300 })
  CompositionNavigationStore.getState().enterComposition(id)
  // The clip inside ends at frame 20, but without an out point the set length of 300 counts. An
  // out point of 40 comes before that length.
  expect(snapshotOpenTimeline(settings, null, null).durationInFrames).toBe(300)
  expect(snapshotOpenTimeline(settings, null, 40).durationInFrames).toBe(40)
  // Later tests build their jobs from whatever is open, so the composition is left again.
  CompositionNavigationStore.getState().leaveTo(0)
})

it('takes over the exports of a page that has ended, and none of one that lives', async () => {
  const path = 'export-queue/queue.json'
  const readFile = async () => (await readScopedFile(currentWorkspaceScope(), path))!.text()
  // Takes the lock under which this test also writes the file, so that reads and writes take
  // turns.
  const read = async () => savedJobsOf(JSON.parse(await withWorkspaceLock('export-queue', readFile)))
  // A completed job is never picked to run, and these tests of storage need no film, so the
  // snapshot is left out.
  const job = { ...(await buildRenderJob(request)), snapshot: undefined, status: 'completed' } as const
  RenderQueueStore.setState({ jobs: [{ ...job, id: 'own' }] })
  await vi.waitFor(async () => expect((await read()).map(({ id }) => id)).toEqual(['own']))
  let end = () => {}
  // The lock is held until end is called, and that marks the page "alive" as living. Nobody holds
  // one for "ended".
  void withWorkspaceLock('export-page:alive', () => new Promise<void>((resolve) => (end = resolve)))
  const others = ['alive', 'ended'].map((pageId) => ({ ...job, id: pageId, pageId }))
  const queue = new Blob([JSON.stringify({ version: 2, jobs: [...(await read()), ...others] })])
  await withWorkspaceLock('export-queue', () => writeScopedFile(currentWorkspaceScope(), path, queue))

  const { currentProject } = CurrentProjectStore.getState()
  // Switching the project is how this test gets the queue to look at the file again; its own job
  // stays listed.
  CurrentProjectStore.setState({ currentProject: { ...currentProject!, id: 'another' } })
  const listed = () => RenderQueueStore.getState().jobs.map(({ id }) => id)
  await vi.waitFor(() => expect(listed()).toEqual(['ended', 'own']))
  RenderQueueStore.getState().removeJob('own')
  // Removing its own job rewrites the file, and the entry of the living page has to survive that
  // although it is not listed here.
  await vi.waitFor(async () => expect((await read()).map(({ id }) => id)).toEqual(['alive', 'ended']))
  // With the lock released, the next switch of the project may take over the job of that page too.
  end()
  CurrentProjectStore.setState({ currentProject })
  await vi.waitFor(() => expect(listed()).toEqual(['alive', 'ended']))
})

it('says why there is nothing to queue', async () => {
  const build = (changes: Partial<ExportSettings>) =>
    buildRenderJob({ ...request, settings: { ...settings, ...changes } })
  // The timeline holds no sound, which only matters in audio mode; as a video the same timeline
  // gets past this check.
  await expect(build({ mode: 'audio' })).rejects.toThrow('There is nothing to export.')
  await expect(build({ frameRate: 900 })).rejects.toThrow('Choose a frame rate between 1 and 240.')
})
