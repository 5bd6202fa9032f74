import { createStore } from '@/base/store'

export interface SpeechRemovalRequest {
  kind: 'silence' | 'fillers'
  itemIds: string[]
}

interface SpeechRemovalState {
  request: SpeechRemovalRequest | null
  open(request: SpeechRemovalRequest): void
  close(): void
}

/** The clips whose pauses or filler words are being looked over. */
export const SpeechRemovalStore = createStore<SpeechRemovalState>((set) => ({
  request: null,
  open: (request) => set({ request }),
  close: () => set({ request: null }),
}))
