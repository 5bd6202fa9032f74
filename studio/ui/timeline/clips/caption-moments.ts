import type { MouseEvent, SyntheticEvent } from 'react'
import { clampUnit } from '@/base/clamp'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionCue, CaptionItem } from '@/document/records'
import { frameOfCueTime } from '@/document/values/cue-times'
import { parseSubtitleMarkup } from '@/text/captions/markup'
import { CaptionSelectionStore } from '@/ui/panels/captions/caption-selection'

/** A line or a word; seconds from the captions' first frame. */
interface CaptionMoment {
  startSeconds: number
  endSeconds: number
}

/** Selects the captions with this line or word, and goes to the frame under the pointer. */
export function showCaptionMoment(
  event: MouseEvent<HTMLElement>,
  item: CaptionItem,
  { startSeconds, endSeconds }: CaptionMoment,
  fps: number,
  place: { cueId: string; wordId?: string },
): void {
  event.stopPropagation()
  const { left, width } = event.currentTarget.getBoundingClientRect()
  // The keyboard has no place on the chip.
  const share = event.detail === 0 || width === 0 ? 0 : (event.clientX - left) / width
  const seconds = startSeconds + clampUnit(share) * (endSeconds - startSeconds)
  SelectionStore.getState().selectItems([item.id])
  CaptionSelectionStore.getState().select({ captionId: item.id, ...place })
  const frame = Math.max(frameOfCueTime(startSeconds, fps), Math.floor(seconds * fps))
  PlaybackStore.getState().setCurrentFrame(item.from + frame)
}

/** No drag of the clip begins here. */
export function keepFromClip(event: SyntheticEvent): void {
  event.stopPropagation()
}

export function placeInCaptions(
  item: CaptionItem,
  { startSeconds, endSeconds }: CaptionMoment,
  fps: number,
): { left: string; width: string } {
  const seconds = item.durationInFrames / fps
  return {
    left: `${(100 * startSeconds) / seconds}%`,
    width: `calc(${(100 * (endSeconds - startSeconds)) / seconds}% - 2px)`,
  }
}

/** What a line says, without its markup. */
export function captionChipText({ emoji, text }: CaptionCue): string {
  const { plainText } = parseSubtitleMarkup(text)
  return emoji ? `${emoji} ${plainText}` : plainText
}
