/*
 * Turns the choices for an export into full render settings and tells what in them cannot work.
 * The codec and container are settled first, then withCodec derives the audio codec, size and
 * video rate from them; going through it again after a change of codec keeps these in step.
 * Impossible values are not refused on the way: renderSettingsProblem judges the result and names
 * the first problem it finds.
 */
import {
  containerOfCodec,
  EXPORT_CONTAINERS,
  type ExportContainer,
  type VideoCodec,
} from '@quobrix/agent-core/export-formats'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { Size } from '@/base/geometry'
import { newReason } from '@/base/text-error'
import type { ExportColorSpace, ExportSettings, RenderSettings } from '../records'
import { exportVideoRate } from './codecs'

const AUDIO_BITRATE = 192_000

const FASTEST_FPS = 240
const LARGEST_SIDE = 16_384

export function isTenBit(colorSpace: ExportColorSpace): boolean {
  return colorSpace === 'rec2020' || colorSpace === 'hdr-pq' || colorSpace === 'hdr-hlg'
}

/** Elsewhere highlights are rolled off towards white. */
export function holdsLightAboveWhite(colorSpace: ExportColorSpace): boolean {
  return colorSpace === 'hdr-pq' || colorSpace === 'hdr-hlg'
}

/** Of an export whose longer side is at most so long. */
export function sizeWithin(canvas: Size, longEdge: number): Size {
  // The edge is made even first: 1281 counts as 1280, which turns 1920 × 1080 into 1280 × 720. A
  // canvas that is already smaller comes back as it is.
  return scaledSize(canvas, (longEdge - (longEdge % 2)) / Math.max(canvas.width, canvas.height))
}

/** Never enlarged; scaled sides are even, as most codecs pair their pixels. */
export function scaledSize({ width, height }: Size, scale: number): Size {
  if (scale >= 1) return { width, height }
  // Halves, rounds and doubles: a side of 135 at 0.5 is 67.5 and becomes 68. No side falls below
  // 2.
  const toEven = (side: number) => Math.max(2, 2 * Math.round((side * scale) / 2))
  return { width: toEven(width), height: toEven(height) }
}

/** Before anybody asked what this browser can write. */
export function buildRenderSettings(choices: ExportSettings, fps: number): RenderSettings {
  const { mode, quality, videoContainer, colorSpace = 'srgb' } = choices
  const wanted = choices.codec === 'h264' ? 'avc' : choices.codec
  // Ten-bit colour overrides the chosen codec but not a chosen container, so a mismatch is left
  // for renderSettingsProblem to report.
  const codec = isTenBit(colorSpace) ? 'vp9' : wanted
  const container =
    mode === 'audio' ? (choices.audioContainer ?? 'mp3') : (videoContainer ?? containerOfCodec(codec))
  // The videoBitrate of 0 only fills the field until withCodec works out the rate. A frameRate of
  // 0 falls back to that of the timeline.
  return withCodec(
    {
      mode,
      codec,
      quality,
      container,
      audioCodec: EXPORT_CONTAINERS[container].audioCodec,
      resolution: choices.resolution,
      fps: choices.frameRate || fps,
      videoBitrate: 0,
      audioBitrate: AUDIO_BITRATE,
      subtitleMode: mode === 'audio' ? 'off' : (choices.subtitleMode ?? 'burn'),
      colorSpace,
      ...(choices.smartCopy && mode === 'video' && { smartCopy: true }),
    },
    codec,
    container,
  )
}

/** With the size and bitrate that go with the codec. */
export function withCodec(
  settings: RenderSettings,
  codec: VideoCodec,
  container: ExportContainer,
): RenderSettings {
  const resolution = sizeForCodec(codec, settings.resolution)
  const next = {
    ...settings,
    codec,
    container,
    audioCodec: EXPORT_CONTAINERS[container].audioCodec,
    resolution,
  }
  // Worked out from next, so that the rate fits the new codec and the evened size, and spread last
  // to replace the old values.
  return { ...next, ...exportVideoRate(next) }
}

/** H.264 and H.265 pair their pixels. */
export function sizeForCodec(codec: VideoCodec, size: Size): Size {
  if (codec !== 'avc' && codec !== 'hevc') return size
  // Rounds up, so 1079 becomes 1080, and an even side stays as it is.
  return { width: Math.ceil(size.width / 2) * 2, height: Math.ceil(size.height / 2) * 2 }
}

/** Null when the settings hold together. */
export function renderSettingsProblem(settings: RenderSettings): Reason | null {
  // Size, rate and colour are not looked at for a file without a picture.
  if (settings.mode === 'audio') return null
  const { resolution, fps, colorSpace, container } = settings
  const sides = [resolution.width, resolution.height]
  if (!sides.every((side) => Number.isInteger(side) && side >= 2 && side <= LARGEST_SIDE)) {
    return newReason('errors.exportSize', { count: LARGEST_SIDE })
  }
  // Phrased as a negated range so that NaN, which fails both comparisons, is refused too.
  if (!(fps >= 1 && fps <= FASTEST_FPS)) return newReason('errors.exportRate', { count: FASTEST_FPS })
  if (!isTenBit(colorSpace)) return null
  if (container !== 'webm') return newReason('errors.exportColorFormat')
  // Odd sides can get this far, since sizeForCodec evens them for avc and hevc only.
  if (sides.some((side) => side % 2 === 1)) return newReason('errors.exportEvenSize')
  return null
}
