/*
 * Draws the fades of a clip and the handles that change them. A fade can run across several
 * pieces, so both parts first find the first and last piece, pass them through `useTriedValues`,
 * and then work out what falls on this one. Pressing a handle starts a drag in `fade-drag`.
 */
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { fadeInCurveValue, fadeOutCurveValue } from '@/document/values/fades'
import { startFadeCurveDrag, startFadeDrag } from './fade-drag'
import { type ClipFade, clipFades, type FadeEnds, fadeEndsOf, fadeOutline } from './fade-shapes'
import { useTriedValues } from './tried-values'

/** Shades what the fades take away. Its drawing counts in frames, so a zoom leaves it alone. */
export function ClipFades({ item, fps }: { item: TimelineItem; fps: number }) {
  // The outline counts frames from the start of the first piece. If that starts at 100 and this
  // one at 160 with 50 frames, the view box shows 60 to 110.
  const ends = useFadeEnds(item, fps)
  const outline = fadeOutline(item, fps, ends)
  if (!outline) return null
  return (
    <svg
      className="quobrix-clip-fades"
      viewBox={`${item.from - ends.first.from} 0 ${item.durationInFrames} 100`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <path d={outline} />
    </svg>
  )
}

export function FadeHandles({ item, fps }: { item: TimelineItem; fps: number }) {
  // Keys name the end of the fade, so a handle remains the same element while its length changes.
  const fades = clipFades(item, fps, useFadeEnds(item, fps))
  return fades?.map((fade) => <FadeHandle key={fade.handle} item={item} fade={fade} />)
}

function useFadeEnds(item: TimelineItem, fps: number): FadeEnds {
  // Each end is selected on its own, so the hook yields the item itself and not the pair around
  // it.
  const first = useStore(ItemsStore, () => fadeEndsOf(item, fps).first)
  const last = useStore(ItemsStore, () => fadeEndsOf(item, fps).last)
  return { first: useTriedValues(first), last: useTriedValues(last) }
}

/** On the piece in which the fade ends, or in which the one at the end begins. */
function FadeHandle({ item, fade }: { item: TimelineItem; fade: ClipFade }) {
  const { handle, frames, span, curve, curveX, curveFields } = fade
  // Turns progress through the fade into a share of this piece's width. For a fade-in of 20 frames
  // on a span from 100, the end is at 120: 0.4 of a piece from 100 with 50 frames, but -0.6 of the
  // next from 150, which therefore shows no handle.
  const shareAt = (progress: number) => {
    const inside = handle === 'in' ? frames * progress : span.durationInFrames - frames * (1 - progress)
    return (span.from + inside - item.from) / item.durationInFrames
  }
  const isOnClip = (share: number) => share >= 0 && share <= 1
  // A fade-in is dragged by its end and a fade-out by its beginning. A fade of no length still has
  // this handle, at the clip's edge, but no curve handle.
  const edge = shareAt(handle === 'in' ? 1 : 0)
  const bend = shareAt(curveX)
  const level = handle === 'in' ? fadeInCurveValue : fadeOutCurveValue
  return (
    <>
      {isOnClip(edge) && (
        <span
          className="quobrix-fade-handle"
          data-fade={handle}
          style={{ left: `clamp(14px, ${100 * edge}%, 100% - 14px)` }}
          onPointerDown={(event) => startFadeDrag(event, fade)}
        />
      )}
      {curveFields && frames > 0 && isOnClip(bend) && (
        <span
          className="quobrix-fade-handle"
          data-fade-curve={handle}
          style={{ left: `${100 * bend}%`, top: `${100 - 100 * level(curveX, curve, curveX)}%` }}
          onPointerDown={(event) => startFadeCurveDrag(event, item, fade)}
        />
      )}
    </>
  )
}
