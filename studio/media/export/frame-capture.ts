import { VideoSample } from 'mediabunny'
import type { ExportColorSpace } from '../records'

export interface CaptureRequest {
  canvas: OffscreenCanvas
  context: OffscreenCanvasRenderingContext2D
  fps: number
  colorSpace: ExportColorSpace
  workingColorSpace: PredefinedColorSpace
}

/** Pictures of one export's canvas, in the colours that the film is written in. */
export function FrameSampleCapture({ canvas, context, fps, colorSpace, workingColorSpace }: CaptureRequest) {
  const { width, height } = canvas
  // A canvas that already has the film's colours needn't be read back.
  const isDirect = colorSpace === 'srgb' && workingColorSpace === 'srgb'

  function readPixels(space: PredefinedColorSpace): Uint8ClampedArray<ArrayBuffer> {
    return context.getImageData(0, 0, width, height, { colorSpace: space }).data
  }

  return {
    async captureSample(frame: number): Promise<VideoSample> {
      const timing = { timestamp: frame / fps, duration: 1 / fps }
      if (isDirect) return new VideoSample(canvas, timing)
      const pixels = readPixels(colorSpace === 'display-p3' ? 'display-p3' : 'srgb')
      if (colorSpace === 'rec709') toRec709(pixels)
      return new VideoSample(pixels, {
        ...timing,
        format: 'RGBA',
        codedWidth: width,
        codedHeight: height,
        colorSpace:
          RGB_DESCRIPTORS[colorSpace === 'rec709' || colorSpace === 'display-p3' ? colorSpace : 'srgb'],
      })
    },
  }
}

const RGB_DESCRIPTORS: Record<'srgb' | 'rec709' | 'display-p3', VideoColorSpaceInit> = {
  srgb: { primaries: 'bt709', transfer: 'iec61966-2-1', matrix: 'rgb', fullRange: true },
  rec709: { primaries: 'bt709', transfer: 'bt709', matrix: 'rgb', fullRange: true },
  'display-p3': {
    primaries: 'smpte432' as VideoColorPrimaries,
    transfer: 'iec61966-2-1',
    matrix: 'rgb',
    fullRange: true,
  },
}

/** Broadcast screens show a value as its power of 2.4. */
const REC709_CODES = Uint8ClampedArray.from({ length: 256 }, (_, code) => {
  const value = code / 255
  const light = value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  return Math.round(light ** (1 / 2.4) * 255)
})

function toRec709(pixels: Uint8ClampedArray): void {
  for (let at = 0; at < pixels.length; at += 4) {
    pixels[at] = REC709_CODES[pixels[at]!]!
    pixels[at + 1] = REC709_CODES[pixels[at + 1]!]!
    pixels[at + 2] = REC709_CODES[pixels[at + 2]!]!
  }
}
