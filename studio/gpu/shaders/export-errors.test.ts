/*
 * Tests the errors that stop an export with custom shaders: whom a lost device is blamed on, and
 * which missing things refuse the export. No GPU is used, as the cases end before a device is
 * needed.
 */
import { afterEach, expect, it } from 'vitest'
import { registerCustomGpuEffects } from '@/document/core/effect-registry'
import type { GpuEffectDefinition, TimelineItem, Transition } from '@/document/records'
import { deviceLostError } from './custom-shader-error'
import { ensureCustomEffectsReady } from './export-readiness'

const SIZE = { width: 320, height: 180 }
/**
 * An empty object will do, because the one call that gets it throws before anything on the device
 * is touched.
 */
const device = {} as GPUDevice

// The registry is shared by the tests of this module, so what one registers must not reach the
// next.
afterEach(() => registerCustomGpuEffects([]))

/**
 * The registered id is the effect type that `itemWith` names, which is how an item finds its
 * shader.
 */
function registerShader(shaderId: string, name: string): void {
  const custom = { shaderId, name, hash: `hash of ${shaderId}`, inputs: [] }
  registerCustomGpuEffects([{ id: `shader-${shaderId}`, custom } as unknown as GpuEffectDefinition])
}

function itemWith(gpuEffectType: string, enabled = true): TimelineItem {
  return {
    effects: [{ id: 'e', enabled, effect: { type: 'gpu-effect', gpuEffectType, params: {} } }],
  } as never
}

it('blames a lost device on the shader that was drawing, unless the device was taken down', () => {
  registerShader('mist', 'Mist')
  const blamed = deviceLostError('unknown', ['hash of mist'])
  expect(blamed).toMatchObject({ code: 'device_lost', shaderId: 'mist', hash: 'hash of mist' })
  expect(blamed.message).toContain('while Mist was drawing')
  // The first has a hash that no registered shader bears; the second has a known hash, but its
  // device was destroyed on purpose.
  for (const error of [
    deviceLostError('unknown', ['other']),
    deviceLostError('destroyed', ['hash of mist']),
  ]) {
    expect(error.message).toBe('The graphics device was lost during the export; nothing was written.')
    expect(error.shaderId).toBeUndefined()
  }
})

it('refuses an export that would leave out a custom shader, and nothing else', async () => {
  registerShader('mist', 'Mist')
  const mist = itemWith('shader-mist')
  const wipe = { presentation: 'shader', shaderId: 'wipe' } as Transition
  const ready = (
    gpu: GPUDevice | null,
    items: TimelineItem[],
    mode: 'preview' | 'export',
    cuts: Transition[],
  ) => ensureCustomEffectsReady(gpu, items, SIZE, mode, cuts)
  // A preview without a GPU resolves, even though the wipe is in no project.
  await ready(null, [mist], 'preview', [wipe])
  // Neither effect counts as a use: one is not a custom shader and the other is switched off. So
  // the missing GPU doesn't matter.
  await ready(null, [itemWith('gpu-invert'), itemWith('shader-mist', false)], 'export', [])
  await expect(ready(null, [mist], 'export', [])).rejects.toMatchObject({
    code: 'gpu_required',
    message: 'Mist needs a GPU to render, and none is available.',
  })
  // No item is given, so the refusal comes from the transition alone.
  await expect(ready(device, [], 'export', [wipe])).rejects.toMatchObject({
    code: 'shader_not_found',
    shaderId: 'wipe',
    message: "The shader transition's shader wipe is not in this project.",
  })
})
