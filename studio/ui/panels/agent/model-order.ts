/*
 * Puts the models and the reasoning efforts of an agent in the form that the chooser shows, with
 * pure functions that keep no state.
 */
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import type { ModelInfo } from '@quobrix/desktop-bridge/agent-host-protocol'
import { foldText } from '@/base/names'

export interface ReasoningOption {
  /** Null leaves it to the agent. */
  id: string | null
  label: string
}

const MAX_BUTTONS = 6
const MAX_BUTTON_LENGTH = 7

/** The models that the query names, favourites first. */
export function listModels(
  models: readonly ModelInfo[],
  query: string,
  isFavorite: (modelId: string) => boolean,
): ModelInfo[] {
  const sought = foldText(query.trim())
  const found = models.filter(({ id, label }) => foldText(`${label} ${id}`).includes(sought))
  // Two passes over the same matches keep the given order within each group: of a, b, c, d with b
  // and d starred comes b, d, a, c.
  return [...found.filter(({ id }) => isFavorite(id)), ...found.filter(({ id }) => !isFavorite(id))]
}

export function reasoningOptions(
  { reasoningEfforts, reasoningOptions: named = [] }: ModelInfo,
  standard: string,
): ReasoningOption[] {
  const efforts = reasoningEfforts.map((id) => ({
    id,
    label: named.find((option) => option.id === id)?.label ?? capitalized(id),
  }))
  return [{ id: null, label: standard }, ...efforts]
}

/** Few and short ones stand side by side. */
export function fitButtons(options: readonly ReasoningOption[]): boolean {
  // The null option counts too: with it, five efforts make six and fit, six make seven and do not.
  // One label of eight letters is enough to fail.
  return options.length <= MAX_BUTTONS && options.every(({ label }) => label.length <= MAX_BUTTON_LENGTH)
}
