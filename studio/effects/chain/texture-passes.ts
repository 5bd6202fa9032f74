/*
 * Draws one texture into another pixel for pixel, with a fragment entry point chosen by name from
 * a single WGSL source. The name also decides whether the light peak is bound, so the layout and
 * the bind group agree. `setPeak` has to run before the submission whose `compress` or `expand`
 * passes depend on it. Texture views are cached for reuse, except that of a canvas.
 */
import { encodeFullScreen, FULL_SCREEN_WGSL, type FullScreenPass, fullScreenPass } from '@/gpu/full-screen'
import { LIGHT_TRANSFER_WGSL } from '@/gpu/light-transfer'
import type { BindGroups } from './bind-groups'

/**
 * Ordinary effects expect colours from 0 to 1. Where the chain holds more than display white, `compress` bends
 * everything above the knee into that range, up to the brightest encoded value, and `expand` undoes it exactly.
 */
const TEXTURE_PASSES_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
${LIGHT_TRANSFER_WGSL}
const KNEE = 0.6;

@group(0) @binding(0) var source: texture_2d<f32>;
@group(0) @binding(1) var<uniform> peak: vec4f;

@fragment fn copy(input: VertexOutput) -> @location(0) vec4f {
  return textureLoad(source, vec2i(input.position.xy), 0);
}

@fragment fn premultiply(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(source, vec2i(input.position.xy), 0);
  return vec4f(color.rgb * color.a, color.a);
}

fn highestAboveKnee() -> f32 {
  return (hdrEncode(vec3f(peak.x), peak.x).x - KNEE) / (1.0 - KNEE);
}

@fragment fn compress(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(source, vec2i(input.position.xy), 0);
  let highest = highestAboveKnee();
  let above = clamp((color.rgb - KNEE) / (1.0 - KNEE), vec3f(0), vec3f(highest));
  let bent = above * (1.0 + above / (highest * highest)) / (1.0 + above);
  return vec4f(select(color.rgb, KNEE + bent * (1.0 - KNEE), color.rgb > vec3f(KNEE)), color.a);
}

@fragment fn expand(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(source, vec2i(input.position.xy), 0);
  let highest = highestAboveKnee();
  let bent = clamp((color.rgb - KNEE) / (1.0 - KNEE), vec3f(0), vec3f(1));
  let rest = 1.0 - bent;
  let above = 2.0 * bent / (rest + sqrt(rest * rest + 4.0 * bent / (highest * highest)));
  return vec4f(select(color.rgb, KNEE + above * (1.0 - KNEE), color.rgb > vec3f(KNEE)), color.a);
}
`

/**
 * Each name is also the name of a fragment function in the WGSL, so the two change together. With
 * a highest value of 4 above the knee, `compress` takes 1.0 to 0.8125 and 2.2 to exactly 1, and
 * `expand` takes 0.8125 back to 1.0.
 */
export type TexturePassName = 'copy' | 'premultiply' | 'compress' | 'expand'

/** Passes that rewrite a whole texture into another of the same size. */
export class TexturePasses {
  /**
   * Weak keys let a dropped texture be collected together with its view.
   */
  private readonly views = new WeakMap<GPUTexture, GPUTextureView>()
  private readonly peak: GPUBufferBinding

  constructor(
    private readonly device: GPUDevice,
    private readonly bindGroups: BindGroups,
  ) {
    const usage = GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST
    this.peak = { buffer: device.createBuffer({ label: 'effects-light-peak', size: 16, usage }) }
  }

  /** Light of the brightest pixel, for `compress` and `expand`; 1 is display white. */
  setPeak(peak: number): void {
    // The queue writes this before any later submission, not at a point within an encoder. Passes
    // that need different peaks therefore can't share one submission. The shader reads only the
    // first float; the rest fill the vec4f.
    this.device.queue.writeBuffer(this.peak.buffer, 0, new Float32Array([peak, 0, 0, 0]))
  }

  encode(encoder: GPUCommandEncoder, name: TexturePassName, source: GPUTexture, target: GPUTexture): void {
    const { pipeline, layout } = this.pass(name, target.format)
    const bindings: GPUBindGroupEntry[] = [{ binding: 0, resource: this.viewOf(source) }]
    if (readsPeak(name)) bindings.push({ binding: 1, resource: this.peak })
    encodeFullScreen(encoder, this.viewOf(target), pipeline, this.bindGroups.of(layout, bindings))
  }

  /** Draws the picture onto a canvas, which takes premultiplied colour. */
  encodeToCanvas(encoder: GPUCommandEncoder, source: GPUTexture, context: GPUCanvasContext): void {
    // The canvas hands out a new texture for each frame, so its view is made directly and not
    // kept. The shader loads by pixel position without scaling, so canvas and source need the same
    // size.
    const target = context.getCurrentTexture()
    const { pipeline, layout } = this.pass('premultiply', target.format)
    const bindGroup = this.bindGroups.of(layout, [{ binding: 0, resource: this.viewOf(source) }])
    encodeFullScreen(encoder, target.createView(), pipeline, bindGroup)
  }

  destroy(): void {
    this.peak.buffer.destroy()
  }

  /**
   * A pipeline is tied to the format it draws into, so the format is part of the request.
   */
  private pass(name: TexturePassName, format: GPUTextureFormat): FullScreenPass {
    return fullScreenPass(this.device, {
      label: `texture-${name}`,
      code: TEXTURE_PASSES_WGSL,
      entryPoint: name,
      bindings: readsPeak(name) ? ['texture', 'uniform'] : ['texture'],
      format,
    })
  }

  viewOf(texture: GPUTexture): GPUTextureView {
    let view = this.views.get(texture)
    if (!view) {
      view = texture.createView()
      this.views.set(texture, view)
    }
    return view
  }
}

function readsPeak(name: TexturePassName): boolean {
  return name === 'compress' || name === 'expand'
}
