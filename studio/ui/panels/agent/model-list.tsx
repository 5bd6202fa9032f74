/*
 * Shows the models of one agent provider as a searchable list, with the ones the person has
 * starred on top. Typing narrows the list through `listModels`, a click on a name hands its id to
 * `onChoose`, and a click on the star goes to a module-wide store that also writes the stars to
 * storage. The chosen model is the parent's to keep; only the search text lives here.
 */
import type { ModelInfo, ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { Star } from 'lucide'
import { useState } from 'react'
import { createStore } from '@/base/store'
import { keepValue, storedList } from '@/base/stored-value'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CompactInput } from '@/ui/kit/input'
import { useTranslate } from '@/ui/kit/use-translate'
import { listModels } from './model-order'

const STORAGE_KEY = 'quobrix-favorite-models'

interface FavoriteModels {
  /** Provider and model in one text. */
  keys: readonly string[]
  toggle(key: string): void
}

/** The models that stand first on this device. */
const FavoriteModelsStore = createStore<FavoriteModels>((set, get) => ({
  keys: storedList(STORAGE_KEY, (key) => (typeof key === 'string' ? key : null)) ?? [],
  toggle(key) {
    const { keys } = get()
    // Builds a new array and leaves the old one as it was. A key that is there goes out, one that
    // is not goes to the end: from ['p a', 'p b'], toggling 'p a' leaves ['p b'], and toggling it
    // again gives ['p b', 'p a'].
    const next = keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]
    set({ keys: next })
    keepValue(STORAGE_KEY, next)
  },
}))

const FavoriteIcon = createIcon(Star, 'FavoriteIcon')

interface ModelListProps {
  providerId: ProviderId
  models: readonly ModelInfo[]
  modelId: string | null
  isLoading: boolean
  onChoose(modelId: string | null): void
}

export function ModelList({ providerId, models, modelId, isLoading, onChoose }: ModelListProps) {
  const translate = useTranslate()
  const [query, setQuery] = useState('')
  const { keys, toggle } = useStore(FavoriteModelsStore, (state) => state)
  const isFavorite = (id: string) => keys.includes(favoriteKey(providerId, id))
  const found = listModels(models, query, isFavorite)
  // The row that chooses null shows only while nothing is searched and no model is flagged as the
  // default. With a flagged model in the list, null cannot be chosen here.
  const offersDefault = !query.trim() && !models.some((model) => model.isDefault)
  const search = translate('agentChooser.search')
  return (
    <section aria-label={translate('agentChooser.models')} aria-busy={isLoading || undefined}>
      <CompactInput
        type="search"
        value={query}
        placeholder={search}
        aria-label={search}
        onChange={(event) => setQuery(event.currentTarget.value)}
      />
      <ul className="quobrix-model-list">
        {offersDefault && (
          <li>
            <button type="button" aria-pressed={modelId === null} onClick={() => onChoose(null)}>
              {translate('agentChooser.agentDefault')}
            </button>
          </li>
        )}
        {found.map(({ id, label, description }) => {
          const isMarked = isFavorite(id)
          return (
            <li key={id}>
              <button
                type="button"
                aria-pressed={id === modelId}
                data-tooltip={description || id}
                onClick={() => onChoose(id)}
              >
                {label}
              </button>
              <Button
                variant="ghost"
                size="icon-xs"
                aria-pressed={isMarked}
                aria-label={translate(`agentChooser.${isMarked ? 'unfavoriteModel' : 'favoriteModel'}`, {
                  label,
                })}
                data-tooltip={translate(`agentChooser.${isMarked ? 'removeFavorite' : 'favorite'}`)}
                onClick={() => toggle(favoriteKey(providerId, id))}
              >
                <FavoriteIcon fill={isMarked ? 'currentColor' : 'none'} />
              </Button>
            </li>
          )
        })}
      </ul>
      {isLoading && <p role="status">{translate('agentChooser.loading')}</p>}
      {!isLoading && query.trim() && found.length === 0 && <p>{translate('agentChooser.noModels')}</p>}
    </section>
  )
}

/**
 * The provider is part of the key, so the same model id under two providers is starred separately.
 * Stored stars are matched by this exact text, so another format would no longer find the ones
 * already kept.
 */
function favoriteKey(providerId: ProviderId, modelId: string): string {
  return `${providerId} ${modelId}`
}
