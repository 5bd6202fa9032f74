/*
 * Turns markers, in and out points and a last frame into places between 0 and 1 along a ruler. One
 * inner function clamps a frame to the ruler and divides it by the length, so all ratios share a
 * scale. The markers passed in are copied, not changed.
 */
import type { Marker } from '@/document/records'

interface RulerPoint {
  frame: number
  /** Of the ruler's length. */
  positionRatio: number
}

export interface NavigatorRulerModel {
  maxFrame: number
  inPoint: RulerPoint | null
  outPoint: RulerPoint | null
  /** Only where the out point lies behind the in point. */
  ioRange: { inFrame: number; outFrame: number; startRatio: number; endRatio: number } | null
  /**
   * In order of frame, then id. Their `frame` is the rounded and clamped one; markers without a
   * finite frame are left out.
   */
  markers: (Marker & RulerPoint)[]
}

export function navigatorRulerModel(
  markers: readonly Marker[],
  inPoint: number | null,
  outPoint: number | null,
  lastFrame: number,
): NavigatorRulerModel {
  // Never below 1, as it is the divisor of every ratio.
  const maxFrame = Number.isFinite(lastFrame) ? Math.max(1, Math.trunc(lastFrame)) : 1
  const place = (wanted: number): RulerPoint => {
    const frame = Math.min(maxFrame, Math.max(0, wanted))
    return { frame, positionRatio: frame / maxFrame }
  }
  const start = inPoint === null ? null : place(inPoint)
  const end = outPoint === null ? null : place(outPoint)
  // Compared after clamping: points at 320 and 400 on a ruler of 300 both land on 300 and make no
  // range.
  const hasRange = start !== null && end !== null && end.frame > start.frame
  return {
    maxFrame,
    inPoint: start,
    outPoint: end,
    ioRange: hasRange
      ? {
          inFrame: start.frame,
          outFrame: end.frame,
          startRatio: start.positionRatio,
          endRatio: end.positionRatio,
        }
      : null,
    markers: markers
      .filter(({ frame }) => Number.isFinite(frame))
      .map((marker) => ({ ...marker, ...place(Math.round(marker.frame)) }))
      .sort((a, b) => a.frame - b.frame || a.id.localeCompare(b.id)),
  }
}
