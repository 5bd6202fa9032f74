/*
 * Builds the menu rows for a single track and those for the timeline as a whole. A row reads the
 * state it was rendered with and calls a track command with the changed value, so the menu holds
 * no state of its own. Renaming is the exception: it is handed to the caller through onRename.
 * Grouping works on the chosen tracks, while the other rows of a track's menu work on the track
 * they were given.
 */
import { AudioLines, EyeOff, Film } from 'lucide'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import type { Track } from '@/document/records'
import { closeAllGaps } from '@/editing/clips/ripple'
import { tellRefusal } from '@/editing/refusals'
import { DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { MenuRow } from '../menu-row'
import { chosenTrackIds } from './chosen-tracks'
import { ShyTracksStore } from './shy-tracks'
import {
  addTrack,
  canGroupTracks,
  groupChosenTracks,
  removeTrack,
  ungroupTrack,
  updateTrack,
} from './track-commands'

const VideoTrackIcon = createIcon(Film, 'VideoTrackIcon')
const AudioTrackIcon = createIcon(AudioLines, 'AudioTrackIcon')
const HideIcon = createIcon(EyeOff, 'HideIcon')

interface LayerRowsProps {
  track: Track
  /**
   * Leaving a handler out is how a caller hides its row; a group, for one, passes no guide
   * handler.
   */
  onToggleShy?(): void
  onToggleGuide?(): void
}

/** Rows that show only with their handler. */
function TrackLayerRows({ track, onToggleShy, onToggleGuide }: LayerRowsProps) {
  const translate = useTranslate()
  // Without this the separator would be drawn with no rows under it.
  if (!onToggleShy && !onToggleGuide) return null
  return (
    <>
      <DropdownMenuSeparator />
      {onToggleShy && (
        <MenuRow
          label={translate('timeline.trackHeader.shy')}
          isChecked={track.shy === true}
          onSelect={onToggleShy}
        />
      )}
      {onToggleGuide && (
        <MenuRow
          label={translate('timeline.trackHeader.guide')}
          isChecked={track.guide === true}
          onSelect={onToggleGuide}
        />
      )}
    </>
  )
}

/** What a secondary click on a track's header offers. */
export function TrackMenuRows({ track, onRename }: { track: Track; onRename(trackId: string): void }) {
  const translate = useTranslate()
  // The flags are written in two ways. The locks are plain booleans that flip, while shy and guide
  // are either true or undefined: from true, `!shy || undefined` gives undefined, and from
  // undefined it gives true. False is thus not stored for them here.
  const { id, locked, syncLock, shy, guide, isGroup } = track
  // Selects a boolean and not the clips, so editing clips doesn't render the menu again as long as
  // the track keeps its entry in the map.
  const hasClips = useStore(ItemsStore, (state) => state.itemsByTrackId.has(id))
  // Puts the section's prefix before the name; the type admits only names from that section.
  const text = (name: TextIn<'timeline.trackHeader'>) => translate(`timeline.trackHeader.${name}`)
  // A group gets the ungroup row in place of grouping, closing gaps and removing, and has no sync
  // lock or guide row. A locked track can still be renamed, unlocked and made shy, but ungrouping,
  // closing gaps and removing are disabled. Grouping depends on the whole choice instead, through
  // canGroupTracks. The id that groupChosenTracks returns goes straight to onRename, so a new
  // group opens for naming.
  return (
    <>
      <MenuRow label={translate('timeline.trackMenu.rename')} onSelect={() => onRename(id)} />
      <MenuRow
        label={text(locked ? 'unlockTrack' : 'lockTrack')}
        onSelect={() => updateTrack(id, { locked: !locked })}
      />
      {!isGroup && (
        <MenuRow
          label={text(syncLock ? 'disableSyncLock' : 'enableSyncLock')}
          onSelect={() => updateTrack(id, { syncLock: !syncLock })}
        />
      )}
      <TrackLayerRows
        track={track}
        onToggleShy={() => updateTrack(id, { shy: !shy || undefined })}
        onToggleGuide={isGroup ? undefined : () => updateTrack(id, { guide: !guide || undefined })}
      />
      <DropdownMenuSeparator />
      {isGroup ? (
        <MenuRow
          label={translate('timeline.trackMenu.ungroup')}
          disabled={locked}
          onSelect={() => ungroupTrack(id)}
        />
      ) : (
        <>
          <MenuRow
            label={translate('timeline.trackMenu.group')}
            disabled={!canGroupTracks(chosenTrackIds())}
            onSelect={() =>
              onRename(groupChosenTracks(chosenTrackIds(), translate('timeline.trackMenu.groupName')))
            }
          />
          <MenuRow
            label={translate('timeline.trackMenu.closeGaps')}
            disabled={locked || !hasClips}
            onSelect={() => tellRefusal(closeAllGaps(id))}
          />
          <MenuRow
            label={translate('timeline.trackMenu.remove')}
            variant="destructive"
            disabled={locked}
            onSelect={() => removeTrack(id)}
          />
        </>
      )}
    </>
  )
}

/** Those that belong to no single track: they close the toolbar's overflow menu. */
export function TimelineTrackRows() {
  const translate = useTranslate()
  // The flag and the action that flips it come from the same store, so the row's check mark
  // follows the store wherever it is changed.
  const { hideShyTracks, toggle } = useStore(ShyTracksStore, (state) => state)
  return (
    <>
      <MenuRow
        icon={VideoTrackIcon}
        label={translate('timeline.trackMenu.addVideo')}
        onSelect={() => addTrack('video')}
      />
      <MenuRow
        icon={AudioTrackIcon}
        label={translate('timeline.trackMenu.addAudio')}
        onSelect={() => addTrack('audio')}
      />
      <MenuRow
        icon={HideIcon}
        label={translate('timeline.trackMenu.hideShy')}
        isChecked={hideShyTracks}
        onSelect={toggle}
      />
    </>
  )
}
