import { transitionSpan } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'

type PlacedClip = Pick<TimelineItem, 'from' | 'durationInFrames'>

/** Pixels of the track's content; the cut counts from the left edge of the box. */
export interface TransitionBoxGeometry {
  left: number
  width: number
  cutOffset: number
}

const NARROWEST_BOX_PX = 10

/** Short transitions are drawn wider than they are, but not beyond their clips. */
export function transitionBoxGeometry(
  {
    leftClip,
    rightClip,
    previewDuration,
    alignment,
    fps,
  }: {
    leftClip: PlacedClip
    rightClip: PlacedClip
    previewDuration: number
    alignment: number
    fps: number
  },
  pixelsPerSecond: number,
): TransitionBoxGeometry {
  const toPixels = (frame: number) => (frame / fps) * pixelsPerSecond
  const { leftFrame, rightFrame } = transitionSpan(leftClip, rightClip, previewDuration, alignment)
  const start = toPixels(leftFrame)
  const naturalWidth = toPixels(rightFrame) - start
  const clipsStart = Math.round(toPixels(leftClip.from))
  const clipsEnd = Math.round(toPixels(rightClip.from + rightClip.durationInFrames))
  const leftEnd = leftClip.from + leftClip.durationInFrames
  const cut = Math.abs(leftEnd - rightClip.from) <= 1 ? rightClip.from : leftEnd

  const width = Math.min(
    Math.max(naturalWidth, NARROWEST_BOX_PX),
    Math.max(naturalWidth, clipsEnd - clipsStart),
  )
  const wanted = naturalWidth >= width ? start : Math.round(start + (naturalWidth - width) / 2)
  const left = Math.max(clipsStart, Math.min(wanted, clipsEnd - width))
  return { left, width, cutOffset: Math.round(toPixels(cut)) - left }
}

/** The halves on both sides of the cut can be pressed apart; each is at least a third of the box. */
export function applyTransitionBox(
  { style }: HTMLElement,
  { left, width, cutOffset }: TransitionBoxGeometry,
): void {
  const border = Math.max(width / 3, Math.min((2 * width) / 3, cutOffset))
  style.left = `${left}px`
  style.width = `${width}px`
  style.setProperty('--transition-left-select-width', `${border}px`)
  style.setProperty('--transition-right-select-left', `${border}px`)
  style.setProperty('--transition-right-select-width', `${width - border}px`)
}
