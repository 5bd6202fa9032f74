import { soundRunOf } from '@/audio/mixdown/fade-runs'
import { firstOf, lastOf } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { shownRunOf } from '@/document/core/piece-runs'
import type { TimelineItem } from '@/document/records'
import { FADE_CURVE_X, fadeItemTypes } from '@/document/values/fades'
import { fadeCurvePath } from '@/editing/interaction/pointer-intents'

export interface ClipFade {
  handle: 'in' | 'out'
  frames: number
  /** Up to where the other fade begins. */
  longest: number
  /** Whose fade it is: where it runs over cuts, the first piece or the last one. */
  clipId: string
  /** What it lies in, over those cuts. */
  span: Pick<TimelineItem, 'from' | 'durationInFrames'>
  lengthField: 'fadeIn' | 'fadeOut' | 'audioFadeIn' | 'audioFadeOut'
  curve: number
  curveX: number
  /** Pictures fade in a straight line. */
  curveFields?: {
    curve: 'audioFadeInCurve' | 'audioFadeOutCurve'
    curveX: 'audioFadeInCurveX' | 'audioFadeOutCurveX'
  }
}

/** The first and the last of the pieces that fade as one clip. */
export interface FadeEnds {
  first: TimelineItem
  last: TimelineItem
}

/** A clip that is being moved or trimmed stands alone. */
export function fadeEndsOf(item: TimelineItem, fps: number): FadeEnds {
  const { items, itemById } = ItemsStore.getState()
  const stored = itemById.get(item.id)
  const isInPlace = stored?.from === item.from && stored.durationInFrames === item.durationInFrames
  const run = isInPlace && (item.type === 'audio' ? soundRunOf : shownRunOf)(item, items, fps)
  return run ? { first: firstOf(run), last: lastOf(run) } : { first: item, last: item }
}

/** The fades that the clip plays a part of, else those that it may have of its own; null for what cannot fade. */
export function clipFades(item: TimelineItem, fps: number, ends: FadeEnds): [ClipFade, ClipFade] | null {
  const own = fadesWithin({ first: item, last: item }, fps)
  const shared = fadesWithin(ends, fps)
  if (!own || !shared) return null
  const [fadeIn, fadeOut] = shared
  return [
    fadeIn.span.from + fadeIn.frames > item.from ? fadeIn : own[0],
    itemEnd(fadeOut.span) - fadeOut.frames < itemEnd(item) ? fadeOut : own[1],
  ]
}

/** What the fades take away from the clip, as an SVG path in frames of their span across and percent down. */
export function fadeOutline(item: TimelineItem, fps: number, ends: FadeEnds): string {
  const { first, last } = ends
  if (!first.fadeIn && !last.fadeOut && !first.audioFadeIn && !last.audioFadeOut) return ''
  const fades = clipFades(item, fps, ends) ?? []
  return fades
    .filter((fade) => fade.frames > 0)
    .map(({ handle, frames, span, curve, curveX }) =>
      fadeCurvePath({ handle, fadePixels: frames, clipWidthPixels: span.durationInFrames, curve, curveX }),
    )
    .join(' ')
}

function fadesWithin({ first, last }: FadeEnds, fps: number): [ClipFade, ClipFade] | null {
  const span = { from: first.from, durationInFrames: itemEnd(last) - first.from }
  const framesOf = (seconds = 0) => Math.min(span.durationInFrames, secondsToFrames(seconds, fps))
  const isSound = first.type === 'audio'
  if (!isSound && !fadeItemTypes.has(first.type)) return null
  const inFrames = framesOf(isSound ? first.audioFadeIn : first.fadeIn)
  const outFrames = framesOf(isSound ? last.audioFadeOut : last.fadeOut)
  const fadeAt = (handle: ClipFade['handle'], clip: TimelineItem, frames: number, otherFrames: number) => ({
    handle,
    frames,
    longest: span.durationInFrames - otherFrames,
    clipId: clip.id,
    span,
  })
  const fadeIn = fadeAt('in', first, inFrames, outFrames)
  const fadeOut = fadeAt('out', last, outFrames, inFrames)
  if (!isSound) {
    const straight = { curve: 0, curveX: FADE_CURVE_X.default }
    return [
      { ...fadeIn, lengthField: 'fadeIn', ...straight },
      { ...fadeOut, lengthField: 'fadeOut', ...straight },
    ]
  }
  return [
    {
      ...fadeIn,
      lengthField: 'audioFadeIn',
      curve: first.audioFadeInCurve ?? 0,
      curveX: first.audioFadeInCurveX ?? FADE_CURVE_X.default,
      curveFields: { curve: 'audioFadeInCurve', curveX: 'audioFadeInCurveX' },
    },
    {
      ...fadeOut,
      lengthField: 'audioFadeOut',
      curve: last.audioFadeOutCurve ?? 0,
      curveX: last.audioFadeOutCurveX ?? FADE_CURVE_X.default,
      curveFields: { curve: 'audioFadeOutCurve', curveX: 'audioFadeOutCurveX' },
    },
  ]
}
