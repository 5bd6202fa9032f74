import { createStore } from '@/base/store'
import type { TemporalEase } from '@/document/records'
import type { KeyframeRef } from '@/editing/records'
import { showWholeClip } from './editor-view'

interface KeyframeEditorState {
  /** The clip whose keys are shown. */
  itemId: string | null
  /** Of several selected clips. */
  chosenItemId: string | null
  /** By their ids, which are those of one clip. */
  selectedIds: ReadonlySet<string>
  /** The row that was pressed last; the graph shows it. */
  activeProperty: string | null
  /** By group id; a group that is missing is open. */
  expandedGroups: Readonly<Record<string, boolean>>
  lockedProperties: ReadonlySet<string>
  keyframedOnly: boolean
  /** Some groups start closed. */
  openItem(itemId: string, durationInFrames: number, closedGroupIds: readonly string[]): void
  selectKeys(ids: Iterable<string>): void
  selectRefs(refs: readonly KeyframeRef[]): void
  setExpanded(groupIds: readonly string[], isExpanded: boolean): void
  setLocked(properties: readonly string[], isLocked: boolean): void
}

export const KeyframeEditorStore = createStore<KeyframeEditorState>((set, get) => ({
  itemId: null,
  chosenItemId: null,
  selectedIds: new Set(),
  activeProperty: null,
  expandedGroups: {},
  lockedProperties: new Set(),
  keyframedOnly: false,
  openItem(itemId, durationInFrames, closedGroupIds) {
    if (itemId === get().itemId) return
    set({
      itemId,
      chosenItemId: itemId,
      selectedIds: new Set(),
      activeProperty: null,
      expandedGroups: Object.fromEntries(closedGroupIds.map((id) => [id, false])),
      lockedProperties: new Set(),
    })
    showWholeClip(durationInFrames)
  },
  selectKeys(ids) {
    const next = new Set(ids)
    const { selectedIds } = get()
    if (next.size === selectedIds.size && [...next].every((id) => selectedIds.has(id))) return
    set({ selectedIds: next })
  },
  selectRefs: (refs) => get().selectKeys(refs.map(({ keyframeId }) => keyframeId)),
  setExpanded: (groupIds, isExpanded) =>
    set({
      expandedGroups: {
        ...get().expandedGroups,
        ...Object.fromEntries(groupIds.map((id) => [id, isExpanded])),
      },
    }),
  setLocked(properties, isLocked) {
    const lockedProperties = new Set(get().lockedProperties)
    for (const property of properties) {
      if (isLocked) lockedProperties.add(property)
      else lockedProperties.delete(property)
    }
    set({ lockedProperties })
  },
}))

/** A map, or what answers as one: tens of thousands of keys need no new map each time they are dragged on. */
export interface ByKeyId<Value> {
  get(keyframeId: string): Value | undefined
  keys(): Iterable<string>
}

/** How keys are shown while they are dragged; the document keeps its own until the release. */
export interface KeyPreview {
  frames: ByKeyId<number> | null
  values: ByKeyId<number> | null
  eases: ReadonlyMap<string, TemporalEase> | null
}

export const NO_PREVIEW: KeyPreview = { frames: null, values: null, eases: null }

export const KeyPreviewStore = createStore<KeyPreview>(() => NO_PREVIEW)
