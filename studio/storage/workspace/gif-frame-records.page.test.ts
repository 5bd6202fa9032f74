/*
 * Makes a write fail partway through saving a GIF, then checks that nothing of it can be read and
 * that a second save of the same record succeeds.
 */
import { expect, it, vi } from 'vitest'
import { readGifFrames, saveGifFrames } from './gif-frame-records'
import { breakWriteAtStep, openTestWorkspace } from './private-folder-fixture'

it('shows all frames of a GIF or none', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await openTestWorkspace()
  const frames = [new Blob(['one']), new Blob(['two'])]
  const record = {
    id: 'm',
    mediaId: 'm',
    durations: [40, 40],
    totalDuration: 80,
    width: 1,
    height: 1,
    frameCount: 2,
    createdAt: 1,
    frames,
  }
  const fault = breakWriteAtStep(7, 'fail')
  await expect(saveGifFrames(record)).rejects.toThrow('Failed to save GIF frames')
  fault.restore()
  // Frames written before the failure do not count while the set is incomplete.
  expect(await readGifFrames('m')).toBeNull()
  await saveGifFrames(record)
  const stored = await readGifFrames('m')
  expect(await Promise.all(stored!.frames.map((frame) => frame.text()))).toEqual(['one', 'two'])
})
