import type { AgentAnswers, AgentQuestion } from '@quobrix/agent-core/operations/questions'
import type { PlanComment } from '@quobrix/agent-core/plan/records'
import { createStore, type Store } from '@/base/store'
import { forgetValue, keepValue, storedValue } from '@/base/stored-value'

/** Typed into the script of the plan: a narration, or a remark on words of a scene. */
export interface ScriptDraft {
  id: string
  sceneId: string
  /** Where its scene stood in the script. */
  index: number
  text: string
  remarkOn?: Pick<PlanComment, 'field' | 'quote' | 'start'>
}

export interface CardDraft {
  question: AgentQuestion
  answers: AgentAnswers
}

interface Drafts {
  message: { conversationId: string; text: string; at: number } | null
  /** By the entry that shows the card. */
  cards: Readonly<Record<string, CardDraft>>
  /** The last typed comes last. */
  script: readonly ScriptDraft[]
}

const NO_DRAFTS: Drafts = { message: null, cards: {}, script: [] }

const stores = new Map<string, Store<Drafts>>()

/** What a person has typed into a project and not sent. It is kept with every key, so that no reload loses it. */
export function draftsOf(projectId: string): Store<Drafts> {
  const known = stores.get(projectId)
  if (known) return known
  const key = `quobrix-studio:drafts:${projectId}`
  const store = createStore(() => storedValue(key, (stored) => stored as Drafts, NO_DRAFTS))
  store.subscribe((drafts) => {
    const { message, cards, script } = drafts
    const isEmpty = !message?.text && Object.keys(cards).length === 0 && script.length === 0
    if (isEmpty) forgetValue(key)
    else keepValue(key, drafts)
  })
  stores.set(projectId, store)
  return store
}

/** Without one the card has nothing typed. */
export function setCardDraft(projectId: string, entryId: string, draft?: CardDraft): void {
  draftsOf(projectId).setState(({ cards: { [entryId]: _before, ...others } }) => ({
    cards: draft ? { ...others, [entryId]: draft } : others,
  }))
}
