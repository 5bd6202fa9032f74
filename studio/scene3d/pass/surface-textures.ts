/*
 * Uploads canvases to the graphics card as premultiplied linear light and fills their smaller
 * levels. One pass decodes the picture into level 0, then a second pass runs once per further
 * level and averages the level before it. Results are held by canvas and handed to the engine as
 * external textures, which this code has to destroy itself. A caller asks for textures during a
 * frame and then releases those it didn't use.
 */
import { ExternalTexture, LinearFilter, LinearMipmapLinearFilter, type Texture } from 'three/webgpu'
import { retainedSources } from '@/gpu/compositing/retained-sources'
import { createFrameTexture } from '@/gpu/frame-textures'
import {
  bindPass,
  createUniformBuffer,
  encodeFullScreen,
  FULL_SCREEN_WGSL,
  type FullScreenPass,
  fullScreenPass,
} from '@/gpu/full-screen'
import { LIGHT_TRANSFER_WGSL, maxLightOf } from '@/gpu/light-transfer'
import { copySourceToTexture, mediaSourceSize } from '@/gpu/source-upload'

const FORMAT = 'rgba16float'

/** Premultiplied, so that edges and smaller levels mix without dark seams. */
const SURFACE_WGSL = /* wgsl */ `
${FULL_SCREEN_WGSL}
${LIGHT_TRANSFER_WGSL}
@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var<uniform> maxLight: vec4f;

@fragment fn lightFragment(input: VertexOutput) -> @location(0) vec4f {
  let color = textureLoad(picture, vec2u(input.position.xy), 0);
  return vec4f(hdrDecode(color.rgb, maxLight.x) * color.a, color.a);
}

@fragment fn halveFragment(input: VertexOutput) -> @location(0) vec4f {
  let last = textureDimensions(picture) - 1;
  let corner = vec2u(input.position.xy) * 2;
  var sum = vec4f(0);
  for (var y = 0u; y < 2; y++) {
    for (var x = 0u; x < 2; x++) {
      sum += textureLoad(picture, min(corner + vec2u(x, y), last), 0);
    }
  }
  return sum / 4;
}
`

/**
 * The raw texture and the engine's wrapper belong together and are dropped together. Colour space
 * and peak are kept because the pixels were decoded with them.
 */
interface Surface {
  light: GPUTexture
  /** As the engine knows it. */
  texture: Texture
  colorSpace: PredefinedColorSpace
  peak: number
}

/** The pictures of flat layers as linear light with smaller levels, ready for the engine. */
export class SurfaceTextures {
  private readonly toLight: FullScreenPass
  private readonly halve: FullScreenPass
  private readonly maxLight: GPUBuffer
  private readonly surfaces = new Map<OffscreenCanvas, Surface>()

  constructor(private readonly device: GPUDevice) {
    // The shader declares a vec4f, hence 16 bytes, though only its first component is written and
    // read.
    this.maxLight = createUniformBuffer(device, 'scene3d-surface-light', 16)
    this.toLight = fullScreenPass(device, {
      label: 'scene3d-surface',
      code: SURFACE_WGSL,
      entryPoint: 'lightFragment',
      format: FORMAT,
      bindings: ['texture', 'uniform'],
    })
    // Each texel is the mean of four from the level above. Once a side has shrunk to one texel,
    // the shader clamps its reads there, so that texel counts twice instead of a read beyond the
    // edge.
    this.halve = fullScreenPass(device, {
      label: 'scene3d-surface-halve',
      code: SURFACE_WGSL,
      entryPoint: 'halveFragment',
      format: FORMAT,
      bindings: ['texture'],
    })
  }

  /** The same texture for a picture until it is released. */
  of(source: OffscreenCanvas, colorSpace: PredefinedColorSpace, peak = 1): Texture {
    const held = this.surfaces.get(source)
    // Compares the canvas object, colour space and peak, not the pixels: a canvas that is drawn to
    // again keeps its earlier texture until it is released.
    if (held?.colorSpace === colorSpace && held.peak === peak) return held.texture
    // Another colour space or peak needs a new upload, and the old texture has to go first, since
    // the map holds one entry per canvas.
    if (held) this.drop(source, held)
    const light = this.upload(source, colorSpace, peak)
    const texture = new ExternalTexture(light)
    texture.minFilter = LinearMipmapLinearFilter
    texture.magFilter = LinearFilter
    texture.anisotropy = 4
    texture.needsUpdate = true
    this.surfaces.set(source, { light, texture, colorSpace, peak })
    return texture
  }

  /** Pictures that stay the same over frames are kept. */
  releaseExcept(used: ReadonlySet<OffscreenCanvas>): void {
    for (const [source, surface] of this.surfaces) {
      // Dropped only if neither the retained sources nor this frame's set hold it. Deleting
      // entries while walking a map is allowed.
      if (!retainedSources.has(source) && !used.has(source)) this.drop(source, surface)
    }
  }

  private drop(source: OffscreenCanvas, { light, texture }: Surface): void {
    // Disposing the wrapper makes the engine let go of it; the texture itself was created here, so
    // it is destroyed here.
    texture.dispose()
    light.destroy()
    this.surfaces.delete(source)
  }

  private upload(source: OffscreenCanvas, colorSpace: PredefinedColorSpace, peak: number): GPUTexture {
    const { device } = this
    const { width, height } = source
    const picture = uploadSourceTexture(device, source, colorSpace)
    // Enough levels to get down to a single texel: a longer side of 640 gives floor(9.32) + 1 =
    // 10.
    const levels = Math.floor(Math.log2(Math.max(width, height))) + 1
    const light = device.createTexture({
      label: 'scene3d-surface',
      size: [width, height],
      format: FORMAT,
      mipLevelCount: levels,
      usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.RENDER_ATTACHMENT,
    })
    try {
      // Queued before the commands below are submitted, so the pass sees this value although all
      // uploads share one buffer.
      device.queue.writeBuffer(this.maxLight, 0, new Float32Array([maxLightOf(peak)]))
      const encoder = device.createCommandEncoder({ label: 'scene3d-surface' })
      // Views of a single level let one level be read while the next is written; a view of all
      // levels would conflict with the target.
      const level = (baseMipLevel: number) => light.createView({ baseMipLevel, mipLevelCount: 1 })
      const resources = [picture.createView(), { buffer: this.maxLight }]
      encodeFullScreen(encoder, level(0), this.toLight.pipeline, bindPass(device, this.toLight, resources))
      // Goes upwards, because every level is made from the one just finished.
      for (let next = 1; next < levels; next++) {
        const bindings = bindPass(device, this.halve, [level(next - 1)])
        encodeFullScreen(encoder, level(next), this.halve.pipeline, bindings)
      }
      device.queue.submit([encoder.finish()])
      return light
    } catch (error) {
      // The texture isn't in the map yet, so nobody else could free it after a failure.
      light.destroy()
      throw error
    } finally {
      // Needed only as input of the first pass. WebGPU lets submitted work finish before a
      // destroyed texture's memory goes.
      picture.destroy()
    }
  }
}

function uploadSourceTexture(
  device: GPUDevice,
  source: CanvasImageSource,
  colorSpace: PredefinedColorSpace,
): GPUTexture {
  const texture = createFrameTexture(device, 'source-picture', mediaSourceSize(source), 'rgba16float')
  try {
    copySourceToTexture(device, source, texture, { colorSpace })
  } catch (error) {
    // The caller gets no texture when copying fails, so it is freed here.
    texture.destroy()
    throw error
  }
  return texture
}
