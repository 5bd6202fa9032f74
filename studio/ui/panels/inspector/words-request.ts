import { createStore } from '@/base/store'

/** The text layer whose words the person wants to type; the inspector answers as soon as it shows them. */
export const WordsRequestStore = createStore<{ itemId: string | null }>(() => ({ itemId: null }))
