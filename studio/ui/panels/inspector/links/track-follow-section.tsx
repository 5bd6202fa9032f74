/*
 * Draws the inspector section that ties a layer to a motion track of another clip. A layer without
 * `trackFollow` gets rows to choose a track and start; one that has it gets rows that change or
 * end the following. Starting and changing go through `tellFailure`, so that a refusal becomes a
 * notice. A point can also be picked on the canvas: the hook notes which tracks the clip has at
 * that moment, and a track that turns up later is followed without another click.
 */
import { useEffect, useState } from 'react'
import { knowsLean, knowsSize } from '@/animation/follow/follow-settings'
import {
  attachTrackFollow,
  endTrackFollow,
  type FollowableTrack,
  followableTracks,
  followTrack,
} from '@/animation/follow/track-follow'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { MotionTrack, TimelineItem, TrackFollow } from '@/document/records'
import { CanvasEditingStore } from '@/ui/canvas/canvas-editing-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../choice-rows'
import { PropertySection } from '../property-rows'

/**
 * `on` is stored as no place at all, so it is also what a layer shows that has none. Each name
 * needs a text under `editor.trackFollow.places`.
 */
const PLACES = ['on', 'above', 'below', 'left', 'right'] as const

/** Lets a layer stay on what is tracked in another clip. */
export function TrackFollowSection({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const tracks = followableTracks(item, items)
  // A layer that already follows keeps its section even when no track is offered, since the button
  // that ends the following is in there.
  if (!item.trackFollow && tracks.length === 0) return null
  return (
    <PropertySection
      title={translate('editor.trackFollow.title')}
      defaultOpen={item.trackFollow !== undefined}
    >
      {item.trackFollow ? (
        <FollowRows item={item} follow={item.trackFollow} tracks={tracks} />
      ) : (
        <StartRows item={item} tracks={tracks} />
      )}
    </PropertySection>
  )
}

interface StartRowsProps {
  item: TimelineItem
  /**
   * The start rows get at least one track, as the section draws nothing otherwise; the rows of a
   * layer that follows may get an empty list.
   */
  tracks: readonly FollowableTrack[]
}

function StartRows({ item, tracks }: StartRowsProps) {
  const translate = useTranslate()
  const [chosenId, setChosenId] = useState<string | null>(null)
  const [isHeadLocked, setHeadLocked] = useState(false)
  // A chosen track that has gone from the list gives way to the first one: with `a` and `b`
  // offered and `c` chosen, `a` is followed.
  const chosen = tracks.find(({ track }) => track.id === chosenId) ?? tracks[0]
  // The switch keeps its state when another track is chosen and its row hides, so the head lock is
  // checked once more against the very track that is followed. Picked tracks come through here
  // too, and they need not be the chosen one.
  const follow = ({ clip, track, allowsHeadLock, isSpeaker }: FollowableTrack) =>
    tellFailure(() =>
      followTrack(item, { clipId: clip.id, trackId: track.id }, isHeadLocked && allowsHeadLock && !isSpeaker),
    )
  const pick = usePointPick(item, tracks, follow)
  const textOf = (key: TextIn<'editor.trackFollow'>) => translate(`editor.trackFollow.${key}`)
  return (
    <>
      <ChoiceRow
        label={textOf('track')}
        value={chosen?.track.id ?? ''}
        options={tracks.map(({ clip, track }) => [track.id, `${track.label} · ${clip.label}`])}
        onChange={setChosenId}
      />
      {chosen?.allowsHeadLock && !chosen.isSpeaker && (
        <SwitchRow
          label={textOf('headLock')}
          tooltip={textOf('headLockHint')}
          checked={isHeadLocked}
          onChange={setHeadLocked}
        />
      )}
      <div className="quobrix-button-row">
        <Button variant="secondary" size="xs" disabled={!chosen} onClick={() => chosen && follow(chosen)}>
          {textOf(chosen?.isSpeaker ? 'followSpeaker' : 'follow')}
        </Button>
        {pick && (
          <Button
            variant="secondary"
            size="xs"
            aria-pressed={pick.isPicking}
            data-tooltip={textOf(pick.isPicking ? 'picking' : 'pick')}
            onClick={pick.toggle}
          >
            {textOf('pick')}
          </Button>
        )}
      </div>
    </>
  )
}

/** A point of the clip below, which the layer follows as soon as it is tracked; null without such a clip. */
function usePointPick(
  item: TimelineItem,
  tracks: readonly FollowableTrack[],
  follow: (track: FollowableTrack) => void,
) {
  const editing = useStore(CanvasEditingStore, (state) => state.editing)
  // Set while a pick waits for its track: the clip it is made on and the ids of the tracks that
  // clip had by then.
  const [awaited, setAwaited] = useState<{ clipId: string; known: ReadonlySet<string> } | null>(null)
  const found =
    awaited && tracks.find(({ clip, track }) => clip.id === awaited.clipId && !awaited.known.has(track.id))
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each track that is found.
  useEffect(() => {
    // Runs by the id of the track, because the entry itself may be another object in each draw.
    // The waiting ends before the following starts, so a refused track is not tried again and a
    // later one of the same clip is left alone.
    if (!found) return
    setAwaited(null)
    follow(found)
  }, [found?.track.id])
  const clip = clipBelow(item)
  // Must stay below the hooks, whose number has to be the same in each draw.
  if (!clip) return null
  // A pick on another clip does not light up this button.
  const isPicking = editing?.kind === 'trackPick' && editing.itemId === clip.id
  const { startEditing, stopEditing } = CanvasEditingStore.getState()
  return {
    isPicking,
    toggle() {
      if (isPicking) {
        setAwaited(null)
        return stopEditing()
      }
      // Noted before the canvas starts: with `t1` known, a list of `t1` and `t2` yields `t2`. A
      // clip without tracks gives an empty set, so its first offered track counts as new.
      setAwaited({ clipId: clip.id, known: new Set(clip.motionTracks?.map(({ id }) => id)) })
      startEditing({ kind: 'trackPick', itemId: clip.id, pick: 'point' })
    },
  }
}

/** The video that shows at the playhead nearest under the layer. */
function clipBelow(item: TimelineItem): TimelineItem | undefined {
  const { items, tracks } = ItemsStore.getState()
  const { currentFrame } = PlaybackStore.getState()
  // A greater order lies further down. For a layer on order 1 and videos on 0, 2 and 3, the filter
  // leaves 2 and 3, and sorting puts 2, the nearest, in front.
  const orderOf = ({ trackId }: TimelineItem) => tracks.find(({ id }) => id === trackId)?.order ?? 0
  // The end of a clip is exclusive: one that ends at 30 counts at frame 29 and no longer at 30.
  return items
    .filter(
      (clip) =>
        clip.type === 'video' &&
        clip.mediaId &&
        clip.from <= currentFrame &&
        itemEnd(clip) > currentFrame &&
        orderOf(clip) > orderOf(item),
    )
    .sort((a, b) => orderOf(a) - orderOf(b))[0]
}

interface FollowRowsProps extends StartRowsProps {
  follow: TrackFollow
}

function FollowRows({ item, follow, tracks }: FollowRowsProps) {
  const translate = useTranslate()
  // Undefined when the followed track is not among those offered; then the channel switches are
  // left out, while place, frame and stop stay usable.
  const followed = tracks.find(({ track }) => track.id === follow.trackId)
  const textOf = (key: TextIn<'editor.trackFollow'>) => translate(`editor.trackFollow.${key}`)
  // The whole setting is attached anew. A key given as undefined still overwrites the old one,
  // which is how `on` and a switched off `keepInFrame` clear what was stored.
  const change = (next: Partial<TrackFollow>) =>
    tellFailure(() => attachTrackFollow(item.id, { ...follow, ...next }))
  return (
    <>
      {followed && <ChannelSwitches track={followed.track} follow={follow} onChange={change} />}
      <ChoiceRow
        label={textOf('place')}
        value={follow.place ?? 'on'}
        options={PLACES.map((place) => [place, textOf(`places.${place}`)])}
        onChange={(place) => change({ place: place === 'on' ? undefined : place })}
      />
      <SwitchRow
        label={textOf('keepInFrame')}
        checked={follow.keepInFrame === true}
        onChange={(isOn) => change({ keepInFrame: isOn || undefined })}
      />
      <div className="quobrix-button-row">
        <Button variant="secondary" size="xs" onClick={() => endTrackFollow(item.id, { bake: false })}>
          {translate('tracking.stopFollowing')}
        </Button>
      </div>
    </>
  )
}

interface ChannelSwitchesProps {
  track: MotionTrack
  follow: TrackFollow
  /**
   * Gets the full list of channels, not just the one that was switched.
   */
  onChange(change: Pick<TrackFollow, 'channels'>): void
}

function ChannelSwitches({ track, follow: { channels }, onChange }: ChannelSwitchesProps) {
  const translate = useTranslate()
  const switches = [
    { channel: 'scale', text: 'scale', isOffered: knowsSize(track) },
    { channel: 'rotation', text: 'rotate', isOffered: knowsLean(track) && track.kind !== 'plane' },
  ] as const
  // Each switch adds or takes out only its own name, so the other channels stay: from `scale`,
  // turning on rotation gives `scale` and `rotation`. A channel that is not offered remains in the
  // list too.
  return switches
    .filter(({ isOffered }) => isOffered)
    .map(({ channel, text }) => (
      <SwitchRow
        key={channel}
        label={translate(`editor.trackFollow.${text}`)}
        checked={channels.includes(channel)}
        onChange={(isOn) =>
          onChange({
            channels: isOn ? [...channels, channel] : channels.filter((other) => other !== channel),
          })
        }
      />
    ))
}

/** The commands say in a sentence why a layer cannot follow. */
function tellFailure(command: () => void): void {
  // Catches only what is thrown while the command runs; a promise that fails later would not end
  // up here.
  try {
    command()
  } catch (error) {
    notices.error(errorText(error as Error))
  }
}
