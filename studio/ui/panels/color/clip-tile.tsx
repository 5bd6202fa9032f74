/*
 * Draws a clip as a button with a picture, its track, duration, number and label. Videos take the
 * filmstrip frame nearest to where the clip starts in its source, other clips the thumbnail of
 * their medium. Both hand their picture to GradedPicture, which shows the GPU result once there is
 * one and a CSS approximation before that. Selection and focus are reported to the parent, which
 * owns them.
 */
import { type MouseEvent, useMemo } from 'react'
import { clipSourceSeconds } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import { formatFrameDuration } from '@/document/values/timecode'
import { splitLutEffects } from '@/effects/lut'
import { filmstripFrames, resolveFilmstripSource } from '@/media/filmstrip/view-bindings'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import type { MediaMetadata } from '@/storage/records'
import { useThumbnail } from '../media/use-thumbnail'
import './clip-tile.css'
import { gradeToCssFilter } from './css-grade'
import { useGradedPicture } from './graded-pictures'

interface ClipTileProps {
  clip: TimelineItem
  /** From 0. */
  index: number
  trackName: string
  selected: boolean
  fps: number
  onSelect(clip: TimelineItem, event: MouseEvent): void
  onFocus(clipId: string): void
}

/** A clip with its first picture as the grade leaves it. */
export function ClipTile({ clip, index, trackName, selected, fps, onSelect, onFocus }: ClipTileProps) {
  const media = useMediaMetadataById(clip.mediaId)
  // Needed here for the badge alone; the picture works out its own styles.
  const { hasGrade } = useMemo(() => gradeToCssFilter(clip.effects ?? []), [clip.effects])
  // Grid columns count from 1, so index 0 lands in column 1 and also shows the number 1.
  return (
    <button
      type="button"
      className="quobrix-clip-tile"
      style={{ gridColumn: index + 1 }}
      aria-pressed={selected}
      onClick={(event) => onSelect(clip, event)}
      onFocus={() => onFocus(clip.id)}
    >
      <span className="quobrix-clip-tile-picture" data-kind={clip.type}>
        {media && clip.type === 'video' && <VideoPicture clip={clip} media={media} fps={fps} />}
        {media && clip.type !== 'video' && <PosterPicture clip={clip} media={media} />}
        {hasGrade && <i data-graded="" />}
        <small>
          <span>{trackName}</span>
          {formatFrameDuration(clip.from, fps)}
        </small>
      </span>
      <span>
        <b>{index + 1}</b>
        <span data-tooltip="">{clip.label}</span>
      </span>
    </button>
  )
}

function VideoPicture({ clip, media, fps }: { clip: TimelineItem; media: MediaMetadata; fps: number }) {
  const { filmstripSourceUrl: blobUrl, sourceIsHdr } = resolveFilmstripSource(media.id, true)
  const seconds = Math.max(0, clipSourceSeconds(clip, fps).start)
  // Frames are asked for by whole seconds: a clip that starts at 12.7 s in its source wants index
  // 12, with 12.7 to 13.7 s as the priority window.
  const wanted = Math.floor(seconds)
  // Keeps the same array between renders while the second stays the same.
  const targetFrameIndices = useMemo(() => [wanted], [wanted])
  const { frames } = filmstripFrames({
    mediaId: media.id,
    blobUrl,
    duration: media.duration,
    sourceIsHdr,
    targetFrameIndices,
    isVisible: true,
    enabled: true,
    priorityWindow: { startTime: seconds, endTime: seconds + 1 },
  })
  // Fetched in any case, as it fills in while no frame has arrived.
  const poster = useThumbnail(media)
  // The distance decides, and on a tie the earlier entry stays: with 12 wanted and frames 10 and
  // 14 in that order, 10 is taken. An empty list gives null.
  const nearest = frames.reduce<(typeof frames)[number] | null>(
    (best, frame) => (!best || Math.abs(frame.index - wanted) < Math.abs(best.index - wanted) ? frame : best),
    null,
  )
  return <GradedPicture clip={clip} source={nearest?.url ?? poster} />
}

/**
 * A component of its own, so that clips other than videos request no filmstrip.
 */
function PosterPicture({ clip, media }: { clip: TimelineItem; media: MediaMetadata }) {
  return <GradedPicture clip={clip} source={useThumbnail(media)} />
}

/** Drawn by the GPU; until then, and for what it does not draw, tinted by the browser. */
function GradedPicture({ clip, source }: { clip: TimelineItem; source: string | null }) {
  const effects = clip.effects ?? []
  const { imageStyle, overlayStyle } = gradeToCssFilter(effects)
  // Has to run before the returns below, even without a source, to keep the order of hooks.
  const graded = useGradedPicture(source, splitLutEffects(effects).baked)
  if (!source) return null
  // The grade is already in these pixels; adding imageStyle or the overlay would apply it twice.
  if (graded) return <img src={graded} alt="" draggable={false} />
  return (
    <>
      <img src={source} alt="" draggable={false} style={imageStyle} />
      {overlayStyle && <span style={overlayStyle} />}
    </>
  )
}
