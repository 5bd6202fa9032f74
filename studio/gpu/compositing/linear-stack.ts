import type { Size } from '@/base/geometry'
import type { BlendMode } from '@/document/records'
import type { TransitionSides } from '../records'
import type { LinearCompositor, LinearTarget } from './linear-compositor'

/** A drawn layer of the frame's size; its textures stay the caller's. */
export interface StackResult {
  source?: CanvasImageSource
  /** Straight alpha in the canvas encoding. */
  texture?: GPUTexture
  /** Added over the layer. */
  glow?: CanvasImageSource
  /** Premultiplied linear light, as the 3D pass gives it. */
  linearTexture?: GPUTexture
  linearGlow?: GPUTexture
  blendMode: BlendMode
  frame: number
}

/** One frame composed in linear light, bottom layer first; end it with `present` or `release`. */
export class LinearStack {
  private target: LinearTarget | null

  constructor(
    private readonly compositor: LinearCompositor,
    size: Size,
    private readonly options: { frame: number; colorSpace?: PredefinedColorSpace; peak?: number },
  ) {
    this.target = compositor.begin(size.width, size.height, options.peak)
  }

  /** With a `cut`, the layer replaces the stack where the cut covers it. */
  addResult(result: StackResult, cut?: CanvasImageSource): void {
    const target = this.openTarget()
    const { blendMode, frame, source, texture, linearTexture, glow, linearGlow } = result
    const { colorSpace } = this.options
    if (linearTexture) this.compositor.addPremultipliedLinear(target, linearTexture)
    else if (texture) this.compositor.addTexture(target, texture, { blendMode, frame })
    else if (source && cut) this.compositor.replaceWithSource(target, cut, source, colorSpace)
    else if (source) this.compositor.addSource(target, source, { blendMode, frame }, colorSpace)

    if (linearGlow) this.compositor.addGlowLinear(target, linearGlow)
    else if (glow) this.compositor.addSource(target, glow, { blendMode: 'linear-dodge', frame }, colorSpace)
  }

  addSides(sides: TransitionSides, mask?: GPUTexture): void {
    this.compositor.addTransitionSides(this.openTarget(), sides, this.options.frame, mask)
  }

  present(context: GPUCanvasContext): void {
    const target = this.openTarget()
    this.target = null
    this.compositor.present(target, context)
  }

  /** Drops a frame that isn't presented; does nothing after `present`. */
  release(): void {
    if (this.target) this.compositor.release(this.target)
    this.target = null
  }

  private openTarget(): LinearTarget {
    if (!this.target) throw new Error('The linear stack has already been presented')
    return this.target
  }
}
