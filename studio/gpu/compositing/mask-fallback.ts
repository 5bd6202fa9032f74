/** One opaque white texel, bound wherever a layer has no mask. */
export class MaskFallback {
  private readonly texture: GPUTexture
  private readonly view: GPUTextureView

  constructor(device: GPUDevice) {
    this.texture = device.createTexture({
      label: 'mask-fallback',
      size: [1, 1],
      format: 'rgba8unorm',
      usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST,
    })
    // All four bytes are 255, which `rgba8unorm` reads as 1 in each channel, so multiplying by
    // this mask's alpha or its brightness changes nothing.
    device.queue.writeTexture({ texture: this.texture }, new Uint8Array(4).fill(255), {}, [1, 1])
    this.view = this.texture.createView()
  }

  getFallbackView(): GPUTextureView {
    return this.view
  }

  destroy(): void {
    this.texture.destroy()
  }
}
