/*
 * Runs the face and pose calls against a mocked file reader and a mocked Vision port, so no Mac is
 * needed. Each test starts with a new timeline of one clip, and sets whether a stored file is
 * found, which decides if the call is answered or denied.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { VisionFrame } from '@/storage/workspace/vision-format'
import { openEditor, startRun } from '../core/editor-fixture'
import { executorPorts } from '../core/ports'

/**
 * vi.mock is lifted above the imports, so the function its factory uses has to be created by
 * vi.hoisted.
 */
const readVisionFile = vi.hoisted(() => vi.fn())
vi.mock('@/storage/workspace/vision-files', () => ({ readVisionFile }))

/** A face in every second, a body in none. */
const frames = Array.from(
  { length: 10 },
  (_, t): VisionFrame => ({
    t,
    faces: t % 2 === 0 ? [{ box: [0.1, 0.2, 0.3, 0.4], leftEye: [[0, 0]] }] : [],
  }),
)

beforeEach(() => {
  openEditor()
  // Source frames 90 to 240 at 30 fps are seconds 3 to 8. Second 3 falls on timeline frame 30,
  // second 7 on frame 150.
  const source = { mediaId: 'film', sourceStart: 90, sourceEnd: 240, sourceFps: 30, sourceDuration: 300 }
  fillTimeline({ items: [makeClip('clip', 'V1', 30, 180, source)] })
  executorPorts.awaitAppleVisionResult = vi.fn(async () => ({ frames }))
})

test('faces are told by the frames on which the clip shows them', async () => {
  readVisionFile.mockResolvedValue(new File([], 'landmarks.json'))
  const { call } = startRun()
  // The summary counts all five visible samples and not just the page of two: seconds 4 and 6 have
  // faces.
  expect(await call('read_faces', { itemId: 'clip', limit: 2 })).toMatchObject({
    summary: '2 of 5 samples show faces.',
    data: {
      samples: [
        { frame: 30, faces: [] },
        { frame: 60, faces: [{ box: [0.1, 0.2, 0.3, 0.4] }] },
      ],
      total: 5,
      nextOffset: 2,
    },
  })
  const rest = await call('read_faces', { itemId: 'clip', landmarks: true, offset: 3 })
  // Offset 3 reaches the last sample, so no nextOffset is expected.
  expect(rest.data).toEqual({
    itemId: 'clip',
    samples: [
      { frame: 120, faces: frames[6]!.faces },
      { frame: 150, faces: [] },
    ],
    total: 5,
  })
  expect((await call('read_pose', { itemId: 'clip' })).summary).toBe('0 of 5 samples show a body.')
  const [job] = vi.mocked(executorPorts.awaitAppleVisionResult).mock.calls[0]!
  expect(job).toMatchObject({ mediaId: 'film', job: { op: 'landmarks', start: 3, end: 8, fps: 1 } })
})

test('away from a Mac only what is stored can be read', async () => {
  readVisionFile.mockResolvedValue(null)
  const receipt = await startRun().call('read_faces', { itemId: 'clip' })
  expect(receipt).toMatchObject({ status: 'denied', summary: expect.stringContaining('Mac') })
})
