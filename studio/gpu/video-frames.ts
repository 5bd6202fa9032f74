import { giveBackBytes, takeBytes } from '@/base/spare-bytes'
import {
  bindPass,
  encodeFullScreen,
  FULL_SCREEN_WGSL,
  type FullScreenPass,
  fullScreenPass,
} from './full-screen'

const VIDEO_FRAME_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
@group(0) @binding(0) var linearSampler: sampler;
@group(0) @binding(1) var frame: texture_external;

/**
 * Browsers give the last row some colour of what the decoder keeps below the picture. Its brightness is right, and films
 * hold one colour for two rows.
 */
@fragment fn fragmentMain(in: VertexOutput) -> @location(0) vec4f {
  let color = textureSampleBaseClampToEdge(frame, linearSampler, in.uv);
  let row = vec2f(0, 1.0 / f32(textureDimensions(frame).y));
  if (in.uv.y < 1.0 - row.y) { return color; }
  let above = textureSampleBaseClampToEdge(frame, linearSampler, in.uv - row);
  let brighter = dot(color.rgb - above.rgb, vec3f(0.2126, 0.7152, 0.0722));
  return vec4f(above.rgb + brighter, color.a);
}
`

interface FrameImport {
  sampler: GPUSampler
  pass: FullScreenPass
}

const imports = new WeakMap<GPUDevice, FrameImport>()

/**
 * The pixels of a decoded frame, which are to be given back. Where the processor draws, they are on a texture ten times
 * sooner than the frame itself. Null for a frame that is shown in another shape than it is stored.
 */
export async function readVideoFrame(
  frame: VideoFrame,
  colorSpace: PredefinedColorSpace,
): Promise<ImageData | null> {
  if (isStretched(frame)) return null
  const { width, height } = frame.visibleRect!
  const pixels = takeBytes(width * height * 4)
  await frame.copyTo(pixels, { format: 'RGBA', colorSpace })
  return new ImageData(new Uint8ClampedArray(pixels.buffer), width, height, { colorSpace })
}

export function giveBackPixels({ data }: ImageData): void {
  giveBackBytes(new Uint8Array(data.buffer))
}

/** Fills an `rgba8unorm` texture with a decoded frame, which the GPU takes over as it is: copies of one cost more. */
export function drawVideoFrame(
  device: GPUDevice,
  frame: VideoFrame | ImageData,
  texture: GPUTexture,
  colorSpace: PredefinedColorSpace,
): void {
  if (frame instanceof ImageData) {
    const { data, width, height } = frame
    device.queue.writeTexture({ texture }, data, { bytesPerRow: width * 4 }, [width, height])
    return
  }
  const { sampler, pass } = importOf(device)
  const source = withSquarePixels(frame)
  const picture = device.importExternalTexture({ source, colorSpace })
  const encoder = device.createCommandEncoder({ label: 'video-frame-import' })
  encodeFullScreen(encoder, texture.createView(), pass.pipeline, bindPass(device, pass, [sampler, picture]))
  device.queue.submit([encoder.finish()])
  if (source !== frame) source.close()
}

/** Some browsers cut off what a picture gains by being shown wider or higher than it is stored. */
export function isStretched({ visibleRect, displayWidth, displayHeight }: VideoFrame): boolean {
  return visibleRect!.width !== displayWidth || visibleRect!.height !== displayHeight
}

function withSquarePixels(frame: VideoFrame): VideoFrame {
  if (!isStretched(frame)) return frame
  const { width: displayWidth, height: displayHeight } = frame.visibleRect!
  return new VideoFrame(frame, { displayWidth, displayHeight })
}

function importOf(device: GPUDevice): FrameImport {
  const known = imports.get(device)
  if (known) return known
  const label = 'video-frame-import'
  const made = {
    sampler: device.createSampler({ label, minFilter: 'linear', magFilter: 'linear' }),
    pass: fullScreenPass(device, {
      label,
      code: VIDEO_FRAME_WGSL,
      bindings: ['sampler', 'external-texture'],
      format: 'rgba8unorm',
    }),
  }
  imports.set(device, made)
  return made
}
