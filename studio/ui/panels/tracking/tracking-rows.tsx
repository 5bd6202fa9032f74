/*
 * Builds the part of a clip's menu that deals with tracking: making tracks, following them, and
 * reframing or zooming footage. TrackingRows decides which groups apply and leaves out the whole
 * section if none does. Drawing a region takes a detour: startPick brings the clip into view and
 * puts the canvas into picking mode, and the tracking starts once something is drawn. The other
 * rows call their actions directly. The stores are read with getState while rendering, so the rows
 * show the state of that render and are not subscribed to later changes.
 */
import {
  endTrackFollow,
  followableTracks,
  followTrack,
  removeMotionTrack,
} from '@/animation/follow/track-follow'
import { hasVisionFramework } from '@/base/desktop-bridge'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { getItemIntrinsicSize, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { openCanvas } from '@/executor/tracking/timeline-shape'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import {
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { goToFrame } from '@/ui/shell/editor/transport'
import { MenuRow } from '@/ui/timeline/menu-row'
import { playsFilmForwards, reframeOnCanvas, trackOnClip, zoomOnClicks } from './footage-actions'

/** Of the aspect: below it nobody sees the difference. */
const SAME_SHAPE = 0.02

/** What can be tracked in a clip, and what a layer can follow. */
export function TrackingRows({ item }: { item: TimelineItem }) {
  // Tracking needs a video backed by media.
  const canTrack = item.type === 'video' && item.mediaId !== undefined
  // Audio has no picture that could move along, so it is offered nothing to follow.
  const followable = item.type === 'audio' ? [] : followableTracks(item, ItemsStore.getState().items)
  // An item that follows already keeps its section even if no track can be followed now, or there
  // would be no row to stop it. A picture of another shape keeps it too, for the reframing.
  if (!canTrack && followable.length === 0 && !item.trackFollow && !differsFromCanvas(item)) return null
  return (
    <>
      {canTrack && <TrackRows clip={item} />}
      <ReframeRows item={item} />
      {item.trackFollow ? <FollowingRows item={item} /> : followable.length > 0 && <FollowRows item={item} />}
      <DropdownMenuSeparator />
    </>
  )
}

/**
 * The tracks already on the clip are listed with a row that removes them. The cut-out is tracked
 * without a region, so it needs no picking and is offered only if the clip has a matte.
 */
function TrackRows({ clip }: { clip: TimelineItem }) {
  const translate = useTranslate()
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>{translate('tracking.title')}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        <MenuRow label={translate('tracking.point')} onSelect={() => startPick(clip, 'point')} />
        <MenuRow label={translate('tracking.object')} onSelect={() => startPick(clip, 'box')} />
        {clip.subjectMatte && (
          <MenuRow
            label={translate('tracking.cutOut')}
            onSelect={() => void trackOnClip(clip.id, 'object')}
          />
        )}
        {clip.motionTracks && <DropdownMenuSeparator />}
        {clip.motionTracks?.map(({ id, label }) => (
          <MenuRow
            key={id}
            label={translate('tracking.remove', { name: label })}
            variant="destructive"
            onSelect={() => removeMotionTrack(id)}
          />
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}

/**
 * Lists each track together with the label of its clip, as tracks on different clips may have the
 * same name. The key joins both ids for the same reason.
 */
function FollowRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>{translate('editor.trackFollow.title')}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        {followableTracks(item, ItemsStore.getState().items).map(({ clip, track }) => (
          <MenuRow
            key={`${clip.id} ${track.id}`}
            label={`${track.label} · ${clip.label}`}
            onSelect={() => follow(item, clip.id, track.id)}
          />
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}

/**
 * Takes the place of FollowRows while the item follows a track, so it has to stop before another
 * can be chosen. Both rows end the following and differ only in the bake option.
 */
function FollowingRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  return (
    <>
      <MenuRow
        label={translate('tracking.stopFollowing')}
        onSelect={() => endTrackFollow(item.id, { bake: false })}
      />
      <MenuRow
        label={translate('tracking.bakeFollow')}
        onSelect={() => endTrackFollow(item.id, { bake: true })}
      />
    </>
  )
}

/** Shows the clip, so that there is something to point at. */
function startPick(clip: TimelineItem, pick: 'point' | 'box'): void {
  const { currentFrame } = PlaybackStore.getState()
  // The end of an item is the frame after its last one, hence the 1 taken off. For a clip from 40
  // to 100, a playhead at 250 goes to 99, one at 10 goes to 40, and one at 70 stays.
  goToFrame(Math.min(itemEnd(clip) - 1, Math.max(clip.from, currentFrame)))
  // Comes after the jump, so the clip's picture is the one to be drawn on; TrackPicker shows its
  // overlay as soon as this state is set.
  CanvasEditingStore.getState().startEditing({ kind: 'trackPick', itemId: clip.id, pick })
}

function follow(item: TimelineItem, clipId: string, trackId: string): void {
  try {
    // A refusal is thrown as an error; caught here, it becomes a notice instead of escaping from
    // the menu's handler.
    followTrack(item, { clipId, trackId })
  } catch (error) {
    notices.error(errorText(error as Error))
  }
}

/** How footage is fitted to a canvas of another shape, and what brings a screen recording closer. */
function ReframeRows({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // The tracks belong to this one clip, so a row for a track reframes it alone, while the rows for
  // the center and for faces also take in other selected clips.
  const { id, type, motionTracks = [] } = item
  return (
    <>
      {differsFromCanvas(item) && (
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>{translate('tracking.reframe.title')}</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            <MenuRow
              label={translate('tracking.reframe.center')}
              onSelect={() => void reframeOnCanvas(clipsToReframe(item), { kind: 'center' })}
            />
            {type === 'video' && hasVisionFramework() && (
              <MenuRow
                label={translate('tracking.reframe.faces')}
                onSelect={() => void reframeOnCanvas(clipsToReframe(item), { kind: 'face' })}
              />
            )}
            {motionTracks.map(({ id: trackId, label }) => (
              <MenuRow
                key={trackId}
                label={translate('tracking.reframe.track', { name: label })}
                onSelect={() => void reframeOnCanvas([item], { kind: 'track', trackId })}
              />
            ))}
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      )}
      {playsFilmForwards(item) && (
        <MenuRow label={translate('tracking.reframe.clicks')} onSelect={() => void zoomOnClicks(id)} />
      )}
    </>
  )
}

/** The clip, and what else is selected that has not the shape of the canvas either. */
function clipsToReframe(item: TimelineItem): TimelineItem[] {
  const { selectedItemIds } = SelectionStore.getState()
  const { itemById } = ItemsStore.getState()
  // An id without an item yields an empty list, which flatMap drops, so the result holds only
  // existing items.
  const others = selectedItemIds.flatMap((id) => itemById.get(id) ?? [])
  // The clip of the menu comes first because reframeOnCanvas names its task after the first one.
  // It is taken out of the others so that it is not reframed twice when it is selected too. With A
  // opened and A, B and C selected, where C already has the canvas's shape, the result is A and B.
  return [item, ...others.filter((other) => other !== item && differsFromCanvas(other))]
}

function differsFromCanvas(item: TimelineItem): boolean {
  const size = item.type === 'video' || item.type === 'image' ? getItemIntrinsicSize(item) : null
  // Without a size there is nothing to compare, so the item is not offered for reframing.
  if (!size) return false
  const canvas = openCanvas()
  // The quotient of the two aspects is 1 when the shapes agree, whatever the sizes. A picture of
  // 1366 by 768 on a canvas of 1920 by 1080 gives about 1.0005, well within the tolerance. A
  // square one gives 0.5625 and is off by 0.4375.
  return Math.abs((size.width * canvas.height) / (size.height * canvas.width) - 1) > SAME_SHAPE
}
