/*
 * Plans one random edit of the film held in the store and describes how far its effects may reach.
 * Planning reads the stores and makes the shared draws first, then builds a single entry from a
 * table of editor commands and agent tool calls; the timeline changes only once the returned
 * entry's run is called. Agent entries also pass through a check that takes a snapshot of clips
 * and keyframes before and after the call and compares the tool's receipt with the real
 * difference. Ids, frames and scopes come from the state at planning time, so an entry has to run
 * before anything else changes the film.
 */
import { isSameData } from '@quobrix/agent-core/plain-data'
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { expect } from 'vitest'
import { createCompoundClip } from '@/document/compositions/compound-clips'
import { HistoryStore } from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { itemEnd } from '@/document/core/item-rules'
import { shiftItemKeyframes } from '@/document/core/keyframe-lanes'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { addMarker, attachMarkerTrigger, moveMarker } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { TimelineItem } from '@/document/records'
import { rateStretchItem, reverseItems, setTimeRemapEnabled } from '@/editing/clips/clip-modes'
import { followsItsClip } from '@/editing/clips/cuts'
import { commitFreezeFrame } from '@/editing/clips/freeze-frame'
import { duplicateItems, moveItem } from '@/editing/clips/move'
import { closeAllGaps, closeGap, rippleDeleteItems } from '@/editing/clips/ripple'
import { joinItems, splitAllItemsAtFrame, splitItem } from '@/editing/clips/split'
import { addTransition, removeTransitions } from '@/editing/clips/transition-commands'
import { rippleTrimItem, rollingEdit, slideItem, slipEdit, trimItem } from '@/editing/clips/trim'
import { addKeyframes } from '@/editing/keys/keyframe-commands'
import { layersBoundTo } from '@/editing/structure/compound-changes'
import { dissolveClip } from '@/editing/structure/compound-requests'
import { groupItemsInBox, ungroupItems } from '@/editing/structure/groups'
import { setTransformParentForItems } from '@/editing/structure/parents'
import { type ClipSummary, summarizeClip } from '@/executor/core/edit-transaction'
import { startRun } from '@/executor/core/editor-fixture'
import { ClipClipboardStore } from '@/ui/timeline/clips/clip-clipboard'
import { below, CANVAS, LENGTH, pick, SCENES, some, store } from './film'

type Scope = 'same-film' | 'named' | 'ripple' | 'ripple-alone' | 'time'

export interface Edit {
  name: string
  /** What may change: nothing that is seen, the named clips alone, or also where others lie, with or without their sound. */
  scope: Scope
  /**
   * Ids of the existing clips that the edit may touch. Edits such as paste and duplicate leave it
   * empty, because they add clips and should leave those already there as they were.
   */
  named: string[]
  /**
   * Some edits finish at once and others return a promise, so the result has to be awaited. Where
   * a needed neighbour or marker is absent, run does nothing.
   */
  run(): unknown
}

/** The clips with what animates them. */
const clipsById = () => {
  // Keyframes live in a store apart from the items. Pairing the two lets an edit that only adds a
  // key count as a change to its clip.
  const { keyframesByItemId } = KeyframesStore.getState()
  return new Map(store().items.map((item) => [item.id, { item, keys: keyframesByItemId.get(item.id) }]))
}

/** What the agent reads after an edit is what the timeline then holds. */
export async function agent(tool: ToolName, args: object): Promise<void> {
  // The map holds the records the store hands out and copies nothing here, so the later comparison
  // relies on edits replacing records, not mutating them.
  const before = clipsById()
  const { executor, call } = startRun()
  // The executor is disposed even when the call rejects, and the rejection still reaches the
  // caller.
  const { status, changedItemIds, data } = await call(tool, args).finally(() => executor.dispose())
  const now = clipsById()
  // Ids from both snapshots are needed: a deleted clip is missing from the second and a created
  // one from the first, and either way undefined differs from the record. Looking at one side
  // alone would miss one of these.
  const changed = [...new Set([...before.keys(), ...now.keys()])].filter(
    (id) => !isSameData(before.get(id), now.get(id)),
  )
  // Sorting makes the order of ids irrelevant, but a missing, extra or repeated id still fails.
  // The status appears only in the message, so a refused call passes when it reports no ids and
  // changed nothing.
  expect(changedItemIds.toSorted(), `the receipt of ${tool}, ${status}`).toEqual(changed.toSorted())
  // Not every tool returns clip summaries; without them the loop has nothing to compare. A summary
  // for a clip that the timeline no longer holds throws on the lookup.
  for (const clip of (data as { clips?: ClipSummary[] } | undefined)?.clips ?? []) {
    expect(clip, `the receipt of ${tool}`).toEqual(summarizeClip(now.get(clip.id)!.item))
  }
}

export const agentEdit = (operation: object) =>
  agent('edit_timeline', { summary: 'Edit', operations: [operation] })

export function planEdit(): Edit {
  const { items, tracks } = store()
  const item = pick(items)
  const id = item.id
  // The added 1 lets the draw reach the clip's end: a clip from 100 lasting 50 gives 100 to 150,
  // so splits exactly on an edge are tried as well.
  const inside = item.from + below(item.durationInFrames + 1)
  // Shifting the draw by 30 gives offsets of both signs, so trims shorten and lengthen. The
  // agent's trim takes a positive count instead: -12 becomes 13 and 0 becomes 1.
  const frames = below(60) - 30
  const frame = below(LENGTH * SCENES)
  const trackId = pick(tracks).id
  const edge = pick(['start', 'end'] as const)
  // The neighbour must touch: for a clip from 100 lasting 50 it starts at 150 on the same track.
  // After a gap or at the end of a track this is undefined, and the pair edits then do nothing and
  // name the one clip.
  const beside = items.find((other) => other.trackId === item.trackId && other.from === itemEnd(item))
  const several = some(items, 3).map((entry) => entry.id)
  // Layers bound to the chosen clips go into the compound with them and are named too. The Set
  // drops a layer that was both drawn and bound.
  const whole = [...new Set([...several, ...layersBoundTo(several)])]
  // Without a list of its own an edit names just the drawn clip, so one that touches several clips
  // or none has to pass its list.
  const edit = (name: string, scope: Scope, run: () => unknown, named = [id]): Edit => ({
    name,
    scope,
    run,
    named,
  })
  // The table holds functions and the final call runs only the picked one, so no other entry
  // computes its name or scope. Duplicates go well past the end of the film to avoid existing
  // clips: one from 120 in a film ending at 600 lands at 1720. The stretch halves the length and
  // doubles the speed, so 90 frames at speed 1 become 45 at speed 2 and cover the same source.
  return pick([
    () => edit(`split ${id} ${inside}`, 'same-film', () => splitItem(id, inside)),
    () =>
      edit(`agent split ${id} ${inside}`, 'same-film', () =>
        agentEdit({ type: 'split_clip', itemId: id, atFrame: inside }),
      ),
    () => edit(`split all ${frame}`, 'same-film', () => splitAllItemsAtFrame(frame), []),
    () =>
      edit(
        `join ${id} ${beside?.id}`,
        beside && !areAnimatedAlike(item, beside) ? 'named' : 'same-film',
        () => beside && joinItems([id, beside.id]),
        [id, beside?.id ?? id],
      ),
    () =>
      edit(
        `agent join ${id} ${beside?.id}`,
        'same-film',
        async () => beside && agent('join_clips', { itemIds: [id, beside.id] }),
      ),
    () => edit(`trim ${id} ${edge} ${frames}`, 'named', () => trimItem(id, edge, frames)),
    () =>
      edit(`agent trim ${id} ${edge}`, 'named', () =>
        agentEdit({ type: 'trim_clip', itemId: id, edge, frames: 1 + Math.abs(frames) }),
      ),
    () => edit(`ripple trim ${id} ${edge} ${frames}`, 'ripple', () => rippleTrimItem(id, edge, frames)),
    () =>
      edit(
        `roll ${id} ${beside?.id} ${frames}`,
        'named',
        () => beside && rollingEdit(id, beside.id, frames),
        [id, beside?.id ?? id],
      ),
    () => edit(`slip ${id} ${frames}`, 'named', () => slipEdit(id, frames)),
    () => edit(`slide ${id} ${frames}`, 'ripple', () => slideItem(id, frames)),
    () => edit(`move ${id} ${frame}`, 'named', () => moveItem(id, frame)),
    () => edit(`move ${id} ${frame} ${trackId}`, 'named', () => moveItem(id, frame, trackId)),
    () =>
      edit(`agent move ${id} ${frame} ${trackId}`, 'named', () =>
        agentEdit({ type: 'move_clip', itemId: id, atFrame: frame, trackId }),
      ),
    () => edit(`remove ${several}`, 'named', () => removeItems(several), several),
    () =>
      edit(
        `agent delete ${several}`,
        'named',
        () => agentEdit({ type: 'delete_clips', itemIds: several }),
        several,
      ),
    () => edit(`ripple delete ${id}`, 'ripple', () => rippleDeleteItems([id])),
    () => edit(`agent ripple delete ${id}`, 'ripple', () => agent('ripple_delete_clips', { itemIds: [id] })),
    () => edit(`close gap ${trackId} ${frame}`, 'ripple', () => closeGap(trackId, frame), []),
    () => edit(`close gaps ${trackId}`, 'ripple', () => closeAllGaps(trackId), []),
    () =>
      edit(
        `duplicate ${several}`,
        'named',
        () =>
          duplicateItems(
            several,
            several.map((one) => ({
              trackId: store().itemById.get(one)!.trackId,
              from: 1000 + store().itemById.get(one)!.from + store().maxItemEndFrame,
            })),
          ),
        [],
      ),
    () =>
      edit(
        `agent duplicate ${several}`,
        'named',
        () => agent('duplicate_clips', { itemIds: several, atFrame: store().maxItemEndFrame + 10 }),
        [],
      ),
    () =>
      edit(
        `transition ${id} ${beside?.id}`,
        'named',
        () => beside && addTransition({ leftClipId: id, rightClipId: beside.id, durationInFrames: 10 }),
        [id, beside?.id ?? id],
      ),
    () =>
      edit(`freeze ${id} ${inside}`, 'ripple-alone', () =>
        commitFreezeFrame({
          item,
          atFrame: inside,
          durationFrames: 40,
          fps: CANVAS.fps,
          src: 'blob:still',
          media: { id: 'media', fileName: 'still.png', width: 1920, height: 1080 } as never,
          sampleTimeSeconds: 0,
          discard: async () => {},
        }),
      ),
    () =>
      edit(
        `copy ${several} and paste ${frame}`,
        'named',
        () => {
          // Copying has to come first, since pasting takes what the clipboard store holds. The
          // plain paste edit relies on whatever an earlier copy left there.
          ClipClipboardStore.getState().copyClips(several)
          ClipClipboardStore.getState().pasteClips(frame)
        },
        [],
      ),
    () => edit(`paste ${frame}`, 'named', () => ClipClipboardStore.getState().pasteClips(frame), []),
    () =>
      edit(
        'remove transition',
        'named',
        () =>
          removeTransitions(
            TransitionsStore.getState()
              .transitions.slice(0, 1)
              .map((entry) => entry.id),
          ),
        [],
      ),
    () =>
      edit(`stretch ${id}`, 'ripple', () =>
        rateStretchItem(id, item.from, Math.round(item.durationInFrames / 2), (item.speed ?? 1) * 2),
      ),
    () =>
      edit(`agent speed ${id}`, 'ripple', () =>
        agentEdit({ type: 'set_speed', itemId: id, speed: pick([0.5, 1, 2]) }),
      ),
    () => edit(`compound ${several}`, 'named', () => createCompoundClip(undefined, whole), whole),
    () =>
      edit(
        `agent compound ${several}`,
        'named',
        () => agentEdit({ type: 'create_compound_clip', itemIds: whole }),
        whole,
      ),
    () =>
      edit(
        `compound and dissolve ${whole}`,
        'same-film',
        () => {
          // Wrapping and unwrapping run inside one history group, and together they should leave
          // the film looking as it did.
          HistoryStore.getState().group({ type: 'DISSOLVE_COMPOUND_CLIP' }, () => {
            const compositionId = createCompoundClip(undefined, whole)
            // The items are read from the store again because the list captured at planning time
            // predates the new compound. If no compound was made, the dissolve is skipped.
            const clip = compositionId && store().items.find((entry) => entry.compositionId === compositionId)
            if (clip) dissolveClip(clip.id)
          })
        },
        whole,
      ),
    () => {
      const nested = items.find((entry) => entry.type === 'composition') ?? item
      // Linked companions of the compound, such as its sound, may change with it, so the whole
      // link group is named.
      const both = expandToLinkGroups(items, [nested.id])
      return edit(`dissolve ${nested.id}`, 'named', () => dissolveClip(nested.id), both)
    },
    () =>
      edit(
        `group ${several}`,
        new Set(several.map((one) => store().itemById.get(one)?.transformParent?.parentItemId)).size === 1
          ? 'same-film'
          : 'named',
        () => groupItemsInBox({ childItemIds: several, frame, canvas: CANVAS }),
        several,
      ),
    () => {
      // For the grouping edit just above, clips sharing one parent, or all having none, give a set
      // of size 1 and should look unchanged; one parented and one free clip give size 2, so the
      // named clips may change. Here a film without a controller falls back to the drawn clip.
      const group = items.find((entry) => entry.type === 'controller') ?? item
      return edit(
        `ungroup ${group.id}`,
        'named',
        () => ungroupItems({ groupItemIds: [group.id], frame: group.from, canvas: CANVAS }),
        [group.id],
      )
    },
    () =>
      edit(`parent ${id} ${several[0]}`, 'named', () =>
        setTransformParentForItems({ childItemIds: [id], parentItemId: several[0], frame, canvas: CANVAS }),
      ),
    () =>
      edit(`key ${id}`, 'named', () =>
        addKeyframes([{ itemId: id, property: 'opacity', frame: below(item.durationInFrames), value: 0.5 }]),
      ),
    () =>
      edit(
        `marker ${frame} on ${id}`,
        'named',
        () => addMarker(frame, undefined, undefined, { clipId: id }),
        [],
      ),
    () =>
      edit(
        `agent group ${several}`,
        'named',
        () => agentEdit({ type: 'group_clips', itemIds: several }),
        several,
      ),
    () =>
      edit(`agent parent ${id} ${several[0]}`, 'named', () =>
        agentEdit({ type: 'set_parent', itemIds: [id], parentItemId: several[0] }),
      ),
    () =>
      edit(`agent matte ${id} ${several[0]}`, 'named', () =>
        agentEdit({ type: 'set_track_matte', itemIds: [id], matteItemId: several[0] }),
      ),
    () => edit(`agent link ${several}`, 'named', () => agent('link_clips', { itemIds: several }), several),
    () => edit(`agent unlink ${id}`, 'named', () => agent('unlink_clips', { itemIds: [id] })),
    () =>
      edit(
        `agent reorder ${id} ${beside?.id}`,
        'ripple',
        async () => beside && agent('reorder_clips', { itemIds: [beside.id, id] }),
      ),
    () => {
      // Remapping is toggled: a clip with no extrapolation set has it turned on, any other has it
      // turned off. Deciding this while planning keeps the name and the action in agreement.
      const enabled = item.timeRemapExtrapolation === undefined
      return edit(`${enabled ? 'remap' : 'end remap of'} ${id}`, 'named', () =>
        setTimeRemapEnabled({ itemIds: [id], enabled, fps: CANVAS.fps }),
      )
    },
    () => {
      const group = expandToLinkGroups(items, [id])
      // Reversing takes whole records, not ids, and these are the ones read at planning time.
      // Linked clips are reversed together.
      const clips = items.filter((one) => group.includes(one.id))
      return edit(`reverse ${id}`, 'named', () => reverseItems(clips, []), group)
    },
    () =>
      edit(
        `cut on marker ${id}`,
        'named',
        () => {
          const marker = MarkersStore.getState().markers[0]
          if (marker && !followsItsClip(item))
            attachMarkerTrigger(marker.id, { kind: pick(['cut', 'accent']), itemId: id })
        },
        [id, beside?.id ?? id],
      ),
    () => {
      // The marker is read while planning because the scope depends on it: one with triggers may
      // move clips along with it, one without may not.
      const marker = MarkersStore.getState().markers[0]
      return edit(
        `move marker ${frame}`,
        marker?.triggers ? 'ripple' : 'named',
        () => marker && moveMarker(marker.id, frame),
        [],
      )
    },
  ])()
}

/** Where keys were made on one piece alone, the joined clip, or that of its companions, moves in a new way. */
function areAnimatedAlike(left: TimelineItem, right: TimelineItem): boolean {
  const { items, itemById } = store()
  const { getKeyframesForItem } = KeyframesStore.getState()
  // Distance between the two starts, 50 for clips from 100 and 150. The left clip's keys are
  // shifted by it before they are compared with the right clip's own.
  const frames = right.from - left.from
  const clipsWith = ({ id }: TimelineItem) => expandToLinkGroups(items, [id]).map((one) => itemById.get(one)!)
  return clipsWith(left).every((clip) => {
    // Each clip of the left link group is paired with a later one on its own track, so picture is
    // compared with picture and sound with sound.
    const next = clipsWith(right).find(({ trackId, from }) => trackId === clip.trackId && from > clip.from)
    const container = getKeyframesForItem(clip.id)
    // A companion with no later partner has nothing to disagree with and passes. Two clips without
    // keys also match, while keys on one side alone do not, and a single mismatch widens the scope
    // of the join.
    return (
      !next ||
      isSameData(container && shiftItemKeyframes(container, next.id, frames), getKeyframesForItem(next.id))
    )
  })
}
