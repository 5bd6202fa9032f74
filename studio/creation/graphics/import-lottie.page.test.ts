/*
 * Tests the check that a generated animation must pass and its import into the project's media
 * library. Both use a small red square whose visible frames are chosen per test, within an
 * animation that is always 60 frames at 30 a second.
 */
import type { LottieGraphic } from '@quobrix/agent-core/graphics/records'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { beforeAll, expect, it, vi } from 'vitest'
import { makeLottie, makeLottieFill, makeLottieLayer, makeLottieSquare } from '@/media/frames/lottie-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { renderCheckLottie } from './generated-lottie'
import { importLottieGraphic } from './import-lottie'

/**
 * Never aborts and never objects, so a failure here comes from the work itself.
 */
const guard = { signal: new AbortController().signal, assertCurrent: () => {} }

/** A square that shows between these frames. */
function makeScene(ip: number, op: number): LottieGraphic {
  const layer = makeLottieLayer([makeLottieSquare(), makeLottieFill([1, 0, 0])], { ip, op })
  const size = { width: 100, height: 100, fps: 30, durationFrames: 60 }
  return { version: 1, kind: 'lottie', name: 'Square', ...size, data: JSON.stringify(makeLottie([layer])) }
}

beforeAll(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  await openTestWorkspace()
  await createProject({ name: 'film', description: '', width: 100, height: 100, fps: 30 }, 'film')
  MediaLibraryStore.getState().setCurrentProject('film')
})

it('refuses an animation that shows nothing where it looks', async () => {
  // The check samples frames instead of looking at all of them. Frames 5 to 19 fall between its
  // samples, while frame 59, the last one, is looked at and is enough to pass.
  await expect(renderCheckLottie(makeScene(5, 20), guard)).rejects.toThrow('is blank')
  await expect(renderCheckLottie(makeScene(59, 60), guard)).resolves.toMatchObject({ resourceHashes: {} })
})

it('brings the animation into the project, first in its library', async () => {
  // The import reads nothing of the call but its id and project, hence the cast.
  const call = { callId: 'call', scope: { projectId: 'film' } } as CapabilityCall
  const { media } = await importLottieGraphic({ source: makeScene(0, 60) }, call, guard)
  expect(media).toMatchObject({
    mimeType: 'application/lottie+json',
    width: 100,
    duration: 2,
    fps: 30,
    attribution: { provider: 'Quobrix authored graphic', sourceId: 'call' },
  })
  expect(MediaLibraryStore.getState().mediaItems[0]!.id).toBe(media.id)
})
