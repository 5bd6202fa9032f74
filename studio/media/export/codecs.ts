import {
  EXPORT_CONTAINERS,
  type ExportContainer,
  VIDEO_CONTAINERS,
  type VideoCodec,
} from '@quobrix/agent-core/export-formats'
import { canEncodeVideo, Quality } from 'mediabunny'
import type { RenderSettings } from '../records'

export const CODEC_LABELS: Record<VideoCodec, string> = {
  avc: 'H.264',
  hevc: 'H.265',
  vp9: 'VP9',
  vp8: 'VP8',
  av1: 'AV1',
}

const CODECS_BY_CONTAINER: Partial<Record<string, { codecs: readonly VideoCodec[] }>> = VIDEO_CONTAINERS
/** The best first. */
const CODECS: readonly VideoCodec[] = ['avc', 'vp9', 'hevc', 'av1', 'vp8']

const MP4_CODEC_STRINGS: Partial<Record<VideoCodec, string>> = {
  avc: 'avc1.42E01E',
  hevc: 'hvc1.1.6.L93.B0',
}
const WEBM_CODEC_STRINGS: Partial<Record<VideoCodec, string>> = {
  vp8: 'vp8',
  vp9: 'vp09.00.10.08',
  av1: 'av01.0.04M.08',
}
const CODEC_STRINGS: Partial<Record<string, Partial<Record<VideoCodec, string>>>> = {
  mp4: MP4_CODEC_STRINGS,
  mov: MP4_CODEC_STRINGS,
  webm: WEBM_CODEC_STRINGS,
  mkv: WEBM_CODEC_STRINGS,
}

/** VP9 with ten bits, for pictures up to 4K. */
export const TEN_BIT_CODEC = 'vp09.02.51.10'

/** Bits that H.264 needs for a pixel of ordinary footage. */
const BITS_A_PIXEL: Record<RenderSettings['quality'], number> = {
  low: 0.05,
  medium: 0.1,
  high: 0.17,
  ultra: 0.3,
}
const CODEC_EFFICIENCY: Record<VideoCodec, number> = { avc: 1, vp8: 1, vp9: 0.7, hevc: 0.65, av1: 0.55 }
const LOWEST_BITRATE = 250_000
const HIGHEST_BITRATE = 200_000_000

/** What the browser encodes, the best first. */
export async function probeVideoCodecs(
  { width, height, bitrate }: { width: number; height: number; bitrate: number },
  codecs: readonly VideoCodec[] = CODECS,
): Promise<VideoCodec[]> {
  const quality = new Quality({ bitrate })
  const answers = await Promise.all(
    codecs.map((codec) => canEncodeVideo(codec, { width, height, quality }).catch(() => false)),
  )
  return codecs.filter((_, index) => answers[index])
}

/** The one codec that films with ten bits are written in; none where it has only eight. */
export async function probeTenBitCodec(): Promise<VideoCodec[]> {
  const isSupported = await canEncodeVideo('vp9', { fullCodecString: TEN_BIT_CODEC }).catch(() => false)
  return isSupported ? ['vp9'] : []
}

/** The best one for a container, or for any. */
export function chooseVideoCodec(supported: readonly VideoCodec[], container?: string): VideoCodec | null {
  const wanted = container === undefined ? CODECS : (CODECS_BY_CONTAINER[container]?.codecs ?? [])
  return wanted.find((codec) => supported.includes(codec)) ?? null
}

export function holdsVideoCodec(container: string, codec: VideoCodec): boolean {
  return CODECS_BY_CONTAINER[container]?.codecs.includes(codec) ?? false
}

/** Bits a second from quality and size. */
export function exportVideoRate({
  quality,
  codec,
  resolution,
  fps,
}: Pick<RenderSettings, 'quality' | 'codec' | 'resolution' | 'fps'>): { videoBitrate: number } {
  const pixels = resolution.width * resolution.height * fps
  const wanted = Math.round(pixels * BITS_A_PIXEL[quality] * CODEC_EFFICIENCY[codec])
  return { videoBitrate: Math.min(HIGHEST_BITRATE, Math.max(LOWEST_BITRATE, wanted)) }
}

/** The codec is named in general terms, whatever profile the encoder chose. */
export function exportMimeType(container: ExportContainer, codec?: VideoCodec): string {
  const { mimeType } = EXPORT_CONTAINERS[container] ?? EXPORT_CONTAINERS.mp4
  const codecString = codec && CODEC_STRINGS[container]?.[codec]
  return codecString ? `${mimeType}; codecs="${codecString}"` : mimeType
}
