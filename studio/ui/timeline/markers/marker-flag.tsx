/*
 * Draws one marker as a flag button, with an extra span when the marker has a length. Position and
 * width are CSS expressions over a custom property that holds the percentage per frame, so a
 * change of that property needs no render here. Presses and double clicks go to the caller's
 * handlers, and memo skips the render while the props stay the same.
 */
import { memo, type PointerEvent } from 'react'
import type { Marker } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { markerTooltip } from './marker-text'

interface MarkerFlagProps {
  marker: Marker
  name: string
  isSelected: boolean
  onPress(event: PointerEvent<HTMLElement>, marker: Marker): void
  onOpen(markerId: string): void
}

/** Stands in the ruler's content layer, so that a zoom moves it without drawing it again. */
export const MarkerFlag = memo(function MarkerFlag({
  marker,
  name,
  isSelected,
  onPress,
  onOpen,
}: MarkerFlagProps) {
  const translate = useTranslate()
  // A marker without a length counts as 0 frames: its box has no width and the span is left out.
  const { id, frame, durationInFrames = 0, color, clipId } = marker
  return (
    <div
      className="quobrix-marker"
      data-selected={isSelected}
      style={{
        color,
        left: `calc(${frame} * var(--timeline-percent-per-frame))`,
        width: `calc(${durationInFrames} * var(--timeline-percent-per-frame))`,
      }}
    >
      {durationInFrames > 0 && <span className="quobrix-marker-span" />}
      <button
        type="button"
        className="quobrix-marker-flag"
        data-marker-id={id}
        data-tooltip={markerTooltip(marker, name, translate)}
        data-tooltip-side="bottom"
        aria-label={name}
        aria-pressed={isSelected}
        onPointerDown={(event) => onPress(event, marker)}
        onDoubleClick={(event) => {
          event.stopPropagation()
          onOpen(id)
        }}
      >
        <svg width="10" height="12" viewBox="0 0 10 12" aria-hidden="true">
          <path d="M1.5 0.75h7a.75.75 0 0 1 .75.75v6.2L5 11.25.75 7.7V1.5a.75.75 0 0 1 .75-.75Z" />
          {clipId && <circle cx="5" cy="4" r="1.5" />}
        </svg>
      </button>
    </div>
  )
})
