/*
 * Blurs a picture by its depth in three full-screen passes that share one bind layout. The first
 * two fill small textures with one texel for each tile of the picture, and the third reads the
 * second of these while it gathers the light. The textures are kept between calls and made anew
 * when the size changes.
 */
import type { Size } from '@/base/geometry'
import { createFrameTexture } from '../frame-textures'
import { bindPass, encodeFullScreen, type FullScreenPass, fullScreenPass } from '../full-screen'
import { DEPTH_EFFECT_WGSL, DEPTH_TILE_PX } from './frame-shaders'

interface Targets extends Size {
  radii: GPUTexture
  reach: GPUTexture
  light: GPUTexture
}

/** Spreads each place of a picture as far as its depth asks; taps go no farther than some blur around them reaches. */
export class DepthBlur {
  private readonly tileRadius: FullScreenPass
  private readonly tileReach: FullScreenPass
  private readonly gatherBlur: FullScreenPass
  /**
   * Null before the first `gather` and after `destroy`.
   */
  private targets: Targets | null = null

  constructor(private readonly device: GPUDevice) {
    const pass = (entryPoint: string, format: GPUTextureFormat) =>
      fullScreenPass(device, {
        label: `depth-blur-${entryPoint}`,
        code: DEPTH_EFFECT_WGSL,
        entryPoint,
        format,
        bindings: ['texture', 'texture', 'uniform', 'texture'],
      })
    this.tileRadius = pass('tileRadius', 'r16float')
    this.tileReach = pass('tileReach', 'r16float')
    this.gatherBlur = pass('gatherBlur', 'rgba16float')
  }

  /** Premultiplied light, which still has some grain; the next call overwrites it. */
  gather(size: Size, picture: GPUTextureView, depth: GPUTextureView, uniforms: GPUBuffer): GPUTextureView {
    const { device } = this
    const targets = this.targetsOf(size)
    const [radii, reach, light] = [
      targets.radii.createView(),
      targets.reach.createView(),
      targets.light.createView(),
    ]
    const encoder = device.createCommandEncoder({ label: 'depth-blur' })
    const draw = (pass: FullScreenPass, target: GPUTextureView, tiles: GPUTextureView) => {
      const group = bindPass(device, pass, [picture, depth, { buffer: uniforms }, tiles])
      encodeFullScreen(encoder, target, pass.pipeline, group)
    }
    // This pass gets `reach` just to fill the fourth binding, as a texture can't be read in the
    // pass that draws into it. The order of the draws matters: each later one reads what the one
    // before it wrote.
    draw(this.tileRadius, radii, reach)
    draw(this.tileReach, reach, radii)
    draw(this.gatherBlur, light, reach)
    device.queue.submit([encoder.finish()])
    return light
  }

  destroy(): void {
    if (!this.targets) return
    for (const texture of [this.targets.radii, this.targets.reach, this.targets.light]) texture.destroy()
    this.targets = null
  }

  private targetsOf({ width, height }: Size): Targets {
    if (this.targets?.width === width && this.targets.height === height) return this.targets
    // Frees the old textures first, so a view from an earlier `gather` is no longer usable after a
    // change of size.
    this.destroy()
    // Rounded up so that a partly filled tile at the right or bottom edge still has a texel: 1080
    // rows in tiles of 16 would need 68.
    const tiles = { width: Math.ceil(width / DEPTH_TILE_PX), height: Math.ceil(height / DEPTH_TILE_PX) }
    const make = (name: string, size: Size, format: GPUTextureFormat) =>
      createFrameTexture(this.device, `depth-blur-${name}`, size, format)
    this.targets = {
      width,
      height,
      radii: make('radii', tiles, 'r16float'),
      reach: make('reach', tiles, 'r16float'),
      light: make('light', { width, height }, 'rgba16float'),
    }
    return this.targets
  }
}
