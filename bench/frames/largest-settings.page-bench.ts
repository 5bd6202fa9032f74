/*
 * Puts the built-in GPU effects, the item masks and the two readers of shader code through their
 * largest inputs, and pushes a line to the shared `faults` for whatever holds the page beyond
 * LONGEST_HOLD_MS or leaves GPU bytes behind. Each hold is the shortest of three runs. `memory`
 * counts bytes through patched GPU prototypes, so it has to be in place before the pipeline makes
 * its first texture or buffer. The pipeline is opened once at load and serves both effect runs.
 */
import { describe } from 'vitest'
import { IDENTITY } from '@/animation/values/box-matrix'
import { CanvasPool } from '@/base/canvas-pool'
import { gpuEffectRegistry } from '@/document/core/effect-registry'
import type { EffectValues, GpuEffectDefinition, Mask, PathVertex } from '@/document/records'
import { normalizeCustomShader } from '@/document/values/custom-shader'
import { effectEntry, registerBuiltInEffects } from '@/effects/catalogue'
import { EffectsPipeline } from '@/effects/pipeline'
import { compileShaderEffect } from '@/gpu/shaders/custom-shaders'
import { checkShaderFunction } from '@/gpu/shaders/shader-guard'
import { drawItemMasks, layerMaskPlan } from '@/render/layers/item-masks'
import type { RenderContext } from '@/render/records'
import { faults, runOnce } from '../run-once'

/** Aims: nothing holds the page for longer, and no effect leaves anything behind on the GPU as it plays. */
const LONGEST_HOLD_MS = 50
/** More than any cache holds; what grows with time grows within them. */
const PLAYED_FRAMES = 1_000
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
        // Just the call itself is timed. `prepare` has ended before it, and the wait for the GPU
        // comes after the time is noted, so that no run starts with the work of the one before.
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
          // Without a wait now and then, frames could be submitted faster than the GPU finishes
          // them.
          if (frame % 100 === 0) await pipeline.waitForSubmittedWork()
        }
      }
      // Caches fill first.
      await play(0, 2 * ROUND_FRAMES)
      // Taken after frame 199, where a round of values ends; frames 200 to 1,199 may then add
      // nothing.
      const before = memory.bytes
      await play(2 * ROUND_FRAMES, 2 * ROUND_FRAMES + PLAYED_FRAMES)
      // One texture of 32 × 18 left behind in each frame would show as 1,000 × 2,304 = 2,304,000
      // bytes.
      if (memory.bytes > before) faults.push(`${definition.id} leaves ${memory.bytes - before} bytes behind`)
    }
  })
})

describe('masks', () => {
  runOnce('with as many points as they may have, each as soft as it may be', async () => {
    const size = { width: 1920, height: 1080 }
    const canvasPool = new CanvasPool(size.width, size.height)
    const geometry = { ...size, matrix: IDENTITY, pixelScale: 1 }
    for (const hasOwnFeathers of [false, true]) {
      // 16 masks of 256 points make 4,096 points. The plan is built ahead of the runs, so its
      // making is not in the holds.
      const plan = layerMaskPlan(Array.from({ length: 16 }, () => roundMask(hasOwnFeathers)))!
      const holds: number[] = []
      for (let run = 0; run < 3; run++) {
        const { canvas, ctx } = canvasPool.acquire(size)
        // The drawing is asynchronous, so its whole duration would also count the turns that it
        // leaves to the page; the longest single task is what blocks.
        holds.push(
          await longestTask(() => drawItemMasks(ctx, plan, geometry, { canvasPool } as RenderContext)),
        )
        canvasPool.release(canvas)
      }
      const hold = Math.min(...holds)
      const name = hasOwnFeathers ? 'masks with feathers of their points' : 'masks'
      if (hold > LONGEST_HOLD_MS) faults.push(`${name} hold the page for ${Math.round(hold)} ms`)
    }
  })
})

describe('shaders', () => {
  runOnce('as long as they may be', async () => {
    const line = 'let a = vec2f(1.0, sin(fx.time * 2.0)) * vec2f(3.0);\n'
    // `repeat` cuts the count to a whole number: the line has 53 characters, so 2,500 gives 47
    // lines and 64,000 gives 1,207.
    const body = (length: number) => `{\n${line.repeat(length / line.length)}return vec4f(1.0);\n}\n`
    const module = { id: 'long', kind: 'effect', form: 'module' }
    const functions = Array.from({ length: 100 }, (_, at) => `fn part${at}() -> vec4f ${body(2_500)}`).join(
      '',
    )
    // Each check adds the given blanks to its source, which makes it a new text without changing
    // what it means.
    const checks: Record<string, (end: string) => unknown> = {
      'a function': (end) =>
        checkShaderFunction(`fn shade() -> vec4f ${body(64_000)}${end}`, { kind: 'generator' }),
      'a module': (end) =>
        compileShaderEffect(normalizeCustomShader({ ...module, source: functions + end })!),
    }
    for (const [name, check] of Object.entries(checks)) {
      // Known code is not read again.
      const holds = ['', ' ', '  '].map((end) => {
        const startedAt = performance.now()
        check(end)
        return performance.now() - startedAt
      })
      const hold = Math.min(...holds)
      if (hold > LONGEST_HOLD_MS) faults.push(`Reading ${name} holds the page for ${Math.round(hold)} ms`)
    }
  })
})

/** ms without a turn for the page's own work; 0 for less than 50, which browsers don't tell. */
async function longestTask(work: () => Promise<void>): Promise<number> {
  let longest = 0
  const observer = new PerformanceObserver((tasks) => {
    for (const { duration } of tasks.getEntries()) longest = Math.max(longest, duration)
  })
  observer.observe({ type: 'longtask' })
  await work()
  // Long tasks are reported in a later turn, and `disconnect` drops what has not been delivered,
  // so the observer needs time for the last one.
  await new Promise((resolve) => setTimeout(resolve, 100))
  observer.disconnect()
  return longest
}

/** 256 points in a circle. */
function roundMask(hasOwnFeathers: boolean): Mask {
  const path = Array.from({ length: 256 }, (_, at): PathVertex => {
    // 128 steps are half a turn, so 256 close the circle without a double point: number 64 stands
    // at a quarter turn, at (0.5, 0.8).
    const turn = (at / 128) * Math.PI
    const position: [number, number] = [0.5 + 0.3 * Math.cos(turn), 0.5 + 0.3 * Math.sin(turn)]
    const vertex: PathVertex = { position, inHandle: [0, 0], outHandle: [0, 0] }
    return hasOwnFeathers ? { ...vertex, feather: 500 * (at % 2) } : vertex
  })
  return { id: 'mask', path, mode: 'add', feather: 500, expansion: 500 }
}

/**
 * `??` keeps a maximum of 0; params without a maximum stay at their default.
 */
function largestValues({ params }: GpuEffectDefinition): EffectValues {
  return Object.fromEntries(Object.entries(params).map(([key, spec]) => [key, spec.max ?? spec.default]))
}

/** By itself, by what it hears, or by the way that it follows. */
function changesWithTime(definition: GpuEffectDefinition): boolean {
  // An effect that repeats each second would look still at 0 and 1 s, but not at 1.37 s. As text,
  // two packings with the same numbers are equal even if they are two arrays.
  const [first, later] = [0, 1.37].map((seconds) => String(definition.packUniforms({}, 32, 18, seconds, 0)))
  return first !== later || definition.dataTexture !== undefined
}

/** Every number moves, and comes back after more frames than any cache holds. */
function valuesAt({ params }: GpuEffectDefinition, frame: number): EffectValues {
  // Goes from 0 to 0.99: frame 250 gives 0.5, which puts a param that ranges from 0 to 4 at 2.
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
    // Read from the finished texture, since a descriptor may give its size as a list or a record
    // and leave parts out.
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
  // The same sum is added at creation and taken off at destruction, so a texture cancels out even
  // where its format doesn't have four bytes; mip levels and samples are not counted.
  return width * height * depthOrArrayLayers * 4
}
