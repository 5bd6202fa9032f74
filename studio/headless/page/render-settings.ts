import { createLogger } from '@/base/logger'
import {
  audioCodecOfContainer,
  chooseVideoCodec,
  containerOfCodec,
  exportVideoRate,
  holdsVideoCodec,
  probeVideoCodecs,
} from '@/media/export/codecs'
import type { VideoCodec } from '@/media/records'
import type { EngineRenderSettings, RenderWarning } from '../records'

declare global {
  interface Window {
    /** What tests say that this browser encodes. */
    __quobrixSupportedCodecsOverride?: VideoCodec[]
  }
}

const log = createLogger('RenderSettings')

/** Settings that this browser can encode, with the bit rate of the studio's own exports where none is given. */
export async function resolveRenderSettings(
  requested: EngineRenderSettings,
): Promise<{ settings: EngineRenderSettings; warnings: RenderWarning[] }> {
  if (requested.mode === 'audio') return { settings: { ...requested }, warnings: [] }
  const settings = withRate(requested, requested)
  const { codec, container, resolution, videoBitrate: bitrate } = settings
  const supported =
    window.__quobrixSupportedCodecsOverride ?? (await probeVideoCodecs({ ...resolution, bitrate }))
  if (supported.includes(codec) && holdsVideoCodec(container, codec)) {
    return { settings: { ...settings, audioCodec: audioCodecOfContainer(container) }, warnings: [] }
  }
  const fallback = chooseVideoCodec(supported, container) ?? chooseVideoCodec(supported)
  if (!fallback) {
    const list = supported.join(', ') || 'none'
    throw new Error(`No supported video codec available (requested ${codec}; browser supports: ${list})`)
  }
  const nextContainer = containerOfCodec(fallback)
  const message = `Requested video codec ${codec} is unsupported; using ${fallback}/${nextContainer}`
  log.warn(message, { requested: codec, fallback, container: nextContainer })
  const details = { requestedCodec: codec, effectiveCodec: fallback, effectiveContainer: nextContainer }
  return {
    settings: withRate(requested, {
      ...settings,
      codec: fallback,
      container: nextContainer,
      audioCodec: audioCodecOfContainer(nextContainer),
    }),
    warnings: [{ code: 'CODEC_FALLBACK', message, details }],
  }
}

/** A rate that was asked for stays. */
function withRate(
  { videoBitrate }: EngineRenderSettings,
  settings: EngineRenderSettings,
): EngineRenderSettings & { videoBitrate: number } {
  return { ...settings, videoBitrate: videoBitrate ?? exportVideoRate(settings).videoBitrate }
}
