/*
 * Bends a picture by moving the corners of a triangle mesh, then lays the result over a 2D canvas.
 * The GPU route copies the picture into a pooled texture, draws the mesh in one multisampled pass
 * and returns a bitmap. When that gives null, the triangles are drawn one by one on a pooled
 * canvas instead. A pass object kept for each device holds the pipelines, corner buffer,
 * multisampled texture and canvases, which later calls reuse or replace.
 */
import type { Canvas2D } from '@/base/canvas-pool'
import type { Point, Size } from '@/base/geometry'
import { awaitDrawing } from '@/gpu/device'
import { copyCanvasInTurn } from '@/gpu/source-upload'
import type { RenderContext } from '../records'
import { drawMappedTriangle } from './mesh-drawing'

/** A picture cut into triangles, and where their corners go. */
export interface WarpMesh {
  /** px of the picture. */
  rest: readonly Point[]
  /** px of the canvas. */
  posed: readonly Point[]
  /**
   * Each number points into both `rest` and `posed`, so the two lists must keep the same order.
   */
  triangles: readonly (readonly [number, number, number])[]
}

type WarpContext = Pick<RenderContext, 'canvasPool' | 'canvasSettings' | 'effectsPipeline' | 'gpu'>

const WARP_WGSL = /* wgsl */ `
struct Corner {
  @builtin(position) position: vec4f,
  @location(0) uv: vec2f,
}

@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var smoothly: sampler;

@vertex fn cornerMain(@location(0) place: vec2f, @location(1) uv: vec2f) -> Corner {
  return Corner(vec4f(place, 0, 1), uv);
}

@fragment fn pictureMain(in: Corner) -> @location(0) vec4f {
  return textureSample(picture, smoothly, in.uv);
}
`

/**
 * Two for the place in clip space, two for the place in the picture. The stride and offsets in
 * pipelineFor and the layout in writeCorners have to agree with this.
 */
const FLOATS_A_CORNER = 4
/** Pixels on the outline take part by as many steps. */
const SAMPLES = 4

/** Bends the picture onto the target, on the GPU where there is one: neighbouring triangles then meet without a seam. */
export async function drawWarpMesh(
  target: Canvas2D,
  picture: OffscreenCanvas,
  mesh: WarpMesh,
  opacity: number,
  rctx: WarpContext,
): Promise<void> {
  const { canvasPool: pool } = rctx
  const { width, height } = target.canvas
  const warped = await warpOnGpu(picture, { width, height }, mesh, rctx)
  // The pieces overlap, so they are gathered on a canvas of their own and opacity is applied once
  // to the whole. Drawn straight onto the target at 0.5, an overlap would reach 0.75 and show as a
  // line.
  const drawn = warped ? null : pool.acquire({ width, height })
  try {
    if (drawn) {
      drawn.ctx.imageSmoothingQuality = 'high'
      for (const [a, b, c] of mesh.triangles) {
        const { rest, posed } = mesh
        drawMappedTriangle(
          drawn.ctx,
          picture,
          [rest[a]!, rest[b]!, rest[c]!],
          [posed[a]!, posed[b]!, posed[c]!],
        )
      }
    }
    target.save()
    // The posed corners are already px of the canvas, so the target's own transform must not move
    // them again. Its alpha is kept and multiplied.
    target.resetTransform()
    target.globalAlpha *= opacity
    target.drawImage(warped ?? drawn!.canvas, 0, 0)
    target.restore()
    warped?.close()
  } finally {
    if (drawn) pool.release(drawn.canvas)
  }
}

/** Null without a GPU, and beyond what it can hold. */
async function warpOnGpu(
  picture: OffscreenCanvas,
  size: Size,
  mesh: WarpMesh,
  { canvasSettings, effectsPipeline, gpu }: WarpContext,
): Promise<ImageBitmap | null> {
  const device = (await effectsPipeline())?.getDevice()
  // Both the picture's texture and the canvas drawn to have to fit the device's limit, so the
  // longest side of either decides.
  const largest = Math.max(size.width, size.height, picture.width, picture.height)
  if (!device || largest > device.limits.maxTextureDimension2D) return null
  const { colorSpace, colorBlending } = canvasSettings
  const pool = gpu.ensureTexturePool()
  const format = colorBlending === 'linear' ? 'rgba16float' : 'rgba8unorm'
  const texture = pool.acquire(picture.width, picture.height, format)
  try {
    await copyCanvasInTurn(device, picture, texture, { colorSpace, premultiplied: true })
    // Nothing is awaited between rendering and taking the bitmap, so no other call can overwrite
    // the shared canvas in between. Once taken, the bitmap no longer depends on that canvas.
    const warped = warpPassOf(device).render(texture, size, mesh, colorSpace)?.transferToImageBitmap()
    if (warped) await awaitDrawing(device)
    return warped ?? null
  } finally {
    pool.release(texture)
  }
}

/**
 * GPU objects belong to the device that made them, so each device gets its own pass; the weak key
 * lets both go together.
 */
const passes = new WeakMap<GPUDevice, MeshWarpPass>()

function warpPassOf(device: GPUDevice): MeshWarpPass {
  const known = passes.get(device)
  if (known) return known
  const pass = new MeshWarpPass(device)
  passes.set(device, pass)
  return pass
}

class MeshWarpPass {
  private readonly module: GPUShaderModule
  private readonly sampler: GPUSampler
  private readonly pipelines = new Map<GPUTextureFormat, GPURenderPipeline>()
  private corners: GPUBuffer | null = null
  private soft: GPUTexture | null = null
  /** By how they hold colours: one that is configured anew for that goes on showing its old picture. */
  private readonly canvases = new Map<string, OffscreenCanvas>()

  constructor(private readonly device: GPUDevice) {
    this.module = device.createShaderModule({ label: 'mesh-warp', code: WARP_WGSL })
    this.sampler = device.createSampler({ magFilter: 'linear', minFilter: 'linear' })
  }

  /** The next call overwrites the canvas. */
  render(
    picture: GPUTexture,
    size: Size,
    mesh: WarpMesh,
    colorSpace: PredefinedColorSpace,
  ): OffscreenCanvas | null {
    const { device } = this
    const { format } = picture
    // The key joins both settings, as in "rgba16float display-p3", so a change of either gets
    // another canvas.
    const canvas = this.canvasFor(`${format} ${colorSpace}`)
    const context = canvas.getContext('webgpu')
    if (!context) return null
    // The size is set before getCurrentTexture is called, since the resolve target must measure
    // the same as the multisampled texture.
    canvas.width = size.width
    canvas.height = size.height
    context.configure({
      device,
      format,
      colorSpace,
      alphaMode: 'premultiplied',
      ...(format === 'rgba16float' && { toneMapping: { mode: 'extended' } }),
    })
    const corners = this.writeCorners(mesh, picture, size)

    const pipeline = this.pipelineFor(format)
    const encoder = device.createCommandEncoder({ label: 'mesh-warp' })
    // The samples are resolved into the canvas at the end of the pass and can then be discarded.
    // Clearing first leaves whatever the mesh doesn't cover transparent.
    const pass = encoder.beginRenderPass({
      colorAttachments: [
        {
          view: this.softTarget(size, format).createView(),
          resolveTarget: context.getCurrentTexture().createView(),
          loadOp: 'clear',
          storeOp: 'discard',
        },
      ],
    })
    pass.setPipeline(pipeline)
    // With an automatic layout a bind group fits only the pipeline it was made for, so it takes
    // its layout from this one.
    pass.setBindGroup(
      0,
      device.createBindGroup({
        layout: pipeline.getBindGroupLayout(0),
        entries: [
          { binding: 0, resource: picture.createView() },
          { binding: 1, resource: this.sampler },
        ],
      }),
    )
    pass.setVertexBuffer(0, corners)
    // There is no index buffer: writeCorners repeats shared corners, three entries for each
    // triangle.
    pass.draw(mesh.triangles.length * 3)
    pass.end()
    device.queue.submit([encoder.finish()])
    return canvas
  }

  private canvasFor(colors: string): OffscreenCanvas {
    const canvas = this.canvases.get(colors) ?? new OffscreenCanvas(1, 1)
    this.canvases.set(colors, canvas)
    return canvas
  }

  private writeCorners({ rest, posed, triangles }: WarpMesh, picture: Size, size: Size): GPUBuffer {
    const data = new Float32Array(triangles.length * 3 * FLOATS_A_CORNER)
    for (const [at, vertex] of triangles.flat().entries()) {
      const goal = posed[vertex]!
      const from = rest[vertex]!
      // Clip space runs from -1 to 1 with y upwards. On a canvas of 200 by 100, the point (50, 25)
      // becomes (-0.5, 0.5).
      const place = [(goal.x / size.width) * 2 - 1, 1 - (goal.y / size.height) * 2]
      data.set([...place, from.x / picture.width, from.y / picture.height], at * FLOATS_A_CORNER)
    }
    // The buffer only grows. A smaller mesh fills its front part, and the vertex count of the draw
    // keeps the stale rest out.
    if (!this.corners || this.corners.size < data.byteLength) {
      this.corners?.destroy()
      const usage = GPUBufferUsage.VERTEX | GPUBufferUsage.COPY_DST
      this.corners = this.device.createBuffer({ label: 'mesh-warp-corners', size: data.byteLength, usage })
    }
    this.device.queue.writeBuffer(this.corners, 0, data)
    return this.corners
  }

  /**
   * Reused only for exactly the same size and format, because it must match the canvas texture it
   * is resolved into; otherwise the old one is destroyed and replaced.
   */
  private softTarget({ width, height }: Size, format: GPUTextureFormat): GPUTexture {
    const held = this.soft
    if (held?.width === width && held.height === height && held.format === format) return held
    held?.destroy()
    this.soft = this.device.createTexture({
      label: 'mesh-warp-soft',
      format,
      size: [width, height],
      sampleCount: SAMPLES,
      usage: GPUTextureUsage.RENDER_ATTACHMENT,
    })
    return this.soft
  }

  /**
   * A pipeline is bound to the format it draws to, so one is made at the first use of each format
   * and kept.
   */
  private pipelineFor(format: GPUTextureFormat): GPURenderPipeline {
    const known = this.pipelines.get(format)
    if (known) return known
    const pipeline = this.device.createRenderPipeline({
      label: 'mesh-warp',
      layout: 'auto',
      vertex: {
        module: this.module,
        entryPoint: 'cornerMain',
        buffers: [
          {
            arrayStride: FLOATS_A_CORNER * 4,
            attributes: [
              { shaderLocation: 0, offset: 0, format: 'float32x2' },
              { shaderLocation: 1, offset: 8, format: 'float32x2' },
            ],
          },
        ],
      },
      fragment: { module: this.module, entryPoint: 'pictureMain', targets: [{ format }] },
      multisample: { count: SAMPLES },
    })
    this.pipelines.set(format, pipeline)
    return pipeline
  }
}
