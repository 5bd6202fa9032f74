/*
 * Stands between a wish to make or dissolve a compound clip and the command that does it. Locked
 * layers are refused first. If nothing else would change, the command runs at once; otherwise the
 * findings are put in the store and the document stays untouched.
 */
import { layersNeededBy } from '@/animation/drivers/dependencies'
import { createStore } from '@/base/store'
import { createCompoundClip, dissolveCompoundClip } from '@/document/compositions/compound-clips'
import { cutClip } from '../clips/cuts'
import { lockRefusal, tellRefusal } from '../refusals'
import {
  type CompoundChange,
  type CompoundLoss,
  changesInCompoundClip,
  layersBoundTo,
  lostWithCompoundClip,
} from './compound-changes'

type CompoundRequest =
  | { kind: 'create'; itemIds: string[]; boundIds: string[]; changes: CompoundChange[] }
  | { kind: 'dissolve'; itemId: string; losses: CompoundLoss[] }

/** While it holds a request, the person is told what will change; the command itself ends it. */
export const CompoundRequestStore = createStore<{ request: CompoundRequest | null; close(): void }>(
  (set) => ({
    request: null,
    close: () => set({ request: null }),
  }),
)

export function requestCompoundClip(itemIds: readonly string[]): void {
  const locked = lockRefusal(itemIds)
  if (locked) {
    tellRefusal(locked)
    return
  }
  const boundIds = layersBoundTo(itemIds)
  // The bound layers are counted in, so the changes describe a compound clip that takes them
  // along.
  const changes = changesInCompoundClip([...itemIds, ...boundIds])
  // Here just the chosen ids are passed on, as there are no bound ones to add.
  if (boundIds.length === 0 && changes.length === 0) createCompoundClip(undefined, itemIds)
  else {
    CompoundRequestStore.setState({ request: { kind: 'create', itemIds: [...itemIds], boundIds, changes } })
  }
}

export function requestDissolve(itemId: string): void {
  const locked = lockRefusal([itemId])
  if (locked) {
    tellRefusal(locked)
    return
  }
  const losses = lostWithCompoundClip(itemId)
  if (losses.length === 0) dissolveClip(itemId)
  else CompoundRequestStore.setState({ request: { kind: 'dissolve', itemId, losses } })
}

/**
 * Dissolves without asking and without the lock check of `requestDissolve`. The cutting and the
 * search for needed layers are handed in as functions.
 */
export function dissolveClip(itemId: string): boolean {
  return dissolveCompoundClip(itemId, { cutClip, layersNeededBy })
}
