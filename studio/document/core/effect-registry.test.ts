/*
 * Registers built-in and custom effects in turn, each step building on the registry that the
 * earlier ones left.
 */
import { expect, it } from 'vitest'
import type { GpuEffectDefinition } from '../records'
import {
  getGpuEffect,
  gpuEffectRegistry,
  registerCustomGpuEffects,
  registerGpuEffects,
} from './effect-registry'

it('lists built-in effects first and replaces custom ones as a set', () => {
  const effect = (id: string, name = id) => ({ id, name }) as GpuEffectDefinition
  const custom = (id: string) => ({ ...effect(id), custom: { shaderId: id } }) as GpuEffectDefinition
  // Custom ones go in first, to show that the listing does not follow the order of registration.
  registerCustomGpuEffects([custom('shader-a'), custom('shader-b')])
  registerGpuEffects([effect('gpu-blur')])
  registerGpuEffects([effect('gpu-blur', 'other'), effect('gpu-glow')])
  expect([...gpuEffectRegistry.keys()]).toEqual(['gpu-blur', 'gpu-glow', 'shader-a', 'shader-b'])
  expect(getGpuEffect('gpu-blur')?.name).toBe('gpu-blur')
  // Leaving `shader-a` out of the new set removes it.
  registerCustomGpuEffects([custom('shader-b')])
  expect(getGpuEffect('shader-a')).toBeUndefined()
})
