/*
 * Checks, with a fake device whose textures add their size to a live set and leave it when
 * destroyed, that the pool reuses, evicts and frees textures.
 */
import { expect, it, vi } from 'vitest'
import { ShaderPassTexturePool } from './pass-textures'
import type { ShaderProgramGraph } from './records'

vi.stubGlobal('GPUTextureUsage', {})

const graph = {
  steps: [{ plan: { name: 'blur', scale: 0.5, pass: 0, final: false } }],
} as unknown as ShaderProgramGraph

it('keeps textures over frames, and few of the sizes that are drawn no more', () => {
  const pool = new ShaderPassTexturePool()
  const live = new Set<string>()
  const device = {
    createTexture({ size: [width, height] }: { size: number[] }) {
      const name = `${width}x${height}`
      live.add(name)
      return { width, height, destroy: () => live.delete(name) }
    },
  } as unknown as GPUDevice
  const drawFrame = (width: number) => pool.acquire(device, graph, 'mist', width, 100)
  expect(drawFrame(101)).toBe(drawFrame(101))
  expect([...live]).toEqual(['51x50'])
  for (const width of [200, 300, 400]) for (let frame = 0; frame < 3; frame++) drawFrame(width)
  // The 100x50 set goes at the first frame of width 400, when it is stale and the oldest of three.
  expect([...live]).toEqual(['150x50', '200x50'])
  pool.release(graph)
  expect(live.size).toBe(0)
})
