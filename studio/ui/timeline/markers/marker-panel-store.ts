import { createStore } from '@/base/store'

/** Whether the markers panel is open beside the selected marker's flag. */
export const MarkerPanelStore = createStore<{ isOpen: boolean }>(() => ({ isOpen: false }))
