/*
 * Turns what stands on an export's canvas into a timed sample for the video encoder. A decoded
 * film frame that was handed over goes first, then the canvas as it is, then pixels with
 * transparency, and otherwise planes packed in the film's colours. The renderer calls the taker
 * while drawing a frame, and the next capture uses what it left, so drawing and capturing must
 * alternate. The last planes are kept for repeated pictures, and timings add up over the whole
 * export.
 */
import { VideoSample } from 'mediabunny'
import { srgbToLinear } from '@/base/color'
import { requestCachedDevice } from '@/gpu/device'
import type { ExportColorSpace, ExportRenderer, FilmTaker } from '../records'
import { createBt709Packer } from './bt709-frame'
import { isTenBit } from './render-settings'
import { packYuv420P10, packYuv420P10OnCpu, type TenBitFrame } from './ten-bit-frame'

interface CaptureRequest {
  canvas: OffscreenCanvas
  context: OffscreenCanvasRenderingContext2D
  fps: number
  colorSpace: ExportColorSpace
  /** Of the canvas. */
  workingColorSpace: PredefinedColorSpace
  renderer: Pick<ExportRenderer, 'getLinearLight'>
  /** The encoder makes the film's colours of the canvas itself. */
  encodesCanvas: boolean
  /** Planes have no transparency, so that the encoder gets pixels. */
  isTransparent: boolean
  forceCpuColorConversion?: boolean
}

/** Milliseconds over all frames, to tell what makes an export slow. */
interface CaptureTimings {
  colorConversionMs: number
  frameReadbackMs: number
  videoSampleMs: number
}

/** Pictures of one export's canvas, in the colours that the film is written in. */
export function FrameSampleCapture(request: CaptureRequest) {
  const { canvas, context, fps, colorSpace, workingColorSpace, renderer, forceCpuColorConversion } = request
  const { encodesCanvas, isTransparent } = request
  const { width, height } = canvas
  const codedSize = { codedWidth: width, codedHeight: height }
  const hasFilmColors = colorSpace === 'srgb' && workingColorSpace === 'srgb'
  const packBt709 = createBt709Packer(canvas)
  // Reused from frame to frame, so its content holds only until the next copy.
  let copied = new Uint8Array(0)
  // Serves one sample; captureSample clears it.
  let taken: VideoFrame | null = null
  // The last planes that were packed, for a picture that the renderer reports as repeated.
  let packed: TenBitFrame | ReturnType<typeof packBt709> | null = null
  let isRepeated = false
  // Whether a sample has gone out, since the first one fixes the size for the encoder.
  let hasSize = false
  const timings: CaptureTimings = { colorConversionMs: 0, frameReadbackMs: 0, videoSampleMs: 0 }

  function makeSample(make: () => VideoSample): VideoSample {
    const startedAt = performance.now()
    const sample = make()
    timings.videoSampleMs += performance.now() - startedAt
    return sample
  }

  function readPixels(
    space: PredefinedColorSpace,
    pixelFormat: ImageDataPixelFormat = 'rgba-unorm8',
  ): Uint8ClampedArray<ArrayBuffer> {
    const startedAt = performance.now()
    const { data } = context.getImageData(0, 0, width, height, { colorSpace: space, pixelFormat })
    timings.frameReadbackMs += performance.now() - startedAt
    return data
  }

  async function packTenBits(): Promise<TenBitFrame> {
    const workingGamut = workingColorSpace === 'display-p3' ? 'p3' : 'srgb'
    const frame = { width, height, workingGamut, colorSpace } as const
    const light = forceCpuColorConversion ? null : renderer.getLinearLight()
    // A texture can only be used on the device that made it, so the renderer's device goes before
    // the cached one.
    const device = forceCpuColorConversion ? null : (light?.device ?? (await requestCachedDevice()))
    // The packer reads either the linear light or the canvas. The canvas steps in when the
    // renderer has no light to offer.
    const source = light ? null : { source: canvas, workingColorSpace }
    const packed = device && (await packYuv420P10(device, frame, light?.texture ?? null, source))
    if (packed) {
      timings.colorConversionMs += packed.conversionMs
      timings.frameReadbackMs += packed.readbackMs
      return packed.frame
    }
    // Reached when the processor is forced, when there is no device, or when packing on it gave
    // nothing. The packer wants the raw bits of the half floats, hence the view as 16-bit integers
    // over the same buffer.
    const halfFloats = readPixels(workingColorSpace, 'rgba-float16')
    return convert(() => packYuv420P10OnCpu({ ...frame, pixels: new Uint16Array(halfFloats.buffer) }))
  }

  /** Far faster than reading pixels in another colour space. */
  async function copyPixels(): Promise<{ pixels: Uint8Array<ArrayBuffer>; order: 'rgb' | 'bgr' }> {
    const startedAt = performance.now()
    // The constructor demands a timestamp for a canvas; this frame serves for copying alone, so
    // its value does not matter.
    const frame = new VideoFrame(canvas, { timestamp: 0 })
    try {
      const size = frame.allocationSize()
      if (copied.length !== size) copied = new Uint8Array(size)
      await frame.copyTo(copied)
      // Browsers differ in the order of the channels, and the packer has to know it or red and
      // blue would change places.
      return { pixels: copied, order: frame.format?.startsWith('BGR') ? 'bgr' : 'rgb' }
    } finally {
      // Also when copying fails: an open frame holds on to its memory until it is garbage
      // collected.
      frame.close()
      timings.frameReadbackMs += performance.now() - startedAt
    }
  }

  async function packEightBits() {
    // The raw copy does no conversion, so it serves only where canvas and film are both sRGB.
    if (hasFilmColors) {
      const { pixels, order } = await copyPixels()
      return convert(() => packBt709(pixels, order))
    }
    // Rec. 709 is read as sRGB too, and its codes are then changed to the other curve before
    // packing.
    const pixels = readPixels(colorSpace === 'display-p3' ? 'display-p3' : 'srgb')
    return convert(() => {
      if (colorSpace === 'rec709') toRec709(pixels)
      return packBt709(pixels, 'rgb')
    })
  }

  function convert<Result>(run: () => Result): Result {
    const startedAt = performance.now()
    const result = run()
    timings.colorConversionMs += performance.now() - startedAt
    return result
  }

  return {
    timings,
    /** For the next sample, in place of the canvas. */
    taker: {
      fits({ visibleRect, colorSpace: colors }) {
        const wanted = DESCRIPTORS[colorSpace]
        // Without a visible rectangle the first comparison is false, so such a frame is not in
        // size.
        const isInSize = visibleRect?.width === width && visibleRect.height === height
        // The encoder scales all that come after the first to the size of that one.
        return (isInSize || hasSize) && COLOR_FIELDS.every((field) => colors[field] === wanted[field])
      },
      take(film) {
        taken = film
      },
      repeat() {
        isRepeated = true
      },
    } satisfies FilmTaker,
    async captureSample(frame: number): Promise<VideoSample> {
      const timing = { timestamp: frame / fps, duration: 1 / fps }
      // Cleared before use, so that the same film frame is not taken for the next sample as well.
      const film = taken
      taken = null
      hasSize = true
      if (film) return makeSample(() => new VideoSample(film, timing))
      if (encodesCanvas) return makeSample(() => new VideoSample(canvas, timing))
      if (isTransparent) {
        const pixels = readPixels('srgb')
        return makeSample(() => new VideoSample(pixels, { ...timing, ...codedSize, format: 'RGBA' }))
      }
      const hasTenBits = isTenBit(colorSpace)
      // Packs also on a repeat when there are no planes yet. A repeated picture otherwise skips
      // both reading and conversion.
      if (!isRepeated || !packed) packed = await (hasTenBits ? packTenBits() : packEightBits())
      isRepeated = false
      const { data, layout } = packed
      return makeSample(() => {
        // Frames count in whole microseconds: frame 1 at 30 per second becomes 33,333. The sample
        // around it gets the unrounded seconds.
        const picture = new VideoFrame(data, {
          ...codedSize,
          layout,
          colorSpace: DESCRIPTORS[colorSpace],
          format: (hasTenBits ? 'I420P10' : 'I420') as VideoPixelFormat,
          timestamp: Math.round(timing.timestamp * 1e6),
        })
        return new VideoSample(picture, timing)
      })
    },
  }
}

/**
 * A film frame is taken only if it agrees in all of these, since its pixels go to the encoder
 * unconverted.
 */
const COLOR_FIELDS = ['primaries', 'transfer', 'matrix', 'fullRange'] as const
const TEN_BITS = { primaries: 'bt2020', matrix: 'bt2020-ncl', fullRange: false } as const
/**
 * Limited range: black is luma 16 and white 235. The packed planes and these tags must agree, or
 * players show the film too pale or too dark.
 */
const EIGHT_BITS = { matrix: 'bt709', fullRange: false } as const
/** The browser's types lack some of the names. */
const DESCRIPTORS = {
  srgb: { ...EIGHT_BITS, primaries: 'bt709', transfer: 'bt709' },
  rec709: { ...EIGHT_BITS, primaries: 'bt709', transfer: 'bt709' },
  'display-p3': { ...EIGHT_BITS, primaries: 'smpte432', transfer: 'iec61966-2-1' },
  rec2020: { ...TEN_BITS, transfer: 'bt709' },
  'hdr-pq': { ...TEN_BITS, transfer: 'pq' },
  'hdr-hlg': { ...TEN_BITS, transfer: 'hlg' },
} satisfies Record<ExportColorSpace, object> as unknown as Record<ExportColorSpace, VideoColorSpaceInit>

/** Broadcast screens show a value as its power of 2.4. */
const REC709_CODES = Uint8ClampedArray.from({ length: 256 }, (_, code) => {
  // Grey 128 is a light of about 0.216, which to the power of 1 / 2.4 is about 0.528, so the code
  // becomes 135.
  const light = srgbToLinear(code / 255)
  return Math.round(light ** (1 / 2.4) * 255)
})

/**
 * Changes the pixels in place, which is fine for the fresh copy that getImageData returns. Steps
 * of four leave alpha alone.
 */
function toRec709(pixels: Uint8ClampedArray): void {
  for (let at = 0; at < pixels.length; at += 4) {
    pixels[at] = REC709_CODES[pixels[at]!]!
    pixels[at + 1] = REC709_CODES[pixels[at + 1]!]!
    pixels[at + 2] = REC709_CODES[pixels[at + 2]!]!
  }
}
