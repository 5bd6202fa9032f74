/*
 * Holds the stored compositions as a list and as a map by id. Adding and updating both go through
 * `setCompositions`, which replaces the two together so that lookups never lag behind the list.
 */
import { createStore } from '@/base/store'
import type { Composition } from '../records'
import { patchRecord } from './patch-record'

interface CompositionsState {
  /** The record of the open composition lags behind the stores that hold its timeline. */
  compositions: Composition[]
  compositionById: ReadonlyMap<string, Composition>
  getComposition(id: string): Composition | undefined
  setCompositions(compositions: Composition[]): void
  addComposition(composition: Composition): void
  updateComposition(id: string, patch: Partial<Composition>): void
}

export const CompositionsStore = createStore<CompositionsState>((set, get) => ({
  compositions: [],
  compositionById: new Map(),
  getComposition: (id) => get().compositionById.get(id),
  setCompositions(compositions) {
    // Compares identity only: a list changed in place would be ignored and leave the map stale.
    if (compositions === get().compositions) return
    set({ compositions, compositionById: new Map(compositions.map((entry) => [entry.id, entry])) })
  },
  addComposition: (composition) => get().setCompositions([...get().compositions, composition]),
  updateComposition(id, patch) {
    const current = get().compositionById.get(id)
    if (!current) return
    const next = patchRecord(current, patch)
    // A patch that yields the same record keeps the list's identity, which an unknown id does too.
    if (next === current) return
    get().setCompositions(get().compositions.map((entry) => (entry === current ? next : entry)))
  },
}))
