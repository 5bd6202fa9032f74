/*
 * Runs the export commands end to end against a test workspace: captions and grades are read back
 * as saved files, and renders are followed through the queue. One project is made before the first
 * test and shared by the rest, while the queue and the timeline are set anew before each test.
 * Project fields changed by one test therefore stay for the next. Tests that look into a waiting
 * job pause the queue first, so that it has not begun when it is read.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { LOUDNESS_TARGETS } from '@/audio/loudness/targets'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { loadProjectIntoStores } from '@/document/load/load-project'
import { documentPorts } from '@/document/load/ports'
import type { ProjectMetadata } from '@/document/records'
import { effectEntry, registerBuiltInEffects } from '@/effects/catalogue'
import { exportPorts } from '@/media/export/ports'
import { RenderQueueStore } from '@/media/export/render-queue'
import { createSquareRenderer } from '@/media/export/renderer-fixture'
import type { Workspace } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { getProject, updateProject } from '@/storage/workspace/projects'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { HandCommandRefusal, runHandCommand } from '../core/hand-commands'
import type { exportJobStatus } from './export-jobs'

type JobStatus = ReturnType<typeof exportJobStatus>

const RANGE = { fromFrame: 0, toFrame: 20 }

let workspace: Workspace

// The order matters: the project must exist in the workspace before getProject can read it back
// for the stores, and the effects must be registered before the LUT test looks up their
// parameters.
beforeAll(async () => {
  registerBuiltInEffects()
  workspace = await openTestWorkspace()
  Object.assign(documentPorts, { getProject, updateProject })
  await createProject({ name: 'Film', description: '', width: 1920, height: 1080, fps: 30 }, 'film')
  await loadProjectIntoStores((await getProject('film'))!)
  exportPorts.loudnessTarget = (choice) => LOUDNESS_TARGETS[choice]
  exportPorts.createCompositionRenderer = createSquareRenderer
})

beforeEach(() => {
  RenderQueueStore.setState({ jobs: [], isPaused: false })
  // Twenty frames at 30 fps. A shape has no media file, so a render gets a picture without
  // anything in the media library.
  fillTimeline({ items: [makeClip('square', 'V1', 0, 20, { type: 'shape', mediaId: undefined })] })
})

/**
 * Changes the open project in the store, not the one saved in the workspace. A field given as
 * undefined overwrites as well, so a case without a loudness clears what an earlier one set.
 */
function changeProject(fields: Partial<ProjectMetadata>): void {
  CurrentProjectStore.setState(({ currentProject }) => ({
    currentProject: { ...currentProject!, metadata: { ...currentProject!.metadata, ...fields } },
  }))
}

async function readExport(fileName: string): Promise<string> {
  // The path is built here and not taken from the receipt, so a file saved anywhere else makes the
  // test fail.
  const file = await readWorkspaceFile(workspace.root, ['projects', 'film', 'exports', fileName])
  return file!.text()
}

async function statusOf(jobId: string): Promise<JobStatus> {
  return (await runHandCommand('render status', { jobId })).data as JobStatus
}

it('saves the captions of a range, timed from its first frame', async () => {
  const captions = (id: string, type: string, from: number, text: string) =>
    makeClip(id, 'V1', from, from + 60, {
      type: 'subtitle',
      mediaId: undefined,
      source: { type, mediaId: 'media' },
      cues: [{ id, startSeconds: 0, endSeconds: 1, text }],
    } as object)
  fillTimeline({
    items: [captions('said', 'transcript', 30, 'Hello'), captions('drawn', 'subtitle-import', 90, 'Bye')],
  })
  // The cues show in frames 30–60 and 90–120. This range cuts the first at its start and the
  // second at its end, which leaves 45–60 and 90–105. Counted from frame 45 at 30 fps, these are
  // 0–0.5 s and 1.5–2 s.
  const range = { fromFrame: 45, toFrame: 105 }
  const all = await runHandCommand('caption export', { format: 'srt', fileName: 'Words.srt', range })
  expect(all.data).toMatchObject({ fileName: 'Words.srt', captionCount: 2 })
  expect(await readExport('Words.srt')).toBe(
    '1\n00:00:00,000 --> 00:00:00,500\nHello\n\n2\n00:00:01,500 --> 00:00:02,000\nBye',
  )
  // A name without an extension gets that of the format, and the source leaves out the imported
  // caption.
  await runHandCommand('caption export', { format: 'vtt', fileName: 'Said', range, source: 'transcript' })
  expect(await readExport('Said.vtt')).toBe('WEBVTT\n\n00:00:00.000 --> 00:00:00.500\nHello')
  // The end is exclusive: the first caption begins at frame 30, so a range that ends there holds
  // none.
  const silent = { format: 'srt', fileName: 'None', range: { fromFrame: 0, toFrame: 30 } }
  await expect(runHandCommand('caption export', silent)).rejects.toThrow('No captions are visible')
})

it('saves a grade, and says what a LUT cannot carry', async () => {
  const effects = ['gpu-exposure', 'gpu-gaussian-blur'].map((type) => ({
    id: type,
    enabled: true,
    effect: { type: 'gpu-effect', gpuEffectType: type, params: effectEntry(type, {}).params },
  }))
  fillTimeline({ items: [makeClip('a', 'V1', 10, 20, { effects } as object), makeClip('b', 'V1', 20, 30)] })
  // No frame is given, so the grade is taken at the first frame of the clip, 10.
  const lut = { itemId: 'a', fileName: 'Night.cube', size: 17 }
  const { summary } = await runHandCommand('render lut', lut)
  expect(summary).toContain('A LUT cannot carry Gaussian Blur.')
  expect(await readExport('Night.cube')).toContain('LUT_3D_SIZE 17')
  // Clip a covers frames 10 up to but not including 20, so 20 is the first frame refused after it.
  await expect(runHandCommand('render lut', { ...lut, frame: 20 })).rejects.toThrow('choose one of 10–19')
  await expect(runHandCommand('render lut', { ...lut, itemId: 'b' })).rejects.toThrow(
    /^This clip has no colour effect a LUT can carry\.$/,
  )
})

it('renders on after the call that queued it, up to the end of the picture', async () => {
  const range = { fromFrame: 5, toFrame: 900 }
  const request = { format: 'webm', fileName: 'Film.webm', range, maxSize: 128 }
  const { jobId } = (await runHandCommand('render', request)).data as JobStatus
  // The callback is tried again for as long as it throws. It waits for an end and not for success;
  // the match below tells which end it was and shows the error.
  const done = await vi.waitFor(
    async () => {
      const status = await statusOf(jobId)
      expect(status.finishedAt).not.toBeNull()
      return status
    },
    { timeout: 20_000 },
  )
  // The range asked for ran to frame 900, but the picture ends at 20. The longer side, 1920,
  // shrinks to 128, and 1080 by the same factor to 72.
  expect(done).toMatchObject({
    status: 'completed',
    error: null,
    position: 0,
    savedPath: 'projects/film/exports/Film.webm',
    range: { fromFrame: 5, toFrame: 20 },
    outputSize: { width: 128, height: 72 },
    purpose: 'export',
  })
})

it.each([
  ['as the kind', { kind: 'explainer' }, undefined, 'web'],
  ['as the project', { kind: 'explainer' }, 'social', 'social'],
  ['as asked', { loudness: 'off' }, 'social', undefined],
] as const)('masters the mix %s', async (_, fields, loudness, target) => {
  RenderQueueStore.getState().setPaused(true)
  changeProject({ loudness })
  await runHandCommand('render', { format: 'webm', fileName: 'Film', range: RANGE, ...fields })
  // The loudness asked for goes before that of the project, which goes before that of the kind.
  // With "off" the snapshot holds no target, so undefined is expected.
  expect(RenderQueueStore.getState().jobs[0]!.snapshot!.loudness).toEqual(target && LOUDNESS_TARGETS[target])
})

it.each(['transparent', '#00000000'])(
  'fills behind a canvas of %s only where the film has no transparency',
  async (backgroundColor) => {
    RenderQueueStore.getState().setPaused(true)
    changeProject({ backgroundColor })
    const request = { format: 'webm', fileName: 'Film', range: RANGE, matteColor: '#ff0000' }
    await runHandCommand('render', request)
    await runHandCommand('render', { ...request, colorSpace: 'rec709' })
    const { jobs } = RenderQueueStore.getState()
    // The first request names no colour space and keeps its transparency, so the matte is dropped;
    // the same film in rec709 cannot keep it and is filled.
    expect(jobs.map(({ snapshot }) => snapshot!.matteColor)).toEqual([undefined, '#ff0000'])
  },
)

it('tells the place in the queue, and cancels', async () => {
  RenderQueueStore.getState().setPaused(true)
  const preview = () => runHandCommand('render preview', { range: RANGE })
  const [first, second] = [(await preview()).data, (await preview()).data] as [JobStatus, JobStatus]
  // The shorter side of 1080 is brought to 720, and 1920 becomes 1280 with it.
  expect(second).toMatchObject({ position: 2, queuePaused: true, outputSize: { width: 1280, height: 720 } })
  await runHandCommand('render cancel', { jobId: first.jobId })
  expect(await statusOf(first.jobId)).toMatchObject({ status: 'cancelled', position: 0 })
  expect(await statusOf(second.jobId)).toMatchObject({ position: 1 })
  // A second cancel finds the job ended and changes nothing, which the receipt tells as a no-op
  // instead of a refusal.
  expect((await runHandCommand('render cancel', { jobId: first.jobId })).status).toBe('no-op')
})

it('refuses before anything is queued', async () => {
  const range = { fromFrame: 0, toFrame: 2000 }
  // One frame more than the 900 that a preview may have at 30 fps. The range up to 2000 is first
  // cut to these 901, so it is still too long.
  fillTimeline({ items: [makeClip('a', 'V1', 0, 901, { mediaId: undefined })] })
  // The refusal is caught as a value, so that its class, receipt and message can each be checked.
  const refusal = await runHandCommand('render', { format: 'webm', fileName: 'Film', range }).catch((e) => e)
  expect(refusal).toBeInstanceOf(HandCommandRefusal)
  expect(refusal.receipt.status).toBe('invalid')
  expect(refusal.message).toMatch(/^Every exported media source must be in this project library\./)
  await expect(runHandCommand('render preview', { range })).rejects.toThrow('at most 30 seconds')
  expect(RenderQueueStore.getState().jobs).toEqual([])
})

it('checks whether the timeline can be exported', async () => {
  const { data } = await runHandCommand('render check')
  expect(data).toMatchObject({ durationSeconds: 20 / 30, predictedRenderPath: 'worker' })
  fillTimeline({ items: [] })
  const { summary } = await runHandCommand('render check')
  expect(summary).toBe('The export preflight found a blocking issue.')
})
