/*
 * Converts between frames and pixels at the current frame rate and zoom, without rounding: at 25
 * fps and 100 px per second, frame 50 lies at 200.
 */
import { useTimelineStore } from '@/document/core/timeline-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'

export const PIXELS_PER_SECOND_AT_LEVEL_1 = 100

export function frameToPixels(frame: number): number {
  return (frame / useTimelineStore.getState().fps) * TimelineZoomStore.getState().pixelsPerSecond
}

export function pixelsToFrame(pixels: number): number {
  return (pixels / TimelineZoomStore.getState().pixelsPerSecond) * useTimelineStore.getState().fps
}
