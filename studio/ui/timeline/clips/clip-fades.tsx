import type { TimelineItem } from '@/document/records'
import { FADE_CURVE_X, fadeInCurveValue, fadeItemTypes, fadeOutCurveValue } from '@/document/values/fades'
import { fadeCurvePath } from '@/editing/interaction/pointer-intents'
import { startFadeCurveDrag, startFadeDrag } from './fade-drag'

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
function clipFades(item: TimelineItem, fps: number): [ClipFade, ClipFade] | null {
  const framesOf = (seconds = 0) => Math.min(item.durationInFrames, Math.round(seconds * fps))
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

/** Shades what the fades take away. Its drawing counts in frames, so a zoom leaves it alone. */
export function ClipFades({ item, fps }: { item: TimelineItem; fps: number }) {
  const fades = clipFades(item, fps)?.filter((fade) => fade.frames > 0)
  if (!fades?.length) return null
  const length = item.durationInFrames
  const outline = fades.map(({ handle, frames, curve, curveX }) =>
    fadeCurvePath({ handle, fadePixels: frames, clipWidthPixels: length, curve, curveX }),
  )
  return (
    <svg
      className="quobrix-clip-fades"
      viewBox={`0 0 ${length} 100`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <path d={outline.join(' ')} />
    </svg>
  )
}

export function FadeHandles({ item, fps }: { item: TimelineItem; fps: number }) {
  const fades = clipFades(item, fps)
  return fades?.map((fade, at) => (
    <FadeHandle key={fade.handle} item={item} fade={fade} other={fades[1 - at]!} />
  ))
}

function FadeHandle({ item, fade, other }: { item: TimelineItem; fade: ClipFade; other: ClipFade }) {
  const { handle, frames, curve, curveX, curveFields } = fade
  const shareAt = (progress: number) => {
    const inside = handle === 'in' ? frames * progress : item.durationInFrames - frames * (1 - progress)
    return `${(100 * inside) / item.durationInFrames}%`
  }
  const level = handle === 'in' ? fadeInCurveValue : fadeOutCurveValue
  return (
    <>
      <span
        className="quobrix-fade-handle"
        data-fade={handle}
        style={{ left: `clamp(14px, ${shareAt(handle === 'in' ? 1 : 0)}, 100% - 14px)` }}
        onPointerDown={(event) => startFadeDrag(event, item, fade, other)}
      />
      {curveFields && frames > 0 && (
        <span
          className="quobrix-fade-handle"
          data-fade-curve={handle}
          style={{ left: shareAt(curveX), top: `${100 - 100 * level(curveX, curve, curveX)}%` }}
          onPointerDown={(event) => startFadeCurveDrag(event, item, fade)}
        />
      )}
    </>
  )
}
