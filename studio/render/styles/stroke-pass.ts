/*
 * Makes the coverage of a stroke on the GPU by spreading distances to the layer's outline. render
 * uploads the layer, marks the pixels next to the edge, spreads the nearest edge point over the
 * picture in shrinking steps, and turns the distance into white coverage on a canvas. The steps
 * pass their results on through two textures that swap roles after each one. Pipelines, textures,
 * the uniform buffer and the canvas are kept between calls, so calls must follow one another and
 * not overlap.
 */
import { createFrameTexture } from '@/gpu/frame-textures'
import {
  bindPass,
  createFullScreenPass,
  createUniformBuffer,
  encodeFullScreen,
  FULL_SCREEN_WGSL,
  type FullScreenPass,
  fullScreenDraw,
} from '@/gpu/full-screen'
import { copySourceToTexture } from '@/gpu/source-upload'

/**
 * Each texel of `edges` holds a vector to an edge point, or NO_EDGE. coverMain ramps over one
 * pixel around the width: for an outside stroke of 10, a distance of 9.5 gives 1, 10 gives 0.5 and
 * 10.5 gives 0. With side −1 everything outside the layer is covered too, so the result needs
 * clipping to the layer. In a faint edge, alpha 0.25 beside 0.5 is a share of 0.5, so full cover
 * becomes 0.5 / 0.75; taking out the layer's 0.25 later leaves 0.5.
 */
const STROKE_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
struct Stroke {
  step: i32,
  width: f32,
  // 1 covers all that lies within the width of the edge from outside, −1 from inside.
  side: f32,
}

@group(0) @binding(0) var layer: texture_2d<f32>;
@group(0) @binding(1) var edges: texture_2d<f32>;
@group(0) @binding(2) var<uniform> stroke: Stroke;

// Half floats hold nearly as much.
const NO_EDGE = vec2f(3e4);

fn alphaAt(pixel: vec2i) -> f32 {
  let size = vec2i(textureDimensions(layer));
  if (any(pixel < vec2i(0)) || any(pixel >= size)) { return 0.0; }
  return textureLoad(layer, pixel, 0).a;
}

/** Faint layers have an edge as well: it runs where they reach half of what lies around. */
fn shareAt(pixel: vec2i) -> f32 {
  var strongest = 0.0;
  for (var y = -1; y <= 1; y++) {
    for (var x = -1; x <= 1; x++) { strongest = max(strongest, alphaAt(pixel + vec2i(x, y))); }
  }
  return select(alphaAt(pixel) / max(strongest, 1e-4), 0.0, strongest == 0.0);
}

/** The way from the pixel to the point of the edge that it holds. */
@fragment fn edgeMain(in: VertexOutput) -> @location(0) vec2f {
  let pixel = vec2i(in.position.xy);
  let share = shareAt(pixel);
  if (share == 0.0) { return NO_EDGE; }
  let fall = vec2f(
    alphaAt(pixel - vec2i(1, 0)) - alphaAt(pixel + vec2i(1, 0)),
    alphaAt(pixel - vec2i(0, 1)) - alphaAt(pixel + vec2i(0, 1)),
  ) * share / max(alphaAt(pixel), 1e-4);
  let slope = length(fall);
  let offset = (share - 0.5) / select(slope * 0.5, 1.0, slope > 0.8);
  if (slope < 1e-3 || abs(offset) > 0.75) { return NO_EDGE; }
  return fall / slope * offset;
}

/** Looks further in smaller and smaller steps, until each pixel knows the point nearest to it. */
@fragment fn spreadMain(in: VertexOutput) -> @location(0) vec2f {
  let pixel = vec2i(in.position.xy);
  let size = vec2i(textureDimensions(edges));
  var nearest = NO_EDGE;
  for (var y = -1; y <= 1; y++) {
    for (var x = -1; x <= 1; x++) {
      let other = clamp(pixel + vec2i(x, y) * stroke.step, vec2i(0), size - 1);
      let way = textureLoad(edges, other, 0).xy + vec2f(other - pixel);
      if (length(way) < length(nearest)) { nearest = way; }
    }
  }
  return nearest;
}

@fragment fn coverMain(in: VertexOutput) -> @location(0) vec4f {
  let pixel = vec2i(in.position.xy);
  let far = length(textureLoad(edges, pixel, 0).xy);
  let share = shareAt(pixel);
  let outside = select(far, -far, share > 0.5);
  let covered = clamp(stroke.width - stroke.side * outside + 0.5, 0.0, 1.0);
  if (stroke.side < 0.0) { return vec4f(covered); }
  // The layer's alpha is taken out of it later, which would leave it standing behind a faint layer.
  let alpha = alphaAt(pixel);
  return vec4f(select(covered * (1.0 - share) / (1.0 - alpha), 0.0, alpha >= 1.0));
}
`

type Step = 'edgeMain' | 'spreadMain' | 'coverMain'

/** Widens or narrows the outline of a layer on the GPU. */
export class StrokePass {
  private readonly passes = new Map<Step, FullScreenPass>()
  private readonly module: GPUShaderModule
  private readonly uniforms: GPUBuffer
  /**
   * Every render draws on this one canvas, so a result lasts only until the next call.
   */
  private readonly canvas = new OffscreenCanvas(1, 1)
  /**
   * Sized to the last layer rendered; null until the first render.
   */
  private textures: { layer: GPUTexture; edges: [GPUTexture, GPUTexture] } | null = null

  constructor(private readonly device: GPUDevice) {
    this.module = device.createShaderModule({ label: 'layer-stroke', code: STROKE_WGSL })
    this.uniforms = createUniformBuffer(device, 'layer-stroke-uniforms', 16)
  }

  /** White within `width` px of the edge, on all of one side; draw it at once. Null beyond what the GPU can hold. */
  render(layer: OffscreenCanvas, width: number, side: 'outside' | 'inside'): OffscreenCanvas | null {
    const { device, canvas } = this
    // Checked before anything is resized or allocated, since a texture beyond the device's limit
    // cannot be created.
    const fits = Math.max(layer.width, layer.height) <= device.limits.maxTextureDimension2D
    const context = fits ? canvas.getContext('webgpu') : null
    if (!context) return null
    canvas.width = layer.width
    canvas.height = layer.height
    // The cover step writes its value into all four channels, which is white with premultiplied
    // alpha; the format must match that of its pipeline in passFor.
    context.configure({ device, format: 'rgba8unorm', alphaMode: 'premultiplied' })
    const { layer: picture, edges } = this.texturesFor(layer)
    copySourceToTexture(device, layer, picture)
    let [known, next] = edges
    // edgeMain reads only the layer, but all steps share one set of bindings. `next` fills the
    // place of the edges because a texture cannot be read and rendered to in the same pass.
    this.draw('edgeMain', picture, next, known, 0, width, side)
    // Starts at the power of two that reaches at least 2 px past the width and halves down to 1. A
    // width of 10 gives 12, so the steps are 16, 8, 4, 2 and 1.
    for (let step = 2 ** Math.ceil(Math.log2(width + 2)); step >= 1; step /= 2) {
      this.draw('spreadMain', picture, known, next, step, width, side)
      ;[known, next] = [next, known]
    }
    this.draw('coverMain', picture, known, context, 0, width, side)
    return canvas
  }

  private draw(
    entryPoint: Step,
    layer: GPUTexture,
    edges: GPUTexture,
    target: GPUTexture | GPUCanvasContext,
    step: number,
    width: number,
    side: 'outside' | 'inside',
  ): void {
    // The offsets and the little-endian order follow the shader's Stroke struct: step at 0, width
    // at 4, side at 8. The last four bytes stay 0.
    const settings = new DataView(new ArrayBuffer(16))
    settings.setInt32(0, step, true)
    settings.setFloat32(4, width, true)
    settings.setFloat32(8, side === 'outside' ? 1 : -1, true)
    // All steps share this buffer, so each one writes its settings and submits its own commands
    // before the next. Recorded into one submission, they would all see the settings written last.
    this.device.queue.writeBuffer(this.uniforms, 0, settings)
    const pass = this.passFor(entryPoint)
    const resources = [layer.createView(), edges.createView(), { buffer: this.uniforms }]
    const group = bindPass(this.device, pass, resources)
    // Only a canvas context has getCurrentTexture, which tells the final step from those that
    // render into a texture.
    if ('getCurrentTexture' in target) {
      fullScreenDraw(this.device, target, pass.pipeline, group)
      return
    }
    const encoder = this.device.createCommandEncoder({ label: 'layer-stroke' })
    encodeFullScreen(encoder, target.createView(), pass.pipeline, group)
    this.device.queue.submit([encoder.finish()])
  }

  private texturesFor({ width, height }: OffscreenCanvas) {
    const held = this.textures
    if (held?.layer.width === width && held.layer.height === height) return held
    // Textures of another size are destroyed here at once, rather than holding GPU memory until
    // they are garbage collected.
    for (const texture of held ? [held.layer, ...held.edges] : []) texture.destroy()
    const make = (label: string, format: GPUTextureFormat) =>
      createFrameTexture(this.device, `layer-stroke-${label}`, { width, height }, format)
    this.textures = {
      layer: make('layer', 'rgba8unorm'),
      edges: [make('edges', 'rg16float'), make('edges', 'rg16float')],
    }
    return this.textures
  }

  private passFor(entryPoint: Step): FullScreenPass {
    const known = this.passes.get(entryPoint)
    if (known) return known
    // The vectors have two parts, can be negative and run to many pixels, which takes floats;
    // coverage lies between 0 and 1 and fits 8 bits.
    const format = entryPoint === 'coverMain' ? 'rgba8unorm' : 'rg16float'
    const pass = createFullScreenPass(this.device, {
      ...{ label: `layer-stroke-${entryPoint}`, module: this.module, entryPoint, format },
      bindings: ['texture', 'texture', 'uniform'],
    })
    this.passes.set(entryPoint, pass)
    return pass
  }
}
