import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { makeTestVideo } from '../media-fixture'
import { VideoElementPool } from './video-element-pool'

const film = await makeTestVideo({ width: 64, height: 36, fps: 10, frames: 30, format: 'webm' })
const src = URL.createObjectURL(film)

let pool: VideoElementPool

beforeEach(() => {
  pool = new VideoElementPool()
})

afterEach(() => {
  pool.dispose()
  vi.useRealTimers()
})

it('gives each clip an element of its own and keeps the first four', async () => {
  const clips = ['a', 'b', 'c', 'd', 'e']
  const elements = clips.map((clip) => pool.acquireForClip(clip, src))
  expect(new Set(elements).size).toBe(5)
  expect(pool.acquireForClip('a', src)).toBe(elements[0])
  expect(pool.getStats()).toEqual({ sourceCount: 1, totalElements: 5, activeClips: 5 })
  pool.releaseClip('e')
  expect(pool.getStats().totalElements).toBe(4)
  for (const clip of clips) pool.releaseClip(clip)
  expect(pool.getStats()).toEqual({ sourceCount: 1, totalElements: 4, activeClips: 0 })
  pool.pruneUnused(new Set([src]))
  expect(pool.getStats().sourceCount).toBe(1)
  pool.pruneUnused(new Set())
  expect(pool.getStats().sourceCount).toBe(0)
})

it('keeps the element of a clip that comes back at once', () => {
  vi.useFakeTimers()
  const element = pool.acquireForClip('a', src)
  pool.releaseClip('a', { delayMs: 100 })
  pool.releaseClip('a', { delayMs: 500 })
  vi.advanceTimersByTime(200)
  expect(pool.getClipElement('a')).toBe(element)
  expect(pool.acquireForClip('a', src)).toBe(element)
  vi.advanceTimersByTime(1_000)
  expect(pool.getClipElement('a')).toBe(element)
  pool.acquireForClip('a', `${src}#other`)
  expect(pool.acquireForClip('b', src)).toBe(element)
})

it('brings elements to their times ahead of need', async () => {
  await Promise.all([pool.preloadSource(src), pool.preloadSource(src)])
  expect(pool.getStats().totalElements).toBe(1)
  await pool.ensureReadyLanes(src, 3, { targetTimeSeconds: [1, 2], warmDecode: true })
  const elements = ['a', 'b', 'c'].map((clip) => pool.acquireForClip(clip, src)!)
  expect(elements.map(({ readyState }) => readyState >= 2)).toEqual([true, true, true])
  expect(elements.map(({ currentTime }) => Math.round(currentTime * 5) / 5)).toEqual([1, 2, 0])
  pool.seekClip('c', 99)
  expect(elements[2]!.currentTime).toBeCloseTo(elements[2]!.duration - 0.001)
})

it('tells why a file does not load, and tries again', async () => {
  const broken = URL.createObjectURL(new Blob(['no film']))
  await expect(pool.preloadSource(broken)).rejects.toThrow('Failed to load video: ')
  expect(pool.getStats().totalElements).toBe(0)
  await expect(pool.preloadSource(broken)).rejects.toThrow('Failed to load video: ')
})
