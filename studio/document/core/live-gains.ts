type GainListener = (itemIds: string[]) => void

const gainsByOwner = new Map<string, Map<string, number>>()
const listeners = new Set<GainListener>()

/** Linear factors that an owner lays on clips for now; 1 takes its own away. */
export function setItemGainOverrides(
  owner: string,
  entries: readonly { itemId: string; gain: number }[],
): void {
  const gains = gainsByOwner.get(owner) ?? new Map<string, number>()
  const changed = entries.filter(({ itemId, gain }) => (gains.get(itemId) ?? 1) !== gain)
  if (changed.length === 0) return
  for (const { itemId, gain } of changed) {
    if (gain === 1) gains.delete(itemId)
    else gains.set(itemId, gain)
  }
  if (gains.size > 0) gainsByOwner.set(owner, gains)
  else gainsByOwner.delete(owner)
  const itemIds = changed.map(({ itemId }) => itemId)
  for (const listener of listeners) listener(itemIds)
}

/** The product of what all owners lay on the clip. */
export function itemGainOverride(itemId: string): number {
  let product = 1
  for (const gains of gainsByOwner.values()) product *= gains.get(itemId) ?? 1
  return product
}

export function subscribeItemGains(listener: GainListener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
