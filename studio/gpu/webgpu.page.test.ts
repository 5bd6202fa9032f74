/*
 * Clears a small texture to one colour on the GPU and reads its first pixel back, which shows that
 * the device draws.
 */
import { expect, it } from 'vitest'

it('draws with WebGPU and reads the pixel back', async () => {
  const adapter = await navigator.gpu.requestAdapter()
  const device = await adapter!.requestDevice()
  const texture = device.createTexture({ size: [4, 4], format: 'rgba8unorm', usage: 17 })
  const encoder = device.createCommandEncoder()
  const pass = encoder.beginRenderPass({
    colorAttachments: [
      { view: texture.createView(), loadOp: 'clear', storeOp: 'store', clearValue: [1, 0.5, 0, 1] },
    ],
  })
  pass.end()
  // Rows copied to a buffer start at multiples of 256 bytes, so four rows take 1024 though each
  // holds only 16.
  const buffer = device.createBuffer({ size: 1024, usage: GPUBufferUsage.COPY_DST | GPUBufferUsage.MAP_READ })
  encoder.copyTextureToBuffer({ texture }, { buffer, bytesPerRow: 256 }, [4, 4])
  device.queue.submit([encoder.finish()])
  await buffer.mapAsync(GPUMapMode.READ)
  expect([...new Uint8Array(buffer.getMappedRange(), 0, 4)]).toEqual([255, 128, 0, 255])
})
