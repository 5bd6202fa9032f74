/*
 * Turns a requested codec, container and size into settings that the browser can encode, with
 * warnings for a switched codec or a changed size. The request is first completed for its own
 * codec and probed with the size and rate that this gives. If the browser or the container refuses
 * that codec, a second, wider probe finds another and the request is completed anew for it.
 * Warnings come last, from comparing the request with the settings that won. Audio requests skip
 * all of this.
 */
import { containerOfCodec, EXPORT_CONTAINERS, type VideoCodec } from '@quobrix/agent-core/export-formats'
import { createLogger } from '@/base/logger'
import {
  CODEC_LABELS,
  chooseVideoCodec,
  exportVideoRate,
  holdsVideoCodec,
  probeVideoCodecs,
} from '@/media/export/codecs'
import { sizeForCodec } from '@/media/export/render-settings'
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
  const { codec, container } = requested
  const settings = settingsFor(requested, codec, container)
  const { resolution, videoBitrate: bitrate } = settings
  const probe = async (codecs?: VideoCodec[]) =>
    window.__quobrixSupportedCodecsOverride ?? probeVideoCodecs({ ...resolution, bitrate }, codecs)
  // Asking about one codec first spares the wider probe in the usual case. The test override
  // ignores which codecs were asked about, so the answer must still be searched for this one. An
  // encodable codec isn't enough: the container has to hold it too.
  if ((await probe([codec])).includes(codec) && holdsVideoCodec(container, codec)) {
    return { settings, warnings: sizeWarnings(requested, settings) }
  }
  const supported = await probe()
  // A codec that fits the requested container wins. Any other supported codec is taken only when
  // none fits, and then the container changes with it.
  const fallback = chooseVideoCodec(supported, container) ?? chooseVideoCodec(supported)
  if (!fallback) {
    const list = supported.join(', ') || 'none'
    throw new Error(`No supported video codec available (requested ${codec}; browser supports: ${list})`)
  }
  const nextContainer = holdsVideoCodec(container, fallback) ? container : containerOfCodec(fallback)
  const message = `Requested video codec ${codec} is unsupported; using ${fallback}/${nextContainer}`
  log.warn(message, { requested: codec, fallback, container: nextContainer })
  const details = { requestedCodec: codec, effectiveCodec: fallback, effectiveContainer: nextContainer }
  // Built from the request, not from the first settings: their derived bit rate would otherwise
  // count as asked for and stay, though it was worked out for the other codec.
  const switched = settingsFor(requested, fallback, nextContainer)
  return {
    settings: switched,
    warnings: [{ code: 'CODEC_FALLBACK', message, details }, ...sizeWarnings(requested, switched)],
  }
}

/** A rate that was asked for stays. */
function settingsFor(
  requested: EngineRenderSettings,
  codec: VideoCodec,
  container: EngineRenderSettings['container'],
): EngineRenderSettings & { videoBitrate: number } {
  const resolution = sizeForCodec(codec, requested.resolution)
  // The container decides the audio codec, so one given in the request is overwritten.
  const audioCodec = EXPORT_CONTAINERS[container].audioCodec
  const settings = { ...requested, codec, container, resolution, audioCodec }
  // The rate is derived from the completed settings, so it follows the adjusted size and the
  // effective codec.
  return { ...settings, videoBitrate: requested.videoBitrate ?? exportVideoRate(settings).videoBitrate }
}

function sizeWarnings(requested: EngineRenderSettings, settings: EngineRenderSettings): RenderWarning[] {
  const [asked, written] = [requested, settings].map(
    ({ resolution: { width, height } }) => `${width} × ${height}`,
  )
  if (asked === written) return []
  const message = `${CODEC_LABELS[settings.codec]} needs an even width and height: the film is ${written} instead of ${asked}.`
  return [{ code: 'SIZE_ROUNDED', message }]
}
