/*
 * Holds what the motion panel shows apart from the document: the filter, which layers and groups
 * are open, and which layer is being renamed. The setters copy the records they change, so that
 * subscribers see a new object.
 */
import { createStore } from '@/base/store'
import type { ExpandedGroups, PropertyFilter } from './layer-lanes'

interface MotionPanelState {
  filter: PropertyFilter
  /** Layers that the person has opened or closed; the others are open when something in them moves. */
  unfoldedLayers: Readonly<Record<string, boolean>>
  /** By layer. */
  expandedGroups: Readonly<Record<string, ExpandedGroups>>
  renamedItemId: string | null
  setUnfolded(itemId: string, isUnfolded: boolean): void
  setGroupExpanded(itemId: string, groupId: string, isExpanded: boolean): void
}

export const MotionPanelStore = createStore<MotionPanelState>((set, get) => ({
  filter: 'keyframed',
  unfoldedLayers: {},
  expandedGroups: {},
  renamedItemId: null,
  setUnfolded: (itemId, isUnfolded) =>
    set({ unfoldedLayers: { ...get().unfoldedLayers, [itemId]: isUnfolded } }),
  setGroupExpanded(itemId, groupId, isExpanded) {
    const { expandedGroups } = get()
    // Spreading `undefined` gives nothing, so the first group of a layer needs no entry
    // beforehand.
    const groups = { ...expandedGroups[itemId], [groupId]: isExpanded }
    set({ expandedGroups: { ...expandedGroups, [itemId]: groups } })
  },
}))
