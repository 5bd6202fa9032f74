import type { CompiledShader } from '../records'
import { CustomShaderError } from './custom-shader-error'
import type {
  RenderMode,
  ShaderEngine,
  ShaderFrame,
  ShaderProgram,
  ShaderProgramGraph,
  ShaderTile,
  ShaderValues,
  ShaderVerdict,
} from './records'
import { encodeShaderPass, shaderPassBindGroup, tileDispatch } from './shader-program'

/** One use of a shader in a frame. */
export interface ShaderDraw {
  device: GPUDevice
  engine: ShaderEngine
  program: ShaderProgram
  shader: CompiledShader
  /** The effect or transition that draws. */
  use: string
  values: ShaderValues
  width: number
  height: number
}

/** Null when the shader may not draw now; an export throws instead of leaving it out. */
export function requireDrawableShader(
  engine: ShaderEngine,
  shader: CompiledShader,
  width: number,
  height: number,
  mode: RenderMode,
): ShaderProgram | null {
  const program = engine.drawable(shader, width, height, mode)
  if (program || mode === 'preview') return program
  if (engine.lost) {
    throw new CustomShaderError(
      'device_lost',
      'The graphics device was lost during the export; nothing was written.',
    )
  }
  const { custom } = shader
  const report = engine.report(custom)
  throw new CustomShaderError(
    report?.code ?? 'shader_not_ready',
    report?.message ?? `${custom.name} was not compiled before the export started.`,
    custom,
  )
}

/** A program without passes. Every tile is a submission of its own, so that each can be timed. */
export function drawShaderTiles(
  draw: ShaderDraw,
  pipeline: GPURenderPipeline,
  bindGroup: GPUBindGroup,
  output: GPUTextureView,
): boolean {
  const { device } = draw
  return drawTimed(draw, (tiles, submit) => {
    tiles.forEach((tile, index) => {
      const encoder = device.createCommandEncoder({ label: draw.shader.id })
      const loadOp = index === 0 ? 'clear' : 'load'
      const pass = encoder.beginRenderPass({
        colorAttachments: [{ view: output, loadOp, storeOp: 'store' }],
      })
      pass.setPipeline(pipeline)
      pass.setBindGroup(0, bindGroup)
      pass.setScissorRect(tile.x, tile.y, tile.width, tile.height)
      pass.draw(3)
      pass.end()
      submit(encoder, tile.width * tile.height)
    })
  })
}

/** A program with passes: each pass over all tiles before the next begins. */
export function runShaderProgram(draw: ShaderDraw, graph: ShaderProgramGraph, frame: ShaderFrame): boolean {
  const { device, engine, shader, width, height } = draw
  return drawTimed(draw, (tiles, submit) => {
    const textures = engine.graphTargets.acquire(device, graph, shader.custom.shaderId, width, height)
    graph.steps.forEach((step, order) => {
      const bindGroup = shaderPassBindGroup(device, graph, step, frame, textures, graph.dispatch)
      tiles.forEach((tile, index) => {
        const { origin, count } = tileDispatch(step.plan, tile)
        if (step.compute) device.queue.writeBuffer(graph.dispatch, 0, new Uint32Array([...origin, 0, 0]))
        const encoder = device.createCommandEncoder({ label: `${shader.id}-${step.plan.entry}` })
        encodeShaderPass(encoder, step, bindGroup, frame, textures, tile, index === 0, count)
        submit(encoder, order === 0 ? tile.width * tile.height : 0)
      })
    })
  })
}

/** False when no tiling keeps the shader within its time; nothing is drawn then. */
function drawTimed(
  { device, engine, program, shader, use, values, width, height }: ShaderDraw,
  encodeTiles: (
    tiles: readonly ShaderTile[],
    submit: (encoder: GPUCommandEncoder, pixels: number) => void,
  ) => void,
): boolean {
  engine.barrier()
  const tiles = engine.frameRects(program, shader, use, width, height, values)
  if (!tiles) return false
  const verdicts: Promise<ShaderVerdict>[] = []
  const pixelCounts: number[] = []
  encodeTiles(tiles, (encoder, pixels) => {
    device.queue.submit([encoder.finish()])
    verdicts.push(engine.observe(program, shader, pixels, use, values))
    pixelCounts.push(pixels)
  })
  engine.frameDrawn(program, use, verdicts, pixelCounts)
  return true
}
