import type { GroupStateLayer, GroupStates } from '../records'

/** Each state that holds a layer gains the same entry for its copies or new pieces. */
export function copyGroupStateLayers(
  groupStates: GroupStates,
  copiesOf: ReadonlyMap<string, readonly string[]>,
): GroupStates {
  let isChanged = false
  const states = groupStates.states.map((state) => {
    const added: [string, GroupStateLayer][] = Object.entries(state.layers).flatMap(([itemId, layer]) =>
      (copiesOf.get(itemId) ?? []).map((copyId): [string, GroupStateLayer] => [copyId, layer]),
    )
    if (added.length === 0) return state
    isChanged = true
    return { ...state, layers: { ...state.layers, ...Object.fromEntries(added) } }
  })
  return isChanged ? { ...groupStates, states } : groupStates
}
