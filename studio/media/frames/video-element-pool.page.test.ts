/*
 * Checks which video elements the pool reuses, by clip and by address, and which it closes.
 */
import { expect, it } from 'vitest'
import { makeTestVideo } from '../media-fixture'
import { VideoElementPool } from './video-element-pool'

it('gives each clip an element of its own, and a few of them to the next', async () => {
  const film = await makeTestVideo({ width: 64, height: 36, fps: 10, frames: 30, format: 'webm' })
  const src = URL.createObjectURL(film)
  const pool = new VideoElementPool()
  const clips = ['a', 'b', 'c', 'd', 'e']
  const acquire = () => clips.map((clip) => pool.acquireForClip(clip, src))
  const elements = acquire()
  expect(new Set(elements).size).toBe(5)
  expect(acquire()).toEqual(elements)
  const isOpen = (video: HTMLVideoElement) => video.currentSrc === src || video.src === src
  for (const clip of clips) pool.releaseClip(clip)
  // The first four releases fill the free list, so the fifth element loses its address.
  expect(elements.map(isOpen)).toEqual([true, true, true, true, false])
  expect(elements).toContain(pool.acquireForClip('next', src))
  // The clip's held element goes back first, but free ones only serve their own address.
  expect(elements).not.toContain(pool.acquireForClip('next', `${src}#other`))
  pool.dispose()
  expect(elements.some(({ src: address }) => address === src)).toBe(false)
})
