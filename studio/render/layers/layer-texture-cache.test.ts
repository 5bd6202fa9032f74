/*
 * Plays 250 frames with a still logo and a title that changes every five frames, and checks which
 * textures the cache still holds.
 */
import { expect, it, vi } from 'vitest'
import type { GpuTexturePool } from '@/gpu/texture-pool'
import { LayerTextureCache } from './layer-texture-cache'

// Without a reported device memory the budget is 500 MB, which some fifty textures of this size
// don't fill, so age alone evicts here.
vi.stubGlobal('navigator', {})

it('keeps what stands still while it is drawn, and lets each state of an edited layer go', () => {
  const kept = new Set<string>()
  const pool = { handOver: ({ label }: GPUTexture) => kept.add(label) } as unknown as GpuTexturePool
  const cache = new LayerTextureCache()
  const drawLayer = (slot: string, look: string) => {
    if (cache.get(look)) return
    const texture = {
      label: look,
      width: 1920,
      height: 1080,
      format: 'rgba8unorm',
      destroy: () => kept.delete(look),
    }
    cache.offer(slot, look, texture as unknown as GPUTexture, pool)
  }
  for (let letters = 0; letters < 50; letters++) {
    for (let frame = 0; frame < 5; frame++) {
      drawLayer('logo', 'logo')
      drawLayer('title', `${letters} letters`)
      cache.trim()
    }
  }
  // Six titles, 44 to 49, and the logo remain.
  expect(kept).toContain('logo')
  expect(kept).toContain('49 letters')
  expect(kept.size).toBeLessThan(10)
})
