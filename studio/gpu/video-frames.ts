import {
  bindPass,
  createFullScreenPass,
  encodeFullScreen,
  FULL_SCREEN_WGSL,
  type FullScreenPass,
} from './full-screen'

const VIDEO_FRAME_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var frame: texture_external;

@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  return textureSampleBaseClampToEdge(frame, linearSampler, in.uv);
}
`

interface FrameImport {
  sampler: GPUSampler
  pass: FullScreenPass
}

const imports = new WeakMap<GPUDevice, FrameImport>()

/** Fills an `rgba8unorm` texture with a decoded frame, which the GPU takes over as it is: copies of one cost more. */
export function drawVideoFrame(
  device: GPUDevice,
  frame: VideoFrame,
  texture: GPUTexture,
  colorSpace: PredefinedColorSpace,
): void {
  const { sampler, pass } = importOf(device)
  const picture = device.importExternalTexture({ source: frame, colorSpace })
  const encoder = device.createCommandEncoder({ label: 'video-frame-import' })
  encodeFullScreen(encoder, texture.createView(), pass.pipeline, bindPass(device, pass, [sampler, picture]))
  device.queue.submit([encoder.finish()])
}

function importOf(device: GPUDevice): FrameImport {
  const known = imports.get(device)
  if (known) return known
  const label = 'video-frame-import'
  const made = {
    sampler: device.createSampler({ label, minFilter: 'linear', magFilter: 'linear' }),
    pass: createFullScreenPass(device, {
      label,
      module: device.createShaderModule({ label, code: VIDEO_FRAME_WGSL }),
      bindings: ['sampler', 'external-texture'],
      format: 'rgba8unorm',
    }),
  }
  imports.set(device, made)
  return made
}
