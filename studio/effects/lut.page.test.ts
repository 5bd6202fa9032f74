import { expect, it } from 'vitest'
import { pixelAt, testCanvas } from '@/gpu/pixels-fixture'
import { effectEntry, registerBuiltInEffects } from './catalogue'
import { encodeCubeLut } from './color/lut'
import { bakeLutLattice, parseCubeLut, writeCubeLut } from './lut'
import { EffectsPipeline } from './pipeline'

it('bakes a grade into a file whose LUT then grades alike', async () => {
  registerBuiltInEffects()
  const pipeline = (await EffectsPipeline.create())!
  const grade = [
    effectEntry('gpu-color-wheels', { contrast: 1.2, temperature: 40, shadowsHue: 200, shadowsAmount: 0.4 }),
    effectEntry('gpu-saturation', { amount: 1.3 }),
  ]
  const text = writeCubeLut('Evening', 33, bakeLutLattice(pipeline, grade, 33)!)
  const lut = effectEntry('gpu-lut', { lut: encodeCubeLut(parseCubeLut(text)) })
  for (const color of ['#c08060', '#203040', '#f0f0e0', '#3a7d44']) {
    const graded = pixelAt(pipeline.applyEffectsToCanvas(testCanvas(color), grade)!)
    const looked = pixelAt(pipeline.applyEffectsToCanvas(testCanvas(color), [lut])!)
    const differences = looked.map((value, index) => Math.abs(value - graded[index]!))
    expect(Math.max(...differences), color).toBeLessThanOrEqual(3)
  }
})
