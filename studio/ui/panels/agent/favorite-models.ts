import type { ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { createStore } from '@/base/store'
import { keepValue, storedList } from '@/base/stored-value'

const STORAGE_KEY = 'quobrix-favorite-models'

interface FavoriteModels {
  /** Provider and model in one text. */
  keys: readonly string[]
  toggle(key: string): void
}

/** The models that stand first on this device. */
export const FavoriteModelsStore = createStore<FavoriteModels>((set, get) => ({
  keys: storedList(STORAGE_KEY, (key) => (typeof key === 'string' ? key : null)) ?? [],
  toggle(key) {
    const { keys } = get()
    const next = keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]
    set({ keys: next })
    keepValue(STORAGE_KEY, next)
  },
}))

export function favoriteKey(providerId: ProviderId, modelId: string): string {
  return `${providerId} ${modelId}`
}
