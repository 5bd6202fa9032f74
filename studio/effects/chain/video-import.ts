/*
 * Draws a video frame into a rectangle of the target and leaves transparent black around it. The
 * pipeline, sampler and uniform buffer are made once, while `encode` imports the frame, writes the
 * rectangle's edges and binds both for a single pass.
 */
import type { Rect, Size } from '@/base/geometry'
import { bindPass, createFullScreenPass, encodeFullScreen, FULL_SCREEN_WGSL } from '@/gpu/full-screen'
import type { ChainTexture } from './chain-textures'

const VIDEO_IMPORT_WGSL = /* wgsl */ `${FULL_SCREEN_WGSL}
@group(0) @binding(0) var videoSampler: sampler;
@group(0) @binding(1) var video: texture_external;
/** Left, top, right and bottom edge in fractions of the output. */
@group(0) @binding(2) var<uniform> place: vec4f;

@fragment fn importVideo(input: VertexOutput) -> @location(0) vec4f {
  let uv = (input.uv - place.xy) / max(place.zw - place.xy, vec2f(0.000001));
  let color = textureSampleBaseClampToEdge(video, videoSampler, uv);
  let isInside = all(uv >= vec2f(0)) && all(uv <= vec2f(1));
  return select(vec4f(0), color, isInside);
}
`

/** Lays the current frame of a playing video into its place on a transparent picture, without a copy. */
export class VideoImport {
  private readonly pass
  private readonly sampler: GPUSampler
  private readonly place: GPUBuffer

  constructor(private readonly device: GPUDevice) {
    const module = device.createShaderModule({ label: 'import-external', code: VIDEO_IMPORT_WGSL })
    // The order of the bindings matches the numbers in the shader, and the target has to be an
    // rgba8unorm texture.
    this.pass = createFullScreenPass(device, {
      label: 'import-external',
      module,
      entryPoint: 'importVideo',
      bindings: ['sampler', 'external-texture', 'uniform'],
      format: 'rgba8unorm',
    })
    this.sampler = device.createSampler({ minFilter: 'linear', magFilter: 'linear' })
    this.place = device.createBuffer({
      label: 'import-external-place',
      size: 16,
      usage: GPUBufferUsage.UNIFORM | GPUBufferUsage.COPY_DST,
    })
  }

  /** Throws for a video whose frame the GPU can't take. */
  encode(
    encoder: GPUCommandEncoder,
    video: HTMLVideoElement,
    placement: Rect,
    output: Size,
    target: ChainTexture,
    colorSpace: PredefinedColorSpace,
  ): void {
    // An imported video frame expires soon after the current task, so the import and its bind
    // group are made anew for each call, and the encoder should be submitted without waiting.
    const frame = this.device.importExternalTexture({ source: video, colorSpace })
    const edges = [
      placement.x / output.width,
      placement.y / output.height,
      (placement.x + placement.width) / output.width,
      (placement.y + placement.height) / output.height,
    ]
    // A placement from x 480 with width 960 in an output 1920 wide gives edges 0.25 and 0.75, so
    // the output's centre samples the video's centre. The write precedes the whole next
    // submission, which can therefore hold only one placement per instance.
    this.device.queue.writeBuffer(this.place, 0, new Float32Array(edges))
    const bindGroup = bindPass(this.device, this.pass, [this.sampler, frame, { buffer: this.place }])
    encodeFullScreen(encoder, target.view, this.pass.pipeline, bindGroup)
  }

  destroy(): void {
    this.place.destroy()
  }
}
