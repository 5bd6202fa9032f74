/*
 * Holds whether the transition dialog is open and for which clips; closing also drops the clips,
 * so no old choice remains.
 */
import { createStore } from '@/base/store'

interface TransitionDialogState {
  isOpen: boolean
  /** The clips whose cuts get the transition. */
  itemIds: readonly string[]
  open(itemIds: readonly string[]): void
  close(): void
}

export const TransitionDialogStore = createStore<TransitionDialogState>((set) => ({
  isOpen: false,
  itemIds: [],
  open: (itemIds) => set({ isOpen: true, itemIds }),
  close: () => set({ isOpen: false, itemIds: [] }),
}))
