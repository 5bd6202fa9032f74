/**
 * Picks the figures about speed and format out of an export's loosely typed result, leaving
 * undefined whatever is absent or of the wrong type.
 */
interface ExportMetrics {
  codec?: string
  container?: string
  /** The shorter side, as `1080p`. */
  resolution?: string
  fps?: number
  durationMs?: number
  videoSeconds?: number
  /** How fast it was drawn and encoded. */
  framesPerSecond?: number
}

/** What an ended export tells about its speed. */
export function exportMetrics(result: Readonly<Record<string, unknown>>): ExportMetrics {
  const fps = finite(result.fps)
  const durationMs = finite(result.duration_ms)
  const videoSeconds = finite(result.compositionDurationSec)
  // A zero counts as not measured, which also rules out dividing by a duration of zero.
  const isMeasured = fps && durationMs && videoSeconds
  // For 10 seconds at 30 fps done in 7000 ms, 300 frames in 7 seconds give 42.9.
  return {
    codec: text(result.codec),
    container: text(result.container),
    resolution: resolutionLabel(text(result.resolution)),
    fps,
    durationMs,
    videoSeconds,
    framesPerSecond: isMeasured
      ? Math.round(((videoSeconds * fps) / (durationMs / 1000)) * 10) / 10
      : undefined,
  }
}

/**
 * '1920x1080' gives '1080p', and a text without digits gives undefined.
 */
function resolutionLabel(size: string | undefined): string | undefined {
  const sides = size?.match(/\d+/g)?.map(Number)
  return sides && `${Math.min(...sides)}p`
}

function finite(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined
}

function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}
