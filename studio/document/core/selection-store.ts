/*
 * Holds what is selected in the timeline, beside the active track, tool and drag state. Items,
 * transitions and markers exclude each other here: a select action starts from the empty selection
 * and fills in one kind. Listeners on the three record stores then take out ids whose records are
 * gone, and for items select what came in their place. They write only when something selected was
 * really lost.
 */
import { createStore } from '@/base/store'
import type { TimelineItem } from '../records'
import { ItemsStore } from './items-store'
import { MarkersStore } from './markers-store'
import { TransitionsStore } from './transitions-store'

export type TimelineTool = 'select' | 'trim-edit' | 'razor' | 'rate-stretch' | 'slip' | 'slide'

export interface SnapTarget {
  type: 'grid' | 'marker' | 'item-start' | 'item-end' | 'playhead'
  frame: number
  itemId?: string
}

interface SelectionState {
  /** In the order of selection. */
  selectedItemIds: string[]
  /**
   * The same ids as selectedItemIds, for quick look-ups; the two have to be written together.
   */
  selectedItemIdSet: ReadonlySet<string>
  /** In the order of selection. */
  selectedTransitionIds: readonly string[]
  selectedMarkerId: string | null
  activeTrackId: string | null
  activeTool: TimelineTool
  dragState: { draggedItemIds: string[]; draggedTrackIds: string[] } | null
  activeSnapTarget: SnapTarget | null
  editKeyframePanelOpen: boolean
  /** Replaces the selection, as the next three. */
  selectItems(ids: readonly string[]): void
  selectTransitions(ids: readonly string[]): void
  selectTransition(id: string): void
  selectMarker(id: string | null): void
  setActiveTrack(id: string | null): void
  setActiveTool(tool: TimelineTool): void
  clearSelection(): void
}

const NOTHING_SELECTED = {
  selectedItemIds: [] as string[],
  selectedItemIdSet: new Set<string>() as ReadonlySet<string>,
  selectedTransitionIds: [] as readonly string[],
  selectedMarkerId: null,
}

export const SelectionStore = createStore<SelectionState>((set, get) => ({
  ...NOTHING_SELECTED,
  activeTrackId: null,
  activeTool: 'select',
  dragState: null,
  activeSnapTarget: null,
  editKeyframePanelOpen: false,
  selectItems(ids) {
    // An equal selection keeps its array and set, so that whoever compares them by identity sees
    // no change. Otherwise the set drops duplicates: a, b, a becomes a, b.
    const { selectedItemIds } = get()
    const isSame = ids.length === selectedItemIds.length && ids.every((id, at) => id === selectedItemIds[at])
    const next = new Set(ids)
    set({
      ...NOTHING_SELECTED,
      ...(isSame
        ? { selectedItemIds, selectedItemIdSet: get().selectedItemIdSet }
        : { selectedItemIds: [...next], selectedItemIdSet: next }),
    })
  },
  selectTransitions: (selectedTransitionIds) => set({ ...NOTHING_SELECTED, selectedTransitionIds }),
  selectTransition: (id) => get().selectTransitions([id]),
  selectMarker: (selectedMarkerId) => set({ ...NOTHING_SELECTED, selectedMarkerId }),
  setActiveTrack: (activeTrackId) => set({ activeTrackId }),
  setActiveTool: (activeTool) => set({ activeTool }),
  // Active track, tool and drag state stay as they are.
  clearSelection: () => set(NOTHING_SELECTED),
}))

/**
 * Items, transitions and markers that go leave the selection, whatever took them away. Where a cut is undone or made
 * again, the clip takes the place of its pieces there, and they that of the clip.
 */
ItemsStore.subscribe(({ items, itemById }, previous) => {
  const { selectedItemIds } = SelectionStore.getState()
  // An empty selection ends here too, since every() holds for an empty list.
  if (items === previous.items || selectedItemIds.every((id) => itemById.has(id))) return
  // The lost records have to come from the previous state, as the new index no longer has them.
  const gone = selectedItemIds.flatMap((id) => (itemById.has(id) ? [] : (previous.itemById.get(id) ?? [])))
  const origins = new Set(gone.map(originOf))
  // Only items that arrive with this very change can succeed a lost one. Say clip a was cut into p
  // and q and p is selected: when the cut is undone, a arrives with the same origin and is
  // selected.
  const successors = items.filter((item) => !previous.itemById.has(item.id) && origins.has(originOf(item)))
  const left = [...selectedItemIds.filter((id) => itemById.has(id)), ...successors.map(({ id }) => id)]
  SelectionStore.setState({ selectedItemIds: left, selectedItemIdSet: new Set(left) })
})

/**
 * A piece and its uncut clip meet under one id, the piece through originId and the clip through
 * its own.
 */
function originOf({ id, originId }: TimelineItem): string {
  return originId ?? id
}

TransitionsStore.subscribe(({ transitions }) => {
  const { selectedTransitionIds } = SelectionStore.getState()
  const left = selectedTransitionIds.filter((selected) => transitions.some(({ id }) => id === selected))
  if (left.length < selectedTransitionIds.length) SelectionStore.setState({ selectedTransitionIds: left })
})

MarkersStore.subscribe(({ markers }) => {
  const { selectedMarkerId } = SelectionStore.getState()
  if (selectedMarkerId === null || markers.some(({ id }) => id === selectedMarkerId)) return
  SelectionStore.setState({ selectedMarkerId: null })
})
