/*
 * Maps the commands of the keyboard to edits of the open timeline. Each command first finds its
 * target in the selection store: transitions, a marker, clips, or the story clip at the playhead
 * where the command allows it. It then hands ids to the editing functions, and many pass the
 * outcome on so that a refusal is told. The exported table wraps each command so that it runs
 * through the late drawing, which is why callers should use that table and not the inner one.
 */
import type { HotkeyCommand } from '@/base/hotkeys'
import { drawLater } from '@/base/late-views'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { runLongCommand } from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { followsItsClip } from '@/editing/clips/cuts'
import { linkItems, unlinkItems } from '@/editing/clips/links'
import { joinItems, splitAtPlayhead } from '@/editing/clips/split'
import { removeTransitions } from '@/editing/clips/transition-commands'
import { clipsAtPlayhead, findStoryTrackId } from '@/editing/interaction/clip-at-playhead'
import { markerHotkeys } from '@/editing/interaction/timeline-keys'
import { tellRefusal } from '@/editing/refusals'
import { groupInBoxInSteps, groupItemsInBox, ungroupInSteps, ungroupItems } from '@/editing/structure/groups'
import { ClipClipboardStore } from './clips/clip-clipboard'
import { addCrossfade } from './clips/cut-crossfade'
import { freezeAtPlayhead } from './clips/freeze-at-playhead'
import { closeGapAt, rippleDeleteClips } from './clips/ripple-edits'
import { clearKeyframes } from './keyframes/clear-keyframes'

/**
 * Partial, because other hotkeys may belong to other places; a caller has to allow for a command
 * without an entry.
 */
type ClipHotkeys = Partial<Record<HotkeyCommand, () => void>>

const commands: ClipHotkeys = {
  SPLIT_AT_PLAYHEAD: splitAtPlayhead,
  ADD_CROSSFADE: crossfade,
  JOIN_CLIPS: () => tellRefusal(joinItems(selectedIds())),
  LINK_AUDIO_VIDEO: () => tellRefusal(linkItems(selectedIds())),
  UNLINK_AUDIO_VIDEO: () => tellRefusal(unlinkItems(selectedIds())),
  INSERT_FREEZE_FRAME: () => void freezeAtPlayhead(),
  GROUP_LAYERS: () => void groupSelected(),
  UNGROUP_LAYERS: () => void ungroupSelected(),
  CLEAR_KEYFRAMES: () => clearKeyframes(selectedIds()),
  CUT: () => {
    // Asked for once, so that copy and removal work on the same clips; after the removal the
    // answer could be different.
    const ids = chosenIds()
    ClipClipboardStore.getState().copyClips(ids)
    removeItems(ids)
  },
  COPY: () => {
    // Of several selected transitions the first gives its look.
    const [transitionId] = SelectionStore.getState().selectedTransitionIds
    const { copyClips, copyTransition } = ClipClipboardStore.getState()
    if (transitionId) copyTransition(transitionId)
    else copyClips(chosenIds())
  },
  PASTE: () => {
    const { selectedTransitionIds } = SelectionStore.getState()
    const { pasteClips, pasteTransition } = ClipClipboardStore.getState()
    // A transition that was pasted ends the command. If the clipboard could not serve the selected
    // transitions, clips are pasted at the playhead instead.
    if (selectedTransitionIds.length > 0 && pasteTransition(selectedTransitionIds)) return
    pasteClips(PlaybackStore.getState().currentFrame)
  },
  DUPLICATE: duplicateSelected,
  SELECT_ALL: selectAll,
  CLEAR_SELECTION: () => SelectionStore.getState().clearSelection(),
  DELETE: deleteSelected,
  RIPPLE_DELETE: rippleDelete,
}

/**
 * What keys do to the selected clips, or to the transitions or the marker that are selected in their place. Where
 * nothing is selected, most of them take the clip at the playhead.
 */
export const clipHotkeys: ClipHotkeys = Object.fromEntries(
  Object.entries(commands).map(([command, run]) => [command, () => drawLater(run)]),
)

function selectedIds(): string[] {
  return SelectionStore.getState().selectedItemIds
}

/** The selected clips, else the one of the story at the playhead; with what is linked. */
function chosenIds(): string[] {
  // Selected transitions stand in place of clips, so the clip at the playhead must not be taken
  // unasked.
  if (SelectionStore.getState().selectedTransitionIds.length > 0) return []
  const storyTrackId = findStoryTrackId()
  // Clips of other tracks at the same frame stay out, unless the link groups below bring them in.
  const atPlayhead = clipsAtPlayhead().filter((item) => item.trackId === storyTrackId)
  const ids = selectedIds().length > 0 ? selectedIds() : atPlayhead.map((item) => item.id)
  const { linkedSelectionEnabled } = useTimelineStore.getState()
  // With linked selection switched off the ids stay as they are, so a picture can be edited
  // without its sound.
  return linkedSelectionEnabled ? expandToLinkGroups(ItemsStore.getState().items, ids) : ids
}

/** Without a selection at the cut that is nearer to the playhead. */
function crossfade(): void {
  // With a selection no side is given, and the playhead plays no part.
  if (selectedIds().length > 0) {
    addCrossfade(selectedIds())
    return
  }
  const ids = chosenIds()
  const clip = ItemsStore.getState().itemById.get(ids[0] ?? '')
  const { currentFrame } = PlaybackStore.getState()
  // Compares the distances to both ends. In a clip from 100 to 200, frame 120 is 20 from the start
  // and 80 from the end, so the left cut is taken; at the exact middle, 150, neither is smaller
  // and the right one is.
  const isNearStart = clip !== undefined && currentFrame - clip.from < itemEnd(clip) - currentFrame
  addCrossfade(ids, isNearStart ? 'left' : 'right')
}

/** Right behind the selected clips; the clipboard stays as it is. */
function duplicateSelected(): void {
  const { itemById } = ItemsStore.getState()
  const ids = chosenIds()
  const clips = ids.flatMap((id) => itemById.get(id) ?? [])
  // Has to come before the next check, since every() is true for an empty list and would tell a
  // refusal where there is nothing to duplicate.
  if (clips.length === 0) return
  // Refused only when all chosen clips follow another clip; a mixed choice goes on.
  if (clips.every(followsItsClip)) {
    tellRefusal({ ok: false, reason: 'captions' })
    return
  }
  // The rest of the store is kept before copyClips overwrites it, and put back after the paste.
  // Pasting uses the clipboard, so the order of these four steps must stay.
  const { copyClips, pasteClips, ...held } = ClipClipboardStore.getState()
  copyClips(ids)
  // The latest end counts: for clips that end at 100 and 180 the copies begin at 180, so they
  // overlap none of the originals.
  pasteClips(Math.max(...clips.map(itemEnd)))
  ClipClipboardStore.setState(held)
}

function selectAll(): void {
  // Clips on locked tracks are left out, so that a command on the whole selection does not meet
  // them.
  const items = ItemsStore.getState().items.filter((item) => !isTrackLocked(item.trackId))
  SelectionStore.getState().selectItems(items.map((item) => item.id))
}

/**
 * The first kind that is selected wins: transitions, then the marker, then clips. The check of the
 * selection itself matters, because chosenIds would otherwise fall back to the clip at the
 * playhead.
 */
function deleteSelected(): void {
  const { selectedTransitionIds, selectedMarkerId } = SelectionStore.getState()
  if (selectedTransitionIds.length > 0) tellRefusal(removeTransitions(selectedTransitionIds))
  else if (selectedMarkerId) markerHotkeys.REMOVE_MARKER?.run()
  else if (selectedIds().length > 0) removeItems(chosenIds())
}

/** Between the clips it closes the gap there. */
function rippleDelete(): void {
  const ids = chosenIds()
  const storyTrackId = findStoryTrackId()
  // With transitions selected, chosenIds is empty; without this branch the key would go on to
  // close a gap at the playhead.
  if (SelectionStore.getState().selectedTransitionIds.length > 0) deleteSelected()
  else if (ids.length > 0) rippleDeleteClips(ids)
  else if (storyTrackId) closeGapAt(storyTrackId, PlaybackStore.getState().currentFrame)
}

/** While the page stays free, as the next one. */
async function groupSelected(): Promise<void> {
  // Read once before the wait, so that both ways of grouping get the same clips, frame and canvas,
  // even if the selection changes meanwhile. The direct way runs only when the long command
  // returns nothing.
  const request = { childItemIds: selectedIds(), ...currentPose() }
  const grouped =
    (await runLongCommand('GROUP_IN_BOX', () => groupInBoxInSteps(request))) ?? groupItemsInBox(request)
  // The new group takes over the selection, ready for the next command.
  if (grouped.ok) SelectionStore.getState().selectItems([grouped.group.id])
  else tellRefusal(grouped)
}

async function ungroupSelected(): Promise<void> {
  const request = { groupItemIds: selectedIds(), ...currentPose() }
  tellRefusal((await runLongCommand('UNGROUP', () => ungroupInSteps(request))) ?? ungroupItems(request))
}

/**
 * Frame and canvas belong together: both are those of the composition that is open now, not of the
 * whole project.
 */
function currentPose() {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { width, height, fps } = getTimelineForComposition(activeCompositionId)
  return { frame: PlaybackStore.getState().currentFrame, canvas: { width, height, fps } }
}
