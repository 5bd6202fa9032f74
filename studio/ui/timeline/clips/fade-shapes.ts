import { secondsToFrames } from '@/base/seconds-to-frames'
import type { TimelineItem } from '@/document/records'
import { FADE_CURVE_X, fadeItemTypes } from '@/document/values/fades'
import { fadeCurvePath } from '@/editing/interaction/pointer-intents'

export interface ClipFade {
  handle: 'in' | 'out'
  frames: number
  lengthField: 'fadeIn' | 'fadeOut' | 'audioFadeIn' | 'audioFadeOut'
  curve: number
  curveX: number
  /** Pictures fade in a straight line. */
  curveFields?: {
    curve: 'audioFadeInCurve' | 'audioFadeOutCurve'
    curveX: 'audioFadeInCurveX' | 'audioFadeOutCurveX'
  }
}

/** The fade at the start and the one at the end; null for what cannot fade. */
export function clipFades(item: TimelineItem, fps: number): [ClipFade, ClipFade] | null {
  const framesOf = (seconds = 0) => Math.min(item.durationInFrames, secondsToFrames(seconds, fps))
  if (item.type === 'audio') {
    return [
      {
        handle: 'in',
        frames: framesOf(item.audioFadeIn),
        lengthField: 'audioFadeIn',
        curve: item.audioFadeInCurve ?? 0,
        curveX: item.audioFadeInCurveX ?? FADE_CURVE_X.default,
        curveFields: { curve: 'audioFadeInCurve', curveX: 'audioFadeInCurveX' },
      },
      {
        handle: 'out',
        frames: framesOf(item.audioFadeOut),
        lengthField: 'audioFadeOut',
        curve: item.audioFadeOutCurve ?? 0,
        curveX: item.audioFadeOutCurveX ?? FADE_CURVE_X.default,
        curveFields: { curve: 'audioFadeOutCurve', curveX: 'audioFadeOutCurveX' },
      },
    ]
  }
  if (!fadeItemTypes.has(item.type)) return null
  const straight = { curve: 0, curveX: FADE_CURVE_X.default }
  return [
    { handle: 'in', frames: framesOf(item.fadeIn), lengthField: 'fadeIn', ...straight },
    { handle: 'out', frames: framesOf(item.fadeOut), lengthField: 'fadeOut', ...straight },
  ]
}

/** What the fades take away, as an SVG path in frames across and percent down; empty without one. */
export function fadeOutline(item: TimelineItem, fps: number): string {
  if (!item.fadeIn && !item.fadeOut && !item.audioFadeIn && !item.audioFadeOut) return ''
  const fades = clipFades(item, fps) ?? []
  return fades
    .filter((fade) => fade.frames > 0)
    .map(({ handle, frames, curve, curveX }) =>
      fadeCurvePath({ handle, fadePixels: frames, clipWidthPixels: item.durationInFrames, curve, curveX }),
    )
    .join(' ')
}
