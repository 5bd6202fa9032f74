import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { translate } from '@/base/translate'
import { compositionContainsEdited } from '@/document/compositions/compositions'
import { runHistoryCommand } from '@/document/core/history'
import { copyItems } from '@/document/core/item-copies'
import { firstOverlap, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { createTrack, renumberDefaultTrackNames } from '@/document/core/tracks'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { CustomShaderDefinition, ItemKeyframes, TimelineItem, Track } from '@/document/records'
import { effectTypeOfShader } from '@/document/values/custom-shader'
import { cloneItemKeyframes } from '@/editing/clips/keyframe-copies'
import { editableTracks } from '@/editing/clips/placement'
import type { TransitionLook } from '@/editing/records'
import { adoptPastedShaders, missingShaders, pasteTransitionLook } from '@/gpu/shaders/shader-commands'

/** Clips as they were when they were copied; the first of them starts at frame 0. */
export interface ClipClipboard {
  items: TimelineItem[]
  /** Those that the clips lay on. */
  tracks: Track[]
  keyframes: ItemKeyframes[]
  /** That draw the clips. */
  shaders: CustomShaderDefinition[]
}

interface ClipClipboardState {
  itemsClipboard: ClipClipboard | null
  transitionClipboard: { look: TransitionLook; shaders: CustomShaderDefinition[] } | null
  copyTransition(transitionId: string): void
  /** Gives a transition the copied look; false when none was copied since the last clips. */
  pasteTransition(transitionId: string): boolean
  copyClips(itemIds: readonly string[]): void
  /** On their own tracks where those are free, else on others of the kind; the copies are selected. */
  pasteClips(frame: number): void
}

export const ClipClipboardStore = createStore<ClipClipboardState>((set, get) => ({
  itemsClipboard: null,
  transitionClipboard: null,
  copyTransition(transitionId) {
    const look = TransitionsStore.getState().transitions.find(({ id }) => id === transitionId)
    if (!look) return
    const shaders = ShadersStore.getState().shaders.filter(({ id }) => id === look.shaderId)
    set({ transitionClipboard: { look, shaders } })
  },
  pasteTransition(transitionId) {
    const { transitionClipboard, copyTransition } = get()
    if (!transitionClipboard) return false
    const { look, shaders } = transitionClipboard
    // The next paste finds the shader that this one has brought.
    if (pasteTransitionLook(transitionId, look, missingShaders(shaders))) copyTransition(transitionId)
    return true
  },
  copyClips(itemIds) {
    const { itemById, tracks } = ItemsStore.getState()
    const { keyframesByItemId } = KeyframesStore.getState()
    const copied = itemIds.flatMap((id) => itemById.get(id) ?? [])
    if (copied.length === 0) return
    const start = Math.min(...copied.map((item) => item.from))
    const effectTypes = new Set(
      copied.flatMap(({ effects = [] }) => effects.map(({ effect }) => effect.gpuEffectType)),
    )
    set({
      transitionClipboard: null,
      itemsClipboard: {
        items: copied.map((item) => ({ ...item, from: item.from - start })),
        tracks: tracks.filter((track) => copied.some((item) => item.trackId === track.id)),
        keyframes: copied.flatMap((item) => keyframesByItemId.get(item.id) ?? []),
        shaders: ShadersStore.getState().shaders.filter(({ id }) => effectTypes.has(effectTypeOfShader(id))),
      },
    })
  },
  pasteClips(frame) {
    const { itemsClipboard } = get()
    const clipboard = itemsClipboard && withoutEditedComposition(itemsClipboard)
    if (clipboard) void pasteGraphicClipboard(clipboard, (placeable) => paste(placeable, frame))
  },
}))

/** Graphics live in their project: those of another one are refused until their scenes can be copied along. */
export async function pasteGraphicClipboard(
  clipboard: ClipClipboard,
  pasteClips: (clipboard: ClipClipboard) => void,
): Promise<void> {
  const projectId = CurrentProjectStore.getState().currentProject?.id
  const isForeign = clipboard.items.some(
    (item) => item.type === 'graphic' && item.scene.projectId !== projectId,
  )
  if (!isForeign) {
    pasteClips(clipboard)
    return
  }
  notices.error(
    projectId
      ? translate('timeline.clipboard.graphicFailed', {
          defaultValue: 'The graphic could not be copied. Check its source project and try pasting again.',
        })
      : translate('timeline.clipboard.noProject', {
          defaultValue: 'Open a project before pasting a graphic.',
        }),
  )
}

/** A composition cannot play inside itself; null when nothing else was copied. */
export function withoutEditedComposition(clipboard: ClipClipboard): ClipClipboard | null {
  const items = clipboard.items.filter(
    ({ compositionId }) => !compositionId || !compositionContainsEdited(compositionId),
  )
  if (items.length === clipboard.items.length) return clipboard
  notices.warning(translate('timeline.clipboard.insideItself'))
  if (items.length === 0) return null
  const holds = (id: string) => items.some((item) => item.id === id)
  return { ...clipboard, items, keyframes: clipboard.keyframes.filter(({ itemId }) => holds(itemId)) }
}

/** Inside the command that pastes; the next paste finds the shaders that this one has brought. */
export function bringShaders(clipboard: ClipClipboard): ClipClipboard {
  const brought = adoptPastedShaders(clipboard)
  if (brought !== clipboard) ClipClipboardStore.setState({ itemsClipboard: brought })
  return brought
}

function paste(clipboard: ClipClipboard, frame: number): void {
  runHistoryCommand(
    'PASTE_ITEMS',
    () => {
      const { items, tracks: sources, keyframes } = bringShaders(clipboard)
      const placed = items.map((item) => ({ ...item, from: item.from + frame }))
      const trackOf = provideTracks(placed, sources)
      const copies = copyItems(
        placed,
        placed.map(({ from, trackId }) => ({ from, trackId: trackOf.get(trackId)! })),
      )
      const idOfCopy = new Map(items.map((item, at) => [item.id, copies[at]!.id]))
      ItemsStore.getState()._addItems(copies)
      const { keyframes: present, setKeyframes } = KeyframesStore.getState()
      const animation = keyframes.map((entry) =>
        cloneItemKeyframes(entry, idOfCopy.get(entry.itemId)!, idOfCopy),
      )
      if (animation.length > 0) setKeyframes([...present, ...animation])
      SelectionStore.getState().selectItems(copies.map((copy) => copy.id))
    },
    { count: clipboard.items.length, frame },
  )
}

/** Clips of one track stay together and keep their time: a track without room for them is passed by. */
function provideTracks(
  placed: readonly TimelineItem[],
  sources: readonly Track[],
): ReadonlyMap<string, string> {
  const { itemsByTrackId, setTracks } = ItemsStore.getState()
  const trackOf = new Map<string, string>()
  for (const source of sources) {
    const clips = placed.filter((item) => item.trackId === source.id)
    const hasRoom = ({ id, kind }: Track) =>
      kind === source.kind &&
      ![...trackOf.values()].includes(id) &&
      clips.every((clip) => !firstOverlap(itemsByTrackId.get(id) ?? [], clip.from, itemEnd(clip)))
    const { tracks } = ItemsStore.getState()
    const free = editableTracks(tracks).filter(hasRoom)
    const track = free.find(({ id }) => id === source.id) ?? free[0] ?? makeTrackFor(source, tracks)
    if (!tracks.includes(track)) setTracks(renumberDefaultTrackNames([...tracks, track]))
    trackOf.set(source.id, track.id)
  }
  return trackOf
}

/** Picture tracks grow upwards and sound tracks downwards. */
function makeTrackFor({ kind, height }: Track, tracks: readonly Track[]): Track {
  const orders = tracks.map((track) => track.order)
  const order = kind === 'video' ? Math.min(1, ...orders) - 1 : Math.max(-1, ...orders) + 1
  return createTrack({ tracks, kind, order, height })
}
