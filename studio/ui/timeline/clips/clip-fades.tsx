import type { TimelineItem } from '@/document/records'
import { fadeInCurveValue, fadeOutCurveValue } from '@/document/values/fades'
import { startFadeCurveDrag, startFadeDrag } from './fade-drag'
import { type ClipFade, clipFades, fadeOutline } from './fade-shapes'

/** Shades what the fades take away. Its drawing counts in frames, so a zoom leaves it alone. */
export function ClipFades({ item, fps }: { item: TimelineItem; fps: number }) {
  const outline = fadeOutline(item, fps)
  if (!outline) return null
  return (
    <svg
      className="quobrix-clip-fades"
      viewBox={`0 0 ${item.durationInFrames} 100`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <path d={outline} />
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
