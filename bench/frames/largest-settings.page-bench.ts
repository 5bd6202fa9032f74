import { describe } from 'vitest'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { EffectValues, GpuEffectDefinition } from '@/document/records'
import { effectEntry, registerBuiltInEffects } from '@/effects/catalogue'
import { EffectsPipeline } from '@/effects/pipeline'
import { faults, runOnce } from '../run-once'

/** Aims: no effect holds the page for longer, and none leaves anything behind on the GPU as it plays. */
const LONGEST_HOLD_MS = 50
const PLAYED_FRAMES = 10_000
const ROUND_FRAMES = 100
const FPS = 30

registerBuiltInEffects()
const memory = watchGpuMemory()
const pipeline = (await EffectsPipeline.create())!
const effects = [...gpuEffectRegistry.values()].filter(({ custom }) => !custom)

describe('effects', () => {
  runOnce('with their largest settings', async () => {
    const picture = paint(160, 90)
    for (const definition of effects) {
      const entry = effectEntry(definition.id, largestValues(definition))
      await pipeline.prepare([entry])
      const holds: number[] = []
      for (let run = 0; run < 3; run++) {
        const startedAt = performance.now()
        pipeline.applyEffectsToCanvas(picture, [{ ...entry, timeSeconds: run / FPS }])
        holds.push(performance.now() - startedAt)
        await pipeline.waitForSubmittedWork()
      }
      // Other programs may hold a run up.
      const hold = Math.min(...holds)
      if (hold > LONGEST_HOLD_MS) faults.push(`${definition.id} holds the page for ${Math.round(hold)} ms`)
    }
  })

  runOnce(`over ${PLAYED_FRAMES} frames`, async () => {
    const picture = paint(32, 18)
    for (const definition of effects.filter(changesWithTime)) {
      const play = async (from: number, to: number) => {
        for (let frame = from; frame < to; frame++) {
          const entry = effectEntry(definition.id, valuesAt(definition, frame))
          pipeline.applyEffectsToCanvas(picture, [{ ...entry, timeSeconds: frame / FPS }])
          if (frame % 100 === 0) await pipeline.waitForSubmittedWork()
        }
      }
      // Caches fill first.
      await play(0, PLAYED_FRAMES / 10)
      const before = memory.bytes
      await play(PLAYED_FRAMES / 10, PLAYED_FRAMES)
      if (memory.bytes > before) faults.push(`${definition.id} leaves ${memory.bytes - before} bytes behind`)
    }
  })
})

function largestValues({ params }: GpuEffectDefinition): EffectValues {
  return Object.fromEntries(Object.entries(params).map(([key, spec]) => [key, spec.max ?? spec.default]))
}

/** By itself, by what it hears, or by the way that it follows. */
function changesWithTime(definition: GpuEffectDefinition): boolean {
  const [first, later] = [0, 1.37].map((seconds) => String(definition.packUniforms({}, 32, 18, seconds, 0)))
  return first !== later || definition.dataTexture !== undefined
}

/** Every number moves, and comes back after more frames than any cache holds. */
function valuesAt({ params }: GpuEffectDefinition, frame: number): EffectValues {
  const share = (frame % ROUND_FRAMES) / ROUND_FRAMES
  return Object.fromEntries(
    Object.entries(params).map(([key, { min, max, default: value, quality }]) => {
      const moves = min !== undefined && max !== undefined && !quality
      return [key, moves ? min + (max - min) * share : value]
    }),
  )
}

function paint(width: number, height: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  const colors = context.createLinearGradient(0, 0, width, height)
  for (const [at, color] of ['#204878', '#e0b020', '#ffffff'].entries()) colors.addColorStop(at / 2, color)
  context.fillStyle = colors
  context.fillRect(0, 0, width, height)
  return canvas
}

/** Bytes of the textures and buffers that this page made and did not destroy; four for each pixel. */
function watchGpuMemory(): { readonly bytes: number } {
  const memory = { bytes: 0 }
  const { createTexture, createBuffer } = GPUDevice.prototype
  GPUDevice.prototype.createTexture = function (descriptor) {
    const texture = createTexture.call(this, descriptor)
    memory.bytes += bytesOf(texture)
    return texture
  }
  GPUDevice.prototype.createBuffer = function (descriptor) {
    const buffer = createBuffer.call(this, descriptor)
    memory.bytes += buffer.size
    return buffer
  }
  const { destroy: destroyTexture } = GPUTexture.prototype
  GPUTexture.prototype.destroy = function () {
    memory.bytes -= bytesOf(this)
    destroyTexture.call(this)
  }
  const { destroy: destroyBuffer } = GPUBuffer.prototype
  GPUBuffer.prototype.destroy = function () {
    memory.bytes -= this.size
    destroyBuffer.call(this)
  }
  return memory
}

function bytesOf({ width, height, depthOrArrayLayers }: GPUTexture): number {
  return width * height * depthOrArrayLayers * 4
}
