/*
 * Times the drawing of single frames with more and more layers and effects, once for each way of
 * mixing colours. Every case opens its own renderer while the suite is collected, so the benchmark
 * itself measures nothing but `renderFrame`.
 */
import { bench, describe } from 'vitest'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { makeComposition, makeKeys, makeSolid } from '@/render/frame/frame-fixture'
import { openTestRenderer } from '@/render/frame/renderer-fixture'

registerBuiltInEffects()

/** Half-covered layers that move, so that nothing hides them and no frame looks like the one before. */
async function openFrames(layers: number, effects: number, colorBlending: 'linear' | 'srgb') {
  const items = Array.from({ length: layers }, (_, at) =>
    makeSolid(`layer${at}`, `hsl(${at * 40} 80% 50%)`, {
      trackId: `V${at}`,
      transform: { width: 160, rotation: at * 7, opacity: 0.8 },
      effects: Array.from({ length: effects }, (_, index) => ({
        id: `effect${index}`,
        effect: { type: 'gpu-effect', gpuEffectType: 'gpu-saturation', params: { amount: 1.2 } },
      })),
    }),
  )
  const keyframes = items.map(({ id }, at) => {
    // Spreads the starting places: layer 1 starts at 37, layer 5 at 185 % 160 = 25. Each layer
    // then moves 160 to the left over 60 frames.
    const start = (at * 37) % 160
    return makeKeys(id, {
      x: [
        [0, start],
        [60, start - 160],
      ],
    })
  })
  const { orchestrator } = await openTestRenderer(makeComposition(items, { colorBlending, keyframes }))
  let frame = 0
  // Frames run from 0 to 59 and then start over, so the layers stay within their keyframes however
  // many runs the time allows.
  return () => orchestrator.renderFrame(frame++ % 60)
}

for (const colorBlending of ['linear', 'srgb'] as const) {
  describe(`320 × 180, colours mixed in ${colorBlending}`, async () => {
    for (const [layers, effects] of [
      [1, 0],
      [5, 0],
      [20, 0],
      [5, 1],
      [5, 4],
    ] as const) {
      const drawFrame = await openFrames(layers, effects, colorBlending)
      bench(`${layers} layers with ${effects} effects each`, drawFrame, { time: 500, warmupTime: 100 })
    }
  })
}
