/*
 * Turns a picture into ten-bit BT.2020 samples with chroma at half width and height, on the GPU or
 * in a plain loop. Both take the same steps: linear light, change of primaries, transfer curve,
 * luma and color differences, then the mean of each two by two block. They differ in padding, so a
 * reader has to follow the returned layout. The GPU path keeps its pipelines and one idle set of
 * buffers for each device; a set is taken out while a frame uses it and put back only after it has
 * been read.
 */
import { halfFloatTable } from '@/assets/half-float'
import { srgbToLinear } from '@/base/color'
import type { Size } from '@/base/geometry'
import { primariesMatrix } from '@/effects/hdr-signal'
import { answerOf } from '@/gpu/device'
import { copySourceToTexture } from '@/gpu/source-upload'
import type { ExportColorSpace } from '../records'
import { BT2020_LUMA, hdrTransfer, hdrTransferShader } from './hdr-transfer'

/** Ten-bit codes in 16 bits each, as planes of luma and of halved chroma. Sides are even. */
export interface TenBitFrame {
  /**
   * Two bytes a sample, all three planes one after another.
   */
  data: Uint8Array<ArrayBuffer>
  /** Bytes. */
  layout: PlaneLayout[]
}

interface FrameRequest extends Size {
  workingGamut: 'srgb' | 'p3'
  colorSpace: ExportColorSpace
}

interface DeviceResources extends Size {
  planes: GPUBuffer
  readback: GPUBuffer
  params: GPUBuffer
  /** For pictures that come as a canvas. */
  input: GPUTexture | null
}

const GAMUTS = { srgb: 'bt709', p3: 'display-p3' } as const
/**
 * Blue minus luma reaches at most 1 minus the weight of blue, to either side. Dividing by twice
 * that brings it to between -0.5 and 0.5; red works alike below.
 */
const CB_RANGE = 2 * (1 - BT2020_LUMA[2])
const CR_RANGE = 2 * (1 - BT2020_LUMA[0])

/**
 * Keyed by shader text, which differs by gamut, color space and kind of input. The weak keys let
 * the entries go with their device.
 */
const pipelines = new WeakMap<GPUDevice, Map<string, GPUComputePipeline>>()
const idleResources = new WeakMap<GPUDevice, DeviceResources>()
/** The light that each half float of a canvas stands for. */
let lightOfHalves: Float32Array | undefined

/** On the GPU, from linear light or from a canvas; null when it can't, and the CPU has to. */
export async function packYuv420P10(
  device: GPUDevice,
  request: FrameRequest,
  linear: GPUTexture | null,
  source: { source: OffscreenCanvas; workingColorSpace: PredefinedColorSpace } | null,
): Promise<{ conversionMs: number; readbackMs: number; frame: TenBitFrame } | null> {
  const { width, height } = request
  const sizes = planeSizes(request)
  // All planes share one storage buffer, so the smaller of the two limits counts. Nothing has been
  // allocated yet at this point.
  if (sizes.bytes > Math.min(device.limits.maxBufferSize, device.limits.maxStorageBufferBindingSize))
    return null
  const startedAt = performance.now()
  const code = shaderCode(request, linear !== null)
  let resources: DeviceResources | null = null
  try {
    // WebGPU doesn't throw on invalid calls. The scope gathers such errors from here to the
    // submit, and they are looked at before the result is read.
    device.pushErrorScope('validation')
    const pipeline = pipelineFor(device, code)
    resources = takeResources(device, request, sizes.bytes)
    let texture = linear
    if (!texture && source) {
      // Made at the first canvas and then kept with the buffers; frames in linear light never need
      // it.
      resources.input ??= createInput(device, request)
      texture = resources.input
      copySourceToTexture(device, source.source, texture, { colorSpace: source.workingColorSpace })
    }
    const { chromaWidth, chromaHeight, chromaStride, lumaWords, chromaWords } = sizes
    // The shader reads six of these; the two zeros fill the 32 bytes of the buffer.
    const params = [width, height, chromaWidth, chromaStride, lumaWords, chromaWords, 0, 0]
    device.queue.writeBuffer(resources.params, 0, new Uint32Array(params))
    const encoder = device.createCommandEncoder()
    const pass = encoder.beginComputePass()
    pass.setPipeline(pipeline)
    pass.setBindGroup(0, bindGroup(device, pipeline, texture!, resources))
    // One invocation covers two chroma columns and one chroma row, so a group of 8 by 8 covers 16
    // by 8. A frame of 1920 by 1080 has 960 by 540 chroma samples and takes 60 by 68 groups.
    pass.dispatchWorkgroups(Math.ceil(chromaWidth / 16), Math.ceil(chromaHeight / 8))
    pass.end()
    // A buffer that can be mapped for reading can't be storage as well, hence the copy.
    encoder.copyBufferToBuffer(resources.planes, 0, resources.readback, 0, sizes.bytes)
    device.queue.submit([encoder.finish()])
    const failure = await answerOf(device, device.popErrorScope())
    if (failure) {
      // The pipeline was cached before its errors were known, so a failed one has to leave the
      // cache.
      pipelines.get(device)?.delete(code)
      throw failure
    }
    const conversionMs = performance.now() - startedAt
    const data = await readBuffer(device, resources.readback)
    // Only now is the buffer unmapped and free for the next frame. Earlier, another call could
    // have taken it while it was still being read.
    idleResources.set(device, resources)
    const readbackMs = performance.now() - startedAt - conversionMs
    // Offsets and strides are in bytes: four a word, two a sample.
    const layout = [
      { offset: 0, stride: width * 2 },
      { offset: lumaWords * 4, stride: chromaStride * 2 },
      { offset: (lumaWords + chromaWords) * 4, stride: chromaStride * 2 },
    ]
    return { conversionMs, readbackMs, frame: { data, layout } }
  } catch {
    // After a failure the set is in an unknown state, so it is destroyed and not kept.
    if (resources) destroyResources(resources)
    return null
  }
}

/** From pixels of a canvas in half floats, as light above white has no place in bytes; slowly. */
export function packYuv420P10OnCpu(request: FrameRequest & { pixels: Uint16Array }): TenBitFrame {
  // Width and height have to be even, as each block of four pixels gives one chroma sample.
  const { pixels, width, height, workingGamut, colorSpace } = request
  const chromaWidth = width / 2
  const chromaSize = (chromaWidth * height) / 2
  const samples = new Uint16Array(width * height + 2 * chromaSize)
  // Sums of four codes, which can exceed what one sample may hold, so they are gathered apart.
  const chroma = [new Uint32Array(chromaSize), new Uint32Array(chromaSize)] as const
  const encode = hdrTransfer(colorSpace)
  const toBt2020 = primariesMatrix(GAMUTS[workingGamut], 'bt2020')
  // Worked out once and kept, as the curve would be costly for each channel of each pixel. The
  // bits of a half float are the index, and negative values count as no light.
  lightOfHalves ??= halfFloatTable().map((value) => srgbToLinear(Math.max(0, value)))
  const lights = lightOfHalves
  // The matrix is stored by columns, so one row of it lies three entries apart. Alpha is left out.
  const lightOf = (channel: number, at: number) =>
    toBt2020[channel]! * lights[pixels[at]!]! +
    toBt2020[channel + 3]! * lights[pixels[at + 1]!]! +
    toBt2020[channel + 6]! * lights[pixels[at + 2]!]!

  for (let index = 0; index < width * height; index++) {
    const at = index * 4
    const [red, green, blue] = encode([lightOf(0, at), lightOf(1, at), lightOf(2, at)])
    const luma = BT2020_LUMA[0] * red + BT2020_LUMA[1] * green + BT2020_LUMA[2] * blue
    // Black is 64 and full luma 940, the limited range of ten bits.
    samples[index] = tenBitCode(64 + 876 * luma)
    const column = (index % width) >> 1
    // With a width of 22, pixel 47 lies in row 2, column 3. Its block is row 1, column 1, so place
    // 11 + 1 = 12.
    const place = (Math.floor(index / width) >> 1) * chromaWidth + column
    // 512 is no color. Each pixel is rounded to a code before averaging, as in the shader, so that
    // both paths agree.
    chroma[0][place]! += tenBitCode(512 + (896 * (blue - luma)) / CB_RANGE)
    chroma[1][place]! += tenBitCode(512 + (896 * (red - luma)) / CR_RANGE)
  }
  chroma.forEach((sums, plane) => {
    const start = width * height + plane * chromaSize
    for (let index = 0; index < chromaSize; index++) samples[start + index] = Math.round(sums[index]! / 4)
  })
  // Rows follow each other without padding here, even when the chroma width is odd.
  const stride = chromaWidth * 2
  const layout = [
    { offset: 0, stride: width * 2 },
    { offset: width * height * 2, stride },
    { offset: (width * height + chromaSize) * 2, stride },
  ]
  return { data: new Uint8Array(samples.buffer), layout }
}

/**
 * Light beyond the range ends at the last code; without the limit it would run over ten bits.
 */
function tenBitCode(value: number): number {
  return Math.round(Math.min(1023, Math.max(0, value)))
}

/** Two samples share a word on the GPU, so that every chroma row fills whole words. */
function planeSizes({ width, height }: Size) {
  // For 22 by 12, chroma is 11 by 6 with a stride of 12. That makes 132 words of luma and 36 for
  // each chroma plane, 816 bytes in all.
  const chromaWidth = width / 2
  const chromaHeight = height / 2
  const chromaStride = chromaWidth + (chromaWidth % 2)
  const lumaWords = (width * height) / 2
  const chromaWords = (chromaStride * chromaHeight) / 2
  const bytes = (lumaWords + 2 * chromaWords) * 4
  return { chromaWidth, chromaHeight, chromaStride, lumaWords, chromaWords, bytes }
}

/**
 * Everything that varies between requests, other than the size, is written into the text. Sizes
 * come as parameters, so one pipeline serves all of them.
 */
function shaderCode({ workingGamut, colorSpace }: FrameRequest, isLinear: boolean): string {
  const matrix = primariesMatrix(GAMUTS[workingGamut], 'bt2020')
  // Each invocation packs two neighboring blocks, as their chroma shares a word, and no other
  // invocation writes to that word. At an odd chroma width the last one has a single block and
  // leaves the upper half at zero. The chroma sum starts at 2, so that the whole-number division
  // by 4 rounds: codes adding up to 2050 give 2052 / 4 = 513, not 512.
  return /* wgsl */ `
struct Params {
  width: u32, height: u32, chroma_width: u32, chroma_stride: u32,
  luma_words: u32, chroma_words: u32,
}
@group(0) @binding(0) var picture: texture_2d<f32>;
@group(0) @binding(1) var<storage, read_write> planes: array<u32>;
@group(0) @binding(2) var<uniform> params: Params;

const TO_BT2020 = mat3x3f(${matrix.join(', ')});

${hdrTransferShader(colorSpace)}

fn decode_srgb(color: vec3f) -> vec3f {
  return select(pow((color + 0.055) / 1.055, vec3f(2.4)), color / 12.92, color <= vec3f(0.04045));
}

fn codes_at(x: u32, y: u32) -> vec3u {
  let color = textureLoad(picture, vec2u(x, y), 0).rgb;
  let rgb = encode_rgb(TO_BT2020 * ${isLinear ? 'color' : 'decode_srgb(color)'});
  let luma = dot(rgb, vec3f(${BT2020_LUMA.join(', ')}));
  let signal = vec3f(luma, (rgb.b - luma) / ${CB_RANGE}, (rgb.r - luma) / ${CR_RANGE});
  return vec3u(round(clamp(vec3f(64, 512, 512) + vec3f(876, 896, 896) * signal, vec3f(0), vec3f(1023))));
}

/** Writes the luma of four pixels and answers their mean chroma. */
fn pack_block(column: u32, row: u32) -> vec2u {
  var chroma = vec2u(2);
  for (var line = row * 2; line < row * 2 + 2; line++) {
    let left = codes_at(column * 2, line);
    let right = codes_at(column * 2 + 1, line);
    planes[(line * params.width) / 2 + column] = left.x | (right.x << 16);
    chroma += left.yz + right.yz;
  }
  return chroma / 4;
}

@compute @workgroup_size(8, 8) fn main(@builtin(global_invocation_id) id: vec3u) {
  let column = id.x * 2;
  if (column >= params.chroma_width || id.y * 2 >= params.height) { return; }
  let first = pack_block(column, id.y);
  var second = vec2u(0);
  if (column + 1 < params.chroma_width) { second = pack_block(column + 1, id.y); }
  let words = first | (second << vec2u(16));
  let place = params.luma_words + (id.y * params.chroma_stride + column) / 2;
  planes[place] = words.x;
  planes[place + params.chroma_words] = words.y;
}`
}

function pipelineFor(device: GPUDevice, code: string): GPUComputePipeline {
  const known = pipelines.get(device) ?? new Map<string, GPUComputePipeline>()
  pipelines.set(device, known)
  // An invalid shader still yields a pipeline object here; its error shows up in the scope of the
  // caller.
  const pipeline =
    known.get(code) ??
    device.createComputePipeline({ layout: 'auto', compute: { module: device.createShaderModule({ code }) } })
  known.set(code, pipeline)
  return pipeline
}

function bindGroup(
  device: GPUDevice,
  pipeline: GPUComputePipeline,
  picture: GPUTexture,
  { planes, params }: DeviceResources,
): GPUBindGroup {
  // The position in this list is the binding number in the shader, so both have to change
  // together.
  const resources = [picture.createView(), { buffer: planes }, { buffer: params }]
  const entries = resources.map((resource, binding) => ({ binding, resource }))
  // A layout made with 'auto' belongs to its pipeline alone, so the group is built from that
  // pipeline.
  return device.createBindGroup({ layout: pipeline.getBindGroupLayout(0), entries })
}

/** One set a device, kept between frames of the same size. */
function takeResources(device: GPUDevice, { width, height }: Size, size: number): DeviceResources {
  // Taken out at once, so that a second call during this frame makes its own set and doesn't write
  // into this one.
  const kept = idleResources.get(device)
  idleResources.delete(device)
  // The byte size follows from width and height, so comparing these is enough.
  if (kept?.width === width && kept.height === height) return kept
  if (kept) destroyResources(kept)
  const { STORAGE, COPY_SRC, COPY_DST, MAP_READ, UNIFORM } = GPUBufferUsage
  return {
    width,
    height,
    planes: device.createBuffer({ size, usage: STORAGE | COPY_SRC }),
    readback: device.createBuffer({ size, usage: COPY_DST | MAP_READ }),
    params: device.createBuffer({ size: 32, usage: UNIFORM | COPY_DST }),
    input: null,
  }
}

function createInput(device: GPUDevice, { width, height }: Size): GPUTexture {
  // WebGPU asks for the first and the last of these when a canvas is copied into a texture; the
  // shader needs the one between.
  const { COPY_DST, TEXTURE_BINDING, RENDER_ATTACHMENT } = GPUTextureUsage
  const usage = COPY_DST | TEXTURE_BINDING | RENDER_ATTACHMENT
  return device.createTexture({ size: [width, height], format: 'rgba8unorm', usage })
}

/**
 * Leaves the texture of linear light alone, as that belongs to the caller.
 */
function destroyResources({ planes, readback, params, input }: DeviceResources): void {
  for (const resource of [planes, readback, params, input]) resource?.destroy()
}

async function readBuffer(device: GPUDevice, buffer: GPUBuffer): Promise<Uint8Array<ArrayBuffer>> {
  await answerOf(device, buffer.mapAsync(GPUMapMode.READ))
  // Unmapping takes the mapped memory away, so the bytes are copied out first.
  const data = new Uint8Array(buffer.getMappedRange().slice(0))
  buffer.unmap()
  return data
}
