import { EXPORT_FORMATS, type ExportFormatId } from '@quobrix/agent-core/export-formats'
import type { Size } from '@/base/geometry'
import type { ExportColorSpace, ExportSettings } from '@/media/records'

/** What the person chooses, whatever the project. */
export interface ExportChoices {
  format: ExportFormatId
  /** The short side in pixels; null is the canvas itself. */
  shortSide: number | null
  /** Null is the rate of the timeline. */
  frameRate: number | null
  quality: ExportSettings['quality']
  burnCaptions: boolean
  colorSpace: ExportColorSpace
  /** Null is the project's own. */
  loudness: ExportSettings['loudness'] | null
  /** Lies behind a transparent canvas where the film can't be transparent. */
  matteColor: string
}

export const FIRST_CHOICES: ExportChoices = {
  format: 'mp4',
  shortSide: null,
  frameRate: null,
  quality: 'high',
  burnCaptions: true,
  colorSpace: 'srgb',
  loudness: null,
  matteColor: '#000000',
}

const SHORT_SIDES = [2160, 1440, 1080, 720, 480]
const FRAME_RATES = [24, 25, 30, 50, 60]

interface ExportCanvas extends Size {
  fps: number
}

/** The canvas first, then the usual sizes in its shape. */
export function sizeChoices(canvas: Size): (number | null)[] {
  return [null, ...SHORT_SIDES.filter((side) => side !== Math.min(canvas.width, canvas.height))]
}

export function frameRateChoices({ fps }: ExportCanvas): (number | null)[] {
  return [null, ...FRAME_RATES.filter((rate) => rate !== fps)]
}

/** Sides are even, as most codecs pair their pixels. */
export function exportSize(canvas: Size, shortSide: number | null): Size {
  if (shortSide === null) return { width: canvas.width, height: canvas.height }
  const scale = shortSide / Math.min(canvas.width, canvas.height)
  const toEven = (side: number) => 2 * Math.round((side * scale) / 2)
  return { width: toEven(canvas.width), height: toEven(canvas.height) }
}

export function toExportSettings(choices: ExportChoices, canvas: ExportCanvas): ExportSettings {
  const { format, shortSide, frameRate, quality, burnCaptions, colorSpace, loudness } = choices
  const { label: _name, ...file } = EXPORT_FORMATS[format]
  return {
    ...file,
    quality,
    resolution: exportSize(canvas, shortSide),
    frameRate: frameRate ?? canvas.fps,
    subtitleMode: burnCaptions ? 'burn' : 'off',
    smartCopy: true,
    colorSpace,
    ...(loudness && { loudness }),
  }
}

/** Whether a transparent canvas needs a colour behind it. */
export function needsMatte({ format, colorSpace }: ExportChoices): boolean {
  const { mode, codec } = EXPORT_FORMATS[format]
  return mode === 'video' && (codec !== 'vp9' || colorSpace !== 'srgb')
}

/** The last choices, as far as this film has them: Display P3 is for projects in Display P3. */
export function choicesFor(
  { colorSpace }: { colorSpace: ExportColorSpace },
  choices: ExportChoices,
): ExportChoices {
  const isOffered = choices.colorSpace !== 'display-p3' || colorSpace === 'display-p3'
  return isOffered ? choices : { ...choices, colorSpace: 'srgb' }
}

/** Ten-bit pictures are written as VP9 in WebM alone. */
export function withColorSpace(choices: ExportChoices, colorSpace: ExportColorSpace): ExportChoices {
  const isTenBit = ['rec2020', 'hdr-pq', 'hdr-hlg'].includes(colorSpace)
  return { ...choices, colorSpace, ...(isTenBit && { format: 'webm' as const }) }
}
