import type { ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { createStore } from '@/base/store'

const STORAGE_KEY = 'quobrix-favorite-models'

interface FavoriteModels {
  /** Provider and model in one text. */
  keys: readonly string[]
  toggle(key: string): void
}

/** The models that stand first on this device. */
export const FavoriteModelsStore = createStore<FavoriteModels>((set, get) => ({
  keys: readKeys(),
  toggle(key) {
    const { keys } = get()
    const next = keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]
    set({ keys: next })
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(next))
    } catch {
      // A full or blocked storage keeps the choice for this page only.
    }
  },
}))

export function favoriteKey(providerId: ProviderId, modelId: string): string {
  return `${providerId} ${modelId}`
}

function readKeys(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '[]')
    return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []
  } catch {
    return []
  }
}
