/*
 * Draws the inside of a timeline clip, choosing by its width in pixels what to show. The width and
 * the estimated size of the sync badge go to `clipDetails`, which answers with a set of bits; the
 * label row and the picture below it each test their own bits. The picture depends on the type of
 * the item, and images and compound clips share the same repeated thumbnail, which loads
 * asynchronously.
 */
import { Link2 } from 'lucide'
import { memo, useDeferredValue, useEffect, useMemo, useState } from 'react'
import { firstOf } from '@/base/known-entries'
import { createLogger, markRender } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { describeCompoundSources } from '@/document/compositions/nested-timing'
import { CompositionsStore } from '@/document/core/compositions-store'
import type { GraphicItem, TimelineItem } from '@/document/records'
import { formatFrameDelta } from '@/document/values/timecode'
import { useMediaMetadataById } from '@/storage/library/media-lookup'
import { getThumbnailBlobUrl } from '@/storage/library/thumbnail-urls'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { AnimatedTiles } from '../media-visuals/animated-tiles'
import { ClipFilmstrip } from '../media-visuals/clip-filmstrip'
import { ClipWaveform } from '../media-visuals/clip-waveform'
import { CompoundWaveform } from '../media-visuals/compound-waveform'
import { useContentPixelsPerSecond } from '../viewport/content-zoom'
import { CaptionChips } from './caption-chips'
import { CLIP_DETAILS, clipDetails } from './clip-details'
import { ClipIndicators } from './clip-indicators'
import { GraphicPoster } from './graphic-poster'

const log = createLogger('PictureTiles')

interface PictureTilesProps {
  mediaId?: string
  /** Stands in until the library's own is there. */
  thumbnailUrl?: string
}

const LinkIcon = createIcon(Link2, 'LinkIcon')

/**
 * The badge is estimated from its length, not measured, so both numbers have to suit the style it
 * is drawn in.
 */
const BADGE_CHARACTER_PX = 6
const BADGE_PADDING_PX = 8

interface ClipContentProps {
  item: TimelineItem
  clipWidthFrames: number
  fps: number
  isLinked?: boolean
  linkedSyncOffsetFrames?: number | null
  /**
   * False leaves the clip without any content, however wide it is.
   */
  isDetailEligible?: boolean
}

/** The label row and, for what has a picture or a sound, the body below it; as much as there is room for. */
export const ClipContent = memo(function ClipContent({
  item,
  clipWidthFrames,
  fps,
  isLinked = false,
  linkedSyncOffsetFrames = null,
  isDetailEligible = true,
}: ClipContentProps) {
  markRender('ClipContent')
  const pixelsPerSecond = useContentPixelsPerSecond()
  // Frames to seconds to pixels: 90 frames at 30 fps and 100 pixels per second are 300 px. Without
  // a valid frame rate the width is 0, too narrow for a picture or a label.
  const width = fps > 0 ? (clipWidthFrames / fps) * pixelsPerSecond : 0
  // An offset of 0 counts as in step, just like null.
  const badge = linkedSyncOffsetFrames ? formatFrameDelta(linkedSyncOffsetFrames, fps) : null
  // A badge of six characters counts as 44 px. `clipDetails` then shows the badge from 44 px, the
  // link icon from 60 and the label from 84, so a narrowing clip gives up the label first and the
  // badge last.
  const syncBadgeWidth = badge === null ? null : badge.length * BADGE_CHARACTER_PX + BADGE_PADDING_PX
  // An unlinked video clip has 9 (picture and label) at 30 px and 25 (badges too) at 80 px. On
  // widening, the deferred value is still 9, and 25 & 9 stays 9 until it catches up; on narrowing,
  // 9 & 25 is 9 at once.
  const roomFor = isDetailEligible ? clipDetails({ width, type: item.type, isLinked, syncBadgeWidth }) : 0
  // A clip that narrows loses its details at once; one that widens gets them when there is time.
  const details = roomFor & useDeferredValue(roomFor)
  if (details === 0) return null
  return (
    <>
      <LabelRow item={item} isLinked={isLinked} badge={badge} details={details} />
      {(details & CLIP_DETAILS.picture) !== 0 && (
        <div className="quobrix-clip-picture">
          <ClipPicture item={item} fps={fps} />
        </div>
      )}
    </>
  )
})

interface LabelRowProps {
  item: TimelineItem
  isLinked: boolean
  badge: string | null
  details: number
}

function LabelRow({ item, isLinked, badge, details }: LabelRowProps) {
  const hasLabel = (details & CLIP_DETAILS.label) !== 0
  return (
    <div className="quobrix-clip-label-row">
      {isLinked && <LinkMarks badge={badge} details={details} />}
      {hasLabel && (
        <span className="quobrix-clip-label" dir="auto" aria-hidden="true">
          {item.label}
        </span>
      )}
      {(details & CLIP_DETAILS.badges) !== 0 && <ClipIndicators item={item} />}
    </div>
  )
}

/** By how much a linked pair is out of step, then the sign of the pair. */
function LinkMarks({ badge, details }: Pick<LabelRowProps, 'badge' | 'details'>) {
  const translate = useTranslate()
  const title = badge
    ? translate('timeline.clip.pairOutOfSync', {
        label: badge,
      })
    : translate('timeline.clip.linkedPair')
  return (
    <>
      {badge && (details & CLIP_DETAILS.syncBadge) !== 0 && (
        <span
          className="quobrix-clip-sync-badge"
          title={translate('timeline.clip.outOfSync', {
            label: badge,
          })}
        >
          {badge}
        </span>
      )}
      {(details & CLIP_DETAILS.linkIcon) !== 0 && (
        <span className="quobrix-clip-link" data-out-of-sync={badge !== null || undefined} title={title}>
          <LinkIcon size={11} />
        </span>
      )}
    </>
  )
}

/**
 * A type drawn here also needs a width in `NARROWEST_PICTURE_PX`; without one its picture bit is
 * never set and this is not reached.
 */
function ClipPicture({ item, fps }: { item: TimelineItem; fps: number }) {
  switch (item.type) {
    case 'video':
      return <ClipFilmstrip item={item} fps={fps} />
    case 'audio':
      // Sound with a `compositionId` comes from a compound clip, so its waveform is drawn from
      // that composition and not from a single medium.
      return item.compositionId ? (
        <CompoundWaveform item={item} fps={fps} compositionId={item.compositionId} />
      ) : (
        <ClipWaveform item={item} fps={fps} />
      )
    case 'image':
      return (
        <>
          <PictureTiles mediaId={item.mediaId} thumbnailUrl={item.thumbnailUrl} />
          {item.mediaId && <AnimatedTiles item={item} mediaId={item.mediaId} fps={fps} />}
        </>
      )
    case 'composition':
      return <CompoundPicture compositionId={item.compositionId} />
    case 'graphic':
      return <GraphicBody item={item} fps={fps} />
    case 'subtitle':
      return <CaptionChips item={item} fps={fps} />
    default:
      return null
  }
}

/** What a compound clip shows first stands for all of it. */
function CompoundPicture({ compositionId }: { compositionId: string }) {
  // The whole map is watched, not just this composition, because the lookup is also given the map
  // to follow compositions nested inside.
  const compositionById = useStore(CompositionsStore, (state) => state.compositionById)
  const composition = compositionById.get(compositionId)
  const mediaId = useMemo(() => {
    if (!composition) return undefined
    const { items, tracks, fps } = composition
    return describeCompoundSources(items, tracks, fps, new Map(), compositionById).visualMediaId
  }, [composition, compositionById])
  return mediaId ? <PictureTiles mediaId={mediaId} /> : null
}

/** While a graphic is being made, its beats stand where they will be. */
function GraphicBody({ item, fps }: { item: GraphicItem; fps: number }) {
  const { pending, durationInFrames, scene } = item
  const beats = pending?.beats ?? []
  // Pending beats win over a scene that is already there, so the poster returns only when
  // `pending` is gone.
  if (!pending && scene) return <GraphicPoster item={item} fps={fps} />
  // This also keeps `firstOf` below from meeting an empty list.
  if (beats.length === 0) return null
  // The padding stands for the time before the first beat, and each beat grows by the frames up to
  // the next one or the end. With 120 frames and beats at 30 and 60, the padding is 25% and the
  // beats share the rest as 30 to 60. The beats must be in ascending order with distinct frames,
  // which also serve as keys.
  return (
    <div
      className="quobrix-clip-pending"
      style={{ paddingInlineStart: `${(100 * firstOf(beats).frame) / durationInFrames}%` }}
    >
      {beats.map(({ frame, title }, at) => (
        <span
          key={frame}
          className="quobrix-clip-pending-beat"
          style={{ flexGrow: (beats[at + 1]?.frame ?? durationInFrames) - frame }}
          title={title}
        >
          {title}
        </span>
      ))}
    </div>
  )
}

/** The picture again and again along the clip. */
function PictureTiles({ mediaId, thumbnailUrl }: PictureTilesProps) {
  const thumbnailId = useMediaMetadataById(mediaId)?.thumbnailId
  // The address is kept with the medium it belongs to, so that after a change of `mediaId` the old
  // picture is not shown for the new one.
  const [loaded, setLoaded] = useState<{ mediaId: string; url: string | null } | null>(null)
  useEffect(() => {
    if (!mediaId) return
    // An answer that arrives after the medium has changed or the clip has gone is ignored.
    let isCurrent = true
    getThumbnailBlobUrl(mediaId, thumbnailId).then(
      (url) => isCurrent && setLoaded({ mediaId, url }),
      (error) => log.debug(`No thumbnail of ${mediaId}`, error),
    )
    return () => {
      isCurrent = false
    }
  }, [mediaId, thumbnailId])
  // If the library has no thumbnail or loading fails, `thumbnailUrl` stays in use. When only
  // `thumbnailId` changes, the earlier picture remains until the new one is there.
  const url = (loaded?.mediaId === mediaId && loaded?.url) || thumbnailUrl
  return url ? <div className="quobrix-clip-tiles" style={{ backgroundImage: `url("${url}")` }} /> : null
}
