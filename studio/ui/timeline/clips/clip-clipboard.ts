/*
 * Keeps copied clips and the copied look of a transition, and pastes either as one history step. A
 * clip paste drops compositions that cannot play here, passes the rest through
 * `pasteGraphicClipboard`, and in its callback adopts them, fits them to the frame rate, finds
 * tracks, adds the copies and selects them. Pasting may bring in things that the document lacked,
 * so the clipboard is rewritten to let later pastes reuse them.
 */
import { groupBy } from '@/base/group-by'
import { lookUp } from '@/base/known-entries'
import { createStore } from '@/base/store'
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { HistoryStore } from '@/document/core/history'
import { firstOverlap, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { createTrack, renumberDefaultTrackNames } from '@/document/core/tracks'
import { findTransition } from '@/document/core/transitions-store'
import type { CustomShaderDefinition, TimelineItem, Track } from '@/document/records'
import { addCopies, clipsAtFrameRate, type TakenClips } from '@/editing/clips/clip-copies'
import { handBondsToPiecesLeft } from '@/editing/clips/layer-bonds'
import { editableTracks } from '@/editing/clips/placement'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { TransitionLook } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { resizeCanvasWithConstraints } from '@/editing/structure/canvas-resize'
import { missingShaders, pasteTransitionLook } from '@/gpu/shaders/shader-commands'
import { adoptClips, type CopiedClips, copyClipsWhole } from './copied-clips'
import { pasteGraphicClipboard } from './foreign-clips'

/**
 * Both sides may be filled at once: copying a transition leaves the copied clips in place, while
 * copying clips empties the transition side.
 */
interface ClipClipboardState {
  itemsClipboard: CopiedClips | null
  /**
   * The shader definition goes along with the look, so that a paste can bring it where it is
   * missing. The list is empty when no stored shader has the look's `shaderId`.
   */
  transitionClipboard: { look: TransitionLook; shaders: CustomShaderDefinition[] } | null
  copyTransition(transitionId: string): void
  /** Gives transitions the copied look; false when none was copied since the last clips. */
  pasteTransition(transitionIds: readonly string[]): boolean
  copyClips(itemIds: readonly string[]): void
  /** On their own tracks where those are free, else on others of the kind; the copies are selected. */
  pasteClips(frame: number): void
}

export const ClipClipboardStore = createStore<ClipClipboardState>((set, get) => ({
  itemsClipboard: null,
  transitionClipboard: null,
  copyTransition(transitionId) {
    const look = findTransition(transitionId)
    if (!look) return
    const shaders = ShadersStore.getState().shaders.filter(({ id }) => id === look.shaderId)
    set({ transitionClipboard: { look, shaders } })
  },
  pasteTransition(transitionIds) {
    if (!get().transitionClipboard) return false
    const payload = { count: transitionIds.length }
    HistoryStore.getState().group({ type: 'PASTE_TRANSITION_LOOK', payload }, () => {
      for (const id of transitionIds) {
        // Read afresh for each transition, because `copyTransition` may just have replaced the
        // clipboard. It sets a new value or leaves the old one, so there is still a look to read.
        const { look, shaders } = get().transitionClipboard!
        // The next paste finds the shader that this one has brought.
        if (pasteTransitionLook(id, look, missingShaders(shaders))) get().copyTransition(id)
      }
    })
    // True means that there was a look to paste, even if no transition took it.
    return true
  },
  copyClips(itemIds) {
    const itemsClipboard = copyClipsWhole(itemIds)
    // When there is nothing to copy, both sides stay as they were.
    if (itemsClipboard) set({ transitionClipboard: null, itemsClipboard })
  },
  pasteClips: (frame) => pasteClipboard((clips) => addAtFrame(clips, frame)),
}))

/** Adds the copied clips to the open timeline as one step. The copies are selected. */
export function pasteClipboard(add: (clips: TakenClips) => TimelineItem[]): void {
  const readClipboard = () => ClipClipboardStore.getState().itemsClipboard
  const copied = readClipboard()
  const clipboard = copied && withoutEditedComposition(copied)
  if (!clipboard) return
  const payload = { count: clipboard.items.length }
  // The result is not awaited, so a caller must not count on the copies being there on return.
  // Frame rate, tracks and canvas are read inside the callback, at the moment the clips are added.
  void pasteGraphicClipboard(clipboard, readClipboard, (placeable) =>
    HistoryStore.getState().group({ type: 'PASTE_ITEMS', payload }, () => {
      const adopted = adoptClips(placeable)
      // The next paste finds what this one has brought.
      if (adopted !== clipboard) ClipClipboardStore.setState({ itemsClipboard: adopted })
      // The conversion comes before `add`, so that positions are worked out in frames of the open
      // timeline.
      const copies = add(clipsAtFrameRate<TakenClips>(adopted, useTimelineStore.getState().fps))
      resizeCanvasWithConstraints(adopted.canvas, openTimelineCanvas(), copies)
      // Read after `add`, so that the lookup knows the timeline as the paste left it. Needed items
      // that are still found there are left out.
      const { itemById } = ItemsStore.getState()
      handBondsToPiecesLeft(adopted.needed.filter(({ id }) => !itemById.has(id)))
      SelectionStore.getState().selectItems(copies.map((copy) => copy.id))
    }),
  )
}

/** A composition cannot play inside itself; null when nothing else was copied. */
function withoutEditedComposition(clipboard: CopiedClips): CopiedClips | null {
  const isPlayable = ({ compositionId }: { compositionId?: string }) =>
    !compositionId || !compositionContainsEdited(compositionId)
  const items = clipboard.items.filter(isPlayable)
  const transitions = clipboard.transitions.filter(isPlayable)
  // Only a dropped clip is reported; a transition dropped on its own goes silently. When nothing
  // is dropped, the same object comes back.
  if (items.length < clipboard.items.length) tellRefusal({ ok: false, reason: 'loop' })
  else if (transitions.length === clipboard.transitions.length) return clipboard
  return items.length > 0 ? { ...clipboard, items, transitions } : null
}

function addAtFrame(clips: TakenClips, frame: number): TimelineItem[] {
  // The earliest clip lands on `frame` and the others keep their distance: clips from 100 and 130,
  // pasted at 40, start at 40 and 70.
  const start = Math.min(...clips.items.map((item) => item.from))
  const placed = clips.items.map((item) => ({ ...item, from: item.from - start + frame }))
  const trackOf = provideTracks(placed, clips.tracks)
  return addCopies(
    clips,
    placed.map(({ from, trackId }) => ({ from, trackId: lookUp(trackOf, trackId) })),
  )
}

/**
 * Clips of one track stay together and keep their time, and the tracks keep their order. Where their own are taken,
 * pictures come to lie above all that is there.
 */
function provideTracks(
  placed: readonly TimelineItem[],
  sources: readonly Track[],
): ReadonlyMap<string, string> {
  const trackOf = new Map<string, string>()
  const clipsOf = groupBy(placed, (item) => item.trackId)
  const provide = (source: Track, isInOrder: (track: Track) => boolean): Track => {
    // Read on every call, as the call before may have added a track.
    const { itemsByTrackId, tracks, setTracks } = ItemsStore.getState()
    const clips = clipsOf.get(source.id) ?? []
    const start = Math.min(...clips.map((clip) => clip.from))
    const end = Math.max(...clips.map(itemEnd))
    // One free stretch from the first start to the last end is enough. Failing that, the clips may
    // still fit between others: clips at 0–10 and 50–60 go around one at 20–40. A source track
    // without clips has room anywhere, since `every` holds for an empty list.
    const hasRoom = ({ id }: Track) => {
      const there = itemsByTrackId.get(id) ?? []
      const isFree = (from: number, to: number) => !firstOverlap(there, from, to)
      return isFree(start, end) || clips.every((clip) => isFree(clip.from, itemEnd(clip)))
    }
    const ofKind = editableTracks(tracks).filter(({ kind }) => kind === source.kind)
    const own = ofKind.find((track) => track.id === source.id && isInOrder(track) && hasRoom(track))
    // Pictures may use only the tracks listed before the first one without room, and of these the
    // last that is in order. With A and B free and C taken, B is chosen; with A taken, none is
    // left and a new track is made. When all have room, the whole list counts.
    const firstTaken = ofKind.findIndex((track) => !hasRoom(track))
    const free =
      source.kind === 'video'
        ? ofKind.slice(0, firstTaken < 0 ? undefined : firstTaken).findLast(isInOrder)
        : ofKind.find((track) => isInOrder(track) && hasRoom(track))
    const track = own ?? free ?? makeTrackFor(source, tracks)
    if (!tracks.includes(track)) setTracks(renumberDefaultTrackNames([...tracks, track]))
    trackOf.set(source.id, track.id)
    return track
  }
  const inOrder = sources.toSorted((a, b) => a.order - b.order)
  // From the lowest picture up and from the highest sound down, as new tracks grow.
  let above = Number.POSITIVE_INFINITY
  // The strict comparison keeps two source tracks from ending up on one track: once the lowest
  // picture is on order 1, the next needs an order below 1.
  for (const source of inOrder.filter(({ kind }) => kind === 'video').reverse()) {
    above = provide(source, ({ order }) => order < above).order
  }
  let below = Number.NEGATIVE_INFINITY
  for (const source of inOrder.filter(({ kind }) => kind === 'audio')) {
    below = provide(source, ({ order }) => order > below).order
  }
  return trackOf
}

/** As loud as the original, but free to show and to change what was pasted. */
function makeTrackFor(original: Track, tracks: readonly Track[]): Track {
  const { kind } = original
  const orders = tracks.map((track) => track.order)
  // A new picture track goes before all orders and a new sound track after them, so it also meets
  // the order asked for in `provideTracks`. With orders 0, 1 and 2, a picture gets -1 and a sound
  // 3; with no tracks, either gets 0.
  const order = kind === 'video' ? Math.min(1, ...orders) - 1 : Math.max(-1, ...orders) + 1
  const source = { ...original, locked: false, visible: true, muted: false, solo: false }
  return createTrack({ tracks, kind, order, source })
}
