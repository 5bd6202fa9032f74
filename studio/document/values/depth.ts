import { shortTextHash } from '@/base/text-hash'
import { clipSourceSeconds } from '../core/source-window'
import type { DepthSettings, TimelineItem, VisionJob, VisionWork } from '../records'

const DEPTH_MODEL = 'depth-anything-v2-small-fp16-518'

/** Raise it when stored depth maps no longer fit. */
const DEPTH_VERSION = 1

const PRESETS: Record<DepthSettings['mode'], Omit<DepthSettings, 'mode'>> = {
  blur: { focus: 1, range: 0.2, amount: 24 },
  fog: { focus: 0.6, range: 0.5, amount: 0.8, color: '#c8d2dc' },
  matte: { focus: 1, range: 0.4, amount: 0.1 },
}

/** px of blur, and the share of fog or softness. */
const LARGEST_AMOUNT: Record<DepthSettings['mode'], number> = { blur: 200, fog: 1, matte: 1 }

/** Only a video with media has a depth to work on. */
export function depthSettingsOf(item: TimelineItem): DepthSettings | undefined {
  return item.type === 'video' && item.mediaId && item.depth ? normalizeDepthSettings(item.depth) : undefined
}

/** Within its limits, with the mode's presets for what is missing. */
export function normalizeDepthSettings(settings: Partial<DepthSettings>): DepthSettings {
  const mode = settings.mode && Object.hasOwn(PRESETS, settings.mode) ? settings.mode : 'blur'
  const preset = PRESETS[mode]
  return {
    mode,
    focus: within(settings.focus, 1, preset.focus),
    range: within(settings.range, 1, preset.range),
    amount: within(settings.amount, LARGEST_AMOUNT[mode], preset.amount),
    ...(mode === 'fog' && { color: settings.color ?? preset.color }),
    ...(mode === 'matte' && settings.invert && { invert: true }),
  }
}

/** The depth map that a clip needs; its stored result is found by the key. */
export function depthJobFor(item: TimelineItem, fps: number): VisionJob | undefined {
  if (!item.mediaId || !depthSettingsOf(item)) return undefined
  const range = clipSourceSeconds(item, fps)
  const job: VisionWork = { op: 'depth', model: DEPTH_MODEL, ...range, fps: item.sourceFps ?? fps }
  return { mediaId: item.mediaId, key: `depth-${shortTextHash(JSON.stringify([DEPTH_VERSION, job]))}`, job }
}

function within(value: number | undefined, high: number, fallback: number): number {
  return value !== undefined && Number.isFinite(value) ? Math.min(high, Math.max(0, value)) : fallback
}
